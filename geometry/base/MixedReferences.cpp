/*
 * Takes geometries from one spatial reference to another, either as projected copies to look at or
 * by changing the things themselves. Where things are changed, they are sorted into those that
 * need a projection and those that only need the new reference put on them. The projections come
 * first, so when one of them fails, the things of the second kind are still as they were. Callers
 * that want to spare what lies elsewhere replace it by clones beforehand, as BringOrCopyInto does.
 */
#include "geometry/base/MixedReferences.h"

#include "geometry/base/GeometryObject.h"
#include "geometry/base/VertexTransform.h"
#include "geometry/multipatch/SurfacePatch.h"
#include "geometry/paths/PathBase.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/ViewOf.h"
#include "geometry/segments/SegmentProjection.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Collections.h"

namespace ZEPH {

GeometryView ViewOf(IGeometry& geometry, ISpatialReference* reference) {
    if (SpatialReferencesEqual(SpatialReferenceOf(geometry).Get(), reference)) return ViewOf(geometry);
    ComPtr<IClone> copy;
    Check(RequiredInterface<IClone>(&geometry)->Clone(copy.Receive()));
    const auto projected = RequiredInterface<IGeometry>(copy);
    Check(projected->Project(reference));
    // `projected` is let go on return, so the view is made from a copy of its contents.
    return GeometryView(CopyOf(ViewOf(*projected)));
}

// What has no point collection counts as one vertex, or as none when it is empty.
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

// A segment alone refuses to go to another datum by a transformation that nobody has named. In a whole it goes as all else does.
static void BringInto(ISpatialReference* reference, ISegment& segment, ISpatialReference* own) {
    // Ends and heights are read before the segment moves, because the heights are projected at the
    // old positions.
    WKSPoint ends[2];
    double heights[2];
    Check(segment.QueryFromWKSPoint(&ends[0]));
    Check(segment.QueryToWKSPoint(&ends[1]));
    Check(segment.QueryAttributeValues(kVertexZ, &heights[0], &heights[1]));
    ProjectHeights(ends, heights, own, reference);
    const HRESULT result = ProjectSegment(*RequiredInterface<ITransform2D>(&segment), own, reference);
    // S_FALSE is not a failure code and would pass the check, so it is turned into one.
    Check(result == S_FALSE ? GEOMETRY_E_EMPTY : result);
    if (AttributeAwareness(&segment) & kVertexZ) Check(segment.PutAttributeValues(kVertexZ, heights[0], heights[1]));
    Check(segment.PutSpatialReference(reference));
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

// Those that are elsewhere are copies.
void BringInto(ISpatialReference* reference, std::span<IGeometry* const> things) {
    std::vector<IGeometry*> known;              // to be here
    ComPtr<ISpatialReference> here(reference);  // or another object that is equal, which mostly all of them share
    for (IGeometry* const thing : things) {
        const auto own = SpatialReferenceOf(*thing);
        if (own != here && own && reference && NeedsProjection(*own, *reference, nullptr, ProjectionHintDefault)) {
            BringInto(reference, *thing, own.Get());
        } else {
            here = own;
            known.push_back(thing);
        }
    }
    // Leaving can need a copy for the other wholes and so can fail. It is done for all things
    // before the first gets its new reference.
    for (IGeometry* const thing : known) LeaveOthersFor(*thing, reference);
    for (IGeometry* const thing : known) Check(thing->PutSpatialReference(reference));
}

// Projects clones first and compares vertex counts. If 3 vertices became 2, the clone takes the
// place of the original; otherwise the original itself is brought over.
void BringOrCopyInto(ISpatialReference* reference, std::vector<ComPtr<IGeometry>>& things) {
    auto here = things;
    CopyFromElsewhere(here, reference);
    BringInto(reference, here);
    for (size_t i = 0; i < things.size(); ++i) {
        if (here[i] == things[i]) continue;
        if (VertexCount(*here[i]) < VertexCount(*things[i])) things[i] = here[i];
        else BringInto(reference, *things[i], SpatialReferenceOf(*things[i]).Get());
    }
}

}  // namespace ZEPH
