// Moves and transformations of a list of points.

#pragma once

#include "geometry/points/PointListAttributes.h"
#include "geometry/base/VertexTransform.h"
#include "math/base/Points.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "math/transforms/Affine2.h"
#include "transform/AffineTransformation3D.h"
#include "zeph/Segments.h"
#include "zeph/Vectors.h"

namespace ZEPH {

// Simple moves go through ChangePositions and keep the spatial reference. Transform and
// ProjectPoints go through ChangeByShift, since they may end in another reference. Both rewrite
// the arrays within store_.Edit.
template <class Base>
class PointListTransforms : public Base {
public:
    HRESULT SnapToSpatialReference() override {
        // The notice is given before it is known whether there is anything to snap.
        this->Self().PointsChange();
        if (!SnapsXY(this->reference_.Get())) return S_OK;
        return AtBoundary([&] {
            // Snapping works on a copy, so when a point is out of bounds the store keeps its old
            // vertices, with none of them snapped.
            VertexArrays vertices = store_.Vertices();
            const HRESULT result = Snap(vertices, *this->reference_, store_.Awareness());
            if (Failed(result)) return this->template Report<IGeometry>(kOutOfBounds);
            store_.PutVertices(std::move(vertices));
            return S_OK;
        });
    }

    // ITransform2D

    HRESULT Move(double dx, double dy) override {
        // Steps are checked before ChangePositions begins, so a bad one leaves the list
        // unannounced and unmoved.
        if (const HRESULT result = UsableSteps(dx, dy); Failed(result)) return result;
        return this->ChangePositions([&] { MapPlane([&](const WKSPoint& p) { return p + WKSPoint{dx, dy}; }); });
    }
    HRESULT MoveVector(ILine* vector) override {
        WKSPointZ way;
        if (const HRESULT result = WayAlong(vector, this->reference_.Get(), &way); Failed(result)) return result;
        // The height of the vector counts only when it has one and the list is aware of Z.
        // Otherwise the points move in the plane, without the demand of Move3D that no point lacks
        // a height.
        const bool inSpace = HasValue(way.z) && store_.Awareness() & kVertexZ;
        return inSpace ? Move3D(way.x, way.y, way.z) : Move(way.x, way.y);
    }
    HRESULT Scale(IPoint* origin, double sx, double sy) override {
        return !origin ? E_POINTER : this->ChangePositions([&] {
            Check(UsableFactors(sx, sy));
            const WKSPointZ o = FixedPoint(*origin);
            // Offsets from the fixed point are scaled, so that point stays where it is: with o.x =
            // 10 and sx = 2, x = 13 becomes 10 + 2 * 3 = 16.
            MapPlane([&](const WKSPoint& p) { return WKSPoint{o.x + sx * (p.x - o.x), o.y + sy * (p.y - o.y)}; });
        });
    }
    HRESULT Rotate(IPoint* origin, double angle) override {
        return !origin ? E_POINTER : this->ChangePositions([&] {
            Check(UsableAngle(angle));
            const WKSPointZ o = FixedPoint(*origin);
            const Affine2 turn = Affine2::Rotate(angle);
            // The turn is about (0, 0), hence the points are taken relative to the origin, turned
            // and put back.
            MapPlane([&](const WKSPoint& p) { return WKSPoint{o.x, o.y} + turn.Map({p.x - o.x, p.y - o.y}); });
        });
    }
    HRESULT Transform(TransformDirection direction, ITransformation* transformation) override {
        return !transformation ? E_POINTER : ChangeByShift([&] {
            // Stays null when the transformation names no new reference, and the list then keeps
            // the one it has.
            ComPtr<ISpatialReference> end;
            store_.Edit([&](VertexArrays& vertices) {
                // Without awareness of Z the span is empty, so heights that linger in the arrays
                // are not transformed.
                const auto heights = store_.Awareness() & kVertexZ ? std::span(vertices.zs) : std::span<double>();
                end =
                    TransformPositions(vertices.positions, heights, this->reference_.Get(), direction, *transformation);
                // Comes after the transformation, so that a throw there leaves the objects with
                // their present holders.
                if (end) store_.Leave();
            });
            // The reference changes last, because the positions were read in the old one.
            if (end) this->Self().PutSpatialReference(end.Get());
        });
    }

    // ITransform3D

