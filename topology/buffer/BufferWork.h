// The making of one buffer after another, with the memory that they share.

#pragma once

#include "topology/buffer/BufferSketch.h"
#include "topology/buffer/JoinedLines.h"
#include "topology/buffer/OutlineWalk.h"
#include "topology/base/BoxTree.h"
#include "topology/base/Grid.h"
#include "topology/base/ShapePaths.h"

namespace ZEPH::topology {

class Buffers::Work {
public:
    using Side = BufferStyle::Side;

    static std::unique_ptr<Work> Take(const Frame&, const BufferStyle&, std::span<const Circle> arcs);
    static void GiveBack(std::unique_ptr<Work>) noexcept;
    static void StartBatch() { ++Spare().batches; }
    static void EndBatch() noexcept;

    bool IsOneSided(const Feature& feature) const { return feature.kind == Kind::Lines && style_.side != Side::Both; }

    // A buffer that is united with others needs lines beside its arcs.
    void ChooseArcs(bool isAlone) { wantsLines_ = !isAlone || !style_.arcs; }
    BufferShape Make(const Feature& feature, double distance, const Progress& progress) {
        return *Make(feature, distance, progress, true);
    }
    // Nothing where it takes an arrangement, and that may not be.
    std::optional<BufferShape> Make(const Feature&, double distance, const Progress&, bool mayArrange);

private:
    // A line to be drawn. Where it follows an arc of the source, `arcs` has the number of the arc's circle at each point
    // that it comes to; without any it is empty.
    struct SourceLine {
        std::span<WKSPoint> points;
        std::span<const int32_t> arcs = {};

        SourceLine Part(size_t first, size_t count) const {
            return {points.subspan(first, count), arcs.empty() ? arcs : arcs.subspan(first, count)};
        }
    };
    struct LineStore {
        std::vector<WKSPoint> points;
        std::vector<int32_t> arcs;

        operator SourceLine() { return {points, arcs}; }
    };
    struct Outline {
        Shape shape;
        bool isTraced;  // by a walk, so that its arcs end where the curves themselves cross
    };
    struct OffsetArc {
        Circle circle;
        double turn;  // 1 where it runs counterclockwise, else -1
    };

    // Whether lines stand for a true arc.
    bool IsArc(const CurveRun& run) const { return !sourceCircles_.empty() && sourceCircles_[run.curve].radius > 0; }

    // BufferDrawing.cpp
    template <class AreOne>
    void TakeLine(const Path&, AreOne&&);
    void SetLine(const Path&);
    bool IsBetterHalved(std::span<const WKSPoint> line) const;
    WKSPoint Moved(WKSPoint, double distance);
    double Varied(double distance);
    void Perturb(std::span<WKSPoint>);
    void SetBack(const SourceLine&);
    SourceLine WayBack(const SourceLine&);
    void DrawBothSides(const SourceLine&, BufferStyle::End);
    void DrawRoundLine(const SourceLine&);
    void DrawRoundRing(const SourceLine&, bool isWhole = false);
    void SketchBothSides(std::span<WKSPoint>, BufferSketch::Cuts = {});
    void SketchEnds();
    void SketchOneSide(std::span<const WKSPoint> line, bool areGroups);
    void RollAlong(const SourceLine&, BufferStyle::End, bool isWhole = false);
    void FillGaps(const SourceLine&, std::span<const Stop> side);
    void DrawClosedLine();
    void DrawFlatLine();
    void DrawLine(const Path&);
    bool TakeAsPlain(const Feature& area, const Progress&);
    Feature Tidy(const Feature& area, bool growing, const Progress&);
    void DrawArea(const Feature&, bool shrinks);
    void Draw(const Feature&, bool shrinks);

    // BufferOneSide.cpp
    void SketchOneSide();
    bool MeetsItself(LineStore&);
    void DrawOneSide();

