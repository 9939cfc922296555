/*
 * Collects the paths of the operands, joins their points into common vertices, and leads from a
 * point or line back to its path, coordinates and curve. Add is called for each path, then Store,
 * which orders the entries, numbers the points through all of them and finds their vertices;
 * GatherValues and the queries build on these numbers. A line has the number of the point where it
 * begins, so one index serves both.
 */
#include "topology/arrangement/Inputs.h"

#include "topology/base/Arrays.h"

namespace ZEPH::topology {

void Inputs::Clear() {
    entries_.clear();
    total_ = 0;
    windows_ = {};
    hasZ_ = hasM_ = hasIds_ = hasCurves_ = false;
    runs_.clear();
    runOfLine_.clear();
}

uint32_t Inputs::Add(int operand, PathKind kind, const Path& path, uint32_t feature) {
    const size_t size = path.points.size();
    // Attributes are either absent or complete, which lets GatherValues read them by the point's
    // index without a check.
    for (size_t attributes : {path.z.size(), path.m.size(), path.ids.size()}) {
        if (attributes && attributes != size) throw kOutOfBounds;
    }
    uint32_t next = 0;
    for (const CurveRun& run : path.curves) {
        if (run.first < next || run.count == 0 || run.first + uint64_t{run.count} > size) throw kOutOfBounds;
        if (!run.positions.empty() && run.positions.size() != run.count + size_t{1}) throw kOutOfBounds;
        next = run.first + run.count;
    }
    total_ += size;
    if (total_ >= 0x40000000) throw std::bad_alloc();  // numbers of points and lines have to fit
    const auto number = static_cast<uint32_t>(entries_.size());
    entries_.push_back({path, feature, number, 0, static_cast<uint8_t>(operand), kind});
    hasZ_ |= !path.z.empty();
    hasM_ |= !path.m.empty();
    hasIds_ |= !path.ids.empty();
    hasCurves_ |= !path.curves.empty();
    return number;
}

void Inputs::Store(const Frame& frame, VertexStore& store, const Watch& watch) {
    // Stable, so that paths of one operand stay in the order in which they were added. The number
    // from Add stays in the entry, whose place may change here.
    if (!std::ranges::is_sorted(entries_, {}, &Entry::operand)) std::ranges::stable_sort(entries_, {}, &Entry::operand);
    grid_ = Grid(frame);
    constexpr size_t kMostlyBeyond = 16;  // of what lies beyond a window hardly a point is stored
    const auto isNarrowed = [this](const Entry& entry) {
        return windows_[entry.operand] && entry.kind != PathKind::Points;
    };
    size_t expected = 0;
    for (const Entry& entry : entries_) expected += entry.Size() / (isNarrowed(entry) ? kMostlyBeyond : 1);
    store.Reset(grid_.Tolerance(), expected, frame.mostNodes);
    SetSize(vertices_, total_);
    MakeRoom(firstPoints_, total_);
    moved_.clear();
    const auto start = std::ranges::find_if(entries_, [](const Entry& entry) { return entry.Size() > 0; });
    if (start != entries_.end()) grid_.SetCorner(start->path.points[0]);
    // Back from the grid's units to those of the input, in which the windows are given.
    const double margin = kFarthestMove * grid_.Tolerance() / frame.units;
    uint32_t point = 0;
    for (Entry& entry : entries_) {
        // EntryOf searches by these numbers, so it can be used only after the loop has set them
        // all. Hence the second look at moved points waits until then.
        entry.first = point;
        watch.Spend(entry.Size());
        if (isNarrowed(entry)) {
            const WKSEnvelope& w = *windows_[entry.operand];
            StoreNear(entry, {w.xMin - margin, w.yMin - margin, w.xMax + margin, w.yMax + margin}, store);
        } else {
            StoreAll(entry, store);
        }
        for (const uint32_t end = point + entry.Size(); point < end; ++point) {
            // New vertices are numbered in the order of the points that make them, so a number
            // equal to the count so far is a new one. Vertices 0, 1, 0, 2 give the first points 0,
            // 1, 3.
            if (vertices_[point] == firstPoints_.size()) firstPoints_.push_back(point);
        }
    }
    // A later vertex may be nearer. Without a second look, equal points could end up at different vertices.
    for (uint32_t moved : moved_) vertices_[moved] = store.Add(PositionOf(CoordinatesOf(moved)));
    GatherCurves();
}

void Inputs::NoteIfMoved(uint32_t point, GridPoint position, const VertexStore& store) {
    if (store[vertices_[point]] != position) moved_.push_back(point);
}

GridPoint Inputs::PositionOf(WKSPoint point) const {
    const GridPoint p = grid_.ToGrid(point);
    if (!(std::fabs(p.x) + std::fabs(p.y) <= kFarthest)) throw kOutOfBounds;  // NaN too
    return p;
}

void Inputs::StoreAll(const Entry& entry, VertexStore& store) {
    constexpr size_t kBlock = 64;
    GridPoint block[kBlock];
    const std::span<const WKSPoint> points = entry.path.points;
    for (size_t i = 0; i < points.size(); i += kBlock) {
        const size_t count = std::min(kBlock, points.size() - i);
        // The positions are kept for the block, as they are needed again below to see which points
        // have moved.
        for (size_t k = 0; k < count; ++k) block[k] = PositionOf(points[i + k]);
        store.Add({block, count}, &vertices_[entry.first + i]);
        for (size_t k = 0; k < count; ++k) NoteIfMoved(static_cast<uint32_t>(entry.first + i + k), block[k], store);
    }
}

// One bit for each side of the window that the point lies beyond.
static int SidesBeyond(const WKSEnvelope& window, WKSPoint p) {
    // Points on the border are not beyond it. Left and below gives 1 | 4 = 5; together with a
    // point that is only to the left, 5 & 1 = 1 remains, the side they share.
    return (p.x < window.xMin) | (p.x > window.xMax) << 1 | (p.y < window.yMin) << 2 | (p.y > window.yMax) << 3;
}

// A run of points that all lie beyond one side of the window shrinks to its ends: the line between these
// stays on that side. The points between become the run's first, so that their lines vanish.
void Inputs::StoreNear(const Entry& entry, const WKSEnvelope& window, VertexStore& store) {
    const std::span<const WKSPoint> points = entry.path.points;
    uint32_t* const vertices = vertices_.data() + entry.first;
    int run = 0;  // the sides that all points lie beyond, from the last one stored to the one at hand
    for (size_t i = 0; i < points.size(); ++i) {
        const int next = i + 1 < points.size() ? SidesBeyond(window, points[i + 1]) : 0;
        // For a window from 0 to 10 and x of 5, -1, -2, -3, 5, only the point at -2 is left out
        // and takes the vertex of the one at -1; the line from there to -3 stays on the left. The
        // first point meets a run of 0 and the last a next of 0, so both are stored, and i - 1
        // exists.
        if (run & next) {
            vertices[i] = vertices[i - 1];
            run &= next;
        } else {
            const GridPoint position = PositionOf(points[i]);
            vertices[i] = store.Add(position);
            NoteIfMoved(static_cast<uint32_t>(entry.first + i), position, store);
            run = SidesBeyond(window, points[i]) & next;
        }
    }
}

void Inputs::GatherCurves() {
    runs_.clear();
    runOfLine_.assign(hasCurves_ ? PointCount() : 0, kNone);
    if (!hasCurves_) return;
    for (const Entry& entry : entries_) {
        for (const CurveRun& run : entry.path.curves) {
            const uint32_t first = entry.first + run.first;
            std::fill_n(runOfLine_.begin() + first, run.count, static_cast<uint32_t>(runs_.size()));
            // A pointer into the entry's path, so entries and paths have to stay as they are while
            // CurveOf is in use.
            runs_.push_back({&run, first});
        }
    }
}

void Inputs::GatherValues() {
    z_.assign(hasZ_ ? firstPoints_.size() : 0, kNoValue);
    m_.assign(hasM_ ? firstPoints_.size() : 0, kNoValue);
    ids_.assign(hasIds_ ? firstPoints_.size() : 0, 0);
    if (!hasZ_ && !hasM_ && !hasIds_) return;
    const auto gather = [&](const Path& path, uint32_t i, uint32_t vertex) {
        // The first value that is there wins; later points only fill gaps. For ids, 0 is the gap.
        if (!path.z.empty() && std::isnan(z_[vertex])) z_[vertex] = path.z[i];
        if (!path.m.empty() && std::isnan(m_[vertex])) m_[vertex] = path.m[i];
        if (!path.ids.empty() && ids_[vertex] == 0) ids_[vertex] = path.ids[i];
    };
    // The point that made a vertex comes first, also before an earlier one that has moved there.
    for (bool makers : {true, false}) {
        for (const Entry& entry : entries_) {
            for (uint32_t i = 0; i < entry.Size(); ++i) {
                const uint32_t point = entry.first + i, vertex = vertices_[point];
                // If point 5 made a vertex and point 2 has moved there, the first pass takes the
                // values of 5, and the second those of 2 where 5 had none.
                if ((firstPoints_[vertex] == point) == makers) gather(entry.path, i, vertex);
            }
        }
    }
}

bool Inputs::LinesLackValues() const {
    const auto hasGaps = [](std::span<const double> values) {
        // A path without any values is a gap too, once another path has brought some.
        return values.empty() || std::ranges::any_of(values, [](double value) { return std::isnan(value); });
    };
    return std::ranges::any_of(entries_, [&](const Entry& entry) {
        return entry.kind == PathKind::Line && ((hasZ_ && hasGaps(entry.path.z)) || (hasM_ && hasGaps(entry.path.m)));
    });
}

bool Inputs::IsOneVertex(const Entry& path) const {
    const auto own = std::span(vertices_).subspan(path.first, path.Size());
    // Looks for two neighbours that differ; a path without points has none, and counts as one
    // vertex.
    return std::ranges::adjacent_find(own, std::not_equal_to()) == own.end();
}

const Inputs::Entry& Inputs::EntryOf(uint32_t point) const {
    // The last entry that begins at or before the point. Empty entries share their first number
    // with the one after them: sizes 3, 0, 2 begin at 0, 3, 3, and point 3 rightly finds the
    // third.
    return *std::prev(std::ranges::upper_bound(entries_, point, {}, &Entry::first));
}

Inputs::LineEnds Inputs::EndsOf(uint32_t line) const {
    const Entry& entry = EntryOf(line);
    const bool closing = line + 1 == entry.End();
    return {&entry, line, closing ? entry.first : line + 1};
}

bool Inputs::IsBesideGiven(const LineEnds& line, GridPoint p) const {
    // The ends as they were given, not the vertices that they have become.
    const GridPoint from = grid_.ToGrid(CoordinatesOf(line.from)), to = grid_.ToGrid(CoordinatesOf(line.to));
    return ProjectOnLine(p, from, to).squaredDistance <= grid_.Clearance() * grid_.Clearance();
}

bool Inputs::RunTogether(uint32_t line, uint32_t other) const {
    const LineEnds a = EndsOf(line), b = EndsOf(other);
    uint32_t common = kNone;  // the vertex that was found first
    const auto isSecond = [&](uint32_t end, const LineEnds& beside) {
        const uint32_t vertex = VertexOf(end);
        const bool isCommon = vertex == VertexOf(beside.from) || vertex == VertexOf(beside.to) ||
                              IsBesideGiven(beside, grid_.ToGrid(CoordinatesOf(end)));
        return isCommon && vertex != common && std::exchange(common, vertex) != kNone;
    };
    return isSecond(a.from, b) || isSecond(a.to, b) || isSecond(b.from, a) || isSecond(b.to, a);
}

Inputs::OnCurve Inputs::CurveOf(uint32_t line) const {
    if (runOfLine_.empty() || runOfLine_[line] == kNone) return {};
    const auto& [run, firstLine] = runs_[runOfLine_[line]];
    const uint32_t before = line - firstLine;
    if (!run->positions.empty()) return {run, run->positions[before], run->positions[before + 1]};
    // Without positions of its own a run is divided evenly: of 4 lines the third goes from 0.5 to
    // 0.75. As a double, the count keeps the divisions from being cut to whole numbers.
    const double count = run->count;
    return {run, before / count, (before + 1) / count};
}

WKSPoint Inputs::CoordinatesOf(uint32_t point) const {
    const Entry& entry = EntryOf(point);
    return entry.path.points[point - entry.first];
}

}  // namespace ZEPH::topology
