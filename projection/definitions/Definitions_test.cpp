/*
 * Checks that a definition reached by code, by text or from parts ends up as the registry's one
 * shared object, and that a changed one no longer does. EXPECT_EQ on two handles compares
 * addresses, so it demands the identical object; Equal serves where a definition has no entry and
 * can only match by content. Many tests splice a few words into the text of a known system, read
 * it back with FromText and look at the code. Where a code cannot settle the matter, a point goes
 * through Forward with both systems and the coordinates are compared. The tests pass nothing to
 * each other, so their order is free.
 */
#include "projection/definitions/Definitions.h"

#include <gtest/gtest.h>

#include <regex>
#include <set>

#include "projection/base/DataFiles.h"
#include "projection/definitions/Tables.h"

namespace ZEPH::projection {

// Every row becomes one object, and its text becomes that object again. A code that was replaced by one of the
// same name and definition answers its successor.
template <class T>
void ExpectRoundTrips(TableFile file, size_t expectedCount) {
    // Counts the rows that ByCode can turn into a T. A row that gives null is passed over without
    // a failure, so only the comparison after the loop reveals rows that have silently stopped
    // working.
    size_t count = 0;
    for (int code : Table::Of(file).Codes()) {
        const auto made = ByCode<T>(code);
        if (!made) continue;
        ++count;
        // Both forms must lead back to the same object. The plain text carries no code, so the
        // reader has to find the entry by names and numbers alone; the other text also states
        // codes and authorities, which must not lead it elsewhere.
        EXPECT_EQ(FromText<T>(ToText(*made, TextForm::Plain)), made) << code;
        EXPECT_EQ(FromText<T>(ToText(*made, TextForm::WithAuthority)), made) << code;
        // An object with another code than the one asked for belongs to a row that has been
        // replaced. Its successor must answer with the identical object, or one definition would
        // exist twice, depending on the code used. The table must also mark the row as deprecated,
        // so that a plain mix-up of two live codes fails here.
        if (made->code == code) continue;
        EXPECT_EQ(ByCode<T>(made->code), made) << code;
        EXPECT_TRUE(Table::Of(file).Find(code).IsDeprecated()) << code;
    }
    EXPECT_EQ(count, expectedCount);
}

TEST(Definitions, RegistryRoundTrips) {
    // This number is written by hand, because the table also has rows for which ByCode<Unit> gives
    // null. It has to be adjusted when the data gain or lose a unit.
    ExpectRoundTrips<Unit>(TableFile::Units, 69);  // the others are scales, times and ways of writing degrees
    // With Size() as the expected count no row may give null, deprecated rows included. The same
    // holds for the tables below.
    ExpectRoundTrips<Spheroid>(TableFile::Spheroids, Table::Of(TableFile::Spheroids).Size());
    ExpectRoundTrips<Datum>(TableFile::Datums, Table::Of(TableFile::Datums).Size());
    ExpectRoundTrips<VerticalDatum>(TableFile::VerticalDatums, Table::Of(TableFile::VerticalDatums).Size());
    ExpectRoundTrips<PrimeMeridian>(TableFile::PrimeMeridians, Table::Of(TableFile::PrimeMeridians).Size());
    ExpectRoundTrips<GeogCS>(TableFile::GeographicSystems, Table::Of(TableFile::GeographicSystems).Size());
    ExpectRoundTrips<ProjCS>(TableFile::ProjectedSystems, Table::Of(TableFile::ProjectedSystems).Size());
    ExpectRoundTrips<VertCS>(TableFile::VerticalSystems, Table::Of(TableFile::VerticalSystems).Size());
}

TEST(Definitions, TextsOfOtherOrigin) {
    // A code of 0 means that the text must still be read, but as a system without an entry. The
    // raw strings keep their line breaks and indentation, so blanks between the tokens must not
    // matter either. Two cases give the meridian of Paris in different units although both systems
    // count in grads: 2.5969213 grads times 0.9 are the 2.33722917 degrees of the other, and both
    // must be recognised. In the case for Texas, 2296583.333333333 US survey feet are 700000
    // metres, rounded in the last digit.
    const struct {
        const char* name;
        int code;
        const char* text;
    } cases[] = {
        {"names with kinds and years, 15 digits", 4326,
         R"~(GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137.0,298.257223563]],
            PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])~"},
        {"a system named after its datum", 4230,
         R"~(GEOGCS["GCS_European_1950",DATUM["D_European_1950",SPHEROID["International_1924",6378388.0,297.0]],
            PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])~"},
        {"round brackets, authorities and axes", 3035,
         R"~(PROJCS("ETRS89-extended / LAEA Europe",GEOGCS("ETRS89",DATUM("European_Terrestrial_Reference_System_1989",
            SPHEROID("GRS 1980",6378137,298.257222101,AUTHORITY("EPSG","7019"))),PRIMEM("Greenwich",0),
            UNIT("degree",0.0174532925199433)),PROJECTION("Lambert_Azimuthal_Equal_Area"),
            PARAMETER("latitude_of_center",52),PARAMETER("longitude_of_center",10),PARAMETER("false_easting",4321000),
            PARAMETER("false_northing",3210000),UNIT("metre",1),AXIS("Northing",NORTH),AXIS("Easting",EAST)))~"},
        {"grads from Paris, one parallel that repeats the origin", 27572,
         R"~(PROJCS["NTF (Paris) / Lambert zone II",GEOGCS["NTF (Paris)",DATUM["Nouvelle_Triangulation_Francaise_Paris",
            SPHEROID["Clarke 1880 (IGN)",6378249.2,293.466021293627]],PRIMEM["Paris",2.33722917],
            UNIT["grad",0.0157079632679489]],PROJECTION["Lambert_Conformal_Conic"],PARAMETER["latitude_of_origin",52],
            PARAMETER["standard_parallel_1",52],PARAMETER["central_meridian",0],PARAMETER["scale_factor",0.99987742],
            PARAMETER["false_easting",600000],PARAMETER["false_northing",2200000],UNIT["metre",1]])~"},
        {"a known datum under a name that says nothing", 4258,
         R"~(GEOGCS["GCS_unknown",DATUM["D_ETRS_1989",SPHEROID["GRS_1980",6378137.0,298.257222101]],PRIMEM["Greenwich",0.0],
            UNIT["Degree",0.0174532925199433]])~"},
        {"names that say nothing, but a code that fits", 4171,
         R"~(GEOGCS["France",DATUM["France",SPHEROID["GRS 1980",6378137,298.257222101]],PRIMEM["Greenwich",0],
            UNIT["degree",0.0174532925199433],AUTHORITY["EPSG","4171"]])~"},
        {"a shorter name of the datum", 4313,
         R"~(GEOGCS["GCS_Belge_1972",DATUM["D_Belge_1972",SPHEROID["International_1924",6378388.0,297.0]],
            PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])~"},
        {"the first of several versions, named before there were others", 4171,
         R"~(GEOGCS["GCS_RGF_1993",DATUM["D_RGF_1993",SPHEROID["GRS_1980",6378137.0,298.257222101]],
            PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])~"},
        {"a system's name without its year", 4141,
         R"~(GEOGCS["GCS_Israel",DATUM["D_Israel",SPHEROID["GRS_1980",6378137.0,298.257222101]],
            PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])~"},
        {"abbreviations spelled out", 4152,
         R"~(GEOGCS["GCS_North_American_1983_HARN",DATUM["D_North_American_1983_HARN",SPHEROID["GRS_1980",6378137.0,
            298.257222101]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])~"},
        {"another name for the same numbers, but for their rounding", 2277,
         R"~(PROJCS["NAD_1983_StatePlane_Texas_Central_FIPS_4203_Feet",GEOGCS["GCS_North_American_1983",
            DATUM["D_North_American_1983",SPHEROID["GRS_1980",6378137.0,298.257222101]],PRIMEM["Greenwich",0.0],
            UNIT["Degree",0.0174532925199433]],PROJECTION["Lambert_Conformal_Conic"],
            PARAMETER["False_Easting",2296583.333333333],PARAMETER["False_Northing",9842500.0],
            PARAMETER["Central_Meridian",-100.3333333333333],PARAMETER["Standard_Parallel_1",31.88333333333333],
            PARAMETER["Standard_Parallel_2",30.11666666666667],PARAMETER["Latitude_Of_Origin",29.66666666666667],
            UNIT["Foot_US",0.3048006096012192]])~"},
        {"the southern parallel first", 2154,
         R"~(PROJCS["RGF_1993_Lambert_93",GEOGCS["GCS_RGF_1993",DATUM["D_RGF_1993",SPHEROID["GRS_1980",6378137.0,
            298.257222101]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]],
            PROJECTION["Lambert_Conformal_Conic"],PARAMETER["False_Easting",700000.0],PARAMETER["False_Northing",6600000.0],
            PARAMETER["Central_Meridian",3.0],PARAMETER["Standard_Parallel_1",44.0],PARAMETER["Standard_Parallel_2",49.0],
            PARAMETER["Latitude_Of_Origin",46.5],UNIT["Meter",1.0]])~"},
        {"an azimuth below zero, and offsets that the registry has rounded to a hundredth", 26731,
         R"~(PROJCS["NAD_1927_StatePlane_Alaska_1_FIPS_5001",GEOGCS["GCS_North_American_1927",
            DATUM["D_North_American_1927",SPHEROID["Clarke_1866",6378206.4,294.9786982]],PRIMEM["Greenwich",0.0],
            UNIT["Degree",0.0174532925199433]],PROJECTION["Hotine_Oblique_Mercator_Azimuth_Natural_Origin"],
            PARAMETER["False_Easting",16404166.66666667],PARAMETER["False_Northing",-16404166.66666667],
            PARAMETER["Scale_Factor",0.9999],PARAMETER["Azimuth",-36.86989763888889],
            PARAMETER["Longitude_Of_Center",-133.6666666666667],PARAMETER["Latitude_Of_Center",57.0],
            UNIT["Foot_US",0.3048006096012192]])~"},
        {"the equator as the parallel of true scale", 3395,
         R"~(PROJCS["WGS_1984_World_Mercator",GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137.0,
            298.257223563]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]],PROJECTION["Mercator"],
            PARAMETER["Central_Meridian",0.0],PARAMETER["Standard_Parallel_1",0.0],UNIT["Meter",1.0]])~"},
        {"the equator meant, and no parallel named", 3395,
         R"~(PROJCS["WGS_1984_World_Mercator",GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137.0,
            298.257223563]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]],PROJECTION["Mercator"],
            PARAMETER["Central_Meridian",0.0],UNIT["Meter",1.0]])~"},
        {"axes to the south and west, and an azimuth that the registry has revised since", 2065,
         R"~(PROJCS["S-JTSK (Ferro) / Krovak",GEOGCS["S-JTSK (Ferro)",DATUM["S_JTSK_Ferro",
            SPHEROID["Bessel 1841",6377397.155,299.1528128]],PRIMEM["Ferro",-17.66666666666667],
            UNIT["degree",0.0174532925199433]],PROJECTION["Krovak"],PARAMETER["latitude_of_center",49.5],
            PARAMETER["longitude_of_center",42.5],PARAMETER["azimuth",30.28813972222222],
            PARAMETER["pseudo_standard_parallel_1",78.5],PARAMETER["scale_factor",0.9999],UNIT["metre",1],
            AXIS["X",SOUTH],AXIS["Y",WEST],AUTHORITY["EPSG","2065"]])~"},
        {"a meridian in the grads of its system", 4807,
         R"~(GEOGCS["NTF (Paris)",DATUM["Nouvelle_Triangulation_Francaise_Paris",
            SPHEROID["Clarke 1880 (IGN)",6378249.2,293.4660212936269]],PRIMEM["Paris",2.5969213],
            UNIT["grad",0.01570796326794897]])~"},
        {"a remark behind the name of a withdrawn system", 20064,
         R"~(PROJCS["Pulkovo 1995 / Gauss-Kruger 4N (deprecated)",GEOGCS["Pulkovo 1995",DATUM["Pulkovo_1995",
            SPHEROID["Krassowsky 1940",6378245,298.3]],PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]],
            PROJECTION["Transverse_Mercator"],PARAMETER["latitude_of_origin",0],PARAMETER["central_meridian",21],
            PARAMETER["scale_factor",1],PARAMETER["false_easting",500000],PARAMETER["false_northing",0],UNIT["metre",1]])~"},
        {"the only realization of its day, under a name that the registry has withdrawn", 5361,
         R"~(PROJCS["SIRGAS-Chile_UTM_Zone_19S",GEOGCS["GCS_SIRGAS-Chile",DATUM["D_SIRGAS-Chile",SPHEROID["GRS_1980",
            6378137.0,298.257222101]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]],
            PROJECTION["Transverse_Mercator"],PARAMETER["False_Easting",500000.0],PARAMETER["False_Northing",10000000.0],
            PARAMETER["Central_Meridian",-69.0],PARAMETER["Scale_Factor",0.9996],PARAMETER["Latitude_Of_Origin",0.0],
            UNIT["Meter",1.0]])~"},
        {"an equal-area cylinder under the name of its parallel", 6933,
         R"~(PROJCS["WGS_1984_EASE-Grid_2.0_Global",GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137.0,
            298.257223563]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]],PROJECTION["Behrmann"],
            PARAMETER["False_Easting",0.0],PARAMETER["False_Northing",0.0],PARAMETER["Central_Meridian",0.0],
            PARAMETER["Standard_Parallel_1",30.0],UNIT["Meter",1.0]])~"},
        {"another datum under the system's name", 4314,
         R"~(GEOGCS["Tokyo",DATUM["Deutsches_Hauptdreiecksnetz",SPHEROID["Bessel 1841",6377397.155,299.1528128]],
            PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433],AUTHORITY["EPSG","4301"]])~"},
        {"a code that does not fit", 0,
         R"~(GEOGCS["France",DATUM["France",SPHEROID["GRS 1980",6378137,298.25]],PRIMEM["Greenwich",0],
            UNIT["degree",0.0174532925199433],AUTHORITY["EPSG","4171"]])~"},
        {"a method of which only the name tells that it is the sphere's", 9311,
         R"~(PROJCS["NAD27 / US National Atlas Equal Area",GEOGCS["NAD27",DATUM["North_American_Datum_1927",
            SPHEROID["Clarke 1866",6378206.4,294.978698213898]],PRIMEM["Greenwich",0],
            UNIT["degree",0.0174532925199433]],PROJECTION["Lambert_Azimuthal_Equal_Area"],
            PARAMETER["latitude_of_center",45],PARAMETER["longitude_of_center",-100],UNIT["metre",1]])~"},
        {"a method of which only the name tells that it is the spheroid's", 4087,
         R"~(PROJCS["WGS_1984_World_Equidistant_Cylindrical",GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",
            SPHEROID["WGS_1984",6378137,298.257223563]],PRIMEM["Greenwich",0],UNIT["Degree",0.0174532925199433]],
            PROJECTION["Plate_Carree"],PARAMETER["Central_Meridian",0],UNIT["Meter",1]])~"},
        {"the same by the code that it had before", 4087,
         R"~(PROJCS["unknown",GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137,298.257223563]],
            PRIMEM["Greenwich",0],UNIT["Degree",0.0174532925199433]],PROJECTION["Plate_Carree"],
            PARAMETER["Central_Meridian",0],UNIT["Meter",1],AUTHORITY["EPSG","32663"]])~"},
        {"the sphere's Mercator written as the spheroid's", 3857,
         R"~(PROJCS["WGS 84 / Pseudo-Mercator",GEOGCS["WGS 84",DATUM["WGS_1984",
            SPHEROID["WGS 84",6378137,298.257223563]],PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]],
            PROJECTION["Mercator_1SP"],PARAMETER["central_meridian",0],PARAMETER["scale_factor",1],
            PARAMETER["false_easting",0],PARAMETER["false_northing",0],UNIT["metre",1]])~"},
    };
    for (const auto& c : cases) {
        // Read as CoordSys, since the table mixes geographic and projected systems; the text
        // itself decides which of the two is made.
        const auto system = FromText<CoordSys>(c.text);
        // A failed ASSERT leaves the whole test, so the cases after it do not run. It is needed
        // because the next line follows the handle; a wrong code alone lets the loop go on.
        ASSERT_TRUE(system) << c.name;
        EXPECT_EQ(system->code, c.code) << c.name;
    }
}

