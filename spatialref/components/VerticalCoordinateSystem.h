// A system of heights or depths: what they refer to, their unit, a shift and the direction in which they grow.

#pragma once

#include "spatialref/components/Component.h"
#include "zeph/GeometryInternals.h"
#include "zeph/SpatialReferenceComponents.h"

namespace ZEPH {

// A system of heights that keeps its definition in the base class and its labels beside it. A new
// definition must go in by the right Become: the one of this class clears the labels, the one of
// Component leaves them alone. Heights are read with a unit, a shift in that unit and a direction
// of 1 or -1.
class VerticalCoordinateSystem final
    : public Component<VerticalCoordinateSystem, projection::VertCS, IVerticalCoordinateSystem,
                       IVerticalCoordinateSystemGEN, IVerticalCoordinateSystemEdit, IDocumentVersionSupportGEN,
                       IXMLSerialize, IXMLVersionSupport, IVerticalCoordinateSystemImpl, IRQHandleAccessImpl,
                       IExactEquality, IGeometryMemoryEstimatorImpl> {
public:
    using Main = IVerticalCoordinateSystem;
    static constexpr ClassInfo kClass{CLSID_VerticalCoordinateSystem, u"VerticalCoordinateSystem",
                                      u"\"zeph.VerticalCoordinateSystem\"", kSpatialReferenceHelp};
    // The code for unreadable text is the one that Deserialize and Assign report too, so it has to
    // be changed in both places together.
    static constexpr ComponentTraits kTraits{.kinds = projection::kVerticalSystem,
                                             .unreadableText = InvalidArgument(430),
                                             .importer = IVerticalCoordinateSystem::Id,
                                             .fixedWithinAnother = 0,
                                             .firstDocument = 2,
                                             .firstXml = kXmlVersion93};

    VerticalCoordinateSystem();
    explicit VerticalCoordinateSystem(Definition definition, int32_t code = kFromDefinition);
    ~VerticalCoordinateSystem();
    // Written out so that the labels go along with the definition.
    VerticalCoordinateSystem(const VerticalCoordinateSystem& other);

    // Heights of which only the unit is known.
    static Definition InUnit(std::shared_ptr<const projection::Unit> unit);

    // Whether both mean the same heights; either may be null or of other origin.
    static bool AreSame(IUnknown* a, IUnknown* b);

    HRESULT GetUsage(BSTR* usage) override { return GiveLabel(usage, labels_.usage); }
    HRESULT GetDatum(IHVDatum** datum) override;
    HRESULT GetCoordinateUnit(ILinearUnit** unit) override;
    HRESULT PutCoordinateUnit(ILinearUnit* unit) override;
    // Fails on a system without a definition, as the other accessors of shift and direction do.
    HRESULT GetVerticalShift(double* shift) override;
    HRESULT PutVerticalShift(double shift) override;
    HRESULT GetPositiveDirection(int32_t* direction) override;
    // Accepts 1 and -1 and reports anything else as an error, leaving the system unchanged.
    HRESULT PutPositiveDirection(int32_t direction) override;
    // Fills an array of the caller, which needs the room that GiveParameters asks for; the
    // overload below hands out a SAFEARRAY instead.
    HRESULT GetParameters(IParameter** parameters) override;
    HRESULT GetParameters(SAFEARRAY** parameters) override;

    // Null pointers for datum, unit, shift and direction keep the present values, while the labels
    // are replaced as a set.
    HRESULT Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation, const char16_t* remarks,
                   const char16_t* usage, IHVDatum* datum, ILinearUnit* unit, const double* verticalShift,
                   const int32_t* positiveDirection) override;
    HRESULT DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation, const VARIANT* remarks,
                     const VARIANT* usage, const VARIANT* datum, const VARIANT* unit, const VARIANT* verticalShift,
                     const VARIANT* positiveDirection) override;

    // Takes definition and labels from a system of this class; any other implementation is
    // refused.
    HRESULT Assign(IClone* source) override;
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override;
    HRESULT IsExactlyEqual(IUnknown* other, VARIANT_BOOL* equal) override;
    HRESULT Serialize(IXMLSerializeData* data) override;
    HRESULT Deserialize(IXMLSerializeData* data) override;
    HRESULT IsEllipsoidal(VARIANT_BOOL* ellipsoidal) override;
    HRESULT GetDefinition(const void** definition) override { return LendDefinition(definition); }
    HRESULT EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t reserved, uint64_t* bytes) override;

    // Another system has neither the code nor the labels of the one before.
    void Become(Definition definition, int32_t) {
        // The code passed in is ignored. Calling through Component by name is needed here, since
        // the plain name would call this method again without end.
        Component::Become(std::move(definition), kFromDefinition);
        labels_ = {};
    }

private:
    // Common path of PutVerticalShift and PutPositiveDirection; it does not check the direction,
    // which its caller has done.
    HRESULT Change(double shift, double direction);
};

}  // namespace ZEPH
