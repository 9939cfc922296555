/*
 * Runs one HTTP/1.1 connection as a chain of asynchronous steps. ReadHead, OnHead, ReadBody and
 * OnBody lead to Dispatch, which gives the request to the pool; the result comes back through
 * Answer or Refuse to Send, which writes it and starts again at ReadHead. One step follows the
 * other, so the parser, the buffer and the response need no lock. Each pending step holds a
 * shared_ptr to the connection, and when the last owner lets go, the destructor takes it out of
 * the host's set.
 */
#include "Connection.h"

// Counts once for head and body together, including the idle wait for the next request, and then
// anew for writing the answer.
static constexpr std::chrono::seconds kLongestTransfer{30};

void Host::End() {
    isEnding = true;
    // Cancelling only makes the handlers run later with an error, so no connection leaves the set
    // while this loop goes through it.
    for (Connection* connection : connections) connection->CloseIfReading();
}

Connection::Connection(Host& host, net::ip::tcp::socket socket) : host_(host), stream_(std::move(socket)) {
    // Small packets go out at once, instead of waiting until the client has acknowledged earlier
    // ones.
    stream_.socket().set_option(net::ip::tcp::no_delay(true));
    host_.connections.insert(this);
}

void Connection::CloseIfReading() {
    // The pending read ends with an error that is none of HTTP, so RefusalFor gives nothing and
    // the connection just goes away.
    if (isReading_) stream_.cancel();
}

// Reading

void Connection::ReadHead() {
    // End may come while an answer that promised keep-alive is being written. This stops the next
    // round.
    if (host_.isEnding) return;
    // A parser serves a single message, so each request gets a new one. The buffer stays, as it
    // may already hold the start of the next request.
    parser_.emplace();
    parser_->header_limit(8 << 10);
    parser_->body_limit(host_.mostBytes);
    isReading_ = true;
    stream_.expires_after(kLongestTransfer);
    http::async_read_header(stream_, buffer_, *parser_,
                            [self = shared_from_this()](beast::error_code error, size_t) { self->OnHead(error); });
}

static std::optional<Refusal> RefusalFor(beast::error_code error) {
    // The two limits are errors of the HTTP kind too. They have to be tested first, or they would
    // be answered with 400.
    if (error == http::error::header_limit) {
        return Refusal{
            http::status::request_header_fields_too_large, "The head of the request is longer than 8 KiB.", {}};
    }
    if (error == http::error::body_limit) {
        return Refusal{http::status::payload_too_large, "The request is longer than this server takes (max-body).", {}};
    }
    // Broken HTTP has an error of this kind; others tell that the client is gone or too slow.
    if (error.category() == make_error_code(http::error::bad_method).category() &&
        error != http::error::end_of_stream && error != http::error::partial_message) {
        return Refusal{http::status::bad_request, "This is no HTTP request: " + error.message(), {}};
    }
    return std::nullopt;
}

void Connection::OnHead(beast::error_code error) {
    if (error) {
        // After such an error nobody knows where the next request would start, so the connection
        // is not kept.
        if (const auto refusal = RefusalFor(error)) Refuse(*refusal, false);
        return;
    }
    // The body of a refused request is not read, and so nothing that follows it.
    if (const auto refusal = host_.rules.Check(parser_->get())) return Refuse(*refusal, parser_->is_done());
    if (!beast::iequals(parser_->get()[http::field::expect], "100-continue")) return ReadBody();
    // The client waits for this before it sends a large body.
    static const std::string kGoOn = "HTTP/1.1 100 Continue\r\n\r\n";
    // The buffer refers to the text without copying it, which is why the text is static: it has to
    // outlive the write.
    net::async_write(stream_, net::buffer(kGoOn), [self = shared_from_this()](beast::error_code error, size_t) {
        if (!error) self->ReadBody();
    });
}

void Connection::ReadBody() {
    if (host_.isEnding) return;
    // Goes on with the same parser and deadline as ReadHead, and uses first what the buffer holds
    // beyond the head.
    http::async_read(stream_, buffer_, *parser_,
                     [self = shared_from_this()](beast::error_code error, size_t) { self->OnBody(error); });
}

void Connection::OnBody(beast::error_code error) {
    if (!error) return Dispatch();
    if (const auto refusal = RefusalFor(error)) Refuse(*refusal, false);
}

// Working

static Bytes ErrorText(http::status status, const std::string& message) {
    // The message goes in unescaped, so it has to be free of quotes, backslashes and line breaks.
    return BytesOf(R"({"error":{"code":)" + std::to_string(static_cast<unsigned>(status)) + R"(,"message":")" +
                   message + R"(","details":[]}})");
}

