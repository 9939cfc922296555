/*
 * Keeps at most one error object for each thread until somebody asks for it. SetErrorInfo stores
 * an object with a reference of its own, and GetErrorInfo hands that reference to the caller and
 * leaves the slot empty. PostWords does the making and storing in one step. What is still stored
 * when a thread ends is released by LetGo, which SetErrorInfo registers before it stores anything.
 */
#include <new>
#include <utility>

#include "platform/com/ErrorWords.h"
#include "platform/com/Give.h"
#include "platform/com/Holders.h"
#include "platform/com/PlainObject.h"
#include "platform/os/ThreadEnd.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

namespace {

class ErrorInfo final : public PlainObject<ErrorInfo, ICreateErrorInfo, IErrorInfo> {
public:
    HRESULT SetGUID(const GUID& interfaceId) override {
        interfaceId_ = interfaceId;
        return S_OK;
    }
    HRESULT SetSource(const char16_t* source) override { return Put(source_, source); }
    HRESULT SetDescription(const char16_t* description) override { return Put(description_, description); }
    HRESULT SetHelpFile(const char16_t* helpFile) override { return Put(helpFile_, helpFile); }
    HRESULT SetHelpContext(uint32_t helpContext) override {
        helpContext_ = helpContext;
        return S_OK;
    }

    HRESULT GetGUID(GUID* interfaceId) override { return Give(interfaceId, interfaceId_); }
    HRESULT GetSource(BSTR* source) override { return Get(source_, source); }
    HRESULT GetDescription(BSTR* description) override { return Get(description_, description); }
    HRESULT GetHelpFile(BSTR* helpFile) override { return Get(helpFile_, helpFile); }
    HRESULT GetHelpContext(uint32_t* helpContext) override { return Give(helpContext, helpContext_); }

private:
    // Copies before it replaces, so that a lack of memory leaves the old text in place. A null
    // text is no failure: it clears what was held.
    static HRESULT Put(TextHolder& held, const char16_t* text) {
        BSTR copy = SysAllocString(text);
        if (text && !copy) return E_OUTOFMEMORY;
        *held.Receive() = copy;
        return S_OK;
    }
    // A text that was never set comes out as null with S_OK, not as an empty text.
    static HRESULT Get(const TextHolder& held, BSTR* text) {
        return held.Get() ? GiveText(text, held.View()) : Give(text, nullptr);
    }

    GUID interfaceId_{};
    TextHolder source_, description_, helpFile_;
    uint32_t helpContext_ = 0;
};

// A plain pointer: the objects that a thread lets go of last may still report failures.
constinit thread_local IErrorInfo* current = nullptr;

void Hold(IErrorInfo* error) {
    // Added before the old one is released, since both may be the same object.
    if (error) error->AddRef();
    // The slot already holds the new object when Release runs, because a destructor may itself
    // post an error.
    if (IErrorInfo* const before = std::exchange(current, error)) before->Release();
}

void LetGo() { Hold(nullptr); }

}  // namespace

void PostWords(const char16_t* text) {
    // A new object starts with a count of 1, which Adopt takes over without adding to it.
    const auto error = ComPtr<ErrorInfo>::Adopt(new (std::nothrow) ErrorInfo);
    if (error && Succeeded(error->SetDescription(text))) SetErrorInfo(0, error.Get());
}

extern "C" {

HRESULT CreateErrorInfo(ICreateErrorInfo** error) {
    if (!error) return E_POINTER;
    *error = new (std::nothrow) ErrorInfo;
    return *error ? S_OK : E_OUTOFMEMORY;
}

HRESULT SetErrorInfo(uint32_t, IErrorInfo* error) {
    // Without this registration nothing is stored, as nobody would release it.
    if (!CallAtThreadEnd<LetGo>()) return E_OUTOFMEMORY;
    Hold(error);
    return S_OK;
}

HRESULT GetErrorInfo(uint32_t, IErrorInfo** error) {
    if (!error) return E_POINTER;
    *error = std::exchange(current, nullptr);
    return *error ? S_OK : S_FALSE;
}

}  // extern "C"

}  // namespace ZEPH
