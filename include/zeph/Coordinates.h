// The plain coordinate, rectangle and attribute records that every interface and every kernel shares.

#pragma once

#include <bit>
#include <cstdint>

namespace ZEPH {

// Stands for a missing coordinate, height or measure. Any other NaN reads as missing too.
inline constexpr double kNoValue = std::bit_cast<double>(uint64_t{0x7FF8000000000001});

// Empty is NaN in x or y.
struct WKSPoint {
    double x, y;

    friend bool operator==(const WKSPoint&, const WKSPoint&) = default;
};

// A missing height does not make a point empty.
struct WKSPointZ {
    double x, y, z;

    friend bool operator==(const WKSPointZ&, const WKSPointZ&) = default;
};

// Empty is NaN in any coordinate; an inverted rectangle is not empty.
struct WKSEnvelope {
    double xMin, yMin, xMax, yMax;

    friend bool operator==(const WKSEnvelope&, const WKSEnvelope&) = default;
};

// Without heights, zMin and zMax are NaN.
struct WKSEnvelopeZ {
    double xMin, yMin, zMin, xMax, yMax, zMax;

    friend bool operator==(const WKSEnvelopeZ&, const WKSEnvelopeZ&) = default;
};

static_assert(sizeof(WKSPoint) == 16 && sizeof(WKSPointZ) == 24);
static_assert(sizeof(WKSEnvelope) == 32 && sizeof(WKSEnvelopeZ) == 48);

inline constexpr WKSPoint kEmptyPoint{kNoValue, kNoValue};
inline constexpr WKSPointZ kEmptyPointZ{kNoValue, kNoValue, kNoValue};
inline constexpr WKSEnvelope kEmptyEnvelope{kNoValue, kNoValue, kNoValue, kNoValue};
inline constexpr WKSEnvelopeZ kEmptyEnvelopeZ{kNoValue, kNoValue, kNoValue, kNoValue, kNoValue, kNoValue};

constexpr bool HasValue(double value) { return value == value; }

constexpr bool IsEmpty(const WKSPoint& p) { return !(HasValue(p.x) && HasValue(p.y)); }
constexpr bool IsEmpty(const WKSPointZ& p) { return !(HasValue(p.x) && HasValue(p.y)); }
constexpr bool IsEmpty(const WKSEnvelope& e) {
    return !(HasValue(e.xMin) && HasValue(e.yMin) && HasValue(e.xMax) && HasValue(e.yMax));
}
constexpr bool IsEmpty(const WKSEnvelopeZ& e) {
    return !(HasValue(e.xMin) && HasValue(e.yMin) && HasValue(e.xMax) && HasValue(e.yMax));
}

// What a vertex may carry besides its position. The values are bits, so that they join to a mask.
enum VertexAttributeType : uint32_t {
    kVertexID = 0x10,
    kVertexM = 0x40,
    kVertexZ = 0x80,
};

// How a curve runs on past its ends; the bits join. Where both are given for one end, QueryPoint follows the tangent.
enum CurveExtension : uint32_t {
    ExtendNowhere = 0,
    ExtendTangentAtStart = 1,
    ExtendCurveAtStart = 2,  // along its own circle or ellipse; Bezier curves end there, or refuse it
    ExtendTangentAtEnd = 4,
    ExtendCurveAtEnd = 8,
    ExtendBothTangents = ExtendTangentAtStart | ExtendTangentAtEnd,
    ExtendBothCurves = ExtendCurveAtStart | ExtendCurveAtEnd,
};

// How one segment goes on from another. Where curves leave along the same tangent, the side to which the second one
// bends away joins the direction.
enum SegmentTurn : uint32_t { TurnStraight = 1, TurnBack = 2, TurnLeft = 4, TurnRight = 8 };

// What grid references are written like. The letters of the grid follow the spheroid (old ones on the figures of Bessel
// and Clarke) or are given; the 180th meridian lies in zone 60 or in zone 1.
enum class MgrsFormat : int32_t {
    LettersOfSpheroid = 0,
    Usng = 1,
    NewLetters = 2,
    OldLetters = 3,
    NewLettersZone1 = 11,
    OldLettersZone1 = 12,
};
// What the letter behind a UTM zone means: a band of latitude, or N and S for the hemispheres.
enum class UtmLetter : uint32_t { Band = 0, Hemisphere = 1 };
enum class GarsCorner : uint32_t { LowerLeft = 0, Center = 1 };  // of a cell, the point that stands for it

struct VertexAttributeRecord {
    double z = kNoValue;
    double m = kNoValue;
    int32_t id = 0;        // 0 stands for none
    uint8_t presence = 0;  // mask of the attributes that the vertex is aware of, with or without a value
};

// The attributes at both ends of a segment; both presence masks are equal.
struct SegmentAttributeBlock {
    VertexAttributeRecord from, to;
};

// The ranges of an envelope's attributes.
struct EnvelopeAttributeBlock {
    VertexAttributeRecord low, high;
};

}  // namespace ZEPH