void Connection::Dispatch() {
    // From here End leaves the connection alone, and no deadline of the stream runs. The service
    // limits the time of its work itself.
    isReading_ = false;
    stream_.expires_never();
    std::string path = RequestRules::PathOf(parser_->get());
    if (path == "/") return Answer({200, BytesOf(host_.description)});

    // The guard keeps the thread of the connections alive until the answer is there.
    auto job = [self = shared_from_this(), path = std::move(path),
                guard = net::make_work_guard(stream_.get_executor())](Service& service) mutable {
        ServiceAnswer answer;
        try {
            const std::string& body = self->parser_->get().body();
            // RequestRules::Check let only known paths through, so substr(1) cuts off just the
            // slash before the operation's name.
            answer = path == "/soap" ? service.Soap(body) : service.Rest(path.substr(1), body);
        } catch (const std::exception&) {
            answer = {500, nullptr};  // no memory, and none for words either
        }
        // The stream and the host belong to the thread of the connections. Moving self there also
        // keeps the worker from holding the last reference, and so from running the destructor,
        // which changes the host's set.
        net::post(guard.get_executor(),
                  [self = std::move(self), answer = std::move(answer)]() mutable { self->Answer(std::move(answer)); });
    };
    // If too many bytes of answers are waiting, the pool is not even asked. The request has been
    // read whole by now, so the connection can be kept.
    if (host_.untaken > host_.mostUntaken || !host_.pool.TryPost(std::move(job))) {
        Refuse({http::status::service_unavailable, "Too many requests or answers wait: try again.", {}}, true);
    }
}

// Answering

void Connection::Refuse(const Refusal& refusal, bool keepsConnection) {
    Response response(refusal.status, 11);
    response.set(http::field::content_type, "text/plain; charset=utf-8");
    if (!refusal.allow.empty()) response.set(http::field::allow, refusal.allow);
    if (refusal.status == http::status::service_unavailable) response.set(http::field::retry_after, "1");
    response.keep_alive(keepsConnection && parser_->get().keep_alive());
    Send(std::move(response), ErrorText(refusal.status, refusal.message));
}

void Connection::Answer(ServiceAnswer answer) {
    // Dispatch leaves the body null when the service threw. The words are made on this thread,
    // outside of the request's budget.
    if (!answer.body) {
        const Refusal noMemory{
            http::status::internal_server_error, "The answer needs more memory than this server has.", {}};
        return Refuse(noMemory, true);
    }
    Response response(static_cast<http::status>(answer.status), 11);
    response.set(http::field::content_type, RequestRules::AnswerTypeOf(parser_->get()));
    response.keep_alive(parser_->get().keep_alive());
    Send(std::move(response), std::move(answer.body));
}

void Connection::Send(Response response, Bytes body) {
    // A refusal can come here in the middle of reading. End must not cancel the write that
    // follows.
    isReading_ = false;
    const std::string_view text = TextIn(*body);
    response.set("X-Content-Type-Options", "nosniff");
    if (host_.isEnding) response.keep_alive(false);
    response.content_length(text.size());
    // An answer to HEAD tells the length of the text but does not carry it.
    if (parser_->get().method() != http::verb::head) response.body() = {text.data(), text.size()};
    response_.emplace(std::move(response));
    // The response holds only a view of the text, so the array has to live until the write is
    // over.
    body_ = std::move(body);
    host_.untaken += text.size();
    stream_.expires_after(kLongestTransfer);
    http::async_write(stream_, *response_, [self = shared_from_this()](beast::error_code error, size_t) {
        const bool goesOn = !error && self->response_->keep_alive();
        // Taken off after a failed write too, or the count would only grow. The size comes from
        // body_, so this has to happen before the reset.
        self->host_.untaken -= TextIn(*self->body_).size();
        self->response_.reset();
        self->body_.reset();
        if (goesOn) return self->ReadHead();
        if (error) return;
        beast::error_code ignored;
        self->stream_.socket().shutdown(net::ip::tcp::socket::shutdown_send, ignored);
        self->stream_.expires_after(kLongestTransfer);
        self->PassOverRest();
    });
}

// A client that is still sending would lose the answer if the connection closed at once.
void Connection::PassOverRest() {
    buffer_.clear();
    isReading_ = true;
    // Nothing is committed to the buffer, so what arrives is dropped. The deadline set in Send is
    // not renewed, which bounds this loop even for a client that never stops.
    stream_.async_read_some(buffer_.prepare(64 << 10), [self = shared_from_this()](beast::error_code error, size_t) {
        if (!error) self->PassOverRest();
    });
}
