// Geometries of one map, and points, lines and transformations that come in the coordinates of another. One loop over the
// classes asks each question of all that answer it.

#include <gtest/gtest.h>

#include "geometry/curves/EllipticArc.h"
#include "geometry/formats/TestBytes.h"
#include "geometry/formats/TestGeometries.h"
#include "geometry/points/Envelope.h"
#include "geometry/segments/CircularArc.h"
#include "geometry/segments/Line.h"
#include "math/curves/EllipticArcFitting.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "runtime/AllocationFaults.h"
#include "spatialref/systems/TestReferences.h"
#include "transform/AffineTransformation2D.h"
#include "zeph/Collections.h"
#include "zeph/Containers.h"
#include "zeph/MultiPatches.h"
#include "zeph/Operators.h"
#include "zeph/Paths.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

// The first counts in metres and the second in degrees, so coordinates taken for the wrong one are
// off by far more than the tolerances below.
static constexpr int kZone = 32633, kGlobe = 4326;
// Measured from the corner, the place is at 104, 30. The nearest spot of the square is 100, 30, at
// 4 m, and the nearest vertex is 100, 0, at about 30.27 m.
static constexpr WKSPoint kCorner{500000, 5000000}, kPlace{500104, 5000030};  // the place lies beside a square of 100 m

// Tests ask and edit such clones, so that the sample stays as it was for the next question.
static ComPtr<IGeometry> CopyOf(IGeometry& geometry) {
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&geometry)->Clone(copy.Receive()));
    return RequiredInterface<IGeometry>(copy);
}

// Answers the first part itself, not a copy. What is done to it afterwards concerns the whole as
// well, which many tests below rely on.
static ComPtr<IGeometry> PartOf(const ComPtr<IGeometry>& polycurve) {
    ComPtr<IGeometry> part;
    Check(RequiredInterface<IGeometryCollection>(polycurve)->GetGeometry(0, part.Receive()));
    return part;
}

struct Sample {
    const char* name;
    ComPtr<IGeometry> geometry;
};

// The corners of a square, or as many of them as the class can hold.
static std::vector<Sample> SamplesOfAllClasses() {
    const auto zone = Reference(kZone);
    // The texts are written in small numbers around 0 and then moved to the corner. The reference
    // is there from the start, so the move is one in metres.
    const auto here = [&](const char* text) {
        const auto geometry = FromText(text, zone.Get());
        Check(RequiredInterface<ITransform2D>(geometry)->Move(kCorner.x, kCorner.y));
        return geometry;
    };
    const auto line = here("LINESTRING (0 0, 0 100, 100 100, 100 0, 0 0)");
    const auto area = here("POLYGON ((0 0, 0 100, 100 100, 100 0, 0 0))");
    // The left side of the square, on which the samples of single segments are built.
    const WKSPoint start = kCorner, end = kCorner + WKSPoint{0, 100};
    const auto surface = NewGeometry(CLSID_MultiPatch, zone.Get());
    const auto flat = here("POLYGON Z ((0 0 5, 0 100 5, 100 100 5, 100 0 5, 0 0 5))");
    Check(RequiredInterface<IGeometryCollection>(surface)->AddGeometry(PartOf(flat).Get(), nullptr, nullptr));
    const auto bag = NewGeometry(CLSID_GeometryBag, zone.Get());
    // The bag gets a clone, so that it shares no part with the polyline that is a sample of its
    // own.
    Check(RequiredInterface<IGeometryCollection>(bag)->AddGeometry(CopyOf(*line).Get(), nullptr, nullptr));
    return {
        {"point", here("POINT (0 0)")},
        {"multipoint", here("MULTIPOINT (0 0, 0 100, 100 100, 100 0)")},
        {"envelope", Query<IGeometry>(Create<Envelope>(EnvelopeOf(start, start + WKSPoint{100, 100}), zone.Get()))},
        {"line", Query<IGeometry>(Create<Line>(LineCore{start, end}, zone.Get()))},
        {"arc", Query<IGeometry>(
                    Create<CircularArc>(ArcAbout(kCorner, start + WKSPoint{100, 0}, end, true, true), zone.Get()))},
        {"elliptic arc",
         Query<IGeometry>(Create<EllipticArc>(QuarterEllipse(start, end + WKSPoint{50, 0}, false, 0), zone.Get()))},
        {"path", PartOf(CopyOf(*line))},
        {"ring", PartOf(CopyOf(*area))},
        {"polyline", line},
        {"polygon", area},
        {"surface", surface},
        {"bag", bag},
    };
}

static double SumOf(IPoint& point) { return PositionOf(&point).x + PositionOf(&point).y; }
static double SumOf(IGeometry& geometry) {
    // The weights differ so that changes at opposite sides cannot cancel. If a box grows by d to
    // the left and to the right, the sum changes by -d + 3d = 2d, where equal weights would give
    // 0. A move by d along x gives 4d, one along y gives 6d.
    const WKSEnvelope e = ExtentOf(&geometry);
    return e.xMin + e.yMin + 3 * e.xMax + 5 * e.yMax;
}

