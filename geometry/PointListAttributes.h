// Heights, measures and IDs of a list of points. The list is aware of them, and all its points with it.

#pragma once

#include "geometry/PointList.h"
#include "zeph/VertexAttributes.h"

namespace ZEPH {

inline constexpr Failure kInvalidAttributesToClear = InvalidArgument(344);

// Bits that no vertex attribute has, of masks and types.
inline constexpr uint32_t kNoVertexAttribute = 0x2F;

// Types may also come as the modifiers of shape buffers.
constexpr VertexAttributeType PlainType(VertexAttributeType type) {
    // Modifiers have the attribute bits in the top byte of the word, plain types in the lowest. So
    // 0x40000000 becomes 0x40, and 0x40 stays as it is.
    return static_cast<VertexAttributeType>(type > 0xFF ? type >> 24 : type);
}

// Puts the attribute interfaces on top of a list class that owns store_. Changes of values go
// through Done of the base, mostly by way of EditAttributes, while reading methods run in
// AtBoundary. As Base is a template parameter, its members need this-> or a using declaration.
template <class Base>
class PointListAttributes : public Base {
public:
    // IAttributeAwareness, IZAware, IMAware and IPointIDAware

    HRESULT GetAttributeAwareness(uint32_t* mask) override { return GiveMask(mask, store_.Awareness()); }
    HRESULT PutAttributeAwareness(uint32_t mask) override {
        if (mask > 0xFF) return this->template Report<IAttributeAwareness>(kInvalidAwareness);
        // Bits within the byte that stand for no attribute are dropped silently, unlike in
        // ClearAttributeValues, which refuses them. An unchanged mask does not touch the store.
        mask &= kAllVertexAttributes;
        if (mask != store_.Awareness()) store_.PutAwareness(mask);
        return S_OK;
    }
    HRESULT QueryAttributesWithValues(uint32_t* mask) override {
        // Here one point with a value is enough. The next method wants a value at every point and
        // awareness as well.
        return AtBoundary([&] { return GiveMask(mask, Summarize(store_.Vertices()).some); });
    }
    HRESULT QueryAttributesWithValuesAtBothEnds(uint32_t* mask) override {
        return AtBoundary([&] { return GiveMask(mask, store_.Summary().every & store_.Awareness()); });
    }
    HRESULT ClearAttributeValues(uint32_t mask) override {
        if (mask & kNoVertexAttribute) return this->template Report<IAttributeAwareness>(kInvalidAttributesToClear);
        return EditAttributes([mask](VertexArrays& vertices) { vertices.Clear(mask); });
    }
    HRESULT DropAttributeBlock() override {
        // The values go first and the awareness after them. If clearing fails, the awareness stays
        // as it was.
        const HRESULT result = ClearAttributeValues(kAllVertexAttributes);
        return Failed(result) ? result : PutAttributeAwareness(0);
    }

    // Whether no point lacks a value.
    bool HasValid(VertexAttributeType type) { return (store_.Summary().every & store_.Awareness() & type) != 0; }
    // A list that is not aware of the attribute gives a failure here, not the answer no.
    // HasValidAttributes answers no instead.
    HRESULT HasValidZs(VARIANT_BOOL* valid) override { return AnswerValid<IZAware>(kVertexZ, kNotZAware, valid); }
    HRESULT HasValidMs(VARIANT_BOOL* valid) override { return AnswerValid<IMAware>(kVertexM, kNotMAware, valid); }
    HRESULT HasValidIDs(VARIANT_BOOL* valid) override { return AnswerValid<IPointIDAware>(kVertexID, kNotIdAware, valid); }

    // IVertexAttribute