// As other software writes it: all numbers have six decimals.
TEST(Definitions, SixDecimalsMeanTheSameSystem) {
    // Finds numbers by the comma before them. Names stand in quotes, so the digits of a name such
    // as WGS_84 follow no comma and stay as they are. The first group is the number without its
    // comma, which is why the comma is put back when the text is rebuilt.
    const std::regex number("[,](-?[0-9.]+(e-?[0-9]+)?)");
    for (const Kind kind : {kGeographicSystem, kProjectedSystem}) {
        // Codes leaves out deprecated entries, whose objects may carry the code of a successor.
        // That is why the code read back can be compared with the one that was asked for.
        for (const int code : Codes(kind)) {
            const std::string exact = ToText(*ByCode<CoordSys>(code));
            std::string text;
            // Marks the first character that has not been copied yet. Each match copies the
            // stretch before it and then its own rounded number; what remains after the last match
            // is appended when the text is read.
            auto rest = exact.begin();
            for (std::sregex_iterator i(exact.begin(), exact.end(), number), end; i != end; ++i) {
                // std::to_string writes six decimals: 298.257223563 becomes 298.257224, and a
                // degree of 0.017453292519943295 becomes 0.017453, which is off by about 1.7e-5 of
                // itself. The reader must therefore allow for coarse rounding, yet still tell
                // neighbouring entries apart.
                text.append(rest, exact.begin() + i->position()) += ',' + std::to_string(std::stod(i->str(1)));
                rest = exact.begin() + i->position() + i->length();
            }
            const auto read = FromText<CoordSys>(text.append(rest, exact.end()));
            ASSERT_TRUE(read) << text;
            EXPECT_EQ(read->code, code) << text;
        }
    }
}

