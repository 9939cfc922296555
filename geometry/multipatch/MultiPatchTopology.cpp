// Closed rings, the hull, and several surfaces as one.

#include "geometry/multipatch/Materials.h"
#include "geometry/multipatch/MultiPatch.h"
#include "geometry/multipatch/Normals.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "math/base/ConvexHull.h"
#include "platform/com/Enumerations.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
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
        PatchColumns columns = columns_.PickVertices(order);
        columns.words = columns_.words;
        columns.materials = columns_.materials;
        columns.CountStarts(counts);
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

// Several surfaces as one, in the spatial reference of the first

static std::vector<float> TexturesOf(const PatchColumns& columns, size_t vertexCount, int32_t dimension) {
    const auto from = static_cast<size_t>(columns.textureDimension), to = static_cast<size_t>(dimension);
    std::vector<float> textures(vertexCount * to);
    for (size_t i = 0; i < vertexCount; ++i)
        std::copy_n(columns.textures.data() + i * from, from, textures.data() + i * to);
    return textures;
}

// What surfaces must have alike before they become one.
struct SurfaceForm {
    uint32_t awareness;
    bool hasNormals;
    int32_t textureDimension;

    friend bool operator==(const SurfaceForm&, const SurfaceForm&) = default;
};
static SurfaceForm FormOf(MultiPatch& surface) {
    return {surface.Awareness(), surface.Columns().hasNormals, surface.Columns().textureDimension};
}

// A surface without measures takes the least one of the other.
static void BringInto(const SurfaceForm& form, uint32_t awareness, VertexArrays& vertices, PatchColumns& columns,
                      double leastM) {
    const bool hasMs = std::ranges::any_of(vertices.ms, HasValue);  // it may only not be aware of them now
    if (form.awareness & ~awareness & kVertexM && !hasMs) vertices.ms.assign(vertices.Count(), leastM);
    if (form.hasNormals && !columns.hasNormals) {
        columns.normals = NormalsFromFaces(vertices, columns);
        columns.hasNormals = true;
    }
    if (form.textureDimension == columns.textureDimension) return;
    columns.textures = TexturesOf(columns, vertices.Count(), form.textureDimension);
    columns.textureDimension = form.textureDimension;
}

ComPtr<MultiPatch> MultiPatch::SurfaceHere(IGeometry& surface) {
    MultiPatch* const own = Own<MultiPatch>(&surface);
    const auto reference = SpatialReferenceOf(surface);
    const bool isHere = !reference_ || !reference || SpatialReferencesEqual(reference_.Get(), reference.Get());
    if (own && own != this && isHere) return own;
    auto copy = Create<MultiPatch>();
    Check(copy->Assign(RequiredInterface<IClone>(&surface).Get()));
    if (reference_) Check(copy->Project(reference_.Get()));
    return copy;
}

double MultiPatch::LeastM() {
    if (leastM_) return *leastM_;
    double least = kNoValue;
    Check(QueryAttributeLow(kVertexM, &least));
    leastM_ = least;
    return least;
}

void MultiPatch::AppendSurface(IGeometry& surface) {
    const AdoptedReference adopted(reference_, store_.Count() == 0, {&surface});
    const auto other = SurfaceHere(surface);
    const SurfaceForm own = FormOf(*this), theirs = FormOf(*other);
    const SurfaceForm form{own.awareness | theirs.awareness, own.hasNormals || theirs.hasNormals,
                           std::max(own.textureDimension, theirs.textureDimension)};
    const bool lacksMs = (own.awareness ^ theirs.awareness) & kVertexM;
    const double leastM = lacksMs ? (own.awareness & kVertexM ? *this : *other).LeastM() : kNoValue;
    if (own != form) {
        VertexArrays vertices = Vertices();
        PatchColumns columns = columns_;
        BringInto(form, own.awareness, vertices, columns, leastM);
        const auto both = Create<MultiPatch>();
        both->Become(std::move(vertices), std::move(columns), form.awareness);
        both->reference_ = reference_;
        both->AppendSurface(*other->This());
        vertices = both->Vertices();
        return KeepingParts([&] { Become(std::move(vertices), std::move(both->columns_), form.awareness); });
    }

    VertexArrays vertices = other->Vertices();
    PatchColumns columns = other->columns_;
    BringInto(form, theirs.awareness, vertices, columns, leastM);
    columns.materials = RenumberedFrom(columns_.materials.Count(), columns.materials);
    bool joinsFace = IsFaceOpenAt(columns_.PartCount());
    for (uint32_t& word : columns.words) {
        joinsFace = joinsFace && KindOfPart(word) == MultiPatchPartType::Ring;  // which is a face of its own here
        if (joinsFace) word = WithKind(word, MultiPatchPartType::OuterRing);
    }
    const size_t vertexCount = store_.Count();
    columns_.MakeRoomFor(columns_.PartCount() + columns.PartCount(), vertexCount + vertices.Count());
    MakeRoomToAppend(columns_.materials, columns.materials);
    store_.Replace(vertexCount, 0, std::move(vertices));
    columns_.Append(std::move(columns), vertexCount);
    // To add many surfaces one by one takes linear time: what is known of the parts before them still holds.
    const ElementRange run = run_;
    const auto least = theirs.awareness & kVertexM ? std::nullopt : leastM_;
    KeepingParts([&] { PointsChange(); });
    run_ = run;
    leastM_ = least;
}

HRESULT MultiPatch::Union(IGeometry* other, IGeometry** result) {
    if (!result) return E_POINTER;
    *result = nullptr;
    if (!Query<IMultiPatch>(other)) return UniteFootprint(other, result);
    return GiveMade(result, [&] {
        const auto both = Create<MultiPatch>();
        Check(both->Assign(this));
        both->AppendSurface(*other);
        return ComPtr<IGeometry>(both->This());
    });
}

// All are read before this one changes: it may be among them.
HRESULT MultiPatch::ConstructUnion(IEnumGeometry* geometries) {
    return !geometries ? E_POINTER : Done([&] {
        const auto all = Create<MultiPatch>();
        bool isFirst = true;
        Check(geometries->Reset());
        for (ComPtr<IGeometry> next; HasAnother(geometries->Next(next.Receive())) && next;) {
            if (!Query<IMultiPatch>(next)) throw FailedCall{Report<ITopologicalOperator>(kWrongGeometryKind)};
            if (std::exchange(isFirst, false)) Check(all->Assign(RequiredInterface<IClone>(next).Get()));
            else all->AppendSurface(*next);
        }
        if (isFirst) Check(SetEmpty());
        else Check(Assign(all.Get()));
    });
}

}  // namespace ZEPH
