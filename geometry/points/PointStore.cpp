/*
 * Keeps a list of points as arrays of coordinates and attributes, with a point object beside an
 * entry once one was handed out or put in. Callers may change such objects unseen, so Vertices
 * copies their state into the arrays before these are read. Single changes go to the object if
 * there is one, and the arrays follow at the next look; Publish carries array edits back to the
 * objects. mayHaveNews_ says whether a look is needed, and the cached extent and summary hold only
 * while it is not. The object list is either empty or in step with the arrays.
 */
#include "geometry/points/PointStore.h"

#include "geometry/base/MixedReferences.h"
#include "geometry/base/Splice.h"
#include "geometry/base/VertexTransform.h"
#include "geometry/points/Point.h"
#include "math/base/Points.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// Vertices

static void CopyInto(VertexArrays& vertices, size_t i, IPoint* point) {
    vertices.PutAttributes(i, AttributesOf(point));
    vertices.positions[i] = PositionOf(point);
}

// Takes the point in its own reference; the overload with a reference brings it into that one.
VertexRecord VertexOf(IPoint& point) {
    const WKSPoint position = PositionOf(&point);
    const VertexAttributeRecord values = AttributesOf(&point);
    return {position.x, position.y, values.z, values.m, values.id};
}

VertexArrays VerticesOf(std::span<const ComPtr<IPoint>> points) {
    // Sized in advance, because CopyInto writes by index.
    VertexArrays vertices(std::vector<WKSPoint>(points.size()));
    for (size_t i = 0; i < points.size(); ++i) CopyInto(vertices, i, points[i].Get());
    return vertices;
}

// Mostly all of them share one reference, and are projected at once.
VertexArrays VerticesOf(std::span<const ComPtr<IPoint>> points, ISpatialReference* reference) {
    // The result can be shorter than the input, since bringing points into another reference may
    // leave some out.
    VertexArrays vertices;
    for (size_t first = 0, end; first < points.size(); first = end) {
        const auto own = SpatialReferenceOf(*points[first]);
        // A run ends where the reference object changes. References A, A, B give the runs [0, 2)
        // and [2, 3). Equal references in separate objects also split runs, which costs time but
        // not order.
        for (end = first + 1; end < points.size() && SpatialReferenceOf(*points[end]) == own;) ++end;
        VertexArrays alike = VerticesOf(points.subspan(first, end - first));
        BringInto(reference, alike, own.Get());
        // One run covers the whole input, so it needs no joining.
        if (end - first == points.size()) return alike;
        vertices.Replace(vertices.Count(), 0, std::move(alike));
    }
    return vertices;
}

VertexRecord VertexOf(IPoint& point, ISpatialReference* reference) {
    if (SpatialReferenceOf(point).Get() == reference) return VertexOf(point);
    const ComPtr<IPoint> held(&point);
    const VertexArrays here = VerticesOf({&held, 1}, reference);
    // The point has no place in the target reference, so there is no vertex to return.
    if (here.Count() == 0) throw FailedCall{GEOMETRY_E_EMPTY};
    return here[0];
}

// The cast holds only because points from elsewhere are replaced by a Point of our own in
// ProjectCopies before they are stored.
static Point& Behind(const ComPtr<IPoint>& object) { return static_cast<Point&>(*object); }

// The stay is made from the object member, as the parameter has been moved from by then. So object
// must be declared before stay.
PointStore::Held::Held(ComPtr<IPoint> point, ISpatialReference2* reference)
    : object(std::move(point)), stay(Behind(object).Holders().Join(reference)) {}

void PointStore::Read(size_t i) {
    Held& held = objects_[i];
    // The object has parted from this list, so its successor takes the entry and the arrays are
    // filled from that one.
    if (Behind(held.object).Holders().HasLeft(held.stay)) held.object = held.stay->Successor();
    CopyInto(vertices_, i, held.object.Get());
}

// Such an object is as the arrays know it until it is handed out again. It stays, as it knows more than they do: whether
// callers have changed the point, for one.
bool PointStore::IsLetGo(const Held& held) {
    Point& point = Behind(held.object);
    const Identity& identity = point.OwnIdentity();
    // Let go means that no outer object encloses the point and nobody but its known holders counts
    // a reference to it.
    return !identity.Outer() && !point.Holders().IsHeldByOthers(&point, identity.Count());
}

