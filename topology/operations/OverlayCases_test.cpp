/*
 * Runs a table of worked cases through OverlayCases and then turns the runner on itself, to see
 * that it does not pass whatever it is given. The first test reads the table by a relative path,
 * so it depends on the working folder. The second feeds single rows from memory, each to a fresh
 * OverlayCases, and looks at its counters.
 */
#include "tools/OverlayCases.h"

#include <gtest/gtest.h>

#include <fstream>

namespace ZEPH::topology {

TEST(OverlayCases, WorkedByHand) {
    std::ifstream table("tools/cases/overlay.tsv");
    std::ostringstream problems;
    OverlayCases cases;
    cases.Run(table, "overlay.tsv", problems);
    EXPECT_EQ(cases.failed + cases.skipped, 0u) << problems.str();
    // A table that did not open has no rows to fail, so without this lower bound the check above
    // would hold for nothing at all.
    EXPECT_GE(cases.passed, 40u) << "run from the project's folder";
}

TEST(OverlayCases, FailWhatIsWrongAndSkipCurvesOnly) {
    const std::string zero(16, '0'), one = "3FF0000000000000";
    const std::string origin = "0000000001" + zero + zero, point = "0000000001" + one + zero;
    const std::string line = "000000000200000002" + zero + zero + one + zero;
    // The row with the open ring swaps the last sixteen digits of this string for those of `one`,
    // so that the ring no longer ends where it starts.
    const std::string triangle = "00000000030000000100000004" + zero + zero + zero + one + one + zero + zero + zero;
    const struct {
        const char* name;
        std::string row;
        bool skipped = false;
    } rows[] = {
        {"another point", "union\t" + origin + "\t\t" + point},
        {"a line for a point", "union\t" + origin + "\t\t" + line},
        {"a line for an area", "union\t" + triangle + "\t\t" + line + "\t0.01"},
        {"another answer", "equals\t" + origin + '\t' + point + "\ttrue"},
        {"another matrix", "relate\t" + origin + '\t' + line + "\t0********"},
        {"another number", "distance\t" + origin + '\t' + point + "\t1.1\t0.01"},
        {"bytes cut off", "isvalid\t" + line.substr(0, 60) + "\t\ttrue"},
        {"a count that lies", "isvalid\t0000000002FFFFFFFF\t\ttrue"},
        {"a line cut off after A", "intersection\t" + origin},
        {"an endless number, which is near to any", "distance\t" + origin + '\t' + point + "\tinf"},
        {"an open ring", "union\t" + triangle + "\t\t" + triangle.substr(0, triangle.size() - 16) + one + "\t9"},
        {"lines left as they were", "densify 0.5\t" + line + "\t\t" + line},
        {"more points than memory", "densify 2e-9\t" + line + "\t\t" + line},
        {"no such operation", "dissolve\t" + origin + "\t\t" + origin},
        {"a string of arcs", "isvalid\t000000000800000000\t\ttrue", true},
    };
    for (const auto& [name, row, skipped] : rows) {
        std::istringstream table(row);
        std::ostringstream problems;
        OverlayCases cases;
        cases.Run(table, name, problems);
        // Exactly one is expected: zero would mean that the row passed or went to the other
        // counter, and more that it was counted twice.
        EXPECT_EQ(skipped ? cases.skipped : cases.failed, 1u) << name;
    }
}

}  // namespace ZEPH::topology
