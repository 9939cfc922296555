// Coordinate systems that are not the registry's. Equal ones share one definition, as those made from one code do: they
// compare as fast as a pointer, and project with what was prepared once.

#pragma once

#include <optional>
#include <string_view>

#include "projection/definitions/Definitions.h"
#include "zeph/Types.h"

namespace ZEPH {

// The definition that stands for all equal ones in use: this one, if it is the first.
std::shared_ptr<const projection::CoordSys> Shared(std::shared_ptr<const projection::CoordSys> system);

// What the text defines; nothing in either member when it defines no system. The last hundred texts are remembered.
projection::SystemPair SystemsFromText(std::string_view text);

// The same from the text of a projection file, which can also have the older form with a keyword on each line. None when
// it has neither form.
std::optional<projection::SystemPair> SystemsFromPrjText(std::string_view text);

// Answered by the library's own geographic and projected systems only.
struct ISystemSource : Interface<ISystemSource> {
    static constexpr GUID Id = Uuid("068920D9-FB8D-5CEA-9061-69A8F4415022");

    virtual projection::SystemPair GetSystems() const = 0;
};

// The definitions behind any reference, whoever made it; nothing behind null or an unknown system.
projection::SystemPair SystemsOf(IUnknown* reference);

// The pair's projected system, and its geographic one or the one that the map stands on; null where there is none.
std::shared_ptr<const projection::ProjCS> MapOf(const projection::SystemPair& systems);
std::shared_ptr<const projection::GeogCS> GeographicOf(const projection::SystemPair& systems);

// The same for work that needs one: a program can hold systems that define nothing yet. Throws FailedCall with
// E_INVALIDARG for those.
std::shared_ptr<const projection::GeogCS> RequiredGeographicOf(const projection::SystemPair& systems);

}  // namespace ZEPH
