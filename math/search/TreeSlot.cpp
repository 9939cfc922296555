#include "math/search/TreeSlot.h"

namespace ZEPH {

Location TreeSlot::Locate(const PolycurveView& areas, const WKSPoint& p, const Tolerances& tolerances) {
    Index& index = IndexFor(areas, tolerances);
    const IndexedShape shape(areas, index.tree);
    const AreaRaster* raster = index.raster.load(std::memory_order_acquire);
    if (!raster && !index.tree.IsEmpty()) {
        // Counting exactly would cost more than it is worth: threads may lose steps of one another.
        const uint32_t questions = index.questions.load(std::memory_order_relaxed) + 1;
        index.questions.store(questions, std::memory_order_relaxed);
        // By then it has cost about as much to look at the segments as a raster costs.
        if (questions > 1000 + areas.points.size() / 16) { raster = RasterOf(index, areas, tolerances); }
    }
    if (raster) {
        const AreaRaster::Cell cell = raster->At(p, tolerances.XYInForceOr(0));
        if (cell != AreaRaster::Cell::Unknown) {
            return cell == AreaRaster::Cell::Interior ? Location::Interior : Location::Exterior;
        }
    }
    return ZEPH::Locate(shape, p, tolerances);
}

const AreaRaster* TreeSlot::RasterOf(Index& index, const PolycurveView& view, const Tolerances& tolerances) {
    if (index.tree.IsEmpty()) return nullptr;
    return &Settle(index.raster,
                   [&] { return std::make_unique<const AreaRaster>(IndexedShape(view, index.tree), tolerances); });
}

size_t TreeSlot::BytesInUse() const {
    const Index* const index = index_.load(std::memory_order_acquire);
    if (!index) return 0;
    const AreaRaster* const raster = index->raster.load(std::memory_order_acquire);
    const Companion* const companion = index->companion.load(std::memory_order_acquire);
    return sizeof *index + index->tree.BytesInUse() + (raster ? sizeof *raster + raster->BytesInUse() : 0) +
           (companion ? companion->BytesInUse() : 0);
}

}  // namespace ZEPH
