#include "math/polycurves/LooseSegments.h"

#include <array>
#include <cmath>
#include <numeric>
#include <optional>

#include "math/lines/AttributeJumps.h"
#include "math/search/PointIndex.h"
#include "math/search/UnionFind.h"

namespace ZEPH {

// Chains

static const WKSPoint& StartOf(const LooseSegment& segment) {
    return std::visit([](const auto& core) -> const WKSPoint& { return core.from; }, segment.shape);
}
static const WKSPoint& EndOf(const LooseSegment& segment) {
    return std::visit([](const auto& core) -> const WKSPoint& { return core.to; }, segment.shape);
}

static void Turn(LooseSegment& segment) {
    std::visit([](auto& core) { core.Reverse(); }, segment.shape);
    std::swap(segment.values.from, segment.values.to);
}

static bool Lacks(double value, double other) { return HasValue(other) && !HasValue(value); }

// Takes from the other record what this one has no value for.
static bool FillFrom(VertexAttributeRecord& values, const VertexAttributeRecord& other) {
    const bool lacks = Lacks(values.z, other.z) || Lacks(values.m, other.m) || (!values.id && other.id);
    if (!HasValue(values.z)) values.z = other.z;
    if (!HasValue(values.m)) values.m = other.m;
    if (!values.id) values.id = other.id;
    return lacks;
}

ChainFault AppendChains(PolycurveData& result, std::vector<LooseSegment> segments,
                        const std::function<bool(const WKSPoint&, const WKSPoint&)>& meet) {
    ChainFault fault = ChainFault::None;
    const auto note = [&](ChainFault found) {
        if (fault == ChainFault::None) fault = found;
    };
    std::vector<size_t> starts{0};
    for (size_t i = 1; i < segments.size(); ++i) {
        LooseSegment &last = segments[i - 1], &next = segments[i];
        if (meet(EndOf(last), StartOf(next))) continue;
        const bool lastMayTurn = starts.back() == i - 1;
        if (lastMayTurn && meet(StartOf(last), StartOf(next))) {
            Turn(last);
        } else if (lastMayTurn && meet(StartOf(last), EndOf(next))) {
            Turn(last);
            Turn(next);
        } else if (meet(EndOf(last), EndOf(next))) {
            Turn(next);
        } else {
            starts.push_back(i);
            note(ChainFault::Gap);
            continue;
        }
        note(ChainFault::AgainstPart);
    }
    for (size_t i = 0, chain = 0; i < segments.size(); ++i) {
        LooseSegment& segment = segments[i];
        if (chain < starts.size() && starts[chain] == i) {
            ++chain;
            result.StartPart();
            result.Add(StartOf(segment), segment.values.from);
        }
        const bool goesOn = i + 1 < segments.size() && (chain == starts.size() || starts[chain] != i + 1);
        if (goesOn) {
            VertexAttributeRecord& start = segments[i + 1].values.from;
            if (FillFrom(start, segment.values.to)) note(ChainFault::MissingValue);
            segment.values.to = start;
        }
        result.AddCurve(segment.shape, segment.values.to);
    }
    return fault;
}

// Short segments

static bool IsShort(const PolycurveView& view, const PolySegment& segment, size_t from, const Tolerances& tolerances) {
    if (IsEmpty(segment.from) || IsEmpty(segment.to)) return true;
    const bool isShort = segment.IsLine() ? tolerances.xy >= Distance(segment.from, segment.to)
                                          : VisitCore(segment, tolerances, [&](const auto& core) {
                                                return core.IsEmpty() || core.IsNoLongerThan(tolerances.xy);
                                            });
    return isShort && !JumpsBetween(view.AttributesAt(from), view.AttributesAt(segment.vertex + 1), tolerances);
}

namespace {

// Where a line stands upright, as down a shaft or where somebody waited.
class UprightRows {
public:
    UprightRows(const PolycurveView& view, uint32_t types, const Tolerances& tolerances)
        : view_(view), types_(types), tolerances_(tolerances) {}