const VertexArrays& PointStore::Vertices(size_t first, size_t count) {
    // With no news the arrays are current as they stand. With news only the asked range is
    // refreshed, though the whole arrays are returned.
    if (!MayHaveNews()) return vertices_;
    bool isAnyHeld = false;
    for (size_t i = first; i < first + count; ++i) {
        Held& held = objects_[i];
        if (!held || held.isLetGo) continue;
        // The state is read in the same look that marks the object as let go, so its last change
        // is in the arrays when later looks skip it.
        Read(i);
        held.isLetGo = IsLetGo(held);
        isAnyHeld |= held && !held.isLetGo;
    }
    // Only a look at the whole list that finds no object in other hands can end the watch; a look
    // at one entry says nothing of the rest.
    if (count == Count() && !isAnyHeld) {
        mayHaveNews_ = false;
        ForgetSummaries();  // they are older than this last look
    }
    return vertices_;
}

// Whoever holds an object may have moved it.
const WKSEnvelope& PointStore::Extent() {
    // Vertices may forget the summaries on its way, which does no harm, as the new extent is
    // assigned after it returns. While news is possible, the extent is worked out anew at each
    // call.
    if (!extent_ || MayHaveNews()) extent_ = EnvelopeOf(Vertices().positions);
    return *extent_;
}

const AttributeSummary& PointStore::Summary() {
    if (!summary_ || MayHaveNews()) summary_ = Summarize(Vertices());
    return *summary_;
}

void PointStore::ForgetSummaries() {
    extent_.reset();
    summary_.reset();
}

void PointStore::QueryEnvelope(IEnvelope& envelope) {
    EnvelopeAttributeBlock ranges;
    // Copied and not referred to, since the call of Extent below can look at the points again and
    // drop the summary.
    if (awareness_) ranges = Summary().ranges;
    // Presence follows awareness and not the values found, and must be set after the copy, which
    // would overwrite it.
    ranges.low.presence = static_cast<uint8_t>(awareness_);
    FillEnvelope(envelope, Extent(), ranges, reference_.Get());
}

// Objects

static void AssignPoint(IPoint& target, IPoint& source) {
    Check(RequiredInterface<IClone>(&target)->Assign(RequiredInterface<IClone>(&source).Get()));
}

void PointStore::QueryPoint(size_t i, IPoint* point) {
    if (!point) throw FailedCall{E_POINTER};
    // Comes before ObjectAt, because the look may put a successor in place of the stored object.
    Vertices(i, 1);
    if (IPoint* const stored = ObjectAt(i)) return AssignPoint(*point, *stored);
    Point* const own = Own<Point>(point);  // walks over many points then make no object for each
    if (own) own->Become(vertices_.positions[i], vertices_.AttributesAt(i, awareness_), reference_.Get());
    else AssignPoint(*point, *CopyOf(i));
}

ComPtr<Point> PointStore::CopyOf(size_t i) {
    const VertexArrays& vertices = Vertices(i, 1);
    return Create<Point>(vertices.positions[i], vertices.AttributesAt(i, awareness_), reference_.Get());
}

ComPtr<IPoint> PointStore::PointAt(size_t i) {
    Vertices(i, 1);
    // A second request for the same entry gives the same object, so callers share one point and
    // see each other's changes.
    if (IPoint* const point = ObjectToChange(i)) return point;
    ComPtr<IPoint> point = CopyOf(i);
    // The first object of a list brings the object entries up to its full length; the others stay
    // without an object.
    objects_.resize(Count());
    objects_[i] = Held(point, reference_.Get());
    // From here on the caller can move the point without telling the store, so reads must look at
    // it again.
    mayHaveNews_ = true;
    return point;
}

// To be changed by the store, or by whoever gets it.
IPoint* PointStore::ObjectToChange(size_t i) {
    IPoint* const point = ObjectAt(i);
    if (!point) return nullptr;
    // Vertices skips entries that are let go, so without this a change to the object would not
    // reach the arrays.
    objects_[i].isLetGo = false;
    mayHaveNews_ = true;
    return point;
}

void PointStore::PutReference(Point& point) const {
    point.LeaveOthersFor(reference_.Get());
    Check(point.PutSpatialReference(reference_.Get()));
}

void PointStore::Adopt(Point& point) const {
    Check(point.PutAttributeAwareness(awareness_));
    PutReference(point);
}

// An object has its own mask, which may differ from that of the list.
uint32_t PointStore::AwarenessAt(size_t i) const { return ObjectAt(i) ? AttributeAwareness(ObjectAt(i)) : awareness_; }

// The objects first: when one of them fails, the same call can be made again.
void PointStore::PutAwareness(uint32_t mask) {
    for (const Held& held : objects_) {
        if (held) Check(Behind(held.object).PutAttributeAwareness(mask));
    }
    // Only the mask changes for entries without an object: their numbers stay in the arrays and
    // show again when awareness returns.
    awareness_ = mask;
}

