#include "geometry/polycurves/PartStore.h"

#include "geometry/base/AttributeSummaries.h"
#include "geometry/base/Splice.h"
#include "geometry/paths/PathBase.h"
#include "math/base/Numbers.h"
#include "math/attributes/MeasureIndex.h"
#include "math/polycurves/DistanceIndex.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

PartStore::PartStore(const ComPtr<ISpatialReference2>& reference, bool areas) : reference_(reference), areas_(areas) {
    Show();
}
PartStore::~PartStore() = default;

// Arrays and view

void PartStore::Show() {
    if (!isBorrowed_) {
        data_.areas = areas_;
        view_ = data_.View();
    }
    view_.areas = areas_;
    if (!(awareness_ & kVertexZ)) view_.zs = {};
    if (!(awareness_ & kVertexM)) view_.ms = {};
    if (!(awareness_ & kVertexID)) view_.ids = {};
}

template <class T>
static bool SameBits(const std::vector<T>& a, const std::vector<T>& b) {
    return a.size() == b.size() && (a.empty() || std::memcmp(a.data(), b.data(), a.size() * sizeof(T)) == 0);
}

static bool SameBits(const PolycurveData& a, const PolycurveData& b) {
    return SameBits(a.points, b.points) && SameBits(a.partStarts, b.partStarts) && SameBits(a.curves, b.curves) &&
           SameBits(a.zs, b.zs) && SameBits(a.ms, b.ms) && SameBits(a.ids, b.ids);
}

std::vector<uint64_t> PartStore::Revisions() const {
    std::vector<uint64_t> revisions(objects_.size());
    for (size_t i = 0; i < objects_.size(); ++i) revisions[i] = objects_[i]->Revision();
    return revisions;
}

void PartStore::ReadObjects() {
    if (!HasObjects()) return;
    std::vector<uint64_t> revisions = Revisions();
    if (revisions == revisions_) return;
    PolycurveData read{.attributes = awareness_, .areas = areas_};
    read.points.reserve(PointCount());
    for (const auto& part : objects_) {
        const PolycurveView view = part->Store().ViewOfAll();
        if (view.PartCount() > 0) read.Append(view);
        else read.StartPart();
    }
    const bool hasView = !revisions_.empty();
    revisions_ = std::move(revisions);
    // A path whose segments are in a caller's hands never knows whether it has changed. When it has not, the arrays stay
    // where they are: somebody may be looking at them.
    if (hasView && read.attributes == data_.attributes && SameBits(read, data_)) return;
    if (hasView) Changed(PolycurveChange::Anything);
    data_ = std::move(read);
    Show();
}

const PolycurveView& PartStore::View() {
    ReadObjects();
    return view_;
}

PolycurveView PartStore::ViewOfAll() {
    ReadObjects();
    return isBorrowed_ ? view_ : data_.View();
}

void PartStore::Changed(PolycurveChange change) {
    changed = true;
    measures_.reset();
    if (change != PolycurveChange::Attributes) {
        extent_.reset();
        index_.Reset();
        area_.reset();
        rings_.reset();
    }
    if (change == PolycurveChange::Shape || change == PolycurveChange::Anything) {
        length_ = kNoValue;
        distances_.reset();
    }
    if (change == PolycurveChange::Attributes || change == PolycurveChange::Anything) summary_.reset();
    if (change == PolycurveChange::Anything) knownSimple = ringsGrouped = false;
}

void PartStore::PartsEdited(PolycurveChange change) {
    revisions_.clear();
    Changed(change);
}

void PartStore::Assign(PolycurveData data) {
    if (data.points.capacity() > data.points.size() + data.points.size() / 8) data.ShrinkToFit();
    objects_.clear();
    revisions_.clear();
    awareness_ = data.attributes;
    data_ = std::move(data);
    isBorrowed_ = false;
    Changed(PolycurveChange::Anything);
    Show();
}