    // Whether short sides in a row are upright, from the first vertex to the last. A way of many short steps is not,
    // whatever its heights. Neither is a short side on a slope, between longer ones that climb much alike.
    bool Has(size_t part, size_t first, size_t last) {
        double reach = 0;
        for (size_t i = first + 1; i <= last; ++i) {
            reach = std::fmax(reach, Distance(view_.points[first], view_.points[i]));
        }
        if (!(tolerances_.xy >= reach)) return false;
        if (tolerances_.xy / 10 >= reach) return true;
        return RisesOddly(part, first, last, kVertexZ) || RisesOddly(part, first, last, kVertexM);
    }

private:
    // Whether values differ by more than ten tolerances of the way make out elsewhere in the part. Heights that differ by
    // less than the tolerance lie as near to each other as positions may.
    bool RisesOddly(size_t part, size_t first, size_t last, VertexAttributeType type) {
        if (!(types_ & type)) return false;
        double lowest = INFINITY, highest = -INFINITY;
        for (size_t i = first; i <= last; ++i) {
            const double value = ValueOf(view_.AttributesAt(i), type);
            lowest = std::fmin(lowest, value);
            highest = std::fmax(highest, value);
        }
        return highest - lowest > tolerances_.xy * (10 * MeanSlope(part, type) + (type == kVertexZ));
    }

    double MeanSlope(size_t part, VertexAttributeType type) {
        if (part_ != part) {
            part_ = part;
            double length = 0, rise = 0, run = 0;
            for (size_t i = view_.PartStart(part) + 1; i < view_.PartEnd(part); ++i) {
                const double side = Distance(view_.points[i - 1], view_.points[i]);
                if (!(side > tolerances_.xy)) continue;
                const VertexAttributeRecord from = view_.AttributesAt(i - 1), to = view_.AttributesAt(i);
                length += side;
                if (HasValue(from.z) && HasValue(to.z)) rise += std::abs(to.z - from.z);
                if (HasValue(from.m) && HasValue(to.m)) run += std::abs(to.m - from.m);
            }
            meanZ_ = length > 0 ? rise / length : 0;
            meanM_ = length > 0 ? run / length : 0;
        }
        return type == kVertexZ ? meanZ_ : meanM_;
    }

    const PolycurveView& view_;
    const uint32_t types_;
    const Tolerances& tolerances_;
    size_t part_ = SIZE_MAX;  // the one whose slopes are known
    double meanZ_ = 0, meanM_ = 0;
};

// Whether the side that ends at a vertex jumps. What changes hardly more than it leads on is a slope, or a way with
// measures, like any other.
bool RisesSteeply(const PolycurveView& view, size_t vertex, uint32_t types, const Tolerances& tolerances) {
    const VertexAttributeRecord from = view.AttributesAt(vertex - 1), to = view.AttributesAt(vertex);
    const double most = 2 * Distance(view.points[vertex - 1], view.points[vertex]);
    uint32_t jumps = JumpsBetween(from, to, tolerances) & types;
    if (most >= std::fabs(to.z - from.z)) jumps &= ~kVertexZ;
    if (most >= std::fabs(to.m - from.m)) jumps &= ~kVertexM;
    return jumps != 0;
}

}  // namespace

std::vector<int32_t> PartStartsWithJumps(const PolycurveView& view, uint32_t types, const Tolerances& tolerances) {
    std::vector<int32_t> starts(view.partStarts.begin(), view.partStarts.end());
    if (!(view.Attributes() & types)) return starts;
    UprightRows upright(view, types, tolerances);
    for (size_t part = 0; part < view.PartCount(); ++part) {
        std::optional<size_t> first;  // of short sides in a row
        for (const PolySegment& segment : Segments(view, part, part + 1)) {
            const bool isShort = segment.IsLine() && tolerances.xy >= Distance(segment.from, segment.to);
            if (isShort && !first) first = segment.vertex;
            if (!first || (isShort && !segment.isLast)) continue;
            const size_t last = segment.vertex + isShort;
            if (upright.Has(part, *first, last)) {
                for (size_t i = *first + 1; i <= last; ++i) {
                    if (RisesSteeply(view, i, types, tolerances)) starts.push_back(static_cast<int32_t>(i));
                }
            }
            first.reset();
        }
    }
    std::ranges::sort(starts);
    return starts;
}

bool HasShortSegments(const PolycurveView& view, const Tolerances& tolerances) {
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (view.SegmentCountOfPart(part) == 0) return true;
    }
    return std::ranges::any_of(
        Segments(view), [&](const PolySegment& segment) { return IsShort(view, segment, segment.vertex, tolerances); });
}

