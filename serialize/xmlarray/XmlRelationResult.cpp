/*
 * Carries a relation pair to and from XML as two named integers. Both directions walk the same
 * table, so names and fields cannot drift apart.
 */
#include "serialize/xmlarray/XmlRelationResult.h"

#include "platform/xml/XmlData.h"
#include "platform/xml/XmlNames.h"
#include "runtime/Answers.h"
#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kXMLRelationResultClass = RowOf<XMLRelationResult>();

XMLRelationResult::XMLRelationResult() = default;
XMLRelationResult::XMLRelationResult(const RelationPair& pair) : pair_(pair) {}
XMLRelationResult::~XMLRelationResult() = default;

// Ties each XML name to a field by a pointer to member; the order here is the order of writing.
static constexpr struct {
    const char16_t* name;
    int32_t RelationPair::*index;
} kIndexes[] = {{u"leftIndex", &RelationPair::left}, {u"rightIndex", &RelationPair::right}};

HRESULT XMLRelationResult::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        for (const auto& [name, index] : kIndexes) Check(data->AddInteger(name, pair_.*index));
        return S_OK;
    });
}

HRESULT XMLRelationResult::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        for (const auto& [name, index] : kIndexes) {
            const auto value = FindInteger(*data, name);
            // Both indexes are required. If only the right one is missing, the left has already
            // been stored, so a failed object holds a half-read pair.
            if (!value) return E_FAIL;
            pair_.*index = *value;
        }
        return S_OK;
    });
}

HRESULT XMLRelationResult::GetMinimumNamespace(BSTR* xmlNamespace) { return GiveText(xmlNamespace, kXmlNamespace93); }

}  // namespace ZEPH
