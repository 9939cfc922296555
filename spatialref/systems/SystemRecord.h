// What documents keep of a geographic or projected coordinate system, and its stored forms. Both classes write the same
// record; they differ in when its parts came in.

#pragma once

#include <array>
#include <string_view>

#include "platform/xml/XmlData.h"
#include "projection/definitions/Definitions.h"
#include "runtime/ErrorReporter.h"
#include "runtime/Failures.h"
#include "spatialref/components/Described.h"
#include "spatialref/precision/Precision.h"

namespace ZEPH {

// Of a class of coordinate systems.
struct SystemForm {
    const ClassInfo& info;
    uint32_t kind;                   // bit of projection::Kind
    Failure notThisKind;             // for a text or code of another kind
    Failure unreadable;              // for such a text in a stream
    std::array<int16_t, 4> savedAs;  // versions of the record for documents 0 to 3 and newer

    // Versions of the record from which on it holds each part.
    int16_t longitudes, grid, gridPrecision, tolerances, heights, newest;

    static constexpr int16_t kNever = INT16_MAX;
};

// The turn within which the longitudes of a geographic system lie. Each end is kept as it was given.
struct LongitudeRange {
    double left = kNoValue, right = kNoValue;
};

struct SystemRecord {
    projection::SystemPair systems;
    Labels labels = Labels::AllEmpty();
    Precision precision;  // axes and tolerances that are not stored are not set
    LongitudeRange longitudes;
};

// The definition of a system with its heights; E_FAIL when the text could not be read again: it is too long, or there
// are heights alone.
std::string SystemText(const projection::SystemPair& systems, projection::TextForm form);

// Systems of the right kind. An empty text defines an empty system; for any other that defines none, nothing.
std::optional<projection::SystemPair> ReadSystems(std::string_view text, const SystemForm& form);

// A call that cannot do its work throws FailedCall.
void SaveSystem(IStream& stream, const SystemRecord& record, const SystemForm& form);
SystemRecord LoadSystem(IStream& stream, const SystemForm& form);
void WriteSystem(IXMLSerializeData& data, const SystemRecord& record, const SystemForm& form);
SystemRecord ReadSystem(IXMLSerializeData& data, const SystemForm& form);

}  // namespace ZEPH
