// Copies of spatial references over finer and coarser grids.

#include <algorithm>
#include <cmath>

#include "runtime/GeometryAccess.h"
#include "spatialref/environment/DomainExtents.h"
#include "math/base/Envelopes.h"
#include "spatialref/precision/Precision.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"

namespace ZEPH {

namespace {

constexpr Failure kNotLowPrecision = InvalidArgument(399), kNotHighPrecision = InvalidArgument(400);
constexpr Failure kDomainLost{SPATIALREF_E_EXTENT_AT_HIGH_PRECISION, 216};
constexpr Failure kExtentTooLarge{SPATIALREF_E_EXTENT_AT_LOW_PRECISION, 245};

[[noreturn]] void Refuse(const Failure& failure) {
    throw FailedCall{PostError(SpatialReferenceEnvironment::kClass, ISpatialReferenceFactory3::Id, failure)};
}

// Heights and measures are treated alike.
struct ValueAxis {
    ValueGrid Grid::*grid;
    HRESULT (ISpatialReference::*putOriginAndScale)(double, double);
    HRESULT (ISpatialReference::*putDomain)(double, double);
    HRESULT (ISpatialReferenceResolution::*setDefaultResolution)();
    HRESULT (IEnvelope::*getMin)(double*);
    HRESULT (IEnvelope::*getMax)(double*);

    // Nothing where the envelope has none.
    std::optional<ValueRange> RangeOf(IEnvelope& extent) const {
        ValueRange range;
        const bool isTold = Succeeded((extent.*getMin)(&range.min)) && Succeeded((extent.*getMax)(&range.max));
        return isTold && HasValue(range.min) && HasValue(range.max) ? std::optional(range) : std::nullopt;
    }
};
constexpr ValueAxis kZ{&Grid::z,
                       &ISpatialReference::PutZOriginAndScale,
                       &ISpatialReference::PutZDomain,
                       &ISpatialReferenceResolution::SetDefaultZResolution,
                       &IEnvelope::GetZMin,
                       &IEnvelope::GetZMax};
constexpr ValueAxis kM{&Grid::m,
                       &ISpatialReference::PutMOriginAndScale,
                       &ISpatialReference::PutMDomain,
                       &ISpatialReferenceResolution::SetDefaultMResolution,
                       &IEnvelope::GetMMin,
                       &IEnvelope::GetMMax};

// A copy of a reference on its way to another grid.
struct Copy {
    ISpatialReference* source;
    Grid old;
    ComPtr<ISpatialReference> reference;
    ComPtr<ISpatialReferenceResolution> resolution;

    Copy(ISpatialReference* original, bool highPrecision) : source(original), old(PrecisionOf(original).grid) {
        ComPtr<IClone> copy;
        if (const auto clone = Query<IClone>(source)) Check(clone->Clone(copy.Receive()));
        reference = Query<ISpatialReference>(copy);
        resolution = Query<ISpatialReferenceResolution>(copy);
        const auto precision = Query<IControlPrecision2>(copy);
        if (!reference || !resolution || !precision) throw FailedCall{E_NOINTERFACE};
        Check(precision->PutHighPrecision(ToVariantBool(highPrecision)));
    }

    Grid Now() const { return PrecisionOf(reference.Get()).grid; }
    bool IsUnknown() const { return static_cast<bool>(Query<IUnknownCoordinateSystem>(source)); }

