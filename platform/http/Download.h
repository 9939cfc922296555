// Fetches a document from an address of the web.

#pragma once

#include <chrono>
#include <string>
#include <string_view>

namespace ZEPH {

struct Download {
    std::string text;
    std::string error;  // empty when the text has come whole
};

// http and https only, without redirects. Whatever is longer than `mostBytes` or has not come by the deadline is an error.
Download Fetch(const std::string& url, std::chrono::steady_clock::time_point deadline, size_t mostBytes = 16 << 20);

// Whether an address lies on the prefix's own server and below its path. One that leads out again, as by "..", does not.
bool IsBelow(std::string_view url, std::string_view prefix);

}  // namespace ZEPH
