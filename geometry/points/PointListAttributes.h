// Heights, measures and IDs of a list of points. The list is aware of them, and all its points with it.

#pragma once

#include "geometry/base/UsableNumbers.h"
#include "geometry/points/PointList.h"
#include "zeph/VertexAttributes.h"

namespace ZEPH {

// Types may also come as the modifiers of shape buffers.
constexpr VertexAttributeType PlainType(VertexAttributeType type) {
    // A value above kLargestAttributeMask holds its type in the bits from 24 up, so 0x2000000
    // becomes 2. A smaller value is already a plain type and passes unchanged.
    return static_cast<VertexAttributeType>(type > kLargestAttributeMask ? type >> 24 : type);
}

// Changes of attributes tell the derived class through AttributesChange and then run inside Done,
// while reads run inside AtBoundary. Work that fails in either throws FailedCall, and the caller
// gets an HRESULT. Base must supply store_, Self, Done, Report and IsAwareOf.
template <class Base>
class PointListAttributes : public Base {
public:
    uint32_t Awareness() const { return store_.Awareness(); }
    // Whether no point lacks a value.
    bool HasValid(VertexAttributeType type) { return (store_.Summary().every & Awareness() & type) != 0; }

    // IAttributeAwareness, IZAware, IMAware and IPointIDAware. Bad masks are reported in the name that all lists share.

    HRESULT PutAttributeAwareness(uint32_t mask) override {
        // A mask above the limit is refused, while unknown bits below it are dropped by the next
        // step without an error.
        if (mask > kLargestAttributeMask) return PostOperatorError(IAttributeAwareness::Id, kInvalidAwareness);
        mask &= kAllVertexAttributes;
        // Putting the mask that is already there succeeds without entering Done or touching the
        // point objects.
        return mask == Awareness() ? S_OK : this->Done([&] { store_.PutAwareness(mask); });
    }
    // Of the points as they are now, even when the list has not heard of a change.
    HRESULT QueryAttributesWithValues(uint32_t* mask) override {
        // Awareness does not narrow this answer, unlike the one below: values that stayed in the
        // arrays after awareness was switched off still count.
        return AtBoundary([&] { return AnswerMask(mask, Summarize(store_.Vertices()).some); });
    }
    HRESULT QueryAttributesWithValuesAtBothEnds(uint32_t* mask) override {
        return AtBoundary([&] { return AnswerMask(mask, store_.Summary().every & Awareness()); });
    }
    HRESULT ClearAttributeValues(uint32_t mask) override {
        // This bit spoils the whole mask, so nothing is cleared even when other bits are good.
        if (mask & kNoVertexAttribute) return PostOperatorError(IAttributeAwareness::Id, kInvalidAttributesToClear);
        return EditAttributes([mask](VertexArrays& vertices) { vertices.Clear(mask); });
    }
    HRESULT DropAttributeBlock() override {
        return this->Done([&] {
            // Values go before awareness, because PutAwareness leaves the numbers in the arrays
            // and they would show again once awareness came back. If clearing fails, Check throws
            // and the mask stays as it was.
            Check(ClearAttributeValues(kAllVertexAttributes));
            store_.PutAwareness(0);
        });
    }

    HRESULT HasValidZs(VARIANT_BOOL* valid) override { return AnswerValid<IZAware>(kVertexZ, valid); }
    HRESULT HasValidMs(VARIANT_BOOL* valid) override { return AnswerValid<IMAware>(kVertexM, valid); }
    HRESULT HasValidIDs(VARIANT_BOOL* valid) override { return AnswerValid<IPointIDAware>(kVertexID, valid); }

    // IVertexAttribute

