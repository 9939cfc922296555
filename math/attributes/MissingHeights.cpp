#include "math/attributes/MissingHeights.h"

#include <cmath>
#include <functional>

#include "math/base/Points.h"
#include "math/search/IndexedShape.h"

namespace ZEPH {

namespace {

class PartHeights {
public:
    PartHeights(std::span<const WKSPoint> points, std::span<double> zs, bool isRing)
        : points_(points), zs_(zs), isRing_(isRing && points.size() > 1) {}

    void Fill(double otherwise) {
        // The last vertex of a ring is the first again.
        if (isRing_ && !HasValue(zs_[0])) zs_[0] = zs_.back();
        if (isRing_ && !HasValue(zs_.back())) zs_.back() = zs_[0];
        const auto hasValue = [](double z) { return HasValue(z); };
        const auto first = static_cast<size_t>(std::ranges::find_if(zs_, hasValue) - zs_.begin());
        if (first == zs_.size()) {
            std::ranges::fill(zs_, otherwise);
            return;
        }
        // A ring is followed once round from its first height.
        if (isRing_ && first > 0) {
            size_t last = zs_.size() - 1;
            while (!HasValue(zs_[last])) --last;
            Slope(last, first + zs_.size() - 1);
            zs_.back() = zs_[0];
        } else {
            std::fill_n(zs_.begin(), first, zs_[first]);
        }
        size_t known = first;
        for (size_t i = first + 1; i < zs_.size(); ++i) {
            if (!HasValue(zs_[i])) continue;
            Slope(known, i);
            known = i;
        }
        std::fill(zs_.begin() + known, zs_.end(), zs_[known]);
    }

private:
    size_t Wrapped(size_t i) const { return i < zs_.size() - isRing_ ? i : i - (zs_.size() - 1); }

    // Between two vertices with heights; numbers beyond the end go on from the start of the ring.
    void Slope(size_t from, size_t to) {
        if (to == from + 1) return;
        double length = 0;
        for (size_t i = from; i < to; ++i) length += Distance(points_[Wrapped(i)], points_[Wrapped(i + 1)]);
        const double start = zs_[Wrapped(from)], rise = zs_[Wrapped(to)] - start;
        double way = 0;
        for (size_t i = from + 1; i < to; ++i) {
            way += Distance(points_[Wrapped(i - 1)], points_[Wrapped(i)]);
            zs_[Wrapped(i)] = start + (length > 0 ? way / length * rise : 0);
        }
    }

    std::span<const WKSPoint> points_;
    std::span<double> zs_;
    const bool isRing_;
};

}  // namespace

static bool AreAllKnown(std::span<const double> zs) {
    return std::ranges::all_of(zs, [](double z) { return HasValue(z); });
}

void FillMissingHeights(PolycurveData& data, double otherwise) {
    if (AreAllKnown(data.zs)) return;
    const PolycurveView view = data.View();
    for (size_t part = 0; part < view.PartCount(); ++part) {
        const std::span<double> zs =
            std::span(data.zs).subspan(view.PartStart(part), view.PartEnd(part) - view.PartStart(part));
        PartHeights(view.Part(part), zs, data.areas).Fill(otherwise);
    }
}

void HeightsAlong::FillIn(PolycurveData& data) {
    if (AreAllKnown(data.zs)) return;
    if (!std::exchange(isPrepared_, true) && !AreAllKnown(source_.zs) && HasValue(LowestHeight(source_.zs))) {
        PolycurveData filled = CopyOf(source_);
        FillMissingHeights(filled, kNoValue);
        lines_ = std::make_unique<const Lines>(std::move(filled));
    }
    if (!lines_) return;
    for (size_t part = 0; part < data.partStarts.size(); ++part) {
        const PolycurveView way = data.View();
        for (size_t i = way.PartStart(part); i < way.PartEnd(part); ++i) {
            if (!HasValue(data.zs[i])) data.zs[i] = HeightAt(way, part, i);
        }
    }
}

double HeightsAlong::HeightAt(const PolycurveView& way, size_t part, size_t vertex) const {
    const PolycurveView& view = lines_->view;
    const IndexedShape lines(view, lines_->tree);
    const Tolerances tolerances{};
    const WKSPoint& p = way.points[vertex];
    std::vector<uint32_t> near = ElementsNear(lines, Expanded(EnvelopeOf(p, p), reach_));
    const auto positionOn = [&](uint32_t element, const WKSPoint& q) {
        return VisitCore(lines.Element(element), tolerances,
                         [&](const auto& core) { return core.Nearest(q, ExtendNowhere, tolerances); });
    };
    const auto isOn = [&](uint32_t element, const WKSPoint& q) { return reach_ >= positionOn(element, q).distance; };
    std::erase_if(near, [&](uint32_t element) { return !isOn(element, p); });
    if (near.empty()) return kNoValue;

    // Of a bridge and the road below it, the one counts that the way follows.
    if (near.size() > 1) {
        std::vector<WKSPoint> beside;  // amid the segments that meet here
        for (size_t start = vertex - (vertex > way.PartStart(part)); start <= vertex && start + 1 < way.PartEnd(part);
             ++start) {
            beside.push_back(
                VisitCore(SegmentFrom(way, start), tolerances, [](const auto& core) { return core.PointAt(0.5); }));
        }
        const auto isFollowed = [&](uint32_t element) {
            return std::ranges::any_of(beside, [&](const WKSPoint& q) { return isOn(element, q); });
        };
        if (std::ranges::any_of(near, isFollowed)) std::erase_if(near, std::not_fn(isFollowed));
    }
    const uint32_t nearest =
        *std::ranges::min_element(near, {}, [&](uint32_t element) { return positionOn(element, p).distance; });
    const double ratio = VisitCore(lines.Element(nearest), tolerances, [&](const auto& core) {
        return core.RatioAt(core.Nearest(p, ExtendNowhere, tolerances).parameter);
    });
    return std::lerp(view.zs[nearest], view.zs[nearest + 1], ratio);
}

double LowestHeight(std::span<const double> zs) {
    double lowest = kNoValue;
    for (double z : zs) lowest = std::fmin(lowest, z);
    return lowest;
}

}  // namespace ZEPH
