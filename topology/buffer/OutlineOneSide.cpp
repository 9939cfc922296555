// Which parts of a raw curve are the outline of a buffer on one side of a line.

#include <algorithm>

#include "math/base/Envelopes.h"
#include "math/base/Rings.h"
#include "topology/buffer/OutlineWalk.h"

namespace ZEPH::topology {

// The very last segment leads on from the line to its side.
bool OutlineWalk::IsDivider(const RawCurves& raw, uint32_t segment) const {
    const size_t point = curves_.Segments()[segment].firstPoint;
    return point >= raw.divider && point + 1 < raw.points.size();
}

bool OutlineWalk::IsDividerCrossed(const RawCurves& raw) const {
    return raw.divider != SIZE_MAX &&
           std::ranges::any_of(passages_, [&](const Passage& passage) { return IsDivider(raw, passage.at.segment); });
}

// False when it stays open how a closed line and its side lie to each other.
bool OutlineWalk::KeepSideOfDivider(const RawCurves& raw) {
    const auto isBetweenRings = [this](const CurveCrossings::Crossing& crossing) {
        return curves_.RingOf(crossing.on[0].segment) != curves_.RingOf(crossing.on[1].segment);
    };
    if (rings_.size() > 1 && std::ranges::none_of(crossings_.Crossings(), isBetweenRings)) return false;

    const auto count = static_cast<uint32_t>(passages_.size());
    const auto rightOf = [](uint32_t passage) { return 2 * passage; };
    const auto leftOf = [](uint32_t passage) { return 2 * passage + 1; };
    regions_.Reset(2 * count);
    for (uint32_t passage = 0; passage < count; ++passage) {
        if (TurnOf(passages_[passage]) < 0) continue;  // seen from the other curve
        const uint32_t other = Twin(passages_[passage]), before = Before(passage), otherBefore = Before(other);
        regions_.Join(leftOf(passage), rightOf(other));
        regions_.Join(leftOf(before), leftOf(other));
        regions_.Join(rightOf(before), leftOf(otherBefore));
        regions_.Join(rightOf(passage), rightOf(otherBefore));
    }
    std::vector<uint32_t> beside;
    for (uint32_t passage = 0; passage < count; ++passage) {
        bool followsDivider = false, leavesDivider = false;
        const auto pass = [&](uint32_t segment) { (IsDivider(raw, segment) ? followsDivider : leavesDivider) = true; };
        uint32_t segment = passages_[passage].at.segment;
        pass(segment);
        if (!IsWithinSegment(passage)) {
            const uint32_t last = passages_[Next(passage)].at.segment;
            do pass(segment = curves_.Segments()[segment].next);
            while (segment != last);
        }
        if (followsDivider) beside.push_back(rightOf(passage));
        if (leavesDivider && passages_[passage].after.left > 0) regions_.Join(leftOf(passage), rightOf(passage));
    }
    isBeside_.assign(2 * count, false);
    for (uint32_t side : beside) isBeside_[regions_.Of(side)] = true;
    for (uint32_t passage = 0; passage < count; ++passage) {
        const bool isLeftKept = passages_[passage].after.left > 0 && isBeside_[regions_.Of(leftOf(passage))];
        passages_[passage].isOutline = !isLeftKept && isBeside_[regions_.Of(rightOf(passage))];
    }
    return true;
}

// Of a closed line whose inner side is narrower everywhere than the buffer. Its curve has turned inside out.
static bool HasLeftInside(const RawCurves& raw) {
    if (raw.divider == SIZE_MAX) return false;
    const auto curve = std::span(raw.points).first(raw.divider), line = std::span(raw.points).subspan(raw.divider);
    const bool isClosed = line.front() == line.back(), isInside = RingArea(line) > 0;  // the side is on the right
    return isClosed && isInside && !Contains(EnvelopeOf(line), EnvelopeOf(curve));
}

bool OutlineWalk::FindOutline(const RawCurves& raw) {
    if (IsDividerCrossed(raw)) return KeepSideOfDivider(raw);
    if (HasLeftInside(raw)) return false;
    for (Passage& passage : passages_) passage.isOutline = IsOutline(passage.after);
    return true;
}

}  // namespace ZEPH::topology