// Each question is put to a class twice, once with the place in metres and once with the same
// place in degrees, and both answers must agree. The answer in metres is the measure, so no
// expected numbers have to be written down for the classes.
TEST(MixedReferences, PointsInDegreesAreTakenForThePlacesThatTheyAre) {
    // Each answers one number, or throws where the class does not have the method.
    using Question = double (*)(IGeometry&, IPoint&);
    static constexpr struct {
        const char* name;
        Question ask;
    } kQuestions[] = {
        {"HitTest",
         [](IGeometry& geometry, IPoint& place) {
             double distance = kNoValue;
             // A radius of -1 sets no limit, so every class that has vertices can answer with the
             // distance to its nearest one.
             Check(RequiredInterface<IHitTest>(&geometry)->HitTest(&place, -1, HitVertex, nullptr, &distance, nullptr,
                                                                   nullptr, nullptr, nullptr));
             return distance;
         }},
        {"QueryNearestPoint",
         [](IGeometry& geometry, IPoint& place) {
             const auto nearest = NewPoint();
             Check(RequiredInterface<IProximityOperator>(&geometry)->QueryNearestPoint(&place, 0, nearest.Get()));
             return SumOf(*nearest);
         }},
        {"QueryPointAndDistance",
         [](IGeometry& geometry, IPoint& place) {
             double along = 0, from = 0;
             // Both distances go into one number, so an error in either shows. On the polyline the
             // nearest spot is 100 + 100 + 70 = 270 m along and 4 m away, 274 in all.
             Check(RequiredInterface<ICurve>(&geometry)->QueryPointAndDistance(0, &place, VARIANT_FALSE, nullptr,
                                                                               &along, &from, nullptr));
             return along + from;
         }},
        {"PutToPoint",
         [](IGeometry& geometry, IPoint& place) {
             // The new end shows in the extent. The line sample, which ran from 0, 0 to 0, 100,
             // then reaches to 104, 30 from the corner.
             Check(RequiredInterface<ICurve>(&geometry)->PutToPoint(&place));
             return SumOf(geometry);
         }},
        {"SplitAtPoint",
         [](IGeometry& geometry, IPoint& place) {
             VARIANT_BOOL split;
             int32_t part, vertex;
             Check(RequiredInterface<IPolycurve>(&geometry)->SplitAtPoint(&place, VARIANT_FALSE, VARIANT_FALSE, &split,
                                                                          &part, &vertex));
             return SumOf(geometry);
         }},
        {"Scale",
         [](IGeometry& geometry, IPoint& place) {
             // Twice the size about the place: the corner, 104 m to the left of it and 30 m below,
             // ends up 208 m to the left and 60 m below.
             Check(RequiredInterface<ITransform2D>(&geometry)->Scale(&place, 2, 2));
             return SumOf(geometry);
         }},
        {"ConstructThroughThreePoints",
         [](IGeometry& geometry, IPoint& place) {
             // These two have no reference and are taken as plain numbers of the arc's map. Only
             // the third point comes in metres or degrees, so only its treatment can tell the
             // answers apart.
             const auto from = Create<Point>(kCorner), middle = Create<Point>(kCorner + WKSPoint{50, 60});
             Check(RequiredInterface<IConstructCircularArc>(&geometry)->ConstructThroughThreePoints(
                 from.Get(), middle.Get(), &place, VARIANT_FALSE));
             return SumOf(geometry);
         }},
        {"ConstructCircle",
         [](IGeometry& geometry, IPoint& place) {
             // The radius is a plain number in the units of the arc, whatever the reference of the
             // centre. Around the place the circle reaches from 97 to 111 along x, measured from
             // the corner.
             Check(RequiredInterface<IConstructCircularArc>(&geometry)->ConstructCircle(&place, 7, VARIANT_TRUE));
             return SumOf(geometry);
         }},
        {"ConstructAngleBisector",
         [](IGeometry& geometry, IPoint& place) {
             const auto a = Create<Point>(kCorner), vertex = Create<Point>(kCorner + WKSPoint{50, 60});
             Check(RequiredInterface<IConstructLine>(&geometry)->ConstructAngleBisector(a.Get(), vertex.Get(), &place,
                                                                                        7, VARIANT_TRUE));
             return SumOf(geometry);
         }},
        {"SetCircle",
         [](IGeometry& geometry, IPoint& place) {
             Check(RequiredInterface<ISegmentCollection>(&geometry)->SetCircle(&place, 7));
             return SumOf(geometry);
         }},
        {"ConstructRigidStretch",
         [](IGeometry& geometry, IPoint& place) {
             const auto path = RequiredInterface<IConstructPath>(&geometry);
             // The path is source and result at once, so the construction has to cope with reading
             // what it replaces.
             Check(path->ConstructRigidStretch(RequiredInterface<IPath>(&geometry).Get(), 1, 0, 2, &place));
             return SumOf(geometry);
         }},
        {"CenterAt",
         [](IGeometry& geometry, IPoint& place) {
             // The box keeps its 100 m on each side and comes to reach from 54 to 154 along x,
             // measured from the corner.
             Check(RequiredInterface<IEnvelope>(&geometry)->CenterAt(&place));
             return SumOf(geometry);
         }},
    };
    // The second point starts as a copy of the first and is then projected, so both name one place
    // in different numbers.
    const auto inMetres = Create<Point>(kPlace, Reference(kZone).Get()), inDegrees = Create<Point>(*inMetres);
    Check(inDegrees->Project(Reference(kGlobe).Get()));
    for (const auto& [name, ask] : kQuestions) {
        int answers = 0;
        // The samples are built anew for each question, and `answer` clones them once more, so no
        // edit reaches another question.
        for (const Sample& sample : SamplesOfAllClasses()) {
            SCOPED_TRACE(testing::Message() << name << " of a " << sample.name);
            const auto answer = [&](Point& place) {
                double number = kNoValue;
                // A method that is missing or fails throws out of `ask`. The boundary turns that
                // into a result that is dropped here, and the number stays without a value.
                AtBoundary([&] {
                    number = ask(*CopyOf(*sample.geometry), place);
                    return S_OK;
                });
                return number;
            };
            const double expected = answer(*inMetres), found = answer(*inDegrees);
            // Only a failure with metres excuses a class. If metres work and degrees do not,
            // `found` has no value and the comparison below fails.
            if (!HasValue(expected)) continue;
            // A hundredth of a millimetre leaves room for the rounding on the way through degrees,
            // and for little else.
            EXPECT_NEAR(found, expected, 1e-5);
            ++answers;
        }
        // Without this, a question that no class can answer would skip all samples and pass.
        EXPECT_GT(answers, 0) << name;
    }
}

TEST(MixedReferences, LinesInDegreesAreTakenForThePlacesThatTheyAre) {
    // The line comes up through y = 0 at x = 30 and goes down through it again at x = 60. The
    // edited line lies along y = 0 from 0 to 100, so it is met twice.
    const auto inMetres = FromText("LINESTRING (30 -10, 30 20, 60 20, 60 -10)", Reference(kZone).Get());
    Check(RequiredInterface<ITransform2D>(inMetres)->Move(kCorner.x, kCorner.y));
    const auto inDegrees = CopyOf(*inMetres);
    Check(inDegrees->Project(Reference(kGlobe).Get()));
    const auto edit = [&](const ComPtr<IGeometry>& line, const char* method) {
        const auto edited = FromText("LINESTRING (0 0, 100 0)", Reference(kZone).Get());
        Check(RequiredInterface<ITransform2D>(edited)->Move(kCorner.x, kCorner.y));
        VARIANT_BOOL isDone = VARIANT_FALSE;
        // Compared as strings, since two equal literals need not have the same address.
        if (method == std::string("Reshape")) {
            // The piece from 30 to 60 gives way to the detour over the top: 30 + 20 + 30 + 20 + 40
            // = 140 m where there were 100.
            Check(RequiredInterface<IPolyline>(edited)->Reshape(RequiredInterface<IPath>(PartOf(line)).Get(), &isDone));
        } else {
            // Shortened to a tenth about its start, the line ends at x = 10, short of the target
            // at x = 30, and so has a way to be extended.
            Check(RequiredInterface<ITransform2D>(edited)->Scale(Create<Point>(kCorner).Get(), 0.1, 1));
            const auto curve = RequiredInterface<ICurve>(edited), target = RequiredInterface<ICurve>(line);
            Check(RequiredInterface<IConstructCurve>(edited)->ConstructExtendedCopy(curve.Get(), target.Get(), 0,
                                                                                    &isDone));
        }
        // If neither run changed anything, the two lengths would still agree, so the flag has to
        // be asked for separately.
        EXPECT_TRUE(isDone) << method;
        return Length(ViewOf(*edited));
    };
    for (const char* const method : {"Reshape", "ConstructExtendedCopy"}) {
        EXPECT_NEAR(edit(inDegrees, method), edit(inMetres, method), 1e-5) << method;
    }
}