// The datum decides where a place lies, whatever the system is called.
TEST(Definitions, DatumsOfOtherOrigin) {
    // The text is what stands between DATUM[ and its closing bracket. Greenwich is the default for
    // the meridian, so only the cases from Paris and Rome name their own. The two cases on
    // Arc_1950 bound the tolerance for a semi-major axis: 6378249.145326 still finds the datum,
    // while 6378248.1, about a metre less, must give code 0.
    const struct {
        const char* name;
        int datum;
        const char *text, *meridian = "\"Greenwich\",0";
    } cases[] = {
        {"a spheroid with other digits", 6209, "\"Arc_1950\",SPHEROID[\"Clarke 1880\",6378249.145326,293.4663076]"},
        {"a unit of length with other digits", 6293, "\"Schwarzeck\",SPHEROID[\"x\",6377483.865,299.1528128]"},
        {"a meridian with other digits", 6807, "\"D_NTF\",SPHEROID[\"x\",6378249.2,293.46602]",
         "\"Paris\",2.337229166667"},
        {"a former name", 6181, "\"Luxembourg_1930\",SPHEROID[\"International 1924\",6378388,297]"},
        {"a former name without its accents", 6156,
         "\"System_Jednotne_trigonometricke_site_katastralni\",SPHEROID[\"Bessel 1841\",6377397.155,299.1528128]"},
        {"a name of two datums: the spheroid tells", 6752,
         "\"Viti Levu 1916\",SPHEROID[\"x\",6378306.3696,293.466307656]"},
        {"one that the registry has withdrawn", 6731, "\"Viti_Levu_1916\",SPHEROID[\"x\",6378249.145,293.465]"},
        {"withdrawn, because it was a former name", 6623,
         "\"Guyane_Francaise\",SPHEROID[\"International_1924\",6378388,297]"},
        {"the first of several versions, beside a datum without any", 1192,
         "\"NAD83(CSRS)v1\",SPHEROID[\"GRS 1980\",6378137,298.257222101]"},
        {"named after its twin from Greenwich", 6806, "\"D_Monte_Mario\",SPHEROID[\"International_1924\",6378388,297]",
         "\"Rome\",12.45233333333333"},
        {"a country in brackets", 6301, "\"Tokyo (Japan)\",SPHEROID[\"Bessel 1841\",6377397.155,299.1528128]"},
        {"a metre away from the known one", 0, "\"Arc_1950\",SPHEROID[\"Clarke 1880\",6378248.1,293.4663076]"},
    };
    for (const auto& c : cases) {
        // The system is called "unnamed", so its name cannot help to find the datum; only the
        // datum's own name, its spheroid and the meridian are left.
        const auto system = FromText<GeogCS>(std::string("GEOGCS[\"unnamed\",DATUM[") + c.text + "],PRIMEM[" +
                                             c.meridian + "],UNIT[\"degree\",0.0174532925199433]]");
        ASSERT_TRUE(system) << c.name;
        // Looks at the code of the datum and not at that of the system, because a known datum can
        // be found even where the whole system has no entry.
        EXPECT_EQ(system->datum->code, c.datum) << c.name;
    }
}

