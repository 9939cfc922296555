/*
 * Helpers that work on geometries, envelopes and spatial references through their interfaces. The
 * first group turns HRESULT answers into return values and throws on failure, while SnapAttribute,
 * SnapAttributes and WayAlong report an HRESULT themselves. Questions about a reference's grid or
 * longitudes do not fail: a reference that cannot answer counts as having none.
 */
#include "geometry/base/GeometryObject.h"

#include "geometry/points/Point.h"
#include "math/base/Points.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/Segments.h"

namespace ZEPH {

// Any geometry

ComPtr<IGeometry> NewGeometry(const GUID& classId, ISpatialReference* reference) {
    ComPtr<IGeometry> geometry;
    Check(CoCreateInstance(classId, nullptr, IGeometry::Id, reinterpret_cast<void**>(geometry.Receive())));
    Check(geometry->PutSpatialReference(reference));
    return geometry;
}

ComPtr<ISpatialReference> SpatialReferenceOf(IGeometry& geometry) {
    ComPtr<ISpatialReference> reference;
    Check(geometry.GetSpatialReference(reference.Receive()));
    return reference;
}

GeometryTypeCode GeometryTypeOf(IGeometry& geometry) {
    GeometryTypeCode type{};
    Check(geometry.GeometryType(&type));
    return type;
}

bool IsEmptyGeometry(IGeometry& geometry) {
    VARIANT_BOOL isEmpty = VARIANT_FALSE;
    Check(geometry.IsEmpty(&isEmpty));
    // Compared with VARIANT_FALSE because VARIANT_TRUE is -1, not 1.
    return isEmpty != VARIANT_FALSE;
}

void FillEnvelope(IEnvelope& envelope, const WKSEnvelope& extent, const EnvelopeAttributeBlock& ranges,
                  ISpatialReference* reference) {
    const auto& [low, high] = ranges;
    Check(envelope.PutSpatialReference(reference));
    if (const auto awareness = Query<IAttributeAwareness>(&envelope)) {
        // The caller's envelope may carry attributes from earlier use; they are dropped before the
        // new awareness is set, so that none outlive it.
        Check(awareness->DropAttributeBlock());
        Check(awareness->PutAttributeAwareness(low.presence));
    }
    // An empty extent still leaves the envelope with the right reference and awareness, but no
    // coordinates or ranges are put.
    if (IsEmpty(extent)) return Check(envelope.SetEmpty());
    Check(envelope.PutWKSCoords(&extent));
    if (low.presence & kVertexZ) {
        Check(envelope.PutZMin(low.z));
        Check(envelope.PutZMax(high.z));
    }
    if (low.presence & kVertexM) {
        Check(envelope.PutMMin(low.m));
        Check(envelope.PutMMax(high.m));
    }
}

// Grids

// A reference that cannot tell is taken to have no grid; one that has a grid uses it unless it says otherwise.
static bool Snaps(ISpatialReference2* reference, HRESULT (ISpatialReference::*hasPrecision)(VARIANT_BOOL*)) {
    VARIANT_BOOL has = VARIANT_FALSE, uses = VARIANT_TRUE;
    // The method pointer picks the XY or the M question, so both grids share these rules. A null
    // reference does not snap.
    if (!reference || Failed((reference->*hasPrecision)(&has)) || !has) return false;
    const auto precision = Query<IControlPrecision>(reference);
    // Snapping is refused only if the reference offers IControlPrecision, answers the question and
    // says no; a failed call counts as yes.
    return !precision || Failed(precision->GetUsePrecision(&uses)) || uses;
}

bool SnapsXY(ISpatialReference2* reference) { return Snaps(reference, &ISpatialReference::HasXYPrecision); }
bool SnapsM(ISpatialReference2* reference) { return Snaps(reference, &ISpatialReference::HasMPrecision); }

HRESULT SnapAttribute(ISpatialReference2& reference, VertexAttributeRecord& attributes, VertexAttributeType type) {
    // A vertex that lacks the attribute is a success with nothing to do. Otherwise it is snapped
    // as an array of one, with null for the coordinates that must stay as they are.
    if (!(attributes.presence & type)) return S_OK;
    return type == kVertexM ? reference.SnapVertices(1, nullptr, &attributes.m, nullptr)
                            : reference.SnapVertices(1, nullptr, nullptr, &attributes.z);
}

HRESULT SnapAttributes(ISpatialReference2& reference, VertexAttributeRecord& attributes) {
    return SnapAttribute(reference, attributes, ThreadSettings::Current().mSnapInProgress ? kVertexM : kVertexZ);
}

// Moves

std::optional<Longitudes> LongitudesOf(ISpatialReference* reference) {
    Longitudes found{};
    // Stands if the reference is neither geographic nor projected, so that such a one ends as
    // nullopt.
    HRESULT result = E_NOINTERFACE;
    if (const auto geographic = Query<IGeographicCoordinateSystem>(reference)) {
        result = geographic->GetUnitExtents(&found.halfCircle, &found.smallAngle);
    } else if (const auto projected = Query<IProjectedCoordinateSystem>(reference)) {
        result = projected->GetUnitExtents(&found.halfCircle, &found.smallAngle);
    }
    return Succeeded(result) ? std::optional(found) : std::nullopt;
}

HRESULT WayAlong(ICurve* line, ISpatialReference* reference, WKSPoint* way) {
    WKSPointZ inSpace;
    const HRESULT result = WayAlong(line, reference, &inSpace);
    // The height difference is dropped, and the caller's value is written only on success.
    if (Succeeded(result)) *way = {inSpace.x, inSpace.y};
    return result;
}

// Subtracts the start point from the end point, both in the given reference: from (1, 2) to (4, 6)
// the way is (3, 4). Points between the ends play no part.
HRESULT WayAlong(ICurve* line, ISpatialReference* reference, WKSPointZ* way) {
    if (!line) return E_POINTER;
    return AtBoundary([&] {
        const auto own = SpatialReferenceOf(*line);
        const auto from = Create<Point>(), to = Create<Point>();
        Check(line->QueryFromPoint(from.Get()));
        Check(line->QueryToPoint(to.Get()));
        if (!SpatialReferencesEqual(own.Get(), reference)) {
            for (Point* end : {from.Get(), to.Get()}) {
                // Only these two points are projected, never the line itself. They get the line's
                // own reference first, since Project has to know what system their coordinates are
                // in.
                Check(end->PutSpatialReference(own.Get()));
                Check(end->Project(reference));
            }
        }
        const WKSPointZ found = to->PositionZ() - from->PositionZ();
        // Checked before the assignment, so a line without usable ends leaves the caller's value
        // untouched.
        if (IsEmpty(found)) return GEOMETRY_E_EMPTY;
        *way = found;
        return S_OK;
    });
}

}  // namespace ZEPH
