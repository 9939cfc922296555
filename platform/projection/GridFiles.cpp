// The formats of grid files. No number in a file is trusted before the file's size has confirmed it.

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <fstream>
#include <limits>
#include <stdexcept>

#include "platform/projection/Grids.h"

namespace ZEPH::projection {

namespace fs = std::filesystem;

namespace {

constexpr double kSecond = 1. / 3600;
// Marks a node without a value. ReadPgm also starts its offset and scale with it, so that a
// missing one fails the test for finite numbers.
constexpr float kNoNode = std::numeric_limits<float>::quiet_NaN();

// Holds the whole file in memory, so that Get can test each offset against the real size. What
// does not fit ends in Fail, which throws.
class File {
public:
    explicit File(const fs::path& path) : path_(path) {
        std::ifstream file(path, std::ios::binary | std::ios::ate);
        const std::streamoff size = file.tellg();
        if (!file || size < 0 || size > kMaxSize) Fail("it cannot be read");
        content_.resize(static_cast<size_t>(size));
        file.seekg(0).read(content_.data(), size);
        if (!file) Fail("it cannot be read");
    }

    [[noreturn]] void Fail(const char* reason) const {
        throw std::runtime_error("The grid file " + path_.string() + " is of no use: " + reason + ".");
    }

    const fs::path& Path() const { return path_; }
    std::string_view Content() const { return content_; }
    // Subtracts instead of adding, since at + size could wrap round for offsets computed from a
    // file's own numbers.
    bool Has(size_t at, size_t size) const { return at <= content_.size() && size <= content_.size() - at; }
    void SetBigEndian(bool big) { big_ = big; }

    // Copies the bytes because an offset need not be aligned for T. Turning them round presumes a
    // little-endian machine.
    template <class T>
    T Get(size_t at) const {
        if (!Has(at, sizeof(T))) Fail("it ends too early");
        std::array<char, sizeof(T)> bytes;
        std::memcpy(bytes.data(), &content_[at], sizeof(T));
        if (big_) std::reverse(bytes.begin(), bytes.end());
        return std::bit_cast<T>(bytes);
    }

    // Columns and rows that stand as numbers in a file; `bytes` is what each node takes of it.
    void CheckNodes(int64_t columns, int64_t rows, size_t at, size_t bytes) const {
        // Bounding both numbers by 2^31 keeps their product at 2^62 or less, which int64_t holds.
        // std::min turns an offset beyond the end into zero remaining bytes instead of a huge
        // number.
        const bool sane = columns >= 2 && rows >= 2 && columns <= kMaxSize && rows <= kMaxSize;
        if (!sane ||
            static_cast<uint64_t>(columns * rows) > (content_.size() - std::min(at, content_.size())) / bytes) {
            Fail("it has not the nodes that it claims");
        }
    }

    void CheckTable(const GridTable& table) const {
        // Columns and rows have to be set before, as the far edges are tested too. The comparisons
        // are written so that NaN fails them, hence !(x > 0) and not x <= 0.
        const bool onGlobe = std::abs(table.west) <= 360 && std::abs(table.south) <= 90 && table.North() <= 90 + 1e-6;
        if (!onGlobe || !(table.columnWidth > 0) || !(table.rowHeight > 0) ||
            !(table.East() - table.west <= 360 + 1e-6)) {
            Fail("it lies nowhere on the globe");
        }
    }

private:
    static constexpr int64_t kMaxSize = int64_t{1} << 31;

