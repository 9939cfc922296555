// The methods by which positions and heights move between datums (Helmert's seven parameters, Molodensky, geocentric
// translations, grids and others): their names in WKT, their parameters and the index of each among a transformation's
// 24.

#pragma once

#include <span>
#include <string_view>

#include "projection/definitions/Definitions.h"

namespace ZEPH::projection {

enum class Formula : uint8_t {
    // Of longitude and latitude, and some of heights too.
    None,             // the same angles on another figure
    GeocentricShift,  // translation, rotation and scale of X, Y, Z
    Molodensky,
    AbridgedMolodensky,
    LongitudeRotation,
    Offsets,
    Grid,
    // Of heights alone.
    SameHeights,  // only units, directions and the zero level change
    VerticalOffset,
    VerticalPlane,
    GeoidGrid,  // heights above the ellipsoid lose the geoid's height
    VerticalOffsetGrid,
};
constexpr bool IsVertical(Formula formula) { return formula >= Formula::SameHeights; }

// What a parameter measures, and so its unit: metres, arc seconds, parts per million, degrees, years, and the
// first three of them per year.
enum class Quantity : uint8_t { Length, Angle, Scale, Degrees, Epoch, LengthRate, AngleRate, ScaleRate };

struct TransformationParameter {
    int registryCode;
    uint8_t index;
    std::string_view name;
    Quantity quantity;
};

// Where parameters stand; of several that belong together, the first.
enum TransformationParameterIndex : uint8_t {
    kTranslationIndex = 0,
    kRotationIndex = 3,
    kRotationOriginIndex = 7,  // X, Y, Z
    kScaleIndex = 6,
    kLongitudeRotationIndex = 5,
    kOffsetsIndex = 10,  // longitude, latitude, height
    kVerticalOffsetIndex = 0,
    kInclinationIndex = 3,
    kPlaneCentreIndex = 7,  // latitude, longitude
};

// Here a parameter's name is the data file's.
inline constexpr int kDatasetIndex = 15;
inline constexpr std::string_view kDatasetPrefix = "Dataset_";

struct TransformationMethod : Definition {
    Formula formula = Formula::None;
    bool changesHeights = false;
    bool rotatesFrame = false;  // rotations turn the axes, not the points
    bool isListed = false;      // offered where users choose
    std::span<const TransformationParameter> parameters;

    bool UsesGrid() const;
    bool NeedsPositions() const { return UsesGrid() || formula == Formula::VerticalPlane; }  // to change heights
    void Write(TextWriter&) const override;
};

// Codes of methods that the registry lacks, or has under one code with another.
enum : int { kNullMethod = 109600, kUnitChangeMethod = 109601, kHarnMethod = 109602, kGeoconMethod = 109603 };

// By the registry's code, which may be one of several for the same method, or by a name of a text. Null when unknown.
std::shared_ptr<const TransformationMethod> FindTransformationMethod(int code);
std::shared_ptr<const TransformationMethod> FindTransformationMethod(std::string_view name);

}  // namespace ZEPH::projection
