// How circular and elliptic arcs follow their ends. Their cores come with WithEndAt and PutEnds. The class supplies
// Between(from, to), its shape with two new ends, and Torn(from, to): what becomes of it when just one of its ends has
// moved round the globe.

#pragma once

#include <cmath>

#include "geometry/base/MixedReferences.h"
#include "geometry/segments/SegmentObject.h"

namespace ZEPH {

template <class Base>
class SegmentArcLayer : public Base {
public:
    using Base::Base;

    // ICurve3

    HRESULT PutFromPoint(IPoint* point) override { return PutEnd(point, true); }
    HRESULT PutToPoint(IPoint* point) override { return PutEnd(point, false); }
    HRESULT PutEndPoints(IPoint* from, IPoint* to) override {
        return !from || !to ? E_POINTER : MakeFrom({from, to}, reference_, [&] {
            const auto start = PointIn(from, reference_.Get()), end = PointIn(to, reference_.Get());
            const WKSPoint p = PositionOf(start.Get()), q = PositionOf(end.Get());
            if (ZEPH::IsEmpty(p) || ZEPH::IsEmpty(q)) return this->SetEmpty();
            return this->Self().Take(this->Self().Between(p, q), start.Get(), end.Get());
        });
    }

    // ITopologicalSegment

    HRESULT ShiftAcrossPeriod(double longitude) override {
        WKSPoint ends[] = {core_.from, core_.to};
        const HRESULT result = this->ShiftVertices(ends, longitude);
        if (Failed(result) || core_.IsEmpty()) return result;
        const auto& [from, to] = ends;
        const bool movesFrom = from != core_.from, movesTo = to != core_.to;
        if (movesFrom != movesTo) {
            core_ = this->Self().Torn(from, to);
        } else if (movesFrom) {
            core_.Move(from.x - core_.from.x, 0);
            core_.PutEnds(from, to);
        }
        return result;
    }

protected:
    using Base::core_, Base::attributes_, Base::reference_;

    // The ends take the values of the points; without a point there are none. A kind may hide it, to check the core.
    HRESULT Take(const auto& core, IPoint* from, IPoint* to) {
        const VertexAttributeRecord fromValues = AttributesOf(from), toValues = AttributesOf(to);
        core_ = core;
        PutValues(attributes_.from, fromValues);
        PutValues(attributes_.to, toValues);
        return S_OK;
    }

private:
    HRESULT PutEnd(IPoint* given, bool movesFrom) {
        if (!given) return E_POINTER;
        if (core_.IsEmpty()) return this->ReportEmpty();
        return AtBoundary([&] {
            const auto point = PointIn(given, reference_.Get());
            const WKSPoint p = PositionOf(point.Get());
            if (ZEPH::IsEmpty(p)) return this->SetEmpty();
            if (!std::isfinite(p.x + p.y)) return this->template Report<ICurve>(kUnsuitableParameters);
            core_ = WithEndAt(core_, p, movesFrom, this->Self().Scope().xy);
            PutValues(movesFrom ? attributes_.from : attributes_.to, AttributesOf(point.Get()));
            return S_OK;
        });
    }
};

}  // namespace ZEPH
