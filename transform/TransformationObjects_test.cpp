/*
 * Checks the transformation classes and Sphere through their methods: order of steps, inverses,
 * fits, arrays, and the refusal of unusable input. Several tests also look at the state after a
 * refusal, because a failed call must leave the earlier mapping in force. Mapped serves the planar
 * tests as a probe that sends one point through a transformation.
 */
#include <gtest/gtest.h>

#include <numbers>
#include <vector>

#include "geometry/points/Envelope.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "transform/AffineTransformation2D.h"
#include "transform/AffineTransformation3D.h"
#include "transform/ProjectiveTransformation2D.h"
#include "geometry/primitives/Sphere.h"
#include "transform/Vector3D.h"

namespace ZEPH {

using std::numbers::pi;

static WKSPoint Mapped(ITransformation& transformation, WKSPoint p,
                       TransformDirection direction = TransformDirection::Forward) {
    // x and y are read as two numbers in a row, and the same memory takes the result. Where a call
    // writes nothing, the point comes back as it was.
    EXPECT_EQ(transformation.TransformCoordinates(direction, 1, &p.x, &p.x), S_OK);
    return p;
}

// Scaling (1, 1) first gives (2, 3), and the move then (12, 3); moving first gives (11, 1), then
// (22, 3). The way back tests the inverse of the same composed mapping.
TEST(AffineTransformation2D, StepsApplyInTheirOrder) {
    // clang-format off
    const struct { const char* name; void (*compose)(AffineTransformation2D&); WKSPoint from, to; } cases[] = {
        {"scale, then move", [](auto& t) { t.Scale(2, 3); t.Move(10, 0); }, {1, 1}, {12, 3}},
        {"move, then scale", [](auto& t) { t.Move(10, 0); t.Scale(2, 3); }, {1, 1}, {22, 3}},
        {"rotate", [](auto& t) { t.Rotate(pi / 2); }, {1, 0}, {0, 1}},
        {"the other first", [](auto& t) {
             const auto other = Create<AffineTransformation2D>();
             other->Scale(2, 2);
             t.Move(1, 0);
             // Scaling first takes (1, 1) to (2, 2), and the move to (3, 2); scaling after the
             // move would give (4, 2).
             t.PreMultiply(other.Get());
         }, {1, 1}, {3, 2}},
        {"upside down, above the target", [](auto& t) {
             const auto from = Create<Envelope>(WKSEnvelope{0, 0, 10, 10});
             const auto to = Create<Envelope>(WKSEnvelope{100, 200, 300, 300});
             t.DefineFromEnvelopesEx(from.Get(), to.Get(), nullptr, VARIANT_FALSE, VARIANT_FALSE, VARIANT_TRUE);
         }, {0, 0}, {100, 500}},
    };
    // clang-format on
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto transformation = Create<AffineTransformation2D>();
        c.compose(*transformation);
        const WKSPoint there = Mapped(*transformation, c.from);
        EXPECT_NEAR(there.x, c.to.x, 1e-13);
        EXPECT_NEAR(there.y, c.to.y, 1e-13);
        const WKSPoint back = Mapped(*transformation, there, TransformDirection::Reverse);
        EXPECT_NEAR(back.x, c.from.x, 1e-13);
        EXPECT_NEAR(back.y, c.from.y, 1e-13);
    }
}

// A mapping to nowhere would empty every geometry that it is put to.
TEST(AffineTransformation2D, RefusesWhatIsNoMapping) {
    const double coefficients[] = {1, 0, INFINITY, 0, 1, 0};
    // The source has no height, so no finite scale can fill the target's height of 1.
    const auto line = Create<Envelope>(WKSEnvelope{0, 5, 10, 5}), target = Create<Envelope>(WKSEnvelope{0, 0, 1, 1});
    const auto transformation = Create<AffineTransformation2D>();
    // A good step first, so that the last line can show that the refused calls left it alone: (1,
    // 1) still goes to (2, 1).
    transformation->Move(1, 0);
    EXPECT_EQ(transformation->Move(NAN, 0), E_INVALIDARG);
    EXPECT_EQ(transformation->Rotate(INFINITY), E_INVALIDARG);
    EXPECT_EQ(transformation->PutCoefficients(TransformDirection::Forward, coefficients), E_INVALIDARG);
    EXPECT_EQ(transformation->DefineFromEnvelopes(line.Get(), target.Get()), GEOMETRY_E_DEGENERATE);
    EXPECT_EQ(Mapped(*transformation, {1, 1}), (WKSPoint{2, 1}));
}

