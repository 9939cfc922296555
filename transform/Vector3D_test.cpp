/*
 * Tests the vector mostly through tables of cases, with calls made on the interfaces as well as on
 * the class. Return codes are checked as closely as numbers, because S_FALSE, the undefined codes
 * and the failures tell apart an unchanged vector, a missing direction and an empty operand.
 * Components are compared exactly where the order of the arithmetic guarantees it, and within a
 * tolerance after sines and cosines. The last test follows a failure into the error information of
 * the thread.
 */
#include "transform/Vector3D.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "platform/com/Holders.h"

namespace ZEPH {

using std::numbers::pi;

static ComPtr<Vector3D> VectorOf(double x, double y, double z) { return Create<Vector3D>(WKSPointZ{x, y, z}); }

// Starts from whatever QueryComponents writes, so it serves for results that are known by
// interface alone.
static WKSPointZ ComponentsOf(IVector3D& vector) {
    WKSPointZ v;
    vector.QueryComponents(&v.x, &v.y, &v.z);
    return v;
}

TEST(Vector3D, Arithmetic) {
    const struct {
        // Pointers to the interface methods let one loop run the creating and the overwriting form
        // of an operation against the same result.
        HRESULT (IVector3D::*give)(IVector*, IVector3D**);
        HRESULT (IVector3D::*construct)(IVector*, IVector*);
        WKSPointZ result;
    } cases[] = {
        {&IVector3D::Add, &IVector3D::ConstructSum, {5, 7, 10}},
        {&IVector3D::Subtract, &IVector3D::ConstructDifference, {-3, -3, -4}},
        {&IVector3D::CrossProduct, &IVector3D::ConstructCrossProduct, {-1, 5, -3}},
    };
    for (const auto& c : cases) {
        // Made anew for each case, since the construct call at the end overwrites b.
        const ComPtr<IVector3D> a = VectorOf(1, 2, 3), b = VectorOf(4, 5, 7), empty = Create<Vector3D>();
        ComPtr<IVector3D> result;
        // An empty operand must fail on either side: here Operand finds it, in the next line the
        // vector's own check does.
        EXPECT_EQ((*a.*c.give)(empty.Get(), result.Receive()), GEOMETRY_E_EMPTY);
        EXPECT_EQ((*empty.*c.give)(a.Get(), result.Receive()), GEOMETRY_E_EMPTY);
        ASSERT_EQ((*a.*c.give)(b.Get(), result.Receive()), S_OK);
        EXPECT_EQ(ComponentsOf(*result), c.result);
        // Here b is both target and second operand. For the sum, (1, 2, 3) and (4, 5, 7) must give
        // (5, 7, 10), which fails if b is written before it is read.
        EXPECT_EQ((*b.*c.construct)(a.Get(), b.Get()), S_OK);  // its own operand
        EXPECT_EQ(ComponentsOf(*b), c.result);
    }
}

TEST(Vector3D, Magnitude) {
    const struct {
        WKSPointZ vector;
        double magnitude;
        HRESULT result;
        WKSPointZ changed;
    } cases[] = {
        {{3, 4, 0}, 1, S_OK, {0.6, 0.8, 0}},
        {{3, 4, 0}, -10, S_OK, {-6, -8, 0}},
        {{3, 4, 0}, 0, S_OK, {0, 0, 0}},
        {{0, 0, 0}, 5, S_FALSE, {0, 0, 0}},
    };
    for (const auto& c : cases) {
        const auto vector = Create<Vector3D>(c.vector);
        EXPECT_EQ(vector->PutMagnitude(c.magnitude), c.result);
        // Compared exactly: 3 * 1 / 5 is 0.6, while 3 * (1 / 5) would be off in the last digit.
        // The last case checks that S_FALSE leaves the vector alone.
        EXPECT_EQ(ComponentsOf(*vector), c.changed) << c.magnitude;
    }
}

TEST(Vector3D, IsEmptyWithoutX) {
    const auto vector = VectorOf(1, 2, 3);
    double value = 0;
    VARIANT_BOOL equal;
    // The same index 3 is an error here and S_OK two lines below, because an empty vector is
    // recognised before the index is judged.
    EXPECT_EQ(vector->GetComponent(3, &value), E_INVALIDARG);
    vector->SetEmpty();
    EXPECT_EQ(vector->GetComponent(3, &value), S_OK);
    EXPECT_EQ(vector->GetMagnitude(&value), GEOMETRY_E_EMPTY);
    // Both have NaN in x, which plain comparison would call different. The answer is read from the
    // return code, S_OK for equal and S_FALSE for not.
    EXPECT_EQ(vector->IsEqual(Create<Vector3D>().Get(), &equal), S_OK);
    vector->PutX(4);
    // SetEmpty has left 2 and 3 in place, so a new x is enough to bring the whole vector back.
    EXPECT_EQ(vector->IsEqual(VectorOf(4, 2, 3).Get(), &equal), S_OK);
    EXPECT_EQ(vector->IsEqual(VectorOf(4, 2, 3.0000001).Get(), &equal), S_FALSE);
}

TEST(Vector3D, PolarView) {
    struct Case {
        WKSPointZ vector;
        double azimuth, inclination;
        HRESULT azimuthResult, inclinationResult;
    };
    // For the steep vector the sine is 1 - 5e-19, which a double rounds to 1, so an arcsine would
    // give exactly pi / 2. The first vector lies so little west of north that adding a full turn
    // rounds to 2 * pi; 0 is expected.
    const Case cases[] = {
        {{-2e-16, 1, 0}, 0, 0, S_OK, S_OK},            // not a full turn
        {{0, 1e-9, 1}, 0, pi / 2 - 1e-9, S_OK, S_OK},  // not upright
        {{1, 0, 0}, pi / 2, 0, S_OK, S_OK},
        {{0, -1, 0}, pi, 0, S_OK, S_OK},
        {{-1, 0, 0}, 3 * pi / 2, 0, S_OK, S_OK},
        {{0, 0, -2}, 0, -pi / 2, GEOMETRY_S_UNDEFINED, S_OK},
        {{0, 0, 0}, 0, 0, GEOMETRY_S_UNDEFINED, GEOMETRY_S_UNDEFINED},
    };
    for (const auto& c : cases) {
        const auto vector = Create<Vector3D>(c.vector);
        double azimuth, inclination;
        EXPECT_EQ(vector->GetAzimuth(&azimuth), c.azimuthResult);
        EXPECT_EQ(vector->GetInclination(&inclination), c.inclinationResult);
        // Checked in the undefined cases too: the getters must write 0 even when there is no
        // direction.
        EXPECT_DOUBLE_EQ(azimuth, c.azimuth);
        EXPECT_DOUBLE_EQ(inclination, c.inclination);
    }
}

TEST(Vector3D, ChangesThatKeepTheLength) {
    const auto up = Create<Vector3D>(WKSPointZ{0, 0, 5});
    // An upright vector has no azimuth to keep and leans north, so x stays exactly 0 and the
    // length of 5 is shared equally by y and z, about 3.54 each.
    EXPECT_EQ(up->PutInclination(pi / 4), S_OK);
    double x, y, z;
    up->QueryComponents(&x, &y, &z);
    EXPECT_EQ(x, 0);
    EXPECT_NEAR(y, 5 / std::numbers::sqrt2, 1e-15);
    EXPECT_NEAR(z, 5 / std::numbers::sqrt2, 1e-15);

    const auto east = Create<Vector3D>(WKSPointZ{1, 0, 0});
    // The axis has length 3, which must not stretch the result. The tolerance of 1e-16 leaves room
    // for the cosine of the rounded pi / 2, about 6e-17.
    EXPECT_EQ(east->Rotate(pi / 2, Create<Vector3D>(WKSPointZ{0, 0, 3}).Get()), S_OK);
    east->QueryComponents(&x, &y, &z);
    EXPECT_NEAR(x, 0, 1e-16);
    EXPECT_NEAR(y, 1, 1e-16);
}

TEST(Vector3D, AFailureTellsWhatIsWrongAndWhere) {
    const auto zero = Create<Vector3D>(WKSPointZ{0, 0, 0});
    // The vector serves as its own axis. Being zero and not empty, it passes the checks for
    // emptiness and is refused for its length.
    EXPECT_EQ(zero->Rotate(1, zero.Get()), GEOMETRY_E_DEGENERATE);

    ComPtr<IErrorInfo> error;
    // Fetching takes the error object away from the thread, so it can be read once. It is asserted
    // because the lines below use the pointer.
    ASSERT_EQ(GetErrorInfo(0, error.Receive()), S_OK);
    TextHolder source, description;
    error->GetSource(source.Receive());
    error->GetDescription(description.Receive());
    // The source is the last text of kClass, with its quotation marks.
    EXPECT_EQ(source.View(), u"\"zeph.Vector3D\"");
    EXPECT_EQ(description.View(),
              u"The operation could not be performed because the object was geometrically degenerate.");
}

}  // namespace ZEPH
