#include <gtest/gtest.h>

#include <sstream>

#include "geometry/formats/TestGeometries.h"
#include "geometry/points/Envelope.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "platform/base/Text.h"
#include "spatialref/systems/TestElement.h"

namespace ZEPH {

static std::string TextOf(const TestElement& element) {
    std::ostringstream text;
    text << ToUtf8(element.typeName) << "{";
    for (const auto& [name, value] : element.children) {
        if (text.str().back() != '{') text << " ";
        text << ToUtf8(name) << "=";
        if (const auto* number = std::get_if<double>(&value)) text << *number;
        if (const auto* nested = std::get_if<ComPtr<TestElement>>(&value)) text << TextOf(**nested);
        if (const auto* bytes = std::get_if<std::vector<uint8_t>>(&value)) text << bytes->size() << " bytes";
    }
    return text.str() + "}";
}

TEST(XmlLayer, GeometriesAsElementsOrBytes) {
    const auto reference = CreateObject<ISpatialReference>(CLSID_UnknownCoordinateSystem);
    const VertexRecord vertices[] = {{1, 2, 5, kNoValue, 0}, {3, 4, kNoValue, kNoValue, 0}};

    const auto point = Create<Point>(WKSPoint{1, 2});
    point->PutAttributeAwareness(kVertexZ | kVertexM | kVertexID);
    point->PutZ(5);
    point->PutID(7);
    const auto envelope = Create<Envelope>(WKSEnvelopeZ{1, 2, 5, 3, 4, 6}, nullptr);
    const auto multipoint = Create<Multipoint>();
    multipoint->PutZAware(VARIANT_TRUE);
    multipoint->SetVertexRecords(2, vertices);
    multipoint->PutSpatialReference(reference.Get());

    const struct {
        ComPtr<IXMLSerialize> geometry;
        const char *elements, *bytes;
    } cases[] = {
        {point, "PointN{X=1 Y=2 M=nan Z=5 ID=7}", "PointB{Bytes=40 bytes}"},
        {envelope, "EnvelopeN{XMin=1 YMin=2 XMax=3 YMax=4 ZMin=5 ZMax=6}", "EnvelopeB{Bytes=184 bytes}"},
        {multipoint,
         "MultipointN{HasID=0 HasZ=-1 HasM=0 Extent=EnvelopeN{XMin=1 YMin=2 XMax=3 YMax=4 ZMin=5 ZMax=5} "
         "PointArray=ArrayOfPoint{Point=PointN{X=1 Y=2 Z=5} Point=PointN{X=3 Y=4 Z=nan}} "
         "SpatialReference=UnknownCoordinateSystem{HighPrecision=-1}}",
         "MultipointB{Bytes=104 bytes SpatialReference=UnknownCoordinateSystem{HighPrecision=-1}}"},
        {Query<IXMLSerialize>(FromText("LINESTRING M (1 2 5, 3 4 6)")),
         "PolylineN{HasID=0 HasZ=0 HasM=-1 Extent=EnvelopeN{XMin=1 YMin=2 XMax=3 YMax=4 MMin=5 MMax=6} "
         "PathArray=ArrayOfPath{Path=Path{PointArray=ArrayOfPoint{Point=PointN{X=1 Y=2 M=5} Point=PointN{X=3 Y=4 "
         "M=6}}}}}",
         "PolylineB{Bytes=112 bytes}"},
        {Query<IXMLSerialize>(FromText("POLYGON EMPTY")),
         "PolygonN{HasID=0 HasZ=0 HasM=0 Extent=EnvelopeN{XMin=nan YMin=nan XMax=nan YMax=nan} "
         "RingArray=ArrayOfRing{}}",
         "PolygonB{Bytes=44 bytes}"},
        {Query<IXMLSerialize>(FromText("LINESTRING (1 2)")),
         "PolylineN{HasID=0 HasZ=0 HasM=0 Extent=EnvelopeN{XMin=1 YMin=2 XMax=1 YMax=2} "
         "PathArray=ArrayOfPath{Path=Path{PointArray=ArrayOfPoint{Point=PointN{X=1 Y=2}}}}}",
         "PolylineB{Bytes=64 bytes}"},
    };
    for (const auto& c : cases) {
        for (const bool asBytes : {false, true}) {
            const auto element = NewElement(kXmlVersionNewest);
            element->PutProperty(kXmlBinaryOption, ToVariantBool(asBytes));
            element->absent = E_FAIL;  // as some trees of callers answer
            ASSERT_EQ(c.geometry->Serialize(element.Get()), S_OK);
            EXPECT_EQ(TextOf(*element), asBytes ? c.bytes : c.elements);
            EXPECT_EQ(element->options.size(), asBytes ? 1 : 0);  // what follows is written as before

            GUID classId;
            VARIANT_BOOL equal;
            Query<IPersist>(c.geometry)->GetClassID(&classId);
            const auto back = CreateObject<IXMLSerialize>(classId);
            ASSERT_EQ(back->Deserialize(element.Get()), S_OK);
            EXPECT_EQ(Query<IClone>(c.geometry)->IsEqual(Query<IClone>(back).Get(), &equal), S_OK) << TextOf(*element);
        }
    }
}

TEST(XmlLayer, MissingElementsChangeNothing) {
    const auto point = Create<Point>();
    VARIANT_BOOL isEmpty;
    EXPECT_EQ(point->Deserialize(NewElement(kXmlVersionNewest).Get()), S_OK);
    EXPECT_EQ(point->IsEmpty(&isEmpty), S_OK);
    const auto half = NewElement(kXmlVersionNewest);
    half->AddDouble(u"Y", 2);
    EXPECT_EQ(point->Deserialize(half.Get()), S_OK);
    EXPECT_EQ(point->IsEmpty(&isEmpty), S_OK) << "its x is not 0";

    const auto envelope = Create<Envelope>(WKSEnvelopeZ{kNoValue, 2, 5, 3, 4, 6}, nullptr);
    const auto element = NewElement(kXmlVersionNewest);
    EXPECT_EQ(envelope->Deserialize(element.Get()), S_OK);
    element->AddDouble(u"XMin", 1);
    EXPECT_EQ(envelope->Deserialize(element.Get()), S_OK);
    EXPECT_EQ(envelope->Box(), (WKSEnvelopeZ{1, 2, 5, 3, 4, 6}));
}

}  // namespace ZEPH
