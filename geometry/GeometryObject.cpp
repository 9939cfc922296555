/*
 * Answers questions about spatial references that geometry classes share: whether coordinates snap
 * to a grid, what half a turn measures, and which way a line leads in given coordinates. Optional
 * interfaces are asked for at run time, and an absent one leads to a default or an empty answer.
 * Nothing is kept between calls; only the thread's settings decide in SnapAttributes whether
 * measures or heights move.
 */
#include "geometry/GeometryObject.h"

#include "geometry/Point.h"
#include "platform/foundation/Points.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/Comparison.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/Segments.h"

namespace ZEPH {

static bool Snaps(ISpatialReference2* reference, HRESULT (ISpatialReference::*hasPrecision)(VARIANT_BOOL*)) {
    // `uses` starts as true, so a reference without IControlPrecision counts as wanting its grid
    // used.
    VARIANT_BOOL has = VARIANT_FALSE, uses = VARIANT_TRUE;
    if (!reference || Failed((reference->*hasPrecision)(&has)) || !has) return false;
    if (const auto precision = Query<IControlPrecision>(reference)) precision->GetUsePrecision(&uses);
    return uses != VARIANT_FALSE;
}

bool SnapsXY(ISpatialReference2* reference) { return Snaps(reference, &ISpatialReference::HasXYPrecision); }
bool SnapsM(ISpatialReference2* reference) { return Snaps(reference, &ISpatialReference::HasMPrecision); }

HRESULT SnapAttributes(ISpatialReference2& reference, VertexAttributeRecord& attributes) {
    const VertexAttributeType moved = ThreadSettings::Current().mSnapInProgress ? kVertexM : kVertexZ;
    if (!(attributes.presence & moved)) return S_OK;
    // The null arrays leave their values out, so one call moves either m or z, never both.
    return reference.SnapVertices(1, nullptr, moved == kVertexM ? &attributes.m : nullptr,
                                  moved == kVertexZ ? &attributes.z : nullptr);
}

std::optional<Longitudes> LongitudesOf(ISpatialReference* reference) {
    Longitudes found{};
    // Stays a failure when the reference has neither interface, which ends in nullopt.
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
    // A failure leaves the caller's `way` as it was.
    if (Succeeded(result)) *way = {inSpace.x, inSpace.y};
    return result;
}

HRESULT WayAlong(ICurve* line, ISpatialReference* reference, WKSPointZ* way) {
    if (!line) return E_POINTER;
    return AtBoundary([&] {
        ComPtr<ISpatialReference> own;
        line->GetSpatialReference(own.Receive());
        const auto from = Create<Point>(), to = Create<Point>();
        Check(line->QueryFromPoint(from.Get()));
        Check(line->QueryToPoint(to.Get()));
        if (!SpatialReferencesEqual(own.Get(), reference)) {
            for (Point* end : {from.Get(), to.Get()}) {
                // The ends need the line's own reference first, since Project starts from the
                // coordinates it names.
                end->PutSpatialReference(own.Get());
                Check(end->Project(reference));
            }
        }
        *way = to->PositionZ() - from->PositionZ();
        return S_OK;
    });
}

}  // namespace ZEPH
