#include "operators/shapepreserving/ShapePreservingProject.h"

#include "geometry/base/PolycurveProjection.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "runtime/ClassTable.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/projecting/HeightProjection.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/systems/SharedSystems.h"

namespace ZEPH {

const ClassRow kShapePreservingProjectClass = RowOf<ShapePreservingProject>();

ShapePreservingProject::ShapePreservingProject() = default;
ShapePreservingProject::~ShapePreservingProject() = default;

HRESULT ShapePreservingProject::SetupSimple(ISpatialReference* source, ISpatialReference* target) {
    return SetupWithTransformation(source, target, TransformDirection::Forward, nullptr, nullptr);
}

HRESULT ShapePreservingProject::SetupWithTransformation(ISpatialReference* source, ISpatialReference* target,
                                                        TransformDirection direction, IUnknown* transformation,
                                                        IGeometry*) {
    if (source_) return E_FAIL;
    if (!source || !target) return E_POINTER;
    return AtBoundary([&] {
        // What cannot be projected at all is told now, and not with the first geometry.
        const ProjectionChoices choices{direction, transformation};
        if (NeedsHeights(source, target, transformation, choices.hint)) HeightStep(*source, *target, choices);
        else PointProjection(source, target, choices);
        source_ = source;
        target_ = target;
        direction_ = direction;
        transformation_ = transformation;
        return S_OK;
    });
}

HRESULT ShapePreservingProject::Project(IGeometry* geometry, IGeometry** result) {
    return ProjectWithDeviation(geometry, 0, 0, result);
}

static bool IsSegment(GeometryTypeCode type) {
    return type == GeometryTypeCode::Line || type == GeometryTypeCode::CircularArc ||
           type == GeometryTypeCode::BezierCurve || type == GeometryTypeCode::EllipticArc;
}

HRESULT ShapePreservingProject::ProjectWithDeviation(IGeometry* geometry, double minSegmentAngle, double maxDeviation,
                                                     IGeometry** result) {
    if (!source_)
        return PostError(kClass, IShapePreservingProject::Id, E_FAIL, u"Its spatial references are not set up.");
    if (!geometry || !result) return E_POINTER;
    *result = nullptr;
    return AtBoundary([&] {
        GeometryTypeCode type{};
        VARIANT_BOOL isEmpty = VARIANT_FALSE;
        Check(geometry->GeometryType(&type));
        Check(geometry->IsEmpty(&isEmpty));
        const auto copyOf = [&] {
            ComPtr<IClone> copy;
            const auto original = Query<IClone>(geometry);
            if (!original) throw FailedCall{E_FAIL};
            Check(original->Clone(copy.Receive()));
            return Query<IGeometry>(copy);
        };
        if (isEmpty) {
            auto copy = copyOf();
            Check(copy->PutSpatialReference(target_.Get()));
            *result = copy.Detach();
            return S_OK;
        }
        // Where a geometry has no reference, its coordinates are those of the source. Others start from their own.
        ComPtr<ISpatialReference> from;
        Check(geometry->GetSpatialReference(from.Receive()));
        const bool isBare = !from;
        if (isBare) from = source_;
        const bool isActive = AreKnown(from.Get(), target_.Get()) && !SpatialReferencesEqual(from.Get(), target_.Get());
        const bool isCurve =
            type == GeometryTypeCode::Polyline || type == GeometryTypeCode::Polygon || (isActive && IsSegment(type));
        if (isActive && isCurve) {
            PolycurveData data = CopyOf(ViewOf(*geometry));
            VARIANT_BOOL isSimple = VARIANT_FALSE;
            if (const auto operators = Query<ITopologicalOperator>(geometry)) operators->IsKnownSimple(&isSimple);
            bool isKnownSimple = isSimple != VARIANT_FALSE;
            ProjectPolycurve(data, isKnownSimple, *from, *target_, {direction_, transformation_.Get()}, {},
                             ShapePreservation{minSegmentAngle, maxDeviation});
            const auto simplicity = isKnownSimple ? PolyBase::Simplicity::Known : PolyBase::Simplicity::Unknown;
            *result = ComPtr<IGeometry>(NewPolycurve(std::move(data), target_.Get(), simplicity)->This()).Detach();
            return S_OK;
        }
        const bool isProjectable = isCurve || IsSegment(type) || type == GeometryTypeCode::Point ||
                                   type == GeometryTypeCode::Multipoint || type == GeometryTypeCode::Envelope ||
                                   type == GeometryTypeCode::MultiPatch;
        if (!isProjectable) return Report<IShapePreservingProject>({E_FAIL, kWrongGeometryKind.text});
        auto copy = copyOf();
        if (isBare) Check(copy->PutSpatialReference(from.Get()));
        if (const auto extended = Query<IGeometry5>(copy)) {
            Check(extended->ProjectEx(target_.Get(), direction_, transformation_.Get(), VARIANT_FALSE, 0, 0,
                                      ProjectionHintDefault));
        } else {
            Check(copy->Project(target_.Get()));  // a segment, which stays one where nothing bends it
        }
        *result = copy.Detach();
        return S_OK;
    });
}

// SpatialReferenceEnvironment

HRESULT SpatialReferenceEnvironment::ProjectPreservingShape(ISpatialReference* source, ISpatialReference* target,
                                                            TransformDirection direction, IUnknown* transformation,
                                                            IGeometry* sourceExtent, IGeometry* geometry,
                                                            IGeometry** projected) {
    if (!source || !target || (geometry && !projected)) return E_POINTER;
    return AtBoundary([&] {
        const auto projector = Create<ShapePreservingProject>();
        Check(projector->SetupWithTransformation(source, target, direction, transformation, sourceExtent));
        if (!geometry) return S_OK;
        return projector->ProjectWithDeviation(geometry, minSegmentAngle_, maxDeviation_, projected);
    });
}

// One period of a system whose maps go on beside themselves.
HRESULT SpatialReferenceEnvironment::GetCoordinateSystemDomain(ISpatialReference* reference, VARIANT_BOOL* wraps,
                                                               WKSEnvelope* domain) {
    if (!reference || !wraps) return E_POINTER;
    *wraps = VARIANT_FALSE;
    return AtBoundary([&] {
        const projection::SystemPair systems = SystemsOf(reference);
        const auto geographic = GeographicOf(systems);
        if (!geographic) return S_FALSE;
        const double half = HalfCircle(geographic->unit->factor);
        const auto map = MapOf(systems);
        if (!map) {
            *wraps = VARIANT_TRUE;
            if (domain) *domain = {-half, -half / 2, half, half / 2};
            return S_OK;
        }
        const auto& shape = ShapeOf(*map);
        if (!shape) return E_FAIL;
        if (!(shape->flags & projection::kRepeats)) return S_FALSE;
        *wraps = VARIANT_TRUE;
        if (!domain) return S_OK;
        WKSPoint edge{shape->centralLongitude / geographic->unit->factor + half, 0};
        Forward(*map, {&edge, 1});
        const double middle = map->values[projection::kFalseEasting], reach = std::abs(edge.x - middle);
        const auto& corners = shape->projected.records[0].points;
        const double unit = map->unit->factor;
        *domain = {middle - reach, corners[0].y / unit, middle + reach, corners[1].y / unit};
        return S_OK;
    });
}

}  // namespace ZEPH
