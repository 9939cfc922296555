/*
 * Holds projected systems, mostly taken from the registry by their codes, to known coordinates, to
 * the results that callers see and to what must survive saving, copying and redefining.
 * Projected(code) gives a system that a test may change without touching another one of the same
 * code, which is why several tests build a twin. Held() gives the definition, whose code falls to
 * 0 once a parameter differs from the registry. Comparisons pass null for the answer and read S_OK
 * or S_FALSE from the result.
 */
#include "spatialref/systems/ProjectedCoordinateSystem.h"

#include <gtest/gtest.h>

#include "spatialref/components/MapProjection.h"
#include "spatialref/components/Parameter.h"
#include "spatialref/systems/TestSystems.h"

namespace ZEPH {

using namespace systems_test;

TEST(ProjectedCoordinateSystem, ProjectsInPlace) {
    const auto utm = Projected(32633);
    // The first point lies where the middle meridian of zone 33, 15 degrees east, meets the
    // equator, so it lands on the false easting of 500000. The second has a latitude that no globe
    // has. It becomes empty and makes the result S_FALSE, but the third must still be converted,
    // which its way back proves.
    WKSPoint points[] = {{15, 0}, {15, 100}, {15, 45}};
    EXPECT_EQ(utm->Forward(3, points), S_FALSE);
    EXPECT_NEAR(points[0].x, 500000, 1e-8);
    EXPECT_NEAR(points[0].y, 0, 1e-8);
    EXPECT_TRUE(IsEmpty(points[1]));
    EXPECT_EQ(utm->Inverse(1, points + 2), S_OK);
    EXPECT_NEAR(points[2].x, 15, 1e-11);
    EXPECT_NEAR(points[2].y, 45, 1e-11);

    WKSPoint pacific{0, 0};
    // The range that starts at -180 has its centre at 0, so 150 comes back as it is.
    EXPECT_EQ(Projected(3832)->InverseFromLongitude(-180, 1, &pacific), S_OK);  // a map round 150 degrees
    EXPECT_NEAR(pacific.x, 150, 1e-11);
    // 6.5 degrees east of 177 is 183.5, which has to come back as -176.5. The scale of a
    // transverse Mercator map grows away from its middle, so a distance counted in equal degrees
    // is only near, hence the wide tolerance.
    WKSPoint beside180{500000 + 111319.49 * 6.5, 0};  // on a map round 177 degrees
    EXPECT_EQ(Projected(32660)->Inverse(1, &beside180), S_OK);
    EXPECT_NEAR(beside180.x, -176.5, 0.02);
    // The points are there, so the negative count alone is the reason for the refusal.
    EXPECT_EQ(utm->Forward(-1, points), E_INVALIDARG);
}

TEST(ProjectedCoordinateSystem, NamesItsParametersByItsProjection) {
    const auto utm = Projected(32633), twin = Projected(32633);
    double value = 7;
    EXPECT_EQ(utm->GetStandardParallel1(&value), SPATIALREF_E_WRONG_PARAMETER);
    // The variable keeps its 7, since a failed question for a named parameter writes nothing.
    EXPECT_EQ(value, 7);
    EXPECT_EQ(utm->GetScaleFactor(&value), S_OK);
    EXPECT_EQ(value, 0.9996);
    EXPECT_EQ(utm->PutCentralMeridian(VARIANT_TRUE, 14), S_OK);
    EXPECT_EQ(utm->GetCentralMeridian(VARIANT_TRUE, &value), S_OK);
    EXPECT_EQ(value, 14);
    // A change to one system must not reach another that came from the same registry entry: the
    // twin keeps its code, while the changed system has lost its own.
    EXPECT_EQ(utm->IsEqual(twin.Get(), nullptr), S_FALSE);
    EXPECT_EQ(twin->Held()->code, 32633);
    EXPECT_EQ(utm->Held()->code, 0);

    // With these, a map would lose every point.
    EXPECT_EQ(utm->PutScaleFactor(0), E_INVALIDARG);
    EXPECT_EQ(utm->PutLatitudeOfOrigin(91), E_INVALIDARG);
    // A refused value must leave the former one behind, not a half changed definition.
    EXPECT_EQ(utm->GetScaleFactor(&value), S_OK);
    EXPECT_EQ(value, 0.9996);
}

TEST(ProjectedCoordinateSystem, ReadsWhatItWrites) {
    const auto system = Projected(2263, 6360);  // New York, in feet, with heights
    // The tolerance is no part of the definition, so it shows whether a version keeps more than
    // that.
    system->PutXYTolerance(0.01);
    // 100 lies beyond the four entries of savedAs in the class, so it also tests what happens to a
    // version without an entry.
    for (const int32_t version : {0, 1, 2, 3, 100}) {
        const auto loaded = Create<ProjectedCoordinateSystem>();
        ASSERT_EQ(loaded->Load(DocumentOf(SavedIn(version, *system)).Get()), S_OK);
        // Loading has to end at the same shared definition, not merely at an equal one, in each of
        // these versions.
        EXPECT_EQ(loaded->Held(), system->Held()) << version;
        EXPECT_EQ(loaded->IsExactlyEqual(static_cast<IClone*>(system.Get()), nullptr), version >= 2 ? S_OK : S_FALSE);
    }
}

TEST(ProjectedCoordinateSystem, StaysAsItIsWhenAStreamIsCut) {
    const std::string whole = SavedIn(100, *Projected(2263, 6360));
    const size_t size = whole.size();
    const auto utm = Projected(32633);
    // The loop runs up to size itself, so its last round loads the whole stream and is the one
    // that succeeds. The same system serves for each round: had one failed load changed it, the
    // code 32633 would be gone.
    for (size_t cut = 0; cut <= size; ++cut) {
        EXPECT_EQ(utm->Load(DocumentOf(whole.substr(0, cut)).Get()) == S_OK, cut == size) << cut;
        EXPECT_EQ(utm->Held()->code, cut == size ? 2263 : 32633) << cut;
    }
}

TEST(ProjectedCoordinateSystem, DefinesItselfFromParts) {
    auto made = Create<ProjectedCoordinateSystem>(), utm = Projected(32633);
    double easting = 7;
    EXPECT_EQ(made->GetFalseEasting(&easting), SPATIALREF_E_WRONG_PARAMETER);
    // Offsets behave unlike other parameters: the 7 is overwritten with 0 although the call fails.
    EXPECT_EQ(easting, 0);
    // A name alone does not define a map; the geographic system, the unit and the projection are
    // missing.
    EXPECT_EQ(made->Define(u"Mine", nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr),
              SPATIALREF_E_UNDEFINED);
    // The array is left uninitialised because GetParameters fills all its entries, with null where
    // there is no parameter. The loop that releases them depends on this.
    IParameter* parameters[kMaxParameters];
    ASSERT_EQ(utm->GetParameters(parameters), S_OK);
    ComPtr<IGeographicCoordinateSystem> geographic;
    ComPtr<IProjection> projection;
    ComPtr<ILinearUnit> unit;
    utm->GetGeographicCoordinateSystem(geographic.Receive());
    utm->GetProjection(projection.Receive());
    utm->GetCoordinateUnit(unit.Receive());
    EXPECT_EQ(made->Define(u"Mine", nullptr, nullptr, nullptr, nullptr, geographic.Get(), unit.Get(), projection.Get(),
                           parameters),
              S_OK);
    // Define does not take over the references, so those from GetParameters are released here
    // after it.
    for (IParameter* parameter : parameters) {
        if (parameter) parameter->Release();
    }
    // The parts are the same and the name is not, so just the second comparison may succeed.
    EXPECT_EQ(made->IsEqual(utm.Get(), nullptr), S_FALSE);
    EXPECT_EQ(made->IsEqualExceptNames(utm.Get(), nullptr), S_OK);

    // The geographic side cannot be turned against its map, as long as there is one.
    EXPECT_FALSE(Query<IGeographicCoordinateSystemEdit>(geographic));
    // Even assigning the side to itself is refused, though it would change nothing.
    EXPECT_EQ(Query<IClone>(geographic)->Assign(Query<IClone>(geographic).Get()), E_FAIL);
    // The side came from this map, so letting this one go frees it. The other map, made from the
    // same parts, is still alive and must not hold it.
    utm = nullptr;
    EXPECT_TRUE(Query<IGeographicCoordinateSystemEdit>(geographic));
}

// As if it had been read from its own text, so that nothing depends on how a system was made.
TEST(ProjectedCoordinateSystem, HasTheGridAndTolerancesOfItsLatestDefinition) {
    const auto utm = Projected(32633);
    const auto kilometre = Create<LinearUnit>(projection::ByCode<projection::Unit>(9036));
    const auto grad = Create<AngularUnit>(projection::ByCode<projection::Unit>(9105));
    const auto expectDefaults = [](const char* name, const auto& system) {
        // The twin is made from the definition alone and so has the default precision for it. The
        // check for a grid comes as well, because two systems without one would also be equal.
        auto twin = Create<std::remove_cvref_t<decltype(*system)>>(system->GetSystems());
        EXPECT_TRUE(system->GetPrecision().grid.HasXY()) << name;
        EXPECT_EQ(system->GetPrecision(), twin->GetPrecision()) << name;
    };

    const auto geographic = Create<GeographicCoordinateSystem>(), wgs = Geographic(4326);
    ComPtr<IDatum> datum;
    ComPtr<IPrimeMeridian> meridian;
    wgs->GetDatum(datum.Receive());
    wgs->GetPrimeMeridian(meridian.Receive());
    ASSERT_EQ(geographic->Define(u"Mine", nullptr, nullptr, nullptr, nullptr, datum.Get(), meridian.Get(), grad.Get()),
              S_OK);
    expectDefaults("geographic, of parts", geographic);
    // Nulls keep the datum and the meridian; the unit alone changes, and the grid has to follow
    // it.
    ASSERT_EQ(wgs->Define(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, grad.Get()), S_OK);
    expectDefaults("geographic, in another unit", wgs);

    const auto map = Create<ProjectedCoordinateSystem>(), coarse = Create<ProjectedCoordinateSystem>();
    ComPtr<IProjection> projection;
    utm->GetProjection(projection.Receive());
    ASSERT_EQ(map->Define(u"Mine", nullptr, nullptr, nullptr, nullptr, geographic.Get(), kilometre.Get(),
                          projection.Get(), nullptr),
              S_OK);
    expectDefaults("map, of parts", map);
    // Set before there is a definition, the choice of low precision has to last through Define and
    // shape the grid made there.
    coarse->PutHighPrecision(VARIANT_FALSE);
    ASSERT_EQ(coarse->Define(u"Mine", nullptr, nullptr, nullptr, nullptr, geographic.Get(), kilometre.Get(),
                             projection.Get(), nullptr),
              S_OK);
    EXPECT_DOUBLE_EQ(coarse->GetPrecision().grid.xyScale, 1e6);  // steps of a millimetre, in low precision
    // From 500000 to -2e7 the map moves 20500 kilometres west, so its old grid would no longer
    // cover it.
    ASSERT_EQ(utm->PutFalseEasting(-2e7), S_OK);
    expectDefaults("map, moved away from its old grid", utm);

    // What callers have chosen stays as long on the ground.
    utm->PutXYTolerance(0.5);
    // In kilometres, lengths shrink by 1000 and the scale grows by as much: a tolerance of 0.5
    // becomes 0.0005, an origin of -3e7 becomes -3e4, and 1000 steps to the metre become 1e6 to
    // the kilometre.
    utm->PutXYOriginAndScale(-3e7, -1e7, 1000);
    ASSERT_EQ(utm->ChangeUnits(kilometre.Get(), nullptr), S_OK);
    const Precision& precision = utm->GetPrecision();
    EXPECT_DOUBLE_EQ(precision.Tolerance(Ordinate::XY), 0.0005);
    EXPECT_DOUBLE_EQ(precision.grid.x, -3e4);
    EXPECT_DOUBLE_EQ(precision.grid.xyScale, 1e6);
}

TEST(ProjectedCoordinateSystem, TakesParametersFromAnArrayOfParametersOnly) {
    const auto utm = Projected(32633);
    const auto defineWith = [&](const VARIANT& parameters) {
        return utm->DefineEx(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &parameters);
    };
    const ArrayHolder array(VT_UNKNOWN, kMaxParameters);
    VARIANT number{}, objects{};
    number.vt = VT_R8;
    objects.vt = VT_ARRAY | VT_UNKNOWN;
    objects.parray = array.Get();
    *static_cast<IUnknown**>(array->data) = static_cast<IClone*>(Create<MapProjection>().Detach());
    EXPECT_EQ(defineWith(number), E_INVALIDARG);
    // The array has the right type of element, so the refusal must come from looking at the object
    // inside, a projection.
    EXPECT_EQ(defineWith(objects), E_INVALIDARG);

    ASSERT_EQ(Projected(32632)->GetParameters(&objects.parray), S_OK);
    EXPECT_EQ(defineWith(objects), S_OK);
    // Zones 32 and 33 differ in their central meridian, 9 and 15 degrees, so the parameters are
    // enough to turn one into the other. The names stay those of zone 33, hence the comparison
    // without them.
    EXPECT_EQ(utm->IsEqualExceptNames(Projected(32632).Get(), nullptr), S_OK);
}

TEST(ProjectedCoordinateSystem, KeepsWhatWasSetOnItsGeographicSide) {
    const auto sideOf = [](auto system) {
        ComPtr<IGeographicCoordinateSystem> side;
        Query<IProjectedCoordinateSystem>(system)->GetGeographicCoordinateSystem(side.Receive());
        return ComPtr(Own<GeographicCoordinateSystem>(side));
    };
    const auto map = Projected(3832), assigned = Projected(32633);
    const auto foot = Create<LinearUnit>(projection::ByCode<projection::Unit>(9002));
    // The left longitude is state of the geographic side, not of the map's definition, so a copy
    // of the definition alone would lose it.
    sideOf(map)->PutLeftLongitude(VARIANT_TRUE, 0);
    ASSERT_EQ(map->PutZUnit(foot.Get()), S_OK);
    ComPtr<IClone> copy;
    ASSERT_EQ(map->Clone(copy.Receive()), S_OK);
    ASSERT_EQ(assigned->Assign(copy.Get()), S_OK);
    for (const auto& side : {sideOf(map), sideOf(copy), sideOf(assigned)}) {
        EXPECT_EQ(side->Longitudes().left, 0);
        EXPECT_EQ(side->GetSystems().vertical->unit->code, 9002);
        EXPECT_TRUE(side->IsFixed());
    }
    // Each map needs a side of its own, or a change to one would show in the other.
    EXPECT_NE(sideOf(copy), sideOf(map));
}

namespace {

// A program's own reference for a map: it tells no more than the text that defines it.
class OwnReference final : public IUnknown {
public:
    // Builds the registered class as the inner part of this object. COM wants IUnknown to be asked
    // for in that case, and what comes back is the inner object's own IUnknown, through which the
    // other interfaces are reached.
    explicit OwnReference(ISpatialReference* map) {
        Check(CoCreateInstance(CLSID_ProjectedCoordinateSystem, this, IUnknown::Id, Out(inner_)));
        uint32_t read = 0;
        Check(Query<IZEPHSpatialReference>(inner_)->ImportText(ToUtf16(ExportedText(map)).c_str(), &read));
    }

