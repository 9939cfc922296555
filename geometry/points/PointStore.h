// The points of a multipoint, or of a part of a surface. They are plain arrays until somebody brings a point object or
// asks for one. From then on the object is the vertex: whoever changes it changes the geometry. Objects that nobody else
// holds any more stay, but are not looked at again before they are handed out or changed: to ask for all vertices costs a
// look at those that callers hold.
//
// Indexes are taken on trust. Whatever fails throws FailedCall or std::bad_alloc.

#pragma once

#include <optional>

#include "geometry/base/Membership.h"
#include "geometry/base/VertexArrays.h"
#include "math/base/Envelopes.h"
#include "zeph/ComPtr.h"
#include "zeph/Enumerators.h"
#include "zeph/Points.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

class Point;

class PointStore {
public:
    // The reference is the owner's; every point object shares it. While there is none, the first objects bring theirs.
    explicit PointStore(ComPtr<ISpatialReference2>& reference) : reference_(reference) {}
    PointStore(const PointStore&) = delete;
    PointStore& operator=(const PointStore&) = delete;

    size_t Count() const { return vertices_.Count(); }
    bool HasObjects() const { return !objects_.empty(); }
    uint32_t Awareness() const { return awareness_; }  // mask of VertexAttributeType

    // The vertices as they are now, whatever callers have done to their points; of a range, only those are up to date.
    const VertexArrays& Vertices() { return Vertices(0, Count()); }
    const VertexArrays& Vertices(size_t first, size_t count);

    // Kept until the store changes, and only while nobody holds its points.
    const WKSEnvelope& Extent();
    const AttributeSummary& Summary();
    void ForgetSummaries();

    void QueryEnvelope(IEnvelope& envelope);

    // The object that is this vertex, a new one that only looks like it, and the caller's made to look like it.
    ComPtr<IPoint> PointAt(size_t i);
    ComPtr<Point> CopyOf(size_t i);
    void QueryPoint(size_t i, IPoint* point);

    // New vertices in the place of some. The objects that come in go to the reference, and take over the awareness.
    void Replace(size_t first, size_t removed, VertexArrays inserted);
    void Replace(size_t first, size_t removed, std::vector<ComPtr<IPoint>> inserted);
    void Assign(VertexArrays vertices) { Replace(0, Count(), std::move(vertices)); }
    void Update(size_t i, IPoint& source);  // takes over its position and attributes
    void PutX(size_t i, double x);
    void PutY(size_t i, double y);
    void PutAttribute(size_t i, VertexAttributeType type, double value);
    void Keep(std::span<const int32_t> indexes);  // these, in this order
    void RemoveEmpty() noexcept;                  // as the arrays have it, so right after an Edit

    // The same vertices with other points or attributes: changed in the arrays, and then in the objects.
    template <class Change>
    void Edit(Change&& change) {
        if (HasObjects()) {  // they stay as they are if the change fails
            VertexArrays changed = Vertices();
            change(changed);
            return PutVertices(std::move(changed));
        }
        change(vertices_);
        ForgetSummaries();
    }
    void PutVertices(VertexArrays changed) {
        vertices_ = std::move(changed);
        Publish();
    }

    uint32_t AwarenessAt(size_t i) const;  // whoever holds an object may have changed its own
    void PutAwareness(uint32_t mask);
    // The objects go to other references with the owner, and leave other geometries that hold them: at the latest when the
    // vertices are known that they will have there, and once the owner has the reference.
    void Leave();
    void LeaveFor(ISpatialReference* target);  // comes before the owner goes there, as it takes memory
    void ShareReference();

private:
    struct Held {
        Held() = default;
        Held(ComPtr<IPoint> point,
             ISpatialReference2* reference);  // of the owner; the point is one of the library's own
        explicit operator bool() const { return object.operator bool(); }

        ComPtr<IPoint> object;
        ComPtr<Stay<IPoint>> stay;
        bool isLetGo = false;  // nobody else can have changed it since the arrays took it over
    };

    IPoint* ObjectAt(size_t i) const { return objects_.empty() ? nullptr : objects_[i].object.Get(); }
    IPoint* ObjectToChange(size_t i);
    bool MayHaveNews() const { return mayHaveNews_ && HasObjects(); }
    void Read(size_t i);
    static bool IsLetGo(const Held& held);
    template <class Change>
    void ForEachAlone(Change&& change);
    void Publish();
    void Adopt(Point& point) const;
    void PutReference(Point& point) const;

    ComPtr<ISpatialReference2>& reference_;
    uint32_t awareness_ = 0;
    VertexArrays vertices_;      // out of date where somebody may have changed an object
    std::vector<Held> objects_;  // empty, or one for each vertex, mostly none
    bool mayHaveNews_ = false;   // some of them have not been let go
    std::optional<WKSEnvelope> extent_;
    std::optional<AttributeSummary> summary_;
};

// The points as they are now.
VertexRecord VertexOf(IPoint& point);
VertexArrays VerticesOf(std::span<const ComPtr<IPoint>> points);
// Where they lie in this reference.
VertexRecord VertexOf(IPoint& point, ISpatialReference* reference);
VertexArrays VerticesOf(std::span<const ComPtr<IPoint>> points, ISpatialReference* reference);

// A walk over all points, or over those with the given indexes. It keeps the owner, who hears of changes made on the
// way as IGeometryCollection::GeometriesChanged.
ComPtr<IEnumVertex> EnumerateVertices(PointStore& store, IUnknown& owner);
ComPtr<IEnumVertex> EnumerateVertices(PointStore& store, IUnknown& owner, std::vector<int32_t> indexes);

}  // namespace ZEPH
