/*
 * Puts the tolerances of an operation into the settings of the thread and takes them out again
 * when the scope ends. The private constructor blanks what the scope may set; the public ones fill
 * these gaps from a spatial reference, from the size of the data or from a given number. Publish
 * then copies the result into the scope object, so it has to come last. With Enclosing::Keep,
 * values already in force are left alone, and scopes must end in the reverse order of their
 * making.
 */
#include "spatialref/precision/ToleranceScopes.h"

#include <cmath>

#include "math/base/Envelopes.h"
#include "spatialref/precision/DefaultReferences.h"
#include "zeph/Envelopes.h"
#include "zeph/Segments.h"

namespace ZEPH {

Tolerances CurrentTolerances() {
    const ThreadSettings& settings = ThreadSettings::Current();
    return {
        .xy = settings.xyToleranceInForce,
        .xyInForce = settings.HasXYTolerance(),
        .z = settings.zToleranceInForce,
        .m = settings.mToleranceInForce,
        .attributes = settings.zmToleranceBits,
        .snapsM = settings.mSnapInProgress,
        .zToXYRatio = settings.zToXYRatioInForce,
    };
}

// An operand that does not offer IAttributeAwareness adds no bits to the mask.
uint32_t AttributeAwareness(IUnknown* first, IUnknown* second) {
    uint32_t joined = 0;
    for (IUnknown* geometry : {first, second}) {
        uint32_t mask = 0;
        if (const auto awareness = Query<IAttributeAwareness>(geometry)) awareness->GetAttributeAwareness(&mask);
        joined |= mask;
    }
    return joined;
}

// Saves the outer values before it blanks any, so the destructor can put them back. With Keep,
// attributes already in force are struck from setsAttributes_: where heights are in force and both
// kinds are asked for, only measures remain, and the destructor will not touch the heights.
ToleranceScope::ToleranceScope(Enclosing enclosing, uint32_t attributes)
    : settings_(ThreadSettings::Current()),
      outerXY_(settings_.xyToleranceInForce),
      outerRatio_(settings_.zToXYRatioInForce),
      setsXY_(enclosing == Enclosing::Replace || !settings_.HasXYTolerance()),
      setsAttributes_(attributes & (kVertexZ | kVertexM)) {
    if (enclosing == Enclosing::Keep) setsAttributes_ &= ~settings_.zmToleranceBits;
    settings_.zmToleranceBits &= ~setsAttributes_;
    if (setsXY_) settings_.xyToleranceInForce = kNoValue;
}

// X and Y get their saved tolerance back. With Keep, the attributes in setsAttributes_ had no
// tolerance in force before, so clearing their bits and values restores the outer state.
ToleranceScope::~ToleranceScope() {
    settings_.xyToleranceInForce = outerXY_;
    settings_.zToXYRatioInForce = outerRatio_;
    settings_.zmToleranceBits &= ~setsAttributes_;
    if (setsAttributes_ & kVertexZ) settings_.zToleranceInForce = kNoValue;
    if (setsAttributes_ & kVertexM) settings_.mToleranceInForce = kNoValue;
}

// Changes nothing if the scope has nothing to set or the reference offers no tolerances. One that
// is not set stays a gap, which the constructors look for afterwards.
void ToleranceScope::TakeFrom(ISpatialReference* reference) {
    const auto tolerances = SetsAnything() ? Query<ISpatialReferenceTolerance>(reference) : nullptr;
    if (!tolerances) return;
    if (setsXY_) tolerances->GetXYTolerance(&settings_.xyToleranceInForce);
    double z = kNoValue, m = kNoValue;
    if (setsAttributes_ & kVertexZ) tolerances->GetZTolerance(&z);
    if (setsAttributes_ & kVertexM) tolerances->GetMTolerance(&m);
    // The ratio of height units to those of x and y matters only along with a height tolerance, so
    // the two are taken together.
    if (HasValue(z)) {
        SetAttribute(kVertexZ, z);
        const auto units = Query<ISpatialReference4>(reference);
        if (units) units->GetZToXYUnitRatio(&settings_.zToXYRatioInForce);
    }
    if (HasValue(m)) SetAttribute(kVertexM, m);
}

void ToleranceScope::SetAttribute(VertexAttributeType type, double tolerance) {
    (type == kVertexZ ? settings_.zToleranceInForce : settings_.mToleranceInForce) = tolerance;
    settings_.zmToleranceBits |= type;
}

namespace {

// The ranges of heights and measures of one geometry, or of two together.
struct AttributeExtent {
    // Kept apart because a geometry may hold values without being aware of them, or be aware
    // without having any. A range counts only where both masks have the bit.
    uint32_t aware = 0, withValues = 0;
    ValueRange z, m;

