// The parts of a polyline or polygon. They are plain arrays until somebody brings a path or ring, or asks for one. From
// then on the object is the part: whoever changes it changes the polycurve.
//
// Indexes are taken on trust. Whatever fails throws FailedCall or std::bad_alloc, and leaves the parts as they were.

#pragma once

#include <optional>

#include "geometry/base/VertexArrays.h"
#include "geometry/enumerators/CurveSource.h"
#include "math/polycurves/PolycurveData.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/search/TreeSlot.h"
#include "math/polycurves/RingGroups.h"
#include "zeph/ComPtr.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class DistanceIndex;
class MeasureIndex;
class PathBase;
struct PositionOnSegment;

// What a change leaves as it was decides which answers stay.
enum class PolycurveChange : uint8_t { Move, Shape, Attributes, Anything };

class PartStore {
public:
    // The reference is the owner's; every part shares it.
    PartStore(const ComPtr<ISpatialReference2>& reference, bool areas);
    ~PartStore();
    PartStore(const PartStore&) = delete;
    PartStore& operator=(const PartStore&) = delete;

    // All parts as they are now, with the attributes that the polycurve is aware of. Lives until the polycurve is asked
    // or changed again.
    const PolycurveView& View();

    uint32_t Awareness() const { return awareness_; }  // mask of VertexAttributeType
    void PutAwareness(uint32_t mask);                  // values stay, for when it is aware of them again
    void DropAttributes();                             // values and awareness
    void ShareReference();                             // after the owner has got another one

    // These make no view, so that a loop which adds points, and counts them, takes linear time. Nor does a walk through
    // many parts count them all at each step.
    size_t PartCount() const;
    size_t PointCount() const;
    size_t SegmentCount() const;
    size_t SegmentCountOfPart(size_t part) const;
    SegmentValue SegmentAt(size_t part, size_t segment) const;
    struct Position {
        size_t part, index;  // within the part
    };
    Position LocateVertex(size_t vertex) const;
    Position LocateSegment(size_t segment) const;
    VertexRecord VertexAt(size_t vertex) const;
    void PutAttribute(size_t vertex, VertexAttributeType type, double value);  // at both ends of a ring alike

    // Other parts. The awareness becomes that of the data.
    void Assign(PolycurveData data);
    // Arrays that a caller keeps unchanged as long as the polycurve lives on them. Part starts and curves are copied.
    void Borrow(const PolycurveView& view);
    void TakeFrom(PartStore& other);  // copies, with all that is known of them
    void Clear();                     // keeps the awareness

    // The same parts, with other vertices: changed as arrays, then in the objects.
    template <class Edit>
    void EditData(PolycurveChange change, Edit&& edit) {
        PolycurveData changed = TakeData();
        try {
            edit(changed);
        } catch (...) {
            PutBack(std::move(changed));
            throw;
        }
        PutData(std::move(changed), change);
    }
    // As EditData, with data made elsewhere. Where the number of parts differs, they are new ones.
    void PutData(PolycurveData changed, PolycurveChange change);

    bool HasObjects() const { return !objects_.empty(); }
    bool HasObject(const PathBase& part) const {
        return std::ranges::find(objects_, &part, &ComPtr<PathBase>::Get) != objects_.end();
    }
    // The object that is this part. All parts become objects then.
    PathBase& PartAt(size_t part);
    // For points and segments to come: the last part, and the only one that is to stay. A new one when there is none.
    PathBase& LastPart();
    PathBase& OnlyPart();
    // Parts of the library's own classes, or of any other, which are copied. They take over reference and awareness.
    void ReplaceParts(size_t first, size_t removed, std::vector<ComPtr<PathBase>> inserted);

    void PutPartsInOrder(std::span<const uint32_t> order);  // of their present indexes

    void PartsEdited(PolycurveChange change);  // after changes to the objects themselves
    void Changed(PolycurveChange change);

    // Kept until the parts change
    const WKSEnvelope& Extent();
    const AttributeSummary& Summary();
    double LengthInPlane();
    const DistanceIndex* Distances();  // in the plane; null where a walk is as quick
    PositionOnSegment PositionAt(double distance, const Tolerances& tolerances);  // the same; there are segments
    const AreaAndCentroid& MeasuredArea();
    TreeSlot& Index() { return index_; }  // over View()
    const RingGroups& Rings();
    const MeasureIndex& Measures();  // over View()
    // Known from elsewhere.
    void PutExtent(const WKSEnvelope& extent) { extent_ = extent; }
    void PutRanges(const EnvelopeAttributeBlock& ranges);

    bool knownSimple = true;    // no longer once something has changed; without vertices it is always so
    bool ringsGrouped = false;  // each exterior ring comes before its holes
    bool changed = false;       // since a caller has last cleared the mark

    uint64_t MemoryInUse() const;

private:
    // Where the vertices and the segments of each object begin, and with the last entry, how many there are in all.
    struct Starts {
        std::vector<size_t> vertices, segments;
        uint64_t recounts;  // SegmentStore::Recounts() when they were counted
    };
    const Starts& StartsOfObjects() const;

    void ReadObjects();         // into the arrays, when one of them may have changed
    PolycurveView ViewOfAll();  // with the values of attributes that the polycurve is not aware of now
    std::vector<uint64_t> Revisions() const;
    PolycurveData TakeData();
    void PutBack(PolycurveData data) noexcept;
    void Show();  // the arrays, through the view
    void MakeObjects();

    const ComPtr<ISpatialReference2>& reference_;
    const bool areas_;
    uint32_t awareness_ = 0;
    PolycurveData data_;  // of borrowed arrays, part starts and curves
    bool isBorrowed_ = false;
    PolycurveView view_;

    std::vector<ComPtr<PathBase>> objects_;  // empty, or one for each part
    std::vector<uint64_t> revisions_;        // of the objects, when they were read
    mutable std::unique_ptr<const Starts> starts_;

    // What few are asked for stands apart: a polygon of more than 1032 bytes takes the C library's slow way to memory.
    std::optional<WKSEnvelope> extent_;
    double length_ = kNoValue;
    std::unique_ptr<const DistanceIndex> distances_;
    std::optional<AreaAndCentroid> area_;
    TreeSlot index_;
    std::unique_ptr<const AttributeSummary> summary_;
    std::unique_ptr<const RingGroups> rings_;
    std::unique_ptr<const MeasureIndex> measures_;
};

}  // namespace ZEPH