    void PutXYDomain(const WKSEnvelope& e) const { Check(reference->PutXYDomain(e.xMin, e.xMax, e.yMin, e.yMax)); }
    void PutGrid(const ValueAxis& axis, double origin, double scale) const {
        Check((*reference.*axis.putOriginAndScale)(origin, scale));
    }
    void SetDefaultResolution(const ValueAxis& axis) const { Check((*resolution.*axis.setDefaultResolution)()); }
};

// Finer grids. A doubler says how often the steps are halved; a negative one leaves the choice.

constexpr int32_t kFromDefaultResolution = -1, kLeastDoubler = -2;

// As often as the grid still reaches over the domain, twice at least.
int32_t MostDoublings(double width, double scale) {
    const double doublings = std::floor(std::log2(GridAxis::kHighRange / (width * scale)));
    return doublings > 2 ? static_cast<int32_t>(std::min(doublings, 64.)) : 2;
}

void RefineXY(const Copy& copy, int32_t doubler) {
    const Grid& old = copy.old;
    if (const auto tolerance = Query<ISpatialReferenceTolerance>(copy.reference)) {
        Check(tolerance->PutXYTolerance(2 / old.xyScale));
    }
    if (copy.IsUnknown()) copy.PutXYDomain(DomainAround(old.XYDomain(), copy.source, 0));
    else Check(copy.resolution->ConstructXYDomainFromHorizon());
    if (doubler == kFromDefaultResolution) Check(copy.resolution->SetDefaultXYResolution());

    const WKSEnvelope domain = Union(copy.Now().XYDomain(), old.XYDomain());
    if (doubler < 0) doubler = MostDoublings(MaxDimension(domain), old.xyScale);
    // The new origin is a point of the old grid, so that old coordinates stay where they are.
    const auto onOldGrid = [&](double value, double origin) {
        return std::trunc((value - origin) * old.xyScale) / old.xyScale + origin;
    };
    Check(copy.reference->PutXYOriginAndScale(onOldGrid(domain.xMin, old.x), onOldGrid(domain.yMin, old.y),
                                              std::ldexp(old.xyScale, doubler)));
    const WKSEnvelope made = copy.Now().XYDomain();
    if (made.xMax < old.XYDomain().xMax || made.yMax < old.XYDomain().yMax) Refuse(kDomainLost);
}

void Refine(const Copy& copy, const ValueAxis& axis, int32_t doubler) {
    const ValueGrid old = copy.old.*axis.grid;
    if (!old || doubler == 0) return;
    if (doubler < 0) {
        copy.SetDefaultResolution(axis);
        doubler = MostDoublings(GridAxis::kHighRange / (copy.Now().*axis.grid).scale, old.scale);
    }
    copy.PutGrid(axis, old.origin, std::ldexp(old.scale, doubler));
    const ValueGrid made = copy.Now().*axis.grid;
    if (made.Domain(GridAxis::kHighRange).max < old.Domain(GridAxis::kLowRange).max) Refuse(kDomainLost);
}

// Coarser grids

double DecimalRounded(double value, double resolution) {
    if (!(resolution > 0)) return value;
    const double digits = std::pow(10, std::round(-std::log10(resolution)));
    return std::round(digits * value) / digits;
}

void TakeDefaults(const Copy& copy) {
    Check(copy.resolution->ConstructXYDomainFromHorizon());
    for (const ValueAxis& axis : {kM, kZ}) {
        if (copy.old.*axis.grid) copy.SetDefaultResolution(axis);
    }
}

// Whatever steps it takes to hold the extent with room around it.
void FitExtent(const Copy& copy, IEnvelope& extent) {
    ComPtr<ISpatialReference> ofExtent;
    Check(extent.GetSpatialReference(ofExtent.Receive()));
    WKSEnvelope domain = DomainAround(RectOf(&extent), ofExtent.Get(), 0);
    if (!copy.IsUnknown()) {
        // Not beyond the corner of what the system can represent, as a round number.
        const Copy whole(copy.source, true);
        Check(whole.resolution->ConstructXYDomainFromHorizon());
        const Grid corner = whole.Now();
        const double tolerance = PrecisionOf(copy.source).Tolerance(Ordinate::XY);
        domain = Moved(domain, std::max(0., DecimalRounded(corner.x, tolerance) - domain.xMin),
                       std::max(0., DecimalRounded(corner.y, tolerance) - domain.yMin));
    }
    copy.PutXYDomain(domain);

    for (const ValueAxis& axis : {kM, kZ}) {
        const ValueGrid old = copy.old.*axis.grid;
        if (!old) continue;
        const auto range = axis.RangeOf(extent);
        if (!range) {  // the old domain in so few steps would leave hundreds of metres between them
            copy.SetDefaultResolution(axis);
            continue;
        }
        constexpr double kThousandths = 1000, kAnyPrecision = 0;
        auto fitted = DomainOfValues(range->min, range->max, kThousandths);
        if (!fitted) fitted = DomainOfValues(range->min, range->max, kAnyPrecision);
        const ValueRange values = fitted ? ValueRange{fitted->min, fitted->max} : old.Domain(GridAxis::kHighRange);
        Check((*copy.reference.*axis.putDomain)(values.min, values.max));
    }
}

// One axis of the old grid, of whose steps the new one keeps as many as it can hold.
struct Steps {
    double origin, scale;

