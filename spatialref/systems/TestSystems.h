// For tests: coordinate systems by code, documents in memory, and what a failed call has told.

#pragma once

#include <string>
#include <string_view>

#include "runtime/ErrorTexts.h"
#include "spatialref/systems/ProjectedCoordinateSystem.h"
#include "zeph/Library.h"

namespace ZEPH::systems_test {

template <class System>
ComPtr<System> SystemOfCode(int code, int heights = 0) {
    return Create<System>(projection::SystemPair{projection::ByCode<projection::CoordSys>(code),
                                                 projection::ByCode<projection::VertCS>(heights)});
}
inline auto Geographic(int code, int heights = 0) { return SystemOfCode<GeographicCoordinateSystem>(code, heights); }
inline auto Projected(int code, int heights = 0) { return SystemOfCode<ProjectedCoordinateSystem>(code, heights); }

inline ComPtr<IStream> DocumentOf(std::string_view bytes) {
    ComPtr<IStream> stream;
    Check(CreateMemoryStream(stream.Receive()));
    WriteBytes(*stream, bytes.data(), bytes.size());
    Check(stream->Seek(0, SeekOrigin::Begin, nullptr));
    return stream;
}

inline std::string SavedIn(int32_t documentVersion, IPersistStream& object) {
    const auto stream = DocumentOf({});
    Check(Query<IDocumentVersion>(stream)->PutVersion(documentVersion));
    Check(object.Save(stream.Get(), false));
    uint64_t size = 0;
    Check(stream->Seek(0, SeekOrigin::Current, &size));
    Check(stream->Seek(0, SeekOrigin::Begin, nullptr));
    std::string bytes(size, '\0');
    ReadBytes(*stream, bytes.data(), size);
    return bytes;
}

// Whether the thread's error information is the text of that number, in the name of that interface. 0: there is none.
inline bool WasTold(int text, const GUID& interfaceId) {
    ComPtr<IErrorInfo> error;
    if (GetErrorInfo(0, error.Receive()) != S_OK) return text == 0;
    TextHolder description;
    GUID told{};
    error->GetDescription(description.Receive());
    error->GetGUID(&told);
    return description.View() == ErrorText(text) && told == interfaceId;
}

}  // namespace ZEPH::systems_test