// Texts that name a method or its parameters otherwise mean the map of the registry's system.
TEST(Definitions, MethodsOfOtherOrigin) {
    // clang-format off
    const struct { int code; const char* method; std::vector<std::pair<const char*, double>> parameters; } cases[] = {
        {3031, "Polar_Stereographic", {{"latitude_of_origin", -71}, {"scale_factor", 1}}},
        {3001, "Mercator", {{"Central_Meridian", 110}, {"Standard_Parallel_1", 4.45405154589751},
                            {"False_Easting", 3.9e6}, {"False_Northing", 9e5}}},
        {3994, "Mercator_1SP", {{"latitude_of_origin", -41}, {"central_meridian", 100}, {"scale_factor", 1}}},
        {3994, "Mercator_Variant_C", {{"Standard_Parallel_1", -41}, {"Central_Meridian", 100},
                                      {"Latitude_Of_Origin", -41}, {"False_Northing", -3767132.06}}},
        {3577, "Albers_Conical_Equal_Area", {{"longitude_of_center", 132}, {"Standard_Parallel_1", -18},
                                             {"Standard_Parallel_2", -36}}},
        {32633, "Transverse_Mercator_Complex",
         {{"central_meridian", 15}, {"scale_factor", 0.9996}, {"false_easting", 500000}}},
        {5041, "Stereographic",
         {{"latitude_of_origin", 90}, {"scale_factor", 0.994}, {"false_easting", 2e6}, {"false_northing", 2e6}}},
        {32633, "Transverse_Mercator",
         {{"semi_major", 6378137}, {"semi_minor", 6356752.314245}, {"central_meridian", 15}, {"scale_factor", 0.9996},
          {"false_easting", 500000}}},
        {5041, "Polar_Stereographic",
         {{"latitude_of_origin", 90}, {"scale_factor", 0.994}, {"false_easting", 2e6}, {"false_northing", 2e6}}},
        {4087, "Equirectangular", {}},
        {4087, "Equidistant_Cylindrical", {{"Standard_Parallel_1", 0}}},
        {8065, "Hotine_Oblique_Mercator_Azimuth_Center",
         {{"latitude_of_center", 32.25}, {"longitude_of_center", -111.4}, {"azimuth", 45}, {"rectified_grid_angle", 45},
          {"scale_factor", 1.00011}, {"false_easting", 160000}, {"false_northing", 800000}}},
        {6201, "Lambert_Conformal_Conic",
         {{"Standard_Parallel_1", 44.1833333333333}, {"Standard_Parallel_2", 45.7}, {"Scale_Factor", 1.0000382},
          {"Central_Meridian", -84.3333333333333}, {"Latitude_Of_Origin", 43.3166666666667}, {"False_Easting", 2e6}}},
        {24200, "Lambert_Conformal_Conic",
         {{"Standard_Parallel_1", 18}, {"Latitude_Of_Origin", 18}, {"Central_Meridian", -77},
          {"False_Easting", 250000}, {"False_Northing", 150000}}},
    };
    // clang-format on
    for (const auto& c : cases) {
        // The registered system lends its geographic part and its linear unit to the text, so that
        // a difference in the result can only come from the method and its parameters. The name
        // "x" gives the reader no hint of which system is meant.
        const auto registered = ByCode<ProjCS>(c.code);
        std::string text = "PROJCS[\"x\"," + ToText(*registered->geographic) + ",PROJECTION[\"" + c.method + "\"],";
        // Each parameter brings its own comma, and the unit that follows closes the list, so a
        // case without parameters is well formed too. In one case semi_major 6378137 and
        // semi_minor 6356752.314245 only repeat the spheroid of WGS 84 with its flattening of
        // 1/298.257223563, and so must not change the map.
        for (const auto& [name, value] : c.parameters) text += ToText(*MakeParameter(name, value)) + ',';
        const auto system = FromText<ProjCS>(text + ToText(*registered->unit) + ']');
        ASSERT_TRUE(system) << c.code;
        // Forward works in place, hence one copy for each system. The point must have an image in
        // each map listed: NaN in either result makes the distance NaN, and EXPECT_NEAR then
        // fails. For zone 33 it lies 115 degrees from the central meridian, so a transverse
        // Mercator that is good only near its meridian would not do. A new case has to suit this
        // point as well.
        WKSPoint ours{-100, 30}, theirs = ours;
        Forward(*system, {&ours, 1});
        Forward(*registered, {&theirs, 1});
        EXPECT_NEAR(std::hypot(ours.x - theirs.x, ours.y - theirs.y), 0, 1e-6) << c.code;
    }
}

