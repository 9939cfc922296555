// Which vertex attributes a geometry is aware of: the interfaces for each of them, over IAttributeAwareness. A class
// supplies
//
//     uint32_t Awareness() const;                  mask of VertexAttributeType
//     bool HasValid(VertexAttributeType type);     whether no vertex lacks a value

#pragma once

#include "runtime/Answers.h"
#include "runtime/Failures.h"
#include "zeph/Geometry.h"

namespace ZEPH {

inline constexpr VertexAttributeType kVertexAttributes[] = {kVertexZ, kVertexM, kVertexID};
inline constexpr uint32_t kAllVertexAttributes = kVertexZ | kVertexM | kVertexID;

constexpr bool IsVertexAttribute(uint32_t type) { return type == kVertexZ || type == kVertexM || type == kVertexID; }

// A mask of attributes is one byte, of which these bits stand for none.
inline constexpr uint32_t kLargestAttributeMask = 0xFF;
inline constexpr uint32_t kNoVertexAttribute = kLargestAttributeMask & ~kAllVertexAttributes;

// What every vertex of an empty geometry has.
inline constexpr uint32_t kAnyAttribute = ~kNoVertexAttribute;

// S_FALSE tells that there is nothing in the mask.
inline HRESULT AnswerMask(uint32_t* out, uint32_t mask) {
    if (!out) return E_POINTER;
    *out = mask;
    return mask ? S_OK : S_FALSE;
}

constexpr const Failure& NotAwareOf(VertexAttributeType type) {
    return type == kVertexZ ? kNotZAware : type == kVertexM ? kNotMAware : kNotIdAware;
}

constexpr void ClearValues(VertexAttributeRecord& record, uint32_t attributes) {
    if (attributes & kVertexZ) record.z = kNoValue;
    if (attributes & kVertexM) record.m = kNoValue;
    if (attributes & kVertexID) record.id = 0;
}

// IZAware and IMAware
template <class Base>
class ZMAwareness : public Base {
public:
    HRESULT GetAttributeAwareness(uint32_t* mask) override { return AnswerMask(mask, this->Self().Awareness()); }

    HRESULT GetZAware(VARIANT_BOOL* aware) override { return Answer(aware, IsAwareOf(kVertexZ)); }
    HRESULT PutZAware(VARIANT_BOOL aware) override { return PutAware(kVertexZ, aware); }
    HRESULT HasValidZs(VARIANT_BOOL* valid) override { return Answer(valid, this->Self().HasValid(kVertexZ)); }
    HRESULT ClearZs() override { return Clear<IZAware>(kVertexZ); }

    HRESULT GetMAware(VARIANT_BOOL* aware) override { return Answer(aware, IsAwareOf(kVertexM)); }
    HRESULT PutMAware(VARIANT_BOOL aware) override { return PutAware(kVertexM, aware); }
    HRESULT HasValidMs(VARIANT_BOOL* valid) override { return Answer(valid, this->Self().HasValid(kVertexM)); }
    HRESULT ClearMs() override { return Clear<IMAware>(kVertexM); }

protected:
    bool IsAwareOf(VertexAttributeType type) const { return (this->Self().Awareness() & type) != 0; }
    HRESULT PutAware(VertexAttributeType type, VARIANT_BOOL aware) {
        const uint32_t mask = this->Self().Awareness();
        return this->Self().PutAttributeAwareness(aware ? mask | type : mask & ~type);
    }
    template <class I>
    HRESULT Clear(VertexAttributeType type) {
        return IsAwareOf(type) ? this->Self().ClearAttributeValues(type) : this->template Report<I>(NotAwareOf(type));
    }
};

// The same with IPointIDAware.
template <class Base>
class VertexAwareness : public ZMAwareness<Base> {
public:
    HRESULT GetPointIDAware(VARIANT_BOOL* aware) override { return Answer(aware, this->IsAwareOf(kVertexID)); }
    HRESULT PutPointIDAware(VARIANT_BOOL aware) override { return this->PutAware(kVertexID, aware); }
    HRESULT HasValidIDs(VARIANT_BOOL* valid) override { return Answer(valid, this->Self().HasValid(kVertexID)); }
    HRESULT ClearIDs() override { return this->template Clear<IPointIDAware>(kVertexID); }
};

}  // namespace ZEPH
