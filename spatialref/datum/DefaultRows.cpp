#include "spatialref/datum/DefaultRows.h"

#include <system_error>

#include "platform/json/JsonReader.h"
#include "platform/os/Files.h"
#include "projection/base/DataFiles.h"

namespace ZEPH {

std::optional<std::vector<std::vector<int32_t>>> ReadDefaultRows(const char* table, size_t least, size_t most) {
    constexpr size_t kMostBytes = 1 << 24;
    const auto path = projection::FindDataFile(table, "json");
    if (path.empty()) return std::nullopt;
    std::string text;
    try {
        text = ReadFile(path, kMostBytes);
    } catch (const std::system_error&) { return std::nullopt; }
    JsonReader reader(std::move(text));
    std::vector<std::vector<int32_t>> rows;
    std::vector<int32_t> row;
    for (JsonToken token; (token = reader.PeekToken()) != JsonToken::EndOfObject;) {
        if (token == JsonToken::Number) {
            if (row.size() == most || !reader.ReadInteger(row.emplace_back())) return std::nullopt;
            continue;
        }
        if (token == JsonToken::EndOfArray && !row.empty()) {
            if (row.size() < least) return std::nullopt;
            rows.push_back(row);
            row.clear();
        }
        if (!reader.SkipToken()) return std::nullopt;
    }
    return rows;
}

}  // namespace ZEPH
