// What geometries of all kinds owe their callers.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <thread>

#include "geometry/points/Envelope.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/bag/GeometryBag.h"
#include "geometry/formats/TestBytes.h"
#include "geometry/formats/TestGeometries.h"
#include "runtime/AllocationFaults.h"
#include "spatialref/systems/TestReferences.h"
#include "transform/AffineTransformation3D.h"
#include "transform/Vector3D.h"
#include "zeph/VertexAttributes.h"

namespace ZEPH {

// The last member of a list of two is fetched three ways, as index 1, as index -1 and as the range
// from -1 to -1. The answers are compared as pointers, not by coordinates, so an equal copy of the
// member is not what this test asks about.
TEST(GeometryObject, TheLastMemberOfAListIsMinusOne) {
    for (const char* text : {"MULTIPOINT (1 1, 2 2)", "MULTILINESTRING ((0 0, 1 1), (2 2, 3 3))",
                             "MULTIPOLYGON (((0 0, 0 1, 1 1, 0 0)), ((5 5, 5 6, 6 6, 5 5)))"}) {
        const auto list = Query<IGeometryCollection>(FromText(text));
        const auto bag = Create<GeometryBag>();
        // The bag takes in the members of the list, so both collections hold the same two and can
        // be asked the same questions.
        Check(bag->AddGeometryCollection(list.Get()));
        // The cast gives both elements one type, without which the braced list could not be
        // deduced.
        for (IGeometryCollection* const collection : {list.Get(), static_cast<IGeometryCollection*>(bag.Get())}) {
            ComPtr<IGeometry> second, last, one;
            EXPECT_EQ(collection->GetGeometry(1, second.Receive()), S_OK);
            EXPECT_EQ(collection->GetGeometry(-1, last.Receive()), S_OK) << text;
            EXPECT_EQ(collection->QueryGeometries(-1, -1, one.Receive()), S_OK) << text;
            EXPECT_TRUE(second == last && second == one) << text;
        }
    }
}

// Whatever a caller gets wrong, what was there stays, and words tell what an index or an aware geometry lacks.
TEST(GeometryObject, AFailedCallTakesNothingAway) {
    const auto point = Create<Point>(WKSPoint{9, 9});
    const struct {
        const char* name;
        std::function<HRESULT(IGeometry&)> call;
        // Set where the failure must also leave an error object. Where it is false, nothing is
        // checked about words, so such a case may have them or not.
        bool hasWords = false;
    } cases[] = {
        {"fewer points than none",
         [&](IGeometry& g) {
             IPoint* const points[] = {point.Get()};
             return RequiredInterface<IPointCollection>(&g)->SetPoints(-1, points);
         }},
        {"no such point",
         [&](IGeometry& g) { return RequiredInterface<IPointCollection>(&g)->UpdatePoint(99, point.Get()); }, true},
        {"a segment that is missing",
         [](IGeometry& g) {
             ISegment* const segments[] = {nullptr};
             const auto collection = Query<ISegmentCollection>(&g);
             // A geometry without segments has no such method to call. E_NOTIMPL counts as the
             // failure that the loop expects, so the case holds for it too.
             return collection ? collection->SetSegments(1, segments) : E_NOTIMPL;
         }},
        {"a move along an empty vector",
         [](IGeometry& g) { return RequiredInterface<ITransform3D>(&g)->MoveVector3D(Create<Vector3D>().Get()); }},
        {"a move by no number", [](IGeometry& g) { return RequiredInterface<ITransform2D>(&g)->Move(0, kNoValue); },
         true},
        {"a move without end", [](IGeometry& g) { return RequiredInterface<ITransform3D>(&g)->Move3D(0, 0, HUGE_VAL); },
         true},
        {"scaled by infinity",
         [&](IGeometry& g) { return RequiredInterface<ITransform2D>(&g)->Scale(point.Get(), 1, HUGE_VAL); }, true},
        {"turned by no angle",
         [&](IGeometry& g) { return RequiredInterface<ITransform2D>(&g)->Rotate(point.Get(), kNoValue); }, true},
        {"a stream that ends within its reference",
         [](IGeometry& g) {
             // The record comes from a clone that lies 5 further on both axes and has a reference
             // of its own. A load that wrote the coordinates before it noticed the missing last
             // byte would therefore show in the text of the geometry.
             ComPtr<IClone> other;
             Check(RequiredInterface<IClone>(&g)->Clone(other.Receive()));
             Check(RequiredInterface<ITransform2D>(other)->Move(5, 5));
             Check(RequiredInterface<IGeometry>(other)->PutSpatialReference(Reference(25832).Get()));
             ByteList record = RecordOf(*RequiredInterface<IPersistStream>(other));
             record.pop_back();
             return LoadRecord(*RequiredInterface<IPersistStream>(&g), record);
         }},
        {"heights times infinity",
         [](IGeometry& g) { return RequiredInterface<IZCollection>(&g)->MultiplyZs(HUGE_VAL); }, true},
    };
    for (const char* text : {"MULTIPOINT Z (1 1 1, 2 2 2)", "MULTILINESTRING Z ((0 0 1, 1 1 2), (2 2 3, 3 3 4))",
                             "MULTIPOLYGON Z (((0 0 1, 0 1 1, 1 1 1, 0 0 1)), ((5 5 2, 5 6 2, 6 6 2, 5 5 2)))"}) {
        for (const auto& c : cases) {
            // A new geometry for each case, so that damage done by one call cannot be mistaken for
            // that of the next.
            const auto geometry = FromText(text);
            // Clears the error object of this thread. One left behind by an earlier case would
            // otherwise pass for the words of this one.
            SetErrorInfo(0, nullptr);
            EXPECT_TRUE(Failed(c.call(*geometry))) << c.name;
            ComPtr<IErrorInfo> words;
            EXPECT_TRUE(!c.hasWords || GetErrorInfo(0, words.Receive()) == S_OK) << c.name << text;
            EXPECT_EQ(ToText(geometry), text) << c.name;
        }
    }
}

// Lines and areas that were built keep their parts as objects until somebody asks them anything.
TEST(GeometriesOnThreads, EachThreadCopiesTheCommonOriginal) {
    for (const char* text : {"LINESTRING (0 0, 3 4)", "MULTILINESTRING ((0 0, 3 4), (5 5, 8 9))",
                             "MULTIPOLYGON (((0 0, 0 1, 1 1, 0 0)), ((5 5, 5 6, 6 6, 5 5)))"}) {
        const auto source = Query<IGeometryCollection>(FromText(text));
        const auto built = Query<IGeometryCollection>(FromText(text));
        // From here on nothing may ask `built` anything before the threads start, or the state
        // that they are meant to meet together would be gone.
        Check(built->SetGeometryCollection(source.Get()));
        // Declared last in the loop body and so destroyed first: the threads are joined before
        // `text`, `source` and `built`, which they use by reference, go away.
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i) {
            threads.emplace_back([&] {
                ComPtr<IClone> copy;
                EXPECT_EQ(Query<IClone>(built)->Clone(copy.Receive()), S_OK);
                EXPECT_EQ(ToText(Query<IGeometry>(copy)), text);
            });
        }
    }
}

