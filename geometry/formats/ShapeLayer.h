// A geometry as a shape buffer, and in streams as such a buffer with its spatial reference. A class supplies
//
//     static constexpr ShapeKind kShapeKind;
//     uint64_t ShapeSize(uint32_t attributes) const;
//     ShapeSections PutShape(ByteWriter& writer, uint32_t attributes, uint32_t exportFlags);     after the type word
//
// and ReadShapeEx. `attributes` is the mask of those that the buffer holds.

#pragma once

#include "geometry/formats/ShapeBytes.h"
#include "platform/foundation/Persistence.h"
#include "runtime/Answers.h"
#include "runtime/ErrorReporter.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

struct ShapeKind {
    ShapeTypes types;
    // The interfaces under which a bad modifier, and bad flags for a writer, are reported.
    GUID modifierFailures = IZEPHShape::Id, writerFailures = IZEPHShape2::Id;
    // A stream that announces a larger buffer, or one of negative size, ends with this result.
    int32_t mostBytes = INT32_MAX;
    HRESULT tooManyBytes = E_OUTOFMEMORY;
};

// IZEPHShape to IZEPHShape3
template <class Base>
class ShapeLayer : public Base {
public:
    HRESULT QueryShapeType(uint32_t* type, uint32_t* modifiers) override {
        if (!type || !modifiers) return E_POINTER;
        const uint32_t word = Kind().types.WordFor(lastWritten_.Attributes());
        *type = KindOfShape(word);
        *modifiers = word - *type;
        return S_OK;
    }
    HRESULT QueryShapeSize(uint32_t* size) override { return QueryShapeSizeWithFlags(ShapeExportDefaults, size); }
    HRESULT QueryShapeSizeForType(uint32_t typeWord, uint32_t* size) override {
        return QueryShapeSizeWithFlags(ExportFlagsFor(typeWord), size);
    }

    HRESULT ReadShape(uint32_t* bytesRead, const uint8_t* buffer) override {
        return ReadShapeWithFlags(ShapeImportDefaults, bytesRead, buffer);
    }
    HRESULT ReadShapeFlag2(uint32_t* bytesRead, const uint8_t* buffer) override {
        return ReadShapeWithFlags(ShapeImportNotSimple, bytesRead, buffer);
    }
    HRESULT ReadShapeFlag4(uint32_t* bytesRead, const uint8_t* buffer) override {
        return ReadShapeWithFlags(ShapeImportKeepBuffer, bytesRead, buffer);
    }

    HRESULT WriteShape(uint32_t* size, uint8_t* buffer) override {
        return WriteShapeWithFlags(ShapeExportDefaults, size, buffer);
    }
    HRESULT WriteShapeForType(uint32_t typeWord, VARIANT_BOOL replaceNaN, uint32_t* size, uint8_t* buffer) override {
        const uint32_t missingValues = replaceNaN ? ShapeExportDefaults : ShapeExportKeepNaN;
        return WriteShapeWithFlags(ExportFlagsFor(typeWord) | missingValues, size, buffer);
    }
    HRESULT QueryModifierOffset(uint32_t modifier, int32_t* offset) override {
        if (!offset) return E_POINTER;
        *offset = ShapeSections::kNone;
        if (modifier & 0x00FFFFFF) return Refuse(Kind().modifierFailures, kInvalidModifier);
        return Give(offset, lastWritten_.OffsetOf(modifier));
    }

    HRESULT QueryShapeSizeWithFlags(uint32_t exportFlags, uint32_t* size) override {
        if (!size) return E_POINTER;
        *size = 0;
        if (exportFlags & kUnknownExportFlags) return Refuse(IZEPHShape2::Id, kInvalidExportFlags);
        return AtBoundary([&] { return Give(size, SizeWith(ExportedAttributes(exportFlags))); });
    }
    HRESULT WriteShapeWithFlags(uint32_t exportFlags, uint32_t* size, uint8_t* buffer) override {
        if (!size || !buffer) return E_POINTER;
        int64_t written = 0;
        const HRESULT result = WriteShapeEx(exportFlags, *size, buffer, &written);
        *size = static_cast<uint32_t>(written);
        return result;
    }
    HRESULT ReadShapeWithFlags(uint32_t importFlags, uint32_t* bytesRead, const uint8_t* buffer) override {
        if (!bytesRead || !buffer) return E_POINTER;
        int64_t read = 0;
        const HRESULT result = this->Self().ReadShapeEx(importFlags, INT32_MAX, buffer, &read);
        *bytesRead = static_cast<uint32_t>(read);
        return result;
    }