// A small extent in degrees covers about the same on the map.
TEST(MixedReferences, ExtentsAndVectorsInDegreesAreTakenForWhatTheyAre) {
    const auto zone = Reference(kZone), globe = Reference(kGlobe);
    // A thousandth of a degree each way. At latitude 45 that is about 78.8 m towards the east, and
    // x starts at 500000 because 15 degrees is the middle of the zone.
    const auto extent = Create<Envelope>(WKSEnvelope{15, 45, 15.001, 45.001}, globe.Get());
    const auto ring =
        RequiredInterface<ISegmentCollection>(PartOf(FromText("POLYGON ((0 0, 0 1, 1 1, 0 0))", zone.Get())));
    EXPECT_EQ(ring->SetRectangle(extent.Get()), S_OK);
    // Starting from 500000, the width of 78.8 m gives the right edge. Degrees taken for metres
    // would put it at 15.001.
    EXPECT_NEAR(ExtentOf(RequiredInterface<IGeometry>(ring).Get()).xMax, 500078.8, 0.1);

    ComPtr<ISpatialReference> coarse;
    auto& environment = SpatialReferenceEnvironment::OfThread();
    Check(environment.ConstructLowPrecisionSpatialReference(VARIANT_FALSE, zone.Get(), extent.Get(), coarse.Receive()));
    WKSEnvelope domain;
    Check(coarse->GetXYDomain(&domain.xMin, &domain.xMax, &domain.yMin, &domain.yMax));
    // The domain must hold the extent as it lies on the map, from 500000 to about 500078. One
    // built from the bare numbers would lie around 15.
    EXPECT_TRUE(domain.xMin < 500000 && domain.xMax > 500078) << domain.xMin << ' ' << domain.xMax;

    const auto east = Create<Line>(LineCore{{15, 45}, {15.001, 45}}, globe.Get());
    // The heights at the two ends make the line rise by 9, so that the area is extruded into a
    // body and not merely shifted.
    Check(RequiredInterface<ISegment>(east)->PutAttributeValues(kVertexZ, 0, 9));
    const auto area = FromText("POLYGON ((0 0, 0 10, 10 10, 10 0, 0 0))", zone.Get());
    const auto body = RequiredInterface<IConstructMultiPatch>(NewGeometry(CLSID_MultiPatch, zone.Get()));
    EXPECT_EQ(body->ExtrudeAlongLine(RequiredInterface<ILine>(east).Get(), area.Get()), S_OK);
    // The square ends at x = 10 and is carried 78.8 m to the east, which makes 88.8.
    EXPECT_NEAR(ExtentOf(RequiredInterface<IGeometry>(body).Get()).xMax, 88.8, 0.1);
}

