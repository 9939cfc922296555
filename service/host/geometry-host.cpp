// Serves the geometry service over HTTP. Its first line is its address. On SIGTERM it finishes what it has begun.

#include <algorithm>
#include <charconv>
#include <iomanip>
#include <iostream>
#include <map>

#include "Connection.h"

using net::ip::tcp;

struct Option {
    std::string value;
    const char* help;
};

struct Options {
    std::map<std::string, Option> all{
        {"--port", {"8765", "where it listens; 0 takes a free port"}},
        {"--listen", {"", "another address than this machine's own; 0.0.0.0 is all of them"}},
        {"--workers", {std::to_string(std::max(1u, std::thread::hardware_concurrency())), "requests served at a time"}},
        {"--max-seconds", {"30", "the longest that a request may take"}},
        {"--max-vertices", {"10000000", "the most that a request may send, need or get"}},
        {"--max-memory", {"600", "the most megabytes of memory that a request may take"}},
        {"--max-body", {"16777216", "the most bytes of a request"}},
        {"--allow-url", {"", "fetches geometries from addresses that begin so"}}};

    Options(int count, char** arguments) {
        for (int i = 1; i < count; i += 2) {
            const auto option = all.find(arguments[i]);
            if (option == all.end()) {
                throw std::runtime_error("unknown option " + std::string(arguments[i]) + "; --help lists them");
            }
            if (i + 1 == count) throw std::runtime_error(option->first + " needs a value");
            option->second.value = arguments[i + 1];
        }
    }

    const std::string& Text(const std::string& name) const { return all.at(name).value; }

    template <class Number>
    Number Get(const std::string& name, Number least, Number most) const {
        const std::string& text = Text(name);
        Number number{};
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        if (error != std::errc() || end != text.data() + text.size() || !(number >= least) || !(number <= most)) {
            throw std::runtime_error(name + " cannot be " + text);
        }
        return number;
    }
};

static void Help() {
    std::cout << "Serves the geometry service over HTTP, for programs on the same machine. It has no login and no "
                 "encryption.\n\n";
    for (const auto& [name, option] : Options(0, nullptr).all) {
        std::cout << "  " << std::left << std::setw(16) << name << option.help;
        if (!option.value.empty()) std::cout << " (" << option.value << ")";
        std::cout << '\n';
    }
}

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
    const std::string& listen = options.Text("--listen");
    const ServiceLimits limits{options.Get("--max-seconds", 1e-3, 1e6),
                               options.Get("--max-vertices", uint32_t{1}, UINT32_MAX),
                               options.Get("--max-memory", uint32_t{1}, UINT32_MAX), options.Text("--allow-url")};
    const auto port = options.Get("--port", uint16_t{0}, uint16_t{UINT16_MAX});

    net::io_context context(1);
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
        acceptors.emplace_back(context, tcp::endpoint(net::ip::make_address(listen), port));
    }

    RequestBudget::CountXml();
    const RequestRules rules(Service::Operations());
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
        if (std::any_of(arguments + 1, arguments + count,
                        [](std::string_view a) { return a == "--help" || a == "-h"; })) {
            Help();
            return 0;
        }
        Serve(Options(count, arguments));
        return 0;
    } catch (const std::exception& error) {
        std::cerr << "geometry-host: " << error.what() << '\n';
        return 1;
    }
}
