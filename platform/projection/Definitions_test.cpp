#include "platform/projection/Definitions.h"

#include <gtest/gtest.h>

#include "platform/projection/Tables.h"

namespace ZEPH::projection {

// Until the formulas are there.
__attribute__((weak)) std::shared_ptr<const Projector> MakeProjector(int, const Ellipsoid&, const Places&) {
    return nullptr;
}

template <class T>
void RoundTrip(TableFile file, const char* name) {
    int none = 0, n = 0, bad = 0, alias = 0;
    for (int code : Table::Of(file).Codes()) {
        const auto x = ByCode<T>(code);
        if (!x) { ++none; continue; }
        ++n;
        if (x->code != code) { ++alias; }
        for (auto form : {TextForm::Plain, TextForm::WithAuthority}) {
            const auto y = FromText<T>(ToText(*x, form));
            if (y != x) {
                if (bad++ < 6) printf("%s %d -> %d\n  %s\n  %s\n", name, code, ValueOf(y).code, ToText(*x, form).c_str(), ToText(ValueOf(y), form).c_str());
            }
        }
    }
    printf("%s: %d, none %d, alias %d, bad %d\n", name, n, none, alias, bad);
}

TEST(Definitions, X) {
    RoundTrip<Unit>(TableFile::Units, "unit");
    RoundTrip<Spheroid>(TableFile::Spheroids, "spheroid");
    RoundTrip<Datum>(TableFile::Datums, "datum");
    RoundTrip<VerticalDatum>(TableFile::VerticalDatums, "vdatum");
    RoundTrip<PrimeMeridian>(TableFile::PrimeMeridians, "pm");
    RoundTrip<GeogCS>(TableFile::GeographicSystems, "gcs");
    RoundTrip<ProjCS>(TableFile::ProjectedSystems, "pcs");
    RoundTrip<VertCS>(TableFile::VerticalSystems, "vcs");
    RoundTrip<VertCS>(TableFile::Geodetic3DSystems, "vcs3");
}

TEST(Definitions, Foreign) {
    const char* texts[] = {
    R"~(GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137.0,298.257223563]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])~",
    R"~(GEOGCS["WGS 84",DATUM["WGS_1984",SPHEROID["WGS 84",6378137,298.257223563,AUTHORITY["EPSG","7030"]],AUTHORITY["EPSG","6326"]],PRIMEM["Greenwich",0,AUTHORITY["EPSG","8901"]],UNIT["degree",0.0174532925199433,AUTHORITY["EPSG","9122"]],AUTHORITY["EPSG","4326"]])~",
    R"~(GEOGCS["GCS_North_American_1983",DATUM["D_North_American_1983",SPHEROID["GRS_1980",6378137.0,298.257222101]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])~",
    R"~(GEOGCS["GCS_OSGB_1936",DATUM["D_OSGB_1936",SPHEROID["Airy_1830",6377563.396,299.3249646]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])~",
    R"~(GEOGCS["GCS_European_1950",DATUM["D_European_1950",SPHEROID["International_1924",6378388.0,297.0]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]])~",
    R"~(PROJCS["ETRS_1989_UTM_Zone_32N",GEOGCS["GCS_ETRS_1989",DATUM["D_ETRS_1989",SPHEROID["GRS_1980",6378137.0,298.257222101]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]],PROJECTION["Transverse_Mercator"],PARAMETER["False_Easting",500000.0],PARAMETER["False_Northing",0.0],PARAMETER["Central_Meridian",9.0],PARAMETER["Scale_Factor",0.9996],PARAMETER["Latitude_Of_Origin",0.0],UNIT["Meter",1.0]])~",
    R"~(PROJCS["NAD83 / California zone 5 (ftUS)",GEOGCS["NAD83",DATUM["North_American_Datum_1983",SPHEROID["GRS 1980",6378137,298.257222101,AUTHORITY["EPSG","7019"]],AUTHORITY["EPSG","6269"]],PRIMEM["Greenwich",0,AUTHORITY["EPSG","8901"]],UNIT["degree",0.0174532925199433,AUTHORITY["EPSG","9122"]],AUTHORITY["EPSG","4269"]],PROJECTION["Lambert_Conformal_Conic_2SP"],PARAMETER["latitude_of_origin",33.5],PARAMETER["central_meridian",-118],PARAMETER["standard_parallel_1",35.4666666666667],PARAMETER["standard_parallel_2",34.0333333333333],PARAMETER["false_easting",6561666.667],PARAMETER["false_northing",1640416.667],UNIT["US survey foot",0.304800609601219,AUTHORITY["EPSG","9003"]],AXIS["Easting",EAST],AXIS["Northing",NORTH],AUTHORITY["EPSG","2229"]])~",
    R"~(PROJCS["ETRS89-extended / LAEA Europe",GEOGCS["ETRS89",DATUM["European_Terrestrial_Reference_System_1989",SPHEROID["GRS 1980",6378137,298.257222101]],PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]],PROJECTION["Lambert_Azimuthal_Equal_Area"],PARAMETER["latitude_of_center",52],PARAMETER["longitude_of_center",10],PARAMETER["false_easting",4321000],PARAMETER["false_northing",3210000],UNIT["metre",1],AXIS["Northing",NORTH],AXIS["Easting",EAST],AUTHORITY["EPSG","3035"]])~",
    R"~(PROJCS["NTF (Paris) / Lambert zone II",GEOGCS["NTF (Paris)",DATUM["Nouvelle_Triangulation_Francaise_Paris",SPHEROID["Clarke 1880 (IGN)",6378249.2,293.466021293627]],PRIMEM["Paris",2.33722917],UNIT["grad",0.0157079632679489]],PROJECTION["Lambert_Conformal_Conic_1SP"],PARAMETER["latitude_of_origin",52],PARAMETER["central_meridian",0],PARAMETER["scale_factor",0.99987742],PARAMETER["false_easting",600000],PARAMETER["false_northing",2200000],UNIT["metre",1],AUTHORITY["EPSG","27572"]])~",
    R"~(PROJCS["WGS 84 / Pseudo-Mercator",GEOGCS["WGS 84",DATUM["WGS_1984",SPHEROID["WGS 84",6378137,298.257223563]],PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]],PROJECTION["Mercator_1SP"],PARAMETER["central_meridian",0],PARAMETER["scale_factor",1],PARAMETER["false_easting",0],PARAMETER["false_northing",0],UNIT["metre",1],EXTENSION["PROJ4","x"],AUTHORITY["EPSG","3857"]])~",
    R"~(PROJCS["WGS_1984_Web_Mercator_Auxiliary_Sphere",GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137.0,298.257223563]],PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]],PROJECTION["Mercator_Auxiliary_Sphere"],PARAMETER["False_Easting",0.0],PARAMETER["False_Northing",0.0],PARAMETER["Central_Meridian",0.0],PARAMETER["Standard_Parallel_1",0.0],PARAMETER["Auxiliary_Sphere_Type",0.0],UNIT["Meter",1.0]])~",
    R"~(PROJCS["S-JTSK / Krovak East North",GEOGCS["S-JTSK",DATUM["System_of_the_Unified_Trigonometrical_Cadastral_Network",SPHEROID["Bessel 1841",6377397.155,299.1528128]],PRIMEM["Greenwich",0],UNIT["degree",0.0174532925199433]],PROJECTION["Krovak"],PARAMETER["latitude_of_center",49.5],PARAMETER["longitude_of_center",24.8333333333333],PARAMETER["azimuth",30.2881397527778],PARAMETER["pseudo_standard_parallel_1",78.5],PARAMETER["scale_factor",0.9999],PARAMETER["false_easting",0],PARAMETER["false_northing",0],UNIT["metre",1],AUTHORITY["EPSG","5514"]])~",
    };
    for (auto t : texts) { auto c = FromText<CoordSys>(t); printf("%d %.60s\n", ValueOf(c).code, t); }
    puts(ToText(*ByCode<ProjCS>(27572)).c_str());
    puts(ToText(*ByCode<ProjCS>(5514)).c_str());
    puts(ToText(*ByCode<ProjCS>(8044)).c_str());
    puts(ToText(*ByCode<ProjCS>(2229)).c_str());
    puts(ToText(*ByCode<ProjCS>(32600)).c_str());
    puts(ToText(*ByCode<ProjCS>(9895)).c_str());
}

}  // namespace ZEPH::projection
