// The XML form of one relation pair.

#pragma once

#include "runtime/Object.h"
#include "zeph/ClassIds.h"
#include "zeph/Collections.h"
#include "zeph/Xml.h"

namespace ZEPH {

// Wraps a pair, which is a plain value, in an object that XML can write and read. The list makes
// one per pair and keeps only the value.
class XMLRelationResult final : public Object<XMLRelationResult, IXMLSerialize, IXMLVersionSupport> {
public:
    static constexpr ClassInfo kClass{CLSID_XMLRelationResult, u"XMLRelationResult"};

    XMLRelationResult();
    explicit XMLRelationResult(const RelationPair& pair);
    ~XMLRelationResult();

    // The reference lives no longer than this object.
    const RelationPair& Pair() const { return pair_; }

    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override;

private:
    // Both indexes are zero until Deserialize fills them.
    RelationPair pair_{};
};

}  // namespace ZEPH
