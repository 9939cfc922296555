// The constructions of arcs from measures: in each, two measures give the shape, and one of four ways its position. The
// class supplies PositionBetween, PositionAbout, PositionAlong and PositionTowards.

#pragma once

#include "math/curves/CircularArcConstructions.h"
#include "zeph/Segments.h"

namespace ZEPH {

template <class Base>
class CircularArcConstructionLayer : public Base {
public:
    using Base::Base;

    // Between two points

    HRESULT ConstructFromEndsAndRadius(IPoint* from, IPoint* to, VARIANT_BOOL left, double radius,
                                       VARIANT_BOOL minor) override {
        return this->Self().PositionBetween(from, to, left, {M::Radius, radius}, minor);
    }
    HRESULT ConstructFromEndsAndAngle(IPoint* from, IPoint* to, VARIANT_BOOL left, double angle) override {
        return this->Self().PositionBetween(from, to, left, {M::Angle, angle}, VARIANT_TRUE);
    }
    HRESULT ConstructFromEndsAndLength(IPoint* from, IPoint* to, VARIANT_BOOL left, double length) override {
        return this->Self().PositionBetween(from, to, left, {M::Length, length}, VARIANT_TRUE);
    }
    HRESULT ConstructFromEndsAndTangentLength(IPoint* from, IPoint* to, VARIANT_BOOL left, double tangent) override {
        return this->Self().PositionBetween(from, to, left, {M::TangentLength, tangent}, VARIANT_TRUE);
    }

    // About a centre, from a point

    HRESULT ConstructFromCenterStartAndLength(IPoint* center, IPoint* from, VARIANT_BOOL left, double length) override {
        return this->Self().PositionAbout(center, from, left, {M::Length, length}, VARIANT_TRUE);
    }
    HRESULT ConstructFromCenterStartAndChord(IPoint* center, IPoint* from, VARIANT_BOOL left, double chord) override {
        return this->Self().PositionAbout(center, from, left, {M::Chord, chord}, VARIANT_TRUE);
    }
    HRESULT ConstructFromCenterStartAndTangentLength(IPoint* center, IPoint* from, VARIANT_BOOL left,
                                                     double tangent) override {
        return this->Self().PositionAbout(center, from, left, {M::TangentLength, tangent}, VARIANT_TRUE);
    }
    HRESULT ConstructFromCenterStartChordMinor(IPoint* center, IPoint* from, VARIANT_BOOL left, double chord,
                                               VARIANT_BOOL minor) override {
        return this->Self().PositionAbout(center, from, left, {M::Chord, chord}, minor);
    }

    // Along the tangent at an end of a segment

    HRESULT ConstructTangentRadiusLength(ISegment* s, VARIANT_BOOL atFrom, VARIANT_BOOL left, double radius,
                                         double length) override {
        return this->Self().PositionAlong(s, atFrom, left, {M::Radius, radius}, {M::Length, length}, VARIANT_TRUE);
    }
    HRESULT ConstructTangentRadiusChord(ISegment* s, VARIANT_BOOL atFrom, VARIANT_BOOL left, double radius,
                                        double chord) override {
        return this->Self().PositionAlong(s, atFrom, left, {M::Radius, radius}, {M::Chord, chord}, VARIANT_TRUE);
    }
    HRESULT ConstructTangentRadiusChordMinor(ISegment* s, VARIANT_BOOL atFrom, VARIANT_BOOL left, double radius,
                                             double chord, VARIANT_BOOL minor) override {
        return this->Self().PositionAlong(s, atFrom, left, {M::Radius, radius}, {M::Chord, chord}, minor);
    }
    HRESULT ConstructTangentRadiusTangentLength(ISegment* s, VARIANT_BOOL atFrom, VARIANT_BOOL left, double radius,
                                                double tangent) override {
        return this->Self().PositionAlong(s, atFrom, left, {M::Radius, radius}, {M::TangentLength, tangent},
                                          VARIANT_TRUE);
    }
    HRESULT ConstructTangentRadiusAngle(ISegment* s, VARIANT_BOOL atFrom, VARIANT_BOOL left, double radius,
                                        double angle) override {
        return this->Self().PositionAlong(s, atFrom, left, {M::Radius, radius}, {M::Angle, angle}, VARIANT_TRUE);
    }
    HRESULT ConstructTangentAngleLength(ISegment* s, VARIANT_BOOL atFrom, VARIANT_BOOL left, double angle,
                                        double length) override {
        return this->Self().PositionAlong(s, atFrom, left, {M::Angle, angle}, {M::Length, length}, VARIANT_TRUE);
    }
    HRESULT ConstructTangentAngleChord(ISegment* s, VARIANT_BOOL atFrom, VARIANT_BOOL left, double angle,
                                       double chord) override {
        return this->Self().PositionAlong(s, atFrom, left, {M::Angle, angle}, {M::Chord, chord}, VARIANT_TRUE);
    }
    HRESULT ConstructTangentAngleTangentLength(ISegment* s, VARIANT_BOOL atFrom, VARIANT_BOOL left, double angle,
                                               double tangent) override {
        return this->Self().PositionAlong(s, atFrom, left, {M::Angle, angle}, {M::TangentLength, tangent},
                                          VARIANT_TRUE);
    }
    HRESULT ConstructTangentChordLength(ISegment* s, VARIANT_BOOL atFrom, VARIANT_BOOL left, double chord,
                                        double length) override {
        return this->Self().PositionAlong(s, atFrom, left, {M::Length, length}, {M::Chord, chord}, VARIANT_TRUE);
    }
    HRESULT ConstructTangentChordTangentLength(ISegment* s, VARIANT_BOOL atFrom, VARIANT_BOOL left, double chord,
                                               double tangent) override {
        return this->Self().PositionAlong(s, atFrom, left, {M::Chord, chord}, {M::TangentLength, tangent},
                                          VARIANT_TRUE);
    }
    HRESULT ConstructTangentLengthTangentLength(ISegment* s, VARIANT_BOOL atFrom, VARIANT_BOOL left, double length,
                                                double tangent) override {
        return this->Self().PositionAlong(s, atFrom, left, {M::Length, length}, {M::TangentLength, tangent},
                                          VARIANT_TRUE);
    }

