// Points, lines and areas as records of integer points, for drawing.

#pragma once

#include <cstdint>
#include <vector>

#include "geometry/segments/CurveDrawing.h"
#include "math/polycurves/PolycurveData.h"

namespace ZEPH {

// Records that follow each other without gaps. The last one is the end.
class DrawingRecords {
public:
    enum class Kind : uint32_t {
        Lines = 0,
        Area = 1,
        Run = 2,
        ClosedRun = 3,  // a ring without curves, or a triangle
        BeginPath = 4,
        EndPath = 5,
        Beziers = 8,  // the end of each curve is the start of the next
        MoveTo = 11,
        Points = 12,
        End = 13,
        Trapezoids = 14,
    };

    void Put(uint32_t word);
    void Put(Kind kind) { Put(static_cast<uint32_t>(kind)); }
    void Put(std::span<const DevicePoint> points);
    void PutCounted(Kind kind, std::span<const DevicePoint> points);
    // As a segment draws itself. Bezier curves that follow each other become one record.
    void PutCurve(std::span<const uint8_t> record);

    // All rings of an area, or all parts of a line, in one record. Of many points, those that fall on the one before are
    // left out, and parts with them that shrink to less than a line or an area. A thread can ask to see these: then they
    // stay as the smallest line or triangle, and are looked for among few points too.
    void PutParts(Kind kind, std::span<const std::vector<DevicePoint>> parts);

    size_t Size() const { return bytes_.size(); }
    // Trapezoids in the place of a record of kind Area, which must be the only one.
    void DiceArea();

    // Into the caller's buffer, or a new block in its place when that is too small.
    void Give(uint32_t* size, uint8_t** buffer);

private:
    std::vector<uint8_t> bytes_;
    size_t beziersStart_ = 0, beziersEnd_ = 0;  // of the last record of that kind
};

std::vector<DevicePoint> OnDevice(ITransformation* display, std::span<const WKSPoint> points);

// A line or an area with its end record. Curves are drawn as what they are.
DrawingRecords DrawingOf(const PolycurveView& view, ITransformation* display);

// The same with rings that begin in the middle of a side, where the pen leaves no trace in a corner.
PolycurveData BegunMidSide(const PolycurveView& view, const Tolerances& tolerances);

}  // namespace ZEPH
