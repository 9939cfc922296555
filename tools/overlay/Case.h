// One case of a table, and the operations that it can name.

#pragma once

#include <numbers>
#include <sstream>

#include "topology/buffer/Buffer.h"
#include "tools/overlay/Interfaces.h"
#include "tools/overlay/Likeness.h"
#include "tools/overlay/Validity.h"

namespace ZEPH::topology::cases {

// Each check answers with what came out instead of the expected, and with nothing when the case passes.
class Case {
public:
    // The first word of the operation is its name and the rest are numbers: "buffer 10 4" gives
    // name_ "buffer" and arguments_ {10, 4}. B may be empty and then reads as a figure without
    // members, while A and the expected text have to be there.
    Case(const std::string& operation, std::string_view a, std::string_view b, std::string expected, double tolerance)
        : a_(WkbReader::Read(a)), b_(WkbReader::Read(b)), expected_(std::move(expected)), tolerance_(tolerance) {
        if (a.empty() || expected_.empty()) throw std::runtime_error("without A, or without what is expected");
        if (tolerance < 0) throw std::runtime_error("a negative tolerance");
        std::istringstream words(operation);
        words >> name_;
        for (std::string word; words >> word;) arguments_.push_back(NumberOf(word));
        const WKSEnvelope e = ExtentOf(a_, b_);
        // A buffer reaches beyond its geometry, so its distance takes part in choosing the scale
        // and falls below 1 too.
        const double distance = name_ == "buffer" ? std::fabs(Argument(0)) : 0;
        const double farthest = std::max({-e.xMin, -e.yMin, e.xMax, e.yMax, distance});
        // The exponent is the one that brings the value into [0.5, 1): 1000 gives 10, and 1000 /
        // 1024 is 0.9765625. An infinite coordinate leaves it at 0, so that nothing is scaled.
        // Both figures have to wait for this line, because Scale reads exponent_.
        if (std::isfinite(farthest)) std::frexp(farthest, &exponent_);
        Scale(a_);
        Scale(b_);
    }

    static double NumberOf(const std::string& text) {
        char* end = nullptr;
        const double number = std::strtod(text.c_str(), &end);
        // Text after the number leaves end before the terminating zero. An empty text would pass
        // that test, so it is asked for separately, and "inf", "nan" and an overflowing "1e999"
        // fail as not finite.
        if (text.empty() || *end || !std::isfinite(number)) throw std::runtime_error("no number: " + text);
        return number;
    }

    std::string Check() const {
        if (name_ == "relate") return CheckMatrix();
        // Questions come before the constructions, and the expected text has to be exactly "true"
        // or "false". The interfaces are asked once the core's own answer is the expected one.
        if (const std::optional<bool> answer = Answer()) {
            const std::string text = *answer ? "true" : "false";
            if (text != expected_) return text;
            const InterfaceAnswers interfaces(a_, b_);
            const std::optional<bool> asked =
                name_ == "iswithindistance" ? interfaces.AreWithin(Scaled(Argument(0))) : interfaces.Relation(name_);
            // Where the interfaces have nothing to compare, value_or puts the core's answer in
            // their place and the case passes.
            return asked.value_or(*answer) == *answer ? "" : "another answer of the interfaces";
        }
        if (name_ == "union") return CheckOverlay(Operation::Union);
        if (name_ == "intersection") return CheckOverlay(Operation::Intersection);
        if (name_ == "difference") return CheckOverlay(Operation::Difference);
        if (name_ == "symdifference") return CheckOverlay(Operation::SymmetricDifference);
        if (name_ == "area-identities") return CheckAreas();
        if (name_ == "buffer") return CheckBuffer();
        if (name_ == "distance") {
            const std::string problem = CheckNumber(DistanceOf(a_, b_), 1);
            const std::optional<double> asked = InterfaceAnswers(a_, b_).Distance();
            return !problem.empty() || !asked ? problem : CheckNumber(*asked, 1);
        }
        // An area grows with the square of the scale, hence dimension 2 here and 1 for lengths and
        // distances.
        if (name_ == "union-area") return CheckNumber(AreaOf(Overlaid(Operation::Union, a_, b_)), 2);
        if (name_ == "union-length") return CheckNumber(LengthOf(Overlaid(Operation::Union, a_, b_)), 1);
        if (name_ == "centroid") return CheckFigure(CentroidOf(a_));
        if (name_ == "boundary") return CheckFigure(BoundaryOf(a_));
        if (name_ == "convexhull") return CheckFigure(HullOf(a_));
        if (name_ == "densify") return CheckDensified();
        if (name_ == "simplify") return CheckFigure(Generalized(a_, Scaled(Argument(0))));
        throw std::runtime_error("no known operation");
    }

private:
    // What rounding may have cost whoever computed the expected result, beside the largest coordinate.
    static constexpr double kRounding = 0x1p-40;

