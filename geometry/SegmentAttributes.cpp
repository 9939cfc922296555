/*
 * Carries z, m and id values, and the flags that say which of them are present, between segments
 * and the objects that receive results. The AttributesOf functions read or compute the values at
 * the two ends of a segment, a stretch or a piece. PrepareResult and the PutResult overloads write
 * places, references and attributes into objects supplied by the caller. CollectPointsAt builds a
 * multipoint out of places on one segment.
 */
#include "geometry/SegmentAttributes.h"

#include "geometry/Line.h"
#include "geometry/Point.h"
#include "platform/foundation/Numbers.h"
#include "zeph/ClassIds.h"
#include "zeph/Collections.h"
#include "zeph/Envelopes.h"
#include "zeph/Library.h"

namespace ZEPH {

// Takes over z, m and id but keeps the record's own presence flags, so copying values does not
// change what the record is aware of.
void PutValues(VertexAttributeRecord& record, const VertexAttributeRecord& values) {
    const uint8_t awareness = record.presence;
    record = values;
    record.presence = awareness;
}

// The type is compared as a whole, so a combination of flags matches no branch and writes nothing.
void PutValue(VertexAttributeRecord& record, VertexAttributeType type, double value) {
    if (type == kVertexZ) record.z = value;
    if (type == kVertexM) record.m = value;
    if (type == kVertexID) record.id = ToInt32(value);
}

SegmentAttributeBlock AttributesOfStretch(const SegmentAttributeBlock& block, double fromRatio, double toRatio,
                                          const Tolerances& tolerances) {
    constexpr uint32_t kAll = kVertexZ | kVertexM | kVertexID;
    // A ratio without a value has no place to interpolate at. The answer then carries the
    // awareness of the source but none of its values.
    if (!HasValue(fromRatio) || !HasValue(toRatio)) {
        SegmentAttributeBlock none;
        PutAwareness(none, block.from.presence);
        return none;
    }
    return {Interpolate(block, fromRatio, kAll, tolerances), Interpolate(block, toRatio, kAll, tolerances)};
}

SegmentAttributeBlock AttributesOfPiece(const SegmentAttributeBlock& block, double fromRatio, double toRatio) {
    const auto at = [&](double ratio) {
        if (ratio <= 0) return block.from;
        if (ratio >= 1) return block.to;
        return VertexAttributeRecord{.z = (1 - ratio) * block.from.z + ratio * block.to.z,
                                     .m = (1 - ratio) * block.from.m + ratio * block.to.m,
                                     .presence = block.from.presence};
    };
    return {at(fromRatio), at(toRatio)};
}

SegmentAttributeBlock AttributesOf(ISegment* segment) {
    SegmentAttributeBlock attributes;
    segment->QueryVertexAttributes(VARIANT_TRUE, VARIANT_TRUE, &attributes.from, &attributes.to);
    return attributes;
}

// Old attributes go first and the new awareness is put before the geometry is emptied. A result
// without IAttributeAwareness is just emptied and given the reference.
void PrepareResult(IGeometry* result, ISpatialReference* reference, uint32_t awareness) {
    if (const auto taker = Query<IAttributeAwareness>(result)) {
        taker->DropAttributeBlock();
        if (awareness) taker->PutAttributeAwareness(awareness);
    }
    result->SetEmpty();
    result->PutSpatialReference(reference);
}

void PutResult(IPoint* result, const WKSPoint& place, ISpatialReference* reference,
               const VertexAttributeRecord& attributes) {
    if (const auto taker = Query<IPointAttributes>(result)) {
        taker->DropAttributeBlock();
        taker->PutAttributes(VARIANT_TRUE, VARIANT_TRUE, &attributes);
    } else {
        result->PutZ(attributes.z);
        result->PutM(attributes.m);
        result->PutID(attributes.id);
    }
    result->PutSpatialReference(reference);
    result->PutCoords(place.x, place.y);
}

void PutResult(IEnvelope* result, const WKSEnvelope& extent, ISpatialReference* reference,
               const SegmentAttributeBlock& attributes) {
    PrepareResult(result, reference, attributes.from.presence);
    // An empty extent leaves the envelope emptied, yet with its reference and awareness already
    // set.
    if (IsEmpty(extent)) return;
    result->PutCoords(extent.xMin, extent.yMin, extent.xMax, extent.yMax);
    if (attributes.from.presence & kVertexZ) {
        result->PutZMin(MinValue(attributes, kVertexZ));
        result->PutZMax(MaxValue(attributes, kVertexZ));
    }
    if (attributes.from.presence & kVertexM) {
        result->PutMMin(MinValue(attributes, kVertexM));
        result->PutMMax(MaxValue(attributes, kVertexM));
    }
}

// With an offset, each point is the far end of a normal of that length, and the given value is
// written to it explicitly. The caller's pointer is set only after all points are collected.
HRESULT CollectPointsAt(ISegment* segment, std::span<const double> ratios, VertexAttributeType type, double value,
                        double lateralOffset, IPointCollection** points) {
    return AtBoundary([&] {
        auto collection = CreateObject<IPointCollection>(CLSID_Multipoint);
        if (!collection) return E_NOINTERFACE;
        uint32_t mask = 0;
        // The mask stays 0 when the segment does not offer IAttributeAwareness.
        if (const auto own = Query<IAttributeAwareness>(segment)) own->GetAttributeAwareness(&mask);
        if (const auto awareness = Query<IAttributeAwareness>(collection)) awareness->PutAttributeAwareness(mask);
        for (const double ratio : ratios) {
            const auto point = Create<Point>();
            if (lateralOffset == 0) {
                Check(segment->QueryPoint(Extension::None, ratio, VARIANT_TRUE, point.Get()));
            } else {
                const auto normal = Create<Line>();
                Check(segment->QueryNormal(Extension::None, ratio, VARIANT_TRUE, lateralOffset, normal.Get()));
                Check(normal->QueryToPoint(point.Get()));
                Check(point->PutVertexAttribute(type, value));
            }
            Check(collection->AddPoint(point.Get(), nullptr, nullptr));
        }
        *points = collection.Detach();
        return S_OK;
    });
}

}  // namespace ZEPH