// A new whole without a reference takes that of what is put into it.
TEST(MixedReferences, WhatIsPutIntoAWholeLiesWhereItLay) {
    static constexpr struct {
        const char* name;
        void (*fill)(IGeometry& whole, IGeometry& source);  // throws where either has no such method
    } kWays[] = {
        {"AddPoint",
         [](IGeometry& whole, IGeometry& source) {
             // One at a time: a whole without a reference takes that of the first point, and the
             // next two then come into a whole that already has one.
             for (const int32_t i : {0, 1, 2}) {
                 ComPtr<IPoint> point;
                 Check(RequiredInterface<IPointCollection>(&source)->GetPoint(i, point.Receive()));
                 Check(RequiredInterface<IPointCollection>(&whole)->AddPoint(point.Get(), nullptr, nullptr));
             }
         }},
        {"AddPointCollection",
         [](IGeometry& whole, IGeometry& source) {
             const auto points = RequiredInterface<IPointCollection>(&source);
             Check(RequiredInterface<IPointCollection>(&whole)->AddPointCollection(points.Get()));
         }},
        {"AddSegment",
         [](IGeometry& whole, IGeometry& source) {
             ComPtr<ISegment> segment;
             // The segment is fetched from a clone that is let go at the end of the statement, so
             // the source itself gives nothing away.
             Check(RequiredInterface<ISegmentCollection>(CopyOf(source))->GetSegment(1, segment.Receive()));
             Check(RequiredInterface<ISegmentCollection>(&whole)->AddSegment(segment.Get(), nullptr, nullptr));
         }},
        {"AddSegmentCollection",
         [](IGeometry& whole, IGeometry& source) {
             const auto segments = RequiredInterface<ISegmentCollection>(&source);
             Check(RequiredInterface<ISegmentCollection>(&whole)->AddSegmentCollection(segments.Get()));
         }},
        {"AddGeometry",
         [](IGeometry& whole, IGeometry& source) {
             // A clone of the part, so that the source keeps its own and does not have to share
             // it.
             const auto part = CopyOf(*PartOf(ComPtr(&source)));
             Check(RequiredInterface<IGeometryCollection>(&whole)->AddGeometry(part.Get(), nullptr, nullptr));
         }},
        {"AddGeometryCollection",
         [](IGeometry& whole, IGeometry& source) {
             const auto parts = RequiredInterface<IGeometryCollection>(&source);
             Check(RequiredInterface<IGeometryCollection>(&whole)->AddGeometryCollection(parts.Get()));
         }},
        {"parts that are filled later, each on another map",
         [](IGeometry& whole, IGeometry& source) {
             // The same place on a third map. The two parts are later filled from two maps, yet
             // together they cover no more than the source does, so the expected sum stays the
             // same.
             const auto elsewhere = CopyOf(source);
             Check(elsewhere->Project(Reference(32632).Get()));
             const ComPtr<IGeometry> sources[] = {ComPtr(&source), elsewhere};
             std::vector<ComPtr<IGeometry>> parts;
             for (size_t i = 0; i < 2; ++i) {
                 parts.push_back(CopyOf(*PartOf(ComPtr(&source))));
                 // Empty and without a reference, the part tells the whole nothing when it is
                 // added. What it is filled with later brings the reference along.
                 Check(parts[i]->SetEmpty());
                 Check(parts[i]->PutSpatialReference(nullptr));
                 Check(RequiredInterface<IGeometryCollection>(&whole)->AddGeometry(parts[i].Get(), nullptr, nullptr));
             }
             // Filling starts only when both parts are in the whole. The source comes first, so a
             // whole that has no reference must end up with that of the source and not with the
             // other one.
             for (size_t i = 0; i < 2; ++i) {
                 const auto points = RequiredInterface<IPointCollection>(sources[i]);
                 Check(RequiredInterface<IPointCollection>(parts[i])->AddPointCollection(points.Get()));
             }
             // A surface looks at its parts only then.
             if (Query<IMultiPatch>(&whole)) Check(RequiredInterface<IGeometryCollection>(&whole)->GeometriesChanged());
         }},
    };
    const auto zone = Reference(kZone), globe = Reference(kGlobe);
    for (const auto& [name, fill] : kWays) {
        int answers = 0;
        for (const Sample& sample : SamplesOfAllClasses()) {
            for (const GUID& classId :
                 {CLSID_Multipoint, CLSID_Path, CLSID_Ring, CLSID_Polyline, CLSID_Polygon, CLSID_MultiPatch}) {
                // `own` is the reference of the new whole, or null for none, and `theirs` that of
                // the source. Answers without a value mean that the class cannot be filled this
                // way.
                const auto sumOf = [&](ISpatialReference* own, ISpatialReference* theirs) {
                    const auto filled = NewGeometry(classId, own), source = CopyOf(*sample.geometry);
                    // Goes to a clone of the sample, so the next pair of references starts from
                    // the original again.
                    Check(source->Project(theirs));
                    const HRESULT result = AtBoundary([&] {
                        fill(*filled, *source);
                        return S_OK;
                    });
                    if (Failed(result)) return kNoValue;
                    const auto whole = CopyOf(*filled);  // the first thing that anybody asks for
                    // A whole keeps a reference that it had, and one without takes on that of the
                    // source.
                    EXPECT_EQ(SpatialReferenceOf(*whole), ComPtr(own ? own : theirs));
                    // Whichever reference the whole has by now, the sums are compared in metres on
                    // one map.
                    Check(whole->Project(zone.Get()));
                    return SumOf(*whole);
                };
                // Whole and source on the same map need no projection, which makes this the
                // measure for the two mixed cases below.
                const double expected = sumOf(zone.Get(), zone.Get());
                if (!HasValue(expected)) continue;
                SCOPED_TRACE(testing::Message() << name << " of a " << sample.name);
                // First a whole in metres that receives degrees, then one without a reference,
                // which must adopt the degrees.
                EXPECT_NEAR(sumOf(zone.Get(), globe.Get()), expected, 1e-5);
                EXPECT_NEAR(sumOf(nullptr, globe.Get()), expected, 1e-5);
                ++answers;
            }
        }
        EXPECT_GT(answers, 0) << name;
    }
}

TEST(MixedReferences, PointsThatTheMapCannotShowStayOut) {
    const auto globe = Reference(kGlobe);
    for (const GUID& classId : {CLSID_Multipoint, CLSID_Path, CLSID_Polyline}) {
        const auto whole = RequiredInterface<IPointCollection>(NewGeometry(classId, Reference(3857).Get()));
        // The Mercator map of the whole reaches to infinity at the poles, so the point at latitude
        // 90 has no image on it, while its neighbours at 50 and 51 do.
        const auto a = Create<Point>(WKSPoint{8, 50}, globe.Get()), pole = Create<Point>(WKSPoint{9, 90}, globe.Get()),
                   b = Create<Point>(WKSPoint{10, 51}, globe.Get());
        IPoint* const points[] = {a.Get(), pole.Get(), b.Get()};
        // The call succeeds although one of the points stays out. Callers see that only from the
        // count, which is 2 and not 3.
        EXPECT_EQ(whole->AddPoints(3, points), S_OK);
        int32_t count = 0;
        Check(whole->PointCount(&count));
        EXPECT_EQ(count, 2);
    }
}

// A refused call must undo or avoid three things: a projection of the good ring, a change to the
// ring without a reference, and the removal of either from the whole that held it before.
TEST(MixedReferences, OfPartsThatCannotAllComeNoneIsProjected) {
    const auto globe = Reference(kGlobe);
    for (const GUID& classId : {CLSID_Polygon, CLSID_MultiPatch, CLSID_GeometryBag}) {
        const auto whole = NewGeometry(classId, Reference(kZone).Get());
        const auto good = CopyOf(*PartOf(FromText("POLYGON ((15 45, 15 46, 16 46, 15 45))", globe.Get())));
        const auto bad = CopyOf(*good);
        // The ring has the same coordinates as the good one, but a projected system that was just
        // created and has been told of no projection. There is no way from it to the zone.
        Check(bad->PutSpatialReference(CreateObject<ISpatialReference>(CLSID_ProjectedCoordinateSystem).Get()));
        const auto sketch = FromText("POLYGON ((0 0, 0 1, 1 1, 0 0))"), ringOfSketch = PartOf(sketch);
        const auto home = NewGeometry(classId, globe.Get());
        const auto partsOfHome = RequiredInterface<IGeometryCollection>(home);
        // The good ring already belongs to another whole on its own map. Whether that tie survives
        // the failure is asked at the end.
        Check(partsOfHome->AddGeometry(good.Get(), nullptr, nullptr));
        // The bad ring stands last, so the failure comes when the other two have already been
        // looked at.
        IGeometry* const parts[] = {good.Get(), ringOfSketch.Get(), bad.Get()};
        const auto collection = RequiredInterface<IGeometryCollection>(whole);
        EXPECT_TRUE(Failed(collection->AddGeometries(3, parts)));
        int32_t count = -1;
        Check(collection->GeometryCount(&count));
        EXPECT_EQ(count, 0);
        EXPECT_EQ(SpatialReferenceOf(*good), globe);
        // The reference alone would not prove it, so the coordinates are compared as well: they
        // are still the degrees of the text.
        EXPECT_EQ(ExtentOf(good.Get()), (WKSEnvelope{15, 45, 16, 46}));
        // Moving the ring moves the sketch from 0 to 5, which shows that the ring has not left it.
        Check(RequiredInterface<ITransform2D>(ringOfSketch)->Move(5, 0));
        EXPECT_EQ(ExtentOf(sketch.Get()).xMin, 5);
        Check(RequiredInterface<ITransform2D>(good)->Move(5, 0));
        // A surface looks at its parts only when it is told that they changed. The other classes
        // are told the same, so that one check serves for all.
        Check(partsOfHome->GeometriesChanged());
        // From 15 to 20: the ring is still a part of its old whole and takes it along.
        EXPECT_EQ(ExtentOf(home.Get()).xMin, 20);
    }
}

