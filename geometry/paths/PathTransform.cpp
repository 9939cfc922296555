// Moves and transformations of a path, and other spatial references.

#include "geometry/base/GeocentricVertices.h"
#include "geometry/base/PolycurveProjection.h"
#include "geometry/base/VertexTransform.h"
#include "geometry/paths/PathBase.h"
#include "math/base/Points.h"
#include "geometry/polycurves/editing/Densify.h"
#include "geometry/segments/SegmentTransform.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "transform/AffineTransformation2D.h"
#include "transform/AffineTransformation3D.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/Vectors.h"

namespace ZEPH {

// Spatial references. When a step fails, the path stays what it was.

// edit(data) answers the reference that the path is in from then on: the new shapes need its tolerance.
template <class Edit>
void PathBase::UpdateInReference(Edit&& edit) {
    PolycurveData data = CopyOf(ViewOfAll());
    SegmentStore::EndsBeside ends = store_.GetEndsBeside();
    const auto reference = edit(data);
    if (!ends.vertices.empty()) edit(ends.points);
    SegmentStore::Content content = store_.ContentOf(std::move(data), ends);
    LeaveFor(reference.Get());
    reference_ = Query<ISpatialReference2>(reference);
    Update(std::move(content));
}

// Segments in the hands of callers go along.
void PathBase::Leave() {
    NoticeChanges();
    store_.Leave();
    holders_.Leave([this] {
        const auto copy = NewPart({.areas = isRing_}, nullptr, 0);
        copy->TakeFrom(*AsGeometry());
        copy->reference_ = holders_.ReferenceFor(reference_.Get());
        copy->revision_ = revision_;
        Announce();
        return copy;
    });
}

HRESULT PathBase::Project(ISpatialReference* target) {
    const HRESULT result = AtBoundary([&] {
        const bool isPossible = reference_ && target && store_.PointCount() > 0;
        if (isPossible && NeedsProjection(*reference_, *target, nullptr, ProjectionHintDefault)) {
            UpdateInReference([&](PolycurveData& data) {
                ProjectPath(data, *reference_, *target);
                return ComPtr<ISpatialReference>(target);
            });
        }
        return S_OK;
    });
    return Failed(result) ? result : PutSpatialReference(target);
}

SegmentStore::Draft PathBase::DraftOfSnap() {
    if (!store_.IsPlain()) return store_.DraftSegments([](ISegment& s) { return s.SnapToSpatialReference(); });
    return store_.DraftVertices([&](VertexArrays& vertices) {
        const auto count = static_cast<int32_t>(vertices.Count());
        double* const ms = Awareness() & kVertexM && !vertices.ms.empty() ? vertices.ms.data() : nullptr;
        const HRESULT result = !ThreadSettings::Current().mSnapInProgress ? Snap(vertices, *reference_, Awareness())
                               : ms ? reference_->SnapVertices(count, nullptr, ms, nullptr)
                                    : S_OK;
        if (Failed(result)) throw FailedCall{Report<IGeometry>(kOutOfBounds)};
    });
}
HRESULT PathBase::SnapToSpatialReference() {
    const bool snapsMs = ThreadSettings::Current().mSnapInProgress;
    return Change<IGeometry>(snapsMs ? PathChange::Attributes : PathChange::Anything, [&] {
        if (reference_ && store_.PointCount() > 0) store_.TakeOver(DraftOfSnap());
    });
}

// ITransform2D

HRESULT PathBase::Move(double dx, double dy) {
    if (dx == 0 && dy == 0) return S_OK;
    if (const HRESULT result = UsableSteps(dx, dy); Failed(result)) return result;
    return Change<ITransform2D>(PathChange::Move, [&] { store_.Move(dx, dy); });
}

HRESULT PathBase::MoveVector(ILine* vector) {
    WKSPoint way;
    const HRESULT result = WayAlong(vector, reference_.Get(), &way);
    return Failed(result) ? result : Move(way.x, way.y);
}

// Maps the plane about a fixed point: append(transformation) says how.
template <class Append>
static HRESULT TransformAbout(PathBase& path, IPoint* origin, Append&& append) {
    if (!origin) return E_POINTER;
    return AtBoundary([&] {
        const WKSPointZ o = PositionIn(*origin, path.Reference());
        const auto transformation = Create<AffineTransformation2D>();
        Check(transformation->Move(-o.x, -o.y));
        Check(append(*transformation));
        Check(transformation->Move(o.x, o.y));
        return path.Transform(TransformDirection::Forward, transformation.Get());
    });
}
HRESULT PathBase::Scale(IPoint* origin, double sx, double sy) {
    if (const HRESULT result = UsableFactors(sx, sy); Failed(result)) return result;
    return TransformAbout(*this, origin, [=](AffineTransformation2D& t) { return t.Scale(sx, sy); });
}
HRESULT PathBase::Rotate(IPoint* origin, double angle) {
    if (const HRESULT result = UsableAngle(angle); Failed(result)) return result;
    return TransformAbout(*this, origin, [=](AffineTransformation2D& t) { return t.Rotate(angle); });
}

// A ring that has been mirrored turns round again: clockwise rings stay so.
SegmentStore::Draft PathBase::DraftOfTransform(TransformDirection direction, ITransformation& transformation) {
    SegmentStore::Draft draft;
    if (store_.IsPlain()) {
        draft = store_.DraftVertices([&](VertexArrays& vertices) {
            // Without heights, X and Y go as though these were 0.
            std::vector<double> ground(Awareness() & kVertexZ ? 0 : vertices.Count());
            const std::span<double> heights = Awareness() & kVertexZ ? vertices.zs : ground;
            TransformPositions(vertices.positions, heights, reference_.Get(), direction, transformation);
        });
    } else {
        draft = store_.DraftSegments([&](ISegment& segment) {
            return RequiredInterface<ITransform2D>(&segment)->Transform(direction, &transformation);
        });
    }
    draft.turnsRound =
        isRing_ && ReversesOrientation(&transformation, direction, Extent(), store_.Vertices().positions);
    return draft;
}
HRESULT PathBase::Transform(TransformDirection direction, ITransformation* transformation) {
    return !transformation ? E_POINTER : Change<ITransform2D>(PathChange::Anything, [&] {
        if (store_.PointCount() == 0) return;
        if (EndsOf(*transformation, direction).source) {  // of datums: the whole path goes one way, arcs included
            return UpdateInReference([&](PolycurveData& data) {
                ComPtr<ISpatialReference> globe(reference_);
                if (Query<IProjectedCoordinateSystem>(reference_)) {
                    globe = Query<ISpatialReference>(GeographicSystemOf(reference_.Get()));
                    ProjectPath(data, *reference_, *globe);
                }
                return ShiftPolycurve(data, globe.Get(), direction, *transformation);
            });
        }
        const PolycurveView view = View();
        const ToleranceScope tolerances(AsGeometry(), Awareness());
        const auto transformCurves =
            view.HasCurves() ? JointTransform(*transformation, direction, reference_.Get(), view.zs, tolerances)
                             : std::function<void(PolycurveData&)>();
        if (!transformCurves) return store_.TakeOver(DraftOfTransform(direction, *transformation));
        const bool turnsRound = isRing_ && ReversesOrientation(transformation, direction, Extent(), view.points);
        UpdateInReference([&](PolycurveData& data) {
            transformCurves(data);
            return ComPtr<ISpatialReference>(reference_);
        });
        if (turnsRound) store_.Reverse();
    });
}

// ITransform3D. All but moves replace curves by lines.

void PathBase::RequireHeights() {
    if (!IsAwareOf(kVertexZ)) throw FailedCall{Report<ITransform3D>(kNotZAware)};
    if (!HasValid(kVertexZ)) throw FailedCall{Report<ITransform3D>(kMissingZ)};
}

HRESULT PathBase::Move3D(double dx, double dy, double dz) {
    return AtBoundary([&] {
        RequireHeights();
        Check(UsableSteps(dx, dy, dz));
        Check(Move(dx, dy));
        return OffsetAttribute(kVertexZ, dz);
    });
}
HRESULT PathBase::MoveVector3D(IVector3D* vector) {
    WKSPointZ way;
    const HRESULT result = WayAlong(vector, &way);
    return Failed(result) ? result : Move3D(way.x, way.y, way.z);
}

template <class MapVertices>
HRESULT PathBase::RebuildInSpace(MapVertices&& map) {
    return AtBoundary([&] {
        RequireHeights();
        if (store_.PointCount() == 0) return S_OK;
        if (store_.IsPlain()) {
            store_.EditVertices(map);
        } else {
            const ToleranceScope tolerances(AsGeometry(), Awareness());
            PolycurveData lines = LinesForSurface(ViewOfAll(), tolerances);
            WithVertexArrays(lines, map);
            store_.Assign(std::move(lines));
        }
        Forget(PathChange::Anything);
        return S_OK;
    });
}

HRESULT PathBase::Scale3D(IPoint* origin, double sx, double sy, double sz) {
    return !origin ? E_POINTER : RebuildInSpace([&](VertexArrays& vertices) {
        Check(UsableFactors(sx, sy, sz));
        const WKSPointZ o = PositionIn(*origin, reference_.Get());
        if (!HasValue(o.z)) throw FailedCall{Report<ITransform3D>(kMissingZ)};
        MapInSpace(vertices, [&](const WKSPointZ& p) {
            return o + WKSPointZ{sx * (p.x - o.x), sy * (p.y - o.y), sz * (p.z - o.z)};
        });
    });
}
HRESULT PathBase::RotateVector3D(IVector3D* axis, double angle) {
    return !axis ? E_POINTER : RebuildInSpace([&](VertexArrays& vertices) {
        Check(UsableAngle(angle));
        const auto rotation = Create<AffineTransformation3D>();
        Check(rotation->RotateAroundAxis(angle, axis));
        MapInSpace(vertices, [&](const WKSPointZ& p) { return rotation->Forward().Map(p); });
    });
}
HRESULT PathBase::Transform3D(TransformDirection direction, ITransformation* transformation) {
    return !transformation ? E_POINTER : RebuildInSpace([&](VertexArrays& vertices) {
        const auto end =
            TransformPositions(vertices.positions, vertices.zs, reference_.Get(), direction, *transformation);
        if (end) Check(PutSpatialReference(end.Get()));
    });
}

HRESULT PathBase::ToGeocentric(const GeodeticFrame& frame) {
    return RebuildInSpace([&](VertexArrays& vertices) { ZEPH::ToGeocentric(vertices, frame); });
}
HRESULT PathBase::FromGeocentric(const GeodeticFrame& frame) {
    return RebuildInSpace([&](VertexArrays& vertices) { ZEPH::FromGeocentric(vertices, frame); });
}

}  // namespace ZEPH
