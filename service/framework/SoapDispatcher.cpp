// SOAP: the envelope around a method's parameters, and the one around its results or its failure.

#include "platform/base/Text.h"
#include "platform/xml/XmlElement.h"
#include "platform/xml/XmlNames.h"
#include "platform/xml/XmlSerializeData.h"
#include "service/framework/GeometryLists.h"
#include "service/framework/GeometryServer.h"
#include "service/framework/RequestBytes.h"
#include "service/framework/RequestFailure.h"
#include "service/framework/SoapMethods.h"

namespace ZEPH {

static constexpr std::string_view kSoap11 = "http://schemas.xmlsoap.org/soap/envelope/";
static constexpr std::string_view kSoap12 = "http://www.w3.org/2003/05/soap-envelope";
static constexpr Failure kUnknownMethod = GeneralFailure(292);

struct SoapAnswer {
    std::string text;
    bool isFault = false;
};

// The element that names the method, or none.
static XmlElement MethodIn(const XmlElement& envelope) {
    if (!envelope || envelope.LocalName() != "Envelope") return {};
    for (XmlElement part = envelope.FirstChild(); part; part = part.NextSibling()) {
        if (part.LocalName() == "Body") return part.FirstChild();
    }
    return {};
}

// The body of a new envelope. Answers speak the version of the request.
static XmlElement NewBody(std::string_view version) {
    XmlElement envelope = XmlElement::Create("soap:Envelope");
    envelope.PutAttribute("xmlns:soap", std::string(version));
    return envelope.Add("soap:Body");
}

static void Call(GeometryServer& server, const XmlElement& request, XmlElement& body) {
    if (!request)
        Fail(E_INVALIDARG, u"The request is no SOAP envelope with a method in its body.", IRequestHandler::Id);
    const SoapMethod* method = FindSoapMethod(request.LocalName());
    if (!method) Fail(kUnknownMethod, IRequestHandler::Id);
    const auto wrap = [](XmlElement element) {
        return ComPtr<XmlSerializeData>::Adopt(new XmlSerializeData(std::move(element), kXmlNamespace));
    };
    const auto parameters = wrap(request);
    const auto results = wrap(body.Add(std::string(method->name) + "Response"));
    method->run(server, *method, *parameters, *results);
}

static void WriteFault(XmlElement& body, bool isSoap12, const RequestFailure& failure) {
    XmlElement fault = body.Add("soap:Fault");
    if (isSoap12) {
        fault.Add("soap:Code").Add("soap:Value").PutText(failure.isRequestToBlame ? "soap:Sender" : "soap:Receiver");
        XmlElement text = fault.Add("soap:Reason").Add("soap:Text");
        text.PutAttribute("xml:lang", "en");
        text.PutText(failure.text);
        fault.Add("soap:Detail").Add("Result").PutText(failure.resultText);
    } else {
        fault.Add("faultcode").PutText(failure.isRequestToBlame ? "soap:Client" : "soap:Server");
        fault.Add("faultstring").PutText(failure.text);
        fault.Add("detail").Add("Result").PutText(failure.resultText);
    }
}

static SoapAnswer AnswerSoap(GeometryServer& server, const std::string& request) {
    SetErrorInfo(0, nullptr);
    const RequestLimitScope limits(server.Limits());
    const XmlElement envelope = XmlElement::Parse(request);
    const bool isSoap12 = envelope && envelope.Namespace() == kSoap12;
    const std::string_view version = isSoap12 ? kSoap12 : kSoap11;
    XmlElement body = NewBody(version);
    const HRESULT result = AtBoundary([&] {
        Call(server, MethodIn(envelope), body);
        return S_OK;
    });
    if (Failed(result)) {
        body = NewBody(version);
        WriteFault(body, isSoap12, RequestFailure(result, limits));
    }
    return {body.Parent().ToText(), Failed(result)};
}

HRESULT GeometryServer::HandleBinaryRequest2(SAFEARRAY* request, SAFEARRAY** response, VARIANT_BOOL* isFault) {
    if (!request || !response) return E_POINTER;
    *response = nullptr;
    return AtBoundary([&] {
        const SoapAnswer answer = AnswerSoap(*this, TextIn(request));
        if (isFault) *isFault = ToVariantBool(answer.isFault);
        *response = BytesOf(answer.text);
        return S_OK;
    });
}

HRESULT GeometryServer::HandleBinaryRequest(SAFEARRAY* request, SAFEARRAY** response) {
    return HandleBinaryRequest2(request, response, nullptr);
}

HRESULT GeometryServer::HandleStringRequest(const char16_t* request, BSTR* response) {
    if (!request || !response) return E_POINTER;
    *response = nullptr;
    return AtBoundary([&] { return GiveText(response, ToUtf16(AnswerSoap(*this, ToUtf8(request)).text)); });
}

}  // namespace ZEPH
