// Serves the geometry service over HTTP. Its first line is its address. On SIGTERM it finishes what it has begun.

#include <algorithm>
#include <charconv>
#include <iomanip>
#include <iostream>
#include <list>
#include <map>
#include <sstream>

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

    std::string UrlPrefix(const std::string& name) const {
        const std::string& text = Text(name);
        const size_t host = text.starts_with("http://") ? 7 : text.starts_with("https://") ? 8 : text.size();
        if (!text.empty() && host == text.size()) throw std::runtime_error(name + " cannot be " + text);
        return text;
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

static tcp::acceptor Listen(net::io_context& context, const net::ip::address& address, uint16_t port) {
    const tcp::endpoint endpoint(address, port);
    try {
        return {context, endpoint};
    } catch (const boost::system::system_error& error) {
        std::ostringstream text;
        text << "cannot listen on " << endpoint;
        throw boost::system::system_error(error.code(), text.str());
    }
}

// On both of this machine's own addresses, so that "localhost" means this server whichever a client tries first. A port
// that the system chooses is free on one of them only: on the IPv4 address, which is printed.
static std::vector<tcp::acceptor> ListenToThisMachine(net::io_context& context, uint16_t port) {
    std::vector<tcp::acceptor> acceptors;
    acceptors.push_back(Listen(context, net::ip::address_v4::loopback(), port));
    if (port == 0) return acceptors;
    try {
        acceptors.push_back(Listen(context, net::ip::address_v6::loopback(), port));
    } catch (const boost::system::system_error& error) {
        if (error.code() == net::error::address_in_use) throw;  // all else means that there is no IPv6
    }
    return acceptors;
}

static void Accept(tcp::acceptor& acceptor, net::steady_timer& pause, Host& host) {
    acceptor.async_accept([&](beast::error_code error, tcp::socket socket) {
        if (!acceptor.is_open()) return;
        if (error) {
            // Mostly there are no file descriptors, and trying again at once would fail at once.
            pause.expires_after(std::chrono::milliseconds(100));
            pause.async_wait([&](beast::error_code) {
                if (acceptor.is_open()) Accept(acceptor, pause, host);
            });
            return;
        }
        constexpr size_t kMostConnections = 256;
        try {
            if (host.connections.size() < kMostConnections) {
                std::make_shared<Connection>(host, std::move(socket))->ReadHead();
            }
        } catch (const std::exception&) {
            // This client has gone, or there is no memory for it. Others may have more luck.
        }
        Accept(acceptor, pause, host);
    });
}

static void Serve(const Options& options) {
    const std::string& listen = options.Text("--listen");
    const ServiceLimits limits{options.Get("--max-seconds", 1e-3, 1e6),
                               options.Get("--max-vertices", uint32_t{1}, UINT32_MAX),
                               options.Get("--max-memory", uint32_t{16}, UINT32_MAX), options.UrlPrefix("--allow-url")};
    const auto port = options.Get("--port", uint16_t{0}, uint16_t{UINT16_MAX});

    net::io_context context(1);
    std::vector<tcp::acceptor> acceptors;
    if (listen.empty()) {
        acceptors = ListenToThisMachine(context, port);
    } else {
        beast::error_code error;
        const auto address = net::ip::make_address(listen, error);
        if (error) throw std::runtime_error("--listen cannot be " + listen);
        std::cerr << "Warning: whoever reaches " << listen << " can use this server. Nothing is encrypted.\n";
        acceptors.push_back(Listen(context, address, port));
    }

    RequestBudget::CountXml();
    const RequestRules rules(Service::Operations());
    ServicePool pool(options.Get("--workers", 1u, 1024u), limits);
    Host host{pool,
              rules,
              Service::Description(),
              options.Get("--max-body", uint64_t{1}, uint64_t{1} << 31),
              uint64_t{limits.megabytes} << 20,
              {}};
    std::list<net::steady_timer> pauses;
    for (tcp::acceptor& acceptor : acceptors) Accept(acceptor, pauses.emplace_back(context), host);

    net::signal_set signals(context, SIGTERM, SIGINT);
    signals.async_wait([&](beast::error_code, int) {
        for (tcp::acceptor& acceptor : acceptors) acceptor.close();
        host.End();
    });
    std::cout << "http://" << acceptors[0].local_endpoint() << std::endl;
    while (true) {
        try {
            context.run();
            return;
        } catch (const std::exception&) {
            // The connection that it happened to has gone with its handler. The others go on.
        }
    }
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