TEST(Definitions, APoleStaysAPoleInAUnitOfFewDigits) {
    // This unit is larger than a degree by about 2.8e-8 of itself, so a quarter turn measures
    // about 89.9999975 of it and not 90. After the conversion a polar map must still be taken for
    // one, although no latitude in it reads exactly 90.
    const auto degree = MakeUnit("x", 0.017453293);
    const auto map = WithUnits(*ByCode<ProjCS>(3995), nullptr, degree);
    ASSERT_TRUE(map);
    WKSPoint place{0, 80};
    // The count is the check here: 0 would mean that the point had no image or that the map could
    // not be computed.
    EXPECT_EQ(Forward(*map, {&place, 1}), 1u);
}

// Under a name that it does not know, other software draws these maps about the other pole.
TEST(Definitions, PolarMapsUnderTheirCommonNames) {
    // The quotes belong to the search, so that a longer method name that merely contains these
    // words does not pass.
    EXPECT_NE(ToText(*ByCode<ProjCS>(3031)).find("\"Stereographic_South_Pole\""), std::string::npos);
    EXPECT_NE(ToText(*ByCode<ProjCS>(3413)).find("\"Stereographic_North_Pole\""), std::string::npos);
}

TEST(Definitions, RefusedTexts) {
    // A complete unit, used below with something behind it: a whole text followed by a stray
    // bracket or by a second unit must be refused, not read up to its first end. The other cases
    // cover brackets that are open or do not match, factors that are zero, negative, not a number
    // or out of range, and a spheroid where a unit is wanted. The explicit length of 18 carries
    // the zero byte into the string; without it the text would end at Me. Thousands of nested
    // brackets must give null without exhausting the stack.
    const std::string degree = R"(UNIT["Degree",0.017453292519943295])";
    // clang-format off
    const std::string cases[] = {
        "", "\"", "UNIT", "UNIT[", "UNIT[\"Meter\",1.0", "UNIT[\"Meter\",1.0)", degree + "]", degree + "," + degree,
        "UNIT[\"Meter\",0.0]", "UNIT[\"Meter\",-1.0]", "UNIT[\"Meter\",nan]", "UNIT[\"Meter\",1e999]",
        "UNIT[\"Meter\",1e308]", std::string("UNIT[\"Me\0ter\",1.0]", 18),
        "SPHEROID[\"WGS_84\",6378137.0,298.257223563]",
        std::string(100000, '['), "UNIT[\"" + std::string(100000, 'x') + "\",1.0]",
        [] { std::string nested; for (int i = 0; i < 10000; ++i) nested += "A["; return nested; }(),
    };
    // clang-format on
    for (const std::string& text : cases) EXPECT_FALSE(FromText<Unit>(text)) << text.substr(0, 40);
    // A projected system contains a complete geographic one, but the reader must not dig it out:
    // the outermost word has to fit the type that was asked for.
    EXPECT_FALSE(FromText<GeogCS>(ToText(*ByCode<ProjCS>(32633))));
    // Read without its EXTENSION, which alone names the sphere, this map would lie 21 km off.
    EXPECT_FALSE(FromText<ProjCS>(
        R"~(PROJCS["My web map",GEOGCS["WGS 84",DATUM["WGS_1984",SPHEROID["WGS 84",6378137,298.257223563]],
            PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]],PROJECTION["Mercator_1SP"],
            PARAMETER["central_meridian",0],PARAMETER["scale_factor",1],UNIT["metre",1],
            EXTENSION["PROJ4","+proj=merc +a=6378137 +b=6378137 +lat_ts=0 +nadgrids=@null"]])~"));
    // An unknown parameter that is in force changes the map in an unknown way.
    std::string text = ToText(*ByCode<ProjCS>(32633));
    // With the value 0 the unknown parameter has no effect, so the text still means the registry's
    // object.
    text.insert(text.find("PARAMETER"), "PARAMETER[\"Wobble\",0.0],");
    EXPECT_EQ(FromText<ProjCS>(text), ByCode<ProjCS>(32633));
    // The inner search starts at Wobble, so that a zero written earlier in the text is not the one
    // replaced. Three characters change from 0.0 to 1.0 and the bracket stays.
    text.replace(text.find("0.0],", text.find("Wobble")), 3, "1.0");
    EXPECT_FALSE(FromText<ProjCS>(text));
}

TEST(Definitions, ChangedOnesLoseTheirCode) {
    const auto utm = ByCode<ProjCS>(32633);
    // 9002 is the foot of 0.3048 metres and 9105 the grad of 0.9 degrees. The values are converted
    // with the units: the false easting of 500000 metres becomes about 1640419.95 feet, and the
    // meridian at 15 degrees becomes 16.67 grads.
    const auto feet = WithUnits(*utm, ByCode<Unit>(9002), ByCode<Unit>(9105));
    EXPECT_EQ(feet->code, 0);
    EXPECT_DOUBLE_EQ(feet->values[kFalseEasting], 500000 / 0.3048);
    EXPECT_DOUBLE_EQ(feet->values[kCentralMeridian], 15 / 0.9);
    // Converted back, the values must match the registry closely enough for the result to be its
    // shared object again, not merely a system with the same code.
    EXPECT_EQ(WithUnits(*feet, utm->unit, utm->geographic->unit), utm) << "and the way back is exact";

    EXPECT_EQ(WithParameter(*utm, kCentralMeridian, 9)->code, 0) << "the name still says zone 33";
    // Null, because zone 33 is a transverse Mercator map and has no azimuth. A parameter that the
    // method lacks is refused, not ignored.
    EXPECT_FALSE(WithParameter(*utm, kAzimuth, 9));
    // The third argument is the flattening itself, hence the 1 / in front. Name and numbers must
    // both agree for a code: the two lines below change one of them at a time, and each loses the
    // code 7030.
    EXPECT_EQ(MakeSpheroid("WGS 84", 6378137, 1 / 298.257223563)->code, 7030);
    EXPECT_EQ(MakeSpheroid("WGS 84", 6378137, 1 / 298.25)->code, 0);
    EXPECT_EQ(MakeSpheroid("Our own", 6378137, 1 / 298.257223563)->code, 0);

    // Takes everything from 4301 except the datum. The result is 4314 although it still bears the
    // name of 4301, so a name that contradicts the datum does not count.
    const auto tokyo = ByCode<GeogCS>(4301);
    EXPECT_EQ(MakeGeogCS(tokyo->name, ByCode<Datum>(6314), tokyo->primeMeridian, tokyo->unit)->code, 4314)
        << "the datum decides";

    // The text must carry all three fields, since equality of authorities compares name, code and
    // version. The last check of this test shows that an authority is no part of what Equal
    // compares.
    const Authority surveyors{"Surveyors", 12, "b"};
    const auto named = WithAuthority(*feet, surveyors);
    EXPECT_EQ(AuthorityOf(*FromText<ProjCS>(ToText(*named, TextForm::WithAuthority))), surveyors);
    EXPECT_TRUE(Equal(*named, *feet));
}

