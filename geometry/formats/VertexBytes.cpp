/*
 * Turns vertex arrays into the bytes of shape buffers and of well-known binary points, and back.
 * In a shape buffer all positions come first, then one section for each attribute in the mask;
 * those of Z and M begin with their range, that of the ids does not. SizeOfVertices, PutVertices
 * and TakeVertices each spell out this layout, so a change to one must be made in all three.
 * Writers get no length, so the caller must have made enough room beforehand.
 */
#include "geometry/formats/VertexBytes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>

namespace ZEPH {

// The lowest and the highest value, which stand before the values of Z and of M.
static constexpr uint64_t kRangeBytes = 2 * sizeof(double);

// Three vertices with Z and ids take 3 * 16 = 48 bytes for positions, 16 + 24 = 40 for Z and 3 * 4
// = 12 for ids, 100 in all. The sum is in 64 bits so that callers can compare it with a limit
// before they narrow it.
uint64_t SizeOfVertices(uint64_t count, uint32_t attributes) {
    const uint64_t withRange = kRangeBytes + count * sizeof(double);
    return count * sizeof(WKSPoint) + (attributes & kVertexZ ? withRange : 0) +
           (attributes & kVertexM ? withRange : 0) + (attributes & kVertexID ? count * sizeof(int32_t) : 0);
}

// Writing

// With a copy of the writer: for all that the compiler knows, bytes may change whatever others can reach.
template <class PutOne>
static void PutEach(ByteWriter& writer, size_t count, PutOne&& putOne) {
    ByteWriter own = writer;
    for (size_t i = 0; i < count; ++i) putOne(own, i);
    // Moves the caller's writer past what was written; without this the next section would
    // overwrite it.
    writer = own;
}

// True if either coordinate is NaN, so a point with only one of them counts as empty too.
static bool LacksCoordinate(const WKSPoint& position) { return std::isunordered(position.x, position.y); }

// All empty points look alike.
static void PutPosition(ByteWriter& writer, const WKSPoint& position) {
    if (LacksCoordinate(position)) [[unlikely]]
        writer.Put(kEmptyPoint);
    else writer.Put(position);
}

// The values of all vertices: `none` for those that have none, and for the empty ones.
template <class T, class Convert>
static void PutColumn(ByteWriter& writer, std::span<const T> values, T none, std::span<const WKSPoint> positions,
                      bool someAreEmpty, Convert&& convert) {
    PutEach(writer, positions.size(), [=](ByteWriter& own, size_t i) {
        // An empty array means that no vertex has a value; otherwise it must be as long as the
        // positions. The second test hides a value that is still stored for an empty point.
        const bool isHidden = values.empty() || (someAreEmpty && LacksCoordinate(positions[i]));
        own.Put(convert(isHidden ? none : values[i]));
    });
}

// The sections follow the order of kVertexAttributes, which has to be Z, M, ids, as TakeVertices
// reads them so.
ShapeSections PutVertices(ByteWriter& writer, const VertexArrays& vertices, uint32_t attributes,
                          const EnvelopeAttributeBlock& ranges, uint32_t exportFlags) {
    const std::span<const WKSPoint> positions = vertices.positions;
    bool someAreEmpty = false;  // if not, the other sections need not look at the points again
    PutEach(writer, positions.size(), [positions, &someAreEmpty](ByteWriter& own, size_t i) {
        if (LacksCoordinate(positions[i])) [[unlikely]]
            someAreEmpty = true;
        PutPosition(own, positions[i]);
    });

    ShapeSections sections;
    const auto toShapeValue = [exportFlags](double value) { return ToShapeValue(value, exportFlags); };
    for (const VertexAttributeType type : kVertexAttributes) {
        if (!(attributes & type)) continue;
        // Comes before the range is put, so that the section begins with its range and not with
        // its first value.
        sections.Begin(type, writer);
        if (type == kVertexID) {
            PutColumn<int32_t>(writer, vertices.ids, 0, positions, someAreEmpty, std::identity());
        } else {
            writer.Put(toShapeValue(ValueOf(ranges.low, type)));
            writer.Put(toShapeValue(ValueOf(ranges.high, type)));
            const std::vector<double>& values = type == kVertexZ ? vertices.zs : vertices.ms;
            PutColumn<double>(writer, values, kNoValue, positions, someAreEmpty, toShapeValue);
        }
    }
    return sections;
}

void PutWkbPoints(ByteWriter& writer, const VertexArrays& vertices) {
    // Every point is a record with a head of its own. Only positions are written; Z, M and ids are
    // left out.
    PutEach(writer, vertices.Count(), [positions = vertices.positions.data()](ByteWriter& own, size_t i) {
        PutWkbHead(own, WkbType::Point);
        PutPosition(own, positions[i]);
    });
}

// Reading

// Appends until the column is so long: fill(batch, first) gives the next values, or answers false. They go through a
// batch that stays in the cache, as a vector would write its new memory twice to grow first and be filled then.
template <class T, class Fill>
static bool GrowTo(std::vector<T>& column, size_t count, Fill&& fill) {
    // 16384 bytes hold 2048 doubles or 4096 ids at a time; the last batch is cut to what is still
    // needed.
    std::array<T, 16384 / sizeof(T)> room;
    column.reserve(count);
    while (column.size() < count) {
        const std::span<T> batch(room.data(), std::min(room.size(), count - column.size()));
        // After a refusal the column keeps the earlier batches, so the caller has to discard it.
        if (!fill(batch, column.size())) return false;
        column.insert(column.end(), batch.begin(), batch.end());
    }
    return true;
}

template <class T>
static std::vector<T> TakeColumn(ByteReader& reader, uint64_t count) {
    const std::span<const uint8_t> bytes = reader.Skip(count * sizeof(T));
    std::vector<T> column;
    GrowTo(column, bytes.size() / sizeof(T), [&](std::span<T> batch, size_t first) {
        // Copied and not read in place, as the bytes of a buffer need not be aligned for T.
        std::memcpy(batch.data(), &bytes[first * sizeof(T)], batch.size_bytes());
        // Only Z and M are converted from their stored form; positions and ids are taken as they
        // are.
        if constexpr (std::is_same_v<T, double>) std::ranges::transform(batch, batch.begin(), FromShapeValue);
        return true;
    });
    return column;
}

VertexArrays TakeVertices(ByteReader& reader, uint64_t count, uint32_t attributes) {
    const auto takeValues = [&] {
        // The stored range is passed over, not checked against the values or returned.
        reader.Skip(kRangeBytes);
        return TakeColumn<double>(reader, count);
    };
    VertexArrays vertices(TakeColumn<WKSPoint>(reader, count));
    if (attributes & kVertexZ) vertices.zs = takeValues();
    if (attributes & kVertexM) vertices.ms = takeValues();
    if (attributes & kVertexID) vertices.ids = TakeColumn<int32_t>(reader, count);
    return vertices;
}

// The caller must make sure that there are count records of kWkbPointBytes each. One record of
// another type makes the whole result nullopt.
std::optional<VertexArrays> TakeWkbPoints(const uint8_t* records, size_t count) {
    const auto takeRecords = [records](std::span<WKSPoint> batch, size_t first) {
        for (size_t i = 0; i < batch.size(); ++i) {
            // Each record gets its own reader, limited to its bytes, so its place depends on its
            // index alone and not on what was read before.
            ByteReader record({records + (first + i) * kWkbPointBytes, kWkbPointBytes});
            if (TakeWkbHead(record) != WkbType::Point) return false;
            batch[i] = record.TakePoint();
        }
        return true;
    };
    VertexArrays vertices;
    while (vertices.Count() < count) {
        // Grows in rounds to the length that RoomForAnnounced allows for what has been read so
        // far. Since GrowTo passes on the column's size as the first index, a later round goes on
        // where the last one ended.
        if (!GrowTo(vertices.positions, RoomForAnnounced(count, vertices.Count()), takeRecords)) return std::nullopt;
    }
    return vertices;
}

}  // namespace ZEPH
