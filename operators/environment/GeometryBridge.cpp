/*
 * Lets callers pass SAFEARRAYs to methods that want a count and a plain array. PassObjects locks
 * an array and hands in its elements, ReceiveObjects collects what a method gives out and then
 * swaps it into the array, and PassRecords opens arrays of structs or doubles as a view. The count
 * is the length of the array, so the caller sizes it before the call. A null target is refused
 * before the array is looked at, and otherwise the target's own result comes back.
 */
#include "operators/environment/GeometryEnvironment.h"
#include "platform/com/ArrayView.h"
#include "zeph/Collections.h"
#include "zeph/ComPtr.h"
#include "zeph/Enumerators.h"
#include "zeph/Points.h"
#include "zeph/Polycurves.h"
#include "zeph/Segments.h"

namespace ZEPH {

// An array of objects, locked as long as this lives.
class LockedObjects {
public:
    // Throws FailedCall for whatever isn't a one-dimensional array of IUnknown or IDispatch
    // pointers, so it belongs inside an AtBoundary.
    explicit LockedObjects(SAFEARRAY** array) {
        if (!array || !*array) throw FailedCall{E_POINTER};
        const bool holdsObjects = (*array)->type == VT_UNKNOWN || (*array)->type == VT_DISPATCH;
        if ((*array)->dimensions != 1 || !holdsObjects) throw FailedCall{E_INVALIDARG};
        void* data = nullptr;
        if (Failed(SafeArrayAccessData(*array, &data))) throw FailedCall{E_INVALIDARG};
        array_ = *array;
        elements_ = {static_cast<IUnknown**>(data), array_->elements};
        // The destructor doesn't run for an object whose constructor throws, so the lock has to be
        // given back by hand here.
        if (!data) {
            SafeArrayUnaccessData(array_);
            throw FailedCall{E_INVALIDARG};
        }
    }
    // A copy would unlock the same array a second time.
    LockedObjects(const LockedObjects&) = delete;
    LockedObjects& operator=(const LockedObjects&) = delete;
    // Needs no null check: an object that got through its constructor has a locked array.
    ~LockedObjects() { SafeArrayUnaccessData(array_); }

    int32_t Count() const { return static_cast<int32_t>(elements_.size()); }

    // From here on each element is this interface of the same object.
    template <class I>
    I** As() {
        // Different interfaces of one object can have different addresses, so the pointers
        // themselves are exchanged in the caller's array. The new reference is taken before the
        // old one is released, so the object can't vanish in between and the array owns one
        // reference per element throughout. If a later element fails, the earlier ones stay
        // exchanged, still with one reference each.
        for (IUnknown*& element : elements_) {
            if (!element) throw FailedCall{E_POINTER};
            ComPtr<I> wanted = Query<I>(element);
            if (!wanted) throw FailedCall{E_NOINTERFACE};
            element->Release();
            element = wanted.Detach();
        }
        return reinterpret_cast<I**>(elements_.data());
    }