TEST(Definitions, FollowTheAxesOfATextButNotThoseOfAPole) {
    // The signs tell how x and y must relate to those of the registered system. The second case
    // lists north before east and still expects 1, 1: the order of the axes does not swap the
    // coordinates. In the last case both axes point south because each direction leads south from
    // the North Pole, so the word must not turn the map.
    const struct {
        int code;
        const char* axes;
        double x, y;  // the sign of each beside the registry's system
    } cases[] = {
        {3857, "AXIS[\"Westing\",WEST],AXIS[\"Southing\",SOUTH]", -1, -1},
        {3857, "AXIS[\"Northing\",NORTH],AXIS[\"Easting\",EAST]", 1, 1},
        {3857, "AXIS[\"Westing\",WEST],AXIS[\"Northing\",NORTH]", -1, 1},
        {5041, "AXIS[\"Easting\",SOUTH],AXIS[\"Northing\",SOUTH]", 1, 1},
    };
    for (const auto& c : cases) {
        const auto registered = ByCode<ProjCS>(c.code);
        std::string text = ToText(*registered);
        // The axes go in front of the last bracket, which closes the PROJCS itself.
        text.insert(text.size() - 1, std::string(",") + c.axes);
        const auto system = FromText<ProjCS>(text);
        ASSERT_TRUE(system) << c.axes;
        WKSPoint ours{12, 80}, theirs = ours;
        Forward(*system, {&ours, 1});
        Forward(*registered, {&theirs, 1});
        EXPECT_NEAR(ours.x, c.x * theirs.x, 1e-8) << c.axes;
        EXPECT_NEAR(ours.y, c.y * theirs.y, 1e-8) << c.axes;
    }
    // For a geographic system, longitudes that count westwards are refused. Reading the text as if
    // the axis were absent would mirror each place at the prime meridian.
    std::string globe = ToText(*ByCode<GeogCS>(4326));
    globe.insert(globe.size() - 1, ",AXIS[\"Longitude\",WEST],AXIS[\"Latitude\",NORTH]");
    EXPECT_FALSE(FromText<GeogCS>(globe)) << "not on the other side of the globe";
}

// Southwards and westwards, unless something says otherwise.
TEST(Definitions, WhereKrovaksAxesLead) {
    // The numbers are the same in all six cases, so only the name and the end of the text can
    // choose between 5513, which counts south and west, and 5514, which counts east and north.
    // Without a hint it is 5513; "East North" in the name, the code 5514 or a pair of axes each
    // suffice for the other.
    const struct {
        int code;
        const char *name, *end;
    } cases[] = {
        {5513, "unknown", ""},
        {5513, "S-JTSK / Krovak", ""},
        {5513, "S-JTSK / Krovak", ",AUTHORITY[\"EPSG\",\"5513\"]"},
        {5514, "S-JTSK / Krovak East North", ""},
        {5514, "unknown", ",AUTHORITY[\"EPSG\",\"5514\"]"},
        {5514, "unknown", ",AXIS[\"X\",EAST],AXIS[\"Y\",NORTH]"},
    };
    for (const auto& c : cases) {
        const auto map = FromText<ProjCS>("PROJCS[\"" + std::string(c.name) + "\"," + ToText(*ByCode<GeogCS>(4156)) +
                                          R"~(,PROJECTION["Krovak"],PARAMETER["latitude_of_center",49.5],
            PARAMETER["longitude_of_center",24.8333333333333],PARAMETER["azimuth",30.2881397527778],
            PARAMETER["pseudo_standard_parallel_1",78.5],PARAMETER["scale_factor",0.9999],UNIT["metre",1])~" +
                                          c.end + "]");
        ASSERT_TRUE(map) << c.name << c.end;
        EXPECT_EQ(map->code, c.code) << c.name << c.end;
    }
}

TEST(Definitions, AScaleTurnsAMapRoundButNotItsName) {
    // The registered system counts west and south. The place lies west of the meridian at 19
    // degrees and south of the equator, so both of its coordinates are positive there, while an
    // ordinary transverse Mercator map gives two negative ones.
    const auto southern = ByCode<ProjCS>(2048);
    WKSPoint southwest{18.4, -33.9};
    Forward(*southern, {&southwest, 1});
    // With a scale of 1 the text describes an ordinary map, whose coordinates are the registered
    // ones with their signs turned, although the name is that of the southern system. With -1 the
    // scale itself turns both axes and the two agree. If the name turned the map as well, both
    // cases would fail.
    for (const double scale : {1, -1}) {
        const auto map = FromText<ProjCS>("PROJCS[\"Hartebeesthoek94_Lo19\"," + ToText(*southern->geographic) +
                                          ",PROJECTION[\"Transverse_Mercator\"],PARAMETER[\"Central_Meridian\",19],"
                                          "PARAMETER[\"Scale_Factor\"," +
                                          std::to_string(scale) + "],UNIT[\"Meter\",1.0]]");
        ASSERT_TRUE(map);
        WKSPoint place{18.4, -33.9};
        Forward(*map, {&place, 1});
        EXPECT_NEAR(place.x, -scale * southwest.x, 1e-8);
        EXPECT_NEAR(place.y, -scale * southwest.y, 1e-8);
    }
}

// Feet, grads and an axis that counts west: the same points on the ground, through several blocks.
TEST(Definitions, PointsInTheSystemsOwnUnits) {
    const auto utm = ByCode<ProjCS>(32633);
    std::string text = ToText(*WithUnits(*utm, ByCode<Unit>(9002), ByCode<Unit>(9105)));
    // The text in feet and grads gets a factor of -1 for x, so its eastings grow towards the west.
    text.insert(text.find("PARAMETER"), "PARAMETER[\"X_Scale\",-1.0],");
    const auto west = FromText<ProjCS>(text);
    ASSERT_TRUE(west);

    // The same places in both units, one grad being 0.9 degrees. They run from 12 to just under 17
    // degrees and so lie on both sides of the meridian at 15, where the mirrored x must be right
    // as well.
    std::vector<WKSPoint> degrees, grads;
    for (int i = 0; i < 2500; ++i) {
        degrees.push_back({12 + i * 0.002, 48 + i * 0.001});
        grads.push_back({degrees[i].x / 0.9, degrees[i].y / 0.9});
    }
    // A copy, because the conversions below overwrite the points.
    const std::vector<WKSPoint> start = grads;
    EXPECT_EQ(Forward(*utm, degrees), 2500u);
    EXPECT_EQ(Forward(*west, grads), 2500u);
    for (int i = 0; i < 2500; ++i) {
        // The mirror applies before the false easting of 500000 metres is added: a point at x has
        // the distance x - 500000 from the meridian, and 500000 - (x - 500000) is 1000000 - x.
        // Mirroring the finished easting would give -x.
        EXPECT_NEAR(grads[i].x * 0.3048, 1000000 - degrees[i].x, 1e-8);
        EXPECT_NEAR(grads[i].y * 0.3048, degrees[i].y, 1e-8);
    }
    // The centre counts in the system's own unit, and 400 grads are a full turn. Longitudes must
    // come back between 200 and 600, so the first point, which went in at 13.33, returns as
    // 413.33.
    EXPECT_EQ(Inverse(*west, grads, 400), 2500u);
    for (int i = 0; i < 2500; ++i) EXPECT_NEAR(grads[i].x, start[i].x + 400, 1e-11);
}

