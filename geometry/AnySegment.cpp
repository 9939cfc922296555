/*
 * Turns a segment object into a value that holds one of four cores, and makes an object from such
 * a value. ShellOf ties a core to its class and serves both ways, so a kind added to AnySegment
 * needs an entry here as well.
 */
#include "geometry/AnySegment.h"

#include "geometry/BezierCurve.h"
#include "geometry/CircularArc.h"
#include "geometry/EllipticArc.h"
#include "geometry/Line.h"

namespace ZEPH {

// The object around each kind of core.
template <class Core>
struct ShellOf;
template <>
struct ShellOf<LineCore> {
    using Class = Line;
};
template <>
struct ShellOf<CircularArcCore> {
    using Class = CircularArc;
};
template <>
struct ShellOf<BezierCore> {
    using Class = BezierCurve;
};
template <>
struct ShellOf<EllipticArcCore> {
    using Class = EllipticArc;
};

// The second parameter is not read; its type alone lets the compiler find the list of cores, so a
// null pointer will do.
template <class... Cores>
static std::optional<AnySegment> ReadOneOf(ISegment* segment, const std::variant<Cores...>*) {
    std::optional<AnySegment> found;
    const auto read = [&]<class Core>(Core core) {
        // An object of the library's own class hands over its core directly. Any other
        // implementation is read through the overload that fills a core of the given kind.
        if (const auto* own = Own<typename ShellOf<Core>::Class>(segment)) found = own->Core();
        else if (ReadSegment(segment, core)) found = core;
        // True ends the chain of || below, so kinds later in the variant are not tried.
        return found.has_value();
    };
    (read(Cores{}) || ...);
    return found;
}

std::optional<AnySegment> ReadSegment(ISegment* segment) {
    if (!segment) return std::nullopt;
    return ReadOneOf(segment, static_cast<const AnySegment*>(nullptr));
}

ComPtr<ISegment> NewSegment(const AnySegment& segment, ISpatialReference* reference,
                            const SegmentAttributeBlock& attributes) {
    return std::visit([&]<class Core>(const Core& core) -> ComPtr<ISegment> {
        return Create<typename ShellOf<Core>::Class>(core, reference, attributes);
    }, segment);
}

}  // namespace ZEPH
