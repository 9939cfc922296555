/*
 * Checks two data tables of default transformations against the registry's own objects. Each row
 * is read as plain integers, its codes are looked up through ByCode, and the steps found must
 * connect the systems that the row names. The first table must also avoid certain transformations,
 * hold no ordered pair twice and cover a short list of pairs in one direction or the other.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <set>
#include <sstream>

#include "projection/base/DataFiles.h"
#include "projection/datum/TransformationCandidates.h"

namespace ZEPH::projection {
namespace {

// Reads the tables line by line instead of parsing them: "[1, 2, 3]," gives {1, 2, 3}, cut at the
// first closing bracket. A line with nothing but an opening bracket would give an empty row, on
// which the size checks below fail.
std::vector<std::vector<int>> Rows(const char* name) {
    std::ifstream file(FindDataFile(name, "json"));
    std::vector<std::vector<int>> rows;
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with('[')) continue;
        std::istringstream numbers(line.substr(1, line.find(']') - 1));
        rows.emplace_back();
        for (std::string number; std::getline(numbers, number, ',');) rows.back().push_back(std::stoi(number));
    }
    return rows;
}

TEST(DefaultTables, RowsLeadFromEndToEnd) {
    const auto direction = [](bool reverse) { return reverse ? Direction::Reverse : Direction::Forward; };
    std::set<std::pair<int, int>> pairs;
    for (const std::vector<int>& row : Rows("gtdefaults")) {
        ASSERT_EQ(row.size(), 6u);
        // Numbers 2 and 3 are a transformation and whether it runs in reverse; 4 and 5 are the
        // same for a second step, where a 0 as code means that there is none.
        Chain chain{{ByCode<GeogTran>(row[2]), direction(row[3])}};
        if (row[4]) chain.push_back({ByCode<GeogTran>(row[4]), direction(row[5])});
        const auto above = [](int code) {
            return HeightSystem{ByCode<GeogCS>(code), ByCode<VertCS>(EllipsoidalHeightCode(code))};
        };
        EXPECT_TRUE(ChainFits(above(row[0]), above(row[1]), chain)) << row[0] << ' ' << row[1];
        EXPECT_NE(row[2], 1588) << "it is made for the sea north of Norway, not for all Europe";
        EXPECT_TRUE(row[2] != 1812 && row[4] != 1812) << "it leads Thailand 188 m astray";
        EXPECT_NE(row[2], 1753) << "a better one has taken its place, and only the one after that needs a file";
        EXPECT_TRUE(pairs.insert({row[0], row[1]}).second);
    }
    for (const auto& pair : {std::pair{4267, 4326}, {4230, 4258}, {4267, 4269}, {4326, 9299}, {4326, 37225}}) {
        EXPECT_TRUE(pairs.contains(pair) || pairs.contains({pair.second, pair.first}))
            << pair.first << ' ' << pair.second;
    }
    for (const std::vector<int>& row : Rows("hvtdefaults")) {
        ASSERT_EQ(row.size(), 5u);
        const auto t = ByCode<VertTran>(row[4]);
        ASSERT_TRUE(t);
        EXPECT_TRUE(t->from->code == row[1] && t->to->code == row[3]) << row[4];
    }
}

}  // namespace
}  // namespace ZEPH::projection
