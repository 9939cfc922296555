// The thread's spatial reference environment. Its methods stand by subject:
//
//     SpatialReferenceEnvironment.cpp   settings, comparisons, shared definitions
//     EnvironmentCodes.cpp              coordinate systems and their parts by code
//     EnvironmentTexts.cpp              coordinate systems from texts and projection files
//     EnvironmentLists.cpp              all that the registry knows, and searches by name
//     EnvironmentPrecision.cpp          copies over finer and coarser grids
//     EnvironmentTransformations.cpp    datum transformations
//     EnvironmentCustomFiles.cpp        the ones that a user has saved
//     EnvironmentCandidates.cpp         the ones among which a user can choose

#pragma once

#include "runtime/Object.h"
#include "spatialref/datum/TransformationChoices.h"
#include "spatialref/projecting/ShapePreservation.h"
#include "zeph/ClassIds.h"
#include "zeph/SpatialReferenceEnvironment.h"

namespace ZEPH {

// Gathers in one COM object for each thread the settings that projections go by and the methods
// that make spatial references, their parts and datum transformations from codes, names, texts and
// files. Programs come in through the factory interfaces, while C++ code can take OfThread and
// read the settings from the inline getters. Both ways meet in the same fields, so a setting made
// through one pointer is found through the next one on that thread. Failures come back as an
// HRESULT; PutPendingError keeps those that nobody can receive until
// ReportPendingTransformationError is called.
class SpatialReferenceEnvironment final
    : public Object<SpatialReferenceEnvironment, ISpatialReferenceFactory6, ISpatialReferenceSingletonManager,
                    ISpatialReferenceFactoryImpl> {
public:
    static constexpr ClassInfo kClass{CLSID_SpatialReferenceEnvironment, u"SpatRefEnvironment",
                                      u"\"zeph.SpatRefEnvironment\"", u"\"spatialreference.hlp\""};

    // The calling thread's own.
    static SpatialReferenceEnvironment& OfThread();
    static void WhenIdle();

    // Services want default transformations while they are active. The last one to end brings back what was set before
    // the first began.
    void BeginService();
    // Each call has to answer one BeginService. With two services under way, the first end leaves
    // the defaults on and the second brings the old setting back.
    void EndService();

    // What projections under way on this thread go by.
    bool UsesDefaultTransformations() const { return useDefaultTransformations_; }
    bool ConvertsHeights() const { return convertsHeights_; }
    TransformationChoices& Choices() { return choices_; }
    // Only the switch decides here. The two numbers go out as they stand, also while they are
    // still kNoValue, so whoever uses the result must be ready for missing ones. The result is a
    // copy and does not follow later settings.
    std::optional<ShapePreservation> Preservation() const {  // of polylines and polygons, if the program wants it
        return preservesShape_ ? std::optional(ShapePreservation{minSegmentAngle_, maxDeviation_}) : std::nullopt;
    }

    // A transformation that could not do its work, and has no caller to tell, leaves the reason here. The first one
    // stays until it is reported.
    void PutPendingError(std::u16string text);

    // ISpatialReferenceFactory

    HRESULT CreateSpatialReferenceFromText(const char16_t* text, ISpatialReference** reference) override;
    // A text without the form of a projection file gives SPATIALREF_E_NOT_A_PRJ_FILE. One that has
    // the form but names a projection that cannot be made, as "Projection CHAMBERLIN" does, gives
    // E_INVALIDARG.
    HRESULT CreateSpatialReferenceFromPrjText(const char16_t* text, ISpatialReference** reference) override;
    // The path may come without its extension: "map" reads the file "map.prj".
    HRESULT CreateSpatialReferenceFromPrjFile(const char16_t* path, ISpatialReference** reference) override;
    HRESULT ExportToPrjFile(const char16_t* path, ISpatialReference* reference) override;
    // The code alone decides which kind of unit comes back, so callers query for the one they
    // need: 9001 gives a linear unit, 9102 an angular one, 190002 one of area. The code of
    // something else, such as 4326, gives E_INVALIDARG and no unit.
    HRESULT CreateUnit(int32_t code, IUnit** unit) override;
    HRESULT CreateSpheroid(int32_t code, ISpheroid** spheroid) override;
    HRESULT CreateDatum(int32_t code, IDatum** datum) override;
    HRESULT CreatePrimeMeridian(int32_t code, IPrimeMeridian** primeMeridian) override;
    HRESULT CreateProjection(int32_t code, IProjection** projection) override;
    HRESULT CreateParameter(int32_t code, IParameter** parameter) override;
    // Stays within its kind: 4326, the code of a geographic system, is refused with E_INVALIDARG.
    // Callers who do not know the kind use CreateSpatialReference and query the result.
    HRESULT CreateProjectedCoordinateSystem(int32_t code, IProjectedCoordinateSystem** system) override;
    HRESULT CreateGeographicCoordinateSystem(int32_t code, IGeographicCoordinateSystem** system) override;
    HRESULT CreateGeoTransformation(int32_t code, ITransformation** transformation) override;
    HRESULT CreatePredefinedProjections(IObjectSet** projections) override;
    HRESULT CreatePredefinedLinearUnits(IObjectSet** units) override;
    HRESULT CreatePredefinedDatums(IObjectSet** datums) override;
    HRESULT CreatePredefinedAngularUnits(IObjectSet** units) override;
    HRESULT CreatePredefinedPrimeMeridians(IObjectSet** primeMeridians) override;
    HRESULT CreatePredefinedSpheroids(IObjectSet** spheroids) override;
    HRESULT CreatePredefinedGeoTransformations(IObjectSet** transformations) override;

    // ISpatialReferenceFactory2

    HRESULT CreateSpatialReference(int32_t code, ISpatialReference** reference) override;
    HRESULT GetOperationSet(IGeoTransformationOperationSet** operations) override;
    HRESULT GetCachedGeoTransformations(IObjectSet** transformations) override;

    // ISpatialReferenceFactory3

    HRESULT CreateVerticalCoordinateSystem(int32_t code, IVerticalCoordinateSystem** system) override;
    HRESULT CreateVerticalDatum(int32_t code, IVerticalDatum** datum) override;
    HRESULT CreatePredefinedVerticalDatums(IObjectSet** datums) override;
    HRESULT CreatePredefinedVerticalCoordinateSystems(IObjectSet** systems) override;
    HRESULT CreateVerticalCoordinateSystemFromText(const char16_t* text, IVerticalCoordinateSystem** system) override;
    // Gives back vertical systems as well. For a text of heights alone
    // CreateSpatialReferenceFromText returns S_OK with a null reference, while this one returns
    // the vertical system.
    HRESULT CreateSpatialReferenceInfoFromText(const char16_t* text, ISpatialReferenceInfo** reference) override;
    HRESULT CreateSpatialReferenceInfoFromPrjText(const char16_t* text, ISpatialReferenceInfo** reference) override;
    HRESULT CreateSpatialReferenceInfoFromPrjFile(const char16_t* path, ISpatialReferenceInfo** reference) override;
    HRESULT ExportSpatialReferenceToPrjFile(const char16_t* path, IUnknown* reference) override;
    HRESULT ConstructHighPrecisionSpatialReference(ISpatialReference* reference, int32_t xyDoubler, int32_t zDoubler,
                                                   int32_t mDoubler, ISpatialReference** highPrecision) override;
    HRESULT ConstructLowPrecisionSpatialReference(VARIANT_BOOL keepPrecision, ISpatialReference* reference,
                                                  IEnvelope* extent, ISpatialReference** lowPrecision) override;

    // ISpatialReferenceFactory4

    HRESULT SearchPredefinedSpatialReferences(uint32_t kinds, const char16_t* text, VARIANT_BOOL fullPathKeys,
                                              VARIANT_BOOL withObjects, IOptionSet** found) override;
    // Case does not matter: "wgs_84" finds 4326. The kinds are bits that can be combined. A name
    // that is not found gives E_FAIL, a null reference and words in the thread's error info.
    HRESULT CreatePredefinedByName(const char16_t* name, uint32_t kinds, ISpatialReferenceInfo** reference) override;

    // ISpatialReferenceFactory5

    HRESULT GetUseDefaultTransformations(VARIANT_BOOL* useDefaults) override;
    HRESULT SetUseDefaultTransformations(VARIANT_BOOL useDefaults) override;
    HRESULT GetGeoTransformationBetween(VARIANT_BOOL vertical, ISpatialReference* from, ISpatialReference* to,
                                        IUnknown* reserved, ITransformation** transformation,
                                        TransformDirection* direction) override;
    HRESULT GetOperationSetCopy(IGeoTransformationOperationSet** operations) override;
    HRESULT SetOperationSetCopy(IGeoTransformationOperationSet* operations) override;

    // ISpatialReferenceFactory6

    HRESULT GetCandidateTransformations(VARIANT_BOOL vertical, ISpatialReference* from, ISpatialReference* to,
                                        IGeometry* extent, int32_t maxCount, IObjectArray** transformations) override;
    // The result carries the answer too, S_OK for yes and S_FALSE for no, so the pointer may be
    // null. SUCCEEDED is true for both; compare with S_OK.
    HRESULT GetPreserveShape(VARIANT_BOOL* preserveShape) override;
    HRESULT SetPreserveShape(VARIANT_BOOL preserveShape) override;
    HRESULT SetPreserveShapeParameters(VARIANT_BOOL preserveShape, double minSegmentAngle,
                                       double maxDeviation) override;

    // ISpatialReferenceSingletonManager

    HRESULT CloneCoordSysEntry(void** entry) override;
    HRESULT InternCoordSysEntry(void** entry) override;
    HRESULT AcquireCoordSysEntryByCode(uint32_t code, void** entry) override;
    HRESULT ReleaseCoordSysEntry(void* entry) override;

    // ISpatialReferenceFactoryImpl

    HRESULT ListHighPrecisionResolutions(ISpatialReference* reference, uint32_t count, uint32_t* bestIndex, double* xy,
                                         double* z, double* m) override;
    HRESULT CreateHVCoordinateSystem(void* definition, ISpatialReferenceInfo** reference) override;
    HRESULT GetDefaultGeoTransformation(ISpatialReference* from, ISpatialReference* to,
                                        IGeoTransformation** transformation) override;
    HRESULT GetCustomTransformations(IObjectArray** transformations) override;
    HRESULT GetCustomTransformationPath(const char16_t* name, BSTR* path) override;
    HRESULT SaveCustomTransformation(IGeoTransformation* transformation) override;
    HRESULT LoadCustomTransformation(const char16_t* path, IGeoTransformation** transformation) override;
    HRESULT ListCandidateTransformations(IGeographicCoordinateSystem* from, IGeographicCoordinateSystem* to,
                                         IGeometry* extent, IObjectArray** transformations) override;
    HRESULT ProjectPreservingShape(ISpatialReference* source, ISpatialReference* target, TransformDirection direction,
                                   IUnknown* transformation, IGeometry* sourceExtent, IGeometry* geometry,
                                   IGeometry** projected) override;
    HRESULT GetVerticalCSAware(VARIANT_BOOL* aware) override;
    HRESULT SetVerticalCSAware(VARIANT_BOOL aware) override;
    HRESULT CreatePredefinedVerticalTransformations(IObjectSet** transformations) override;
    HRESULT GetCachedVerticalTransformations(IObjectSet** transformations) override;
    HRESULT GetCoordinateSystemDomain(ISpatialReference* reference, VARIANT_BOOL* wraps, WKSEnvelope* domain) override;
    HRESULT GetDefaultTransformationForward(VARIANT_BOOL vertical, ISpatialReference* from, ISpatialReference* to,
                                            ITransformation** transformation) override;
    HRESULT CreateTransformationFromExpression(const char16_t* text, VARIANT_BOOL vertical,
                                               VARIANT_BOOL reloadCustomNames, ITransformation** transformation,
                                               VARIANT_BOOL* isExplicit) override;
    HRESULT CreateTransformationPath(ISpatialReference* from, ISpatialReference* to, int32_t count,
                                     ITransformation** steps, ITransformation** path, VARIANT_BOOL* isBroken) override;
    // The direction counts: a path found from 7084 to 4230 is turned down for 4230 to 7084. S_OK
    // means that it leads there, and the flag may be null.
    HRESULT ValidateTransformationPath(VARIANT_BOOL vertical, ISpatialReference* from, ISpatialReference* to,
                                       ITransformation* transformation, VARIANT_BOOL* leadsThere) override;
    // Without heights the geographic sides are compared, so a projected system can match a
    // geographic one: 32633 and 4326 are the same here. With heights asked for, that pair gives
    // E_INVALIDARG instead of an answer.
    HRESULT IsSameCoordinateSystem(VARIANT_BOOL includeVertical, ISpatialReference* first, ISpatialReference* second,
                                   VARIANT_BOOL* same) override;
    // S_OK means different here, the reverse of the method above, so one cannot stand in for the
    // other without turning the test round.
    HRESULT IsDifferentCoordinateSystem(VARIANT_BOOL includeVertical, ISpatialReference* first,
                                        ISpatialReference* second, VARIANT_BOOL* different) override;
    HRESULT CreateGeoTransformationFromText(const char16_t* text, IGeoTransformation** transformation) override;
    // With clear false the error stays and the next call returns it again; with clear true it is
    // returned once more and then forgotten. The result is TRANSFORMATION_E_DATA_FILE while one
    // waits and S_OK when none does.
    HRESULT ReportPendingTransformationError(VARIANT_BOOL clear) override;

private:
    // For callers who want no heights alone: for those, null.
    using InfoMaker = HRESULT (SpatialReferenceEnvironment::*)(const char16_t*, ISpatialReferenceInfo**);
    // The three CreateSpatialReferenceInfoFrom methods have the signature that make needs, and
    // source is a text or a path to suit. A vertical system alone is no ISpatialReference, hence
    // S_OK with null rather than a failure.
    HRESULT GiveReference(InfoMaker make, const char16_t* source, ISpatialReference** reference);

    // A setting holds for the thread, also when the program lets go of the environment.
    void StayWithThread();

    // The second keeps the first as it stood when the count of services rose from 0, and means
    // something only while that count is above 0.
    bool useDefaultTransformations_ = false, usedDefaultsBeforeServices_ = false;
    uint32_t activeServices_ = 0;
    bool convertsHeights_ = false;
    bool preservesShape_ = false;
    double minSegmentAngle_ = kNoValue, maxDeviation_ = kNoValue;
    // S_OK means that nothing waits. The code and the text below belong together: a later failure
    // must replace neither, or a report would pair one failure with the words of another.
    HRESULT pendingError_ = S_OK;
    std::u16string pendingText_;
    TransformationChoices choices_;
    // Null at first, so a method that hands one out must be ready to make it.
    ComPtr<IObjectSet> geoTransformations_, verticalTransformations_;  // made when somebody asks for the list
    // Each entry holds a reference of its own, which keeps the transformation alive whatever
    // becomes of its file. Changes to the files show only once the list is read again.
    std::vector<ComPtr<IGeoTransformation>> customTransformations_;    // that texts may name, as they were last read
};

}  // namespace ZEPH
