// The parts of a polyline or polygon, as plain arrays. A path or ring that a caller has brought or asked for is the part
// as long as anybody else holds it, or one of its segments: whoever changes it changes the polycurve.
//
// Whoever asks for anything is told how things are now. That costs as much as has changed, and leaves the arrays where they
// are when nothing has. The only part has no second copy of its arrays: they are with the object, as long as there is one.
//
// Indexes are taken on trust. Whatever fails throws FailedCall or std::bad_alloc, and leaves the parts as they were; but to
// count never fails.

#pragma once

#include <functional>
#include <optional>

#include "geometry/base/Membership.h"
#include "geometry/base/SparseList.h"
#include "geometry/base/VertexArrays.h"
#include "geometry/enumerators/CurveSource.h"
#include "geometry/paths/SegmentStore.h"
#include "math/polycurves/DistanceIndex.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/RingGroups.h"
#include "math/search/TreeSlot.h"
#include "zeph/ComPtr.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class MeasureIndex;
class PathBase;
enum class NonSimpleReason : uint32_t;

// What a change leaves as it was decides which answers stay.
enum class PolycurveChange : uint8_t { Move, Shape, Attributes, Anything };

// Operations that need a simple polycurve take everything but Unknown. To be asked whether it is simple, and to make it so,
// the library relies on what somebody has looked at.
enum class Simplicity : uint8_t {
    Unknown,
    Assumed,   // files and well-known binary are taken to hold nothing else
    OfChains,  // each part alone is a chain of segments, but parts may cross
    Seen,  // nothing crosses, as somebody has asked. To be made simple, it still is what it was: parts may be one chain
    Known,  // nothing crosses, and nothing is left to be made simple: the library has done it, or a caller has said so
};

class PartStore {
public:
    // The reference is the owner's; every part shares it. While there is none, the first vertices may bring theirs.
    PartStore(ComPtr<ISpatialReference2>& reference, bool areas);
    ~PartStore();
    PartStore(const PartStore&) = delete;
    PartStore& operator=(const PartStore&) = delete;

    // With the attributes that the polycurve is aware of. Lives until the polycurve is changed. Where segments of a part do
    // not meet, the view begins a new part.
    const PolycurveView& View();
    // For edits: with the values of all attributes. Those that the polycurve is not aware of are hidden, but go with their
    // vertices. They may be in sight elsewhere, as parts can stand in several polycurves, and here again later.
    PolycurveView ViewOfAll();
    // Between the view and what callers know of: a vertex or segment by its part and the index within it, and back.
    struct Position {
        size_t part, index;
    };
    bool HasGaps() { return View(), firstRuns_ != nullptr; }
    Position FromView(size_t part, size_t index) const;
    size_t VertexInView(const Position& vertex) const;
    void MakeRunsParts();  // so that both are the same
    void JoinSegments();   // so that each ends just where the next one starts

    uint32_t Awareness() const { return awareness_; }  // mask of VertexAttributeType
    void PutAwareness(uint32_t mask);                  // values stay, for when it is aware of them again
    void DropAttributes();                             // values and awareness
    void LeaveFor(ISpatialReference* target);          // comes before the owner goes there, as it takes memory
    void ShareReference();                             // after the owner has got another one
    // The parts leave other polycurves that hold them, for changes that these are not to follow.
    void Leave();
    // For an owner without one: callers may have filled a new part of theirs with points.
    void TakeReference() noexcept;

    // These make no view, so that a loop which adds points, and counts them, takes linear time.
    size_t PartCount() const noexcept;
    size_t PointCount() noexcept;
    size_t SegmentCount() noexcept;
    size_t PointCountOfPart(size_t part) noexcept;
    size_t SegmentCountOfPart(size_t part) noexcept;
    SegmentValue SegmentAt(size_t part, size_t segment);
    Position LocateVertex(size_t vertex);
    Position LocateSegment(size_t segment);
    VertexRecord VertexAt(size_t vertex);
    void PutAttribute(size_t vertex, VertexAttributeType type, double value);  // at both ends of a ring alike

    // Other parts. The awareness becomes that of the data.
    void Assign(PolycurveData data);
    // Arrays that a caller keeps unchanged as long as the polycurve lives on them. Part starts and curves are copied.
    void Borrow(const PolycurveView& view);
    void TakeFrom(PartStore& other);  // copies, with all that is known of them
    void Clear();                     // keeps the awareness