TEST(Definitions, EmptyHandles) {
    const std::shared_ptr<const ProjCS> none;
    // Behind the null handle stands a real object, so its members can be read. Its own handles are
    // null in turn, and ValueOf has to be applied at each step of the chain below.
    const ProjCS& empty = ValueOf(none);
    EXPECT_EQ(empty.name + ToText(empty), "");
    EXPECT_TRUE(std::isnan(ValueOf(ValueOf(ValueOf(empty.geographic).datum).spheroid).semiMajor));
    // An empty definition equals nothing, not even itself, so two failed lookups are never taken
    // for the same system.
    EXPECT_FALSE(Equal(empty, empty));
    // Joined by ||, each of the results must be null for the check to pass. A null unit normally
    // means that the old one stays, but that does not make an empty system a valid one.
    EXPECT_FALSE(WithUnits(empty, nullptr, nullptr) || WithParameter(empty, kFalseEasting, 1));
    EXPECT_FALSE(WithAuthority(empty, {}) || WithUnit(VertCS(), ByCode<Unit>(9002)) || WithUnit(GeogCS(), nullptr));
    EXPECT_EQ(ParametersOf(empty), ParameterList());
    WKSPoint point{15, 50};
    // Nothing is converted, and the point is overwritten with NaN. Left alone, its degrees could
    // be mistaken for metres by a caller who does not look at the count.
    EXPECT_EQ(Forward(empty, {&point, 1}), 0u);
    EXPECT_TRUE(std::isnan(point.x) && std::isnan(point.y));
}

TEST(Definitions, WhatTheRegistryLacks) {
    const auto grads = ByCode<GeogCS>(37225);
    // Nothing changes with a null unit, so the answer must be the shared object and not a copy.
    EXPECT_EQ(grads, WithUnit(*grads, nullptr));
    EXPECT_EQ(grads->datum, ByCode<GeogCS>(4223)->datum);
    EXPECT_EQ(grads->unit->code, 9105);

    // A code that is not known gives null, and ValueOf turns that into code 0 and index -1. The
    // checks then fail with a message and the test does not crash.
    for (const auto& [code, index] : {std::pair{100001, 0}, {100002, 1}, {100010, 2}, {100020, 6}, {100050, 9}}) {
        EXPECT_EQ(ValueOf(ByCode<Parameter>(code)).code, code);
        EXPECT_EQ(ValueOf(ByCode<Parameter>(code)).index, index);
    }
    // The factor of an area is the square of the side's: 0.3048 times 0.3048 is 0.09290304. The
    // next line goes the other way from text and must arrive at the registry's foot.
    EXPECT_DOUBLE_EQ(SquareOf(*ByCode<Unit>(9002))->factor, 0.09290304);
    EXPECT_EQ(SideOf(*FromText<AreaUnit>("UNIT[\"Square_Foot\",0.09290304]")), ByCode<Unit>(9002));
    // The two feet differ by only two millionths, so their texts must keep them apart.
    EXPECT_EQ(TextsOf(*SquareOf(*ByCode<Unit>(9003))).abbreviation, "ft² (US)");
    EXPECT_EQ(TextsOf(*ByCode<Unit>(9002)).plural, "Feet");
    EXPECT_EQ(TextsOf(*ByCode<Unit>(9003)).plural, "US survey feet");

    // Withdrawn for a scale in the wrong unit.
    EXPECT_EQ(ByCode<ProjCS>(6996)->values[kScaleFactor], 1.000007);

    // Heights above a spheroid: the registry's three-dimensional system, or an own code.
    EXPECT_EQ(EllipsoidalHeightCode(4326), 4979);
    // The second code is asked for, not written down, since all that matters is that ByCode and
    // the text reader understand it. The && keeps a null handle from being followed.
    for (int code : {4979, EllipsoidalHeightCode(4267)}) {
        const auto heights = ByCode<VertCS>(code);
        ASSERT_TRUE(heights && IsAboveSpheroid(*heights)) << code;
        EXPECT_EQ(FromText<VertCS>(ToText(*heights)), heights) << code;
    }
}

TEST(Definitions, HeightsOfUnknownOrigin) {
    const char* text =
        "VERTCS[\"Somewhere\",   VDATUM[\"Unknown\"],PARAMETER[\"Vertical_Shift\",0.5],"
        "PARAMETER[\"Direction\",-1.0],UNIT[\"Meter\",1.0]]";
    // There is no entry for this system, so it is checked by its parts. The blanks after the first
    // comma must be skipped, and the unit must still be the registry's metre.
    const auto depth = FromText<VertCS>(text);
    ASSERT_TRUE(depth);
    EXPECT_EQ(depth->direction, -1);
    EXPECT_EQ(depth->unit, ByCode<Unit>(9001));
    // The shift follows the unit: half a metre is about 1.64 feet, the same height on the ground.
    EXPECT_DOUBLE_EQ(WithUnit(*depth, ByCode<Unit>(9002))->shift, 0.5 / 0.3048);
    EXPECT_TRUE(Equal(*depth, *FromText<VertCS>(ToText(*depth))));
    // Comparing names ignores blanks and punctuation, but letters outside ASCII must not be
    // dropped with them. Otherwise both names would shrink to nothing and be equal.
    EXPECT_FALSE(Equal(*MakeVerticalDatum("Москва"), *MakeVerticalDatum("Київ")));

    // The registry says "N60 height" on "Helsinki 1960" and "ODN height".
    const std::pair<const char*, int> named[] = {
        {"VERTCS[\"N60\",VDATUM[\"Helsinki_1960\"],UNIT[\"Meter\",1.0]]", 5717},
        {"VERTCS[\"Newlyn\",VDATUM[\"Ordnance_Datum_Newlyn\"],UNIT[\"Meter\",1.0]]", 5701},
        {"VERTCS[\"Auckland\",VDATUM[\"Auckland\"],UNIT[\"Meter\",1.0]]", 5759},
        {"VERTCS[\"Oostende\",VDATUM[\"Oostende\"],UNIT[\"Meter\",1.0]]", 5710},
        {"VERTCS[\"Elsewhere\",VDATUM[\"Ordnance_Datum_Newlyn\"],UNIT[\"Meter\",1.0]]", 0},
    };
    // For heights a known datum is not enough: "Newlyn" on its datum finds 5701, while "Elsewhere"
    // on the same one must give 0. The name has to agree with the entry or its datum, be it in
    // short form.
    for (const auto& [brief, code] : named) EXPECT_EQ(FromText<VertCS>(brief)->code, code) << brief;
}

