// Copies of spatial references over finer and coarser grids.

#include <algorithm>
#include <cmath>

#include "geometry/Envelope.h"
#include "operators/DomainExtents.h"
#include "platform/foundation/Envelopes.h"
#include "spatialref/Precision.h"
#include "spatialref/SpatialReferenceEnvironment.h"

namespace ZEPH {

namespace {

// In the order of the doublers: x and y, z, m. The index of the offending argument picks its
// failure.
constexpr Failure kTooSmallDoublers[] = {InvalidArgument(398), InvalidArgument(397), InvalidArgument(396)};
constexpr Failure kNotLowPrecision = InvalidArgument(399), kNotHighPrecision = InvalidArgument(400);
constexpr Failure kDomainLost{SPATIALREF_E_EXTENT_AT_HIGH_PRECISION, 216};
constexpr Failure kExtentTooLarge{SPATIALREF_E_EXTENT_AT_LOW_PRECISION, 245};

// A copy of the reference on its way to another grid, with all interfaces that this takes.
struct Copy {
    ComPtr<ISpatialReference2> reference;
    ComPtr<ISpatialReferenceResolution> resolution;

    // The interfaces are asked of the clone, so that whatever is put afterwards leaves the source
    // alone. The precision is switched here, before a caller sets any domain or scale on the copy.
    Copy(ISpatialReference* source, bool highPrecision) {
        ComPtr<IClone> copy;
        if (const auto clone = Query<IClone>(source)) Check(clone->Clone(copy.Receive()));
        reference = Query<ISpatialReference2>(copy);
        resolution = Query<ISpatialReferenceResolution>(copy);
        const auto precision = Query<IControlPrecision2>(copy);
        if (!reference || !resolution || !precision) throw FailedCall{E_NOINTERFACE};
        Check(precision->PutHighPrecision(ToVariantBool(highPrecision)));
    }

