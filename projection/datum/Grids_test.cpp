#include "projection/datum/Grids.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
#include <chrono>
#include <cmath>
#include <cstring>
#include <fstream>
#include <thread>

#include "projection/base/DataFiles.h"
#include "projection/datum/Transformations.h"

namespace ZEPH::projection {
namespace {

// Puts numbers and texts one behind the other, in either byte order.
class Bytes {
public:
    explicit Bytes(bool big = false) : big_(big) {}

    template <class T>
    Bytes& Add(T value) {
        std::array<char, sizeof(T)> bytes = std::bit_cast<std::array<char, sizeof(T)>>(value);
        if (big_) std::ranges::reverse(bytes);
        text.append(bytes.data(), bytes.size());
        return *this;
    }
    Bytes& Text(std::string value, size_t width) {
        value.resize(width, ' ');
        text += value;
        return *this;
    }

    std::string text;

private:
    bool big_;
};

// One table of three by three nodes. The latitude shifts by 1 second for each degree north of 40, the longitude by 2
// seconds to the west for each degree west of 0, and the finer table adds `more` to both.
void AddTable(Bytes& file, const char* name, const char* parent, double south, double east, double step, float more) {
    file.Text("SUB_NAME", 8).Text(name, 8).Text("PARENT", 8).Text(parent, 8).Text("CREATED", 16).Text("UPDATED", 16);
    const std::pair<const char*, double> numbers[] = {{"S_LAT", south},  {"N_LAT", south + 2 * step},
                                                      {"E_LONG", east},  {"W_LONG", east + 2 * step},
                                                      {"LAT_INC", step}, {"LONG_INC", step}};
    for (const auto& [label, degrees] : numbers) file.Text(label, 8).Add(degrees * 3600);
    file.Text("GS_COUNT", 8).Add(int32_t{9}).Add(int32_t{0});
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            file.Add(static_cast<float>(south + row * step - 40) + more);
            file.Add(static_cast<float>(2 * (east + column * step)) + more).Add(0.f).Add(0.f);
        }
    }
}

std::string NTv2(bool big, double semiMajorFrom = 0, double semiMajorTo = 0, const char* from = "",
                 const char* to = "") {
    Bytes file(big);
    file.Text("NUM_OREC", 8).Add(int32_t{11}).Add(int32_t{0}).Text("NUM_SREC", 8).Add(int32_t{11}).Add(int32_t{0});
    file.Text("NUM_FILE", 8).Add(int32_t{2}).Add(int32_t{0}).Text("GS_TYPE SECONDS ", 16);
    file.Text("VERSION ", 16).Text("SYSTEM_F", 8).Text(from, 8).Text("SYSTEM_T", 8).Text(to, 8);
    for (int i = 7; i < 11; ++i) file.Text("", 8).Add(i == 7 ? semiMajorFrom : i == 9 ? semiMajorTo : 0);
    AddTable(file, "FINE", "COARSE", 41, 1, 0.25, 10);
    AddTable(file, "COARSE", "NONE", 40, 0, 1, 0);
    return file.text;
}

class GridFiles : public testing::Test {
protected:
    GridFiles() {
        std::filesystem::create_directories(folder_);
        SetDataFolder(folder_);
    }
    ~GridFiles() override {
        SetDataFolder({});
        std::filesystem::remove_all(folder_);
    }
    void Write(const char* name, std::string_view content) {
        std::ofstream(folder_ / name, std::ios::binary).write(content.data(), content.size());
    }

    const std::filesystem::path folder_ =
        std::filesystem::path(testing::TempDir()) / ("zeph-grids-" + std::to_string(getpid()));
};

std::shared_ptr<const GeogTran> ByGrid(const char* method, const char* dataset) {
    ParameterList parameters;
    parameters[kDatasetIndex] = MakeParameter(dataset, 0);
    return MakeGeogTran("by grid", ByCode<GeogCS>(4267), ByCode<GeogCS>(4269), FindTransformationMethod(method),
                        parameters);
}

TEST_F(GridFiles, ShiftsInBothDirections) {
    Write("little.gsb", NTv2(false));
    Write("big.gsb", NTv2(true));
    for (const char* name : {"little", "Dataset_big.gsb"}) {
        const auto t = ByGrid("NTv2", name);
        std::string problem;
        EXPECT_EQ(StateOfGrid(*t), GridState::NotLoaded);
        ASSERT_EQ(LoadGrid(*t, &problem), GridState::Loaded) << problem;
        // In the coarse table, in the finer one, on the outer corner, outside.
        const WKSPoint points[] = {{-0.5, 40.5}, {-1.25, 41.25}, {-2, 42}, {-2.001, 41}, {std::nan(""), 41}};
        const WKSPoint seconds[] = {{-1, 0.5}, {-12.5, 11.25}, {-4, 2}};
        std::vector<WKSPoint> moved(std::begin(points), std::end(points));
        EXPECT_EQ(Apply(*t, moved, {}, Direction::Forward), 3u);
        for (int i = 0; i < 3; ++i) {
            EXPECT_NEAR((moved[i].x - points[i].x) * 3600, seconds[i].x, 1e-6) << i;
            EXPECT_NEAR((moved[i].y - points[i].y) * 3600, seconds[i].y, 1e-6) << i;
        }
        EXPECT_TRUE(std::isnan(moved[3].x) && std::isnan(moved[4].y));
        // The outer corner's image lies outside the grid, and still comes back.
        EXPECT_EQ(Apply(*t, moved, {}, Direction::Reverse), 3u);
        for (int i = 0; i < 3; ++i) {
            EXPECT_NEAR(moved[i].x, points[i].x, 1e-11);
            EXPECT_NEAR(moved[i].y, points[i].y, 1e-11);
        }
        UnloadGrid(*t);
        EXPECT_EQ(StateOfGrid(*t), GridState::NotLoaded);
    }
}

