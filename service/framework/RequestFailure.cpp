/*
 * Turns a failed HRESULT into the text, code and share of blame that a REST error answer is made
 * of. The text is the first found of three: the limit that the request ran into, the description
 * in the thread's error information, and a general sentence for the code. It has to be built while
 * the request's limits are still in force, since it reads them.
 */
#include "service/framework/RequestFailure.h"

#include <cstdio>

#include "platform/base/Text.h"
#include "platform/com/Holders.h"
#include "zeph/ComPtr.h"
#include "zeph/Errors.h"

namespace ZEPH {

// Where nobody has said more.
static const char* TextFor(HRESULT result) {
    switch (result) {
        case E_OUTOFMEMORY:
            return "The request needs more memory than this server gives to one (max-memory): send less at once.";
        case E_NOTIMPL: return "This server cannot do that with these geometries.";
        case E_INVALIDARG: return "A parameter has a value that does not fit the others, or is out of its range.";
        case E_POINTER: return "A parameter is missing.";
        case GEOMETRY_E_EMPTY: return "A geometry is empty, and so the operation has no result.";
        default: return "The operation has failed.";
    }
}

// Whether the library has refused what it got. Such codes begin alike.
static bool IsRefusal(HRESULT result) {
    // For example, 0x8004027D has the upper half 0x8004 and counts, while E_NOTIMPL, 0x80004001,
    // has not and is named by itself.
    return result == E_INVALIDARG || result == E_POINTER || result == E_NOTIMPL || result == E_OUTOFMEMORY ||
           (static_cast<uint32_t>(result) & 0xFFFF'0000) == 0x8004'0000;
}

RequestFailure::RequestFailure(HRESULT result, const RequestLimitScope& limits) : text(ToUtf8(limits.Complaint())) {
    if (WorkLimits::Current().reached == WorkLimits::Kind::Time) result = GEOMETRY_E_CANCELLED;
    ComPtr<IErrorInfo> info;
    TextHolder description;
    if (GetErrorInfo(0, info.Receive()) == S_OK) info->GetDescription(description.Receive());
    if (text.empty() && result != E_OUTOFMEMORY) text = ToUtf8(description.View());  // there was no memory for a text
    // Must come before the general sentence is filled in: from then on the text is never empty,
    // and each failure would count as the request's.
    isRequestToBlame = !text.empty() || IsRefusal(result);
    if (text.empty()) text = TextFor(result);
    char digits[11];
    std::snprintf(digits, sizeof digits, "0x%08X", static_cast<uint32_t>(result));
    resultText = digits;
}

}  // namespace ZEPH
