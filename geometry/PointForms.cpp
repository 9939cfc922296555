// A point as bytes, as XML and as a point on a screen.

#include "geometry/Point.h"
#include "platform/foundation/Envelopes.h"
#include "platform/foundation/Numbers.h"
#include "platform/foundation/Persistence.h"
#include "zeph/Transformations.h"

namespace ZEPH {

// Shape buffers: type word, x, y, then Z, M and ID as far as the type word tells.

static constexpr uint32_t ShapeSizeFor(uint32_t attributes) {
    // The type word takes 4 bytes and x and y take 8 each, which makes 20. With Z and M it is 36,
    // with the ID as well 40.
    return 20 + (attributes & kVertexZ ? 8 : 0) + (attributes & kVertexM ? 8 : 0) + (attributes & kVertexID ? 4 : 0);
}

static uint32_t ExportedAttributes(const VertexAttributeRecord& attributes, uint32_t exportFlags) {
    // The modifiers have the attribute bits in their top byte, so the shift brings them in line
    // with the presence mask. What remains is both allowed by the flags and present in the point.
    return AllowedModifiers(exportFlags) >> 24 & attributes.presence & (kVertexZ | kVertexM | kVertexID);
}

// IZEPHShape to IZEPHShape3

HRESULT Point::QueryShapeType(uint32_t* type, uint32_t* modifiers) {
    if (!type || !modifiers) return E_POINTER;
    // Tells of the shape that WriteShapeEx wrote last, not of the present attributes, so it is to
    // be asked after writing.
    const uint32_t word = kPointShapes.WordFor(exported_);
    *type = word & 0xFF;
    *modifiers = word & ~0xFFu;
    return S_OK;
}

HRESULT Point::QueryModifierOffset(uint32_t modifier, int32_t* offset) {
    if (!offset) return E_POINTER;
    if (modifier & 0xFFFFFF) return Report<IAttributeAwareness>(kInvalidModifier);
    *offset = -1;
    const uint32_t asked = modifier >> 24 & (kVertexZ | kVertexM | kVertexID);
    if (!asked) return S_OK;
    // ID or M must be asked for alone. Every other mixture of bits is answered as Z.
    const VertexAttributeType type = asked == kVertexID ? kVertexID : asked == kVertexM ? kVertexM : kVertexZ;
    const uint32_t before = type == kVertexZ ? 0 : type == kVertexM ? kVertexZ : kVertexZ | kVertexM;
    // The offset is the size of a shape that has only the attributes before this one. For M in a
    // shape with Z and M that is 20 + 8 = 28. An attribute that was not written leaves -1.
    if (exported_ & type) *offset = static_cast<int32_t>(ShapeSizeFor(exported_ & before));
    return S_OK;
}

HRESULT Point::QueryShapeSizeWithFlags(uint32_t exportFlags, uint32_t* size) {
    if (exportFlags & kUnknownExportFlags) return Report<IZEPHShape2>(kInvalidExportFlags);
    return Give(size, ShapeSizeFor(ExportedAttributes(Attributes(), exportFlags)));
}

HRESULT Point::WriteShapeEx(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) {
    if (written) *written = 0;
    // A null buffer is allowed only with length 0, which is the way to ask for the size.
    if (length < 0 || (!buffer && length > 0)) return E_INVALIDARG;
    if (exportFlags & kUnknownExportFlags) return Report<IZEPHShape2>(kInvalidExportFlags);
    const uint32_t attributes = ExportedAttributes(Attributes(), exportFlags);
    const uint32_t size = ShapeSizeFor(attributes);
    if (length < size) {
        if (length >= 4) ByteWriter(buffer).Put(uint32_t{0});   // what is there reads as an empty shape
        if (buffer) return E_INVALIDARG;
        if (written) *written = size;
        return S_OK;
    }
    // An empty point still writes a shape of full size, with the type word of its attributes, but
    // takes the values from kNoAttributes.
    const VertexAttributeRecord& values = empty_ ? kNoAttributes : Attributes();
    ByteWriter writer(buffer);
    writer.Put(kPointShapes.WordFor(attributes));
    writer.Put(ToShapeValue(Position().x, exportFlags));
    writer.Put(ToShapeValue(Position().y, exportFlags));
    if (attributes & kVertexZ) writer.Put(ToShapeValue(values.z, exportFlags));
    if (attributes & kVertexM) writer.Put(ToShapeValue(values.m, exportFlags));
    if (attributes & kVertexID) writer.Put(values.id);
    // Kept for QueryShapeType and QueryModifierOffset, which describe this buffer. Calls that only
    // ask for the size return earlier and leave it alone.
    exported_ = static_cast<uint8_t>(attributes);
    if (written) *written = size;
    return S_OK;
}

// The attributes that a type word announces, or nothing when it is no point's.
static std::optional<uint32_t> AttributesOfType(uint32_t word) {
    // Type words with a fixed meaning come first. Otherwise only the general point type is
    // accepted, with its attributes in the top byte and no foreign bits beside them.
    if (const auto known = kPointShapes.AttributesOf(word)) return known;
    if ((word & 0xFF) != kPointShapes.general || word & 0x2F000000) return std::nullopt;
    return word >> 24 & (kVertexZ | kVertexM | kVertexID);
}

HRESULT Point::ReadShapeEx(uint32_t, int64_t length, const uint8_t* buffer, int64_t* bytesRead) {
    if (!buffer) return E_POINTER;
    // Emptied before the first check, so a buffer too short for its type word or coordinates
    // leaves no old place behind.
    SetEmpty();
    if (length < 4) return E_INVALIDARG;
    ByteReader reader({buffer, static_cast<size_t>(length)});
    const auto type = reader.Take<uint32_t>();
    // A zero type word is an empty shape and nothing else is read. WriteShapeEx leaves the same
    // word in a buffer that is too small.
    if (type == 0) {
        if (bytesRead) *bytesRead = 4;
        return S_OK;
    }
    const double x = FromShapeValue(reader.Take<double>()), y = FromShapeValue(reader.Take<double>());
    if (!reader.Good()) return E_INVALIDARG;
    PutCoords(x, y);
    DropAttributeBlock();
    const auto attributes = AttributesOfType(type);
    if (!attributes) return Report<IZEPHShape>(kWrongGeometryKind);
    return AtBoundary([&] {
        VertexAttributeRecord record;
        // The calls below must keep the order Z, M, ID in which WriteShapeEx writes. An attribute
        // is marked present only when its bytes were really there.
        const auto take = [&](VertexAttributeType attribute, auto&& read) {
            if (!(*attributes & attribute)) return;
            read();
            if (reader.Good()) record.presence |= attribute;
        };
        take(kVertexZ, [&] { record.z = FromShapeValue(reader.Take<double>()); });
        take(kVertexM, [&] { record.m = FromShapeValue(reader.Take<double>()); });
        take(kVertexID, [&] { record.id = reader.Take<int32_t>(); });
        Check(PutAttributes(VARIANT_TRUE, VARIANT_TRUE, &record));
        // A buffer that ends within the attributes does not yield a point with some of them, but
        // an empty one and a failure.
        if (!reader.Good()) {
            SetEmpty();
            return E_INVALIDARG;
        }
        if (bytesRead) *bytesRead = static_cast<int64_t>(reader.Position());
        return S_OK;
    });
}

// IWkb: byte order, type, x, y

static constexpr uint32_t kWkbPoint = 1, kWkbSize = 21;
static constexpr Failure kNoWkbPoint = GeneralFailure(481);

HRESULT Point::QueryWkbSize(uint32_t* size) { return Give(size, kWkbSize); }

HRESULT Point::WriteWkb(uint32_t* size, uint8_t* buffer) {
    if (!size || !buffer) return E_POINTER;
    ByteWriter writer(buffer);
    // The byte 1 announces little-endian order. With it, the type word of 4 bytes and two
    // coordinates of 8 make up the 21 bytes that the buffer must hold. Attributes are not written.
    writer.Put(uint8_t{1});
    writer.Put(kWkbPoint);
    writer.Put(Position().x);
    writer.Put(Position().y);
    *size = kWkbSize;
    return S_OK;
}

HRESULT Point::ReadWkb(uint32_t* bytesRead, const uint8_t* buffer) {
    if (!bytesRead || !buffer) return E_POINTER;
    *bytesRead = 0;
    ByteReader reader({buffer, kWkbSize});
    // The order byte must be judged before anything longer than a byte is taken. A 0 means
    // big-endian, and the values that follow are swapped.
    reader.SwapBytes(reader.Take<uint8_t>() == 0);
    if (reader.Take<uint32_t>() != kWkbPoint) return Report<IWkb>(kNoWkbPoint);
    const auto x = reader.Take<double>(), y = reader.Take<double>();
    PutCoords(x, y);
    DropAttributeBlock();
    *bytesRead = kWkbSize;
    return S_OK;
}

// IWin32Shape: one pair of integers

HRESULT Point::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer, VARIANT_BOOL,
                               VARIANT_BOOL*) {
    if (!size || !buffer || !*buffer) return E_POINTER;
    *size = 0;
    if (empty_) return S_OK;
    // Without a transformation the coordinates themselves become the integers. With one, these
    // values are overwritten.
    int32_t device[2] = {ToInt32(p_.x), ToInt32(p_.y)};
    if (display) {
        // The transformation gets the address of x and reads y right behind it, so the two must
        // stay neighbours in WKSPoint.
        const HRESULT result = display->TransformToDevicePoints(TransformDirection::Forward, 1, &p_.x, device);
        if (Failed(result)) return result;
    }
    std::memcpy(*buffer, device, sizeof device);
    *size = sizeof device;
    return S_OK;
}

