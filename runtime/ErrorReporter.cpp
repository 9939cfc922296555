/*
 * Builds an error information object from a class's description and a text, and sets it for the
 * calling thread. Each overload hands back the original result, so a method can post and return in
 * one statement.
 */
#include "runtime/ErrorReporter.h"

#include "runtime/ErrorTexts.h"
#include "zeph/Automation.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

HRESULT PostError(const ClassInfo& source, const GUID& interfaceId, HRESULT result, const char16_t* text) {
    ComPtr<ICreateErrorInfo> error;
    // Failing to post must not hide the error being reported.
    if (Failed(CreateErrorInfo(error.Receive()))) return result;
    error->SetGUID(interfaceId);
    error->SetHelpFile(source.helpFile);
    error->SetHelpContext(0);
    error->SetSource(source.errorSource);
    if (Failed(error->SetDescription(text))) return result;
    if (const auto info = Query<IErrorInfo>(error)) SetErrorInfo(0, info.Get());
    return result;
}

HRESULT PostError(const ClassInfo& source, const GUID& interfaceId, const Failure& failure) {
    const char16_t* text = ErrorText(failure.text);
    // Without a text nothing is posted, and earlier error information stays.
    return *text ? PostError(source, interfaceId, failure.result, text) : failure.result;
}

// Operators have no class ID of their own here, only a name and a source.
static constexpr ClassInfo kOperators{{}, u"GeometryEnvironment", u"zephGeometry.GeometryEnvironment", u"geometry.hlp"};

HRESULT PostOperatorError(const GUID& interfaceId, const Failure& failure) {
    return PostError(kOperators, interfaceId, failure);
}
HRESULT PostOperatorError(const GUID& interfaceId, HRESULT result, const char16_t* text) {
    return PostError(kOperators, interfaceId, result, text);
}

}  // namespace ZEPH