PolycurveData WithoutShortSegments(const PolycurveView& view, const Tolerances& tolerances) {
    PolycurveData kept{.attributes = view.Attributes(), .areas = view.areas};
    kept.points.reserve(view.points.size());
    // The last vertex becomes another one.
    const auto moveLast = [&](size_t vertex) {
        kept.points.back() = view.points[vertex];
        if (!view.zs.empty()) kept.zs.back() = view.zs[vertex];
        if (!view.ms.empty()) kept.ms.back() = view.ms[vertex];
        if (!view.ids.empty()) kept.ids.back() = view.ids[vertex];
    };
    for (size_t part = 0; part < view.PartCount(); ++part) {
        if (view.SegmentCountOfPart(part) == 0) continue;
        kept.StartPart();
        const auto start = static_cast<size_t>(kept.partStarts.back());
        size_t last = view.PartStart(part);  // the vertex that the last kept one is
        kept.Add(view.points[last], view.AttributesAt(last));
        for (PolySegment segment : Segments(view, part, part + 1)) {
            const size_t end = segment.vertex + 1;
            // Measured from what is kept, so that many short steps still make a way.
            segment.from = view.points[last];
            if (IsShort(view, segment, last, tolerances)) {
                const bool isMissing = IsEmpty(segment.from);
                if (!isMissing && (!segment.isLast || IsEmpty(segment.to) || kept.points.size() == start + 1)) continue;
                moveLast(end);  // the part still ends where it did
            } else {
                if (segment.curve) {
                    kept.curves.push_back({static_cast<int32_t>(kept.points.size()) - 1, segment.curve->content});
                }
                kept.Add(segment.to, view.AttributesAt(end));
            }
            last = end;
        }
        if (kept.points.size() < start + 2) kept.DropLastPart();
    }
    return kept;
}

// Joined parts

namespace {

// Part p has the ends 2p, where it starts, and 2p + 1.
class PartJoiner {
public:
    PartJoiner(const PolycurveView& view, const Tolerances& tolerances)
        : view_(view),
          tolerances_(tolerances),
          nodes_(2 * view.PartCount()),
          next_(nodes_.size(), kNone),
          far_(next_.size()),
          isStart_(next_.size()) {
        for (uint32_t end = 0; end < far_.size(); ++end) {
            far_[end] = end ^ 1;
            isStart_[end] = !(end & 1);
        }
    }

    PolycurveData Run() {
        std::vector<uint32_t> ends(next_.size());
        std::iota(ends.begin(), ends.end(), 0);
        std::erase_if(ends, [&](uint32_t end) { return view_.SegmentCountOfPart(end / 2) == 0; });
        FindNodes(ends);
        std::ranges::stable_sort(ends, {}, [&](uint32_t end) { return nodes_[end]; });
        std::vector<std::array<uint32_t, 2>> pairs;
        for (size_t first = 0, last; first < ends.size(); first = last) {
            for (last = first + 1; last < ends.size() && nodes_[ends[last]] == nodes_[ends[first]];) ++last;
            AddPairs(std::span(ends).subspan(first, last - first), pairs);
        }
        const std::vector<bool> meetOthers = MeetOthers(pairs);
        for (size_t i = 0; i < pairs.size(); ++i) {
            if (!meetOthers[i]) Join(pairs[i][0], pairs[i][1]);
        }
        PolycurveData joined{.attributes = view_.Attributes(), .areas = view_.areas};
        joined.points.reserve(view_.points.size());
        for (uint32_t end = 0; end < next_.size(); ++end) {
            if (next_[end] == kNone && isStart_[end] && view_.SegmentCountOfPart(end / 2) > 0) Write(end, joined);
        }
        return joined;
    }

private:
    static constexpr uint32_t kNone = UINT32_MAX;

    size_t VertexAt(uint32_t end) const { return end & 1 ? view_.PartEnd(end / 2) - 1 : view_.PartStart(end / 2); }

    // Ends within the tolerance of each other are one node. Sorts them by position.
    void FindNodes(std::vector<uint32_t>& ends) {
        const auto pointAt = [&](uint32_t end) { return view_.points[VertexAt(end)]; };
        std::ranges::stable_sort(ends, LexicographicLess, pointAt);
        std::vector<WKSPoint> points;  // each once
        for (const uint32_t end : ends) {
            if (points.empty() || points.back() != pointAt(end)) points.push_back(pointAt(end));
            nodes_[end] = static_cast<uint32_t>(points.size()) - 1;
        }
        const PointIndex index(points);
        const double reach = std::fmax(tolerances_.xy, 0);
        UnionFind nodes(points.size());
        for (uint32_t i = 0; i < points.size(); ++i) {
            for (const uint32_t near : index.Within(reach, points[i])) {
                if (near < i) nodes.Join(i, near);
            }
        }
        for (const uint32_t end : ends) nodes_[end] = nodes.Of(nodes_[end]);
    }

