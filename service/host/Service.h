// The geometry service as a worker uses it: an object of its own, made, used and released on one thread.

#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "RequestBudget.h"
#include "zeph/Automation.h"
#include "zeph/GeometryServer.h"
#include "zeph/Library.h"

struct ServiceLimits {
    double seconds = 30;
    uint32_t vertices = 10'000'000;
    uint32_t megabytes = 600;
    std::string urlPrefix;  // empty: nothing is fetched
};

// Texts as the library takes and gives them. Large answers are sent without being copied.
struct BytesDeleter {
    void operator()(ZEPH::SAFEARRAY* array) const { ZEPH::SafeArrayDestroy(array); }
};
using Bytes = std::unique_ptr<ZEPH::SAFEARRAY, BytesDeleter>;

Bytes BytesOf(std::string_view text);
inline std::string_view TextIn(const ZEPH::SAFEARRAY& bytes) {
    return {static_cast<const char*>(bytes.data), bytes.elements};
}

struct ServiceAnswer {
    unsigned status = 200;
    Bytes body;
};

class Service {
public:
    explicit Service(const ServiceLimits& limits);  // throws std::runtime_error
    ~Service();
    Service(const Service&) = delete;

    ServiceAnswer Rest(const std::string& operation, const std::string& request);
    ServiceAnswer Soap(const std::string& request);

    // What the service is, as JSON, and the names of its operations.
    static std::string Description();
    static std::vector<std::string> Operations();

private:
    RequestBudget Budget() const;

    const ServiceLimits limits_;
    ZEPH::ComPtr<ZEPH::IRESTRequestHandler> rest_;
    ZEPH::ComPtr<ZEPH::IRequestHandler2> soap_;
};
