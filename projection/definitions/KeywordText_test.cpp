#include "projection/definitions/KeywordText.h"

#include <gtest/gtest.h>

namespace ZEPH::projection {

TEST(KeywordText, Cases) {
    const struct {
        const char *text, *definition;
    } cases[] = {
        {"Projection UTM\nZone 16\nDatum NAD27\nUnits METERS\nXshift 0.0\nParameters\n", "NAD27_UTM_zone_16N"},
        {"projection STATEPLANE\nFipszone 3702\ndatum NAD27\nunits FEET\n", "NAD27_Pennsylvania_South"},
        {"projection STATEPLANE\nFipszone 407\ndatum NAD27\nunits FEET\n", "NAD27_California_zone_VII"},
        {"Projection STATEPLANE\nFipszone 4202\nDatum WGS84\n", ""},  // these zones are made for two datums
        {"Projection GEOGRAPHIC\r\nDatum WGS84\r\nUnits DD\r\n", "WGS_84"},
        {"Projection CHAMBERLIN\nDatum WGS84\n", ""},
        {"GEOGCS[]", nullptr},
        {"", nullptr},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        const auto system = FromKeywordText(c.text);
        ASSERT_EQ(system.has_value(), c.definition != nullptr);
        if (!system) continue;
        EXPECT_EQ(*system ? (*system)->name : "", c.definition);
        EXPECT_EQ(*system && (*system)->code, *system != nullptr) << "the registry has it";
    }
}

TEST(KeywordText, ParametersInDegreesMinutesAndSeconds) {
    const auto system = FromKeywordText(R"(Projection    ALBERS
Datum         NONE
Spheroid      CLARKE1866
Units         3
Xshift        100
Parameters
29 30  0.0 /* 1st standard parallel
45 30 36.0 /* 2nd standard parallel
-0 30  0.0 /* central meridian
23.25      /* latitude of projection's origin
300.0      /* false easting (meters)
0.0        /* false northing (meters)
)");
    ASSERT_TRUE(system && *system);
    const auto map = As<ProjCS>(*system);
    const std::pair<ParameterIndex, double> values[] = {{kStandardParallel1, 29.5}, {kStandardParallel2, 45.51},
                                                        {kCentralMeridian, -0.5},   {kLatitudeOfOrigin, 23.25},
                                                        {kFalseEasting, 100 + 100}, {kFalseNorthing, 0}};
    for (const auto& [index, value] : values) EXPECT_NEAR(map->values[index], value, 1e-12) << index;
    EXPECT_EQ(map->geographic->datum->spheroid->code, 7008);
}

}  // namespace ZEPH::projection
