// Names as identifiers, names compared loosely, and the rows of a table found by such a name.

#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace ZEPH::projection {

// A registry's name as WKT writes it: "WGS 84 / UTM zone 33N" is WGS_84_UTM_zone_33N.
std::string Identifier(std::string_view name);

// At most `size` bytes, cut between characters.
std::string_view CutName(std::string_view name, size_t size);

// Equal for names that mean the same thing in texts of different origin. Case, blanks and punctuation do not
// count; 1984 is 84, metre is meter; a kind before the name (GCS_, D_) and the words "datum", "ensemble" and
// "deprecated" say nothing.
uint64_t NameKey(std::string_view name);
inline bool SameName(std::string_view a, std::string_view b) { return a == b || NameKey(a) == NameKey(b); }

// The words of a name, as NameKey compares them, in ascending order and each once: letters apart from digits, and common
// abbreviations spelled out.
std::vector<std::string> WordsOf(std::string_view name);

using Words = std::vector<std::string>;

// Whether a name is as good as one that is known: in the same words; in some of them, among which no year may be missing;
// in all but the year.
bool AreSame(const Words& given, const Words& known);
bool IsShorterFor(const Words& given, const Words& known);
bool LacksOnlyNumbers(const Words& given, const Words& known);
inline constexpr bool (*kLikenesses[])(const Words&, const Words&) = {AreSame, IsShorterFor, LacksOnlyNumbers};

// One of the names by which something with a code is known.
struct KnownName {
    int code;
    Words words;
};

// A name of the registry. The first of several versions is known without its "v1" too: it bore none before there were
// others.
void AddName(std::vector<KnownName>& names, int code, const Words& words);

// Of the codes with a name like this, the one that fits best; 0 when there is none or several. `fit` answers how well a
// code does, and 0 or false when it doesn't.
template <class IsAlike, class Fit>
int OneNamed(const std::vector<KnownName>& names, const Words& given, IsAlike&& isAlike, Fit&& fit) {
    int found = 0, best = 0;
    bool isAlone = false;
    for (const KnownName& known : names) {
        if (known.code == found || !isAlike(given, known.words)) continue;
        const int its = fit(known.code);
        if (its == 0 || its < best) continue;
        isAlone = its > best;
        found = known.code;
        best = its;
    }
    return isAlone ? found : 0;
}

// Codes by name.
class NameIndex {
public:
    void Add(uint64_t key, int code) { entries_.push_back({key, code}); }
    void Finish();  // after the last Add

    struct Entry {
        uint64_t key;
        int code;

        friend auto operator<=>(const Entry&, const Entry&) = default;
    };
    std::span<const Entry> Find(uint64_t key) const;  // ascending codes

private:
    std::vector<Entry> entries_;
};

}  // namespace ZEPH::projection
