#include "geometry/multipatch/HeldParts.h"

#include "geometry/base/MixedReferences.h"
#include "geometry/multipatch/SurfacePatch.h"
#include "geometry/paths/Ring.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// After the surface has given the part its own reference.
static void Join(HeldPart& part) {
    const auto reference = Query<ISpatialReference2>(SpatialReferenceOf(*part.object));
    if (part.ring) {
        part.ringStay = part.ring->Holders().Join(reference.Get());
        part.revision = part.ring->LastRevision();
    } else {
        part.patchStay = part.patch->Holders().Join(reference.Get());
    }
}

HeldPart::HeldPart(size_t place, ComPtr<IGeometry> geometry)
    : index(place),
      object(std::move(geometry)),
      ring(Own<Ring>(object)),
      patch(ring ? nullptr : PatchBehind(object.Get())) {
    Join(*this);
}

bool HeldPart::MayHaveNews() const { return hasNews || !ring || ring->IsNewSince(revision); }

// Whether somebody has taken the object to another reference.
static bool HasLeft(const HeldPart& part) {
    return part.ring ? part.ring->Holders().HasLeft(part.ringStay) : part.patch->Holders().HasLeft(part.patchStay);
}

// Answers whether the part goes on with what its object was.
static bool TakeSuccessor(HeldPart& part) {
    if (!HasLeft(part)) return false;
    if (part.ring) {
        part.ring = part.ringStay->Successor().Get();
        part.object = part.ring->AsGeometry();
    } else {
        part.object = Query<IGeometry>(part.patchStay->Successor());
        part.patch = PatchBehind(part.object.Get());
    }
    return true;
}

void HeldParts::TakeNotice() {
    for (HeldPart& part : parts_.All()) {
        if (TakeSuccessor(part)) Forget();
    }
}

ComPtr<IGeometry> HeldParts::Get(size_t part) {
    HeldPart* const held = parts_.Find(part);
    if (!held) return nullptr;
    if (TakeSuccessor(*held)) Forget();
    return held->object;
}

void HeldParts::Add(size_t part, ComPtr<IGeometry> object) {
    parts_.MakeRoomFor(1);
    const auto before = static_cast<size_t>(parts_.Within(0, part).size());
    if (before < placesKnown_) {
        places_.try_emplace(Query<IUnknown>(object).Get(), part);
        ++placesKnown_;
    }
    parts_.Add(HeldPart(part, std::move(object)));
}

void HeldParts::Replace(size_t first, size_t removed, size_t inserted, std::vector<HeldPart> held) noexcept {
    if (parts_.Within(0, first).size() < placesKnown_) Forget();
    parts_.Replace(first, removed, inserted);
    for (HeldPart& part : held) parts_.Add(std::move(part));
}

std::optional<size_t> HeldParts::Find(IUnknown& object) {
    for (const auto all = parts_.All(); placesKnown_ < all.size(); ++placesKnown_) {
        const HeldPart& part = all[placesKnown_];
        places_.try_emplace(Query<IUnknown>(part.object).Get(), part.index);
    }
    const auto found = places_.find(Query<IUnknown>(&object).Get());
    return found == places_.end() ? std::nullopt : std::optional(found->second);
}

void HeldParts::PutSpatialReference(ISpatialReference* reference) {
    TakeNotice();
    for (HeldPart& part : parts_.All()) {
        part.hasNews = part.MayHaveNews();
        part.ringStay = nullptr;
        part.patchStay = nullptr;
    }
    const auto joinAll = [this] {
        for (HeldPart& part : parts_.All()) Join(part);
    };
    try {  // to leave others comes first, as it takes memory
        for (HeldPart& part : parts_.All()) LeaveOthersFor(*part.object, reference);
        for (HeldPart& part : parts_.All()) Check(part.object->PutSpatialReference(reference));
    } catch (...) {
        joinAll();
        throw;
    }
    joinAll();
}

static bool IsHeldByOthers(const HeldPart& part) {
    const auto isShared = [](auto& own, auto* thing) {
        const Identity& identity = own.OwnIdentity();
        return identity.Outer() || own.Holders().IsHeldByOthers(thing, identity.Count());
    };
    if (part.ring) return isShared(*part.ring, part.ring) || part.ring->Store().HasObjects();
    return isShared(*part.patch, Query<IClone>(part.object).Get()) || part.patch->HasPointObjects();
}

static bool KnowsMoreThan(const HeldPart& part, uint32_t awareness) {
    return AttributeAwareness(part.object.Get()) & ~awareness || (part.ring && !part.ring->ViewOfAll().curves.empty());
}

void HeldParts::HaveBeenRead(uint32_t awareness) {
    const size_t count = parts_.All().size();
    parts_.EraseIf([=](const HeldPart& part) { return !IsHeldByOthers(part) && !KnowsMoreThan(part, awareness); });
    if (parts_.All().size() != count) Forget();
    for (HeldPart& part : parts_.All()) {
        part.hasNews = false;
        Join(part);
    }
}

}  // namespace ZEPH
