// Points, segments and parts may be held by several wholes at once, and by callers. Whoever takes one of them to another
// spatial reference takes it out of all other wholes, and these go on with what it was.
//
// A whole keeps the stay that Join answers. When the thing leaves, the stay goes over to a successor, and those who keep it go
// on with that: together, as they have shared the thing.

#pragma once

#include <atomic>
#include <cstdint>
#include <span>
#include <utility>

#include "spatialref/systems/Comparison.h"
#include "zeph/ComPtr.h"

namespace ZEPH {

template <class Thing>
class Stay {
public:
    Stay() = default;
    Stay(const Stay&) = delete;
    ~Stay() { PutSuccessor(nullptr); }

    uint32_t AddRef() { return ++count_; }
    uint32_t Release() {
        const uint32_t count = --count_;
        if (count == 1) PutSuccessor(nullptr);  // only the successor itself is left to know the stay
        if (count == 0) delete this;
        return count;
    }
    bool IsKept() const { return count_ > 1; }    // by a whole, beside the thing itself
    bool IsShared() const { return count_ > 2; }  // by several

    // None as long as nothing has left.
    ComPtr<Thing> Successor() const { return successor_.load(); }
    bool Keeps(const Thing* thing) const { return successor_ == thing; }
    void PutSuccessor(ComPtr<Thing> successor) {
        ComPtr<Thing>::Adopt(successor_.exchange(successor.Detach()));  // which lets go of the old one
    }

    ComPtr<ISpatialReference2> reference;  // in which the wholes count that keep it, if not in plain numbers

private:
    std::atomic<uint32_t> count_ = 0;
    std::atomic<Thing*> successor_ = nullptr;  // counted
};

// What a thing knows of the wholes that hold it. Copies of the thing are in none.
template <class Thing>
class Membership {
public:
    Membership() = default;
    Membership(const Membership&) {}
    Membership& operator=(const Membership&) { return *this; }

    // For a whole that counts in this reference.
    ComPtr<Stay<Thing>> Join(ISpatialReference2* reference) {
        if (!stay_) stay_ = new Stay<Thing>;
        if (reference || !IsHeld()) stay_->reference = reference;
        return stay_;
    }
    bool IsHeld() const { return stay_ && stay_->IsKept(); }
    const Stay<Thing>* StayOfWholes() const { return IsHeld() ? stay_.Get() : nullptr; }
    bool HasLeft(const ComPtr<Stay<Thing>>& kept) const { return kept && !(kept == stay_); }
    // Whether callers or other wholes have the thing, too, beside the whole that asks. Some of these may not have looked yet:
    // for them, the stay keeps it alive.
    bool IsHeldByOthers(const Thing* thing, uint32_t references) const {
        return (stay_ && stay_->IsShared()) || references > 1u + (stay_ && stay_->Keeps(thing));
    }
    // The reference in which the thing lies for its wholes: without one of its own, it is where they are.
    ISpatialReference2* ReferenceFor(ISpatialReference2* own) const {
        return own || !IsHeld() ? own : stay_->reference.Get();
    }
    bool WouldLeaveFor(ISpatialReference* target, ISpatialReference2* own) const {
        return IsHeld() && !SpatialReferencesEqual(ReferenceFor(own), target);
    }
    // makeSuccessor() is a copy of the thing, called for when somebody needs it.
    template <class MakeSuccessor>
    void Leave(MakeSuccessor&& makeSuccessor) {
        if (!IsHeld()) return;
        const auto successor = makeSuccessor();
        Membership& theirs = successor->Holders();
        theirs.Join(nullptr);  // for the thing itself: whoever takes it along joins it again, and that must not fail
        std::swap(stay_, theirs.stay_);
        theirs.stay_->PutSuccessor(successor);
    }

private:
    ComPtr<Stay<Thing>> stay_;
};

// What a whole does to the things that it keeps as `things`. Meanwhile it stands aside, so that they can leave only others, and
// then it joins them again: join(held) answers the stay.
template <class Held, class Change, class Join>
void ForEachAlone(std::span<Held> things, Change&& change, Join&& join) {
    const auto joinAll = [&] {
        for (Held& held : things) held.stay = join(held);
    };
    for (Held& held : things) held.stay = nullptr;
    try {
        for (Held& held : things) change(held);
    } catch (...) {
        joinAll();
        throw;
    }
    joinAll();
}

}  // namespace ZEPH
