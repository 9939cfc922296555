// Curves of any kind, cut into pieces that are easy to compare.

#pragma once

#include <algorithm>
#include <exception>
#include <optional>
#include <utility>

#include "math/curves/SegmentCore.h"

namespace ZEPH {

// Lengths are compared by their squares, which are 0 for anything smaller.
inline constexpr double kLeastLength = 1e-150;

// Where curves are halved until they are known well enough, those that run side by side take some ten thousand steps.
// Numbers that make no curve, such as ends far off their ellipse, might never get there. What has been found until then
// is no answer, so the search ends with an exception.
class Halvings {
public:
    struct TooMany : std::exception {};

    void Count() {
        if (++count_ > 1 << 20) throw TooMany{};
    }

private:
    int count_ = 0;
};

// A curve without its kind. It refers to the curve.
struct CurveView {
    struct Position {
        WKSPoint point, velocity;
    };

    template <class Curve>
    explicit CurveView(const Curve& curve)
        : from(curve.from),
          to(curve.to),
          size(curve.Size()),
          curve_(&curve),
          positionAt_(&PositionOf<Curve>),
          directionAt_(&DirectionOf<Curve>),
          nearest_(&NearestOf<Curve>) {
        AddBreaks(curve.Turns(Axis::X));
        AddBreaks(curve.Turns(Axis::Y));
        if constexpr (requires { curve.Inflections(); }) AddBreaks(curve.Inflections());
        breaks[breakCount++] = 1;
        std::sort(breaks, breaks + breakCount);
        for (int i = 0; i < breakCount; ++i) positions[i] = PositionOf<Curve>(&curve, breaks[i]);
    }

    Position At(double parameter) const { return positionAt_(curve_, parameter); }
    WKSPoint DirectionAt(double parameter) const { return directionAt_(curve_, parameter); }
    // Without a tolerance, which would answer an end for points near it, and so too great a distance.
    NearestPosition Nearest(const WKSPoint& p) const { return nearest_(curve_, p); }
    // Up to the break with this index, from the one before it.
    WKSEnvelope ExtentOfPiece(int index) const {
        return EnvelopeOf(positions[index - 1].point, positions[index].point);
    }

    WKSPoint from, to;
    double size;
    // From 0 to 1. Between neighbours, the curve only rises or only falls along both axes, and turns to one side.
    double breaks[8] = {0};
    Position positions[8];  // at the breaks
    int breakCount = 1;

private:
    template <class Curve>
    static Position PositionOf(const void* view, double parameter) {
        const Curve& curve = *static_cast<const Curve*>(view);
        if constexpr (requires { curve.VelocityAt(parameter); }) {
            return {curve.PointAt(parameter), curve.VelocityAt(parameter)};
        } else {
            return {curve.PointAt(parameter), curve.Length() * curve.DirectionAt(parameter)};
        }
    }
    template <class Curve>
    static WKSPoint DirectionOf(const void* view, double parameter) {
        return static_cast<const Curve*>(view)->DirectionAt(parameter);
    }
    template <class Curve>
    static NearestPosition NearestOf(const void* view, const WKSPoint& p) {
        return static_cast<const Curve*>(view)->Nearest(p, ExtendNowhere, {});
    }
    void AddBreaks(const SegmentTurns& turns) {
        for (int i = 0; i < turns.count; ++i) breaks[breakCount++] = turns.positions[i].parameter;
    }

    const void* curve_;
    Position (*positionAt_)(const void*, double);
    WKSPoint (*directionAt_)(const void*, double);
    NearestPosition (*nearest_)(const void*, const WKSPoint&);
};

// From one break to the next, or less. It lies in the rectangle of its ends, and in the triangle between its chord and
// its tangents there.
struct CurvePiece {
    double start, end;
    CurveView::Position first, last;
    WKSPoint leaving, arriving;  // directions at both ends

    CurvePiece(const CurveView& curve, double start, double end, const CurveView::Position& first,
               const CurveView::Position& last);
    // Up to the break with this index, from the one before it.
    CurvePiece(const CurveView& curve, int index)
        : CurvePiece(curve, curve.breaks[index - 1], curve.breaks[index], curve.positions[index - 1],
                     curve.positions[index]) {}

    // Both halves share their point. None when the piece is too short.
    std::optional<std::pair<CurvePiece, CurvePiece>> Halves(const CurveView& curve) const;

    WKSEnvelope Extent() const { return EnvelopeOf(first.point, last.point); }
    double CosineOfTurn() const { return Dot(leaving, arriving); }
    WKSPoint Direction() const { return Unit(leaving + arriving); }
    // How far it may stray from its chord.
    double Bulge() const {
        const WKSPoint chord = last.point - first.point;
        return std::min(std::abs(Cross(chord, leaving)), std::abs(Cross(chord, arriving)));
    }
};

}  // namespace ZEPH
