// A failed request in words.

#pragma once

#include <string>

#include "service/framework/RequestLimits.h"

namespace ZEPH {

struct RequestFailure {
    // Takes the thread's error information away.
    RequestFailure(HRESULT result, const RequestLimitScope& limits);

    std::string text;        // never empty
    std::string resultText;  // "0x80070057"
    bool isRequestToBlame;   // and not the server
};

}  // namespace ZEPH
