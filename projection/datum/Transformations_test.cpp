/*
 * Puts coordinates and heights through the library's transformations and compares the results with
 * worked examples, edge cases and a sweep over the whole transformation table. A test fetches a
 * transformation by its code or builds one with Translation, then lets Apply overwrite the points
 * and heights it is given. Tests that need the input afterwards therefore keep a copy of it. The
 * sweep at the end also sends each definition through its text form and expects the same object
 * back.
 */
#include "projection/datum/Transformations.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>

#include "projection/definitions/Tables.h"

namespace ZEPH::projection {
namespace {

// The sign comes from the degrees alone, so minutes and seconds are given as positive numbers:
// -66, 4, 48.091 becomes -(66 + 4/60 + 48.091/3600) = -66.080025.
double Sexagesimal(double degrees, double minutes, double seconds) {
    return std::copysign(std::abs(degrees) + minutes / 60 + seconds / 3600, degrees);
}

// One set of shifts under different method codes, so that a difference in the results comes from
// the method and not from the input.
std::shared_ptr<const GeogTran> Translation(int method) {
    ParameterList parameters;
    parameters[0] = MakeParameter("X_Axis_Translation", 84.87);
    parameters[1] = MakeParameter("Y_Axis_Translation", 96.49);
    parameters[2] = MakeParameter("Z_Axis_Translation", 116.95);
    return MakeGeogTran("North Sea", ByCode<GeogCS>(4326), ByCode<GeogCS>(4230), FindTransformationMethod(method),
                        parameters);
}

// Worked in IOGP's guidance note 7-2 to a thousandth of a second and a centimetre.
TEST(Transformations, WorkedExamples) {
    const WKSPointZ northSea{Sexagesimal(2, 7, 46.38), Sexagesimal(53, 48, 33.82), 73};
    const struct {
        std::shared_ptr<const GeogTran> transformation;
        WKSPointZ from, to;
    } cases[] = {
        {ByCode<GeogTran>(1237), {4, 55, 0}, {Sexagesimal(4, 0, 0.554), Sexagesimal(55, 0, 0.09), 3.26}},
        {ByCode<GeogTran>(1771),
         {Sexagesimal(-66, 4, 48.091), Sexagesimal(9, 35, 0.386), 201.465},
         {Sexagesimal(-66, 4, 54.705), Sexagesimal(9, 34, 49.001), 180.51}},
        {Translation(9603), northSea, {Sexagesimal(2, 7, 51.477), Sexagesimal(53, 48, 36.565), 28.02}},
        {Translation(9604), northSea, {Sexagesimal(2, 7, 51.477), Sexagesimal(53, 48, 36.565), 28.02}},
        {Translation(9605), northSea, {Sexagesimal(2, 7, 51.477), Sexagesimal(53, 48, 36.563), 28.09}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.transformation->name + " by " + c.transformation->method->name);
        WKSPoint point{c.from.x, c.from.y};
        double height = c.from.z;
        EXPECT_EQ(Apply(*c.transformation, {&point, 1}, {&height, 1}, Direction::Forward), 1u);
        // 1.5e-7 degrees are 0.00054 seconds, about half of the last digit that the expected
        // values give.
        EXPECT_NEAR(point.x, c.to.x, 1.5e-7);
        EXPECT_NEAR(point.y, c.to.y, 1.5e-7);
        EXPECT_NEAR(height, c.to.z, 0.01);
    }
}

// Worked in the same guidance note, to a centimetre.
TEST(Transformations, HeightsOnAPlane) {
    const WKSPoint position{9 + 40 / 60., 47 + 20 / 60.};
    double height = 473;
    EXPECT_EQ(Apply(*ByCode<VertTran>(5431), {&position, 1}, {&height, 1}, Direction::Forward), 1u);
    EXPECT_NEAR(height, 472.69, 0.005);
    Apply(*ByCode<VertTran>(5431), {&position, 1}, {&height, 1}, Direction::Reverse);
    EXPECT_NEAR(height, 473, 1e-12);
}

// From the same note: 2.55 m above one level are 7.18 feet below another.
TEST(Transformations, OffsetsCountAlongTheSecondAxis) {
    double height = 2.55;
    // The offset is the same everywhere, so no positions are passed.
    Apply(*ByCode<VertTran>(5453), {}, {&height, 1}, Direction::Forward);
    EXPECT_NEAR(height, 7.18, 0.005);
}

// The withdrawn row has its parts per million as a ratio, which would move Switzerland by 18 km.
TEST(Transformations, AWithdrawnRowMeansTheOneThatReplacesIt) { EXPECT_EQ(ByCode<GeogTran>(1508)->code, 1753); }

// At the pole the X and Y shifts act sideways, together about 128.5 m or 0.0012 degrees of
// latitude. Each of the four longitudes turns that shift another way against the meridian, and
// none may push the latitude past 90.
TEST(Transformations, NothingLiesBeyondThePole) {
    for (const double longitude : {0., 90., 180., 270.}) {
        WKSPoint point{longitude, 90};
        EXPECT_EQ(Apply(*Translation(9604), {&point, 1}, {}, Direction::Forward), 1u);
        EXPECT_LE(point.y, 90);
        EXPECT_GT(point.y, 89.99);
    }
}

// Longitudes outside of ±180 must come back near where they were: 355 stays near 355 and does not
// become -5. The second part crosses -180 and expects -224.08, not 135.92.
TEST(Transformations, LongitudesStayOnTheirTurn) {
    const auto toWgs84 = ByCode<GeogTran>(1133);  // ED50, some seconds to the west
    const auto fromBogota = ByCode<GeogTran>(1755);
    std::vector<WKSPoint> positions = {{180.0001, 50}, {-180, 50}, {355, 50}, {-725, 50}}, moved = positions;
    Apply(*toWgs84, moved, {}, Direction::Forward);
    for (size_t i = 0; i < positions.size(); ++i) EXPECT_NEAR(moved[i].x, positions[i].x, 0.002);
    WKSPoint position{-150, 0};
    Apply(*fromBogota, {&position, 1}, {}, Direction::Forward);
    EXPECT_NEAR(position.x, -150 - 74.08091667, 1e-8);
}

// Over the whole registry: made, written, read, applied and taken back, from units and meridians of all kinds.
TEST(Transformations, RegistryRoundTrips) {
    // A fixed seed, so that a failure comes back on the next run.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(-1, 1);
    size_t geographic = 0, vertical = 0;
    for (const int code : Table::Of(TableFile::Transformations).Codes()) {
        const auto heights = ByCode<VertTran>(code);
        vertical += heights != nullptr;
        // Pointers are compared: the text must lead back to the very same object. Without a
        // vertical transformation both sides are null.
        EXPECT_EQ(heights ? FromText<VertTran>(ToText(*heights)) : nullptr, heights) << code;
        const auto t = ByCode<GeogTran>(code);
        if (!t) continue;
        ++geographic;
        EXPECT_EQ(FromText<GeogTran>(ToText(*t)), t) << code;
        if (t->method->UsesGrid() || std::abs(t->values[6]) > 1e5)
            continue;  // two rows multiply the earth by their mistake

        // Degrees in one unit of the source system. With grads this is 0.9, so latitudes reach
        // 89.9 / 0.9 = 99.9 grads.
        const double degrees = ValueOf(t->from->unit).factor * 180 / std::numbers::pi;
        std::vector<WKSPoint> points(8), back;
        for (WKSPoint& p : points) p = {180 * unit(random) / degrees, 89.9 * unit(random) / degrees};
        back = points;
        EXPECT_EQ(Apply(*t, back, {}, Direction::Forward), points.size());
        EXPECT_EQ(Apply(*t, back, {}, Direction::Reverse), points.size());
        for (size_t i = 0; i < points.size(); ++i) {
            // Scales the longitude error to a distance, as meridians draw together towards the
            // poles. The remainder below also lets a whole turn count as no difference.
            const double parallel = std::cos(points[i].y * ValueOf(t->from->unit).factor);
            EXPECT_NEAR(back[i].y * degrees, points[i].y * degrees, 1e-11) << code;
            EXPECT_NEAR(std::remainder((back[i].x - points[i].x) * degrees, 360) * parallel, 0, 1e-11) << code;
        }
    }
    EXPECT_EQ(geographic, 2202u);
    EXPECT_EQ(vertical, 559u);
}

}  // namespace
}  // namespace ZEPH::projection
