// Geometries of callers that may have another spatial reference than the one they are to work with. Each comes as itself, or
// as a projected copy; what has no image there is empty. Those without a reference are taken as they are. Throws FailedCall
// when the datum shift fails.

#pragma once

#include <exception>
#include <initializer_list>
#include <span>
#include <vector>

#include "platform/com/Boundary.h"
#include "runtime/GeometryAccess.h"
#include "zeph/ComPtr.h"
#include "zeph/Points.h"
#include "zeph/Segments.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class GeometryView;

WKSPoint PositionOf(IPoint* point, ISpatialReference* reference);
WKSPointZ PositionZOf(IPoint* point, ISpatialReference* reference);
GeometryView ViewOf(IGeometry& geometry, ISpatialReference* reference);
ComPtr<ISegment> SegmentIn(ISegment* segment, ISpatialReference* reference);

// What lies on another map than a whole, or on a map at all where the whole has only numbers, comes into it as a copy: the
// caller, or another whole, goes on with it where it is.
bool ComesAsCopy(IGeometry& thing, ISpatialReference* reference);
template <class Thing>
void CopyFromElsewhere(std::vector<ComPtr<Thing>>& things, ISpatialReference* reference) {
    for (ComPtr<Thing>& thing : things) {
        if (!ComesAsCopy(*thing, reference)) continue;
        ComPtr<IClone> copy;
        Check(RequiredInterface<IClone>(thing)->Clone(copy.Receive()));
        thing = RequiredInterface<Thing>(copy);
    }
}

// For a whole that takes the thing to this reference: it leaves all others, but for those that count in it. Where they have only
// numbers, they go on with these.
void LeaveOthersFor(IGeometry& thing, ISpatialReference* target);

// Points, segments and parts that come into a whole lie where they lay, and count in the whole's reference from then on, also
// for a caller who still holds them. If one cannot come, all stay as they were.
void BringInto(ISpatialReference* reference, std::span<IGeometry* const> things);
template <class Thing>
void BringInto(ISpatialReference* reference, const std::vector<ComPtr<Thing>>& things) {
    std::vector<IGeometry*> elsewhere;  // mostly none
    for (const auto& thing : things) {
        ComPtr<ISpatialReference> own;
        Check(thing->GetSpatialReference(own.Receive()));
        if (own.Get() == reference) continue;
        if constexpr (std::is_convertible_v<Thing*, IGeometry*>) elsewhere.push_back(thing.Get());
        else elsewhere.push_back(thing->AsGeometry());
    }
    if (!elsewhere.empty()) BringInto(reference, std::span<IGeometry* const>(elsewhere));
}

// The same, but what would lose vertices on the way stays its caller's, whole and where it is: what is left of it comes as a
// copy, in its place.
void BringOrCopyInto(ISpatialReference* reference, std::vector<ComPtr<IGeometry>>& things);

// Stands around work that fills a geometry. One that has no reference, and nothing that stays in it, adopts that of the first
// thing with one. When the work throws, it has none again.
class AdoptedReference {
public:
    // Things are pointers to geometries, and may be null.
    template <class Things>
    AdoptedReference(ComPtr<ISpatialReference2>& own, bool isEmpty, const Things& things)
        : own_(own), isOpen_(!own && isEmpty) {
        if (!isOpen_) return;
        for (const auto& thing : things) {
            ComPtr<ISpatialReference> theirs;
            if (thing) Check(thing->GetSpatialReference(theirs.Receive()));
            if ((own_ = Query<ISpatialReference2>(theirs))) break;
        }
    }
    AdoptedReference(ComPtr<ISpatialReference2>& own, bool isEmpty, std::initializer_list<IGeometry*> things)
        : AdoptedReference(own, isEmpty, std::span(things.begin(), things.size())) {}
    ~AdoptedReference() {
        if (isOpen_ && std::uncaught_exceptions() > exceptions_) own_ = nullptr;
    }
    AdoptedReference(const AdoptedReference&) = delete;
    AdoptedReference& operator=(const AdoptedReference&) = delete;

private:
    ComPtr<ISpatialReference2>& own_;
    const bool isOpen_;
    const int exceptions_ = std::uncaught_exceptions();
};

// For what is made from points and other geometries, as a whole: work() finds the reference in which the result counts.
template <class Work>
HRESULT MakeFrom(std::initializer_list<IGeometry*> sources, ComPtr<ISpatialReference2>& own, Work&& work) {
    return AtBoundary([&] {
        const AdoptedReference adopted(own, true, sources);
        const HRESULT result = work();
        Check(result);
        return result;
    });
}

}  // namespace ZEPH