void PartStore::Borrow(const PolycurveView& view) {
    PolycurveData copied;
    copied.partStarts.assign(view.partStarts.begin(), view.partStarts.end());
    copied.curves.assign(view.curves.begin(), view.curves.end());
    Assign(std::move(copied));
    isBorrowed_ = true;
    awareness_ = view.Attributes();
    view_ = view;
    view_.partStarts = data_.partStarts;
    view_.curves = data_.curves;
    Show();
}

void PartStore::TakeFrom(PartStore& other) {
    PolycurveData data{.attributes = other.awareness_, .areas = areas_};
    data.Append(other.ViewOfAll());
    const PartStore& known = other;
    const auto extent = known.extent_;
    auto summary = known.summary_ ? std::make_unique<const AttributeSummary>(*known.summary_) : nullptr;
    Assign(std::move(data));
    awareness_ = known.awareness_;
    Show();
    extent_ = extent;
    summary_ = std::move(summary);
    knownSimple = known.knownSimple;
    ringsGrouped = known.ringsGrouped;
}

void PartStore::Clear() {
    Assign({.attributes = awareness_});
    knownSimple = true;
}

PolycurveData PartStore::TakeData() {
    ReadObjects();
    if (isBorrowed_) {
        data_ = CopyOf(view_);
        isBorrowed_ = false;
        Show();
    }
    // Objects keep what they hold, should the change fail.
    return HasObjects() ? data_ : std::move(data_);
}

void PartStore::PutBack(PolycurveData data) noexcept {
    data_ = std::move(data);
    revisions_.clear();
    Show();
}

void PartStore::PutData(PolycurveData changed, PolycurveChange change) {
    changed.PutAttributes(changed.attributes | awareness_);
    if (HasObjects() && changed.partStarts.size() == objects_.size()) {
        const PolycurveView view = changed.View();
        std::vector<PolycurveData> parts(objects_.size());
        for (size_t i = 0; i < parts.size(); ++i) parts[i] = CopyOf(view.PartView(i));
        for (size_t i = 0; i < parts.size(); ++i) objects_[i]->PutData(std::move(parts[i]));
        revisions_ = Revisions();
    } else {
        objects_.clear();
        revisions_.clear();
    }
    data_ = std::move(changed);
    isBorrowed_ = false;
    Changed(change);
    Show();
}

// Attributes and reference

void PartStore::PutAwareness(uint32_t mask) {
    if (mask == awareness_) return;
    if (HasObjects()) {
        for (const auto& part : objects_) Check(part->PutAttributeAwareness(mask));
        revisions_.clear();
    } else if (mask & ~data_.attributes || isBorrowed_) {
        PolycurveData data = TakeData();
        data.PutAttributes(data.attributes | mask);
        data_ = std::move(data);
    }
    awareness_ = mask;
    summary_.reset();
    Show();
}

void PartStore::DropAttributes() {
    if (HasObjects()) {
        for (const auto& part : objects_) Check(part->DropAttributeBlock());
        revisions_.clear();
    } else {
        PolycurveData data = TakeData();
        data.PutAttributes(0);
        data_ = std::move(data);
    }
    awareness_ = 0;
    summary_.reset();
    Show();
}

void PartStore::ShareReference() {
    for (const auto& part : objects_) Check(part->PutSpatialReference(reference_.Get()));
}

// Counts and points

size_t PartStore::PartCount() const { return HasObjects() ? objects_.size() : view_.PartCount(); }

const PartStore::Starts& PartStore::StartsOfObjects() const {
    if (starts_ && starts_->recounts == SegmentStore::Recounts()) return *starts_;
    Starts starts{{0}, {0}, SegmentStore::Recounts()};
    starts.vertices.reserve(objects_.size() + 1);
    starts.segments.reserve(objects_.size() + 1);
    for (const auto& part : objects_) {
        const size_t count = part->Store().CountToRemember();
        starts.vertices.push_back(starts.vertices.back() + count);
        starts.segments.push_back(starts.segments.back() + (count > 0 ? count - 1 : 0));
    }
    starts_ = std::make_unique<const Starts>(std::move(starts));
    return *starts_;
}

