#include "math/polycurves/ProjectiveImage.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "math/curves/EllipticArcFitting.h"
#include "math/lines/VertexAttributes.h"

namespace ZEPH {

namespace {

// What the mapping divides by: 0 on its horizon, and of one sign on either side.
double DepthAt(const Projective2& m, const WKSPoint& p) { return m.g * p.x + m.h * p.y + m.i; }
double DepthAlong(const Projective2& m, const WKSPoint& way) { return m.g * way.x + m.h * way.y; }

// How the image moves where the original moves by `way`, times the depth there.
WKSPoint ImageOfWay(const Projective2& m, const WKSPoint& way, const WKSPoint& image) {
    return WKSPoint{m.a * way.x + m.b * way.y, m.d * way.x + m.e * way.y} - DepthAlong(m, way) * image;
}

// The ellipse is seen as a circle of radius 1, on which u points away from the horizon: at the angle t from there, the
// depth is that of the centre times 1 + e cos t. The mapping that takes this circle to itself and its horizon to
// infinity moves t as a planet's true anomaly becomes the eccentric one. What is left is affine.
std::optional<EllipticArcCore> ImageOf(const EllipticArcCore& arc, const Projective2& m, const WKSPoint& from,
                                       const WKSPoint& to) {
    constexpr double kMostEccentric = 0.999;
    if (arc.IsEmpty() || arc.IsPoint() || arc.IsLine() || IsEmpty(from) || IsEmpty(to)) return std::nullopt;
    const WKSPoint major = arc.ellipse.semiMajor * arc.axis, minor = arc.ellipse.SemiMinor() * LeftNormal(arc.axis);
    const double depth = DepthAt(m, arc.ellipse.center);
    const WKSPoint slope = {DepthAlong(m, major) / depth, DepthAlong(m, minor) / depth};
    const double e = Length(slope);
    if (!(e <= kMostEccentric)) return std::nullopt;
    const double direction = e > 0 ? Angle(slope) : 0, cosine = std::cos(direction), sine = std::sin(direction);
    const WKSPoint u = cosine * major + sine * minor, v = cosine * minor - sine * major;

    // Counted from the image of the from point, as coordinates may be in the millions.
    const WKSPoint center = ImageOfWay(m, arc.ellipse.center - arc.from, from), alongU = ImageOfWay(m, u, from),
                   alongV = ImageOfWay(m, v, from);
    const double rest = 1 - e * e;
    const WKSPoint newU = 1 / (depth * rest) * (alongU - e * center), newV = 1 / (depth * std::sqrt(rest)) * alongV,
                   newCenter = from + 1 / (depth * rest) * (center - e * alongU);

    const double beta = e / (1 + std::sqrt(rest));
    const auto moved = [&](double angle) {
        const double t = angle - direction;
        return t - 2 * std::atan2(beta * std::sin(t), 1 + beta * std::cos(t));
    };
    const double start = moved(arc.AngleAt(0)), sweep = arc.IsFull() ? arc.sweep : moved(arc.AngleAt(1)) - start;
    EllipticArcCore image = ArcOfEllipse({{0, 0}, 1, 1, 0}, start, sweep);
    image.Map({newU.x, newU.y, newV.x, newV.y, newCenter.x, newCenter.y});
    image.PutEnds(from, to);
    return image;
}

// Writes the segments of one curve after the last vertex.
class CurveWriter {
public:
    CurveWriter(PolycurveData& data, const Projective2& mapping, const SegmentAttributeBlock& values,
                const WKSPoint& to, const Tolerances& tolerances)
        : data_(data), mapping_(mapping), values_(values), to_(to), tolerances_(tolerances) {}

    void Write(const LineCore&) { data_.Add(to_, values_.to); }
    void Write(const CircularArcCore& arc) {
        if (arc.form == CircularArcCore::Form::Arc) Write(EllipticArcOf(arc));
        else data_.AddCurve(StraightArc(data_.points.back(), to_), values_.to);
    }
    void Write(const EllipticArcCore& arc) {
        constexpr double kCircle = 1 - 1e-9;
        const auto image = ImageOf(arc, mapping_, data_.points.back(), to_);
        if (!image) return WritePieces(arc);
        if (image->ellipse.ratio < kCircle) return data_.AddCurve(*image, values_.to);
        data_.AddCurve(
            ArcAbout(image->ellipse.center, image->from, image->to, image->IsCounterClockwise(), image->IsMinor()),
            values_.to);
    }
    void Write(const BezierCore& curve) { WritePieces(curve); }

private:
    template <class Curve>
    void WritePieces(const Curve& curve) {
        constexpr int kSamples = 16;
        double least = HUGE_VAL, most = -HUGE_VAL, size = 0, rounding = 0;
        WKSPoint last = data_.points.back();
        for (int i = 0; i <= kSamples; ++i) {
            const WKSPoint p = curve.PointAt(static_cast<double>(i) / kSamples), image = mapping_.Map(p);
            const double depth = DepthAt(mapping_, p);
            least = std::min(least, depth);
            most = std::max(most, depth);
            size += Distance(last, image);
            const double terms = std::abs(mapping_.g * p.x) + std::abs(mapping_.h * p.y) + std::abs(mapping_.i);
            rounding = std::max(rounding, 1e-15 * terms / std::abs(depth) * Length(image));
            last = image;
        }
        if (!(least * most > 0) || !std::isfinite(size)) return WriteLines(curve);
        constexpr double kFine = 1e-6;
        deviation_ = std::max({tolerances_.XYInForceOr(0) / 10, kFine * size, rounding});
        WritePiece(curve, 0, 1, 0);
    }

