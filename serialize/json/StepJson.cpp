// Parts of polylines and polygons as steps on a grid of whole numbers.

#include <bit>

#include "math/curves/ArcBeziers.h"
#include "serialize/json/PolycurveJson.h"
#include "serialize/json/VertexJson.h"

namespace ZEPH {

namespace {

// A vertex, or a Bezier curve to it, as steps: the controls first, then the end.
struct Step {
    WKSPoint end, fromControl{0, 0}, toControl{0, 0};
    double z = kNoValue, m = kNoValue;
    bool isCurve = false;

    bool StaysInPlace() const {
        // The end alone would not tell: a curve can end on its second control, with a last step of
        // zero, and still bend on the way there.
        const WKSPoint none{0, 0};
        return end == none && fromControl == none && toControl == none;
    }
};

// Encodes a part completely into steps_ before writing any of it, because only then is it known
// whether enough steps are left. One object serves all parts in turn and keeps references to the
// view and the settings.
class StepWriter {
public:
    StepWriter(const PolycurveView& view, uint32_t attributes, const JsonSettings& settings, bool withCurves)
        : view_(view), attributes_(attributes), settings_(settings), withCurves_(withCurves) {}

    void Write(JsonWriter& writer, size_t part) {
        Encode(part);
        const size_t fewest = view_.areas ? 3 : 2;  // with the vertex that the part starts at
        // A ring that falls into a single cell of the grid may keep nothing but its start; with
        // fewer than 3 steps its array is not even begun.
        if (steps_.size() < fewest) return;
        Begun(writer.StartArray());
        for (const Step& step : steps_) {
            if (step.isCurve) {
                Begun(writer.StartObject());
                Begun(writer.StartArray("b"));
            }
            // The end is written ahead of the controls, although it was encoded after them.
            WriteVertex(writer, settings_, step.end, step.z, step.m, attributes_);
            if (step.isCurve) {
                WriteVertex(writer, settings_, step.fromControl, 0, 0, 0);
                WriteVertex(writer, settings_, step.toControl, 0, 0, 0);
                writer.EndArray();
                writer.EndObject();
            }
        }
        writer.EndArray();
    }

private:
    void Encode(size_t part) {
        // A new encoder for each part, so that its first step does not count from where the part
        // before ended.
        encoder_ = StepEncoder(settings_);
        steps_.clear();
        const size_t start = view_.PartStart(part);
        // The start goes in unconditionally, so Add always has a last step to compare with. It
        // also means that a part must have at least one vertex.
        steps_.push_back({.end = encoder_.Next(view_.points[start]), .z = ZAt(start), .m = MAt(start)});
        for (const PolySegment& segment : Segments(view_, part, part + 1)) {
            end_ = segment.vertex + 1;
            if (segment.IsLine() || !withCurves_) AddVertex(segment.to, 1);
            else VisitCore(segment, {}, [this](const auto& core) { Add(core); });
        }
    }

    // Without an array, all vertices are alike.
    double ZAt(size_t i) const { return attributes_ & kVertexZ && !view_.zs.empty() ? view_.zs[i] : kNoValue; }
    double MAt(size_t i) const { return attributes_ & kVertexM && !view_.ms.empty() ? view_.ms[i] : kNoValue; }

    // `ratio`: how much of the segment ends here.
    void Add(Step step, double ratio) {
        // A ratio of 0.25 between z 10 and 20 gives 12.5. A full ratio takes the end value as it
        // is, free of rounding and of a NaN at the start.
        const auto between = [&](double from, double to) { return ratio == 1 ? to : from + ratio * (to - from); };
        step.z = between(ZAt(end_ - 1), ZAt(end_));
        step.m = between(MAt(end_ - 1), MAt(end_));
        const Step& last = steps_.back();
        const auto areSame = [](double a, double b) {
            // Compares bits because NaN is not equal to itself, and two steps without a value have
            // to count as alike.
            return std::bit_cast<uint64_t>(a) == std::bit_cast<uint64_t>(b);
        };
        if (step.StaysInPlace()) {
            // Leaving out a step of zero does not shift the later ones. If z goes from 5 to 8 on
            // the spot, the step is kept, but as a plain vertex.
            if (areSame(step.z, last.z) && areSame(step.m, last.m)) return;
            step.isCurve = false;
        }
        steps_.push_back(step);
    }
    void AddVertex(const WKSPoint& position, double ratio) { Add({.end = encoder_.Next(position)}, ratio); }

    void Add(const LineCore& line) { AddVertex(line.to, 1); }
    void Add(const BezierCore& curve, double ratio = 1) {
        // The encoder counts on from call to call, so the points have to be passed in the order of
        // the curve, which is why the end is filled in last.
        Step step{.end = {}, .fromControl = encoder_.Next(curve.fromControl)};
        step.toControl = encoder_.Next(curve.toControl);
        step.end = encoder_.Next(curve.to);
        step.isCurve = true;
        Add(step, ratio);
    }
    void Add(const CircularArcCore& arc) {
        // Without a proper arc, the segment becomes a straight step to its end vertex.
        if (arc.form == CircularArcCore::Form::Arc) AddArc(arc);
        else AddVertex(view_.points[end_], 1);
    }
    void Add(const EllipticArcCore& arc) {
        if (arc.IsEmpty() || arc.IsLine() || arc.IsPoint()) AddVertex(view_.points[end_], 1);
        else AddArc(arc);
    }
    template <class Arc>
    void AddArc(const Arc& arc) {
        const std::vector<BezierCore> curves = BeziersAlong(arc, QuarterOfAStep());
        for (size_t i = 0; i < curves.size(); ++i) {
            // Four curves end at ratios 0.25, 0.5, 0.75 and 1: z and m are spread by number of
            // curves, not by length. The last is exactly 1, so the arc ends on the values of its
            // vertex.
            Add(curves[i],
                i + 1 == curves.size() ? 1 : static_cast<double>(i + 1) / static_cast<double>(curves.size()));
        }
    }

    // In the geometry's own coordinates, by the longer diagonal of a cell of the grid.
    double QuarterOfAStep() const {
        const auto inverse = settings_.grid.Inverse();
        if (!inverse) return 0;
        const auto reach = [&](double x, double y) {
            // Takes a step on the grid back into the geometry's coordinates, without the offset,
            // as only its length counts.
            return std::hypot(x * inverse->m00 + y * inverse->m10, x * inverse->m01 + y * inverse->m11);
        };
        // For square cells with sides of 10 the diagonal is 14.14; divided by the root of 2 that
        // is 10, and a quarter of it 2.5. In a skewed grid the two diagonals differ, hence the
        // larger.
        return 0.25 * std::max(reach(1, -1), reach(1, 1)) / std::numbers::sqrt2;
    }

    const PolycurveView& view_;
    const uint32_t attributes_;
    const JsonSettings& settings_;
    const bool withCurves_;
    StepEncoder encoder_{settings_};
    std::vector<Step> steps_;
    size_t end_ = 0;  // the vertex at the end of the segment being encoded
};

}  // namespace

void WritePartsAsSteps(JsonWriter& writer, const PolycurveView& view, uint32_t attributes, const JsonSettings& settings,
                       bool withCurves) {
    StepWriter content(view, attributes, settings, withCurves);
    for (size_t part = 0; part < view.PartCount(); ++part) {
        // Also keeps parts without vertices away from Encode, which reads the first one unasked.
        if (view.SegmentCountOfPart(part) > 0) content.Write(writer, part);
    }
}

}  // namespace ZEPH
