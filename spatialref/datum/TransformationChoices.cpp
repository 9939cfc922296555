#include "spatialref/datum/TransformationChoices.h"

#include "spatialref/datum/CompositeGeoTransformation.h"
#include "spatialref/datum/DefaultTransformations.h"

namespace ZEPH {

GeoTransformationOperationSet& TransformationChoices::Chosen() {
    if (!chosen_) chosen_ = Create<GeoTransformationOperationSet>();
    return *chosen_;
}

static constexpr size_t kMost = 8;

DirectedTransformation TransformationChoices::FindDefault(const DatumEnds& systems) {
    const int32_t from = systems.from->code, to = systems.to->code;
    for (const Default& known : defaults_) {
        if (known.from == from && known.to == to) return known.transformation;
    }
    DirectedTransformation made = NewDefault(systems);
    if (!made.transformation) return made;
    if (defaults_.size() == kMost) defaults_.erase(defaults_.begin());
    defaults_.push_back({from, to, made});
    return made;
}

ComPtr<ITransformation> TransformationChoices::FindDefault(const projection::HeightSystem& from,
                                                           const projection::HeightSystem& to,
                                                           const std::function<ComPtr<ITransformation>()>& make) {
    // Equal definitions are shared, so most of them are the same object.
    const auto isSame = [](const projection::HeightSystem& a, const projection::HeightSystem& b) {
        return a.geographic == b.geographic && a.vertical == b.vertical;
    };
    for (const HeightDefault& known : heightDefaults_) {
        if (isSame(known.from, from) && isSame(known.to, to)) return known.transformation;
    }
    auto made = make();
    if (heightDefaults_.size() == kMost) heightDefaults_.erase(heightDefaults_.begin());
    heightDefaults_.push_back({from, to, made});
    return made;
}

DirectedTransformation NewDefault(const DatumEnds& systems) {
    return ObjectOf(DefaultTransformation(*systems.from, *systems.to));
}

static ComPtr<IGeoTransformation> ChainOf(std::span<const DirectedTransformation> steps) {
    const auto chain = Create<CompositeGeoTransformation>();
    for (const auto& [direction, step] : steps) Check(chain->Add(direction, step.Get()));
    return chain;
}

DirectedTransformation ObjectOf(const projection::Chain& chain) {
    std::vector<DirectedTransformation> steps;
    for (const auto& [definition, direction] : chain) {
        auto step = NewGeoTransformation(projection::As<projection::GeogTran>(definition));
        if (!step) return {};
        steps.push_back({DirectionOf(direction == projection::Direction::Forward), std::move(step)});
    }
    if (steps.empty()) return {};
    return steps.size() == 1 ? steps[0] : DirectedTransformation{TransformDirection::Forward, ChainOf(steps)};
}

ComPtr<IGeoTransformation> RunningForward(const DirectedTransformation& directed) {
    const bool mustTurn = directed.transformation && !IsForward(directed.direction);
    return mustTurn ? ChainOf({&directed, 1}) : directed.transformation;
}

bool HasNoSteps(IGeoTransformation* transformation) {
    int32_t count = 1;
    if (const auto chain = Query<ICompositeGeoTransformation>(transformation)) chain->GetCount(&count);
    return count == 0;
}

}  // namespace ZEPH
