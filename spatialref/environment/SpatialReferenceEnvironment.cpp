/*
 * Keeps one environment per thread with its transformation settings and the first unreported data
 * file error, and compares coordinate systems. Setters call StayWithThread before they change a
 * field, which enters the object in the thread's settings. Services nest between BeginService and
 * EndService, which must come in pairs. An error left by PutPendingError waits until
 * ReportPendingTransformationError is called with clear. The entry functions deal in
 * heap-allocated shared pointers that callers hold as void* and give back to ReleaseCoordSysEntry.
 */
#include "spatialref/environment/SpatialReferenceEnvironment.h"

#include "runtime/Answers.h"
#include "runtime/ClassTable.h"
#include "runtime/Module.h"
#include "runtime/ThreadInstances.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/systems/NewReference.h"
#include "spatialref/systems/SharedSystems.h"

namespace ZEPH {

const ClassRow kSpatialReferenceEnvironmentClass = [] {
    ClassRow row = RowOf<SpatialReferenceEnvironment>();
    row.onePerThread = true;
    return row;
}();

SpatialReferenceEnvironment& SpatialReferenceEnvironment::OfThread() {
    return *Own<SpatialReferenceEnvironment>(&ThreadInstance(kSpatialReferenceEnvironmentClass));
}

void SpatialReferenceEnvironment::WhenIdle() { LetGoOfThreadInstance(kSpatialReferenceEnvironmentClass); }

void SpatialReferenceEnvironment::StayWithThread() {
    if (IsShuttingDown()) return;
    ThreadSettings::Current().spatialReferenceEnvironment = static_cast<ISpatialReferenceFactory*>(this);
}

// Settings

HRESULT SpatialReferenceEnvironment::GetUseDefaultTransformations(VARIANT_BOOL* useDefaults) {
    return AnswerOptional(useDefaults, useDefaultTransformations_);
}

HRESULT SpatialReferenceEnvironment::SetUseDefaultTransformations(VARIANT_BOOL useDefaults) {
    return AtBoundary([&] {
        StayWithThread();
        useDefaultTransformations_ = useDefaults;
        return S_OK;
    });
}

void SpatialReferenceEnvironment::BeginService() {
    // Read before the setter overwrites it, but kept only by the outermost service. With the
    // setting off, the first call saves off and turns it on; a second reads on and saves nothing;
    // the second EndService brings the count to 0 and restores off.
    const bool usedDefaults = useDefaultTransformations_;
    Check(SetUseDefaultTransformations(VARIANT_TRUE));
    if (activeServices_++ == 0) usedDefaultsBeforeServices_ = usedDefaults;
}

void SpatialReferenceEnvironment::EndService() {
    if (--activeServices_ == 0) useDefaultTransformations_ = usedDefaultsBeforeServices_;
}

HRESULT SpatialReferenceEnvironment::GetPreserveShape(VARIANT_BOOL* preserveShape) {
    return AnswerOptional(preserveShape, preservesShape_);
}

HRESULT SpatialReferenceEnvironment::SetPreserveShape(VARIANT_BOOL preserveShape) {
    return SetPreserveShapeParameters(preserveShape, 0, 0);
}

HRESULT SpatialReferenceEnvironment::SetPreserveShapeParameters(VARIANT_BOOL preserveShape, double minSegmentAngle,
                                                                double maxDeviation) {
    return AtBoundary([&] {
        StayWithThread();
        preservesShape_ = preserveShape;
        minSegmentAngle_ = minSegmentAngle;
        maxDeviation_ = maxDeviation;
        return S_OK;
    });
}

HRESULT SpatialReferenceEnvironment::GetVerticalCSAware(VARIANT_BOOL* aware) {
    return AnswerOptional(aware, convertsHeights_);
}

HRESULT SpatialReferenceEnvironment::SetVerticalCSAware(VARIANT_BOOL aware) {
    return AtBoundary([&] {
        StayWithThread();
        convertsHeights_ = aware;
        return S_OK;
    });
}

// The pending error

void SpatialReferenceEnvironment::PutPendingError(std::u16string text) {
    StayWithThread();
    // The first error wins: later ones are dropped until the pending one is cleared.
    if (Failed(pendingError_)) return;
    pendingText_ = std::move(text);
    pendingError_ = TRANSFORMATION_E_DATA_FILE;
}

HRESULT SpatialReferenceEnvironment::ReportPendingTransformationError(VARIANT_BOOL clear) {
    if (!Failed(pendingError_)) return S_OK;
    PostError(kClass, IGeoTransformation::Id, pendingError_, pendingText_.c_str());
    // Returns the error in both cases. With clear, exchange puts S_OK in its place, so the next
    // call has nothing to report; without it, the same error is posted again.
    return clear ? std::exchange(pendingError_, S_OK) : pendingError_;
}

// Comparisons

HRESULT SpatialReferenceEnvironment::IsSameCoordinateSystem(VARIANT_BOOL includeVertical, ISpatialReference* first,
                                                            ISpatialReference* second, VARIANT_BOOL* same) {
    if (same) *same = VARIANT_FALSE;
    return AtBoundary([&]() -> HRESULT {
        const projection::SystemPair a = SystemsOf(first), b = SystemsOf(second);
        const auto geographicA = GeographicOf(a), geographicB = GeographicOf(b);
        // A missing part is an error and not a difference. Projections play no part below: two
        // projected systems with equal geographic ones count as the same.
        if (!geographicA || !geographicB || (includeVertical && (!a.vertical || !b.vertical))) return E_INVALIDARG;
        return AnswerOptional(same, projection::Equal(*geographicA, *geographicB) &&
                                        (!includeVertical || projection::Equal(*a.vertical, *b.vertical)));
    });
}

HRESULT SpatialReferenceEnvironment::IsDifferentCoordinateSystem(VARIANT_BOOL includeVertical, ISpatialReference* first,
                                                                 ISpatialReference* second, VARIANT_BOOL* different) {
    // With no place given for the answer, it comes back as the HRESULT, S_FALSE meaning not the
    // same. Failures have to leave before the reversal, or E_INVALIDARG would read as not
    // different.
    const HRESULT same = IsSameCoordinateSystem(includeVertical, first, second, nullptr);
    return Failed(same) ? same : AnswerOptional(different, same == S_FALSE);
}

// Shared definitions, for callers that keep them themselves. An entry is a handle of theirs.

using Entry = std::shared_ptr<const projection::CoordSys>;

HRESULT SpatialReferenceEnvironment::CloneCoordSysEntry(void** entry) {
    if (!entry) return E_POINTER;
    return AtBoundary([&] {
        // The slot gets a new handle to the same definition, whose count goes up by one. The old
        // handle is not deleted here, so its other holder must still release it.
        if (*entry) *entry = new Entry(*static_cast<const Entry*>(*entry));
        return S_OK;
    });
}

HRESULT SpatialReferenceEnvironment::InternCoordSysEntry(void** entry) {
    if (!entry) return E_POINTER;
    return AtBoundary([&] {
        if (*entry) *entry = new Entry(Shared(*static_cast<const Entry*>(*entry)));
        return S_OK;
    });
}

HRESULT SpatialReferenceEnvironment::AcquireCoordSysEntryByCode(uint32_t code, void** entry) {
    if (!entry) return E_POINTER;
    *entry = nullptr;
    return AtBoundary([&] {
        auto definition = projection::ByCode<projection::CoordSys>(static_cast<int>(code));
        // An unknown code is no failure here: the result is S_OK and the entry stays null, which
        // callers have to test.
        if (definition) *entry = new Entry(std::move(definition));
        return S_OK;
    });
}

HRESULT SpatialReferenceEnvironment::ReleaseCoordSysEntry(void* entry) {
    // A handle may go in once; null is allowed, as delete ignores it.
    delete static_cast<Entry*>(entry);
    return S_OK;
}

// Unlike the entries above, definition points to a projection::SystemPair; an Entry handle passed
// here would be read as the wrong type.
HRESULT SpatialReferenceEnvironment::CreateHVCoordinateSystem(void* definition, ISpatialReferenceInfo** reference) {
    if (!definition || !reference) return E_POINTER;
    *reference = nullptr;
    return AtBoundary([&] {
        *reference = NewReference(*static_cast<const projection::SystemPair*>(definition)).Detach();
        return *reference ? S_OK : Report<ISpatialReferenceFactoryImpl>(GeneralFailure(401));
    });
}

}  // namespace ZEPH
