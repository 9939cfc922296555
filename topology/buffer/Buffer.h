// Buffers: all that lies within a distance of points, lines and areas. Areas take negative distances too, and
// shrink.
//
// A buffer is the union of pieces: a strip along each line, a sector, mitre or bevel at each outer corner, and round ends. So
// what lies beside one line belongs to it, even beyond the flat end of another. With flat ends, and on one side alone, inner
// corners have a sector too: so a narrow bend has the buffer of an arc, however short its lines are. On one side alone, the
// pieces of a line do not count where it cuts them off from that side.
//
// Points of a line within the tolerance of each other are one. A hole of a growing area, or a shell of a shrinking one,
// vanishes with all its pieces when its envelope is narrower than twice the distance. What has no width grows round.
//
//     Buffers buffers(frame, {.deviation = 0.01});
//     BufferShape around = buffers.Make(river, 25);
//     BufferShape merged = buffers.Unite(rivers, distances);

#pragma once

#include <optional>

#include "topology/arrangement/Arrangement.h"

namespace ZEPH::topology {

struct BufferStyle {
    enum class Side : uint8_t { Both, Left, Right };  // of lines, seen along them
    enum class End : uint8_t { Round, Flat };
    enum class Join : uint8_t { Round, Mitre, Bevel };

    Side side = Side::Both;
    End ends = End::Round;
    Join joins = Join::Round;
    double mitreLimit = 5;     // distances that a mitre may reach out before it is cut off
    double deviation = 0;      // of lines from their arcs: half a tolerance at least; 0 is the distance / 1000
    bool arcs = false;         // results tell which of their lines are arcs
    bool outsideOnly = false;  // of an area, just the band that it gains or loses
};

struct Circle {
    WKSPoint centre;
    double radius;

    friend bool operator==(const Circle&, const Circle&) = default;
};

// A curve piece lies on the circle whose number it has. It runs from 0 to 1 where it turns clockwise, and
// from 1 to 0 where it turns the other way.
struct BufferShape {
    Shape shape;
    std::vector<Circle> circles;
    // Arcs end where the curves themselves cross, and their lines, of a quarter of the circle at most, only tell which way
    // they lead. Otherwise lines stood for some of them, which cross a little inside of their circles.
    bool isExact = false;
};

inline constexpr Status kNegativeDistance{-1, static_cast<int32_t>(0x8004027C)};  // for points and lines

// While one lives, its thread keeps the working memory of large buffers too, for the next ones. Small ones always share it.
class BufferBatch {
public:
    BufferBatch();
    ~BufferBatch();
    BufferBatch(const BufferBatch&) = delete;
};

class Buffers {
public:
    // Curves of the features that are arcs are buffered as such, if their circles are told by number of curve. One of
    // radius 0 stands for a curve that is none. The circles have to stay.
    explicit Buffers(const Frame&, const BufferStyle& = {}, Progress = {}, std::span<const Circle> circles = {});
    ~Buffers();

    // At distance 0 an area stays as it is, and lines and points have no buffer.
    BufferShape Make(const Feature&, double distance);

    // The same, unless it takes an arrangement: then nothing, and the caller may have another way. Where several lines meet, it
    // mostly does.
    std::optional<BufferShape> Trace(const Feature&, double distance);

    // The union of all buffers. Distances are as many as features, or one for all.
    BufferShape Unite(std::span<const Feature>, std::span<const double> distances);

private:
    friend BufferBatch;
    class Work;
    Frame frame_;
    Progress progress_;
    std::unique_ptr<Work> work_;
};

}  // namespace ZEPH::topology
