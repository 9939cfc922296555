// The geometries of a table of cases: read from well-known binary, and handed to the topology engine.

#pragma once

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <stdexcept>
#include <string_view>

#include "topology/operations/Overlay.h"

namespace ZEPH::topology::cases {

using Points = std::vector<WKSPoint>;

// One point, line or polygon, as it was written: rings may be open, and coordinates need not be numbers.
struct Member {
    Kind kind;
    std::vector<Points> paths;  // none of them empty; a polygon's shell comes first
    uint32_t group = 0;         // members of one multi-part geometry have the same
};

// Collections are taken apart, and what is empty is left out.
using Figure = std::vector<Member>;

// Derives from nothing, so a handler for std::exception does not catch it, and it can be told from
// a case that is broken.
struct CurvedKind {};  // thrown for what has true curves

// Either byte order; Z and M, marked by thousands or by high bits, are passed over, and so is a reference's code.
class WkbBytes {
protected:
    // The order matters: whatever comes after kCollection is taken for curved, and whatever comes
    // after kLastCurved is refused as unknown.
    enum Type : uint32_t {
        kPoint = 1,
        kLine,
        kPolygon,
        kPoints,
        kLines,
        kPolygons,
        kCollection,
        kArcs,
        kCompound,
        kCurvePolygon,
        kCurves,
        kSurfaces,
        kLastCurved = 14
    };
    // Each level of nesting is a call of ReadGeometry, so a limit keeps a long chain of
    // collections from using up the stack.
    static constexpr int kDeepest = 100;

    explicit WkbBytes(std::string_view hex) : rest_(hex) {}

    // Takes two digits for each byte and removes them from rest_. The bytes 01 00 give 1 when the
    // lowest comes first, and 256 otherwise. The count may be 8 at most, the size of the value.
    uint64_t ReadBytes(int count) {
        uint64_t value = 0;
        for (int i = 0; i < count; ++i) {
            uint64_t byte = 0;
            // The size is tested before the digits are touched, and both have to be consumed: "1g"
            // stops after one digit and throws.
            if (rest_.size() < 2 || std::from_chars(rest_.data(), rest_.data() + 2, byte, 16).ptr != rest_.data() + 2) {
                throw std::runtime_error("no whole hexadecimal WKB");
            }
            rest_.remove_prefix(2);
            value = lowFirst_ ? value | byte << 8 * i : value << 8 | byte;
        }
        return value;
    }

    uint32_t ReadWord() { return static_cast<uint32_t>(ReadBytes(4)); }

    Type ReadHeader() {
        constexpr uint32_t kHasZ = 0x80000000, kHasM = 0x40000000, kHasCode = 0x20000000;
        const uint64_t order = ReadBytes(1);
        // Every nested geometry has a byte order of its own, which replaces the one before. A
        // parent has read its number of parts by then, so it needs its own order no more.
        lowFirst_ = order == 1;
        const uint32_t word = ReadWord(), code = word & ~(kHasZ | kHasM | kHasCode);
        // 3002 splits into 3 thousands and type 2, a line with both Z and M. In 1000 the lowest
        // bit of the thousands stands for Z, in 2000 the next one for M.
        const uint32_t thousands = code / 1000, type = code % 1000;
        if (order > 1 || thousands > 3 || type < kPoint || type > kLastCurved) {
            throw std::runtime_error("an unknown kind of WKB");
        }
        if (word & kHasCode) ReadWord();
        // Each bracket is a truth value, so a dimension marked in both ways counts once and the
        // sum is 0, 1 or 2.
        attributes_ = (word & kHasZ || thousands & 1) + (word & kHasM || thousands & 2);
        return static_cast<Type>(type);
    }

    WKSPoint ReadPoint() {
        // The braces guarantee that x is read before y. As arguments in round brackets, the two
        // reads could happen in either order.
        const WKSPoint point{std::bit_cast<double>(ReadBytes(8)), std::bit_cast<double>(ReadBytes(8))};
        for (int i = 0; i < attributes_; ++i) ReadBytes(8);
        return point;
    }

    std::string_view rest_;

private:
    bool lowFirst_ = true;
    int attributes_ = 0;
};

class WkbReader : WkbBytes {
public:
    static Figure Read(std::string_view hex) {
        // An empty text gives an empty figure. Otherwise exactly one geometry has to use up all
        // the digits.
        WkbReader reader(hex);
        if (!hex.empty()) reader.ReadGeometry(0, 0);
        if (!reader.rest_.empty()) throw std::runtime_error("more bytes than the geometry has");
        return std::move(reader.figure_);
    }

private:
    using WkbBytes::WkbBytes;

