/*
 * Constant tables describe how each method computes and which parameters it takes, and two
 * lookups, by code and by name, turn a table row into a shared TransformationMethod. A code first
 * passes through a table of equivalents, then both lookups search the same rows and end in
 * MethodOf, which keeps one object per row. The formula and flags copied from the row later steer
 * MakeShift, Rise and the loading of grids, and the indices in the parameter tables say where each
 * number stands in a transformation's values.
 */
#include "projection/datum/TransformationMethods.h"

#include <algorithm>

#include "projection/definitions/DefinitionText.h"
#include "projection/base/Lazy.h"
#include "projection/definitions/Names.h"

namespace ZEPH::projection {

namespace {

using enum Quantity;

// The second number is the slot in Transformation::values. VectorAt reads three neighbouring slots
// as X, Y and Z, so each triple must stay together: rotations are read from 3, 4 and 5.
constexpr TransformationParameter kShift[] = {
    {8605, 0, "X_Axis_Translation", Length},
    {8606, 1, "Y_Axis_Translation", Length},
    {8607, 2, "Z_Axis_Translation", Length},
    {8608, 3, "X_Axis_Rotation", Angle},
    {8609, 4, "Y_Axis_Rotation", Angle},
    {8610, 5, "Z_Axis_Rotation", Angle},
    {8611, 6, "Scale_Difference", Scale},
    {8617, 7, "X_Coordinate_of_Rotation_Origin", Length},
    {8618, 8, "Y_Coordinate_of_Rotation_Origin", Length},
    {8667, 9, "Z_Coordinate_of_Rotation_Origin", Length},
};
// Both are prefixes of kShift, so its translations must stay first and the scale seventh.
constexpr std::span<const TransformationParameter> kTranslation(kShift, 3), kSevenParameters(kShift, 7);
// Slot 15 is left out because kDatasetIndex has it; the rates and the epoch follow from 16 to 23.
// MakeShift reads none of these eight, only the seven before them.
constexpr TransformationParameter kMovingShift[] = {
    kShift[0],
    kShift[1],
    kShift[2],
    kShift[3],
    kShift[4],
    kShift[5],
    kShift[6],
    {1040, 16, "X_Axis_Translation_Rate", LengthRate},
    {1041, 17, "Y_Axis_Translation_Rate", LengthRate},
    {1042, 18, "Z_Axis_Translation_Rate", LengthRate},
    {1043, 19, "X_Axis_Rotation_Rate", AngleRate},
    {1044, 20, "Y_Axis_Rotation_Rate", AngleRate},
    {1045, 21, "Z_Axis_Rotation_Rate", AngleRate},
    {1046, 22, "Scale_Difference_Rate", ScaleRate},
    {1047, 23, "Reference_Epoch", Epoch},
};
// Shares code 8602 with the longitude offset below but stands in slot 5, not 10, so a code alone
// does not tell the slot.
constexpr TransformationParameter kRotation[] = {{8602, 5, "Longitude_Rotation", Angle}};
constexpr TransformationParameter kOffsets[] = {
    {8602, 10, "Longitude_Offset", Angle},
    {8601, 11, "Latitude_Offset", Angle},
    {8604, 12, "Height_Offset", Length},
};
// Slots 0, 3, 4, 7 and 8 also serve kShift with other meanings, and the method's formula decides
// which applies. The point is stored latitude first, so Rise takes its x from slot 8 and its y
// from slot 7.
constexpr TransformationParameter kPlane[] = {
    {8603, 0, "Vertical_Offset", Length},
    {8730, 3, "Inclination_in_Latitude", Angle},
    {8731, 4, "Inclination_in_Longitude", Angle},
    {8617, 7, "Latitude_of_Evaluation_Point", Degrees},
    {8618, 8, "Longitude_of_Evaluation_Point", Degrees},
};

// The flag rotatesFrame makes MakeShift negate the rotations, which lets both sign conventions
// share one formula.
struct MethodRow {
    int code;
    std::string_view name;
    Formula formula;
    bool changesHeights, rotatesFrame;
    std::span<const TransformationParameter> parameters;
};

// The first names decide which class of object serves a transformation, so they must stay as they are. Those behind
// them have none.
constexpr size_t kListedRows = 15;
// Searches take the first match, so order matters where a code occurs twice: 9606 gives
// Position_Vector, and Bursa_Wolf is reached only by its name. A row added among the first 15
// needs a larger kListedRows, or the last of them is no longer listed.
constexpr MethodRow kRows[] = {
    {9603, "Geocentric_Translation", Formula::GeocentricShift, true, false, kTranslation},
    {9606, "Position_Vector", Formula::GeocentricShift, true, false, kSevenParameters},
    {9606, "Bursa_Wolf", Formula::GeocentricShift, true, false, kSevenParameters},
    {9607, "Coordinate_Frame", Formula::GeocentricShift, true, true, kSevenParameters},
    {9604, "Molodensky", Formula::Molodensky, true, false, kTranslation},
    {9605, "Molodensky_Abridged", Formula::AbridgedMolodensky, true, false, kTranslation},
    {9636, "Molodensky_Badekas", Formula::GeocentricShift, true, true, kShift},
    {9601, "Longitude_Rotation", Formula::LongitudeRotation, false, false, kRotation},
    {9613, "NADCON", Formula::Grid, false, false, {}},
    {kHarnMethod, "HARN", Formula::Grid, false, false, {}},
    {9615, "NTv2", Formula::Grid, false, false, {}},
    {kNullMethod, "Null", Formula::None, false, false, {}},
    {kUnitChangeMethod, "Unit_Change", Formula::None, false, false, {}},
    {9619, "Geographic_2D_Offset", Formula::Offsets, false, false, std::span(kOffsets).first<2>()},
    {kGeoconMethod, "GEOCON", Formula::Grid, true, false, {}},

    {9618, "Geographic_2D_Offset_with_Height", Formula::Offsets, true, false, kOffsets},
    {1053, "Time_Dependent_Position_Vector", Formula::GeocentricShift, true, false, kMovingShift},
    {1056, "Time_Dependent_Coordinate_Frame", Formula::GeocentricShift, true, true, kMovingShift},

    {1069, "Vertical_Unit_Change", Formula::SameHeights, true, false, {}},
    {1068, "Height_Depth_Reversal", Formula::SameHeights, true, false, {}},
    {9616, "Vertical_Offset", Formula::VerticalOffset, true, false, std::span(kPlane).first<1>()},
    {1046, "Vertical_Offset_and_Slope", Formula::VerticalPlane, true, false, kPlane},
    {9665, "Geoid_Grid", Formula::GeoidGrid, true, false, {}},
    {1084, "Vertical_Offset_Grid", Formula::VerticalOffsetGrid, true, false, {}},
};

// The registry has a method for each domain and each format of grid files.
constexpr struct {
    // The right-hand code must be that of a row in kRows, since it is replaced only once. A code
    // on the left must not have a row of its own, which a search by code would then never reach.
    int registryCode, code;
    // clang-format off
} kSameMethods[] = {
    {1031, 9603}, {1033, 9606}, {1065, 9606}, {1032, 9607}, {1066, 9607}, {1034, 9636}, {1061, 9636}, {1063, 9636},
    {1074, 9613}, {9614, 9615}, {1104, 1069}, {1025, 9665}, {1030, 9665}, {1045, 9665}, {1047, 9665}, {1048, 9665},
    {1050, 9665}, {1059, 9665}, {1060, 9665}, {1072, 9665}, {1073, 9665}, {1081, 9665}, {1082, 9665}, {1099, 9665},
    {1106, 9665}, {1109, 9665}, {9661, 9665}, {9662, 9665}, {9663, 9665}, {9664, 9665}, {1071, 1084}, {1080, 1084},
    {1085, 1084}, {1101, 1084}, {1112, 1084}, {9658, 1084},
    // Geoids again, with the geographic system named beside the heights that come out.
    {1083, 9665}, {1088, 9665}, {1089, 9665}, {1090, 9665}, {1091, 9665}, {1092, 9665}, {1093, 9665}, {1094, 9665},
    {1095, 9665}, {1096, 9665}, {1097, 9665}, {1098, 9665}, {1100, 9665}, {1103, 9665}, {1105, 9665}, {1110, 9665},
};
// clang-format on

std::shared_ptr<const TransformationMethod> MethodOf(const MethodRow& row) {
    // Allocated once and never deleted, so that methods can still be found while other static
    // objects are destroyed at exit.
    static const auto& made = *new std::array<Lazy<std::shared_ptr<const TransformationMethod>>, std::size(kRows)>;
    // The row's distance from the start of kRows picks its slot, so the argument must be a
    // reference into that table and not a copy.
    return made[&row - kRows].Get([&]() -> std::shared_ptr<const TransformationMethod> {
        auto method = std::make_shared<TransformationMethod>();
        method->kinds = kMethod;
        method->code = row.code;
        method->name = row.name;
        method->formula = row.formula;
        method->changesHeights = row.changesHeights;
        method->rotatesFrame = row.rotatesFrame;
        // Only the view is copied; the parameter tables live as long as the program.
        method->parameters = row.parameters;
        // Compares positions: rows 0 to 14 are listed, and Geographic_2D_Offset_with_Height, at
        // 15, is the first that is not.
        method->isListed = &row < kRows + kListedRows;
        return method;
    });
}

}  // namespace

// Decides whether PreparedOf uses the slot that can be unloaded and tried again, or the one that
// stays. A new formula that reads a grid must be added here, or LoadGrid answers NotNeeded for it.
bool TransformationMethod::UsesGrid() const {
    return formula == Formula::Grid || formula == Formula::GeoidGrid || formula == Formula::VerticalOffsetGrid;
}

void TransformationMethod::Write(TextWriter& text) const {
    if (kinds) text.Open("METHOD", name).Close(*this);
}

std::shared_ptr<const TransformationMethod> FindTransformationMethod(int code) {
    const auto same = std::ranges::find(kSameMethods, code, [](const auto& pair) { return pair.registryCode; });
    // For example, 1033 becomes 9606 and then finds Position_Vector. A code without an equivalent
    // goes on unchanged.
    if (same != std::end(kSameMethods)) code = same->code;
    const auto row = std::ranges::find(kRows, code, &MethodRow::code);
    return row == std::end(kRows) ? nullptr : MethodOf(*row);
}

std::shared_ptr<const TransformationMethod> FindTransformationMethod(std::string_view name) {
    // Both sides go through NameKey, so names match when their keys are equal. Rows that are not
    // listed are found too.
    const auto row = std::ranges::find(kRows, NameKey(name), [](const MethodRow& r) { return NameKey(r.name); });
    return row == std::end(kRows) ? nullptr : MethodOf(*row);
}

}  // namespace ZEPH::projection
