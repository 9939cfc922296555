// The datum transformations among which a user can choose.

#include <algorithm>

#include "geometry/Envelope.h"
#include "operators/PointProjection.h"
#include "platform/foundation/Containers.h"
#include "platform/foundation/Envelopes.h"
#include "platform/projection/TransformationCandidates.h"
#include "spatialref/CoordinateSystem.h"
#include "spatialref/ProjectionPairs.h"
#include "spatialref/SpatialReferenceEnvironment.h"
#include "transform/CompositeGeoTransformation.h"

namespace ZEPH {

using projection::Chain;

// A single step that runs forward stands for itself. All others are a chain, named after its steps.
static ComPtr<IGeoTransformation> ObjectOf(const Chain& chain) {
    const auto stepOf = [](const projection::Step& step) {
        auto made = NewGeoTransformation(projection::As<projection::GeogTran>(step.transformation));
        // A method without a class of its own fails the whole call, since a chain that lacks a
        // step would give wrong places.
        if (!made) throw FailedCall{E_FAIL};
        return made;
    };
    // An object by itself cannot say that it is to be run in reverse, so even a single reverse
    // step needs a chain around it.
    if (chain.size() == 1 && chain[0].direction == projection::Direction::Forward) return stepOf(chain[0]);
    const auto composite = Create<CompositeGeoTransformation>();
    std::string name;
    for (const projection::Step& step : chain) {
        // The cast relies on both enumerations giving their directions the same numbers.
        Check(composite->Add(static_cast<TransformDirection>(step.direction), stepOf(step).Get()));
        // Steps named A and B give the name "A + B".
        name += (name.empty() ? "" : " + ") + step.transformation->name;
    }
    Check(composite->PutName(ToUtf16(name).c_str()));
    return composite;
}

// Where on the globe the extent lies; a map's is found by points all over it.
static std::optional<projection::Region> RegionOf(IGeometry* extent) {
    ComPtr<IEnvelope> envelope;
    ComPtr<ISpatialReference> reference;
    // No extent, or an empty one, means no region. That differs from an extent without a
    // geographic system, which is an error below.
    if (!extent || Failed(extent->GetEnvelope(envelope.Receive()))) return std::nullopt;
    const WKSEnvelope box = RectOf(envelope.Get());
    if (IsEmpty(box)) return std::nullopt;
    Check(extent->GetSpatialReference(reference.Receive()));
    const auto system = GeographicOf(SystemsOf(reference.Get()));
    if (!system) throw FailedCall{E_INVALIDARG};
    // The box is already in the units of the globe here and needs no projection.
    if (Query<IGeographicCoordinateSystem>(reference)) return projection::RegionOf(*system, box);

    // Straight sides on a map are in general curves on the globe, and an extreme may lie inside
    // the box, so the corners alone would not do. 16 intervals a side make 17 x 17 = 289 points.
    constexpr int kSide = 16;
    std::vector<WKSPoint> places;
    for (int i = 0; i <= kSide; ++i) {
        for (int k = 0; k <= kSide; ++k) {
            places.push_back({std::lerp(box.xMin, box.xMax, double(i) / kSide),
                              std::lerp(box.yMin, box.yMax, double(k) / kSide)});
        }
    }
    // Run projects the points in place, so places holds positions on the globe afterwards.
    PointProjection(reference.Get(), GeographicSystemOf(reference.Get()).Get(), {.keepsRange = false}).Run(places);
    WKSEnvelope onGlobe = kEmptyEnvelope;
    for (const WKSPoint& place : places) onGlobe = Union(onGlobe, place);
    if (IsEmpty(onGlobe)) return std::nullopt;
    return projection::RegionOf(*system, onGlobe);
}

HRESULT SpatialReferenceEnvironment::ListCandidateTransformations(IGeographicCoordinateSystem* from,
                                                                  IGeographicCoordinateSystem* to, IGeometry* extent,
                                                                  IObjectArray** transformations) {
    if (!from || !to) return E_POINTER;
    // A limit of 0 asks for the full list.
    return GiveObject(transformations, [&] { return Candidates(from, to, extent, 0); });
}

// All of them, or as many as are wanted.
ComPtr<IObjectArray> SpatialReferenceEnvironment::Candidates(ISpatialReference* from, ISpatialReference* to,
                                                             IGeometry* extent, size_t limit) {
    const auto start = GeographicOf(SystemsOf(from)), end = GeographicOf(SystemsOf(to));
    if (!start || !end) throw FailedCall{E_INVALIDARG};
    TextHolder anyFile;
    GetCustomTransformationPath(u"any", anyFile.Receive());
    // Only the folder matters: parent_path drops the last part of the path, so the file name asked
    // for above need not exist.
    const std::filesystem::path folder = std::filesystem::path(ToUtf8(anyFile.View())).parent_path();
    const auto all = ComPtr<IObjectArray>::Adopt(new ObjectArray);
    for (const Chain& chain : projection::Candidates(*start, *end, {RegionOf(extent), limit, folder})) {
        Check(all->Add(ObjectOf(chain).Get()));
    }
    return all;
}

// What a projection would take now comes first, unless the choice depends on an extent.
HRESULT SpatialReferenceEnvironment::GetCandidateTransformations(VARIANT_BOOL vertical, ISpatialReference* from,
                                                                 ISpatialReference* to, IGeometry* extent,
                                                                 int32_t maxCount, IObjectArray** transformations) {
    if (!from || !to) return E_POINTER;
    return GiveObject(transformations, [&] {
        const auto chosen = ComPtr<IObjectArray>::Adopt(new ObjectArray);
        // Has to be answered here, because a limit of 0 further down means no limit at all.
        if (maxCount == 0) return chosen;
        ComPtr<ITransformation> first;
        TransformDirection direction{};
        if (!extent) {
            Check(GetGeoTransformationBetween(vertical, from, to, nullptr, first.Receive(), &direction));
            // The array has no room for a direction beside each object, so a transformation to be
            // run in reverse is wrapped in a chain that remembers it.
            if (direction == TransformDirection::Reverse) {
                const auto chain = Create<CompositeGeoTransformation>();
                Check(chain->Add(direction, Query<IGeoTransformation>(first).Get()));
                first = chain;
            }
        }
        if (first) Check(chosen->Add(first.Get()));
        // A negative count becomes 0 and so asks for the full list.
        const auto limit = static_cast<size_t>(std::max(maxCount, 0));
        // The first one already fills the list, which spares the search for others.
        if (first && limit == 1) return chosen;

        // Asks for the full limit although first may take one place, because one of the others may
        // turn out equal to it. With a limit of 3, that still leaves two to add.
        const auto others = Candidates(from, to, extent, limit);
        const auto same = Query<IClone>(first);
        int32_t count = 0, listed = first ? 1 : 0;
        Check(others->GetCount(&count));
        // Counts what has been listed and not what has been looked at, so a skipped duplicate uses
        // up no place.
        for (int32_t i = 0; i < count && (limit == 0 || static_cast<size_t>(listed) < limit); ++i) {
            ComPtr<IUnknown> other;
            Check(others->GetElement(i, other.Receive()));
            // Keeps the transformation at the head of the list from appearing a second time. When
            // there is none, nothing is skipped.
            if (same && same->IsEqual(Query<IClone>(other).Get(), nullptr) == S_OK) continue;
            Check(chosen->Add(other.Get()));
            ++listed;
        }
        return chosen;
    });
}

}  // namespace ZEPH
