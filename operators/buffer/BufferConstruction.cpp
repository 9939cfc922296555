/*
 * Builds buffers around geometries, either for a whole sequence of inputs or for a single one.
 * Sequences go through Run, which hands a source and sink to BufferRun; lists given by the caller
 * are first wrapped in a ListSourceSink, which deals out inputs with their distances and holds the
 * results until the run has succeeded. Buffer takes a shorter way of its own and uses neither the
 * options nor a sink. The busy_ flag keeps a second run from starting inside the first, as a
 * source or sink may call back into this object.
 */
#include "operators/buffer/BufferConstruction.h"

#include "geometry/bag/GeometryBag.h"
#include "geometry/base/GeometryObject.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/PolycurveTopology.h"
#include "operators/buffer/BufferRun.h"
#include "operators/relational/Operand.h"
#include "operators/topologybridge/TopologyBuffers.h"
#include "operators/topologybridge/TopologyStatus.h"
#include "platform/foundation/Containers.h"
#include "runtime/ClassTable.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Operators.h"

namespace ZEPH {

const ClassRow kBufferConstructionClass = RowOf<BufferConstruction>();

BufferConstruction::BufferConstruction() = default;
BufferConstruction::~BufferConstruction() = default;

// Properties

HRESULT BufferConstruction::PutSideOption(BufferSide side) {
    constexpr Failure kNoSuchSide{GEOMETRY_E_BUFFER_SIDE, 317};
    const bool isKnown = side == BufferSide::Left || side == BufferSide::Right || side == BufferSide::Full;
    // The value is judged only when no run is on; during a run the call goes to Put whatever the
    // side.
    return busy_ || isKnown ? Put(options_.side, side) : Report<IBufferConstruction>(kNoSuchSide);
}
HRESULT BufferConstruction::PutEndOption(BufferEnd end) {
    constexpr Failure kNoSuchEnd{GEOMETRY_E_BUFFER_END, 318};
    const bool isKnown = end == BufferEnd::Flat || end == BufferEnd::Round;
    return busy_ || isKnown ? Put(options_.end, end) : Report<IBufferConstruction>(kNoSuchEnd);
}

// Runs

namespace {

constexpr Failure kInvalidDistance{GEOMETRY_E_INVALID_BUFFER_DISTANCE, 319};
constexpr Failure kFailed{GEOMETRY_E_BUFFER_FAILED, 315};

// An enumeration, with one distance for all or one for each, and a collection of results. This gets them all at the end, so that
// a run that fails leaves nothing behind.
class ListSourceSink final : public Object<ListSourceSink, IGeometricBufferSourceSink> {
public:
    static constexpr ClassInfo kClass{CLSID_BufferConstruction, u"BufferSourceSink", u"\"zeph.BufferConstruction\""};

    ListSourceSink(IEnumGeometry* inputs, double distance, IDoubleArray* distances, IGeometryCollection* outputs)
        : inputs_(inputs), distance_(distance), distances_(distances), outputs_(outputs) {
        Check(inputs_->Reset());  // wherever the caller's walk stands
    }

    HRESULT NextSource(uint32_t* id, IGeometry** geometry, double* distance) override {
        constexpr Failure kNoDistance{GEOMETRY_E_NO_BUFFER_DISTANCE, 303};
        if (!id || !geometry || !distance) return E_POINTER;
        *id = 0;
        *distance = distance_;
        // The end of the inputs shows as a null geometry, not as a failure, and leaves next_
        // alone.
        const HRESULT result = inputs_->Next(geometry);
        if (Failed(result) || !*geometry) return result;
        if (next_ == 0) reference_ = SpatialReferenceOf(**geometry);
        // next_ serves as the index of the distance, so input 0 takes element 0. Too few distances
        // fail the run at the first input without one; surplus ones are never read.
        const HRESULT found = distances_ ? distances_->GetElement(next_, distance) : S_OK;
        ++next_;
        return Failed(found) ? Report<IGeometricBufferSourceSink>(kNoDistance) : S_OK;
    }
    HRESULT PutResult(int32_t, IGeometry* buffer) override {
        return AtBoundary([&] {
            // The id is ignored, as NextSource gives 0 to all inputs; results keep the order in
            // which they arrive.
            buffers_.emplace_back(buffer);
            return S_OK;
        });
    }

