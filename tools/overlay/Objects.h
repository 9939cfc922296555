// The same cases through the interfaces that callers have. Here true curves count too.

#pragma once

#include <sstream>

#include "geometry/base/GeometryObject.h"
#include "geometry/points/Multipoint.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "geometry/polycurves/editing/Densify.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "spatialref/systems/UnknownCoordinateSystem.h"
#include "tools/overlay/Likeness.h"
#include "zeph/Operators.h"

namespace ZEPH::topology::cases {

// Well-known binary with curves as objects: one geometry for each dimension that occurs.
class Objects : WkbBytes {
public:
    static constexpr double kDeviation = 0x1p-20;  // of lines that stand for curves

    // Coordinates are brought below 1, for a reference whose grid and tolerance suit them.
    Objects(std::string_view hex, int exponent) : WkbBytes(hex), exponent_(exponent) {
        // FigureOf takes from this flag whether a path is an area or a line, so it is set before
        // anything is read.
        lines_.areas = false;
        areas_.areas = true;
        if (!hex.empty()) ReadGeometry(0);
    }

    // The only one. Nothing for an empty geometry, and for a mixture.
    ComPtr<IGeometry> Single(ISpatialReference* reference) const {
        // Three truth values are added up: 0 means empty, 2 or 3 a mixture, and exactly one filled
        // store gives a geometry.
        if (!points_.empty() + !lines_.IsEmpty() + !areas_.IsEmpty() != 1) return nullptr;
        if (!points_.empty()) {
            const auto points = Create<Multipoint>();
            points->Points().Assign(VertexArrays(std::vector(points_)));
            Check(points->PutSpatialReference(reference));
            return ComPtr<IGeometry>(points->This());
        }
        const PolycurveData& data = lines_.IsEmpty() ? areas_ : lines_;
        // A coordinate that is not finite gives null, which leaves the case unanswered. A failing
        // Simplify throws instead.
        if (!std::ranges::all_of(data.points, [](const WKSPoint& p) { return IsFinite(p); })) return nullptr;
        const auto polycurve = NewPolycurve(data, reference);
        if (const HRESULT result = polycurve->Simplify(); Failed(result)) throw std::runtime_error("cannot simplify");
        // Simplifying may leave nothing of a degenerate path, and that counts as empty too.
        return polycurve->View().IsEmpty() ? nullptr : ComPtr<IGeometry>(polycurve->This());
    }

    // Only the stored points count here, so the bulge of an arc may reach beyond this envelope.
    WKSEnvelope Extent() const {
        const WKSEnvelope own[] = {EnvelopeOf(points_), EnvelopeOf(lines_.points), EnvelopeOf(areas_.points)};
        return ZEPH::Union(own[0], ZEPH::Union(own[1], own[2]));
    }
    bool HasCurves() const { return !lines_.curves.empty() || !areas_.curves.empty(); }
    Figure Members(Kind kind) const {
        if (kind == Kind::Lines) return FigureOf(lines_.View());
        // Holes are told by their place in the input, not by their direction: the first ring of a
        // polygon is its shell.
        if (kind == Kind::Area) return FigureOf(areas_.View(), [&](size_t part, auto) { return isHole_[part]; });
        Figure figure;
        for (const WKSPoint& p : points_) figure.push_back({kind, {{p}}});
        return figure;
    }

    // The library's holes run counter-clockwise. Tables may turn theirs either way.
    static Figure FigureOf(const PolycurveView& view) {
        return FigureOf(view, [&](size_t, std::span<const WKSPoint> ring) { return view.areas && RingArea(ring) < 0; });
    }
    static Figure FigureOf(IGeometry& geometry) {
        if (IsEmptyGeometry(geometry)) return {};
        if (const auto points = Own<Multipoint>(&geometry)) {
            Figure figure;
            for (const WKSPoint& p : points->Points().Vertices().positions) figure.push_back({Kind::Points, {{p}}});
            return figure;
        }
        return FigureOf(ViewOf(geometry));
    }

private:
    template <class IsHole>
    static Figure FigureOf(const PolycurveView& view, IsHole isHole) {
        Figure figure;
        // Expected and actual figures both pass through here, so curves on either side are off by
        // up to kDeviation. Compare allows for that.
        const PolycurveData lines = CurvesAsLines(view, {.maxDeviation = kDeviation}, {});
        const PolycurveView all = lines.View();
        for (size_t part = 0; part < all.PartCount(); ++part) {
            const std::span<const WKSPoint> path = all.Part(part);
            // An empty part is skipped but still counted, so that the part number goes on matching
            // the index into isHole_.
            if (path.empty()) continue;
            // A hole joins the member before it, so its shell has to come first: shell, hole,
            // shell gives two members, the first with two paths.
            if (!figure.empty() && isHole(part, path)) figure.back().paths.emplace_back(path.begin(), path.end());
            else figure.push_back({view.areas ? Kind::Area : Kind::Lines, {{path.begin(), path.end()}}});
        }
        return figure;
    }

