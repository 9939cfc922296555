/*
 * Does the work behind the Described template that does not depend on the class: labels, names,
 * authorities, texts and stored records. WriteRecord puts a definition's text behind a version and
 * a length, and ReadRecord takes them off in the same order. ExportedText gets the text of an
 * object of other origin, from which DefinitionOf reads a definition. Several helpers report
 * failure by throwing, so interface methods have to call them inside a wrapper such as AtBoundary.
 */
#include "spatialref/components/Described.h"

#include "platform/foundation/Persistence.h"
#include "platform/base/Text.h"

namespace ZEPH {

using projection::TextForm;

// An empty text is not null and therefore replaces a label. The usage is carried over unchanged.
Labels Labels::With(const char16_t* newAlias, const char16_t* newAbbreviation, const char16_t* newRemarks) const {
    Labels changed = *this;
    if (newAlias) changed.alias = newAlias;
    if (newAbbreviation) changed.abbreviation = newAbbreviation;
    if (newRemarks) changed.remarks = newRemarks;
    return changed;
}

Labels Labels::AllOf(const char16_t* alias, const char16_t* abbreviation, const char16_t* remarks,
                     const char16_t* usage) {
    const auto text = [](const char16_t* given) { return std::u16string(given ? given : u""); };
    return {text(alias), text(abbreviation), text(remarks), text(usage)};
}

// Absent labels count nothing, empty ones their end: alias "M" and empty remarks make 2 + 1
// characters, 6 bytes.
size_t Labels::Bytes() const {
    size_t characters = 0;
    for (const Text* text : {&alias, &abbreviation, &remarks, &usage}) characters += *text ? (*text)->size() + 1 : 0;
    return characters * sizeof(char16_t);
}

HRESULT GiveLabel(BSTR* text, const Labels::Text& label) {
    // An absent label comes back as null with S_OK, whereas an empty one goes on to GiveText.
    if (text && !label) {
        *text = nullptr;
        return S_OK;
    }
    return GiveText(text, [&] { return std::u16string_view(*label); });
}

// Only spaces count as blank, and an empty text does too. Spaces around a real name are kept.
std::string ChooseName(const char16_t* given, const std::string& present, std::string_view fallback) {
    std::string name = given ? ToUtf8(given) : present;
    return name.find_first_not_of(' ') == name.npos ? std::string(fallback) : name;
}

projection::Authority ChangeAuthority(projection::Authority authority, const char16_t* name, int32_t code,
                                      const char16_t* version) {
    if (name) authority.name = ToUtf8(name);
    if (code) authority.code = code;
    if (version) authority.version = ToUtf8(version);
    return authority;
}

// Texts

std::string DefinitionText(const projection::Definition& definition, TextForm form) {
    std::string text = ToText(definition, form);
    // A definition of no kind may have an empty text; for any other it means failure.
    if (text.empty() && definition.kinds) throw FailedCall{E_FAIL};
    return text;
}

// An object that is out of memory has a text all the same.
static bool WasExported(HRESULT result) {
    // Returning an empty text here would make a shortage of memory look like an object without a
    // definition.
    if (result == E_OUTOFMEMORY) throw std::bad_alloc();
    return Succeeded(result);
}

std::string ExportedText(IUnknown* object) {
    uint32_t bytes = 0;
    // Preferred because the object allocates the text itself; the older interface must be asked
    // for the size first.
    if (const auto exporter = Query<IZEPHSpatialReferenceGEN>(object)) {
        TextHolder text;
        return WasExported(exporter->ExportText(text.Receive(), &bytes)) ? ToUtf8(text.View()) : std::string();
    }
    const auto exporter = Query<IZEPHSpatialReference>(object);
    if (!exporter || Failed(exporter->GetTextSize(&bytes))) return {};
    // The size is in bytes: 10 bytes make 5 characters, plus one that stays zero and ends the text
    // for c_str.
    std::u16string buffer(bytes / sizeof(char16_t) + 1, u'\0');
    return WasExported(exporter->ExportText(buffer.data(), &bytes)) ? ToUtf8(buffer.c_str()) : std::string();
}

std::string ImportedText(const char16_t* text) {
    std::string narrow = ToUtf8(text);
    // The limit applies to UTF-8 bytes, so it can be checked only after the conversion.
    return narrow.size() <= projection::kMaxText ? narrow : std::string();
}

// Streams

void WriteDefinitionText(IStream& stream, std::string_view text) {
    Write(stream, static_cast<uint32_t>(text.size()));
    WriteBytes(stream, text.data(), text.size());
}

std::string ReadDefinitionText(IStream& stream) {
    const auto size = Read<uint32_t>(stream);
    // Checked before the text is allocated, as a damaged length could ask for up to 4 GB.
    if (size > projection::kMaxText) throw FailedCall{E_FAIL};
    std::string text(size, '\0');
    ReadBytes(stream, text.data(), size);
    return text;
}

void WriteRecord(IStream& stream, const projection::Definition& definition, int32_t firstDocument) {
    const int32_t document = DocumentVersion(stream);
    // Made before the first write, so a definition without a usable text leaves the stream
    // untouched.
    const std::string text = DefinitionText(definition, document >= 3 ? TextForm::WithAuthority : TextForm::Plain);
    Write<int16_t>(stream, document >= firstDocument ? 1 : -1);
    WriteDefinitionText(stream, text);
}

std::string ReadRecord(IStream& stream, const ClassInfo& reader) {
    if (Read<int16_t>(stream) > 2) throw FailedCall{PostError(reader, IPersistStream::Id, kStreamTooNew)};
    return ReadDefinitionText(stream);
}

}  // namespace ZEPH