TEST(MixedReferences, APlaceThatTheMapCannotShowChangesNoVertex) {
    // The zone of the trees has its middle at 3 degrees. This point on the equator is 90 degrees
    // away from it, where a transverse Mercator map runs to infinity.
    const auto beyond = Create<Point>(WKSPoint{93, 0}, Reference(kGlobe).Get());
    for (const bool isHeld : {false, true}) {
        const auto trees = FromText("MULTIPOINT (500000 200000)", Reference(32631).Get());
        // Asked once with nobody outside holding the vertex, and once while a caller holds it as a
        // point object.
        const auto held = isHeld ? PartOf(trees) : nullptr;
        EXPECT_EQ(RequiredInterface<IPointCollection>(trees)->UpdatePoint(0, beyond.Get()), GEOMETRY_E_EMPTY);
        EXPECT_EQ(ExtentOf(trees.Get()).xMin, 500000) << isHeld;
    }
}

// Whoever moves a part, a point or a segment moves it in the whole. But one that is projected lies where it lay.
TEST(MixedReferences, WholesStayWhereTheyAreWhenTheirPartsAreProjected) {
    using Fetch = ComPtr<IGeometry> (*)(IGeometry&);
    static constexpr struct {
        const char* name;
        Fetch fetch;
    } kFetches[] = {
        {"part",
         [](IGeometry& whole) { return Query<IGeometryCollection>(&whole) ? PartOf(ComPtr(&whole)) : nullptr; }},
        {"segment",
         [](IGeometry& whole) {
             ComPtr<ISegment> segment;
             const auto segments = Query<ISegmentCollection>(&whole);
             if (segments) Check(segments->GetSegment(0, segment.Receive()));
             return Query<IGeometry>(segment);
         }},
    };
    static constexpr struct {
        const char* name;
        int there;
        // How far the part is moved before it is taken away. This much the whole must still
        // follow.
        double metres;
        void (*take)(IGeometry& part, ISpatialReference& there);
    } kWays[] = {
        {"projected", kGlobe, 0, [](IGeometry& part, ISpatialReference& there) { Check(part.Project(&there)); }},
        {"moved and projected", kGlobe, 5,
         [](IGeometry& part, ISpatialReference& there) { Check(part.Project(&there)); }},
        {"told of no reference, and then of another one", 32632, 0,
         [](IGeometry& part, ISpatialReference& there) {
             // Held by a whole, a part without a reference of its own counts in that of the whole.
             // So the second call takes it to another map, although by then it has none itself.
             Check(part.PutSpatialReference(nullptr));
             Check(part.PutSpatialReference(&there));
         }},
    };
    for (const auto& [name, fetch] : kFetches) {
        for (const Sample& sample : SamplesOfAllClasses()) {
            for (const auto& [way, code, metres, take] : kWays) {
                SCOPED_TRACE(testing::Message() << name << " of a " << sample.name << " " << way);
                const auto there = Reference(code);
                if (Query<IGeometryBag>(sample.geometry)) continue;  // its members may have other references
                // The twin goes through the same fetch and the same move, but its part is not
                // taken anywhere. It tells where the whole ought to be.
                const auto whole = CopyOf(*sample.geometry), twin = CopyOf(*sample.geometry);
                const auto part = fetch(*whole), twinPart = fetch(*twin);
                if (!part) continue;
                for (const auto& moved : {part, twinPart})
                    Check(RequiredInterface<ITransform2D>(moved)->Move(metres, 0));
                take(*part, *there);
                // A projection to the map on which the whole already lies must change nothing, but
                // it gives the whole occasion to notice that the part has left.
                Check(whole->Project(Reference(kZone).Get()));  // where it is
                // From then on, all but surfaces don't follow it.
                if (!Query<IMultiPatch>(whole)) Check(RequiredInterface<ITransform2D>(part)->Move(0.01, 0));
                for (const auto& changed : {whole, twin}) {  // surfaces look at their parts only then
                    if (const auto parts = Query<IGeometryCollection>(changed)) Check(parts->GeometriesChanged());
                }
                // The last move of the part was 0.01, which is about 790 m in degrees and 1 cm in
                // metres. If the whole had followed, either would be far beyond the tolerance.
                EXPECT_NEAR(SumOf(*whole), SumOf(*twin), 1e-5);
                // The part that was taken keeps the reference it was given and is not drawn back
                // by its former whole.
                EXPECT_EQ(SpatialReferenceOf(*part), there);
            }
        }
    }
}

