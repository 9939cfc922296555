/*
 * Describes the projection methods in constant tables. Each parameter ties a code and a text name
 * to a place in Places and to a fallback value; lists are put together from these, and the table
 * of methods gives each method its code, name and list. Aliases lead further names to a method by
 * its code. Lookup by code is the base on which the parameter list and then the default values are
 * found, so a new row in the table serves all of them. The tables live as long as the program, so
 * the pointers and spans handed out stay valid.
 */
#include "platform/projection/Methods.h"

#include <algorithm>
#include <numbers>

namespace ZEPH::projection {

namespace {

constexpr double kQuarterTurn = std::numbers::pi / 2;

// Where a definition gives the origin of the coordinates, two names are in use for each.
constexpr MethodParameter kEasting{8806, kFalseEasting, "False_Easting", 0};
constexpr MethodParameter kNorthing{8807, kFalseNorthing, "False_Northing", 0};
// The variants for a centre and, below, for a false origin have codes of their own but share place
// and name, so code that reads places need not know which variant a definition used.
constexpr MethodParameter kEastingAtCentre{8816, kFalseEasting, "False_Easting", 0};
constexpr MethodParameter kNorthingAtCentre{8817, kFalseNorthing, "False_Northing", 0};
constexpr MethodParameter kEastingAtFalseOrigin{8826, kFalseEasting, "False_Easting", 0};
constexpr MethodParameter kNorthingAtFalseOrigin{8827, kFalseNorthing, "False_Northing", 0};

constexpr MethodParameter kMeridian{8802, kCentralMeridian, "Central_Meridian", 0};
constexpr MethodParameter kMeridianOfFalseOrigin{8822, kCentralMeridian, "Central_Meridian", 0};
constexpr MethodParameter kPolarMeridian{8833, kCentralMeridian, "Central_Meridian", 0};
constexpr MethodParameter kLatitude{8801, kLatitudeOfOrigin, "Latitude_of_Origin", 0};
constexpr MethodParameter kLatitudeOfFalseOrigin{8821, kLatitudeOfOrigin, "Latitude_of_Origin", 0};
// Scale factors fall back to 1, which leaves lengths as they are.
constexpr MethodParameter kScale{8805, kScaleFactor, "Scale_Factor", 1};
constexpr MethodParameter kParallel1{8823, kStandardParallel1, "Standard_Parallel_1", 0};
constexpr MethodParameter kParallel2{8824, kStandardParallel2, "Standard_Parallel_2", 0};
// The parallel of the polar variants takes the place of the first standard parallel.
constexpr MethodParameter kPolarParallel{8832, kStandardParallel1, "Standard_Parallel_1", 0};

constexpr MethodParameter kCentreLatitude{8811, kLatitudeOfCenter, "Latitude_of_Center", 0};
constexpr MethodParameter kCentreLongitude{8812, kLongitudeOfCenter, "Longitude_of_Center", 0};
constexpr MethodParameter kLineAzimuth{8813, kAzimuth, "Azimuth", 0};
constexpr MethodParameter kLineScale{8815, kScaleFactor, "Scale_Factor", 1};
constexpr MethodParameter kSkew{8814, kPlaneRotation, "XY_Plane_Rotation", 0};

// No list may name a place twice, because DefaultsOf would let the later row win.
constexpr MethodParameter kPlainOrigin[] = {kEasting, kNorthing, kMeridian, kLatitude};
constexpr MethodParameter kScaledOrigin[] = {kEasting, kNorthing, kMeridian, kScale, kLatitude};
constexpr MethodParameter kMeridianOnly[] = {kEasting, kNorthing, kMeridian};
constexpr MethodParameter kOneParallel[] = {kEasting, kNorthing, kMeridian, kParallel1};
constexpr MethodParameter kTwoParallels[] = {kEastingAtFalseOrigin, kNorthingAtFalseOrigin, kMeridianOfFalseOrigin,
                                             kParallel1, kParallel2, kLatitudeOfFalseOrigin};
constexpr MethodParameter kFalseOrigin[] = {kEastingAtFalseOrigin, kNorthingAtFalseOrigin, kMeridianOfFalseOrigin,
                                            kLatitudeOfFalseOrigin};
constexpr MethodParameter kMichigan[] = {kEastingAtFalseOrigin, kNorthingAtFalseOrigin, kMeridianOfFalseOrigin,
                                         kParallel1, kParallel2,
                                         {1038, kScaleFactor, "Scale_Factor", 1},
                                         kLatitudeOfFalseOrigin};
constexpr MethodParameter kOldCylindrical[] = {kEasting, kNorthing, kMeridianOfFalseOrigin, kLatitude};
// Here the place of the plane rotation carries a height, so the meaning of that place depends on
// the method.
constexpr MethodParameter kUrban[] = {kEasting, kNorthing, kMeridian, kLatitude, {1039, kPlaneRotation, "Height", 0}};
// The fallbacks are a first meridian of -pi, 180 degrees west, and zones of pi / 30, or 6 degrees,
// which makes 60 zones round the globe.
constexpr MethodParameter kZoned[] = {kEasting, kNorthing,
                                      {8830, kCentralMeridian, "Longitude_of_Origin", -std::numbers::pi},
                                      kScale, kLatitude,
                                      {8831, kZoneWidth, "Zone_Width", std::numbers::pi / 30}};
constexpr MethodParameter kPolarB[] = {kEasting, kNorthing, kPolarMeridian, kPolarParallel};
constexpr MethodParameter kPolarC[] = {kEastingAtFalseOrigin, kNorthingAtFalseOrigin, kPolarMeridian, kPolarParallel};
constexpr MethodParameter kHotineA[] = {kEasting, kNorthing, kLineScale, kLineAzimuth,
                                        kCentreLongitude, kCentreLatitude, kSkew};
constexpr MethodParameter kHotineB[] = {kEastingAtCentre, kNorthingAtCentre, kLineScale, kLineAzimuth,
                                        kCentreLongitude, kCentreLatitude, kSkew};
constexpr MethodParameter kLaborde[] = {kEasting, kNorthing, kLineScale, kLineAzimuth,
                                        kCentreLongitude, kCentreLatitude};

// Krovak's cone counts southing and westing. The three last parameters turn them, first scaled and
// then rotated counter-clockwise, into x and y; definitions of both directions are in use.
struct KrovakParameters {
    // The two Krovak lists differ in one fallback alone, which the constructor fills in. kMethods
    // holds spans to these rows, so the objects need static storage.
    MethodParameter rows[10];

