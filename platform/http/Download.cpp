/*
 * Fetches one document with a libcurl that is looked up at run time, and judges whether an address
 * stays below a prefix. Fetch turns the deadline into a timeout, lets Receive gather the body in
 * the result's own text, and turns a failed transfer or a status other than 200 into an error
 * without text. Fetch does not call IsBelow, so a limit on addresses has to be asked for before
 * it.
 */
#include "platform/http/Download.h"

#include <curl/curl.h>
#include <dlfcn.h>

#include <algorithm>
#include <memory>

#include "platform/base/Text.h"

namespace ZEPH {

// The library is loaded at the first download, so that programs without any never pay for it.
struct Curl {
    decltype(&curl_global_init) globalInit = nullptr;
    decltype(&curl_easy_init) init = nullptr;
    decltype(&curl_easy_setopt) setOption = nullptr;
    decltype(&curl_easy_perform) perform = nullptr;
    decltype(&curl_easy_getinfo) getInfo = nullptr;
    decltype(&curl_easy_strerror) errorText = nullptr;
    decltype(&curl_easy_cleanup) cleanup = nullptr;
    bool isLoaded = false;

    Curl() {
        void* library = dlopen("libcurl.so.4", RTLD_NOW);
        if (!library) library = dlopen("libcurl-gnutls.so.4", RTLD_NOW);
        if (!library) return;
        // The type of each function comes from the member that receives it, so member and symbol
        // name must belong together.
        const auto load = [&](auto& function, const char* name) {
            function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(library, name));
            return function != nullptr;
        };
        // The order counts: globalInit is called last, when each symbol has been found, and one
        // that is missing ends the chain with isLoaded still false.
        isLoaded = load(globalInit, "curl_global_init") && load(init, "curl_easy_init") &&
                   load(setOption, "curl_easy_setopt") && load(perform, "curl_easy_perform") &&
                   load(getInfo, "curl_easy_getinfo") && load(errorText, "curl_easy_strerror") &&
                   load(cleanup, "curl_easy_cleanup") && globalInit(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    }
};

struct Received {
    std::string& text;
    const size_t mostBytes;
};

// A return of fewer bytes than were handed over makes libcurl stop with CURLE_WRITE_ERROR. No
// exception may leave, since the caller is C code.
static size_t Receive(const char* bytes, size_t size, size_t count, void* received) noexcept {
    auto& [text, mostBytes] = *static_cast<Received*>(received);
    // The text never grows beyond mostBytes, so the subtraction cannot wrap. With a limit of 10
    // and 8 bytes held, 2 more are taken and 3 are refused.
    if (size * count > mostBytes - text.size()) return 0;
    try {
        text.append(bytes, size * count);
    } catch (...) {
        return 0;  // ends the transfer
    }
    return size * count;
}

Download Fetch(const std::string& url, std::chrono::steady_clock::time_point deadline, size_t mostBytes) {
    static const Curl curl;
    if (!curl.isLoaded) return {{}, "libcurl4 is not installed"};
    using namespace std::chrono;
    constexpr milliseconds kLongest = 60s;
    const auto left = std::min(kLongest, duration_cast<milliseconds>(deadline - steady_clock::now()));
    // To libcurl a timeout of 0 means none at all, so a deadline that has passed must end here.
    // Less than a millisecond is cut to 0 and counts as passed.
    if (left <= 0ms) return {{}, "there is no time left"};

    const std::unique_ptr<CURL, decltype(curl.cleanup)> transfer(curl.init(), curl.cleanup);
    if (!transfer) return {{}, "out of memory"};
    Download download;
    Received received{download.text, mostBytes};
    // curl_easy_setopt is variadic and converts nothing: a number must already be a long, hence 1L
    // and the cast.
    const auto set = [&](CURLoption option, auto value) { curl.setOption(transfer.get(), option, value); };
    set(CURLOPT_URL, url.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_PATH_AS_IS, 1L);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_TIMEOUT_MS, static_cast<long>(left.count()));
    set(CURLOPT_WRITEFUNCTION, Receive);
    set(CURLOPT_WRITEDATA, &received);
    const CURLcode result = curl.perform(transfer.get());
    long status = 0;
    curl.getInfo(transfer.get(), CURLINFO_RESPONSE_CODE, &status);
    if (result == CURLE_WRITE_ERROR) {
        download.error = "the document is longer than " + std::to_string(mostBytes >> 20) + " MiB";
    } else if (result != CURLE_OK) {
        download.error = curl.errorText(result);
    } else if (status != 200) {
        download.error = "the server answers with status " + std::to_string(status);
    }
    // A transfer that broke off, or an error page, may have left bytes behind.
    if (!download.error.empty()) download.text.clear();
    return download;
}

bool IsBelow(std::string_view url, std::string_view prefix) {
    if (!url.starts_with(prefix)) return false;
    const std::string_view rest = url.substr(prefix.size());
    // http://host is no prefix of http://host.example or http://host@example.
    if (!prefix.ends_with('/') && !rest.empty() && rest[0] != '/' && rest[0] != '?') return false;
    const std::string_view path = rest.substr(0, rest.find('?'));
    // Servers read encoded dots and slashes as plain ones, and some a backslash as a slash.
    const bool isPlain = std::ranges::all_of(path, [](char c) { return c > ' ' && c != '\\' && c != 0x7F; });
    const auto hides = [&](std::string_view code) {
        return std::ranges::search(path, code, [](char a, char b) { return ToLower(a) == ToLower(b); }).size() > 0;
    };
    // After a prefix that ends in a slash the rest may begin with "..", which "/.." does not find.
    // "%25" is an encoded percent sign: "%252e" decoded twice is a dot.
    return isPlain && !hides("/..") && !path.starts_with("..") && !hides("%2e") && !hides("%2f") && !hides("%5c") &&
           !hides("%25");
}

}  // namespace ZEPH
