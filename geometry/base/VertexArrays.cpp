/*
 * Keeps vertices as parallel columns, where an empty attribute column means that no vertex has
 * that attribute. PutAttributes creates a column once a real value arrives, MakeColumns does so
 * ahead of time, and Replace and Pick carry the columns along with the positions. The summaries
 * reduce the columns to ranges and to masks of what some or every vertex has, and AreEqual
 * compares two sets vertex by vertex.
 */
#include "geometry/base/VertexArrays.h"

#include <algorithm>
#include <array>
#include <limits>

#include "geometry/base/AttributeSummaries.h"
#include "geometry/base/Splice.h"
#include "math/base/Numbers.h"
#include "math/base/Points.h"

namespace ZEPH {

// Heights get their column here even when every z is missing, unlike with records, where
// PutAttributes decides.
VertexArrays::VertexArrays(std::span<const WKSPointZ> some) : positions(some.size()), zs(some.size()) {
    for (size_t i = 0; i < some.size(); ++i) {
        positions[i] = {some[i].x, some[i].y};
        zs[i] = some[i].z;
    }
}

VertexArrays::VertexArrays(std::span<const VertexRecord> some) : positions(some.size()) {
    for (size_t i = 0; i < some.size(); ++i) {
        positions[i] = {some[i].x, some[i].y};
        PutAttributes(i, {.z = some[i].z, .m = some[i].m, .id = some[i].id});
    }
}

VertexRecord VertexArrays::operator[](size_t i) const { return {Position(i).x, Position(i).y, Z(i), M(i), ID(i)}; }

// Reads the columns themselves and not Z, M and ID, which hide the values of an empty vertex.
// PutAttribute relies on this to write back unchanged what it was not asked to change.
VertexAttributeRecord VertexArrays::AttributesAt(size_t i, uint32_t awareness) const {
    VertexAttributeRecord values{.presence = static_cast<uint8_t>(awareness)};
    if (!zs.empty()) values.z = zs[i];
    if (!ms.empty()) values.m = ms[i];
    if (!ids.empty()) values.id = ids[i];
    return values;
}

template <class T>
static void PutInto(std::vector<T>& column, size_t count, size_t i, T value, T none) {
    // The first value makes the column as long as the positions at once: with 3 vertices, a height
    // of 5 put at index 1 gives none, 5, none.
    if (column.empty()) column.assign(count, none);
    column[i] = value;
}

void VertexArrays::PutAttributes(size_t i, const VertexAttributeRecord& values) {
    // A missing value creates no column, but where there is one it replaces what the vertex had.
    if (!zs.empty() || HasValue(values.z)) PutInto(zs, Count(), i, values.z, kNoValue);
    if (!ms.empty() || HasValue(values.m)) PutInto(ms, Count(), i, values.m, kNoValue);
    if (!ids.empty() || values.id != 0) PutInto(ids, Count(), i, values.id, 0);
}

void VertexArrays::PutAttribute(size_t i, VertexAttributeType type, double value) {
    VertexAttributeRecord values = AttributesAt(i);
    if (type == kVertexZ) values.z = value;
    if (type == kVertexM) values.m = value;
    if (type == kVertexID) values.id = ToInt32(value);
    PutAttributes(i, values);
}

bool VertexArrays::MakeColumns(uint32_t attributes) {
    const auto isMissing = [&](VertexAttributeType type, const auto& column) {
        return attributes & type && column.size() != Count();
    };
    // Found out before the first resize, since the answer needs to know what was lacking. Without
    // vertices an empty column already has the right length, so nothing is lacking.
    const bool lacksZs = isMissing(kVertexZ, zs), lacksMs = isMissing(kVertexM, ms),
               lacksIds = isMissing(kVertexID, ids);
    if (lacksZs) zs.resize(Count(), kNoValue);
    if (lacksMs) ms.resize(Count(), kNoValue);
    if (lacksIds) ids.resize(Count(), 0);
    return lacksZs || lacksMs || lacksIds;
}

void VertexArrays::Replace(size_t first, size_t removed, VertexArrays inserted) {
    // Also taken when there are no vertices yet. The inserted arrays replace everything, so that a
    // column only the old vertices had does not linger.
    if (removed == Count()) {
        *this = std::move(inserted);
        return;
    }
    const size_t count = Count() - removed + inserted.Count();
    // Gives both sides a column as soon as one of them has it, so that the splices below work on
    // matching lengths. Values that are filled in are none, which means the same as no column: a
    // failure in here changes nothing that others see.
    const auto align = [&](auto& column, auto& other, auto none) {
        if (column.empty() && other.empty()) return;
        // The column is first filled to the old count, which may be the larger one: of 5 vertices,
        // 3 removed and 1 inserted leave 3, but room for 5 is needed on the way.
        MakeRoom(column, std::max(count, Count()));
        column.resize(Count(), none);
        other.resize(inserted.Count(), none);
    };
    MakeRoom(positions, count);
    align(zs, inserted.zs, kNoValue);
    align(ms, inserted.ms, kNoValue);
    align(ids, inserted.ids, 0);

    if (!zs.empty()) Splice(zs, first, removed, std::move(inserted.zs));
    if (!ms.empty()) Splice(ms, first, removed, std::move(inserted.ms));
    if (!ids.empty()) Splice(ids, first, removed, std::move(inserted.ids));
    Splice(positions, first, removed, std::move(inserted.positions));
}

// Indexes may repeat and come in any order, but each has to lie between 0 and Count() - 1. Columns
// that are empty stay so.
VertexArrays VertexArrays::Pick(std::span<const int32_t> indexes) const {
    VertexArrays picked;
    const auto pick = [&](const auto& from, auto& to) {
        if (from.empty()) return;
        to.reserve(indexes.size());
        for (const int32_t i : indexes) to.push_back(from[static_cast<size_t>(i)]);
    };
    pick(positions, picked.positions);
    pick(zs, picked.zs);
    pick(ms, picked.ms);
    pick(ids, picked.ids);
    return picked;
}

void VertexArrays::Clear(uint32_t attributes) {
    if (attributes & kVertexZ) Release(zs);
    if (attributes & kVertexM) Release(ms);
    if (attributes & kVertexID) Release(ids);
}

// An ID of 0 is none, and stays so.
template <class Change>
static void ForEachValue(VertexArrays& vertices, VertexAttributeType type, Change&& change) {
    // Missing heights and measures need no test, as NaN stays NaN in sums and products.
    if (type == kVertexZ) std::ranges::transform(vertices.zs, vertices.zs.begin(), change);
    if (type == kVertexM) std::ranges::transform(vertices.ms, vertices.ms.begin(), change);
    if (type == kVertexID) {
        // An ID that the change brings to 0 counts as none from then on, such as 7 with an offset
        // of -7.
        for (int32_t& id : vertices.ids) id = id == 0 ? 0 : ToInt32(change(id));
    }
}

void VertexArrays::Multiply(VertexAttributeType type, double factor) {
    ForEachValue(*this, type, [factor](double value) { return value * factor; });
}

void VertexArrays::Offset(VertexAttributeType type, double offset) {
    ForEachValue(*this, type, [offset](double value) { return value + offset; });
}

// Summaries

namespace {

struct ColumnSummary {
    double low = kNoValue, high = kNoValue;
    bool some = false, every = true;
};

}  // namespace

static ColumnSummary Summarize(std::span<const double> values, size_t count) {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    // No vertex has a value here, so `every` holds only when there are no vertices at all.
    if (values.empty()) return {.every = count == 0};
    // In several lanes, as each step would wait for the one before. NaN passes every comparison by.
    constexpr size_t kLanes = 4;
    std::array<double, kLanes> lows, highs;
    lows.fill(kInfinity);
    highs.fill(-kInfinity);
    size_t missing = 0, i = 0;
    const auto add = [&](size_t lane, double value) {
        lows[lane] = value < lows[lane] ? value : lows[lane];
        highs[lane] = value > highs[lane] ? value : highs[lane];
        missing += !HasValue(value);
    };
    for (; i + kLanes <= values.size(); i += kLanes) {
#pragma GCC unroll 4
        for (size_t lane = 0; lane < kLanes; ++lane) add(lane, values[i + lane]);
    }
    // What does not fill a round goes to the first lane: of 10 values, two rounds take 8 and this
    // takes the last 2.
    for (; i < values.size(); ++i) add(0, values[i]);
    // The limits would still be infinite here; the answer leaves them at none.
    if (missing == values.size()) return {.every = false};
    // A lane that met no value still holds infinity, which never wins over a finite value of
    // another lane.
    return {std::ranges::min(lows), std::ranges::max(highs), true, missing == 0};
}

static AttributeSummary Summarize(std::span<const double> zs, std::span<const double> ms, std::span<const int32_t> ids,
                                  size_t count) {
    const ColumnSummary z = Summarize(zs, count), m = Summarize(ms, count);
    const auto missing = static_cast<size_t>(std::ranges::count(ids, 0));
    const bool someIds = missing < ids.size();
    // An empty column has no missing IDs either, hence the test of `someIds` too.
    const bool everyId = count == 0 || (someIds && missing == 0);
    return {.ranges = {{.z = z.low, .m = m.low}, {.z = z.high, .m = m.high}},
            .some = kVertexZ * z.some | kVertexM * m.some | kVertexID * someIds,
            .every = kVertexZ * z.every | kVertexM * m.every | kVertexID * everyId};
}

AttributeSummary Summarize(const VertexArrays& vertices) {
    return Summarize(vertices.zs, vertices.ms, vertices.ids, vertices.Count());
}
AttributeSummary Summarize(const PolycurveView& view) {
    return Summarize(view.zs, view.ms, view.ids, view.points.size());
}

// Comparison

bool AreEqual(const VertexArrays& a, const VertexArrays& b, uint32_t attributes, const Tolerances& tolerances) {
    if (a.Count() != b.Count()) return false;
    for (size_t i = 0; i < a.Count(); ++i) {
        const WKSPoint &p = a.positions[i], &q = b.positions[i];
        // An empty vertex matches only another empty one, whatever their coordinates hold.
        const bool samePosition =
            IsEmpty(p) || IsEmpty(q) ? IsEmpty(p) && IsEmpty(q) : p == q || tolerances.xy >= Distance(p, q);
        if (!samePosition) return false;
        // With a mask of 0 the positions alone decide. Otherwise values that empty vertices keep
        // are handed over as well.
        if (attributes && !EqualsTolerant(a.AttributesAt(i, attributes), b.AttributesAt(i, attributes), tolerances)) {
            return false;
        }
    }
    return true;
}

}  // namespace ZEPH