    // Short of underflow, scaling by a power of two loses no digits: with exponent_ 7, 100 becomes
    // 0.78125.
    WKSPoint ReadScaled() {
        const WKSPoint p = ReadPoint();
        return {std::ldexp(p.x, -exponent_), std::ldexp(p.y, -exponent_)};
    }

    // On from the last vertex, unless the path only begins.
    void ReadStretch(PolycurveData& path, bool arcs, bool begins) {
        // With arcs, odd points are middles and even ones ends: five points give the arcs 0-1-2
        // and 2-3-4.
        const uint32_t count = ReadWord();
        WKSPoint middle{};
        for (uint32_t i = 0; i < count; ++i) {
            const WKSPoint p = ReadScaled();
            // A later stretch of a compound path repeats the point where the one before ended. It
            // must be read to keep the place in the bytes, but adding it would double the vertex.
            if (i == 0 && !begins) continue;
            if (i == 0 || !arcs) path.Add(p);
            else if (i % 2) middle = p;
            else path.AddCurve(ArcOn(path.points.back(), middle, p));
        }
    }
    // An arc that ends where it begins is a full circle, with the middle on the far side.
    static CircularArcCore ArcOn(const WKSPoint& from, const WKSPoint& middle, const WKSPoint& to) {
        // From (0, 0) over (2, 0) back to (0, 0), the centre is (1, 0). Such points fix no single
        // circle by themselves, so ArcThrough is not asked.
        return from == to ? FullCircle(Midpoint(from, middle), from, false) : ArcThrough(from, middle, to, {});
    }

    void ReadPath(PolycurveData& path, Type type) {
        // The part starts even if no point follows, so that areas_ keeps one part for each flag in
        // isHole_.
        path.StartPart();
        if (type != kCompound) return ReadStretch(path, type == kArcs, true);
        const uint32_t count = ReadWord();
        // Each stretch has a header of its own, and only the first one begins the path.
        for (uint32_t i = 0; i < count; ++i) ReadStretch(path, ReadHeader() == kArcs, i == 0);
    }

    void ReadGeometry(int depth) {
        // Each level of nesting is one more call, so the limit bounds the use of the stack.
        if (depth > kDeepest) throw std::runtime_error("collections nested too deeply");
        const Type type = ReadHeader();
        switch (type) {
            case kPoint:
                if (const WKSPoint p = ReadScaled(); !IsEmpty(p)) points_.push_back(p);
                return;
            case kLine:
            case kArcs:
            case kCompound: return ReadPath(lines_, type);
            case kPolygon:
            case kCurvePolygon:
                for (uint32_t rings = ReadWord(), ring = 0; ring < rings; ++ring) {
                    isHole_.push_back(ring > 0);
                    // Rings of a plain polygon have no header; those of a curve polygon bring
                    // their own and may be lines, arcs or compound.
                    ReadPath(areas_, type == kPolygon ? kLine : ReadHeader());
                }
                return;
            default: break;
        }
        // What remains up to kSurfaces is a count followed by whole geometries with headers, so
        // one recursion serves them all and fills the same stores.
        if (type > kSurfaces) throw CurvedKind{};
        for (uint32_t parts = ReadWord(); parts > 0; --parts) ReadGeometry(depth + 1);
    }

