/*
 * Loads tab-separated tables from the data folders and finds their rows by integer code. A table
 * is read as one string on first request; its constructor notes where each coded line starts, and
 * fields are cut out and parsed only when asked for. Codes and offsets form two parallel lists in
 * ascending order of code, which the binary search depends on. Rows and fields are views into the
 * table's string, which is kept for the life of the process.
 */
#include "projection/definitions/Tables.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <fstream>
#include <limits>
#include <numeric>
#include <sstream>
#include <stdexcept>

#include "platform/base/Text.h"
#include "projection/base/DataFiles.h"
#include "projection/base/Lazy.h"
#include "zeph/Automation.h"
#include "zeph/ComPtr.h"

namespace ZEPH::projection {

namespace {

// In the order of TableFile
constexpr const char* kNames[kTableFiles] = {
    "areas",           "compound_crs",    "concatenated_transformations",
    "datums",          "datum_names",     "geodetic_3d_crs",
    "geographic_crs",  "methods",         "parameters",
    "prime_meridians", "projected_crs",   "spheroids",
    "supersessions",   "transformations", "units",
    "vertical_datums", "vertical_crs",
};

// Empty when it cannot be read.
std::string ContentOf(const std::filesystem::path& path) {
    // Opening at the end makes tellg give the size; binary mode keeps that equal to the bytes
    // read.
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    const std::streamoff size = file ? static_cast<std::streamoff>(file.tellg()) : -1;
    // The limit also keeps offsets within uint32_t: two files below 2^31 bytes, joined, stay below
    // 2^32.
    if (size <= 0 || size >= std::numeric_limits<int32_t>::max()) return {};
    std::string content(static_cast<size_t>(size), '\0');
    file.seekg(0);
    if (!file.read(content.data(), size)) return {};
    // Without a final newline, the first row appended from another file would run into the last
    // one here.
    if (content.back() != '\n') content += '\n';
    return content;
}

// Callers know no more than that something failed. This tells them why.
void PostProblem(const std::string& problem) {
    ComPtr<ICreateErrorInfo> error;
    if (Failed(CreateErrorInfo(error.Receive()))) return;
    std::u16string text = ToUtf16(problem);
    error->SetDescription(text.data());
    SetErrorInfo(0, Query<IErrorInfo>(error).Get());
}

// The registry's rows, and behind them the library's own for what the registry lacks; their codes lie above the others.
std::string Read(const std::string& name) {
    std::string tried;
    // The first folder with a readable table wins, and the library's own rows come from that same
    // folder.
    for (const std::filesystem::path& folder : DataFolders()) {
        const std::filesystem::path path = folder / "epsg" / (name + ".tsv");
        if (std::string content = ContentOf(path); !content.empty()) {
            const std::string own = ContentOf(folder / "own" / (name + ".tsv"));
            // Skips the header line of the own rows. When there are none, npos + 1 wraps to 0 and
            // nothing is appended.
            return content.append(own, std::min(own.find('\n') + 1, own.size()));
        }
        tried += " " + path.string();
    }
    const std::string problem = "cannot read the registry's table" + tried;
    PostProblem(problem);
    throw std::runtime_error(problem);
}

// Columns count from 0, and a missing one gives an empty text. In "a\tb\tc", column 1 drops "a\t"
// and returns "b".
std::string_view Field(std::string_view line, size_t column) {
    for (; column > 0; --column) {
        const size_t tab = line.find('\t');
        if (tab == line.npos) return {};
        line.remove_prefix(tab + 1);
    }
    return line.substr(0, line.find('\t'));
}

// The whole text has to be a number: "12x" and an empty field both give `otherwise`.
template <class Number>
Number Parse(std::string_view text, Number otherwise) {
    Number value;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    return error == std::errc{} && end == text.data() + text.size() ? value : otherwise;
}

}  // namespace

std::string_view Row::Text(size_t column) const { return Field(line_, column); }
int Row::Integer(size_t column) const { return Parse(Text(column), 0); }
double Row::Number(size_t column) const { return Parse(Text(column), std::numeric_limits<double>::quiet_NaN()); }

const Table& Table::Of(TableFile file) {
    // Allocated and never deleted, so threads still running at process exit can go on reading.
    static const auto& tables = *new std::array<Lazy<Table>, kTableFiles>;
    const auto index = static_cast<size_t>(file);
    return tables[index].Get([&] { return Read(kNames[index]); });
}

Table::Table(std::string content) : content_(std::move(content)) {
    const std::string_view text = content_;
    for (size_t start = text.find('\n') + 1; start < text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        // Lines whose first field is no number, or is 0, get no entry and cannot be found.
        if (const int code = Parse(Field(text.substr(start, end - start), 0), 0)) {
            codes_.push_back(code);
            offsets_.push_back(static_cast<uint32_t>(start));
        }
        start = end + 1;
    }
    if (std::ranges::is_sorted(codes_)) return;

    // Sorts positions first, while codes_ is still in file order, so the offsets can follow: codes
    // 7, 3, 5 give the order 1, 2, 0. Being stable, it leaves the earliest of several equal codes
    // in front, where lower_bound finds it.
    std::vector<uint32_t> order(codes_.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](uint32_t i) { return codes_[i]; });
    std::vector<uint32_t> offsets;
    for (uint32_t i : order) offsets.push_back(offsets_[i]);
    offsets_ = std::move(offsets);
    std::ranges::sort(codes_);
}

Row Table::At(size_t index) const {
    if (index >= Size()) return {};
    const std::string_view rest = std::string_view(content_).substr(offsets_[index]);
    return Row(rest.substr(0, rest.find('\n')));
}

// Size() stands for an unknown code; At turns it into an empty row, so Find needs no check.
size_t Table::IndexOf(int code) const {
    const auto found = std::ranges::lower_bound(codes_, code);
    return found != codes_.end() && *found == code ? static_cast<size_t>(found - codes_.begin()) : Size();
}

Row Table::Find(int code) const { return At(IndexOf(code)); }

double ListItem::Number() const { return Parse(value, std::numeric_limits<double>::quiet_NaN()); }

// Takes one item off the front of the list. "5=1.5@7;6=2" gives code 5, value 1.5 and unit 7, and
// leaves "6=2", whose unit then reads as 0. The value is a view into the list's text and must not
// outlive it.
bool NextItem(std::string_view& list, ListItem& item) {
    if (list.empty()) return false;
    const size_t end = std::min(list.find(';'), list.size());
    const std::string_view text = list.substr(0, end);
    list.remove_prefix(std::min(end + 1, list.size()));
    const size_t equals = std::min(text.find('='), text.size()), at = std::min(text.find('@', equals), text.size());
    item.code = Parse(text.substr(0, equals), 0);
    item.value = text.substr(std::min(equals + 1, at), at - std::min(equals + 1, at));
    item.unit = Parse(text.substr(std::min(at + 1, text.size())), 0);
    return true;
}

}  // namespace ZEPH::projection
