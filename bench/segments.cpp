// What paths and polygons ask of each of their segments: of plain values, and of the objects around them.

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "geometry/segments/CircularArc.h"
#include "geometry/segments/Line.h"

using namespace ZEPH;

// A ragged ring of lines about the point that is asked for.
static constexpr WKSPoint kCenter{4.5e6, 5.5e6};
// Reaches 200,000 to both sides of the centre, while the ring ends at 110,000 at most, so both
// ends lie outside and the line crosses the whole ring. It rises by 100 on the way and is thus not
// quite level.
static constexpr LineCore kAcross{kCenter - WKSPoint{2e5, 0}, kCenter + WKSPoint{2e5, 100}};

static std::vector<LineCore> Ring() {
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> ragged(0.9, 1.1);
    std::vector<LineCore> lines(1000);
    // Sets the starts alone, 0.36 degrees apart, because an end is the start of the next line and
    // is not known yet.
    for (size_t i = 0; i < lines.size(); ++i) {
        const double angle = 2 * M_PI * static_cast<double>(i) / static_cast<double>(lines.size());
        lines[i].from = kCenter + 1e5 * ragged(random) * WKSPoint{std::cos(angle), std::sin(angle)};
    }
    for (size_t i = 0; i < lines.size(); ++i) lines[i].to = lines[(i + 1) % lines.size()].from;
    return lines;
}

static Tolerances Millimetre() {
    Tolerances tolerances;
    tolerances.xy = 0.001;
    tolerances.xyInForce = true;
    return tolerances;
}

// The second argument is never read. Its type alone picks the overload, so that AskValues and
// AskObjects can turn the same ring into lines or arcs.
static LineCore Between(const LineCore& ends, LineCore) { return ends; }
// The arc keeps the ends of the line, so a ring of arcs is closed just as the ring of lines is.
static CircularArcCore Between(const LineCore& ends, CircularArcCore) { return ArcOverChord(ends.from, ends.to, 0.5); }

// Puts one question to all segments in each iteration. The result goes to DoNotOptimize, or the
// compiler could drop a question without side effects.
template <class Core, class Question>
static void AskValues(benchmark::State& state, Question&& question) {
    std::vector<Core> segments;
    for (const LineCore& line : Ring()) segments.push_back(Between(line, Core{}));
    for (auto _ : state) {
        for (const Core& segment : segments) benchmark::DoNotOptimize(question(segment));
    }
    // Counts segments and not rounds, so the rate is that of one question and can be set beside
    // that of AskObjects.
    state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(segments.size()));
}

template <class Core, class Question>
static void AskObjects(benchmark::State& state, Question&& question) {
    std::vector<ComPtr<ISegment>> segments;
    // The same shapes as in AskValues, now each in an object of its own. They are made ahead of
    // the loop, so the difference between the two is that of the calls and not of creation.
    for (const LineCore& line : Ring()) segments.push_back(NewSegment(Between(line, Core{}), nullptr));
    for (auto _ : state) {
        for (const auto& segment : segments) benchmark::DoNotOptimize(question(segment.Get()));
    }
    state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(segments.size()));
}

