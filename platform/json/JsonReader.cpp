/*
 * Walks through a JSON text with one pointer, at_, and checks the grammar as it goes. SetText
 * makes the first value current; the reading methods consume the current token and hand over to
 * StartValue, StartItem or EndValue, which check what follows and set the next token. Open levels
 * are kept as a depth and one bit each, telling objects from arrays. Strings are decoded inside
 * the text buffer itself, so the views handed out need no memory of their own.
 */
#include "platform/json/JsonReader.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <utility>

#include "platform/base/Text.h"
#include "zeph/Coordinates.h"

namespace ZEPH {

std::string_view JsonTokenName(JsonToken token) {
    // The order must match the numbers of JsonToken, which serve as the index.
    static constexpr std::string_view kNames[] = {
        "JSONUndefined",      "JSONString",      "JSONNumber",       "JSONBoolean",    "JSONNull",
        "JSONStartOfObject",  "JSONEndOfObject", "JSONStartOfArray", "JSONEndOfArray", "JSONPropertyValueDelimiter",
        "JSONValueDelimiter",
    };
    const auto number = static_cast<uint32_t>(token);
    return kNames[number < std::size(kNames) ? number : 0];
}

// The kind of token that begins here. Of texts and numbers only the first character counts.
static JsonToken TokenAt(const char* text) {
    switch (*text) {
        case '"': return JsonToken::String;
        case '{': return JsonToken::StartOfObject;
        case '}': return JsonToken::EndOfObject;
        case '[': return JsonToken::StartOfArray;
        case ']': return JsonToken::EndOfArray;
        case ':': return JsonToken::PropertyValueDelimiter;
        case ',': return JsonToken::ValueDelimiter;
        // strncmp stops at the zero behind the text, so a text that ends in "tr" is compared
        // without reading past it.
        case 't': return std::strncmp(text, "true", 4) == 0 ? JsonToken::Boolean : JsonToken::Undefined;
        case 'f': return std::strncmp(text, "false", 5) == 0 ? JsonToken::Boolean : JsonToken::Undefined;
        case 'n': return std::strncmp(text, "null", 4) == 0 ? JsonToken::Null : JsonToken::Undefined;
        case '-':
        case '0':
        case '1':
        case '2':
        case '3':
        case '4':
        case '5':
        case '6':
        case '7':
        case '8':
        case '9': return JsonToken::Number;
        default: return JsonToken::Undefined;
    }
}

bool JsonReader::Fail(std::string_view expected) {
    // Later failures follow from the first one, so they must not overwrite its message.
    if (error_.empty()) {
        error_.append("expected ").append(expected).append(", got ");
        error_ += isName_ ? "the name of a member" : at_ == End() ? "the end of the text" : JsonTokenName(TokenAt(at_));
        error_.append(" at ").append(std::to_string(at_ - text_.data()));
    }
    token_ = JsonToken::Undefined;
    isName_ = false;
    return false;
}

// A member's name is a String token too, so the kind alone does not tell them apart.
bool JsonReader::IsToken(JsonToken token) { return (token_ == token && !isName_) || Fail(JsonTokenName(token)); }

static const char* SkipBlanks(const char* text) {
    while (*text == ' ' || *text == '\n' || *text == '\r' || *text == '\t') ++text;
    return text;
}
void JsonReader::PassBlanks() { at_ += SkipBlanks(at_) - at_; }

bool JsonReader::SetText(std::string text) {
    text_ = std::move(text);
    at_ = text_.data();
    if (text_.starts_with("\xEF\xBB\xBF")) at_ += 3;  // a byte order mark
    depth_ = 0;
    error_.clear();
    PassBlanks();
    return StartValue();
}

bool JsonReader::StartValue() {
    isName_ = false;
    token_ = TokenAt(at_);
    switch (token_) {
        case JsonToken::Undefined:
        // A closing bracket is no value, so "[1,]" fails here after its comma. The empty "[]" is
        // dealt with in SkipToken and does not come this way.
        case JsonToken::EndOfObject:
        case JsonToken::EndOfArray:
        case JsonToken::PropertyValueDelimiter:
        case JsonToken::ValueDelimiter: return Fail("a value");
        default: return true;
    }
}

// The next value of an array, or the name of an object's next member.
bool JsonReader::StartItem() {
    if (!InObject()) return StartValue();
    if (*at_ != '"') return Fail("the name of a member");
    token_ = JsonToken::String;
    isName_ = true;
    return true;
}

// `at_` stands behind a value.
bool JsonReader::EndValue() {
    PassBlanks();
    if (depth_ == 0) {
        token_ = JsonToken::Undefined;
        return at_ == End() || Fail("the end of the text");
    }
    if (*at_ == ',') {
        ++at_;
        PassBlanks();
        return StartItem();
    }
    // The closing bracket becomes the current token but is not consumed yet; depth_ drops when
    // SkipToken passes it.
    token_ = InObject() ? JsonToken::EndOfObject : JsonToken::EndOfArray;
    return *at_ == (InObject() ? '}' : ']') || Fail(JsonTokenName(JsonToken::ValueDelimiter));
}

bool JsonReader::SkipToken() {
    std::string_view text;
    double number;
    switch (token_) {
        case JsonToken::String: return isName_ ? ReadMemberName(text) : ReadString(text);
        case JsonToken::Number: return ReadDouble(number);
        case JsonToken::Boolean:
        // TokenAt has compared the whole word already, so its first letter gives the length.
        // Letters stuck to it, as in "nullx", are caught by EndValue.
        case JsonToken::Null: at_ += *at_ == 'f' ? 5 : 4; return EndValue();
        case JsonToken::StartOfObject:
        case JsonToken::StartOfArray:
            // isObject_ has 101 bits, for levels 0 to 100, so this check must come before the
            // index is raised.
            if (depth_ == kMaxDepth) return Fail("at most 100 levels");
            isObject_[++depth_] = IsObjectStart();
            ++at_;
            PassBlanks();
            // An empty level goes straight to its end token, because StartItem would insist on a
            // name or a value.
            if (*at_ != (InObject() ? '}' : ']')) return StartItem();
            token_ = TokenAt(at_);
            return true;
        case JsonToken::EndOfObject:
        case JsonToken::EndOfArray:
            --depth_;
            ++at_;
            return EndValue();
        default: return Fail("a token");
    }
}

bool JsonReader::SkipLevel() {
    const size_t depth = depth_;
    // Runs at least once, since the depth rises only when the opening bracket is passed. For
    // "[[1],2]" at depth 0 the depth goes to 1, 2, 1 and 0, and the loop stops behind the last
    // bracket.
    do {
        if (!SkipToken()) return false;
    } while (depth_ > depth);
    return true;
}

bool JsonReader::SkipObject() { return IsToken(JsonToken::StartOfObject) && SkipLevel(); }
bool JsonReader::SkipArray() { return IsToken(JsonToken::StartOfArray) && SkipLevel(); }
bool JsonReader::SkipValue() { return IsObjectStart() || IsArrayStart() ? SkipLevel() : SkipToken(); }

// Reads one "\uD83C" form.
static bool ReadUnit(const char* text, const char* end, char16_t& unit) {
    if (end - text < 6 || text[0] != '\\' || text[1] != 'u') return false;
    uint16_t bits = 0;
    const bool isWhole = std::from_chars(text + 2, text + 6, bits, 16).ptr == text + 6;
    unit = bits;
    return isWhole;
}

// Decodes in place, since no character gets longer by it.
bool JsonReader::DecodeText(std::string_view& text) {
    char* const start = at_ + 1;
    char* end = start;
    for (char* next = start;;) {
        const char* const plain = next;
        while (static_cast<uint8_t>(*next) >= ' ' && *next != '"' && *next != '\\') ++next;
        // Up to the first escape, source and target coincide and nothing is moved. After it, end
        // lies before plain, so a forward copy is right even where the two overlap.
        end = end == plain ? next : std::copy<const char*>(plain, next, end);
        at_ = next;
        if (*next == '"') {
            ++at_;
            text = {start, end};
            return true;
        }
        if (*next != '\\') return Fail("a closing quote");

        static constexpr std::string_view kLetters = "\"\\/bfnrt", kMeanings = "\"\\/\b\f\n\r\t";
        if (const size_t letter = kLetters.find(next[1]); letter != kLetters.npos) {
            *end++ = kMeanings[letter];
            next += 2;
            continue;
        }
        char16_t units[2];
        if (!ReadUnit(next, End(), units[0])) return Fail("an escaped character");
        next += 6;
        // The top six bits tell surrogates: D83C gives D800 and DF0D gives DC00, so these two form
        // one character. A second unit that does not fit stays unread, and the next round decodes
        // it by itself.
        const bool isPair =
            (units[0] & 0xFC00) == 0xD800 && ReadUnit(next, End(), units[1]) && (units[1] & 0xFC00) == 0xDC00;
        if (isPair) next += 6;
        const std::string character = ToUtf8({units, isPair ? 2u : 1u});
        end = std::copy(character.begin(), character.end(), end);
    }
}

bool JsonReader::ReadMemberName(std::string_view& name) {
    if (!isName_) return Fail("the name of a member");
    if (!DecodeText(name)) return false;
    // Cleared before the colon is checked, so that the message tells what stands there instead of
    // speaking of a name.
    isName_ = false;
    PassBlanks();
    if (*at_ != ':') return Fail(JsonTokenName(JsonToken::PropertyValueDelimiter));
    ++at_;
    PassBlanks();
    return StartValue();
}

bool JsonReader::ReadString(std::string_view& value) {
    if (IsNull()) {
        value = {};
        return SkipToken();
    }
    return IsToken(JsonToken::String) && DecodeText(value) && EndValue();
}

bool JsonReader::ReadInteger(int32_t& value) {
    if (token_ == JsonToken::Boolean) {
        value = *at_ == 't';
        return SkipToken();
    }
    if (!IsToken(JsonToken::Number)) return false;
    using Limits = std::numeric_limits<int32_t>;
    double number;
    const char* const end = ReadJsonNumber(at_, End(), number);
    // These checks must precede the cast, which is undefined for a double outside the range of
    // int32_t. They look at the value and not its spelling, so 2.0 passes and 2.5 does not.
    if (!end || number != std::trunc(number) || number < Limits::min() || number > Limits::max()) {
        return Fail("a whole number of 32 bits");
    }
    value = static_cast<int32_t>(number);
    at_ += end - at_;
    return EndValue();
}

bool JsonReader::ReadDouble(double& value) {
    if (token_ == JsonToken::Number) {
        const char* const end = ReadJsonNumber(at_, End(), value);
        if (!end) return Fail("a number in the range of a double");
        at_ += end - at_;
        return EndValue();
    }
    if (IsNull()) return SkipToken();
    if (token_ == JsonToken::String && !isName_ && std::strncmp(at_, "\"NaN\"", 5) == 0) {
        at_ += 5;
        return EndValue();
    }
    return Fail(JsonTokenName(JsonToken::Number));
}

bool JsonReader::IsArrayOfArrays() const { return IsArrayStart() && *SkipBlanks(at_ + 1) == '['; }

bool JsonReader::ReadNumbers(std::span<double> numbers, size_t& count) {
    if (!IsToken(JsonToken::StartOfArray)) return false;
    // Plain numbers with no blank but one after a comma. Whatever else stands there is read from the start again.
    const char* at = at_ + 1;
    // at_ stays on the opening bracket until the whole array is read, so a break can fall through
    // to the slow way, which overwrites the numbers. At the deepest level the loop is passed over,
    // so that SkipToken reports the limit.
    for (count = 0; count < numbers.size() && depth_ < kMaxDepth;) {
        at = ReadJsonNumber(at, End(), numbers[count]);
        if (!at) break;
        ++count;
        if (*at == ']') {
            // In "[[1,2],[3,4]]" this steps from the first inner array right onto the bracket of
            // the second. token_ is StartOfArray already, so EndValue is not needed.
            const bool isNextArray = at[1] == ',' && at[2] == '[' && depth_ > 0 && !InObject();
            at_ += at + (isNextArray ? 2 : 1) - at_;
            return isNextArray || EndValue();
        }
        if (*at != ',') break;
        at += at[1] == ' ' ? 2 : 1;
    }

    if (!SkipToken()) return false;
    for (count = 0; token_ != JsonToken::EndOfArray; ++count) {
        if (count == numbers.size()) return Fail(JsonTokenName(JsonToken::EndOfArray));
        // Must be set first, since ReadDouble leaves its argument alone for null.
        numbers[count] = kNoValue;
        if (!ReadDouble(numbers[count])) return false;
    }
    return SkipToken();
}

bool JsonReader::ReadBoolean(bool& value) {
    if (!IsToken(JsonToken::Boolean)) return false;
    value = *at_ == 't';
    return SkipToken();
}

}  // namespace ZEPH
