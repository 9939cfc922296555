// Polylines and polygons as well-known binary, which knows neither heights nor curves.
//
// There, exterior rings run counter-clockwise and holes clockwise, the other way round than here. Rings of others are
// turned by their position in the polygon, as many writers do not care.

#include "geometry/formats/ShapeBytes.h"
#include "geometry/polycurves/PolyBase.h"
#include "math/base/Rings.h"

namespace ZEPH {

static constexpr uint32_t kWkbCountBytes = 4, kWkbListBytes = kWkbHeadBytes + kWkbCountBytes;

// Reading

static void Require(bool isSound) {
    if (!isSound) throw FailedCall{E_INVALIDARG};
}

// So that room for all vertices is made once. What is damaged shows when the records are read.
static size_t PointsIn(ByteReader reader, uint32_t records, WkbType type) {
    size_t bytes = 0;
    for (; records > 0 && reader.Good(); --records) {
        // The coordinates of another type would pass for counts, and lead far beyond the buffer.
        Require(TakeWkbHead(reader) == type);
        for (uint32_t parts = type == WkbType::Polygon ? reader.Take<uint32_t>() : 1; parts > 0 && reader.Good();
             --parts) {
            bytes += reader.Skip(uint64_t{reader.Take<uint32_t>()} * sizeof(WKSPoint)).size();
        }
    }
    return bytes / sizeof(WKSPoint);
}

static std::span<WKSPoint> TakePart(ByteReader& reader, PolycurveData& data, bool swapped) {
    const auto count = reader.Take<uint32_t>();
    const std::span<const uint8_t> bytes = reader.Skip(uint64_t{count} * sizeof(WKSPoint));
    Require(reader.Good() && data.points.size() + count <= INT32_MAX);
    if (count == 0) return {};  // an empty line or ring is no part
    data.StartPart();
    const size_t first = data.points.size();
    data.points.resize(first + count);
    const std::span<WKSPoint> part(data.points.data() + first, count);
    std::memcpy(part.data(), bytes.data(), bytes.size());
    if (swapped) {
        for (WKSPoint& p : part) p = {WithBytesSwapped(p.x), WithBytesSwapped(p.y)};
    }
    return part;
}

// Has the sign of RingArea. A plain sum tells it in half the time, unless its terms nearly cancel.
static double SignedTurn(std::span<const WKSPoint> ring) {
    constexpr size_t kLanes = 4;  // as each step would wait for the one before
    double sums[kLanes] = {}, sizes[kLanes] = {};
    size_t i = 1;
    const auto add = [&](size_t lane, size_t vertex) {
        const double term = (ring[vertex + 1].x - ring[vertex - 1].x) * (ring[vertex].y - ring[0].y);
        sums[lane] += term;
        sizes[lane] += std::abs(term);
    };
    for (; i + kLanes < ring.size(); i += kLanes) {
#pragma GCC unroll 4
        for (size_t lane = 0; lane < kLanes; ++lane) add(lane, i + lane);
    }
    for (; i + 1 < ring.size(); ++i) add(0, i);
    const double sum = (sums[0] + sums[1]) + (sums[2] + sums[3]), size = (sizes[0] + sizes[1]) + (sizes[2] + sizes[3]);
    const double lost = static_cast<double>(ring.size()) * 0x1p-50 * size;
    return std::abs(sum) > lost && ring.front() == ring.back() ? sum : RingArea(ring);
}

// So an envelope writes that it is empty.
static bool IsWithoutPositions(std::span<const WKSPoint> ring) {
    return std::ranges::all_of(ring, [](const WKSPoint& p) { return IsEmpty(p); });
}

// The reader stands before one record, of a part or of a polygon.
static void TakeRecord(ByteReader& reader, PolycurveData& data) {
    ByteReader order = reader;
    const bool swapped = order.Take<uint8_t>() == kWkbBigEndian;
    Require(TakeWkbHead(reader) == (data.areas ? WkbType::Polygon : WkbType::LineString));
    if (!data.areas) {
        TakePart(reader, data, swapped);
        return;
    }
    const auto rings = reader.Take<uint32_t>();
    Require(reader.Good() && reader.Left() >= uint64_t{rings} * kWkbCountBytes);
    for (uint32_t i = 0; i < rings; ++i) {
        const std::span<WKSPoint> ring = TakePart(reader, data, swapped);
        if (ring.size() < 2) continue;
        const double turn = SignedTurn(ring);
        if (std::isnan(turn) && IsWithoutPositions(ring)) [[unlikely]] {
            data.DropLastPart();
            continue;
        }
        const bool isTurned = i == 0 ? turn > 0 : turn < 0;
        if (!isTurned) std::ranges::reverse(ring);
    }
}

HRESULT PolyBase::ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) {
    if (!bytesRead || !buffer) return E_POINTER;
    *bytesRead = 0;
    isEditForm_ = false;
    const HRESULT result = AtBoundary([&] {
        const WkbType type = isPolygon_ ? WkbType::Polygon : WkbType::LineString;
        ByteReader reader({buffer, INT32_MAX});
        ByteReader head = reader;
        PolycurveData data{.areas = isPolygon_};
        uint32_t records = 1;
        if (TakeWkbHead(head) == (isPolygon_ ? WkbType::MultiPolygon : WkbType::MultiLineString)) {
            records = head.Take<uint32_t>();
            reader = head;
        }
        data.points.reserve(PointsIn(reader, records, type));
        for (uint32_t i = 0; i < records; ++i) TakeRecord(reader, data);
        store_.Assign(std::move(data));
        store_.PutSimplicity(Simplicity::Assumed);
        store_.ringsGrouped = true;
        return Give(bytesRead, static_cast<uint32_t>(reader.Position()));
    });
    if (Failed(result)) SetEmpty();
    return result;
}