    // Beyond these, one line of a table could fill all memory.
    static constexpr double kMostDensePoints = 1e6, kMostQuarterLines = 1000;

    // Missing numbers come to light when an operation asks for them, so that "union" needs none
    // and "simplify" alone throws.
    double Argument(size_t i) const {
        if (i >= arguments_.size()) throw std::runtime_error("without its distance");
        return arguments_[i];
    }

    // Coordinates are brought below 1 by a power of two. That changes no digit, and the squares of huge and of tiny
    // ones remain numbers.
    double Scaled(double measure, int dimension = 1) const { return std::ldexp(measure, -exponent_ * dimension); }
    // With exponent_ 10, a scaled length of 0.5 becomes 512 and a scaled area of 0.25 becomes 0.25
    // * 2^20 = 262144.
    double Unscaled(double measure, int dimension = 1) const { return std::ldexp(measure, exponent_ * dimension); }
    void Scale(Figure& figure) const {
        ForEachPoint(figure, [&](WKSPoint& p) { p = {Scaled(p.x), Scaled(p.y)}; });
    }

    static std::string TextOf(double number) {
        char text[32];
        // std::to_chars writes the shortest digits that read back as the same double, and no
        // terminating zero, so the string is built from both ends.
        return {text, std::to_chars(text, std::end(text), number).ptr};
    }

    std::string CheckMatrix() const {
        const Matrix matrix = MatrixOf(a_, b_);
        // The expected text may be a pattern with wildcards as well as a full matrix. A mismatch
        // answers with the matrix that was found.
        if (!matrix.Matches(expected_)) return matrix.Text();
        return InterfaceAnswers(a_, b_).Matches(expected_).value_or(true) ? "" : "another matrix of the interfaces";
    }

    // Nothing for operations that are no question.
    std::optional<bool> Answer() const {
        // The names cross over: the table's "within" is the engine's In, while the engine's Within
        // is the table's "coveredby". "contains" and "covers" are the same two relations with A
        // and B exchanged.
        static const std::map<std::string_view, Relation> kRelations{
            {"intersects", Relation::Intersects}, {"disjoint", Relation::Disjoint}, {"touches", Relation::Touches},
            {"overlaps", Relation::Overlaps},     {"crosses", Relation::Crosses},   {"within", Relation::In},
            {"coveredby", Relation::Within}};
        const auto holds = [](Relation relation, const Figure& a, const Figure& b) {
            return Holds(relation, MatrixOf(a, b), HighestKindOf(a), HighestKindOf(b));
        };
        if (kRelations.contains(name_)) return holds(kRelations.at(name_), a_, b_);
        if (name_ == "contains") return holds(Relation::In, b_, a_);
        if (name_ == "covers") return holds(Relation::Within, b_, a_);
        // The four F ask that neither geometry has a point outside the other. Whether the
        // interiors meet is left open.
        if (name_ == "equals") return MatrixOf(a_, b_).Matches("**F**FFF*");  // two empty geometries are
        if (name_ == "isvalid") return IsValid(a_);
        if (name_ == "issimple") return IsSimple(a_);
        // DistanceOf gives 0 for an empty figure, which would lie within any distance, so empty
        // ones are ruled out first.
        if (name_ == "iswithindistance") return !a_.empty() && !b_.empty() && DistanceOf(a_, b_) <= Scaled(Argument(0));
        return std::nullopt;
    }

