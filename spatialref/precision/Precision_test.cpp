/*
 * Tests the default grids, the conversion between standard units and those of a system, and how
 * tolerances follow the grid. Feet, a minimal reference counting in feet, stands for a real
 * coordinate system, so a mixed-up unit shows as a factor of 0.3048. The tests read the stored
 * numbers through GetPrecision.
 */
#include <gtest/gtest.h>

#include "spatialref/precision/PreciseReference.h"

namespace ZEPH {

constexpr double kFoot = 0.3048, kDegree = 0.0174532925199433;  // as texts write it

TEST(Precision, DefaultGrids) {
    const PrecisionTraits degrees = AngularTraits(kDegree, 6378137);
    const PrecisionTraits metres = LinearTraits(1), feet = LinearTraits(kFoot);
    const WKSEnvelope world{-20037700, -30241100, 20037700, 30241100}, island{1000, 2000, 5000, 5000};
    // This is 2^53 - 2, the number of steps in a high-precision grid. The scale is this number
    // over the width covered: -400 to 400 degrees gives high / 800, and around zero half of it at
    // 10000 steps a unit gives the corner -450359962737.0495.
    const double high = 9007199254740990;
    const struct {
        const char* name;
        XYGrid actual, expected;
    } cases[] = {
        {"around zero", XYGridAroundZero({}, true), {-450359962737.0495, -450359962737.0495, 10000}},
        {"degrees", AngularXYGrid(degrees, true), {-400, -400, high / 800}},
        {"degrees, low precision", AngularXYGrid(degrees, false), {-400, -400, 1800000}},
        {"from the horizon's corner", LinearXYGrid(metres, world, true), {-20037700, -30241100, high / 60482200}},
        {"low precision, smaller than the horizon",
         LinearXYGrid(metres, world, false),
         {-1073741.823, -1073741.823, 1000}},
        {"low precision, larger", LinearXYGrid(metres, island, false), {900, 1900, 1000}},
        {"feet", LinearXYGrid(feet, island, false), {671.92, 1671.92, 304.8}},
    };
    // In low precision at 1000 steps a metre, a grid is about 2147483 metres wide. The world does
    // not fit, so its grid lies around zero; the island fits and starts 100 metres before its
    // corner, at 900 and 1900. In feet those 100 metres are 328.08, hence 671.92.
    for (const auto& c : cases) {
        EXPECT_DOUBLE_EQ(c.actual.x, c.expected.x) << c.name;
        EXPECT_DOUBLE_EQ(c.actual.y, c.expected.y) << c.name;
        EXPECT_DOUBLE_EQ(c.actual.scale, c.expected.scale) << c.name;
    }
}

// A system in feet, as far as precision goes.
class Feet final : public PreciseReference<Feet, ISpatialReference2> {
public:
    static constexpr ClassInfo kClass{NameUuid("Feet"), u"Feet", u"Feet"};

    using PreciseReference::SetDefaults;
    // Heights are in feet as well, so the z scales expected below carry the same factor as those
    // of x and y.
    PrecisionTraits Traits() const { return LinearTraits(kFoot, kFoot); }
    XYGrid HorizonGrid(bool high) const { return LinearXYGrid(Traits(), {0, 0, 1e6, 1e6}, high); }

