// Moves and transformations of a surface, and other spatial references. Normals turn with it.

#include "geometry/base/GeocentricVertices.h"
#include "geometry/multipatch/MultiPatch.h"
#include "spatialref/systems/GeodeticFrame.h"

namespace ZEPH {

// Faces and triangles with an empty vertex go, and the others stay.
static void DropWhatIsMissing(VertexArrays& vertices, PatchColumns& columns) {
    std::vector<int32_t> kept;
    PatchColumns rest;
    rest.hasNormals = columns.hasNormals;
    rest.textureDimension = columns.textureDimension;
    rest.materials = std::move(columns.materials);
    const auto isThere = [&](size_t vertex) { return !IsEmpty(vertices.positions[vertex]); };
    const auto startPart = [&](uint32_t word) {
        rest.starts.push_back(static_cast<int32_t>(kept.size()));
        rest.words.push_back(word);
    };
    for (size_t part = 0, next = 0; part < columns.PartCount(); part = next) {
        next = part + 1 + columns.FollowerCount(part);
        const size_t first = columns.Start(part, vertices.Count()), end = columns.Start(next, vertices.Count());
        size_t whole = first;
        while (whole < end && isThere(whole)) ++whole;
        if (whole == end) {
            for (; part < next; ++part) {
                startPart(columns.words[part]);
                for (size_t i = columns.Start(part, end); i < columns.Start(part + 1, end); ++i) {
                    kept.push_back(static_cast<int32_t>(i));
                }
            }
        } else if (!IsRing(columns.Kind(part))) {
            const size_t count = kept.size();
            ForEachTriangle(columns.Kind(part), first, end - first, [&](size_t a, size_t b, size_t c) {
                if (!isThere(a) || !isThere(b) || !isThere(c)) return;
                if (kept.size() == count) startPart(WithKind(columns.words[part], MultiPatchPartType::Triangles));
                for (const size_t i : {a, b, c}) kept.push_back(static_cast<int32_t>(i));
            });
        }
    }
    const auto dimension = static_cast<ptrdiff_t>(columns.textureDimension);
    for (const int32_t i : kept) {
        if (columns.hasNormals) rest.normals.push_back(columns.normals[static_cast<size_t>(i)]);
        const auto texture = columns.textures.begin() + i * dimension;
        rest.textures.insert(rest.textures.end(), texture, texture + dimension);
    }
    vertices = vertices.Pick(kept);
    columns = std::move(rest);
}

// IGeometry5
HRESULT MultiPatch::ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                              VARIANT_BOOL, double, double, uint32_t hint) {
    return AtBoundary([&] {
        if (hint == ProjectionHintTrial) return S_OK;
        if (hint == ProjectionHintEmpty) Check(SetEmpty());
        const bool isPossible = hint != ProjectionHintAssignOnly && store_.Count() > 0 && reference_ && target;
        if (isPossible && NeedsProjection(*reference_, *target, transformation, hint)) {
            VertexArrays vertices = Vertices();
            const size_t arrived = ProjectVertices(vertices, *reference_, *target, {direction, transformation, hint});
            if (arrived == vertices.Count()) {
                store_.PutVertices(std::move(vertices));
                PointsChange();
            } else {
                PatchColumns columns = columns_;
                DropWhatIsMissing(vertices, columns);
                Become(std::move(vertices), std::move(columns), Awareness());
            }
        }
        return PutSpatialReference(target);
    });
}

// ITransform2D, ITransform3D

HRESULT MultiPatch::Move3D(double dx, double dy, double dz) {
    if (const HRESULT result = UsableSteps(dx, dy, dz); Failed(result)) return result;
    return Done([&] {
        auto footprint = std::move(footprint_);
        store_.Edit([&](VertexArrays& vertices) {
            for (WKSPoint& position : vertices.positions) position = position + WKSPoint{dx, dy};
            for (double& z : vertices.zs) z += dz;
        });
        PointsChange();
        if (footprint) Check(RequiredInterface<ITransform2D>(footprint)->Move(dx, dy));
        footprint_ = std::move(footprint);
    });
}

