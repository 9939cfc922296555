#include "geometry/AnySegment.h"

#include "geometry/Line.h"

namespace ZEPH {

template <class... Cores>
static std::optional<AnySegment> ReadOneOf(ISegment* segment, const std::variant<Cores...>*) {
    std::optional<AnySegment> found;
    const auto read = [&]<class Core>(Core core) {
        if (ReadSegment(segment, core)) found = core;
        return found.has_value();
    };
    (read(Cores{}) || ...);
    return found;
}

std::optional<AnySegment> ReadSegment(ISegment* segment) {
    if (!segment) return std::nullopt;
    return ReadOneOf(segment, static_cast<const AnySegment*>(nullptr));
}

// The class of each kind.
static ComPtr<ISegment> NewObject(const LineCore& core, ISpatialReference* reference, const SegmentAttributeBlock& attributes) {
    return Create<Line>(core, reference, attributes);
}

ComPtr<ISegment> NewSegment(const AnySegment& segment, ISpatialReference* reference, const SegmentAttributeBlock& attributes) {
    return std::visit([&](const auto& core) { return NewObject(core, reference, attributes); }, segment);
}

}  // namespace ZEPH
