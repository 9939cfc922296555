/*
 * Tests texts, variants, arrays with their views, and the error object of each thread. Much of it
 * is about ownership: reference counts are compared before and after copies, failed copies and
 * thread ends, and an array must refuse destruction while a view holds its lock. Variants made by
 * Of only borrow what they point to, so a holder, an array or a local has to own it for as long as
 * they are used.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <thread>

#include "platform/com/ArrayView.h"
#include "platform/com/Holders.h"
#include "platform/base/Text.h"
#include "runtime/AllocationFaults.h"
#include "zeph/Containers.h"
#include "zeph/Coordinates.h"
#include "zeph/Library.h"

namespace ZEPH {

// Copies the bytes of the value into the union, whichever member the type selects; the rest stays
// zero. The value must fit into the eight bytes of llVal.
template <class T>
static VARIANT Of(uint16_t type, T value) {
    VARIANT variant{};
    variant.vt = type;
    std::memcpy(&variant.llVal, &value, sizeof value);
    return variant;
}

// Release answers with the count that is left, which after the extra AddRef is the count from
// before the call.
static uint32_t CountOf(IUnknown* object) {
    object->AddRef();
    return object->Release();
}

TEST(Texts, KnowTheirLength) {
    // The length is given because a view made from the bare literal would end at the zero inside
    // it.
    const TextHolder text(std::u16string_view(u"a\0b", 3));
    EXPECT_EQ(SysStringLen(text.Get()), 3u);
    // The four bytes before the text hold its length in bytes: 3 characters of 2 bytes are 6.
    EXPECT_EQ(reinterpret_cast<const uint32_t*>(text.Get())[-1], 6u);
    EXPECT_EQ(text.Get()[3], 0);
    EXPECT_EQ(SysStringLen(nullptr), 0u);
    EXPECT_EQ(SysAllocStringLen(nullptr, 0x80000000), nullptr);  // its bytes would not fit the length
}

TEST(Variants, ChangeTheirType) {
    // Owns the texts that the cases point to. Growing the vector moves the holders, but the texts
    // stay where they are.
    std::vector<TextHolder> texts;
    const auto text = [&](const char16_t* content) { return Of(VT_BSTR, texts.emplace_back(content).Get()); };
    double half = 0.5;
    VARIANT address = Of(VT_R8 | VT_BYREF, &half), circle;
    // Refers to itself, so following addresses without a limit would never end.
    circle = Of(VT_VARIANT | VT_BYREF, &circle);
    struct Case {
        const char* name;
        VARIANT from;
        VariantType to;
        const char* value;
        HRESULT result = S_OK;
    };
    // Rounding comes before the range check: -2147483648.4 becomes the lowest number and passes,
    // while 2147483647.5 becomes 2147483648 and is one too many. Rows that fail expect an empty
    // value, since the target stays VT_EMPTY.
    const Case cases[] = {
        {"a half goes to the even neighbour", Of(VT_R8, 2.5), VT_I4, "2"},
        {"and so it does below zero", Of(VT_R8, -3.5), VT_I4, "-4"},
        {"the lowest number", Of(VT_R8, -2147483648.4), VT_I4, "-2147483648"},
        {"rounded beyond the highest", Of(VT_R8, 2147483647.5), VT_I4, "", DISP_E_OVERFLOW},
        {"no number", Of(VT_R8, kNoValue), VT_I4, "", DISP_E_OVERFLOW},
        {"below zero without a sign", Of(VT_I4, -1), VT_UI4, "", DISP_E_OVERFLOW},
        {"too large for a float", Of(VT_R8, 1e39), VT_R4, "", DISP_E_OVERFLOW},
        {"a float keeps its own digits", Of(VT_R4, 0.1f), VT_BSTR, "0.1"},
        {"true", Of(VT_BOOL, VARIANT_TRUE), VT_R8, "-1"},
        {"true without a sign", Of(VT_BOOL, VARIANT_TRUE), VT_UI1, "255"},
        {"nothing is zero", Of(VT_EMPTY, 0), VT_R8, "0"},
        {"null is not", Of(VT_NULL, 0), VT_R8, "", DISP_E_TYPEMISMATCH},
        {"an argument left out", Of(VT_ERROR, E_FAIL), VT_I4, "", DISP_E_TYPEMISMATCH},
        {"a text with blanks", text(u" +3.5e1\t"), VT_I4, "35"},
        {"more digits than a double has", text(u"9223372036854775807"), VT_I8, "9223372036854775807"},
        {"a word", text(u"abc"), VT_R8, "", DISP_E_TYPEMISMATCH},
        {"a null text", Of(VT_BSTR, BSTR{}), VT_I4, "", DISP_E_TYPEMISMATCH},
        {"truth in words", text(u"True"), VT_BOOL, "-1"},
        {"truth in digits", text(u"0"), VT_BOOL, "0"},
        {"a number is no object", Of(VT_I4, 1), VT_UNKNOWN, "", DISP_E_TYPEMISMATCH},
        {"behind two addresses", Of(VT_VARIANT | VT_BYREF, &address), VT_R8, "0.5"},
        {"its own address", circle, VT_R8, "", DISP_E_TYPEMISMATCH},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        VariantHolder changed;
        EXPECT_EQ(VariantChangeType(&changed, &c.from, 0, c.to), c.result);
        EXPECT_EQ(changed.vt, c.result == S_OK ? c.to : VT_EMPTY);
        // Source and target are the same variant here, so this also tests a change in place. As
        // text, results of every type compare with one column, and an empty variant gives an empty
        // text.
        ASSERT_EQ(VariantChangeType(&changed, &changed, 0, VT_BSTR), S_OK);
        EXPECT_EQ(ToUtf8(View(changed.bstrVal)), c.value);
    }
}

TEST(Variants, CopyAndReleaseWhatArraysHold) {
    const auto object = CreateObject<IUnknown>(CLSID_ObjectSet);
    {
        VariantHolder original;
        original.vt = VT_ARRAY | VT_VARIANT;
        original.parray = SafeArrayCreateVector(VT_VARIANT, -1, 2);
        auto* const elements = static_cast<VARIANT*>(original.parray->data);
        // The array takes over this reference, which brings the count to 2: one for the local and
        // one for the element.
        elements[0] = Of(VT_UNKNOWN, ComPtr(object).Detach());
        elements[1] = Of(VT_BSTR, NewText(u"text"));
        // A full copy adds a third reference. A copy that fails half way must have given back what
        // it took, so the count is 2 again.
        FailEachAllocationInTurn([&] {
            VariantHolder copy;
            const HRESULT result = VariantCopy(&copy, &original);
            EXPECT_EQ(CountOf(object.Get()), result == S_OK ? 3u : 2u);
            if (result != S_OK) return;
            EXPECT_EQ(copy.parray->lowerBound, -1);
            // Different pointers show that the text was duplicated and not shared.
            EXPECT_NE(static_cast<VARIANT*>(copy.parray->data)[1].bstrVal, elements[1].bstrVal);
        });
    }
    EXPECT_EQ(CountOf(object.Get()), 1u);
}

TEST(Variants, RefuseToCopyAnArrayOfRecords) {
    WKSPoint points[2] = {};
    // Each element is a record of two doubles, 16 bytes, though the type says VT_R8 with 8. The
    // descriptor and the points are locals, so the variant around them is a plain one that
    // releases nothing.
    SAFEARRAY records{1, 0, sizeof(WKSPoint), 0, VT_R8, points, 2, 0};
    const VARIANT original = Of(VT_ARRAY | VT_R8, &records);
    VariantHolder copy;
    EXPECT_EQ(VariantCopy(&copy, &original), E_INVALIDARG);
}

TEST(Arrays, AreLockedWhileTheyAreViewed) {
    SAFEARRAY* array = SafeArrayCreateVector(VT_R8, 5, 4);
    int32_t last = 0;
    EXPECT_EQ(SafeArrayGetUBound(array, 1, &last), S_OK);
    EXPECT_EQ(last, 8);
    EXPECT_EQ(SafeArrayGetUBound(array, 2, &last), DISP_E_BADINDEX);
    {
        ArrayView<WKSPoint> points;
        ASSERT_EQ(points.Open(&array), S_OK);
        // Four doubles are seen as two points of two doubles each.
        EXPECT_EQ(points.Elements().size(), 2u);
        ASSERT_EQ(SafeArrayDestroy(array), E_UNEXPECTED);
    }
    // The view has given back its lock, so there is none left to release.
    EXPECT_EQ(SafeArrayUnaccessData(array), E_UNEXPECTED);
    EXPECT_EQ(SafeArrayDestroy(array), S_OK);
}

template <class T>
static HRESULT ViewAs(VariantType type, uint32_t elements) {
    // The view is a temporary and unlocks the array before this holder destroys it; the other way
    // round, the destruction would be refused.
    const ArrayHolder array(type, elements);
    SAFEARRAY* given = array.Get();
    return ArrayView<T>().Open(&given);
}

TEST(Arrays, AreViewedOnlyAsWhatTheyHold) {
    EXPECT_EQ(ViewAs<int32_t>(VT_I4, 3), S_OK);
    EXPECT_EQ(ViewAs<WKSPointZ>(VT_R8, 4), E_INVALIDARG);
    // Both have eight bytes, so only the check for whole numbers tells them apart.
    EXPECT_EQ(ViewAs<double>(VT_I8, 1), E_INVALIDARG);
    EXPECT_EQ(ViewAs<double>(VT_BSTR, 1), E_INVALIDARG);
    EXPECT_EQ(ViewAs<int32_t>(VT_R8, 1), E_INVALIDARG);
}

TEST(ErrorInformation, BelongsToItsThreadAndEndsWithIt) {
    ComPtr<ICreateErrorInfo> made;
    ASSERT_EQ(CreateErrorInfo(made.Receive()), S_OK);
    SetErrorInfo(0, Query<IErrorInfo>(made).Get());
    std::thread([&] {
        ComPtr<IErrorInfo> none;
        EXPECT_EQ(GetErrorInfo(0, none.Receive()), S_FALSE);
        // Left behind on purpose: the end of the thread has to release it, which the count of 1 at
        // the end of the test confirms.
        SetErrorInfo(0, Query<IErrorInfo>(made).Get());
    }).join();
    ComPtr<IErrorInfo> error;
    EXPECT_EQ(GetErrorInfo(0, error.Receive()), S_OK);
    // The first question took the error away, so the second finds nothing.
    EXPECT_EQ(GetErrorInfo(0, error.Receive()), S_FALSE);
    EXPECT_EQ(CountOf(made.Get()), 1u);
}

}  // namespace ZEPH