    fs::path path_;
    std::string content_;
    bool big_ = false;
};

// Sub-grids, each with its place in a parent. Longitudes and their shifts count to the west.
std::shared_ptr<const Grid> ReadNTv2(File& file) {
    // A record is an 8-byte label and an 8-byte value. ReadGrid has made sure of the first 11
    // records, which text needs as it does not go through Get.
    constexpr size_t kRecord = 16, kHeader = 11 * kRecord;
    const auto text = [&](size_t at) { return std::string(file.Content().substr(at + 8, 8)); };
    const std::string unitName = text(3 * kRecord);
    const double unit = unitName.starts_with("SECONDS") ? kSecond : unitName.starts_with("MINUTES") ? 1. / 60 : 1;
    if (unit == 1 && !unitName.starts_with("DEGREES")) file.Fail("its unit is unknown");

    const int32_t count = file.Get<int32_t>(2 * kRecord + 8);
    std::vector<GridTable> tables;
    std::vector<std::string> names, parents;
    size_t at = kHeader;
    for (int32_t i = 0; i < count; ++i) {
        if (!file.Has(at, kHeader)) file.Fail("it ends too early");
        const auto number = [&](size_t record) { return file.Get<double>(at + record * kRecord + 8) * unit; };
        // The file counts longitudes to the west and the table to the east: a western limit of
        // 36000 seconds becomes -10 degrees.
        const double south = number(4), north = number(5), east = -number(6), west = -number(7);
        GridTable table{west, south, number(9), number(8)};
        // There is one node more than there are steps: from -10 to -8 degrees by 0.5 there are 4
        // steps and 5 columns.
        const double columns = std::round((east - west) / table.columnWidth) + 1;
        const double rows = std::round((north - south) / table.rowHeight) + 1;
        // Compared as doubles before the casts below, because a spacing of zero gives infinity or
        // NaN, which fail here.
        if (!(columns >= 2 && rows >= 2 && columns * rows == file.Get<int32_t>(at + 10 * kRecord + 8))) {
            file.Fail("it has not the nodes that it claims");
        }
        names.push_back(text(at));
        parents.push_back(text(at + kRecord));
        at += kHeader;
        // The offset has moved past the header, so this measures the room for nodes alone.
        file.CheckNodes(static_cast<int64_t>(columns), static_cast<int64_t>(rows), at, kRecord);
        table.columns = static_cast<size_t>(columns);
        table.rows = static_cast<size_t>(rows);
        file.CheckTable(table);
        table.values.resize(table.columns * table.rows * 2);
        for (size_t row = 0; row < table.rows; ++row) {
            for (size_t column = table.columns; column-- > 0; at += kRecord) {   // from the east
                // The first record of a row goes to the last column, column 4 of 5.
                float* node = &table.values[(row * table.columns + column) * 2];
                // The file puts the latitude shift first, the grid has longitude first.
                node[0] = file.Get<float>(at + 4);
                node[1] = file.Get<float>(at);
            }
        }
        tables.push_back(std::move(table));
    }
    if (tables.empty()) file.Fail("it has no grid");

    // Those without a parent first.
    std::vector<size_t> order;
    // Gives names.size() for a sub-grid whose parent is not among the names or is itself. Of equal
    // names the first counts.
    const auto parentOf = [&](size_t i) {
        const auto parent = std::ranges::find(names, parents[i]);
        return parent == names.end() || parents[i] == names[i] ? names.size() : size_t(parent - names.begin());
    };
    for (size_t i = 0; i < tables.size(); ++i) {
        if (parentOf(i) == names.size()) order.push_back(i);
    }
    // With A on top, B inside A and C on top, the order is A, C, B and top is 2.
    const size_t top = order.size();
    for (size_t i = 0; i < tables.size(); ++i) {
        if (parentOf(i) != names.size()) order.push_back(i);
    }
    std::vector<GridTable> ordered;
    for (const size_t i : order) ordered.push_back(std::move(tables[i]));
    // The links hold places in the new order, not in the file: in that example A gets 2, the place
    // of B. parentOf still works after the tables have moved, as it looks at names and parents
    // only.
    for (size_t place = top; place < order.size(); ++place) {
        const auto parent = std::ranges::find(order, parentOf(order[place]));
        ordered[parent - order.begin()].finer.push_back(place);
    }
    return std::make_shared<Grid>(std::move(ordered), top, 2, Grid::Values{-unit, unit});
}

// Several tables over the same nodes, one for each component, become one.
std::shared_ptr<const Grid> Join(const File& file, std::vector<GridTable> parts, const Grid::Values& factors,
                                 Grid::Interpolation interpolation) {
    GridTable table = parts[0];
    table.values.resize(parts[0].values.size() * parts.size());
    for (size_t part = 0; part < parts.size(); ++part) {
        const GridTable& p = parts[part];
        // Equal columns and rows also ensure that each part has as many values as the first, on
        // which the writes below depend.
        if (p.west != table.west || p.south != table.south || p.columns != table.columns || p.rows != table.rows ||
            p.columnWidth != table.columnWidth || p.rowHeight != table.rowHeight) {
            file.Fail("its partner covers other places");
        }
        // Interleaves the components by node: with two parts, node 3 has its values at 6 and 7.
        for (size_t i = 0; i < p.values.size(); ++i) table.values[i * parts.size() + part] = p.values[i];
    }
    // Round the globe, the first column follows the last.
    if (std::abs(table.columns * table.columnWidth - 360) < 1e-6) {
        std::vector<float> closed;
        const size_t width = table.columns * parts.size();
        for (size_t row = 0; row < table.rows; ++row) {
            const auto start = table.values.begin() + row * width;
            closed.insert(closed.end(), start, start + width);
            closed.insert(closed.end(), start, start + parts.size());
        }
        table.values = std::move(closed);
        ++table.columns;
    }
    std::vector<GridTable> tables;
    tables.push_back(std::move(table));
    return std::make_shared<Grid>(std::move(tables), 1, parts.size(), factors, interpolation);
}

// One half of a pair .las, .los. Records have the length of a row with a number before it.
GridTable ReadLas(File& file) {
    // Tells the byte order by the number of columns, first read as little-endian: 100 written the
    // other way comes out as 0x64000000. The cast makes a negative result large too.
    file.SetBigEndian(static_cast<uint32_t>(file.Get<int32_t>(64)) > 0xFFFF);
    const int32_t columns = file.Get<int32_t>(64), rows = file.Get<int32_t>(68);
    GridTable table{file.Get<float>(76), file.Get<float>(84), file.Get<float>(80), file.Get<float>(88)};
    const size_t record = (size_t{4} * columns) + 4;
    file.CheckNodes(columns, rows, record, 4);
    if (!file.Has(record, record * rows)) file.Fail("it ends too early");
    table.columns = columns;
    table.rows = rows;
    file.CheckTable(table);
    // Both counts begin at 1, past the header record and past the number before each row. With 10
    // columns a record has 44 bytes and the first node stands at 48.
    for (size_t row = 1; row <= table.rows; ++row) {
        for (size_t column = 1; column <= table.columns; ++column) {
            table.values.push_back(file.Get<float>(row * record + column * 4));
        }
    }
    return table;
}

std::shared_ptr<const Grid> ReadLasLos(File& file) {
    fs::path partner = file.Path();
    partner.replace_extension(file.Path().extension() == ".LAS" ? ".LOS" : ".los");
    File los(partner);
    // Longitude is component 0, so the .los half leads; its shifts count to the west, hence the
    // minus sign.
    return Join(file, {ReadLas(los), ReadLas(file)}, {-kSecond, kSecond}, Grid::Interpolation::Linear);
}

// The corner, the spacing, the numbers of rows and columns, and a 1. Some files have the length of each record
// before and behind it.
GridTable ReadBinary(File& file) {
    constexpr size_t kHeader = 44;
    // Tries both layouts in both byte orders. A 1 read in the wrong order is 0x01000000 and does
    // not pass.
    for (const size_t mark : {0, 4}) {
        for (const bool big : {false, true}) {
            file.SetBigEndian(big);
            if (!file.Has(0, kHeader + 2 * mark) || file.Get<int32_t>(mark + 40) != 1) continue;
            const int32_t rows = file.Get<int32_t>(mark + 32), columns = file.Get<int32_t>(mark + 36);
            if (rows < 2 || columns < 2) continue;
            const size_t record = size_t{4} * columns + 2 * mark, start = kHeader + 2 * mark;
            // The size must match to the byte. With marks and 10 columns a row takes 48 bytes and
            // the rows begin at 52.
            if (file.Content().size() != start + record * rows) continue;
            GridTable table{file.Get<double>(mark + 8), file.Get<double>(mark), file.Get<double>(mark + 24),
                            file.Get<double>(mark + 16)};
            table.columns = columns;
            table.rows = rows;
            file.CheckTable(table);
            for (size_t row = 0; row < table.rows; ++row) {
                for (size_t column = 0; column < table.columns; ++column) {
                    table.values.push_back(file.Get<float>(start + row * record + mark + column * 4));
                }
            }
            return table;
        }
    }
    file.Fail("its format is unknown");
}

// Latitude, longitude and, in some sets, ellipsoidal height have files of their own.
std::shared_ptr<const Grid> ReadBinarySet(File& file) {
    std::string name = file.Path().filename().string();
    const size_t at = name.find(".lat.");
    if (at == name.npos) return Join(file, {ReadBinary(file)}, {1}, Grid::Interpolation::Quadratic);
    // Changes name itself. Each kind has three letters, so the position stays right for the next
    // call: a.lat.b, a.lon.b, a.eht.b.
    const auto partner = [&](const char* kind) { return file.Path().parent_path() / name.replace(at + 1, 3, kind); };
    File longitudes(partner("lon"));
    std::vector<GridTable> parts{ReadBinary(longitudes), ReadBinary(file)};
    if (const fs::path heights = partner("eht"); fs::exists(heights)) {
        File heightFile(heights);
        parts.push_back(ReadBinary(heightFile));
    }
    // Without a height file there are two components, and the third factor belongs to none.
    return Join(file, std::move(parts), {kSecond, kSecond, 1}, Grid::Interpolation::Quadratic);
}

std::shared_ptr<const Grid> ReadGtx(File& file) {
    constexpr size_t kHeader = 40;
    file.SetBigEndian(true);
    GridTable table{file.Get<double>(8), file.Get<double>(0), file.Get<double>(24), file.Get<double>(16)};
    const int32_t rows = file.Get<int32_t>(32), columns = file.Get<int32_t>(36);
    file.CheckNodes(columns, rows, kHeader, 4);
    table.columns = columns;
    table.rows = rows;
    file.CheckTable(table);
    for (size_t i = 0; i < table.columns * table.rows; ++i) {
        const float value = file.Get<float>(kHeader + i * 4);
        // A narrow range is tested because a decimal mark for an empty node has no exact float.
        table.values.push_back(value > -88.89f && value < -88.88f ? kNoNode : value);
    }
    return Join(file, {std::move(table)}, {1}, Grid::Interpolation::Linear);
}

// A picture with 16 bits a pixel, whose comments say what a step of grey means. It begins at the north pole.
std::shared_ptr<const Grid> ReadPgm(File& file) {
    std::string_view rest = file.Content();
    const auto takeLine = [&] {
        const size_t end = rest.find('\n');
        if (end == rest.npos || end > 1000) file.Fail("it ends too early");
        const std::string line(rest.substr(0, end));
        rest.remove_prefix(end + 1);
        return line;
    };
    // Leaves number as it was when the label or the digits do not fit, so NaN survives until the
    // test below.
    const auto numberAfter = [](const std::string& line, std::string_view label, double& number) {
        if (!line.starts_with(label)) return;
        std::from_chars(line.data() + label.size(), line.data() + line.size(), number);
    };
    takeLine();
    double offset = kNoNode, scale = kNoNode;
    std::string sizes = takeLine();
    for (; sizes.starts_with('#'); sizes = takeLine()) {
        numberAfter(sizes, "# Offset ", offset);
        numberAfter(sizes, "# Scale ", scale);
    }
    int columns = 0, rows = 0;
    const char* end = sizes.data() + sizes.size();
    // From "1440 721" this takes the columns, skips one character and takes the rows. What cannot
    // be read stays 0 and fails in CheckNodes, before the divisions.
    const auto first = std::from_chars(sizes.data(), end, columns);
    if (first.ptr != end) std::from_chars(first.ptr + 1, end, rows);
    if (takeLine() != "65535" || !std::isfinite(offset) || !std::isfinite(scale)) file.Fail("its format is unknown");

    const size_t start = file.Content().size() - rest.size();
    file.CheckNodes(columns, rows, start, 2);
    // The columns go round without repeating the first, which Join adds; the rows include both
    // poles. 1440 by 721 gives 0.25 degrees each way.
    GridTable table{0, -90, 360. / columns, 180. / (rows - 1)};
    table.columns = columns;
    table.rows = rows;
    file.SetBigEndian(true);
    table.values.resize(table.columns * table.rows);
    for (size_t i = 0; i < table.values.size(); ++i) {
        const size_t row = table.rows - 1 - i / table.columns;
        table.values[row * table.columns + i % table.columns] =
            static_cast<float>(offset + scale * file.Get<uint16_t>(start + i * 2));
    }
    return Join(file, {std::move(table)}, {1}, Grid::Interpolation::Linear);
}

}  // namespace

// The first bytes decide where they can, the extension only after them. Other names fall to
// ReadBinarySet, where ReadBinary tests the format and throws if it is not met.
std::shared_ptr<const Grid> ReadGrid(const fs::path& path) {
    File file(path);
    if (file.Content().starts_with("P5")) return ReadPgm(file);
    if (file.Content().starts_with("NUM_OREC") && file.Has(0, 11 * 16)) {
        // The header gives its own number of records, 11; if that does not come out in
        // little-endian order, the file is taken as big-endian.
        file.SetBigEndian(file.Get<int32_t>(8) != 11);
        return ReadNTv2(file);
    }
    const fs::path extension = path.extension();
    if (extension == ".las" || extension == ".LAS") return ReadLasLos(file);
    if (extension == ".gtx" || extension == ".GTX") return ReadGtx(file);
    return ReadBinarySet(file);
}

}  // namespace ZEPH::projection
