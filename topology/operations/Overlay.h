// Overlays (union, intersection, difference, symmetric difference) and simplification of whole geometries: one call,
// one arrangement.

#pragma once

#include <memory>
#include <optional>

#include "topology/arrangement/Arrangement.h"

namespace ZEPH::topology {

enum class Operation : uint8_t { Union, Intersection, Difference, SymmetricDifference };

struct OverlayResult {
    Shape areas, lines, points;  // lines without those inside or along the areas, and so on
};

// Each operand is the union of its features. Results below the kind `lowest` are left out.
OverlayResult Overlay(const Frame&, Operation, std::span<const Feature> first, std::span<const Feature> second,
                      Kind lowest = Kind::Points, const Progress& = {}, Joining = Joining::AlongSources);

// The same for one pair after another: it keeps its memory in between.
class Overlayer {
public:
    Overlayer();
    ~Overlayer();
    OverlayResult operator()(const Frame&, Operation, std::span<const Feature> first, std::span<const Feature> second,
                             Kind lowest = Kind::Points, const Progress& = {}, Joining = Joining::AlongSources);

private:
    struct Memory;
    std::unique_ptr<Memory> memory_;
};

// Before an arrangement is built: the lines of an operand are drawn more simply where they cannot matter to the other one.
void Narrow(Arrangement&, const Frame&, Operation, std::span<const Feature> first, std::span<const Feature> second);

// Where the two meet, in one dimension only: the points in which two lines cross, or the lines that
// the boundaries of two areas share. Areas count as their boundaries for both.
Shape SharedLines(const Frame&, std::span<const Feature> first, std::span<const Feature> second, const Progress& = {});
Shape IntersectionPoints(const Frame&, std::span<const Feature> first, std::span<const Feature> second,
                         const Progress& = {});

// The union of any number of areas.
Shape Unite(const Frame&, std::span<const Feature> areas, const Progress& = {});

enum class Validity : uint8_t {
    Simple,
    TooShort,   // nothing but lines shorter than the tolerance
    NotSimple,  // lines cross, overlap or come too close, or a ring turns the wrong way
};

Validity Validate(const Frame&, const Feature&, const Progress& = {});

// The simple form of a line or an area; nothing when it is simple as it stands, unless that is known not to be so.
std::optional<Shape> Simplify(const Frame&, const Feature&, const Progress& = {}, Joining = Joining::AlongSources,
                              bool isKnownNotSimple = false);

// The pieces of an area between the lines, each with a label of its own. Parts that no line divides share one.
inline constexpr uint32_t kUndivided = kNone;
Shape Cut(const Frame&, const Feature& area, std::span<const Feature> lines, const Progress& = {});

// The new areas that the lines close off against the given ones, each with a label of its own.
Shape AutoComplete(const Frame&, std::span<const Feature> areas, std::span<const Feature> lines, const Progress& = {});

// Makes lines and areas meet exactly where they come within the tolerance of each other. Each feature that changes is
// handed out by its number, in order, as soon as its shape is made: thousands together would take more memory than the
// work itself. Parts of a line are labelled with the number of their path in the feature.
using TakeChanged = std::function<void(uint32_t feature, Shape&& shape)>;
void Integrate(const Frame&, std::span<const Feature>, const TakeChanged&, const Progress& = {});

// What two edits have made of the lines `before`: all that both have, and what one of them has that was not there before.
Shape MergeLines(const Frame&, const Feature& before, const Feature& edit1, const Feature& edit2, const Progress& = {});

// The lines of all features, cut where they meet, each stretch once.
Shape Arcs(const Frame&, std::span<const Feature>, const Progress& = {});

}  // namespace ZEPH::topology
