// The XML of a path: its points, or its segments when not all of them are lines that meet. What contains the path writes spatial
// reference and awareness.

#include "geometry/formats/XmlLayer.h"
#include "geometry/paths/PathBase.h"
#include "runtime/Creation.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

static constexpr Failure kNoSegmentArray = GeneralFailure(480);
static constexpr const char16_t *kPointArray = u"PointArray", *kSegmentArray = u"SegmentArray";

static const GUID& SerializerOf(GeometryTypeCode type) {
    switch (type) {
        case GeometryTypeCode::Line: return CLSID_XMLLine;
        case GeometryTypeCode::CircularArc: return CLSID_XMLCircularArc;
        case GeometryTypeCode::BezierCurve: return CLSID_XMLBezierCurve;
        case GeometryTypeCode::EllipticArc: return CLSID_XMLEllipticArc;
        default: throw FailedCall{E_FAIL};
    }
}

HRESULT PathBase::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        Check(data->PutTypeName(Info().name));
        Check(data->PutTypeNamespace(kXmlNamespace));
        if (store_.IsPlain()) {
            const auto points = NewObject<IPointArray>(CLSID_PointArray);
            for (size_t i = 0; i < store_.PointCount(); ++i) {
                ComPtr<IPoint> point;
                Check(GetPoint(static_cast<int32_t>(i), point.Receive()));
                Check(points->Add(point.Get()));
            }
            return data->AddObject(kPointArray, points.Get());
        }
        const auto segments = NewObject<ISegmentArray>(CLSID_SegmentArray);
        for (size_t i = 0; i < store_.SegmentCount(); ++i) {
            const auto segment = store_.Readable(i);
            const auto serializer = NewObject<IXMLSerializeImpl>(SerializerOf(GeometryTypeOf(*segment)));
            Check(serializer->SetSerializedObject(segment.Get()));
            Check(segments->Add(RequiredInterface<IXMLSerialize>(serializer).Get()));
        }
        return data->AddObject(kSegmentArray, segments.Get());
    });
}

// Adds to what the path holds already. A new one becomes aware of what it reads; if a polyline contains it, that tells it later
// of what to be aware.
HRESULT PathBase::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        const bool isNew = store_.PointCount() == 0 && Awareness() == 0;
        const auto becomeAwareAs = [&](const auto& element) {
            if (!isNew) return;
            uint32_t awareness = 0, values = 0;  // a segment can have some at one end alone
            const auto attributes = RequiredInterface<IAttributeAwareness>(element);
            Check(attributes->GetAttributeAwareness(&awareness));
            Check(attributes->QueryAttributesWithValues(&values));
            Check(PutAttributeAwareness(Awareness() | awareness | values));
        };
        if (const auto found = FindNested(*data, kPointArray, u"ArrayOfPoint")) {
            const auto points = Query<IPointArray>(*found);
            if (!points) return Report<IXMLSerialize>(kNoPointArray);
            int32_t count = 0;
            Check(points->Count(&count));
            std::vector<ComPtr<IPoint>> held(static_cast<size_t>(count));
            std::vector<IPoint*> all;
            for (int32_t i = 0; i < count; ++i) {
                Check(points->Element(i, held[static_cast<size_t>(i)].Receive()));
                all.push_back(held[static_cast<size_t>(i)].Get());
                becomeAwareAs(held[static_cast<size_t>(i)]);
            }
            return AddPoints(count, all.data());
        }
        if (const auto found = FindNested(*data, kSegmentArray, u"ArrayOfSegment")) {
            const auto segments = Query<ISegmentArray>(*found);
            if (!segments) return Report<IXMLSerialize>(kNoSegmentArray);
            int32_t count = 0;
            Check(segments->Count(&count));
            for (int32_t i = 0; i < count; ++i) {
                ComPtr<IXMLSerialize> element;
                ComPtr<ISegment> segment;
                Check(segments->Element(i, element.Receive()));
                Check(RequiredInterface<IXMLSerializeImpl>(element)->GetSerializedObject(segment.Receive()));
                becomeAwareAs(segment);
                Check(AddSegment(segment.Get(), nullptr, nullptr));
            }
        }
        return S_OK;
    });
}

}  // namespace ZEPH
