/*
 * Checks that points turn into grid references and angle texts and back, and that what has no such
 * form is refused. The first test sets a text beside the results of writing and of reading, and
 * one loop compares them, so a new case is a new row. The second goes to the edges, where writing
 * mostly gives an empty string and reading an empty optional. Points hold longitude in x and
 * latitude in y, in the unit of their own system.
 */
#include "projection/notations/Notations.h"

#include <gtest/gtest.h>

#include <cmath>

namespace ZEPH::projection {
namespace {

// Values from GeographicLib, but for the degree texts.
TEST(Notations, ThereAndBack) {
    // The Paris system counts in grads: {0.5, 50} there is 0.45 and 45 degrees, hence 000 27 00E
    // and 45 00 00N in its row.
    const Notations wgs(*ByCode<GeogCS>(4326)), nad27(*ByCode<GeogCS>(4267)), paris(*ByCode<GeogCS>(4807));
    const WKSPoint washington{-77.035278, 38.889472};
    using To = std::string;
    using From = std::optional<WKSPoint>;
    using enum Hemisphere;
    using enum Corner;
    // The second argument of ToMgrs chooses between cutting and rounding: an easting of 23479.902
    // becomes 23479 with 0 and 23480 with 1.
    const struct {
        const char* text;
        To written;
        From read;
        // Reading gives a point of the named cell, not always the one written. 206LT26 is 5
        // minutes wide, so its centre lies 1/24 degree east and north of its lower left corner.
        WKSPoint corner;
        // In the unit of the system; a negative value marks a text that must not be read.
        double tolerance;
        // clang-format off
    } cases[] = {
        {"18SUJ2347906480", wgs.ToMgrs(washington, 5, 0, 0, 0), wgs.FromMgrs("18SUJ2347906480", 0), washington, 2e-5},
        {"18SUJ2348006480", wgs.ToMgrs(washington, 5, 1, 0, 0),
         wgs.FromMgrs("18s uj 23480 06480", 0), washington, 1e-5},
        {"18S UJ 23479902 06480092", wgs.ToUsng(washington, 8, true, true),
         wgs.FromUsng("18SUJ2347990206480092"), washington, 1e-8},
        {"18SUJ", wgs.ToMgrs(washington, 0, 1, 0, 0), wgs.FromMgrs("18SUJ", 0), {-77.3039, 38.8261}, 1e-3},
        {"32VKM9711556993", wgs.ToMgrs({5.3614, 60}, 5, 0, 0, 0),
         wgs.FromMgrs("32VKM9711556993", 0), {5.3614, 60}, 2e-5},
        {"YZE9961277931", wgs.ToMgrs({-0.1, 88}, 5, 0, 0, 0), wgs.FromMgrs("YZE9961277931", 0), {-0.1, 88}, 1e-3},
        {"18SUU2347506272", nad27.ToMgrs(washington, 5, 0, 0, 0),
         nad27.FromMgrs("18SUU2347506272", 0), washington, 2e-5},
        {"60NZF3397800000", wgs.ToMgrs({180, 0}, 5, 0, 0, 0), wgs.FromMgrs("60NZF3397800000", 0), {180, 0}, 1e-5},
        {"01NAA6602100000", wgs.ToMgrs({180, 0}, 5, 0, 0, kMeridian180InZone1),
         wgs.FromMgrs("01NAA6602100000", 0), {-180, 0}, 1e-5},
        {"18S 323480 4306480", wgs.ToUtm(washington, FromBand),
         wgs.FromUtm("18S 323480 4306480\r\n", FromBand), washington, 1e-5},
        {"18N3234804306480", wgs.ToUtm(washington, NorthOrSouth, false),
         wgs.FromUtm("18N3234804306480\r\n", NorthOrSouth), washington, 1e-5},
        {"206LT26", wgs.ToGars(washington), wgs.FromGars("206LT26", LowerLeft), {-77 - 1. / 12, 38 + 5. / 6}, 1e-12},
        {"206LT26", wgs.ToGars(washington), wgs.FromGars("206LT26", Centre), {-77 - 1. / 24, 38 + 7. / 8}, 1e-12},
        {"GJNJ5788353368", wgs.ToGeoref(washington, 5, false), wgs.FromGeoref("GJNJ5788353368\n"), washington, 1e-5},
        {"38.889472N 077.035278W", wgs.ToDegrees(washington, 6),
         wgs.FromDegrees("38.889472 -77.035278"), washington, 1e-12},
        {"38 53.3683N 077 02.1167W", wgs.ToMinutes(washington, 4),
         wgs.FromMinutes("W77°02.1167' N38°53.3683'"), washington, 1e-6},
        {"39 00 00.0N 077 02 07.0W", wgs.ToSeconds({washington.x, 38.99999999}, 1),
         wgs.FromSeconds("39 0 0.0N 77:02:07W\r"), {washington.x, 39}, 1e-6},
        {"45 00 00N 000 27 00E", paris.ToSeconds({0.5, 50}, 0), paris.FromSeconds("45N 0 27E"), {0.5, 50}, 1e-12},
        {"366MG47", paris.ToGars({0.5, 50}), paris.FromGars("366", Centre), {0, 0}, -1},
    };
    // clang-format on
    for (const auto& c : cases) {
        EXPECT_EQ(c.written, c.text);
        ASSERT_EQ(c.read.has_value(), c.tolerance > 0) << c.text;
        if (!c.read) continue;
        // Longitudes may differ by whole turns: 180 read against -180 leaves a remainder of 0.
        EXPECT_NEAR(std::remainder(c.read->x - c.corner.x, 360), 0, c.tolerance) << c.text;
        EXPECT_NEAR(c.read->y, c.corner.y, c.tolerance) << c.text;
    }
}

TEST(Notations, NoText) {
    const Notations wgs(*ByCode<GeogCS>(4326));
    EXPECT_EQ(wgs.ToUtm({0, 85}, Hemisphere::FromBand), "");
    EXPECT_EQ(wgs.ToMgrs({0, 91}, 5, 0, 0, 0), "");
    EXPECT_EQ(wgs.ToDegrees({std::nan(""), 1}, 3), "");
    const auto giant = MakeDatum("Giant", MakeSpheroid("Giant", 7e7, 0.06));
    // The second round uses an empty system.
    for (const auto& system : {MakeGeogCS("Giant", giant, ByCode<PrimeMeridian>(8901), ByCode<Unit>(9102)), {}}) {
        const Notations elsewhere(ValueOf(system));
        EXPECT_EQ(elsewhere.ToMgrs({90, 85}, 5, 0, 0, 0), "");
        EXPECT_FALSE(elsewhere.FromMgrs("18SUJ", 0) || elsewhere.FromUtm("18S 323480 4306480", Hemisphere::FromBand));
    }
    // A hair west and south of the origin is still zone 30 and band M; rounding to 0 first would
    // give 31N.
    EXPECT_EQ(wgs.ToUtm({-1e-15, -1e-15}, Hemisphere::FromBand).substr(0, 3), "30M");
    // The wish for a million decimals must not make the text grow without bound.
    EXPECT_LT(wgs.ToSeconds({-179.9, -89.9}, 1'000'000).size(), 64u);
    // Among these are an odd number of digits, which cannot be halved, a zone above 60 and the
    // unused letter I.
    for (const char* text :
         {"", "18SUJ234", "61SUJ11", "18SUI", "18SZZ", "18AUJ1234", "AAA", "YJZ", "18SUJ234800064790000", "18SUJ1é"}) {
        EXPECT_FALSE(wgs.FromMgrs(text, 0)) << text;
    }
    // Minutes must stay below 60, only the last part may have a fraction, and a sign excludes a
    // hemisphere letter.
    for (const char* text : {"", ".", "-38.5", "38.5N 77N", "91 0", "1e5 3", "38 60 77 0", "38.5 10 77 0", "38.5N -77W",
                             "38,5N 77W", "--5 6", "38.5 \u221277", "0045.526N 00119.548E"}) {
        EXPECT_FALSE(wgs.FromMinutes(text)) << text;
    }
    // The last three are well formed, but their northings lie outside the latitudes of the band
    // letter.
    for (const char* text : {"", "18S", "18S 323480", "18S323480430648", "18I 323480 4306480", "18S 323480 43064801",
                             "56S 334368 6250948", "33U 390296 581937", "37N 257649 9857173"}) {
        EXPECT_FALSE(wgs.FromUtm(text, Hemisphere::FromBand)) << text;
    }
    // Near the equator a northing has fewer digits.
    EXPECT_NEAR(wgs.FromUtm(" 31 N 500000 110683 ", Hemisphere::FromBand)->y, 1.0013, 1e-4);
    // GARS has 720 columns of half a degree.
    EXPECT_FALSE(wgs.FromGars("721LT26", Corner::LowerLeft));
    EXPECT_FALSE(wgs.FromGeoref("GJNJ99990000"));
}

}  // namespace
}  // namespace ZEPH::projection