    // Adds nothing for a null geometry or one that yields no suitable envelope.
    void Add(IGeometry* geometry) {
        ComPtr<IEnvelope> envelope;
        if (geometry) geometry->GetEnvelope(envelope.Receive());
        const auto awareness = Query<IAttributeAwareness>(envelope);
        const auto ranges = Query<IEnvelope2>(envelope);
        if (!awareness || !ranges) return;
        uint32_t itsAware = 0, itsWithValues = 0;
        ValueRange itsZ, itsM;
        awareness->GetAttributeAwareness(&itsAware);
        awareness->QueryAttributesWithValues(&itsWithValues);
        ranges->QueryZRange(&itsZ.min, &itsZ.max);
        ranges->QueryMRange(&itsM.min, &itsM.max);
        aware |= itsAware;
        withValues |= itsWithValues;
        z = Union(z, itsZ);
        m = Union(m, itsM);
    }

    // These pass over a missing value.
    static ValueRange Union(const ValueRange& a, const ValueRange& b) {
        // Given one NaN, fmin and fmax return the other argument, so a geometry without heights
        // joined with one from 0 to 20 gives 0 to 20.
        return {std::fmin(a.min, b.min), std::fmax(a.max, b.max)};
    }
};

}  // namespace

// Asks the geometry itself first and has an envelope object made only as a last resort. The extent
// starts out empty, so it stays empty if a call fails without writing to it.
WKSEnvelope ExtentOf(IGeometry* geometry) {
    WKSEnvelope extent = kEmptyEnvelope;
    if (const auto direct = Query<IGeometry3>(geometry)) {
        direct->QueryWKSEnvelope(&extent);
    } else if (const auto segment = Query<ISegment>(geometry)) {
        segment->QueryWKSEnvelope(&extent);
    } else if (geometry) {
        ComPtr<IEnvelope> envelope;
        geometry->GetEnvelope(envelope.Receive());
        if (envelope) envelope->QueryWKSCoords(&extent);
    }
    return extent;
}

ToleranceScope::ToleranceScope(IGeometry* geometry, uint32_t attributes, Enclosing enclosing)
    : ToleranceScope(geometry, nullptr, attributes, enclosing) {}

// Falls back in order: the reference first, then the extents for x and y, then the ranges of
// heights and measures. The extents are worked out only if no tolerance for x and y is in force by
// then, which spares nested operations the work.
ToleranceScope::ToleranceScope(IGeometry* first, IGeometry* second, uint32_t attributes, Enclosing enclosing)
    : ToleranceScope(enclosing, attributes) {
    if (SetsAnything()) {
        // A missing reference suits every other, so whichever of the two has one decides.
        ComPtr<ISpatialReference> reference;
        for (IGeometry* geometry : {first, second}) {
            if (geometry && !reference) geometry->GetSpatialReference(reference.Receive());
        }
        TakeFrom(reference.Get());
    }
    if (!settings_.HasXYTolerance()) {
        settings_.xyToleranceInForce = DefaultXYTolerance(Union(ExtentOf(first), ExtentOf(second)));
    }
    // What was asked for, is this scope's to set, and was not supplied by the reference.
    if (const uint32_t missing = setsAttributes_ & ~settings_.zmToleranceBits) {
        AttributeExtent extent;
        extent.Add(first);
        extent.Add(second);
        const uint32_t found = missing & extent.aware & extent.withValues;
        if (found & kVertexZ) {  // at least what rounding leaves, as of X and Y
            // Heights from -1 to 9007199254740989 give a tolerance of 1. From 0 to 20 the quotient
            // is only about 2e-15, so the default for an empty extent takes over as the lower
            // limit.
            const double ofRange = (extent.z.max - extent.z.min) / GridAxis::kHighRange;
            SetAttribute(kVertexZ, std::max(ofRange, DefaultXYTolerance(kEmptyEnvelope)));
        }
        if (found & kVertexM) SetAttribute(kVertexM, (extent.m.max - extent.m.min) / GridAxis::kHighRange);
    }
    Publish();
}

ToleranceScope::ToleranceScope(ISpatialReference* reference, double size, uint32_t attributes, Enclosing enclosing)
    : ToleranceScope(enclosing, attributes) {
    TakeFrom(reference);
    // Divides by the low range, not the high one, so a size of 2147483645 gives a tolerance of 1.
    if (!settings_.HasXYTolerance()) settings_.xyToleranceInForce = size / GridAxis::kLowRange;
    Publish();
}

ToleranceScope::ToleranceScope(const WKSEnvelope& extent, Enclosing enclosing) : ToleranceScope(enclosing, 0) {
    if (!settings_.HasXYTolerance()) settings_.xyToleranceInForce = DefaultXYTolerance(extent);
    Publish();
}

ToleranceScope::ToleranceScope(double xyTolerance, Enclosing enclosing) : ToleranceScope(enclosing, 0) {
    // With Keep and a tolerance already in force, the argument is ignored.
    if (setsXY_) settings_.xyToleranceInForce = xyTolerance;
    Publish();
}

}  // namespace ZEPH