    void HandOver() {
        // What a bag holds already keeps its reference.
        const auto bag = Query<IGeometryBag>(outputs_);
        // With no input read there is no reference to give. This must come before the geometries
        // are added, while the bag is still empty.
        if (next_ > 0 && bag && IsEmptyGeometry(*bag.Get())) Check(bag->PutSpatialReference(reference_.Get()));
        std::vector<IGeometry*> buffers;
        // These plain pointers are only lent for the call; buffers_ keeps the geometries alive.
        for (const ComPtr<IGeometry>& buffer : buffers_) buffers.push_back(buffer.Get());
        if (!buffers.empty()) Check(outputs_->AddGeometries(static_cast<int32_t>(buffers.size()), buffers.data()));
    }

private:
    ComPtr<IEnumGeometry> inputs_;
    const double distance_;
    ComPtr<IDoubleArray> distances_;
    ComPtr<IGeometryCollection> outputs_;
    ComPtr<ISpatialReference> reference_;  // of the first input
    int32_t next_ = 0;
    std::vector<ComPtr<IGeometry>> buffers_;
};

// For failures that the steps of a run answer with, the texts that explain them.
Failure ExplainedFailure(HRESULT result) {
    static constexpr Failure kFailures[] = {
        {GEOMETRY_E_CANCELLED, 304},   {GEOMETRY_E_WRONG_KIND, 285},      {GEOMETRY_E_INCOMPATIBLE_UNITS, 302},
        {GEOMETRY_E_ZERO_BUFFER, 530}, {GEOMETRY_E_NEGATIVE_BUFFER, 531}, kInvalidDistance,
        kNoSpatialReference,
    };
    const auto found = std::ranges::find(kFailures, result, &Failure::result);
    // A bare E_FAIL gets the general text for buffers. Other unlisted results keep their code,
    // with 0 for no text.
    return found != std::end(kFailures) ? *found : result == E_FAIL ? kFailed : Failure{result, 0};
}

}  // namespace

HRESULT BufferConstruction::Run(IGeometricBufferSourceSink& sourceSink) {
    if (busy_) return Report<IBufferConstruction>(kBusy);
    busy_ = true;
    const HRESULT result = AtBoundary(
        [&] {
            // Each run starts a new list, so the ids logged by an earlier one are no longer
            // reached through this member.
            loggedIds_ = Create<IntegerList>();
            try {
                BufferRun(options_, sourceSink, *loggedIds_.Get()).Run();
            } catch (const topology::Status& status) {
                const Failure failure = operators::FailureOf(status);
                // The text that belongs to the status is preferred; the table is asked only where
                // there is none.
                return Report<IBufferConstruction>(failure.text ? failure : ExplainedFailure(failure.result));
            } catch (const FailedCall& call) { return Report<IBufferConstruction>(ExplainedFailure(call.result)); }
            return S_OK;
        },
        [&] { return Report<IBufferConstruction>(kFailed); });
    // Reached after failures too, since they come back from AtBoundary as results. A return added
    // above that skips this line would leave the object busy for good.
    busy_ = false;
    return result;
}

HRESULT BufferConstruction::ConstructBuffers(IEnumGeometry* inputs, double distance, IGeometryCollection* outputs) {
    if (!inputs || !outputs) return E_POINTER;
    // A distance of 0 is not refused here, whereas Buffer turns it down at once.
    if (!HasValue(distance)) return Report<IBufferConstruction>(kInvalidDistance);
    return AtBoundary([&] {
        const auto lists = Create<ListSourceSink>(inputs, distance, nullptr, outputs);
        const HRESULT result = Run(*lists.Get());
        // The caller's collection is first touched here, so a failed run leaves it as it was.
        if (Succeeded(result)) lists->HandOver();
        return result;
    });
}

HRESULT BufferConstruction::ConstructBuffersFromSource(IGeometricBufferSourceSink* sourceSink) {
    return sourceSink ? Run(*sourceSink) : E_POINTER;
}

HRESULT BufferConstruction::ConstructBuffersByDistances(IEnumGeometry* inputs, IDoubleArray* distances,
                                                        IGeometryCollection* outputs) {
    if (!inputs || !distances || !outputs) return E_POINTER;
    // Run makes the same test, but too late for this method: a call from within a run would by
    // then have replaced lists_, and would clear it on the way out.
    if (busy_) return Report<IBufferConstruction>(kBusy);
    const HRESULT result = AtBoundary([&] {
        const auto lists = Create<ListSourceSink>(inputs, kNoValue, distances, outputs);
        // While lists_ is set, this object's own NextSource and PutResult pass calls on to the
        // same lists.
        lists_ = Query<IGeometricBufferSourceSink>(lists);
        const HRESULT result = Run(*lists_);
        if (Succeeded(result)) lists->HandOver();
        return result;
    });
    // Cleared whether or not the run succeeded, so that later calls to NextSource and PutResult
    // report kNoLists.
    lists_ = nullptr;
    return result;
}

static constexpr Failure kNoLists{E_FAIL, 310};

HRESULT BufferConstruction::NextSource(uint32_t* id, IGeometry** geometry, double* distance) {
    return lists_ ? lists_->NextSource(id, geometry, distance) : Report<IGeometricBufferSourceSink>(kNoLists);
}
HRESULT BufferConstruction::PutResult(int32_t id, IGeometry* buffer) {
    return lists_ ? lists_->PutResult(id, buffer) : Report<IGeometricBufferSourceSink>(kNoLists);
}

HRESULT BufferConstruction::Buffer(IGeometry* geometry, double distance, IGeometry** buffer) {
    if (!geometry || !buffer) return E_POINTER;
    *buffer = nullptr;
    if (busy_) return Report<IBufferConstruction>(kBusy);
    if (!HasValue(distance) || distance == 0) return Report<IBufferConstruction>(kInvalidDistance);
    return AtBoundary([&]() -> HRESULT {
        operators::Operand operand(operators::RequireNoSurface(*geometry));
        // Points are left to the geometry's own operator; the rest of this method is for the other
        // kinds.
        if (operand.ArePoints()) return RequiredInterface<ITopologicalOperator>(geometry)->Buffer(distance, buffer);
        const topology::Operand input = operand.ForOverlays();
        const auto reference = SpatialReferenceOf(*geometry);
        try {
            // Both spans hold one element and point at locals, so input and distance must outlive
            // the call. The distance also decides how far chords may stray from the true curve.
            PolycurveData around = operators::TopologyBuffer({&input, 1}, {&distance, 1}, reference.Get(),
                                                             {.deviation = ChordHeightFor(distance)});
            const auto made = NewPolycurve(std::move(around), reference.Get(), PolyBase::Simplicity::Known);
            // Clipping comes before the result is handed out, so on this path a failure in any
            // step leaves the caller's pointer null.
            operators::ClipToDomainOf(*made, ExtentOf(geometry));
            *buffer = ComPtr<IGeometry>(made->This()).Detach();
        } catch (const topology::Status& status) {
            const Failure failure = operators::FailureOf(status);
            return Report<IBufferConstruction>(failure.text ? failure : ExplainedFailure(failure.result));
        }
        return S_OK;
    });
}

}  // namespace ZEPH
