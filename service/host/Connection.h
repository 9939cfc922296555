// One client: its requests are read, passed to a worker and answered, one after the other.

#pragma once

#include <utility>  // Boost.Asio uses it without including it

#include <boost/asio.hpp>
#include <boost/beast.hpp>
#include <chrono>
#include <memory>
#include <set>

#include "RequestRules.h"
#include "ServicePool.h"

namespace net = boost::asio;
namespace beast = boost::beast;

class Connection;

// What all connections share. Only the thread that reads and writes uses it.
struct Host {
    ServicePool& pool;
    const RequestRules& rules;
    const std::string description;
    const uint64_t mostBytes;    // of a request's body
    const uint64_t mostUntaken;  // more bytes of answers that clients have not taken yet, and requests are refused
    std::set<Connection*> connections;
    uint64_t untaken = 0;  // bytes of such answers
    bool isEnding = false;

    void End();  // lets go on only what a worker has begun
};

class Connection : public std::enable_shared_from_this<Connection> {
public:
    Connection(Host& host, net::ip::tcp::socket socket);
    ~Connection() { host_.connections.erase(this); }

    void ReadHead();
    void CloseIfReading();

private:
    using Response = http::response<http::span_body<const char>>;

    void OnHead(beast::error_code error);
    void ReadBody();
    void OnBody(beast::error_code error);
    void Dispatch();
    void Refuse(const Refusal& refusal, bool keepsConnection);
    void Answer(ServiceAnswer answer);
    void Send(Response response, Bytes body);
    void PassOverRest();

    Host& host_;
    beast::tcp_stream stream_;
    beast::flat_buffer buffer_;
    std::optional<http::request_parser<http::string_body>> parser_;
    std::optional<Response> response_;
    Bytes body_;  // of the response
    bool isReading_ = true;
};
