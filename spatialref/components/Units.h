// Units of length, angle and area.

#pragma once

#include "spatialref/components/Component.h"
#include "zeph/SpatialReferenceComponents.h"

namespace ZEPH {

// Common ground of the unit classes. Value is the definition they hold and Edit the interface
// under which errors of Define are reported. A derived class supplies kClass and kTraits, and the
// longer members are defined in the source file that instantiates the template.
template <class Class, class Value, class MainInterface, class Edit, class... Others>
class UnitComponent : public Component<Class, Value, MainInterface, Edit, IUnitDisplayNames, IXMLSerialize,
                                       IXMLVersionSupport, Others...> {
public:
    using Main = MainInterface;
    using UnitComponent::Component::Component;

    // The usual abbreviation, unless the unit was given one of its own.
    HRESULT GetAbbreviation(BSTR* abbreviation) override {
        // An abbreviation that was set to an empty text counts as none, so clearing it brings the
        // usual one back.
        const auto& own = this->labels_.abbreviation;
        return own && !own->empty() ? GiveLabel(abbreviation, own) : GetDisplayAbbreviation(abbreviation);
    }

    // IUnit
    HRESULT GetConversionFactor(double* factor) override { return Give(factor, this->Current().factor); }

    // The edit interface
    HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation, const char16_t* remarks,
                   const double* factor) override;
    // The VARIANT form of Define, with the same rule for an omitted factor: the present one stays.
    HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation, const VARIANT* remarks,
                     const VARIANT* factor) override;

    // IUnitDisplayNames
    HRESULT GetDisplayName(BSTR* name) override {
        return GiveText(name, [&] { return TextsOf(this->Current()).singular; });
    }
    HRESULT GetPluralName(BSTR* name) override {
        return GiveText(name, [&] { return TextsOf(this->Current()).plural; });
    }
    HRESULT GetDisplayAbbreviation(BSTR* abbreviation) override {
        return GiveText(abbreviation, [&] { return TextsOf(this->Current()).abbreviation; });
    }

    // IXMLSerialize
    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;

    // A unit that only bears another name keeps its code.
    static bool IsSameThing(const Value& a, const Value& b) { return a.factor == b.factor; }
};

// A unit of length, whose factor is its size in meters. It holds the same type of value as
// AngularUnit, so only the kinds in kTraits keep an angle from being read as a length.
class LinearUnit final : public UnitComponent<LinearUnit, projection::Unit, ILinearUnit, ILinearUnitEdit> {
public:
    static constexpr ClassInfo kClass{CLSID_LinearUnit, u"LinearUnit", u"\"zeph.LinearUnit\"", kSpatialReferenceHelp};
    static constexpr ComponentTraits kTraits{
        .kinds = projection::kLinearUnit, .textSize = 6146, .fixedWithinAnother = kByDefine};

    LinearUnit();
    explicit LinearUnit(Definition definition, int32_t code = kFromDefinition);
    ~LinearUnit();

    // For a foot this is 0.3048, so 10 feet are 10 * 0.3048 = 3.048 meters.
    HRESULT GetMetersPerUnit(double* meters) override { return GetConversionFactor(meters); }
};

// A unit of angle, whose factor is its size in radians.
class AngularUnit final : public UnitComponent<AngularUnit, projection::Unit, IAngularUnit, IAngularUnitEdit> {
public:
    static constexpr ClassInfo kClass{CLSID_AngularUnit, u"AngularUnit", u"\"zeph.AngularUnit\"",
                                      kSpatialReferenceHelp};
    static constexpr ComponentTraits kTraits{
        .kinds = projection::kAngularUnit, .textSize = 6146, .fixedWithinAnother = kByDefine};

    AngularUnit();
    explicit AngularUnit(Definition definition, int32_t code = kFromDefinition);
    ~AngularUnit();

    // For a degree this is pi / 180, about 0.0174533, so 180 degrees come to pi radians.
    HRESULT GetRadiansPerUnit(double* radians) override { return GetConversionFactor(radians); }
};

// A unit of area, whose factor is its size in square meters. It has a value type of its own, which
// lets it find the unit of length that is its side.
class AreaUnit final
    : public UnitComponent<AreaUnit, projection::AreaUnit, IAreaUnit, IAreaUnitEdit, IDocumentVersionSupportGEN> {
public:
    static constexpr ClassInfo kClass{CLSID_AreaUnit, u"AreaUnit", u"\"zeph.AreaUnit\"", kSpatialReferenceHelp};
    // Save compares firstDocument with the version of the document and refuses anything below 100.
    static constexpr ComponentTraits kTraits{.kinds = projection::kAreaUnit,
                                             .textSize = 6146,
                                             .fixedWithinAnother = kByDefine,
                                             .firstDocument = 100,
                                             .firstXml = kXmlVersionNewest};

    AreaUnit();
    explicit AreaUnit(Definition definition, int32_t code = kFromDefinition);
    ~AreaUnit();
    // Written out because the labels have to be carried over as well.
    AreaUnit(const AreaUnit& other);

    HRESULT GetSquareMetersPerUnit(double* squareMeters) override { return GetConversionFactor(squareMeters); }
    // Gives S_FALSE and null if no unit of length is the side of this one, so a caller must look
    // at the pointer and not just for failure.
    HRESULT GetLinearUnit(ILinearUnit** unit) override;
    // Replaces the whole unit, labels included, by the square of the given one.
    HRESULT DefineFromLinearUnit(ILinearUnit* unit) override;
    HRESULT Save(IStream* stream, int32_t clearDirty) override;  // E_FAIL for documents that do not know such units
};

}  // namespace ZEPH
