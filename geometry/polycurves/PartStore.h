// The parts of a polyline or polygon, as plain arrays, beside the paths or rings that callers hold (HeldPaths.h). A path that a
// caller has brought or asked for is the part as long as anybody else holds it, or one of its segments: whoever changes it
// changes the polycurve.
//
// Whoever asks for anything is told how things are now. That costs as much as has changed, and leaves the arrays where they
// are when nothing has. The only part has no second copy of its arrays: they are with the object, as long as there is one.
//
// Indexes are taken on trust. Whatever fails throws FailedCall or std::bad_alloc, and leaves the parts as they were; but to
// count never fails.

#pragma once

#include <functional>
#include <optional>

#include "geometry/base/Simplicity.h"
#include "geometry/base/VertexArrays.h"
#include "geometry/enumerators/CurveSource.h"
#include "geometry/paths/SegmentStore.h"
#include "geometry/polycurves/HeldPaths.h"
#include "geometry/polycurves/PartAnswers.h"
#include "zeph/ComPtr.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class PathBase;
enum class NonSimpleReason : uint32_t;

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
    // Comes before the owner goes there, as it takes memory, and as what callers have done until now lies here.
    void LeaveFor(ISpatialReference* target);
    void ShareReference();  // after the owner has got another one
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
    // The data, of one part at most, is all there is from then on. A part that other polycurves hold, too, stays theirs as it is.
    void PutOnlyPart(PolycurveData data);

    bool HasObjects() const { return !parts_.IsEmpty(); }
    // Where the object stands among the parts, if it does.
    std::optional<size_t> Find(PathBase& part) { return parts_.PlaceOf(part); }
    // The object that is this part.
    ComPtr<PathBase> PartAt(size_t part);
    // Around changes of parts that PartAt and its like answer in the meantime. Where nothing is known afterwards, what callers
    // have done to single segments may wait for the next look, so that a line grows in linear time while they hold all of them.
    template <class Work>
    HRESULT Edit(PolycurveChange change, Work&& work) {
        const HRESULT result = AtBoundary([&] {
            TakeNotice(change == PolycurveChange::Anything ? Look::AtPaths : Look::AtSegments);
            edit_ = change;
            return work();
        });
        const HRESULT noticed = AtBoundary([&] { return TakeNotice(Look::AtPaths), S_OK; });
        edit_ = PolycurveChange::Anything;
        return Succeeded(result) && Failed(noticed) ? noticed : result;
    }
    // For points and segments to come: calls edit(part) with the last part, or with the only one that is to stay. Where there
    // is none, or other polycurves hold the only one, that is a new one, which takes its place when the edit has gone well.
    template <class Edit>
    HRESULT EditLastPart(Edit&& edit) {
        return PartCount() > 0 ? edit(*PartAt(PartCount() - 1)) : EditNewPart(edit);
    }
    template <class Edit>
    HRESULT EditOnlyPart(Edit&& edit) {
        return PartCount() == 1 && !HasSharedParts() ? edit(*PartAt(0)) : EditNewPart(edit);
    }
    // They go to the reference, and take over the awareness.
    void ReplaceParts(size_t first, size_t removed, std::vector<ComPtr<PathBase>> inserted);

    void PutPartsInOrder(std::span<const uint32_t> order);  // of their present indexes
    void ReverseParts(const std::function<bool(size_t)>& isWanted, const Tolerances& tolerances);

    void Changed(PolycurveChange change);

    // Kept until the parts change
    const WKSEnvelope& Extent() { return answers_.Extent(View()); }
    const AttributeSummary& Summary() { return answers_.Summary(View()); }
    double Length(Measure measure) { return answers_.Length(View(), measure); }
    const AreaAndCentroid& MeasuredArea() { return answers_.Area(View()); }
    const RingGroups& Rings() { return answers_.Rings(View()); }
    const MeasureIndex& Measures() { return answers_.Measures(View()); }
    DistancesAlong& Distances() { return answers_.distances; }  // over View()
    TreeSlot& Index() { return answers_.index; }                // the same
    // Whether every ring ends where it begins, or the rings have gaps: callers may have left out the last vertex.
    bool AreRingsClosed();
    using Companion = PartAnswers::Companion;
    // What questions in space have made of the parts: triangles of a polygon without curves, lines in the place of curves.
    std::unique_ptr<const Companion>& InSpace() { return answers_.GetCompanions().inSpace; }
    // What stands as an area for a polygon whose rings are not closed.
    std::unique_ptr<const Companion>& Closed() { return answers_.GetCompanions().closed; }
    // The simple form of what is not simple.
    std::unique_ptr<const Companion>& Simple() { return answers_.GetCompanions().simple; }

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
    // Of what callers have done to the parts that they hold, or to single segments of these.
    using Look = HeldPaths::Look;
    void TakeNotice(Look look = Look::AtSegments);
    void TakeNoticeOfParts() noexcept;      // for those who count: what fails now is tried again at the next question
    const HeldPath* FindHere(size_t part);  // the object of the part, if it has one
    void Accept(HeldPath& part);
    void AdoptReferenceOf(const HeldPath& part);
    void Read();
    bool ReadInPlace(HeldPath& part);
    void ReadAnew();
    void DropLetGo();
    ComPtr<PathBase> MakeObject(size_t part);
    HRESULT EditNewPart(const std::function<HRESULT(PathBase&)>& edit);
    bool IsAlone() const { return HasObjects() && PartCount() == 1; }  // the arrays are with the object, not here
    void MakeAllObjects();
    bool HasSharedParts() const;
    void PutNewParts(PolycurveData data);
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
    static uint32_t SegmentsBetween(uint32_t points) { return points > 0 ? points - 1 : 0; }
    // Where a part begins in the view. Mostly that is the same part of it.
    size_t RunOf(size_t part) const { return firstRuns_ ? static_cast<size_t>((*firstRuns_)[part]) : part; }
    size_t FirstVertexOf(size_t part) const;  // as callers count them, when the parts were last read

    ComPtr<ISpatialReference2>& reference_;
    const bool areas_;
    bool isBorrowed_ = false;
    // What the arrays say of parts that are objects.
    enum class Arrays : uint8_t { Current, OldValues, OldCounts } arrays_ = Arrays::Current;
    Simplicity simplicity_ = Simplicity::Known;
    std::optional<bool> areRingsClosed_;
    PolycurveChange edit_ = PolycurveChange::Anything;  // what an edit does to the parts, while there is one
    uint32_t awareness_ = 0;
    PolycurveData data_;  // of borrowed arrays, part starts and curves
    PolycurveView view_;
    // Only when segments do not meet: the first run of each part, and the number of all.
    std::unique_ptr<const std::vector<int32_t>> firstRuns_;
    uint32_t pointCount_ = 0, segmentCount_ = 0;  // as callers count them, when the polycurve last took notice

    HeldPaths parts_;
    PartAnswers answers_;
};

}  // namespace ZEPH
