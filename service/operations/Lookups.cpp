// Spatial references and units by their code or WKT.

#include "platform/base/Text.h"
#include "service/framework/GeometryLists.h"
#include "service/framework/GeometryServer.h"

namespace ZEPH {

// Looks up spatial references and units for GeometryServer, through the spatial reference factory
// or, for the text of a unit, through the unit's own import. The methods share one course: refuse
// null pointers, clear the out parameter, then work behind AtBoundary, where helpers report by
// throwing. The result stays in a local holder until the last step, so a failure on the way leaves
// the caller with null. Both limits count UTF-16 units and are inclusive: an authority of 79
// passes, one of 80 fails.
static constexpr size_t kMostAuthority = 79, kMostDefinition = 3071;
static constexpr Failure kAuthorityTooLong{SPATIALREF_E_AUTHORITY_TOO_LONG, 320};
static constexpr Failure kTextTooLong{SPATIALREF_E_TEXT_TOO_LONG, 321};

// A null text counts as empty and passes, so optional arguments can be handed in unchecked.
static void CheckLength(const char16_t* text, size_t most, const Failure& failure) {
    if (ViewOrEmpty(text).size() > most) Fail(failure);
}

// The domain is that of the coordinate system. Grid and tolerance follow from it, unless their default is not wanted.
static void SetDefaults(ISpatialReference* reference, bool resolutionXY, bool toleranceXY) {
    const auto resolution = Query<ISpatialReferenceResolution>(reference);
    const auto tolerance = Query<ISpatialReferenceTolerance>(reference);
    // A reference without these interfaces is left as it is, which is no failure.
    if (!resolution || !tolerance) return;
    resolution->ConstructXYDomainFromHorizon();
    if (resolutionXY) resolution->SetDefaultXYResolution();
    if (toleranceXY) tolerance->SetDefaultXYTolerance();
    resolution->SetDefaultZResolution();
    tolerance->SetDefaultZTolerance();
    resolution->SetDefaultMResolution();
    tolerance->SetDefaultMTolerance();
}

// A reference that can't carry a vertical system fails as an unknown one, instead of losing the
// heights silently.
static void PutHeights(ISpatialReference* reference, IVerticalCoordinateSystem* system) {
    Check(Require<ISpatialReference3>(reference, kUnknownSystem)->PutVerticalCoordinateSystem(system));
}

HRESULT GeometryServer::FindSRByWKID(const char16_t* authority, int32_t code, int32_t verticalCode,
                                     VARIANT_BOOL defaultXYResolution, VARIANT_BOOL defaultXYTolerance,
                                     ISpatialReference** reference) {
    if (!reference) return E_POINTER;
    *reference = nullptr;
    return AtBoundary([&] {
        CheckLength(authority, kMostAuthority, kAuthorityTooLong);
        const auto factory = NewObject<ISpatialReferenceFactory3>(CLSID_SpatialReferenceEnvironment);
        ComPtr<ISpatialReference> found;
        Check(factory->CreateSpatialReference(code, found.Receive()));
        SetDefaults(found.Get(), defaultXYResolution, defaultXYTolerance);
        // A negative code means that no heights are wanted. Zero is not such a sign: it goes to
        // the factory like any other code.
        if (verticalCode >= 0) {
            ComPtr<IVerticalCoordinateSystem> vertical;
            Check(factory->CreateVerticalCoordinateSystem(verticalCode, vertical.Receive()));
            PutHeights(found.Get(), vertical.Get());
        }
        *reference = found.Detach();
        return S_OK;
    });
}

HRESULT GeometryServer::FindSRByWKT(const char16_t* text, const char16_t* verticalText,
                                    VARIANT_BOOL defaultXYResolution, VARIANT_BOOL defaultXYTolerance,
                                    ISpatialReference** reference) {
    // The horizontal text is required, while the vertical one may be null or empty, which leaves
    // the reference without heights.
    if (!text || !reference) return E_POINTER;
    *reference = nullptr;
    return AtBoundary([&] {
        CheckLength(text, kMostDefinition, kTextTooLong);
        CheckLength(verticalText, kMostDefinition, kTextTooLong);
        const auto factory = NewObject<ISpatialReferenceFactory3>(CLSID_SpatialReferenceEnvironment);
        ComPtr<ISpatialReference> found;
        Check(factory->CreateSpatialReferenceFromText(text, found.Receive()));
        if (!found) Fail(kUnknownSystem);  // the text defines heights only
        SetDefaults(found.Get(), defaultXYResolution, defaultXYTolerance);
        // Heights are put on last, after the defaults have been set on the horizontal reference.
        if (!ViewOrEmpty(verticalText).empty()) {
            ComPtr<IVerticalCoordinateSystem> vertical;
            Check(factory->CreateVerticalCoordinateSystemFromText(verticalText, vertical.Receive()));
            PutHeights(found.Get(), vertical.Get());
        }
        *reference = found.Detach();
        return S_OK;
    });
}

HRESULT GeometryServer::FindUnitsByWKID(const char16_t* authority, int32_t code, IUnit** unit) {
    if (!unit) return E_POINTER;
    *unit = nullptr;
    return AtBoundary([&] {
        CheckLength(authority, kMostAuthority, kAuthorityTooLong);
        ComPtr<IUnit> found;
        Check(
            NewObject<ISpatialReferenceFactory>(CLSID_SpatialReferenceEnvironment)->CreateUnit(code, found.Receive()));
        // The unit is labelled with the caller's authority and the same code only if an authority
        // was given; otherwise it stays as the factory made it.
        if (!ViewOrEmpty(authority).empty()) {
            Check(Require<ISpatialReferenceAuthority>(found, kUnknownSystem)->SetAuthority(authority, code, nullptr));
        }
        *unit = found.Detach();
        return S_OK;
    });
}

HRESULT GeometryServer::FindUnitsByWKT(const char16_t* text, IUnit** unit) {
    if (!text || !unit) return E_POINTER;
    *unit = nullptr;
    return AtBoundary([&] {
        CheckLength(text, kMostDefinition, kTextTooLong);
        // The text is imported into a new linear unit, so this way leads to units of length only.
        const auto definition = NewObject<IZEPHSpatialReferenceGEN>(CLSID_LinearUnit);
        uint32_t read = 0;
        // Whatever code the import fails with, the caller gets E_FAIL and this message.
        if (Failed(definition->ImportText(text, &read))) Fail(E_FAIL, u"The text defines no unit of length.");
        *unit = Query<IUnit>(definition).Detach();
        return S_OK;
    });
}

}  // namespace ZEPH
