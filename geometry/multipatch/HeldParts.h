// The parts of a multipatch that callers hold as objects: those that they have brought, and copies of those that they have
// asked for. What they change there counts once the multipatch reads it.

#pragma once

#include <optional>
#include <unordered_map>

#include "geometry/base/Membership.h"
#include "geometry/base/SparseList.h"
#include "geometry/paths/PathBase.h"
#include "zeph/ComPtr.h"
#include "zeph/Geometry.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class SharedPatch;

struct HeldPart {
    HeldPart(size_t index, ComPtr<IGeometry> object);

    bool MayHaveNews() const;  // only rings tell whether they have any

    size_t index;
    ComPtr<IGeometry> object;
    // What it is: one of the library's own rings, or triangles. Whoever takes it to another reference takes it out.
    PathBase* ring;
    SharedPatch* patch;
    ComPtr<Stay<PathBase>> ringStay;
    ComPtr<Stay<IClone>> patchStay;
    uint64_t revision = 0;  // when the multipatch last took notice of it
    bool hasNews = false;   // it had changed by then, and has not been read since
};

class HeldParts {
public:
    bool IsEmpty() const { return parts_.IsEmpty(); }
    std::span<HeldPart> All() { return parts_.All(); }

    // The object that is this part, or null.
    ComPtr<IGeometry> Get(size_t part);
    void Add(size_t part, ComPtr<IGeometry> object);
    // Follows the parts, where others have taken the place of some. Once there is room for their objects, it cannot fail.
    void MakeRoomFor(size_t more) { parts_.MakeRoomFor(more); }
    void Replace(size_t first, size_t removed, size_t inserted, std::vector<HeldPart> held) noexcept;

    std::optional<size_t> Find(IUnknown& object);  // by its identity

    // In the place of objects that have left stands what they were.
    void TakeNotice();
    void PutSpatialReference(ISpatialReference* reference);  // they go along, and leave other wholes that hold them
    // After the multipatch, aware of this, has read them. Those that nobody else holds are let go, unless they know more.
    void HaveBeenRead(uint32_t awareness);

private:
    void Forget() {
        places_.clear();
        placesKnown_ = 0;
    }

    SparseList<HeldPart> parts_;
    std::unordered_map<IUnknown*, size_t> places_;  // by identity, of the first `placesKnown_` objects
    size_t placesKnown_ = 0;                        // grows when somebody looks for a part
};

}  // namespace ZEPH