    // The same parts, with other vertices: changed as arrays, then in the objects. Where neighbouring segments have other
    // values at the vertex between them, editEnds(points) does the same to those of the earlier ones. If the edit succeeds, it
    // may give the owner another reference.
    template <class Edit, class EditEnds>
    void EditData(PolycurveChange change, Edit&& edit, EditEnds&& editEnds) {
        PolycurveData changed = TakeData();
        std::vector<SegmentStore::EndsBeside> ends = GetEndsBeside();
        const ComPtr<ISpatialReference2> reference = reference_;
        try {
            for (SegmentStore::EndsBeside& beside : ends) {
                if (!beside.vertices.empty()) editEnds(beside.points);
            }
            edit(changed);
            Put(changed, change, &ends);
        } catch (...) {
            reference_ = reference;
            PutBack(std::move(changed));
            throw;
        }
    }
    // Without it, they share the values that the vertex gets.
    template <class Edit>
    void EditData(PolycurveChange change, Edit&& edit) {
        EditData(change, edit, [](PolycurveData& ends) { ends.points.clear(); });
    }
    // As EditData, with data made elsewhere, of ViewOfAll() if it is an edit: segments are new ones, and where the number of
    // parts differs, these are too.
    void PutData(PolycurveData changed, PolycurveChange change);

    bool HasObjects() const { return !parts_.IsEmpty(); }
    // Where the object stands among the parts, if it does.
    std::optional<size_t> Find(PathBase& part);
    // The object that is this part.
    ComPtr<PathBase> PartAt(size_t part);
    // The object that is this segment, which opens its part to callers.
    ComPtr<ISegment> OpenSegment(const Position& segment);
    // For points and segments to come: calls edit(part) with the last part, or with the only one that is to stay. Where there
    // is none, that is a new one, which takes its place when the edit has gone well.
    template <class Edit>
    HRESULT EditLastPart(Edit&& edit) {
        return PartCount() > 0 ? edit(*PartAt(PartCount() - 1)) : EditNewPart(edit);
    }
    template <class Edit>
    HRESULT EditOnlyPart(Edit&& edit) {
        Leave();
        return PartCount() == 1 ? edit(*PartAt(0)) : EditNewPart(edit);
    }
    // They go to the reference, and take over the awareness.
    void ReplaceParts(size_t first, size_t removed, std::vector<ComPtr<PathBase>> inserted);

    void PutPartsInOrder(std::span<const uint32_t> order);  // of their present indexes
    void ReverseParts(const std::function<bool(size_t)>& isWanted, const Tolerances& tolerances);

    // Around changes of parts that PartAt and its like answer in the meantime.
    void BeginEdit(PolycurveChange change = PolycurveChange::Attributes);
    void BeginEditOfParts();               // without a look at the segments that callers hold
    void EndEdit(PolycurveChange change);  // forgets nothing when no part has changed
    void Changed(PolycurveChange change);

    // Kept until the parts change
    const WKSEnvelope& Extent();
    const AttributeSummary& Summary();
    double Length(Measure measure);
    const AreaAndCentroid& MeasuredArea();
    DistancesAlong& Distances() { return distances_; }  // over View()
    TreeSlot& Index() { return index_; }                // the same
    const RingGroups& Rings();
    const MeasureIndex& Measures();  // the same
    // Whether every ring ends where it begins, or the rings have gaps: callers may have left out the last vertex.
    bool AreRingsClosed();
    struct Companion {
        virtual ~Companion() = default;
    };
    // What questions in space have made of the parts: triangles of a polygon without curves, lines in the place of curves.
    std::unique_ptr<const Companion>& InSpace() { return GetCompanions().inSpace; }
    // What stands as an area for a polygon whose rings are not closed.
    std::unique_ptr<const Companion>& Closed() { return GetCompanions().closed; }
    // The simple form of what is not simple.
    std::unique_ptr<const Companion>& Simple() { return GetCompanions().simple; }

    // Without vertices it is always simple; with segments that do not meet, never.
    bool IsMarkedSimple();
    Simplicity GetSimplicity();
    void PutSimplicity(Simplicity simplicity) { simplicity_ = simplicity; }
    // Why it is not simple, once somebody has looked.
    NonSimpleReason fault{};

    bool ringsGrouped = false;  // each exterior ring comes before its holes
    bool changed = false;       // since a caller has last cleared the mark

