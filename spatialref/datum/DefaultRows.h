// The tables of default transformations in the data folder.

#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace ZEPH {

// Every array of numbers is a row, and the first object that ends ends the table. Nothing when no such table can
// be read, or when one of its rows has fewer or more numbers than it may: half a table would be worse.
std::optional<std::vector<std::vector<int32_t>>> ReadDefaultRows(const char* table, size_t least, size_t most);

}  // namespace ZEPH
