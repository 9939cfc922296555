/*
 * Walks the vertices of one curve geometry by a single running index, which the CurveSource
 * translates into part and vertex numbers and into coordinates. The base enumerator keeps the
 * position; a put reads the whole record there, edits it and writes it back into the geometry. For
 * polylines and polygons, ResetToEnd also raises a flag that makes forward steps end at once.
 * Reset, SetAt and a Skip that does not go forward drop it again.
 */
#include "geometry/enumerators/VertexWalk.h"

#include "geometry/base/GeometryObject.h"
#include "geometry/base/VertexAwareness.h"
#include "geometry/enumerators/VertexEnumerator.h"
#include "geometry/points/Point.h"
#include "math/base/Numbers.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "zeph/Paths.h"

namespace ZEPH {

namespace {

class VertexWalk final : public VertexEnumerator<VertexWalk, IEnumVertex2> {
public:
    static constexpr ClassInfo kClass{NameUuid("EditEnumVertex"), u"EditEnumVertex", u"\"zeph.EditEnumVertex\""};

    // Members are initialised in the order of their declaration, so owner_ is already set when
    // isPath_ queries it. Declaring isPath_ first would break this.
    explicit VertexWalk(CurveSource& source)
        : source_(source), owner_(source.Geometry()), isPath_(static_cast<bool>(Query<IPath>(owner_))) {}

    int32_t Count() const { return source_.VertexCount(); }
    int32_t PartAt(int32_t i) const { return source_.LocateVertex(i).part; }
    int32_t IndexAt(int32_t i) const { return source_.LocateVertex(i).vertex; }
    bool StopsAtEnds() const { return !isPath_; }
    ComPtr<IPoint> PointAt(int32_t i) {
        auto point = Create<Point>();
        source_.ShowVertexIn(i, *point);
        return point;
    }
    bool QueryPointAt(int32_t i, IPoint* point) {
        source_.ShowVertexIn(i, *point);
        return true;
    }

    HRESULT QueryNextWKSPoint(WKSPoint* point, int32_t* part, int32_t* vertex) override {
        if (!point || !part || !vertex) return E_POINTER;
        return AtBoundary([&] {
            // This goes through the Skip below, so the flag from ResetToEnd ends this call too.
            // Without a next vertex the outputs are still overwritten, with kNoValue and -1.
            const bool moved = Skip(1) == S_OK && IsOnElement();
            const VertexLocation position = moved ? source_.LocateVertex(Current()) : VertexLocation{-1, -1};
            const VertexRecord value =
                moved ? source_.ValueOfVertex(Current()) : VertexRecord{kNoValue, kNoValue, kNoValue, kNoValue, 0};
            *point = {value.x, value.y};
            *part = position.part;
            *vertex = position.vertex;
            return moved ? S_OK : S_FALSE;
        });
    }

    // From its end, a polyline or polygon has nothing more to hand out but backwards.
    HRESULT ResetToEnd() override {
        const HRESULT result = VertexEnumerator::ResetToEnd();
        isAtEnd_ = result == S_OK && !isPath_;
        return result;
    }
    HRESULT Reset() override {
        isAtEnd_ = false;
        return VertexEnumerator::Reset();
    }
    HRESULT Skip(int32_t steps) override {
        // Zero steps do not count as forward: Skip(0) drops the flag, and the next forward step
        // goes to the base class again.
        if (isAtEnd_ && steps > 0) return S_FALSE;
        isAtEnd_ = false;
        return VertexEnumerator::Skip(steps);
    }

