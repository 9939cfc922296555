// The registry's tables: each file is read when first asked for, its rows are found by code
// and taken apart only when somebody looks at them.

#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace ZEPH::projection {

enum class TableFile : uint8_t {
    Areas,
    CompoundSystems,
    ConcatenatedTransformations,
    Datums,
    DatumNames,
    Geodetic3DSystems,
    GeographicSystems,
    Methods,
    Parameters,
    PrimeMeridians,
    ProjectedSystems,
    Spheroids,
    Supersessions,
    Transformations,
    Units,
    VerticalDatums,
    VerticalSystems,
};
inline constexpr size_t kTableFiles = 17;

// One line of a table. Columns count from 0; one that the line does not have is empty.
class Row {
public:
    Row() = default;
    explicit Row(std::string_view line) : line_(line) {}

    explicit operator bool() const { return !line_.empty(); }
    std::string_view Text(size_t column) const;
    int Integer(size_t column) const;                             // 0 when there is none
    double Number(size_t column) const;                           // NaN when there is none
    bool IsDeprecated() const { return line_.ends_with("\t1"); }  // in the tables that say so, by their last column

private:
    std::string_view line_;
};

class Table {
public:
    // Throws std::runtime_error, which names the file, when it cannot be read.
    static const Table& Of(TableFile);

    explicit Table(std::string content);
    Table(const Table&) = delete;  // rows point into the content

    size_t Size() const { return codes_.size(); }
    std::span<const int> Codes() const { return codes_; }  // ascending; a code may repeat
    Row At(size_t index) const;
    size_t IndexOf(int code) const;  // Size() when there is none
    Row Find(int code) const;        // the first row of the code, or an empty one

private:
    std::string content_;
    std::vector<int> codes_;
    std::vector<uint32_t> offsets_;  // where each row begins
};

// One item of a list "code=value@unit;..." or "code=value;...".
struct ListItem {
    int code;
    std::string_view value;
    int unit;  // 0 when the list names none

    double Number() const;  // of the value; NaN when it is none
};

// Takes the next item off the front of the list; false at its end.
bool NextItem(std::string_view& list, ListItem& item);

}  // namespace ZEPH::projection
