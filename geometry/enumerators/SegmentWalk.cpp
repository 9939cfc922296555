/*
 * Hands out the segments of a geometry one by one, either all of them in both directions or a
 * chosen list going forward. The enumerators keep indexes and ask the source for its counts as
 * they step, which is how they follow changes. In SegmentWalk, Step and StepInPart move the
 * position and Answer fills a record from it; ChosenSegments runs down its list. Both get the
 * object to hand out from LentSegments.
 */
#include "geometry/enumerators/SegmentWalk.h"

#include <algorithm>

#include "geometry/base/GeometryObject.h"
#include "geometry/segments/AnySegment.h"

namespace ZEPH {

namespace {

// Segments for geometries that have none: one object of each kind, filled anew for each step, unless somebody has kept it.
class LentSegments {
public:
    ComPtr<ISegment> Take(CurveSource& source, int32_t part, int32_t segment) {
        if (!source.HandsOutCopies()) return source.SegmentObject(part, segment);
        const SegmentValue value = source.ValueOfSegment(part, segment);
        const auto reference = SpatialReferenceOf(*source.Geometry());
        // One slot for each alternative of AnySegment, so that a shape goes into an object made
        // for its own kind.
        ComPtr<ISegment>& lent = lent_[value.shape.index()];
        // An object that somebody still holds stays theirs with its present contents, and a new
        // one takes over the slot.
        if (!lent || IsHeldByOthers(*lent)) return lent = NewSegment(value.shape, reference.Get(), value.attributes);
        PutSegment(*lent, value.shape, value.attributes);
        if (SpatialReferenceOf(*lent) != reference) Check(lent->PutSpatialReference(reference.Get()));
        return lent;
    }

private:
    // Release returns the count that remains. With the slot as sole holder it goes 1, 2, 1; a
    // caller who kept the segment makes it 2, 3, 2. Take must ask before it copies the pointer for
    // the caller, as that copy counts too.
    static bool IsHeldByOthers(ISegment& lent) {
        lent.AddRef();
        return lent.Release() > 1;
    }

    ComPtr<ISegment> lent_[std::variant_size_v<AnySegment>];
};

// segment_ runs from -1, before the first, to the count of its part, behind the last. holds_ marks
// a segment the walk was put on but has not handed out yet.
class SegmentWalk final : public Object<SegmentWalk, IEnumSegment> {
public:
    static constexpr ClassInfo kClass{NameUuid("EnumSegment"), u"EnumSegment", u"\"zeph.EnumSegment\""};

    explicit SegmentWalk(CurveSource& source)
        : source_(source),
          owner_(source.Geometry()),
          isPath_(GeometryTypeOf(*owner_) == GeometryTypeCode::Path ||
                  GeometryTypeOf(*owner_) == GeometryTypeCode::Ring) {
        StandBefore();
    }
    // Written out to leave lent_ empty: the clone takes over the position, but lends objects of
    // its own.
    SegmentWalk(const SegmentWalk& other)
        : ObjectOver(),
          source_(other.source_),
          owner_(other.owner_),
          isPath_(other.isPath_),
          part_(other.part_),
          segment_(other.segment_),
          before_(other.before_),
          holds_(other.holds_) {}

    HRESULT NextRecord(SegmentEnumRecord* record) override {
        // Counted first; the step then carries the sum along across parts, so it need not be made
        // anew for each record.
        return !record ? E_POINTER : Answer([&] { return CountBefore(), Step(1); }, record);
    }
    HRESULT Next(ISegment** segment, int32_t* part, int32_t* index) override {
        return HandOut([&] { return Step(1); }, segment, part, index);
    }
    HRESULT Previous(ISegment** segment, int32_t* part, int32_t* index) override {
        return HandOut([&] { return Step(-1); }, segment, part, index);
    }
    HRESULT NextInPartRecord(SegmentEnumRecord* record) override {
        return !record ? E_POINTER : Answer([&] { return CountBefore(), StepInPart(); }, record);
    }
    HRESULT NextInPart(ISegment** segment, int32_t* index) override {
        return HandOut([&] { return StepInPart(); }, segment, nullptr, index);
    }
    HRESULT Skip(int32_t count) override {
        return AtBoundary([&] { return Step(count) ? S_OK : S_FALSE; });
    }