    // Of the ends at one node, those that are alike, where they are two.
    void AddPairs(std::span<const uint32_t> ends, std::vector<std::array<uint32_t, 2>>& pairs) const {
        struct Alike {
            std::array<uint32_t, 2> firstTwo;
            size_t count;
        };
        std::vector<Alike> kinds;
        for (const uint32_t end : ends) {
            const auto kind = std::ranges::find_if(kinds, [&](const Alike& k) { return AreAlike(k.firstTwo[0], end); });
            if (kind == kinds.end()) kinds.push_back({{end, kNone}, 1});
            else if (++kind->count == 2) kind->firstTwo[1] = end;
        }
        for (const Alike& kind : kinds) {
            if (kind.count == 2) pairs.push_back(kind.firstTwo);
        }
    }

    // By pair of ends: whether anything else has a vertex within the tolerance. That is a third one that meets them, as a
    // river does where two others enter.
    std::vector<bool> MeetOthers(const std::vector<std::array<uint32_t, 2>>& pairs) const {
        std::vector<bool> meetOthers(pairs.size());
        if (pairs.empty() || view_.areas) return meetOthers;  // a ring drawn side by side may touch others
        const double reach = std::fmax(tolerances_.xy, 0);
        std::vector<WKSPoint> points;
        for (const auto& pair : pairs) points.push_back(view_.points[VertexAt(pair[0])]);
        const PointIndex joints(points);
        for (size_t vertex = 0; vertex < view_.points.size(); ++vertex) {
            for (const uint32_t pair : joints.Within(reach, view_.points[vertex])) {
                const size_t a = VertexAt(pairs[pair][0]), b = VertexAt(pairs[pair][1]);
                if (vertex == a || vertex == b) continue;
                const uint32_t jumps = JumpsBetween(view_.AttributesAt(vertex), view_.AttributesAt(a), tolerances_);
                if (!(jumps & kVertexZ)) meetOthers[pair] = true;
            }
        }
        return meetOthers;
    }

    // The sides of an area may have been drawn one by one, and meet whatever their values.
    bool AreAlike(uint32_t a, uint32_t b) const {
        if (view_.areas) return true;
        const VertexAttributeRecord of = view_.AttributesAt(VertexAt(a)), with = view_.AttributesAt(VertexAt(b));
        const auto agree = [&](VertexAttributeType type) {
            constexpr double kRounding = 1e-12;
            const double value = ValueOf(of, type), other = ValueOf(with, type);
            const double slack = std::fmax(tolerances_.ForAttribute(type), kRounding * std::abs(value));
            return HasValue(value) == HasValue(other) && !(std::abs(value - other) > slack);
        };
        return of.id == with.id && agree(kVertexZ) && agree(kVertexM);
    }

    // `far_` and `isStart_` hold for the outer ends of what is joined so far. The first keeps its direction, except
    // where both start here.
    void Join(uint32_t first, uint32_t second) {
        if (far_[first] == second) return;  // a closed part
        next_[first] = second;
        next_[second] = first;
        const uint32_t a = far_[first], b = far_[second];
        const bool runsFromB = isStart_[first] && !isStart_[second];
        far_[a] = b;
        far_[b] = a;
        isStart_[a] = !runsFromB;
        isStart_[b] = runsFromB;
    }

    void Write(uint32_t end, PolycurveData& joined) const {
        PolycurveData part{.attributes = joined.attributes, .areas = joined.areas};
        for (bool isFirst = true; end != kNone; end = next_[end ^ 1], isFirst = false) {
            const size_t from = part.points.size();
            if (end & 1) part.AppendReversedPart(view_, end / 2, tolerances_);
            else part.AppendParts(view_, end / 2, end / 2 + 1);
            if (!isFirst) RemoveDoubled(part, from);
        }
        joined.Append(part.View());
    }

    // The vertex at which a part begins that goes on with the one before.
    static void RemoveDoubled(PolycurveData& part, size_t vertex) {
        const auto remove = [&](auto& column) {
            if (!column.empty()) column.erase(column.begin() + static_cast<std::ptrdiff_t>(vertex));
        };
        remove(part.points);
        remove(part.zs);
        remove(part.ms);
        remove(part.ids);
        part.partStarts.pop_back();
        for (auto curve = part.curves.rbegin();
             curve != part.curves.rend() && static_cast<size_t>(curve->start) >= vertex; ++curve) {
            --curve->start;
        }
    }

    const PolycurveView& view_;
    const Tolerances& tolerances_;
    std::vector<uint32_t> nodes_;  // by end
    std::vector<uint32_t> next_;   // by end: the one that it is joined to
    std::vector<uint32_t> far_;    // by outer end: the other one
    std::vector<bool> isStart_;    // the joined part begins here
};

}  // namespace

PolycurveData WithPartsJoined(const PolycurveView& view, const Tolerances& tolerances) {
    return PartJoiner(view, tolerances).Run();
}

}  // namespace ZEPH