    // From a point, with the end in a direction

    HRESULT ConstructChordDirectionRadiusAngle(IPoint* from, double way, VARIANT_BOOL left, double radius,
                                               double angle) override {
        return this->Self().PositionTowards(from, way, left, {M::Radius, radius}, {M::Angle, angle}, VARIANT_TRUE);
    }
    HRESULT ConstructChordDirectionRadiusLength(IPoint* from, double way, VARIANT_BOOL left, double radius,
                                                double length) override {
        return this->Self().PositionTowards(from, way, left, {M::Radius, radius}, {M::Length, length}, VARIANT_TRUE);
    }
    HRESULT ConstructChordDirectionRadiusChord(IPoint* from, double way, VARIANT_BOOL left, double radius, double chord,
                                               VARIANT_BOOL minor) override {
        return this->Self().PositionTowards(from, way, left, {M::Radius, radius}, {M::Chord, chord}, minor);
    }
    HRESULT ConstructChordDirectionRadiusTangentLength(IPoint* from, double way, VARIANT_BOOL left, double radius,
                                                       double tangent) override {
        return this->Self().PositionTowards(from, way, left, {M::Radius, radius}, {M::TangentLength, tangent},
                                            VARIANT_TRUE);
    }
    HRESULT ConstructChordDirectionAngleLength(IPoint* from, double way, VARIANT_BOOL left, double angle,
                                               double length) override {
        return this->Self().PositionTowards(from, way, left, {M::Angle, angle}, {M::Length, length}, VARIANT_TRUE);
    }
    HRESULT ConstructChordDirectionAngleChord(IPoint* from, double way, VARIANT_BOOL left, double angle,
                                              double chord) override {
        return this->Self().PositionTowards(from, way, left, {M::Angle, angle}, {M::Chord, chord}, VARIANT_TRUE);
    }
    HRESULT ConstructChordDirectionAngleTangentLength(IPoint* from, double way, VARIANT_BOOL left, double angle,
                                                      double tangent) override {
        return this->Self().PositionTowards(from, way, left, {M::Angle, angle}, {M::TangentLength, tangent},
                                            VARIANT_TRUE);
    }
    HRESULT ConstructChordDirectionChordLength(IPoint* from, double way, VARIANT_BOOL left, double chord,
                                               double length) override {
        return this->Self().PositionTowards(from, way, left, {M::Length, length}, {M::Chord, chord}, VARIANT_TRUE);
    }
    HRESULT ConstructChordDirectionChordTangentLength(IPoint* from, double way, VARIANT_BOOL left, double chord,
                                                      double tangent) override {
        return this->Self().PositionTowards(from, way, left, {M::Chord, chord}, {M::TangentLength, tangent},
                                            VARIANT_TRUE);
    }
    HRESULT ConstructChordDirectionLengthTangentLength(IPoint* from, double way, VARIANT_BOOL left, double length,
                                                       double tangent) override {
        return this->Self().PositionTowards(from, way, left, {M::Length, length}, {M::TangentLength, tangent},
                                            VARIANT_TRUE);
    }

private:
    using M = CurveMeasure;
};

}  // namespace ZEPH