    // Across the horizon the image runs to infinity and comes back from the other side. Lines between some of its points
    // still lead back to nearly the same curve.
    template <class Curve>
    void WriteLines(const Curve& curve) {
        constexpr int kLines = 64;
        for (int i = 1; i < kLines; ++i) {
            const double parameter = static_cast<double>(i) / kLines;
            const WKSPoint image = mapping_.Map(curve.PointAt(parameter));
            if (IsEmpty(image)) continue;
            data_.Add(image, Interpolate(values_, curve.RatioAt(parameter), data_.attributes));
        }
        data_.Add(to_, values_.to);
    }

    template <class Curve>
    void WritePiece(const Curve& curve, double start, double end, int halvings) {
        constexpr int kMostHalvings = 8;
        const WKSPoint to = end == 1 ? to_ : mapping_.Map(curve.PointAt(end));
        const BezierCore piece = BezierBeside(curve, start, end, to);
        const auto isNear = [&](double share) {
            const WKSPoint image = mapping_.Map(curve.PointAt(start + share * (end - start)));
            return deviation_ >= piece.Nearest(image, ExtendNowhere, {}).distance;
        };
        if (halvings == kMostHalvings || std::ranges::all_of(std::array{0.125, 0.25, 0.5, 0.75, 0.875}, isNear)) {
            const auto values = end == 1 ? values_.to : Interpolate(values_, curve.RatioAt(end), data_.attributes);
            return data_.AddCurve(piece, values);
        }
        const double middle = (start + end) / 2;
        WritePiece(curve, start, middle, halvings + 1);
        WritePiece(curve, middle, end, halvings + 1);
    }

    // With the true ends and tangents. How far the controls lie along these is found by Newton's method, so that the
    // image's points at a third and two thirds are met, too. The error falls with the sixth power of the length.
    template <class Curve>
    BezierCore BezierBeside(const Curve& curve, double start, double end, const WKSPoint& to) const {
        const WKSPoint from = data_.points.back();
        const auto velocity = [&](double parameter, const WKSPoint& image) {
            return (end - start) / DepthAt(mapping_, curve.PointAt(parameter)) *
                   ImageOfWay(mapping_, curve.VelocityAt(parameter), image);
        };
        const WKSPoint leaving = velocity(start, from), arriving = velocity(end, to);
        const auto with = [&](double first, double last) {
            return BezierCore{from, from + first * leaving, to - last * arriving, to};
        };
        constexpr double kThird = 1. / 3;
        double first = kThird, last = kThird;
        for (int step = 0; step < 2; ++step) {
            const BezierCore piece = with(first, last);
            double aside[2], byFirst[2], byLast[2];
            for (int i = 0; i < 2; ++i) {
                const WKSPoint image = mapping_.Map(curve.PointAt(start + (i + 1) * kThird * (end - start)));
                const NearestPosition nearest = piece.Nearest(image, ExtendNowhere, {});
                const double t = nearest.parameter;
                const WKSPoint normal = LeftNormal(piece.DirectionAt(t));
                aside[i] = Dot(normal, image - nearest.point);
                byFirst[i] = 3 * t * (1 - t) * (1 - t) * Dot(normal, leaving);
                byLast[i] = -3 * t * t * (1 - t) * Dot(normal, arriving);
            }
            const double determinant = byFirst[0] * byLast[1] - byFirst[1] * byLast[0];
            first += (aside[0] * byLast[1] - aside[1] * byLast[0]) / determinant;
            last += (byFirst[0] * aside[1] - byFirst[1] * aside[0]) / determinant;
        }
        // Where the piece is nearly straight, these say nothing.
        const auto isUsable = [](double share) { return share > kThird / 2 && share < 2 * kThird; };
        return isUsable(first) && isUsable(last) ? with(first, last) : with(kThird, kThird);
    }

    PolycurveData& data_;
    const Projective2& mapping_;
    const SegmentAttributeBlock& values_;
    const WKSPoint to_;
    const Tolerances& tolerances_;
    double deviation_ = 0;
};

}  // namespace

void AddCurveImages(PolycurveData& data, const PolycurveView& source, const Projective2& mapping,
                    const Tolerances& tolerances) {
    PolycurveData result{.attributes = data.attributes, .areas = data.areas};
    data.curves.clear();
    const PolycurveView images = data.View();
    for (size_t part = 0; part < images.PartCount(); ++part) {
        result.StartPart();
        const size_t first = images.PartStart(part);
        if (first == images.PartEnd(part)) continue;
        result.Add(images.points[first], images.AttributesAt(first));
        for (const PolySegment& segment : Segments(source, part, part + 1)) {
            const SegmentAttributeBlock values = AttributesOf(images, segment);
            CurveWriter writer(result, mapping, values, images.points[segment.vertex + 1], tolerances);
            VisitCore(segment, tolerances, [&](const auto& core) { writer.Write(core); });
        }
    }
    data = std::move(result);
}

}  // namespace ZEPH
