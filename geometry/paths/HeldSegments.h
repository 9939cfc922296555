// The segment objects of a path that callers hold. Each is the segment as long as anybody else holds it: it says what the
// arrays are to say, or the other way round, whichever of them has changed (SegmentStore.h).

#pragma once

#include <memory>
#include <optional>
#include <unordered_set>
#include <variant>

#include "geometry/base/Membership.h"
#include "geometry/base/SparseList.h"
#include "geometry/paths/SegmentArrays.h"
#include "zeph/ComPtr.h"
#include "zeph/Segments.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class Line;
class CircularArc;
class BezierCurve;
class EllipticArc;

struct HeldSegment {
    using OwnSegment = std::variant<Line*, CircularArc*, BezierCurve*, EllipticArc*>;
    using CurveContent = std::array<uint8_t, 48>;  // of a CurveRecord

    size_t index;
    ComPtr<ISegment> object;
    OwnSegment own;
    // What its object said when the path last looked, if that is a curve: the arrays tell it less exactly, and are not to take
    // their own rounding for what a caller has done.
    std::unique_ptr<CurveContent> seen{};
    ComPtr<Stay<ISegment>> stay{};
};

class HeldSegments : public SparseList<HeldSegment> {
public:
    // Both are the path's.
    HeldSegments(const SegmentArrays& arrays, const ComPtr<ISpatialReference2>& reference)
        : arrays_(arrays), reference_(reference) {}

    // Segments of other implementations come in as copies: they do not tell who holds them.
    static bool IsOwn(ISegment& segment);
    // Segments take over reference and awareness before they come in. Heights and measures differ from place to place, so each
    // place has an object of its own: what is in the path already, but for those that make room, comes as a copy.
    void Adopt(ISegment& segment) const;
    void CopyRepeated(std::span<ComPtr<ISegment>> inserted, size_t first, size_t removed);
    HeldSegment Make(size_t segment, ComPtr<ISegment> object);  // an entry for the list
    void DropLetGo();                                           // those that nobody else holds

    // From objects to arrays: what a caller has made of the segment since it was last seen, if anything.
    std::optional<WholeSegment> NewsOf(HeldSegment& held);
    static void NoteSeen(HeldSegment& held);
    static WholeSegment ContentOf(ISegment& segment);
    AnySegment ShapeOf(size_t segment) const;  // as exactly as object or arrays tell it
    ComPtr<ISegment> CopyOf(size_t segment) const;

    // From arrays to objects. One that cannot be what the segment has become is let go.
    void Show(size_t segment, const AnySegment& shape);
    template <class ShapeOfSegment>
    void ShowAll(ShapeOfSegment&& shapeOf) {
        for (size_t i = All().size(); i-- > 0;) Show(All()[i].index, shapeOf(All()[i].index));
    }
    void ShowAll() {
        ShowAll([this](size_t segment) { return ShapeOf(segment); });
    }

    void Leave(size_t first, size_t end);  // other paths that hold the objects
    void AdoptAll();                       // after reference or awareness have changed
    static void LeaveOthersFor(ISegment& segment, ISpatialReference* target);

    uint64_t MemoryInUse() const;

private:
    bool Has(ISegment& object, size_t first, size_t end);  // outside of these segments
    ComPtr<Stay<ISegment>> Join(const HeldSegment& held) const;
    void GoOn(HeldSegment& held);
    bool Says(const HeldSegment& held, const HeldSegment::CurveContent* curve) const;
    template <class Core>
    bool Agrees(size_t segment, const Core& core, const SegmentAttributeBlock& values,
                const HeldSegment::CurveContent* curve) const;
    template <class Change>
    void ForEachAlone(std::span<HeldSegment> objects, Change&& change);

    const SegmentArrays& arrays_;
    const ComPtr<ISpatialReference2>& reference_;
    // Of all in the list, and of some that have gone. An object that has left is no longer here, but its successor is.
    std::unique_ptr<std::unordered_set<const Stay<ISegment>*>> known_;
};

}  // namespace ZEPH
