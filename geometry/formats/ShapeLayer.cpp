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

// Of a stream that ends too early, points get the bytes that there are, which they refuse. Polylines and polygons would
// lose what they hold by that.
void LoadShapeBuffer(IStream& stream, size_t size, IZEPHShape3& shape) {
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
    const HRESULT result = shape.ReadShapeEx(ShapeImportDefaults, static_cast<int64_t>(read), buffer.get(), nullptr);
    if (Failed(result) && read < size) PostWords(u"The stream has ended within a geometry.");
    Check(result);
}

}  // namespace ZEPH