    std::string CheckNumber(double scaled, int dimension) const {
        const double number = Unscaled(scaled, dimension), expected = NumberOf(expected_);
        // The larger of the expected value and one scaled unit sets the rounding, so that an
        // expected 0 need not be met exactly. With exponent_ 10 and an expected length of 0, 1024
        // * 2^-40, about 9.3e-10, is let through.
        const double allowed = std::max(tolerance_, kRounding * std::max(std::fabs(expected), Unscaled(1, dimension)));
        // A result that is NaN fails both comparisons and is reported.
        return number == expected || std::fabs(number - expected) <= allowed ? "" : TextOf(number);
    }

    // The result comes in scaled, so the expected figure is brought to the same scale, with the
    // exponent taken from A and B. leastTolerance is a scaled length too; the larger tolerance
    // holds, and rounding is added to it.
    std::string CheckFigure(const Figure& result, double leastTolerance = 0) const {
        Figure expected = WkbReader::Read(expected_);
        Scale(expected);
        if (AreAlike(result, expected, std::max(Scaled(tolerance_), leastTolerance) + kRounding)) return {};
        const auto describe = [&](const Figure& figure) {
            return std::to_string(figure.size()) + " parts of area " + TextOf(Unscaled(AreaOf(figure), 2)) +
                   " and length " + TextOf(Unscaled(LengthOf(figure)));
        };
        return describe(result) + ", not " + describe(expected);
    }

    std::string CheckDensified() const {
        const double step = Scaled(Argument(0));
        // The length is compared before any point is made: a length of 1 with a step of 1e-7 would
        // need 1e7 points and is refused. The comparison is negated so that a length that is NaN
        // is refused too.
        if (step > 0 && !(LengthOf(a_) <= kMostDensePoints * step)) throw std::runtime_error("too many points");
        const Figure dense = Densified(a_, step);
        const auto pointsOf = [](const Figure& figure) {
            size_t points = 0;
            ForEachPoint(figure, [&](const WKSPoint&) { ++points; });
            return points;
        };
        // Points added along a straight line change neither areas nor distances, so CheckFigure
        // could not tell a wrong step. The counts are compared first, and need no scaling.
        const size_t points = pointsOf(dense), expected = pointsOf(WkbReader::Read(expected_));
        return points == expected ? CheckFigure(dense)
                                  : std::to_string(points) + " points, not " + std::to_string(expected);
    }

    static Figure Overlaid(Operation operation, const Figure& a, const Figure& b) {
        // The frame spans both operands, so that A without B and B without A are computed in the
        // same one.
        return FigureOf(Overlay(FrameFor(ExtentOf(a, b)), operation, FeatureList(a), FeatureList(b)));
    }

    // A table does not say whether its tolerance is the size of a fixed grid, so that both readings count. On
    // a grid, corners move to its points, and a line is drawn through every such point whose cell it passes.
    std::string CheckOverlay(Operation operation) const {
        const std::string problem = CheckFigure(Overlaid(operation, a_, b_));
        const double cell = Scaled(tolerance_);
        // The second reading is tried when the first has failed and the cell is larger than
        // rounding. A tolerance of 0 stops here, before snap would divide by it.
        if (problem.empty() || !(cell > kRounding)) return problem;
        Figure a = a_, b = b_;
        const auto snap = [&](WKSPoint& p) {
            // Rounds to the nearest multiple of the cell, halves upwards: with a cell of 0.25, 0.4
            // becomes floor(1.6 + 0.5) * 0.25 = 0.5.
            p = {std::floor(p.x / cell + 0.5) * cell, std::floor(p.y / cell + 0.5) * cell};
        };
        ForEachPoint(a, snap);
        ForEachPoint(b, snap);
        Frame frame = FrameFor(ExtentOf(a, b));
        frame.tolerance = cell * 0.71;  // half its diagonal
        // When the grid does not explain the difference either, the problem of the first reading
        // is the one reported.
        return CheckFigure(FigureOf(Overlay(frame, operation, FeatureList(a), FeatureList(b)))).empty() ? "" : problem;
    }

