/*
 * Wraps a geometry server behind calls that take plain strings. The constructor makes the server,
 * sets its limits and address, then constructs and activates it. Rest and Soap copy the request
 * into a byte array, run the call within a RequestBudget and return a status with the text; a
 * failed call becomes an exception. Description and Operations ask a new server, which they
 * neither construct nor activate.
 */
#include "Service.h"

#include <cstring>
#include <new>
#include <stdexcept>

#include "zeph/ClassIds.h"
#include "zeph/Containers.h"
#include "zeph/Json.h"

using namespace ZEPH;

Bytes BytesOf(std::string_view text) {
    Bytes bytes(SafeArrayCreateVector(VT_UI1, 0, static_cast<uint32_t>(text.size())));
    if (!bytes) throw std::bad_alloc();
    // An empty view may hold a null pointer, which memcpy must not get even for a length of 0.
    if (!text.empty()) std::memcpy(bytes->data, text.data(), text.size());
    return bytes;
}

// The step completes the sentence of the message, as in "the geometry service cannot start".
static void Require(HRESULT result, const char* step) {
    if (Failed(result)) throw std::runtime_error(std::string("the geometry service cannot ") + step);
}

static ComPtr<IRESTRequestHandler> NewServer() {
    auto server = CreateObject<IRESTRequestHandler>(CLSID_GeometryServerImpl);
    Require(server ? S_OK : E_FAIL, "be made");
    return server;
}

Service::Service(const ServiceLimits& limits)
    : limits_(limits), rest_(NewServer()), soap_(Query<IRequestHandler2>(rest_)) {
    // Turns each char into one char16_t, which is right for ASCII only.
    const std::u16string prefix(limits.urlPrefix.begin(), limits.urlPrefix.end());
    const auto requestLimits = Query<IRequestLimits>(rest_);
    Require(requestLimits->SetWorkLimits(limits.seconds, limits.vertices), "take these limits");
    Require(requestLimits->SetUrlPrefix(prefix.c_str()), "take this address");
    Require(Query<IObjectConstruct>(rest_)->Construct(CreateObject<IOptionSet>(CLSID_OptionSet).Get()), "be built");
    Require(Query<IObjectActivate>(rest_)->Activate(), "start");
}

// Runs only if the constructor came to its end, so Activate has succeeded before.
Service::~Service() { Query<IObjectActivate>(rest_)->Deactivate(); }

// The library asks the clock too, and tells in better words that time is up: so it gets to do so first.
RequestBudget Service::Budget() const {
    constexpr double kGrace = 0.5;
    // Widened before the shift: 4096 megabytes are 4294967296 bytes, too many for 32 bits. With a
    // limit of 10 seconds, allocations start to fail after 10.5.
    return {int64_t{limits_.megabytes} << 20, limits_.seconds + kGrace};
}

ServiceAnswer Service::Rest(const std::string& operation, const std::string& request) {
    const Bytes bytes = BytesOf(request);
    const std::u16string name(operation.begin(), operation.end());
    ComPtr<IJSONObject> properties;
    VARIANT response;
    // The budget ends with the lambda. The copy of the request is made before it and does not
    // count, and the steps after it can allocate even if the request used up everything.
    const HRESULT result = [&] {
        const RequestBudget budget = Budget();
        return rest_->HandleRESTRequest(name.c_str(), bytes.get(), properties.Receive(), &response);
    }();
    if (Failed(result)) throw std::bad_alloc();
    // Owned from here on, so the array is freed even if a later step throws.
    Bytes text(response.parray);
    // Stands unless the properties of the answer name another status.
    int32_t status = 200;
    VARIANT_BOOL hasStatus;
    properties->TryGetInteger(u"Status", &status, &hasStatus);
    return {static_cast<unsigned>(status), std::move(text)};
}

ServiceAnswer Service::Soap(const std::string& request) {
    const Bytes bytes = BytesOf(request);
    SAFEARRAY* response = nullptr;
    VARIANT_BOOL isFault = VARIANT_FALSE;
    const HRESULT result = [&] {
        const RequestBudget budget = Budget();
        return soap_->HandleBinaryRequest2(bytes.get(), &response, &isFault);
    }();
    if (Failed(result)) throw std::bad_alloc();
    // SOAP 1.1 over HTTP sends a fault with status 500.
    return {isFault ? 500u : 200u, Bytes(response)};
}

std::string Service::Description() {
    SAFEARRAY* schema = nullptr;
    Require(NewServer()->GetSchema(&schema), "describe itself");
    // The string copies the text before the temporary array is destroyed at the end of the
    // statement.
    return std::string(TextIn(*Bytes(schema)));
}

std::vector<std::string> Service::Operations() {
    const std::string description = Description();
    const auto schema = CreateObject<IJSONObject>(CLSID_JSONObject);
    ComPtr<IJSONArray> operations;
    VARIANT_BOOL found;
    int32_t count = 0;
    Require(schema->Parse(std::u16string(description.begin(), description.end()).c_str()), "describe itself");
    Require(schema->TryGetArray(u"operations", operations.Receive(), &found), "name its operations");
    operations->GetCount(&count);
    std::vector<std::string> names;
    for (int32_t i = 0; i < count; ++i) {
        VARIANT item;
        VariantInit(&item);
        operations->GetItem(i, &item);
        BSTR name = nullptr;
        Query<IJSONObject>(item.punkVal)->TryGetString(u"name", &name, &found);
        // A BSTR carries its length, so no terminator is searched for. Each unit is narrowed to a
        // char, which keeps ASCII names intact, and the copy has to be made before the string is
        // freed.
        names.emplace_back(name, name + SysStringLen(name));
        SysFreeString(name);
        VariantClear(&item);
    }
    return names;
}
