// The tables of default transformations in the data folder.

#pragma once

#include <cstdint>
#include <vector>

namespace ZEPH {

// Every array of numbers is a row, and the first object that ends ends the table. Throws FailedCall, with words that name
// the file, when there is no such table, or when one of its rows has fewer or more numbers than it may: without a table,
// all that is projected would lie beside its place, and nobody would know.
std::vector<std::vector<int32_t>> ReadDefaultRows(const char* table, size_t least, size_t most);

}  // namespace ZEPH
