/*
 * Merges points that lie within a tolerance of each other into numbered vertices. A point is
 * assigned to a square cell, whose hash leads to a slot in an open table, and the slot heads a
 * chain of vertices linked through `next_`. Add searches that chain, and those of neighbouring
 * cells when the point is near a border, before it appends a vertex. Rebuild makes the table anew
 * whenever it fills up or the cells become narrower; vertex numbers stay the same.
 */
#include "topology/arrangement/VertexStore.h"

#include "topology/base/Arrays.h"

namespace ZEPH::topology {

static constexpr double kWidest = 64, kNarrowest = 4;  // of a cell, in tolerances
static constexpr int kLongChain = 24;
static constexpr size_t kAhead = 16;  // points whose slots are fetched before they are used

void VertexStore::Reset(double tolerance, size_t expected, uint32_t most) {
    most_ = most;
    tolerance_ = tolerance;
    reach2_ = tolerance * tolerance * (1 + 1e-9);  // a distance of just the tolerance counts
    width_ = kWidest * tolerance;
    MakeRoom(points_, expected);
    MakeRoom(next_, expected);
    Rebuild(expected);
}

// The newest goes first: it heads its chain, and no other cell has had to step over a slot that it has opened.
void VertexStore::Shrink(size_t size) {
    for (; points_.size() > size; points_.pop_back(), next_.pop_back()) {
        SlotOf(CellOf(points_.back()).hash).first = next_.back();
        used_ -= next_.back() == kNone;
    }
}

void VertexStore::Rebuild(size_t slots) {
    // The size must be a power of two, for the mask and the shift: 100 vertices ask for 200 slots
    // and get 256, indexed by the top 8 bits of the hash.
    SetAll(slots_, std::bit_ceil(std::max({slots, points_.size() * 2, size_t{16}})), {0, kNone});
    perWidth_ = 1 / width_;
    // With cells 64 tolerances wide this is just under 31, so a point within one tolerance of the
    // border looks next door.
    edge_ = width_ / 2 - tolerance_ * (1 + 1e-9);
    shift_ = 64 - std::countr_zero(slots_.size());
    used_ = 0;
    for (uint32_t v = 0; v < points_.size(); ++v) {
        const uint64_t hash = CellOf(points_[v]).hash;
        Slot& slot = SlotOf(hash);
        used_ += slot.first == kNone;
        // Taken in rising order, so the newest vertex heads its chain again, as Shrink needs.
        next_[v] = slot.first;
        slot = {static_cast<uint32_t>(hash), v};
    }
}

// Cells with the same hash share a chain, which costs a look at the others' vertices and no more.
uint64_t VertexStore::Hash(GridPoint centre) {
    const uint64_t h =
        std::bit_cast<uint64_t>(centre.x) * 0x9E3779B97F4A7C15 + std::bit_cast<uint64_t>(centre.y) * 0xC2B2AE3D27D4EB4F;
    return (h ^ h >> 32) * 0xD6E8FEB86659FD93;
}

VertexStore::Cell VertexStore::CellOf(GridPoint p) const {
    // Doubles of this size are whole numbers, so the addition itself rounds to the nearest cell.
    // With a width of 64, 100 becomes cell 2 and lies at -28 from its centre.
    constexpr double kShift = 0x1.8p52;  // leaves the cell's number in the low bits
    const GridPoint centre{p.x * perWidth_ + kShift, p.y * perWidth_ + kShift};
    return {centre, Hash(centre), p.x - (centre.x - kShift) * width_, p.y - (centre.y - kShift) * width_};
}

// The slot of a cell, or the free one where it belongs.
VertexStore::Slot& VertexStore::SlotOf(uint64_t hash) {
    // The search ends because Add never leaves the table more than two thirds full.
    for (size_t i = hash >> shift_;; i = (i + 1) & (slots_.size() - 1)) {
        Slot& slot = slots_[i];
        if (slot.tag == static_cast<uint32_t>(hash) || slot.first == kNone) return slot;
    }
}

int VertexStore::Look(const Slot& slot, GridPoint p, uint32_t& nearest, double& distance2) const {
    int length = 0;
    for (uint32_t v = slot.first; v != kNone; v = next_[v], ++length) {
        const double d2 = SquaredLength(points_[v] - p);
        if (d2 < distance2 || (d2 == distance2 && v < nearest)) {
            nearest = v;
            distance2 = d2;
        }
    }
    return length;
}

uint32_t VertexStore::Add(GridPoint p) { return Add(p, CellOf(p)); }

uint32_t VertexStore::Add(GridPoint p, const Cell& cell) {
    uint32_t nearest = kNone;
    double distance2 = reach2_;
    Slot& slot = SlotOf(cell.hash);
    const int length = Look(slot, p, nearest, distance2);
    // An exact hit cannot be beaten, so the neighbours are spared.
    if (nearest != kNone && distance2 == 0) return nearest;
    if (std::fabs(cell.dx) > edge_ || std::fabs(cell.dy) > edge_) LookAside(p, cell, nearest, distance2);
    if (nearest != kNone) return nearest;

    if (points_.size() >= most_) throw kTooManyNodes;
    const auto vertex = static_cast<uint32_t>(points_.size());
    Append(points_, p);
    used_ += slot.first == kNone;
    Append(next_, slot.first);
    // Last use of `slot`: a rebuild below would leave the reference stale.
    slot = {static_cast<uint32_t>(cell.hash), vertex};
    // Widths go from 64 to 16 to 4 tolerances and stop there, which keeps `edge_` above zero.
    if (length >= kLongChain && width_ > kNarrowest * tolerance_) {
        width_ /= 4;
        Rebuild(slots_.size());
    } else if (used_ * 3 > slots_.size() * 2) {
        Rebuild(slots_.size() * 2);
    }
    return vertex;
}

void VertexStore::LookAside(GridPoint p, const Cell& cell, uint32_t& nearest, double& distance2) {
    const auto stepFor = [&](double offset) { return (offset > edge_) - (offset < -edge_); };
    const int sx = stepFor(cell.dx), sy = stepFor(cell.dy);
    const auto [x, y] = cell.centre;
    if (sx) Look(SlotOf(Hash({x + sx, y})), p, nearest, distance2);
    if (sy) Look(SlotOf(Hash({x, y + sy})), p, nearest, distance2);
    if (sx && sy) Look(SlotOf(Hash({x + sx, y + sy})), p, nearest, distance2);
}

void VertexStore::Add(std::span<const GridPoint> points, uint32_t* out) {
    Cell cells[kAhead];
    for (size_t first = 0; first < points.size(); first += kAhead) {
        const size_t count = std::min(kAhead, points.size() - first);
        for (size_t i = 0; i < count; ++i) {
            cells[i] = CellOf(points[first + i]);
            __builtin_prefetch(&slots_[cells[i].hash >> shift_]);
        }
        const double width = width_;
        for (size_t i = 0; i < count; ++i) {
            const GridPoint p = points[first + i];
            // An earlier point of the batch may have narrowed the cells, which makes the prepared
            // ones wrong. A table that only grew does no harm, since a cell holds its hash and not
            // its slot.
            out[first + i] = Add(p, width == width_ ? cells[i] : CellOf(p));
        }
    }
}

}  // namespace ZEPH::topology
