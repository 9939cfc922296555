// What goes into the topology engine and what comes out: paths with their Zs, Ms, IDs and curves.

#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "zeph/Coordinates.h"

namespace ZEPH::topology {

inline constexpr uint32_t kNone = 0xFFFFFFFF;

// In tolerances: as far as an arrangement may move points and lines. What lies farther apart does not meet.
inline constexpr double kFarthestMove = 8;

// The integer grid of a spatial reference, and the distance within which points become one.
struct Frame {
    double x0, y0;     // the grid's origin
    double units;      // grid units in one coordinate unit
    double tolerance;  // in coordinate units; less than two grid units counts as two

    // Two hatches of some thousand lines each cross in millions of points. Work that comes to more nodes than this
    // ends with kTooManyNodes, before it takes the memory for them.
    uint32_t mostNodes = kNone;
};

// The finest sound frame for data without a grid of its own.
Frame FrameFor(const WKSEnvelope& extent);

// For data without a grid, but with a tolerance: new points lie as near to their true positions as arithmetic in doubles
// allows without slowing down.
Frame FrameFor(const WKSEnvelope& extent, double tolerance);

// For questions that make no new points: as fine as the size of the extent allows, wherever it lies, and so
// mostly finer than the last digit of its coordinates.
Frame ExactFrameFor(const WKSEnvelope& extent);

// `count` lines from point `first` on stand for one piece of a true curve.
struct CurveRun {
    uint32_t first, count;
    int32_t curve;  // the caller's number

    // A whole circle may be cut anywhere: a piece that leads over its end goes on from there.
    bool closed = false;

    // Of the lines' ends along the curve, from 0 to 1. None: at equal distances.
    std::span<const double> positions = {};
};

// A ring, a line or a set of points in the caller's own storage, which must stay until the results
// are taken. Attributes are absent or one for each point; NaN is no value. Runs are in order.
struct Path {
    std::span<const WKSPoint> points;
    std::span<const double> z = {}, m = {};
    std::span<const int32_t> ids = {};
    std::span<const CurveRun> curves = {};
};

enum class Kind : uint8_t { Points, Lines, Area };

// One geometry. The inside of an area is what an odd number of its rings encloses, whichever way
// they turn; an open ring is closed.
struct Feature {
    Kind kind;
    std::span<const Path> paths;
    bool simple = false;  // an area known to be simple, outer rings clockwise: saves a pass over it
};

// A stretch of result lines that lies on one input curve: take the curve between the two points, and
// set its ends to the result's own points.
struct CurvePiece {
    uint32_t first, count;
    int32_t curve;
    // Positions on the input run, 0 at its start and 1 at its end; from > to runs backwards. What leads over the end of a
    // closed run goes on beyond 1, or below 0.
    double from, to;
};

struct Part {
    uint32_t first, count;  // its points; a ring repeats its first point at the end
    uint32_t label;         // what the rule that chose it answered; 1 for a plain yes
    bool hole;              // holes follow the shell that they lie in
};

// Points that sit on an input point have its coordinates bit for bit, and its attributes. New points
// have ID 0, and Z and M from the line that they were made on.
struct Shape {
    std::vector<WKSPoint> points;
    std::vector<double> z, m;  // empty when no input had any
    std::vector<int32_t> ids;
    std::vector<Part> parts;  // outer rings turn clockwise; points are one part
    std::vector<CurvePiece> curves;

    bool IsEmpty() const { return parts.empty(); }
};

// Told how much is done, from 0 to 1; false stops the work. Called some hundred times, and in long work again with
// the same figure every few hundredths of a second.
using Progress = std::function<bool(double done)>;

// Thrown by every function of the core that cannot go on. Out of memory stays std::bad_alloc.
struct Status {
    int32_t category, code;

    friend bool operator==(const Status&, const Status&) = default;
};
inline constexpr Status kWrongKind{2, 13};
inline constexpr Status kToleranceTooLarge{3, 198};  // the lines do not settle
inline constexpr Status kOutOfBounds{3, 243};        // not finite, or beyond the grid's 53 bits
inline constexpr Status kBothPoles{3, 277};
inline constexpr Status kBeyondGlobe{3, 279};
inline constexpr Status kTooManyNodes{3, 199};
inline constexpr Status kCancelled{-1, static_cast<int32_t>(0x80040263)};

}  // namespace ZEPH::topology
