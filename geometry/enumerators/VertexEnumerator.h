// The steps that all walks over vertices share. A class supplies
//
//     int32_t Count() const;
//     int32_t PartAt(int32_t i) const, IndexAt(int32_t i) const;    part and vertex index of the i-th element
//     ComPtr<IPoint> PointAt(int32_t i);                            null when it is gone
//
// and SetAt, Clone and the methods that change vertices. It may have a QueryPointAt that makes no object, a kPartAtEnds of
// its own, a PartToldAt where callers are told another number than that of the part, and a StopsAtEnds.

#pragma once

#include <algorithm>

#include "runtime/Answers.h"
#include "runtime/Object.h"
#include "zeph/Enumerators.h"
#include "zeph/Points.h"

namespace ZEPH {

template <class Class, class... Interfaces>
class VertexEnumerator : public Object<Class, Interfaces...> {
public:
    static constexpr int32_t kPartAtEnds = -1;  // told by steps that find no element

    HRESULT Next(IPoint** point, int32_t* part, int32_t* vertex) override { return HandOut(1, point, part, vertex); }
    HRESULT QueryNext(IPoint* point, int32_t* part, int32_t* vertex) override { return Fill(1, point, part, vertex); }
    HRESULT Previous(IPoint** point, int32_t* part, int32_t* vertex) override {
        return HandOut(-1, point, part, vertex);
    }
    HRESULT QueryPrevious(IPoint* point, int32_t* part, int32_t* vertex) override {
        return Fill(-1, point, part, vertex);
    }

    HRESULT NextInPart(IPoint** point, int32_t* vertex) override {
        return point ? StepInPart([&] { return VertexEnumerator::Next(point, nullptr, vertex); }) : E_POINTER;
    }
    HRESULT QueryNextInPart(IPoint* point, int32_t* vertex) override {
        return point ? StepInPart([&] { return VertexEnumerator::QueryNext(point, nullptr, vertex); }) : E_POINTER;
    }

    // The position may run past the ends, and takes as many steps to come back, unless the walk stops there. Where it has just
    // been put, it stands in effect one step before the element, in whichever direction it goes on; no step at all leaves it
    // there.
    HRESULT Skip(int32_t steps) override {
        if (Self().Count() == 0) return S_FALSE;
        const bool forward = steps >= 0;
        const int64_t start = !holds_ ? current_ : forward ? current_ - 1 : current_ + 1;
        holds_ = false;
        const bool stops = Self().StopsAtEnds();
        current_ = std::clamp<int64_t>(start + steps, stops ? -1 : INT32_MIN, stops ? Self().Count() : INT32_MAX);
        return (forward ? current_ < Self().Count() : current_ >= 0) ? S_OK : S_FALSE;
    }
    HRESULT Reset() override { return StandAt(0); }
    HRESULT ResetToEnd() override { return StandAt(Self().Count() - 1); }

    HRESULT IsLastInPart(VARIANT_BOOL* isLast) override {
        const int32_t i = static_cast<int32_t>(current_);
        return Answer(isLast, IsOnElement() && (i + 1 == Self().Count() || Self().PartAt(i + 1) != Self().PartAt(i)));
    }

protected:
    Class& Self() { return static_cast<Class&>(*this); }
    const Class& Self() const { return static_cast<const Class&>(*this); }

    // The next step in either direction hands this element out.
    HRESULT StandAt(int32_t i) {
        if (Self().Count() == 0) return S_FALSE;
        current_ = i;
        holds_ = true;
        return S_OK;
    }
    int32_t PartToldAt(int32_t i) const { return Self().PartAt(i); }
    bool StopsAtEnds() const { return false; }
    bool IsOnElement() const { return current_ >= 0 && current_ < Self().Count(); }
    int32_t Current() const { return static_cast<int32_t>(current_); }
    ComPtr<IPoint> CurrentPoint() { return IsOnElement() ? Self().PointAt(Current()) : nullptr; }

    // Makes the caller's point look like the element, unless that is gone.
    bool QueryPointAt(int32_t i, IPoint* point) {
        const auto source = Query<IClone>(Self().PointAt(i)), target = Query<IClone>(point);
        if (!source || !target) return false;
        Check(target->Assign(source.Get()));
        return true;
    }

private:
    bool Step(int32_t direction, int32_t* part, int32_t* vertex) {
        const bool moved = Skip(direction) == S_OK && IsOnElement();
        if (part) *part = moved ? Self().PartToldAt(Current()) : Class::kPartAtEnds;
        if (vertex) *vertex = moved ? Self().IndexAt(Current()) : -1;
        return moved;
    }
    HRESULT HandOut(int32_t direction, IPoint** point, int32_t* part, int32_t* vertex) {
        if (!point) return E_POINTER;
        *point = nullptr;
        return AtBoundary([&] {
            if (Step(direction, part, vertex)) *point = Self().PointAt(Current()).Detach();
            return *point ? S_OK : S_FALSE;
        });
    }
    HRESULT Fill(int32_t direction, IPoint* point, int32_t* part, int32_t* vertex) {
        if (!point) return E_POINTER;
        return AtBoundary([&] {
            if (Step(direction, part, vertex) && Self().QueryPointAt(Current(), point)) return S_OK;
            Check(point->SetEmpty());
            return S_FALSE;
        });
    }
    // After the last element of a part comes its first. `move` is Next or QueryNext.
    template <class Move>
    HRESULT StepInPart(Move&& move) {
        const int32_t part = IsOnElement() ? Self().PartAt(Current()) : 0;
        const int64_t next = holds_ ? current_ : current_ + 1;
        const bool goesOn = next >= 0 && next < Self().Count() && Self().PartAt(static_cast<int32_t>(next)) == part;
        const HRESULT placed = goesOn ? S_OK : Self().SetAt(part, 0);
        return Failed(placed) ? placed : move();
    }

    int64_t current_ = 0;
    bool holds_ = true;
};

}  // namespace ZEPH
