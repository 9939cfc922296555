// The interfaces about grids, tolerances and resolutions, for the classes of coordinate systems:
//
//     class ProjectedCoordinateSystem final
//         : public PreciseReference<ProjectedCoordinateSystem, ISpatialReference3, IProjectedCoordinateSystem5, ...> {
//     public:
//         using Kind = IProjectedCoordinateSystem;   // what another must be to have equal precision
//         PrecisionTraits Traits() const { return LinearTraits(metresPerUnit, metresPerZUnit); }
//         XYGrid HorizonGrid(bool highPrecision);    // may throw FailedCall

#pragma once

#include "platform/com/ArrayView.h"
#include "runtime/Answers.h"
#include "runtime/Object.h"
#include "spatialref/precision/Precision.h"
#include "zeph/SpatialReferenceEnvironment.h"

namespace ZEPH {

// Implements the precision interfaces once for the classes of coordinate systems, which pass
// themselves as Class. All calls work on the one precision_: setters change its grids and then see
// to the tolerances, getters read it, and comparisons fetch the other side through PrecisionOf.
// What depends on the kind of system comes from Class through Self(): Traits() for units and
// defaults, HorizonGrid() for a grid that suits the system. Both are found at compile time, so a
// class that lacks one fails to build as soon as a method here needs it.
template <class Class, class... Interfaces>
class PreciseReference : public Object<Class, Interfaces..., ISpatialReference2GEN, IControlPrecision3,
                                       ISpatialReferenceTolerance, ISpatialReferenceResolution, IPrecisionSource> {
public:
    using Kind = ISpatialReference;

    // A reference to the live state, not a copy: it shows later changes and ends with this object.
    const Precision& GetPrecision() const override { return precision_; }

    // ISpatialReference

    HRESULT GetGrid(const void** grid) override {
        if (!grid) return E_POINTER;
        *grid = precision_.grid.HasAnyAxis() ? &precision_.grid : nullptr;
        return *grid ? S_OK : this->template Report<ISpatialReference>(kNoPrecision);
    }
    HRESULT GetDomainRecord(const void** domain) override { return Give(domain, &precision_); }

    HRESULT HasXYPrecision(VARIANT_BOOL* has) override { return AnswerOptional(has, precision_.grid.HasXY()); }
    HRESULT HasZPrecision(VARIANT_BOOL* has) override { return AnswerOptional(has, bool(precision_.grid.z)); }
    HRESULT HasMPrecision(VARIANT_BOOL* has) override { return AnswerOptional(has, bool(precision_.grid.m)); }

    // Compares the three grids only, and only to within some steps. Tolerances have comparisons of
    // their own.
    HRESULT IsPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) override {
        return CompareGrids(other, equal, [](const Grid& a, const Grid& b) {
            return HaveSimilarXY(a, b) && AreSimilar(a.z, b.z) && AreSimilar(a.m, b.m);
        });
    }

    HRESULT PutXYOriginAndScale(double x, double y, double scale) override {
        // The grid has to change first, because the minimum tolerance below is derived from it. If
        // it is refused, grid and tolerance both stay as they were.
        const HRESULT result = precision_.grid.PutXY(x, y, scale);
        if (Failed(result)) return GridAnswer(result);
        const bool isMap = MeaningOfXY() == Meaning::Lengths;
        // With 1000 steps per metre the minimum is two steps, 0.002, so a tolerance of 0.001 is
        // raised to 0.002. An unset tolerance is NaN and compares false here; FillTolerance then
        // sets it. Only lengths are raised: in angles or unknown units a tolerance that is too
        // small stays and shows up in GetXYToleranceValidity.
        const bool isTooSmall = precision_.Tolerance(Ordinate::XY) < precision_.MinimumTolerance(Ordinate::XY);
        if (isMap && isTooSmall) SetMinimumTolerance(Ordinate::XY);
        FillTolerance(Ordinate::XY);
        return S_OK;
    }
    HRESULT PutZOriginAndScale(double z, double scale) override { return PutValues(Ordinate::Z, z, scale); }
    HRESULT PutMOriginAndScale(double m, double scale) override { return PutValues(Ordinate::M, m, scale); }

