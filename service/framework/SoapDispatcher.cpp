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

// The element that names the method, or none.
static XmlElement MethodIn(const XmlElement& envelope) {
    // Only local names are compared, so both SOAP versions and every prefix pass. A header before
    // the body is stepped over. A body without a child gives an empty element, which Call refuses.
    if (envelope.LocalName() != "Envelope") return {};
    for (XmlElement part = envelope.FirstChild(); part; part = part.NextSibling()) {
        if (part.LocalName() == "Body") return part.FirstChild();
    }
    return {};
}

// The body of a new envelope. Answers speak the version of the request.
static XmlElement NewBody(std::string_view version) {
    // What comes back is the body, not the envelope. The caller gets to the envelope through
    // Parent() when it turns the answer into text.
    XmlElement envelope = XmlElement::Create("soap:Envelope");
    envelope.PutAttribute("xmlns:soap", std::string(version));
    return envelope.Add("soap:Body");
}

static void Call(GeometryServer& server, const XmlElement& request, XmlElement& body) {
    if (!request)
        Fail(E_INVALIDARG, u"The request is no SOAP envelope with a method in its body.", IRequestHandler::Id);
    // The lookup ignores case, but the answer is named from the table: a request for "project" is
    // answered with "ProjectResponse".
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
        // The two versions differ in more than the words for who is to blame: in 1.2 the parts of
        // the fault carry the soap prefix, in 1.1 they have none.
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

// Hands the text of the answer to `give`. False when it tells of a failure.
template <class Give>
static bool AnswerSoap(GeometryServer& server, const std::string& request, Give give) {
    // Drops error information that an earlier call left on this thread. Otherwise a failure that
    // sets none of its own could be told with the old text.
    SetErrorInfo(0, nullptr);
    // Stands outside the boundary because RequestFailure still needs it after the call has failed.
    const RequestLimitScope limits(server.Limits());
    // Holds until the envelope is parsed: a request that is no UTF-8 or no XML gets a 1.1 fault,
    // and so does an envelope in any namespace but that of 1.2.
    std::string_view version = kSoap11;
    const HRESULT result = AtBoundary([&] {
        if (!IsUtf8(request)) Fail(E_INVALIDARG, u"The request is not valid UTF-8.", IRequestHandler::Id);
        const XmlElement envelope = XmlElement::Parse(request);
        if (!envelope)
            Fail(E_INVALIDARG, u"The request is no well-formed XML, or is nested too deep.", IRequestHandler::Id);
        if (envelope.Namespace() == kSoap12) version = kSoap12;
        XmlElement body = NewBody(version);
        Call(server, MethodIn(envelope), body);
        give(body.Parent().ToText());
        return S_OK;
    });
    if (Succeeded(result)) return true;
    // Starts anew, since the body inside the boundary is gone and may have held half of the
    // results.
    XmlElement body = NewBody(version);
    WriteFault(body, version == kSoap12, RequestFailure(result, limits));
    give(body.Parent().ToText());
    return false;
}

HRESULT GeometryServer::HandleBinaryRequest2(SAFEARRAY* request, SAFEARRAY** response, VARIANT_BOOL* isFault) {
    if (!request || !response) return E_POINTER;
    *response = nullptr;
    return AtBoundary([&] {
        // A method that fails still makes this call succeed: the fault is the response. A failing
        // HRESULT is left for when not even the fault could be handed over.
        const bool isAnswer =
            AnswerSoap(*this, TextIn(request), [&](const std::string& text) { *response = BytesOf(text); });
        if (isFault) *isFault = ToVariantBool(!isAnswer);
        return S_OK;
    });
}

HRESULT GeometryServer::HandleBinaryRequest(SAFEARRAY* request, SAFEARRAY** response) {
    return HandleBinaryRequest2(request, response, nullptr);
}

HRESULT GeometryServer::HandleStringRequest(const char16_t* request, BSTR* response) {
    if (!request || !response) return E_POINTER;
    *response = nullptr;
    return AtBoundary([&] {
        // Whether the answer is a fault is not passed on here; the caller can tell only from the
        // text.
        AnswerSoap(*this, ToUtf8(request), [&](const std::string& text) { Check(GiveText(response, ToUtf16(text))); });
        return S_OK;
    });
}

}  // namespace ZEPH
