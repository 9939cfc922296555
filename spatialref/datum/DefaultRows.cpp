#include "spatialref/datum/DefaultRows.h"

#include "platform/base/Text.h"
#include "platform/json/JsonReader.h"
#include "platform/os/Files.h"
#include "projection/base/DataFiles.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"

namespace ZEPH {

[[noreturn]] static void Refuse(const std::string& file, const std::string& problem, HRESULT result) {
    const std::u16string words = ToUtf16("The default transformations in " + file + " cannot be read: " + problem);
    throw FailedCall{
        PostError(SpatialReferenceEnvironment::kClass, ISpatialReferenceFactory::Id, result, words.c_str())};
}

std::vector<std::vector<int32_t>> ReadDefaultRows(const char* table, size_t least, size_t most) {
    constexpr size_t kMostBytes = 1 << 24;
    const auto missing = std::make_error_code(std::errc::no_such_file_or_directory);
    const std::string file = projection::FindDataFile(table, "json");
    if (file.empty()) Refuse(std::string(table) + ".json", missing.message(), ResultOf(missing));
    std::string content;
    try {
        content = ReadFile(file, kMostBytes);
    } catch (const std::system_error& error) { Refuse(file, error.code().message(), ResultOf(error)); }

    const auto refuse = [&] { Refuse(file, "it is damaged", E_FAIL); };
    JsonReader reader(content);
    std::vector<std::vector<int32_t>> rows;
    std::vector<int32_t> row;
    for (JsonToken token; (token = reader.PeekToken()) != JsonToken::EndOfObject;) {
        if (token == JsonToken::Number) {
            if (row.size() == most || !reader.ReadInteger(row.emplace_back())) refuse();
            continue;
        }
        if (token == JsonToken::EndOfArray && !row.empty()) {
            if (row.size() < least) refuse();
            rows.push_back(row);
            row.clear();
        }
        if (!reader.SkipToken()) refuse();
    }
    return rows;
}

}  // namespace ZEPH
