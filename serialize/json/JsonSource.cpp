#include "serialize/json/JsonSource.h"

#include "platform/base/Text.h"
#include "runtime/Failures.h"
#include "zeph/JsonConverter.h"

namespace ZEPH {

void ThrowSyntaxError() { throw FailedCall{PostError(kJsonConverter, IJSONDeserializer::Id, kJsonSyntax)}; }

void JsonSource::ThrowUnread() {
    const std::u16string text = ToUtf16(reader_.Error());
    throw FailedCall{PostError(kJsonConverter, IJSONDeserializer::Id, GEOMETRY_E_JSON_SYNTAX, text.c_str())};
}

void JsonSource::ThrowUnexpected() {
    if (!reader_.Error().empty()) ThrowUnread();
    ThrowSyntaxError();
}

}  // namespace ZEPH