    uint64_t MemoryInUse() const;

private:
    struct HeldPart {
        size_t index;
        ComPtr<PathBase> object;
        uint64_t revision;  // when the polycurve last took notice of it
        uint32_t points;    // the same
        bool isRead;        // the arrays say what it says
        ComPtr<Stay<PathBase>> stay;
    };

    enum class Look : uint8_t { AtParts, AtSegments };
    std::span<const HeldPart> PartsWithNews() const noexcept;
    bool HasNews() const;
    static bool HasLeft(const HeldPart& part);
    void BringBack(std::span<const HeldPart> parts) noexcept;
    const HeldPart* FindHere(size_t part);
    bool TakeNotice(Look look = Look::AtSegments);
    void Accept(HeldPart& part);
    void AdoptReferenceOf(const HeldPart& part);
    void Read();
    bool ReadInPlace(HeldPart& part);
    void ReadAnew();
    static bool IsHeldByOthers(const HeldPart& part);
    void DropLetGo();
    ComPtr<PathBase> MakeObject(size_t part);
    HRESULT EditNewPart(const std::function<HRESULT(PathBase&)>& edit);
    bool IsAlone() const { return HasObjects() && PartCount() == 1; }  // the arrays are with the object, not here
    void MakeAllObjects();
    PolycurveData TakeData();
    void PutBack(PolycurveData data) noexcept;
    std::vector<SegmentStore::EndsBeside> GetEndsBeside();  // of the parts that are objects
    // With `ends`, the segments are the same. What fails leaves all as it was, but for a reference that the owner has got.
    void Put(PolycurveData& changed, PolycurveChange change, const std::vector<SegmentStore::EndsBeside>* ends);
    std::vector<SegmentStore::Content> ContentsOfObjects(PolycurveData& changed,
                                                         const std::vector<SegmentStore::EndsBeside>* ends);
    template <class Change>
    void ForEachAlone(Change&& change);
    PolycurveData WithoutVertices(size_t parts) const;
    void CopyBorrowed();
    void Show();  // the arrays, through the view
    void CountAll();
    struct Companions {
        std::unique_ptr<const Companion> inSpace, closed, simple;
    };
    Companions& GetCompanions() {
        if (!companions_) companions_ = std::make_unique<Companions>();
        return *companions_;
    }
    void ForgetCompanions() {
        companions_.reset();
        areRingsClosed_.reset();
    }

    // Where a part begins in the view. Mostly that is the same part of it.
    size_t RunOf(size_t part) const { return firstRuns_ ? static_cast<size_t>((*firstRuns_)[part]) : part; }
    size_t FirstVertexOf(size_t part) const;  // as callers count them, when the parts were last read

    ComPtr<ISpatialReference2>& reference_;
    const bool areas_;
    bool isBorrowed_ = false;
    // What the arrays say of parts that are objects.
    enum class Arrays : uint8_t { Current, OldValues, OldCounts } arrays_ = Arrays::Current;
    bool hasOpenParts_ = false;  // callers hold segments of some part, and can change it without its knowing
    bool hasTwins_ = false;      // some object is more than one part
    Simplicity simplicity_ = Simplicity::Known;
    std::optional<bool> areRingsClosed_;
    uint32_t awareness_ = 0;
    uint32_t editsToLook_ = 0;  // before the next look at all segments that callers hold
    PolycurveData data_;        // of borrowed arrays, part starts and curves
    PolycurveView view_;
    // Only when segments do not meet: the first run of each part, and the number of all.
    std::unique_ptr<const std::vector<int32_t>> firstRuns_;
    uint32_t pointCount_ = 0, segmentCount_ = 0;  // as callers count them, when the polycurve last took notice

    SparseList<HeldPart> parts_;
    uint64_t seenChanges_ = 0;  // PathBase::Changes() when the polycurve last took notice
    uint32_t firstEdited_ = 0, endEdited_ = 0;

    // What few are asked for stands apart, so that polygons stay small.
    std::optional<WKSEnvelope> extent_;
    DistancesAlong distances_;
    std::optional<AreaAndCentroid> area_;
    TreeSlot index_;
    std::unique_ptr<const AttributeSummary> summary_;
    std::unique_ptr<const RingGroups> rings_;
    std::unique_ptr<const MeasureIndex> measures_;
    std::unique_ptr<Companions> companions_;
};

}  // namespace ZEPH