    HRESULT GetName(BSTR*) override { return E_NOTIMPL; }
    HRESULT GetAlias(BSTR*) override { return E_NOTIMPL; }
    HRESULT GetAbbreviation(BSTR*) override { return E_NOTIMPL; }
    HRESULT GetRemarks(BSTR*) override { return E_NOTIMPL; }
    HRESULT GetFactoryCode(int32_t*) override { return E_NOTIMPL; }
    HRESULT GetDefinition(const void**) override { return E_NOTIMPL; }
    HRESULT GetZUnit(ILinearUnit**) override { return E_NOTIMPL; }
    HRESULT PutZUnit(ILinearUnit*) override { return E_NOTIMPL; }
    HRESULT Changed() override { return E_NOTIMPL; }
};

TEST(Precision, CountsInTheUnitsOfTheSystem) {
    const auto feet = Create<Feet>();
    // VARIANT_TRUE asks for metres. A step of 0.3048 metres is one foot, so the scale is 1; a
    // height step of five feet makes it 1 / 5 = 0.2.
    EXPECT_EQ(feet->PutXYResolution(VARIANT_TRUE, kFoot), S_OK);
    EXPECT_EQ(feet->PutZResolution(VARIANT_TRUE, 5 * kFoot), S_OK);
    // A reference to the live numbers, so the checks further down see what later calls change.
    const Precision& precision = feet->GetPrecision();
    EXPECT_DOUBLE_EQ(precision.grid.xyScale, 1);
    EXPECT_DOUBLE_EQ(precision.grid.z.scale, 0.2);
    double resolution;
    feet->GetZResolution(VARIANT_TRUE, &resolution);
    EXPECT_DOUBLE_EQ(resolution, 5 * kFoot);

    feet->PutXYOriginAndScale(0, 0, 1e6);
    feet->SetDefaultXYTolerance();
    EXPECT_DOUBLE_EQ(precision.Tolerance(Ordinate::XY), 0.001 / kFoot);
    // Two steps of this grid are 2 / 10 = 0.2 feet, more than the default tolerance of about
    // 0.0033, which is therefore raised to 0.2.
    feet->PutXYOriginAndScale(0, 0, 10);  // too coarse for this tolerance
    EXPECT_EQ(precision.Tolerance(Ordinate::XY), 0.2);
}

TEST(Precision, ANewDefinitionBringsDefaults) {
    const auto feet = Create<Feet>();
    feet->SetDefaults();
    const Precision& precision = feet->GetPrecision();
    // The default step is 0.0001 metres, which makes 10000 steps a metre and 3048 a foot. Measures
    // have no unit to convert and stay at 10000.
    EXPECT_DOUBLE_EQ(precision.grid.xyScale, 10000 * kFoot);
    EXPECT_DOUBLE_EQ(precision.grid.z.scale, 10000 * kFoot);
    EXPECT_EQ(precision.grid.m.scale, 10000);
    EXPECT_DOUBLE_EQ(precision.Tolerance(Ordinate::XY), 0.001 / kFoot);
}

TEST(Precision, ARefusedDomainBecomesTheDefaultOne) {
    const auto feet = Create<Feet>();
    // A domain without width or height gives no scale. The call still succeeds, and the grid
    // starts at the corner of HorizonGrid's horizon, which is 0.
    EXPECT_EQ(feet->PutXYDomain(5, 5, 5, 5), S_OK);
    EXPECT_EQ(feet->GetPrecision().grid.x, 0);
    EXPECT_DOUBLE_EQ(feet->GetPrecision().Tolerance(Ordinate::XY), 0.001 / kFoot);
}

TEST(Precision, SnapsAutomationArrays) {
    const auto feet = Create<Feet>();
    feet->PutXYOriginAndScale(0, 0, 1);
    feet->PutZOriginAndScale(0, 1);
    const auto array = [](std::initializer_list<double> values) {
        SAFEARRAY* made = SafeArrayCreateVector(VT_R8, 0, static_cast<uint32_t>(values.size()));
        std::ranges::copy(values, static_cast<double*>(made->data));
        return made;
    };
    // Two points with x and y in turn, (1.2, 2.2) and (3.3, 4.4). With steps of 1 the second one
    // snaps to (3, 4).
    SAFEARRAY* points = array({1.2, 2.2, 3.3, 4.4});
    SAFEARRAY* zs = array({1.2, 2.2});
    SAFEARRAY* tooFew = array({1});
    // One value cannot serve two points, so the call is refused.
    EXPECT_EQ(feet->SnapVertices(&points, &tooFew, &zs), E_INVALIDARG);
    EXPECT_EQ(feet->SnapVertices(&points, &zs, &zs), S_OK);
    EXPECT_EQ(static_cast<WKSPoint*>(points->data)[1], (WKSPoint{3, 4}));
    EXPECT_EQ(static_cast<double*>(zs->data)[1], 2);
    // The arrays still belong to the test after the calls, so it destroys each of them once.
    for (SAFEARRAY* made : {points, zs, tooFew}) EXPECT_EQ(SafeArrayDestroy(made), S_OK);
}

}  // namespace ZEPH
