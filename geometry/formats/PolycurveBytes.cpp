/*
 * Writes polylines and polygons into shape buffers and reads them back. A writer first asks
 * SizeOfPolycurve for the room and then lets PutPolycurve fill it in the same order of sections,
 * as ByteWriter checks no bounds. The reader takes nothing on trust: it checks counts, part starts
 * and curves before it hands out data, which are either copies or views into the caller's buffer.
 * SectionsIn decides from the type word which sections to expect.
 */
#include "geometry/formats/PolycurveBytes.h"

#include "platform/com/Boundary.h"

namespace ZEPH {

// The lowest and the highest value, which stand before the heights and before the measures.
static constexpr uint64_t kRangeBytes = 2 * sizeof(double);

// Without the vertex that a curve starts at. 0 for a kind that is none.
static constexpr uint32_t SizeOfCurve(uint32_t kind) {
    switch (kind) {
        case CircularArcCore::kRecordKind: return CircularArcCore::kRecordSize;
        case BezierCore::kRecordKind: return BezierCore::kRecordSize;
        case EllipticArcCore::kRecordKind: return EllipticArcCore::kRecordSize;
        default: return 0;
    }
}

// Writing

uint64_t SizeOfPolycurve(const PolycurveView& view, uint32_t sections) {
    // The type word, which the caller writes, takes 4 bytes, the extent 32 and the two counts 8.
    // One part with five vertices and heights comes to 44 + 4 + 80 + 16 + 40 = 184.
    constexpr uint64_t kHeaderBytes = 44;
    const uint64_t points = view.points.size(), values = kRangeBytes + points * sizeof(double);
    uint64_t size = kHeaderBytes + view.PartCount() * sizeof(int32_t) + points * sizeof(WKSPoint);
    if (sections & kVertexZ) size += values;
    if (sections & kVertexM) size += values;
    if (sections & kVertexID) size += points * sizeof(int32_t);
    if (sections & kCurvesInMask) {
        size += sizeof(int32_t);
        // Each curve is preceded by the index of its start vertex. The kind is part of the record
        // and already within its size.
        for (const CurveRecord& curve : view.curves) size += sizeof(int32_t) + SizeOfCurve(curve.Kind());
    }
    return size;
}

// The writer is copied: for all that the compiler knows, bytes may change whatever others can reach.
static void PutValues(ByteWriter& writer, std::span<const double> values, size_t count, double low, double high,
                      uint32_t exportFlags) {
    ByteWriter own = writer;
    own.Put(ToShapeValue(low, exportFlags));
    own.Put(ToShapeValue(high, exportFlags));
    // With this flag ToShapeValue returns each value unchanged, so a complete column can be copied
    // in one piece.
    if (exportFlags & ShapeExportKeepNaN && values.size() == count) {
        own.PutMany(values);
    } else {
        for (const double value : values) own.Put(ToShapeValue(value, exportFlags));
        // A column may be shorter than the vertices, or empty. The rest is filled with missing
        // values, as the reader expects one for each vertex.
        for (size_t i = values.size(); i < count; ++i) own.Put(ToShapeValue(kNoValue, exportFlags));
    }
    writer = own;
}

static void PutCurves(ByteWriter& writer, const PolycurveView& view, uint32_t exportFlags,
                      const Tolerances& tolerances) {
    writer.Put(static_cast<int32_t>(view.curves.size()));
    for (const CurveRecord& stored : view.curves) {
        const size_t start = view.CurveStart(stored);
        CurveRecord curve = stored;
        if (!(exportFlags & ShapeExportStoredCurves)) {
            // The segment points at the stored record and not at the copy, which is overwritten
            // with the result.
            const PolySegment segment{.from = view.points[start], .to = view.points[start + 1], .curve = &stored};
            curve = VisitCore(segment, tolerances, [start](const auto& core) { return RecordOf(core, start); });
        }
        writer.Put(static_cast<int32_t>(start));
        writer.PutMany(std::span<const uint8_t>(curve.content).first(SizeOfCurve(curve.Kind())));
    }
}

ShapeSections PutPolycurve(ByteWriter& writer, const PolycurveView& view, uint32_t sections, const WKSEnvelope& extent,
                           const EnvelopeAttributeBlock& ranges, uint32_t exportFlags, const Tolerances& tolerances) {
    const size_t count = view.points.size();
    ShapeSections written;
    writer.Put(extent);
    writer.Put(static_cast<int32_t>(view.PartCount()));
    writer.Put(static_cast<int32_t>(count));
    writer.PutMany(view.partStarts);
    writer.PutMany(view.points);
    if (sections & kVertexZ) {
        // Begin notes the position before anything is written, so the offset leads to the range of
        // the section and not to its first value.
        written.Begin(kVertexZ, writer);
        PutValues(writer, view.zs, count, ranges.low.z, ranges.high.z, exportFlags);
    }
    if (sections & kVertexM) {
        written.Begin(kVertexM, writer);
        PutValues(writer, view.ms, count, ranges.low.m, ranges.high.m, exportFlags);
    }
    // Curves stand before the IDs although they come last in the layout's list of attributes;
    // TakePolycurve reads them in this order, too.
    if (sections & kCurvesInMask) {
        written.Begin(kCurvesInMask, writer);
        PutCurves(writer, view, exportFlags, tolerances);
    }
    if (sections & kVertexID) {
        written.Begin(kVertexID, writer);
        writer.PutMany(view.ids);
        // IDs have no range before them, and a missing one is written as 0.
        for (size_t i = view.ids.size(); i < count; ++i) writer.Put(int32_t{0});
    }
    return written;
}

// Reading

// The sections of a buffer with this type word; nothing when it holds no polycurve.
static std::optional<uint32_t> SectionsIn(uint32_t word) {
    constexpr uint32_t kAnyButHeightsAndMeasures = 0x3F000000;
    for (const ShapeTypes& types : {kPolylineShapes, kPolygonShapes}) {
        if (!types.Includes(word)) continue;
        // The older numbers tell their sections by themselves, and modifiers above them are
        // ignored: 10 means heights, 23 measures.
        if (KindOfShape(word) != types.general) return types.AttributesOf(KindOfShape(word));
        // A general number with no modifier beyond heights and measures is taken to hold curves. A
        // bare 50 therefore needs a curve count after its vertices, even if that is 0.
        if (!(word & kAnyButHeightsAndMeasures)) word |= ShapeHasCurves;
        return AttributesInModifiers(word) | (word >> 24 & kCurvesInMask);
    }
    return std::nullopt;
}

template <class T>
static bool IsAligned(std::span<const uint8_t> bytes) {
    return reinterpret_cast<uintptr_t>(bytes.data()) % alignof(T) == 0;
}

// Only for bytes that lie where such values may.
template <class T>
static std::span<const T> ValuesIn(std::span<const uint8_t> bytes) {
    return {reinterpret_cast<const T*>(bytes.data()), bytes.size() / sizeof(T)};
}

template <class T>
static std::vector<T> CopyOfColumn(std::span<const uint8_t> bytes) {
    if (IsAligned<T>(bytes)) {  // written once, where a vector would first fill itself with zeros
        const std::span<const T> values = ValuesIn<T>(bytes);
        return {values.begin(), values.end()};
    }
    std::vector<T> values(bytes.size() / sizeof(T));
    // An empty column may have null pointers, which memcpy must not get even for zero bytes.
    if (!values.empty()) std::memcpy(values.data(), bytes.data(), values.size() * sizeof(T));
    return values;
}

static std::vector<double> CopyOfValues(std::span<const uint8_t> bytes) {
    std::vector<double> values = CopyOfColumn<double>(bytes);
    for (double& value : values) value = FromShapeValue(value);
    return values;
}

static void Require(bool isSound) {
    if (!isSound) throw FailedCall{E_INVALIDARG};
}

// In order, and each between two neighbours of one part.
static std::vector<CurveRecord> TakeCurves(ByteReader& reader, std::span<const int32_t> partStarts,
                                           int32_t pointCount) {
    const auto count = reader.Take<int32_t>();
    constexpr uint64_t kLeastRecord = 12;
    // Checked before any room is reserved, so that a false count cannot ask for more memory than
    // the bytes left could justify. A million curves would need at least 12,000,000 bytes here.
    Require(reader.Good() && count >= 0 && reader.Left() >= kLeastRecord * static_cast<uint64_t>(count));
    std::vector<CurveRecord> curves;
    curves.reserve(static_cast<size_t>(count));
    size_t next = 0;  // the first part that starts after the curve
    for (int32_t i = 0, last = -1; i < count; ++i) {
        CurveRecord curve{.start = reader.Take<int32_t>(), .content = {}};
        // A copy looks ahead at the kind, because the size depends on it. The reader itself stays
        // put, so that the kind becomes part of the content taken below.
        ByteReader ahead = reader;
        const uint32_t size = SizeOfCurve(ahead.Take<uint32_t>());
        Require(ahead.Good());
        // An unknown kind has a result of its own, apart from the E_INVALIDARG for damaged bytes.
        if (size == 0) throw FailedCall{E_FAIL};
        const std::span<const uint8_t> content = reader.Skip(size);
        // As last begins at -1, this also rules out negative starts. Each curve needs a vertex
        // after its start, and no two curves may share one start.
        Require(reader.Good() && curve.start > last && curve.start < pointCount - 1);
        while (next < partStarts.size() && partStarts[next] <= curve.start) ++next;
        // The end vertex must belong to the same part. With parts starting at 0 and 5, a curve at
        // 3 ends at 4 and is good; one at 4 would end at 5, in the next part. Starts only rise, so
        // next never has to go back.
        Require(next == partStarts.size() || partStarts[next] > curve.start + 1);
        std::copy(content.begin(), content.end(), curve.content.begin());
        curves.push_back(curve);
        last = curve.start;
    }
    return curves;
}

PolycurveInShape TakePolycurve(ByteReader& reader, uint32_t typeWord, bool keepsBuffer) {
    const auto sections = SectionsIn(typeWord);
    Require(sections.has_value());
    PolycurveInShape found;
    reader.TakeRectangle();  // some writers leave it at zero, or as it was before a change
    const auto partCount = reader.Take<int32_t>(), pointCount = reader.Take<int32_t>();
    // Negative counts must be refused before the casts below, which would turn them into huge
    // sizes. Vertices need a part to lie in, but parts may be without vertices.
    Require(reader.Good() && partCount >= 0 && pointCount >= 0 && (partCount > 0 || pointCount == 0));

    PolycurveData& data = found.data;
    data.partStarts = CopyOfColumn<int32_t>(reader.Skip(static_cast<uint64_t>(partCount) * sizeof(int32_t)));
    // Good comes first: after a failed skip the column is empty, and front and back below would
    // have nothing to read. Equal neighbours pass, as they mean an empty part.
    Require(reader.Good() && std::ranges::is_sorted(data.partStarts));
    Require(partCount == 0 || (data.partStarts.front() == 0 && data.partStarts.back() <= pointCount));

    const uint64_t count = static_cast<uint64_t>(pointCount);
    // Once a skip fails, the later ones return nothing, so one check after the measures covers
    // them together.
    const std::span<const uint8_t> points = reader.Skip(count * sizeof(WKSPoint));
    std::span<const uint8_t> zs, ms, ids;
    if (*sections & kVertexZ) {
        reader.Skip(kRangeBytes);
        zs = reader.Skip(count * sizeof(double));
    }
    if (*sections & kVertexM) {
        reader.Skip(kRangeBytes);
        ms = reader.Skip(count * sizeof(double));
    }
    Require(reader.Good());
    if (*sections & kCurvesInMask) data.curves = TakeCurves(reader, data.partStarts, pointCount);
    if (*sections & kVertexID) ids = reader.Skip(count * sizeof(int32_t));
    // Positions in a buffer are kept as int32_t, as in ShapeSections.
    Require(reader.Good() && reader.Position() <= INT32_MAX);
    data.attributes = *sections & (kVertexZ | kVertexM | kVertexID);

    const auto isPlain = [](std::span<const uint8_t> bytes) {
        // Such a value would have to be turned into kNoValue, which cannot be done in the caller's
        // bytes; a single one forces a copy.
        const auto isMissing = [](double value) { return value < -1e38; };
        return std::ranges::none_of(ValuesIn<double>(bytes), isMissing);
    };
    // Alignment is asked first, since isPlain reads the bytes as doubles. Heights and measures lie
    // whole multiples of 8 bytes after the points and share their alignment. In a buffer that
    // starts at a multiple of 8, one part puts the points at 48, which fits; two parts put them at
    // 52, and they are copied.
    if (keepsBuffer && count > 0 && IsAligned<WKSPoint>(points) && isPlain(zs) && isPlain(ms)) {
        // The part starts and curves are those in found.data. Returning found moves its vectors
        // without moving their elements, so the view stays valid; the caller's buffer has to
        // outlive it.
        found.kept = {ValuesIn<WKSPoint>(points), ValuesIn<double>(zs), ValuesIn<double>(ms),
                      ValuesIn<int32_t>(ids),     data.partStarts,      data.curves};
        return found;
    }
    data.points = CopyOfColumn<WKSPoint>(points);
    data.zs = CopyOfValues(zs);
    data.ms = CopyOfValues(ms);
    data.ids = CopyOfColumn<int32_t>(ids);
    return found;
}

bool HasDegeneratePart(std::span<const uint8_t> buffer) {
    ByteReader reader(buffer);
    if (!SectionsIn(reader.Take<uint32_t>())) return false;
    reader.TakeRectangle();
    const auto partCount = reader.Take<int32_t>(), pointCount = reader.Take<int32_t>();
    if (!reader.Good() || partCount < 1 || pointCount < 0) return false;
    const auto starts = CopyOfColumn<int32_t>(reader.Skip(static_cast<uint64_t>(partCount) * sizeof(int32_t)));
    reader.Skip(static_cast<uint64_t>(pointCount) * sizeof(WKSPoint));
    // What is not sound counts as having no such part; the answer is false and not an error.
    if (!reader.Good() || starts.front() != 0 || starts.back() > pointCount || !std::ranges::is_sorted(starts)) {
        return false;
    }
    for (size_t i = 0; i < starts.size(); ++i) {
        // A part ends where the next one starts, and the last one at the vertex count. Starts 0, 4
        // and 5 with nine vertices give lengths 4, 1 and 4, so the second part makes this true.
        if ((i + 1 < starts.size() ? starts[i + 1] : pointCount) < starts[i] + 2) return true;
    }
    return false;
}

}  // namespace ZEPH
