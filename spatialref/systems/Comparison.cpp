/*
 * Decides whether two references, or two geometries through theirs, agree, and counts a missing
 * one as agreement. The comparison of systems is left to interfaces of the first reference, while
 * that of heights is worked out here from unit, direction and zero. HeightsMatch ignores the
 * horizontal systems, so it complements SpatialReferencesMatch and does not replace it.
 */
#include "spatialref/systems/Comparison.h"

#include <cmath>

#include "spatialref/datum/AxisConventions.h"
#include "spatialref/systems/SharedSystems.h"

namespace ZEPH {

bool SpatialReferencesEqual(ISpatialReference* first, ISpatialReference* second, uint32_t parts) {
    if (!first || !second || first == second) return true;
    const bool vertical = parts & kVerticalSystem;
    VARIANT_BOOL same = VARIANT_FALSE;
    // IsEqual covers system and heights but no longitudes, so any request with kLongitudeRange
    // takes the other branch. Without the interface asked for, `same` stays false.
    if (vertical && !(parts & kLongitudeRange)) {
        if (const auto clone = Query<IClone>(first)) clone->IsEqual(Query<IClone>(second).Get(), &same);
    } else if (const auto systems = Query<ICompareCoordinateSystems>(first)) {
        if (parts & kLongitudeRange) systems->IsSameCoordinateSystemEx(second, ToVariantBool(vertical), &same);
        else systems->IsSameCoordinateSystem(second, &same);
    }
    return same != VARIANT_FALSE;
}

static ComPtr<ISpatialReference> ReferenceOf(IGeometry* geometry) {
    ComPtr<ISpatialReference> reference;
    if (geometry) geometry->GetSpatialReference(reference.Receive());
    return reference;
}

bool SpatialReferencesMatch(IGeometry* first, IGeometry* second, ComPtr<ISpatialReference>* common) {
    const ComPtr<ISpatialReference> a = ReferenceOf(first), b = ReferenceOf(second);
    const bool match = SpatialReferencesEqual(a.Get(), b.Get());
    // Null comes out for a mismatch and also when neither geometry has a reference; only the
    // returned value tells these apart.
    if (common) *common = !match ? nullptr : a ? a : b;
    return match;
}

bool HeightsMatch(IGeometry* first, IGeometry* second) {
    const ComPtr<ISpatialReference> a = ReferenceOf(first), b = ReferenceOf(second);
    if (!a || !b || a == b) return true;
    const AxisConventions heightsOfA(nullptr, SystemsOf(a.Get()).vertical.get());
    const AxisConventions heightsOfB(nullptr, SystemsOf(b.Get()).vertical.get());
    const double ratio = heightsOfA.metersPerUnit / heightsOfB.metersPerUnit;
    if (!HasValue(ratio)) return true;  // one of them tells nothing of heights
    constexpr double kRounding = 1e-6;  // of units in texts; two feet in use differ by twice as much
    // For example, 0.3048 / 0.3048006 is about 0.999998, off by 2e-6, and does not match.
    return std::abs(ratio - 1) < kRounding && heightsOfA.direction == heightsOfB.direction &&
           heightsOfA.shift == heightsOfB.shift;
}

}  // namespace ZEPH