    HRESULT GetXYOriginAndScale(double* x, double* y, double* scale) override {
        if (!x || !y || !scale) return E_POINTER;
        // The outputs are written before the check, so without a grid the caller gets NaN along
        // with the failure.
        const Grid& grid = precision_.grid;
        *x = grid.x;
        *y = grid.y;
        *scale = grid.xyScale;
        return grid.HasXY() ? S_OK : this->template Report<ISpatialReference>(kNoPrecision);
    }
    HRESULT GetZOriginAndScale(double* z, double* scale) override { return GetValues(Ordinate::Z, z, scale); }
    HRESULT GetMOriginAndScale(double* m, double* scale) override { return GetValues(Ordinate::M, m, scale); }

    HRESULT GetXYDomain(double* xMin, double* xMax, double* yMin, double* yMax) override {
        if (!xMin || !xMax || !yMin || !yMax) return E_POINTER;
        const WKSEnvelope domain = precision_.grid.XYDomain();
        *xMin = domain.xMin;
        *xMax = domain.xMax;
        *yMin = domain.yMin;
        *yMax = domain.yMax;
        return precision_.grid.HasXY() ? S_OK : this->template Report<ISpatialReference>(kNoPrecision);
    }
    HRESULT PutXYDomain(double xMin, double xMax, double yMin, double yMax) override {
        // The arguments come as both x, then both y, while the envelope wants the lower corner
        // first. For 0 to 1000 by 0 to 500 in low precision the longer side decides: 2147483645 /
        // 1000 steps per unit.
        const HRESULT result = precision_.grid.CoverXY({xMin, yMin, xMax, yMax});
        if (Succeeded(result)) {
            FillTolerance(Ordinate::XY);
        } else if (MeaningOfXY() != Meaning::Unknown) {  // the system knows a domain that will do
            // The refused extent is dropped and the grid of the horizon takes its place, with the
            // default tolerance. The caller then gets the result of that replacement, so success
            // does not prove that the domain is the one asked for; GetXYDomain tells. The
            // tolerance comes second because its lower limit depends on the new grid.
            const HRESULT replaced = this->ConstructXYDomainFromHorizon();
            this->SetDefaultXYTolerance();
            return replaced;
        }
        return GridAnswer(result);
    }
    HRESULT GetZDomain(double* min, double* max) override { return GetDomain(Ordinate::Z, min, max); }
    HRESULT PutZDomain(double min, double max) override { return PutDomain(Ordinate::Z, min, max); }
    HRESULT GetMDomain(double* min, double* max) override { return GetDomain(Ordinate::M, min, max); }
    HRESULT PutMDomain(double min, double max) override { return PutDomain(Ordinate::M, min, max); }

    // ISpatialReference2, ISpatialReference2GEN