template <class Core>
static void BM_Length(benchmark::State& state) {
    AskValues<Core>(state, [](const Core& segment) { return segment.Length(); });
}
template <class Core>
static void BM_LengthOfObject(benchmark::State& state) {
    AskObjects<Core>(state, [](ISegment* segment) {
        double length;
        segment->Length(&length);
        // Returned by value, so that the out-parameter ends in DoNotOptimize as the plain result
        // does.
        return length;
    });
}
template <class Core>
static void BM_Envelope(benchmark::State& state) {
    AskValues<Core>(state, [](const Core& segment) { return segment.Envelope(); });
}
template <class Core>
static void BM_Nearest(benchmark::State& state) {
    // The tolerances are made once, when the lambda is, and not for each segment.
    AskValues<Core>(state, [tolerances = Millimetre()](const Core& segment) {
        return segment.Nearest(kCenter, ExtendNowhere, tolerances);
    });
}
template <class Core>
static void BM_NearestOfObject(benchmark::State& state) {
    // Both points are used again for all segments, so the figure holds no allocation.
    const auto query = Create<Point>(kCenter), nearest = Create<Point>();
    AskObjects<Core>(state, [&](ISegment* segment) {
        double along, from;
        segment->QueryPointAndDistance(0, query.Get(), VARIANT_FALSE, nearest.Get(), &along, &from, nullptr);
        return from;
    });
}
template <class Core>
static void BM_RayCrossing(benchmark::State& state) {
    AskValues<Core>(
        state, [tolerances = Millimetre()](const Core& segment) { return CrossRay(segment, kCenter, tolerances); });
}
template <class Core>
static void BM_Meet(benchmark::State& state) {
    AskValues<Core>(state, [tolerances = Millimetre()](const Core& segment) {
        // The line crosses the ring from side to side, so most segments are far from it and the
        // usual answer is none.
        return Intersect(kAcross, ExtendNowhere, segment, ExtendNowhere, tolerances).Count();
    });
}
template <class Core>
static void BM_RayCrossingOfObject(benchmark::State& state) {
    AskObjects<Core>(state, [](ISegment* segment) {
        VARIANT_BOOL on;
        int32_t crossings;
        segment->QueryRayCrossing(&kCenter, &on, &crossings);
        return crossings;
    });
}
template <class Core>
static void BM_MeetOfObjects(benchmark::State& state) {
    // Made once and lent to each call; it lives until the loop is over.
    const auto across = Create<Line>(kAcross);
    AskObjects<Core>(state, [&](ISegment* segment) {
        uint16_t count;
        operators::IntersectSegments(across.Get(), 0, segment, 0, 0, &count, nullptr, nullptr, nullptr, nullptr);
        return count;
    });
}

BENCHMARK(BM_Length<LineCore>);
BENCHMARK(BM_LengthOfObject<LineCore>);
BENCHMARK(BM_Envelope<LineCore>);
BENCHMARK(BM_Nearest<LineCore>);
BENCHMARK(BM_NearestOfObject<LineCore>);
BENCHMARK(BM_RayCrossing<LineCore>);
BENCHMARK(BM_RayCrossingOfObject<LineCore>);
BENCHMARK(BM_Meet<LineCore>);
BENCHMARK(BM_MeetOfObjects<LineCore>);

BENCHMARK(BM_Length<CircularArcCore>);
BENCHMARK(BM_Envelope<CircularArcCore>);
BENCHMARK(BM_Nearest<CircularArcCore>);
BENCHMARK(BM_NearestOfObject<CircularArcCore>);
BENCHMARK(BM_RayCrossing<CircularArcCore>);
BENCHMARK(BM_RayCrossingOfObject<CircularArcCore>);
BENCHMARK(BM_Meet<CircularArcCore>);
BENCHMARK(BM_MeetOfObjects<CircularArcCore>);

// As splits and densification do: many at once, then all released.
static void BM_CreateLines(benchmark::State& state) {
    const std::vector<LineCore> lines = Ring();
    std::vector<ComPtr<Line>> objects;
    // Room for all 1000 pointers is made here, and clear() keeps it, so the vector never grows
    // within the time.
    objects.reserve(lines.size());
    for (auto _ : state) {
        for (const LineCore& line : lines) objects.push_back(Create<Line>(line));
        // Drops the last references, so each iteration pays for the release of the lines as well
        // as for their creation.
        objects.clear();
    }
    state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(lines.size()));
}
// Runs with 1, 2 and 4 threads. Each has vectors of its own, so a loss with more threads comes
// from what creation and release share.
BENCHMARK(BM_CreateLines)->ThreadRange(1, 4);