// The scales needed are 2 across and 5 up. A uniform scale takes the smaller, 2, and the target's
// height of 50 then shows 50 / 2 = 25 of the source; with separate scales the source itself fills
// the target.
TEST(AffineTransformation2D, TellsWhatFillsTheTarget) {
    const auto from = Create<Envelope>(WKSEnvelope{0, 0, 10, 10}), to = Create<Envelope>(WKSEnvelope{0, 0, 20, 50});
    const auto filling = Create<Envelope>();
    for (const bool uniform : {false, true}) {
        Create<AffineTransformation2D>()->DefineFromEnvelopesEx(from.Get(), to.Get(), filling.Get(), VARIANT_FALSE,
                                                                ToVariantBool(uniform), VARIANT_FALSE);
        EXPECT_EQ(filling->Rectangle(), (WKSEnvelope{0, 0, 10, uniform ? 25. : 10.}));
    }
}

TEST(AffineTransformation2D, WithoutAnInverseNothingIsWritten) {
    const auto flat = Create<AffineTransformation2D>();
    // Every x becomes 0, so there is no way back. S_FALSE is a success code: a caller must look
    // for it to learn that nothing was written.
    flat->Scale(0, 1);
    double xy[2] = {7, 8};
    EXPECT_EQ(flat->TransformCoordinates(TransformDirection::Reverse, 1, xy, xy), S_FALSE);
    EXPECT_EQ(xy[0], 7);
}

TEST(AffineTransformation2D, AFitKeepsItsErrorsAndAFailedOneTheOldMapping) {
    const auto transformation = Create<AffineTransformation2D>();
    // The first three pairs fit x' = 2x + 10 and y' = 3y + 20 exactly; the fourth would then land
    // at (12, 23), 0.1 below its target.
    const WKSPoint from[] = {{0, 0}, {1, 0}, {0, 1}, {1, 1}}, to[] = {{10, 20}, {12, 20}, {10, 23}, {12, 23.1}};
    ASSERT_EQ(transformation->FitAffineFromWKSPoints(4, from, to), S_OK);
    double inverse, forward;
    EXPECT_EQ(transformation->GetControlPointErrors(3, &inverse, &forward), S_OK);
    EXPECT_NEAR(forward, 0.025, 1e-12);  // each of the four takes a quarter of the misfit
    EXPECT_EQ(transformation->GetControlPointErrors(4, &inverse, &forward), E_INVALIDARG);

    const WKSPoint before = Mapped(*transformation, {5, 5});
    // Points on one line leave the mapping across that line undetermined.
    const WKSPoint line[] = {{0, 0}, {1, 1}, {2, 2}};
    EXPECT_EQ(transformation->FitAffineFromWKSPoints(3, line, to), GEOMETRY_E_DEGENERATE);
    // An affine mapping has six coefficients and a pair gives two equations, so three pairs are
    // the least.
    EXPECT_EQ(transformation->FitAffineFromWKSPoints(2, from, to), GEOMETRY_E_TOO_FEW_CONTROL_POINTS);
    EXPECT_EQ(Mapped(*transformation, {5, 5}), before);

    ComPtr<IClone> copy;
    VARIANT_BOOL equal;
    transformation->Clone(copy.Receive());
    EXPECT_EQ(transformation->IsEqual(copy.Get(), &equal), S_OK);
}

TEST(AffineTransformation2D, ArraysMayHoldAnyPointObjects) {
    const auto transformation = Create<AffineTransformation2D>();
    // The segment doubles in length and turns by 90 degrees: x' = 5 - 2y, y' = 5 + 2x, which takes
    // (1, 1) to (3, 7).
    const WKSPoint from[] = {{0, 0}, {1, 0}}, to[] = {{5, 5}, {5, 7}};
    SAFEARRAY* arrays[2];
    for (int side = 0; side < 2; ++side) {
        arrays[side] = SafeArrayCreateVector(VT_UNKNOWN, 0, 2);
        for (int i = 0; i < 2; ++i) {
            IClone* const point = Create<Point>((side ? to : from)[i]).Detach();
            // Stored as IClone, so the element has to be queried for its IPoint. Detach hands the
            // reference over to the array, which releases it when destroyed.
            static_cast<IUnknown**>(arrays[side]->data)[i] = point;
        }
    }
    EXPECT_EQ(transformation->FitSimilarityFromPoints(&arrays[0], &arrays[1]), S_OK);
    const WKSPoint mapped = Mapped(*transformation, {1, 1});
    EXPECT_NEAR(mapped.x, 3, 1e-12);
    EXPECT_NEAR(mapped.y, 7, 1e-12);
    for (SAFEARRAY* array : arrays) SafeArrayDestroy(array);
}

