#include "geometry/multipatch/HeldParts.h"

#include "geometry/multipatch/SurfacePatch.h"
#include "geometry/paths/Ring.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

static SharedPatch* PatchBehind(IGeometry* object) {
    if (auto* const strip = Own<TriangleStrip>(object)) return strip;
    if (auto* const fan = Own<TriangleFan>(object)) return fan;
    return Own<Triangles>(object);
}

static uint64_t RevisionOf(const HeldPart& part) {
    return part.ring ? part.ring->LastRevision() : part.patch ? part.patch->Departures() : 0;
}

static HeldPart Held(size_t index, ComPtr<IGeometry> object) {
    PathBase* const ring = Own<Ring>(object);
    HeldPart part{index, std::move(object), ring, nullptr, 0, false};
    if (!ring) part.patch = PatchBehind(part.object.Get());
    part.revision = RevisionOf(part);
    return part;
}

bool HeldPart::MayHaveNews() const { return hasNews || !ring || ring->IsNewSince(revision); }

// What the part was when its caller took it to another reference; null while it is here.
static ComPtr<IGeometry> WhatItWas(const HeldPart& part) {
    if (part.patch) return part.patch->WasAfter(part.revision);
    const PathBase::Departure* const departure = part.ring ? part.ring->DepartureSince(part.revision) : nullptr;
    return departure ? ComPtr<IGeometry>(departure->was->AsGeometry()) : nullptr;
}

// Whether there was anything to take back.
static bool TakeBackOne(HeldPart& part) {
    const auto was = WhatItWas(part);
    if (!was) return false;
    ComPtr<IClone> copy;  // others may have shared the part, too
    Check(RequiredInterface<IClone>(was)->Clone(copy.Receive()));
    const bool hadNews =
        part.hasNews || !part.ring || part.ring->DepartureSince(part.revision)->revision != part.revision;
    part = Held(part.index, Query<IGeometry>(copy));
    part.hasNews = hadNews;
    return true;
}

void HeldParts::TakeBack() {
    for (HeldPart& part : parts_.All()) {
        if (TakeBackOne(part)) Forget();
    }
}

ComPtr<IGeometry> HeldParts::Get(size_t part) {
    HeldPart* const held = parts_.Find(part);
    if (!held) return nullptr;
    if (TakeBackOne(*held)) Forget();
    return held->object;
}

void HeldParts::Add(size_t part, ComPtr<IGeometry> object) {
    parts_.MakeRoomFor(1);
    const auto before = static_cast<size_t>(parts_.Within(0, part).size());
    if (before < placesKnown_) {
        places_.try_emplace(Query<IUnknown>(object).Get(), part);
        ++placesKnown_;
    }
    parts_.Add(Held(part, std::move(object)));
}

void HeldParts::Replace(size_t first, size_t removed, size_t inserted, std::vector<ComPtr<IGeometry>> objects) {
    if (parts_.Within(0, first).size() < placesKnown_) Forget();
    parts_.Replace(first, removed, inserted);
    for (auto& object : objects) parts_.Add(Held(first++, std::move(object)));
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
    TakeBack();
    for (HeldPart& part : parts_.All()) {
        part.hasNews = part.MayHaveNews();
        Check(part.object->PutSpatialReference(reference));
        part.revision = RevisionOf(part);
    }
}

static bool IsHeldByOthers(const HeldPart& part) {
    const auto isShared = [](const Identity& identity) { return identity.Outer() || identity.Count() > 1; };
    if (part.ring) return isShared(part.ring->OwnIdentity()) || part.ring->Store().HasObjects();
    return !part.patch || isShared(part.patch->OwnIdentity()) || part.patch->HasPointObjects();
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
        part.revision = RevisionOf(part);
    }
}

}  // namespace ZEPH