    HRESULT HasValidAttributes(VertexAttributeType type, VARIANT_BOOL* valid) override {
        // HasValid compares bits, so the modifiers must be gone before it is asked.
        return AtBoundary([&] { return Answer(valid, HasValid(PlainType(type))); });
    }
    HRESULT QueryAttributeLow(VertexAttributeType type, double* low) override {
        return AtBoundary([&] { return Give(low, End(store_.Summary().ranges.low, type)); });
    }
    HRESULT QueryAttributeHigh(VertexAttributeType type, double* high) override {
        return AtBoundary([&] { return Give(high, End(store_.Summary().ranges.high, type)); });
    }
    HRESULT MultiplyAttribute(VertexAttributeType type, double factor) override {
        // An empty list fails even when the factor is one that would change nothing.
        if (store_.Count() == 0) return GEOMETRY_E_EMPTY;
        // A missing factor means nothing to do: the call succeeds and no change is announced.
        if (!HasValue(factor)) return S_OK;
        if (const HRESULT result = UsableFactors(factor); Failed(result)) return result;
        return EditAttributes([=](VertexArrays& vertices) { vertices.Multiply(PlainType(type), factor); });
    }
    HRESULT OffsetAttribute(VertexAttributeType type, double offset) override {
        if (store_.Count() == 0) return GEOMETRY_E_EMPTY;
        if (!HasValue(offset)) return S_OK;
        if (const HRESULT result = UsableFactors(offset); Failed(result)) return result;
        return EditAttributes([=](VertexArrays& vertices) { vertices.Offset(PlainType(type), offset); });
    }
    HRESULT InterpolateAttributesBetween(VertexAttributeType, int32_t, int32_t, int32_t, int32_t) override {
        return E_NOTIMPL;  // points have no way between them
    }
    HRESULT ExtrapolateAttributes(VertexAttributeType, Extrapolation, int32_t, int32_t, int32_t, int32_t) override {
        return E_NOTIMPL;
    }
    HRESULT CalculateNonSimpleAttributes(VertexAttributeType) override { return E_NOTIMPL; }
    HRESULT InterpolateAttributesFromCurve(ICurve*) override { return E_NOTIMPL; }

    // IPointCollection6

    HRESULT PutVertexAttributeAt(int32_t index, VertexAttributeType type, double value) override {
        if (type & kNoVertexAttribute) return PostOperatorError(IPointCollection6::Id, kInvalidAwareness);
        return this->Done([&] {
            // Index, type, awareness of the list and awareness of the point are checked in this
            // order, ahead of AttributesChange, so a refused call announces nothing.
            const size_t i = IndexOf(index, store_.Count());
            CheckAwareness(type);
            // A point that was handed out as an object has a mask of its own, which its holder may
            // have changed. The awareness of the list therefore does not settle the matter.
            if (!(store_.AwarenessAt(i) & type)) throw FailedCall{NotAwareOf(type).result};
            this->Self().AttributesChange();
            store_.PutAttribute(i, type, value);
        });
    }
    HRESULT GetVertexAttributeAt(int32_t index, VertexAttributeType type, double* value) override {
        if (!value) return E_POINTER;
        if (type & kNoVertexAttribute) return PostOperatorError(IPointCollection6::Id, kInvalidAwareness);
        return AtBoundary([&] {
            CheckAwareness(type);
            const size_t i = IndexOf(index, store_.Count());
            // Only entry i is brought up to date, but the arrays come back whole, so the index is
            // i and not 0.
            const VertexRecord vertex = store_.Vertices(i, 1)[i];
            *value = type == kVertexZ ? vertex.z : type == kVertexM ? vertex.m : vertex.id;
            // The value has been written by now, even for an empty point, whose caller gets it
            // together with the error.
            return HasValue(vertex.x) ? S_OK : this->template Report<IPointCollection6>(kEmptyGeometry);
        });
    }

protected:
    using Base::store_;

    void CheckAwareness(VertexAttributeType type) const {
        if (!IsVertexAttribute(type)) throw FailedCall{E_FAIL};
        if (!this->IsAwareOf(type)) throw FailedCall{NotAwareOf(type).result};
    }

private:
    template <class Edit>
    HRESULT EditAttributes(Edit&& edit) {
        // The notice precedes the edit and is given even if the edit then fails.
        this->Self().AttributesChange();
        return this->Done([&] { store_.Edit(edit); });
    }
    template <class I>
    HRESULT AnswerValid(VertexAttributeType type, VARIANT_BOOL* valid) {
        // An unaware list answers with an error here, whereas HasValidAttributes on its own would
        // answer false.
        if (!this->IsAwareOf(type)) return this->template Report<I>(NotAwareOf(type));
        return HasValidAttributes(type, valid);
    }
    // IDs have no range.
    static double End(const VertexAttributeRecord& end, VertexAttributeType type) {
        // Any type other than M and ID gets the end of the heights.
        return PlainType(type) == kVertexM ? end.m : PlainType(type) == kVertexID ? kNoValue : end.z;
    }
};

}  // namespace ZEPH
