#include "projection/definitions/Names.h"

#include <algorithm>

namespace ZEPH::projection {

namespace {

constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }
constexpr bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
constexpr bool IsWordChar(char c) { return IsDigit(c) || IsLetter(c) || (c & 0x80); }  // letters of all alphabets

// Calls `use` with each run of letters and digits, and with "plus" for each plus sign.
template <class Use>
void ForEachWord(std::string_view name, Use&& use) {
    for (size_t i = 0; i < name.size();) {
        size_t end = i;
        while (end < name.size() && IsWordChar(name[end])) ++end;
        if (end > i) {
            use(name.substr(i, end - i));
            i = end;
        } else {
            if (name[i] == '+') use("plus");
            ++i;
        }
    }
}

// Compares with lower-case letters.
bool IsWord(std::string_view word, std::string_view lower) {
    return std::ranges::equal(word, lower, {}, [](char c) { return IsLetter(c) ? static_cast<char>(c | 0x20) : c; });
}

}  // namespace

std::string Identifier(std::string_view name) {
    std::string result;
    ForEachWord(name, [&](std::string_view word) {
        if (!result.empty()) result += '_';
        result += word;
    });
    return result;
}

std::string_view CutName(std::string_view name, size_t size) {
    if (name.size() <= size) return name;
    while (size > 0 && (name[size] & 0xC0) == 0x80) --size;
    return name.substr(0, size);
}

uint64_t NameKey(std::string_view name) {
    uint64_t hash = 0xCBF29CE484222325;
    const auto add = [&](char c) { hash = (hash ^ static_cast<uint8_t>(c)) * 0x100000001B3; };
    bool first = true;
    ForEachWord(name, [&](std::string_view word) {
        const bool kind = first && (IsWord(word, "gcs") || IsWord(word, "d"));
        first = false;
        const bool isRemark = IsWord(word, "datum") || IsWord(word, "ensemble") || IsWord(word, "deprecated");
        if (word.size() < name.size() && (kind || isRemark)) return;
        size_t numberEnd = 0;  // of the digits at hand
        for (size_t i = 0; i < word.size(); ++i) {
            const std::string_view rest = word.substr(i);
            if (i >= numberEnd && IsDigit(word[i])) {
                const auto digits = static_cast<size_t>(std::ranges::find_if_not(rest, IsDigit) - rest.begin());
                numberEnd = i + digits;
                if (digits == 4 && rest.starts_with("19")) i += 2;
            } else if (IsWord(rest.substr(0, 5), "metre")) {
                for (char c : std::string_view("meter")) add(c);
                i += 4;
                continue;
            }
            add(IsLetter(word[i]) ? static_cast<char>(word[i] | 0x20) : word[i]);
        }
    });
    return hash;
}

// Latin letters with accents as the plain ones: other software often writes no others.
static std::string WithoutAccents(std::string_view name) {
    constexpr uint32_t kFirst = 0xC0;
    constexpr std::string_view kPlain =
        "AAAAAAACEEEEIIIIDNOOOOOxOUUUUYTsaaaaaaaceeeeiiiidnoooooxouuuuyty"
        "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlL"
        "lLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";
    std::string plain;
    for (size_t i = 0; i < name.size(); ++i) {
        const auto lead = static_cast<uint8_t>(name[i]);
        const uint32_t letter = i + 1 < name.size() ? (lead & 0x1Fu) << 6 | (name[i + 1] & 0x3Fu) : 0;
        const bool hasAccent = lead >= 0xC3 && lead <= 0xC5 && letter >= kFirst;
        plain += hasAccent ? kPlain[letter - kFirst] : name[i];
        i += hasAccent;
    }
    return plain;
}

std::vector<std::string> WordsOf(std::string_view name) {
    std::vector<std::string> words;
    ForEachWord(WithoutAccents(name), [&](std::string_view run) {
        while (!run.empty()) {
            const bool isNumber = IsDigit(run.front());
            const auto end = std::ranges::find_if(run, [&](char c) { return IsDigit(c) != isNumber; });
            std::string word(run.begin(), end);
            run.remove_prefix(word.size());
            if (isNumber && word.size() == 4 && word.starts_with("19")) word.erase(0, 2);
            for (char& c : word) c = IsLetter(c) ? static_cast<char>(c | 0x20) : c;
            if (word == "nad") {
                words.insert(words.end(), {"north", "american"});
            } else if (word == "s") {
                words.push_back("south");
            } else if (word != "gcs" && word != "d" && word != "datum" && word != "ensemble" && word != "adj" &&
                       word != "deprecated") {
                words.push_back(std::move(word));
            }
        }
    });
    std::ranges::sort(words);
    const auto repeated = std::ranges::unique(words);
    words.erase(repeated.begin(), repeated.end());
    return words;
}

bool AreSame(const Words& given, const Words& known) { return !given.empty() && given == known; }

static bool IsNumber(const std::string& word) { return IsDigit(word[0]); }

bool IsShorterFor(const Words& given, const Words& known) {
    return !given.empty() && std::ranges::includes(known, given) &&
           std::ranges::count_if(given, IsNumber) == std::ranges::count_if(known, IsNumber);
}

// Numbers stand before all letters.
bool LacksOnlyNumbers(const Words& given, const Words& known) {
    return !given.empty() && !IsNumber(given.front()) &&
           std::ranges::equal(given, std::ranges::subrange(std::ranges::find_if_not(known, IsNumber), known.end()));
}

void AddName(std::vector<KnownName>& names, int code, const Words& words) {
    names.push_back({code, words});
    Words former = words;
    const auto versionWords = std::erase_if(former, [](const std::string& word) { return word == "v" || word == "1"; });
    if (versionWords == 2) names.push_back({code, std::move(former)});
}

void NameIndex::Finish() {
    std::ranges::sort(entries_);
    const auto repeated = std::ranges::unique(entries_);
    entries_.erase(repeated.begin(), repeated.end());
}

std::span<const NameIndex::Entry> NameIndex::Find(uint64_t key) const {
    const auto found = std::ranges::equal_range(entries_, key, {}, &Entry::key);
    return {found.begin(), found.end()};
}

}  // namespace ZEPH::projection
