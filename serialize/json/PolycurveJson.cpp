/*
 * Writes the parts of a polyline or polygon as nested arrays, under a member name that tells lines
 * from areas and plain parts from curved ones. WriteParts settles whether curves are allowed, then
 * leaves the parts to WritePartsAsSteps or to PartWriter. PartWriter takes a part vertex by vertex
 * or segment by segment; for segments, VisitCore picks the Write overload for the kind of curve.
 * Each overload writes the end of its segment but not the start, which the segment before has
 * already written.
 */
#include "serialize/json/PolycurveJson.h"

#include "runtime/Failures.h"
#include "runtime/WorkLimits.h"
#include "serialize/json/VertexJson.h"
#include "zeph/JsonConverter.h"

namespace ZEPH {

static constexpr Failure kCurvesRefused{GEOMETRY_E_CURVES_IN_JSON, 528};

namespace {

// Keeps references to the writer, the view and the settings, so they must outlive it. One object
// serves all parts in turn.
class PartWriter {
public:
    PartWriter(JsonWriter& writer, const PolycurveView& view, uint32_t attributes, const JsonSettings& settings)
        : writer_(writer), view_(view), attributes_(attributes), settings_(settings) {}

    void WriteLines(size_t part) {
        for (size_t i = view_.PartStart(part); i < view_.PartEnd(part); ++i) WriteVertexAt(i);
    }

    void WriteSegments(size_t part) {
        // No segment writes its own start, so the first vertex of the part has to go ahead of
        // them.
        WriteVertexAt(view_.PartStart(part));
        for (const PolySegment& segment : Segments(view_, part, part + 1)) {
            end_ = segment.vertex + 1;
            VisitCore(segment, {}, [this](const auto& core) { Write(core); });
        }
    }

private:
    static double At(std::span<const double> values, size_t i) { return values.empty() ? kNoValue : values[i]; }
    void WriteVertexAt(size_t i) {
        constexpr size_t kVerticesPerLook = 1 << 16;  // at the clock
        // Comes up at vertices 0, 65536, 131072 and so on. The index counts through the whole
        // view, so many short parts do not each cost a look.
        if (i % kVerticesPerLook == 0) WorkLimits::Current().GoOn();
        WriteVertex(writer_, settings_, view_.points[i], At(view_.zs, i), At(view_.ms, i), attributes_);
    }

    // The end of the segment, and what else its curve is made of.
    template <class WriteRest>
    void WriteCurve(std::string_view kind, const WriteRest& writeRest) {
        // The end always comes first: {"b":[end,fromControl,toControl]}.
        Begun(writer_.StartObject());
        Begun(writer_.StartArray(kind));
        WriteVertexAt(end_);
        writeRest();
        writer_.EndArray();
        writer_.EndObject();
    }
    // The empty mask keeps z and m out, whatever the vertices carry.
    void WritePosition(const WKSPoint& position) { WriteVertex(writer_, settings_, position, 0, 0, 0); }

    void Write(const LineCore&) { WriteVertexAt(end_); }

    void Write(const BezierCore& curve) {
        WriteCurve("b", [&] {
            WritePosition(curve.fromControl);
            WritePosition(curve.toControl);
        });
    }

    // Where both ends are one or near each other, a point on the way does not tell the circle, or only up to rounding.
    void Write(const CircularArcCore& arc) {
        if (arc.form != CircularArcCore::Form::Arc) return WriteVertexAt(end_);
        // With a radius of 10, a major arc whose ends are 6 apart still gets a point on the way;
        // with ends 4 apart it is told by its center.
        if (arc.IsMinor() || Distance(arc.from, arc.to) > arc.radius / 2) {
            return WriteCurve("c", [&] { WritePosition(arc.InteriorPoint()); });
        }
        WriteCurve("a", [&] {
            WritePosition(arc.center);
            WriteWay(arc);
        });
    }

    void Write(const EllipticArcCore& arc) {
        if (arc.IsEmpty() || arc.IsLine() || arc.IsPoint()) return WriteVertexAt(end_);
        WriteCurve("a", [&] {
            WritePosition(arc.ellipse.center);
            WriteWay(arc);
            writer_.WriteDoubleValue(arc.ellipse.rotation);
            writer_.WriteDoubleValue(arc.ellipse.semiMajor);
            writer_.WriteDoubleValue(arc.ellipse.ratio);
        });
    }
    template <class Arc>
    void WriteWay(const Arc& arc) {
        writer_.WriteBooleanValue(arc.IsMinor());
        // The second flag says clockwise, hence the negation.
        writer_.WriteBooleanValue(!arc.IsCounterClockwise());
    }

    JsonWriter& writer_;
    const PolycurveView& view_;
    const uint32_t attributes_;
    const JsonSettings& settings_;
    size_t end_ = 0;  // the vertex at the end of the segment being written
};

}  // namespace

void WriteParts(JsonWriter& writer, const PolycurveView& view, uint32_t attributes, const JsonSettings& settings) {
    const bool withCurves = settings.withCurves && view.HasCurves();
    // Thrown before the array is begun, so no half-written member is left. Steps are let through,
    // as they can replace a curve by its chord.
    if (view.HasCurves() && !withCurves && !settings.encodesSteps) {
        throw FailedCall{PostError(kJsonConverter, IJSONSerializer::Id, kCurvesRefused)};
    }
    // A geometry without curves keeps the plain name even where the settings allow curves.
    Begun(writer.StartArray(view.areas ? withCurves ? "curveRings" : "rings" : withCurves ? "curvePaths" : "paths"));
    if (settings.encodesSteps) {
        WritePartsAsSteps(writer, view, attributes, settings, withCurves);
    } else {
        PartWriter content(writer, view, attributes, settings);
        for (size_t part = 0; part < view.PartCount(); ++part) {
            // Parts without segments are left out, so places in the array need not match part
            // numbers.
            if (view.SegmentCountOfPart(part) == 0) continue;
            Begun(writer.StartArray());
            if (withCurves) content.WriteSegments(part);
            else content.WriteLines(part);
            writer.EndArray();
        }
    }
    writer.EndArray();
}

}  // namespace ZEPH