    double Width() const { return GridAxis::kLowRange / scale; }
    double MiddleOfDomain() const { return origin + GridAxis::kHighRange / scale / 2; }
    bool Cover(double start, const ValueRange& range) const {
        return start <= range.min && range.max <= start + Width();
    }

    // Where they start with this middle; nothing when that is not on the old grid.
    std::optional<double> StartFor(double middle) const {
        const double steps = std::round((middle - Width() / 2 - origin) * scale);
        return steps >= 0 && steps <= GridAxis::kHighRange ? std::optional(origin + steps / scale) : std::nullopt;
    }
};

double MiddleOf(const ValueRange& range) { return (range.min + range.max) / 2; }

// About the middle of the extent, else from the old origin on.
void KeepSteps(const Copy& copy, IEnvelope& extent) {
    const WKSEnvelope rectangle = RectOf(&extent);
    const ValueRange xs{rectangle.xMin, rectangle.xMax}, ys{rectangle.yMin, rectangle.yMax};
    const Steps alongX{copy.old.x, copy.old.xyScale}, alongY{copy.old.y, copy.old.xyScale};
    const auto x = alongX.StartFor(MiddleOf(xs)), y = alongY.StartFor(MiddleOf(ys));
    const WKSPoint start = x && y ? WKSPoint{*x, *y} : WKSPoint{alongX.origin, alongY.origin};
    if (!alongX.Cover(start.x, xs) || !alongY.Cover(start.y, ys)) Refuse(kExtentTooLarge);
    Check(copy.reference->PutXYOriginAndScale(start.x, start.y, copy.old.xyScale));

    for (const ValueAxis& axis : {kM, kZ}) {
        const ValueGrid old = copy.old.*axis.grid;
        if (!old) continue;
        const Steps steps{old.origin, old.scale};
        const auto range = axis.RangeOf(extent);
        const auto origin = range ? steps.StartFor(MiddleOf(*range)) : old.origin;
        if (!origin) Refuse(kOutOfBounds);
        if (range && !steps.Cover(*origin, *range)) Refuse(kExtentTooLarge);
        copy.PutGrid(axis, *origin, old.scale);
    }
}

// No coarser grid holds the whole old domain, so the new one lies about its middle.
void KeepStepsInMiddle(const Copy& copy) {
    const auto start = [](const Steps& steps) { return steps.StartFor(steps.MiddleOfDomain()).value_or(steps.origin); };
    const Grid& old = copy.old;
    Check(copy.reference->PutXYOriginAndScale(start({old.x, old.xyScale}), start({old.y, old.xyScale}), old.xyScale));
    for (const ValueAxis& axis : {kM, kZ}) {
        if (const ValueGrid values = old.*axis.grid) {
            copy.PutGrid(axis, start({values.origin, values.scale}), values.scale);
        }
    }
}

}  // namespace

HRESULT SpatialReferenceEnvironment::ConstructHighPrecisionSpatialReference(ISpatialReference* reference,
                                                                            int32_t xyDoubler, int32_t zDoubler,
                                                                            int32_t mDoubler,
                                                                            ISpatialReference** highPrecision) {
    if (!reference || !highPrecision) return E_POINTER;
    *highPrecision = nullptr;
    return AtBoundary([&] {
        if (xyDoubler < kLeastDoubler) Refuse(InvalidArgument(398));
        if (zDoubler < kLeastDoubler) Refuse(InvalidArgument(397));
        if (mDoubler < kLeastDoubler) Refuse(InvalidArgument(396));
        if (PrecisionOf(reference).grid.highPrecision) Refuse(kNotLowPrecision);
        Copy copy(reference, true);
        if (copy.old.HasXY()) RefineXY(copy, xyDoubler);
        Refine(copy, kZ, zDoubler);
        Refine(copy, kM, mDoubler);
        *highPrecision = copy.reference.Detach();
        return S_OK;
    });
}

HRESULT SpatialReferenceEnvironment::ConstructLowPrecisionSpatialReference(VARIANT_BOOL keepPrecision,
                                                                           ISpatialReference* reference,
                                                                           IEnvelope* extent,
                                                                           ISpatialReference** lowPrecision) {
    if (!reference || !extent || !lowPrecision) return E_POINTER;
    *lowPrecision = nullptr;
    return AtBoundary([&] {
        if (!PrecisionOf(reference).grid.highPrecision) Refuse(kNotHighPrecision);
        Copy copy(reference, false);
        const auto here = EnvelopeIn(extent, reference);
        if (IsEmpty(RectOf(here.Get()))) keepPrecision ? KeepStepsInMiddle(copy) : TakeDefaults(copy);
        else keepPrecision ? KeepSteps(copy, *here) : FitExtent(copy, *here);
        *lowPrecision = copy.reference.Detach();
        return S_OK;
    });
}

// What each doubler from 0 on gives, as long as the grid reaches over the old domain; NaN from there on.
template <class ScaleWith>
static void ListResolutions(std::span<double> resolutions, ISpatialReference* reference, ScaleWith scaleWith) {
    std::ranges::fill(resolutions, kNoValue);
    for (size_t doubler = 0; doubler < resolutions.size(); ++doubler) {
        const HRESULT result = AtBoundary([&] {
            resolutions[doubler] = 1 / scaleWith(Copy(reference, true), static_cast<int32_t>(doubler));
            return S_OK;
        });
        if (result == E_OUTOFMEMORY) throw std::bad_alloc();
        if (!HasValue(resolutions[doubler])) return;
    }
}

HRESULT SpatialReferenceEnvironment::ListHighPrecisionResolutions(ISpatialReference* reference, uint32_t count,
                                                                  uint32_t* bestIndex, double* xy, double* z,
                                                                  double* m) {
    if (!reference || !bestIndex || (count && (!xy || !z || !m))) return E_POINTER;
    *bestIndex = ~0u;
    return AtBoundary([&] {
        if (PrecisionOf(reference).grid.highPrecision) Refuse(kNotLowPrecision);
        const Copy standard(reference, true);
        Check(standard.resolution->SetDefaultXYResolution());
        const double wanted = 1 / standard.Now().xyScale;

        ListResolutions({xy, count}, reference, [](const Copy& copy, int32_t doubler) {
            RefineXY(copy, doubler);
            return copy.Now().xyScale;
        });
        for (const auto& [axis, resolutions] : {std::pair(kZ, z), std::pair(kM, m)}) {
            ListResolutions({resolutions, count}, reference, [&axis](const Copy& copy, int32_t doubler) {
                Refine(copy, axis, doubler);
                return (copy.Now().*axis.grid).scale;
            });
        }
        const double* const best = std::find_if(xy, xy + count, [&](double step) { return step <= wanted; });
        if (best != xy + count) *bestIndex = static_cast<uint32_t>(best - xy);
        return S_OK;
    });
}

}  // namespace ZEPH
