#include "transform/Vector3D.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "platform/com/Holders.h"

namespace ZEPH {

using std::numbers::pi;

TEST(Vector3D, PolarView) {
    const struct { WKSPointZ vector; double azimuth, inclination; HRESULT azimuthResult, inclinationResult; } cases[] = {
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
        EXPECT_DOUBLE_EQ(azimuth, c.azimuth);
        EXPECT_DOUBLE_EQ(inclination, c.inclination);
    }
}

TEST(Vector3D, ChangesThatKeepTheLength) {
    const auto up = Create<Vector3D>(WKSPointZ{0, 0, 5});
    EXPECT_EQ(up->PutInclination(pi / 4), S_OK);
    double x, y, z;
    up->QueryComponents(&x, &y, &z);
    EXPECT_EQ(x, 0);
    EXPECT_NEAR(y, 5 / std::numbers::sqrt2, 1e-15);
    EXPECT_NEAR(z, 5 / std::numbers::sqrt2, 1e-15);

    const auto east = Create<Vector3D>(WKSPointZ{1, 0, 0});
    EXPECT_EQ(east->Rotate(pi / 2, Create<Vector3D>(WKSPointZ{0, 0, 3}).Get()), S_OK);
    east->QueryComponents(&x, &y, &z);
    EXPECT_NEAR(x, 0, 1e-16);
    EXPECT_NEAR(y, 1, 1e-16);
}

TEST(Vector3D, AFailureTellsWhatIsWrongAndWhere) {
    const auto zero = Create<Vector3D>(WKSPointZ{0, 0, 0});
    EXPECT_EQ(zero->Rotate(1, zero.Get()), GEOMETRY_E_DEGENERATE);

    ComPtr<IErrorInfo> error;
    ASSERT_EQ(GetErrorInfo(0, error.Receive()), S_OK);
    TextHolder source, description;
    error->GetSource(source.Receive());
    error->GetDescription(description.Receive());
    EXPECT_EQ(source.View(), u"\"zeph.Vector3D\"");
    EXPECT_EQ(description.View(), u"The operation could not be performed because the object was geometrically degenerate.");
}

}  // namespace ZEPH
