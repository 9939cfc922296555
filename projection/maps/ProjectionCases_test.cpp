/*
 * Feeds tab-separated cases to ProjectionCases and checks its counts of passed and failed ones.
 * The first test reads a table on disk; the second reads two from memory, one whose rows must pass
 * and one whose rows must fail. What Run writes to its stream becomes the message of a failing
 * expectation.
 */
#include "tools/ProjectionCases.h"

#include <gtest/gtest.h>

#include <fstream>

namespace ZEPH::projection {
namespace {

TEST(ProjectionCases, WorkedExamplesInPrint) {
    std::ifstream table("tools/cases/projection.tsv");
    std::ostringstream problems;
    ProjectionCases cases;
    cases.Run(table, "projection.tsv", problems);
    EXPECT_EQ(cases.failed, 0u) << problems.str();
    // A stream that could not be opened gives no lines and so no failures: only this count notices
    // that the table was not found.
    EXPECT_GE(cases.passed, 25u) << "run from the project's folder";
}

// Geodesics as Karney prints them, grid references by GeographicLib.
TEST(ProjectionCases, EveryKind) {
    std::istringstream good(
        "# a comment\n"
        "projection\t3832\tover the 180th meridian\t-120 0\t10018754.1714 0.0  # a quarter of the equator\n"
        "projection\t8045\tthe series, far aside\t37.5 50.2\t-246782.75782 -227116.29303\n"
        "projection\t5515\tin print\t16.849771944444 50.209011666667\t5568990.91 6050538.71\n"
        "projection\t27200\tin print\t172.739194 -34.444066\t2487100.6 6751049.7\n"
        "projection\t22300\tin print\t7.401933 34.8926895\t302.000 577.000\n"
        "geodesic\t7030\tone pole twice\t10 90 50 90\t0.0 140.0 180.0\n"
        "datum\t1237\tWGS 72 to WGS 84\t4 55\t4.000153889 55.000025\r\n"
        "datum\t3966\ttwo steps\t34 47\t16.33213 46.99961\n"
        "geodesic\t7030\t\t0 -30 179.8 29.9\t19989832.827610 161.89052473633 18.09073724574\n"
        "utm\t\t\t-77.035278 38.889472\t18 N 323479.902 4306480.092\n"
        "utm\t\t\t0 90\t0 N 2000000 2000000\n"
        "mgrs\t\t\t3 60\t32VJM6564066593\n"
        "mgrs\t\t\t-157.916 21.41\t4QFJ1235367912\n"
        "mgrs\t\t\t-77.127659208610694 -1e-15\t18M TE 63190 99999\n");
    std::ostringstream problems;
    ProjectionCases cases;
    cases.Run(good, "good", problems);
    EXPECT_EQ(cases.failed, 0u) << problems.str();
    EXPECT_EQ(cases.passed, 14u);

    // The first row differs from a good one above in its last digit alone, one metre.
    std::istringstream bad(
        "mgrs\t\t\t3 60\t32VJM6564066594\n"
        "utm\t\t\t3 60\t32 S 165640 6666593\n"
        "geodesic\t7030\t\t0 0 1 0\t111319.3 90 90\n"
        "datum\t1\t\t4 55\t4 55\n"
        "datum\t1241\t\t4 55\t4 55\n"
        "projection\t32633\t\t15 x\t500000 0\n"
        "projection\t32633\t\t15 0\t500000\n"
        "projection\t32633\t\t15 0\t5.00001000e5 0\n"
        "else\t\t\t\t\n");
    // Runs on the same object, so the counts go on from the good table, which left `failed` at 0.
    cases.Run(bad, "bad", problems);
    EXPECT_EQ(cases.failed, 9u) << problems.str();
}

}  // namespace
}  // namespace ZEPH::projection
