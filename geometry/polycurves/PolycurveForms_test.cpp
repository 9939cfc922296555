// A polyline or polygon may hold plain arrays, or the parts that its callers have in hands. That must not show.

#include <gtest/gtest.h>

#include <sstream>

#include "geometry/formats/TestBytes.h"
#include "geometry/formats/TestGeometries.h"
#include "geometry/points/Envelope.h"
#include "geometry/polycurves/Polygon.h"
#include "geometry/polycurves/Polyline.h"

namespace ZEPH {

namespace {

struct Method {
    const char* name;
    std::function<void(PolyBase&, std::ostream&)> call;
};

template <class T>
void PutValue(std::ostream& out, HRESULT result, const T& value) {
    out << std::hex << result << std::dec << " " << value;
}

template <class Call>
Method Number(const char* name, Call&& call) {
    return {name, [=](PolyBase& p, std::ostream& out) {
                double value = -1;
                const HRESULT result = (p.*call)(&value);
                out.precision(17);
                PutValue(out, result, value);
            }};
}
template <class Call>
Method Flag(const char* name, Call&& call) {
    return {name, [=](PolyBase& p, std::ostream& out) {
                VARIANT_BOOL value = 7;
                const HRESULT result = (p.*call)(&value);
                PutValue(out, result, value);
            }};
}
template <class Call>
Method Count(const char* name, Call&& call) {
    return {name, [=](PolyBase& p, std::ostream& out) {
                int32_t value = -1;
                const HRESULT result = (p.*call)(&value);
                PutValue(out, result, value);
            }};
}
// What is left of the polycurve is compared after every call.
template <class Call>
Method Change(const char* name, Call&& call) {
    return {name, [=](PolyBase& p, std::ostream& out) { PutValue(out, call(p), ""); }};
}
template <class Call>
Method PointFrom(const char* name, Call&& call) {
    return {name, [=](PolyBase& p, std::ostream& out) {
                ComPtr<IPoint> point;
                const HRESULT result = call(p, point.Receive());
                PutValue(out, result, ToText(point));
            }};
}

const Method kMethods[] = {
    Number("Length", &PolyBase::Length),
    Number("GetArea", &PolyBase::GetArea),
    Number("GetZMin", &PolyBase::GetZMin),
    Number("GetZMax", &PolyBase::GetZMax),
    Flag("IsEmpty", &PolyBase::IsEmpty),
    Flag("IsClosed", &PolyBase::IsClosed),
    Flag("IsKnownSimple", &PolyBase::IsKnownSimple),
    Flag("GetZAware", &PolyBase::GetZAware),
    Flag("HasValidZs", &PolyBase::HasValidZs),
    Flag("GetZVertical", &PolyBase::GetZVertical),
    Flag("HasNonLinearSegments", &PolyBase::HasNonLinearSegments),
    Count("PointCount", &PolyBase::PointCount),
    Count("SegmentCount", &PolyBase::SegmentCount),
    Count("GeometryCount", &PolyBase::GeometryCount),
    Count("GetExteriorRingCount", &PolyBase::GetExteriorRingCount),
    PointFrom("GetCentroid", [](PolyBase& p, IPoint** out) { return p.GetCentroid(out); }),
    PointFrom("GetFromPoint", [](PolyBase& p, IPoint** out) { return p.GetFromPoint(out); }),
    PointFrom("GetToPoint", [](PolyBase& p, IPoint** out) { return p.GetToPoint(out); }),
    PointFrom("GetPoint", [](PolyBase& p, IPoint** out) { return p.GetPoint(2, out); }),
    PointFrom("GetPoint beyond", [](PolyBase& p, IPoint** out) { return p.GetPoint(99, out); }),
    {"GetEnvelope",
     [](PolyBase& p, std::ostream& out) {
         const auto envelope = Create<Envelope>();
         PutValue(out, p.QueryEnvelope(envelope.Get()), ToText(ComPtr<IEnvelope>(envelope.Get())));
         out << " " << envelope->Box().zMin << " " << envelope->Box().zMax;
     }},
    {"QueryWKSPoints",
     [](PolyBase& p, std::ostream& out) {
         WKSPoint points[3] = {};
         const HRESULT result = p.QueryWKSPoints(-1, 3, points);
         PutValue(out, result, "");
         for (const WKSPoint& point : points) out << point.x << " " << point.y << ",";
     }},
    {"QueryVertexCheck",
     [](PolyBase& p, std::ostream& out) {
         NonSimpleReason reason{};
         PutValue(out, p.QueryVertexCheck(&reason), static_cast<int>(reason));
     }},
    {"GetVertexAttributeAt",
     [](PolyBase& p, std::ostream& out) {
         double value = -1;
         PutValue(out, p.GetVertexAttributeAt(-1, kVertexM, &value), value);
     }},
    {"WriteShapeEx",
     [](PolyBase& p, std::ostream& out) {
         std::vector<uint8_t> bytes(2000);
         int64_t written = 0;
         PutValue(out, p.WriteShapeEx(0, 2000, bytes.data(), &written), written);
         for (const uint8_t byte : std::span(bytes).first(static_cast<size_t>(written))) out << "," << int{byte};
     }},
    {"QueryPointAndDistance",
     [](PolyBase& p, std::ostream& out) {
         const auto point = Create<Point>();
         double along = -1, from = -1;
         VARIANT_BOOL right = 7;
         PutValue(out,
                  p.QueryPointAndDistance(ExtendTangentAtEnd, Create<Point>(WKSPoint{4, 3}).Get(), VARIANT_TRUE,
                                          point.Get(), &along, &from, &right),
                  ToText(point));
         out << " " << along << " " << from << " " << right;
     }},
    {"GetSubcurve",
     [](PolyBase& p, std::ostream& out) {
         ComPtr<ICurve> piece;
         const HRESULT result = p.GetSubcurve(0.8, 0.1, VARIANT_TRUE, piece.Receive());
         PutValue(out, result, ToText(piece));
     }},
    Change("Move", [](PolyBase& p) { return p.Move(1, 2); }),
    Change("Move3D", [](PolyBase& p) { return p.Move3D(1, 2, 3); }),
    Change("MultiplyZs", [](PolyBase& p) { return p.MultiplyZs(-2); }),
    Change("PutVertexAttributeAt", [](PolyBase& p) { return p.PutVertexAttributeAt(0, kVertexZ, 42); }),
    Change("PutMAware", [](PolyBase& p) { return p.PutMAware(VARIANT_TRUE); }),
    Change("SetConstantZ", [](PolyBase& p) { return p.SetConstantZ(3); }),
    Change("ReverseOrientation", [](PolyBase& p) { return p.ReverseOrientation(); }),
    Change("Scale",
           [](PolyBase& p) {
               return p.Scale(Create<Point>(WKSPoint{1, 1}).Get(), -2, 3);
           }),
    Change("SplitAtDistance",
           [](PolyBase& p) {
               VARIANT_BOOL happened = VARIANT_FALSE;
               int32_t part = 0, vertex = 0;
               return p.SplitAtDistance(0.3, VARIANT_TRUE, VARIANT_FALSE, &happened, &part, &vertex);
           }),
    Change("InsertWKSPoints",
           [](PolyBase& p) {
               const WKSPoint points[] = {{1, 1}, {1, 2}};
               return p.InsertWKSPoints(-1, 2, points);
           }),
    Change("Densify", [](PolyBase& p) { return p.Densify(1, 0); }),
    Change("Generalize", [](PolyBase& p) { return p.Generalize(0.5); }),
    Change("RemovePoints", [](PolyBase& p) { return p.RemovePoints(1, 1); }),
    Change("RemoveGeometries", [](PolyBase& p) { return p.RemoveGeometries(0, 1); }),
    Change("Close", [](PolyBase& p) { return p.Close(); }),
    Change("SetWKSPoints",
           [](PolyBase& p) {
               const WKSPoint points[] = {{1, 1}, {1, 2}, {2, 2}};
               return p.SetWKSPoints(3, points);
           }),
    Change("SetEmpty", [](PolyBase& p) { return p.SetEmpty(); }),
    Change("AddPoint",
           [](PolyBase& p) {
               return p.AddPoint(Create<Point>(WKSPoint{7, 8}).Get(), nullptr, nullptr);
           }),
};

std::string AnswersOf(const Method& method, PolyBase& polycurve) {
    std::ostringstream out;
    method.call(polycurve, out);
    out << " -> " << ToText(ComPtr<PolyBase>(&polycurve)) << " " << polycurve.Extent().xMax;
    return out.str();
}

}  // namespace

TEST(PolycurveForms, AnswerAlike) {
    using Make = std::function<ComPtr<PolyBase>()>;
    std::vector<std::pair<std::string, Make>> polycurves;
    for (const char* text : {"LINESTRING EMPTY", "POLYGON Z EMPTY", "LINESTRING (0 0, 3 0, 3 4, 6 4)",
                             "MULTILINESTRING Z ((0 0 nan, 3 0 5, 3 4 6), (8 8 1, 9 9 1))",
                             "MULTILINESTRING ((0 0, 4 0), (5 5), (6 6, 6 7))",
                             "LINESTRING ZM (0 0 1 2, 0 0 5 3, 4 4 5 nan)", "POLYGON ((0 0, 0 4, 4 4, 4 0, 0 0))",
                             "MULTIPOLYGON Z (((0 0 1, 0 9 1, 9 9 2, 9 0 2, 0 0 1), (1 1 1, 3 1 1, 3 3 1, 1 1 1)), "
                             "((20 0 1, 20 5 1, 25 5 1, 20 0 1)))",
                             "POLYGON ((0 0, 0 4, 4 4, 4 0))"}) {
        polycurves.emplace_back(text, [=] { return ComPtr<PolyBase>(OwnPolycurve(FromText(text).Get())); });
    }
    polycurves.emplace_back("curves", [] {
        PolycurveData arcs;
        arcs.StartPart();
        arcs.Add({0, 0});
        arcs.AddCurve(ArcThrough({0, 0}, {1, 1}, {2, 0}));
        arcs.AddCurve(BezierCore{{2, 0}, {3, 3}, {4, -3}, {5, 0}});
        arcs.Add({9, 0});
        return NewPolycurve(std::move(arcs), nullptr);
    });
    // A buffer that a caller lends stays as it is, whatever is done.
    int64_t size = 0;
    const auto source = ComPtr<PolyBase>(OwnPolycurve(FromText("POLYGON Z ((0 0 1, 0 4 2, 4 4 3, 0 0 1))").Get()));
    ASSERT_EQ(source->WriteShapeEx(0, 0, nullptr, &size), S_OK);
    std::vector<double> lent(static_cast<size_t>(size) / sizeof(double) + 1);
    auto* const bytes = reinterpret_cast<uint8_t*>(lent.data());
    ASSERT_EQ(source->WriteShapeEx(0, size, bytes, nullptr), S_OK);
    const std::vector<double> before = lent;
    polycurves.emplace_back("lent", [=] {
        const auto polygon = NewPolycurve({.areas = true}, nullptr);
        EXPECT_EQ(polygon->ReadShapeEx(ShapeImportKeepBuffer, size, bytes, nullptr), S_OK);
        return polygon;
    });

    for (const auto& [name, make] : polycurves) {
        for (const Method& method : kMethods) {
            const auto arrays = make(), parts = make();
            ComPtr<IGeometry> part;
            parts->GetGeometry(0, part.Receive());
            EXPECT_EQ(AnswersOf(method, *arrays), AnswersOf(method, *parts)) << name << ": " << method.name;
        }
    }
    EXPECT_EQ(std::memcmp(lent.data(), before.data(), static_cast<size_t>(size)), 0);
}

}  // namespace ZEPH
