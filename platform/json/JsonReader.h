// Reads JSON text token by token, without building a tree.

#pragma once

#include <bitset>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "zeph/Json.h"

namespace ZEPH {

// "JSONString" and so on; "JSONUndefined" for every other number.
std::string_view JsonTokenName(JsonToken token);

// Each call but the questions consumes what it reads and makes the next token current. After the
// first failure every further call fails and no token is current, so that loops come to an end
// whatever the text holds.
class JsonReader {
public:
    static constexpr size_t kMaxDepth = 100;

    JsonReader() = default;
    explicit JsonReader(std::string text) { SetText(std::move(text)); }
    JsonReader(const JsonReader&) = delete;
    JsonReader& operator=(const JsonReader&) = delete;

    // Starts over with another text, in UTF-8. False if it holds no value.
    bool SetText(std::string text);

    JsonToken PeekToken() const { return token_; }
    bool IsObjectStart() const { return token_ == JsonToken::StartOfObject; }
    bool IsArrayStart() const { return token_ == JsonToken::StartOfArray; }
    bool IsArrayOfArrays() const;  // as far as its first item tells
    bool IsNull() const { return token_ == JsonToken::Null; }

    // Texts stay valid until the next SetText.
    bool ReadMemberName(std::string_view& name);  // the member's value comes next
    bool ReadString(std::string_view& value);     // null reads as an empty text
    bool ReadInteger(int32_t& value);             // also 1 for true and 0 for false
    bool ReadDouble(double& value);               // null and "NaN" leave the value as it is
    bool ReadBoolean(bool& value);
    // A whole array of no more numbers than there is room for; NaN for null. Much faster than token by token.
    bool ReadNumbers(std::span<double> numbers, size_t& count);

    bool ExpectToken(JsonToken token) { return IsToken(token) && SkipToken(); }
    bool SkipToken();  // a member's name, a plain value, or the start or end of an object or array
    bool SkipValue();  // a whole value
    bool SkipObject();
    bool SkipArray();

    // What the first failure was, with its position: "expected JSONNumber, got JSONString at 17".
    // Empty when nothing has failed.
    const std::string& Error() const { return error_; }

private:
    const char* End() const { return text_.data() + text_.size(); }
    bool InObject() const { return isObject_[depth_]; }
    bool IsToken(JsonToken token);
    bool Fail(std::string_view expected);
    void PassBlanks();
    bool StartItem();
    bool StartValue();
    bool EndValue();
    bool SkipLevel();
    bool DecodeText(std::string_view& text);

    std::string text_;
    char* at_ = text_.data();  // start of the current token; a zero stands behind the text
    JsonToken token_ = JsonToken::Undefined;
    bool isName_ = false;  // the current token names a member
    size_t depth_ = 0;
    std::bitset<kMaxDepth + 1> isObject_;  // for each open level; level 0 is the text itself
    std::string error_;
};

}  // namespace ZEPH
