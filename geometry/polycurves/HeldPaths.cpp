#include "geometry/polycurves/HeldPaths.h"

#include <algorithm>

#include "geometry/paths/PathBase.h"

namespace ZEPH {

bool HeldPath::HasLeft() const { return object->Holders().HasLeft(stay); }

bool HeldPath::IsHeldByOthers() const {
    const Identity& identity = object->OwnIdentity();
    SegmentStore& segments = object->Store();
    // An object whose segments callers hold, or do not meet, says more than the arrays can.
    return identity.Outer() || object->Holders().IsHeldByOthers(object.Get(), identity.Count()) ||
           segments.HasObjects() || segments.HasLooseEnds();
}

void HeldPaths::Assign(SparseList<HeldPath> paths) { SparseList::operator=(std::move(paths)); }

// Callers mostly change one path after the other: where only one has told of anything, and that is a part, there is no need to
// look at the others.
std::span<HeldPath> HeldPaths::WithNews(Look look) {
    if (look == Look::AtSegments && areSomeOpen_) return All();
    const uint64_t news = PathBase::Changes() - seenChanges_;
    if (news == 0) return {};
    HeldPath* const path = news == 1 && !hasTwins_ ? Find(PathBase::PlaceOfLastChange()) : nullptr;
    const bool isIt = path && (path->object->LastRevision() != path->revision ||
                               (path->object->Store().HasObjects() && !path->isOpen));
    return isIt ? std::span(path, 1) : All();
}

void HeldPaths::Accept(HeldPath& path, ISpatialReference2* reference) {
    path.points = static_cast<uint32_t>(path.object->Store().PointCount());
    path.revision = path.object->LastRevision();
    path.isRead = false;
    path.stay = path.object->Holders().Join(reference);
    path.isOpen = path.object->Store().HasObjects();
    path.object->placeHint = path.index;
    areSomeOpen_ |= path.isOpen;
    if (!hasTwins_) seenChanges_ = PathBase::Changes();
}

void HeldPaths::HaveSeen(std::span<HeldPath> paths) {
    if (paths.size() == All().size()) areSomeOpen_ = false;
    for (HeldPath& path : paths) {
        path.isOpen = path.object->Store().HasObjects();
        path.object->placeHint = path.index;  // others may have been removed before it
        areSomeOpen_ |= path.isOpen;
    }
    seenChanges_ = PathBase::Changes();
}

std::optional<size_t> HeldPaths::PlaceOf(PathBase& path) {
    const HeldPath* found = Find(path.placeHint);
    if (!found || found->object.Get() != &path) {
        const auto isIt = [&](const HeldPath& held) { return held.object.Get() == &path; };
        const auto place = std::ranges::find_if(All(), isIt);
        if (place == All().end()) return std::nullopt;
        found = &*place;
    }
    path.placeHint = found->index;
    return found->index;
}

void HeldPaths::LookForTwins(const std::vector<ComPtr<PathBase>>& inserted, size_t first, size_t removed) {
    if (hasTwins_) return;
    std::vector<const PathBase*> known;
    for (const auto& path : inserted) known.push_back(path.Get());
    std::ranges::sort(known);
    hasTwins_ = std::ranges::adjacent_find(known) != known.end();
    const auto hasBeenPart = [](const ComPtr<PathBase>& path) { return path->placeHint != SIZE_MAX; };
    if (hasTwins_ || std::ranges::none_of(inserted, hasBeenPart)) return;
    hasTwins_ = std::ranges::any_of(All(), [&](const HeldPath& path) {
        const bool goes = path.index >= first && path.index < first + removed;
        return std::ranges::binary_search(known, path.object.Get()) && !goes;
    });
}

}  // namespace ZEPH
