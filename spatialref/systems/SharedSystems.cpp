/*
 * Turns texts and references into definitions, and lets equal definitions become one object. A
 * text is looked up among the recent ones, then parsed, and each half of the result passes through
 * the table of definitions in use before the pair is remembered. That table holds weak pointers
 * and keeps nothing alive, while the recent texts hold their systems firmly. Each store has its
 * own mutex, and neither is held during parsing.
 */
#include "spatialref/systems/SharedSystems.h"

#include <algorithm>
#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

#include "projection/definitions/KeywordText.h"
#include "spatialref/components/Described.h"

namespace ZEPH {

using projection::SystemPair;

namespace {

class DefinitionsInUse {
public:
    template <class System>
    std::shared_ptr<const System> Share(std::shared_ptr<const System> made) {
        std::string text = made ? ToText(*made, projection::TextForm::WithAuthority) : std::string();
        if (text.empty()) return made;
        const std::lock_guard lock(mutex_);
        std::weak_ptr<const projection::Definition>& known = byText_[std::move(text)];
        const auto first = projection::As<System>(known.lock());
        // The same text is not proof enough, so the definitions are compared too. If they differ,
        // the new one takes the entry, and the other lives on only with its holders.
        if (first && projection::Equal(*first, *made)) return first;
        known = made;
        // Sweeping at a moving limit keeps it rare: the 101st text starts the first sweep, and if
        // 40 entries survive it, the next waits until there are more than 180. The entry just
        // written survives, as made still holds it.
        if (byText_.size() > most_) {
            std::erase_if(byText_, [](const auto& entry) { return entry.second.expired(); });
            most_ = 2 * byText_.size() + 100;
        }
        return made;
    }

private:
    std::mutex mutex_;
    std::unordered_map<std::string, std::weak_ptr<const projection::Definition>> byText_;
    size_t most_ = 100;  // texts, before those without a definition go
};

// References that end with the process may still ask.
DefinitionsInUse& InUse() {
    static DefinitionsInUse& inUse = *new DefinitionsInUse;
    return inUse;
}

class RecentTexts {
public:
    std::optional<SystemPair> Find(std::string_view text) {
        const std::lock_guard lock(mutex_);
        return Use(text);
    }

    // Of two threads that read one text at the same moment, the first one's systems go to both.
    SystemPair Add(std::string_view text, const SystemPair& read) {
        const std::lock_guard lock(mutex_);
        // The lock was free while the caller parsed, so another thread may have added this text
        // since Find.
        if (const auto first = Use(text)) return *first;
        if (texts_.size() == kMost) texts_.pop_back();
        texts_.insert(texts_.begin(), {std::string(text), read});
        return read;
    }

private:
    static constexpr size_t kMost = 100;

    struct Text {
        std::string text;
        SystemPair systems;
    };

    // The caller holds mutex_, which cannot be locked twice by one thread.
    std::optional<SystemPair> Use(std::string_view text) {
        const auto found = std::ranges::find(texts_, text, &Text::text);
        if (found == texts_.end()) return std::nullopt;
        // Moves the match to the front and keeps the order of the rest: A B C with C found becomes
        // C A B. The last entry is thus the one unused for longest, which Add drops.
        std::rotate(texts_.begin(), found, found + 1);
        return texts_.front().systems;
    }

    std::mutex mutex_;
    std::vector<Text> texts_;  // the latest first
};

}  // namespace

std::shared_ptr<const projection::CoordSys> Shared(std::shared_ptr<const projection::CoordSys> system) {
    return InUse().Share(std::move(system));
}

SystemPair SystemsFromText(std::string_view text) {
    if (text.empty()) return {};
    static RecentTexts& recent = *new RecentTexts;
    if (const auto systems = recent.Find(text)) return *systems;
    const auto read = projection::PairFromText(text);
    // A text that cannot be read is not remembered, so it is parsed again each time.
    if (!read) return {};
    return recent.Add(text, {InUse().Share(read->horizontal), InUse().Share(read->vertical)});
}

std::optional<SystemPair> SystemsFromPrjText(std::string_view text) {
    const SystemPair systems = SystemsFromText(text);
    if (systems.horizontal || systems.vertical) return systems;
    const auto system = projection::FromKeywordText(text);
    // A keyword text that is recognised but defines no system gives an empty pair, not none.
    return system ? std::optional(SystemPair{*system ? Shared(*system) : nullptr, nullptr}) : std::nullopt;
}

SystemPair SystemsOf(IUnknown* reference) {
    if (const auto own = Query<ISystemSource>(reference)) return own->GetSystems();
    return SystemsFromText(ExportedText(reference));
}

// Points that are projected one by one ask for this: kinds tell as much as a dynamic cast, and sooner.
std::shared_ptr<const projection::ProjCS> MapOf(const SystemPair& systems) {
    const bool isMap = systems.horizontal && systems.horizontal->kinds & projection::kProjectedSystem;
    // The cast is unchecked and relies on the kind bit alone.
    return isMap ? std::static_pointer_cast<const projection::ProjCS>(systems.horizontal) : nullptr;
}

std::shared_ptr<const projection::GeogCS> GeographicOf(const SystemPair& systems) {
    if (!systems.horizontal) return nullptr;
    if (systems.horizontal->kinds & projection::kProjectedSystem) {
        return static_cast<const projection::ProjCS&>(*systems.horizontal).geographic;
    }
    return std::static_pointer_cast<const projection::GeogCS>(systems.horizontal);
}

std::shared_ptr<const projection::GeogCS> RequiredGeographicOf(const SystemPair& systems) {
    auto geographic = GeographicOf(systems);
    if (!geographic) throw FailedCall{E_INVALIDARG};
    return geographic;
}

}  // namespace ZEPH
