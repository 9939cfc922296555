#include "spatialref/datum/DefaultHeights.h"

#include <algorithm>
#include <numbers>

namespace ZEPH {

static bool IsReady(const DefaultHeights::Way& way) {
    return std::ranges::all_of(way.steps, [](const projection::Step& step) {
        return LoadGrid(*step.transformation) != projection::GridState::Unavailable;
    });
}

DefaultHeights::DefaultHeights(std::vector<Way> ways, ISpatialReference* from, ISpatialReference* to)
    : ways_(std::move(ways)) {
    HeightChain ends;
    ends.PutSystems(from, to);
    for (const Way& way : ways_) chains_.push_back(ChainOf(way.steps, ends));
    start_ = AxisConventions(ends.from.Definitions().geographic.get(), nullptr);
}

size_t DefaultHeights::MainWay() const {
    const auto ready = std::ranges::find_if(ways_, IsReady);
    return ready == ways_.end() ? 0 : static_cast<size_t>(ready - ways_.begin());
}

namespace {

enum class Files { There, Missing };

// Finds ways for one place after another, and looks for each data file once.
class Guide {
public:
    Guide(const std::vector<DefaultHeights::Way>& ways, const AxisConventions& start)
        : ways_(ways), degrees_(start.radiansPerUnit * 180 / std::numbers::pi), meridian_(start.meridian) {}

    // The first one from there on that is made for the place.
    std::optional<size_t> Find(WKSPoint position, size_t first = 0, Files files = Files::There) {
        const double longitude = position.x * degrees_ + meridian_, latitude = position.y * degrees_;
        for (size_t i = first; i < ways_.size(); ++i) {
            if (!ways_[i].area || !Holds(*ways_[i].area, longitude, latitude)) continue;
            if (!files_[i]) files_[i] = IsReady(ways_[i]) ? Files::There : Files::Missing;
            if (files_[i] == files) return i;
        }
        return std::nullopt;
    }

private:
    const std::vector<DefaultHeights::Way>& ways_;
    std::vector<std::optional<Files>> files_ = std::vector<std::optional<Files>>(ways_.size());
    double degrees_, meridian_;
};

}  // namespace

void DefaultHeights::Run(std::span<WKSPoint> positions, std::span<double> heights) const {
    constexpr auto kForward = TransformDirection::Forward;
    constexpr size_t kBlock = 1 << 10;  // which stays in the processor's cache
    if (heights.empty() || ways_.size() == 1) return Main().Run(kForward, positions, heights);
    const std::vector<WKSPoint> starts(positions.begin(), positions.end());
    const std::vector<double> startHeights(heights.begin(), heights.end());
    Guide guide(ways_, start_);
    const auto wayAt = [&](size_t i) {
        if (const auto way = guide.Find(starts[i])) return *way;
        const size_t main = MainWay();
        return IsReady(ways_[main]) ? main : guide.Find(starts[i], 0, Files::Missing).value_or(main);
    };
    const auto takeAnother = [&](size_t i, size_t way) {
        positions[i] = starts[i];
        heights[i] = startHeights[i];
        chains_[way].Run(kForward, positions.subspan(i, 1), heights.subspan(i, 1));
    };
    // Another geoid can fill a gap. Where the only one that was made for the place misses its file, that is told.
    const auto fillGap = [&](size_t i, size_t way) {
        for (auto next = guide.Find(starts[i], way + 1); next; next = guide.Find(starts[i], *next + 1)) {
            takeAnother(i, *next);
            if (HasValue(heights[i])) return;
        }
        if (guide.Find(starts[i])) return;
        if (const auto missing = guide.Find(starts[i], 0, Files::Missing)) takeAnother(i, *missing);
    };
    for (size_t begin = 0, end = 0; begin < positions.size(); begin = end) {
        const size_t way = wayAt(begin), most = std::min(positions.size(), begin + kBlock);
        for (end = begin + 1; end < most && wayAt(end) == way;) ++end;  // neighbours mostly take the same
        chains_[way].Run(kForward, positions.subspan(begin, end - begin), heights.subspan(begin, end - begin));
        for (size_t i = begin; i < end; ++i) {
            if (!HasValue(heights[i]) && HasValue(startHeights[i])) fillGap(i, way);
        }
    }
}

}  // namespace ZEPH
