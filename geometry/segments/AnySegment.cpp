/*
 * Turns segment objects into values of a fixed set of kinds, and values into objects. ShellOf ties
 * each core to its object class at compile time, and reading, making, refilling and following all
 * go through it, so a kind added to the variant needs an entry there too. Reading picks the kind
 * by comparing type codes, and the other direction by visiting the variant.
 */
#include "geometry/segments/AnySegment.h"

#include "geometry/curves/BezierCurve.h"
#include "geometry/segments/CircularArc.h"
#include "geometry/curves/EllipticArc.h"
#include "geometry/segments/Line.h"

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

// Each core in the list is tried in turn. A null segment, a failed type query and a kind outside
// the list all come out as none.
template <class... Cores>
static std::optional<std::variant<Cores...>> ReadOneOf(ISegment* segment) {
    std::optional<std::variant<Cores...>> found;
    GeometryTypeCode type{};
    if (!segment || Failed(segment->GeometryType(&type))) return found;
    const auto read = [&]<class Core>(std::type_identity<Core>) {
        if (type != Core::kType) return;
        // An object of the kind's own class hands over its core directly. Any other implementation
        // is read into a fresh core, which counts only if that succeeds.
        if (const auto* own = Own<typename ShellOf<Core>::Class>(segment)) found = own->Core();
        else if (Core core; ReadSegment(segment, core)) found = core;
    };
    (read(std::type_identity<Cores>{}), ...);
    return found;
}

std::optional<AnySegment> ReadSegment(ISegment* segment) {
    return ReadOneOf<LineCore, CircularArcCore, BezierCore, EllipticArcCore>(segment);
}

std::optional<LineOrArc> ReadLineOrArc(ISegment* segment) { return ReadOneOf<LineCore, CircularArcCore>(segment); }

ComPtr<ISegment> NewSegment(const AnySegment& segment, ISpatialReference* reference,
                            const SegmentAttributeBlock& attributes) {
    return std::visit(
        [&]<class Core>(const Core& core) -> ComPtr<ISegment> {
            return Create<typename ShellOf<Core>::Class>(core, reference, attributes);
        },
        segment);
}

void PutSegment(ISegment& made, const AnySegment& segment, const SegmentAttributeBlock& attributes) {
    std::visit(
        [&]<class Core>(const Core& core) {
            // The kinds have to match: a Line cannot take a CircularArcCore.
            auto* const shell = Own<typename ShellOf<Core>::Class>(&made);
            shell->PutCore(core);
            shell->PutAttributes(attributes);
        },
        segment);
}

std::vector<SegmentPosition> PositionsFollowing(const AnySegment& segment, const Fineness& fineness,
                                                const Tolerances& tolerances) {
    return std::visit(
        [&]<class Core>(const Core& core) {
            // The object is made only to use its Follow, and is gone once the positions are
            // returned.
            return Create<typename ShellOf<Core>::Class>(core)->Follow(fineness, tolerances);
        },
        segment);
}

}  // namespace ZEPH