size_t PartStore::PointCount() const {
    if (!HasObjects()) return view_.points.size();
    return objects_.size() == 1 ? objects_[0]->Store().PointCount() : StartsOfObjects().vertices.back();
}

size_t PartStore::SegmentCount() const {
    if (!HasObjects()) return view_.SegmentCount();
    return objects_.size() == 1 ? objects_[0]->Store().SegmentCount() : StartsOfObjects().segments.back();
}

size_t PartStore::SegmentCountOfPart(size_t part) const {
    return HasObjects() ? objects_[part]->Store().SegmentCount() : view_.SegmentCountOfPart(part);
}

SegmentValue PartStore::SegmentAt(size_t part, size_t segment) const {
    if (HasObjects()) return objects_[part]->ValueOfSegment(0, static_cast<int32_t>(segment));
    const PolySegment found = ZEPH::SegmentAt(view_, part, segment);
    return {CoreOf(found, CurrentTolerances()), AttributesOf(view_, found)};
}

// Parts that have none share their start with the next one, to which the element belongs.
static PartStore::Position PositionAmong(const std::vector<size_t>& starts, size_t element) {
    const size_t part = static_cast<size_t>(std::ranges::upper_bound(starts, element) - starts.begin()) - 1;
    return {part, element - starts[part]};
}

PartStore::Position PartStore::LocateVertex(size_t vertex) const {
    if (objects_.size() == 1) return {0, vertex};
    if (HasObjects()) return PositionAmong(StartsOfObjects().vertices, vertex);
    const size_t part = view_.PartOfVertex(vertex);
    return {part, vertex - view_.PartStart(part)};
}

PartStore::Position PartStore::LocateSegment(size_t segment) const {
    if (objects_.size() == 1) return {0, segment};
    if (HasObjects()) return PositionAmong(StartsOfObjects().segments, segment);
    for (size_t part = 0;; ++part) {
        const size_t count = view_.SegmentCountOfPart(part);
        if (segment < count) return {part, segment};
        segment -= count;
    }
}

VertexRecord PartStore::VertexAt(size_t vertex) const {
    if (HasObjects()) {
        const Position position = LocateVertex(vertex);
        return objects_[position.part]->Store().VertexAt(position.index);
    }
    const VertexAttributeRecord values = view_.AttributesAt(vertex);
    return {view_.points[vertex].x, view_.points[vertex].y, values.z, values.m, values.id};
}

void PartStore::PutAttribute(size_t vertex, VertexAttributeType type, double value) {
    const Position position = LocateVertex(vertex);
    if (HasObjects()) {
        Check(objects_[position.part]->PutVertexAttributeAt(static_cast<int32_t>(position.index), type, value));
        return PartsEdited(PolycurveChange::Attributes);
    }
    EditData(PolycurveChange::Attributes, [&](PolycurveData& data) {
        const auto put = [&](size_t i) {
            if (type == kVertexZ) data.zs[i] = value;
            if (type == kVertexM) data.ms[i] = value;
            if (type == kVertexID) data.ids[i] = ToInt32(value);
        };
        put(vertex);
        const PolycurveView view = data.View();
        const size_t first = view.PartStart(position.part), last = view.PartEnd(position.part) - 1;
        if (!areas_ || !(view.points[first] == view.points[last])) return;
        if (vertex == first) put(last);
        else if (vertex == last) put(first);
    });
}

// Part objects

void PartStore::MakeObjects() {
    if (HasObjects()) return;
    if (isBorrowed_) PutBack(TakeData());  // a caller who changes a part must not read the lent arrays any more
    const PolycurveView view = ViewOfAll();
    std::vector<ComPtr<PathBase>> parts;
    parts.reserve(view.PartCount());
    for (size_t i = 0; i < view.PartCount(); ++i) {
        parts.push_back(NewPart(CopyOf(view.PartView(i)), reference_.Get(), awareness_));
    }
    objects_ = std::move(parts);
    starts_.reset();
    revisions_ = Revisions();
}

PathBase& PartStore::PartAt(size_t part) {
    MakeObjects();
    return *objects_[part];
}

