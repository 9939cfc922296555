// Serves the geometry service over HTTP, for programs on the same machine. It has no login and no encryption.
//
//     geometry-host [--port 8765] [--listen ADDRESS] [--workers N] [--max-seconds 30] [--max-vertices 10000000]
//                   [--max-body BYTES] [--allow-url PREFIX]
//
// Its first line is its address; port 0 takes a free one. On SIGTERM it finishes what it has begun.

#include <algorithm>
#include <charconv>
#include <iostream>
#include <map>

#include "Connection.h"

using net::ip::tcp;

struct Options {
    std::map<std::string, std::string> values{
        {"--port", "8765"},
        {"--listen", ""},
        {"--workers", std::to_string(std::max(1u, std::thread::hardware_concurrency()))},
        {"--max-seconds", "30"},
        {"--allow-url", ""},
        {"--max-vertices", "10000000"},
        {"--max-body", "16777216"}};

    Options(int count, char** arguments) {
        for (int i = 1; i < count; i += 2) {
            const auto option = values.find(arguments[i]);
            if (option == values.end()) throw std::runtime_error("unknown option " + std::string(arguments[i]));
            if (i + 1 == count) throw std::runtime_error(option->first + " needs a value");
            option->second = arguments[i + 1];
        }
    }

    template <class Number>
    Number Get(const std::string& name, Number least, Number most) const {
        const std::string& text = values.at(name);
        Number number{};
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        if (error != std::errc() || end != text.data() + text.size() || !(number >= least) || !(number <= most)) {
            throw std::runtime_error(name + " cannot be " + text);
        }
        return number;
    }
};

static void Accept(tcp::acceptor& acceptor, Host& host) {
    acceptor.async_accept([&](beast::error_code error, tcp::socket socket) {
        if (!acceptor.is_open()) return;
        constexpr size_t kMostConnections = 256;
        if (!error && host.connections.size() < kMostConnections) {
            std::make_shared<Connection>(host, std::move(socket))->ReadHead();
        }
        Accept(acceptor, host);
    });
}

static void Serve(const Options& options) {
    const std::string& listen = options.values.at("--listen");
    const ServiceLimits limits{options.Get("--max-seconds", 1e-3, 1e6),
                               options.Get("--max-vertices", uint32_t{1}, UINT32_MAX),
                               options.values.at("--allow-url")};
    const auto port = options.Get("--port", uint16_t{0}, uint16_t{UINT16_MAX});

    net::io_context context(1);
    std::vector<std::string> names{"localhost", "127.0.0.1", "[::1]"};
    std::vector<tcp::acceptor> acceptors;
    if (listen.empty()) {
        acceptors.emplace_back(context, tcp::endpoint(net::ip::address_v4::loopback(), port));
        try {
            acceptors.emplace_back(
                context, tcp::endpoint(net::ip::address_v6::loopback(), acceptors[0].local_endpoint().port()));
        } catch (const boost::system::system_error&) {
            // Machines without IPv6 do without it.
        }
    } else {
        std::cerr << "Warning: whoever reaches " << listen << " can use this server. Nothing is encrypted.\n";
        names.push_back(listen);
        acceptors.emplace_back(context, tcp::endpoint(net::ip::make_address(listen), port));
    }

    const RequestRules rules(names, Service::Operations());
    ServicePool pool(options.Get("--workers", 1u, 1024u), limits);
    Host host{pool, rules, Service::Description(), options.Get("--max-body", uint64_t{1}, uint64_t{1} << 31), {}};
    for (tcp::acceptor& acceptor : acceptors) Accept(acceptor, host);

    net::signal_set signals(context, SIGTERM, SIGINT);
    signals.async_wait([&](beast::error_code, int) {
        for (tcp::acceptor& acceptor : acceptors) acceptor.close();
        host.End();
    });
    std::cout << "http://" << acceptors[0].local_endpoint() << std::endl;
    context.run();
}

int main(int count, char** arguments) {
    try {
        Serve(Options(count, arguments));
        return 0;
    } catch (const std::exception& error) {
        std::cerr << "geometry-host: " << error.what() << '\n';
        return 1;
    }
}