    HRESULT Reset() override {
        StandBefore();
        return S_OK;
    }
    // A path then stands behind its last segment, all others on it.
    HRESULT ResetToEnd() override {
        return AtBoundary([&] {
            StandBehind();
            // Holding the last segment lets Next as well as Previous hand it out. On a path or
            // ring Next finds nothing there.
            if (!isPath_) holds_ = Step(-1);
            return S_OK;
        });
    }
    HRESULT SetAt(int32_t part, int32_t segment) override {
        return AtBoundary([&] {
            const int32_t parts = source_.PartCount();
            if (parts == 0) return S_OK;
            if (isPath_) {
                // The part is ignored here, and a wrong index is clamped and told by S_FALSE. With
                // 4 segments, 9 leaves the walk behind the last, where Previous gives segment 3.
                const int32_t count = CountIn(0);
                part_ = 0;
                segment_ = std::clamp(segment, -1, count);
                holds_ = segment_ == segment && segment >= 0 && segment < count;
                return holds_ ? S_OK : S_FALSE;
            }
            // Other geometries replace wrong indexes and succeed. With parts of 4, 0 and 3
            // segments, part 1 and segment 7 lead past the empty part to segment 2 of part 2.
            int32_t wanted = part < 0 || part >= parts ? parts - 1 : part;
            while (wanted < parts && CountIn(wanted) == 0) ++wanted;
            GoToPart(wanted);
            const int32_t count = CountIn(part_);
            segment_ = segment < 0 || segment >= count ? std::max(count - 1, 0) : segment;
            holds_ = true;
            return S_OK;
        });
    }

    HRESULT Clone(IEnumSegment** copy) override {
        return GiveMade(copy, [&] { return Create<SegmentWalk>(*this); });
    }
    HRESULT IsLastInPart(VARIANT_BOOL* isLast) override {
        // Qualified because the member template Answer hides the free function of that name.
        return AtBoundary([&] { return ZEPH::Answer(isLast, IsOnSegment() && segment_ + 1 == CountIn(part_)); });
    }
    HRESULT ReusesSegments(VARIANT_BOOL* reuses) override {
        return AtBoundary([&] { return ZEPH::Answer(reuses, source_.HandsOutCopies()); });
    }

private:
    // The source does not check indexes. A part out of range counts as empty, so a walk whose part
    // has gone is simply on no segment.
    int32_t CountIn(int32_t part) const {
        return part >= 0 && part < source_.PartCount() ? source_.SegmentCountOfPart(part) : 0;
    }
    bool IsOnSegment() const { return segment_ >= 0 && segment_ < CountIn(part_); }

    void GoToPart(int32_t part) {
        part_ = part;
        before_ = kNotCounted;
    }
    void CountBefore() {
        // Steps change before_ even while it is not counted, so the mark drifts a little and
        // cannot be tested for equality.
        if (before_ > kNotCounted / 2) return;
        before_ = 0;
        for (int32_t i = 0; i < part_; ++i) before_ += CountIn(i);
    }
    void StandBefore() {
        part_ = 0;
        segment_ = -1;
        before_ = 0;
        holds_ = false;
    }
    void StandBehind() {
        const int32_t parts = source_.PartCount();
        GoToPart(std::max(parts - 1, 0));
        segment_ = CountIn(part_);
        holds_ = false;
    }

    // Whether it ends on a segment. Where the walk has just been put, the first step goes nowhere.
    bool Step(int64_t steps) {
        // No step keeps a held segment held. Standing before the first segment counts as success
        // too.
        if (steps == 0) return IsOnSegment() || holds_ || segment_ < 0;
        // A held segment uses up one step: 1 or -1 becomes 0 and hands it out, 5 moves on by 4.
        if (holds_ && IsOnSegment()) steps += steps > 0 ? -1 : 1;
        holds_ = false;
        int64_t target = segment_ + steps;
        // With parts of 3 and 2 segments, a step from segment 2 of part 0 makes the target 3,
        // which less that part's 3 is segment 0 of part 1. Empty parts take nothing off and are
        // passed.
        while (target >= CountIn(part_) && part_ + 1 < source_.PartCount()) {
            const int32_t count = CountIn(part_++);
            target -= count;
            before_ += count;
        }
        // Backwards the count of the part entered is added: from segment 0 of part 1, the target
        // -1 becomes 2 in part 0.
        while (target < 0 && part_ > 0) {
            const int32_t count = CountIn(--part_);
            target += count;
            before_ -= count;
        }
        // However far the steps overshoot, the walk stops one place outside, so a single step back
        // finds a segment again.
        segment_ = static_cast<int32_t>(std::clamp<int64_t>(target, -1, CountIn(part_)));
        return IsOnSegment();
    }
    // After the last segment of a part comes its first.
    bool StepInPart() {
        const int32_t count = CountIn(part_);
        if (count == 0) return Step(1);
        // In a part of 4, the modulo leads from -1 to 0 and from 3 to 0 again. The round has no
        // end of its own; callers must watch for the last segment.
        if (holds_ && IsOnSegment()) holds_ = false;
        else segment_ = (segment_ + 1) % count;
        return IsOnSegment();
    }

    template <class Move>
    HRESULT Answer(Move&& move, SegmentEnumRecord* record) {
        *record = {};
        return AtBoundary([&] {
            if (!move()) return S_FALSE;
            auto segment = lent_.Take(source_, part_, segment_);
            *record = {part_, segment_, static_cast<int32_t>(before_ + segment_),
                       ToVariantBool(segment_ + 1 == CountIn(part_)), segment.Detach()};
            return S_OK;
        });
    }
    template <class Move>
    HRESULT HandOut(Move&& move, ISegment** segment, int32_t* part, int32_t* index) {
        if (!segment) return E_POINTER;
        SegmentEnumRecord record;
        // Next and its kin do not count earlier parts, so the running index in this record may be
        // meaningless and is not passed on.
        const HRESULT result = Answer(move, &record);
        *segment = record.segment;
        if (part) *part = record.partIndex;
        if (index) *index = record.segmentIndex;
        return result;
    }

