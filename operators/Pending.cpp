// What waits for a part of the library that is not built yet. Each function is declared where it will stand for good;
// this file shrinks to nothing.

#include "geometry/curves/BezierCurve.h"
#include "geometry/segments/CircularArc.h"
#include "geometry/curves/EllipticArc.h"
#include "geometry/points/Envelope.h"
#include "geometry/points/EnvelopeProjection.h"
#include "geometry/segments/Line.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/base/OperatorBodies.h"
#include "spatialref/projecting/PointProjection.h"
#include "spatialref/systems/Horizons.h"
#include "spatialref/systems/ProjectedCoordinateSystem.h"
#include "spatialref/systems/ProjectionCheck.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/datum/HeightTransformations.h"
#include "geometry/primitives/RayHits.h"
#include "operators/environment/EnvironmentBodies.h"

namespace ZEPH {

// spatialref/Horizons.cpp

HorizonArea AreaWithin(const projection::Horizon&, double, ISpatialReference*) { throw FailedCall{E_NOTIMPL}; }
ComPtr<IGeometryCollection> SeamsOf(const projection::Horizon&, double, ISpatialReference*) {
    throw FailedCall{E_NOTIMPL};
}
HRESULT ProjectedCoordinateSystem::ShiftHorizon(int32_t, IGeometry**) { return E_NOTIMPL; }
HRESULT ProjectedCoordinateSystem::GetMeridianLine(uint32_t*, const WKSPoint**, uint32_t*, const int32_t**,
                                                   VARIANT_BOOL*) {
    return E_NOTIMPL;
}

// spatialref/ProjectionCheck.cpp

HRESULT CheckProjectionFrom(ISpatialReference*, IGeometry*, ISpatialReference*, TransformDirection&, ITransformation**,
                            uint32_t&) {
    return E_NOTIMPL;
}

// transform/EnvironmentPaths.cpp: lists of vertical transformations, and paths and expressions, which may hold them

HRESULT SpatialReferenceEnvironment::CreatePredefinedVerticalTransformations(IObjectSet**) { return E_NOTIMPL; }
HRESULT SpatialReferenceEnvironment::GetCachedVerticalTransformations(IObjectSet**) { return E_NOTIMPL; }
HRESULT SpatialReferenceEnvironment::GetDefaultTransformationForward(VARIANT_BOOL, ISpatialReference*,
                                                                     ISpatialReference*, ITransformation**) {
    return E_NOTIMPL;
}
HRESULT SpatialReferenceEnvironment::CreateTransformationFromExpression(const char16_t*, VARIANT_BOOL, VARIANT_BOOL,
                                                                        ITransformation**, VARIANT_BOOL*) {
    return E_NOTIMPL;
}
HRESULT SpatialReferenceEnvironment::CreateTransformationPath(ISpatialReference*, ISpatialReference*, int32_t,
                                                              ITransformation**, ITransformation**, VARIANT_BOOL*) {
    return E_NOTIMPL;
}
HRESULT SpatialReferenceEnvironment::ValidateTransformationPath(VARIANT_BOOL, ISpatialReference*, ISpatialReference*,
                                                                ITransformation*, VARIANT_BOOL*) {
    return E_NOTIMPL;
}

// transform/HeightTransformations.cpp, and the half of GeoTransformationOperationSet that carries heights

ComPtr<ITransformation> HeightTransformationBetween(ISpatialReference*, ISpatialReference*, TransformDirection&) {
    throw FailedCall{E_NOTIMPL};
}
std::vector<ComPtr<ITransformation>> HeightCandidates(ISpatialReference*, ISpatialReference*,
                                                      const projection::CandidateQuery&) {
    throw FailedCall{E_NOTIMPL};
}
HRESULT GeoTransformationOperationSet::SetHV(TransformDirection, IHVCompositeDatumTransformation*) { return E_NOTIMPL; }
HRESULT GeoTransformationOperationSet::GetHV(ISpatialReference*, ISpatialReference*, TransformDirection*,
                                             IHVCompositeDatumTransformation**) {
    return E_NOTIMPL;
}
HRESULT GeoTransformationOperationSet::ContainsHV(TransformDirection, IHVCompositeDatumTransformation*, VARIANT_BOOL*) {
    return E_NOTIMPL;
}
HRESULT GeoTransformationOperationSet::NextHV(TransformDirection*, IHVCompositeDatumTransformation**) {
    return E_NOTIMPL;
}
HRESULT GeoTransformationOperationSet::CountHV(int32_t*) { return E_NOTIMPL; }
HRESULT GeoTransformationOperationSet::RemoveHV(TransformDirection, IHVCompositeDatumTransformation*) {
    return E_NOTIMPL;
}
HRESULT GeoTransformationOperationSet::RemoveHVByPair(ISpatialReference*, ISpatialReference*) { return E_NOTIMPL; }

// operators/ShapePreservingProjection.cpp

HRESULT SpatialReferenceEnvironment::ProjectPreservingShape(ISpatialReference*, ISpatialReference*, TransformDirection,
                                                            IUnknown*, IGeometry*, IGeometry*, IGeometry**) {
    return E_NOTIMPL;
}
HRESULT SpatialReferenceEnvironment::GetCoordinateSystemDomain(ISpatialReference*, VARIANT_BOOL*, WKSEnvelope*) {
    return E_NOTIMPL;
}

// geometry/primitives/RayHits.cpp

std::vector<SightHit> HitsOnTriangles(const SightLine&, IGeometry&, const Tolerances&) { throw FailedCall{E_NOTIMPL}; }

// geometry/EnvelopeProjection.cpp

HRESULT Envelope::ProjectToEnvelopeBag(double, int32_t, ISpatialReference*, TransformDirection, IUnknown*,
                                       IGeometryBag**) {
    return E_NOTIMPL;
}
HRESULT ProjectBox(const WKSEnvelopeZ&, ISpatialReference&, ISpatialReference&, TransformDirection, IUnknown*, uint32_t,
                   std::vector<WKSEnvelopeZ>*) {
    return E_NOTIMPL;
}

// operators/HeightProjection.cpp

size_t ProjectWithHeights(ISpatialReference&, ISpatialReference&, const ProjectionChoices&, std::span<WKSPoint>,
                          std::span<double>) {
    throw FailedCall{E_NOTIMPL};
}

namespace operators {

HRESULT PolesInGeometry(IGeometry*, IProjectedCoordinateSystem*, uint32_t*, uint32_t*) { return E_NOTIMPL; }
HRESULT PolesInEnvelope(const WKSEnvelope*, IProjectedCoordinateSystem*, uint32_t*, uint32_t*) { return E_NOTIMPL; }

}  // namespace operators

}  // namespace ZEPH
