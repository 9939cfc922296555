// A service to ask in tests, and the text of its answers.

#pragma once

#include <gtest/gtest.h>

#include "service/framework/GeometryServer.h"
#include "service/framework/RequestBytes.h"
#include "zeph/Containers.h"
#include "zeph/Library.h"

namespace ZEPH {

// Lets a unique_ptr own a SAFEARRAY, which has to go back through SafeArrayDestroy and not through
// delete.
struct ArrayDeleter {
    void operator()(SAFEARRAY* array) const { SafeArrayDestroy(array); }
};
using Bytes = std::unique_ptr<SAFEARRAY, ArrayDeleter>;

inline ComPtr<GeometryServer> ActiveServer() {
    auto server = Create<GeometryServer>();
    // Same order as in the host's Service: construct with a fresh option set first, then activate.
    server->Construct(CreateObject<IOptionSet>(CLSID_OptionSet).Get());
    server->Activate();
    return server;
}

inline std::string Rest(GeometryServer& server, const char16_t* operation, const std::string& request) {
    const Bytes bytes(BytesOf(request));
    ComPtr<IJSONObject> properties;
    VARIANT response;
    EXPECT_EQ(server.HandleRESTRequest(operation, bytes.get(), properties.Receive(), &response), S_OK);
    // The temporary Bytes takes over the array of the response and destroys it once its text has
    // been read.
    return TextIn(Bytes(response.parray).get());
}

// Wraps the element of a method in a SOAP 1.1 envelope, so that a test writes only that element.
// The prefix i is there for attributes such as i:type.
inline std::string Soap(GeometryServer& server, const std::string& method) {
    const Bytes bytes(
        BytesOf("<s:Envelope xmlns:s='http://schemas.xmlsoap.org/soap/envelope/' "
                "xmlns:i='http://www.w3.org/2001/XMLSchema-instance'><s:Body>" +
                method + "</s:Body></s:Envelope>"));
    SAFEARRAY* response = nullptr;
    EXPECT_EQ(server.HandleBinaryRequest(bytes.get(), &response), S_OK);
    return TextIn(Bytes(response).get());
}

}  // namespace ZEPH