    CurveSource& source_;  // within the owner
    const ComPtr<IGeometry> owner_;
    const bool isPath_;
    int32_t part_ = 0, segment_ = -1;
    static constexpr int64_t kNotCounted = INT64_MIN / 2;
    int64_t before_ = 0;  // segments in earlier parts, counted when somebody asks for a record
    bool holds_ = false;
    LentSegments lent_;
};

// A pair that is listed twice is handed out twice. position_ is the entry reached last, and Skip
// may push it past either end.
class ChosenSegments final : public Object<ChosenSegments, IEnumSegment> {
public:
    static constexpr ClassInfo kClass{NameUuid("IndexedEnumSegment"), u"IndexedEnumSegment",
                                      u"\"zeph.IndexedEnumSegment\""};

    ChosenSegments(CurveSource& source, std::vector<SegmentIndexPair> segments)
        : source_(source), owner_(source.Geometry()), segments_(std::move(segments)) {}

    HRESULT Next(ISegment** segment, int32_t* part, int32_t* index) override {
        if (!segment) return E_POINTER;
        *segment = nullptr;
        return AtBoundary([&] {
            // After Skip(-5) from the start the position is -6, which counts as -1 here, so Next
            // begins with entry 0.
            position_ = std::max<int64_t>(position_, -1) + 1;
            while (position_ < static_cast<int64_t>(segments_.size()) && !Exists(position_)) ++position_;
            // At the end the segment is null, while part and index stay as the caller had them.
            if (position_ >= static_cast<int64_t>(segments_.size())) return S_FALSE;
            const auto& [wantedPart, wantedSegment] = segments_[static_cast<size_t>(position_)];
            auto found = lent_.Take(source_, wantedPart, wantedSegment);
            *segment = found.Detach();
            if (part) *part = wantedPart;
            if (index) *index = wantedSegment;
            return S_OK;
        });
    }
    HRESULT Skip(int32_t count) override {
        // Entries count here even if their segments have gone, whereas Next passes over those.
        // Skip(2) from the start stands on entry 1, and Next tries entry 2.
        position_ += count;
        return position_ < static_cast<int64_t>(segments_.size()) ? S_OK : S_FALSE;
    }
    HRESULT Reset() override {
        position_ = -1;
        return S_OK;
    }
    HRESULT IsLastInPart(VARIANT_BOOL* isLast) override {
        return AtBoundary([&] {
            if (position_ < 0 || position_ >= static_cast<int64_t>(segments_.size()) || !Exists(position_)) {
                return Answer(isLast, false);
            }
            const auto& [part, segment] = segments_[static_cast<size_t>(position_)];
            return Answer(isLast, segment + 1 == source_.SegmentCountOfPart(part));
        });
    }
    HRESULT ReusesSegments(VARIANT_BOOL* reuses) override {
        return AtBoundary([&] { return Answer(reuses, source_.HandsOutCopies()); });
    }

    // These leave the outputs untouched, so the result must be looked at before them.
    HRESULT NextRecord(SegmentEnumRecord*) override { return E_NOTIMPL; }
    HRESULT Clone(IEnumSegment**) override { return E_NOTIMPL; }
    HRESULT ResetToEnd() override { return E_NOTIMPL; }
    HRESULT Previous(ISegment**, int32_t*, int32_t*) override { return E_NOTIMPL; }
    HRESULT SetAt(int32_t, int32_t) override { return E_NOTIMPL; }
    HRESULT NextInPartRecord(SegmentEnumRecord*) override { return E_NOTIMPL; }
    HRESULT NextInPart(ISegment**, int32_t*) override { return E_NOTIMPL; }

private:
    // Segments may have gone since they were chosen.
    bool Exists(int64_t position) const {
        const auto& [part, segment] = segments_[static_cast<size_t>(position)];
        return part < source_.PartCount() && segment < source_.SegmentCountOfPart(part);
    }

    CurveSource& source_;  // within the owner
    const ComPtr<IGeometry> owner_;
    const std::vector<SegmentIndexPair> segments_;
    int64_t position_ = -1;
    LentSegments lent_;
};

}  // namespace

ComPtr<IEnumSegment> EnumerateSegments(CurveSource& source) { return Create<SegmentWalk>(source); }
// The list stays fixed from here on, and its pairs are checked against the geometry when their
// turn comes.
ComPtr<IEnumSegment> EnumerateSegments(CurveSource& source, std::vector<SegmentIndexPair> segments) {
    return Create<ChosenSegments>(source, std::move(segments));
}

}  // namespace ZEPH
