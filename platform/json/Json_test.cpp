/*
 * Sends texts through the reader, the value types and the writer, and checks what comes out, down
 * to the wording and the position of errors. Rewritten makes the whole round trip, so that one
 * kind of table can hold good documents and broken ones alike. The later tests drive JsonReader
 * and JsonWriter call by call, and the last one looks names up in a JsonObject. Two rules run
 * through them: a reader that has failed stays failed, and a refused call to the writer leaves its
 * text as it was.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "platform/json/JsonReader.h"
#include "platform/json/JsonValue.h"
#include "platform/json/JsonWriter.h"
#include "zeph/Coordinates.h"

namespace ZEPH {

// The count is tested before it is lowered, so zero times gives an empty text.
static std::string Repeat(std::string_view text, size_t times) {
    std::string result;
    while (times--) result += text;
    return result;
}

// The text written anew, or what is wrong with it.
static std::string Rewritten(const std::string& text) {
    JsonReader reader(text);
    JsonValue value;
    JsonWriter writer;
    // A failure comes back as the reader's message in place of a text, which is why the tables of
    // good and of broken documents can both be compared as strings.
    if (!value.Read(reader)) return reader.Error();
    return value.Write(writer) ? std::string(writer.Text()) : "not written";
}

TEST(Json, ReadsAndWritesDocuments) {
    // clang-format off
    const struct { const char* name; std::string text, rewritten; } cases[] = {
        {"blanks and a byte order mark", "\xEF\xBB\xBF { \"a\" :\t[ 1 ,\r\n{ } , [ ] ] } ", R"({"a":[1,{},[]]})"},
        {"plain values",   R"([true,false,null,"",-0.5E+1])", R"([true,false,null,"",-5])"},
        {"escapes",        R"("\"\\\/\b\f\n\r\t\u0001\u00e9\u20AC\ud83c\udf0d")",
                           "\"\\\"\\\\/\\b\\f\\n\\r\\t\\u0001\u00e9\u20ac\U0001F30D\""},
        {"lone surrogates", R"("\ud83c \udf0d\ud83c\u0041")", "\"\uFFFD \uFFFD\uFFFDA\""},
        {"escaped name",   R"({"\u0061\n":1})", R"({"a\n":1})"},
        {"broken UTF-8",   "\"a\xE2\x82\"", "\"a\uFFFD\""},
        {"deepest nesting", Repeat("[", 100) + Repeat("]", 100), Repeat("[", 100) + Repeat("]", 100)},
    };
    // clang-format on
    for (const auto& c : cases) EXPECT_EQ(Rewritten(c.text), c.rewritten) << c.name;
}

// The position is the offset of the token that did not fit: in {"x":1,} the closing brace is at 7.
// Within a string it is that of the bad character, or of the backslash that begins a bad escape. A
// number out of range is reported at its start. "1\0" is given with its length, as the zero byte
// would otherwise end the text before the reader saw it. Of the million brackets the first 100 are
// accepted, so the one at offset 100 is refused and the depth stays bounded.
TEST(Json, NamesWhatIsWrongAndWhere) {
    // clang-format off
    const struct { std::string text; const char* error; } cases[] = {
        {"",                     "expected a value, got the end of the text at 0"},
        {"{\"x\":1,}",           "expected the name of a member, got JSONEndOfObject at 7"},
        {"{\"x\" 1}",            "expected JSONPropertyValueDelimiter, got JSONNumber at 5"},
        {"[1,]",                 "expected a value, got JSONEndOfArray at 3"},
        {"[1 2]",                "expected JSONValueDelimiter, got JSONNumber at 3"},
        {"[1}",                  "expected JSONValueDelimiter, got JSONEndOfObject at 2"},
        {"[1",                   "expected JSONValueDelimiter, got the end of the text at 2"},
        {"[] []",                "expected the end of the text, got JSONStartOfArray at 3"},
        {{"1\0", 2},             "expected the end of the text, got JSONUndefined at 1"},
        {"[truth]",              "expected a value, got JSONUndefined at 1"},
        {"[nullx]",              "expected JSONValueDelimiter, got JSONUndefined at 5"},
        {"\"a\nb\"",             "expected a closing quote, got JSONUndefined at 2"},
        {"\"\\x\"",              "expected an escaped character, got JSONUndefined at 1"},
        {"\"\\u12\"",            "expected an escaped character, got JSONUndefined at 1"},
        {"1e999",                "expected a number in the range of a double, got JSONNumber at 0"},
        {"01",                   "expected a number in the range of a double, got JSONNumber at 0"},
        {Repeat("[", 1'000'000), "expected at most 100 levels, got JSONStartOfArray at 100"},
    };
    // clang-format on
    for (const auto& c : cases) EXPECT_EQ(Rewritten(c.text), c.error) << c.text.substr(0, 20);
}

// Each case has a reader of its own, but the variables are shared, so a value that was read stays
// until a later read succeeds. Whether null is accepted depends on the kind: strings take it,
// integers and booleans do not. An integer may be written with an exponent as long as its value is
// whole and fits 32 bits.
TEST(Json, ReadsTheKindThatIsAskedFor) {
    int32_t integer = 7;
    double number = 7;
    std::string_view text = "7";
    bool flag = false;
    const auto readInteger = [&](JsonReader& r) { return r.ReadInteger(integer); };
    const auto readDouble = [&](JsonReader& r) { return r.ReadDouble(number); };
    const auto readString = [&](JsonReader& r) { return r.ReadString(text); };
    const auto readBoolean = [&](JsonReader& r) { return r.ReadBoolean(flag); };
    const auto readName = [&](JsonReader& r) { return r.ReadMemberName(text); };
    const auto skipObject = [](JsonReader& r) { return r.SkipObject(); };

    // clang-format off
    const struct { const char* text; std::function<bool(JsonReader&)> read; bool succeeds; } cases[] = {
        {"true", readInteger, true},          {"-2147483648", readInteger, true}, {"4.326e3", readInteger, true},
        {"2147483648", readInteger, false},   {"1.5", readInteger, false},        {"\"1\"", readInteger, false},
        {"null", readInteger, false},         {"\"NaN\"", readDouble, true},      {"\"1\"", readDouble, false},
        {"true", readDouble, false},          {"null", readString, true},         {"1", readString, false},
        {"null", readBoolean, false},         {"1", readBoolean, false},          {"\"a\"", readName, false},
        {"[]", skipObject, false},
    };
    // clang-format on
    for (const auto& c : cases) {
        JsonReader reader(c.text);
        EXPECT_EQ(c.read(reader), c.succeeds) << c.text;
        // The result and the message must agree: no failure without a message, and no message
        // after a success.
        EXPECT_EQ(reader.Error().empty(), c.succeeds) << c.text;
    }
    // Left by 4.326e3, the last integer that could be read. The four failures after it must not
    // have touched the variable.
    EXPECT_EQ(integer, 4326);

    // Reading null as a double succeeds but leaves the variable alone, so a caller has to set its
    // default beforehand.
    JsonReader reader("[null,2.5]");
    number = 7;
    EXPECT_TRUE(reader.SkipToken() && reader.ReadDouble(number));
    EXPECT_EQ(number, 7);
    EXPECT_TRUE(reader.ReadDouble(number));
    EXPECT_EQ(number, 2.5);
}

// The target holds three numbers, so a fourth makes the read fail, as does a nested array. In the
// table a count of 4 stands for failure.
TEST(Json, ReadsArraysOfNumbers) {
    const struct {
        const char* text;
        size_t count;
        double last;
    } cases[] = {
        {"[1,-2.5]", 2, -2.5}, {"[ 1 ,\n 2 , 3 ]", 3, 3}, {"[7,null]", 2, kNoValue}, {"[1, 2]", 2, 2},
        {"[]", 0, 0},          {"[1,2,3,4]", 4, 0},       {"[1,[2]]", 4, 0},         {"[1,2", 4, 0},
    };
    for (const auto& c : cases) {  // 4: it cannot be read
        double numbers[3] = {0, 0, 0};
        size_t count = 0;
        // The array is put in front of [5] within an outer one. Reading [5] next shows that the
        // reader stopped right behind the first array. For "[1,2" the text becomes [[1,2,[5]],
        // where the [5] falls into the unclosed array.
        JsonReader reader(std::string("[") + c.text + ",[5]]");
        ASSERT_TRUE(reader.SkipToken());
        const bool isRead = reader.ReadNumbers(numbers, count);
        ASSERT_EQ(isRead, c.count < 4) << c.text;
        if (!isRead) continue;
        EXPECT_EQ(count, c.count) << c.text;
        // The count is tested first because an empty array has no last number to look at. NaN
        // equals nothing, not even itself, so it needs a test of its own.
        EXPECT_TRUE(count == 0 || numbers[count - 1] == c.last || std::isnan(c.last)) << c.text;
        EXPECT_TRUE(reader.ReadNumbers(numbers, count) && numbers[0] == 5 && reader.SkipToken()) << c.text;
    }
}

// The skipped object holds "]}" within a string, which must not be taken for the end of anything.
// Peeking does not consume: the name that was peeked at is still there for ReadMemberName.
TEST(Json, ReadsMembersAndSkipsOthers) {
    JsonReader reader(R"({"skipped":{"a":[1,"]}"]},"WKID":4326,"also":[[]],"wkt":"x"})");
    std::string_view name, text;
    int32_t wkid = 0;
    ASSERT_TRUE(reader.ExpectToken(JsonToken::StartOfObject));
    EXPECT_EQ(reader.PeekToken(), JsonToken::String);
    ASSERT_TRUE(reader.ReadMemberName(name) && reader.SkipValue() && reader.ReadMemberName(name));
    EXPECT_EQ(name, "WKID");
    // SkipToken passes over the name "also", and SkipArray over its value.
    ASSERT_TRUE(reader.ReadInteger(wkid) && reader.SkipToken() && reader.SkipArray());
    ASSERT_TRUE(reader.ReadMemberName(name) && reader.ReadString(text));
    EXPECT_EQ(wkid, 4326);
    EXPECT_EQ(text, "x");
    EXPECT_TRUE(reader.ExpectToken(JsonToken::EndOfObject));
    EXPECT_EQ(reader.PeekToken(), JsonToken::Undefined);
    EXPECT_FALSE(reader.SkipToken());
}

// Callers read "until the object ends". That must not go on for ever in a cut text, nor may any
// later call succeed.
TEST(Json, EveryCutTextFails) {
    // Has a fraction, an exponent, an escape, both kinds of nesting and literals, so that the cuts
    // also fall inside tokens.
    const std::string whole = R"({"a":[1.5,-2e3,"\u00e9"],"b":{"c":null,"d":true}})";
    EXPECT_EQ(Rewritten(whole), R"({"a":[1.5,-2000,"é"],"b":{"c":null,"d":true}})");
    for (size_t length = 0; length < whole.size(); ++length) {
        JsonReader reader(whole.substr(0, length));
        // Ends only because SkipToken returns false at the first fault and does not stay where it
        // is with success.
        while (reader.SkipToken()) {}
        EXPECT_NE(reader.Error(), "") << length;
        double value;
        EXPECT_FALSE(reader.ReadDouble(value)) << length;
        EXPECT_EQ(reader.PeekToken(), JsonToken::Undefined) << length;
    }
}

TEST(Json, WritesNumbers) {
    JsonWriter writer;
    writer.StartArray();
    for (const double value : {0.1, 1e5, -0.25, std::nan(""), HUGE_VAL}) writer.WriteDoubleValue(value);
    writer.WriteIntegerValue(-2147483648);
    writer.WriteDoubleValuePrecise(1.2504, 3);
    writer.WriteDoubleValuePrecise(1.2504, -1);
    writer.EndArray();
    EXPECT_EQ(writer.Text(), "[0.1,100000,-0.25,null,null,-2147483648,1.25,1.2504]");
}

// Within an object a value needs a name, elsewhere it must have none; an end must match what is
// open; and once the outermost value is closed, no second one may begin.
TEST(Json, WritesOnlyWhatFits) {
    JsonWriter writer;
    EXPECT_FALSE(writer.WriteDouble("x", 1));
    EXPECT_TRUE(writer.StartObject());
    EXPECT_FALSE(writer.WriteDoubleValue(1));
    EXPECT_FALSE(writer.EndArray());
    EXPECT_TRUE(writer.StartArray(""));
    EXPECT_FALSE(writer.WriteNull("x"));
    EXPECT_TRUE(writer.EndArray() && writer.EndObject());
    EXPECT_FALSE(writer.StartObject());
    EXPECT_EQ(writer.Text(), R"({"":[]})");

    // Reset makes the writer ready for a new document. Its limit is the reader's, 100 levels, so
    // what it writes is not too deep to be read again.
    writer.Reset();
    for (int i = 0; i < 100; ++i) EXPECT_TRUE(writer.StartArray());
    EXPECT_FALSE(writer.StartArray());
}

// The result of TryGet tells whether the kind was right, and `found` whether there was a value. A
// missing name and a null are both successes without a value, and only HasMember tells them apart.
// Names are compared with case.
TEST(JsonObject, Members) {
    JsonReader reader(R"({"wkid":1,"wkid":4326,"x":null,"y":2.5,"o":{"a":[1]}})");
    JsonObject object;
    ASSERT_TRUE(object.Read(reader));
    int32_t wkid = 0;
    double number = 7;
    bool found = false;
    EXPECT_TRUE(object.TryGet("wkid", wkid, found) && found);
    EXPECT_EQ(wkid, 4326);  // the later of two
    EXPECT_TRUE(object.TryGet("x", number, found) && !found);
    EXPECT_TRUE(object.HasMember("x"));
    EXPECT_TRUE(object.TryGet("Y", number, found) && !found);
    EXPECT_EQ(number, 7);
    EXPECT_FALSE(object.TryGet("y", wkid, found));  // 2.5 is no integer
    EXPECT_FALSE(object.TryGet("o", number, found));

    // Add replaces a member of the same name and keeps its place, so "self" still comes first.
    // Members that were read are not merged: both "wkid" are written again.
    JsonObject copy;
    copy.Add("self", {object});
    copy.Add("self", {std::string("text")});
    copy.Add("o", {object});
    JsonWriter writer;
    EXPECT_TRUE(copy.Write(writer));
    EXPECT_EQ(writer.Text(), R"({"self":"text","o":{"wkid":1,"wkid":4326,"x":null,"y":2.5,"o":{"a":[1]}}})");
}

}  // namespace ZEPH
