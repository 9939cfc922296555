/*
 * Exercises the geographic system through its COM methods: the range of longitudes, the default
 * grid, saving and loading, import of text, edits and notations. Systems are made from their codes
 * by helpers, and a second system of the same code often serves as the measure of what an edit
 * must leave alone. Two codes recur as opposites, 4326 in degrees and 4807 in grads, because a
 * mistake in converting units would not show in degrees.
 */
#include "spatialref/systems/GeographicCoordinateSystem.h"

#include <gtest/gtest.h>

#include "spatialref/components/Datums.h"
#include "spatialref/components/PrimeMeridian.h"
#include "spatialref/systems/TestSystems.h"

namespace ZEPH {

using namespace systems_test;

TEST(GeographicCoordinateSystem, FitsItsLongitudesToAnExtent) {
    const auto system = Geographic(4326);
    // A range is a full circle from its left end. The extent 170 to 190 crosses 180 and so needs 0
    // to 360, and -200 to -190 needs -360 to 0. The extent 0 to 180 would fit the range from 0
    // left by the case before, yet gives -180, so the result does not hang on the earlier state.
    // An extent too far out, 1000 to 2000, also falls back to -180.
    const struct {
        double from, to, left;
    } cases[] = {
        {-10, 10, -180}, {170, 190, 0}, {-200, -190, -360}, {200, 200, 0}, {0, 180, -180}, {1000, 2000, -180},
    };
    for (const auto& c : cases) {
        const WKSEnvelope extent{c.from, 0, c.to, 0};
        double left;
        EXPECT_EQ(system->FitLongitudeRange(&extent), S_OK);
        system->GetLeftLongitude(VARIANT_TRUE, &left);
        EXPECT_EQ(left, c.left) << c.from << " to " << c.to;
    }
}

TEST(GeographicCoordinateSystem, KeepsEveryDigitOfItsLongitudes) {
    const auto system = Geographic(4326), twin = Geographic(4326);
    double longitude;
    // The right end must come back bit for bit. Deriving it from a stored left end would not do,
    // since -359.9 + 360 differs from 0.1 in the last digits.
    system->PutRightLongitude(VARIANT_TRUE, 0.1);
    system->GetRightLongitude(VARIANT_TRUE, &longitude);
    EXPECT_EQ(longitude, 0.1);
    // A shift of 1e-9 degrees is small enough for the two to count as the same coordinate system,
    // but not as exactly equal.
    system->PutLeftLongitude(VARIANT_TRUE, -180 + 1e-9);
    ISpatialReference3* const other = twin.Get();
    EXPECT_EQ(system->IsSameCoordinateSystemEx(other, VARIANT_TRUE, nullptr), S_OK);
    EXPECT_EQ(system->IsExactlyEqual(other, nullptr), S_FALSE);
    EXPECT_EQ(system->PutRightLongitude(VARIANT_TRUE, INFINITY), E_INVALIDARG);  // there, no longitude is a number
}

TEST(GeographicCoordinateSystem, HasADefaultGridInItsOwnUnit) {
    // Degrees divided by 0.9 are grads, so the corner at -400 degrees lies at about -444.4 grads.
    // The tolerance of 8.983e-9 degrees is a millimeter on an axis of 6378137 m.
    const double grad = 0.9;  // degrees
    const struct {
        int code;
        double origin, resolution, tolerance, half;
    } cases[] = {
        {4326, -400, 1e-9, 8.983e-9, 180}, {4807, -400 / grad, 1e-9 / grad, 8.983e-9 / grad, 200},  // Paris, in grads
    };
    for (const auto& c : cases) {
        const auto system = Geographic(c.code);
        double x, y, scale, tolerance, half, small;
        EXPECT_EQ(system->GetXYOriginAndScale(&x, &y, &scale), S_OK);
        system->GetXYTolerance(&tolerance);
        system->GetUnitExtents(&half, &small);
        EXPECT_NEAR(x, c.origin, 1e-9);
        EXPECT_NEAR(1 / scale, c.resolution, 1e-20);
        EXPECT_NEAR(tolerance, c.tolerance, 1e-11);
        EXPECT_EQ(half, c.half);
    }
}

TEST(GeographicCoordinateSystem, ReadsWhatItWrites) {
    const auto system = Geographic(4258, 5701);
    system->PutLeftLongitude(VARIANT_TRUE, 0);
    system->PutXYResolution(VARIANT_TRUE, 1e-7);
    // The definition and the left longitude survive in each of these versions, while exact
    // equality is expected from version 2 on.
    for (const int32_t version : {0, 1, 2, 3, 100}) {
        const auto loaded = Create<GeographicCoordinateSystem>();
        ASSERT_EQ(loaded->Load(DocumentOf(SavedIn(version, *system)).Get()), S_OK);
        EXPECT_EQ(loaded->Held(), system->Held()) << version;
        EXPECT_EQ(loaded->Longitudes().left, 0) << version;
        EXPECT_EQ(loaded->IsExactlyEqual(static_cast<IClone*>(system.Get()), nullptr), version >= 2 ? S_OK : S_FALSE);
    }
}

TEST(GeographicCoordinateSystem, RefusesTextsOfOtherKinds) {
    const auto system = Geographic(4326);
    uint32_t bytes;
    for (const char* text : {"PROJCS[", "VERTCS[\"A\",VDATUM[\"B\"],UNIT[\"Meter\",1.0]]", "UNIT[\"Meter\",1.0]"}) {
        EXPECT_EQ(system->ImportText(ToUtf16(text).c_str(), &bytes), E_INVALIDARG) << text;
    }
    // A whole and valid projected system is refused as well, not just broken or unrelated text.
    const auto utm = ToText(*projection::ByCode<projection::ProjCS>(32633));
    EXPECT_EQ(system->ImportText(ToUtf16(utm).c_str(), &bytes), E_INVALIDARG);
    // A failed import must leave the old definition in place.
    EXPECT_EQ(system->Held()->code, 4326);
}

TEST(GeographicCoordinateSystem, AChangeStaysWithTheObject) {
    const auto system = Geographic(4326), twin = Geographic(4326);
    EXPECT_EQ(system->IsEqual(twin.Get(), nullptr), S_OK);
    const auto grad = Create<AngularUnit>(projection::ByCode<projection::Unit>(9105));
    EXPECT_EQ(system->Define(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, grad.Get()), S_OK);
    int32_t code;
    double left;
    system->GetFactoryCode(&code);
    system->GetLeftLongitude(VARIANT_FALSE, &left);
    // Once its unit is changed, the definition is no longer the one known by the code, so the code
    // is 0. The left end stays at the same meridian: -180 degrees are read as -200 grads.
    EXPECT_EQ(code, 0);
    EXPECT_EQ(left, -200);
    EXPECT_EQ(system->IsEqual(twin.Get(), nullptr), S_FALSE);
    EXPECT_EQ(twin->Held()->code, 4326);

    // Heights that two systems were given stay the other's when one changes their unit.
    const auto heights = Create<VerticalCoordinateSystem>(projection::ByCode<projection::VertCS>(5701));
    const auto foot = Create<LinearUnit>(projection::ByCode<projection::Unit>(9002));
    system->PutVerticalCoordinateSystem(heights.Get());
    twin->PutVerticalCoordinateSystem(heights.Get());
    // Both systems were handed the same heights object, so the change must go to a copy. The twin
    // keeps meters and degrees, while this system now has feet and grads.
    EXPECT_EQ(system->PutZUnit(foot.Get()), S_OK);
    double ratio;
    twin->GetZToXYUnitRatio(&ratio);
    EXPECT_NEAR(ratio, 180 / 3.14159265358979 / 6378137, 1e-18);
    system->GetZToXYUnitRatio(&ratio);
    EXPECT_NEAR(ratio, 0.3048 * 200 / 3.14159265358979 / 6378137, 1e-18);
}

TEST(GeographicCoordinateSystem, AnswersNotations) {
    const auto system = Geographic(4326);
    TextHolder text;
    double x, y;
    // The point lies near 23480 m east and 6470 m north in its square. One digit without rounding
    // cuts these to 2 and 0, where rounding would make the second digit 1.
    EXPECT_EQ(system->ToMGRS(-77.0353, 38.8895, 1, VARIANT_FALSE, MgrsFormat::LettersOfSpheroid, text.Receive()), S_OK);
    EXPECT_EQ(text.View(), u"18SUJ20");
    EXPECT_EQ(system->FromMGRS(u"18SUJ2348006470", MgrsFormat::LettersOfSpheroid, &x, &y), S_OK);
    EXPECT_NEAR(x, -77.0353, 1e-4);
    EXPECT_NEAR(y, 38.8894, 1e-4);
    EXPECT_EQ(system->FromGARS(u"not a place", GarsCorner::LowerLeft, &x, &y), E_FAIL);
}

}  // namespace ZEPH
