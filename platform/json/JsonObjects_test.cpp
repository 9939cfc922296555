/*
 * Drives the JSON writer, reader, object and array through their COM interfaces and checks the
 * HRESULTs, texts and error descriptions that come out. In the first test the reader takes in the
 * very text that the writer has made, so a disagreement between the two shows up there. The others
 * cover what a failed read leaves behind, whether nested objects are copied, and the same kind of
 * calls while allocations fail. Within a test the order counts, since each read moves the reader
 * on by a token.
 */
#include "platform/json/JsonObjects.h"

#include <gtest/gtest.h>

#include "platform/com/Holders.h"
#include "platform/base/Text.h"
#include "runtime/AllocationFaults.h"
#include "zeph/Errors.h"
#include "zeph/Library.h"

namespace ZEPH {

TEST(JsonObjects, ATextGoesThroughWriterAndReader) {
    const auto writer = CreateObject<IJSONWriter>(CLSID_JSONWriter);
    ASSERT_TRUE(writer);
    writer->StartObject(nullptr);
    writer->WriteString(u"name", u"\u00e9\"");
    // An empty name is still a name, unlike the nullptr given to the outermost object, so the text
    // gets "": here.
    writer->StartArray(u"");
    writer->WriteDoubleValue(0.1);
    Query<IJSONPrecisionWriter>(writer)->WriteDoubleValuePrecise(1.256, 2);
    writer->WriteBooleanValue(VARIANT_TRUE);
    writer->WriteNullValue();
    writer->EndArray();
    // The array is closed already and the object is the open level, so this second end is refused.
    // The EndObject below shows that the writer stays usable afterwards.
    EXPECT_EQ(writer->EndArray(), E_UNEXPECTED);
    EXPECT_EQ(writer->EndObject(), S_OK);
    SAFEARRAY* bytes = nullptr;
    ASSERT_EQ(writer->GetBuffer(&bytes), S_OK);
    const std::string text(static_cast<char*>(bytes->data), bytes->elements);
    SafeArrayDestroy(bytes);
    EXPECT_EQ(text, "{\"name\":\"\u00e9\\\"\",\"\":[0.1,1.26,true,null]}");

    const auto reader = CreateObject<IJSONStringReader>(CLSID_JSONReader);
    ASSERT_TRUE(reader);
    ASSERT_EQ(reader->SetText(ToUtf16(text).c_str()), S_OK);
    TextHolder name, value;
    double number = 7;
    VARIANT_BOOL flag = VARIANT_FALSE;
    int32_t kind = 0;
    reader->SkipToken();
    EXPECT_EQ(reader->ReadMemberName(name.Receive()), S_OK);
    EXPECT_EQ(name.View(), u"name");
    EXPECT_EQ(reader->ReadString(value.Receive()), S_OK);
    EXPECT_EQ(value.View(), u"\u00e9\"");
    reader->ReadMemberName(name.Receive());
    EXPECT_EQ(reader->IsArrayStart(&flag), S_OK);
    EXPECT_EQ(flag, VARIANT_TRUE);
    reader->SkipToken();
    EXPECT_EQ(reader->ReadDouble(&number), S_OK);
    EXPECT_EQ(number, 0.1);
    reader->SkipToken();
    EXPECT_EQ(reader->ReadInteger(&kind), S_OK);
    EXPECT_EQ(kind, 1);
    EXPECT_EQ(reader->ReadDouble(&number), S_OK);  // null
    // Null stores nothing: this is the 0.1 from the earlier read, and 1.26 was skipped without
    // being stored.
    EXPECT_EQ(number, 0.1);
    JsonToken token{};
    EXPECT_EQ(reader->PeekToken(&token), S_OK);
    EXPECT_EQ(token, JsonToken::EndOfArray);
}

TEST(JsonObjects, AFailureSaysWhatStandsWhere) {
    const auto reader = CreateObject<IJSONReader>(CLSID_JSONReader);
    reader->SetText(u"[\"a\"]");
    reader->SkipToken();
    double number;
    // Starts as something other than Undefined, so that the last check proves PeekToken wrote to
    // it although it failed.
    JsonToken token = JsonToken::StartOfArray;
    EXPECT_EQ(reader->ReadDouble(&number), GEOMETRY_E_JSON_SYNTAX);
    ComPtr<IErrorInfo> error;
    TextHolder description;
    ASSERT_EQ(GetErrorInfo(0, error.Receive()), S_OK);
    error->GetDescription(description.Receive());
    // Position 1 is the opening quote of "a", right behind the bracket that was skipped.
    EXPECT_EQ(description.View(), u"expected JSONNumber, got JSONString at 1");
    EXPECT_EQ(reader->PeekToken(&token), GEOMETRY_E_JSON_SYNTAX);
    EXPECT_EQ(token, JsonToken::Undefined);
}

TEST(JsonObjects, ObjectsHoldCopiesOfOthers) {
    const auto outer = CreateObject<IJSONObject>(CLSID_JSONObject), inner = CreateObject<IJSONObject>(CLSID_JSONObject);
    EXPECT_EQ(inner->Parse(u"{\"wkid\":4326,\"color\":[1,\"b\",{\"c\":null}]}"), S_OK);
    // This failed Parse must not cost inner its members: color is still found in it further down.
    EXPECT_EQ(inner->Parse(u"[]"), GEOMETRY_E_JSON_SYNTAX);
    outer->AddDouble(u"x", 0.5);
    outer->AddObject(u"spatialReference", inner.Get());
    // Changes inner after it was added; the 4326 in the expected text proves that outer holds a
    // copy.
    inner->AddDouble(u"wkid", 1);
    TextHolder text;
    EXPECT_EQ(outer->ToText(0, text.Receive()), S_OK);
    EXPECT_EQ(text.View(), u"{\"x\":0.5,\"spatialReference\":{\"wkid\":4326,\"color\":[1,\"b\",{\"c\":null}]}}");

    ComPtr<IJSONArray> colors;
    VARIANT_BOOL found = VARIANT_FALSE;
    int32_t count = 0, wkid = 0;
    EXPECT_EQ(inner->TryGetArray(u"color", colors.Receive(), &found), S_OK);
    ASSERT_EQ(found, VARIANT_TRUE);
    // The member exists but is an object, which is an error; the absent z below is merely not
    // found.
    EXPECT_EQ(outer->TryGetInteger(u"spatialReference", &wkid, &found), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(outer->TryGetInteger(u"z", &wkid, &found), S_OK);
    EXPECT_EQ(found, VARIANT_FALSE);

    colors->GetCount(&count);
    EXPECT_EQ(count, 3);
    VariantHolder number, object, none;
    EXPECT_EQ(colors->GetItem(0, &number), S_OK);
    EXPECT_EQ(number.dblVal, 1);
    EXPECT_EQ(colors->GetItem(2, &object), S_OK);
    ASSERT_EQ(object.vt, VT_UNKNOWN);
    EXPECT_TRUE(Query<IJSONObject>(object.punkVal));
    EXPECT_EQ(colors->GetItem(3, &none), DISP_E_BADINDEX);
}

TEST(JsonObjects, SurviveAnyFailedAllocation) {
    FailEachAllocationInTurn([] {
        const auto reader = CreateObject<IJSONReader>(CLSID_JSONReader);
        const auto array = CreateObject<IJSONArray>(CLSID_JSONArray);
        const auto object = CreateObject<IJSONObject>(CLSID_JSONObject);
        // Creation itself may be what fails, and then there is nothing to call.
        if (!reader || !array || !object) return;
        reader->SetText(u"[{\"a name longer than fits in place\":[\"a text longer than fits in place\"]}]");
        array->Load(reader.Get());
        VariantHolder item;
        array->GetItem(0, &item);
        // If Load or GetItem failed, item holds no object, hence the look at vt before punkVal is
        // used.
        if (item.vt == VT_UNKNOWN) object->AddObject(u"again", Query<IJSONObject>(item.punkVal).Get());
        TextHolder text;
        object->ToText(0, text.Receive());
    });
}

}  // namespace ZEPH
