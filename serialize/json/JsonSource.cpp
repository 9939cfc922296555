/*
 * Reports failures of JSON reading and writing: each function posts an error under the converter's
 * class and throws the result as FailedCall.
 */
#include "serialize/json/JsonSource.h"

#include "platform/base/Text.h"
#include "runtime/ErrorTexts.h"
#include "zeph/JsonConverter.h"

namespace ZEPH {

void ThrowSyntaxError(std::u16string_view reason) {
    const std::u16string text = ErrorText(kJsonSyntax.text) + (u": " + std::u16string(reason));
    throw FailedCall{PostError(kJsonConverter, IJSONDeserializer::Id, GEOMETRY_E_JSON_SYNTAX, text.c_str())};
}

void ThrowMisplaced() {
    throw FailedCall{PostError(kJsonConverter, IJSONSerializer::Id, E_UNEXPECTED, kMisplacedJson)};
}

void JsonSource::ThrowUnread() {
    // The reader has kept its own message, which replaces the general text that ThrowSyntaxError
    // begins with.
    const std::u16string text = ToUtf16(reader_.Error());
    throw FailedCall{PostError(kJsonConverter, IJSONDeserializer::Id, GEOMETRY_E_JSON_SYNTAX, text.c_str())};
}

}  // namespace ZEPH