    HRESULT IsXYPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) override {
        return CompareGrids(other, equal, HaveSimilarXY);
    }
    HRESULT IsMPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) override {
        return CompareGrids(other, equal, [](const Grid& a, const Grid& b) { return AreSimilar(a.m, b.m); });
    }
    HRESULT IsZPrecisionEqual(ISpatialReference* other, VARIANT_BOOL* equal) override {
        return CompareGrids(other, equal, [](const Grid& a, const Grid& b) { return AreSimilar(a.z, b.z); });
    }

    HRESULT SnapPoints(int32_t count, WKSPoint* points) override {
        // A negative count would turn into a huge size_t in the cast below. A null pointer is
        // accepted only together with a count of zero.
        if (count < 0) return E_INVALIDARG;
        return points || !count ? Snap({points, static_cast<size_t>(count)}) : E_POINTER;
    }
    HRESULT SnapVertices(int32_t count, WKSPoint* points, double* ms, double* zs) override {
        if (count < 0) return E_INVALIDARG;
        if (!precision_.grid.HasXY()) return kNothingSnapped;
        const auto size = static_cast<size_t>(count);
        // A null array becomes an empty span, so that its axis is left out. Measures come before
        // heights in the interface but after them in Snap; swapping them would put each on the
        // wrong grid.
        return Snap({points, points ? size : 0}, {zs, zs ? size : 0}, {ms, ms ? size : 0});
    }
    HRESULT SnapPoints(SAFEARRAY** points) override {
        ArrayView<WKSPoint> view;
        const HRESULT result = view.Open(points);
        return Failed(result) ? result : Snap(view.Elements());
    }
    HRESULT SnapVertices(SAFEARRAY** points, SAFEARRAY** ms, SAFEARRAY** zs) override {
        ArrayView<WKSPoint> pointView;
        ArrayView<double> mView, zView;
        // All three arrays are opened before the first result is looked at; the first failure in
        // the order points, measures, heights is the one returned.
        for (const HRESULT result : {pointView.Open(points), mView.Open(ms), zView.Open(zs)}) {
            if (Failed(result)) return result;
        }
        const size_t count = pointView.Elements().size();
        // Every point needs its measure and its height. Longer arrays are allowed, and what lies
        // beyond the last point is not touched. Lengths are checked before the grid, so short
        // arrays fail even where nothing would be snapped.
        if (mView.Elements().size() < count || zView.Elements().size() < count) return E_INVALIDARG;
        if (!precision_.grid.HasXY()) return kNothingSnapped;
        return Snap(pointView.Elements(), zView.Elements().first(count), mView.Elements().first(count));
    }

    // IControlPrecision3

    HRESULT GetUsePrecision(VARIANT_BOOL* usePrecision) override {
        return AnswerOptional(usePrecision, precision_.usesGrid);
    }
    HRESULT PutUsePrecision(VARIANT_BOOL usePrecision) override {
        precision_.usesGrid = usePrecision == VARIANT_TRUE;
        return S_OK;
    }
    HRESULT GetHighPrecision(VARIANT_BOOL* high) override {
        return Give(high, ToVariantBool(precision_.grid.highPrecision));
    }
    HRESULT PutHighPrecision(VARIANT_BOOL high) override {
        // Origin 0 with 1000 steps per unit reaches to about 2147483.6 in low precision and to
        // about 9e12 in high. Tolerances are left alone, and so are the scales, so coordinates
        // that fitted before may lie outside after a change to low.
        precision_.grid.PutHighPrecision(high != VARIANT_FALSE);
        return S_OK;
    }
    HRESULT GetControlPrecisionFlag(VARIANT_BOOL* flag) override { return Give(flag, controlPrecisionFlag_); }
    HRESULT PutControlPrecisionFlag(VARIANT_BOOL flag) override {
        // Any value but zero is stored as VARIANT_TRUE, so the getter returns one of the two
        // standard values.
        controlPrecisionFlag_ = ToVariantBool(flag != VARIANT_FALSE);
        return S_OK;
    }

    // ISpatialReferenceTolerance

    HRESULT SetDefaultXYTolerance() override { return SetDefaultTolerance(Ordinate::XY); }
    HRESULT SetMinimumXYTolerance() override { return SetMinimumTolerance(Ordinate::XY); }
    HRESULT GetXYTolerance(double* tolerance) override { return Give(tolerance, precision_.Tolerance(Ordinate::XY)); }
    HRESULT PutXYTolerance(double tolerance) override { return PutTolerance(Ordinate::XY, tolerance); }
    HRESULT SetDefaultZTolerance() override { return SetDefaultTolerance(Ordinate::Z); }
    HRESULT SetMinimumZTolerance() override { return SetMinimumTolerance(Ordinate::Z); }
    HRESULT GetZTolerance(double* tolerance) override { return Give(tolerance, precision_.Tolerance(Ordinate::Z)); }
    HRESULT PutZTolerance(double tolerance) override { return PutTolerance(Ordinate::Z, tolerance); }
    HRESULT SetDefaultMTolerance() override { return SetDefaultTolerance(Ordinate::M); }
    HRESULT SetMinimumMTolerance() override { return SetMinimumTolerance(Ordinate::M); }
    HRESULT GetMTolerance(double* tolerance) override { return Give(tolerance, precision_.Tolerance(Ordinate::M)); }
    HRESULT PutMTolerance(double tolerance) override { return PutTolerance(Ordinate::M, tolerance); }

    HRESULT GetXYToleranceValidity(ToleranceValidity* validity) override { return GetValidity(Ordinate::XY, validity); }
    HRESULT GetZToleranceValidity(ToleranceValidity* validity) override { return GetValidity(Ordinate::Z, validity); }
    HRESULT GetMToleranceValidity(ToleranceValidity* validity) override { return GetValidity(Ordinate::M, validity); }

    HRESULT IsXYToleranceEqual(ISpatialReference* other, VARIANT_BOOL* equal) override {
        return CompareTolerances(Ordinate::XY, other, equal);
    }
    HRESULT IsMToleranceEqual(ISpatialReference* other, VARIANT_BOOL* equal) override {
        return CompareTolerances(Ordinate::M, other, equal);
    }
    HRESULT IsZToleranceEqual(ISpatialReference* other, VARIANT_BOOL* equal) override {
        return CompareTolerances(Ordinate::Z, other, equal);
    }

    // ISpatialReferenceResolution

    HRESULT ConstructXYDomainFromHorizon() override {
        // HorizonGrid may throw, so it runs inside AtBoundary, which answers with an HRESULT. The
        // grid goes in through PutXYOriginAndScale and not straight into precision_, so the
        // tolerance is filled or raised along with it.
        return AtBoundary([&] {
            const XYGrid grid = Self().HorizonGrid(precision_.grid.highPrecision);
            return this->PutXYOriginAndScale(grid.x, grid.y, grid.scale);
        });
    }

    // The grid keeps its origin.
    HRESULT PutXYResolution(VARIANT_BOOL standardUnits, double resolution) override {
        if (!IsResolution(resolution)) return this->template Report<ISpatialReferenceResolution>(kBadResolution);
        // A resolution alone makes no grid, as it has no origin. The horizon supplies one first,
        // and its scale is replaced right below.
        if (!precision_.grid.HasXY()) {
            const HRESULT result = this->ConstructXYDomainFromHorizon();
            if (Failed(result)) return result;
        }
        Grid& grid = precision_.grid;
        // Zero stands for the default resolution. In a system in feet, 0.001 in standard units is
        // a step of about 0.00328 feet, hence a scale of 304.8; without standard units it is 0.001
        // feet and a scale of 1000. If the scale is refused, the grid keeps the one it had.
        const HRESULT result = grid.PutXY(grid.x, grid.y, ScaleFor(Ordinate::XY, standardUnits, resolution));
        if (MeaningOfXY() == Meaning::Unknown) FillTolerance(Ordinate::XY);
        return GridAnswer(result);
    }
    HRESULT GetXYResolution(VARIANT_BOOL standardUnits, double* resolution) override {
        return GetResolution(Ordinate::XY, standardUnits, resolution);
    }
    // Zero selects the default resolution; the flag for standard units then makes no difference.
    HRESULT SetDefaultXYResolution() override { return this->PutXYResolution(VARIANT_TRUE, 0); }

    HRESULT PutZResolution(VARIANT_BOOL standardUnits, double resolution) override {
        return PutValueResolution(Ordinate::Z, standardUnits, resolution);
    }
    HRESULT GetZResolution(VARIANT_BOOL standardUnits, double* resolution) override {
        return GetResolution(Ordinate::Z, standardUnits, resolution);
    }
    HRESULT SetDefaultZResolution() override { return this->PutZResolution(VARIANT_TRUE, 0); }

    HRESULT PutMResolution(double resolution) override {
        // Measures have no standard unit, so the resolution counts as it stands. Steps above 1 are
        // cut to 1: a resolution of 5 gives a scale of 1.
        return PutValueResolution(Ordinate::M, VARIANT_FALSE, resolution);
    }
    HRESULT GetMResolution(double* resolution) override {
        return GetResolution(Ordinate::M, VARIANT_FALSE, resolution);
    }
    HRESULT SetDefaultMResolution() override { return this->PutMResolution(0); }

