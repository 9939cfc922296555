/*
 * Tests where a scope finds its tolerances, how scopes nest, and that the thread is left as it
 * was. Shape stands in for geometries when only a reference and an extent matter; real envelopes
 * serve where ranges of heights and measures do. A scope made inside an expectation ends with that
 * statement, so the next one starts with nothing in force.
 */
#include "spatialref/precision/ToleranceScopes.h"

#include <gtest/gtest.h>

#include <cmath>

#include "geometry/points/Envelope.h"
#include "platform/com/PlainObject.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/UnknownCoordinateSystem.h"

namespace ZEPH {

// As little of a geometry as tolerances ask for.
struct Shape final : PlainObject<Shape, IGeometry3> {
    ComPtr<ISpatialReference> reference;
    WKSEnvelope extent = kEmptyEnvelope;

    // The copy adds a count for the caller to release, so the shape keeps its own.
    HRESULT GetSpatialReference(ISpatialReference** out) override {
        *out = ComPtr<ISpatialReference>(reference).Detach();
        return S_OK;
    }
    HRESULT QueryWKSEnvelope(WKSEnvelope* out) override {
        *out = extent;
        return S_OK;
    }

    HRESULT GeometryType(GeometryTypeCode*) override { return E_NOTIMPL; }
    HRESULT Dimension(GeometryDimension*) override { return E_NOTIMPL; }
    HRESULT PutSpatialReference(ISpatialReference*) override { return E_NOTIMPL; }
    HRESULT IsEmpty(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SetEmpty() override { return E_NOTIMPL; }
    HRESULT QueryEnvelope(IEnvelope*) override { return E_NOTIMPL; }
    // With this failing, a Shape has no ranges of heights or measures to derive a tolerance from.
    HRESULT GetEnvelope(IEnvelope**) override { return E_NOTIMPL; }
    HRESULT Project(ISpatialReference*) override { return E_NOTIMPL; }
    HRESULT SnapToSpatialReference() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitude() override { return E_NOTIMPL; }
    HRESULT NormalizeLongitudeFrom(double) override { return E_NOTIMPL; }
    HRESULT ProjectWithTransformation(ISpatialReference*, TransformDirection, IUnknown*, VARIANT_BOOL, double,
                                      double) override {
        return E_NOTIMPL;
    }
    HRESULT GetChangedFlag(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT PutChangedFlag(VARIANT_BOOL) override { return E_NOTIMPL; }
};

// The two shapes are opposites: `with` has a reference and an empty extent, `without` has an
// extent 2^40 wide and no reference. Whichever source a scope used can thus be told from its
// number.
struct ToleranceScopes : testing::Test {
    ComPtr<UnknownCoordinateSystem> system = Create<UnknownCoordinateSystem>();
    ComPtr<Shape> with = ComPtr<Shape>::Adopt(new Shape), without = ComPtr<Shape>::Adopt(new Shape);

    ToleranceScopes() {
        system->PutXYTolerance(0.001);
        system->PutZTolerance(0.5);
        with->reference = static_cast<ISpatialReference2*>(system.Get());
        without->extent = {0, 0, 0x1p40, 1};
    }
};

TEST_F(ToleranceScopes, TakeWhatTheOperandsSay) {
    const double suitable = 0x1p-10;  // two steps of the grid that covers the extent
    EXPECT_EQ(ToleranceScope(with.Get()).xy, 0.001);
    EXPECT_NEAR(ToleranceScope(without.Get()).xy, suitable, 1e-15);
    // One reference is enough, and it makes no difference which operand brings it.
    EXPECT_EQ(ToleranceScope(without.Get(), with.Get()).xy, 0.001);
    EXPECT_EQ(ToleranceScope(with.Get(), without.Get()).xy, 0.001);
    EXPECT_EQ(ToleranceScope(with->reference.Get(), 5).xy, 0.001);
    // The reference is null here, so the given size decides: 2147483645 over the low range is 1.
    EXPECT_EQ(ToleranceScope(without->reference.Get(), 2147483645).xy, 1);
    // A reference whose tolerance is not set must lead to the same fallback as no reference at
    // all.
    system->PutXYTolerance(kNoValue);
    EXPECT_EQ(ToleranceScope(with->reference.Get(), 2147483645).xy, 1);
    EXPECT_FALSE(CurrentTolerances().xyInForce);
}

TEST_F(ToleranceScopes, Nest) {
    const ToleranceScope outer(with.Get());
    {
        // Keeps the outer 0.001, so its own 0.25 has no effect.
        const ToleranceScope kept(0.25);
        EXPECT_EQ(kept.xy, 0.001);
        const ToleranceScope replaced(0.25, Enclosing::Replace);
        EXPECT_EQ(CurrentTolerances().xy, 0.25);
    }
    // The replacing scope ended first and put 0.001 back; the keeping one then restored the same
    // value.
    EXPECT_EQ(CurrentTolerances().xy, 0.001);
}

TEST_F(ToleranceScopes, CoverTheAttributesAskedFor) {
    // No attributes were asked for, so heights are compared exactly although the reference has a
    // tolerance for them.
    EXPECT_EQ(ToleranceScope(with.Get()).ForAttribute(kVertexZ), 0);
    {
        const ToleranceScope heights(with.Get(), kVertexZ | kVertexM);
        EXPECT_EQ(heights.ForAttribute(kVertexZ), 0.5);
        EXPECT_EQ(heights.ForAttribute(kVertexM), 0);  // no tolerance for measures
        { const ToleranceScope inner(with.Get(), kVertexZ); }
        // The inner scope found heights in force and did not claim them, so its end must not take
        // them from the outer one.
        EXPECT_EQ(CurrentTolerances().ForAttribute(kVertexZ), 0.5);
    }
    EXPECT_EQ(CurrentTolerances().attributes, 0u);
}

TEST_F(ToleranceScopes, SuitTheRangesOfHeightsAndMeasures) {
    // The heights run from -1 to 0 and from 0 to 9007199254740989. Only both together span the
    // 9007199254740990 steps that make the tolerance 1.
    const auto low = Create<Envelope>(WKSEnvelopeZ{0, 0, -1, 1, 1, 0}, nullptr);
    const auto high = Create<Envelope>(WKSEnvelopeZ{0, 0, 0, 1, 1, 9007199254740989}, nullptr);
    IEnvelope *first = low.Get(), *second = high.Get();
    EXPECT_EQ(ToleranceScope(first, second, kVertexZ | kVertexM).ForAttribute(kVertexZ), 1);
    const auto mast = Create<Envelope>(WKSEnvelopeZ{0, 0, 0, 1, 1, 20}, nullptr);
    IEnvelope* const tall = mast.Get();
    // The range alone would give 20 / 9007199254740990, about 2e-15, so this shows that the lower
    // limit applies.
    EXPECT_GT(ToleranceScope(tall, kVertexZ).ForAttribute(kVertexZ), 1e-12);  // more than a rounding
    low->PutMRange(0, 9007199254740990);
    EXPECT_EQ(ToleranceScope(first, kVertexM).ForAttribute(kVertexM), 0);  // as long as nobody knows of them
    low->PutMAware(VARIANT_TRUE);
    // The second envelope was given no measures, and its missing range must not spoil that of the
    // first.
    EXPECT_EQ(ToleranceScope(first, second, kVertexM).ForAttribute(kVertexM), 1);
}

TEST_F(ToleranceScopes, GeometriesMatchUnlessTheirReferencesDiffer) {
    ComPtr<ISpatialReference> common;
    EXPECT_TRUE(SpatialReferencesMatch(without.Get(), with.Get(), &common));
    EXPECT_EQ(common, with->reference);
    // A different object, yet two unknown systems still match. With both references present, the
    // first geometry's is the common one.
    without->reference = static_cast<ISpatialReference2*>(Create<UnknownCoordinateSystem>().Get());
    EXPECT_TRUE(SpatialReferencesMatch(without.Get(), with.Get(), &common));
    EXPECT_EQ(common, without->reference);
}

}  // namespace ZEPH