template <class Change>
void PointStore::ForEachAlone(Change&& change) {
    const auto changeOne = [&](Held& held) {
        if (held) change(Behind(held.object));
    };
    // Entries without an object are passed over and get a null stay, while the others join the
    // holders under the present reference.
    ZEPH::ForEachAlone(std::span(objects_), changeOne, [this](const Held& held) {
        return held ? Behind(held.object).Holders().Join(reference_.Get()) : nullptr;
    });
}

void PointStore::Leave() {
    ForEachAlone([](Point& point) { point.Leave(); });
}

void PointStore::LeaveFor(ISpatialReference* target) {
    ForEachAlone([=](Point& point) { point.LeaveOthersFor(target); });
}

void PointStore::ShareReference() {
    ForEachAlone([this](Point& point) { PutReference(point); });
}

// Points that are as they should be stay untouched: their owners would hear of a change.
void PointStore::Publish() {
    ForgetSummaries();
    // All of them first: when one fails, those after it are not as the arrays say.
    for (size_t i = 0; i < objects_.size(); ++i) ObjectToChange(i);
    for (size_t i = 0; i < objects_.size(); ++i) {
        IPoint* const point = ObjectAt(i);
        if (!point) continue;
        const WKSPoint position = vertices_.Position(i), before = PositionOf(point);
        // NaN coordinates differ even from themselves, so two empty positions need this test to
        // count as unchanged.
        if (position != before && !(IsEmpty(position) && IsEmpty(before)))
            Check(point->PutCoords(position.x, position.y));
        const VertexAttributeRecord values = vertices_.AttributesAt(i), known = AttributesOf(point);
        for (const VertexAttributeType type : kVertexAttributes) {
            const double value = ValueOf(values, type);
            const bool differs = CompareAttributeValues(value, ValueOf(known, type), 0) != 0;
            if (differs) Check(point->PutVertexAttribute(type, value));
        }
    }
}

// Changes of the list

static void CheckCount(size_t count) {
    // INT32_MAX points still pass, as indexes are int32_t; one more is refused.
    if (count > static_cast<size_t>(INT32_MAX)) throw FailedCall{E_OUTOFMEMORY};  // callers could not count them
}

void PointStore::Replace(size_t first, size_t removed, VertexArrays inserted) {
    // The range must lie within the list, or the subtraction would wrap. Of 10 points, 3 removed
    // and 5 inserted make 12.
    const size_t count = Count() - removed + inserted.Count();
    CheckCount(count);
    // No object would survive or none exists, so the arrays alone carry the list.
    if (objects_.empty() || removed == Count()) {
        vertices_.Replace(first, removed, std::move(inserted));
        Release(objects_);
    } else {
        // Room and blank entries are made before the arrays change, so a lack of memory here does
        // not leave the two out of step.
        MakeRoom(objects_, count);
        std::vector<Held> none(inserted.Count());
        vertices_.Replace(first, removed, std::move(inserted));
        Splice(objects_, first, removed, std::move(none));
    }
    ForgetSummaries();
}

// Of those that are elsewhere, or no points of the library. What has no place here stays out.
static void ProjectCopies(std::vector<ComPtr<IPoint>>& points, ISpatialReference* reference) {
    std::erase_if(points, [&](ComPtr<IPoint>& point) {
        Point* const own = Own<Point>(point);
        // A point of the library that need not be copied goes in as the very object the caller
        // holds, so later changes to it show in the list.
        if (own && !ComesAsCopy(*point, reference)) {
            point = own->This();
            return false;
        }
        const auto copy = Create<Point>();
        Check(copy->Assign(RequiredInterface<IClone>(point).Get()));
        point = copy;
        // Empty points stay in the list, and without a reference there is nothing to project to.
        if (!reference || IsEmpty(copy->Position())) return false;
        Check(copy->Project(reference));
        // The copy had a position before, so being empty now means that the target cannot hold it.
        // The entry is erased, and fewer points may go in than were given.
        return IsEmpty(copy->Position());
    });
}