protected:
    // Where none is set: the smallest that the grid allows.
    void FillTolerance(Ordinate axis) {
        double& tolerance = precision_.Tolerance(axis);
        // A tolerance that is set stays, even where the grid has become coarser. Raising it is up
        // to the caller, as in PutXYOriginAndScale.
        if (!HasValue(tolerance)) tolerance = precision_.MinimumTolerance(axis);
    }
    void FillTolerances() {
        for (const Ordinate axis : kOrdinates) FillTolerance(axis);
    }

    // After a new definition. The default tolerance for x and y is taken while the grid is at its finest. An axis stays
    // without a grid where the definition allows none: it may be empty, or have a unit of absurd size.
    void SetDefaults() {
        const HRESULT result = this->ConstructXYDomainFromHorizon();
        // Lack of memory says nothing about the definition, so it must not pass for a system
        // without a grid.
        if (result == E_OUTOFMEMORY) throw std::bad_alloc();
        if (Failed(result)) SetErrorInfo(0, nullptr);  // nobody has asked for a grid
        // This has to come before the default resolutions below, which coarsen the grid for x and
        // y and with it the minimum that the default must not fall under.
        for (const Ordinate axis : kOrdinates) SetDefaultTolerance(axis);
        // Without this check PutXYResolution would try the horizon once more and report the
        // failure that was just cleared.
        if (precision_.grid.HasXY()) this->SetDefaultXYResolution();
        this->SetDefaultZResolution();
        this->SetDefaultMResolution();
    }

    HRESULT SetDefaultTolerance(Ordinate axis) {
        // Without a grid the minimum is NaN, the comparison is false and the common default is
        // taken. With a common default of 0.001 and a minimum of 0.02, the tolerance becomes 0.02.
        const double common = Self().Traits().DefaultTolerance(axis), minimum = precision_.MinimumTolerance(axis);
        return PutTolerance(axis, minimum > common ? minimum : common);
    }

    // The whole state behind the interfaces, apart from the flag below. GetGrid and
    // GetDomainRecord hand out pointers into it, so their holders see each change at once.
    Precision precision_;
    VARIANT_BOOL controlPrecisionFlag_ = VARIANT_FALSE;

