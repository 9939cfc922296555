/*
 * Keeps the segment objects that callers hold in step with the arrays of a path. Make enters an
 * object at its index and joins it to its holders, and DropLetGo removes those that nobody else
 * holds any more. News travels both ways: NewsOf finds what was done to an object, and Show writes
 * what was done to the arrays into it. Both rest on Says, which compares the ends with the arrays
 * and the curve with a given content, for NewsOf the one last noted in "seen".
 */
#include "geometry/paths/HeldSegments.h"

#include <algorithm>

#include "geometry/base/MixedReferences.h"
#include "geometry/curves/BezierCurve.h"
#include "geometry/curves/EllipticArc.h"
#include "geometry/segments/AnySegment.h"
#include "geometry/segments/CircularArc.h"
#include "geometry/segments/Line.h"
#include "zeph/GeometryInternals.h"

namespace ZEPH {

// One object

static std::optional<HeldSegment::OwnSegment> Recognise(ISegment& segment) {
    std::optional<HeldSegment::OwnSegment> found;
    const auto look = [&]<class Class>(std::type_identity<Class>) {
        Class* const own = Own<Class>(&segment);
        // An object inside an outer one is not taken as the library's own: in COM its outside
        // references are counted by the outer object, while IsHeldByOthers goes by the count of
        // the object itself.
        if (own && !own->OwnIdentity().Outer()) found = own;
    };
    look(std::type_identity<Line>());
    look(std::type_identity<CircularArc>());
    look(std::type_identity<BezierCurve>());
    look(std::type_identity<EllipticArc>());
    return found;
}
bool HeldSegments::IsOwn(ISegment& segment) { return Recognise(segment).has_value(); }

static AnySegment ReadShape(ISegment& segment) {
    const auto shape = ReadSegment(&segment);
    if (!shape) throw FailedCall{GEOMETRY_E_WRONG_KIND};
    return *shape;
}

static ComPtr<ISegment> CopyOf(ISegment& segment) {
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&segment)->Clone(copy.Receive()));
    return RequiredInterface<ISegment>(copy);
}

// An empty segment has two empty ends.
WholeSegment HeldSegments::ContentOf(ISegment& segment) {
    SegmentAttributeBlock values;
    Check(segment.QueryVertexAttributes(VARIANT_TRUE, VARIANT_FALSE, &values.from, &values.to));
    const AnySegment shape = ReadShape(segment);
    const auto [from, to] = std::visit(
        [](const auto& core) {
            return core.IsEmpty() ? std::pair(kEmptyPoint, kEmptyPoint) : std::pair(core.from, core.to);
        },
        shape);
    return {shape, RecordOf(from, values.from), RecordOf(to, values.to)};
}

void HeldSegments::LeaveOthersFor(ISegment& segment, ISpatialReference* target) {
    if (const auto own = Recognise(segment)) std::visit([=](auto* found) { found->LeaveOthersFor(target); }, *own);
}

void HeldSegments::Adopt(ISegment& segment) const {
    const uint32_t awareness = arrays_.Awareness();
    // Attributes that the path lacks are switched off and those that it has are switched on, so
    // that the segment ends with exactly the awareness of the arrays.
    Check(segment.PutAttributeAware(kAllVertexAttributes & ~awareness, VARIANT_FALSE));
    if (awareness) Check(segment.PutAttributeAware(awareness, VARIANT_TRUE));
    // Must come before the new reference is set, so that the segment has first parted from holders
    // that do not go along with it.
    LeaveOthersFor(segment, reference_.Get());
    Check(segment.PutSpatialReference(reference_.Get()));
}

static bool IsHeldByOthers(const HeldSegment& held) {
    return std::visit([](auto* own) { return own->Holders().IsHeldByOthers(own, own->OwnIdentity().Count()); },
                      held.own);
}

// The list

ComPtr<Stay<ISegment>> HeldSegments::Join(const HeldSegment& held) const {
    return std::visit([this](auto* own) { return own->Holders().Join(reference_.Get()); }, held.own);
}