// Flat geometries go along as though they lay at height 0.
TEST(GeometryObject, TransformationsOfSpaceMoveWhatIsFlat) {
    const auto east = Create<AffineTransformation3D>();
    // East by 10 and up by 5. In the texts below x = 1 becomes 11, while the rise leaves no trace,
    // since a flat geometry has no height to keep it in.
    Check(east->MoveVector(Create<Vector3D>(WKSPointZ{10, 0, 5}).Get()));
    for (const auto& [flat, moved] : {std::pair{"MULTIPOINT (1 2)", "MULTIPOINT (11 2)"},
                                      {"LINESTRING (1 2, 3 4)", "LINESTRING (11 2, 13 4)"},
                                      {"POLYGON ((1 2, 3 4, 5 2, 1 2))", "POLYGON ((11 2, 13 4, 15 2, 11 2))"}}) {
        const auto geometry = FromText(flat);
        EXPECT_EQ(Query<ITransform2D>(geometry)->Transform(TransformDirection::Forward, east.Get()), S_OK);
        EXPECT_EQ(ToText(geometry), moved);
        std::array<uint8_t, 256> drawing;
        uint8_t* buffer = drawing.data();
        uint32_t size = drawing.size();
        VARIANT_BOOL dice = VARIANT_FALSE;
        EXPECT_EQ(
            Query<IWin32Shape>(geometry)->QueryWin32Shape(east.Get(), nullptr, &size, &buffer, VARIANT_FALSE, &dice),
            E_INVALIDARG)
            << "a screen is flat";
    }
}

