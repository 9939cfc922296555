/*
 * Drives the container classes through their interfaces alone, each object made by its class ID.
 * The cases sit at the edges: a walk that ends and starts again, positions just past the end, null
 * entries, and names that differ only in case. What goes in by one call is read back by another.
 */
#include <gtest/gtest.h>

#include "platform/com/Holders.h"
#include "zeph/Containers.h"
#include "zeph/Library.h"

namespace ZEPH {

TEST(Containers, HoldObjectsInTheirOrder) {
    const auto set = CreateObject<IObjectSet>(CLSID_ObjectSet);
    const auto array = CreateObject<IObjectArray>(CLSID_ObjectArray);
    ComPtr<IUnknown> object;
    set->Add(array.Get());
    // Reset runs after each round, so the second round passes only if the set can be walked again
    // from its start.
    for (int round = 0; round < 2; ++round, set->Reset()) {
        EXPECT_EQ(set->Next(object.Receive()), S_OK);
        EXPECT_EQ(object.Get(), array.Get());
        EXPECT_EQ(set->Next(object.Receive()), S_FALSE);
    }

    const auto second = CreateObject<IUnknown>(CLSID_ObjectSet);
    array->Add(nullptr);
    array->Add(second.Get());
    EXPECT_EQ(array->Remove(2), E_INVALIDARG);
    // Null took position 0 and the set position 1, which made 2 the first invalid one. Removing 0
    // moves the set down to 0, and 1 becomes invalid.
    EXPECT_EQ(array->Remove(0), S_OK);
    EXPECT_EQ(array->GetElement(1, object.Receive()), E_INVALIDARG);
    EXPECT_EQ(array->GetElement(0, object.Receive()), S_OK);
    EXPECT_EQ(object, second);
}

TEST(Containers, HoldNumbersAndTexts) {
    const auto doubles = CreateObject<IDoubleArray>(CLSID_DoubleArray);
    double number = 0;
    doubles->Add(2.5);
    EXPECT_EQ(doubles->Insert(2, 0), E_INVALIDARG);
    // Inserting at 0 pushes 2.5 up to position 1.
    EXPECT_EQ(doubles->Insert(0, 1.5), S_OK);
    EXPECT_EQ(doubles->GetElement(1, &number), S_OK);
    EXPECT_EQ(number, 2.5);

    int32_t integer = 0;
    EXPECT_EQ(CreateObject<IIntegerList>(CLSID_IntegerList)->GetElement(-1, &integer), E_INVALIDARG);

    const auto texts = CreateObject<IStringList>(CLSID_StringList);
    TextHolder text;
    // A null text still takes a place, so the next one lands at 1.
    texts->Add(nullptr);
    texts->Add(u"second");
    EXPECT_EQ(texts->GetElement(1, text.Receive()), S_OK);
    EXPECT_EQ(text.View(), u"second");
}

TEST(Containers, HoldOptionsByName) {
    const auto options = CreateObject<IOptionSet>(CLSID_OptionSet);
    int32_t passing = 1, count = 0;
    VARIANT address{};
    address.vt = VT_I4 | VT_BYREF;
    address.byref = &passing;
    options->SetProperty(u"Digits", &address);
    // The variant only refers to this variable. The final 2 shows that the second call replaced
    // the first value, and that the set kept the number of that moment and not the later 3.
    passing = 2;
    options->SetProperty(u"DIGITS", &address);
    passing = 3;

    VariantHolder value;
    options->GetCount(&count);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(options->GetProperty(u"digit", &value), E_INVALIDARG);
    EXPECT_EQ(options->GetProperty(u"digits", &value), S_OK);
    EXPECT_EQ(value.vt, VT_I4);
    EXPECT_EQ(value.lVal, 2);
}

}  // namespace ZEPH
