// What ProjectedSystems.cpp, which makes maps, and ProjectedTexts.cpp, which knows them again, have in common.

#pragma once

#include "projection/definitions/Registry.h"
#include "projection/maps/Methods.h"

namespace ZEPH::projection {

inline bool IsGiven(double value) { return !std::isnan(value); }

// How the plane lies on the paper. Any method's axes may count the other way: then they are scaled by -1.
inline bool IsAxisScale(size_t index) { return index == kXScale || index == kYScale; }

const MethodParameter* ParameterAt(const Method&, ParameterIndex);

// Whether the method's own formulas count to the west or south.
bool LaysOwnAxes(const Method&);

// Fits the values to the method. Answers how badly they fit, in parameters that are missing or lay the plane
// otherwise than the method does by itself; or nothing when a value has no meaning there.
std::optional<int> Fit(const Method&, ParameterValues&, const Unit& linear, const Unit& angular);

// The parts of a map, by that of the methods with the name of `named` which suits the values best. None if no method does, or if
// a part is missing.
std::optional<ProjCS> PartsOfMap(std::string_view name, std::shared_ptr<const GeogCS>, const Method* named,
                                 const ParameterValues&, std::shared_ptr<const Unit>);

// As the registry has it, whatever has replaced it since.
std::shared_ptr<const ProjCS> AsRegistered(int code);
bool IsCorrected(int code);  // withdrawn, as it named a wrong datum, meridian or method

// Whether a map's numbers are from a text, which may have rounded them, or stand as they were set.
enum class Source : uint8_t { Text, Numbers };

// The registry's map on this geographic system that shows all points where this one shows them, under whatever name. Null when
// there is none.
std::shared_ptr<const ProjCS> RegisteredMap(const ProjCS&, Source);

// The registry's map under the name of another one that is the same.
std::shared_ptr<const ProjCS> UnderNameOf(const ProjCS& map, const std::shared_ptr<const ProjCS>& entry);

}  // namespace ZEPH::projection
