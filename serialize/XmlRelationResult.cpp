/*
 * Stores a pair of relation indexes as two named integers and reads it back. One table of names
 * and members drives both directions, so they cannot disagree about a name.
 */
#include "serialize/XmlRelationResult.h"

#include "platform/foundation/XmlNames.h"
#include "runtime/Answers.h"
#include "runtime/ClassTable.h"

namespace ZEPH {

const ClassRow kXMLRelationResultClass = RowOf<XMLRelationResult>();

static constexpr struct {
    const char16_t* name;
    int32_t RelationPair::* index;
} kIndexes[] = {{u"leftIndex", &RelationPair::left}, {u"rightIndex", &RelationPair::right}};

HRESULT XMLRelationResult::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    for (const auto& [name, index] : kIndexes) {
        const HRESULT result = data->AddInteger(name, pair_.*index);
        if (Failed(result)) return result;
    }
    return S_OK;
}

HRESULT XMLRelationResult::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    RelationPair pair{};
    for (const auto& [name, index] : kIndexes) {
        // Find can succeed without finding anything. Any success other than S_OK therefore becomes
        // E_FAIL, before the position is used.
        int32_t position = -1;
        HRESULT result = data->Find(name, &position);
        if (result == S_OK) result = data->GetInteger(position, &(pair.*index));
        else if (Succeeded(result)) result = E_FAIL;      // a pair without one of its indexes
        if (Failed(result)) return result;
    }
    // Assigned after both indexes have been read, so a failure leaves the earlier pair unchanged.
    pair_ = pair;
    return S_OK;
}

HRESULT XMLRelationResult::GetMinimumNamespace(BSTR* xmlNamespace) { return GiveText(xmlNamespace, kXmlNamespace93); }

}  // namespace ZEPH
