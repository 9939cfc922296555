/*
 * Makes a new geometry from a type code, a shape buffer or well-known binary. The bytes are read
 * here only as far as it takes to choose a class; the new object then reads the buffer itself,
 * through IZEPHShape3 or IWkb. The form that takes a span first walks the records to see that they
 * end within the bytes, and then goes on through the form that takes a bare pointer.
 */
#include "geometry/formats/AnyGeometry.h"

#include "geometry/base/GeometryObject.h"
#include "geometry/formats/ShapeBytes.h"
#include "zeph/GeometryEnvironment.h"
#include "zeph/Shapes.h"

namespace ZEPH {

static constexpr Failure kUnknownShape{GEOMETRY_E_UNKNOWN_KIND, 284}, kNullShape{GEOMETRY_E_NULL_GEOMETRY, 224},
    kUnknownWkb = GeneralFailure(463), kWkbCollection = GeneralFailure(464);

static constexpr const char16_t* kDamagedBuffer = u"The buffer is damaged, or ends before the geometry does.";

// By type code

static const GUID* ClassOf(GeometryTypeCode type) {
    switch (type) {
        case GeometryTypeCode::Point: return &CLSID_Point;
        case GeometryTypeCode::Multipoint: return &CLSID_Multipoint;
        case GeometryTypeCode::Polyline: return &CLSID_Polyline;
        case GeometryTypeCode::Polygon: return &CLSID_Polygon;
        case GeometryTypeCode::Envelope: return &CLSID_Envelope;
        case GeometryTypeCode::Path: return &CLSID_Path;
        case GeometryTypeCode::MultiPatch: return &CLSID_MultiPatch;
        case GeometryTypeCode::Ring: return &CLSID_Ring;
        case GeometryTypeCode::Line: return &CLSID_Line;
        case GeometryTypeCode::CircularArc: return &CLSID_CircularArc;
        case GeometryTypeCode::BezierCurve: return &CLSID_BezierCurve;
        case GeometryTypeCode::EllipticArc: return &CLSID_EllipticArc;
        default: return nullptr;
    }
}

ComPtr<IGeometry> NewGeometryOfType(GeometryTypeCode type) {
    const GUID* const classId = ClassOf(type);
    if (!classId) throw FailedCall{E_INVALIDARG};
    return NewGeometry(*classId, nullptr);
}

// By the number that a shape buffer begins with

static GeometryTypeCode TypeOfShape(uint32_t typeWord) {
    constexpr ShapeTypes kPolylines{3, 10, 23, 13, 50};
    // Only the low byte decides, so modifiers in the high bits change nothing here: 10 and 10 with
    // any modifier are both polylines.
    if (kPointShapes.Includes(typeWord)) return GeometryTypeCode::Point;
    if (kPolylines.Includes(typeWord)) return GeometryTypeCode::Polyline;
    if (kPolygonShapes.Includes(typeWord)) return GeometryTypeCode::Polygon;
    if (kMultipointShapes.Includes(typeWord)) return GeometryTypeCode::Multipoint;
    const uint32_t kind = KindOfShape(typeWord);
    return kind == 31 || kind == 32 || kind == 54 ? GeometryTypeCode::MultiPatch : GeometryTypeCode::None;
}

HRESULT GiveEmptyGeometryOfShapeType(const ClassInfo& source, uint32_t typeWord, IGeometry** geometry) {
    return GiveMade(geometry, [&]() -> ComPtr<IGeometry> {
        // This has to come before TypeOfShape, which has no type for 0 and would have a null shape
        // reported as an unknown one.
        if (KindOfShape(typeWord) == 0) return nullptr;
        const GeometryTypeCode type = TypeOfShape(typeWord);
        // The error is posted first, and its result code is then what the exception carries.
        if (type == GeometryTypeCode::None) throw FailedCall{PostError(source, IGeometryFactory::Id, kUnknownShape)};
        return NewGeometryOfType(type);
    });
}

HRESULT GiveGeometryFromShape(const ClassInfo& source, uint32_t importFlags, int64_t size, const uint8_t* buffer,
                              int64_t* bytesRead, IGeometry** geometry) {
    if (!geometry) return E_POINTER;
    *geometry = nullptr;
    int64_t unwanted;
    if (!bytesRead) bytesRead = &unwanted;
    *bytesRead = 0;
    if (size < 4) return PostError(source, IGeometryFactory::Id, E_INVALIDARG, kDamagedBuffer);
    if (!buffer) return E_POINTER;
    // The buffer is little-endian, so its first byte is the low byte of the type word, which holds
    // the kind. The same byte is enough to choose the class below; the modifiers are left to the
    // object's own reader.
    if (KindOfShape(*buffer) == 0) {
        *bytesRead = 4;
        // A null shape consists of its type word alone, so four bytes count as read although the
        // call fails.
        return PostError(source, IGeometryFactory::Id, kNullShape);
    }
    const HRESULT made = GiveEmptyGeometryOfShapeType(source, *buffer, geometry);
    if (Failed(made)) return made;
    const auto shape = Query<IZEPHShape3>(*geometry);
    if (!shape) return E_NOINTERFACE;
    const HRESULT read = shape->ReadShapeEx(importFlags, size, buffer, bytesRead);
    // With flags that no reader knows, E_INVALIDARG may be about the flags and not the bytes. The
    // message about a damaged buffer is therefore posted only when the flags are known.
    const bool isDamaged = read == E_INVALIDARG && !(importFlags & kUnknownImportFlags);
    return isDamaged ? PostError(source, IGeometryFactory::Id, read, kDamagedBuffer) : read;
}

// By well-known binary

static GeometryTypeCode TypeOfWkb(uint32_t type) {
    // Single and multiple forms share a class, since a polyline or polygon can hold one part or
    // many.
    switch (type) {
        case 1: return GeometryTypeCode::Point;
        case 2:
        case 5: return GeometryTypeCode::Polyline;
        case 3:
        case 6: return GeometryTypeCode::Polygon;
        case 4: return GeometryTypeCode::Multipoint;
        case 8: return GeometryTypeCode::MultiPatch;
        default: return GeometryTypeCode::None;
    }
}

// In either form that is in use: by flags in the highest bits, or by thousands.
static constexpr bool TellsMoreThanPositions(uint32_t wkbType) {
    // For example, 0x80000001 shifted by 29 gives 4, and 1003 lies between the two limits; both
    // tell more. Plain types such as 3 pass neither test.
    return wkbType >> 29 != 0 || (wkbType > 1000 && wkbType < 4000);
}

// Passes over one record with all that it holds. Only what the readers accept is good: they trust the counts that they
// find, and would look for them elsewhere in a member of another type.
static void SkipWkb(ByteReader& reader, WkbType expected = WkbType::None) {
    const WkbType type = TakeWkbHead(reader);
    // A point is the one record without a count after its head. Where another type was expected,
    // it falls through to the mismatch below.
    if (type == WkbType::Point && (expected == type || expected == WkbType::None)) {
        reader.Skip(sizeof(WKSPoint));
        return;
    }
    const auto count = reader.Take<uint32_t>();
    if (type == WkbType::None || (expected != WkbType::None && type != expected)) {
        // No buffer has this many bytes left, so the skip fails and the reader stays bad from then
        // on. That is how a wrong type is reported without a return value.
        reader.Skip(UINT64_MAX);
    } else if (type == WkbType::LineString) {
        // Widened before multiplying, as a 32-bit product could wrap around and make a huge count
        // look small.
        reader.Skip(uint64_t{count} * sizeof(WKSPoint));
    } else {
        // A false count cannot keep this running: each pass takes bytes or spoils the reader, and
        // a bad reader ends the loop. Members may change the byte order, which does no harm
        // because the count was read before them. Two points make 9 + 2 * 21 = 51 bytes.
        for (uint32_t i = 0; i < count && reader.Good(); ++i) {
            switch (type) {
                case WkbType::Polygon: reader.Skip(uint64_t{reader.Take<uint32_t>()} * sizeof(WKSPoint)); break;
                case WkbType::Multipoint: SkipWkb(reader, WkbType::Point); break;
                case WkbType::MultiLineString: SkipWkb(reader, WkbType::LineString); break;
                case WkbType::MultiPolygon: SkipWkb(reader, WkbType::Polygon); break;
                default: reader.Skip(UINT64_MAX);
            }
        }
    }
}

HRESULT GiveGeometryFromWkb(const uint8_t* buffer, uint32_t* bytesRead, IGeometry** geometry) {
    if (!buffer || !bytesRead || !geometry) return E_POINTER;
    *geometry = nullptr;
    *bytesRead = 0;
    return AtBoundary([&] {
        ByteReader head({buffer, kWkbHeadBytes});
        // The order byte itself reads the same either way, so it can be taken before the order is
        // set. Anything but 1 is treated as big-endian here.
        head.SwapBytes(head.Take<uint8_t>() != kWkbLittleEndian);
        const auto wkbType = head.Take<uint32_t>();
        const GeometryTypeCode type = TypeOfWkb(wkbType);
        // Asked before the unknown types, because these numbers have no geometry type either and
        // would get the general message.
        if (TellsMoreThanPositions(wkbType)) {
            return PostOperatorError(IGeometryFactory::Id, kUnknownWkb.result,
                                     u"Well-known binary with heights, measures or an SRID is not read.");
        }
        if (type == GeometryTypeCode::None) {
            return PostOperatorError(IGeometryFactory::Id, wkbType == 7 ? kWkbCollection : kUnknownWkb);
        }
        *geometry = NewGeometryOfType(type).Detach();
        const auto wkb = Query<IWkb>(*geometry);
        return wkb ? wkb->ReadWkb(bytesRead, buffer) : E_NOINTERFACE;
    });
}

HRESULT GiveGeometryFromWkb(std::span<const uint8_t> bytes, uint32_t* bytesRead, IGeometry** geometry) {
    if (!bytesRead || !geometry) return E_POINTER;
    *geometry = nullptr;
    *bytesRead = 0;
    // One reader only looks at the head to learn the type; the other starts again at the first
    // byte and walks the whole record.
    ByteReader head(bytes), reader(bytes);
    // Of an unknown type, the call below tells what is wrong.
    const GeometryTypeCode type = TypeOfWkb(static_cast<uint32_t>(TakeWkbHead(head)));
    if (type != GeometryTypeCode::None) SkipWkb(reader);
    // The order of the tests matters: for an empty span head is already bad, so bytes[0] is not
    // touched. An order byte above 1 leaves the reader good and has to be caught by itself. Bytes
    // after the record are no error.
    if (!head.Good() || !reader.Good() || bytes[0] > kWkbLittleEndian) {
        return PostOperatorError(IGeometryFactory::Id, E_INVALIDARG, kDamagedBuffer);
    }
    return GiveGeometryFromWkb(bytes.data(), bytesRead, geometry);
}

}  // namespace ZEPH
