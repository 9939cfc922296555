#include "geometry/drawing/DrawingRecords.h"

#include <algorithm>

#include "geometry/segments/AnySegment.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Automation.h"
#include "zeph/Segments.h"
#include "zeph/Shapes.h"

namespace ZEPH {

static constexpr size_t kManyPoints = 501;

void DrawingRecords::Put(uint32_t word) {
    const auto* const bytes = reinterpret_cast<const uint8_t*>(&word);
    bytes_.insert(bytes_.end(), bytes, bytes + sizeof word);
}
void DrawingRecords::Put(std::span<const DevicePoint> points) {
    const auto* const bytes = reinterpret_cast<const uint8_t*>(points.data());
    bytes_.insert(bytes_.end(), bytes, bytes + points.size_bytes());
}
void DrawingRecords::PutCounted(Kind kind, std::span<const DevicePoint> points) {
    Put(kind);
    Put(static_cast<uint32_t>(points.size()));
    Put(points);
}

void DrawingRecords::PutParts(Kind kind, std::span<const std::vector<DevicePoint>> parts) {
    std::vector<std::vector<DevicePoint>> kept(parts.begin(), parts.end());
    size_t count = 0;
    for (const auto& part : kept) count += part.size();
    if (count >= kManyPoints) {
        const size_t least = kind == Kind::Area ? 3 : 2;
        for (auto& part : kept) part.erase(std::unique(part.begin(), part.end()), part.end());
        std::erase_if(kept, [&](const auto& part) { return part.size() < least; });
        count = 0;
        for (const auto& part : kept) count += part.size();
    }
    Put(kind);
    Put(static_cast<uint32_t>(kept.size()));
    Put(static_cast<uint32_t>(count));
    for (const auto& part : kept) Put(static_cast<uint32_t>(part.size()));
    for (const auto& part : kept) Put(part);
}

void DrawingRecords::Give(uint32_t* size, uint8_t** buffer) {
    if (bytes_.size() > INT32_MAX) throw FailedCall{E_OUTOFMEMORY};
    if (bytes_.size() > *size || !*buffer) {
        auto* const block = static_cast<uint8_t*>(CoTaskMemAlloc(bytes_.size()));
        if (!block) throw FailedCall{E_OUTOFMEMORY};
        *buffer = block;
    }
    std::ranges::copy(bytes_, *buffer);
    *size = static_cast<uint32_t>(bytes_.size());
}

std::vector<DevicePoint> OnDevice(ITransformation* display, std::span<const WKSPoint> points) {
    std::vector<DevicePoint> device(points.size());
    if (!points.empty()) PutOnDevice(display, points, device.data());
    return device;
}

using Kind = DrawingRecords::Kind;

// Straight runs, and between them the curves, each as its own class draws it.
static void PutCurvedPart(DrawingRecords& records, const PolycurveView& view, size_t part, ITransformation* display) {
    std::vector<WKSPoint> run;
    const auto finishRun = [&] {
        if (run.size() > 1) records.PutCounted(Kind::Run, OnDevice(display, run));
        run.clear();
    };
    const Tolerances tolerances = CurrentTolerances();
    for (const PolySegment& segment : Segments(view, part, part + 1)) {
        if (segment.IsLine()) {
            if (run.empty()) run.push_back(segment.from);
            run.push_back(segment.to);
            continue;
        }
        finishRun();
        const auto curve = Query<IWin32Shape>(NewSegment(CoreOf(segment, tolerances), nullptr));
        if (!curve) throw FailedCall{E_NOINTERFACE};
        uint8_t record[1024];  // the longest one, of an elliptic arc, takes 552
        uint8_t* buffer = record;
        uint32_t size = sizeof record;
        Check(curve->QueryWin32Shape(display, nullptr, &size, &buffer, VARIANT_FALSE, nullptr));
        records.PutBytes({record, size});
    }
    finishRun();
}

DrawingRecords DrawingOf(const PolycurveView& view, ITransformation* display) {
    DrawingRecords records;
    if (!view.IsEmpty() && !view.HasCurves()) {
        std::vector<std::vector<DevicePoint>> parts;
        for (size_t part = 0; part < view.PartCount(); ++part) parts.push_back(OnDevice(display, view.Part(part)));
        records.PutParts(view.areas ? Kind::Area : Kind::Lines, parts);
    } else if (!view.IsEmpty()) {
        if (view.areas) records.Put(Kind::BeginPath);
        for (size_t part = 0; part < view.PartCount(); ++part) {
            const auto points = view.Part(part);
            if (points.empty()) continue;
            if (view.areas || part > 0) {
                records.Put(Kind::MoveTo);
                records.Put(OnDevice(display, points.first(1)));
            }
            const PolycurveView own = view.PartView(part);
            if (own.HasCurves()) PutCurvedPart(records, view, part, display);
            else records.PutCounted(view.areas ? Kind::ClosedRun : Kind::Run, OnDevice(display, points));
        }
        if (view.areas) records.Put(Kind::EndPath);
    }
    records.Put(Kind::End);
    return records;
}

}  // namespace ZEPH
