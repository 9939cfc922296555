/*
 * Holds the constant tables that tie a method's code to its name in WKT, its parameters, the
 * function that makes its projector and the one that finds its outline. Each parameter row maps a
 * registry code and a name to a slot of ParameterValues, and several codes may share a slot, so
 * that the makers need not know how a definition was written. FindMethod searches the table,
 * ParametersOf builds on it, and DefaultsOf on that, filling the slots with the rows' fallbacks. A
 * caller then overwrites what a definition gives and passes the values to the maker and the
 * outline finder. The spans handed out point into these tables, which live as long as the program.
 */
#include "projection/maps/Methods.h"

#include <algorithm>
#include <numbers>

#include "projection/maps/Families.h"
#include "projection/maps/Outlines.h"

namespace ZEPH::projection {

using namespace methods;
using namespace outlines;

namespace {

constexpr double kQuarterTurn = std::numbers::pi / 2;

// Where a definition gives the origin of the coordinates, two names are in use for each.
constexpr MethodParameter kEasting{8806, kFalseEasting, "False_Easting", 0};
// The three pairs of codes fill the same two slots under the same names. Only the code tells
// whether a definition counts from a natural origin, a projection centre or a false origin, so
// each method must list the pair that belongs to it.
constexpr MethodParameter kNorthing{8807, kFalseNorthing, "False_Northing", 0};
constexpr MethodParameter kEastingAtCentre{8816, kFalseEasting, "False_Easting", 0};
constexpr MethodParameter kNorthingAtCentre{8817, kFalseNorthing, "False_Northing", 0};
constexpr MethodParameter kEastingAtFalseOrigin{8826, kFalseEasting, "False_Easting", 0};
constexpr MethodParameter kNorthingAtFalseOrigin{8827, kFalseNorthing, "False_Northing", 0};

// Three codes for one slot again, depending on the kind of origin.
constexpr MethodParameter kMeridian{8802, kCentralMeridian, "Central_Meridian", 0};
constexpr MethodParameter kMeridianOfFalseOrigin{8822, kCentralMeridian, "Central_Meridian", 0};
// Krovak's rows use code 8833 too, but for kLongitudeOfCenter. A code alone therefore does not
// determine the slot; look it up in the rows of the method at hand.
constexpr MethodParameter kPolarMeridian{8833, kCentralMeridian, "Central_Meridian", 0};
constexpr MethodParameter kLatitude{8801, kLatitudeOfOrigin, "Latitude_of_Origin", 0};
constexpr MethodParameter kLatitudeOfFalseOrigin{8821, kLatitudeOfOrigin, "Latitude_of_Origin", 0};
// The neutral value of a scale is 1, since the makers multiply the radius by it; 0 would shrink
// the map to a point.
constexpr MethodParameter kScale{8805, kScaleFactor, "Scale_Factor", 1};
constexpr MethodParameter kParallel1{8823, kStandardParallel1, "Standard_Parallel_1", 0};
constexpr MethodParameter kParallel2{8824, kStandardParallel2, "Standard_Parallel_2", 0};
// Shares its slot with the first parallel of the cones, though the registry has a code of its own
// for it.
constexpr MethodParameter kPolarParallel{8832, kStandardParallel1, "Standard_Parallel_1", 0};

// The oblique maps read their centre from slots of their own, not from those of the central
// meridian and the latitude of origin. A row that pointed there would leave FrameAtCentre and
// OnGaussSphere with zeros.
constexpr MethodParameter kCentreLatitude{8811, kLatitudeOfCenter, "Latitude_of_Center", 0};
constexpr MethodParameter kCentreLongitude{8812, kLongitudeOfCenter, "Longitude_of_Center", 0};
constexpr MethodParameter kLineAzimuth{8813, kAzimuth, "Azimuth", 0};
// Another code for the slot of kScale: the scale along the oblique line.
constexpr MethodParameter kLineScale{8815, kScaleFactor, "Scale_Factor", 1};
// The direction of the oblique line on the map, as kLineAzimuth is its direction on the globe. If
// both are equal the grid is turned upright at the centre; the aliases for Hotine's map use this
// to fill in a missing rotation.
constexpr MethodParameter kSkew{8814, kPlaneRotation, "XY_Plane_Rotation", 0};

// The methods below keep spans of these arrays, so the arrays must have static storage and are
// shared by all methods with the same parameters.
constexpr MethodParameter kPlainOrigin[] = {kEasting, kNorthing, kMeridian, kLatitude};
constexpr MethodParameter kScaledOrigin[] = {kEasting, kNorthing, kMeridian, kScale, kLatitude};
constexpr MethodParameter kMeridianOnly[] = {kEasting, kNorthing, kMeridian};
constexpr MethodParameter kOneParallel[] = {kEasting, kNorthing, kMeridian, kParallel1};
// Here the parallel is not 0 when left out but 0.88 radians, about 50.46 degrees.
constexpr MethodParameter kWinkel[] = {
    kEasting, kNorthing, kMeridian, {8823, kStandardParallel1, "Standard_Parallel_1", 0.8806892354203566}};
// This method shares MakeEqualAreaCylinder with the general one, and only the fallback sets them
// apart: 30 degrees instead of the equator. A definition that gives another parallel still has its
// way.
constexpr MethodParameter kBehrmannsParallel[] = {
    kEasting, kNorthing, kMeridian, {8823, kStandardParallel1, "Standard_Parallel_1", std::numbers::pi / 6}};
constexpr MethodParameter kTwoParallels[] = {
    kEastingAtFalseOrigin, kNorthingAtFalseOrigin, kMeridianOfFalseOrigin, kParallel1, kParallel2,
    kLatitudeOfFalseOrigin};
constexpr MethodParameter kFalseOrigin[] = {kEastingAtFalseOrigin, kNorthingAtFalseOrigin, kMeridianOfFalseOrigin,
                                            kLatitudeOfFalseOrigin};
// The rows of kTwoParallels and a scale. Both methods bear the same name, so it is the scale in a
// text that leads here: one that differs from 1 rules out the method without that row.
constexpr MethodParameter kMichigan[] = {kEastingAtFalseOrigin,
                                         kNorthingAtFalseOrigin,
                                         kMeridianOfFalseOrigin,
                                         kParallel1,
                                         kParallel2,
                                         {1038, kScaleFactor, "Scale_Factor", 1},
                                         kLatitudeOfFalseOrigin};
// Mixes the families: the meridian has the code of a false origin, the other rows those of a
// natural one.
constexpr MethodParameter kOldCylindrical[] = {kEasting, kNorthing, kMeridianOfFalseOrigin, kLatitude};
// The height borrows the slot of the rotation, which this method does not otherwise have. For this
// method alone the slot holds a length instead of an angle, so code that reads or converts it must
// go by the method.
constexpr MethodParameter kUrban[] = {kEasting, kNorthing, kMeridian, kLatitude, {1039, kPlaneRotation, "Height", 0}};
// By default the zones count from 180 degrees west and are 6 degrees wide, which makes 60 of them
// in a full turn.
constexpr MethodParameter kZoned[] = {
    kEasting, kNorthing, {8830, kCentralMeridian, "Longitude_of_Origin", -std::numbers::pi},
    kScale,   kLatitude, {8831, kZoneWidth, "Zone_Width", std::numbers::pi / 30}};
// There is no row for the latitude of origin, so DefaultsOf leaves that slot at 0; the standard
// parallel has to say which pole is meant.
constexpr MethodParameter kPolarB[] = {kEasting, kNorthing, kPolarMeridian, kPolarParallel};
// Differs from kPolarB only in the codes of the false easting and northing, which here belong to a
// false origin.
constexpr MethodParameter kPolarC[] = {kEastingAtFalseOrigin, kNorthingAtFalseOrigin, kPolarMeridian, kPolarParallel};
// Same slots as kHotineB, but with the codes of a natural origin: MakeHotineFromEquator shifts the
// grid's origin along the line to where it crosses the equator, and MakeHotineFromCentre leaves it
// at the centre.
constexpr MethodParameter kHotineA[] = {kEasting,         kNorthing,       kLineScale, kLineAzimuth,
                                        kCentreLongitude, kCentreLatitude, kSkew};
constexpr MethodParameter kHotineB[] = {kEastingAtCentre, kNorthingAtCentre, kLineScale, kLineAzimuth,
                                        kCentreLongitude, kCentreLatitude,   kSkew};
// No row for a rotation: the maker of this map takes all it needs from the azimuth.
constexpr MethodParameter kObliqueLine[] = {kEasting,     kNorthing,        kLineScale,
                                            kLineAzimuth, kCentreLongitude, kCentreLatitude};

// Krovak's cone counts southing and westing. The three last parameters turn them, first scaled and
// then rotated counter-clockwise, into x and y; definitions of both directions are in use.
struct KrovakParameters {
    // A struct rather than two arrays, so that both directions are built from one list and cannot
    // drift apart.
    MethodParameter rows[10];