// On one map, wholes share what one has given to the other.
TEST(MixedReferences, WholesStayWhereTheyAreWhenAnotherOneTakesWhatTheyShareAway) {
    // Ways by which a second whole comes to hold the very points, segments or parts of the first,
    // with no projection between them, as both have the same reference.
    static constexpr struct {
        const char* name;
        void (*share)(IGeometry& whole, IGeometry& other);  // throws where either has no such method
    } kWays[] = {
        {"point",
         [](IGeometry& whole, IGeometry& other) {
             const auto points = RequiredInterface<IPointCollection>(&whole);
             Check(RequiredInterface<IPointCollection>(&other)->AddPointCollection(points.Get()));
         }},
        {"segment",
         [](IGeometry& whole, IGeometry& other) {
             ComPtr<ISegment> segment;
             Check(RequiredInterface<ISegmentCollection>(&whole)->GetSegment(0, segment.Receive()));
             Check(RequiredInterface<ISegmentCollection>(&other)->AddSegment(segment.Get(), nullptr, nullptr));
         }},
        {"part",
         [](IGeometry& whole, IGeometry& other) {
             const auto part = PartOf(ComPtr(&whole));
             Check(RequiredInterface<IGeometryCollection>(&other)->AddGeometry(part.Get(), nullptr, nullptr));
         }},
    };
    for (const auto& [name, share] : kWays) {
        int answers = 0;
        for (const Sample& sample : SamplesOfAllClasses()) {
            // Bags may hold members with different references, and surfaces look at their parts
            // only when told to, so the question does not fit either of them.
            if (Query<IGeometryBag>(sample.geometry) || Query<IMultiPatch>(sample.geometry)) continue;
            SCOPED_TRACE(testing::Message() << name << " of a " << sample.name);
            const auto whole = CopyOf(*sample.geometry), other = CopyOf(*sample.geometry);
            Check(other->SetEmpty());
            const HRESULT result = AtBoundary([&] {
                // A class without the method throws here and is skipped. The same call on `third`
                // below needs no such care, as the classes are the same.
                share(*whole, *other);
                return S_OK;
            });
            if (Failed(result)) continue;
            const auto third = CopyOf(*other);  // which takes no notice until the end
            Check(third->SetEmpty());
            share(*whole, *third);
            // Taken before anything leaves, this is the place that `third` has to answer with at
            // the end, after two departures.
            const double before = SumOf(*third);
            Check(other->Project(Reference(kGlobe).Get()));
            // A hundredth of a degree on top of the projection, so that a whole still tied to the
            // things would be carried off visibly.
            Check(RequiredInterface<ITransform2D>(other)->Move(0.01, 0));
            // Equal to the last digit: the whole must go on with the coordinates it had, not with
            // some that were projected there and back.
            EXPECT_EQ(SumOf(*whole), SumOf(*sample.geometry));
            const auto part = Query<IGeometryCollection>(whole) ? PartOf(whole) : nullptr;
            // Now the first whole loses its part as well. `third` has not been asked since the
            // things went, so it has to find its way past both departures.
            if (part) Check(part->Project(Reference(kGlobe).Get()));
            EXPECT_EQ(SumOf(*third), before);
            ++answers;
        }
        EXPECT_GT(answers, 0) << name;
    }
}

// Where they lie, and in which reference: the geometry and its parts.
static std::vector<std::pair<ComPtr<ISpatialReference>, double>> PlacesOf(const ComPtr<IGeometry>& whole) {
    // The whole comes first and its parts follow in order. Comparing two such lists compares
    // references and exact sums, so a single part that was changed makes them differ.
    std::vector<std::pair<ComPtr<ISpatialReference>, double>> places{{SpatialReferenceOf(*whole), SumOf(*whole)}};
    const auto parts = RequiredInterface<IGeometryCollection>(whole);
    int32_t count = 0;
    Check(parts->GeometryCount(&count));
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<IGeometry> part;
        Check(parts->GetGeometry(i, part.Receive()));
        places.emplace_back(SpatialReferenceOf(*part), SumOf(*part));
    }
    return places;
}

// Each way is tried with no allocation allowed, then with one, and so on until it succeeds. That
// makes each allocation on the way the one that fails once, and after each failure the whole must
// be as it was.
TEST(MixedReferences, WholesWithoutMemoryForTheWayStayWhereTheyAre) {
    const auto zone = Reference(kZone), nextZone = Reference(32632), globe = Reference(kGlobe);
    const struct {
        const char* name;
        std::function<HRESULT(IGeometry&)> go;
    } ways[] = {
        {"PutSpatialReference", [&](IGeometry& whole) { return whole.PutSpatialReference(nextZone.Get()); }},
        {"Project", [&](IGeometry& whole) { return whole.Project(globe.Get()); }},
    };
    const auto addPartsOf = [](const ComPtr<IGeometry>& whole, const ComPtr<IGeometry>& to) {
        const auto parts = RequiredInterface<IGeometryCollection>(whole);
        Check(RequiredInterface<IGeometryCollection>(to)->AddGeometryCollection(parts.Get()));
    };
    for (const auto& [name, go] : ways) {
        for (const char* const text : {"MULTIPOINT (500000 0)", "LINESTRING (500000 0, 500100 50)",
                                       "POLYGON ((500000 0, 500000 9, 500100 50, 500000 0))"}) {
            SCOPED_TRACE(testing::Message() << name << " of " << text);
            // What the library makes once and keeps is made now.
            Check(go(*FromText(text, zone.Get())));
            // If the two zones counted as equal, the new reference would not change the places,
            // and the comparison after a success would say nothing.
            EXPECT_FALSE(SpatialReferencesEqual(zone.Get(), nextZone.Get()));
            size_t allowed = 0;
            for (bool hasFailed = true; hasFailed; ++allowed) {
                const auto whole = FromText(text, zone.Get()), other = CopyOf(*whole);
                // The whole gets a second part from a clone, so that a failure can fall between
                // the first part and the second.
                addPartsOf(CopyOf(*whole), whole);
                // The other whole holds the same parts. They have to leave it on the way, which is
                // where copies, and so memory, are needed.
                addPartsOf(whole, other);
                const auto before = PlacesOf(whole), others = PlacesOf(other);
                {
                    // The inner block ends the fault before the checks, which need memory
                    // themselves.
                    const AllocationFault fault(allowed);
                    hasFailed = Failed(go(*whole));
                    // The call fails exactly when an allocation was refused. Success in spite of a
                    // refusal would mean that something was left out quietly.
                    EXPECT_EQ(hasFailed, fault.Happened());
                }
                // One comparison for both outcomes: after a failure the places are the same as
                // before, and after a success they must differ.
                EXPECT_EQ(PlacesOf(whole) == before, hasFailed);
                // Whatever becomes of the first whole, the one that shared its parts stays where
                // it was, also when the call succeeded.
                EXPECT_EQ(PlacesOf(other), others);
            }
            // The counter is raised once more after the run that succeeds. A value of 1 would mean
            // that the first run went through without memory, and then no failure would have been
            // tried.
            EXPECT_GT(allowed, 1u);
        }
    }
}

