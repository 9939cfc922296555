#include "geometry/base/MixedReferences.h"

#include <algorithm>

#include "geometry/base/GeometryObject.h"
#include "geometry/multipatch/SurfacePatch.h"
#include "geometry/paths/PathBase.h"
#include "geometry/points/Point.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/Collections.h"

namespace ZEPH {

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
