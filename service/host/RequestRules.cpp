/*
 * Decides by the head alone whether a request may go to the service, and with which status and
 * words it is refused otherwise. Check tests the host and origin first, then the path, the method
 * and the form of the body, and the first broken rule gives the refusal. PathOf reduces the target
 * to a bare path; Check, AnswerTypeOf and the connection's Dispatch all use it, so they agree on
 * what was asked for.
 */
#include "RequestRules.h"

#include <algorithm>
#include <boost/asio/ip/address.hpp>
#include <boost/beast/core/string.hpp>

using boost::beast::iequals;
using boost::beast::string_view;

std::string RequestRules::PathOf(const http::request_header<>& head) {
    const string_view target = head.target(), path = target.substr(0, target.find('?'));
    // Clients that believe in a proxy send the whole address.
    const size_t scheme = path.starts_with('/') ? path.npos : path.find("://");
    // Also the way out for a target such as "*", which stays as it is and which Check then does
    // not find.
    if (scheme == path.npos) return std::string(path);
    const size_t start = path.find('/', scheme + 3);
    return start == path.npos ? "/" : std::string(path.substr(start));
}

static string_view Trimmed(string_view text) {
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    return text;
}

// Any other text than UTF-8 would be read wrongly.
static bool IsOfType(string_view contentType, std::initializer_list<string_view> types) {
    // Without a semicolon the end is that of the whole text, and the parameters are empty.
    const size_t end = std::min(contentType.find(';'), contentType.size());
    const string_view type = Trimmed(contentType.substr(0, end));
    if (std::ranges::none_of(types, [&](string_view t) { return iequals(t, type); })) return false;
    std::string parameters(contentType.substr(end));
    // The unsigned char matters: tolower is undefined for negative values, which bytes above 127
    // can be as plain char.
    std::ranges::transform(parameters, parameters.begin(), [](unsigned char c) { return std::tolower(c); });
    // A missing charset passes. "text/xml; Charset=UTF-8" passes too, being in small letters by
    // now, but "text/xml; charset=latin1" does not.
    return parameters.find("charset") == parameters.npos || parameters.find("utf-8") != parameters.npos;
}

std::string RequestRules::AnswerTypeOf(const http::request_header<>& head) {
    const bool isSoap12 = IsOfType(head[http::field::content_type], {"application/soap+xml"});
    const std::string type = PathOf(head) != "/soap" ? "text/plain" : isSoap12 ? "application/soap+xml" : "text/xml";
    return type + "; charset=utf-8";
}

// A web page could reach the port through a name of its own that leads to this machine. No name can pass for an address.
static bool IsSafeHost(string_view host) {
    // An IPv6 address has colons of its own, within brackets. So the last colon starts a port only
    // if no bracket closes after it: "localhost:80" becomes "localhost".
    const size_t port = host.rfind(':');
    if (port != host.npos && host.find(']', port) == host.npos) host = host.substr(0, port);
    if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);
    boost::system::error_code error;
    boost::asio::ip::make_address(std::string(host), error);
    return !error || iequals(host, "localhost");
}

std::optional<Refusal> RequestRules::Check(const http::request_header<>& head) const {
    if (!IsSafeHost(head[http::field::host])) {
        return Refusal{http::status::forbidden, "Call this server localhost, or by its address.", {}};
    }
    // Browsers add this field when a page's script posts to another origin. Its presence is
    // enough, whatever the value.
    if (head.count(http::field::origin)) {
        return Refusal{http::status::forbidden, "This server answers programs, and no web pages.", {}};
    }

    const std::string path = PathOf(head);
    const bool isRoot = path == "/", isSoap = path == "/soap";
    // The test for the slash comes first because substr(1) would throw on an empty path. Names
    // have to match in case too.
    const bool isOperation =
        path.starts_with('/') && std::ranges::find(operations_, path.substr(1)) != operations_.end();
    if (!isRoot && !isSoap && !isOperation) {
        std::string names;
        for (const std::string& name : operations_) names += " " + name;
        return Refusal{http::status::not_found, "There is nothing here. The operations are:" + names, {}};
    }
    const http::verb method = head.method();
    // The root takes GET and HEAD, every other path only POST. The allowed methods also go into
    // the Allow field of the answer.
    if (isRoot ? method != http::verb::get && method != http::verb::head : method != http::verb::post) {
        const std::string allowed = isRoot ? "GET, HEAD" : "POST";
        return Refusal{http::status::method_not_allowed, "This address takes " + allowed + " only.", allowed};
    }
    if (isRoot) return std::nullopt;

    const string_view type = head[http::field::content_type];
    // A request without Content-Type fails here as well, since an empty type is none of the list.
    if (isSoap ? !IsOfType(type, {"text/xml", "application/soap+xml"}) : !IsOfType(type, {"application/json"})) {
        const std::string wanted = isSoap ? "text/xml" : "application/json";
        return Refusal{http::status::unsupported_media_type, "Send " + wanted + " in UTF-8 as Content-Type.", {}};
    }
    if (head.count(http::field::content_encoding)) {
        return Refusal{http::status::unsupported_media_type, "Send the text as it is, without Content-Encoding.", {}};
    }
    return std::nullopt;
}
