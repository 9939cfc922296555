/*
 * Defines units of length, angle and area and moves them to and from XML through one shared
 * template, which is instantiated here for the three classes. Define and Deserialize both build a
 * whole new value before the object takes it over, and DefineEx leads into Define. Area units add
 * what the others lack: a link to the unit of length they are the square of, and a way to save
 * that depends on the version of the document.
 */
#include "spatialref/components/Units.h"

namespace ZEPH {

const ClassRow kLinearUnitClass = RowOf<LinearUnit>();

LinearUnit::LinearUnit() = default;
LinearUnit::LinearUnit(Definition definition, int32_t code) : UnitComponent(std::move(definition), code) {}
LinearUnit::~LinearUnit() = default;
const ClassRow kAngularUnitClass = RowOf<AngularUnit>();

AngularUnit::AngularUnit() = default;
AngularUnit::AngularUnit(Definition definition, int32_t code) : UnitComponent(std::move(definition), code) {}
AngularUnit::~AngularUnit() = default;
const ClassRow kAreaUnitClass = RowOf<AreaUnit>();

AreaUnit::AreaUnit() = default;
AreaUnit::AreaUnit(Definition definition, int32_t code) : UnitComponent(std::move(definition), code) {}
// The labels are copied in the body, after the base part, so that the copy keeps them.
AreaUnit::AreaUnit(const AreaUnit& other) : UnitComponent(other) { labels_ = other.labels_; }
AreaUnit::~AreaUnit() = default;

static constexpr Failure kNotAUnit{SPATIALREF_E_NOT_A_UNIT, 301};
static constexpr Failure kNoUnitGiven{SPATIALREF_E_NO_UNIT_GIVEN, 311};

// The last parameter is unused and merely selects the overload: the template passes its present
// value, and its type decides whether a plain unit or an area unit is made.
static auto Make(std::string_view name, double factor, const projection::Unit&) {
    return projection::MakeUnit(name, factor);
}
static auto Make(std::string_view name, double factor, const projection::AreaUnit&) {
    return projection::MakeAreaUnit(name, factor);
}

// ILinearUnitEdit, IAngularUnitEdit, IAreaUnitEdit

template <class Class, class Value, class Main, class Edit, class... Others>
HRESULT UnitComponent<Class, Value, Main, Edit, Others...>::Define(const char16_t* name, const char16_t* alias,
                                                                   const char16_t* abbreviation,
                                                                   const char16_t* remarks, const double* factor) {
    // Asked before anything is read or built, so a refused call leaves the unit as it was.
    if (this->Refuses(kByDefine)) return E_FAIL;
    return AtBoundary([&] {
        const Value& now = this->Current();
        const std::string chosen = ChooseName(name, now.name, "Undefined_Unit_Name");
        // An omitted factor keeps the present one, so a call with a name alone renames the unit.
        // Since IsSameThing compares factors, such a unit still counts as the same thing.
        auto made = Make(chosen, factor ? *factor : now.factor, now);
        return this->template Redefine<Edit>(std::move(made), alias, abbreviation, remarks);
    });
}

template <class Class, class Value, class Main, class Edit, class... Others>
HRESULT UnitComponent<Class, Value, Main, Edit, Others...>::DefineEx(const VARIANT* name, const VARIANT* alias,
                                                                     const VARIANT* abbreviation,
                                                                     const VARIANT* remarks, const VARIANT* factor) {
    // Define asks this again, but refusing here avoids converting the arguments first.
    if (this->Refuses(kByDefine)) return E_FAIL;
    return AtBoundary([&] {
        const Arguments given(Class::kClass, Edit::Id);
        const TextHolder texts[] = {given.Text(name, 415), given.Text(alias, 417), given.Text(abbreviation, 418),
                                    given.Text(remarks, 416)};
        const auto number = given.Number(factor, 414);
        return Define(texts[0].Get(), texts[1].Get(), texts[2].Get(), texts[3].Get(), AddressOf(number));
    });
}

// IXMLSerialize

template <class Class, class Value, class Main, class Edit, class... Others>
HRESULT UnitComponent<Class, Value, Main, Edit, Others...>::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        const Value& now = this->Current();
        const XmlVersion version = DocumentVersion(*data);
        // The result of GetFactoryCode is not checked; if it sets nothing, the code stays 0 and no
        // WKID is written.
        int32_t code = 0;
        this->GetFactoryCode(&code);
        Check(data->PutTypeName(Class::kClass.name));
        Check(data->PutTypeNamespace(NamespaceOfVersion(version)));
        Check(data->AddString(u"WKT", ToUtf16(DefinitionText(now, projection::TextForm::WithAuthority)).c_str()));
        // Readers prefer the code, so it must not stand for a unit that only has the same size.
        if (code > 0 && now.code) Check(data->AddInteger(u"WKID", code));
        return data->AddDouble(u"StandardUnitsPerUnit", now.factor);
    });
}

