// The SOAP methods by name.

#pragma once

#include <string_view>

#include "zeph/Xml.h"

namespace ZEPH {

class GeometryServer;
class XmlSerializeData;

struct SoapParameter {
    const char16_t* name = nullptr;
    bool isRequired = true;
    double otherwise = 0;  // the value of an optional one that is missing
};

struct SoapMethod {
    std::string_view name;
    // Reads the parameters, calls the server and writes the results. Throws FailedCall.
    void (*run)(GeometryServer&, const SoapMethod&, XmlSerializeData& request, IXMLSerializeData& response);
    SoapParameter parameters[8];  // in the order of the server's method, results included
};

// In any case of the letters; null for an unknown name.
const SoapMethod* FindSoapMethod(std::string_view name);

}  // namespace ZEPH
