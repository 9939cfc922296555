// The formats of grid files. No number in a file is trusted before the file's size has confirmed it.

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <limits>
#include <map>
#include <set>
#include <stdexcept>
#include <utility>

#include "projection/datum/Grids.h"

namespace ZEPH::projection {

namespace fs = std::filesystem;

namespace {

constexpr double kSecond = 1. / 3600;

// Holds a whole file in memory and reads numbers from it in the byte order last set. The values
// that ValuesOf hands out share ownership of the content, so the tables stay usable after the File
// itself is gone.
class File {
public:
    explicit File(const fs::path& path) : path_(path) {
        std::error_code error;
        const uintmax_t size = fs::file_size(path, error);  // fails for a pipe, on which reading would wait for ever
        if (error || size == 0 || size > kMaxSize) Fail("it cannot be read");
        size_ = size;
        // All threads share it: a program that counts through operator new what each of them takes, as servers do, must
        // not charge it to the one that comes first.
        content_.reset(static_cast<char*>(std::malloc(size_)), std::free);
        if (!content_) throw std::bad_alloc();
        if (!std::ifstream(path, std::ios::binary).read(content_.get(), size)) Fail("it cannot be read");
    }

    [[noreturn]] void Fail(const char* reason) const {
        throw std::runtime_error("The grid file " + path_.string() + " is of no use: " + reason + ".");
    }

    const fs::path& Path() const { return path_; }
    std::string_view Content() const { return {content_.get(), size_}; }
    // Subtracts instead of adding, as at + size could wrap round for a huge claim; the first test
    // makes sure that size_ - at does not.
    bool Has(size_t at, size_t size) const { return at <= size_ && size <= size_ - at; }
    // Counts for later calls of Get and ValuesOf. Values already handed out keep the order that
    // was set when they were made, so it has to be right before ValuesOf is called.
    void SetBigEndian(bool big) { big_ = big; }

    template <class T>
    T Get(size_t at) const {
        if (!Has(at, sizeof(T))) Fail("it ends too early");
        return NumberAt<T>(content_.get() + at, big_);
    }

    // Gives a table the size that the file claims, once its nodes, of `bytes` each, have room from `at` on.
    void SetSize(GridTable& table, int32_t columns, int32_t rows, size_t at, size_t bytes) const {
        // Expects the corner and the spacing to be set already. The minimum keeps the difference
        // from wrapping where a header reaches beyond the end. With 1000 bytes, `at` 40 and 4
        // bytes a node there is room for 240 nodes: 16 by 15 pass, 16 by 16 do not.
        const size_t room = (size_ - std::min(at, size_)) / bytes;
        // The signs come first, because a negative count would turn into a huge one in the casts.
        if (columns < 2 || rows < 2 || size_t(columns) * size_t(rows) > room) {
            Fail("it has not the nodes that it claims");
        }
        table.columns = columns;
        table.rows = rows;
        // North() and East() need the counts, so these are stored before. The conditions are put
        // so that a NaN fails each of them, and 1e-6 leaves room for spacings such as a third of a
        // degree that do not add up exactly.
        const bool onGlobe = std::abs(table.west) <= 360 && std::abs(table.south) <= 90 && table.North() <= 90 + 1e-6;
        if (!onGlobe || !(table.columnWidth > 0) || !(table.rowHeight > 0) ||
            !(table.East() - table.west <= 360 + 1e-6)) {
            Fail("it lies nowhere on the globe");
        }
    }

    // `at` is where the value of the southwestern node stands.
    GridValues ValuesOf(const GridTable& table, ptrdiff_t at, ptrdiff_t toNextColumn, ptrdiff_t toNextRow,
                        GridValues::Format format = GridValues::Format::Float) const {
        const ptrdiff_t bytes = format == GridValues::Format::Float ? 4 : 2;
        const ptrdiff_t along = static_cast<ptrdiff_t>(table.columns - 1) * toNextColumn;
        const ptrdiff_t up = static_cast<ptrdiff_t>(table.rows - 1) * toNextRow;
        // Steps may be negative, so the lowest and the highest address lie at any of the four
        // corners. For 3 by 3 nodes of 2 bytes with the north first, `at` is start + 12, along is
        // 4 and up is -12: first is start, last is start + 16, and the 18 bytes of the nodes are
        // just covered.
        const ptrdiff_t first = at + std::min<ptrdiff_t>(along, 0) + std::min<ptrdiff_t>(up, 0);
        const ptrdiff_t last = at + std::max<ptrdiff_t>(along, 0) + std::max<ptrdiff_t>(up, 0);
        if (first < 0 || last + bytes > static_cast<ptrdiff_t>(size_)) Fail("it ends too early");
        // The pointer leads to the southwestern node but shares ownership of the whole content.
        return {.first = {content_, content_.get() + at},
                .toNextColumn = toNextColumn,
                .toNextRow = toNextRow,
                .isSwapped = big_,
                .format = format};
    }

private:
    static constexpr uintmax_t kMaxSize = uintmax_t{1} << 31;

