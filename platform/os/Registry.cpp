#include "platform/os/Registry.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <system_error>

#include "platform/base/Text.h"
#include "platform/os/Files.h"

namespace ZEPH {

static constexpr size_t kMostBytes = 16 << 20;

// A key's subkeys follow it at once: the separator comes before all other characters.
bool Registry::WithoutCase::operator()(std::string_view a, std::string_view b) const {
    const auto rank = [](uint8_t c) { return c == '\\' ? 0 : 1 + ToLower(c); };
    return std::ranges::lexicographical_compare(a, b, {}, rank, rank);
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

// Takes what stands before the separator off the text, and the separator too.
static std::string_view TakeUpTo(char separator, std::string_view& text) {
    const std::string_view taken = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(taken.size() + 1, text.size()));
    return taken;
}

void Registry::Parse(std::string_view content) {
    Values* values = nullptr;
    while (!content.empty()) {
        std::string_view line = TakeUpTo('\n', content);
        if (line.starts_with('[') && line.ends_with(']')) {
            values = &keys_[Unescaped(line.substr(1, line.size() - 2))];
        } else if (values && std::ranges::count(line, '\t') >= 2) {
            const std::string_view type = TakeUpTo('\t', line), name = TakeUpTo('\t', line);
            for (const auto known : {RegistryValue::Text, RegistryValue::ExpandableText, RegistryValue::Number}) {
                if (type == std::to_string(known)) (*values)[Unescaped(name)] = {known, Unescaped(line)};
            }
        }
    }
}

Registry::Registry() {
    const auto path = RegistryFile();
    std::error_code unknown;  // shows when the file is read
    if (status(path, unknown).type() == std::filesystem::file_type::not_found) return;
    try {
        Parse(ReadFile(path, kMostBytes));
    } catch (const std::system_error&) { isUnreadable_ = true; }
}

bool Registry::Save() const {
    if (isUnreadable_) return false;
    std::string content;
    for (const auto& [key, values] : keys_) {
        content += '[' + Escaped(key) + "]\n";
        for (const auto& [name, value] : values) {
            content += std::to_string(value.type) + '\t' + Escaped(name) + '\t' + Escaped(value.text) + '\n';
        }
    }
    const auto path = RegistryFile();
    std::error_code missing;  // shows when the file is written
    std::filesystem::create_directories(path.parent_path(), missing);
    try {
        ReplaceFile(path, content);
        return true;
    } catch (const std::system_error&) { return false; }
}

// The key and all below it. Nothing else comes between a key and the same with the lowest character added.
auto Registry::Tree(std::string_view key) const -> std::pair<Keys::const_iterator, Keys::const_iterator> {
    return {keys_.lower_bound(key), keys_.lower_bound(std::string(key) + '\0')};
}

bool Registry::HasKey(std::string_view key) const {
    const auto [first, end] = Tree(key);
    return first != end;
}

void Registry::CreateKey(std::string_view key) { keys_.try_emplace(std::string(key)); }

bool Registry::DeleteTree(std::string_view key) {
    const auto [first, end] = Tree(key);
    if (first == end) return false;
    keys_.erase(first, end);
    return true;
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