    // Take a southing of 1000 as x and a westing of 600 as y. The scales give (-1000, 600). A
    // quarter turn counter-clockwise makes (-600, -1000), easting and northing; the opposite turn
    // makes (600, 1000), westing and southing.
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
constexpr KrovakParameters kKrovakNorth(kQuarterTurn);
constexpr KrovakParameters kKrovakSouth(-kQuarterTurn);

// The parameters have codes of the library's own too, but use the places and names of the other
// methods.
constexpr MethodParameter kOwnAzimuthal[] = {{100001, kFalseEasting, "False_Easting", 0},
                                             {100002, kFalseNorthing, "False_Northing", 0},
                                             {100010, kCentralMeridian, "Central_Meridian", 0},
                                             {100020, kLatitudeOfOrigin, "Latitude_of_Origin", 0}};

constexpr Method kMethods[] = {
    {9807, "Transverse_Mercator", kScaledOrigin},
    {9802, "Lambert_Conformal_Conic", kTwoParallels},
    {9801, "Lambert_Conformal_Conic", kScaledOrigin},
    {9822, "Albers", kTwoParallels},
    {1052, "Colombia_Urban", kUrban},
    {9806, "Cassini", kPlainOrigin},
    {9808, "Transverse_Mercator_South_Orientated", kScaledOrigin},
    {9829, "Polar_Stereographic_Variant_B", kPolarB},
    {9812, "Rectified_Skew_Orthomorphic_Natural_Origin", kHotineA},
    {9809, "Double_Stereographic", kScaledOrigin},
    {9820, "Lambert_Azimuthal_Equal_Area", kPlainOrigin},
    {9826, "Lambert_Conformal_Conic_West_Orientated", kScaledOrigin},
    {9815, "Rectified_Skew_Orthomorphic_Center", kHotineB},
    {9810, "Polar_Stereographic_Variant_A", kScaledOrigin},
    {9804, "Mercator", kScaledOrigin},
    {9818, "Polyconic", kPlainOrigin},
    {1041, "Krovak", kKrovakNorth.rows},
    {1051, "Lambert_Conformal_Conic_2SP_Michigan", kMichigan},
    {1078, "Equal_Earth", kMeridianOnly},
    {9805, "Mercator", kOneParallel},
    {9819, "Krovak", kKrovakSouth.rows},
    {1042, "Krovak_Modified", kKrovakSouth.rows},
    {1043, "Krovak_Modified", kKrovakNorth.rows},
    {9813, "Laborde_Oblique_Mercator", kLaborde},
    {9824, "Transverse_Mercator_Zoned_Grid_System", kZoned},
    {9828, "Bonne_South_Orientated", kPlainOrigin},
    {9830, "Polar_Stereographic_Variant_C", kPolarC},
    {1024, "Mercator_Auxiliary_Sphere", kPlainOrigin},
    {1027, "Lambert_Azimuthal_Equal_Area_Spherical", kPlainOrigin},
    {1028, "Equidistant_Cylindrical", kOneParallel},
    {1111, "Transverse_Mercator_3D", kScaledOrigin},
    {9803, "Lambert_Conformal_Conic_2SP_Belgium", kTwoParallels},
    {9811, "New_Zealand_Map_Grid", kPlainOrigin},
    {9816, "Tunisia_Mining_Grid", kFalseOrigin},
    {9817, "Lambert_Conic_Near_Conformal", kScaledOrigin},
    {9831, "Guam_Projection", kPlainOrigin},
    {9832, "Modified_Azimuthal_Equidistant", kPlainOrigin},
    {9833, "Hyperbolic_Cassini_Soldner", kPlainOrigin},
    {9835, "Cylindrical_Equal_Area", kOneParallel},
    {1029, "Equidistant_Cylindrical_Spherical", kOneParallel},
    {9823, "Plate_Carree", kPlainOrigin},
    {9834, "Cylindrical_Equal_Area_Spherical", kOneParallel},
    {9841, "Mercator_1SP_Spherical", kScaledOrigin},
    {9842, "Equidistant_Cylindrical", kOldCylindrical},
    {kAzimuthalEquidistant, "Azimuthal_Equidistant", kOwnAzimuthal},
};

// Empty braces make both places equal, so nothing moves. Polar_Stereographic writes its parallel
// as the latitude of origin, which belongs in the place of the first standard parallel. A code
// that is not in kMethods would lead nowhere.
constexpr MethodAlias kAliases[] = {
    {"Gauss_Kruger", 9807, {}, {}},
    {"Lambert_Conformal_Conic_2SP", 9802, {}, {}},
    {"Lambert_Conformal_Conic_1SP", 9801, {}, {}},
    {"Albers_Conic_Equal_Area", 9822, {}, {}},
    {"Cassini_Soldner", 9806, {}, {}},
    {"Stereographic_North_Pole", 9829, {}, {}},
    {"Stereographic_South_Pole", 9829, {}, {}},
    {"Polar_Stereographic", 9829, kLatitudeOfOrigin, kStandardParallel1},
    {"Hotine_Oblique_Mercator_Azimuth_Natural_Origin", 9812, kAzimuth, kPlaneRotation},
    {"Hotine_Oblique_Mercator", 9812, {}, {}},
    {"Hotine_Oblique_Mercator_Azimuth_Center", 9815, kAzimuth, kPlaneRotation},
    {"Oblique_Mercator", 9815, {}, {}},
    {"Oblique_Stereographic", 9809, {}, {}},
    {"Mercator_1SP", 9804, {}, {}},
    {"Mercator_2SP", 9805, {}, {}},
    {"Popular_Visualisation_Pseudo_Mercator", 1024, {}, {}},
    {"Equirectangular", 1028, {}, {}},
};

}  // namespace

std::span<const Method> Methods() { return kMethods; }

std::span<const MethodAlias> MethodAliases() { return kAliases; }

// Searches row by row, since the table is ordered for names and not by code.
const Method* FindMethod(int code) {
    const auto found = std::ranges::find(kMethods, code, &Method::code);
    return found == std::end(kMethods) ? nullptr : found;
}

// An unknown method gives an empty list, so callers can loop without a test for null.
std::span<const MethodParameter> ParametersOf(int method) {
    const Method* found = FindMethod(method);
    return found ? found->parameters : std::span<const MethodParameter>{};
}

// Starts from zero everywhere. For 9807 only the scale factor becomes 1. A method without a scale
// factor keeps 0 in that place, and an unknown code gives zeros throughout; FindMethod tells
// whether a code is known.
Places DefaultsOf(int method) {
    Places places{};
    for (const MethodParameter& parameter : ParametersOf(method)) places[parameter.place] = parameter.fallback;
    return places;
}

}  // namespace ZEPH::projection
