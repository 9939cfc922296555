#include "geometry/formats/ShapeLayer.h"

#include <algorithm>
#include <memory>

#include "platform/com/ErrorWords.h"
#include "zeph/Polycurves.h"

namespace ZEPH {

void SaveShape(IStream& stream, IZEPHShape3& shape, ISpatialReference* reference) {
    // Older documents are read by programs that know curves only in their first form.
    const uint32_t flags = DocumentVersion(stream) >= 2 ? ShapeExportStoredCurves : ShapeExportDefaults;
    uint32_t size = 0;
    Check(shape.QueryShapeSizeWithFlags(flags, &size));
    const auto buffer = std::make_unique_for_overwrite<uint8_t[]>(size);
    Check(shape.WriteShapeEx(flags, size, buffer.get(), nullptr));
    Write(stream, kShapeStreamVersion);
    Write(stream, size);
    WriteBytes(stream, buffer.get(), size);
    SaveObject(stream, reference);
}

// A stream that ends too early has its own result for points: that by which they refuse a buffer that does.
void LoadShape(IStream& stream, int16_t version, size_t size, IZEPHShape3& shape) {
    std::unique_ptr<uint8_t[]> buffer;
    size_t read = 0, room = 0;
    do {
        room = RoomForAnnounced(size, read);
        auto larger = std::make_unique_for_overwrite<uint8_t[]>(room);
        std::copy_n(buffer.get(), read, larger.get());
        buffer = std::move(larger);
        read += ReadUpTo(stream, buffer.get() + read, room - read);
    } while (read == room && read < size);
    if (read < size && Query<IPolycurve>(&shape)) ThrowStreamEnded();
    if (read < size) {
        PostWords(u"The stream has ended within a geometry.");
        throw FailedCall{E_INVALIDARG};
    }
    const bool hasReference = version >= kShapeStreamVersion;
    const auto reference = hasReference ? LoadObject<ISpatialReference>(stream) : nullptr;
    Check(shape.ReadShapeEx(ShapeImportDefaults, static_cast<int64_t>(size), buffer.get(), nullptr));
    if (hasReference) Check(Query<IGeometry>(&shape)->PutSpatialReference(reference.Get()));
}

}  // namespace ZEPH