TEST(MixedReferences, WholesStayWhereTheyAreWhenTheirPartsGoToTheGlobeInSpace) {
    const auto globe = Reference(kGlobe);
    const std::pair<GUID, const char*> layers[] = {
        {CLSID_Multipoint, "MULTIPOINT Z (9 51 5, 9 52 5)"},
        {CLSID_Polyline, "LINESTRING Z (9 51 5, 10 52 5)"},
        {CLSID_Polygon, "POLYGON Z ((9 51 5, 9 52 5, 10 51 5, 9 51 5))"},
    };
    for (const auto& [classId, text] : layers) {
        const auto layer = FromText(text, globe.Get()), drawn = NewGeometry(classId, globe.Get());
        // The new whole takes the parts of the layer, so for now both hold the same ones.
        Check(RequiredInterface<IGeometryCollection>(drawn)->AddGeometryCollection(
            RequiredInterface<IGeometryCollection>(layer).Get()));
        // Degrees and heights become distances from the centre of the earth. They are written into
        // parts that the layer holds too, so these must leave it first.
        EXPECT_EQ(RequiredInterface<ITransform3D2>(drawn)->ConvertToGeocentric(), S_OK);
        EXPECT_EQ(ToText(layer), text);
        const auto tree = Query<ITransform3D2>(PartOf(layer));
        // The same for a single part that a caller takes from the layer, where the class of the
        // part can do it alone.
        if (tree) Check(tree->ConvertToGeocentric());
        EXPECT_EQ(ToText(layer), text);
    }
}

TEST(MixedReferences, WhatIsFilledOnAnotherMapLeavesItsWhole) {
    static constexpr struct {
        const char* name;
        // `square` is the geometry that is asked, `near` a point beside it, and `tree` the point
        // to be filled, which belongs to a multipoint on another map.
        HRESULT (*ask)(IGeometry& square, IPoint& near, IPoint& tree);
    } kQuestions[] = {
        {"QueryNearestPoint",
         [](IGeometry& square, IPoint& near, IPoint& tree) {
             return RequiredInterface<IProximityOperator>(&square)->QueryNearestPoint(&near, ExtendNowhere, &tree);
         }},
        {"HitTest",
         [](IGeometry& square, IPoint& near, IPoint& tree) {
             // The radius is 1 degree and the point lies 0.0001 degrees beside the road, so there
             // is a hit to be told of.
             return RequiredInterface<IHitTest>(&square)->HitTest(&near, 1, HitBoundary, &tree, nullptr, nullptr,
                                                                  nullptr, nullptr, nullptr);
         }},
        {"QueryCentroid of its envelope",
         [](IGeometry& square, IPoint&, IPoint& tree) {
             const auto extent = Create<Envelope>(ExtentOf(&square), SpatialReferenceOf(square).Get());
             return extent->QueryCentroid(&tree);
         }},
        {"ConstructAlong",
         [](IGeometry& square, IPoint& near, IPoint& tree) {
             const auto side = RequiredInterface<ICurve>(&square);
             double along = 0;
             // Finds how far along the road the point lies. This distance is then what the tree is
             // constructed from.
             Check(side->QueryPointAndDistance(ExtendNowhere, &near, VARIANT_FALSE, nullptr, &along, nullptr, nullptr));
             return RequiredInterface<IConstructPoint>(&tree)->ConstructAlong(side.Get(), ExtendNowhere, along,
                                                                              VARIANT_FALSE);
         }},
        {"Load",
         [](IGeometry&, IPoint& near, IPoint& tree) {
             // Here `near` is only the source of a record, which carries its own coordinates and
             // reference over to the tree.
             Check(near.PutCoords(15, 45.5));
             return LoadRecord(*RequiredInterface<IPersistStream>(&tree),
                               RecordOf(*RequiredInterface<IPersistStream>(&near)));
         }},
    };
    const auto zone = Reference(kZone), globe = Reference(kGlobe);
    for (const auto& [name, ask] : kQuestions) {
        const auto road = FromText("LINESTRING (15 45, 15 46)", globe.Get());
        const auto trees = FromText("MULTIPOINT (400000 5000000)", zone.Get());
        const auto near = Create<Point>(WKSPoint{15.0001, 45.5}, globe.Get());
        EXPECT_EQ(ask(*road, *near, *Query<IPoint>(PartOf(trees))), S_OK) << name;
        // The filled point now lies near 15 degrees. Had it stayed in the multipoint, the extent
        // would have followed it away from 400000.
        EXPECT_EQ(ExtentOf(trees.Get()).xMin, 400000) << name;
    }
    // So does a path.
    const auto road = FromText("LINESTRING (400000 5000000, 400100 5000000)", zone.Get());
    const auto path = PartOf(road);
    const WKSPoint there[] = {{15, 45}, {15, 46}};
    // The path is the only part of the road and is still held by it, so this empties the road as
    // well.
    Check(path->SetEmpty());
    // With this the path leaves the road. What is filled in afterwards in degrees no longer
    // concerns the road, which stays empty.
    Check(path->PutSpatialReference(globe.Get()));
    Check(RequiredInterface<IPointCollection>(path)->AddWKSPoints(2, there));
    EXPECT_TRUE(IsEmptyGeometry(*road));
    EXPECT_EQ(ExtentOf(path.Get()).xMin, 15);
    // An empty part has no place that could tell the reference of its whole.
    const auto plan = FromText("LINESTRING EMPTY"), way = CopyOf(*path);
    Check(way->SetEmpty());
    Check(way->PutSpatialReference(nullptr));
    Check(RequiredInterface<IGeometryCollection>(plan)->AddGeometry(way.Get(), nullptr, nullptr));
    Check(way->SetEmpty());
    Check(way->PutSpatialReference(globe.Get()));
    EXPECT_FALSE(SpatialReferenceOf(*plan));
    // What cannot be filled stays.
    const auto line = FromText("LINESTRING (400000 5000000, 400100 5000000)", zone.Get());
    ComPtr<ISegment> segment;
    Check(RequiredInterface<ISegmentCollection>(line)->GetSegment(0, segment.Receive()));
    const auto point = Create<Point>(there[0], globe.Get());
    // A segment cannot become a point. The refusal has to come before the segment leaves its line
    // for the reference of that point.
    EXPECT_EQ(RequiredInterface<IClone>(segment)->Assign(point.Get()), GEOMETRY_E_WRONG_KIND);
    Check(RequiredInterface<ITransform2D>(segment)->Move(5, 0));
    // The line has gone along by 5, so the segment is still one of its own.
    EXPECT_EQ(ExtentOf(line.Get()).xMin, 400005);
}

