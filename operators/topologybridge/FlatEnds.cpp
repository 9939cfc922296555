#include "operators/topologybridge/FlatEnds.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "math/base/Envelopes.h"
#include "math/polycurves/LooseSegments.h"
#include "operators/topologybridge/TopologyJob.h"

namespace ZEPH::operators {

using End = topology::BufferStyle::End;

namespace {

// Neighbouring segments that are buffered alike.
struct Stretch {
    enum class Kind {
        Far,   // from both ends of the line, so that it may have round ends itself
        Near,  // to one of them
        Arc,   // a narrow one near an end
    };
    Kind kind;
    size_t first, last;  // vertices
};

class Pieces {
public:
    Pieces(double distance, double tolerance) : distance_(distance), tolerance_(tolerance) {}

    void AddLine(const PolycurveView& lines, size_t firstVertex, size_t lastVertex, End ends) {
        Add(RunOf(lines, firstVertex, lastVertex + 1), ends);
    }

    // What lies beside an arc. A corner is one of radius 0.
    void AddArc(WKSPoint centre, double radius, double fromAngle, double sweep) {
        AddSector(centre, std::max(radius - distance_, 0.0), radius + distance_, fromAngle, sweep);
        if (distance_ > radius) AddSector(centre, 0, distance_ - radius, fromAngle + std::numbers::pi, sweep);
    }

    LinePieces Take() { return std::move(pieces_); }

private:
    void Add(PolycurveData&& shape, End ends) {
        pieces_.shapes.push_back(std::move(shape));
        pieces_.ends.push_back(ends);
    }

    void AddSector(WKSPoint centre, double innerRadius, double outerRadius, double fromAngle, double sweep) {
        if (std::fabs(sweep) * outerRadius <= tolerance_) return;
        if (std::fabs(sweep) > std::numbers::pi) {  // its sides might meet
            AddSector(centre, innerRadius, outerRadius, fromAngle, sweep / 2);
            AddSector(centre, innerRadius, outerRadius, fromAngle + sweep / 2, sweep / 2);
            return;
        }
        if (sweep > 0) fromAngle += sweep;  // rings run clockwise
        sweep = -std::fabs(sweep);
        const CircularArcCore outer = ArcOfAngles(centre, outerRadius, fromAngle, sweep);
        PolycurveData sector{.areas = true};
        sector.StartPart();
        sector.Add(outer.from);
        sector.AddCurve(outer);
        if (innerRadius > tolerance_) {
            const CircularArcCore inner = ArcOfAngles(centre, innerRadius, fromAngle + sweep, -sweep);
            sector.Add(inner.from);
            sector.AddCurve(inner);
        } else {
            sector.Add(centre);
        }
        sector.ClosePart();
        Add(std::move(sector), End::Flat);
    }

    double distance_, tolerance_;
    LinePieces pieces_;
};

std::vector<Stretch> StretchesOf(const PolycurveView& lines, size_t part, double distance, double tolerance) {
    const WKSPoint &start = lines.Part(part).front(), &end = lines.Part(part).back();
    const bool isClosed = tolerance >= Distance(start, end);
    std::vector<Stretch> stretches;
    for (const PolySegment& segment : Segments(lines, part, part + 1)) {
        const AnySegment core = CoreOf(segment, {});
        const WKSEnvelope extent = std::visit([](const auto& some) { return some.Envelope(); }, core);
        const auto isNear = [around = Expanded(extent, 2 * distance)](WKSPoint p) { return Contains(around, p); };
        const auto* const arc = std::get_if<CircularArcCore>(&core);
        const bool isNarrow =
            arc && arc->form == CircularArcCore::Form::Arc && arc->radius <= kWiderThanBuffer * distance;
        const bool isFar = isClosed || !(isNear(start) || isNear(end));
        const Stretch::Kind kind = isFar ? Stretch::Kind::Far : isNarrow ? Stretch::Kind::Arc : Stretch::Kind::Near;
        // Back at its start, a stretch would be a closed line, which has no flat ends.
        const bool goesOn = kind != Stretch::Kind::Arc && !stretches.empty() && stretches.back().kind == kind &&
                            Distance(lines.points[stretches.back().first], segment.to) > tolerance;
        if (!goesOn) stretches.push_back({kind, segment.vertex, 0});
        stretches.back().last = segment.vertex + 1;
    }
    return stretches;
}

}  // namespace

LinePieces PiecesBesideNarrowArcs(const PolycurveView& given, double distance, double tolerance) {
    using enum Stretch::Kind;
    // Points of a line within the tolerance of each other are one, as for all buffers.
    PolycurveView plane = given;
    plane.zs = plane.ms = {};
    const PolycurveData kept = WithoutShortSegments(plane, {.xy = tolerance, .xyInForce = true});
    const PolycurveView lines = kept.View();
    Pieces pieces(distance, tolerance);
    bool haveArcs = false;
    for (size_t part = 0; part < lines.PartCount(); ++part) {
        const std::vector<Stretch> stretches = StretchesOf(lines, part, distance, tolerance);
        if (std::ranges::find(stretches, Arc, &Stretch::kind) == stretches.end()) {
            pieces.AddLine(lines, lines.PartStart(part), lines.PartEnd(part) - 1, End::Flat);
            continue;
        }
        haveArcs = true;
        for (size_t i = 0; i < stretches.size(); ++i) {
            const auto& [kind, first, last] = stretches[i];
            const AnySegment segment = CoreOf(SegmentFrom(lines, first), {});
            if (kind == Arc) {
                const auto& arc = std::get<CircularArcCore>(segment);
                pieces.AddArc(arc.center, arc.radius, arc.FromAngle(), arc.sweep);
            } else {
                pieces.AddLine(lines, first, last, kind == Far ? End::Round : End::Flat);
            }
            if (i == 0 || kind == Far || stretches[i - 1].kind == Far) continue;  // round ends cover the corner
            const auto directionAt = [](const AnySegment& some, double parameter) {
                return std::visit([=](const auto& core) { return core.DirectionAt(parameter); }, some);
            };
            const WKSPoint in = directionAt(CoreOf(SegmentFrom(lines, first - 1), {}), 1),
                           out = directionAt(segment, 0);
            pieces.AddArc(lines.points[first], 0, Angle(RightNormal(in)), std::atan2(Cross(in, out), Dot(in, out)));
        }
    }
    return haveArcs ? pieces.Take() : LinePieces{};
}

}  // namespace ZEPH::operators