private:
    static constexpr Failure kBadResolution = InvalidArgument(354), kNoPrecision{SPATIALREF_E_NO_XY_PRECISION, 262};
    // Snap looks its result up here to report it in words. A result that is not in the list goes
    // back to the caller without a report.
    static constexpr Failure kOutside[] = {kOutOfBounds,
                                           {SPATIALREF_E_ZM_OUT_OF_BOUNDS, 205},
                                           {SPATIALREF_E_Z_OUT_OF_BOUNDS, 498},
                                           {SPATIALREF_E_M_OUT_OF_BOUNDS, 499}};
    static constexpr HRESULT kNothingSnapped = 0x202;  // a success: without a grid for x and y, all stays as it is
    // With steps of 0.001 in low precision, values from -100000 to about 2047483 then fit.
    static constexpr double kDefaultOrigin = -100000;  // of heights and measures

    using Meaning = PrecisionTraits::Meaning;

    // Valid only once Class is constructed: Traits() may read its fields, so nothing that leads
    // here can be called from a constructor of this base.
    Class& Self() { return static_cast<Class&>(*this); }
    Meaning MeaningOfXY() { return Self().Traits().meaning; }

    template <class Compare>
    HRESULT CompareGrids(ISpatialReference* other, VARIANT_BOOL* equal, const Compare& compare) {
        // A system of another kind is an ordinary "not equal" and no failure. PrecisionOf runs
        // only when the kinds match. Class is incomplete while this template is its base, but Kind
        // is looked up only when the method is instantiated.
        const bool kindred = static_cast<bool>(Query<typename Class::Kind>(other));
        return AnswerOptional(equal, kindred && compare(precision_.grid, PrecisionOf(other).grid));
    }

    // Grids

    // An origin, a scale or a domain that makes no grid is refused in words.
    HRESULT GridAnswer(HRESULT result) const {
        return Failed(result) ? this->template Report<ISpatialReference>({result, 246}) : result;
    }

    HRESULT PutValues(Ordinate axis, double origin, double scale) {
        // Unlike x and y, a tolerance that is already set is not raised when the new steps are
        // coarser.
        const HRESULT result = precision_.Values(axis).Put(origin, scale);
        if (Succeeded(result)) FillTolerance(axis);
        return GridAnswer(result);
    }

    HRESULT PutDomain(Ordinate axis, double min, double max) {
        // One precision flag serves all axes, so it should be chosen before a domain is set:
        // changing it later keeps the scale and moves the upper end.
        const HRESULT result = precision_.Values(axis).Cover(min, max, precision_.grid.Steps());
        if (Succeeded(result)) FillTolerance(axis);
        return GridAnswer(result);
    }

    HRESULT FoundIf(Ordinate axis) const {
        // Callers fill their outputs first and end with this check, so a missing grid gives them
        // NaN and a failure that names the axis.
        if (precision_.Values(axis)) return S_OK;
        return this->template Report<ISpatialReference>(axis == Ordinate::Z
                                                            ? Failure{SPATIALREF_E_NO_Z_PRECISION, 505}
                                                            : Failure{SPATIALREF_E_NO_M_PRECISION, 504});
    }

    HRESULT GetValues(Ordinate axis, double* origin, double* scale) const {
        if (!origin || !scale) return E_POINTER;
        *origin = precision_.Values(axis).origin;
        *scale = precision_.Values(axis).scale;
        return FoundIf(axis);
    }

    HRESULT GetDomain(Ordinate axis, double* min, double* max) const {
        if (!min || !max) return E_POINTER;
        const ValueRange domain = precision_.Values(axis).Domain(precision_.grid.Steps());
        *min = domain.min;
        *max = domain.max;
        return FoundIf(axis);
    }

    HRESULT Snap(std::span<WKSPoint> points, std::span<double> zs = {}, std::span<double> ms = {}) {
        const HRESULT result = precision_.grid.Snap(points, zs, ms);
        for (const Failure& failure : kOutside) {
            if (failure.result == result) return this->template Report<ISpatialReference>(failure);
        }
        return result;
    }

    // Tolerances

    HRESULT PutTolerance(Ordinate axis, double tolerance) {
        // Nothing is refused here: a value below the minimum is stored as it is, and NaN unsets
        // the tolerance. GetValidity tells the cases apart.
        precision_.Tolerance(axis) = tolerance;
        return S_OK;
    }

    HRESULT SetMinimumTolerance(Ordinate axis) {
        const double minimum = precision_.MinimumTolerance(axis);
        // The minimum comes from the grid, so without one there is none, and the present tolerance
        // is kept.
        if (!HasValue(minimum)) return this->template Report<ISpatialReferenceFactory3>(kNoPrecision);
        return PutTolerance(axis, minimum);
    }

    HRESULT GetValidity(Ordinate axis, ToleranceValidity* validity) const {
        const double tolerance = precision_.Tolerance(axis);
        // NaN has to be sorted out first: its comparison with the minimum is false, and an unset
        // tolerance would pass for valid. One equal to the minimum is valid.
        return Give(validity, !HasValue(tolerance)                            ? ToleranceValidity::NotSet
                              : precision_.MinimumTolerance(axis) > tolerance ? ToleranceValidity::TooSmall
                                                                              : ToleranceValidity::Valid);
    }

    HRESULT CompareTolerances(Ordinate axis, ISpatialReference* other, VARIANT_BOOL* equal) const {
        if (!other || !equal) return E_POINTER;
        // An exact comparison, unlike that of the grids; two unset tolerances are equal.
        return Answer(equal, IsSameValue(precision_.Tolerance(axis), PrecisionOf(other).Tolerance(axis)));
    }

    // Resolutions

    static bool IsResolution(double resolution) { return resolution >= 0 && std::isfinite(resolution); }

    double ScaleFor(Ordinate axis, VARIANT_BOOL standardUnits, double resolution) {
        return Self().Traits().Scale(axis, precision_.grid.highPrecision, standardUnits != VARIANT_FALSE, resolution);
    }

    HRESULT PutValueResolution(Ordinate axis, VARIANT_BOOL standardUnits, double resolution) {
        if (!IsResolution(resolution)) return this->template Report<ISpatialReferenceResolution>(kBadResolution);
        const ValueGrid& grid = precision_.Values(axis);
        // A grid that exists keeps its origin and gets a new scale; otherwise one is made from the
        // default origin. The origin is passed by value, so Put can safely overwrite the grid it
        // was read from.
        return PutValues(axis, grid ? grid.origin : kDefaultOrigin, ScaleFor(axis, standardUnits, resolution));
    }

    HRESULT GetResolution(Ordinate axis, VARIANT_BOOL standardUnits, double* resolution) {
        // The minimum tolerance is two steps, so half of it is the resolution. A step of 0.00328
        // feet, divided by 3.28 feet per metre, reads as 0.001 in standard units.
        const double step = precision_.MinimumTolerance(axis) / 2;
        return Give(resolution, standardUnits ? step / Self().Traits().PerStandardUnit(axis) : step);
    }
};

}  // namespace ZEPH
