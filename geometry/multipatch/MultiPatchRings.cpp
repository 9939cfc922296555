// Faces of several rings: an outer ring with its holes, or a first ring with the rings after it.

#include "geometry/multipatch/MultiPatch.h"

namespace ZEPH {

using Kind = MultiPatchPartType;

static constexpr Failure kWrongRingType{GEOMETRY_E_WRONG_RING_TYPE, 243};
static constexpr Failure kInvalidRingOrder{GEOMETRY_E_INVALID_RING_ORDER, 242};

struct RingTypeRow {
    Kind kind;
    MultiPatchRingType type;
};
// Read in both directions: from kind to type when a ring is asked about, from type to kind in
// PutRingType. A part whose kind has no row here has no ring type.
static constexpr RingTypeRow kRingTypes[] = {{Kind::FirstRing, MultiPatchRingType::FirstRing},
                                             {Kind::Ring, MultiPatchRingType::Ring},
                                             {Kind::OuterRing, MultiPatchRingType::OuterRing},
                                             {Kind::InnerRing, MultiPatchRingType::InnerRing}};

// A part that was handed out is known by its identity, any other ring by all its vertices: the rings of a building
// often begin in one corner.
size_t MultiPatch::IndexOfRing(IRing& ring) {
    // Vertices are compared in order and with z, so the same outline begun at another corner does
    // not match. Of equal rings the first is found. Without a match it throws, which PutRingType
    // turns into S_FALSE.
    if (const auto part = held_.Find(ring)) return *part;
    const VertexArrays wanted = VerticesIn(*RequiredInterface<IPointCollection>(&ring));
    for (size_t part = 0; part < columns_.PartCount(); ++part) {
        const ElementRange own = VerticesOfPart(part);
        if (!IsRing(columns_.Kind(part)) || own.count != wanted.Count()) continue;
        size_t same = 0;
        while (same < own.count && Vertices().PositionZ(own.first + same) == wanted.PositionZ(same)) ++same;
        if (same == own.count) return part;
    }
    throw FailedCall{Report<IMultiPatch>(kPartNotFound)};
}

// To ask for all rings of a long run takes linear time: the way back ends at the rings whose start is known.
size_t MultiPatch::StartOfRun(size_t part) {
    // A run is a row of neighbouring parts of one kind, and run_ remembers the stretch walked
    // last. With plain rings from 1 on, asking for 5 stores {1, 5}. Asking for 6 then takes one
    // step back to 5, jumps to 1 and stores {1, 6}. This holds only while the kinds in run_ stay
    // the same.
    const auto isKnown = [this](size_t i) { return i >= run_.first && i < run_.first + run_.count; };
    size_t first = part;
    while (first > 0 && !isKnown(first) && columns_.Kind(first - 1) == columns_.Kind(part)) --first;
    if (isKnown(first)) first = run_.first;
    if (!isKnown(part)) run_ = {first, part + 1 - first};
    return first;
}

// Outer and first rings begin a face wherever they stand. A plain ring depends on what is before
// its run: after a first ring the whole run belongs to that face, otherwise each ring of the run
// is a face of its own.
bool MultiPatch::BeginsFace(size_t part) {
    const Kind kind = columns_.Kind(part);
    if (kind != Kind::Ring) return kind == Kind::OuterRing || kind == Kind::FirstRing;
    const size_t first = StartOfRun(part);
    return first == 0 || columns_.Kind(first - 1) != Kind::FirstRing;
}

// Looks just at the part before, so the part count itself is a valid argument.
bool MultiPatch::IsFaceOpenAt(size_t part) {
    if (part == 0) return false;
    const size_t last = part - 1;
    return columns_.Kind(last) == Kind::FirstRing || (columns_.Kind(last) == Kind::Ring && !BeginsFace(last));
}

// IMultiPatch

static void GiveRings(std::vector<ComPtr<IGeometry>> objects, IRing** rings) {
    // Two passes: a part that is no ring throws in the first, before anything is written to the
    // caller's array. Detach then hands the references over to the caller.
    std::vector<ComPtr<IRing>> found;
    for (const auto& object : objects) found.push_back(RequiredInterface<IRing>(object));
    for (auto& ring : found) *rings++ = ring.Detach();
}

HRESULT MultiPatch::FindBeginningRing(IRing* ring, IRing** beginning) {
    if (!ring || !beginning) return E_POINTER;
    *beginning = nullptr;
    return AtBoundary([&] {
        const size_t part = IndexOfRing(*ring);
        if (BeginsFace(part)) return Report<IMultiPatch>(kWrongRingType);
        // The ring before the run begins the face: with an outer ring at 0 and inner rings at 1
        // and 2, part 2 has its run start at 1 and finds 0. The max keeps a run that starts at 0
        // from wrapping below zero.
        const size_t first = std::max<size_t>(StartOfRun(part), 1) - 1;
        if (!Follows(columns_.Kind(part), columns_.Kind(first))) return Report<IMultiPatch>(kInvalidRingOrder);
        GiveRings(PartObjects({first, 1}), beginning);
        return S_OK;
    });
}

// Gives the same answer as BeginsFace for each part, but in one pass forward and without run_. For
// first, plain, outer, inner, plain it finds 0, 2 and 4: the plain ring at 1 belongs to the first
// ring, the one at 4 follows an inner ring.
static std::vector<size_t> BeginningRings(const PatchColumns& columns, uint32_t ringTypes) {
    std::vector<size_t> found;
    bool isFaceOpen = false;  // to plain rings, which belong to the first ring before them
    for (size_t part = 0; part < columns.PartCount(); ++part) {
        const Kind kind = columns.Kind(part);
        if (kind != Kind::Ring) isFaceOpen = kind == Kind::FirstRing;
        const bool begins = kind == Kind::Ring ? !isFaceOpen : kind == Kind::OuterRing || kind == Kind::FirstRing;
        const auto* const row = std::ranges::find(kRingTypes, kind, &RingTypeRow::kind);
        // The order of the tests matters: row is the end of the table for kinds without a row, and
        // begins is false for those.
        if (begins && ringTypes & static_cast<uint32_t>(row->type)) found.push_back(part);
    }
    return found;
}

HRESULT MultiPatch::GetBeginningRingCount(uint32_t ringTypes, int32_t* count) {
    return AtBoundary([&] { return Give(count, static_cast<int32_t>(BeginningRings(columns_, ringTypes).size())); });
}
HRESULT MultiPatch::QueryBeginningRings(uint32_t ringTypes, int32_t count, IRing** rings) {
    return !rings ? E_POINTER : Done([&] {
        const std::vector<size_t> found = BeginningRings(columns_, ringTypes);
        // The caller must ask for the count first and pass exactly that number. Zero is refused
        // even where nothing is found.
        if (count < 1 || static_cast<size_t>(count) != found.size()) {
            throw FailedCall{Report<IMultiPatch>(kInvalidCount)};
        }
        std::vector<ComPtr<IGeometry>> objects;
        for (const size_t part : found) objects.push_back(PartObject(part));
        GiveRings(std::move(objects), rings);
    });
}

HRESULT MultiPatch::GetFollowingRingCount(IRing* beginning, int32_t* count) {
    if (!beginning || !count) return E_POINTER;
    return AtBoundary([&] {
        const size_t part = IndexOfRing(*beginning);
        // Followers are counted from the ring that begins the face, so a hole or a later ring is
        // refused.
        if (!BeginsFace(part)) return Report<IMultiPatch>(kWrongRingType);
        return Give(count, static_cast<int32_t>(columns_.FollowerCount(part)));
    });
}
HRESULT MultiPatch::QueryFollowingRings(IRing* beginning, int32_t count, IRing** rings) {
    if (!beginning || !rings) return E_POINTER;
    return AtBoundary([&] {
        int32_t found = 0;
        // This also checks that the ring is known and begins a face. Its failure leaves through
        // Check.
        Check(GetFollowingRingCount(beginning, &found));
        if (count < 1 || count != found) return Report<IMultiPatch>(kInvalidCount);
        // Followers stand directly after their beginning ring: 3 of them after part 2 are parts 3
        // to 5.
        GiveRings(PartObjects({IndexOfRing(*beginning) + 1, static_cast<size_t>(count)}), rings);
        return S_OK;
    });
}

HRESULT MultiPatch::GetRingType(IRing* ring, VARIANT_BOOL* isBeginning, MultiPatchRingType* type) {
    if (!ring || !type) return E_POINTER;
    return AtBoundary([&] {
        const size_t part = IndexOfRing(*ring);
        const auto* const found = std::ranges::find(kRingTypes, columns_.Kind(part), &RingTypeRow::kind);
        if (found == std::end(kRingTypes)) return Report<IMultiPatch>(kWrongGeometryKind);
        // The caller may pass null for this one, unlike the type.
        if (isBeginning) *isBeginning = ToVariantBool(BeginsFace(part));
        return Give(type, found->type);
    });
}

// A type without a row in the table changes nothing and gives S_FALSE, as does a ring that is not
// found.
HRESULT MultiPatch::PutRingType(IRing* ring, MultiPatchRingType type) {
    if (!ring) return E_POINTER;
    for (const auto& [kind, ringType] : kRingTypes) {
        if (ringType != type) continue;
        return AtBoundary([&] {
            ElementRange before{};  // what stays of the known run
            try {
                const size_t part = IndexOfRing(*ring);
                // Rings before the changed one keep their kind, so their stretch stays valid: {1,
                // 6} with part 4 changed leaves {1, 3}. A change at or before the start of the run
                // may move that start, so nothing is kept.
                if (part > run_.first) before = {run_.first, std::min(run_.count, part - run_.first)};
                columns_.words[part] = WithKind(columns_.words[part], kind);
            } catch (const FailedCall& failure) {
                return failure.result == GEOMETRY_E_PART_NOT_FOUND ? S_FALSE : failure.result;
            }
            KeepingParts([&] { PointsChange(); });
            // Set after the change is announced, so the next search starts from the shortened run.
            // Kept this way, retyping the rings of a long run one by one need not walk back to its
            // start each time.
            run_ = before;
            return S_OK;
        });
    }
    return S_FALSE;
}

}  // namespace ZEPH