// IPersistStream: version, size of the shape buffer, the buffer, the spatial reference

static constexpr int16_t kStreamVersion = 2;
static constexpr int32_t kMostShapeBytes = 80;

HRESULT Point::Save(IStream* stream, int32_t) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        uint8_t shape[kMostShapeBytes];
        int64_t size = 0;
        // The largest point shape has 40 bytes, so this buffer suffices and the size written is
        // the real one. Saving also sets what QueryShapeType reports, as any WriteShapeEx does.
        Check(WriteShapeEx(ShapeExportDefaults, sizeof shape, shape, &size));
        Write(*stream, kStreamVersion);
        Write(*stream, static_cast<int32_t>(size));
        WriteBytes(*stream, shape, static_cast<size_t>(size));
        SaveObject(*stream, reference_.Get());
        return S_OK;
    });
}

HRESULT Point::Load(IStream* stream) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        int16_t version = 0;
        const size_t read = ReadUpTo(*stream, &version, sizeof version);
        // A stream with nothing left is no failure: the point becomes empty and S_FALSE tells of
        // it. A version cut in half is a failure.
        if (read == 0) {
            SetEmpty();
            return S_FALSE;
        }
        if (read < sizeof version) return E_FAIL;
        if (version > kStreamVersion) return Report<IPersistStream>(kStreamTooNew);
        const auto size = Read<int32_t>(*stream);
        // The size comes from the stream and must fit the local buffer before anything is read
        // into it.
        if (size < 0 || size > kMostShapeBytes) return E_FAIL;
        uint8_t shape[kMostShapeBytes];
        const size_t there = ReadUpTo(*stream, shape, static_cast<size_t>(size));
        // Older versions carry no spatial reference, so the point keeps its own. It is read before
        // the shape is interpreted, which lets the stream be taken in full before the point
        // changes.
        const auto reference = version == kStreamVersion ? LoadObject<ISpatialReference>(*stream) : reference_;
        Check(ReadShapeEx(ShapeImportDefaults, static_cast<int64_t>(there), shape, nullptr));
        return PutSpatialReference(reference.Get());
    });
}

