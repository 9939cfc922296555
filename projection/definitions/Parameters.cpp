// Parameters of projections, transformations and vertical systems.

#include "projection/maps/Methods.h"
#include "projection/definitions/Registry.h"

namespace ZEPH::projection {

namespace {

// Several registry parameters share one name here, since a text tells them apart by its method.
// So parameters have codes of their own.
struct KnownParameter {
    int code, index;
    std::string_view name;
};
constexpr KnownParameter kParameters[] = {
    {100001, kFalseEasting, "False_Easting"},
    {100002, kFalseNorthing, "False_Northing"},
    {100010, kCentralMeridian, "Central_Meridian"},
    {100011, kCentralMeridian, "Longitude_of_Origin"},
    {100012, kStandardParallel1, "Standard_Parallel_1"},
    {100013, kStandardParallel1, "Latitude_of_1st_Point"},
    {100014, kStandardParallel1, "Pseudo_Standard_Parallel_1"},
    {100015, kStandardParallel2, "Standard_Parallel_2"},
    {100016, kStandardParallel2, "Latitude_of_2nd_Point"},
    {100017, kScaleFactor, "Scale_Factor"},
    {100020, kLatitudeOfOrigin, "Latitude_of_Origin"},
    {100021, kLatitudeOfOrigin, "Central_Parallel"},
    {100022, kAzimuth, "Azimuth"},
    {100023, kLongitudeOfPoint1, "Longitude_of_1st_Point"},
    {100024, kLongitudeOfPoint2, "Longitude_of_2nd_Point"},
    {100025, kLongitudeOfCenter, "Longitude_of_Center"},
    {100026, kLatitudeOfCenter, "Latitude_of_Center"},
    {kXScaleCode, kXScale, "X_Scale"},
    {kYScaleCode, kYScale, "Y_Scale"},
    {kRotationCode, kPlaneRotation, "XY_Plane_Rotation"},
    {100033, kPlaneRotation, "Height"},
    {100034, kZoneWidth, "Zone_Width"},
    {100035, kPlaneRotation, "Rectified_Grid_Angle"},
    // As the registry calls them
    {100001, kFalseEasting, "Easting_at_false_origin"},
    {100002, kFalseNorthing, "Northing_at_false_origin"},
    {100010, kCentralMeridian, "Longitude_of_natural_origin"},
    {100020, kLatitudeOfOrigin, "Latitude_of_natural_origin"},
    {100017, kScaleFactor, "Scale_factor_at_natural_origin"},
    {100012, kStandardParallel1, "Latitude_of_standard_parallel"},
    {100014, kStandardParallel1, "Latitude_of_pseudo_standard_parallel"},
    {100017, kScaleFactor, "Scale_factor_on_pseudo_standard_parallel"},
    {100026, kLatitudeOfCenter, "Latitude_of_projection_centre"},
    {100022, kAzimuth, "Co_latitude_of_cone_axis"},
    {100011, kCentralMeridian, "Initial_longitude"},
    {100040, 0, "X_Axis_Translation"},
    {100041, 1, "Y_Axis_Translation"},
    {100042, 2, "Z_Axis_Translation"},
    {100043, 3, "X_Axis_Rotation"},
    {100044, 4, "Y_Axis_Rotation"},
    {100045, 5, "Z_Axis_Rotation"},
    {100046, 6, "Scale_Difference"},
    {100048, 7, "X_Coordinate_of_Rotation_Origin"},
    {100049, 8, "Y_Coordinate_of_Rotation_Origin"},
    {100050, 9, "Z_Coordinate_of_Rotation_Origin"},
    {100051, 0, "Vertical_Shift"},
    {100052, 1, "Direction"},
    {100053, 5, "Longitude_Rotation"},
    {100054, 10, "Longitude_Offset"},
    {100055, 11, "Latitude_Offset"},
};

const KnownParameter* KnownByName(std::string_view name) {
    static const auto& names = *new NameIndex([] {
        NameIndex index;
        for (const KnownParameter& parameter : kParameters) index.Add(NameKey(parameter.name), parameter.code);
        index.Finish();
        return index;
    }());
    const auto found = names.Find(NameKey(name));
    return found.empty() ? nullptr : std::ranges::find(kParameters, found[0].code, &KnownParameter::code);
}

bool IsScale(std::string_view name) { return name == "Scale_Factor" || name == "X_Scale" || name == "Y_Scale"; }

std::shared_ptr<const Parameter> Make(std::string_view name, double value, std::shared_ptr<const Authority> authority) {
    if (!std::isfinite(value)) return nullptr;
    Parameter parameter;
    parameter.kinds = kParameter;
    parameter.name = CutName(name, kMaxName);
    parameter.authority = std::move(authority);
    parameter.value = value;
    return Settle(std::move(parameter));
}

}  // namespace

std::shared_ptr<const Parameter> Settle(Parameter parameter) {
    const KnownParameter* known = KnownByName(parameter.name);
    parameter.code = known ? known->code : 0;
    parameter.index = known ? known->index : -1;
    return std::make_shared<const Parameter>(std::move(parameter));
}

bool SameBody(const Parameter& a, const Parameter& b, Compare) { return Near(a.value, b.value); }

// The registry's codes of projection parameters are understood too.
std::shared_ptr<const Parameter> Find(Of<Parameter>, int code) {
    const auto known = std::ranges::find(kParameters, code, &KnownParameter::code);
    if (known != std::end(kParameters)) return Make(known->name, IsScale(known->name), nullptr);
    for (const Method& method : Methods()) {
        const auto parameter = std::ranges::find(method.parameters, code, &MethodParameter::code);
        if (parameter != method.parameters.end()) return Make(parameter->name, IsScale(parameter->name), nullptr);
    }
    return nullptr;
}

std::shared_ptr<const Parameter> MakeParameter(std::string_view name, double value) {
    return Make(name, value, nullptr);
}

std::shared_ptr<const Parameter> Read(Of<Parameter>, const TextNode& text) {
    return text.Is("PARAMETER") ? Make(text.Text(0), text.Number(1), ReadAuthority(text)) : nullptr;
}

void Parameter::Write(TextWriter& text) const {
    if (kinds) text.Open("PARAMETER", name).Number(value).Close(*this);
}

int IndexOf(const Parameter& parameter) { return parameter.code && parameter.code < 100040 ? parameter.index : -1; }

bool IsAngle(const MethodParameter& parameter) {
    switch (parameter.index) {
        case kFalseEasting:
        case kFalseNorthing:
        case kScaleFactor:
        case kXScale:
        case kYScale: return false;
        case kPlaneRotation: return parameter.name != "Height";
        default: return true;
    }
}

double FactorOf(const MethodParameter& parameter, const Unit& linear, const Unit& angular) {
    if (IsAngle(parameter)) return angular.factor;
    const bool isRatio = parameter.index == kScaleFactor || parameter.index == kXScale || parameter.index == kYScale;
    return isRatio ? 1 : linear.factor;
}

std::string DisplayName(const Parameter& parameter) {
    std::string name = parameter.name;
    std::ranges::replace(name, '_', ' ');
    return name;
}

}  // namespace ZEPH::projection
