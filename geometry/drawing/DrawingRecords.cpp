/*
 * Turns polylines and polygons into one buffer of binary drawing records, made of words for kinds
 * and counts and of device coordinates. DrawingOf writes a geometry without curves as a single
 * record through PutParts, and one with curves part by part through PutCurvedPart and PutCurve,
 * inside a path if it is an area. An End record closes both. DiceArea can then replace an area by
 * trapezoids, and Give hands the bytes out. The Put methods append to the same bytes_, so their
 * order is the order of drawing. BegunMidSide works on the geometry itself and moves the start of
 * closed parts off a corner.
 */
#include "geometry/drawing/DrawingRecords.h"

#include <algorithm>
#include <cmath>

#include "geometry/drawing/TrapezoidDicer.h"
#include "geometry/formats/ShapeBytes.h"
#include "geometry/segments/AnySegment.h"
#include "math/base/Points.h"
#include "math/curves/EllipticArcFitting.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Automation.h"
#include "zeph/Segments.h"
#include "zeph/Shapes.h"

namespace ZEPH {

static constexpr size_t kManyPoints = 501;

// A glance at one point: whether the drawing may be smaller than the device can show.
static bool MayHaveCollapsed(std::span<const std::vector<DevicePoint>> parts) {
    size_t middle = 0;
    for (const auto& part : parts) middle += part.size();
    middle /= 2;
    for (const auto& part : parts) {
        if (middle < part.size()) return part[middle] == parts[0][0];
        middle -= part.size();
    }
    return false;
}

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

void DrawingRecords::PutCurve(std::span<const uint8_t> record) {
    ByteReader reader(record);
    if (reader.Take<uint32_t>() == static_cast<uint32_t>(Kind::Beziers)) {
        // Joins a Bezier curve to the one before if nothing was written since, which the equal end
        // offset proves. The test for 0 keeps an empty buffer from passing as such an end.
        if (beziersEnd_ > 0 && beziersEnd_ == bytes_.size()) {
            uint8_t* const count = bytes_.data() + beziersStart_ + sizeof(Kind);
            uint32_t points;
            std::memcpy(&points, count, sizeof points);
            // A further cubic adds three points, as its first repeats the last one there. Two
            // curves so make a count of 7, and the second adds 24 bytes instead of 40.
            points += 3;
            std::memcpy(count, &points, sizeof points);
            record = record.subspan(sizeof(Kind) + sizeof points + sizeof(DevicePoint));
        } else {
            beziersStart_ = bytes_.size();
        }
        beziersEnd_ = bytes_.size() + record.size();
    }
    bytes_.insert(bytes_.end(), record.begin(), record.end());
}

void DrawingRecords::PutParts(Kind kind, std::span<const std::vector<DevicePoint>> parts) {
    std::vector<std::vector<DevicePoint>> kept(parts.begin(), parts.end());
    std::erase_if(kept, [](const auto& part) { return part.empty(); });
    const auto countAll = [&] {
        size_t count = 0;
        for (const auto& part : kept) count += part.size();
        return count;
    };
    const bool showsSmall = ThreadSettings::Current().showsTinyShapes;
    // Below 501 points the parts go out as they are, repeated points included, unless tiny shapes
    // are to be shown and the drawing seems to have shrunk to a point.
    if (countAll() >= kManyPoints || (showsSmall && MayHaveCollapsed(kept))) {
        const size_t least = kind == Kind::Area ? 3 : 2;
        for (auto& part : kept) {
            part.erase(std::unique(part.begin(), part.end()), part.end());
            if (part.size() >= least || !showsSmall) continue;
            // A part that has shrunk away is replaced by the smallest one that shows: (5, 7)
            // becomes a line to (6, 7), or for an area a triangle with (5, 8) as well. At
            // INT32_MAX nothing is added, which avoids an overflow.
            const DevicePoint p = part[0];
            part = {p, {p.x + (p.x < INT32_MAX), p.y}};
            if (kind == Kind::Area) part.push_back({p.x, p.y + (p.y < INT32_MAX)});
        }
        std::erase_if(kept, [&](const auto& part) { return part.size() < least; });
    }
    // The counts are taken after the thinning, so they match the points that follow. DiceArea
    // reads this layout back: kind, parts, points, the size of each part, then the coordinates.
    Put(kind);
    Put(static_cast<uint32_t>(kept.size()));
    Put(static_cast<uint32_t>(countAll()));
    for (const auto& part : kept) Put(static_cast<uint32_t>(part.size()));
    for (const auto& part : kept) Put(part);
}

// Needs the record of an area at the start of the buffer. All of it is copied out before bytes_ is
// cleared, and since the clearing takes the End record along, a new one is put.
void DrawingRecords::DiceArea() {
    ByteReader reader(bytes_);
    reader.Skip(sizeof(Kind));
    const auto partCount = reader.Take<uint32_t>(), pointCount = reader.Take<uint32_t>();
    std::vector<uint32_t> sizes(partCount);
    std::vector<DevicePoint> points(pointCount);
    for (uint32_t& size : sizes) size = reader.Take<uint32_t>();
    for (DevicePoint& point : points) point = {reader.Take<int32_t>(), reader.Take<int32_t>()};
    const std::vector<Trapezoid> trapezoids = DiceIntoTrapezoids(points, sizes);
    bytes_.clear();
    Put(Kind::Trapezoids);
    Put(static_cast<uint32_t>(trapezoids.size()));
    for (const Trapezoid& trapezoid : trapezoids) Put(trapezoid.corners);
    Put(Kind::End);
}

void DrawingRecords::Give(uint32_t* size, uint8_t** buffer) {
    if (bytes_.size() > INT32_MAX) throw FailedCall{E_OUTOFMEMORY};
    // Going in, size is the room in the caller's buffer; coming out, the bytes used. If they do
    // not fit or there is no buffer, a new block is allocated, which the caller frees with
    // CoTaskMemFree. The old buffer is not freed here.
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

// Whether the circle comes out as an ellipse. The display may be a caller's own.
static bool IsStretched(const CircularArcCore& arc, ITransformation& display) {
    constexpr double kRounding = 1e-6;
    const WKSPoint ends[] = {arc.center, arc.center + WKSPoint{arc.radius, 0}, arc.center + WKSPoint{0, arc.radius}};
    WKSPoint images[3];
    Check(display.TransformCoordinates(TransformDirection::Forward, 3, &ends[0].x, &images[0].x));
    const WKSPoint alongX = images[1] - images[0], alongY = images[2] - images[0];
    // The circle stays round if the images of two perpendicular radii are still perpendicular and
    // equally long. The bound grows with the squared length, so it suits any scale: factors of 10
    // and -10 pass, 2 and 1 do not.
    const double rounding = kRounding * SquaredLength(alongX);
    return std::abs(Dot(alongX, alongY)) > rounding ||
           std::abs(SquaredLength(alongX) - SquaredLength(alongY)) > rounding;
}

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
        AnySegment shape = CoreOf(segment, tolerances);
        const auto* const arc = std::get_if<CircularArcCore>(&shape);
        const bool isRound = arc && arc->form == CircularArcCore::Form::Arc;
        // The right side is finished before shape is overwritten, but arc points into shape and
        // must not be used afterwards.
        if (isRound && display && IsStretched(*arc, *display)) shape = EllipticArcOf(*arc);
        const auto curve = Query<IWin32Shape>(NewSegment(shape, nullptr));
        if (!curve) throw FailedCall{E_NOINTERFACE};
        uint8_t record[1024];  // the longest one, of an elliptic arc, takes 552
        uint8_t* buffer = record;
        uint32_t size = sizeof record;
        Check(curve->QueryWin32Shape(display, nullptr, &size, &buffer, VARIANT_FALSE, nullptr));
        records.PutCurve({record, size});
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
            // Empty parts were skipped above, so there is a first point to move to. The first part
            // of a polyline goes without this record.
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

// Directions whose ends lie so far apart make a corner.
static constexpr double kLeastTurn = 0.001;

PolycurveData BegunMidSide(const PolycurveView& view, const Tolerances& tolerances) {
    PolycurveData data{.areas = view.areas};
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const auto points = view.Part(part);
        const size_t sideCount = view.SegmentCountOfPart(part);
        const bool isClosed = sideCount > 1 && points.front() == points.back();
        const auto sideAt = [&](size_t index) { return CoreOf(SegmentAt(view, part, index), tolerances); };
        const auto directionAt = [](const AnySegment& side, double parameter) {
            return std::visit([&](const auto& core) { return core.DirectionAt(parameter); }, side);
        };
        // Written as a negation so that a distance that is not a number also leaves the part as it
        // is.
        if (!isClosed || !(Distance(directionAt(sideAt(0), 0), directionAt(sideAt(sideCount - 1), 1)) > kLeastTurn)) {
            data.AppendParts(view, part, part + 1);
            continue;
        }
        std::visit(
            [&](const auto& first) {
                // Both halves get the same middle position, so the part closes where it starts. A
                // square from (0, 0) to (4, 0) and on begins at (2, 0) and has five sides, with
                // the old corner between the last two.
                const double half = first.ParameterAt(0.5);
                const SegmentPosition start{0, first.from}, middle{half, first.PointAt(half)}, end{1, first.to};
                data.StartPart();
                data.Add(middle.point);
                data.AddCurve(first.Stretch(middle, end));
                for (size_t i = 1; i < sideCount; ++i) data.AddCurve(sideAt(i));
                data.AddCurve(first.Stretch(start, middle));
            },
            sideAt(0));
    }
    return data;
}

}  // namespace ZEPH
