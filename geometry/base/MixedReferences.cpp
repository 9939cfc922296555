#include "geometry/base/MixedReferences.h"

#include <algorithm>

#include "geometry/base/GeometryObject.h"
#include "geometry/multipatch/SurfacePatch.h"
#include "geometry/paths/PathBase.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/ViewOf.h"
#include "geometry/segments/SegmentProjection.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "zeph/Collections.h"

namespace ZEPH {

GeometryView ViewOf(IGeometry& geometry, ISpatialReference* reference) {
    if (SpatialReferencesEqual(SpatialReferenceOf(geometry).Get(), reference)) return ViewOf(geometry);
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&geometry)->Clone(copy.Receive()));
    const auto projected = RequiredInterface<IGeometry>(copy);
    Check(projected->Project(reference));
    return GeometryView(CopyOf(ViewOf(*projected)));
}

static int32_t VertexCount(IGeometry& thing) {
    const auto points = Query<IPointCollection>(&thing);
    int32_t count = 0;
    if (points) Check(points->PointCount(&count));
    return points ? count : !IsEmptyGeometry(thing);
}

void LeaveOthersFor(IGeometry& thing, ISpatialReference* target) {
    if (PathBase* const path = OwnPath(&thing)) path->LeaveOthersFor(target);
    else if (Point* const point = Own<Point>(&thing)) point->LeaveOthersFor(target);
    else if (SharedPatch* const patch = PatchBehind(&thing)) patch->LeaveOthersFor(target);
    else if (const auto segment = Query<ISegment>(&thing)) HeldSegments::LeaveOthersFor(*segment, target);
}

// A segment alone refuses to go to another datum by a transformation that nobody has named. In a whole it goes as all else does,
// but one that has no place there stays as it was.
static void BringInto(ISpatialReference* reference, ISegment& segment, ISpatialReference* own) {
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&segment)->Clone(copy.Receive()));
    const auto image = RequiredInterface<ISegment>(copy);
    WKSPoint ends[2];
    double heights[2];
    Check(segment.QueryFromWKSPoint(&ends[0]));
    Check(segment.QueryToWKSPoint(&ends[1]));
    Check(segment.QueryAttributeValues(kVertexZ, &heights[0], &heights[1]));
    ProjectHeights(ends, heights, own, reference);
    const HRESULT result = ProjectSegment(*RequiredInterface<ITransform2D>(image), own, reference);
    Check(result == S_FALSE ? GEOMETRY_E_EMPTY : result);
    if (AttributeAwareness(&segment) & kVertexZ) Check(image->PutAttributeValues(kVertexZ, heights[0], heights[1]));
    Check(image->PutSpatialReference(reference));
    Check(RequiredInterface<IClone>(&segment)->Assign(copy.Get()));
}

static void BringInto(ISpatialReference* reference, IGeometry& thing, ISpatialReference* own) {
    const auto segment = Query<ISegment>(&thing);
    if (segment && !IsEmptyGeometry(thing)) return BringInto(reference, *segment, own);
    const HRESULT result = thing.Project(reference);
    if (result != E_NOTIMPL) Check(result);  // rays and spheres, which only bags take, stay where they are
}

bool ComesAsCopy(IGeometry& thing, ISpatialReference* reference) {
    const auto own = SpatialReferenceOf(thing);
    return own && (!reference || !SpatialReferencesEqual(own.Get(), reference));
}

void BringInto(ISpatialReference* reference, std::span<IGeometry* const> things) {
    std::vector<std::pair<ComPtr<IClone>, ComPtr<IClone>>> moved;  // and what they were
    std::vector<IGeometry*> known;                                 // to be here
    ComPtr<ISpatialReference> here(reference);  // or another object that is equal, which mostly all of them share
    try {
        for (IGeometry* const thing : things) {
            const auto own = SpatialReferenceOf(*thing);
            if (own != here && own && reference && NeedsProjection(*own, *reference, nullptr, ProjectionHintDefault)) {
                const auto clone = things.size() > 1 ? Query<IClone>(thing) : nullptr;
                ComPtr<IClone> copy;
                if (clone) Check(clone->Clone(copy.Receive()));
                if (clone) moved.emplace_back(clone, std::move(copy));
                BringInto(reference, *thing, own.Get());
            } else {
                here = own;
                known.push_back(thing);
            }
        }
    } catch (...) {
        for (const auto& [thing, before] : moved) thing->Assign(before.Get());
        throw;
    }
    for (IGeometry* const thing : known) LeaveOthersFor(*thing, reference);
    for (IGeometry* const thing : known) Check(thing->PutSpatialReference(reference));
}

static bool IsInWhole(const ComPtr<IGeometry>& part) {
    if (PathBase* const path = OwnPath(part.Get())) return path->Holders().IsHeld();
    SharedPatch* const patch = PatchBehind(part.Get());
    return patch && patch->Holders().IsHeld();
}

void BringOrCopyInto(ISpatialReference* reference, std::vector<ComPtr<IGeometry>>& things) {
    std::vector<ComPtr<IClone>> before(things.size());  // of those that are elsewhere
    for (size_t i = 0; i < things.size(); ++i) {
        const auto thing = Query<IClone>(things[i]);
        if (!thing || SpatialReferencesEqual(SpatialReferenceOf(*things[i]).Get(), reference)) continue;
        Check(thing->Clone(before[i].Receive()));
    }
    if (things.size() > 1 && std::ranges::any_of(things, IsInWhole)) {
        // What is projected leaves other wholes for good. So copies show first whether all can come.
        auto copies = things;
        std::erase_if(copies, [=](const auto& thing) { return !ComesAsCopy(*thing, reference); });
        CopyFromElsewhere(copies, reference);
        BringInto(reference, copies);
    }
    BringInto(reference, things);
    for (size_t i = 0; i < things.size(); ++i) {
        if (!before[i] || VertexCount(*things[i]) >= VertexCount(*RequiredInterface<IGeometry>(before[i]))) continue;
        const auto thing = RequiredInterface<IClone>(things[i]);
        ComPtr<IClone> copy;
        Check(thing->Clone(copy.Receive()));
        Check(thing->Assign(before[i].Get()));
        things[i] = RequiredInterface<IGeometry>(copy);
    }
}

}  // namespace ZEPH