TEST(Definitions, PairsOfSystems) {
    const std::string utm = ToText(*ByCode<ProjCS>(32633)), heights = ToText(*ByCode<VertCS>(5773));
    // A blank after the comma is accepted when reading but not written, as the next comparison
    // shows.
    const auto pair = PairFromText(utm + ", " + heights);
    ASSERT_TRUE(pair);
    EXPECT_EQ(ToText(*pair), utm + "," + heights);
    // Heights alone are a valid pair whose horizontal part is null. Two horizontal systems are not
    // a pair, so the next text is refused as a whole.
    EXPECT_FALSE(PairFromText(heights)->horizontal);
    EXPECT_FALSE(PairFromText(utm + "," + utm));
    // The wrapper is opened and its name is lost, as a SystemPair has no place for one.
    EXPECT_EQ(PairFromText("COMPD_CS[\"both\"," + utm + "," + heights + "]")->vertical->code, 5773);
}

TEST(Definitions, ListsAndSuccessors) {
    std::set<std::string> paths;
    // The kinds are bits, so one call lists both sorts of system. Region and name together must be
    // unique across the two, not just within each.
    for (const ListedSystem& system : Listing(kGeographicSystem | kProjectedSystem)) {
        EXPECT_TRUE(paths.insert(system.region + "/" + system.name).second) << system.name;
    }
    EXPECT_EQ(paths.size(), Codes(kGeographicSystem).size() + Codes(kProjectedSystem).size());
    EXPECT_TRUE(paths.contains("Austria/MGI_Austria_Lambert"));
    EXPECT_EQ(Listing(kVerticalSystem).size(), Codes(kVerticalSystem).size());
    // Either code must give the whole change, with the earlier and the latest one in the same
    // places.
    for (const int code : {31297, 31287}) {
        const auto change = FindCodeChange(kProjectedSystem, code);
        EXPECT_TRUE(change && change->earlier == 31297 && change->latest == 31287) << code;
    }
    EXPECT_FALSE(FindCodeChange(kProjectedSystem, 32633));
    // Two separate questions: ByCode may answer an old code with the object of another, while
    // FindCodeChange reports only codes that mean one and the same thing everywhere.
    EXPECT_EQ(ByCode<ProjCS>(2063), ByCode<ProjCS>(3461)) << "withdrawn for its datum";
    EXPECT_FALSE(FindCodeChange(kProjectedSystem, 3461)) << "elsewhere the earlier code still means that datum";
}

TEST(Definitions, AMapIsWhatItsNumbersSay) {
    // Equal looks at what the maps compute, so maps filed under two codes can match. The line
    // below guards the other side: the neighbouring zone must differ.
    EXPECT_TRUE(Equal(*ByCode<ProjCS>(31463), *ByCode<ProjCS>(31467))) << "withdrawn for its name alone";
    EXPECT_FALSE(Equal(*ByCode<ProjCS>(31463), *ByCode<ProjCS>(31468)));
    EXPECT_TRUE(Equal(*ByCode<ProjCS>(5041), *ByCode<ProjCS>(32661)))
        << "twice in the registry, by the order of its axes";
    EXPECT_TRUE(Equal(*ByCode<ProjCS>(3044), *ByCode<ProjCS>(25832))) << "the same";
    // Of several maps with the same numbers, the one whose name has the fewest words more.
    const std::pair<int, const char*> names[] = {
        {2176, "Ours"},
        {25833, "Ours"},
        {25832, "ETRS89_UTM32"},
        {7791, "RDN2008 / UTM 32"},
        {31467, "DHDN / Gauss-Kruger zone 3"},
        {2338, "Xian 1980 / 6-degree Gauss-Kruger CM 75E"},
        {2370, "Xian_1980_3_Degree_GK_CM_75E"},
    };
    for (const auto& [code, name] : names) {
        // The name starts at position 8, right behind PROJCS[" and reaches to the next quote. Only
        // this stretch is replaced; the numbers stay, so the name alone has to choose among the
        // entries that share them.
        std::string text = ToText(*ByCode<ProjCS>(code));
        EXPECT_EQ(FromText<ProjCS>(text.replace(8, text.find('"', 8) - 8, name))->code, code) << name;
    }
    // A false easting of 1 takes the map out of the registry, so the next line compares two
    // separate objects by their numbers. Their meridians differ by about 2.8e-10 degrees, or some
    // 3e-12 of the value, which must count as equal.
    const auto ours = WithParameter(*ByCode<ProjCS>(32616), kFalseEasting, 1);
    EXPECT_TRUE(Equal(*ours, *WithParameter(*ours, kCentralMeridian, -87.0000000002777938))) << "a millimetre";
    // Turned by 89 degrees, this map has no entry either, so writing and reading it can only be
    // checked with Equal.
    const auto turned = WithParameter(*ByCode<ProjCS>(5513), kPlaneRotation, -89);
    EXPECT_TRUE(Equal(*turned, *FromText<ProjCS>(ToText(*turned)))) << "Krovak's method has two codes";
}

TEST(DataFiles, OnlyPlainNamesBelowTheDataFolders) {
    // The ending is passed without its dot. Only the file name is compared, since the folder
    // depends on where the data lie.
    EXPECT_EQ(FindDataFile("units", "tsv").filename(), "units.tsv");
    // Names with a path are refused even when they lead to an existing data file. An absolute one
    // must not reach the joining of paths, where std::filesystem would drop the data folder in
    // front of it. An empty answer stands for a refusal.
    for (const char* name : {"", "..", "../data/epsg/units.tsv", "/etc/passwd", "epsg/units.tsv", "epsg", "a\nb"}) {
        EXPECT_TRUE(FindDataFile(name).empty()) << name;
    }
}

}  // namespace ZEPH::projection
