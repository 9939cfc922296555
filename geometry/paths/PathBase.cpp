#include "geometry/paths/PathBase.h"

#include "geometry/base/AttributeSummaries.h"
#include "geometry/paths/Path.h"
#include "geometry/paths/Ring.h"
#include "geometry/points/Point.h"
#include "geometry/segments/AnySegment.h"
#include "geometry/segments/SegmentAttributes.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/PolycurveRelations.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"

namespace ZEPH {

PathBase* OwnPath(IUnknown* object) {
    if (Path* const path = Own<Path>(object)) return path;
    return Own<Ring>(object);
}

ComPtr<PathBase> NewPart(PolycurveData data, ISpatialReference* reference, uint32_t awareness) {
    ComPtr<PathBase> made = data.areas ? ComPtr<PathBase>(Create<Ring>()) : ComPtr<PathBase>(Create<Path>());
    made->PutData(std::move(data));
    made->Store().PutAwareness(awareness);
    Check(made->PutSpatialReference(reference));
    return made;
}

// Contents and caches

PolycurveView PathBase::View() {
    NoticeChanges();
    PolycurveView view = store_.View();
    view.areas = isRing_;
    return view;
}
PolycurveView PathBase::ViewOfAll() {
    NoticeChanges();
    PolycurveView view = store_.ViewOfAll();
    view.areas = isRing_;
    view.hidden = static_cast<uint8_t>(view.Attributes() & ~Awareness());
    return view;
}

void PathBase::PutContent(SegmentStore::Content content) {
    store_.Assign(std::move(content));
    Forget(PathChange::Anything);
}

void PathBase::Update(SegmentStore::Content content) {
    store_.Update(std::move(content));
    Forget(PathChange::Anything);
}

void PathBase::TakeOver(SegmentStore::Draft draft) {
    store_.TakeOver(std::move(draft));
    Forget(PathChange::Anything);
}

uint64_t PathBase::Revision() {
    NoticeChanges();
    isWatched_ = true;
    return revision_;
}

void PathBase::Forget(PathChange change) {
    ++revision_;
    Announce();
    if (change != PathChange::Attributes) extent_.reset();
    if (change != PathChange::Attributes) index_.Reset();
    if (change == PathChange::Shape || change == PathChange::Anything) distances_.Forget(Measure::Plane);
    if (change != PathChange::Move) distances_.Forget(Measure::Space);
    if (change == PathChange::Attributes || change == PathChange::Anything) summary_.reset();
}

const WKSEnvelope& PathBase::Extent() {
    NoticeChanges();
    if (!extent_) extent_ = EnvelopeOf(View(), CurrentTolerances());
    return *extent_;
}

double PathBase::Length(Measure measure) { return distances_.Length(View(), measure, CurrentTolerances()); }

const AttributeSummary& PathBase::Summary() {
    NoticeChanges();
    if (!summary_) summary_ = Summarize(store_.ViewOfAll());
    return *summary_;
}

void PathBase::ShowVertex(size_t i, IPoint& point) {
    const VertexRecord v = store_.VertexAt(i);
    const VertexAttributeRecord values{.z = v.z, .m = v.m, .id = v.id, .presence = static_cast<uint8_t>(Awareness())};
    if (Point* const own = Own<Point>(&point)) return own->Become({v.x, v.y}, values, reference_.Get());
    const auto copy = Create<Point>(WKSPoint{v.x, v.y}, values, reference_.Get());
    Check(RequiredInterface<IClone>(&point)->Assign(copy.Get()));
}

// CurveSource

SegmentValue PathBase::ValueOfSegment(int32_t, int32_t segment) {
    const auto i = static_cast<size_t>(segment);
    return {store_.ShapeAt(i), store_.AttributesOfSegment(i)};
}

// From now on, the caller can change the path without asking it.
ComPtr<ISegment> PathBase::SegmentObject(int32_t, int32_t segment) {
    if (!store_.HasObjects()) Announce();
    return store_.SegmentAt(static_cast<size_t>(segment));
}

bool PathBase::IsJointOfRing(size_t vertex) {
    const size_t last = LastVertex();
    if (!isRing_ || last == 0 || (vertex != 0 && vertex != last)) return false;
    const WKSPoint start = PositionOf(store_.VertexAt(0));
    return !ZEPH::IsEmpty(start) && store_.Meet(start, PositionOf(store_.VertexAt(last)));
}

void PathBase::PutVertex(size_t i, const VertexRecord& vertex) {
    if (IsJointOfRing(i)) store_.PutVertex(LastVertex() - i, vertex);
    store_.PutVertex(i, vertex);
}

void PathBase::PutValueOfVertex(int32_t i, const VertexRecord& value) {
    PutVertex(static_cast<size_t>(i), value);
    Forget(PathChange::Anything);
}

// IGeometry

HRESULT PathBase::GeometryType(GeometryTypeCode* type) {
    return Give(type, isRing_ ? GeometryTypeCode::Ring : GeometryTypeCode::Path);
}
HRESULT PathBase::Dimension(GeometryDimension* dimension) {
    return Give(dimension, isRing_ ? GeometryDimension::Areas : GeometryDimension::Curves);
}

bool PathBase::IsElsewhere(ISpatialReference* reference) const {
    return !SpatialReferencesEqual(holders_.ReferenceFor(reference_.Get()), reference);
}

void PathBase::LeaveFor(ISpatialReference* target) {
    if (IsElsewhere(target)) Leave();
}

// Segments and path leave others first, as that takes memory. Then nothing can fail.
HRESULT PathBase::PutSpatialReference(ISpatialReference* reference) {
    return AtBoundary([&] {
        NoticeChanges();  // what callers have done to their segments lies in the reference until now
        if (reference && !reference_) store_.Leave();  // paths that have only numbers
        LeaveFor(reference);
        reference_ = Query<ISpatialReference2>(reference);
        store_.ShareReference();
        if (store_.HasEndsApart()) Forget(PathChange::Anything);  // by another tolerance, other ends meet
        return S_OK;
    });
}

HRESULT PathBase::IsEmpty(VARIANT_BOOL* isEmpty) { return Answer(isEmpty, store_.PointCount() == 0); }

HRESULT PathBase::SetEmpty() {
    return Change<IGeometry>(PathChange::Anything, [&] { store_.Clear(); });
}

HRESULT PathBase::QueryEnvelope(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    return AtBoundary([&] {
        EnvelopeAttributeBlock ranges;
        if (Awareness()) ranges = Summary().ranges;
        ranges.low.presence = static_cast<uint8_t>(Awareness() & (kVertexZ | kVertexM));
        FillEnvelope(*envelope, Extent(), ranges, reference_.Get());
        return S_OK;
    });
}

// IClone

void PathBase::TakeFrom(IGeometry& source) {
    if (AsGeometry() == &source) return;
    PathBase* const own = OwnPath(&source);
    if (own == this) return;
    const auto reference = SpatialReferenceOf(source);
    const uint32_t awareness = AttributeAwareness(&source);
    if (IsElsewhere(reference.Get())) Leave();
    if (own) {
        store_.TakeFrom(own->Store());
        Forget(PathChange::Anything);
    } else {
        PolycurveData data;
        const auto segments = RequiredInterface<ISegmentCollection>(&source);
        const auto points = RequiredInterface<IPointCollection>(&source);
        int32_t count = 0;
        Check(segments->SegmentCount(&count));
        data.attributes = kAllVertexAttributes;
        for (int32_t i = 0; i < count; ++i) {
            ComPtr<ISegment> segment;
            Check(segments->GetSegment(i, segment.Receive()));
            if (!segment) throw FailedCall{E_POINTER};
            const auto shape = ReadSegment(segment.Get());
            if (!shape) throw FailedCall{GEOMETRY_E_WRONG_KIND};
            const SegmentAttributeBlock values = AttributesOf(segment.Get());
            if (i == 0) std::visit([&](const auto& core) { data.Add(core.from, values.from); }, *shape);
            data.AddCurve(*shape, values.to);
        }
        int32_t pointCount = 0;
        Check(points->PointCount(&pointCount));
        if (count == 0 && pointCount == 1) {
            const auto point = Create<Point>();
            IPoint* const positions[] = {point.Get()};
            Check(points->QueryPoints(0, 1, positions));
            data.Add(point->Position(), point->Attributes());
        }
        PutData(std::move(data));
    }
    store_.PutAwareness(awareness & kAllVertexAttributes);
    Check(PutSpatialReference(reference.Get()));
}

// Segment by segment, within the tolerances of this path.
HRESULT PathBase::CompareWith(IGeometry* other, VARIANT_BOOL* equal) {
    *equal = VARIANT_FALSE;
    return AtBoundary([&] {
        ComPtr<PathBase> theirs(OwnPath(other));
        if (theirs.Get() == this) return Answer(equal, true);
        if (!SpatialReferencesEqual(reference_.Get(), SpatialReferenceOf(*other).Get())) return S_FALSE;
        if (!theirs) {
            theirs = Create<Path>();
            theirs->TakeFrom(*other);
        }
        const ToleranceScope tolerances(AsGeometry(), Awareness());
        return Answer(equal, AreEqual(View(), theirs->View(), tolerances));
    });
}

// IGeometryMemoryEstimatorImpl

HRESULT PathBase::EstimateMemory(VARIANT_BOOL withoutSpatialReference, int32_t, uint64_t* bytes) {
    const uint64_t object = isRing_ ? 656 : 592;  // what callers have always been told
    return AtBoundary([&] {
        uint64_t referenceBytes = 0;
        const auto estimator = withoutSpatialReference ? nullptr : Query<IGeometryMemoryEstimatorImpl>(reference_);
        if (estimator) Check(estimator->EstimateMemory(VARIANT_FALSE, 0, &referenceBytes));
        return Give(bytes, object + store_.MemoryInUse() + referenceBytes);
    });
}

}  // namespace ZEPH