    const int exponent_;
    std::vector<WKSPoint> points_;
    PolycurveData lines_, areas_;
    std::vector<bool> isHole_;  // of the rings of areas_
};

// Nothing is answered for what the interfaces do not know, or have another meaning for: mixed collections above all.
class ObjectCase {
public:
    ObjectCase(const std::string& operation, std::string_view a, std::string_view b, const std::string& expected,
               double tolerance, bool isOnGrid = false)
        : expected_(expected), exponent_(ExponentOf(a, b)), tolerance_(std::ldexp(tolerance, -exponent_)) {
        std::istringstream words(operation);
        // The operation is a name and up to two numbers. Numbers left out stay 0.
        words >> name_ >> argument_ >> quarterLines_;
        const Objects first(a, exponent_), second(b, exponent_);
        // Lines stand for curves to half of it, so a finer one would take millions.
        const double reach = first.HasCurves() || second.HasCurves() ? 0x1p-26 : kReach;
        Precision precision;
        // Scaled vertices lie between -1 and 1, so an origin of -8 leaves room for buffers that
        // grow beyond them. This class has a Check of its own, hence the full name.
        ZEPH::Check(precision.grid.PutXY(-8, -8, 0x1p48));
        precision.Tolerance(Ordinate::XY) = isOnGrid ? 0.71 * tolerance_ : reach;
        reference_ = Query<ISpatialReference>(Create<UnknownCoordinateSystem>(precision));
        a_ = first.Single(reference_.Get());
        b_ = second.Single(reference_.Get());
    }

    // Nothing means that the case was not asked, an empty text that the result agrees, and any
    // other text tells what came out instead.
    std::optional<std::string> Check() const {
        if (!a_) return std::nullopt;
        const auto topology = Query<ITopologicalOperator>(a_);
        ComPtr<IGeometry> result;
        if (name_ == "buffer") {
            const double distance = std::ldexp(argument_, -exponent_);
            // Points and lines have no inside to shrink, so only areas take a distance of 0 or
            // less.
            if (distance <= 0 && KindOf(*a_) != Kind::Area) return std::nullopt;
            const double quarter = quarterLines_ > 0 ? quarterLines_ : 8;
            ZEPH::Check(topology->Buffer(distance, result.Receive()));
            // Each line of a round corner spans a quarter circle divided by quarter, and its
            // middle lies this far inside the true arc. With 8 lines that is about 0.0048 of the
            // distance.
            return Compare(*result, std::fabs(distance) * (1 - std::cos(std::numbers::pi / 4 / quarter)));
        }
        if (!b_) return std::nullopt;
        if (const std::optional<bool> answer = Relation()) {
            const double gap = DistanceOf(Objects::FigureOf(*a_), Objects::FigureOf(*b_));
            // Figures this close, below 2^-44, may count as touching under the tolerance, so the
            // exact answer of a table is no measure for them. A gap of 0 is still compared.
            if (gap > 0 && gap < 4 * kReach) return std::nullopt;
            const char* const text = *answer ? "true" : "false";
            return text == expected_ ? "" : std::string(text) + " from the interfaces";
        }
        const bool areAlike = KindOf(*a_) == KindOf(*b_);
        if (name_ == "intersection") {
            ZEPH::Check(topology->Intersect(b_.Get(), GeometryDimension::Unknown, result.Receive()));
        } else if (name_ == "difference" && KindOf(*a_) <= KindOf(*b_)) {
            // Kinds rise from points over lines to areas: a line minus an area is asked, an area
            // minus a line is not.
            ZEPH::Check(topology->Difference(b_.Get(), result.Receive()));
        } else if (name_ == "symdifference" && areAlike) {
            ZEPH::Check(topology->SymmetricDifference(b_.Get(), result.Receive()));
        } else if (name_.starts_with("union") && areAlike) {
            // This also serves union-area and union-length, whose results are measured below.
            ZEPH::Check(topology->Union(b_.Get(), result.Receive()));
        } else {
            return std::nullopt;
        }
        if (name_ == "union-area" && KindOf(*a_) == Kind::Area) return CompareNumber(Area(ViewOf(*result)), 2);
        if (name_ == "union-length" && KindOf(*a_) != Kind::Points) return CompareNumber(Length(ViewOf(*result)), 1);
        // A measure that does not fit the kind, such as union-length for points, ends without an
        // answer.
        return name_.starts_with("union-") ? std::nullopt : std::optional(Compare(*result, 0));
    }

private:
    static constexpr double kReach = 0x1p-46;  // points nearer to each other are one