// Each thread makes its first use of a system at the same moment, and shifts while the grid comes and goes.
TEST_F(GridFiles, ManyThreads) {
    Write("shared.gsb", NTv2(false));
    const auto byGrid = ByGrid("NTv2", "shared");
    std::array<WKSPoint, 4> results;
    std::vector<std::jthread> threads;
    for (WKSPoint& result : results) {
        threads.emplace_back([&] {
            result = {-0.5, 40.5};
            for (int i = 0; i < 200; ++i) {
                Apply(*byGrid, {&result, 1}, {}, i % 2 ? Direction::Reverse : Direction::Forward);
                if (i % 7 == 0) UnloadGrid(*byGrid);
            }
            Apply(*ByCode<GeogTran>(1145), {&result, 1}, {}, Direction::Reverse);
            Forward(*FromText<ProjCS>(ToText(*ByCode<ProjCS>(23030))), {&result, 1});
        });
    }
    threads.clear();
    for (const WKSPoint& result : results) EXPECT_EQ(result, results[0]);
}

TEST_F(GridFiles, OtherFormats) {
    // A pair with two columns and rows from 100 west, 30 north: 1 second north, 2 west.
    const auto half = [](float value) {
        Bytes file;
        file.Text("NADCON EXTRACTED REGION", 64).Add(int32_t{30}).Add(int32_t{2}).Add(int32_t{1});
        for (const float number : {-100.f, 1.f, 30.f, 1.f, 0.f}) file.Add(number);
        file.text.resize(31 * 4);
        for (int i = 0; i < 2 * 31; ++i) file.Add(value);
        return file.text;
    };
    Write("pair.las", half(1));
    Write("pair.los", half(2));
    // Three components with the length of each record around it, from 260 east.
    const auto component = [](float value) {
        Bytes file;
        file.Add(int32_t{44})
            .Add(30.)
            .Add(260.)
            .Add(1.)
            .Add(1.)
            .Add(int32_t{3})
            .Add(int32_t{3})
            .Add(int32_t{1})
            .Add(int32_t{44});
        for (int row = 0; row < 3; ++row) {
            file.Add(int32_t{12});
            for (int column = 0; column < 3; ++column) file.Add(value);
            file.Add(int32_t{12});
        }
        return file.text;
    };
    Write("shift.lat.b", component(1));
    Write("shift.lon.b", component(-2));
    Write("shift.eht.b", component(0.5));
    for (const auto& [method, name, rise] : {std::tuple{"HARN", "pair", 0.}, {"GEOCON", "shift.lat.b", 0.5}}) {
        WKSPoint point{-98.5, 30.5};
        double height = 7;
        EXPECT_EQ(Apply(*ByGrid(method, name), {&point, 1}, {&height, 1}, Direction::Forward), 1u) << name;
        EXPECT_NEAR((point.x + 98.5) * 3600, -2, 1e-6) << name;
        EXPECT_NEAR((point.y - 30.5) * 3600, 1, 1e-6) << name;
        EXPECT_EQ(height, 7 + rise) << name;
    }
    // A geoid 10 m above the ellipsoid, but for one node that has no value.
    Bytes geoid(true);
    geoid.Add(50.).Add(0.).Add(1.).Add(1.).Add(int32_t{2}).Add(int32_t{3});
    for (const float height : {10.f, 10.f, 10.f, 10.f, 10.f, -88.8888f}) geoid.Add(height);
    Write("geoid.gtx", geoid.text);
    const auto t = FromText<VertTran>("VERTTRAN[\"geoid\"," + ToText(*ByCode<GeogCS>(4258)) + "," +
                                      ToText(*ByCode<VertCS>(4937)) + "," + ToText(*ByCode<VertCS>(5730)) +
                                      ",METHOD[\"Geoid_Grid\"],PARAMETER[\"geoid.gtx\",0.0]]");
    ASSERT_TRUE(t);
    std::vector<double> heights{110, 110};
    EXPECT_EQ(Apply(*t, std::array<WKSPoint, 2>{{{0.5, 50.5}, {1.5, 50.5}}}, heights, Direction::Forward), 1u);
    EXPECT_EQ(heights[0], 100);
    EXPECT_TRUE(std::isnan(heights[1]));
}

