// How transformations and the registry's rows meet; see Registry.h.

#pragma once

#include "projection/definitions/Registry.h"
#include "projection/datum/Transformations.h"

namespace ZEPH::projection {

std::shared_ptr<const GeogTran> Find(Of<GeogTran>, int code);
std::shared_ptr<const VertTran> Find(Of<VertTran>, int code);
std::shared_ptr<const GeogTran> Read(Of<GeogTran>, const TextNode&);
std::shared_ptr<const VertTran> Read(Of<VertTran>, const TextNode&);
const NameIndex& NamesOf(Of<GeogTran>);
const NameIndex& NamesOf(Of<VertTran>);
bool SameBody(const GeogTran&, const GeogTran&, Compare);
bool SameBody(const VertTran&, const VertTran&, Compare);
bool Adopt(GeogTran&, const GeogTran& entry);
bool Adopt(VertTran&, const VertTran& entry);

}  // namespace ZEPH::projection