HeldSegment HeldSegments::Make(size_t segment, ComPtr<ISegment> object) {
    const auto own = Recognise(*object);
    // The segment must be one that IsOwn accepts: for any other, value() throws
    // std::bad_optional_access.
    HeldSegment held{segment, std::move(object), own.value()};
    held.stay = Join(held);
    // The set exists only after Has has needed it. From then on it must learn of each new stay, or
    // Has would miss the object.
    if (known_) known_->insert(held.stay.Get());
    NoteSeen(held);
    return held;
}

void HeldSegments::DropLetGo() {
    const size_t count = All().size();
    EraseIf([](const HeldSegment& held) { return !IsHeldByOthers(held); });
    // The set holds bare pointers, and those of erased entries may dangle or be reused by a later
    // stay. Has builds it again when needed.
    if (All().size() < count) known_.reset();
    if (IsEmpty()) Clear();
}

// Callers bring the segments of another path one by one, thousands of them: none of these is to cost a look at all others.
bool HeldSegments::Has(ISegment& object, size_t first, size_t end) {
    // Takes the library's own segments only, as the result of Recognise is used unchecked.
    const auto* const stay = std::visit([](auto* own) { return own->Holders().StayOfWholes(); }, *Recognise(object));
    if (!stay || IsEmpty()) return false;
    if (!known_) {
        known_ = std::make_unique<std::unordered_set<const Stay<ISegment>*>>();
        for (const HeldSegment& held : All()) known_->insert(held.stay.Get());
    }
    // The set settles the usual case, an object unknown to this path, at once. Only a hit costs a
    // walk through the list, which passes over the places from first up to, but not including,
    // end.
    return known_->contains(stay) && std::ranges::any_of(All(), [&](const HeldSegment& held) {
               return held.stay.Get() == stay && (held.index < first || held.index >= end);
           });
}

void HeldSegments::CopyRepeated(std::span<ComPtr<ISegment>> inserted, size_t first, size_t removed) {
    std::unordered_set<const ISegment*> earlier;
    for (ComPtr<ISegment>& segment : inserted) {
        // One object cannot stand at two places. Of a, b, a the last becomes a copy. An object
        // that the path already has at 5 is copied when places 2 and 3 are replaced, but goes in
        // itself when 5 is among those replaced.
        const bool isNew = earlier.insert(segment.Get()).second && !Has(*segment, first, first + removed);
        if (!isNew) segment = ZEPH::CopyOf(*segment);
    }
}

// From objects to arrays

template <class Core>
bool HeldSegments::Agrees(size_t segment, const Core& core, const SegmentAttributeBlock& values,
                          const HeldSegment::CurveContent* curve) const {
    const auto hasEnds = [&](const WKSPoint& from, const WKSPoint& to) {
        return IsSameVertex(RecordOf(from, values.from), arrays_.VertexAt(segment)) &&
               IsSameVertex(RecordOf(to, values.to), arrays_.EndOf(segment));
    };
    // A line to a vertex without a position is empty, and has done nothing to its other end.
    if (!hasEnds(core.from, core.to) && !(core.IsEmpty() && hasEnds(kEmptyPoint, kEmptyPoint))) return false;
    // For a line or an empty segment no curve may be expected. An arc that a caller has flattened
    // to a line therefore disagrees with the curve noted before.
    if (Core::kType == GeometryTypeCode::Line || core.IsEmpty()) return !curve;
    return curve && *curve == RecordOf(core, segment).content;
}

// Whether its ends are those in the arrays, and it is this curve, or a line.
bool HeldSegments::Says(const HeldSegment& held, const HeldSegment::CurveContent* curve) const {
    return std::visit([&](auto* own) { return Agrees(held.index, own->Core(), own->Attributes(), curve); }, held.own);
}