    // Three interfaces come from the inner object; any other but IUnknown is refused,
    // IProjectedCoordinateSystem among them. Code under test therefore has to get along with what
    // these three tell.
    HRESULT QueryInterface(const GUID& id, void** object) override {
        *object = nullptr;
        if (id == ISpatialReference::Id || id == IClone::Id || id == IZEPHSpatialReference::Id) {
            return inner_->QueryInterface(id, object);
        }
        if (id != IUnknown::Id) return E_NOINTERFACE;
        *object = this;
        return S_OK;
    }
    // The object lives on the stack of the test, so the counts are constants and nothing is ever
    // deleted by them.
    uint32_t AddRef() override { return 2; }
    uint32_t Release() override { return 1; }

private:
    static void** Out(ComPtr<IUnknown>& object) { return reinterpret_cast<void**>(object.Receive()); }

    ComPtr<IUnknown> inner_;
};

}  // namespace

TEST(ProjectedCoordinateSystem, IsTheMapOfAProgramsOwnReferenceToo) {
    const auto utm = Projected(32632);
    for (const int code : {32632, 32633}) {
        OwnReference own(Query<ISpatialReference>(Projected(code)).Get());
        const auto reference = Query<ISpatialReference>(&own);
        const HRESULT expected = code == 32632 ? S_OK : S_FALSE;
        EXPECT_EQ(utm->IsEqual(Query<IClone>(&own).Get(), nullptr), expected) << code;
        EXPECT_EQ(utm->IsSameCoordinateSystem(reference.Get(), nullptr), expected) << code;
        EXPECT_EQ(utm->IsSameCoordinateSystemEx(reference.Get(), VARIANT_TRUE, nullptr), expected) << code;
        // A geographic system compared with a map is a plain no, not an error.
        EXPECT_EQ(Geographic(4326)->IsSameCoordinateSystem(reference.Get(), nullptr), S_FALSE);
    }
}

TEST(ProjectedCoordinateSystem, AnswersWithoutADefinition) {
    const auto empty = Create<ProjectedCoordinateSystem>();
    WKSEnvelope horizon{};
    VARIANT_BOOL included;
    ComPtr<IGeometry> polygon;
    EXPECT_EQ(empty->GetGeographicHorizon(&horizon, &included, polygon.Receive()), S_OK);
    EXPECT_TRUE(IsEmpty(horizon) && !polygon);
    EXPECT_EQ(empty->GetProjectedHorizon(&horizon, &included, polygon.Receive()), S_OK);
    EXPECT_TRUE(IsEmpty(horizon) && !polygon);
    // The horizons above answer with empty areas, but flags have no value for "no map", so this
    // one fails.
    EXPECT_EQ(empty->IsRepeating(&included), E_OUTOFMEMORY);
    ComPtr<IGeographicCoordinateSystem> side;
    EXPECT_EQ(empty->GetGeographicCoordinateSystem(side.Receive()), S_OK);
}

TEST(ProjectedCoordinateSystem, DescribesItsMap) {
    const struct {
        int code;
        PoleKind north;
        PoleShape northShape;
        bool repeats;
        double centre;
    } cases[] = {
        {3857, PoleKind::None, PoleShape::Infinite, true, 0},
        {3031, PoleKind::None, PoleShape::Infinite, false, 0},  // the Antarctic
        {32633, PoleKind::Rim, PoleShape::Point, false, 15},
        {3832, PoleKind::None, PoleShape::Infinite, true, 150},  // radians would spoil these digits
        {2016, PoleKind::Rim, PoleShape::Point, false, -79.5},
        {4087, PoleKind::Rim, PoleShape::Line, true, 0},  // equidistant cylindrical
    };
    for (const auto& c : cases) {
        const auto system = Projected(c.code);
        PoleKind kind;
        PoleShape shape;
        VARIANT_BOOL repeats;
        double centre;
        WKSEnvelope horizon;
        VARIANT_BOOL included;
        ComPtr<IGeometry> polygon;
        EXPECT_EQ(system->GetNorthPoleKind(&kind), S_OK);
        EXPECT_EQ(system->GetNorthPoleShape(&shape), S_OK);
        system->IsRepeating(&repeats);
        EXPECT_EQ(system->GetCentralLongitude(&centre), S_OK);
        EXPECT_EQ(system->GetGeographicHorizon(&horizon, &included, polygon.Receive()), S_OK);
        EXPECT_TRUE(kind == c.north && shape == c.northShape && (repeats != VARIANT_FALSE) == c.repeats) << c.code;
        // Compared without tolerance on purpose: the centre must have the exact digits of the
        // parameter, and the horizon must lie evenly round it.
        EXPECT_EQ(centre, c.centre);
        EXPECT_EQ((horizon.xMin + horizon.xMax) / 2, c.centre);
        // A map that repeats covers one full turn. The width of the others is left open.
        EXPECT_TRUE(!c.repeats || horizon.xMax - horizon.xMin == 360) << c.code;
    }
    WKSPoint rome{12, 42};
    double angle;
    Projected(32633)->Forward(1, &rome);
    EXPECT_EQ(Projected(32633)->GetConvergenceAngle(&rome, VARIANT_TRUE, &angle), S_OK);
    // Rome lies 3 degrees west of the middle meridian. The formula is that of a sphere, hence the
    // wide tolerance.
    EXPECT_NEAR(angle, -2.008, 2e-3);  // atan(tan -3 * sin 42)
    EXPECT_EQ(Projected(32633)->GetConvergenceAngle(&rome, VARIANT_FALSE, &angle), S_OK);
    EXPECT_NEAR(angle, 2.008, 2e-3);
}

// A degree is 111319.49 m wide on these maps.
TEST(ProjectedCoordinateSystem, TakesLongitudesWhereverItsMiddleLies) {
    const struct {
        const char* name;
        int code;
        double longitude, x;
    } cases[] = {
        {"beyond the antimeridian, seen from 150 degrees", 3832, -164.655, 5047782.31},
        {"the same one, counted on", 3832, 195.345, 5047782.31},
        {"west of the middle", 3832, 140, -1113194.91},
        {"beyond the edge of the map", 3857, 190, 21150703.25},
    };
    for (const auto& c : cases) {
        WKSPoint p{c.longitude, 0};
        EXPECT_EQ(Projected(c.code)->Forward(1, &p), S_OK);
        EXPECT_NEAR(p.x, c.x, 0.01) << c.name;
    }
}

TEST(ProjectedCoordinateSystem, EverySystemOfTheRegistryHasAGrid) {
    for (const int code : projection::Codes(projection::kProjectedSystem)) {
        const auto system = Projected(code);
        // The lines below follow this pointer, so a code without a definition has to end the test
        // here.
        ASSERT_TRUE(system->Held()) << code;
        const auto& shape = ShapeOf(*system->Held());
        ASSERT_TRUE(shape) << code;
        // The extent is in metres and the points are in the system's units, feet for some. The
        // lower left corner is the one that a grid with too high an origin would miss.
        WKSPoint corner{shape->extent.xMin / system->Held()->unit->factor,
                        shape->extent.yMin / system->Held()->unit->factor};
        EXPECT_EQ(system->SnapPoints(1, &corner), S_OK) << code;
    }
}

}  // namespace ZEPH