    // What fill(objects) hands out takes the place of the elements. On a failure they stay.
    template <class I, class Fill>
    HRESULT Receive(Fill&& fill) {
        // Starts out as nulls. Slots that a successful fill leaves alone therefore become null in
        // the array too, and their old objects are released.
        std::vector<I*> received(elements_.size());
        const HRESULT result = fill(received.data());
        for (size_t i = 0; i < received.size(); ++i) {
            IUnknown* object = received[i];
            // On success `object` is the old element after the swap, on failure it is what fill
            // handed out before it gave up. Either way the release below drops the reference that
            // nobody keeps.
            if (!Failed(result)) std::swap(elements_[i], object);
            if (object) object->Release();
        }
        return result;
    }

private:
    SAFEARRAY* array_ = nullptr;
    std::span<IUnknown*> elements_;
};

// call(count, elements)
template <class I, class Call>
static HRESULT PassObjects(IUnknown* target, SAFEARRAY** array, Call&& call) {
    if (!target) return E_POINTER;
    return AtBoundary([&] {
        // Holds the lock until the target's method has returned, as that method works directly on
        // the array's memory.
        LockedObjects objects(array);
        return call(objects.Count(), objects.As<I>());
    });
}

// call(count, received) gets a buffer of nulls instead of the array, so the array may hold nulls
// or older objects beforehand, and a failed call leaves it as it was.
template <class I, class Call>
static HRESULT ReceiveObjects(IUnknown* target, SAFEARRAY** array, Call&& call) {
    if (!target) return E_POINTER;
    return AtBoundary([&] {
        LockedObjects objects(array);
        return objects.Receive<I>([&](I** received) { return call(objects.Count(), received); });
    });
}

// call(count, records) gets the view's own memory, not a copy. It isn't const, so the same helper
// serves methods that read records and those that write them.
template <class Record, class Call>
static HRESULT PassRecords(IUnknown* target, SAFEARRAY** array, Call&& call) {
    if (!target) return E_POINTER;
    ArrayView<Record> records;
    const HRESULT opened = records.Open(array);
    // `records` outlives the call, so the memory stays open while the target uses it.
    return Failed(opened) ? opened : call(static_cast<int32_t>(records.Elements().size()), records.Elements().data());
}

// Geometries

HRESULT GeometryEnvironment::QueryGeometries(IGeometryCollection* target, int32_t index, SAFEARRAY** geometries) {
    return ReceiveObjects<IGeometry>(target, geometries, [&](int32_t count, IGeometry** received) {
        return target->QueryGeometries(index, count, received);
    });
}

HRESULT GeometryEnvironment::QueryGeometriesAgain(IGeometryCollection* target, int32_t index, SAFEARRAY** geometries) {
    // Shares the path of QueryGeometries, so a change there shows here too.
    return QueryGeometries(target, index, geometries);
}

HRESULT GeometryEnvironment::AddGeometries(IGeometryCollection* target, SAFEARRAY** geometries) {
    // The elements are exchanged for their IGeometry interface in the caller's array first. A null
    // element fails with E_POINTER and one that isn't a geometry with E_NOINTERFACE, both before
    // the target is called.
    return PassObjects<IGeometry>(target, geometries, [&](int32_t count, IGeometry** elements) {
        return target->AddGeometries(count, elements);
    });
}

HRESULT GeometryEnvironment::InsertGeometries(IGeometryCollection* target, int32_t index, SAFEARRAY** geometries) {
    return PassObjects<IGeometry>(target, geometries, [&](int32_t count, IGeometry** elements) {
        return target->InsertGeometries(index, count, elements);
    });
}

HRESULT GeometryEnvironment::SetGeometries(IGeometryCollection* target, SAFEARRAY** geometries) {
    return PassObjects<IGeometry>(target, geometries, [&](int32_t count, IGeometry** elements) {
        return target->SetGeometries(count, elements);
    });
}

// Points

HRESULT GeometryEnvironment::QueryPoints(IPointCollection* target, int32_t index, SAFEARRAY** points) {
    // Despite being a query this passes objects in: the target gets the points that the array
    // already holds, so each slot needs one beforehand. GetPoints is the counterpart that takes
    // points out into the slots.
    return PassObjects<IPoint>(
        target, points, [&](int32_t count, IPoint** elements) { return target->QueryPoints(index, count, elements); });
}

HRESULT GeometryEnvironment::InsertPoints(IPointCollection* target, int32_t index, SAFEARRAY** points) {
    return PassObjects<IPoint>(
        target, points, [&](int32_t count, IPoint** elements) { return target->InsertPoints(index, count, elements); });
}

HRESULT GeometryEnvironment::AddPoints(IPointCollection* target, SAFEARRAY** points) {
    return PassObjects<IPoint>(target, points,
                               [&](int32_t count, IPoint** elements) { return target->AddPoints(count, elements); });
}

HRESULT GeometryEnvironment::SetPoints(IPointCollection* target, SAFEARRAY** points) {
    return PassObjects<IPoint>(target, points,
                               [&](int32_t count, IPoint** elements) { return target->SetPoints(count, elements); });
}

HRESULT GeometryEnvironment::GetPoints(IPointCollection3* target, int32_t index, SAFEARRAY** points) {
    // The slots may be null on entry. On success they hold what the target gave out, and older
    // points in them are released.
    return ReceiveObjects<IPoint>(
        target, points, [&](int32_t count, IPoint** received) { return target->GetPoints(index, count, received); });
}

HRESULT GeometryEnvironment::ReplacePoints(IPointCollection2* target, int32_t index, int32_t removeCount,
                                           SAFEARRAY** points) {
    return PassObjects<IPoint>(target, points, [&](int32_t count, IPoint** elements) {
        // The target wants the number of new points before the number to remove, the other way
        // round from this method's caller. Both are int32_t, so the compiler wouldn't notice a
        // swap.
        return target->ReplacePoints(index, count, removeCount, elements);
    });
}

HRESULT GeometryEnvironment::AddWKSPoints(IPointCollection* target, SAFEARRAY** points) {
    return PassRecords<WKSPoint>(
        target, points, [&](int32_t count, const WKSPoint* records) { return target->AddWKSPoints(count, records); });
}

HRESULT GeometryEnvironment::SetWKSPoints(IPointCollection* target, SAFEARRAY** points) {
    return PassRecords<WKSPoint>(
        target, points, [&](int32_t count, const WKSPoint* records) { return target->SetWKSPoints(count, records); });
}

HRESULT GeometryEnvironment::QueryWKSPoints(IPointCollection* target, int32_t index, SAFEARRAY** points) {
    // The target writes straight into the caller's array. There is no buffer in between as there
    // is for objects.
    return PassRecords<WKSPoint>(target, points, [&](int32_t count, WKSPoint* records) {
        return target->QueryWKSPoints(index, count, records);
    });
}

HRESULT GeometryEnvironment::InsertWKSPoints(IPointCollection2* target, int32_t index, SAFEARRAY** points) {
    return PassRecords<WKSPoint>(target, points, [&](int32_t count, const WKSPoint* records) {
        return target->InsertWKSPoints(index, count, records);
    });
}

HRESULT GeometryEnvironment::AddWKSPointZs(IPointCollection4* target, SAFEARRAY** points) {
    return PassRecords<WKSPointZ>(
        target, points, [&](int32_t count, const WKSPointZ* records) { return target->AddWKSPointZs(count, records); });
}

HRESULT GeometryEnvironment::SetWKSPointZs(IPointCollection4* target, SAFEARRAY** points) {
    return PassRecords<WKSPointZ>(
        target, points, [&](int32_t count, const WKSPointZ* records) { return target->SetWKSPointZs(count, records); });
}

HRESULT GeometryEnvironment::QueryWKSPointZs(IPointCollection4* target, int32_t index, SAFEARRAY** points) {
    // As with QueryWKSPoints, the array's length decides how many positions are asked for,
    // starting at `index`.
    return PassRecords<WKSPointZ>(target, points, [&](int32_t count, WKSPointZ* records) {
        return target->QueryWKSPointZs(index, count, records);
    });
}

HRESULT GeometryEnvironment::InsertWKSPointZs(IPointCollection4* target, int32_t index, SAFEARRAY** points) {
    return PassRecords<WKSPointZ>(target, points, [&](int32_t count, const WKSPointZ* records) {
        return target->InsertWKSPointZs(index, count, records);
    });
}

// Segments

HRESULT GeometryEnvironment::AddSegments(ISegmentCollection* target, SAFEARRAY** segments) {
    return PassObjects<ISegment>(
        target, segments, [&](int32_t count, ISegment** elements) { return target->AddSegments(count, elements); });
}

HRESULT GeometryEnvironment::InsertSegments(ISegmentCollection* target, int32_t index, SAFEARRAY** segments) {
    return PassObjects<ISegment>(target, segments, [&](int32_t count, ISegment** elements) {
        return target->InsertSegments(index, count, elements);
    });
}

HRESULT GeometryEnvironment::ReplaceSegments(ISegmentCollection* target, int32_t index, int32_t removeCount,
                                             SAFEARRAY** segments) {
    return PassObjects<ISegment>(target, segments, [&](int32_t count, ISegment** elements) {
        // The same order as in ReplacePoints: first the number of new segments, taken from the
        // array, then the number to remove.
        return target->ReplaceSegments(index, count, removeCount, elements);
    });
}

HRESULT GeometryEnvironment::SetSegments(ISegmentCollection* target, SAFEARRAY** segments) {
    return PassObjects<ISegment>(
        target, segments, [&](int32_t count, ISegment** elements) { return target->SetSegments(count, elements); });
}

HRESULT GeometryEnvironment::DensifySegment(ISegment* target, double maxDeviation, int32_t* count, SAFEARRAY** lines) {
    // Checked here because it goes to the target as it is, outside what the helpers check.
    if (!count) return E_POINTER;
    return ReceiveObjects<ILine>(target, lines, [&](int32_t capacity, ILine** received) {
        // The array's length is only the capacity, and `count` is separate. With room for ten and
        // four lines handed out, slots 4 to 9 end up null.
        return target->Densify(capacity, maxDeviation, count, received);
    });
}

HRESULT GeometryEnvironment::SplitDivideByLength(ISegment* target, double first, double step, VARIANT_BOOL asRatio,
                                                 int32_t* count, SAFEARRAY** pieces) {
    if (!count) return E_POINTER;
    // The target has no parameter for the capacity here, so `count` carries it in. What the caller
    // had in `count` is overwritten, but only once the array has been accepted.
    return ReceiveObjects<ISegment>(target, pieces, [&](int32_t capacity, ISegment** received) {
        *count = capacity;
        return target->SplitDivideByLength(first, step, asRatio, count, received);
    });
}

HRESULT GeometryEnvironment::SplitAtDistances(IPolycurve2* target, SAFEARRAY** distances, VARIANT_BOOL asRatio,
                                              VARIANT_BOOL createParts, IEnumSplitPoint** splitPoints) {
    // The distances have to be an array of doubles. The remaining arguments, `splitPoints` among
    // them, go to the target unchecked.
    return PassRecords<double>(target, distances, [&](int32_t count, const double* records) {
        return target->SplitAtDistances(count, records, asRatio, createParts, splitPoints);
    });
}

}  // namespace ZEPH