    // Reads both operands unscaled and finds the power of two above their farthest coordinate: 100
    // is 0.78125 * 2^7, which gives 7. If that coordinate is not finite, the exponent stays 0 and
    // nothing is scaled.
    static int ExponentOf(std::string_view a, std::string_view b) {
        const WKSEnvelope e = ZEPH::Union(Objects(a, 0).Extent(), Objects(b, 0).Extent());
        int exponent = 0;
        const double farthest = std::max({-e.xMin, -e.yMin, e.xMax, e.yMax});
        if (std::isfinite(farthest)) std::frexp(farthest, &exponent);
        return exponent;
    }
    static Kind KindOf(IGeometry& geometry) {
        GeometryDimension dimension = GeometryDimension::Unknown;
        ZEPH::Check(geometry.Dimension(&dimension));
        return dimension == GeometryDimension::Points   ? Kind::Points
               : dimension == GeometryDimension::Curves ? Kind::Lines
                                                        : Kind::Area;
    }

    // Gives nothing for a name that is no relation, and Check then goes on to the overlay
    // operations.
    std::optional<bool> Relation() const {
        using Ask = HRESULT (IRelationalOperator::*)(IGeometry*, VARIANT_BOOL*);
        static const std::map<std::string_view, Ask> kQuestions{
            {"equals", &IRelationalOperator::Equals},     {"touches", &IRelationalOperator::Touches},
            {"contains", &IRelationalOperator::Contains}, {"within", &IRelationalOperator::Within},
            {"disjoint", &IRelationalOperator::Disjoint}, {"intersects", &IRelationalOperator::Disjoint},
            {"crosses", &IRelationalOperator::Crosses},   {"overlaps", &IRelationalOperator::Overlaps}};
        const auto question = kQuestions.find(name_);
        if (question == kQuestions.end()) return std::nullopt;
        VARIANT_BOOL answer = VARIANT_FALSE;
        ZEPH::Check((Query<IRelationalOperator>(a_).Get()->*question->second)(b_.Get(), &answer));
        // The question for "intersects" is Disjoint, so its answer is turned round here; the other
        // answers pass unchanged.
        return (answer != VARIANT_FALSE) != (name_ == "intersects");
    }

    // What lies in the result's own dimension: the interfaces answer in one alone.
    std::string Compare(IGeometry& result, double leastTolerance) const {
        // The expected text is read with the same exponent as the operands, so both figures are in
        // scaled coordinates.
        const Figure expected = Objects(expected_, exponent_).Members(KindOf(result)),
                     figure = Objects::FigureOf(result);
        // Both figures may be off by kDeviation where lines stand for curves, so less than twice
        // that would reject equal shapes.
        const double allowed = std::max({tolerance_, leastTolerance, 2 * Objects::kDeviation});
        if (AreAlike(figure, expected, allowed)) return {};
        return "area " + std::to_string(std::ldexp(AreaOf(figure), 2 * exponent_)) + " from the interfaces, not " +
               std::to_string(std::ldexp(AreaOf(expected), 2 * exponent_));
    }
    std::string CompareNumber(double scaled, int dimension) const {
        // A length shrinks with the scale and an area with its square: with exponent_ 7, an area
        // of 8192 becomes 0.5.
        const double expected = std::ldexp(std::stod(expected_), -dimension * exponent_);
        // tolerance_ is already scaled once, so an area needs one more factor and a length none.
        const double allowed = std::max(std::ldexp(tolerance_, (1 - dimension) * exponent_), 0x1p-36);
        return std::fabs(scaled - expected) <= allowed
                   ? ""
                   : std::to_string(std::ldexp(scaled, dimension * exponent_)) + " from the interfaces";
    }

    const std::string expected_;
    // Must stay declared before tolerance_, whose initializer uses it.
    const int exponent_;
    const double tolerance_;
    std::string name_;
    double argument_ = 0, quarterLines_ = 0;
    ComPtr<ISpatialReference> reference_;
    ComPtr<IGeometry> a_, b_;
};

}  // namespace ZEPH::topology::cases