// Writing

// What it holds as lines.
ComPtr<PolyBase> PolyBase::AsWkb() {
    isEditForm_ = true;
    if (!store_.IsMarkedSimple()) throw FailedCall{Report<IWkb>(kNotSimple)};
    constexpr uint32_t kLinesForCurves = 0x80000004;  // of a shape export with all parts
    const auto copy = ExportedCopy(kLinesForCurves);
    return copy ? copy : ComPtr<PolyBase>(this);
}

// One polygon for each exterior ring. Where rings are too large for an area, the first one begins a polygon all the same.
static size_t PolygonsIn(const RingGroups& rings) {
    size_t polygons = 0;
    for (size_t i = 0; i < rings.areas.size(); ++i) polygons += i == 0 || !rings.IsHole(i);
    return polygons;
}

HRESULT PolyBase::QueryWkbSize(uint32_t* size) {
    return !size ? E_POINTER : AtBoundary([&] {
        const ComPtr<PolyBase> source = AsWkb();
        if (isPolygon_) source->GroupRings();
        const PolycurveView& view = source->View();
        const size_t parts = view.PartCount();
        const size_t records = parts < 2 ? 1 : !isPolygon_ ? parts : PolygonsIn(source->Rings());
        uint64_t needed = records * kWkbListBytes + view.points.size() * sizeof(WKSPoint);
        if (isPolygon_) needed += parts * kWkbCountBytes;
        if (records > 1) needed += kWkbListBytes;
        return needed > UINT32_MAX ? E_FAIL : Give(size, static_cast<uint32_t>(needed));
    });
}

static void PutPoints(ByteWriter& writer, std::span<const WKSPoint> points, bool reversed) {
    writer.Put(static_cast<uint32_t>(points.size()));
    if (!reversed) return writer.PutMany(points);
    ByteWriter own = writer;  // for all that the compiler knows, bytes may change whatever others can reach
    for (size_t i = points.size(); i-- > 0;) own.Put(points[i]);
    writer = own;
}

HRESULT PolyBase::WriteWkb(uint32_t* size, uint8_t* buffer) {
    if (!size || !buffer) return E_POINTER;
    return AtBoundary([&] {
        const ComPtr<PolyBase> source = AsWkb();
        if (isPolygon_) source->GroupRings();
        const PolycurveView& view = source->View();
        const size_t parts = view.PartCount();
        ByteWriter writer(buffer);
        if (parts == 0) {  // one record without points, so that it can be read back, alone or as a member of a bag
            PutWkbHead(writer, isPolygon_ ? WkbType::Polygon : WkbType::LineString);
            writer.Put(uint32_t{0});
            return Give(size, kWkbListBytes);
        }
        if (!isPolygon_) {
            if (parts > 1) {
                PutWkbHead(writer, WkbType::MultiLineString);
                writer.Put(static_cast<uint32_t>(parts));
            }
            for (size_t i = 0; i < parts; ++i) {
                PutWkbHead(writer, WkbType::LineString);
                PutPoints(writer, view.Part(i), false);
            }
            return Give(size, static_cast<uint32_t>(writer.Position()));
        }
        const RingGroups& rings = source->Rings();
        if (const size_t polygons = PolygonsIn(rings); polygons > 1) {
            PutWkbHead(writer, WkbType::MultiPolygon);
            writer.Put(static_cast<uint32_t>(polygons));
        }
        for (size_t first = 0, end = 0; first < parts; first = end) {
            for (end = first + 1; end < parts && rings.IsHole(end);) ++end;
            PutWkbHead(writer, WkbType::Polygon);
            writer.Put(static_cast<uint32_t>(end - first));
            for (size_t i = first; i < end; ++i) PutPoints(writer, view.Part(i), true);
        }
        return Give(size, static_cast<uint32_t>(writer.Position()));
    });
}

}  // namespace ZEPH