// The registry names no system for its points, and the file holds millimetres.
TEST_F(GridFiles, LeadFromOneLevellingToAnother) {
    Bytes shifts(true);
    shifts.Add(39.).Add(-106.).Add(1.).Add(1.).Add(int32_t{2}).Add(int32_t{2});
    for (int i = 0; i < 4; ++i) shifts.Add(900.f);
    Write("vertconc.gtx", shifts.text);
    std::vector<double> heights{1600};
    EXPECT_EQ(Apply(*ByCode<VertTran>(7970), std::array<WKSPoint, 1>{{{-105.5, 39.7}}}, heights, Direction::Forward),
              1u);
    EXPECT_NEAR(heights[0], 1600.9, 1e-9);
}

// A picture from the north pole on, whose last column lies beside the first.
TEST_F(GridFiles, APictureGoesRoundTheGlobe) {
    Bytes geoid(true);
    geoid.text = "P5\n# Offset -5\n# Scale 0.5\n4 3\n65535\n";
    for (const uint16_t grey : {0, 0, 0, 0, 10, 20, 30, 40, 90, 90, 90, 90}) geoid.Add(grey);
    Write("geoid.pgm", geoid.text);
    const auto grid = ReadGrid(folder_ / "geoid.pgm");
    for (const auto& [longitude, latitude, height] : {std::tuple{90., 0., 5.},
                                                      {45., 0., 2.5},
                                                      {315., 0., 7.5},
                                                      {-45., 0., 7.5},
                                                      {10., 90., -5.},
                                                      {0., -45., 20.}}) {
        EXPECT_NEAR(grid->At(longitude, latitude)[0], height, 1e-12) << longitude << " " << latitude;
    }
}

TEST_F(GridFiles, ProblemsNameTheFile) {
    const std::string whole = NTv2(false);
    std::string liar = whole;
    const int32_t many = 0x7FFFFFFF;
    std::memcpy(&liar[11 * 16 + 10 * 16 + 8], &many, 4);
    const std::string circle = std::string(whole).replace(whole.find("NONE"), 4, "FINE");
    const std::string ofHeights = "P5\n# Offset 0\n# Scale 1\n2 2\n65535\n12345678";
    for (const std::string& content :
         {std::string(), whole.substr(0, 100), whole.substr(0, whole.size() - 1), liar, circle, ofHeights}) {
        Write("damaged.gsb", content);
        std::string problem;
        EXPECT_EQ(LoadGrid(*ByGrid("NTv2", "damaged.gsb"), &problem), GridState::Unavailable);
        EXPECT_NE(problem.find("damaged.gsb"), problem.npos) << problem;
    }
    // From the second system to the first.
    const auto ends = ByGrid("NTv2", "damaged.gsb");
    Write("damaged.gsb", NTv2(false, ends->to->datum->spheroid->semiMajor, ends->from->datum->spheroid->semiMajor));
    EXPECT_EQ(LoadGrid(*ByGrid("NTv2", "damaged.gsb")), GridState::Unavailable);
    Write("damaged.gsb", NTv2(false, 0, 0, "NAD83", "NAD27"));
    EXPECT_EQ(LoadGrid(*ByGrid("NTv2", "damaged.gsb")), GridState::Unavailable);
    // Under the name that a missing file is told by, and in any case.
    Write("Dataset_Whole.GSB", whole);
    EXPECT_EQ(LoadGrid(*ByGrid("NTv2", "Dataset_whole")), GridState::Loaded);

    std::string problem;
    const auto missing = ByGrid("NTv2", "missing");
    EXPECT_EQ(LoadGrid(*missing, &problem), GridState::Unavailable);
    EXPECT_EQ(GridFileOf(*missing), "missing.gsb");
    EXPECT_NE(problem.find(folder_.string()), problem.npos) << problem;
    // It goes on without the grid.
    WKSPoint point{1, 45};
    EXPECT_EQ(Apply(*missing, {&point, 1}, {}, Direction::Forward), 1u);
    EXPECT_NEAR(point.x, 1, 1e-15);
    // Until the file comes.
    Write("missing.gsb", whole);
    const auto begin = std::chrono::steady_clock::now();
    while (LoadGrid(*missing) == GridState::Unavailable) {
        ASSERT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(30));
    }
    // Nothing outside the data folders is opened.
    Write("../outside.gsb", whole);
    EXPECT_EQ(LoadGrid(*ByGrid("NTv2", "../outside.gsb")), GridState::Unavailable);
    // Unless the program itself has named it.
    const auto outside = std::filesystem::weakly_canonical(folder_ / "../outside.gsb");
    EXPECT_EQ(LoadGrid(*ByGrid("NTv2", outside.c_str())), GridState::Unavailable);
    AllowDataFile(outside);
    EXPECT_EQ(LoadGrid(*ByGrid("NTv2", outside.c_str())), GridState::Loaded);
    std::filesystem::remove(outside);
}

}  // namespace
}  // namespace ZEPH::projection