    // Read anew on each call, because the callers change the copy between one look at its grid and
    // the next.
    Grid GetGrid() const { return PrecisionOf(reference.Get()).grid; }
};

bool IsUnknown(ISpatialReference* reference) { return static_cast<bool>(Query<IUnknownCoordinateSystem>(reference)); }

// By how many halvings of the steps a grid still reaches over the domain, twice at least.
int32_t MostDoublings(double width, double scale) {
    // Width times scale is the number of old steps across the domain, and each doubling of the
    // scale doubles it. If the range is 1000 times that number, log2 gives 9.97 and floor 9: 512
    // times as many steps still fit, 1024 times would not.
    return std::max(2, static_cast<int32_t>(std::floor(std::log2(GridAxis::kHighRange / (width * scale)))));
}

// Rounds to the decimal place nearest to the resolution. For 0.002, -log10 is 2.7, which rounds to
// 3 places, so 12.34567 becomes 12.346. The negated comparison lets a NaN resolution through to
// the early return, along with zero and negative ones.
double DecimalRounded(double value, double resolution) {
    if (!(resolution > 0)) return value;
    const double digits = std::pow(10, std::round(-std::log10(resolution)));
    return std::round(digits * value) / digits;
}

}  // namespace

// A doubler tells how often the old step is halved: 0 keeps it and 3 makes it an eighth. With -1
// or -2 MostDoublings finds the number. For x and y, -1 sets the default resolution first, so that
// the domain resulting from it is the one measured; for z and m the two values do the same. The
// result stays null until the finished copy has passed the check of its domains.
HRESULT SpatialReferenceEnvironment::ConstructHighPrecisionSpatialReference(ISpatialReference* reference,
                                                                            int32_t xyDoubler, int32_t zDoubler,
                                                                            int32_t mDoubler,
                                                                            ISpatialReference** highPrecision) {
    if (!reference || !highPrecision) return E_POINTER;
    *highPrecision = nullptr;
    const int32_t doublers[] = {xyDoubler, zDoubler, mDoubler};
    for (size_t i = 0; i < 3; ++i) {
        if (doublers[i] < -2) return Report<ISpatialReferenceFactory3>(kTooSmallDoublers[i]);
    }
    return AtBoundary([&] {
        const Grid old = PrecisionOf(reference).grid;
        if (old.highPrecision) return Report<ISpatialReferenceFactory3>(kNotLowPrecision);
        const Copy copy(reference, true);
        const WKSEnvelope oldDomain = old.XYDomain();
        // Two steps of the old grid: a scale of 1000 gives a tolerance of 0.002, however fine the
        // new steps become.
        if (const auto tolerance = Query<ISpatialReferenceTolerance>(copy.reference)) {
            Check(tolerance->PutXYTolerance(2 / old.xyScale));
        }

        // An unknown system has no horizon to build a domain from, so it gets one around the old
        // domain.
        if (IsUnknown(reference)) {
            const WKSEnvelope d = DomainAround(oldDomain, reference, 0);
            Check(copy.reference->PutXYDomain(d.xMin, d.xMax, d.yMin, d.yMax));
        } else {
            Check(copy.resolution->ConstructXYDomainFromHorizon());
        }
        if (xyDoubler == -1) Check(copy.resolution->SetDefaultXYResolution());

        // The new origin is a point of the old grid, so that old coordinates stay where they are.
        const WKSEnvelope domain = Union(copy.GetGrid().XYDomain(), oldDomain);
        // Both axes share one scale, so the wider side decides how many halvings fit.
        const double width = std::max(domain.xMax - domain.xMin, domain.yMax - domain.yMin);
        if (xyDoubler < 0) xyDoubler = MostDoublings(width, old.xyScale);
        // Counts whole old steps from the old origin and drops the rest. With origin 0 and scale
        // 10, a value of -12.37 is -123.7 steps, cut to -123, and gives -12.3. Truncation goes
        // towards the old origin and cannot pass it.
        const auto onOldGrid = [&](double value, double origin) {
            return std::trunc((value - origin) * old.xyScale) / old.xyScale + origin;
        };
        // Scaling by a power of two makes each old step a whole number of new ones: a scale of
        // 1000 with a doubler of 3 becomes 8000, and old coordinates fall on every eighth step.
        Check(copy.reference->PutXYOriginAndScale(onOldGrid(domain.xMin, old.x), onOldGrid(domain.yMin, old.y),
                                                  std::ldexp(old.xyScale, xyDoubler)));

        // The default resolution is set just to measure by. The range cancels out in
        // MostDoublings, which leaves the ratio of the scales: a default of 10000 against an old
        // 1000 gives log2(10) = 3.3, hence 3 and a scale of 8000. The step thus stays at or above
        // the default one, unless the minimum of 2 takes effect.
        if (old.z && zDoubler < 0) {
            Check(copy.resolution->SetDefaultZResolution());
            zDoubler = MostDoublings(GridAxis::kHighRange / copy.GetGrid().z.scale, old.z.scale);
        }
        if (old.m && mDoubler < 0) {
            Check(copy.resolution->SetDefaultMResolution());
            mDoubler = MostDoublings(GridAxis::kHighRange / copy.GetGrid().m.scale, old.m.scale);
        }
        // A number found above is at least 2, so this replaces the default grid put there for
        // measuring. A doubler of 0 puts nothing. The origin stays, which keeps old values on the
        // new grid.
        if (old.z && zDoubler > 0) {
            Check(copy.reference->PutZOriginAndScale(old.z.origin, std::ldexp(old.z.scale, zDoubler)));
        }
        if (old.m && mDoubler > 0) {
            Check(copy.reference->PutMOriginAndScale(old.m.origin, std::ldexp(old.m.scale, mDoubler)));
        }

        const Grid made = copy.GetGrid();
        const WKSEnvelope newDomain = made.XYDomain();
        // An axis that the old grid lacks makes no demand. The others have to reach as far up as
        // before, since finer steps from the same origin shorten the domain at its upper end.
        const auto reaches = [&](const ValueGrid& axis, const ValueGrid& before) {
            return !before || axis.Domain(made.Steps()).max >= before.Domain(old.Steps()).max;
        };
        // Written as "not at least" rather than "less than", so that a NaN bound also counts as a
        // lost domain.
        if (!(newDomain.xMax >= oldDomain.xMax) || !(newDomain.yMax >= oldDomain.yMax) || !reaches(made.z, old.z) ||
            !reaches(made.m, old.m)) {
            return Report<ISpatialReferenceFactory3>(kDomainLost);
        }
        *highPrecision = ComPtr(copy.reference).Detach();
        return S_OK;
    });
}

// Entry i of each list is the step that i halvings of that axis alone would give. The best index
// is the first x and y step no larger than the default one: from 0.001 the list runs 0.0005,
// 0.00025, 0.000125, 0.0000625, and a default of 0.0001 picks index 4. It stays ~0u when no entry
// is fine enough. With a count of 0 the arrays may be null.
HRESULT SpatialReferenceEnvironment::ListHighPrecisionResolutions(ISpatialReference* reference, uint32_t count,
                                                                  uint32_t* bestIndex, double* xy, double* z,
                                                                  double* m) {
    if (!reference || !bestIndex || (count && (!xy || !z || !m))) return E_POINTER;
    *bestIndex = ~0u;
    return AtBoundary([&] {
        const Grid old = PrecisionOf(reference).grid;
        if (old.highPrecision) return Report<ISpatialReferenceFactory3>(kNotLowPrecision);
        const Copy copy(reference, true);
        Check(copy.resolution->SetDefaultXYResolution());
        const double wanted = 1 / copy.GetGrid().xyScale;

        // The first halving that fails ends the list, and the entries from there on keep kNoValue.
        // Such a failure does not fail the whole call.
        const auto list = [&](double* resolutions, auto make, auto scaleOf) {
            std::fill_n(resolutions, count, kNoValue);
            for (uint32_t i = 0; i < count; ++i) {
                ComPtr<ISpatialReference> made;
                if (Failed(make(static_cast<int32_t>(i), made.Receive()))) return;
                resolutions[i] = 1 / scaleOf(PrecisionOf(made.Get()).grid);
            }
        };
        list(xy, [&](int32_t i, auto made) { return ConstructHighPrecisionSpatialReference(reference, i, 0, 0, made); },
             [](const Grid& grid) { return grid.xyScale; });
        list(z, [&](int32_t i, auto made) {
            // Without heights the first attempt fails, so the whole list stays at kNoValue.
            return old.z ? ConstructHighPrecisionSpatialReference(reference, 0, i, 0, made) : E_FAIL;
        }, [](const Grid& grid) { return grid.z.scale; });
        list(m, [&](int32_t i, auto made) {
            return old.m ? ConstructHighPrecisionSpatialReference(reference, 0, 0, i, made) : E_FAIL;
        }, [](const Grid& grid) { return grid.m.scale; });
        const double* const best = std::find_if(xy, xy + count, [&](double resolution) { return resolution <= wanted; });
        if (best != xy + count) *bestIndex = static_cast<uint32_t>(best - xy);
        return S_OK;
    });
}

namespace {

// The ranges of an envelope's heights and measures, as far as it has them.
ValueRange RangeOf(IEnvelope* extent, Ordinate axis) {
    ValueRange range;
    const HRESULT low = axis == Ordinate::Z ? extent->GetZMin(&range.min) : extent->GetMMin(&range.min);
    const HRESULT high = axis == Ordinate::Z ? extent->GetZMax(&range.max) : extent->GetMMax(&range.max);
    // The sum stands for both ends at once. A range known by half has to come back wholly unset,
    // because the callers test its minimum alone.
    return Failed(low) || Failed(high) || !HasValue(range.min + range.max) ? ValueRange{} : range;
}

HRESULT PutValueDomain(ISpatialReference& reference, Ordinate axis, const ValueRange& domain) {
    return axis == Ordinate::Z ? reference.PutZDomain(domain.min, domain.max)
                               : reference.PutMDomain(domain.min, domain.max);
}

// Whatever steps it takes to hold the extent with room around it.
void FitExtent(const Copy& copy, ISpatialReference* reference, const WKSEnvelope& extent, IEnvelope* ranges) {
    WKSEnvelope domain = DomainAround(extent, reference, 0);
    if (!IsUnknown(reference)) {
        // Not beyond the corner of what the system can represent, as a round number.
        const Copy whole(reference, true);
        Check(whole.resolution->ConstructXYDomainFromHorizon());
        const Grid corner = whole.GetGrid();
        const double tolerance = PrecisionOf(reference).Tolerance(Ordinate::XY);
        // Shifts the domain without changing its size, and just upwards or to the right. With a
        // corner at -400, a domain from -450 moves by 50, while one from -100 gives a negative
        // difference, raised to 0, and stays.
        domain = Moved(domain, std::max(0., DecimalRounded(corner.x, tolerance) - domain.xMin),
                       std::max(0., DecimalRounded(corner.y, tolerance) - domain.yMin));
    }
    Check(copy.reference->PutXYDomain(domain.xMin, domain.xMax, domain.yMin, domain.yMax));

    const Grid old = PrecisionOf(reference).grid;
    for (const Ordinate axis : {Ordinate::Z, Ordinate::M}) {
        const ValueGrid& values = axis == Ordinate::Z ? old.z : old.m;
        if (!values) continue;
        const ValueRange range = RangeOf(ranges, axis);
        // An axis without a usable range, or whose range yields no domain, keeps the whole old
        // domain and spreads the steps of the copy over it.
        const auto fitted = HasValue(range.min) ? DomainOfValues(range.min, range.max, 1000) : std::nullopt;
        Check(PutValueDomain(*copy.reference, axis,
                             fitted ? ValueRange{fitted->min, fitted->max} : values.Domain(old.Steps())));
    }
}

// The same steps, as many of them as there are about the middle of the extent. None when these do not hold it.
std::optional<double> OriginAround(const ValueRange& range, double origin, double scale) {
    // The width is what the low range covers at this scale. Take a width of 1000, scale 10, origin
    // 0 and a range from 500 to 700: the middle is 600, the start 100, and the window ends at
    // 1100.
    const double width = GridAxis::kLowRange / scale, middle = (range.min + range.max) / 2;
    // Rounded to whole steps from the old origin, so that coordinates on the old grid are on the
    // new one too.
    const double start = origin + std::round((middle - width / 2 - origin) * scale) / scale;
    // Checked after rounding, which may push a range that barely fits over one edge.
    const bool holds = start <= range.min && start + width >= range.max;
    return holds ? std::optional(start) : std::nullopt;
}

// False may come after x and y, or z, have already been put, so the copy is then half changed and
// has to be dropped, as the caller does.
bool KeepSteps(const Copy& copy, const Grid& old, const WKSEnvelope& extent, IEnvelope* ranges) {
    const auto x = OriginAround({extent.xMin, extent.xMax}, old.x, old.xyScale);
    const auto y = OriginAround({extent.yMin, extent.yMax}, old.y, old.xyScale);
    if (!x || !y) return false;
    Check(copy.reference->PutXYOriginAndScale(*x, *y, old.xyScale));
    for (const Ordinate axis : {Ordinate::Z, Ordinate::M}) {
        const ValueGrid& values = axis == Ordinate::Z ? old.z : old.m;
        if (!values) continue;
        const ValueRange range = RangeOf(ranges, axis);
        // With no range to centre on, the window starts at the old origin.
        const auto origin = HasValue(range.min) ? OriginAround(range, values.origin, values.scale) : values.origin;
        if (!origin) return false;
        Check(axis == Ordinate::Z ? copy.reference->PutZOriginAndScale(*origin, values.scale)
                                  : copy.reference->PutMOriginAndScale(*origin, values.scale));
    }
    return true;
}

}  // namespace

// An extent that is not empty is either fitted with new steps or, with keepPrecision, has to fit a
// window of the old ones; only the latter can end in kExtentTooLarge. For an empty extent the
// domain comes from the horizon with default resolutions or, with keepPrecision, from the middle
// of the old domain.
HRESULT SpatialReferenceEnvironment::ConstructLowPrecisionSpatialReference(VARIANT_BOOL keepPrecision,
                                                                           ISpatialReference* reference,
                                                                           IEnvelope* extent,
                                                                           ISpatialReference** lowPrecision) {
    if (!reference || !extent || !lowPrecision) return E_POINTER;
    *lowPrecision = nullptr;
    return AtBoundary([&] {
        const Grid old = PrecisionOf(reference).grid;
        if (!old.highPrecision) return Report<ISpatialReferenceFactory3>(kNotHighPrecision);
        const Copy copy(reference, false);
        const WKSEnvelope rectangle = RectOf(extent);
        if (!IsEmpty(rectangle)) {
            if (!keepPrecision) {
                FitExtent(copy, reference, rectangle, extent);
            } else if (!KeepSteps(copy, old, rectangle, extent)) {
                return Report<ISpatialReferenceFactory3>(kExtentTooLarge);
            }
        } else if (!keepPrecision) {
            Check(copy.resolution->ConstructXYDomainFromHorizon());
            if (old.m) Check(copy.resolution->SetDefaultMResolution());
            if (old.z) Check(copy.resolution->SetDefaultZResolution());
        } else {
            // The middle of a domain that no coarser grid can hold.
            const auto middle = [&](double origin, double scale) {
                // Leaves out equally many steps at both ends. If 200 of 1000 steps were kept at a
                // scale of 10, the window would begin 400 steps in, 40 units above the old origin.
                // Rounding keeps the new origin on an old step.
                return origin + std::round((old.Steps() - GridAxis::kLowRange) / 2) / scale;
            };
            Check(copy.reference->PutXYOriginAndScale(middle(old.x, old.xyScale), middle(old.y, old.xyScale), old.xyScale));
            if (old.z) Check(copy.reference->PutZOriginAndScale(middle(old.z.origin, old.z.scale), old.z.scale));
            if (old.m) Check(copy.reference->PutMOriginAndScale(middle(old.m.origin, old.m.scale), old.m.scale));
        }
        *lowPrecision = ComPtr(copy.reference).Detach();
        return S_OK;
    });
}

}  // namespace ZEPH
