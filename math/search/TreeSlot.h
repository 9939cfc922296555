// Where a geometry keeps its index for the questions to come.

#pragma once

#include <atomic>
#include <memory>

#include "math/search/AreaRaster.h"

namespace ZEPH {

// What stands there, or else what `make` answers. The first one that is ready counts; threads that made another at the
// same time drop it. Whoever holds the pointer deletes it.
template <class T, class Make>
T& Settle(std::atomic<T*>& position, Make&& make) {
    T* present = position.load(std::memory_order_acquire);
    if (present) return *present;
    std::unique_ptr<T> made = make();
    return position.compare_exchange_strong(present, made.get(), std::memory_order_acq_rel) ? *made.release()
                                                                                            : *present;
}

// Several threads may ask at once. Reset belongs to changes of the geometry, which nobody may ask meanwhile. Copies start
// without an index.
class TreeSlot {
public:
    TreeSlot() = default;
    TreeSlot(const TreeSlot&) {}
    TreeSlot& operator=(const TreeSlot&) {
        Reset();
        return *this;
    }
    ~TreeSlot() { Reset(); }

    const SegmentTree& For(const PolycurveView& view, const Tolerances& tolerances) {
        return IndexFor(view, tolerances).tree;
    }

    // As ZEPH::Locate. After many questions a raster answers most of them.
    Location Locate(const PolycurveView& areas, const WKSPoint& p, const Tolerances& tolerances);

    // What else somebody has made of the same coordinates. It goes when these change.
    struct Companion {
        virtual ~Companion() = default;
        virtual size_t BytesInUse() const = 0;
    };
    // The one that is there, or else the one that `make` hands over.
    template <class Make>
    const Companion& CompanionOf(const PolycurveView& view, const Tolerances& tolerances, Make&& make) {
        return Settle(IndexFor(view, tolerances).companion, make);
    }

    // Null over nothing.
    const AreaRaster* RasterFor(const PolycurveView& view, const Tolerances& tolerances) {
        return RasterOf(IndexFor(view, tolerances), view, tolerances);
    }

    void Reset() noexcept {
        if (index_.load(std::memory_order_relaxed)) delete index_.exchange(nullptr, std::memory_order_acq_rel);
    }

    size_t BytesInUse() const;

private:
    struct Index {
        Index(const PolycurveView& view, const Tolerances& tolerances) : tree(view, tolerances) {}
        ~Index() {
            delete raster.load();
            delete companion.load();
        }

        const SegmentTree tree;
        std::atomic<uint32_t> questions{0};
        std::atomic<const AreaRaster*> raster{nullptr};
        std::atomic<const Companion*> companion{nullptr};
    };

    Index& IndexFor(const PolycurveView& view, const Tolerances& tolerances) {
        return Settle(index_, [&] { return std::make_unique<Index>(view, tolerances); });
    }

    static const AreaRaster* RasterOf(Index& index, const PolycurveView& view, const Tolerances& tolerances);

    std::atomic<Index*> index_ = nullptr;
};

}  // namespace ZEPH