TEST(AffineTransformation2D, InAnotherReferenceItTurnsAboutTheSamePosition) {
    ComPtr<ISpatialReference> zone32, zone33;
    SpatialReferenceEnvironment::OfThread().CreateSpatialReference(32632, zone32.Receive());
    SpatialReferenceEnvironment::OfThread().CreateSpatialReference(32633, zone33.Receive());
    const auto turn = Create<AffineTransformation2D>();
    for (const double angle : {0.0, pi / 3}) {
        const auto pivot = Create<Point>(WKSPoint{700000, 5600000}, zone32.Get());
        turn->Reset();
        turn->PutSpatialReference(zone32.Get());
        // Moving the pivot to the origin, turning, scaling and moving back leaves the pivot fixed.
        // After the projection, its projected position must be fixed in the same way.
        turn->Move(-700000, -5600000);
        turn->Rotate(angle);
        turn->Scale(2, 2);
        turn->Move(700000, 5600000);
        EXPECT_EQ(turn->Project(zone33.Get()), S_OK);
        pivot->Project(zone33.Get());
        EXPECT_LT(Distance(Mapped(*turn, pivot->Position()), pivot->Position()), 1e-6);
        double scale = 0;
        EXPECT_EQ(turn->GetXScale(&scale), S_OK);
        EXPECT_NEAR(scale, 2, 1e-12);
    }
    // Stretching y alone makes the scales differ, and projecting such a mapping is refused.
    turn->Scale(1, 2);
    EXPECT_EQ(turn->Project(zone32.Get()), E_FAIL);
}

TEST(AffineTransformation3D, ArraysOfNumbersHoldTriples) {
    const auto transformation = Create<AffineTransformation3D>();
    transformation->Scale3D(2, 2, 2);
    // Seven numbers are two triples and one left over, which stays as it was.
    SAFEARRAY* numbers = SafeArrayCreateVector(VT_R8, 0, 7);
    SAFEARRAY* integers = SafeArrayCreateVector(VT_I4, 0, 7);
    const std::span values(static_cast<double*>(numbers->data), 7);
    std::ranges::fill(values, -1.25);
    EXPECT_EQ(transformation->TransformToDevicePoints(TransformDirection::Forward, &numbers, &integers), S_OK);
    // -1.25 doubled is -2.5, and std::round takes halves away from zero.
    EXPECT_EQ(static_cast<int32_t*>(integers->data)[5], -3);
    // Doubles are refused where device integers go, and integers where coordinates are read.
    EXPECT_EQ(transformation->TransformToDevicePoints(TransformDirection::Forward, &numbers, &numbers), E_INVALIDARG);
    EXPECT_EQ(transformation->TransformCoordinates(TransformDirection::Forward, &integers, &numbers), E_INVALIDARG);
    EXPECT_EQ(transformation->TransformCoordinates(TransformDirection::Forward, &numbers, &numbers), S_OK);
    EXPECT_TRUE(values[5] == -2.5 && values[6] == -1.25);
    SafeArrayDestroy(numbers);
    SafeArrayDestroy(integers);
}

TEST(AffineTransformation3D, TurnsByTheRightHand) {
    const auto transformation = Create<AffineTransformation3D>();
    // The axis is 5 long, yet its direction alone may count; a vector of length 0 has none.
    EXPECT_EQ(transformation->RotateAroundAxis(pi / 2, Create<Vector3D>(WKSPointZ{0, 0, 5}).Get()), S_OK);
    EXPECT_EQ(transformation->RotateAroundAxis(1, Create<Vector3D>(WKSPointZ{0, 0, 0}).Get()), E_INVALIDARG);
    WKSPointZ p{1, 0, 0};
    transformation->TransformPoints(1, &p, &p);
    EXPECT_NEAR(p.x, 0, 1e-15);
    EXPECT_NEAR(p.y, 1, 1e-15);
}

TEST(ProjectiveTransformation2D, TheHorizonMapsToNothing) {
    const auto transformation = Create<ProjectiveTransformation2D>();
    const double coefficients[] = {1, 0, 0, 0, 1, 0, 0.001, 0};
    transformation->PutCoefficients(TransformDirection::Forward, coefficients);
    // The divisor 0.001x + 1 is 0 at x = -1000, so there is no image; the call still succeeds,
    // with an empty point.
    EXPECT_TRUE(IsEmpty(Mapped(*transformation, {-1000, 5})));
    EXPECT_EQ(Mapped(*transformation, {0, 0}), (WKSPoint{0, 0}));
}

TEST(Sphere, WhatCannotBeEmptiesIt) {
    const auto sphere = Create<Sphere>();
    double radius;
    VARIANT_BOOL empty;
    EXPECT_EQ(sphere->PutRadius(2), S_OK);
    EXPECT_EQ(sphere->PutRadius(-1), GEOMETRY_S_UNSUITABLE_RADIUS);
    EXPECT_EQ(sphere->IsEmpty(&empty), S_OK);
    const auto center = Create<Point>(WKSPoint{1, 2});
    EXPECT_EQ(sphere->PutCenter(center.Get()), S_FALSE);  // no height
    center->PutZ(3);
    EXPECT_EQ(sphere->PutCenter(center.Get()), S_OK);
    EXPECT_EQ(sphere->GetRadius(&radius), S_OK);
    // The sphere was empty when the centre arrived, so the radius starts again at 0 and not at the
    // earlier 2.
    EXPECT_EQ(radius, 0);
}

}  // namespace ZEPH
