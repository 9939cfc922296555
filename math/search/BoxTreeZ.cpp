#include "math/search/BoxTreeZ.h"

namespace ZEPH {

BoxTreeZ::BoxTreeZ(std::vector<WKSEnvelopeZ> boxes) : boxes_(std::move(boxes)) {
    // Adds the nodes of one level above `count` boxes.
    const auto raise = [&](size_t start, size_t count, bool isLeaf, auto&& boxAt) {
        for (size_t first = start; first < start + count; first += kFanOut) {
            const size_t members = std::min<size_t>(kFanOut, start + count - first);
            WKSEnvelopeZ box = boxAt(first);
            for (size_t i = 1; i < members; ++i) box = Union(box, boxAt(first + i));
            nodes_.push_back({box, static_cast<uint32_t>(first), static_cast<uint16_t>(members), isLeaf});
        }
    };
    raise(0, boxes_.size(), true, [&](size_t i) { return boxes_[i]; });
    for (size_t start = 0; nodes_.size() - start > 1;) {
        const size_t end = nodes_.size();
        raise(start, end - start, false, [&](size_t i) { return nodes_[i].box; });
        start = end;
    }
}

}  // namespace ZEPH
