/*
 * Checks the environment through its methods: settings, geometry bytes read and written, arrays of
 * Automation, angles, bags and poles. Environment() gives each test the object of the running
 * thread, so a setting changed in one test reaches the next unless it is put back. Cases that
 * differ only in their data stand in tables, where SCOPED_TRACE names the row that fails.
 */
#include "operators/environment/GeometryEnvironment.h"

#include <gtest/gtest.h>

#include <numbers>
#include <thread>

#include "geometry/bag/GeometryBag.h"
#include "geometry/formats/TestBytes.h"
#include "geometry/formats/TestGeometries.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "platform/com/Holders.h"
#include "runtime/ThreadInstances.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/Module.h"
#include "zeph/SpatialReferenceEnvironment.h"

namespace ZEPH {

// Creates the object through its class id, as a client would, then turns the interface into the
// class so that methods of all its interfaces can be called on one pointer.
static ComPtr<GeometryEnvironment> Environment() {
    return ComPtr<GeometryEnvironment>(
        Own<GeometryEnvironment>(CreateObject<IGeometryEnvironment>(CLSID_GeometryEnvironment)));
}

TEST(GeometryEnvironment, SettingsBelongToTheThreadAndRefuseNonsense) {
    const auto environment = Environment();
    EXPECT_EQ(environment.Get(), Environment().Get());

    EXPECT_EQ(environment->PutMaxNoDiceLimit(2), E_INVALIDARG);
    EXPECT_EQ(environment->PutMaxNoDiceLimit(3), S_OK);
    EXPECT_EQ(environment->PutDensifyMaxSegmentLength(kNoValue), E_INVALIDARG);
    EXPECT_EQ(environment->PutDensifyMaxSegmentLength(-5), S_OK);
    EXPECT_EQ(environment->PutDensifyMaxAngle(0), E_INVALIDARG);
    EXPECT_EQ(environment->PutDensifyMaxDeviation(0), S_OK);
    EXPECT_EQ(environment->PutDensifyMaxDeviation(-1), E_INVALIDARG);

    const auto line = FromText("LINESTRING (0 0, 1.5 0)");
    environment->PutDensifyMaxSegmentLength(1);
    // -1 asks for the thread's own length, which is 1 here. A line of 1.5 needs two pieces to stay
    // within that, and equal pieces are 0.75 long.
    Query<IPolycurve>(line)->Densify(-1, 0);
    EXPECT_EQ(ToText(line), "LINESTRING (0 0, 0.75 0, 1.5 0)");
    environment->PutDensifyMaxSegmentLength(0);

    double length = kNoValue;
    environment->GetDensifyMaxSegmentLength(&length);
    EXPECT_EQ(length, 0);
    int32_t limit = 0;
    // The new thread has settings of its own, so it must read the default although this thread has
    // put 3. The join has to come before limit is read, since the lambda writes it by reference.
    std::thread([&] { Environment()->GetMaxNoDiceLimit(&limit); }).join();
    EXPECT_EQ(limit, 20000);
    // Puts the default just read in place of the 3, so that later tests on this thread do not run
    // with it.
    environment->PutMaxNoDiceLimit(limit);
}

TEST(GeometryFactory, ReadsWkbOfAnyKindWithinItsBounds) {
    const auto environment = Environment();
    // Broken bytes are expected to give E_INVALIDARG, while the kinds that are not read, with a
    // height (1001) and collection (7), give E_FAIL. Each row starts with the byte order, 1 for
    // little-endian. A whole point is 1 + 4 + 16 = 21 bytes: order, type and two doubles.
    const struct {
        const char* name;
        ByteList bytes;
        HRESULT result;
        // clang-format off
    } cases[] = {
        {"point", Bytes(uint8_t{1}, 1, 3., 4.), S_OK},
        {"multipoint", Bytes(uint8_t{1}, 4, 1, uint8_t{1}, 1, 3., 4.), S_OK},
        {"a count that reaches past the end", Bytes(uint8_t{1}, 4, 2, uint8_t{1}, 1, 3., 4.), E_INVALIDARG},
        {"a point among lines", Bytes(uint8_t{1}, 5, 1, uint8_t{1}, 1, 3., 4.), E_INVALIDARG},
        {"no byte order", Bytes(uint8_t{4}, 0x03000000, 3., 4.), E_INVALIDARG},
        {"empty polygon", Bytes(uint8_t{1}, 3, 0), S_OK},
        {"too short for anything", Bytes(uint8_t{1}, uint8_t{1}), E_INVALIDARG},
        {"with a height", Bytes(uint8_t{1}, 1001, 3., 4., 5.), E_FAIL},
        {"collection", Bytes(uint8_t{1}, 7, 0), E_FAIL},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        VariantHolder wkb;
        ArrayHolder array(VT_UI1, static_cast<uint32_t>(c.bytes.size()));
        std::copy(c.bytes.begin(), c.bytes.end(), static_cast<uint8_t*>(array->data));
        wkb.vt = VT_ARRAY | VT_UI1;
        wkb.parray = array.Detach();
        ComPtr<IGeometry> geometry;
        uint32_t bytesRead = 0;
        ASSERT_EQ(environment->CreateGeometryFromWkbVariant(&wkb, geometry.Receive(), &bytesRead), c.result);
        if (c.result != S_OK) continue;
        EXPECT_EQ(bytesRead, c.bytes.size());
        VariantHolder again;
        ASSERT_EQ(environment->CreateWkbVariant(geometry.Get(), &again), S_OK);
        const auto* written = static_cast<const uint8_t*>(again.parray->data);
        // The round trip compares byte for byte, so an accepted row must be in the form that the
        // writer produces, including its byte order.
        EXPECT_EQ(ByteList(written, written + again.parray->elements), c.bytes);
    }
}

TEST(GeometryFactory, ShapeTypesAndTypeCodes) {
    const auto environment = Environment();
    ComPtr<IGeometry> geometry;
    EXPECT_EQ(environment->CreateEmptyGeometryOfShapeType(0, geometry.Receive()), S_OK);
    EXPECT_FALSE(geometry);
    EXPECT_EQ(environment->CreateEmptyGeometryOfShapeType(28, geometry.Receive()), S_OK);
    EXPECT_TRUE(Own<Multipoint>(geometry));
    EXPECT_EQ(environment->CreateEmptyGeometryOfShapeType(55, geometry.Receive()), GEOMETRY_E_UNKNOWN_KIND);
    for (const int32_t code : {0, 7, 8, 10, 12, 17, 99}) {
        EXPECT_EQ(environment->CreateEmptyGeometry(GeometryTypeCode{code}, geometry.Receive()), E_INVALIDARG) << code;
    }
    int64_t bytesRead = 0;
    const uint8_t null[4] = {};
    // The four zero bytes read as shape type 0. The call fails, yet it must report the bytes it
    // has consumed.
    EXPECT_EQ(environment->CreateGeometryFromShapeEx(0, 4, null, &bytesRead, geometry.Receive()),
              GEOMETRY_E_NULL_GEOMETRY);
    EXPECT_EQ(bytesRead, 4);
}

TEST(GeometryBridge, PassesArraysToCollections) {
    const auto environment = Environment();
    const auto target = Create<Multipoint>();
    ArrayHolder points(VT_UNKNOWN, 2);
    auto* const elements = static_cast<IUnknown**>(points->data);
    SAFEARRAY* array = points.Get();
    // Only the second element is filled, so the first is still null in the first call. The
    // elements are stored as IClone, so the bridge must ask each for the interface it needs.
    // Detach leaves the array to own the reference.
    elements[1] = Query<IClone>(NewPoint({1, 2}, nullptr)).Detach();
    EXPECT_EQ(environment->AddPoints(target.Get(), &array), E_POINTER) << "an element is missing";
    // A failing call must unlock the array too, or its owner could not destroy it.
    EXPECT_EQ(array->locks, 0u);
    elements[0] = Query<IClone>(NewPoint({3, 4}, nullptr)).Detach();
    EXPECT_EQ(environment->AddPoints(target.Get(), &array), S_OK);

    ArrayHolder positions(VT_R8, 4), bytes(VT_UI1, 10);
    SAFEARRAY *coordinates = positions.Get(), *tooSmall = bytes.Get();
    EXPECT_EQ(environment->QueryWKSPoints(target.Get(), 0, &coordinates), S_OK);
    const auto* read = static_cast<const double*>(positions->data);
    // Starting with 3, 4 shows two things: the points follow the order of the array, not the order
    // in which it was filled, and the failed call left no point behind.
    EXPECT_EQ(std::vector<double>(read, read + 4), (std::vector<double>{3, 4, 1, 2}));
    EXPECT_EQ(environment->QueryWKSPoints(target.Get(), 0, &tooSmall), E_INVALIDARG);
}

TEST(GeometryEnvironment, MeasuresAnglesCounterClockwise) {
    const auto environment = Environment();
    const auto a = NewPoint({1, 0}, nullptr), vertex = NewPoint({0, 0}, nullptr), b = NewPoint({0, 1}, nullptr);
    double angle = 0;
    EXPECT_EQ(environment->ConstructThreePoint(a.Get(), vertex.Get(), b.Get(), &angle), S_OK);
    // From a at 1, 0 to b at 0, 1 the counter-clockwise turn is a quarter circle; measured
    // clockwise it would be three quarters.
    EXPECT_DOUBLE_EQ(angle, std::numbers::pi / 2);
    EXPECT_EQ(environment->ConstructThreePoint(a.Get(), Create<Point>().Get(), b.Get(), &angle), GEOMETRY_E_EMPTY);
}

TEST(GeometryFactory, ABagLeavesItsGeometriesAsTheyAre) {
    ComPtr<ISpatialReference> degrees, metres;
    const auto factory = CreateObject<ISpatialReferenceFactory5>(CLSID_SpatialReferenceEnvironment);
    factory->CreateSpatialReference(4326, degrees.Receive());
    factory->CreateSpatialReference(32633, metres.Receive());
    const auto first = FromText("POINT (5e5 5e6)", metres.Get()), second = FromText("POINT (15 45)", degrees.Get());
    const auto source = Create<GeometryBag>();
    source->Adopt(first);
    source->Adopt(second);
    ComPtr<IGeometry> bag;
    ASSERT_EQ(Environment()->CreateGeometryBag(source.Get(), bag.Receive()), S_OK);
    // The bag takes the reference of its first member, but the second must not be projected to it:
    // 15 45 are still degrees.
    EXPECT_EQ(SpatialReferenceOf(*bag), metres);
    EXPECT_EQ(SpatialReferenceOf(*second), degrees);
    EXPECT_EQ(ToText(second), "POINT (15 45)");
}

TEST(GeometryEnvironment, PolesInsideOfEnvelopesAndPolygons) {
    ComPtr<ISpatialReference> arctic, mercator;
    const auto factory = CreateObject<ISpatialReferenceFactory5>(CLSID_SpatialReferenceEnvironment);
    factory->CreateSpatialReference(3995, arctic.Receive());  // the meridians meet at 0, 0
    factory->CreateSpatialReference(3395, mercator.Receive());
    // The pole at 0, 0 lies at the centre of round, inside the inner ring of hole, and on the
    // slanted side of beside, which runs from -9 9 to 9 -9. In the row that has it in the envelope
    // only, the side from -9 9 to 8 -9 has y at about -0.53 where x is 0, so the pole is just
    // outside.
    const char *const round = "POLYGON ((-9 -9, -9 9, 9 9, 9 -9, -9 -9))",
                      *const hole = "POLYGON ((-9 -9, -9 9, 9 9, 9 -9, -9 -9), (-1 -1, 1 -1, 1 1, -1 1, -1 -1))",
                      *const beside = "POLYGON ((-9 -9, -9 9, 9 -9, -9 -9), (-8 -8, -7 -8, -8 -7, -8 -8))";
    const struct {
        const char* name;
        ISpatialReference* system;
        const char* geometry;
        uint32_t inEnvelope, inGeometry;
    } cases[] = {
        {"round the pole", arctic.Get(), round, 1, 1},
        {"a hole's ring runs round it too", arctic.Get(), hole, 1, 1},
        {"in the envelope only", arctic.Get(), "POLYGON ((-9 -9, -9 9, 8 -9, -9 -9))", 1, 0},
        {"on a side", arctic.Get(), beside, 1, 1},
        {"lines surround nothing", arctic.Get(), "LINESTRING (-9 -9, 9 9)", 1, 0},
        {"a map without poles", mercator.Get(), round, 0, 0},
    };
    const auto environment = Environment();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto geometry = FromText(c.geometry, c.system);
        const auto system = Query<IProjectedCoordinateSystem>(c.system);
        const WKSEnvelope extent = ExtentOf(geometry.Get());
        // Starts at 9, which no row expects, so that a value the first call fails to write shows
        // up.
        uint32_t inner = 9, points = 9;
        EXPECT_EQ(environment->QueryPolesInEnvelope(&extent, system.Get(), &inner, &points), S_OK);
        EXPECT_EQ(inner, c.inEnvelope);
        EXPECT_EQ(environment->QueryPolesInGeometry(geometry.Get(), system.Get(), &inner, &points), S_OK);
        EXPECT_EQ(inner, c.inGeometry);
    }
}

}  // namespace ZEPH
