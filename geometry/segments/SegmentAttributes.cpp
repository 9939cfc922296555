/*
 * Works out what the end records become when a segment is cut, and carries them to the points,
 * lines and envelopes that are given out. One group of functions calculates on records alone: a
 * stretch interpolates each attribute, while a piece keeps IDs at the original ends. The other
 * group goes through interfaces, emptying a result and setting its awareness and reference before
 * values and position are put in. CollectPointsAt joins both sides, asking the segment itself for
 * each point.
 */
#include "geometry/base/PointAnswers.h"
#include "geometry/segments/SegmentAttributes.h"

#include <cmath>

#include "geometry/segments/Line.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "math/base/Numbers.h"
#include "zeph/Collections.h"

namespace ZEPH {

void PutValues(VertexAttributeRecord& record, const VertexAttributeRecord& values) {
    // The assignment below overwrites the whole record, presence included, so the awareness is set
    // aside first and put back.
    const uint8_t awareness = record.presence;
    record = values;
    record.presence = awareness;
}

void PutValue(VertexAttributeRecord& record, VertexAttributeType type, double value) {
    // Exactly one type is expected; a combination of flags matches no line and leaves the record
    // alone.
    if (type == kVertexZ) record.z = value;
    if (type == kVertexM) record.m = value;
    if (type == kVertexID) record.id = ToInt32(value);
}

SegmentAttributeBlock AttributesOfStretch(const SegmentAttributeBlock& block, double fromRatio, double toRatio) {
    constexpr uint32_t kAll = kVertexZ | kVertexM | kVertexID;
    // One missing ratio is enough to leave both ends without values, but the stretch stays as
    // aware as the segment was.
    if (!HasValue(fromRatio) || !HasValue(toRatio)) {
        SegmentAttributeBlock none;
        PutAwareness(none, block.from.presence);
        return none;
    }
    // All three attributes are asked for, aware or not, so values held without awareness are not
    // lost in a cut.
    return {Interpolate(block, fromRatio, kAll), Interpolate(block, toRatio, kAll)};
}

SegmentAttributeBlock AttributesOfPiece(const SegmentAttributeBlock& block, double fromRatio, double toRatio) {
    // Equal ends give that very value. Where the first has none, std::lerp would answer the second.
    const auto between = [](double from, double to, double ratio) {
        // Heights 10 and 20 at ratio 0.25 give 12.5.
        return HasValue(from) ? std::lerp(from, to, ratio) : from;
    };
    // At 0 and 1 or beyond, the end record is taken whole, ID included. In between no ID is set.
    // Heights 10 and 30 cut at 0.5 give pieces from 10 to 20 and from 20 to 30, and the shared
    // vertex gets no ID from either end.
    const auto at = [&](double ratio) {
        if (ratio <= 0) return block.from;
        if (ratio >= 1) return block.to;
        return VertexAttributeRecord{.z = between(block.from.z, block.to.z, ratio),
                                     .m = between(block.from.m, block.to.m, ratio),
                                     .presence = block.from.presence};
    };
    return {at(fromRatio), at(toRatio)};
}

EnvelopeAttributeBlock RangesOf(const SegmentAttributeBlock& block) {
    const uint8_t awareness = block.from.presence;
    // An ID has no lower or higher, so that field is left at its default in both records.
    return {{.z = MinValue(block, kVertexZ), .m = MinValue(block, kVertexM), .presence = awareness},
            {.z = MaxValue(block, kVertexZ), .m = MaxValue(block, kVertexM), .presence = awareness}};
}

SegmentAttributeBlock AttributesOf(ISegment* segment) {
    SegmentAttributeBlock attributes;
    segment->QueryVertexAttributes(VARIANT_TRUE, VARIANT_TRUE, &attributes.from, &attributes.to);
    return attributes;
}

HRESULT PrepareResult(IGeometry* result, ISpatialReference* reference, uint32_t awareness) {
    return AtBoundary([&] {
        Check(result->PutSpatialReference(reference));
        // A geometry that knows no awareness is still placed and emptied. For the others the old
        // block goes first, so that no earlier bits or values mix with the new ones.
        if (const auto taker = Query<IAttributeAwareness>(result)) {
            Check(taker->DropAttributeBlock());
            if (awareness) Check(taker->PutAttributeAwareness(awareness));
        }
        return result->SetEmpty();
    });
}

HRESULT PutResult(IPoint* result, const WKSPoint& position, ISpatialReference* reference,
                  const VertexAttributeRecord& attributes) {
    return AtBoundary([&] {
        // Points of the library's own class take everything in one call. Others go the longer way
        // through their interface.
        if (Point* own = Own<Point>(result)) return own->Become(position, attributes, reference), S_OK;
        Check(PrepareResult(result, reference, attributes.presence));
        // PrepareResult has just emptied the point, so what is missing can simply be skipped. For
        // an ID, 0 counts as missing.
        if (HasValue(attributes.z)) Check(result->PutZ(attributes.z));
        if (HasValue(attributes.m)) Check(result->PutM(attributes.m));
        if (attributes.id != 0) Check(result->PutID(attributes.id));
        return result->PutCoords(position.x, position.y);
    });
}

HRESULT CollectPointsAt(ISegment* segment, std::span<const double> ratios, VertexAttributeType type, double value,
                        double lateralOffset, IPointCollection** points) {
    return AtBoundary([&] {
        auto collection = Create<Multipoint>();
        // Awareness and reference are set on the collection before the first point is added.
        Check(collection->PutAttributeAwareness(AttributesOf(segment).from.presence));
        ComPtr<ISpatialReference> reference;
        Check(segment->GetSpatialReference(reference.Receive()));
        Check(collection->PutSpatialReference(reference.Get()));
        for (const double ratio : ratios) {
            const auto point = Create<Point>();
            // On the segment the point gets its attributes from QueryPoint, interpolated at the
            // ratio.
            if (lateralOffset == 0) {
                Check(segment->QueryPoint(ExtendNowhere, ratio, VARIANT_TRUE, point.Get()));
            } else {
                // Beside the segment, the normal of the given length is drawn and its far end is
                // the point; a negative offset leads to the left. The attribute searched for is
                // then set to exactly the value asked for.
                const auto normal = Create<Line>();
                Check(segment->QueryNormal(ExtendNowhere, ratio, VARIANT_TRUE, lateralOffset, normal.Get()));
                Check(normal->QueryToPoint(point.Get()));
                Check(point->PutVertexAttribute(type, value));
            }
            // The caller's pointer is written only after all points are in, so a failure on the
            // way hands out no half-filled collection.
            Check(collection->AddPoint(point.Get(), nullptr, nullptr));
        }
        *points = collection.Detach();
        return S_OK;
    });
}

}  // namespace ZEPH
