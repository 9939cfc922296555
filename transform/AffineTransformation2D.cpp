/*
 * Implements the plane's affine mapping behind its COM interfaces. Methods turn their arguments
 * into an Affine2 and pass it to the base class, which holds the mapping: Append and Prepend
 * compose, while BeginAnewWith, SetForward and SetBoth put a whole one. The object itself adds a
 * spatial reference, an origin and a height shift, which do not enter the mapping; Project uses
 * the first two to carry it to another reference. In the methods, calls wrapped in Check stand
 * inside an AtBoundary lambda.
 */
#include "transform/AffineTransformation2D.h"

#include <algorithm>

#include "runtime/ClassTable.h"
#include "zeph/Segments.h"

namespace ZEPH {

const ClassRow kAffineTransformation2DClass = RowOf<AffineTransformation2D>();

AffineTransformation2D::AffineTransformation2D() = default;
AffineTransformation2D::AffineTransformation2D(const AffineTransformation2D& other) = default;
AffineTransformation2D::~AffineTransformation2D() = default;

static constexpr Failure kNoUniformScale = GeneralFailure(449);
static constexpr Failure kNoForwardMapping = GeneralFailure(450);
static constexpr Failure kUndefined{GEOMETRY_E_UNDEFINED_TRANSFORMATION, 278};

// Coefficients a to f: x' = a x + b y + c, y' = d x + e y + f.
static Affine2 FromCoefficients(const double* c) { return {c[0], c[3], c[1], c[4], c[2], c[5]}; }
// The exact reverse of FromCoefficients. The matrix keeps the images of the axes together, the
// coefficients keep those of one output coordinate together: a shift by (5, 7) gives 1, 0, 5, 0,
// 1, 7.
static void ToCoefficients(const Affine2& m, double* c) {
    const double all[] = {m.m00, m.m10, m.m20, m.m01, m.m11, m.m21};
    std::ranges::copy(all, c);
}

std::optional<Affine2> AffineOf(ITransformation* transformation) {
    // An object of this class is read directly; others must offer the interface and answer the
    // query, or they count as not affine.
    if (const auto* own = Own<AffineTransformation2D>(transformation)) return own->Forward();
    const auto affine = Query<IAffineTransformation2D3>(transformation);
    double coefficients[6];
    if (!affine || Failed(affine->QueryCoefficients(TransformDirection::Forward, coefficients))) return std::nullopt;
    return FromCoefficients(coefficients);
}

bool ReversesOrientation(ITransformation* transformation, TransformDirection direction, const WKSEnvelope& extent,
                         std::span<const WKSPoint> vertices) {
    // An affine mapping reverses everywhere or nowhere, and its inverse does the same, so
    // direction, extent and vertices do not matter here.
    if (const auto affine = AffineOf(transformation)) return affine->IsReversing();
    const uint32_t numbers = DimensionOf(*transformation);
    if (numbers != 2 && numbers != 3) throw FailedCall{E_FAIL};

    // A triangle that runs counter-clockwise.
    using Triangle = std::array<WKSPoint, 3>;
    constexpr Triangle kInPlane{{{0, 0}, {10000, 0}, {0, 10000}}}, kInSpace{{{0, 0}, {2, 0}, {0, 1.1}}};
    Triangle corners = numbers == 2 ? kInPlane : kInSpace;
    const double step = MaxDimension(extent) / 100;
    // The triangle starts at a vertex of the geometry, not at a corner of the extent, and is
    // small: a larger dimension of 500 gives legs of 5. An extent without size keeps the fixed
    // triangle. Otherwise there must be at least one vertex.
    if (step > 0) corners = {vertices[0], vertices[0] + WKSPoint{step, 0}, vertices[0] + WKSPoint{0, step}};

    // Nine numbers hold three points of either dimension; the third number of points in space
    // stays 0.
    double coordinates[9] = {};
    for (uint32_t i = 0; i < 3; ++i) {
        coordinates[i * numbers] = corners[i].x;
        coordinates[i * numbers + 1] = corners[i].y;
    }
    Check(transformation->TransformCoordinates(direction, 3, coordinates, coordinates));
    const auto image = [&](uint32_t i) { return WKSPoint{coordinates[i * numbers], coordinates[i * numbers + 1]}; };
    // The triangle started counter-clockwise, so a negative product means that its image runs
    // clockwise. Mirrored in x, legs (1, 0) and (0, 1) become (-1, 0) and (0, 1), with product -1.
    return Cross(image(1) - image(0), image(2) - image(0)) < 0;
}

// IAffineTransformation2D to IAffineTransformation2D3

HRESULT AffineTransformation2D::PutSpatialReference(ISpatialReference* reference) {
    reference_ = reference;
    return S_OK;
}

// The temporary copy takes a reference of its own, which Detach hands to the caller, who must
// release it; the member keeps its own.
HRESULT AffineTransformation2D::GetSpatialReference(ISpatialReference** reference) {
    if (!reference) return E_POINTER;
    *reference = ComPtr(reference_).Detach();
    return S_OK;
}

HRESULT AffineTransformation2D::Reset() {
    // The spatial reference survives a reset; the mapping, origin and heights do not.
    ResetMapping();
    origin_ = {0, 0};
    zOrigin_ = zShift_ = kNoValue;
    return S_OK;
}

HRESULT AffineTransformation2D::FitAffineFromWKSPoints(int32_t count, const WKSPoint* from, const WKSPoint* to) {
    return FitRecords(count, from, to, FitAffine);
}
HRESULT AffineTransformation2D::FitAffineFromPoints(int32_t count, IPoint** from, IPoint** to) {
    return FitObjects<IAffineTransformation2D>(count, from, to, FitAffine);
}
HRESULT AffineTransformation2D::FitAffineFromPoints(SAFEARRAY** from, SAFEARRAY** to) {
    return FitObjects<IAffineTransformation2D>(from, to, FitAffine);
}
HRESULT AffineTransformation2D::FitSimilarityFromWKSPoints(int32_t count, const WKSPoint* from, const WKSPoint* to) {
    return FitRecords(count, from, to, FitSimilarity);
}
HRESULT AffineTransformation2D::FitSimilarityFromPoints(int32_t count, IPoint** from, IPoint** to) {
    return FitObjects<IAffineTransformation2D3>(count, from, to, FitSimilarity);
}
HRESULT AffineTransformation2D::FitSimilarityFromPoints(SAFEARRAY** from, SAFEARRAY** to) {
    return FitObjects<IAffineTransformation2D3>(from, to, FitSimilarity);
}

HRESULT AffineTransformation2D::DefineFromEnvelopes(IEnvelope* from, IEnvelope* to) {
    return DefineFromEnvelopesEx(from, to, nullptr, VARIANT_FALSE, VARIANT_FALSE, VARIANT_FALSE);
}

HRESULT AffineTransformation2D::DefineFromEnvelopesEx(IEnvelope* from, IEnvelope* to, IEnvelope* outSource,
                                                      VARIANT_BOOL keepSourceOrigin, VARIANT_BOOL uniformScale,
                                                      VARIANT_BOOL mirrorY) {
    if (!from || !to) return E_POINTER;
    // Both rectangles are copied before anything is written, so outSource may be the same object
    // as from.
    const WKSEnvelope source = RectOf(from), target = RectOf(to);
    const HRESULT result =
        BeginAnewWith(MapEnvelope(source, target, {keepSourceOrigin != 0, uniformScale != 0, mirrorY != 0}));
    if (Failed(result) || !outSource) return result;
    // The part of the source that fills the whole target, from the source's lower left corner: a
    // target 100 wide at m00 = 2 needs a width of 50. A mirrored y makes m11 negative, hence the
    // absolute values.
    const double width = Width(target) / std::abs(Forward().m00), height = Height(target) / std::abs(Forward().m11);
    return outSource->PutCoords(source.xMin, source.yMin, source.xMin + width, source.yMin + height);
}

HRESULT AffineTransformation2D::ReflectAcrossLine(ILine* line) {
    if (!line) return E_POINTER;
    return AtBoundary([&] {
        const auto from = NewPoint(), to = NewPoint();
        Check(line->QueryFromPoint(from.Get()));
        Check(line->QueryToPoint(to.Get()));
        // Both ends are brought into this object's reference before the angle is taken, since the
        // direction of a line can differ between references.
        const auto here = [&](const ComPtr<IPoint>& p) { return PositionOf(PointIn(p.Get(), reference_.Get()).Get()); };
        const WKSPoint start = here(from);
        return BeginAnewWith(Affine2::Reflect(start, Angle(here(to) - start)));
    });
}

HRESULT AffineTransformation2D::PutOrigin(IPoint* origin) {
    if (!origin) return E_POINTER;
    // Stays false for points without the interface, which then leave the origin without a height.
    VARIANT_BOOL aware = VARIANT_FALSE;
    if (const auto heights = Query<IZAware>(origin)) heights->GetZAware(&aware);
    return AtBoundary([&] {
        origin_ = PositionOf(PointIn(origin, reference_.Get()).Get());
        // The height comes from the point as given, while x and y come from the one in this
        // object's reference.
        zOrigin_ = aware ? PositionZOf(origin).z : kNoValue;
        return S_OK;
    });
}

HRESULT AffineTransformation2D::GetOrigin(IPoint** origin) {
    if (!origin) return E_POINTER;
    *origin = nullptr;
    return AtBoundary([&] {
        // The point is handed over only after its height is set, so a failure on the way leaves
        // the caller with null.
        auto point = NewPoint(origin_, reference_.Get());
        if (std::isfinite(zOrigin_)) {
            Check(Query<IZAware>(point)->PutZAware(VARIANT_TRUE));
            Check(point->PutZ(zOrigin_));
        }
        *origin = point.Detach();
        return S_OK;
    });
}

HRESULT AffineTransformation2D::MoveAlongSegment(ISegment* segment) {
    WKSPoint way;
    const HRESULT result = WayAlong(segment, reference_.Get(), &way);
    if (Failed(result)) return result;
    double from = kNoValue, to = kNoValue;
    if (const auto heights = Query<ISegmentZ>(segment)) heights->QueryZs(&from, &to);
    // Heights count only when both ends have one: a segment from 10 up to 14 gives an origin of 10
    // and a shift of 4. Otherwise an earlier height shift stays as it was.
    if (HasValue(from) && HasValue(to)) {
        zOrigin_ = from;
        zShift_ = to - from;
    }
    return Move(way.x, way.y);
}

HRESULT AffineTransformation2D::PostMultiply(IAffineTransformation2D* other) {
    // AffineOf returns a copy, so an object can be multiplied by itself.
    const auto mapping = AffineOf(other);
    return mapping ? Append(*mapping) : E_INVALIDARG;
}

HRESULT AffineTransformation2D::PreMultiply(IAffineTransformation2D* other) {
    const auto mapping = AffineOf(other);
    return mapping ? Prepend(*mapping) : E_INVALIDARG;
}

// A mapping that keeps shapes is the same mapping elsewhere: about the same point of the ground.
HRESULT AffineTransformation2D::Project(ISpatialReference* target) {
    constexpr double kMostSkew = 0.01, kNegligible = 1e-5;
    const Affine2 mapping = Forward();
    const double xScale = mapping.XScale(), yScale = mapping.YScale(), rotation = mapping.Rotation();
    // Written as a negated test so that NaN is refused as well.
    if (!(std::abs(mapping.Skew()) <= kMostSkew && std::abs(xScale - yScale) <= kNegligible)) {
        return Report<IAffineTransformation2D>(kNoUniformScale);
    }
    const double scale = (xScale + yScale) / 2;
    const bool isShift = std::abs(rotation) <= kNegligible && std::abs(scale - 1) <= kNegligible;
    return AtBoundary([&] {
        const auto projected = [&](const WKSPoint& p) {
            const auto point = NewPoint(p, reference_.Get());
            Check(point->Project(target));
            return PositionOf(point.Get());
        };
        if (isShift) {
            // A shift has no fixed point, so the origin and its image are projected and their
            // difference is the new shift: (100, 200) and (103, 204) give (3, 4). Both are needed
            // before Reset, which clears origin_.
            const WKSPoint from = projected(origin_), to = projected(origin_ + WKSPoint{mapping.m20, mapping.m21});
            if (IsEmpty(from) || IsEmpty(to)) return S_FALSE;
            Reset();
            origin_ = from;
            Move(to.x - from.x, to.y - from.y);
        } else {
            // Angle and scale are kept and applied about the projected fixed point. Here the
            // origin goes back to (0, 0).
            const auto fixed = mapping.FixedPoint();
            const WKSPoint center = fixed ? projected(*fixed) : kEmptyPoint;
            if (IsEmpty(center)) return Report<IAffineTransformation2D>(kUndefined);
            Reset();
            SetForward(Affine2::About(center, Affine2::Rotate(rotation).Then(Affine2::Scale(scale, scale))));
        }
        // Comes last, because projected creates its points in the old reference.
        reference_ = target;
        return S_OK;
    });
}

HRESULT AffineTransformation2D::QueryCoefficients(TransformDirection direction, double* coefficients) {
    if (!coefficients) return E_POINTER;
    // Null when there is no mapping in that direction; the caller then gets six times kNoValue and
    // still S_OK.
    const Affine2* mapping = Going(direction);
    if (mapping) ToCoefficients(*mapping, coefficients);
    else std::fill_n(coefficients, 6, kNoValue);
    return S_OK;
}

HRESULT AffineTransformation2D::PutCoefficients(TransformDirection direction, const double* coefficients) {
    if (!coefficients) return E_POINTER;
    const Affine2 mapping = FromCoefficients(coefficients);
    if (direction == TransformDirection::Forward) return SetForward(mapping);
    // Tested before inverting, so that NaN or infinity is reported as a bad argument and not as a
    // missing forward mapping.
    if (!IsFinite(mapping)) return E_INVALIDARG;
    const auto forward = mapping.Inverse();
    if (!forward) return Report<IAffineTransformation2D>(kNoForwardMapping);
    // Keeps the caller's reverse coefficients as given instead of inverting the forward mapping
    // again. A reverse scale of 2 stores a forward scale of 0.5 beside it.
    SetBoth(*forward, mapping);
    return S_OK;
}

HRESULT AffineTransformation2D::QueryCoefficients(TransformDirection direction, SAFEARRAY** coefficients) {
    return WithNumbers(coefficients, 6, [&](double* numbers) { return QueryCoefficients(direction, numbers); });
}
HRESULT AffineTransformation2D::PutCoefficients(TransformDirection direction, SAFEARRAY** coefficients) {
    return WithNumbers(coefficients, 6, [&](double* numbers) { return PutCoefficients(direction, numbers); });
}

// IZShift

HRESULT AffineTransformation2D::PutZShift(double zOrigin, double zShift) {
    zOrigin_ = zOrigin;
    zShift_ = zShift;
    return S_OK;
}

HRESULT AffineTransformation2D::GetZShift(double* zOrigin, double* zShift) {
    if (!zOrigin || !zShift) return E_POINTER;
    *zOrigin = zOrigin_;
    *zShift = zShift_;
    return S_OK;
}

// IClone

HRESULT AffineTransformation2D::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (!other) return E_POINTER;
    const bool isThis = Own<AffineTransformation2D>(other) == this;  // also with NaN among its coefficients
    // An object that is not affine yields an empty optional, which equals no mapping. Reference,
    // origin and heights are not compared.
    return Answer(equal, isThis || AffineOf(Query<ITransformation>(other).Get()) == Forward());
}

HRESULT AffineTransformation2D::IsIdentical(IClone* other, VARIANT_BOOL* identical) {
    return other ? Answer(identical, Own<AffineTransformation2D>(other) == this) : E_POINTER;
}

}  // namespace ZEPH