    HRESULT WriteShapeEx(uint32_t exportFlags, int64_t length, uint8_t* buffer, int64_t* written) override {
        if (written) *written = 0;
        if (length < 0 || (!buffer && length > 0)) return E_INVALIDARG;
        if (exportFlags & kUnknownExportFlags) return Refuse(Kind().writerFailures, kInvalidExportFlags);
        return AtBoundary([&] {
            const uint32_t attributes = ExportedAttributes(exportFlags);
            const uint32_t size = SizeWith(attributes);
            if (buffer) {
                ByteWriter writer(buffer);
                if (length < size) {
                    if (length >= 4) writer.Put(uint32_t{0});  // what is there reads as no shape
                    return E_INVALIDARG;
                }
                writer.Put(Kind().types.WordFor(attributes));
                lastWritten_ = this->Self().PutShape(writer, attributes, exportFlags);
            }
            if (written) *written = size;
            return S_OK;
        });
    }

protected:
    const ShapeKind& Kind() const { return this->Self().kShapeKind; }
    // With kCurvesInMask where the class tells that it holds curves.
    uint32_t ExportedAttributes(uint32_t exportFlags) const {
        const uint32_t allowed = AllowedModifiers(exportFlags) >> 24;
        if constexpr (requires { this->Self().ShapeContent(); }) return allowed & this->Self().ShapeContent();
        else return allowed & this->Self().Awareness();
    }

    ShapeSections lastWritten_;

private:
    HRESULT Refuse(const GUID& interfaceId, const Failure& failure) const {
        return PostError(this->Self().kClass, interfaceId, failure);
    }
    // Readers count in 32 bits.
    uint32_t SizeWith(uint32_t attributes) const {
        const uint64_t size = this->Self().ShapeSize(attributes);
        if (size > INT32_MAX) throw FailedCall{E_FAIL};
        return static_cast<uint32_t>(size);
    }
};

// The record in streams: a version, the size of the shape buffer, the buffer, and from version 2 on the spatial
// reference. Both throw FailedCall. What comes after the size is read whole before the shape changes.
inline constexpr int16_t kShapeStreamVersion = 2;
void SaveShape(IStream& stream, IZEPHShape3& shape, ISpatialReference* reference);
void LoadShape(IStream& stream, int16_t version, size_t size, IZEPHShape3& shape);

// IPersistStream, over ShapeLayer
template <class Base>
class ShapeStreamLayer : public Base {
public:
    HRESULT GetClassID(GUID* classId) override { return Give(classId, this->Self().kClass.classId); }
    HRESULT IsDirty() override { return S_OK; }

    // The clean end of a stream is an empty geometry.
    HRESULT Load(IStream* stream) override {
        if (!stream) return E_POINTER;
        return AtBoundary([&] {
            int16_t version = 0;
            const size_t read = ReadUpTo(*stream, &version, sizeof version);
            if (read == 0) {
                Check(this->Self().SetEmpty());
                return S_FALSE;
            }
            if (read < sizeof version) ThrowStreamEnded();
            if (version > kShapeStreamVersion) return this->template Report<IPersistStream>(kStreamTooNew);
            const auto size = Read<int32_t>(*stream);
            if (size < 0 || size > this->Kind().mostBytes) return this->Kind().tooManyBytes;
            LoadShape(*stream, version, static_cast<size_t>(size), this->Self());
            return S_OK;
        });
    }

    HRESULT Save(IStream* stream, int32_t) override {
        return SaveWhole(stream, [&] {
            ComPtr<ISpatialReference> reference;
            Check(this->Self().GetSpatialReference(reference.Receive()));
            SaveShape(*stream, this->Self(), reference.Get());
            return S_OK;
        });
    }

    HRESULT GetSizeMax(uint64_t* size) override { return GiveSavedSize(*this, size); }
};

}  // namespace ZEPH
