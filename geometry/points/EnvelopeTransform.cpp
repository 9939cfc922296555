// Envelopes that move, grow, and go to other spatial references.

#include "geometry/points/Envelope.h"
#include "geometry/base/MixedReferences.h"
#include "geometry/base/UsableNumbers.h"
#include "geometry/points/EnvelopeProjection.h"
#include "geometry/points/Point.h"
#include "zeph/Segments.h"

namespace ZEPH {

// ITransform2D

static constexpr Failure kNoRotation{GEOMETRY_E_ENVELOPE_ROTATION, 275};
static constexpr Failure kNoTransformation{GEOMETRY_E_ENVELOPE_TRANSFORMATION, 279};

HRESULT Envelope::Move(double dx, double dy) {
    if (Empty()) return Report<ITransform2D>(kEmptyGeometry);
    // Unusable steps are refused before the rectangle is touched.
    if (const HRESULT result = UsableSteps(dx, dy); Failed(result)) return result;
    rectangle_ = Moved(rectangle_, dx, dy);
    return S_OK;
}

HRESULT Envelope::MoveVector(ILine* vector) {
    WKSPoint way;
    // The way runs from the line's start to its end: from 1, 1 to 4, 5 moves the envelope by 3 and
    // 4.
    const HRESULT result = WayAlong(vector, reference_.Get(), &way);
    return Failed(result) ? result : Move(way.x, way.y);
}

HRESULT Envelope::Scale(IPoint* origin, double sx, double sy) {
    if (!origin) return E_POINTER;
    return AtBoundary([&] {
        const WKSPoint fixed = PositionOf(origin, reference_.Get());
        // An origin without a position is reported in the same way as an empty envelope.
        if (Empty() || ZEPH::IsEmpty(fixed)) return Report<ITransform2D>(kEmptyGeometry);
        Check(UsableFactors(sx, sy));
        const auto scaled = [&](double x, double y) {
            return WKSPoint{fixed.x + sx * (x - fixed.x), fixed.y + sy * (y - fixed.y)};
        };
        // A negative factor swaps the corners, so the rectangle is built anew from both instead of
        // being assigned side by side. About 5, 5 with factors -1 and 2, the square 0 to 10 gets x
        // from 10 to 0 and y from -5 to 15, which EnvelopeOf puts in order.
        rectangle_ = EnvelopeOf(scaled(rectangle_.xMin, rectangle_.yMin), scaled(rectangle_.xMax, rectangle_.yMax));
        return S_OK;
    });
}

HRESULT Envelope::Rotate(IPoint*, double) { return Report<IGeometry>(kNoRotation); }
HRESULT Envelope::Transform(TransformDirection, ITransformation*) { return Report<IGeometry>(kNoTransformation); }

// IGeometry5

HRESULT Envelope::ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                            VARIANT_BOOL, double, double, uint32_t hint) {
    if (hint == ProjectionHintTrial) return S_OK;
    if (Empty() || hint == ProjectionHintEmpty) MakeEmpty();  // of half a rectangle, nothing stays
    // Emptiness is asked again because the line above may have brought it about. With no
    // rectangle, or without both references, there is nothing to compute and the target is merely
    // assigned.
    if (Empty() || !target || !reference_ || hint == ProjectionHintAssignOnly) return PutSpatialReference(target);
    return AtBoundary([&] {
        std::vector<WKSEnvelopeZ> covering;
        // Kept to the end, so that the caller gets this very success code back.
        const HRESULT result = ProjectBox(Box(), *reference_, *target, direction, transformation, hint, &covering);
        Check(result);
        WKSEnvelopeZ whole = kEmptyEnvelopeZ;
        // Parts on both sides of a seam become one rectangle that spans them all. With no parts
        // the union stays empty, and so does the envelope.
        for (const WKSEnvelopeZ& part : covering) whole = ZEPH::Union(whole, part);
        if (ZEPH::IsEmpty(whole)) MakeEmpty();
        else if (HasValue(whole.zMin)) KeepRange(kVertexZ, {whole.zMin, whole.zMax});
        rectangle_ = InPlane(whole);
        // The reference changes last, since ProjectBox needs the old one. If the projection fails,
        // Check leaves before anything of the envelope has changed.
        Check(PutSpatialReference(target));
        return result;
    });
}

}  // namespace ZEPH