    void ReadPaths(Kind kind, uint32_t count, uint32_t group) {
        Member member{kind, {}, group};
        for (; count > 0; --count) {
            Points path;
            // No memory is reserved by the count that was read: one that is too large ends with
            // ReadBytes running out of digits and throwing.
            for (uint32_t points = ReadWord(); points > 0; --points) path.push_back(ReadPoint());
            if (!path.empty()) member.paths.push_back(std::move(path));
        }
        if (!member.paths.empty()) figure_.push_back(std::move(member));
    }

    // Group 0 asks for a new one.
    void ReadGeometry(int depth, uint32_t group) {
        if (depth > kDeepest) throw std::runtime_error("collections nested too deeply");
        const Type type = ReadHeader();
        if (type > kCollection) throw CurvedKind{};
        if (group == 0) group = ++groups_;
        if (type == kLine) return ReadPaths(Kind::Lines, 1, group);
        if (type == kPolygon) return ReadPaths(Kind::Area, ReadWord(), group);
        if (type == kPoint) {
            const WKSPoint point = ReadPoint();
            // An empty point has no count that could be 0, and is written with coordinates that
            // are not numbers. It is left out when neither has a value.
            if (HasValue(point.x) || HasValue(point.y)) figure_.push_back({Kind::Points, {{point}}, group});
            return;
        }
        for (uint32_t parts = ReadWord(); parts > 0; --parts) ReadGeometry(depth + 1, type == kCollection ? 0 : group);
    }

    uint32_t groups_ = 0;
    Figure figure_;
};

// A feature for each member. The members have to stay.
class FeatureList {
public:
    explicit FeatureList(std::span<const Member> members) {
        for (const Member& member : members) {
            std::vector<Path>& paths = paths_.emplace_back();
            for (const Points& points : member.paths) paths.push_back({points});
            features_.push_back({member.kind, paths});
        }
    }
    FeatureList(const FeatureList&) = delete;

    operator std::span<const Feature>() const { return features_; }

private:
    // Kept as long as features_, which are made from these lists. When the outer vector grows, the
    // inner ones are moved and their elements stay where they are.
    std::vector<std::vector<Path>> paths_;
    std::vector<Feature> features_;
};

inline void Append(Figure& figure, Kind kind, const Shape& shape) {
    for (const Part& part : shape.parts) {
        const Points points(shape.points.begin() + part.first, shape.points.begin() + part.first + part.count);
        if (kind == Kind::Points) {
            for (const WKSPoint& point : points) figure.push_back({kind, {{point}}});
        } else if (part.hole) {
            // A hole joins the member added last, so the parts have to come with each shell before
            // its holes.
            figure.back().paths.push_back(points);
        } else {
            figure.push_back({kind, {points}});
        }
    }
}

inline Figure FigureOf(const OverlayResult& result) {
    Figure figure;
    Append(figure, Kind::Area, result.areas);
    Append(figure, Kind::Lines, result.lines);
    Append(figure, Kind::Points, result.points);
    return figure;
}

template <class Members, class Visit>
void ForEachPoint(Members& members, Visit&& visit) {
    for (auto& member : members) {
        // std::ranges::for_each takes the visitor by value, so whatever a visitor collects has to
        // be captured by reference.
        for (auto& path : member.paths) std::ranges::for_each(path, visit);
    }
}

// A point counts as a line without length.
template <class Visit>
void ForEachLine(std::span<const Member> members, Visit&& visit) {
    for (const Member& member : members) {
        for (const Points& path : member.paths) {
            if (path.size() == 1) visit(path[0], path[0]);
            for (size_t i = 1; i < path.size(); ++i) visit(path[i - 1], path[i]);
        }
    }
}

inline WKSEnvelope ExtentOf(std::span<const Member> first, std::span<const Member> second = {}) {
    // Starts inside out, so that the first point sets all four sides. A coordinate that is NaN
    // loses every comparison and changes nothing.
    WKSEnvelope e{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    const auto add = [&](const WKSPoint& p) {
        e = {std::min(e.xMin, p.x), std::min(e.yMin, p.y), std::max(e.xMax, p.x), std::max(e.yMax, p.y)};
    };
    ForEachPoint(first, add);
    ForEachPoint(second, add);
    // If no point was added, the envelope is still inside out, and an empty one at zero is
    // returned.
    return e.xMin <= e.xMax && e.yMin <= e.yMax ? e : WKSEnvelope{};
}

inline bool IsFinite(const Figure& figure) {
    bool finite = true;
    ForEachPoint(figure, [&](const WKSPoint& point) { finite &= IsFinite(point); });
    return finite;
}

inline Kind HighestKindOf(const Figure& figure) {
    // An empty figure counts as points. The comparison relies on Kind being ordered from points
    // through lines to areas.
    Kind kind = Kind::Points;
    for (const Member& member : figure) kind = std::max(kind, member.kind);
    return kind;
}

inline bool IsOnePoint(const Points& path) {
    // For an empty path this is true, and path[0] is not touched.
    return std::ranges::all_of(path, [&](const WKSPoint& point) { return point == path[0]; });
}

}  // namespace ZEPH::topology::cases
