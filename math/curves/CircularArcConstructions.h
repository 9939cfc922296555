// Circular arcs from what surveyors measure, and from one another when an end moves.

#pragma once

#include <optional>

#include "math/curves/CircularArcCore.h"

namespace ZEPH {

// Any two of these fix the shape of an arc; only its position is left open. A tangent length runs from an end to where the
// tangents of both ends meet.
enum class CurveMeasure : uint8_t { Radius, Angle, Length, Chord, TangentLength };
struct Measured {
    CurveMeasure measure;
    double value;  // the sign is passed over
};

struct CurveShape {
    enum class Outcome : uint8_t { Arc, Straight, NoSuchAngle, NoSuchChord, Impossible };

    Outcome outcome;
    double radius = 0, angle = 0;  // of an arc; the angle may be more than a full turn
    double chord = 0;              // of either
};
// `first` stands before `second` in CurveMeasure. Lengths that differ by no more than the tolerance leave no bend, and
// a chord that close to the diameter makes half a circle.
CurveShape ShapeOf(const Measured& first, const Measured& second, double tolerance);

// None when the ends are too far apart.
std::optional<CircularArcCore> ArcOfRadius(const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise,
                                           double radius, bool isMinor, double tolerance);

// The height over the chord. Of a negative one, the circle has that much beyond the chord, and the arc is the rest.
CircularArcCore ArcOfHeight(const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise, double height);
// `direction`, of unit length, is that of the way at its start. A negative sweep runs clockwise.
CircularArcCore ArcFromStart(const WKSPoint& from, const WKSPoint& direction, double radius, double sweep);

// As ArcAbout, but the centre of a nearly closed circle stays where it is, although a grid has moved the ends. To pass through
// both, the circle would swing round its gap: its far side would move by much more than they did. Ends within the tolerance are
// one.
CircularArcCore ArcKeepingCenter(const WKSPoint& center, const WKSPoint& from, const WKSPoint& to,
                                 bool isCounterClockwise, bool isMinor, double tolerance = 0);
// The same of a stored arc, whose ends are also one where only a grid has parted them.
CircularArcCore ArcAsWritten(const WKSPoint& center, const WKSPoint& from, const WKSPoint& to, bool isCounterClockwise,
                             bool isMinor, const Tolerances& tolerances = {});
// Whether it is a nearly closed circle whose ends lie beside it, as they may after that.
bool EndsMissCircle(const CircularArcCore& arc);
// What a mapping makes of an arc: the one through the images of its ends and its interior point. Where the ends lie beside the
// circle, these three would give another one. Then the image of the centre tells it, unless the mapping distorts.
CircularArcCore ArcOfImages(const CircularArcCore& arc, const WKSPoint& from, const WKSPoint& interior,
                            const WKSPoint& to, const WKSPoint& center, const Tolerances& tolerances = {});

CircularArcCore WithRadius(const CircularArcCore& arc, double radius);  // about the same centre
// The same shape, turned and scaled to its new ends. A nearly closed circle stays where it is when these move by no more than
// the tolerance.
CircularArcCore WithEnds(const CircularArcCore& arc, const WKSPoint& from, const WKSPoint& to, double tolerance = 0);
// The other end stays, and so does the tangent there.
CircularArcCore WithEndAt(const CircularArcCore& arc, const WKSPoint& p, bool movesFrom, double tolerance);

}  // namespace ZEPH