    std::string CheckAreas() const {
        if (expected_ != "relative" && expected_ != "absolute") throw std::runtime_error("not absolute or relative");
        using enum Operation;
        const auto area = [](Operation operation, const Figure& a, const Figure& b) {
            return AreaOf(Overlaid(operation, a, b));
        };
        // Parts that overlap count once.
        const auto ownArea = [&](const Figure& f) {
            // A single valid polygon is measured without the overlay. Anything else is united with
            // nothing first: two equal squares of area 1 then count as 1, not 2.
            return f.size() == 1 && IsValid(f) ? AreaOf(f) : area(Union, f, {});
        };
        const double a = ownArea(a_), b = ownArea(b_), both = area(Intersection, a_, b_);
        const double onlyA = area(Difference, a_, b_), onlyB = area(Difference, b_, a_);
        // Each entry is 0 for exact results. If A and B have area 4 each and share 1, then 3 is
        // left of either, the union is 7 = 1 + 3 + 3, and the symmetric difference is 6 = 3 + 3.
        const double errors[] = {a - both - onlyA, b - both - onlyB, area(Union, a_, b_) - both - onlyA - onlyB,
                                 area(SymmetricDifference, a_, b_) - onlyA - onlyB};
        // A relative tolerance is a ratio and holds at any scale, while an absolute one is an area
        // in the table's units.
        const double allowed = expected_ == "relative" ? tolerance_ * (a + b) : Scaled(tolerance_, 2);
        // A new corner has to be a pair of doubles, which moves its lines by some last places.
        const double unavoidable = FrameFor(ExtentOf(a_, b_)).tolerance * (LengthOf(a_) + LengthOf(b_));
        for (double error : errors) {
            // Negated, so that an error that is NaN is reported as well.
            if (!(std::fabs(error) <= std::max(allowed, unavoidable))) return "off by " + TextOf(Unscaled(error, 2));
        }
        return {};
    }

    // The second argument is the number of lines in a quarter circle. Where their corners lie is left open, so that
    // two outlines may differ by the height of such a line's arc.
    std::string CheckBuffer() const {
        const double distance = Scaled(Argument(0)), radius = std::fabs(distance);
        // Without a second argument there are 8 lines, and values below 1 are raised to 1.
        const double quarterLines = arguments_.size() > 1 ? std::max(Argument(1), 1.0) : 8;
        if (quarterLines > kMostQuarterLines) throw std::runtime_error("too many lines in a quarter circle");
        // One line spans an angle of pi / 2 / quarterLines, and its arc rises above it by radius *
        // (1 - cos(half that angle)). With 8 lines that is about 0.0048 of the radius.
        const double arcHeight = radius * (1 - std::cos(std::numbers::pi / 4 / quarterLines));
        Figure members = a_;
        // Without a positive distance, points and lines have no area to keep, so polygons alone go
        // on.
        if (distance <= 0) std::erase_if(members, [](const Member& member) { return member.kind != Kind::Area; });
        const WKSEnvelope e = ExtentOf(members);
        // The outline can move outwards by the radius, so the frame is that much wider on every
        // side.
        const Frame frame = FrameFor({e.xMin - radius, e.yMin - radius, e.xMax + radius, e.yMax + radius});
        Figure result;
        Append(result, Kind::Area,
               Buffers(frame, {.deviation = arcHeight}).Unite(FeatureList(members), {&distance, 1}).shape);
        return CheckFigure(result, arcHeight);
    }

    std::string name_;
    std::vector<double> arguments_;
    // Both figures are scaled once the constructor is done. expected_ and tolerance_ stay in the
    // table's units and are converted where they are used.
    Figure a_, b_;
    std::string expected_;
    double tolerance_;
    int exponent_ = 0;
};

}  // namespace ZEPH::topology::cases
