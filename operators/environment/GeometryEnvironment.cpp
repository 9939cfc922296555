/*
 * Keeps the environment's settings, serves as its own class factory, and passes geometry
 * operations on after checking or converting their arguments. The settings live in the
 * ThreadSettings of the calling thread, so what one thread sets doesn't reach another. Setters
 * that check a value do so before they write, so a refused one leaves the old setting in place.
 * Work that may throw runs inside AtBoundary, which turns the exception into an HRESULT.
 */
#include "operators/environment/GeometryEnvironment.h"

#include <chrono>
#include <thread>

#include "geometry/base/GeometryObject.h"
#include "geometry/segments/SegmentPairs.h"
#include "runtime/ClassTable.h"
#include "runtime/LiveObjects.h"
#include "runtime/ThreadInstances.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/environment/DomainExtents.h"
#include "spatialref/projecting/PointProjection.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Collections.h"
#include "zeph/Envelopes.h"
#include "zeph/Segments.h"

namespace ZEPH {

// The usual row with one change, made in a lambda so that the row itself can be const. One
// instance per thread goes with settings that are kept per thread, and CreateInstance relies on an
// existing instance too.
const ClassRow kGeometryEnvironmentClass = [] {
    ClassRow row = RowOf<GeometryEnvironment>();
    row.onePerThread = true;
    return row;
}();

// The row is the key to the instance this thread holds, so it has to be the same one that asks for
// one per thread.
void GeometryEnvironment::WhenIdle() { LetGoOfThreadInstance(kGeometryEnvironmentClass); }

// IGeometryEnvironment to IGeometryEnvironment5

static constexpr Failure kLimitTooSmall = InvalidArgument(364), kUnusableLimit = InvalidArgument(365);

// Looked up on each call instead of being kept, so that a call reaches the settings of the thread
// it runs on.
static ThreadSettings& Settings() { return ThreadSettings::Current(); }

HRESULT GeometryEnvironment::PutMaxNoDiceLimit(int32_t limit) {
    // 3 is the smallest limit accepted.
    if (limit < 3) return Report<IGeometryEnvironment>(kLimitTooSmall);
    Settings().cMaxNoDiceLimit = limit;
    return S_OK;
}
HRESULT GeometryEnvironment::GetMaxNoDiceLimit(int32_t* limit) { return Give(limit, Settings().cMaxNoDiceLimit); }

HRESULT GeometryEnvironment::PutDensifyMaxSegmentLength(double length) {
    // Only a length without a value is refused. Negative ones are stored as 0: -5 reads back as 0,
    // 2.5 as 2.5.
    if (!HasValue(length)) return Report<IGeometryEnvironment>(kUnusableLimit);
    Settings().defaultMaxSegmentLength = length > 0 ? length : 0;
    return S_OK;
}
HRESULT GeometryEnvironment::GetDensifyMaxSegmentLength(double* length) {
    return Give(length, Settings().defaultMaxSegmentLength);
}

HRESULT GeometryEnvironment::PutQuietUnsupportedPairs(VARIANT_BOOL quiet) {
    // Stored and returned without conversion, unlike the flags that go through PutFlag and
    // ToVariantBool.
    Settings().lenientOperands = quiet;
    return S_OK;
}
HRESULT GeometryEnvironment::GetQuietUnsupportedPairs(VARIANT_BOOL* quiet) {
    return Give(quiet, Settings().lenientOperands);
}

HRESULT GeometryEnvironment::PutDensifyMaxAngle(double radians) {
    // Written as a negation so that NaN is refused too, since `radians <= 0` would let it through.
    // Zero is refused as well.
    if (!(radians > 0)) return Report<IGeometryEnvironment>(kUnusableLimit);
    Settings().defaultMaxDeviationAngle = radians;
    return S_OK;
}
HRESULT GeometryEnvironment::GetDensifyMaxAngle(double* radians) {
    return Give(radians, Settings().defaultMaxDeviationAngle);
}

HRESULT GeometryEnvironment::PutDensifyMaxDeviation(double deviation) {
    // Refuses NaN in the same way, but 0 is allowed here, unlike for the angle.
    if (!(deviation >= 0)) return Report<IGeometryEnvironment>(kUnusableLimit);
    Settings().defaultMaxDeviation = deviation;
    return S_OK;
}
HRESULT GeometryEnvironment::GetDensifyMaxDeviation(double* deviation) {
    return Give(deviation, Settings().defaultMaxDeviation);
}

HRESULT GeometryEnvironment::PutSpareSetting(VARIANT_BOOL value) {
    Settings().spareSetting = value;
    return S_OK;
}
HRESULT GeometryEnvironment::GetSpareSetting(VARIANT_BOOL* value) { return Give(value, Settings().spareSetting); }

// Takes the setting by reference and makes a bool of the value, so a caller who puts 1 reads back
// VARIANT_TRUE.
static HRESULT PutFlag(bool& setting, VARIANT_BOOL value) {
    setting = value != VARIANT_FALSE;
    return S_OK;
}
HRESULT GeometryEnvironment::GetDicePolygons(VARIANT_BOOL* dice) {
    return Give(dice, ToVariantBool(Settings().dicePolygons));
}
HRESULT GeometryEnvironment::PutDicePolygons(VARIANT_BOOL dice) { return PutFlag(Settings().dicePolygons, dice); }
HRESULT GeometryEnvironment::GetUseOwnPolygonSplit(VARIANT_BOOL* ownSplit) {
    return Give(ownSplit, ToVariantBool(Settings().useOwnPolygonSplit));
}
HRESULT GeometryEnvironment::PutUseOwnPolygonSplit(VARIANT_BOOL ownSplit) {
    return PutFlag(Settings().useOwnPolygonSplit, ownSplit);
}
HRESULT GeometryEnvironment::GetShapeDrawingOption(VARIANT_BOOL* option) {
    return Give(option, ToVariantBool(Settings().showsTinyShapes));
}
HRESULT GeometryEnvironment::PutShapeDrawingOption(VARIANT_BOOL option) {
    return PutFlag(Settings().showsTinyShapes, option);
}

HRESULT GeometryEnvironment::GetProjectDensifyMaxSegmentLength(double* length) {
    return Give(length, Settings().defaultProjectDensification);
}
HRESULT GeometryEnvironment::PutProjectDensifyMaxSegmentLength(double length) {
    // A length without a value counts as 0 here, where PutDensifyMaxSegmentLength refuses it.
    Settings().defaultProjectDensification = HasValue(length) ? length : 0;
    return S_OK;
}

// IClassFactory

HRESULT GeometryEnvironment::CreateInstance(IUnknown* outer, const GUID& id, void** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    // Makes nothing new: the factory is the environment itself, and what it gives out is another
    // interface of this very object. With an outer object, interfaces other than IUnknown are
    // refused.
    return outer && id != IUnknown::Id ? E_INVALIDARG : QueryInterface(id, object);
}

HRESULT GeometryEnvironment::LockServer(int32_t lock) {
    // A lock counts like one more live object, so each lock has to be matched by a later call with
    // 0.
    lock ? liveObjects.Begin() : liveObjects.End();
    return S_OK;
}

// Operators that check or convert what the caller passes

HRESULT GeometryEnvironment::ClassifyTurn(ISegment* first, ISegment* next, uint32_t* turnCode) {
    // The pointers go on unchecked. AtBoundary only deals with what is thrown.
    return AtBoundary([&] { return operators::TurnCode(first, next, turnCode); });
}

HRESULT GeometryEnvironment::QueryNearestPoints(double searchBound, IGeometry* a, IGeometry* b, VARIANT_BOOL inSpace,
                                                int32_t disjointHint, IPoint* onA, IPoint* onB, int32_t* indexOnA,
                                                int32_t* indexOnB, double* distance) {
    // Whatever is not zero asks for distances in space, not just VARIANT_TRUE.
    const auto space = inSpace ? operators::Space::ThreeDimensions : operators::Space::Plane;
    return operators::NearestPoints(searchBound, a, b, space, disjointHint, onA, onB, indexOnA, indexOnB, distance);
}

HRESULT GeometryEnvironment::ReturnGeodesicDistance(double searchBound, ISpatialReference* reference, IGeometry* a,
                                                    IGeometry* b, int32_t disjointHint, IPoint* onA, IPoint* onB,
                                                    VARIANT_BOOL densify, GeodeticType segmentType,
                                                    GeodeticType distanceType, double* distance) {
    return operators::GeodesicDistance(searchBound, reference, a, b, disjointHint, onA, onB, densify != VARIANT_FALSE,
                                       segmentType, distanceType, distance);
}

HRESULT GeometryEnvironment::IntersectSegments(ISegment* a, uint32_t extensionA, ISegment* b, uint32_t extensionB,
                                               uint16_t* count, IPoint* const* points, double* ratiosA, double* ratiosB,
                                               uint32_t* touches) {
    // The interface doesn't say how large the caller's arrays are, so this fixed capacity is
    // passed on. `points` and the ratio arrays have to be sized with it in mind.
    constexpr int32_t kCapacity = 15;
    if (!a || !b) return E_POINTER;
    return AtBoundary([&] {
        return operators::IntersectSegments(a, extensionA, b, extensionB, kCapacity, count, points, ratiosA, ratiosB,
                                            touches);
    });
}

// IConstructCircularArcImpl, IConstructMultipointImpl: the target's own methods

template <class Construct>
static HRESULT ConstructOn(ICircularArc* result, Construct&& construct) {
    // The arc has to offer IConstructCircularArc itself, since the construction runs on it and
    // changes it in place. `constructions` holds the interface until construct has returned.
    if (!result) return E_POINTER;
    const auto constructions = Query<IConstructCircularArc>(result);
    return constructions ? construct(*constructions) : E_NOINTERFACE;
}

HRESULT GeometryEnvironment::ConstructFilletThroughPoint(ICircularArc* result, ISegment* first, ISegment* second,
                                                         IPoint* point, IPoint* hint) {
    return ConstructOn(result, [&](IConstructCircularArc& arc) {
        return arc.ConstructFilletThroughPoint(first, second, point, hint);
    });
}

HRESULT GeometryEnvironment::ConstructFilletWithRadius(ICircularArc* result, ISegment* first, ISegment* second,
                                                       double radius, IPoint* hint) {
    return ConstructOn(
        result, [&](IConstructCircularArc& arc) { return arc.ConstructFilletWithRadius(first, second, radius, hint); });
}

HRESULT GeometryEnvironment::QueryFilletRadiusRange(ISegment* first, ISegment* second, IPoint* hint, double* minRadius,
                                                    double* maxRadius) {
    return AtBoundary([&] {
        // The range is asked of an arc, but the caller passes none. A temporary one provides the
        // method and is released on return.
        const auto arc = RequiredInterface<IConstructCircularArc>(NewGeometry(CLSID_CircularArc, nullptr));
        return arc->QueryFilletRadiusRange(first, second, hint, minRadius, maxRadius);
    });
}

HRESULT GeometryEnvironment::ConstructTangentPoints(IMultipoint* result, ICurve* curve, IPoint* point) {
    if (!result || !curve || !point) return E_POINTER;
    return AtBoundary([&] { return operators::ConstructTangentPoints(result, curve, point); });
}

// IConstructAngle

HRESULT GeometryEnvironment::ConstructThreePoint(IPoint* from, IPoint* vertex, IPoint* to, double* angle) {
    if (!from || !vertex || !to || !angle) return E_POINTER;
    return AtBoundary([&] {
        // The references are compared before the points are read, so points that differ in
        // reference and are empty too get the first message. `vertex` and `to` are each compared
        // with `from`.
        if (!SpatialReferencesMatch(from, vertex) || !SpatialReferencesMatch(from, to)) {
            return Report<IConstructAngle>(kDifferentSpatialReferences);
        }
        for (IPoint* const point : {from, vertex, to}) {
            if (ZEPH::IsEmpty(PositionOf(point))) return Report<IConstructAngle>(kEmptyGeometry);
        }
        // The angle is the one at the middle point. Its argument order matters: from, vertex, to.
        return Give(angle, AngleAt(PositionOf(from), PositionOf(vertex), PositionOf(to)));
    });
}

HRESULT GeometryEnvironment::ConstructLine(ILine* line, double* angle) {
    if (!line || !angle) return E_POINTER;
    *angle = kNoValue;
    // The line's own result isn't passed on. Where it writes no angle, the caller gets kNoValue
    // along with S_OK.
    line->Angle(angle);
    return S_OK;
}

// IConstructDomainExtent, IConstructDomainExtent2

HRESULT GeometryEnvironment::ConstructXYDomain(IEnvelope* extent, double precision, IEnvelope** domain) {
    if (!extent) return E_POINTER;
    return GiveMade(domain, [&] {
        const WKSEnvelope wanted = DomainAround(RectOf(extent), SpatialReferenceOf(*extent).Get(), precision);
        // The domain starts as a clone, so it takes over the spatial reference and leaves the
        // caller's extent alone. Only the rectangle is then replaced by the one worked out above.
        ComPtr<IClone> copy;
        Check(RequiredInterface<IClone>(extent)->Clone(copy.Receive()));
        auto made = RequiredInterface<IEnvelope>(copy);
        Check(made->PutCoords(wanted.xMin, wanted.yMin, wanted.xMax, wanted.yMax));
        return made;
    });
}

HRESULT GeometryEnvironment::ConstructValueDomain(double min, double max, double precision, double* domainMin,
                                                  double* domainMax) {
    if (!domainMin || !domainMax) return E_POINTER;
    *domainMin = *domainMax = 0;
    // Both results are 0 by now, so a range for which no domain is found leaves 0 and 0 together
    // with E_FAIL.
    const auto domain = DomainOfValues(min, max, precision);
    if (!domain) return E_FAIL;
    *domainMin = domain->min;
    *domainMax = domain->max;
    return S_OK;
}

HRESULT GeometryEnvironment::ConstructValueDomainFor(ISpatialReference* reference, double min, double max,
                                                     double precision, double* domainMin, double* domainMax,
                                                     double* usedPrecision) {
    constexpr Failure kDoesNotFit{Result(0x80040206), 245};
    if (!domainMin || !domainMax) return E_POINTER;
    *domainMin = *domainMax = 0;
    // Differs from ConstructValueDomain in that the reference has a say in the domain, and a
    // failure is reported with a message instead of a bare E_FAIL.
    const auto domain = DomainOfValues(reference, min, max, precision);
    if (!domain) return Report<IConstructDomainExtent>(kDoesNotFit);
    *domainMin = domain->min;
    *domainMax = domain->max;
    // Optional, and written only on success. The caller learns the precision that belongs to the
    // domain, which is why it is a result beside the `precision` passed in.
    if (usedPrecision) *usedPrecision = domain->precision;
    return S_OK;
}

// IGeometryEnvironmentImpl

HRESULT GeometryEnvironment::SimulateWorkload(IGeometry* geometry, const char16_t*, double) {
    if (!geometry) return E_POINTER;
    // Computes nothing and only keeps the calling thread waiting, in proportion to the number of
    // points. The text and the number that callers pass aren't used.
    return AtBoundary([&]() -> HRESULT {
        int32_t count = 0;
        switch (GeometryTypeOf(*geometry)) {
            case GeometryTypeCode::GeometryBag: {
                const auto members = RequiredInterface<IGeometryCollection>(geometry);
                Check(members->GeometryCount(&count));
                for (int32_t i = 0; i < count; ++i) {
                    ComPtr<IGeometry> member;
                    Check(members->GetGeometry(i, member.Receive()));
                    // Members run one after another, so their waiting times add up, and bags
                    // inside bags are followed. The result isn't looked at: a point among the
                    // members answers S_FALSE, and the bag goes on and still returns S_OK.
                    SimulateWorkload(member.Get(), nullptr, 0);
                }
                return S_OK;
            }
            case GeometryTypeCode::Polyline:
            case GeometryTypeCode::Polygon:
            case GeometryTypeCode::Path:
            case GeometryTypeCode::Ring:
                Check(RequiredInterface<IPointCollection>(geometry)->PointCount(&count));
                // Ten milliseconds per point, so a line of 250 points takes about 2.5 seconds.
                std::this_thread::sleep_for(count * std::chrono::milliseconds(10));
                return S_OK;
            // Tells the caller that this kind of geometry caused no waiting.
            default: return S_FALSE;
        }
    });
}

HRESULT GeometryEnvironment::ProjectPoints(int32_t count, WKSPoint* points, ISpatialReference* from,
                                           ISpatialReference* to, uint32_t* arrived, TransformDirection direction,
                                           IUnknown* transformation, uint32_t hint, VARIANT_BOOL keepRange) {
    // No points at all are fine as long as the count is 0. Negative counts are refused next,
    // before the casts to unsigned types could make huge numbers of them.
    if (!arrived || (!points && count > 0)) return E_POINTER;
    if (count < 0) return E_INVALIDARG;
    *arrived = static_cast<uint32_t>(count);
    // Nothing to project: the points stay as they are and all count as arrived. `from == to`
    // compares addresses, so two equal but separate references still go through the projection.
    if (count == 0 || !from || !to || from == to || hint == ProjectionHintAssignOnly) return S_OK;
    return AtBoundary([&] {
        const ProjectionChoices choices{direction, transformation, hint, keepRange != VARIANT_FALSE};
        const std::span<WKSPoint> positions(points, static_cast<size_t>(count));
        ProjectPositions(*from, *to, choices, positions, {});
        // Points that are empty after projecting are dropped and the rest close up in their old
        // order. If the second of four is lost, the first three slots hold the first, third and
        // fourth, and `arrived` is 3. Slots from `arrived` on hold nothing of use, and the old
        // indices no longer match.
        const auto left =
            std::remove_if(positions.begin(), positions.end(), [](const WKSPoint& p) { return IsEmpty(p); });
        *arrived = static_cast<uint32_t>(left - positions.begin());
        return S_OK;
    });
}

}  // namespace ZEPH