HRESULT Point::GetSizeMax(uint64_t* size) {
    // The 6 bytes are the version with 2 and the size of the shape with 4.
    return Give(size, ShapeSizeFor(ExportedAttributes(Attributes(), ShapeExportDefaults)) + 6);
}

// XML

void Point::WriteElements(IXMLSerializeData& data) {
    const VertexAttributeRecord& values = empty_ ? kNoAttributes : Attributes();
    Check(data.AddDouble(u"X", Position().x));
    Check(data.AddDouble(u"Y", Position().y));
    // A measure may hold kNoData, which is written as no value and not as a number.
    if (IsAwareOf(kVertexM)) Check(data.AddDouble(u"M", values.m == kNoData ? kNoValue : values.m));
    if (IsAwareOf(kVertexZ)) Check(data.AddDouble(u"Z", values.z));
    if (IsAwareOf(kVertexID)) Check(data.AddInteger(u"ID", values.id));
}

void Point::ReadElements(IXMLSerializeData& data) {
    const auto x = FindDouble(data, u"X"), y = FindDouble(data, u"Y");
    const auto m = FindDouble(data, u"M"), z = FindDouble(data, u"Z");
    const auto id = FindInteger(data, u"ID");
    // A lone coordinate replaces just its own part, and the other keeps its present value. With
    // neither, the place is not touched.
    if (x || y) TakePlace({x.value_or(p_.x), y.value_or(p_.y)});
    const auto put = [&](VertexAttributeType type, double value) {
        // Adds the type to the awareness already there before its value is put, so earlier
        // attributes are kept.
        Check(PutAttributeAwareness(Attributes().presence | type));
        Check(PutVertexAttribute(type, value));
    };
    // Measures and heights without a value add no awareness either. An ID is an integer, so
    // finding one is enough.
    if (m && HasValue(*m)) put(kVertexM, *m);
    if (z && HasValue(*z)) put(kVertexZ, *z);
    if (id) put(kVertexID, *id);
}

// IYnkShape

HRESULT Point::CreateYnkShape(IUnknown*, const WKSEnvelope* clip, uint32_t, IUnknown*, IUnknown** shape) {
    if (!shape) return E_POINTER;
    *shape = nullptr;
    // S_OK with a null shape means that there is nothing to show, since the point is empty or
    // outside the clip. Without a clip nothing is cut off.
    return empty_ || (clip && !ZEPH::Contains(*clip, p_)) ? S_OK : E_NOTIMPL;    // no factory is known whose shapes take points
}

}  // namespace ZEPH
