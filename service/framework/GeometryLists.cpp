#include "service/framework/GeometryLists.h"

#include "geometry/polycurves/PolyBase.h"
#include "math/polycurves/Longitudes.h"
#include "platform/base/Text.h"
#include "runtime/ErrorTexts.h"
#include "service/framework/GeometryServer.h"
#include "service/framework/WireWords.h"
#include "spatialref/systems/GeodeticFrame.h"
#include "zeph/Operators.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

void Fail(const Failure& failure, const GUID& interfaceId) {
    throw FailedCall{PostError(GeometryServer::kClass, interfaceId, failure)};
}

void Fail(HRESULT result, const std::u16string& text, const GUID& interfaceId) {
    throw FailedCall{PostError(GeometryServer::kClass, interfaceId, result, text.c_str())};
}

void FailMissingElement(std::u16string_view name) {
    Fail(E_FAIL, ErrorText(293) + std::u16string(name), IRequestHandler::Id);
}

void FailChoice(std::string_view word, const std::vector<std::string_view>& choices) {
    Fail(E_INVALIDARG,
         ToUtf16("There is no choice named \"" + std::string(word) + "\" here, but only: " + Joined(choices)),
         IRequestHandler::Id);
}

HRESULT MissingArgument(ISpatialReference* reference) {
    if (reference) return E_POINTER;
    return PostError(
        GeometryServer::kClass, IGeometryServer::Id, E_POINTER,
        u"The spatial reference is missing. For coordinates without one, pass a new UnknownCoordinateSystem, "
        u"made by ConstructFromEnvelope for small numbers: else 0.001 is its tolerance.");
}

PreparedReference::PreparedReference(ISpatialReference* given) : ComPtr(given) {
    if (!given) Fail(GeneralFailure(492));
    VARIANT_BOOL hasGrid = VARIANT_FALSE;
    Check(given->HasXYPrecision(&hasGrid));
    const auto own = Query<ISpatialReferenceTolerance>(given);
    double value = 0;
    const bool hasTolerance = !own || (Succeeded(own->GetXYTolerance(&value)) && value == value);
    if (hasGrid && hasTolerance) return;

    ComPtr<IClone> copy;
    Check(Require<IClone>(given, kUnknownSystem)->Clone(copy.Receive()));
    ComPtr::operator=(Require<ISpatialReference>(copy, kUnknownSystem));
    if (!hasGrid) {
        if (const auto precision = Query<IControlPrecision2>(copy)) precision->PutHighPrecision(VARIANT_TRUE);
        if (const auto resolution = Query<ISpatialReferenceResolution>(copy)) resolution->SetDefaultXYResolution();
    }
    if (const auto tolerance = Query<ISpatialReferenceTolerance>(copy)) tolerance->SetDefaultXYTolerance();
}

std::vector<double> NumbersIn(IDoubleArray& list) {
    int32_t count = 0;
    Check(list.GetCount(&count));
    std::vector<double> numbers;
    for (int32_t i = 0; i < count; ++i) Check(list.GetElement(i, &numbers.emplace_back()));
    return numbers;
}

ComPtr<IDoubleArray> ListOf(const std::vector<double>& numbers) {
    auto list = NewObject<IDoubleArray>(CLSID_DoubleArray);
    for (const double number : numbers) Check(list->Add(number));
    return list;
}

GeometryTypeCode TypeOf(IGeometry& geometry) {
    GeometryTypeCode type = GeometryTypeCode::None;
    Check(geometry.GeometryType(&type));
    return type;
}

bool IsEmpty(IGeometry& geometry) {
    VARIANT_BOOL isEmpty = VARIANT_FALSE;
    Check(geometry.IsEmpty(&isEmpty));
    return isEmpty != VARIANT_FALSE;
}

double VertexCount(IGeometry& geometry) {
    int32_t count = 1;
    if (const auto points = Query<IPointCollection>(&geometry)) Check(points->PointCount(&count));
    return count;
}

ComPtr<IGeometry> CopyOf(IGeometry& geometry) {
    ComPtr<IClone> copy;
    Check(Require<IClone>(&geometry, kWrongGeometryKind)->Clone(copy.Receive()));
    return Require<IGeometry>(copy, kWrongGeometryKind);
}

Geometries CopiesOf(const Geometries& geometries) {
    Geometries copies;
    copies.reserve(geometries.size());
    for (const auto& geometry : geometries) copies.push_back(CopyOf(*geometry));
    return copies;
}

void Keep(Geometries& results, ComPtr<IGeometry> result) {
    if (result) WorkLimits::Current().Add(VertexCount(*result));
    results.push_back(std::move(result));
}

void PutReference(const Geometries& geometries, ISpatialReference* reference) {
    for (const auto& geometry : geometries) Check(geometry->PutSpatialReference(reference));
}

void Simplify(IGeometry& geometry, ISpatialReference* reference) {
    if (!reference) throw FailedCall{E_POINTER};
    Check(geometry.PutSpatialReference(reference));
    const GeometryTypeCode type = TypeOf(geometry);
    const bool isPolyline = type == GeometryTypeCode::Polyline;
    if (!isPolyline && type != GeometryTypeCode::Multipoint && type != GeometryTypeCode::Polygon) return;

    const auto topology = Require<ITopologicalOperator2>(&geometry, kWrongGeometryKind);
    if (IsEmpty(geometry)) {
        Check(topology->PutIsKnownSimple(VARIANT_TRUE));
        return;
    }
    // What a caller or a text says of itself does not count.
    Check(topology->PutIsKnownSimple(VARIANT_FALSE));
    if (type == GeometryTypeCode::Multipoint) {  // callers know its points by their order
        VARIANT_BOOL isSimple = VARIANT_FALSE;
        Check(topology->IsSimple(&isSimple));
        if (isSimple) return;
    }
    Check(isPolyline ? Require<IPolyline>(&geometry, kWrongGeometryKind)->SimplifyNonPlanar() : topology->Simplify());
}

void Simplify(const Geometries& geometries, ISpatialReference* reference) {
    ForEach(geometries, reference, [&](IGeometry& geometry) { Simplify(geometry, reference); });
}

// Whether rings jump from 180 to -180. In the plane, their sides there would lead round the world.
static bool CrossesAntimeridian(IGeometry& geometry, ISpatialReference* reference) {
    PolyBase* const area = Query<IGeographicCoordinateSystem>(reference) ? OwnPolycurve(&geometry) : nullptr;
    if (!area || !area->IsPolygon()) return false;
    PolycurveData data = CopyOf(area->View());
    const double halfCircle = HalfCircle(GeodeticFrame::Of(reference).RadiansPerUnit());
    return UnwrapLongitudes(data, halfCircle);
}

void SimplifyForGeodesics(const Geometries& geometries, ISpatialReference* reference) {
    ForEach(geometries, reference, [&](IGeometry& geometry) {
        if (!CrossesAntimeridian(geometry, reference)) Simplify(geometry, reference);
    });
}

}  // namespace ZEPH