template <class Class, class Value, class Main, class Edit, class... Others>
HRESULT UnitComponent<Class, Value, Main, Edit, Others...>::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        const auto text = FindString(*data, u"WKT");
        const auto code = FindInteger(*data, u"WKID");
        if (!text && !code) return this->template Report<IXMLSerialize>(kNoUnitGiven);
        // Both sources are read where present, because the text may hold a name that the code
        // alone cannot give back.
        auto called = text ? projection::FromText<Value>(ToUtf8(*text)) : nullptr;
        // A code that is present decides alone. If it is unknown, reading fails even when the text
        // could be understood.
        auto read = code ? projection::ByCode<Value>(*code) : called;
        if (!read) return this->template Report<IXMLSerialize>(kNotAUnit);
        // The code counts, but only the text knows how the unit was called.
        if (called && called->code == read->code) read = std::move(called);
        // Lengths and angles share the type projection::Unit, so a degree can be read without
        // trouble into a LinearUnit; the kinds are what tells them apart.
        if (!(read->kinds & Class::kTraits.kinds)) return this->template Report<IXMLSerialize>(kWrongUnitKind);
        this->Become(std::move(read), code.value_or(Class::kFromDefinition));
        return S_OK;
    });
}

// The members are defined in this source file and not in the header, so another class built on the
// template needs a line of its own here, after those definitions, or it will not link.
template class UnitComponent<LinearUnit, projection::Unit, ILinearUnit, ILinearUnitEdit>;
template class UnitComponent<AngularUnit, projection::Unit, IAngularUnit, IAngularUnitEdit>;
template class UnitComponent<AreaUnit, projection::AreaUnit, IAreaUnit, IAreaUnitEdit, IDocumentVersionSupportGEN>;

// IAreaUnit

HRESULT AreaUnit::GetLinearUnit(ILinearUnit** unit) {
    if (!unit) return E_POINTER;
    *unit = nullptr;
    return AtBoundary([&] {
        auto side = SideOf(Current());
        // An area unit without a matching unit of length is no error: the caller gets S_FALSE and
        // a null pointer.
        if (!side) return S_FALSE;
        *unit = Create<LinearUnit>(std::move(side)).Detach();
        return S_OK;
    });
}

HRESULT AreaUnit::DefineFromLinearUnit(ILinearUnit* unit) {
    if (!unit) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        int32_t code = 0;
        Check(unit->GetFactoryCode(&code));
        // The square is found through the factory code of the given unit, not through its factor.
        // Where this leads to no area unit, the answer is E_INVALIDARG and nothing has changed.
        auto square = SquareOf(projection::ValueOf(projection::ByCode<projection::Unit>(code)));
        if (!square) return E_INVALIDARG;
        // Made before Become, so that a failure to build the labels cannot leave the unit half
        // changed. With no abbreviation of its own, GetAbbreviation gives the usual one.
        Labels none{u"", u"", u"", std::nullopt};
        Become(std::move(square), kFromDefinition);
        labels_ = std::move(none);
        return S_OK;
    });
}

// IPersistStream

HRESULT AreaUnit::Save(IStream* stream, int32_t clearDirty) {
    if (!stream) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        if (DocumentVersion(*stream) >= kTraits.firstDocument) return UnitComponent::Save(stream, clearDirty);
        // An older document still receives this 16-bit value although the call fails, so the
        // position in the stream moves on.
        Write(*stream, int16_t{-1});
        return E_FAIL;
    });
}

}  // namespace ZEPH
