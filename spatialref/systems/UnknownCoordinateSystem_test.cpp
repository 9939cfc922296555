#include "spatialref/systems/UnknownCoordinateSystem.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/com/Holders.h"
#include "platform/foundation/Persistence.h"
#include "spatialref/precision/DefaultReferences.h"
#include "spatialref/systems/TestElement.h"
#include "spatialref/systems/TestSystems.h"

namespace ZEPH {

using namespace systems_test;
using System = UnknownCoordinateSystem;

static double ResolutionOf(System& system, Ordinate axis) {
    double resolution = 0;
    if (axis == Ordinate::XY) system.GetXYResolution(VARIANT_TRUE, &resolution);
    if (axis == Ordinate::Z) system.GetZResolution(VARIANT_TRUE, &resolution);
    if (axis == Ordinate::M) system.GetMResolution(&resolution);
    return resolution;
}

TEST(UnknownCoordinateSystem, StartsWithoutPrecision) {
    const auto system = Create<System>();
    double x, y, scale, tolerance;
    TextHolder name;
    EXPECT_EQ(system->HasXYPrecision(nullptr), S_FALSE);
    EXPECT_EQ(system->GetXYOriginAndScale(&x, &y, &scale), SPATIALREF_E_NO_XY_PRECISION);
    EXPECT_TRUE(std::isnan(x) && std::isnan(y) && std::isnan(scale));
    EXPECT_EQ(system->GetXYTolerance(&tolerance), S_OK);
    EXPECT_TRUE(std::isnan(tolerance));
    EXPECT_EQ(system->GetName(name.Receive()), S_OK);
    EXPECT_EQ(name.View(), u"Unknown");
    WKSPoint point{1.23456, 7};
    EXPECT_EQ(system->SnapPoints(1, &point), S_OK);
    EXPECT_EQ(system->SnapVertices(1, &point, nullptr, nullptr), 0x202);
    EXPECT_EQ(point, (WKSPoint{1.23456, 7}));
}

TEST(UnknownCoordinateSystem, Resolutions) {
    const auto system = Create<System>();
    EXPECT_EQ(system->SetDefaultXYResolution(), S_OK);
    EXPECT_EQ(system->GetPrecision().grid.xyScale, 10000);
    EXPECT_EQ(system->GetPrecision().Tolerance(Ordinate::XY), 0.0002);

    EXPECT_EQ(system->PutXYDomain(10, 20, 20, 30), S_OK);
    EXPECT_EQ(system->PutXYResolution(VARIANT_FALSE, 0.5), S_OK);
    const Grid& grid = system->GetPrecision().grid;
    EXPECT_EQ(grid.x, 10);
    EXPECT_EQ(grid.y, 20);
    EXPECT_EQ(grid.xyScale, 2);

    EXPECT_EQ(system->PutMResolution(5), S_OK);  // no step is longer than a unit
    EXPECT_EQ(ResolutionOf(*system.Get(), Ordinate::M), 1);
    EXPECT_EQ(grid.m.origin, -100000);

    for (const double refused : {-1.0, kNoValue}) {
        EXPECT_EQ(system->PutXYResolution(VARIANT_FALSE, refused), E_INVALIDARG);
        EXPECT_EQ(system->PutMResolution(refused), E_INVALIDARG);
        EXPECT_EQ(ResolutionOf(*system.Get(), Ordinate::M), 1);
    }
}

TEST(UnknownCoordinateSystem, Tolerances) {
    const auto system = Create<System>(), other = Create<System>();
    const auto theirs = ComPtr<ISpatialReference2>(other);
    EXPECT_EQ(system->SetMinimumZTolerance(), SPATIALREF_E_NO_XY_PRECISION);
    VARIANT_BOOL equal;
    EXPECT_EQ(system->IsXYToleranceEqual(theirs.Get(), &equal), S_OK);  // neither has one
    system->PutXYTolerance(0);
    EXPECT_EQ(system->IsXYToleranceEqual(theirs.Get(), &equal), S_FALSE);

    ToleranceValidity validity;
    system->GetXYToleranceValidity(&validity);
    EXPECT_EQ(validity, ToleranceValidity::Valid);
    system->PutXYOriginAndScale(0, 0, 100);
    system->GetXYToleranceValidity(&validity);
    EXPECT_EQ(validity, ToleranceValidity::TooSmall);
    system->SetDefaultXYTolerance();  // a millimetre would be less than two steps
    EXPECT_EQ(system->GetPrecision().Tolerance(Ordinate::XY), 0.02);
}

TEST(UnknownCoordinateSystem, Comparisons) {
    const auto system = Create<System>(DefaultPrecision({0, 0, 1, 1})), other = Create<System>();
    ComPtr<IClone> copy;
    ASSERT_EQ(system->Clone(copy.Receive()), S_OK);
    EXPECT_EQ(system->IsExactlyEqual(copy.Get(), nullptr), S_OK);
    EXPECT_EQ(system->IsEqual(other.Get(), nullptr), S_OK);
    EXPECT_EQ(system->IsIdentical(copy.Get(), nullptr), S_FALSE);
    EXPECT_EQ(system->IsExactlyEqual(static_cast<IClone*>(other.Get()), nullptr), S_FALSE);
    EXPECT_EQ(other->Assign(system.Get()), S_OK);
    EXPECT_EQ(system->IsExactlyEqual(static_cast<IClone*>(other.Get()), nullptr), S_OK);
}

TEST(UnknownCoordinateSystem, Streams) {
    for (const bool highPrecision : {false, true}) {
        for (const int32_t version : {0, 1, 2, 100}) {
            SCOPED_TRACE(testing::Message() << version << highPrecision);
            const auto system = Create<System>();
            system->PutHighPrecision(ToVariantBool(highPrecision));
            system->PutXYOriginAndScale(-5, -6, 100);
            system->PutZOriginAndScale(1, 10);
            const std::string document = SavedIn(version, *system);
            const auto loaded = Create<System>();
            ASSERT_EQ(loaded->Load(DocumentOf(document).Get()), S_OK);
            const bool lost = version < 2 && highPrecision;  // old documents know low precision only
            EXPECT_EQ(loaded->GetPrecision().grid, lost ? Grid{} : system->GetPrecision().grid);
            EXPECT_TRUE(lost || loaded->GetPrecision().Tolerance(Ordinate::XY) == 0.02);

            uint64_t most = 0;
            system->GetSizeMax(&most);
            EXPECT_LE(document.size(), most);
        }
    }
}

TEST(UnknownCoordinateSystem, DamagedStreamsChangeNothing) {
    const auto system = Create<System>(DefaultPrecision({0, 0, 1, 1}));
    const std::string bytes = SavedIn(100, *system);
    const auto target = Create<System>();
    target->SetDefaultXYResolution();
    const Precision before = target->GetPrecision();
    const auto refuses = [&](std::string_view damaged) {
        EXPECT_EQ(target->Load(DocumentOf(damaged).Get()), E_FAIL);
        EXPECT_EQ(target->GetPrecision(), before);
    };
    for (size_t cut = 0; cut < bytes.size(); ++cut) refuses(bytes.substr(0, cut));
    auto damaged = bytes;
    damaged[0] = 4;  // a later version
    refuses(damaged);
    damaged = bytes;
    std::fill_n(damaged.end() - 24 - 40, 8, '\0');  // a scale of 0
    refuses(damaged);
}

TEST(UnknownCoordinateSystem, ItsTextIsItsClass) {
    const auto system = Create<System>();
    TextHolder text;
    uint32_t bytes;
    ASSERT_EQ(system->ExportText(text.Receive(), &bytes), S_OK);
    EXPECT_EQ(text.View(), u"{B286C06B-0879-11D2-AACA-00C04FA33C20}");
    EXPECT_EQ(bytes, 78u);
    EXPECT_EQ(system->ImportText(u"GEOGCS[]", &bytes), E_FAIL);
    EXPECT_EQ(system->ImportText(text.Get(), &bytes), S_OK);
    EXPECT_EQ(system->HasZPrecision(nullptr), S_OK);
}

TEST(UnknownCoordinateSystem, Xml) {
    const struct {
        XmlVersion version;
        bool highPrecision;
        size_t elements;
    } cases[] = {
        {kXmlVersion90, true, 0},      // no grid in high precision was known
        {kXmlVersion90, false, 5},     // x and y, m
        {kXmlVersionNewest, true, 8},  // two tolerances and the precision besides
    };
    for (const auto& c : cases) {
        const auto system = Create<System>(), read = Create<System>();
        system->PutHighPrecision(ToVariantBool(c.highPrecision));
        system->PutXYOriginAndScale(-5, -6, 100);
        system->PutMOriginAndScale(1, 10);
        const auto element = NewElement(c.version);
        ASSERT_EQ(system->Serialize(element.Get()), S_OK);
        EXPECT_EQ(element->children.size(), c.elements);
        ASSERT_EQ(read->Deserialize(element.Get()), S_OK);
        EXPECT_TRUE(!c.elements || read->GetPrecision() == system->GetPrecision());
    }
}

TEST(DefaultReferences, SuitTheExtent) {
    const struct {
        const char* name;
        WKSEnvelope extent;
        double scale, tolerance;
    } cases[] = {
        {"usual coordinates", {-1e6, 0, 5e6, 9e6}, 0x1p19, 0x1p-18},
        {"nothing", kEmptyEnvelope, 0x1p19, 0x1p-18},
        {"beyond the first two grids", {0, 0, 0x1p40, 1}, 0x1p11, 0x1p-10},
        {"beyond all", {0, 0, 0x1p52, 1}, 2, 2},
        {"one point beyond all", {0x1p50, 0, 0x1p50, 0}, 1, 2},
    };
    for (const auto& c : cases) {
        const Grid grid = DefaultPrecision(c.extent).grid;
        EXPECT_DOUBLE_EQ(grid.xyScale, c.scale) << c.name;
        EXPECT_EQ(grid.z.origin, grid.x) << c.name;
        EXPECT_DOUBLE_EQ(DefaultXYTolerance(c.extent), c.tolerance) << c.name;
    }
    WKSPoint point{5000000, 1234.5};  // whole numbers stay whole
    EXPECT_EQ(DefaultSpatialReference({0, 0, 1, 1})->SnapPoints(1, &point), S_OK);
    EXPECT_EQ(point, (WKSPoint{5000000, 1234.5}));
}

}  // namespace ZEPH
