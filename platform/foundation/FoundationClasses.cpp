/*
 * Makes an object from its class ID by looking it up in one table, whose rows pair an ID with a
 * function that builds the class and asks it for the wanted interface. A class without a row
 * cannot be made here.
 */
#include "platform/foundation/FoundationClasses.h"

#include "platform/com/Boundary.h"
#include "platform/foundation/Containers.h"
#include "platform/json/JsonObjects.h"
#include "platform/xml/XmlStreams.h"

namespace ZEPH {

// The holder keeps the new object alive during the query. If the interface is missing, letting go
// of the holder destroys the object; otherwise the caller's reference keeps it.
template <class Class>
static HRESULT Make(const GUID& id, void** object) {
    return ComPtr<Class>::Adopt(new Class)->QueryInterface(id, object);
}

static constexpr struct {
    GUID classId;
    HRESULT (*make)(const GUID& id, void** object);
    // clang-format off
} kClasses[] = {
    {CLSID_JSONReader, Make<JSONReader>},
    {CLSID_JSONWriter, Make<JSONWriter>},
    {CLSID_JSONObject, Make<JSONObject>},
    {CLSID_JSONArray, Make<JSONArray>},
    {CLSID_XMLAttributes, Make<XMLAttributes>},
    {CLSID_XMLNamespaces, Make<XMLNamespaces>},
    {CLSID_XMLSerializeFlags, Make<XMLSerializeFlags>},
    {CLSID_ObjectSet, Make<ObjectSet>},
    {CLSID_ObjectArray, Make<ObjectArray>},
    {CLSID_DoubleArray, Make<DoubleArray>},
    {CLSID_IntegerList, Make<IntegerList>},
    {CLSID_StringList, Make<StringList>},
    {CLSID_OptionSet, Make<OptionSet>},
};
// clang-format on

HRESULT CreateFoundationObject(const GUID& classId, IUnknown* outer, const GUID& id, void** object) {
    for (const auto& row : kClasses) {
        // The ID is compared before the outer object is looked at, so an unknown ID gives
        // REGDB_E_CLASSNOTREG even when aggregation is asked for.
        if (row.classId != classId) continue;
        return outer ? CLASS_E_NOAGGREGATION : AtBoundary([&] { return row.make(id, object); });
    }
    return REGDB_E_CLASSNOTREG;
}

}  // namespace ZEPH
