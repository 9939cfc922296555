// The bag as one geometry: mostly, whatever is asked of it is asked of every member.

#include "geometry/bag/GeometryBag.h"
#include "geometry/base/VertexTransform.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "math/base/Points.h"
#include "runtime/GeometryAccess.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "zeph/Areas.h"
#include "zeph/Curves.h"

namespace ZEPH {

// GetCentroid reports this failure through IGeometry5 when a member that should count is of a type
// WeightOf has no weight for.
static constexpr Failure kNoWeight = GeneralFailure(487);

// IGeometry

GeometryDimension GeometryBag::HighestDimension() const {
    // A member that fails to tell its dimension is passed over, so one failure does not spoil the
    // answer. A bag without members answers Unknown.
    auto highest = GeometryDimension::Unknown;
    for (const ComPtr<IGeometry>& member : members_) {
        auto dimension = GeometryDimension::Unknown;
        if (!Failed(member->Dimension(&dimension))) highest = std::max(highest, dimension);
    }
    return highest;
}

HRESULT GeometryBag::Dimension(GeometryDimension* dimension) {
    return dimension ? Give(dimension, HighestDimension()) : E_POINTER;
}

// The caller gets a counted reference of its own by copying the pointer and detaching the copy. A
// bag without a reference answers null and still S_OK.
HRESULT GeometryBag::GetSpatialReference(ISpatialReference** reference) {
    if (!reference) return E_POINTER;
    *reference = ComPtr<ISpatialReference>(reference_).Detach();
    return S_OK;
}

HRESULT GeometryBag::PutSpatialReference(ISpatialReference* reference) {
    // Coordinates are not projected here: the bag and its members are only given the reference.
    // ProjectEx ends here whenever the numbers should stay as they are.
    reference_ = reference;
    return ChangeEach<IGeometry>([&](IGeometry& member) { return member.PutSpatialReference(reference); });
}

HRESULT GeometryBag::IsEmpty(VARIANT_BOOL* isEmpty) {
    if (!isEmpty) return E_POINTER;
    return AtBoundary([&] {
        // all_of is true for an empty list, so a bag without members is empty, and so is one whose
        // members are all empty.
        return Answer(isEmpty,
                      std::ranges::all_of(members_, [](const auto& member) { return IsEmptyGeometry(*member); }));
    });
}

HRESULT GeometryBag::SetEmpty() {
    // The spatial reference and the permission to index stay, and new members still come in under
    // them.
    members_.clear();
    ForgetSummaries();
    return S_OK;
}

// Unites the members' boxes after bringing each into the bag's reference, so a member lying from 0
// to 2 and one from 5 to 7 give 0 to 7. Failures are thrown by Check, so callers wrap this in
// AtBoundary or GiveMade.
ComPtr<IEnvelope> GeometryBag::NewExtent() {
    auto extent = NewEnvelope();
    Check(extent->PutSpatialReference(reference_.Get()));
    // One envelope is filled again for each member, which saves creating one per member.
    const auto one = NewEnvelope();
    for (const ComPtr<IGeometry>& member : members_) {
        Check(InReference(member)->QueryEnvelope(one.Get()));
        if (!IsEmptyGeometry(*one)) Check(extent->Union(one.Get()));
    }
    return extent;
}

const WKSEnvelope& GeometryBag::Extent() {
    // Kept until ForgetSummaries or RefreshEnvelopeCache resets it. Code that moves members or
    // changes which ones there are must see to that, or the old box is answered.
    if (!extent_) extent_ = RectOf(NewExtent().Get());
    return *extent_;
}

HRESULT GeometryBag::QueryEnvelope(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    // Assign fills the caller's own envelope object instead of replacing it. The extent is made
    // anew because the kept WKSEnvelope is four bare numbers and carries no spatial reference.
    return AtBoundary(
        [&] { return RequiredInterface<IClone>(envelope)->Assign(RequiredInterface<IClone>(NewExtent()).Get()); });
}

HRESULT GeometryBag::GetEnvelope(IEnvelope** envelope) {
    return GiveMade(envelope, [&] { return NewExtent(); });
}

HRESULT GeometryBag::QueryWKSEnvelope(WKSEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    return AtBoundary([&] { return Give(envelope, Extent()); });
}

HRESULT GeometryBag::SnapToSpatialReference() {
    // The members change one after another and a later one may fail, so the whole pass is handed
    // to AllOrNone as one step. The two methods for longitudes do the same.
    return AllOrNone(
        [&] { return ChangeEach<IGeometry>([](IGeometry& member) { return member.SnapToSpatialReference(); }); });
}
HRESULT GeometryBag::NormalizeLongitude() {
    return AllOrNone(
        [&] { return ChangeEach<IGeometry>([](IGeometry& member) { return member.NormalizeLongitude(); }); });
}
HRESULT GeometryBag::NormalizeLongitudeFrom(double longitude) {
    return AllOrNone([&] {
        return ChangeEach<IGeometry>([&](IGeometry& member) { return member.NormalizeLongitudeFrom(longitude); });
    });
}

// IGeometry5

bool GeometryBag::HasStayed(IGeometry& member) const {
    // A member without a reference of its own counts as being in the bag's, and so does any member
    // when the bag has none. The longitude range is part of the comparison, since the same place
    // can have other numbers in another range.
    const auto own = SpatialReferenceOf(member);
    return !own || !reference_ || SpatialReferencesEqual(own.Get(), reference_.Get(), kLongitudeRange);
}

ComPtr<IGeometry> GeometryBag::InReference(const ComPtr<IGeometry>& member) const {
    // The result may be the member itself and not a copy, so callers only read from it.
    if (HasStayed(*member)) return member;
    ComPtr<IClone> copy;
    // Project changes the geometry it is called on. The member belongs to its other holders too,
    // so a copy is projected and the member stays where it was.
    Check(RequiredInterface<IClone>(member)->Clone(copy.Receive()));
    auto moved = RequiredInterface<IGeometry>(copy);
    Check(moved->Project(reference_.Get()));
    return moved;
}

HRESULT GeometryBag::ProjectEx(ISpatialReference* target, TransformDirection direction, IUnknown* transformation,
                               VARIANT_BOOL byAngle, double maxSegmentLength, double maxDeviation, uint32_t hint) {
    // A trial ends before the bag or its members are touched.
    if (hint == ProjectionHintTrial) return S_OK;
    return AtBoundary([&]() -> HRESULT {
        if (hint == ProjectionHintEmpty) {
            // With the members gone first, the next line has only the bag's own reference to
            // change.
            SetEmpty();
            return PutSpatialReference(target);
        }
        const bool force = hint & ProjectionHintForce;
        // The members are asked as well as the bag, because callers hold them too and may have
        // given one another reference since it was added.
        const auto haveStayed = [&] {
            return std::ranges::all_of(members_, [this](const auto& member) { return HasStayed(*member); });
        };
        // In COM, two interface pointers show whether they belong to one object only when both are
        // asked for IUnknown.
        const bool isSame = Query<IUnknown>(reference_) == Query<IUnknown>(target);
        if (isSame && !force && haveStayed()) return S_OK;
        // Unknown means a reference with neither a geographic system nor a projection of its own,
        // so there is nothing to compute coordinates with.
        const auto isUnknown = [](ISpatialReference* reference) {
            return !GeographicSystemOf(reference) && !ProjectsItself(reference);
        };
        // In these three cases no coordinate has to change: the caller asks for the name only, the
        // target gives nothing to project to, or there are no members.
        if (hint == ProjectionHintAssignOnly || isUnknown(target) || members_.empty()) {
            return PutSpatialReference(target);
        }
        // Without a reference of the bag's own, each member comes from where it is.
        if (reference_) {
            // Coordinates in an unknown system have no place to be projected from, so they keep
            // their numbers and take the target's name.
            if (isUnknown(reference_.Get())) return PutSpatialReference(target);
            const bool needsHeights = NeedsHeights(reference_.Get(), target, transformation, hint);
            // The vertical system counts only when heights are needed. Two references that differ
            // in nothing else then lead to a projection; otherwise the members just take the new
            // reference.
            const uint32_t parts = kLongitudeRange | (needsHeights ? kVerticalSystem : ReferenceParts{});
            if (!force && SpatialReferencesEqual(reference_.Get(), target, parts) && haveStayed()) {
                return PutSpatialReference(target);
            }
        }

        // Every member is asked for the interface before the first is projected, so one that lacks
        // it ends the call while all still have their old coordinates.
        std::vector<ComPtr<IGeometry5>> projectable;
        for (const auto& member : members_) projectable.push_back(RequiredInterface<IGeometry5>(member));
        ForgetSummaries();
        return AllOrNone([&] {
            for (const auto& member : projectable) {
                Check(member->ProjectEx(target, direction, transformation, byAngle, maxSegmentLength, maxDeviation,
                                        hint));
            }
            // Set last: Check throws at the first member that fails, and the bag does not claim
            // the target before all members are there.
            reference_ = target;
            return S_OK;
        });
    });
}

// How much a member counts among those of its dimension.
static double WeightOf(IGeometry& member) {
    double weight = 0;
    int32_t count = 0;
    // Weights are comparable only within one dimension, which is why GetCentroid leaves out the
    // lower ones. A multipoint of five points counts as much as five single points, lines count by
    // length and surfaces by area.
    switch (GeometryTypeOf(member)) {
        case GeometryTypeCode::Point: return 1;
        case GeometryTypeCode::Multipoint:
            Check(RequiredInterface<IPointCollection>(&member)->PointCount(&count));
            return count;
        case GeometryTypeCode::Polyline: Check(RequiredInterface<ICurve>(&member)->Length(&weight)); return weight;
        case GeometryTypeCode::Polygon:
        case GeometryTypeCode::Envelope: Check(RequiredInterface<IArea>(&member)->GetArea(&weight)); return weight;
        // GetCentroid recognizes this with HasValue and turns it into a failure, so a member
        // without a weight is not silently left out.
        default: return kNoValue;
    }
}

HRESULT GeometryBag::GetCentroid(IPoint** centroid) {
    return GiveMade(centroid, [&] {
        const auto reference = SpatialReferenceOf(*NewExtent());  // refuses members on different maps
        const GeometryDimension highest = HighestDimension();
        WKSPoint sum{0, 0};
        double weights = 0;
        for (const ComPtr<IGeometry>& held : members_) {
            const auto member = InReference(held);
            const auto measured = Query<IGeometry5>(member);
            auto dimension = GeometryDimension::Unknown;
            member->Dimension(&dimension);
            // Only members of the highest dimension count: with one polygon and ten points in the
            // bag, the points have no say. Empty members would have no centroid to give.
            if (!measured || dimension != highest || IsEmptyGeometry(*member)) continue;
            const double weight = std::abs(WeightOf(*member));  // of areas whose rings run the other way, too
            if (!HasValue(weight)) throw FailedCall{Report<IGeometry5>(kNoWeight)};
            if (weight == 0) continue;  // a wall among floors has no area from above, and no centroid
            ComPtr<IPoint> center;
            Check(measured->GetCentroid(center.Receive()));
            // Sums weighted centers, to be divided by the total weight at the end. Areas 1 and 3
            // with centers at x = 0 and x = 4 give a sum of 12 and weights of 4, hence x = 3.
            sum = sum + weight * PositionOf(center.Get());
            weights += weight;
        }
        // If nothing had a weight, the answer is an empty point in the bag's reference; dividing
        // by zero would give coordinates that are not numbers.
        return NewPoint(weights != 0 ? 1 / weights * sum : kEmptyPoint, reference.Get());
    });
}

// ITransform2D

HRESULT GeometryBag::Move(double dx, double dy) {
    // A step of zero changes nothing, so the members are not asked. Other values are checked once
    // before the first member moves. Scale and Rotate keep the same order, with factors of 1 and
    // an angle of 0.
    if (dx == 0 && dy == 0) return S_OK;
    if (const HRESULT result = UsableSteps(dx, dy); Failed(result)) return result;
    return TransformEach([&](ITransform2D& member) { return member.Move(dx, dy); });
}
HRESULT GeometryBag::MoveVector(ILine* vector) {
    return TransformEach([&](ITransform2D& member) { return member.MoveVector(vector); });
}
HRESULT GeometryBag::Scale(IPoint* origin, double sx, double sy) {
    if (sx == 1 && sy == 1) return S_OK;
    if (const HRESULT result = UsableFactors(sx, sy); Failed(result)) return result;
    return TransformEach([&](ITransform2D& member) { return member.Scale(origin, sx, sy); });
}
HRESULT GeometryBag::Rotate(IPoint* origin, double angle) {
    if (angle == 0) return S_OK;
    if (const HRESULT result = UsableAngle(angle); Failed(result)) return result;
    return TransformEach([&](ITransform2D& member) { return member.Rotate(origin, angle); });
}
HRESULT GeometryBag::Transform(TransformDirection direction, ITransformation* transformation) {
    if (!transformation) return E_POINTER;
    return AtBoundary([&] {
        const auto end = EndsOf(*transformation, direction).target;  // where a datum transformation leads
        Check(TransformEach([&](ITransform2D& member) { return member.Transform(direction, transformation); }));
        // Reached only when all members have been transformed, since Check throws otherwise. A
        // transformation that leads to no known reference leaves the bag's own as it is.
        if (end) reference_ = end;
        return S_OK;
    });
}

// ITopologicalOperator

// Members of which nothing is left leave the bag. Envelopes and parts by themselves have nothing to tidy.
HRESULT GeometryBag::Simplify() {
    return AllOrNone([&] {
        // Tidying can change both the shapes and the list, so kept extents and the kept union are
        // dropped before it starts.
        ForgetSummaries();
        HRESULT result = S_OK;
        // The predicate does the work as well as deciding who leaves, which is sound because
        // erase_if applies it exactly once to each member. A member that fails stays in the bag,
        // the rest are still tidied, and the first failure is the one returned.
        std::erase_if(members_, [&](const ComPtr<IGeometry>& member) {
            const auto tidied = Query<ITopologicalOperator>(member);
            const HRESULT one = tidied ? tidied->Simplify() : S_OK;
            if (Failed(one) && !Failed(result)) result = one;
            return !Failed(one) && IsEmptyGeometry(*member);
        });
        return result;
    });
}

HRESULT GeometryBag::Buffer(double distance, IGeometry** buffer) {
    return GiveMade(buffer, [&]() -> ComPtr<IGeometry> {
        NewExtent();  // refuses members on different maps, where the distance has no one unit
        // Each member gets a buffer of its own, and overlapping ones are not united. They go
        // straight into the list without Insert's checks, having just been made from members
        // already in this reference; so the permission to index is copied by hand.
        auto buffers = Create<GeometryBag>(reference_.Get());
        buffers->allowsIndexing_ = allowsIndexing_;
        for (const auto& held : members_) {
            const auto member = InReference(held);
            auto source = Query<ITopologicalOperator>(member);
            if (!source) {  // an envelope, or a part by itself
                // Such a shape has no topological operator, so a polycurve is made from a copy of
                // its points and buffered in its place.
                const auto shape = NewPolycurve(CopyOf(ViewOf(*member)), SpatialReferenceOf(*member).Get());
                source = RequiredInterface<ITopologicalOperator>(shape);
            }
            ComPtr<IGeometry> one;
            Check(source->Buffer(distance, one.Receive()));
            // A member that yields no buffer adds no entry, so indexes in the result need not
            // match those of the bag.
            if (one) buffers->members_.push_back(std::move(one));
        }
        return ComPtr<IGeometry>(buffers->This());
    });
}

HRESULT GeometryBag::Clip(IEnvelope* envelope) {
    if (!envelope) return E_POINTER;
    return AllOrNone([&] {
        // Interfaces and references are checked for all members before the first is cut, so a
        // refusal leaves the bag untouched. The list runs parallel to members_, and the loop below
        // uses one index for both.
        std::vector<ComPtr<ITopologicalOperator>> clippable;
        for (const auto& member : members_) {
            clippable.push_back(RequiredInterface<ITopologicalOperator>(member));
            if (!SpatialReferencesMatch(member.Get(), envelope)) return GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES;
        }
        ForgetSummaries();
        HRESULT result = S_OK;
        Members kept;  // also what cannot be clipped
        for (size_t i = 0; i < members_.size(); ++i) {
            const HRESULT one = clippable[i]->Clip(envelope);
            if (Failed(one) && !Failed(result)) result = one;
            // Of three members where the first is cut, the second lies outside and the third
            // fails, the first and third stay. The third's failure is returned, but does not stop
            // the others.
            if (Failed(one) || !IsEmptyGeometry(*members_[i])) kept.push_back(members_[i]);
        }
        members_ = std::move(kept);
        return result;
    });
}

}  // namespace ZEPH