void PointStore::Replace(size_t first, size_t removed, std::vector<ComPtr<IPoint>> inserted) {
    // Must come first, as the points below are projected to whatever reference_ is by then.
    const AdoptedReference adopted(reference_, removed == Count(), inserted);
    ProjectCopies(inserted, reference_.Get());
    // Nothing is left to insert, but the removal must still be done; the overload for arrays does
    // it.
    if (inserted.empty()) return Replace(first, removed, VertexArrays());
    const size_t count = Count() - removed + inserted.size();
    // Checked before Adopt, so a list that is too long fails before the callers' points take on
    // its awareness and reference.
    CheckCount(count);
    std::vector<WKSPoint> positions;
    std::vector<Held> objects;
    objects.reserve(inserted.size());
    for (ComPtr<IPoint>& point : inserted) {
        Adopt(Behind(point));
        positions.push_back(PositionOf(point.Get()));
        objects.emplace_back(std::move(point), reference_.Get());
    }
    mayHaveNews_ = true;
    // The object list may still be empty. It must match the old length before the splice, and so
    // before the arrays grow.
    objects_.resize(Count());
    MakeRoom(objects_, count);
    // Only positions go in here. The attributes follow when Vertices next reads the new objects,
    // which the flag set above ensures.
    vertices_.Replace(first, removed, VertexArrays(std::move(positions)));
    Splice(objects_, first, removed, std::move(objects));
    ForgetSummaries();
}

void PointStore::Update(size_t i, IPoint& source) {
    ForgetSummaries();
    Vertices(i, 1);
    IPoint* const point = ObjectToChange(i);
    // The source is the stored object itself, so there is nothing to copy; ObjectToChange has
    // already marked it to be read again.
    if (point == &source) return;
    const VertexRecord vertex = VertexOf(source, reference_.Get());
    const WKSPoint position{vertex.x, vertex.y};
    const VertexAttributeRecord values{.z = vertex.z, .m = vertex.m, .id = vertex.id};
    if (point) {
        // The values go through a temporary point in the reference of the list, so the stored
        // object remains the one its holders know.
        AssignPoint(*point, *Create<Point>(position, values, reference_.Get()));
        // Assigning can bring along another awareness, so that of the list is put back.
        Adopt(static_cast<Point&>(*point));
    } else {
        // An empty point keeps no attributes.
        vertices_.PutAttributes(i, IsEmpty(position) ? VertexAttributeRecord{} : values);
        vertices_.positions[i] = position;
    }
}

void PointStore::PutX(size_t i, double x) {
    Vertices(i, 1);
    // When there is an object, the array entry stays old for now: ObjectToChange has flagged news,
    // and the next look copies the x over.
    if (IPoint* const point = ObjectToChange(i)) Check(point->PutX(x));
    else vertices_.positions[i].x = x;
    ForgetSummaries();
}

void PointStore::PutY(size_t i, double y) {
    Vertices(i, 1);
    if (IPoint* const point = ObjectToChange(i)) Check(point->PutY(y));
    else vertices_.positions[i].y = y;
    ForgetSummaries();
}

void PointStore::PutAttribute(size_t i, VertexAttributeType type, double value) {
    Vertices(i, 1);
    if (IPoint* const point = ObjectToChange(i)) Check(point->PutVertexAttribute(type, value));
    else vertices_.PutAttribute(i, type, value);
    ForgetSummaries();
}

// The indexes give both the choice and the new order: 4, 0 leaves two points, the former fifth
// first. They must be within the list.
void PointStore::Keep(std::span<const int32_t> indexes) {
    // The look comes before the objects are copied, since it may replace some by successors. Both
    // new lists are built aside and moved in at the end, so a failure while building leaves the
    // old ones in place.
    VertexArrays vertices = Vertices().Pick(indexes);
    std::vector<Held> objects;
    if (!objects_.empty()) {
        objects.reserve(indexes.size());
        for (const int32_t i : indexes) objects.push_back(objects_[static_cast<size_t>(i)]);
    }
    vertices_ = std::move(vertices);
    objects_ = std::move(objects);
    ForgetSummaries();
}

void PointStore::RemoveEmpty() noexcept {
    const auto& positions = vertices_.positions;
    const auto closeGaps = [&](auto& column) {
        size_t kept = 0;
        // Works in place, without new memory. For A, empty, B the A stays, B swaps into slot 1,
        // and the column is cut to 2. A column that is not in use has size 0 and stays so.
        for (size_t i = 0; i < column.size(); ++i) {
            if (!IsEmpty(positions[i])) std::swap(column[kept++], column[i]);
        }
        column.resize(kept);
    };
    closeGaps(objects_);
    closeGaps(vertices_.zs);
    closeGaps(vertices_.ms);
    closeGaps(vertices_.ids);
    // Its own pass can read and move the same column, because a swap reaches no index beyond the
    // current one.
    closeGaps(vertices_.positions);  // last: the others go by them
    ForgetSummaries();
}

}  // namespace ZEPH