PathBase& PartStore::LastPart() {
    MakeObjects();
    if (objects_.empty()) {
        objects_.push_back(NewPart({.attributes = awareness_, .areas = areas_}, reference_.Get(), awareness_));
        starts_.reset();
        revisions_.clear();
    }
    return *objects_.back();
}

PathBase& PartStore::OnlyPart() {
    if (PartCount() != 1) Clear();
    return LastPart();
}

void PartStore::ReplaceParts(size_t first, size_t removed, std::vector<ComPtr<PathBase>> inserted) {
    for (const auto& part : inserted) {
        Check(part->PutAttributeAwareness(awareness_));
        Check(part->PutSpatialReference(reference_.Get()));
    }
    MakeObjects();
    MakeRoom(objects_, objects_.size() - removed + inserted.size());
    Splice(objects_, first, removed, std::move(inserted));
    starts_.reset();
    PartsEdited(PolycurveChange::Anything);
    if (objects_.empty()) Clear();
}

void PartStore::PutPartsInOrder(std::span<const uint32_t> order) {
    const PolycurveView view = ViewOfAll();
    PolycurveData data{.attributes = awareness_, .areas = areas_};
    data.points.reserve(view.points.size());
    for (const uint32_t part : order) data.AppendParts(view, part, part + 1);
    if (HasObjects()) {
        std::vector<ComPtr<PathBase>> objects;
        for (const uint32_t part : order) objects.push_back(objects_[part]);
        objects_ = std::move(objects);
        starts_.reset();
        revisions_ = Revisions();
    }
    data_ = std::move(data);
    isBorrowed_ = false;
    rings_.reset();
    Show();
}

// What is known of the parts

const WKSEnvelope& PartStore::Extent() {
    const PolycurveView& view = View();
    if (!extent_) extent_ = EnvelopeOf(view, CurrentTolerances());
    return *extent_;
}

const AttributeSummary& PartStore::Summary() {
    const PolycurveView& view = View();
    if (!summary_) summary_ = std::make_unique<const AttributeSummary>(Summarize(view));
    return *summary_;
}

const MeasureIndex& PartStore::Measures() {
    const PolycurveView& view = View();
    if (!measures_) measures_ = std::make_unique<const MeasureIndex>(view.ms);
    return *measures_;
}

void PartStore::PutRanges(const EnvelopeAttributeBlock& ranges) {
    AttributeSummary summary = Summarize(view_);
    summary.ranges = ranges;
    summary_ = std::make_unique<const AttributeSummary>(summary);
}

double PartStore::LengthInPlane() {
    const PolycurveView& view = View();
    if (!HasValue(length_)) length_ = Length(view, CurrentTolerances());
    return length_;
}

const DistanceIndex* PartStore::Distances() {
    const PolycurveView& view = View();
    if (view.points.size() < 100) return nullptr;
    if (!distances_) distances_ = std::make_unique<const DistanceIndex>(view, CurrentTolerances());
    return distances_.get();
}

PositionOnSegment PartStore::PositionAt(double distance, const Tolerances& tolerances) {
    const DistanceIndex* distances = Distances();
    return distances ? distances->PositionAt(view_, distance, tolerances)
                     : *PositionAtDistance(view_, distance, Measure::Plane, tolerances);
}

const AreaAndCentroid& PartStore::MeasuredArea() {
    const PolycurveView& view = View();
    if (!area_) area_ = MeasureArea(view, CurrentTolerances());
    return *area_;
}

const RingGroups& PartStore::Rings() {
    const PolycurveView& view = View();
    if (!rings_) rings_ = std::make_unique<const RingGroups>(GroupRings(view, CurrentTolerances()));
    return *rings_;
}

uint64_t PartStore::MemoryInUse() const {
    uint64_t bytes = data_.BytesInUse() + objects_.capacity() * sizeof objects_[0];
    for (const auto& part : objects_) bytes += part->Store().MemoryInUse();
    return bytes;
}

}  // namespace ZEPH