// A call may fail when memory runs out, but it must not succeed with less than it was asked for.
TEST(GeometryObject, NoFailedAllocationPassesForSuccess) {
    const VertexAttributeRecord high{.z = 5, .presence = kVertexZ};
    const auto point = Create<Point>(WKSPoint{1, 2}, high, nullptr);
    // A box without extent, at the place and height of the point. Its centre and the extents of
    // all three geometries are then the same position, 1 2 5.
    const auto box = Create<Envelope>(WKSEnvelopeZ{1, 2, 5, 1, 2, 5}, nullptr);
    const auto points = Create<Multipoint>();
    const WKSPointZ position{1, 2, 5};
    points->PutZAware(VARIANT_TRUE);
    points->SetWKSPointZs(1, &position);

    // Asks for the point alone. The other answers are null, so only the filling of `found` can
    // need memory on their account.
    const auto hit = [&](IHitTest& geometry, Point& found) {
        return geometry.HitTest(point.Get(), -1, HitVertex, &found, nullptr, nullptr, nullptr, nullptr, nullptr);
    };
    const ByteList shape = ShapeOf(*point);
    const std::pair<const char*, std::function<HRESULT(Point&)>> ofPoints[] = {
        {"the hit on a point", [&](Point& p) { return hit(*point, p); }},
        {"the hit on a multipoint", [&](Point& p) { return hit(*points, p); }},
        {"a vertex", [&](Point& p) { return points->QueryPointAt(0, &p); }},
        {"the centre of a box", [&](Point& p) { return box->QueryCentroid3D(&p); }},
        {"a shape", [&](Point& p) { return p.ReadShapeEx(0, std::ssize(shape), shape.data(), nullptr); }},
    };
    for (const auto& [name, fill] : ofPoints) {
        for (size_t allowed = 0; allowed < 3; ++allowed) {
            const auto found = Create<Point>();
            // The temporary fault lives until the end of the full expression, so it covers the
            // call and nothing after it. `found` is created before, with memory to spare.
            const HRESULT result = (AllocationFault(allowed), fill(*found));
            // Success is allowed exactly when the point has its full position. One that came out
            // with x and y but without the height 5 must report E_OUTOFMEMORY, and so must one
            // that got nothing.
            EXPECT_EQ(result, found->PositionZ() == position ? S_OK : E_OUTOFMEMORY) << name;
        }
    }
    for (IGeometry* geometry : std::initializer_list<IGeometry*>{point->This(), box->This(), points->This()}) {
        for (size_t allowed = 0; allowed < 3; ++allowed) {
            const auto extent = Create<Envelope>();
            const HRESULT result = (AllocationFault(allowed), geometry->QueryEnvelope(extent.Get()));
            // The extents are compared as shape bytes, so heights that were lost count as much as
            // wrong corners.
            EXPECT_EQ(result, ShapeOf(*extent) == ShapeOf(*box) ? S_OK : E_OUTOFMEMORY);
        }
    }
    for (size_t allowed = 0; allowed < 9; ++allowed) {
        const auto list = Create<Multipoint>();
        const auto added = Create<Point>(WKSPoint{3, 4});
        list->PutZAware(VARIANT_TRUE);
        const HRESULT result = (AllocationFault(allowed), list->AddPoint(added.Get(), nullptr, nullptr));
        // Either the point is in the list and the call succeeded, or the list is as empty as
        // before. A failure that leaves the point behind is caught here too.
        EXPECT_EQ(list->Points().Count(), result == S_OK ? 1u : 0u);
        // The point was made flat, but the list is aware of heights. When the call succeeds, the
        // caller's own point must have taken on that awareness.
        EXPECT_TRUE(Failed(result) || added->Awareness() == kVertexZ);
    }
}

}  // namespace ZEPH
