#include "platform/os/Registry.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <system_error>

#include "platform/os/Files.h"

namespace ZEPH {

static char Lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }

// A key's subkeys follow it at once: the separator comes before all other characters.
bool Registry::WithoutCase::operator()(std::string_view a, std::string_view b) const {
    return std::ranges::lexicographical_compare(a, b, {}, [](char c) { return c == '\\' ? 0 : 1 + static_cast<uint8_t>(Lower(c)); },
                                                [](char c) { return c == '\\' ? 0 : 1 + static_cast<uint8_t>(Lower(c)); });
}

static std::filesystem::path RegistryFile() {
    const auto variable = [](const char* name) -> std::filesystem::path {
        const char* const value = std::getenv(name);
        return value ? value : "";
    };
    if (const auto path = variable("ZEPH_REGISTRY"); !path.empty()) return path;
    // A folder that depends on where the program was started is none of the user's.
    const auto folder = variable("XDG_CONFIG_HOME");
    return (folder.is_absolute() ? folder : "/" / variable("HOME") / ".config") / "zephgeometry/registry";
}

// A line is "[key]" or "type<TAB>name<TAB>text"; backslashes within names and texts are doubled, and a line's end
// is written as \n.
static std::string Escaped(std::string_view text) {
    std::string escaped;
    for (char c : text) {
        if (c == '\\') escaped += "\\\\";
        else if (c == '\n') escaped += "\\n";
        else if (c == '\t') escaped += "\\t";
        else escaped += c;
    }
    return escaped;
}

static std::string Unescaped(std::string_view text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\' || i + 1 == text.size()) plain += text[i];
        else if (const char c = text[++i]; c == 'n') plain += '\n';
        else if (c == 't') plain += '\t';
        else plain += c;
    }
    return plain;
}

Registry::Registry() {
    std::ifstream file(RegistryFile(), std::ios::binary);
    Values* values = nullptr;
    for (std::string line; std::getline(file, line);) {
        if (line.size() >= 2 && line.front() == '[' && line.back() == ']') {
            values = &keys_[Unescaped(std::string_view(line).substr(1, line.size() - 2))];
            continue;
        }
        const size_t first = line.find('\t'), second = first == line.npos ? line.npos : line.find('\t', first + 1);
        if (!values || first != 1 || second == line.npos) continue;
        const auto type = static_cast<RegistryValue::Type>(line[0] - '0');
        if (type != RegistryValue::Text && type != RegistryValue::ExpandableText && type != RegistryValue::Number) continue;
        const std::string_view rest = line;
        (*values)[Unescaped(rest.substr(2, second - 2))] = {type, Unescaped(rest.substr(second + 1))};
    }
}

bool Registry::Save() const {
    std::string content;
    for (const auto& [key, values] : keys_) {
        content += '[' + Escaped(key) + "]\n";
        for (const auto& [name, value] : values) {
            content += std::to_string(value.type) + '\t' + Escaped(name) + '\t' + Escaped(value.text) + '\n';
        }
    }
    const auto path = RegistryFile();
    std::error_code missing;             // shows when the file is written
    std::filesystem::create_directories(path.parent_path(), missing);
    try {
        ReplaceFile(path, content);
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}

bool Registry::HasKey(std::string_view key) const { return keys_.contains(key); }

void Registry::CreateKey(std::string_view key) { keys_.try_emplace(std::string(key)); }

void Registry::DeleteTree(std::string_view key) {
    const std::string below = std::string(key) + '\\';
    const WithoutCase before;
    auto end = keys_.lower_bound(key);
    const auto begin = end;
    if (end != keys_.end() && !before(key, end->first)) ++end;
    while (end != keys_.end() && end->first.size() > below.size() &&
           !before(below, std::string_view(end->first).substr(0, below.size()))) ++end;
    keys_.erase(begin, end);
}

std::optional<RegistryValue> Registry::Get(std::string_view key, std::string_view name) const {
    const auto values = keys_.find(key);
    if (values == keys_.end()) return std::nullopt;
    const auto value = values->second.find(name);
    return value == values->second.end() ? std::nullopt : std::optional(value->second);
}

void Registry::Put(std::string_view key, std::string_view name, RegistryValue value) {
    keys_[std::string(key)][std::string(name)] = std::move(value);
}

}  // namespace ZEPH
