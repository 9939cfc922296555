// A surface as seen from above, for drawing: triangles, and faces with their holes.

#include "geometry/base/Outlines.h"
#include "geometry/drawing/DrawingRecords.h"
#include "geometry/multipatch/MultiPatch.h"

namespace ZEPH {

using Records = DrawingRecords;

HRESULT MultiPatch::QueryWin32Shape(ITransformation* display, IGeometry*, uint32_t* size, uint8_t** buffer,
                                    VARIANT_BOOL, VARIANT_BOOL*) {
    if (!size || !buffer) return E_POINTER;
    if (store_.Count() == 0) return Give(size, 0u);
    return Done([&] {
        const std::vector<WKSPoint>& positions = Vertices().positions;
        Records records;
        for (size_t part = 0; part < columns_.PartCount(); ++part) {
            const auto [first, count] = VerticesOfPart(part);
            if (!IsRing(columns_.Kind(part))) {
                ForEachTriangle(columns_.Kind(part), first, count, [&](size_t a, size_t b, size_t c) {
                    const WKSPoint corners[] = {positions[a], positions[b], positions[c]};
                    records.PutCounted(Records::Kind::ClosedRun, OnDevice(display, corners));
                });
                continue;
            }
            std::vector<std::vector<DevicePoint>> rings;
            const size_t last = part + columns_.FollowerCount(part);
            for (; part <= last; ++part) {
                const ElementRange own = VerticesOfPart(part);
                auto ring = OnDevice(display, std::span(positions).subspan(own.first, own.count));
                const bool isOpen = own.count > 0 && positions[own.first] != positions[own.first + own.count - 1];
                if (isOpen) ring.push_back(ring.front());
                rings.push_back(std::move(ring));
            }
            part = last;
            records.PutParts(Records::Kind::Area, rings);
        }
        records.Put(Records::Kind::End);
        records.Give(size, buffer);
    });
}

// A figure for each triangle of a part, or for each ring of a face.
HRESULT MultiPatch::CreateYnkShape(IUnknown* factory, const WKSEnvelope* clip, uint32_t reserve, IUnknown* allocator,
                                   IUnknown** shape) {
    return GiveMade(shape, [&]() -> ComPtr<IUnknown> {
        const WKSEnvelope extent = store_.Extent();
        if (ZEPH::IsEmpty(extent) || (clip && !Intersects(*clip, extent))) return nullptr;
        const std::vector<WKSPoint>& positions = Vertices().positions;
        std::vector<PolycurveData> faces;
        for (size_t part = 0; part < columns_.PartCount(); ++part) {
            PolycurveData face{.areas = true};
            const MultiPatchPartType kind = columns_.Kind(part);
            const size_t last = part + (IsRing(kind) ? columns_.FollowerCount(part) : 0);
            for (; part <= last; ++part) {
                const auto [first, count] = VerticesOfPart(part);
                if (IsRing(kind)) {
                    face.StartPart();
                    for (size_t i = first; i < first + count; ++i) face.Add(positions[i]);
                    continue;
                }
                ForEachTriangle(kind, first, count, [&](size_t a, size_t b, size_t c) {
                    // Plain lists may hold their triangles in any orientation.
                    const bool turns = kind == MultiPatchPartType::Triangles;
                    if (turns && Orientation(positions[a], positions[b], positions[c]) < 0) std::swap(b, c);
                    face.StartPart();
                    for (const size_t i : {a, b, c}) face.Add(positions[i]);
                });
            }
            part = last;
            if (!face.IsEmpty()) faces.push_back(std::move(face));
        }
        return OutlineOfFaces(factory, faces, clip, reserve, allocator);
    });
}

}  // namespace ZEPH
