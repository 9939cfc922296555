#include "geometry/paths/SegmentStore.h"

#include <algorithm>

#include "geometry/base/Splice.h"
#include "geometry/curves/BezierCurve.h"
#include "geometry/points/Point.h"
#include "geometry/segments/AnySegment.h"
#include "geometry/segments/SegmentAttributes.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/GeometryInternals.h"

namespace ZEPH {

// Segment objects

static VertexRecord VertexOf(const WKSPoint& position, const VertexAttributeRecord& values) {
    return {position.x, position.y, values.z, values.m, values.id};
}

static WKSPoint PositionOf(const VertexRecord& vertex) { return {vertex.x, vertex.y}; }

static VertexRecord EndOf(ISegment& segment, bool atTo) {
    WKSPoint position;
    VertexAttributeRecord values;
    Check(atTo ? segment.QueryToWKSPoint(&position) : segment.QueryFromWKSPoint(&position));
    Check(
        segment.QueryVertexAttributes(VARIANT_TRUE, VARIANT_FALSE, atTo ? nullptr : &values, atTo ? &values : nullptr));
    return VertexOf(position, values);
}

VertexArrays SegmentStore::EndsOf(ISegment& segment) {
    return VertexArrays(std::vector<VertexRecord>{ZEPH::EndOf(segment, false), ZEPH::EndOf(segment, true)});
}

void SegmentStore::PutAttributesOf(ISegment& segment, const VertexArrays& ends) {
    const VertexAttributeRecord from = ends.AttributesAt(0), to = ends.AttributesAt(1);
    Check(segment.PutVertexAttributes(VARIANT_TRUE, VARIANT_FALSE, &from, &to));
}

static AnySegment ShapeOf(ISegment& segment) {
    const auto shape = ReadSegment(&segment);
    if (!shape) throw FailedCall{GEOMETRY_E_WRONG_KIND};
    return *shape;
}

void SegmentStore::Adopt(ISegment& segment) const {
    Check(segment.PutAttributeAware(kAllVertexAttributes & ~awareness_, VARIANT_FALSE));
    if (awareness_) Check(segment.PutAttributeAware(awareness_, VARIANT_TRUE));
    Check(segment.PutSpatialReference(reference_.Get()));
}

ComPtr<ISegment> SegmentStore::SegmentAt(size_t segment) {
    if (ISegment* const object = ObjectAt(segment)) return object;
    ComPtr<ISegment> made = CopyOf(segment);
    objects_.resize(SegmentCount());
    return objects_[segment] = std::move(made);
}

ComPtr<ISegment> SegmentStore::Readable(size_t segment) const {
    ISegment* const object = ObjectAt(segment);
    return object ? ComPtr<ISegment>(object) : CopyOf(segment);
}

ComPtr<ISegment> SegmentStore::CopyOf(size_t segment) const {
    if (ISegment* const object = ObjectAt(segment)) {
        ComPtr<IClone> copy;
        Check(RequiredInterface<IClone>(object)->Clone(copy.Receive()));
        return RequiredInterface<ISegment>(copy);
    }
    return NewSegment(ShapeAt(segment), reference_.Get(), AttributesOfSegment(segment));
}

// Single vertices and segments

const CurveRecord* SegmentStore::CurveAt(size_t segment) const {
    if (curves_.empty()) return nullptr;
    const auto found = std::ranges::lower_bound(curves_, static_cast<int32_t>(segment), {}, &CurveRecord::start);
    return found != curves_.end() && found->start == static_cast<int32_t>(segment) ? &*found : nullptr;
}

AnySegment SegmentStore::ShapeAt(size_t segment) const {
    if (ISegment* const object = ObjectAt(segment)) return ShapeOf(*object);
    const WKSPoint &from = vertices_.positions[segment], &to = vertices_.positions[segment + 1];
    const CurveRecord* const curve = CurveAt(segment);
    if (!curve) return LineCore{from, to};
    const ToleranceScope tolerances(reference_.Get(), Distance(from, to));
    return CoreOf({.from = from, .to = to, .curve = curve}, tolerances);
}

SegmentAttributeBlock SegmentStore::AttributesOfSegment(size_t segment) const {
    SegmentAttributeBlock block;
    if (ISegment* const object = ObjectAt(segment)) {
        Check(object->QueryVertexAttributes(VARIANT_TRUE, VARIANT_TRUE, &block.from, &block.to));
        return block;
    }
    return {vertices_.AttributesAt(segment, awareness_), vertices_.AttributesAt(segment + 1, awareness_)};
}

VertexRecord SegmentStore::VertexAt(size_t i) const {
    ISegment* const before = i > 0 ? ObjectAt(i - 1) : nullptr;
    ISegment* const after = i < SegmentCount() ? ObjectAt(i) : nullptr;
    if (!before && !after) return VertexOf(vertices_.positions[i], vertices_.AttributesAt(i));
    if (!after) return ZEPH::EndOf(*before, true);
    const VertexRecord start = ZEPH::EndOf(*after, false);
    if (!before || PositionOf(start) != vertices_.positions[i]) return start;
    // This one has not moved, but the other may have.
    const VertexRecord end = ZEPH::EndOf(*before, true);
    return PositionOf(end) == PositionOf(start) ? start : end;
}

VertexRecord SegmentStore::StartOf(size_t segment) const {
    if (ISegment* const object = ObjectAt(segment)) return ZEPH::EndOf(*object, false);
    return VertexOf(vertices_.positions[segment], vertices_.AttributesAt(segment));
}

VertexRecord SegmentStore::EndOf(size_t segment) const {
    if (ISegment* const object = ObjectAt(segment)) return ZEPH::EndOf(*object, true);
    return VertexOf(vertices_.positions[segment + 1], vertices_.AttributesAt(segment + 1));
}

bool SegmentStore::HasCurves() const {
    const auto isCurve = [](const ComPtr<ISegment>& object) {
        return object && GeometryTypeOf(*object) != GeometryTypeCode::Line;
    };
    const auto counts = [this](const CurveRecord& curve) { return !ObjectAt(static_cast<size_t>(curve.start)); };
    return std::ranges::any_of(curves_, counts) || std::ranges::any_of(objects_, isCurve);
}

// Views

// A curve whose neighbour has been moved goes to the new vertex.
AnySegment SegmentStore::ShapeBetween(size_t segment, const WKSPoint& from, const WKSPoint& to) const {
    const AnySegment shape = ShapeAt(segment);
    const auto isThere = [&](const auto& core) { return core.from == from && core.to == to; };
    if (std::visit(isThere, shape)) return shape;
    const auto moved = CopyOf(segment);
    Check(moved->PutFromPoint(Create<Point>(from).Get()));
    Check(moved->PutToPoint(Create<Point>(to).Get()));
    return ShapeOf(*moved);
}

void SegmentStore::ReadObjects() {
    std::vector<VertexRecord> vertices(PointCount());
    for (size_t i = 0; i < vertices.size(); ++i) vertices[i] = VertexAt(i);
    readVertices_ = VertexArrays(vertices);
    readCurves_.clear();
    for (size_t i = 0; i < objects_.size(); ++i) {
        if (!objects_[i]) {
            if (const CurveRecord* const curve = CurveAt(i)) readCurves_.push_back(*curve);
        } else if (GeometryTypeOf(*objects_[i]) != GeometryTypeCode::Line) {
            const auto append = [&](const auto& core) { readCurves_.push_back(RecordOf(core, i)); };
            std::visit(append, ShapeBetween(i, PositionOf(vertices[i]), PositionOf(vertices[i + 1])));
        }
    }
}

VertexArrays& SegmentStore::Current() {
    if (objects_.empty()) return vertices_;
    ReadObjects();
    return readVertices_;
}

PolycurveView SegmentStore::ViewOver(const VertexArrays& vertices) const {
    static constexpr int32_t kOnePart[] = {0};
    PolycurveView view{};
    if (vertices.Count() == 0) return view;
    view.points = vertices.positions;
    view.zs = vertices.zs;
    view.ms = vertices.ms;
    view.ids = vertices.ids;
    view.curves = objects_.empty() ? curves_ : readCurves_;
    view.partStarts = kOnePart;
    return view;
}

PolycurveView SegmentStore::View() {
    VertexArrays& vertices = Current();
    // What the path is aware of has an array, even when no vertex has a value.
    if (awareness_ & kVertexZ) vertices.zs.resize(vertices.Count(), kNoValue);
    if (awareness_ & kVertexM) vertices.ms.resize(vertices.Count(), kNoValue);
    if (awareness_ & kVertexID) vertices.ids.resize(vertices.Count(), 0);
    PolycurveView view = ViewOver(vertices);
    if (!(awareness_ & kVertexZ)) view.zs = {};
    if (!(awareness_ & kVertexM)) view.ms = {};
    if (!(awareness_ & kVertexID)) view.ids = {};
    return view;
}

// Changes of the list

void SegmentStore::Assign(VertexArrays vertices, std::vector<CurveRecord> curves) {
    if (vertices.Count() > static_cast<size_t>(INT32_MAX)) throw FailedCall{E_OUTOFMEMORY};  // nobody could count them
    CountChanges();
    vertices_ = std::move(vertices);
    curves_ = std::move(curves);
    Release(objects_);
    readVertices_ = {};
    Release(readCurves_);
}

void SegmentStore::Assign(PolycurveData data) {
    VertexArrays vertices(std::move(data.points));
    vertices.zs = std::move(data.zs);
    vertices.ms = std::move(data.ms);
    vertices.ids = std::move(data.ids);
    Assign(std::move(vertices), std::move(data.curves));
}

void SegmentStore::ShiftCurves(size_t first, size_t removed, size_t inserted) {
    const auto from = static_cast<int32_t>(first), end = static_cast<int32_t>(first + removed);
    std::erase_if(curves_, [&](const CurveRecord& curve) { return curve.start >= from && curve.start < end; });
    for (CurveRecord& curve : curves_) {
        if (curve.start >= end) curve.start += static_cast<int32_t>(inserted) - static_cast<int32_t>(removed);
    }
}

// Both segments end where the vertex lies now, and the arrays tell where that is.
void SegmentStore::Connect(size_t vertex) {
    const bool hasBefore = vertex > 0, hasAfter = vertex < SegmentCount();
    if (!(hasBefore && ObjectAt(vertex - 1)) && !(hasAfter && ObjectAt(vertex))) return;
    const VertexRecord now = VertexAt(vertex);
    const WKSPoint position = PositionOf(now);
    if (IsEmpty(position)) return;
    if (hasBefore && PositionOf(EndOf(vertex - 1)) != position) MoveEnd(vertex - 1, true, now);
    if (hasAfter && PositionOf(StartOf(vertex)) != position) MoveEnd(vertex, false, now);
    vertices_.PutAttributes(vertex, {.z = now.z, .m = now.m, .id = now.id});
    vertices_.positions[vertex] = position;
}

void SegmentStore::Reconnect() {
    for (size_t i = 0; !objects_.empty() && i < PointCount(); ++i) {
        if (!IsEmpty(vertices_.positions[i])) Connect(i);
    }
}

void SegmentStore::PutRecord(size_t segment, const AnySegment& shape) {
    ShiftCurves(segment, 1, 1);
    if (std::holds_alternative<LineCore>(shape)) return;
    const auto position = std::ranges::lower_bound(curves_, static_cast<int32_t>(segment), {}, &CurveRecord::start);
    curves_.insert(position, std::visit([&](const auto& core) { return RecordOf(core, segment); }, shape));
}

void SegmentStore::PutShape(size_t segment, const AnySegment& shape) {
    ISegment* const object = ObjectAt(segment);
    if (!object) return PutRecord(segment, shape);
    const auto* const bezier = std::get_if<BezierCore>(&shape);
    BezierCurve* const own = bezier ? Own<BezierCurve>(object) : nullptr;
    if (own) return own->PutCore(*bezier);  // to assign one would forget which tangents it keeps
    ComPtr<ISegment> made = NewSegment(shape, reference_.Get(), AttributesOfSegment(segment));
    if (GeometryTypeOf(*object) != GeometryTypeOf(*made)) objects_[segment] = std::move(made);
    else Check(RequiredInterface<IClone>(object)->Assign(RequiredInterface<IClone>(made).Get()));
}

void SegmentStore::MoveEnd(size_t segment, bool atTo, const VertexRecord& vertex) {
    ISegment* const object = ObjectAt(segment);
    if (!object && !CurveAt(segment)) return;  // a line in the arrays follows its vertex
    const VertexAttributeRecord values{
        .z = vertex.z, .m = vertex.m, .id = vertex.id, .presence = static_cast<uint8_t>(awareness_)};
    const auto point = Create<Point>(WKSPoint{vertex.x, vertex.y}, values, reference_.Get());
    const auto move = [&](ISegment& moved) {
        Check(atTo ? moved.PutToPoint(point.Get()) : moved.PutFromPoint(point.Get()));
    };
    if (object) {
        move(*object);
        Adopt(*object);
    } else {
        const auto copy = CopyOf(segment);
        move(*copy);
        PutRecord(segment, ShapeOf(*copy));
    }
}

void SegmentStore::PutVertex(size_t i, const VertexRecord& vertex) {
    if (i > 0) MoveEnd(i - 1, true, vertex);
    if (i < SegmentCount()) MoveEnd(i, false, vertex);
    vertices_.PutAttributes(i, {.z = vertex.z, .m = vertex.m, .id = vertex.id});
    vertices_.positions[i] = {vertex.x, vertex.y};
}

void SegmentStore::PutAttribute(size_t i, VertexAttributeType type, double value) {
    const auto put = [&](size_t segment, bool atTo) {
        ISegment* const object = ObjectAt(segment);
        if (!object) return;
        double from = 0, to = 0;
        Check(object->QueryAttributeValues(type, &from, &to));
        (atTo ? to : from) = value;
        Check(object->PutAttributeValues(type, from, to));
    };
    if (i > 0) put(i - 1, true);
    if (i < SegmentCount()) put(i, false);
    vertices_.PutAttribute(i, type, value);
}

void SegmentStore::ReplaceVertices(size_t first, size_t removed, VertexArrays inserted) {
    const size_t count = PointCount(), end = first + removed, added = inserted.Count();
    if (count - removed + added > static_cast<size_t>(INT32_MAX)) throw FailedCall{E_OUTOFMEMORY};
    if (removed == 0 && added == 0) return;
    if (removed == count) return Assign(std::move(inserted));
    if (first > 0) Connect(first - 1);
    if (end < count) Connect(end);
    CountChanges();

    // Of the segments that reach into the gap, one line is left, if it has two ends.
    if (removed > 0) {
        const size_t firstSegment = std::max<size_t>(first, 1) - 1, endSegment = std::min(end, count - 1),
                     bridges = first > 0 && end < count ? 1 : 0;
        ShiftCurves(firstSegment, endSegment - firstSegment, bridges);
        if (!objects_.empty()) {
            Splice(objects_, firstSegment, endSegment - firstSegment, std::vector<ComPtr<ISegment>>(bridges));
        }
        vertices_.Replace(first, removed, {});
    }
    if (added > 0) {
        const bool divides = first > 0 && first < PointCount();
        if (divides) MoveEnd(first - 1, true, inserted[0]);
        ShiftCurves(first, 0, added);
        // A path of a single vertex has had no segment yet.
        if (!objects_.empty())
            Splice(objects_, std::min(first, objects_.size()), 0, std::vector<ComPtr<ISegment>>(added));
        vertices_.Replace(first, 0, std::move(inserted));
    }
    if (SegmentCount() == 0) Release(objects_);
}

void SegmentStore::ReplaceSegments(size_t first, size_t removed, std::vector<ComPtr<ISegment>> inserted) {
    const size_t count = SegmentCount(), end = first + removed, added = inserted.size();
    if (count - removed + added >= static_cast<size_t>(INT32_MAX)) throw FailedCall{E_OUTOFMEMORY};
    for (const auto& segment : inserted) Adopt(*segment);
    if (removed == 0 && added == 0) return;
    if (removed == count && added == 0) return Clear();

    // The vertices from the start of the first new segment to the end of the last: one where nothing new comes.
    std::vector<VertexRecord> joints;
    joints.reserve(added + 1);
    for (size_t i = 0; i <= added; ++i) {
        const bool hasBefore = i > 0 || first > 0, hasAfter = i < added || end < count;
        const VertexRecord before = i > 0       ? ZEPH::EndOf(*inserted[i - 1], true)
                                    : hasBefore ? EndOf(first - 1)
                                                : VertexRecord();
        const VertexRecord after = i < added ? ZEPH::EndOf(*inserted[i], false) : hasAfter ? StartOf(end) : before;
        joints.push_back(hasAfter ? after : before);
        if (!hasBefore || !hasAfter || PositionOf(before) == PositionOf(after)) continue;
        // Neighbours that do not meet keep their own ends, as objects.
        joints.back() = {kNoValue, kNoValue, kNoValue, kNoValue, 0};
        if (i == 0) SegmentAt(first - 1);
        if (i == added) SegmentAt(end);
    }
    if (added > 0 || !objects_.empty()) {
        objects_.resize(count);
        MakeRoom(objects_, count - removed + added);
    }
    CountChanges();
    vertices_.Replace(first, count > 0 ? removed + 1 : 0, VertexArrays(joints));
    ShiftCurves(first, removed, added);
    if (!objects_.empty() || added > 0) Splice(objects_, first, removed, std::move(inserted));
}

void SegmentStore::Reverse() {
    std::vector<CurveRecord> reversed;
    for (size_t i = curves_.size(); i-- > 0;) {
        const auto segment = static_cast<size_t>(curves_[i].start);
        if (ObjectAt(segment)) continue;
        const auto turn = [&](auto core) {
            core.Reverse();
            reversed.push_back(RecordOf(core, SegmentCount() - 1 - segment));
        };
        std::visit(turn, ShapeAt(segment));
    }
    for (const auto& object : objects_) {
        if (object) Check(object->ReverseOrientation());
    }
    std::ranges::reverse(objects_);
    std::ranges::reverse(vertices_.positions);
    std::ranges::reverse(vertices_.zs);
    std::ranges::reverse(vertices_.ms);
    std::ranges::reverse(vertices_.ids);
    curves_ = std::move(reversed);
}

void SegmentStore::Move(double dx, double dy) {
    for (CurveRecord& curve : curves_) {
        const auto segment = static_cast<size_t>(curve.start);
        if (ObjectAt(segment)) continue;
        const auto move = [&](auto core) {
            core.Move(dx, dy);
            curve = RecordOf(core, segment);
        };
        std::visit(move, ShapeAt(segment));
    }
    for (const auto& object : objects_) {
        if (object) Check(RequiredInterface<ITransform2D>(object)->Move(dx, dy));
    }
    for (WKSPoint& position : vertices_.positions) position = position + WKSPoint{dx, dy};
}

void SegmentStore::TakeOver(const std::vector<ComPtr<ISegment>>& changed) {
    std::vector<VertexRecord> vertices(PointCount());
    std::vector<CurveRecord> curves;
    for (size_t i = 0; i < changed.size(); ++i) {
        vertices[i] = ZEPH::EndOf(*changed[i], false);
        vertices[i + 1] = ZEPH::EndOf(*changed[i], true);
        const auto append = [&]<class Core>(const Core& core) {
            if (Core::kType != GeometryTypeCode::Line) curves.push_back(RecordOf(core, i));
        };
        std::visit(append, ShapeOf(*changed[i]));
    }
    for (size_t i = 0; i < objects_.size(); ++i) {
        if (!objects_[i]) continue;
        Check(RequiredInterface<IClone>(objects_[i])->Assign(RequiredInterface<IClone>(changed[i]).Get()));
        Adopt(*objects_[i]);
    }
    const std::vector<WKSPoint> before = std::exchange(vertices_, VertexArrays(vertices)).positions;
    for (size_t i = 0; i < before.size(); ++i) {
        if (IsEmpty(before[i]) && !objects_.empty()) vertices_.positions[i] = kEmptyPoint;  // still apart
    }
    curves_ = std::move(curves);
}

void SegmentStore::PutAwareness(uint32_t mask) {
    awareness_ = mask;
    ShareReference();
}

void SegmentStore::ShareReference() {
    for (const auto& object : objects_) {
        if (object) Adopt(*object);
    }
}

uint64_t SegmentStore::MemoryInUse() const {
    const auto bytes = [](const auto& column) { return column.capacity() * sizeof column[0]; };
    uint64_t total = 0;
    for (const VertexArrays* vertices : {&vertices_, &readVertices_}) {
        total += bytes(vertices->positions) + bytes(vertices->zs) + bytes(vertices->ms) + bytes(vertices->ids);
    }
    total += bytes(curves_) + bytes(readCurves_) + bytes(objects_);
    for (const auto& object : objects_) {
        uint64_t own = 0;
        if (const auto estimator = Query<IGeometryMemoryEstimatorImpl>(object)) {
            Check(estimator->EstimateMemory(VARIANT_TRUE, 0, &own));
        }
        total += own;
    }
    return total;
}

}  // namespace ZEPH
