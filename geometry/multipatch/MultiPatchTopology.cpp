// Closed rings, the hull, and several surfaces as one.

#include "geometry/base/MixedReferences.h"
#include "geometry/base/VertexTransform.h"
#include "geometry/multipatch/Materials.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/multipatch/Normals.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "math/base/ConvexHull.h"
#include "platform/com/Enumerations.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Enumerators.h"

namespace ZEPH {

// The parts are rings whose last vertex does not repeat the first, height included. A ring without vertices is closed.
static std::vector<size_t> OpenRings(MultiPatch& surface) {
    std::vector<size_t> open;
    const VertexArrays& vertices = surface.Vertices();
    const PatchColumns& columns = surface.Columns();
    for (size_t part = 0; part < columns.PartCount(); ++part) {
        const size_t first = columns.Start(part, 0), end = columns.Start(part + 1, vertices.Count());
        if (IsRing(columns.Kind(part)) && end > first && vertices.PositionZ(first) != vertices.PositionZ(end - 1)) {
            open.push_back(part);
        }
    }
    return open;
}

HRESULT MultiPatch::IsSimpleEx(NonSimpleReason* reason, VARIANT_BOOL* isSimple) {
    if (!isSimple) return E_POINTER;
    return AtBoundary([&] {
        simple_ = simple_ || OpenRings(*this).empty();
        if (reason) *reason = simple_ ? NonSimpleReason::None : NonSimpleReason::OpenRing;
        return Give(isSimple, ToVariantBool(simple_));
    });
}
HRESULT MultiPatch::PutIsKnownSimple(VARIANT_BOOL isKnownSimple) {
    simple_ = isKnownSimple != VARIANT_FALSE;
    return S_OK;
}

// The closing vertex is the first one with all that it carries.
HRESULT MultiPatch::Simplify() {
    if (simple_) return S_OK;
    return Done([&] {
        const std::vector<size_t> open = OpenRings(*this);
        if (open.empty()) return;
        std::vector<int32_t> order;
        std::vector<size_t> counts;
        auto next = open.begin();
        for (size_t part = 0; part < columns_.PartCount(); ++part) {
            const auto [first, count] = VerticesOfPart(part);
            for (size_t i = 0; i < count; ++i) order.push_back(static_cast<int32_t>(first + i));
            const bool closes = next != open.end() && *next == part;
            if (closes) {
                order.push_back(static_cast<int32_t>(first));
                ++next;
            }
            counts.push_back(count + (closes ? 1 : 0));
        }
        PatchColumns columns = columns_;
        columns.CountStarts(counts);
        const auto dimension = static_cast<size_t>(columns_.textureDimension);
        columns.normals.clear();
        columns.textures.clear();
        for (const int32_t vertex : order) {
            const auto i = static_cast<size_t>(vertex);
            if (columns_.hasNormals) columns.normals.push_back(columns_.normals[i]);
            for (size_t k = 0; k < dimension; ++k) columns.textures.push_back(columns_.textures[i * dimension + k]);
        }
        Become(Vertices().Pick(order), std::move(columns), Awareness());
        simple_ = true;
    });
}

// Of all vertices in the plane; each corner keeps its height, measure and ID. Nothing for an empty multipatch.
HRESULT MultiPatch::ConvexHull(IGeometry** hull) {
    if (!hull) return E_POINTER;
    *hull = nullptr;
    return AtBoundary([&] {
        const VertexArrays& vertices = Vertices();
        if (vertices.Count() == 0) return S_OK;
        const ToleranceScope tolerances(This());
        std::vector<WKSPoint> positions = vertices.positions;
        std::vector<int32_t> order(positions.size());
        const size_t count =
            ZEPH::ConvexHull(positions, order, std::sqrt(8.0) * (tolerances.xy > 0 ? tolerances.xy : 0));
        if (count < 2) {
            *hull = ComPtr<IGeometry>(store_.CopyOf(count == 0 ? 0 : static_cast<size_t>(order[0]))->This()).Detach();
            return S_OK;
        }
        PolycurveData data{.attributes = Awareness(), .areas = count > 2};
        data.StartPart();
        for (size_t i = 0; i < count; ++i) {
            data.Add(positions[i], vertices.AttributesAt(static_cast<size_t>(order[i])));
        }
        if (data.areas) data.ClosePart();
        *hull = ComPtr<IGeometry>(NewPolycurve(std::move(data), reference_.Get())->This()).Detach();
        return S_OK;
    });
}

// Several surfaces as one

static std::vector<float> TexturesOf(const PatchColumns& columns, size_t vertexCount, int32_t dimension) {
    const auto from = static_cast<size_t>(columns.textureDimension), to = static_cast<size_t>(dimension);
    std::vector<float> textures(vertexCount * to);
    for (size_t i = 0; i < vertexCount; ++i)
        std::copy_n(columns.textures.data() + i * from, from, textures.data() + i * to);
    return textures;
}

template <class T>
static void AppendAll(std::vector<T>& all, const std::vector<T>& more) {
    all.insert(all.end(), more.begin(), more.end());
}

// What had no material must not take on one of another surface, and what is a face of its own stays one.
static void AppendParts(PatchColumns& columns, const PatchColumns& added, size_t vertexCount, int32_t firstMaterial) {
    const int32_t none = columns.materials.Count() > 0 ? -1 : 0;
    bool joinsFace = columns.IsFaceOpenAt(columns.words.size());
    for (const int32_t start : added.starts) columns.starts.push_back(start + static_cast<int32_t>(vertexCount));
    for (const uint32_t word : added.words) {
        const int16_t material = MaterialOfPart(word);
        const bool hasMaterial = added.materials.Count() > 0 && material >= 0;
        joinsFace &= KindOfPart(word) == MultiPatchPartType::Ring;
        columns.words.push_back(WithMaterial(joinsFace ? WithKind(word, MultiPatchPartType::OuterRing) : word,
                                             hasMaterial ? material + firstMaterial : none));
    }
}

// All lie in the reference already.
static ComPtr<MultiPatch> Merged(std::span<const ComPtr<MultiPatch>> surfaces, ISpatialReference* reference) {
    uint32_t awareness = 0;
    double leastM = kNoValue;
    PatchColumns columns;
    std::vector<const MaterialBlock*> materials;
    const auto leastMOf = [](MultiPatch& surface) {
        double least = kNoValue;
        Check(surface.QueryAttributeLow(kVertexM, &least));
        return least;
    };
    for (const auto& surface : surfaces) {
        if (surface->Awareness() & ~awareness & kVertexM) leastM = leastMOf(*surface);
        awareness |= surface->Awareness();
        columns.hasNormals |= surface->Columns().hasNormals;
        columns.textureDimension = std::max(columns.textureDimension, surface->Columns().textureDimension);
        materials.push_back(&surface->Columns().materials);
    }
    columns.materials = JoinedMaterials(materials);

    VertexArrays vertices;
    int32_t firstMaterial = 0;
    for (const auto& surface : surfaces) {
        const PatchColumns& own = surface->Columns();
        VertexArrays added = surface->Vertices();
        // A surface without measures takes the least one of those before it, or else of the first that has some.
        if (surface->Awareness() & kVertexM) leastM = std::fmin(leastM, leastMOf(*surface));
        else if (awareness & kVertexM) added.ms.assign(added.Count(), leastM);

        AppendParts(columns, own, vertices.Count(), firstMaterial);
        firstMaterial += own.materials.Count();
        if (columns.hasNormals) AppendAll(columns.normals, own.hasNormals ? own.normals : NormalsFromFaces(added, own));
        AppendAll(columns.textures, TexturesOf(own, added.Count(), columns.textureDimension));
        vertices.Replace(vertices.Count(), 0, std::move(added));
    }
    auto merged = Create<MultiPatch>();
    merged->Become(std::move(vertices), std::move(columns), awareness);
    Check(merged->PutSpatialReference(reference));
    return merged;
}

static ComPtr<MultiPatch> CopyIn(ISpatialReference* reference, IGeometry& surface) {
    auto copy = Create<MultiPatch>();
    Check(copy->Assign(RequiredInterface<IClone>(&surface).Get()));
    if (reference) Check(copy->Project(reference));
    return copy;
}

HRESULT MultiPatch::Union(IGeometry* other, IGeometry** result) {
    if (!result) return E_POINTER;
    *result = nullptr;
    if (!Query<IMultiPatch>(other)) return UniteFootprint(other, result);
    return AtBoundary([&] {
        ComPtr<ISpatialReference2> reference(Reference());
        const AdoptedReference adopted(reference, Vertices().Count() == 0, {other});
        const ComPtr<MultiPatch> both[] = {ComPtr<MultiPatch>(this), CopyIn(reference.Get(), *other)};
        *result = ComPtr<IGeometry>(Merged(both, reference.Get())->This()).Detach();
        return S_OK;
    });
}

// Surfaces that have all that this one has go in as they are: a city that grows house by house takes linear time.
HRESULT MultiPatch::AddSurface(IGeometry& surface) {
    return AtBoundary([&] {
        MultiPatch* const own = Own<MultiPatch>(&surface);
        const bool isHere = own && reference_ && own->Reference() &&
                            !NeedsProjection(*own->Reference(), *reference_, nullptr, ProjectionHintDefault);
        const bool isAlike = isHere && own != this && !((Awareness() ^ own->Awareness()) & kVertexM) &&
                             columns_.hasNormals == own->columns_.hasNormals &&
                             columns_.textureDimension == own->columns_.textureDimension &&
                             own->columns_.materials.Count() == 0;
        if (!isAlike) {
            ComPtr<IGeometry> both;
            Check(Union(&surface, both.Receive()));
            return Assign(RequiredInterface<IClone>(both).Get());
        }
        const PatchColumns& added = own->columns_;
        const size_t count = store_.Count();
        columns_.MakeRoomFor(columns_.PartCount() + added.PartCount(), count + own->store_.Count());
        store_.Replace(count, 0, VertexArrays(own->Vertices()));
        AppendParts(columns_, added, count, 0);
        AppendAll(columns_.normals, added.normals);
        AppendAll(columns_.textures, added.textures);
        PointsChange();
        store_.PutAwareness(Awareness() | own->Awareness());
        return S_OK;
    });
}

// All are read before this one changes: it may be among them.
HRESULT MultiPatch::ConstructUnion(IEnumGeometry* geometries) {
    return !geometries ? E_POINTER : Done([&] {
        std::vector<ComPtr<MultiPatch>> surfaces;
        ComPtr<ISpatialReference2> reference;
        bool isEmpty = true;
        Check(geometries->Reset());
        for (ComPtr<IGeometry> next; HasAnother(geometries->Next(next.Receive())) && next;) {
            if (!Query<IMultiPatch>(next)) throw FailedCall{Report<ITopologicalOperator>(kWrongGeometryKind)};
            const AdoptedReference adopted(reference, isEmpty, {next.Get()});
            surfaces.push_back(CopyIn(reference.Get(), *next));
            isEmpty = isEmpty && surfaces.back()->Vertices().Count() == 0;
        }
        if (surfaces.empty()) Check(SetEmpty());
        else Check(Assign(Merged(surfaces, reference.Get()).Get()));
    });
}

}  // namespace ZEPH
