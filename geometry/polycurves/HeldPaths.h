// The paths and rings that stand for parts of a polyline or polygon, as long as callers hold them or their segments. They tell
// which of them may have changed since the polycurve last looked.

#pragma once

#include <optional>
#include <vector>

#include "geometry/base/Membership.h"
#include "geometry/base/SparseList.h"
#include "zeph/ComPtr.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class PathBase;

struct HeldPath {
    bool HasLeft() const;         // somebody has taken it to another reference
    bool IsHeldByOthers() const;  // or says more than arrays can

    size_t index;
    ComPtr<PathBase> object;
    // When the polycurve last took notice of it:
    uint64_t revision = 0;
    uint32_t points = 0;
    bool isOpen = false;  // callers hold segments of it, and can change it without its knowing
    bool isRead = false;  // the arrays say what it says
    ComPtr<Stay<PathBase>> stay{};
};

class HeldPaths : public SparseList<HeldPath> {
public:
    void Assign(SparseList<HeldPath> paths);

    // To look at single segments, too, takes longer. Without it, the numbers of vertices are right all the same.
    enum class Look : uint8_t { AtPaths, AtSegments };
    std::span<HeldPath> WithNews(Look look);
    // What a path says from now on is known. The reference is the polycurve's.
    void Accept(HeldPath& path, ISpatialReference2* reference);
    void HaveSeen(std::span<HeldPath> paths);

    // Where the object stands among the parts, if it does.
    std::optional<size_t> PlaceOf(PathBase& path);
    // Comes before parts are replaced: callers may bring an object that is another part already, or bring it twice.
    void LookForTwins(const std::vector<ComPtr<PathBase>>& inserted, size_t first, size_t removed);

private:
    bool areSomeOpen_ = false;
    bool hasTwins_ = false;     // some object is more than one part
    uint64_t seenChanges_ = 0;  // PathBase::Changes() when the polycurve last took notice
};

}  // namespace ZEPH