    // BufferArcs.cpp
    Wheel RoundWheel(const SourceLine&);
    void FollowArcs(std::span<Stop>, const SourceLine&, bool isClosed);
    void ShortenLinesAtEnds();
    void DivideArcs();
    std::optional<Direction> PointInLine(std::span<const Stop> cycle, size_t) const;
    std::optional<Direction> CrossingAt(std::span<const Stop> cycle, size_t) const;
    std::optional<Direction> PointBetween(std::span<const Stop> cycle, size_t i) const {
        const std::optional<Direction> inLine = PointInLine(cycle, i);
        return inLine ? inLine : CrossingAt(cycle, i);
    }
    void DrawOffsetArc(std::span<const Stop> cycle, size_t first, size_t last);
    void DrawArcEnd(std::span<const Stop> cycle, size_t);
    void DrawStops(std::span<const Stop> cycle);
    void DrawAlong(const SourceLine&);

    struct SpareWork {
        std::unique_ptr<Work> work;
        int batches = 0;
    };
    static SpareWork& Spare();  // of the thread
    bool IsSmall() const;

    // Buffer.cpp
    Feature JoinLines(const Feature&);
    bool FitsGrid(const Feature&, double distance) const;
    void SetRadius(double radius);
    void RefineSteps();
    void Begin(const Path* divider, const Progress&);
    Arrangement& Load(const Path* divider, const Progress&);
    Shape FillShrunk(const Progress&);
    Shape FillAndComplete(const Path* divider, bool shrinks, const Progress&);
    Shape AddMiddles(const Shape& ends, const Progress&);
    Shape AsLines(const Shape& outline) const;
    bool ReachesAsFarAsCurve(const Shape& outline) const;
    Shape Clean(const Shape& outline, const Progress&);
    std::optional<Outline> DrawAndFill(const Feature&, const Path* divider, bool shrinks, const Progress&,
                                       bool mayArrange);
    Outline BandBetween(Outline buffer, const Feature& area, bool shrinks, const Progress&);

    double Tolerance() const { return Grid(frame_).Tolerance() / frame_.units; }
    double Clearance() const { return Grid(frame_).Clearance() / frame_.units; }
    PlanePen Pen() { return {penStyle_, radius_, isSketched_ ? steps_ : wholeArcs_, {radius_}, curves_}; }

    static constexpr double kShortestArc = 8;  // tolerances
    static constexpr double kGap = 3;          // tolerances between a whole inner corner and what is drawn there

    Frame frame_{};
    BufferStyle style_, penStyle_;  // an outline is traced along whole arcs, whether or not the result is to have them
    std::span<const Circle> sourceCircles_;  // by number of curve
    double radius_ = 0, deviation_ = 0, fineness_ = 0;
    ArcSteps steps_, wholeArcs_;

    Arrangement arrangement_{frame_};
    size_t mostPoints_ = 0;  // that were ever drawn
    Path ring_;              // of a simple area, without its attributes
    Shape tidy_;
    std::optional<ShapePaths> tidyPaths_;
    Shape spikes_;                 // of an area, or of what is around it: what has no width
    std::vector<WKSPoint> spots_;  // and what has no length either
    JoinedLines joined_;
    RawCurves curves_;
    OutlineWalk walk_;
    std::optional<BufferSketch> sketch_;
    double perturbation_ = 0;  // of points, in coordinate units
    uint32_t moved_ = 0;       // points
    bool wantsLines_ = false;
    bool isArranged_ = false;  // the area, before it is buffered
    bool isEntwined_ = false;  // with itself: a line buffered on one side, whose sides only an arrangement tells
    bool isTangled_ = false;   // a ring of a shrinking area: its side is drawn in pieces, as further rings of its group
    bool isSketched_ = false;  // for an arrangement, which wants lines in the place of arcs
    std::vector<Stop> stops_;
    std::vector<double> arcsOfPoints_;  // of a line, for the wheel
    std::vector<OffsetArc> offsetArcs_;
    std::vector<Box> boxes_;  // of the lines of one that is buffered on one side
    BoxTree tree_;
    LineStore line_, back_;                       // the one being drawn, and its way back
    std::vector<std::vector<WKSPoint>> middles_;  // of lines with flat ends; drawn when these are complete
};

}  // namespace ZEPH::topology
