// The making of one buffer after another, with the memory that they share.

#pragma once

#include "topology/buffer/BufferSketch.h"
#include "topology/buffer/PlainCurve.h"
#include "topology/base/Grid.h"
#include "topology/base/ShapePaths.h"

namespace ZEPH::topology {

class Buffers::Work {
public:
    using Side = BufferStyle::Side;

    Work(const Frame& frame, const BufferStyle& style) : frame_(frame), style_(style) {}

    bool IsOneSided(const Feature& feature) const { return feature.kind == Kind::Lines && style_.side != Side::Both; }

    BufferShape Make(const Feature&, double distance, const Progress&);

private:
    // BufferDrawing.cpp
    void SetLine(std::span<const WKSPoint>);
    bool IsBetterHalved(std::span<const WKSPoint> line) const;
    void DrawRoundLine(std::span<WKSPoint>);
    void DrawRoundRing();
    void SketchOneSide();
    void SketchBothSides(std::span<WKSPoint>, BufferSketch::Cuts = {});
    void SketchEnds();
    void DrawLine(std::span<const WKSPoint>);
    Feature Tidy(const Feature& area, bool growing, const Progress&);
    void DrawArea(const Feature&, bool shrinks);
    void Draw(const Feature&, bool shrinks);

    // Buffer.cpp
    void SetRadius(double radius);
    void Begin(const Path* divider, const Progress&);
    Arrangement& Load(const Path* divider, const Progress&);
    std::optional<Shape> TakeAsDrawn(bool shrinks);
    Shape FillShrunk(const Progress&);
    Shape FillAndComplete(const Path* divider, bool shrinks, const Progress&);
    Shape AddMiddles(const Shape& ends, const Progress&);
    Shape BandBetween(const Shape& buffer, const Feature& area, const Progress&) const;

    double Tolerance() const { return Grid(frame_).Tolerance() / frame_.units; }
    Wheel RoundWheel() const { return {radius_, kSlack * deviation_}; }
    PlanePen Pen() { return {style_, radius_, steps_, {radius_}, curves_}; }

    static constexpr double kSlack = 0.25;  // the wheel's share of the deviation

    const Frame frame_;
    const BufferStyle style_;
    double radius_ = 0, deviation_ = 0;
    ArcSteps steps_;

    Arrangement arrangement_{frame_};
    Path ring_;  // of a simple area, without its attributes
    Shape tidy_;
    std::optional<ShapePaths> tidyPaths_;
    RawCurves curves_;
    PlainCurve plain_;
    std::optional<BufferSketch> sketch_;
    std::vector<Stop> stops_;
    std::vector<WKSPoint> line_;                  // the one being drawn
    std::vector<std::vector<WKSPoint>> middles_;  // of lines with flat ends; drawn when these are complete
};

}  // namespace ZEPH::topology
