/*
 * Supplies transformations between two geographic coordinate systems, from a set of choices made
 * on first use or from defaults. FindDefault keeps a short list of the defaults that NewDefault
 * built for it.
 */
#include "transform/TransformationChoices.h"

#include "transform/CompositeGeoTransformation.h"
#include "transform/DefaultTransformations.h"

namespace ZEPH {

GeoTransformationOperationSet& TransformationChoices::Chosen() {
    if (!chosen_) chosen_ = Create<GeoTransformationOperationSet>();
    return *chosen_;
}

DirectedTransformation TransformationChoices::FindDefault(const GeogCSHandle& from, const GeogCSHandle& to) {
    constexpr size_t kMost = 8;
    // Compares the systems, not the handles, and in one direction: B to A is not found under A to
    // B.
    const auto found = std::ranges::find_if(
        defaults_, [&](const Default& known) { return Equal(*known.from, *from) && Equal(*known.to, *to); });
    if (found != defaults_.end()) return found->transformation;
    DirectedTransformation made = NewDefault(from, to);
    // A missing default is not remembered, so the next call looks for it again.
    if (!made.transformation) return made;
    // The ninth pair pushes out the first one added; being found does not renew an entry.
    if (defaults_.size() == kMost) defaults_.erase(defaults_.begin());
    defaults_.push_back({from, to, made});
    return made;
}

// A single step stands for itself, several are a chain that runs forward.
DirectedTransformation TransformationChoices::NewDefault(const GeogCSHandle& from, const GeogCSHandle& to) {
    std::vector<DirectedTransformation> steps;
    for (const auto& [definition, direction] : DefaultTransformation(*from, *to)) {
        auto step = NewGeoTransformation(projection::As<projection::GeogTran>(definition));
        // One step that cannot be made gives up the whole chain.
        if (!step) return {};
        steps.push_back({static_cast<TransformDirection>(direction), std::move(step)});
    }
    if (steps.size() < 2) return steps.empty() ? DirectedTransformation{} : steps[0];
    const auto chain = Create<CompositeGeoTransformation>();
    for (const auto& [direction, step] : steps) Check(chain->Add(direction, step.Get()));
    return {TransformDirection::Forward, chain};
}

bool HasNoSteps(IGeoTransformation* transformation) {
    // Starts at 1, so that a transformation that is no chain counts as having a step.
    int32_t count = 1;
    if (const auto chain = Query<ICompositeGeoTransformation>(transformation)) chain->GetCount(&count);
    return count == 0;
}

}  // namespace ZEPH
