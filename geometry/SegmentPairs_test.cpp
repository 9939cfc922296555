// Segments of all kinds together: rings that mix them, and every kind against every other.

#include "geometry/SegmentPairs.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "geometry/EllipticArcFitting.h"
#include "geometry/Line.h"

namespace ZEPH {

using Random = std::mt19937;

static double Between(Random& random, double low, double high) {
    return std::uniform_real_distribution(low, high)(random);
}

// Some way from a to b for each kind.
using AnyWay = AnySegment (*)(WKSPoint a, WKSPoint b, Random& random);
// Each entry must start exactly at a and end exactly at b, because the rings below rely on
// neighbours sharing their corners.
static constexpr AnyWay kWays[] = {
    [](WKSPoint a, WKSPoint b, Random&) -> AnySegment { return LineCore{a, b}; },
    [](WKSPoint a, WKSPoint b, Random& random) -> AnySegment { return ArcOverChord(a, b, Between(random, -6, 6)); },
    [](WKSPoint a, WKSPoint b, Random& random) -> AnySegment {
        // Both control points fall anywhere in the square from 0 to 7, regardless of a and b, so
        // the curves may bend sharply or cross themselves.
        const auto control = [&] { return WKSPoint{Between(random, 0, 7), Between(random, 0, 7)}; };
        return BezierCore{a, control(), control(), b};
    },
    [](WKSPoint a, WKSPoint b, Random& random) -> AnySegment {
        const double angle = Between(random, 0, 3), ratio = Between(random, 0.05, 1);
        // Turns the ellipse's axes upright and stretches it into a circle, where an arc over the
        // chord is easy to make. With an angle of 0 and a ratio of 0.5, (2, 1) goes to (2, 2), and
        // the mapping after it brings that back.
        const Affine2 back = Affine2::Rotate(-angle).Then(Affine2::Scale(1, 1 / ratio));
        EllipticArcCore arc = EllipticArcOf(ArcOverChord(back.Map(a), back.Map(b), Between(random, -6, 6)));
        arc.Map(Affine2::Scale(1, ratio).Then(Affine2::Rotate(angle)));
        // The way there and back rounds the ends, so they are set again to close the ring without
        // a gap.
        arc.PutEnds(a, b);
        return arc;
    },
};
static AnySegment SomeWay(WKSPoint a, WKSPoint b, Random& random) {
    return kWays[random() % std::size(kWays)](a, b, random);
}

// Gives lines + 1 points. For 4 lines these are the start, the parameters 0.25, 0.5 and 0.75, and
// the end; both ends are copied as stored instead of being computed.
static std::vector<WKSPoint> FineLine(const AnySegment& any, int lines) {
    return std::visit([&](const auto& segment) {
        std::vector<WKSPoint> points{segment.from};
        for (int i = 1; i < lines; ++i) points.push_back(segment.PointAt(1.0 * i / lines));
        points.push_back(segment.to);
        return points;
    }, any);
}

// Rays run through vertices and, what is harder, through the tops and bottoms of curves.
TEST(MixedRings, ContainTheirInside) {
    Random random(11);
    int inside = 0;
    for (int round = 0; round < 5000; ++round) {
        // Two to six corners on whole numbers from 0 to 6, so that many share a height or
        // coincide. Two corners make a ring of one way there and another back.
        std::vector<WKSPoint> corners(2 + random() % 5);
        for (WKSPoint& p : corners) p = {1.0 * (random() % 7), 1.0 * (random() % 7)};
        std::vector<AnySegment> ring;
        std::vector<WKSPoint> outline;
        std::vector<double> heights;
        for (size_t i = 0; i < corners.size(); ++i) {
            const WKSPoint a = corners[i], b = corners[(i + 1) % corners.size()];
            // Skipping a repeated corner leaves the ring closed, as the next segment starts from
            // the same place.
            if (a == b) continue;
            ring.push_back(SomeWay(a, b, random));
            const auto fine = FineLine(ring.back(), 300);
            // The last point is left out because the next segment begins with it.
            outline.insert(outline.end(), fine.begin(), fine.end() - 1);
            heights.push_back(a.y);
            const SegmentTurns turns = std::visit([](const auto& s) { return s.Turns(Axis::Y); }, ring.back());
            for (int k = 0; k < turns.count; ++k) heights.push_back(turns.places[k].point.y);
        }
        for (const double y : heights) {
            const WKSPoint p{Between(random, -1, 8), y};
            bool expected = false;
            double nearest = INFINITY;
            for (size_t i = 0; i < outline.size(); ++i) {
                const LineCore edge{outline[i], outline[(i + 1) % outline.size()]};
                // Each edge crossed by the ray flips the answer, so an odd number means inside.
                // The curves must come to the same parity on their own.
                expected ^= CrossRay(edge, p, {}).count == 1;
                nearest = std::min(nearest, edge.Nearest(p, Extension::None, {}).distance);
            }
            // So close to the border, the fine lines and the true curve may pass on different
            // sides of the point.
            if (nearest < 0.01) continue;
            int crossings = 0;
            for (const AnySegment& any : ring) {
                crossings += std::visit([&](const auto& s) { return CrossRay(s, p, {}).count; }, any);
            }
            ASSERT_EQ(crossings % 2 == 1, expected) << "round " << round << " at " << p.x << ", " << p.y;
            inside += expected;
        }
    }
    // Makes sure that enough points were really inside, so that the test cannot pass on outside
    // points alone.
    EXPECT_GT(inside, 1000);
}

// Where fine lines along both cross at a clear angle, the segments meet; and wherever they are said to meet, they do.
TEST(SegmentPairs, MeetWhereTheyCross) {
    Random random(12);
    Tolerances tolerances;
    tolerances.xy = 1e-6;
    tolerances.xyInForce = true;
    int crossings = 0;
    for (int round = 0; round < 4000; ++round) {
        const auto corner = [&] { return WKSPoint{Between(random, 0, 10), Between(random, 0, 10)}; };
        const AnySegment a = SomeWay(corner(), corner(), random), b = SomeWay(corner(), corner(), random);
        const SegmentIntersections found = IntersectAny(a, Extension::None, b, Extension::None, tolerances);
        for (const SegmentIntersection& meeting : found.Found()) {
            const auto isAt = [&](const AnySegment& any, double parameter) {
                return std::visit([&](const auto& s) {
                    // Twice the tolerance is allowed for the distance, but nothing for the
                    // parameters: without extensions they must stay from 0 to 1.
                    return 2e-6 >= Distance(s.PointAt(parameter), meeting.point) && parameter >= 0 && parameter <= 1;
                }, any);
            };
            ASSERT_TRUE(isAt(a, meeting.parameterA) && isAt(b, meeting.parameterB))
                << "round " << round << ", kinds " << a.index() << " and " << b.index();
        }
        const auto lineA = FineLine(a, 64), lineB = FineLine(b, 64);
        for (size_t i = 1; i < lineA.size(); ++i) {
            for (size_t k = 1; k < lineB.size(); ++k) {
                const WKSPoint u = lineA[i] - lineA[i - 1], v = lineB[k] - lineB[k - 1],
                               way = lineB[k - 1] - lineA[i - 1];
                // Solves start + s * u = other start + t * v. For u = (2, 0), v = (0, 2) and way =
                // (1, -1), cross is 4 and both s and t are 0.5, so the lines meet at (1, 0) from
                // the first start.
                const double cross = Cross(u, v), s = Cross(way, v) / cross, t = Cross(way, u) / cross;
                // Parallel lines divide by zero, and the negated test also drops the NaN this can
                // give. Below a sine of 0.2 the fine lines may cross where the curves do not.
                if (!(s >= 0 && s <= 1 && t >= 0 && t <= 1) || std::abs(cross) < 0.2 * Length(u) * Length(v)) continue;
                const WKSPoint p = lineA[i - 1] + s * u;
                // Near an end, the true curve may stop just short of the crossing that its fine
                // lines show.
                if (std::min({Distance(p, lineA.front()), Distance(p, lineA.back()), Distance(p, lineB.front()),
                              Distance(p, lineB.back())}) < 0.2) continue;
                double nearest = INFINITY;
                for (const SegmentIntersection& meeting : found.Found())
                    nearest = std::min(nearest, Distance(p, meeting.point));
                // Much wider than the tolerance, since the fine lines cut the corners of the
                // curves.
                ASSERT_LT(nearest, 0.1) << "round " << round << ", kinds " << a.index() << " and " << b.index();
                ++crossings;
            }
        }
    }
    EXPECT_GT(crossings, 500);
}

TEST(SegmentPairs, FillThePointsOfTheCaller) {
    // The second line stops 1 above the first. Extended, it needs twice its length of 1 to come
    // down to (4, 0), hence the ratio 2 on it and 0.4 on the first.
    const auto a = Create<Line>(LineCore{{0, 0}, {10, 0}}), b = Create<Line>(LineCore{{4, 2}, {4, 1}});
    const auto point = Create<Point>();
    IPoint* const points[] = {point.Get()};
    uint16_t count;
    double ratioA, ratioB;
    uint32_t touches;
    EXPECT_EQ(operators::IntersectSegments(a.Get(), 0, b.Get(), 0, 1, &count, points, &ratioA, &ratioB, &touches),
              S_FALSE);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(operators::IntersectSegments(a.Get(), 0, b.Get(), Extension::TangentAtEnd, 1, &count, points, &ratioA,
                                           &ratioB, &touches),
              S_OK);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(point->Position(), (WKSPoint{4, 0}));
    EXPECT_EQ(ratioA, 0.4);
    EXPECT_EQ(ratioB, 2);
    const auto empty = Create<Line>();
    // An empty segment gives S_OK with no points, unlike the S_FALSE above for two that merely
    // miss each other.
    EXPECT_EQ(operators::IntersectSegments(a.Get(), 0, empty.Get(), 0, 1, &count, points, nullptr, nullptr, nullptr),
              S_OK);
    EXPECT_EQ(count, 0);
}

// No number, however wild, leads to an endless loop, an overrun or more output than there is room for.
TEST(Segments, SurviveAnyNumbers) {
    // Squares of 1e300 overflow and those of 1e-300 vanish, so these reach further than the values
    // themselves. The calls' results are ignored: the test passes by getting to its end.
    constexpr double kWild[] = {0, 1, -1, 1e-300, 1e300, INFINITY, -INFINITY, kNoValue};
    Random random(13);
    const auto wild = [&] { return kWild[random() % std::size(kWild)]; };
    const auto somewhere = [&] { return WKSPoint{wild(), wild()}; };
    for (int round = 0; round < 20000; ++round) {
        const AnySegment shape = SomeWay(somewhere(), somewhere(), random);
        const auto segment = NewSegment(shape, nullptr);
        const auto other = NewSegment(SomeWay(somewhere(), somewhere(), random), nullptr);
        segment->PutAttributeAware(kVertexZ, VARIANT_TRUE);
        segment->PutAttributeValues(kVertexZ, wild(), wild());
        const auto point = Create<Point>(somewhere());
        const VARIANT_BOOL asRatio = ToVariantBool(round & 1);
        const uint32_t extension = random() % 16;

        ISegment* pieces[5] = {};
        ILine* lines[5] = {};
        int32_t count = 5, overlapCase;
        double along, from;
        ComPtr<ICurve> part;
        segment->QueryPointAndDistance(extension, point.Get(), asRatio, point.Get(), &along, &from, nullptr);
        segment->QueryPoint(extension, wild(), asRatio, point.Get());
        segment->QueryNormal(extension, wild(), asRatio, wild(), Create<Line>().Get());
        segment->GetSubcurve(wild(), wild(), asRatio, part.Receive());
        segment->SplitDivideByLength(wild(), wild(), asRatio, &count, pieces);
        // Released without a look at the pointers, so even a failed call must leave a count that
        // matches what it delivered.
        for (int32_t i = 0; i < count; ++i) pieces[i]->Release();
        segment->Densify(5, wild(), &count, lines);
        for (int32_t i = 0; i < count; ++i) lines[i]->Release();
        // These still hold released pointers, and merging writes only the pieces it makes. Without
        // clearing, the loop below would release them twice.
        pieces[0] = pieces[1] = pieces[2] = nullptr;
        Query<ITopologicalSegment>(segment)->MergeCollinear(other.Get(), nullptr, pieces, &overlapCase);
        for (int i = 0; i < 3; ++i) {
            if (pieces[i]) pieces[i]->Release();
        }
        const WKSEnvelope window{wild(), wild(), wild(), wild()};
        std::visit([&](const auto& core) { core.CrossBorder(window, round & 2, CurrentTolerances()); }, shape);
        // With no room and no outputs wanted, the whole calculation still runs.
        operators::IntersectSegments(segment.Get(), extension, other.Get(), extension, 0, nullptr, nullptr, nullptr,
                                     nullptr, nullptr);
    }
}

}  // namespace ZEPH