    fs::path path_;
    std::shared_ptr<char> content_;
    size_t size_ = 0;
    bool big_ = false;
};

// NTv2 files consist of records: a label of 8 bytes and a value of 8, or the four numbers of a node.
constexpr size_t kNTv2Record = 16, kNTv2Header = 11 * kNTv2Record;

// Steps over the label: the value of record 2 in a header at 0 stands at 2 * 16 + 8 = 40.
size_t ValueAt(size_t header, size_t record) { return header + record * kNTv2Record + 8; }

// Filled up with blanks or with zeros.
std::string NTv2Text(const File& file, size_t at) {
    // The caller must have made sure that the header is there, since substr throws if `at` lies
    // beyond the end.
    const std::string_view text = file.Content().substr(at, 8);
    // The length 2 is given because the literal would otherwise end before its zero. Where all 8
    // bytes are filling, npos + 1 wraps to 0 and the text is empty.
    return std::string(text.substr(0, text.find_last_not_of(std::string_view(" \0", 2)) + 1));
}

// A table with the names that tie it to others, until Nest turns these into indices.
struct SubGrid {
    std::string name, parent;
    GridTable table;
};

// Moves `at` behind it. Longitudes count to the west.
SubGrid ReadSubGrid(const File& file, size_t& at, double unit) {
    // The numbers are the places of the records in the header; those left out are not read.
    enum Record { kName, kParent, kSouth = 4, kNorth, kEast, kWest, kRowHeight, kColumnWidth, kNodes };
    if (!file.Has(at, kNTv2Header)) file.Fail("it ends too early");
    const size_t header = at;
    const auto degrees = [&](Record record) { return file.Get<double>(ValueAt(header, record)) * unit; };
    // Only the sign of the limits is turned, not that of the spacing: a western limit of 10
    // degrees becomes -10, while the columns still run east with a positive width.
    GridTable table{-degrees(kWest), degrees(kSouth), degrees(kColumnWidth), degrees(kRowHeight)};
    // With seconds as unit, limits of 36000 in the west and 32400 in the east and a width of 1800
    // become -10, -9 and 0.5, hence 1 / 0.5 + 1 = 3 columns. Rounding takes away what the division
    // leaves over.
    const double columns = std::round((-degrees(kEast) - table.west) / table.columnWidth) + 1;
    const double rows = std::round((degrees(kNorth) - table.south) / table.rowHeight) + 1;
    // This guards the casts below: two factors of at least 2 whose product is an int32_t fit into
    // one themselves. A spacing of 0 gives infinity or NaN, which equals no count.
    if (!(columns >= 2 && rows >= 2 && columns * rows == file.Get<int32_t>(ValueAt(header, kNodes)))) {
        file.Fail("it has not the nodes that it claims");
    }
    at += kNTv2Header;
    file.SetSize(table, static_cast<int32_t>(columns), static_cast<int32_t>(rows), at, kNTv2Record);
    // Each row begins in the east, and each node with the latitude.
    const size_t row = table.columns * kNTv2Record, west = at + row - kNTv2Record;
    // Starts at the western end of the southernmost row and walks back through the file to go
    // east. With 4 columns a row has 64 bytes, and its western node begins 48 bytes behind the
    // row's start.
    const auto values = [&](size_t first) {
        return file.ValuesOf(table, first, -static_cast<ptrdiff_t>(kNTv2Record), row);
    };
    // Grid wants the shift of longitude as component 0, but a node has it second, 4 bytes in.
    table.components = {values(west + 4), values(west)};
    at += table.rows * row;
    return {NTv2Text(file, ValueAt(header, kName)), NTv2Text(file, ValueAt(header, kParent)), std::move(table)};
}

// Those without a parent first, then generation by generation. Answers how many have none.
size_t Nest(const File& file, std::vector<SubGrid> subGrids, std::vector<GridTable>& tables) {
    // The views point into the strings of subGrids, which therefore must not be moved or changed
    // here; below, only the tables are moved out.
    std::set<std::string_view> names;
    for (const SubGrid& subGrid : subGrids) names.insert(subGrid.name);
    std::vector<SubGrid*> order;
    std::map<std::string_view, std::vector<SubGrid*>> children;
    for (SubGrid& subGrid : subGrids) {
        // A grid that names itself as its parent, or one that the file does not have, counts as
        // one without a parent.
        const bool hasParent = subGrid.parent != subGrid.name && names.contains(subGrid.parent);
        (hasParent ? children[subGrid.parent] : order).push_back(&subGrid);
    }
    const size_t top = order.size();
    // The list grows while it is walked. One table is added for each entry, so a place in `order`
    // is also the index in `tables`: with A and B on top and C within A, C gets index 2 and A's
    // list becomes {2}.
    for (size_t i = 0; i < order.size(); ++i) {
        tables.push_back(std::move(order[i]->table));
        // The children are taken out of the map, so that a second grid of the same name does not
        // add them again.
        for (SubGrid* child : std::exchange(children[order[i]->name], {})) {
            tables.back().finer.push_back(order.size());
            order.push_back(child);
        }
    }
    // Two grids that name each other as parent are reached from no grid on top and are missing
    // from the list.
    if (order.size() != subGrids.size()) file.Fail("its grids lie within one another");
    return top;
}

std::shared_ptr<const Grid> ReadNTv2(File& file) {
    enum Record { kRecords, kSubGrids = 2, kUnit, kSystemFrom = 5, kSystemTo, kMajorFrom, kMajorTo = 9 };
    // Has to come before any other number is read. The header says that it has 11 records; read
    // the wrong way round, 11 would be 0x0B000000, so anything but 11 means that the bytes are
    // swapped.
    file.SetBigEndian(file.Get<int32_t>(ValueAt(0, kRecords)) != 11);
    const std::string unitName = NTv2Text(file, ValueAt(0, kUnit));
    const double unit = unitName.starts_with("SECONDS") ? kSecond : unitName.starts_with("MINUTES") ? 1. / 60 : 1;
    // 1 stands for degrees as well as for a name that matched nothing, and only the text tells
    // them apart.
    if (unit == 1 && !unitName.starts_with("DEGREES")) file.Fail("its unit is unknown");

    // A count that is too high needs no limit here, as ReadSubGrid fails as soon as the content is
    // used up.
    const int32_t count = file.Get<int32_t>(ValueAt(0, kSubGrids));
    if (count < 1) file.Fail("it has no grid");
    std::vector<SubGrid> subGrids;
    size_t at = kNTv2Header;
    for (int32_t i = 0; i < count; ++i) subGrids.push_back(ReadSubGrid(file, at, unit));
    std::vector<GridTable> tables;
    const size_t top = Nest(file, std::move(subGrids), tables);
    // With seconds as unit, a stored shift in longitude of 3.6 comes out as -0.001 degrees.
    auto grid = std::make_shared<Grid>(std::move(tables), top, 2, Grid::Values{-unit, unit});  // to the west
    grid->semiMajorFrom = file.Get<double>(ValueAt(0, kMajorFrom));
    grid->semiMajorTo = file.Get<double>(ValueAt(0, kMajorTo));
    grid->systemFrom = NTv2Text(file, ValueAt(0, kSystemFrom));
    grid->systemTo = NTv2Text(file, ValueAt(0, kSystemTo));
    return grid;
}

// A table that goes round the globe gets one more column, which Grid::At reads from column 0: 1440
// columns of 0.25 degrees make 360, and a point at 359.9 then has a neighbour on either side. A
// table that repeats its first column itself comes to 360.25 and stays as it is. The values must
// have been made before, since the file has no bytes for the added column.
std::shared_ptr<const Grid> OfOneTable(GridTable table, size_t components, const Grid::Values& factors,
                                       Grid::Interpolation interpolation) {
    if (std::abs(table.columns * table.columnWidth - 360) < 1e-6) {
        table.isRoundGlobe = true;
        ++table.columns;
    }
    std::vector<GridTable> tables;
    tables.push_back(std::move(table));
    return std::make_shared<Grid>(std::move(tables), 1, components, factors, interpolation);
}

// Several tables over the same nodes, one for each component, become one.
std::shared_ptr<const Grid> Join(const File& file, const std::vector<GridTable>& parts, const Grid::Values& factors,
                                 Grid::Interpolation interpolation) {
    // The order of the parts is that of the components, longitude first, and there may be no more
    // than kMaxComponents. Corner, size and spacing must agree exactly, so that a row and a column
    // mean the same place in all parts.
    GridTable table = parts[0];
    for (size_t part = 1; part < parts.size(); ++part) {
        const GridTable& p = parts[part];
        if (p.west != table.west || p.south != table.south || p.columns != table.columns || p.rows != table.rows ||
            p.columnWidth != table.columnWidth || p.rowHeight != table.rowHeight) {
            file.Fail("its partner covers other places");
        }
        table.components[part] = p.components[0];
    }
    return OfOneTable(std::move(table), parts.size(), factors, interpolation);
}

// One half of a pair .las, .los. Records have the length of a row with a number before it.
GridTable ReadLas(File& file) {
    // A column count is small, so in the wrong order it gets large: 273 is 0x00000111 and would be
    // read as 0x11010000. Each half of a pair is tested for itself.
    file.SetBigEndian(file.Get<uint32_t>(64) > 0xFFFF);
    const int32_t columns = file.Get<int32_t>(64), rows = file.Get<int32_t>(68);
    // The file has west, column width, south, row height; GridTable wants the two corner values
    // first.
    GridTable table{file.Get<float>(76), file.Get<float>(84), file.Get<float>(80), file.Get<float>(88)};
    // The header takes up one record too. With 273 columns a record has 1096 bytes, so the first
    // row begins at 1096 and its values, behind the number, at 1100. A senseless count gives a
    // senseless length, but SetSize refuses it before the length is used.
    const size_t record = (size_t{4} * columns) + 4;
    file.SetSize(table, columns, rows, record, 4);
    table.components[0] = file.ValuesOf(table, record + 4, 4, record);
    return table;
}

std::shared_ptr<const Grid> ReadLasLos(File& file) {
    fs::path partner = file.Path();
    partner.replace_extension(file.Path().extension() == ".LAS" ? ".LOS" : ".los");
    File los(partner);
    // The file of longitudes goes first, as Grid expects, and its sign is turned because it counts
    // to the west.
    return Join(file, {ReadLas(los), ReadLas(file)}, {-kSecond, kSecond}, Grid::Interpolation::Linear);
}

// The corner, the spacing, the numbers of rows and columns, and a 1. Some files have the length of each record
// before and behind it.
GridTable ReadBinary(File& file) {
    constexpr size_t kHeader = 44;
    // Tries both layouts in both byte orders until one fits. The order that fits stays set, and
    // ValuesOf takes it over.
    for (const size_t mark : {0, 4}) {
        for (const bool big : {false, true}) {
            file.SetBigEndian(big);
            // Has is asked first because Get would throw, and a layout that does not fit must only
            // lead on to the next.
            if (!file.Has(0, kHeader + 2 * mark) || file.Get<int32_t>(mark + 40) != 1) continue;
            const int32_t rows = file.Get<int32_t>(mark + 32), columns = file.Get<int32_t>(mark + 36);
            if (rows < 2 || columns < 2) continue;
            const size_t record = size_t{4} * columns + 2 * mark, start = kHeader + 2 * mark;
            // The size must match to the byte. 50 rows of 100 columns need 44 + 50 * 400 = 20044
            // bytes without the lengths, and 52 + 50 * 408 = 20452 with them.
            if (file.Content().size() != start + record * rows) continue;
            // Latitude comes before longitude in the file, for the corner as for the spacing,
            // hence the crossed offsets.
            GridTable table{file.Get<double>(mark + 8), file.Get<double>(mark), file.Get<double>(mark + 24),
                            file.Get<double>(mark + 16)};
            file.SetSize(table, columns, rows, start, 4);
            // Where records carry their length, the first value stands 4 bytes behind the start of
            // its row.
            table.components[0] = file.ValuesOf(table, start + mark, 4, record);
            return table;
        }
    }
    file.Fail("its format is unknown");
}

// Latitude, longitude and, in some sets, ellipsoidal height have files of their own.
std::shared_ptr<const Grid> ReadBinarySet(File& file) {
    std::string name = file.Path().filename().string();
    const size_t at = name.find(".lat.");
    // Without that part in its name, the file is taken as a single grid of heights in metres.
    if (at == name.npos) return OfOneTable(ReadBinary(file), 1, {1}, Grid::Interpolation::Quadratic);
    // This changes `name` itself. It works again for the next kind because each has three letters
    // and `at` stays right: a.lat.b, a.lon.b, a.eht.b.
    const auto partner = [&](const char* kind) { return file.Path().parent_path() / name.replace(at + 1, 3, kind); };
    File longitudes(partner("lon"));
    std::vector<GridTable> parts{ReadBinary(longitudes), ReadBinary(file)};
    if (const fs::path heights = partner("eht"); fs::exists(heights)) {
        File heightFile(heights);
        parts.push_back(ReadBinary(heightFile));
    }
    // Longitudes already count to the east here, so no sign is turned. Heights are in metres and
    // keep their factor of 1; where there are none, the third factor is not used.
    return Join(file, parts, {kSecond, kSecond, 1}, Grid::Interpolation::Quadratic);
}

// Those between the two American levellings are offered in millimetres, but some programs write them anew in metres. No height
// there changes by more than two metres.
bool IsInMillimeters(const File& file, const GridTable& table) {
    if (!file.Path().filename().string().starts_with("vertcon")) return false;
    for (size_t row = 0; row < table.rows; ++row) {
        for (size_t column = 0; column < table.columns; ++column) {
            // One value beyond 10 settles it. Nodes without a value are NaN, for which the
            // comparison is false.
            if (std::abs(table.components[0].At(row, column)) > 10) return true;
        }
    }
    return false;
}

std::shared_ptr<const Grid> ReadGtx(File& file) {
    constexpr size_t kHeader = 40;
    file.SetBigEndian(true);
    GridTable table{file.Get<double>(8), file.Get<double>(0), file.Get<double>(24), file.Get<double>(16)};
    const int32_t rows = file.Get<int32_t>(32), columns = file.Get<int32_t>(36);
    file.SetSize(table, columns, rows, kHeader, 4);
    table.components[0] = file.ValuesOf(table, kHeader, 4, 4 * table.columns);
    // Must be set before IsInMillimeters looks at the table: taken for a height, -88.8888 exceeds
    // 10 and would make metres pass for millimetres.
    table.components[0].none = -88.8888f;
    const double metersPerUnit = IsInMillimeters(file, table) ? 1e-3 : 1;
    return OfOneTable(std::move(table), 1, {metersPerUnit}, Grid::Interpolation::Linear);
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
    // If the number cannot be read, from_chars leaves the variable alone. Offset and scale then
    // stay NaN, and the file is refused below.
    const auto numberAfter = [](const std::string& line, std::string_view label, double& number) {
        if (!line.starts_with(label)) return;
        std::from_chars(line.data() + label.size(), line.data() + line.size(), number);
    };
    takeLine();
    double offset = std::numeric_limits<double>::quiet_NaN(), scale = offset;
    std::string sizes = takeLine();
    for (; sizes.starts_with('#'); sizes = takeLine()) {
        numberAfter(sizes, "# Offset ", offset);
        numberAfter(sizes, "# Scale ", scale);
    }
    int columns = 0, rows = 0;
    const char* end = sizes.data() + sizes.size();
    const auto first = std::from_chars(sizes.data(), end, columns);
    // Steps over the blank, if there is one. A number that is missing stays 0, which SetSize
    // refuses, along with the infinite spacing that may come of it.
    if (first.ptr != end) std::from_chars(first.ptr + 1, end, rows);
    if (takeLine() != "65535" || !std::isfinite(offset) || !std::isfinite(scale)) file.Fail("its format is unknown");

    const size_t start = file.Content().size() - rest.size();
    // Both poles have a row, but the first meridian is not repeated: 1440 columns and 721 rows
    // give 360 / 1440 = 180 / 720 = 0.25 degrees.
    GridTable table{0, -90, 360. / columns, 180. / (rows - 1.)};
    file.SetSize(table, columns, rows, start, 2);
    file.SetBigEndian(true);
    const size_t row = 2 * table.columns;
    GridValues& heights = table.components[0];
    // The southwestern node begins the last row, and going north means going back. With 721 rows
    // of 2880 bytes it stands 720 * 2880 = 2073600 bytes behind the start.
    heights = file.ValuesOf(table, start + (table.rows - 1) * row, 2, -static_cast<ptrdiff_t>(row),
                            GridValues::Format::Unsigned16);
    heights.offset = offset;
    heights.scale = scale;
    return OfOneTable(std::move(table), 1, {1}, Grid::Interpolation::Linear);
}

}  // namespace

// Marks in the content go before the extension, which decides only for formats that have none.
// Whatever is left goes to ReadBinarySet, which fails if no layout fits.
std::shared_ptr<const Grid> ReadGrid(const fs::path& path) {
    File file(path);
    if (file.Content().starts_with("P5")) return ReadPgm(file);
    // Without room for a whole header the file is not taken as NTv2, so ReadNTv2 can read all its
    // records without asking again.
    if (file.Content().starts_with("NUM_OREC") && file.Has(0, kNTv2Header)) return ReadNTv2(file);
    const fs::path extension = path.extension();
    if (extension == ".las" || extension == ".LAS") return ReadLasLos(file);
    if (extension == ".gtx" || extension == ".GTX") return ReadGtx(file);
    return ReadBinarySet(file);
}

}  // namespace ZEPH::projection
