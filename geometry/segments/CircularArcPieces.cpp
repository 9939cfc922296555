// Where circular arcs are cut otherwise than all segments, and how many lines follow them.

#include "geometry/segments/CircularArc.h"
#include "geometry/segments/Line.h"

namespace ZEPH {

using std::numbers::pi;
using Form = CircularArcCore::Form;

// ICurve, ISegment

HRESULT CircularArc::GetSubcurve(double from, double to, VARIANT_BOOL asRatio, ICurve** subcurve) {
    // An arc that is a point has only its angles to share out: any distance takes all of them.
    if (!asRatio && core_.form == Form::Point) {
        return SegmentObject::GetSubcurve(from > 0 ? 1 : 0, to > 0 ? 1 : 0, VARIANT_TRUE, subcurve);
    }
    const HRESULT result = SegmentObject::GetSubcurve(from, to, asRatio, subcurve);
    if (Succeeded(result)) Own<CircularArc>(*subcurve)->core_.InheritInterior(core_);
    return result;
}

HRESULT CircularArc::SplitAtDistance(double distance, VARIANT_BOOL asRatio, ISegment** fromPart, ISegment** toPart) {
    const bool hasNoSuchPosition = !asRatio && distance > 0 && !core_.IsEmpty() && Scope().xy >= core_.Length();
    if (!fromPart || !toPart || !hasNoSuchPosition) {
        return SegmentObject::SplitAtDistance(distance, asRatio, fromPart, toPart);
    }
    *fromPart = *toPart = nullptr;
    return Report<ISegment>(kUnsuitableParameters);
}

// An arc that is a line falls into lines.
HRESULT CircularArc::SplitDivideByLength(double first, double step, VARIANT_BOOL asRatio, int32_t* count,
                                         ISegment** pieces) {
    const auto tolerances = Scope();
    if (core_.form != Form::Line || tolerances.xy >= core_.Length()) {
        return SegmentObject::SplitDivideByLength(first, step, asRatio, count, pieces);
    }
    Line line({core_.from, core_.to}, reference_.Get(), attributes_);
    return line.SplitDivideByLength(first, step, asRatio, count, pieces);
}

// The angle of the arc over a line from which it strays by the deviation.
static double TurnOver(const CircularArcCore& arc, double deviation) {
    return 4 * std::asin(std::sqrt(deviation / (2 * arc.radius)));
}

static double LinesAlong(const CircularArcCore& arc, double deviation, double tolerance) {
    if (arc.form != Form::Arc) return 1;
    const double sweep = std::abs(arc.sweep), largestTurn = ThreadSettings::Current().defaultMaxDeviationAngle;
    double lines = deviation <= arc.radius ? std::ceil(sweep / TurnOver(arc, deviation)) : 2;
    // However much may be lost, the lines still look like an arc.
    if (largestTurn > 0) lines = std::max(lines, std::ceil(sweep / largestTurn));
    // Their ends keep apart, even when they move onto a grid as fine as the tolerance.
    const double leastTurn = 2 * std::asin(std::min(std::numbers::sqrt2 * tolerance / arc.radius, 1.0));
    return std::fmax(std::fmin(lines, std::floor(sweep / leastTurn)), 1);
}

HRESULT CircularArc::Densify(int32_t maxCount, double maxDeviation, int32_t* count, ILine** lines) {
    if (maxCount < 1 || !(maxDeviation > 0)) return SegmentObject::Densify(maxCount, maxDeviation, count, lines);
    const double needed = LinesAlong(core_, maxDeviation, Scope().XYInForceOr(0));
    return SegmentObject::Densify(needed < maxCount ? static_cast<int32_t>(needed) : maxCount, 0, count, lines);
}

// ITopologicalSegment2

// Callers find the pieces at the ends of the arc first, and then the one between them.
HRESULT CircularArc::QueryMonotonePartsEx(int32_t* count, ISegment** parts, VARIANT_BOOL* reversed,
                                          ISegment** origins) {
    const HRESULT result = SegmentObject::QueryMonotonePartsEx(count, parts, reversed, origins);
    if (Succeeded(result) && *count == 3) {
        std::swap(parts[1], parts[2]);
        std::swap(reversed[1], reversed[2]);
    }
    return result;
}

// IZEPHSegment

HRESULT CircularArc::ChordCountForDeviation(double maxDeviation, int32_t* count) {
    if (!count) return E_POINTER;
    *count = core_.IsEmpty() ? 0 : 1;
    if (core_.IsEmpty()) return Report<IZEPHSegment>(kEmptyGeometry);
    if (core_.form != Form::Arc) return S_OK;
    if (!(maxDeviation > 0)) return Report<IZEPHSegment>(InvalidArgument(328));
    // The vertices of lines that all are the same part of a full circle.
    const double sweep = std::abs(core_.sweep), largestTurn = ThreadSettings::Current().defaultMaxDeviationAngle;
    const auto vertices = [&](double step) {
        return std::floor(sweep / (2 * pi / std::floor(2 * pi / std::min(step, 2 * pi)))) + 2;
    };
    double most = maxDeviation <= core_.radius ? vertices(TurnOver(core_, maxDeviation)) : 1;
    if (largestTurn > 0 && sweep / most > largestTurn) most = vertices(largestTurn);
    most = std::max(most, core_.IsMinor() ? 2.0 : 3.0);
    *count = ToInt32(std::fmin(most, INT32_MAX));
    return S_OK;
}

}  // namespace ZEPH
