/*
 * Checks which calls each kind of geometry makes on a program's factory when CreateYnkShape turns
 * it into a shape. One recorder plays the factory and its shapes, so a single log holds the calls
 * in the order they came. Each case pairs a geometry with the log it should leave, and all cases
 * share one clip.
 */
#include "zeph/Outlines.h"

#include <gtest/gtest.h>

#include <sstream>

#include "geometry/formats/TestGeometries.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/multipatch/SurfacePatch.h"
#include "geometry/points/Envelope.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "platform/com/PlainObject.h"

namespace ZEPH {

namespace {

// A factory that is its own shapes, and writes down what is done to it.
struct Recorder final : PlainObject<Recorder, IYnkShapeFactory, IYnkPoints, IYnkSimplePathAccess, IYnkShapeList> {
    std::ostringstream calls;

    // Puts a blank after each word, which is why the expected texts end in one. The answer is S_OK
    // whatever was noted, so no noted call fails here.
    template <class... Words>
    HRESULT Note(const Words&... words) {
        ((calls << words << ' '), ...);
        return S_OK;
    }

    // The shape handed out is this object again, with a reference of its own for the caller to
    // release.
    HRESULT CreatePath(IUnknown** path) override { return Give(path, Query<IUnknown>(this).Detach()); }
    HRESULT CreatePoints(IYnkPoints** points) override { return Give(points, Query<IYnkPoints>(this).Detach()); }
    HRESULT CreateList(IYnkShapeList** list) override { return Give(list, Query<IYnkShapeList>(this).Detach()); }
    void Lock() override { Note("("); }
    void Unlock() override { Note(")"); }

    HRESULT UseZs() override { return Note("Z"); }
    HRESULT AddPoints(const WKSPoint* points, int32_t count) override { return Note(count, "from", points->x); }
    HRESULT AddPointZs(const WKSPointZ* points, int32_t count) override { return Note(count, "from", points->z); }

    HRESULT ReserveMemory(int32_t points, int32_t, IUnknown*, uint32_t) override { return Note("room", points); }
    HRESULT UseHeights() override { return Note("Z"); }
    HRESULT UseMeasures() override { return Note("M"); }
    // Each vertex becomes one number, so 3 4 is written as 34 and 0 4 as 4. That stays readable
    // only while the coordinates are single digits.
    HRESULT AddFigure(const WKSPoint* points, const double* zs, const double*, int32_t count, VARIANT_BOOL) override {
        for (const WKSPoint& p : std::span(points, static_cast<size_t>(count))) Note(10 * p.x + p.y);
        return zs ? Note("up to", zs[count - 1]) : S_OK;
    }
    HRESULT MoveTo(const OutlineVertex* start) override { return Note("from", start->point.x, start->point.y); }
    HRESULT LineTo(const OutlineVertex* to) override { return Note("line", to->point.x, to->point.y); }
    HRESULT ArcTo(const OutlineVertex* to, const OutlineArc* arc) override {
        return Note(arc->isCounterClockwise ? "left" : "right", "round", arc->center.x, arc->center.y, "to",
                    to->point.x, to->point.y);
    }
    HRESULT BezierTo(const OutlineVertex* to, const WKSPoint*, const WKSPoint* control) override {
        return Note("curve", control->x, control->y, to->point.x, to->point.y);
    }
    HRESULT CloseFigure() override { return Note("closed"); }
    HRESULT PutExtent(const WKSEnvelope*) override { return Note("extent"); }
    HRESULT AddShape(IUnknown*) override { return Note("added"); }
};

}  // namespace

TEST(Outlines, GeometriesFillTheShapesOfAFactory) {
    std::vector<WKSPointZ> positions;
    // Both x and height grow with the index, so the log tells which point a batch begins with:
    // height 1042 is point 42.
    for (double i = 0; i < 100; ++i) positions.push_back({i, 2, 1000 + i});
    const auto flat = Create<Multipoint>(), high = Create<Multipoint>();
    flat->SetWKSPointZs(100, positions.data());
    high->SetWKSPointZs(100, positions.data());
    // Both multipoints were given the same heights, but only this one is expected to pass them on.
    high->PutZAware(VARIANT_TRUE);
    const auto surface = Create<MultiPatch>();
    for (const double shift : {0, 60}) {
        // The two triangles of a strip are expected as 0 4 40 and 40 4 44, both clockwise, with
        // room for 6. The second strip starts at x 60, beyond the clip.
        std::vector<WKSPointZ> corners{{0, 0, 0}, {0, 4, 0}, {4, 0, 0}, {4, 4, 0}};
        for (WKSPointZ& corner : corners) corner.x += shift;
        const auto strip = Create<TriangleStrip>();
        strip->SetWKSPointZs(4, corners.data());
        surface->AddGeometry(strip->This(), nullptr, nullptr);
    }
    // A ring with a straight side and an arc back to its start, so that it is drawn segment by
    // segment instead of added whole.
    PolycurveData curves{.areas = true};
    curves.StartPart();
    curves.Add({0, 0});
    curves.Add({0, 2});
    curves.AddCurve(ArcAbout({0, 1}, {0, 2}, {0, 0}, false, true));
    const struct {
        ComPtr<IYnkShape> geometry;
        const char* calls;
    } cases[] = {
        {Create<Point>(WKSPoint{1, 2}), "1 from 1 "},
        {Create<Point>(WKSPoint{-1, 2}), ""},  // beside the clip
        {flat, "64 from 0 36 from 64 "},
        {high, "Z 42 from 1000 42 from 1042 16 from 1084 "},
        {Create<Envelope>(WKSEnvelope{1, 2, 3, 4}), "( room 4 14 34 32 12 extent ) "},
        {Create<Envelope>(), ""},
        {Query<IYnkShape>(FromText("POLYGON ((0 0, 0 4, 4 4, 0 0))")), "( room 3 0 4 44 extent ) "},
        {Query<IYnkShape>(FromText("MULTILINESTRING ((1 2, 3 4, 1 2), (7 8, 9 9))")),
         "( room 5 12 34 12 78 99 extent ) "},
        {Query<IYnkShape>(FromText("LINESTRING Z (1 2 5, 3 4 6)")), "( room 2 Z 12 34 up to 6 extent ) "},
        {ComPtr<IYnkShape>(NewPolycurve(std::move(curves), nullptr).Get()),
         "( room 2 from 0 0 line 0 2 right round 0 1 to 0 0 closed extent ) "},
        {surface, "( room 6 0 4 40 40 4 44 extent added ) "},  // one strip lies beside the clip
    };
    // Lines are not cut at it: the part from 7 8 to 9 9 lies outside, yet it is expected along
    // with the other part.
    const WKSEnvelope clip{0, 0, 5, 5};
    for (const auto& c : cases) {
        const auto recorder = ComPtr<Recorder>::Adopt(new Recorder);
        ComPtr<IUnknown> shape;
        const auto factory = Query<IUnknown>(recorder);
        EXPECT_EQ(c.geometry->CreateYnkShape(factory.Get(), &clip, 0, nullptr, shape.Receive()), S_OK);
        EXPECT_EQ(recorder->calls.str(), c.calls);
        // Where no calls are expected, the answer is still S_OK, but there must be no shape.
        EXPECT_EQ(static_cast<bool>(shape), *c.calls != 0);
    }
}

}  // namespace ZEPH
