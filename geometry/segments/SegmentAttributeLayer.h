// The attribute interfaces of segments, over one record for both ends.

#pragma once

#include <limits>

#include "geometry/base/GeometryObject.h"
#include "geometry/segments/SegmentAttributes.h"
#include "math/base/Numbers.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// Answers the attribute questions of a segment from attributes_, which holds one record of height,
// measure, ID and awareness for each end. The awareness of the segment is read from the from end,
// so both records must carry the same bits; PutAwareness writes them together. Questions about
// places between the ends turn a value into a ratio along the segment with RatioOfValue, or a
// ratio into values with RecordAt and AttributeAt. Whatever needs the shape goes through Self() to
// the kind of segment, for its length, a split or a subcurve.
template <class Base>
class SegmentAttributeLayer : public Base {
public:
    const SegmentAttributeBlock& Attributes() const { return attributes_; }
    // Replaces values and awareness at once and takes the bits as given, so the caller has to
    // bring the same presence at both ends.
    void PutAttributes(const SegmentAttributeBlock& attributes) { attributes_ = attributes; }

    // ISegment

    HRESULT QueryVertexAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, VertexAttributeRecord* from,
                                  VertexAttributeRecord* to) override {
        // Values and awareness are asked for separately: PutValues leaves the presence of the
        // caller's record alone, so with values only, that field keeps what it held. A null record
        // is passed over.
        const auto give = [&](VertexAttributeRecord* out, const VertexAttributeRecord& own) {
            if (out && values) PutValues(*out, own);
            if (out && awareness) out->presence = own.presence;
        };
        give(from, attributes_.from);
        give(to, attributes_.to);
        return S_OK;
    }
    // The segment becomes aware of what both records are aware of.
    HRESULT PutVertexAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, const VertexAttributeRecord* from,
                                const VertexAttributeRecord* to) override {
        if (!from && !to) return S_OK;
        // A record that is not given counts as 0xFF and so takes nothing away. Presences 3 and 1
        // give 1; 3 and no second record give 3.
        const uint32_t mask = (from ? from->presence : 0xFF) & (to ? to->presence : 0xFF);
        // Each end is written only if its record came, and keeps its own presence here. Awareness
        // changes for both ends together, in the last step.
        if (values && from) PutValues(attributes_.from, *from);
        if (values && to) PutValues(attributes_.to, *to);
        if (awareness) PutAwareness(attributes_, mask);
        return S_OK;
    }
    HRESULT IsAttributeAware(uint32_t mask, VARIANT_BOOL* aware) override {
        // With several bits in the mask, one that is present is enough for true.
        return Answer(aware, (attributes_.from.presence & mask) != 0);
    }
    HRESULT PutAttributeAware(uint32_t mask, VARIANT_BOOL aware) override {
        const uint32_t present = attributes_.from.presence;
        // Only the bits change and the values stay. From present 1, mask 2 gives 3 when switched
        // on; from 3, mask 2 gives 1 when switched off.
        PutAwareness(attributes_, aware ? present | mask : present & ~mask);
        return S_OK;
    }
    HRESULT HasAttributeValues(VertexAttributeType type, VARIANT_BOOL* fromHas, VARIANT_BOOL* toHas) override {
        // Values count here, not awareness: a segment may be aware of heights and have none. The
        // return code tells whether either end has the value, even if both pointers are null.
        const bool from = AttributesWithValues(attributes_.from) & type,
                   to = AttributesWithValues(attributes_.to) & type;
        if (fromHas) *fromHas = ToVariantBool(from);
        if (toHas) *toHas = ToVariantBool(to);
        return from || to ? S_OK : S_FALSE;
    }
    HRESULT CountAttributeOccurrences(VertexAttributeType type, double value, int32_t* count) override {
        if (!count) return E_POINTER;
        // One place gives 1, and a value that holds along the whole segment gives 2, one for each
        // end. If either end lacks the attribute the count is 0, whatever the ratio.
        const auto ratio = RatioOfValue(type, value);
        *count = !BothEndsHave(type) || !ratio ? 0 : *ratio == kEverywhere ? 2 : 1;
        return S_OK;
    }
    HRESULT QueryAttributeValues(VertexAttributeType type, double* from, double* to) override {
        // Other types, a combination of flags among them, are answered with kNoValue and never
        // reach ValueOf.
        const bool isKnown = type == kVertexZ || type == kVertexM || type == kVertexID;
        if (from) *from = isKnown ? ValueOf(attributes_.from, type) : kNoValue;
        if (to) *to = isKnown ? ValueOf(attributes_.to, type) : kNoValue;
        return S_OK;
    }
    HRESULT PutAttributeValues(VertexAttributeType type, double from, double to) override {
        // PutValue compares the type for equality, so a combination of flags changes nothing and
        // the answer is still S_OK.
        PutValue(attributes_.from, type, from);
        PutValue(attributes_.to, type, to);
        return S_OK;
    }
    HRESULT QueryAttributeAtDistance(VertexAttributeType type, double distance, VARIANT_BOOL asRatio,
                                     double* value) override {
        // A ratio counts against a length of 1, which spares the call to Length().
        return AttributeAt(type, distance, asRatio ? 1 : this->Self().Core().Length(), value);
    }
    HRESULT QueryDistanceOfAttribute(VertexAttributeType type, double value, VARIANT_BOOL asRatio,
                                     double* distance) override {
        return DistanceOf(type, value, asRatio ? 1 : this->Self().Core().Length(), distance);
    }
    HRESULT SplitAtAttribute(VertexAttributeType type, double value, ISegment** fromPart, ISegment** toPart) override {
        if (!fromPart || !toPart) return E_POINTER;
        *fromPart = *toPart = nullptr;
        // No single place to cut means S_OK with both parts null: the value is missing, an end has
        // none, or it holds everywhere. Callers must test the parts, not only the result.
        const auto ratio = RatioOfValue(type, value);
        if (!BothEndsHave(type) || !ratio || *ratio == kEverywhere) return S_OK;
        // VARIANT_TRUE marks the number as a ratio; without it the kind would read 0.5 as half a
        // unit of length.
        return this->Self().SplitAtDistance(*ratio, VARIANT_TRUE, fromPart, toPart);
    }
    HRESULT GetPointsAtAttribute(VertexAttributeType type, double value, double lateralOffset,
                                 IPointCollection** points) override {
        if (!points) return E_POINTER;
        *points = nullptr;
        const auto ratio = RatioOfValue(type, value);
        if (!ratio) return S_OK;
        // A value that holds everywhere has no single place, so the two ends stand for it.
        // Otherwise the span points at the local ratio, which lives until the call returns.
        const double ends[] = {0, 1};
        return CollectPointsAt(this, *ratio == kEverywhere ? std::span(ends) : std::span(&*ratio, 1), type, value,
                               lateralOffset, points);
    }
    HRESULT GetSubcurveBetweenAttributes(VertexAttributeType type, double fromValue, double toValue,
                                         ISegment** subcurve) override {
        if (!subcurve) return E_POINTER;
        *subcurve = nullptr;
        // No range is no failure: the caller gets S_OK and a null subcurve.
        const auto range = RatiosForRange(attributes_, type, fromValue, toValue, CurrentTolerances());
        if (!range) return S_OK;
        ComPtr<ICurve> curve;
        const HRESULT result = this->Self().GetSubcurve(range->first, range->second, VARIANT_TRUE, curve.Receive());
        // Detach hands the reference over to the caller; the local pointer to the curve lets go of
        // its own at the end of the method.
        if (Succeeded(result)) *subcurve = Query<ISegment>(curve).Detach();
        return result;
    }
    HRESULT InterpolatePointAttributes(double distance, VARIANT_BOOL asRatio, IPoint* point) override {
        if (!point) return E_POINTER;
        // A point that does not offer IPointAttributes is left as it is, with S_OK.
        const auto taker = Query<IPointAttributes>(point);
        if (!taker) return S_OK;
        // The point should end up like the segment, so without awareness here its own attributes
        // go too, instead of staying behind as old values.
        if (!attributes_.from.presence) return taker->DropAttributeBlock();
        const double ratio = RatioOf(this->Self().Core(), distance, asRatio != VARIANT_FALSE);
        // Where the distance leads to no ratio, the point keeps what it had.
        if (!HasValue(ratio)) return S_OK;
        const VertexAttributeRecord record = RecordAt(ratio);
        return taker->PutAttributes(VARIANT_TRUE, VARIANT_TRUE, &record);
    }
    HRESULT ReconcileJoinAttributes(ISegment* next) override {
        if (!next) return E_POINTER;
        if (!attributes_.from.presence) return S_OK;
        VertexAttributeRecord theirs;
        // Only the values are fetched, into a copy. The own to end is filled in place, but the
        // copy has to be put back into the next segment when the second part of the answer says
        // so.
        next->QueryVertexAttributes(VARIANT_TRUE, VARIANT_FALSE, &theirs, nullptr);
        if (FillMissingAttributes(attributes_.to, theirs).second) {
            // No awareness is passed and the to record is null, so the next segment keeps its
            // awareness and its far end.
            next->PutVertexAttributes(VARIANT_TRUE, VARIANT_FALSE, &theirs, nullptr);
        }
        return S_OK;
    }

    // ISegmentZ, ISegmentM, ISegmentID

    HRESULT QueryZs(double* from, double* to) override { return QueryAttributeValues(kVertexZ, from, to); }
    HRESULT PutZs(double from, double to) override { return PutAttributeValues(kVertexZ, from, to); }
    HRESULT QueryMs(double* from, double* to) override { return QueryAttributeValues(kVertexM, from, to); }
    HRESULT PutMs(double from, double to) override { return PutAttributeValues(kVertexM, from, to); }
    HRESULT QueryIDs(int32_t* from, int32_t* to) override {
        // IDs are read straight from their integer field, without the way through double that
        // QueryAttributeValues takes.
        if (from) *from = attributes_.from.id;
        if (to) *to = attributes_.to.id;
        return S_OK;
    }
    // A double holds every 32-bit integer exactly, so the detour loses no digits.
    HRESULT PutIDs(int32_t from, int32_t to) override { return PutAttributeValues(kVertexID, from, to); }

    // IAttributeAwareness

    HRESULT GetAttributeAwareness(uint32_t* mask) override {
        if (!mask) return E_POINTER;
        *mask = attributes_.from.presence;
        // The mask is written in either case; S_FALSE only says that it is 0.
        return *mask ? S_OK : S_FALSE;
    }
    HRESULT PutAttributeAwareness(uint32_t mask) override {
        // Bits beyond the low byte are refused. Those within it that are not height, measure or ID
        // are dropped without a report.
        if (mask > 0xFF) return this->template Report<IAttributeAwareness>(kInvalidAwareness);
        PutAwareness(attributes_, mask & (kVertexZ | kVertexM | kVertexID));
        return S_OK;
    }
    HRESULT QueryAttributesWithValues(uint32_t* mask) override {
        // A value at one end is enough here, while the method below asks for it at both. With a
        // height at the from end only, the height bit is set here and missing there.
        if (!mask) return E_POINTER;
        *mask = AttributesWithValues(attributes_.from) | AttributesWithValues(attributes_.to);
        return *mask ? S_OK : S_FALSE;
    }
    HRESULT QueryAttributesWithValuesAtBothEnds(uint32_t* mask) override {
        if (!mask) return E_POINTER;
        *mask = AttributesWithValues(attributes_.from) & AttributesWithValues(attributes_.to);
        return *mask ? S_OK : S_FALSE;
    }
    HRESULT ClearAttributeValues(uint32_t mask) override {
        // What stands for none differs by type: kNoValue for heights and measures, 0 for IDs.
        // Awareness stays, which SetEmpty of the segment relies on.
        for (const auto& [type, none] : {std::pair{kVertexZ, kNoValue}, {kVertexM, kNoValue}, {kVertexID, 0.0}}) {
            if (mask & type) PutAttributeValues(type, none, none);
        }
        return S_OK;
    }
    HRESULT DropAttributeBlock() override {
        // Unlike ClearAttributeValues, this takes the awareness away as well.
        attributes_ = {};
        return S_OK;
    }