HRESULT MultiPatch::Transform(TransformDirection direction, ITransformation* transformation) {
    const HRESULT result = MultiPatchLayers::Transform(direction, transformation);
    PointsChange();
    return result;
}

static constexpr Failure kNotATransformation = InvalidArgument(374);

// A normal goes the way that a point beside the origin goes.
template <class Map>
static void TurnNormals(std::vector<VertexNormal>& normals, Map&& map) {
    const WKSPointZ origin = map(WKSPointZ{});
    for (VertexNormal& normal : normals) {
        const WKSPointZ turned = Unit(map(WKSPointZ{normal[0], normal[1], normal[2]}) - origin);
        normal = {static_cast<float>(turned.x), static_cast<float>(turned.y), static_cast<float>(turned.z)};
    }
}

HRESULT MultiPatch::Rotate(IPoint* origin, double angle) {
    const HRESULT result = MultiPatchLayers::Rotate(origin, angle);
    if (Failed(result)) return result;
    return Done([&] {
        const Affine2 turn = Affine2::Rotate(angle);
        TurnNormals(columns_.normals, [&](const WKSPointZ& p) {
            const WKSPoint turned = turn.Map({p.x, p.y});
            return WKSPointZ{turned.x, turned.y, p.z};
        });
    });
}

HRESULT MultiPatch::RotateVector3D(IVector3D* axis, double angle) {
    return !axis ? E_POINTER : Done([&] {
        Check(UsableAngle(angle));
        const auto rotation = Create<AffineTransformation3D>();
        Check(rotation->RotateAroundAxis(angle, axis));
        Check(MultiPatchLayers::RotateVector3D(axis, angle));
        TurnNormals(columns_.normals, [&](const WKSPointZ& p) { return rotation->Forward().Map(p); });
        PointsChange();
    });
}

HRESULT MultiPatch::Transform3D(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    const auto usable = Query<ITransformation>(transformation);
    if (!usable) return Report<ITransform3D>(kNotATransformation);
    return AtBoundary([&] {
        if (!HasValid(kVertexZ) && store_.Count() > 0) return Report<ITransform3D>(kMissingZ);
        Check(MultiPatchLayers::Transform(direction, transformation));
        uint32_t dimension = 2;
        const auto properties = Query<ITransformationProperties>(transformation);
        if (properties) Check(properties->GetCoordinateDimension(&dimension));
        if (dimension == 3 && !EndsOf(*transformation, direction).target) {
            TurnNormals(columns_.normals, [&](WKSPointZ p) {
                Check(transformation->TransformCoordinates(direction, 1, &p.x, &p.x));
                return p;
            });
        }
        PointsChange();
        return S_OK;
    });
}

// ITransform3D2

HRESULT MultiPatch::ConvertToGeocentric() {
    const auto geographic = GeographicSystemOf(reference_.Get());
    if (!geographic) return Report<ITransform3D2>(kNoGlobe);
    return ConvertWhole(*this, [&] {
        const GeodeticFrame frame = GeodeticFrame::Of(geographic.Get());
        const auto geocentric = GeocentricReference(frame, *geographic);
        Check(Project(geographic.Get()));
        store_.Edit([&](VertexArrays& vertices) { ToGeocentric(vertices, frame); });
        PointsChange();
        return PutSpatialReference(geocentric.Get());
    });
}

HRESULT MultiPatch::ConvertFromGeocentric(ISpatialReference* target) {
    const auto geographic = GeographicSystemOf(target);
    if (!geographic) return Report<ITransform3D2>(kNoGlobe);
    return ConvertWhole(*this, [&] {
        const GeodeticFrame frame = GeodeticFrame::Of(geographic.Get());
        store_.Edit([&](VertexArrays& vertices) {
            vertices.zs.resize(vertices.Count(), kNoValue);
            FromGeocentric(vertices, frame);
        });
        PointsChange();
        Check(PutSpatialReference(geographic.Get()));
        return Project(target);
    });
}

}  // namespace ZEPH
