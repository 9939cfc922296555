#include "math/polycurves/LooseSegments.h"

#include <cmath>

#include "math/lines/AttributeJumps.h"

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
    const uint32_t jumps = JumpsBetween(view.AttributesAt(from), view.AttributesAt(segment.vertex + 1), tolerances);
    return isShort && !(jumps & view.Awareness());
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

}  // namespace ZEPH