    // Only the fallback of the rotation varies. The scales of -1 and 1 are the same for both
    // directions, and a definition that states all three overrides them all.
    constexpr explicit KrovakParameters(double rotation)
        : rows{kEasting,
               kNorthing,
               {8818, kStandardParallel1, "Pseudo_Standard_Parallel_1", 0},
               {8819, kScaleFactor, "Scale_Factor", 1},
               {1036, kAzimuth, "Azimuth", 0},
               {8833, kLongitudeOfCenter, "Longitude_of_Center", 0},
               kCentreLatitude,
               {kXScaleCode, kXScale, "X_Scale", -1},
               {kYScaleCode, kYScale, "Y_Scale", 1},
               {kRotationCode, kPlaneRotation, "XY_Plane_Rotation", rotation}} {}
};
// With a scale of -1 for southing and 1 for westing, a turn of +90 degrees has cosine 0 and sine
// 1: x becomes minus the westing and y minus the southing, so both grow to the east and north.
constexpr KrovakParameters kNorthOrientated(kQuarterTurn);
// A turn of -90 degrees has sine -1, which reverses both signs: x is the westing itself and y the
// southing.
constexpr KrovakParameters kSouthOrientated(-kQuarterTurn);

// All codes are the library's own, as is the method's. The centre goes into the slots of the
// central meridian and the latitude of origin, not into those of the oblique maps.
constexpr MethodParameter kOwnAzimuthal[] = {{100001, kFalseEasting, "False_Easting", 0},
                                             {100002, kFalseNorthing, "False_Northing", 0},
                                             {100010, kCentralMeridian, "Central_Meridian", 0},
                                             {100020, kLatitudeOfOrigin, "Latitude_of_Origin", 0}};

// The order matters where methods share a name, because the first that fits a text is taken. A
// Lambert_Conformal_Conic with two parallels and a scale of 0.9996 passes over the first row for
// want of a scale and the second for want of parallels, and ends at Michigan's; with a scale of 1
// it stays at the first. The two rows named Krovak take the same parameters, so by name the
// southern one wins and the northern one has to be asked for by code. Codes must stay unique, as
// FindMethod stops at the first.
constexpr Method kMethods[] = {
    {kTransverseMercator, "Transverse_Mercator", kScaledOrigin, MakeTransverseMercator, Transverse},
    {kLambertTwoParallels, "Lambert_Conformal_Conic", kTwoParallels, MakeLambertTwoParallels, ConeAtParallels},
    {kLambertOneParallel, "Lambert_Conformal_Conic", kScaledOrigin, MakeLambertOneParallel, ConeAtOrigin},
    {kAlbers, "Albers", kTwoParallels, MakeAlbers, WorldWithLines},
    {kColombiaUrban, "Colombia_Urban", kUrban, MakeColombiaUrban, Town},
    {kCassini, "Cassini", kPlainOrigin, MakeCassini, Polyconic},
    {kTransverseMercatorSouth, "Transverse_Mercator_South_Orientated", kScaledOrigin, MakeTransverseMercatorSouth,
     Transverse},
    {kPolarByParallel, "Polar_Stereographic_Variant_B", kPolarB, MakePolarByParallel, PolarAtParallel},
    {kHotineFromEquator, "Rectified_Skew_Orthomorphic_Natural_Origin", kHotineA, MakeHotineFromEquator, Hotine},
    {kDoubleStereographic, "Double_Stereographic", kScaledOrigin, MakeDoubleStereographic, DoubleStereographic},
    {kLambertAzimuthal, "Lambert_Azimuthal_Equal_Area", kPlainOrigin, MakeLambertAzimuthal, EqualAreaAzimuthal},
    {kLambertWest, "Lambert_Conformal_Conic_West_Orientated", kScaledOrigin, MakeLambertWest, ConeAtOrigin},
    {kHotineFromCentre, "Rectified_Skew_Orthomorphic_Center", kHotineB, MakeHotineFromCentre, Hotine},
    {kPolarByScale, "Polar_Stereographic_Variant_A", kScaledOrigin, MakePolarByScale, PolarAtOrigin},
    {kMercatorByScale, "Mercator", kScaledOrigin, MakeMercatorByScale, Mercator},
    {kPolyconic, "Polyconic", kPlainOrigin, MakePolyconic, Polyconic},
    {kKrovak, "Krovak", kSouthOrientated.rows, MakeKrovak, Krovak},
    {kKrovakNorth, "Krovak", kNorthOrientated.rows, MakeKrovak, Krovak},
    {kLambertMichigan, "Lambert_Conformal_Conic", kMichigan, MakeLambertMichigan, ConeAtParallels},
    {kEqualEarth, "Equal_Earth", kMeridianOnly, MakeEqualEarth, WorldWithLines},
    {kMercatorByParallel, "Mercator", kOneParallel, MakeMercatorByParallel, Mercator},
    {kModifiedKrovak, "Krovak_Modified", kSouthOrientated.rows, MakeModifiedKrovak, Krovak},
    {kModifiedKrovakNorth, "Krovak_Modified", kNorthOrientated.rows, MakeModifiedKrovak, Krovak},
    {kLaborde, "Laborde_Oblique_Mercator", kObliqueLine, MakeLaborde, Laborde},
    {kZonedGrid, "Transverse_Mercator_Zoned_Grid_System", kZoned, MakeZonedGrid, Zones},
    {kBonneSouth, "Bonne_South_Orientated", kPlainOrigin, MakeBonneSouth, WorldWithPoints},
    {kPolarFromParallel, "Polar_Stereographic_Variant_C", kPolarC, MakePolarFromParallel, PolarAtParallel},
    {kPseudoMercator, "Mercator_Auxiliary_Sphere", kPlainOrigin, MakePseudoMercator, Mercator},
    {kSphericalLambertAzimuthal, "Lambert_Azimuthal_Equal_Area_Spherical", kPlainOrigin, MakeSphericalLambertAzimuthal,
     EqualAreaAzimuthal},
    {kEquirectangular, "Equidistant_Cylindrical_Ellipsoidal", kOneParallel, MakeEquirectangular, Cylinder},
    {kTransverseMercator3D, "Transverse_Mercator_3D", kScaledOrigin, MakeTransverseMercator, Transverse},
    {kLambertBelgium, "Lambert_Conformal_Conic_2SP_Belgium", kTwoParallels, MakeLambertBelgium, ConeAtParallels},
    {kNewZealand, "New_Zealand_Map_Grid", kPlainOrigin, MakeNewZealand, Country},
    {kTunisiaMining, "Tunisia_Mining_Grid", kFalseOrigin, MakeTunisiaMining, Town},
    {kLambertNearConformal, "Lambert_Conic_Near_Conformal", kScaledOrigin, MakeLambertNearConformal, NearConformal},
    {kGuam, "Guam_Projection", kPlainOrigin, MakeGuam, Town},
    {kModifiedAzimuthal, "Modified_Azimuthal_Equidistant", kPlainOrigin, MakeModifiedAzimuthal, Country},
    {kHyperbolicCassini, "Hyperbolic_Cassini_Soldner", kPlainOrigin, MakeHyperbolicCassini, Country},
    {kEqualAreaCylinder, "Cylindrical_Equal_Area", kOneParallel, MakeEqualAreaCylinder, Cylinder},
    {kSphericalEquirectangular, "Equidistant_Cylindrical_Spherical", kOneParallel, MakeSphericalEquirectangular,
     Cylinder},
    {kPlateCarree, "Plate_Carree", kPlainOrigin, MakePlateCarree, Cylinder},
    {kSphericalEqualAreaCylinder, "Cylindrical_Equal_Area_Spherical", kOneParallel, MakeSphericalEqualAreaCylinder,
     Cylinder},
    {kSphericalMercator, "Mercator_1SP_Spherical", kScaledOrigin, MakeSphericalMercator, Mercator},
    {kOldEquirectangular, "Equidistant_Cylindrical_Ellipsoidal", kOldCylindrical, MakeOldEquirectangular, Cylinder},
    {kAzimuthalEquidistant, "Azimuthal_Equidistant", kOwnAzimuthal, MakeAzimuthalEquidistant, EquidistantAzimuthal},
    {kEquidistantConic, "Equidistant_Conic", kTwoParallels, MakeEquidistantConic, WorldWithLines},
    {kBonne, "Bonne", kOneParallel, MakeBonne, WorldWithPoints},
    {kSinusoidal, "Sinusoidal", kMeridianOnly, MakeSinusoidal, WorldWithPoints},
    {kMollweide, "Mollweide", kMeridianOnly, MakeMollweide, WorldWithPoints},
    {kEckert4, "Eckert_IV", kMeridianOnly, MakeEckert4, WorldWithLines},
    {kRobinson, "Robinson", kMeridianOnly, MakeRobinson, WorldWithLines},
    {kWinkelTripel, "Winkel_Tripel", kWinkel, MakeWinkelTripel, WorldWithLines},
    {kMiller, "Miller_Cylindrical", kMeridianOnly, MakeMiller, Cylinder},
    {kBehrmann, "Behrmann", kBehrmannsParallel, MakeEqualAreaCylinder, Cylinder},
};

// Each code must have its row in kMethods. The entries with two more fields let one parameter
// stand in for another: a Polar_Stereographic with a latitude of origin of -71 degrees and no
// standard parallel gets -71 as its parallel, and a Hotine_Oblique_Mercator without a rotation
// takes its azimuth for it. In the other entries both fields have the same initial value, so that
// a parameter would merely stand in for itself.
constexpr MethodAlias kAliases[] = {
    {"Gauss_Kruger", kTransverseMercator},
    {"Lambert_Conformal_Conic_2SP", kLambertTwoParallels},
    {"Lambert_Conformal_Conic_1SP", kLambertOneParallel},
    {"Transverse_Mercator_Complex", kTransverseMercator},
    {"Albers_Conic_Equal_Area", kAlbers},
    {"Albers_Conical_Equal_Area", kAlbers},
    {"Cassini_Soldner", kCassini},
    {"IGAC_Plano_Cartesiano", kColombiaUrban},
    {"Lambert_Conic_Conformal_West_Orientated", kLambertWest},
    {"Tunisia_Mapping_Grid", kTunisiaMining},
    {"Krovak_Modified_North_Orientated", kModifiedKrovakNorth},
    {"Stereographic_North_Pole", kPolarByParallel},
    {"Stereographic_South_Pole", kPolarByParallel},
    {"Stereographic", kPolarByScale},  // about a pole
    {"Polar_Stereographic", kPolarByParallel, kLatitudeOfOrigin, kStandardParallel1},
    {"Hotine_Oblique_Mercator_Azimuth_Natural_Origin", kHotineFromEquator, kAzimuth, kPlaneRotation},
    {"Hotine_Oblique_Mercator", kHotineFromEquator, kAzimuth, kPlaneRotation},
    {"Hotine_Oblique_Mercator_Azimuth_Center", kHotineFromCentre, kAzimuth, kPlaneRotation},
    {"Oblique_Mercator", kHotineFromCentre, kAzimuth, kPlaneRotation},
    {"Oblique_Stereographic", kDoubleStereographic},
    {"Mercator_1SP", kMercatorByScale},
    {"Mercator_Variant_A", kMercatorByScale},
    {"Mercator_2SP", kMercatorByParallel},
    {"Mercator_Variant_C", kMercatorByParallel},
    {"Popular_Visualisation_Pseudo_Mercator", kPseudoMercator},
    {"Equirectangular", kEquirectangular},
    {"Equidistant_Cylindrical", kEquirectangular},
};

}  // namespace

// Keeps the order of the table, on which the choice between methods of one name depends.
std::span<const Method> Methods() { return kMethods; }

std::span<const MethodAlias> MethodAliases() { return kAliases; }

const Method* FindMethod(int code) {
    // A plain search from the front, as the rows are ordered for matching names and not by code.
    const auto found = std::ranges::find(kMethods, code, &Method::code);
    // The end of the array is a pointer too, but not a null one, so it must be turned into null
    // for callers that test the result.
    return found == std::end(kMethods) ? nullptr : found;
}

// An unknown method looks like one without parameters; callers that must tell them apart should
// ask FindMethod.
std::span<const MethodParameter> ParametersOf(int method) {
    const Method* found = FindMethod(method);
    return found ? found->parameters : std::span<const MethodParameter>{};
}

// Gives every row's fallback in its slot, ready for single values to be overwritten. An unknown
// method yields the initial values alone.
ParameterValues DefaultsOf(int method) {
    // Slots that the method has no row for stay at 0, and that includes the scale: for kCassini it
    // is 0, not 1. A maker that reads a slot therefore needs a row for it in its method's table,
    // unless 0 is what it wants.
    ParameterValues parameters{};
    // No table names a slot twice, so the order of the rows has no influence here. A second row
    // for the same slot would silently replace the fallback of the first.
    for (const MethodParameter& parameter : ParametersOf(method)) parameters[parameter.index] = parameter.fallback;
    return parameters;
}

}  // namespace ZEPH::projection