protected:
    // `length` is what the distance counts in: 1 for ratios.
    HRESULT AttributeAt(VertexAttributeType type, double distance, double length, double* value) {
        // Distance 3 on length 12 asks at ratio 0.25. A length of 0 would divide by zero, so the
        // from end answers for any distance.
        if (!value) return E_POINTER;
        *value = InterpolateAttribute(attributes_, type, length > 0 ? distance / length : 0, CurrentTolerances());
        return S_OK;
    }
    HRESULT DistanceOf(VertexAttributeType type, double value, double length, double* distance) {
        if (!distance) return E_POINTER;
        // Ratio 0.25 on length 12 gives 3. kEverywhere goes out as it is, for infinity times a
        // length of 0 would be no number.
        const auto ratio = RatioOfValue(type, value);
        *distance = !ratio ? kNoValue : *ratio == kEverywhere ? kEverywhere : *ratio * length;
        return S_OK;
    }
    // Of the attributes that the segment is aware of.
    VertexAttributeRecord RecordAt(double ratio) const {
        // Without awareness or without a ratio the record carries the presence and no interpolated
        // values, so a point made from it is still as aware as the segment.
        VertexAttributeRecord none;
        none.presence = attributes_.from.presence;
        return none.presence && HasValue(ratio) ? Interpolate(attributes_, ratio, none.presence) : none;
    }
    // Belongs with a reversal of the core; done alone, it would give each end the values of the
    // other.
    void ReverseAttributes() { std::swap(attributes_.from, attributes_.to); }

    SegmentAttributeBlock attributes_;

private:
    // Infinity cannot be mistaken for a place on the segment, so one optional double can tell
    // none, one place and everywhere apart. DistanceOf also gives it to callers.
    static constexpr double kEverywhere = std::numeric_limits<double>::infinity();

    bool BothEndsHave(VertexAttributeType type) const {
        return AttributesWithValues(attributes_.from) & AttributesWithValues(attributes_.to) & type;
    }
    std::optional<double> RatioOfValue(VertexAttributeType type, double value) const {
        // 0 is what an end without an ID holds, so a search for it finds nothing instead of a
        // place.
        if (type == kVertexID && value == 0) return std::nullopt;
        return RatioForValue(attributes_, type, value, CurrentTolerances());
    }
};

}  // namespace ZEPH
