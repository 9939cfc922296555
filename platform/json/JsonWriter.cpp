/*
 * Builds JSON text in one growing buffer and refuses what would break its grammar. Values pass
 * through Begin, which checks the place and writes the comma and name; Open and Close keep
 * closings_ as a stack of the brackets still due. isFirst_ tells whether a comma is needed and,
 * with no level open, whether the outermost value is already there.
 */
#include "platform/json/JsonWriter.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "platform/json/JsonReader.h"
#include "platform/base/Text.h"

namespace ZEPH {

void JsonWriter::Reset() {
    size_ = 0;
    closings_.clear();
    isFirst_ = true;
}

void JsonWriter::GoBack(const Mark& mark) {
    size_ = mark.size;
    // Drops the brackets of levels opened since the mark. Those open at the mark must still be
    // open, as resize cannot bring back what Close took off.
    closings_.resize(mark.depth);
    isFirst_ = mark.isFirst;
}

// Where the next `size` characters go. A long buffer grows without being copied.
char* JsonWriter::Room(size_t size) {
    if (capacity_ - size_ < size) {
        // The first character asks for 257 bytes; after that the capacity at least doubles, so
        // growing stays rare.
        const size_t capacity = std::max<size_t>(2 * capacity_, size_ + size + 256);
        char* const buffer = static_cast<char*>(std::realloc(buffer_.get(), capacity));
        if (!buffer) throw std::bad_alloc();
        // realloc has already disposed of the old block, so buffer_ must let go of it without
        // freeing it again. Had it failed, buffer_ would still own the old block.
        static_cast<void>(buffer_.release());
        buffer_.reset(buffer);
        capacity_ = capacity;
    }
    return buffer_.get() + size_;
}

void JsonWriter::Append(std::string_view text) {
    std::copy(text.begin(), text.end(), Room(text.size()));
    size_ += text.size();
}

// Makes room for a value: the comma before it and its name.
bool JsonWriter::Begin(std::string_view name) {
    const bool hasName = name.data() != nullptr;
    const bool inObject = !closings_.empty() && closings_.back() == '}';
    // With no level open and isFirst_ false, the outermost value exists and a second one is
    // refused.
    if (hasName != inObject || (closings_.empty() && !isFirst_)) return false;
    if (!isFirst_) Append(',');
    isFirst_ = false;
    if (hasName) {
        AppendQuoted(name);
        Append(':');
    }
    return true;
}

bool JsonWriter::Write(std::string_view name, std::string_view value) {
    if (!Begin(name)) return false;
    Append(value);
    return true;
}

// No deeper than the reader follows.
bool JsonWriter::Open(std::string_view name, char bracket, char closing) {
    // The depth is checked first, because Begin already writes the comma and the name.
    if (closings_.size() == JsonReader::kMaxDepth || !Begin(name)) return false;
    Append(bracket);
    closings_ += closing;
    isFirst_ = true;
    return true;
}

bool JsonWriter::Close(char closing) {
    if (closings_.empty() || closings_.back() != closing) return false;
    closings_.pop_back();
    Append(closing);
    // The closed level is now an item of the level around it, so a comma is due before the next
    // one.
    isFirst_ = false;
    return true;
}

void JsonWriter::AppendQuoted(std::string_view text) {
    std::string repaired;
    // text then points into repaired, which has to live as long as the loop below.
    if (!IsUtf8(text)) text = repaired = ToUtf8(ToUtf16(text));

    Append('"');
    while (!text.empty()) {
        const auto isPlain = [](char c) { return static_cast<uint8_t>(c) >= ' ' && c != '"' && c != '\\'; };
        const size_t plain = std::find_if_not(text.begin(), text.end(), isPlain) - text.begin();
        Append(text.substr(0, plain));
        if (plain == text.size()) break;

        static constexpr std::string_view kMeanings = "\"\\\b\f\n\r\t", kLetters = "\"\\bfnrt";
        static constexpr std::string_view kHex = "0123456789abcdef";
        const char c = text[plain];
        const size_t letter = kMeanings.find(c);
        Append('\\');
        if (letter != kMeanings.npos) {
            Append(kLetters[letter]);
        } else {
            Append("u00");
            Append(kHex[c >> 4]);
            Append(kHex[c & 15]);
        }
        text.remove_prefix(plain + 1);
    }
    Append('"');
}

bool JsonWriter::WriteString(std::string_view name, std::string_view value) {
    if (!Begin(name)) return false;
    AppendQuoted(value);
    return true;
}

bool JsonWriter::WriteInteger(std::string_view name, int32_t value) { return WriteDouble(name, value); }
bool JsonWriter::WriteDouble(std::string_view name, double value) { return WriteDoublePrecise(name, value, -1); }

bool JsonWriter::WriteDoublePrecise(std::string_view name, double value, int32_t precision) {
    // Comes before Begin, since WriteNull calls Begin itself and a second call would find the
    // place already taken.
    if (!std::isfinite(value)) return WriteNull(name);
    if (!Begin(name)) return false;
    size_ = WriteNumber(Room(kNumberSize), value, precision) - buffer_.get();
    return true;
}

}  // namespace ZEPH