// A null "seen" stands for a line or an empty segment, the same meaning that Agrees gives to a
// null curve.
void HeldSegments::NoteSeen(HeldSegment& held) {
    const auto note = [&]<class Core>(const Core& core) {
        if (Core::kType == GeometryTypeCode::Line || core.IsEmpty()) return held.seen.reset();
        if (!held.seen) held.seen = std::make_unique<HeldSegment::CurveContent>();
        *held.seen = RecordOf(core, 0).content;
    };
    std::visit([&](auto* own) { note(own->Core()); }, held.own);
}

// A segment that has left lies where it lay, and the path goes on with what it was.
void HeldSegments::GoOn(HeldSegment& held) {
    if (!std::visit([&](auto* own) { return own->Holders().HasLeft(held.stay); }, held.own)) return;
    HeldSegment successor = Make(held.index, held.stay->Successor());
    // Make has noted the curve that the successor has now. The older note is put back, because a
    // change made before the segment left would otherwise never show up as news.
    successor.seen = std::move(held.seen);
    held = std::move(successor);
}

// Neither the arrays nor "seen" are updated here, so the same news is reported again until the
// caller has taken it over.
std::optional<WholeSegment> HeldSegments::NewsOf(HeldSegment& held) {
    GoOn(held);
    if (Says(held, held.seen.get())) return std::nullopt;
    return ContentOf(*held.object);
}

AnySegment HeldSegments::ShapeOf(size_t segment) const {
    // The object answers for a curve only while it agrees with the arrays. A change that has not
    // been taken over yet does not show through.
    const HeldSegment* const held = arrays_.IsCurve(segment) ? Find(segment) : nullptr;
    return held && Says(*held, held->seen.get()) ? ReadShape(*held->object) : arrays_.ShapeOf(segment);
}

ComPtr<ISegment> HeldSegments::CopyOf(size_t segment) const {
    if (const HeldSegment* const held = Find(segment)) return ZEPH::CopyOf(*held->object);
    return NewSegment(arrays_.ShapeOf(segment), reference_.Get(), arrays_.AttributesOf(segment));
}

// From arrays to objects

void HeldSegments::Show(size_t segment, const AnySegment& shape) {
    HeldSegment* const held = Find(segment);
    if (!held) return;
    const bool isCurve = !std::holds_alternative<LineCore>(shape) && !ZEPH::IsEmpty(shape);
    const HeldSegment::CurveContent content =
        isCurve ? std::visit([](const auto& core) { return RecordOf(core, 0).content; }, shape)
                : HeldSegment::CurveContent();
    // An object that already says the same is not written to; only the note is renewed, since the
    // curve may differ from the one seen last.
    if (Says(*held, isCurve ? &content : nullptr)) return NoteSeen(*held);
    const SegmentAttributeBlock values = arrays_.AttributesOf(segment);
    // An object keeps its class, so a Bézier curve cannot be written into a circular arc.
    // Comparing the indices requires that both variants list their kinds in the same order.
    if (held->own.index() != shape.index()) return Replace(segment, 1, 1);
    PutSegment(*held->object, shape, values);
    NoteSeen(*held);
}

// Whole changes

template <class Change>
void HeldSegments::ForEachAlone(std::span<HeldSegment> objects, Change&& change) {
    // The objects get new stays through Join, which, unlike Make, does not enter them in the set.
    known_.reset();
    ZEPH::ForEachAlone(objects, change, [this](const HeldSegment& held) { return Join(held); });
}

void HeldSegments::Leave(size_t first, size_t end) {
    ForEachAlone(Within(first, end), [](HeldSegment& held) { std::visit([](auto* own) { own->Leave(); }, held.own); });
}

void HeldSegments::AdoptAll() {
    ForEachAlone(All(), [this](HeldSegment& held) { Adopt(*held.object); });
}

uint64_t HeldSegments::MemoryInUse() const {
    uint64_t total = BytesInUse();
    for (const HeldSegment& held : All()) {
        uint64_t own = 0;
        // Objects that offer no estimate count as 0.
        if (const auto estimator = Query<IGeometryMemoryEstimatorImpl>(held.object)) {
            Check(estimator->EstimateMemory(VARIANT_TRUE, 0, &own));
        }
        total += own;
    }
    return total;
}

}  // namespace ZEPH
