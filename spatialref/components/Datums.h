// What positions and heights refer to: geodetic datums and vertical ones.

#pragma once

#include "spatialref/components/Component.h"
#include "zeph/SpatialReferenceComponents.h"

namespace ZEPH {

// The definition of either kind, for what takes both.
std::shared_ptr<const projection::AnyDatum> AnyDatumOf(IHVDatum* datum);
// Gives a new object for the caller to own, which shares the definition instead of copying it.
ComPtr<IHVDatum> WrapDatum(std::shared_ptr<const projection::AnyDatum> datum);

// What both kinds of datum have in common. IHVDatum is added behind a kind's own interfaces, which
// lets AnyDatumOf accept either.
template <class Class, class Value, class... Interfaces>
class DatumComponent : public Component<Class, Value, Interfaces..., IHVDatum> {
public:
    using DatumComponent::Component::Component;

    // The pointer is lent without a share in the definition, so it can dangle once the object is
    // released or redefined. It is a projection::Definition* passed as void and must be cast back
    // to exactly that type.
    HRESULT GetDefinition(const void** definition) override { return this->LendDefinition(definition); }

    // Names of other origin may be written differently and mean the same datum.
    static bool AreEqual(const Value& a, const Value& b) { return projection::Equal(a, b); }
};

class Datum final : public DatumComponent<Datum, projection::Datum, IDatum, IDatumEdit> {
public:
    using Main = IDatum;
    static constexpr ClassInfo kClass{CLSID_Datum, u"Datum", u"\"zeph.Datum\"", kSpatialReferenceHelp};
    static constexpr ComponentTraits kTraits{
        .kinds = projection::kDatum, .unreadableText = InvalidArgument(330), .unequal = S_OK};

    Datum();
    explicit Datum(Definition definition, int32_t code = kFromDefinition);
    ~Datum();

    HRESULT GetSpheroid(ISpheroid** spheroid) override;

    // Name and spheroid may be null to keep the present ones, but a datum that has never had a
    // spheroid needs one here.
    HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation, const char16_t* remarks,
                   ISpheroid* spheroid) override;
    HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation, const VARIANT* remarks,
                     const VARIANT* spheroid) override;
};

class VerticalDatum final : public DatumComponent<VerticalDatum, projection::VerticalDatum, IVerticalDatum,
                                                  IVerticalDatumEdit, IDocumentVersionSupportGEN> {
public:
    using Main = IVerticalDatum;
    static constexpr ClassInfo kClass{CLSID_VerticalDatum, u"VerticalDatum", u"\"zeph.VerticalDatum\"",
                                      kSpatialReferenceHelp};
    // With firstDocument 2, WriteRecord marks records for documents 0 and 1 with -1 and those from
    // 2 on with 1. ReadRecord accepts both, since it refuses only versions above 2.
    static constexpr ComponentTraits kTraits{.kinds = projection::kVerticalDatum, .firstDocument = 2, .unequal = S_OK};

    VerticalDatum();
    explicit VerticalDatum(Definition definition, int32_t code = kFromDefinition);
    ~VerticalDatum();

    // Unlike a geodetic datum, this one consists of no part but its name, and a blank name is
    // replaced by a fallback.
    HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                   const char16_t* remarks) override;
    HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                     const VARIANT* remarks) override;
};

}  // namespace ZEPH