// Curves have no exact way back from degrees.
TEST(MixedReferences, ACircleStaysOneWhenItsRingIsProjected) {
    const auto circle = NewGeometry(CLSID_Polygon, Reference(kZone).Get());
    Check(RequiredInterface<ISegmentCollection>(circle)->SetCircle(Create<Point>(kCorner).Get(), 1000));
    const auto operations = RequiredInterface<ITopologicalOperator>(circle);
    // Makes the polygon known to be simple, a state that the last check expects to outlive the
    // journey of its ring.
    Check(operations->Simplify());
    const auto areaOf = [](const auto& polygon) {
        double area = 0;
        Check(RequiredInterface<IArea>(polygon)->GetArea(&area));
        return area;
    };
    const double before = areaOf(circle);
    const auto ring = PartOf(circle);
    // Here the ring leaves the polygon. When it comes back to the zone it is only near its old
    // shape, and the polygon must not take it up again.
    Check(ring->Project(Reference(kGlobe).Get()));
    Check(ring->Project(Reference(kZone).Get()));
    int32_t count = 0;
    Check(RequiredInterface<IPointCollection>(circle)->PointCount(&count));
    // Two points are the start and the end of a single arc. A circle that had been turned into a
    // chain of short lines would count many more.
    EXPECT_EQ(count, 2);
    // Compared without a tolerance, since the polygon should not have been touched at all.
    EXPECT_EQ(areaOf(circle), before);
    VARIANT_BOOL isKnownSimple = VARIANT_FALSE;
    Check(operations->IsKnownSimple(&isKnownSimple));
    EXPECT_TRUE(isKnownSimple);
}

TEST(MixedReferences, WindowsAndCuttersInDegreesAreRefused) {
    // The window reaches from 14 to 16 degrees and the samples begin at 15. It is refused for its
    // reference, not because it misses them.
    const auto window = Create<Envelope>(WKSEnvelope{14, 45, 16, 46}, Reference(kGlobe).Get());
    const auto cutter = FromText("LINESTRING (14 45, 16 46)", Reference(kGlobe).Get());
    for (const Sample& sample : SamplesOfAllClasses()) {
        SCOPED_TRACE(sample.name);
        const auto operations = Query<ITopologicalOperator>(sample.geometry);
        if (!operations) continue;
        const double before = SumOf(*sample.geometry);
        const HRESULT clipped = operations->Clip(window.Get());
        // A class that does not clip at all may say so. A success is not accepted from any of
        // them.
        EXPECT_TRUE(clipped == GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES || clipped == E_NOTIMPL) << clipped;
        ComPtr<IGeometry> left, right;
        const HRESULT cut =
            operations->Cut(RequiredInterface<IPolyline>(cutter).Get(), left.Receive(), right.Receive());
        EXPECT_TRUE(cut == GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES || cut == E_NOTIMPL) << cut;
        // Clipping changes the geometry itself, so a refusal must also leave it where it was.
        EXPECT_EQ(SumOf(*sample.geometry), before);
    }
}

// All to the same place as the point of their corner.
TEST(MixedReferences, EveryClassMovesAlike) {
    const auto globe = Reference(kGlobe), web = Reference(3857);
    const auto east = Create<AffineTransformation2D>();  // by a thousandth of a degree
    // The transformation has a reference of its own, in degrees. Geometries in metres have to be
    // taken there, moved and brought back.
    Check(east->Move(0.001, 0));
    Check(east->PutSpatialReference(globe.Get()));
    const auto stretch = Create<AffineTransformation2D>();  // away from the central meridian
    Check(stretch->Move(-15, 0));
    // Measured from 15 degrees, the corner is at 0 and is not stretched, so it lands at 15.001 as
    // with the plain move. A point 100 m further east gains only about 1 mm more.
    Check(stretch->Scale(1 + 1e-5, 1));
    Check(stretch->Move(15.001, 0));
    Check(stretch->PutSpatialReference(globe.Get()));
    const auto flat = Create<AffineTransformation2D>();
    // All x become 0, so no reverse exists that could tell them apart again.
    Check(flat->Scale(0, 1));
    const auto reversing = [](ITransformation* transformation) {
        return [=](ITransform2D& g) { return g.Transform(TransformDirection::Reverse, transformation); };
    };
    // The vector is as long as its image on the map, 78.815 m at latitude 45. The transformation
    // gives 78.605 m for the same thousandth of a degree, since it acts at the corner, about 0.15
    // degrees further north, where the meridians are closer together.
    const auto vector = Create<Line>(LineCore{{15, 45}, {15.001, 45}}, globe.Get());
    const struct {
        const char* name;
        std::function<HRESULT(ITransform2D&)> move;
        // The expected shift of the left edge, along x. It is 0 where the call is refused, which
        // makes the same comparison check that nothing moved.
        double metres;
        HRESULT result = S_OK;
    } cases[] = {
        {"a move", [](ITransform2D& g) { return g.Move(5, 0); }, 5},
        {"a vector in degrees", [&](ITransform2D& g) { return g.MoveVector(vector.Get()); }, 78.815},
        {"a transformation in degrees",
         [&](ITransform2D& g) { return g.Transform(TransformDirection::Forward, east.Get()); }, 78.605},
        {"one that stretches a little",
         [&](ITransform2D& g) { return g.Transform(TransformDirection::Forward, stretch.Get()); }, 78.605},
        {"one that cannot be reversed", reversing(flat.Get()), 0, GEOMETRY_E_UNDEFINED_TRANSFORMATION},
        // Both maps have their middle at 15 degrees, where the corner lies.
        {"a projection", [&](ITransform2D& g) { return RequiredInterface<IGeometry>(&g)->Project(web.Get()); },
         15 * 111319.4908 - 500000},
    };
    for (const auto& c : cases) {
        for (const Sample& sample : SamplesOfAllClasses()) {
            SCOPED_TRACE(testing::Message() << c.name << " of a " << sample.name);
            const WKSEnvelope before = ExtentOf(sample.geometry.Get());
            const HRESULT result = c.move(*RequiredInterface<ITransform2D>(sample.geometry));
            // Envelopes may refuse what would not leave them upright boxes, so this answer is
            // passed over and nothing is compared.
            if (result == GEOMETRY_E_ENVELOPE_TRANSFORMATION) continue;
            EXPECT_EQ(result, c.result);
            // The left edge stands for the corner, which all samples have in common. For the
            // projection it goes from 500000 to 15 * 111319.4908 = 1669792.36, a difference of
            // 1169792.36.
            EXPECT_NEAR(ExtentOf(sample.geometry.Get()).xMin - before.xMin, c.metres, 0.01);
        }
    }
}

}  // namespace ZEPH