    HRESULT HasValidAttributes(VertexAttributeType type, VARIANT_BOOL* valid) override {
        return AtBoundary([&] { return Answer(valid, HasValid(PlainType(type))); });
    }
    HRESULT QueryAttributeLow(VertexAttributeType type, double* low) override {
        return AtBoundary([&] { return Give(low, End(store_.Summary().ranges.low, type)); });
    }
    HRESULT QueryAttributeHigh(VertexAttributeType type, double* high) override {
        return AtBoundary([&] { return Give(high, End(store_.Summary().ranges.high, type)); });
    }
    HRESULT MultiplyAttribute(VertexAttributeType type, double factor) override {
        // An empty list is turned away before Done, so no edit is begun for it.
        if (store_.Count() == 0) return GEOMETRY_E_EMPTY;
        return EditAttributes([=](VertexArrays& vertices) { vertices.Multiply(PlainType(type), factor); });
    }
    HRESULT OffsetAttribute(VertexAttributeType type, double offset) override {
        if (store_.Count() == 0) return GEOMETRY_E_EMPTY;
        return EditAttributes([=](VertexArrays& vertices) { vertices.Offset(PlainType(type), offset); });
    }
    HRESULT InterpolateAttributesBetween(VertexAttributeType, int32_t, int32_t, int32_t, int32_t) override {
        return E_NOTIMPL;                          // points have no way between them
    }
    HRESULT ExtrapolateAttributes(VertexAttributeType, Extrapolation, int32_t, int32_t, int32_t, int32_t) override {
        return E_NOTIMPL;
    }
    HRESULT CalculateNonSimpleAttributes(VertexAttributeType) override { return E_NOTIMPL; }
    HRESULT InterpolateAttributesFromCurve(ICurve*) override { return E_NOTIMPL; }

    // IPointCollection6

    HRESULT PutVertexAttributeAt(int32_t index, VertexAttributeType type, double value) override {
        if (type & kNoVertexAttribute) return this->template Report<IPointCollection6>(kInvalidAwareness);
        return this->Done([&] {
            const size_t i = IndexOrLast(index);
            // This throws, so it has to stand inside Done, and it comes before the store is
            // written.
            CheckAwareness(type);
            store_.PutAttribute(i, type, value);
        });
    }
    HRESULT GetVertexAttributeAt(int32_t index, VertexAttributeType type, double* value) override {
        if (!value) return E_POINTER;
        if (type & kNoVertexAttribute) return this->template Report<IPointCollection6>(kInvalidAwareness);
        return AtBoundary([&] {
            CheckAwareness(type);
            const size_t i = IndexOrLast(index);
            // The view covers a single vertex but is still indexed by the place in the list, hence
            // [i] and not [0].
            const VertexRecord vertex = store_.Vertices(i, 1)[i];
            *value = type == kVertexZ ? vertex.z : type == kVertexM ? vertex.m : vertex.id;
            // The value is handed out even when the point has no coordinates; only the return code
            // tells that it is empty.
            return HasValue(vertex.x) ? S_OK : GEOMETRY_E_EMPTY;
        });
    }

protected:
    using Base::store_;

    bool IsAwareOf(VertexAttributeType type) const { return (store_.Awareness() & type) != 0; }

    template <class Edit>
    HRESULT EditAttributes(Edit&& edit) {
        // The store hands its vertex arrays to the edit, so the callers' functions need not know
        // how they are kept.
        return this->Done([&] { store_.Edit(edit); });
    }

    // IDs have no range.
    static double End(const VertexAttributeRecord& end, VertexAttributeType type) {
        // Whatever is neither M nor ID is answered with the height.
        return PlainType(type) == kVertexM ? end.m : PlainType(type) == kVertexID ? kNoValue : end.z;
    }

private:
    static HRESULT GiveMask(uint32_t* out, uint32_t mask) {
        if (!out) return E_POINTER;
        *out = mask;
        // An empty mask is still a success, told apart by S_FALSE.
        return mask ? S_OK : S_FALSE;
    }
    template <class I>
    HRESULT AnswerValid(VertexAttributeType type, const Failure& notAware, VARIANT_BOOL* valid) {
        if (!IsAwareOf(type)) return this->template Report<I>(notAware);
        return AtBoundary([&] { return Answer(valid, HasValid(type)); });
    }

protected:
    // Expects a single type. IsAwareOf is content with one matching bit, so a mixture passes as
    // soon as the list knows one of its types, and fails with E_FAIL when it knows none.
    void CheckAwareness(VertexAttributeType type) const {
        if (IsAwareOf(type)) return;
        throw FailedCall{type == kVertexZ    ? GEOMETRY_E_NOT_Z_AWARE
                         : type == kVertexM  ? GEOMETRY_E_NOT_M_AWARE
                         : type == kVertexID ? GEOMETRY_E_NOT_ID_AWARE
                                             : E_FAIL};
    }

private:
    size_t IndexOrLast(int32_t index) const {
        // The index -1 stands for the last point: with 5 points it becomes 4. Every other index
        // goes to IndexOf as it came.
        return IndexOf(index == -1 ? static_cast<int32_t>(store_.Count()) - 1 : index, store_.Count());
    }
};

}  // namespace ZEPH
