// The making of one buffer after another, with the memory that they share.

#pragma once

#include "topology/buffer/BufferSketch.h"
#include "topology/buffer/OutlineWalk.h"
#include "topology/base/Grid.h"
#include "topology/base/ShapePaths.h"

namespace ZEPH::topology {

class Buffers::Work {
public:
    using Side = BufferStyle::Side;

    static std::unique_ptr<Work> Take(const Frame&, const BufferStyle&);
    static void GiveBack(std::unique_ptr<Work>) noexcept;
    static void StartBatch() { ++Spare().batches; }
    static void EndBatch() noexcept;

    bool IsOneSided(const Feature& feature) const { return feature.kind == Kind::Lines && style_.side != Side::Both; }

    BufferShape Make(const Feature&, double distance, const Progress&);

private:
    // BufferDrawing.cpp
    void SetLine(std::span<const WKSPoint>);
    bool IsBetterHalved(std::span<const WKSPoint> line) const;
    void Perturb(std::span<WKSPoint>);
    std::span<WKSPoint> WayBack(std::span<const WKSPoint> line);
    void DrawRoundLine(std::span<WKSPoint>);
    void DrawRoundRing();
    void SketchOneSide();
    void SketchBothSides(std::span<WKSPoint>, BufferSketch::Cuts = {});
    template <class Visit>
    void ForEachStretch(std::span<WKSPoint>, Visit&&) const;
    void SketchEnds();
    void DrawToFlatEnd(std::span<WKSPoint>);
    void DrawFlatLine();
    void DrawLine(std::span<const WKSPoint>);
    bool TakeAsPlain(const Feature& area, const Progress&);
    Feature Tidy(const Feature& area, bool growing, const Progress&);
    void DrawArea(const Feature&, bool shrinks);
    void Draw(const Feature&, bool shrinks);

    struct SpareWork {
        std::unique_ptr<Work> work;
        int batches = 0;
    };
    static SpareWork& Spare();  // of the thread
    bool IsSmall() const { return mostPoints_ <= 1 << 15; }

    // Buffer.cpp
    bool FitsGrid(const Feature&, double distance) const;
    void SetRadius(double radius);
    void Begin(const Path* divider, const Progress&);
    Arrangement& Load(const Path* divider, const Progress&);
    Shape FillShrunk(const Progress&);
    Shape FillAndComplete(const Path* divider, bool shrinks, const Progress&);
    Shape AddMiddles(const Shape& ends, const Progress&);
    Shape Clean(const Shape& outline, const Progress&);
    Shape DrawAndFill(const Feature&, const Path* divider, bool shrinks, const Progress&);
    Shape BandBetween(const Shape& buffer, const Feature& area, const Progress&) const;

    double Tolerance() const { return Grid(frame_).Tolerance() / frame_.units; }
    Wheel RoundWheel() const { return {radius_, kSlack * deviation_}; }
    PlanePen Pen() { return {penStyle_, radius_, steps_, {radius_}, curves_}; }

    static constexpr double kSlack = 0.25;  // the wheel's share of the deviation

    Frame frame_{};
    BufferStyle style_, penStyle_;  // an outline is traced along whole arcs, whether or not the result is to have them
    double radius_ = 0, deviation_ = 0;
    ArcSteps steps_;

    Arrangement arrangement_{frame_};
    size_t mostPoints_ = 0;  // that were ever drawn
    Path ring_;              // of a simple area, without its attributes
    Shape tidy_;
    std::optional<ShapePaths> tidyPaths_;
    Shape spikes_;                 // of an area that grows: what has no width
    std::vector<WKSPoint> spots_;  // and what has no length either
    RawCurves curves_;
    OutlineWalk walk_;
    std::optional<BufferSketch> sketch_;
    double perturbation_ = 0;  // of points, in coordinate units
    uint32_t perturbed_ = 0;   // points
    bool isSketched_ = false;  // lines with flat ends
    std::vector<Stop> stops_;
    std::vector<bool> isWhole_;                   // by stop
    std::vector<WKSPoint> line_, back_;           // the one being drawn, and its points in reverse
    std::vector<std::vector<WKSPoint>> middles_;  // of lines with flat ends; drawn when these are complete
};

}  // namespace ZEPH::topology
