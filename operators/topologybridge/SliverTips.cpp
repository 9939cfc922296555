#include <algorithm>

#include "operators/topologybridge/CurveDivision.h"
#include "topology/arrangement/UnionFind.h"

namespace ZEPH::operators {

using topology::kNone;

static constexpr double kMostOfStretch = 0.95;  // may be cut off at its tips

void CurveDivision::FindBundles() {
    struct Ends {
        WKSPoint first, last;
        uint32_t root;
    };
    std::vector<Ends> arcs;
    for (uint32_t root : roots_) {
        const auto* const arc = std::get_if<CircularArcCore>(&SegmentOf(pieces_[root]).core);
        if (!arc || arc->form != CircularArcCore::Form::Arc) continue;
        const WKSPoint &start = pieces_[root].start.point, &end = pieces_[root].end.point;
        arcs.push_back(IsForward(root) ? Ends{start, end, root} : Ends{end, start, root});
    }
    std::ranges::sort(arcs, [](const Ends& a, const Ends& b) {
        if (a.first != b.first) return LexicographicLess(a.first, b.first);
        return a.last != b.last ? LexicographicLess(a.last, b.last) : a.root < b.root;
    });
    for (size_t i = 0; i < arcs.size(); ++i) {
        SegmentPiece& piece = pieces_[arcs[i].root];
        piece.bundle = arcs[i].root;
        if (i == 0 || arcs[i - 1].first != arcs[i].first || arcs[i - 1].last != arcs[i].last) continue;
        const uint32_t before = arcs[i - 1].root;
        const double gap = Distance(MiddleOf(pieces_[before]).point, MiddleOf(piece).point);
        const bool areApart = gap > Tolerance();
        if (areApart && arcs[i].first == arcs[i].last) continue;  // circles may cross at another point
        if (gap > 2 * kClear * Tolerance()) continue;             // there is room for the tips of the sliver
        piece.bundle = pieces_[before].bundle;
        twins_.push_back({before, arcs[i].root, IsForward(before) != IsForward(arcs[i].root)});
        // A single line would be that of the other one, too.
        haveSlivers_ |= areApart;
        if (areApart && IsLeaf(before)) Halve(before);
    }
}

bool CurveDivision::IsForward(uint32_t arc) const {
    const WKSPoint &start = pieces_[arc].start.point, &end = pieces_[arc].end.point;
    return start == end ? std::get<CircularArcCore>(SegmentOf(pieces_[arc]).core).IsCounterClockwise()
                        : LexicographicLess(start, end);
}

void CurveDivision::CutAtTips() {
    const std::vector<TipCuts> cuts = FindTips();
    if (cuts.empty()) return;
    haveSlivers_ = true;
    const auto firstNew = static_cast<uint32_t>(pieces_.size());
    const size_t firstRoot = roots_.size();
    struct Parts {
        size_t first = 0, count = 0;
    };
    std::vector<Parts> parts(cuts.size());
    isReplaced_.assign(cuts.size(), false);
    for (uint32_t stretch = 0; stretch < cuts.size(); ++stretch) {
        const TipCuts& own = cuts[stretch];
        if (own.atStart.tip == kNone && own.atEnd.tip == kNone) continue;
        SegmentPiece& whole = pieces_[roots_[stretch]];
        if (SegmentOf(whole).IsLine()) {
            whole.tipAtStart = {own.atStart.tip, SliverTip::Uncut};
            whole.tipAtEnd = {own.atEnd.tip, SliverTip::Uncut};
            continue;
        }
        const uint32_t bundle = whole.bundle;
        parts[stretch].first = roots_.size();
        AddParts(SegmentPiece(whole), own);
        parts[stretch].count = roots_.size() - parts[stretch].first;
        for (size_t i = parts[stretch].first; i < roots_.size(); ++i) pieces_[roots_[i]].bundle = bundle;
        isReplaced_[stretch] = true;
    }
    std::vector<Twins> twins;
    for (const auto& [a, b, areOpposed] : twins_) {
        const uint32_t first = pieces_[a].root, second = pieces_[b].root;
        if (!isReplaced_[first] && !isReplaced_[second]) twins.push_back({a, b, areOpposed});
        const size_t count = parts[first].count;
        for (size_t i = 0; i < count && count == parts[second].count; ++i) {
            twins.push_back({roots_[parts[first].first + i],
                             roots_[parts[second].first + (areOpposed ? count - 1 - i : i)], areOpposed});
        }
    }
    twins_ = std::move(twins);
    MatchAtTips(firstRoot);
    Divide(firstRoot);
    std::erase_if(near_, [&](const auto& pair) { return IsReplaced(pair.first) || IsReplaced(pair.second); });
    FindNearPieces(firstNew);
}

void CurveDivision::MatchAtTips(size_t firstRoot) {
    struct End {
        uint32_t tip, root;
        bool isStart;
    };
    std::vector<End> ends;
    for (size_t i = firstRoot; i < roots_.size(); ++i) {
        const uint32_t root = roots_[i];
        const SegmentPiece& piece = pieces_[root];
        for (const bool isStart : {true, false}) {
            const SliverTip& tip = isStart ? piece.tipAtStart : piece.tipAtEnd;
            if (tip.number != kNone && tip.role == SliverTip::Inner) ends.push_back({tip.number, root, isStart});
        }
    }
    std::ranges::sort(ends, {}, [](const End& end) { return std::pair(end.tip, end.root); });
    for (size_t i = 1; i < ends.size(); ++i) {
        const End &a = ends[i - 1], &b = ends[i];
        if (a.tip == b.tip && a.root != b.root) twins_.push_back({a.root, b.root, a.isStart != b.isStart});
    }
}

void CurveDivision::AddParts(const SegmentPiece& whole, const TipCuts& cuts) {
    const uint32_t segment = whole.segment;
    SegmentPosition start = whole.start;
    const SegmentPosition end = whole.end;
    const double first = ParameterOfCut(segment, cuts.atStart.distance, start, end),
                 last = ParameterOfCut(segment, cuts.atEnd.distance, start, end);
    const double length = end.parameter - start.parameter;
    const bool cutsStart = first > 0 && first<kMostOfStretch * length, cutsEnd = last> 0 &&
                           last < kMostOfStretch * length && first + last < kMostOfStretch * length;
    SliverTip before{cuts.atStart.tip, SliverTip::Inner}, after{cuts.atEnd.tip, SliverTip::Inner};
    if (cutsStart) {
        const SegmentPosition cut = PositionOn(segment, start.parameter + first);
        SegmentPiece& inner = AddRoot(segment, start, cut);
        inner.tipAtStart = before;
        inner.isLast = false;
        before.role = SliverTip::Outer;
        start = cut;
    }
    const SegmentPosition cut = cutsEnd ? PositionOn(segment, end.parameter - last) : end;
    if (cutsEnd) after.role = SliverTip::Outer;
    SegmentPiece& outer = AddRoot(segment, start, cut);
    outer.isFirst = !cutsStart;
    outer.isLast = !cutsEnd;
    outer.tipAtStart = before;
    outer.tipAtEnd = after;
    if (!cutsEnd) return;
    SegmentPiece& inner = AddRoot(segment, cut, end);
    inner.tipAtEnd = {after.number, SliverTip::Inner};
    inner.isFirst = false;
}

double CurveDivision::ParameterOfCut(uint32_t segment, double distance, const SegmentPosition& start,
                                     const SegmentPosition& end) const {
    const auto* const arc = std::get_if<CircularArcCore>(&segments_[segment].core);
    if (!arc || distance == 0) return 0;
    return std::min(2 * std::asin(distance / (2 * arc->radius)) / std::fabs(arc->sweep),
                    end.parameter - start.parameter);
}

std::vector<CurveDivision::TipCuts> CurveDivision::FindTips() const {
    struct Pair {
        uint32_t a, b;  // twice the number of a stretch, and one more for its end
        double distance;
    };
    std::vector<Pair> pairs;
    for (const auto& [i, k] : near_) {
        const SegmentPiece &a = pieces_[i], &b = pieces_[k];
        if (a.segment == b.segment) continue;
        const CommonEnds common = CommonEndsOf(a, b);
        for (const auto& [isStartOfA, isStartOfB] : std::span(common.ends).first(common.count)) {
            const double distance = ClearDistance(Leaving(a, isStartOfA), Leaving(b, isStartOfB));
            if (distance > 0) pairs.push_back({2 * a.root + !isStartOfA, 2 * b.root + !isStartOfB, distance});
        }
    }
    if (pairs.empty()) return {};
    topology::UnionFind ends;
    ends.Reset(static_cast<uint32_t>(2 * roots_.size()));
    for (const Pair& pair : pairs) ends.Join(pair.a, pair.b);
    for (const auto& [a, b, areOpposed] : twins_) {
        const uint32_t first = 2 * pieces_[a].root, second = 2 * pieces_[b].root;
        ends.Join(first, second + areOpposed);
        ends.Join(first + 1, second + !areOpposed);
    }
    // The shortest of them says where all have an end.
    std::vector<double> distances(2 * roots_.size()), shortest(2 * roots_.size(), HUGE_VAL);
    for (const Pair& pair : pairs) {
        const uint32_t tip = ends.Of(pair.a);
        distances[tip] = std::max(distances[tip], pair.distance);
        for (const uint32_t end : {pair.a, pair.b}) {
            shortest[tip] = std::min(shortest[tip], pieces_[roots_[end / 2]].Length());
        }
    }
    std::vector<TipCuts> cuts(roots_.size());
    for (uint32_t end = 0; end < distances.size(); ++end) {
        const uint32_t tip = ends.Of(end);
        const double distance = std::min(distances[tip], shortest[tip]);
        if (distance > 0) (end % 2 ? cuts[end / 2].atEnd : cuts[end / 2].atStart) = {tip, distance};
    }
    return cuts;
}

CurveDivision::Way CurveDivision::Leaving(const SegmentPiece& piece, bool fromStart) const {
    const SegmentPiece& stretch = pieces_[roots_[piece.root]];
    const double parameter = fromStart ? stretch.start.parameter : stretch.end.parameter, sign = fromStart ? 1 : -1;
    if (const auto* const line = std::get_if<LineCore>(&SegmentOf(piece).core)) {
        return {sign * line->DirectionAt(parameter), 0, stretch.Length()};
    }
    const auto* const arc = std::get_if<CircularArcCore>(&SegmentOf(piece).core);
    if (!arc || arc->form != CircularArcCore::Form::Arc) return {};
    return {sign * arc->DirectionAt(parameter), sign * arc->CurvatureAt(parameter), stretch.Length()};
}

double CurveDivision::ClearDistance(const Way& a, const Way& b) const {
    const double angle = std::atan2(Cross(a.direction, b.direction), Dot(a.direction, b.direction));
    const double most = std::min(a.length, b.length);
    const auto gapAt = [&](double distance) {
        const double turn = angle + std::asin(b.curvature * distance / 2) - std::asin(a.curvature * distance / 2);
        return 2 * distance * std::fabs(std::sin(turn / 2));
    };
    for (double distance = 2 * kClear * Tolerance(); distance < most; distance *= 1.25) {
        if (gapAt(distance) >= kClear * Tolerance()) return distance;
    }
    return gapAt(most) > Tolerance() ? most : 0;
}

}  // namespace ZEPH::operators
