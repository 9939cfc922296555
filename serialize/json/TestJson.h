// For tests: objects of the converter's from texts, and back.

#pragma once

#include <string>

#include "platform/base/Text.h"
#include "platform/com/Holders.h"
#include "platform/json/JsonObjects.h"
#include "zeph/Automation.h"
#include "zeph/ClassIds.h"
#include "zeph/ComPtr.h"
#include "zeph/Containers.h"
#include "zeph/JsonConverter.h"
#include "zeph/Library.h"

namespace ZEPH {

inline ComPtr<IJSONReader> ReaderOver(const std::string& text) {
    auto reader = CreateObject<IJSONReader>(CLSID_JSONReader);
    // The interface takes 16-bit characters, so the UTF-8 text is converted first.
    reader->SetText(ToUtf16(text).c_str());
    return reader;
}

// What `write(writer)` has written, or the number of its failure.
template <class Write>
std::string TextOf(Write&& write) {
    const auto writer = CreateObject<IJSONWriter>(CLSID_JSONWriter);
    const HRESULT result = write(writer.Get());
    // A failure becomes its HRESULT in unsigned decimal, so E_FAIL (0x80004005) gives "2147500037"
    // and a test compares it like any other text.
    if (Failed(result)) return std::to_string(static_cast<uint32_t>(result));
    // The text is read from the class behind the interface and copied, since the writer is
    // released on return.
    return std::string(PlainOf<JsonWriter>(writer.Get())->Text());
}

// Options as {"name", value}
inline ComPtr<IOptionSet> Options(std::initializer_list<std::pair<const char16_t*, int32_t>> numbers) {
    auto options = CreateObject<IOptionSet>(CLSID_OptionSet);
    for (const auto& [name, number] : numbers) {
        // Numbers need no cleanup, so a bare VARIANT will do here.
        VARIANT value{};
        value.vt = VT_I4;
        value.lVal = number;
        options->SetProperty(name, &value);
    }
    return options;
}

inline void PutText(IOptionSet& options, const char16_t* name, const std::string& text) {
    VariantHolder value;
    // The holder owns the BSTR, which a bare VARIANT like the one in Options would not free.
    value.vt = VT_BSTR;
    value.bstrVal = NewText(ToUtf16(text));
    options.SetProperty(name, &value);
}

}  // namespace ZEPH
