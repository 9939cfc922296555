// What the options and flags of a call say, how elements name their spatial reference, and in which order coordinates
// come.

#pragma once

#include <string>

#include "runtime/ErrorReporter.h"
#include "zeph/ComPtr.h"
#include "zeph/Gml.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

struct IOptionSet;

inline constexpr const char16_t* kGmlNamespace = u"http://www.opengis.net/gml";
inline constexpr const char16_t* kGml32Namespace = u"http://www.opengis.net/gml/3.2";

// The names of elements and the order of coordinates changed with GML 3.
enum class GmlFormat : int32_t {
    Gml2 = 0,  // and any other number
    Gml3 = 1,
    Gml32 = 2,
};

// The height for what is read without one. Aware geometries only.
struct GmlHeights {
    bool areSet = false;
    double z = 0;
};

// A spatial reference as an element names it.
struct GmlReference {
    ComPtr<ISpatialReference> reference;
    bool isNorthingFirst = false;

    bool operator==(const GmlReference& other) const;  // the same coordinates, whatever the grids
};

// Of the element at which the reader stands.
class GmlAttributes {
public:
    explicit GmlAttributes(IXMLReader& reader);

    bool AreNone() const;
    std::string Get(const char16_t* name) const;  // empty when there is none of that name

private:
    ComPtr<IXMLAttributes> attributes_;
};

class GmlSettings {
public:
    // Options and flags may be null, until something depends on them.
    GmlSettings(const ClassInfo& source, IOptionSet* options, IXMLSerializeFlags* flags)
        : source_(source), options_(options), flags_(flags) {}

    GmlFormat Format() const;
    bool LeavesReferencesOut() const;
    bool NeedsReference() const;  // for anything but an envelope, which may always go without
    GmlHeights Heights() const;

    // For writing. Failures are thrown.
    std::string SrsName(ISpatialReference* reference) const;
    bool WritesNorthingFirst(ISpatialReference* reference, bool withSrsName) const;

    // For reading: of the element at which the reader stands, or of the options. `form` is told also when this throws.
    GmlReference ReadReference(IXMLReader& reader, SrsNameForm& form) const;

    // Throws E_INVALIDARG with the text of that number, and what there is to add.
    [[noreturn]] void Fail(uint16_t text, std::u16string_view more = {}) const;

private:
    bool HasFlag(const char16_t* name) const;
    int32_t Choice(const char16_t* name, int32_t most, uint16_t complaint) const;
    bool DefaultsToNorthing() const;
    bool IsNorthingFirst(SrsNameForm form, bool isDefault) const;

    const ClassInfo& source_;
    IOptionSet* const options_;
    IXMLSerializeFlags* const flags_;
};

// Texts of failures
namespace GmlFailure {
inline constexpr uint16_t WrongElement = 306, WrongCoordinates = 307, WrongReference = 308, WrongGeometry = 309,
                          NoReference = 322, NoOptions = 489, NoAxisOrder = 490, NoSrsFormat = 491;
}

}  // namespace ZEPH