    HRESULT Move3D(double dx, double dy, double dz) override {
        if (const HRESULT result = UsableSteps(dx, dy, dz); Failed(result)) return result;
        return this->ChangePositions([&] { MapSpace([&](const WKSPointZ& p) { return p + WKSPointZ{dx, dy, dz}; }); });
    }
    HRESULT MoveVector3D(IVector3D* vector) override {
        WKSPointZ way;
        const HRESULT result = WayAlong(vector, &way);
        return Failed(result) ? result : Move3D(way.x, way.y, way.z);
    }
    HRESULT Scale3D(IPoint* origin, double sx, double sy, double sz) override {
        return !origin ? E_POINTER : this->ChangePositions([&] {
            Check(UsableFactors(sx, sy, sz));
            const WKSPointZ o = FixedPoint(*origin);
            // An origin without a height fails before any point is touched, as its missing z would
            // spoil the sums below.
            if (!HasValue(o.z)) throw FailedCall{GEOMETRY_E_MISSING_Z};
            MapSpace([&](const WKSPointZ& p) {
                return o + WKSPointZ{sx * (p.x - o.x), sy * (p.y - o.y), sz * (p.z - o.z)};
            });
        });
    }
    HRESULT RotateVector3D(IVector3D* axis, double angle) override {
        return !axis ? E_POINTER : this->ChangePositions([&] {
            Check(UsableAngle(angle));
            const auto rotation = Create<AffineTransformation3D>();
            // An axis that cannot be used fails here, before the heights are asked for and the
            // points are mapped.
            Check(rotation->RotateAroundAxis(angle, axis));
            MapSpace([&](const WKSPointZ& p) { return rotation->Forward().Map(p); });
        });
    }
    HRESULT Transform3D(TransformDirection direction, ITransformation* transformation) override {
        if (!transformation) return E_POINTER;
        // Transform would be content with the plane, so the heights are demanded first, in a step
        // of its own whose failure ends the call.
        const HRESULT result = this->Done([&] { RequireHeights(); });
        return Failed(result) ? result : Transform(direction, transformation);
    }

protected:
    using Base::store_;

    // Points that the target cannot hold are gone.
    HRESULT ProjectPoints(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                          uint32_t hint) {
        if (hint == ProjectionHintTrial) return S_OK;
        // Once the list is empty, the count below is 0, so the call goes on to assign the
        // reference and projects nothing.
        if (hint == ProjectionHintEmpty) this->Self().SetEmpty();
        const bool isPossible = hint != ProjectionHintAssignOnly && store_.Count() > 0 && this->reference_ && target;
        // The order matters: isPossible proves both references non-null before they are
        // dereferenced.
        if (!isPossible || !NeedsProjection(*this->reference_, *target, transformation, hint)) {
            return this->Self().PutSpatialReference(target);
        }
        return ChangeByShift([&] {
            size_t arrived = 0;
            store_.Edit([&](VertexArrays& vertices) {
                arrived = ProjectVertices(vertices, *this->reference_, *target, {direction, transformation, hint});
                store_.Leave();
            });
            // With 5 points and 4 arrived, one has become empty and is taken out. Points that were
            // empty before the projection go with it.
            if (arrived < store_.Count()) store_.RemoveEmpty();
            this->Self().PutSpatialReference(target);
        });
    }

private:
    // A missing grid file has the code of an element that is no point, but words of its own, which name the file.
    HRESULT ChangeByShift(auto&& work) {
        this->Self().PointsChange();
        const HRESULT result = AtBoundary([&] {
            work();
            return S_OK;
        });
        return result == TRANSFORMATION_E_DATA_FILE ? result : this->Explain(result);
    }
    void MapPlane(auto&& mapping) {
        store_.Edit([&](VertexArrays& vertices) { MapInPlane(vertices, mapping); });
    }
    void MapSpace(auto&& mapping) {
        // Throws when heights are missing, so callers must be inside ChangePositions or another
        // wrapper that turns FailedCall into a result.
        RequireHeights();
        store_.Edit([&](VertexArrays& vertices) { MapInSpace(vertices, mapping); });
    }
    void RequireHeights() {
        // Two separate failures: the list is not aware of Z, or it is aware but some point has no
        // height.
        this->CheckAwareness(kVertexZ);
        if (!this->HasValid(kVertexZ)) throw FailedCall{GEOMETRY_E_MISSING_Z};
    }
    // Read in the reference of the list, as the callers subtract it from the coordinates of the
    // list.
    WKSPointZ FixedPoint(IPoint& origin) { return PositionIn(origin, this->reference_.Get()); }
};

}  // namespace ZEPH
