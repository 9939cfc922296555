#include "service/framework/GeometryServer.h"

#include "platform/base/Text.h"
#include "runtime/ClassTable.h"
#include "runtime/Creation.h"
#include "runtime/ErrorTexts.h"
#include "service/framework/ServerLogger.h"

namespace ZEPH {

const ClassRow kGeometryServerImplClass = RowOf<GeometryServer>();

GeometryServer::GeometryServer()
    : environment_(&SpatialReferenceEnvironment::OfThread()),
      converter_(NewObject<IJSONConverterGeometry2>(CLSID_JSONConverterGeometry)),
      writer_(ComPtr<JSONWriter>::Adopt(new JSONWriter)) {}

// Whoever runs into an error may let go of an active service.
GeometryServer::~GeometryServer() {
    if (activations_ > 0) environment_->EndService();
}

IJSONConverterGeometry2& GeometryServer::Converter() const {
    if (!converter_) throw FailedCall{E_NOTIMPL};
    return *converter_;
}

// IObjectConstruct

HRESULT GeometryServer::Construct(IOptionSet* properties) {
    constexpr const char* kMethod = "GeometryServer.Construct";
    return AtBoundary([&] {
        LogMessage(LogLevel::Information, kMethod, 60014, ErrorText(496));
        if (!properties) return E_POINTER;
        LogMessage(LogLevel::Information, kMethod, 60015, ErrorText(497));
        return S_OK;
    });
}

// IObjectActivate: projections take default datum transformations while the service is active.

HRESULT GeometryServer::Activate() {
    return AtBoundary([&] {
        if (activations_ == 0) environment_->BeginService();
        ++activations_;
        return S_OK;
    });
}

HRESULT GeometryServer::Deactivate() {
    if (activations_ == 0) return E_FAIL;
    if (--activations_ == 0) environment_->EndService();
    return S_OK;
}

// IRequestLimits

HRESULT GeometryServer::SetWorkLimits(double seconds, uint32_t vertices) {
    if (!(seconds > 0) || vertices == 0) return E_INVALIDARG;
    limits_.seconds = seconds;
    limits_.vertices = vertices;
    return S_OK;
}

HRESULT GeometryServer::SetUrlPrefix(const char16_t* prefix) {
    return AtBoundary([&] {
        limits_.urlPrefix = ToUtf8(ViewOrEmpty(prefix));
        return S_OK;
    });
}

std::u16string RequestLimitScope::Complaint() const {
    WorkLimits& current = WorkLimits::Current();
    if (current.reached == WorkLimits::Kind::None) current.IsTimeUp();  // what fails so late fails because of it
    switch (current.reached) {
        case WorkLimits::Kind::None: return {};
        case WorkLimits::Kind::Time:
            return ToUtf16("The request took longer than " + NumberText(limits_.seconds) +
                           " seconds, the limit of this server (max-seconds).");
        case WorkLimits::Kind::Vertices:
            return ToUtf16("The request needs more than " + NumberText(limits_.vertices) +
                           " vertices, the limit of this server (max-vertices).");
    }
    return {};
}

}  // namespace ZEPH
