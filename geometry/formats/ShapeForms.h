// What is left of the shape interfaces when a class has written the methods that take flags and a length.

#pragma once

#include "geometry/formats/ShapeBytes.h"

namespace ZEPH {

// The short forms of IZEPHShape and IZEPHShape2, over the methods that take flags and a length.
template <class Base>
class ShapeForms : public Base {
public:
    // The pointer is passed on unchecked, so the class's QueryShapeSizeWithFlags has to deal with
    // a null size itself.
    HRESULT QueryShapeSize(uint32_t* size) override { return this->QueryShapeSizeWithFlags(ShapeExportDefaults, size); }
    HRESULT QueryShapeSizeForType(uint32_t typeWord, uint32_t* size) override {
        return this->QueryShapeSizeWithFlags(ExportFlagsFor(typeWord), size);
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
    // The caller states no length, so INT32_MAX stands in for it and the reader cannot tell where
    // the buffer ends. The buffer must therefore hold a whole shape.
    HRESULT ReadShapeWithFlags(uint32_t importFlags, uint32_t* bytesRead, const uint8_t* buffer) override {
        if (!bytesRead || !buffer) return E_POINTER;
        // Starts at zero so that a reader which fails before it sets the count still leaves a
        // defined number in *bytesRead.
        int64_t read = 0;
        const HRESULT result = this->Self().ReadShapeEx(importFlags, INT32_MAX, buffer, &read);
        *bytesRead = static_cast<uint32_t>(read);
        return result;
    }

    HRESULT WriteShape(uint32_t* size, uint8_t* buffer) override {
        return WriteShapeWithFlags(ShapeExportDefaults, size, buffer);
    }
    HRESULT WriteShapeForType(uint32_t typeWord, VARIANT_BOOL replaceNaN, uint32_t* size, uint8_t* buffer) override {
        // Any nonzero VARIANT_BOOL counts as true, including VARIANT_TRUE, which is -1.
        const uint32_t missingValues = replaceNaN ? ShapeExportDefaults : ShapeExportKeepNaN;
        return WriteShapeWithFlags(ExportFlagsFor(typeWord) | missingValues, size, buffer);
    }
    // *size goes both ways: on entry it is the room in the buffer, on return the number of bytes
    // written, also after a failure.
    HRESULT WriteShapeWithFlags(uint32_t exportFlags, uint32_t* size, uint8_t* buffer) override {
        if (!size || !buffer) return E_POINTER;
        int64_t written = 0;
        // The unsigned size widens to 64 bits without a change of sign: 0xFFFFFFFF arrives as
        // 4294967295, not as -1.
        const HRESULT result = this->WriteShapeEx(exportFlags, *size, buffer, &written);
        *size = static_cast<uint32_t>(written);
        return result;
    }
};

}  // namespace ZEPH