    // Beyond its last vertex stands the first of the next part that has one; -1 is the last of all.
    HRESULT SetAt(int32_t part, int32_t vertex) override {
        return AtBoundary([&] {
            isAtEnd_ = false;
            const int32_t count = Count();
            if (count == 0) return S_FALSE;
            if (part < 0 || part >= source_.PartCount()) return StandAt(count - 1);
            // The first vertex of the part, by halving.
            int32_t low = 0, high = count;
            // Relies on part numbers that never fall as the index grows. An empty part has no
            // vertex to find, so low ends at the first vertex of a later part, or at count when
            // none follows.
            while (low < high) {
                const int32_t middle = low + (high - low) / 2;
                if (PartAt(middle) < part) low = middle + 1;
                else high = middle;
            }
            const int32_t first = std::min(low, count - 1);
            // Doubling steps find an index beyond the part without probing each vertex. With parts
            // of 4, 0 and 3 vertices, SetAt(0, 9) starts at 0 and tries 1, 2 and 4, where part 2
            // begins.
            int32_t end = first + 1, step = 1;
            while (end < count && PartAt(end) == PartAt(first)) end = std::min(count, end + step), step *= 2;
            int32_t inside = first;
            // Here inside is in the part and end is not, or is count. Halving keeps that true
            // until they are neighbours, so inside becomes the part's last vertex: 3 in the
            // example above.
            while (inside + 1 < end) {
                const int32_t middle = inside + (end - inside) / 2;
                if (PartAt(middle) == PartAt(first)) inside = middle;
                else end = middle;
            }
            // An index outside the part lands on its last vertex. Only -1 asks for that one on
            // purpose and gets S_OK; SetAt(0, 9) stands at 3 and returns S_FALSE.
            const bool isThere = vertex >= 0 && vertex <= inside - first;
            StandAt(isThere ? first + vertex : inside);
            return isThere || vertex == -1 ? S_OK : S_FALSE;
        });
    }
    HRESULT Clone(IEnumVertex** copy) override {
        return GiveMade(copy, [&] { return Create<VertexWalk>(*this); });
    }

    // NaN keeps the coordinate.
    HRESULT PutX(double x) override {
        return Change([x](VertexRecord& v) { v.x = HasValue(x) ? x : v.x; });
    }
    HRESULT PutY(double y) override {
        return Change([y](VertexRecord& v) { v.y = HasValue(y) ? y : v.y; });
    }
    HRESULT PutZ(double z) override { return PutKnown(kVertexZ, z); }
    HRESULT PutM(double m) override { return PutKnown(kVertexM, m); }
    // The ID travels as a double, which holds each int32_t exactly, and PutAttribute turns it
    // back.
    HRESULT PutID(int32_t id) override { return PutKnown(kVertexID, id); }
    HRESULT PutAttribute(VertexAttributeType type, double value) override {
        return Change([=](VertexRecord& v) {
            if (type == kVertexZ) v.z = value;
            if (type == kVertexM) v.m = value;
            if (type == kVertexID) v.id = ToInt32(value);
        });
    }

private:
    // Awareness is checked only on this way; a direct call of PutAttribute writes without asking.
    HRESULT PutKnown(VertexAttributeType type, double value) {
        return AttributeAwareness(owner_.Get()) & type ? PutAttribute(type, value)
                                                       : Report<IEnumVertex>(NotAwareOf(type));
    }
    template <class Edit>
    HRESULT Change(Edit&& edit) {
        return AtBoundary([&] {
            // Off a vertex there is nothing to edit, and the put still succeeds.
            if (!IsOnElement()) return S_OK;
            VertexRecord value = source_.ValueOfVertex(Current());
            edit(value);
            source_.PutValueOfVertex(Current(), value);
            return S_OK;
        });
    }

    // A bare reference, valid only as long as owner_ holds the geometry that the source lies in.
    // Clones refer to the same source and hold the owner as well.
    CurveSource& source_;  // within the owner
    const ComPtr<IGeometry> owner_;
    const bool isPath_;
    bool isAtEnd_ = false;
};

}  // namespace

ComPtr<IEnumVertex> EnumerateVertices(CurveSource& source) { return Create<VertexWalk>(source); }

}  // namespace ZEPH
