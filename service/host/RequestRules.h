// What the host lets through to the service, by the head of a request.

#pragma once

#include <boost/beast/http.hpp>
#include <optional>
#include <string>
#include <vector>

namespace http = boost::beast::http;

struct Refusal {
    http::status status;
    std::string message;
    std::string allow;  // methods that the path takes
};

class RequestRules {
public:
    explicit RequestRules(std::vector<std::string> operations) : operations_(std::move(operations)) {}

    std::optional<Refusal> Check(const http::request_header<>& head) const;

    static std::string PathOf(const http::request_header<>& head);
    // The content type of the service's answer. SOAP 1.2 has one of its own, and its clients take no other.
    static std::string AnswerTypeOf(const http::request_header<>& head);

private:
    std::vector<std::string> operations_;
};
