#include "spatialref/datum/TransformationChoices.h"

#include <algorithm>
#include <cmath>

#include "platform/base/Text.h"
#include "platform/com/Holders.h"
#include "spatialref/datum/CompositeGeoTransformation.h"
#include "spatialref/datum/DefaultTransformations.h"

namespace ZEPH {

GeoTransformationOperationSet& TransformationChoices::Chosen() {
    if (!chosen_) chosen_ = Create<GeoTransformationOperationSet>();
    return *chosen_;
}

// A transformation that was chosen for a datum serves all systems on it, but the one for the very systems comes first.
DirectedTransformation TransformationChoices::FindChosen(const DatumEnds& systems) const {
    int32_t count = 0;
    if (chosen_) chosen_->Count(&count);
    if (count == 0) return {};
    if (auto found = chosen_->Find(systems); found.transformation) return found;
    return Between(systems, chosen_->FindBetweenDatums(systems));
}

static constexpr size_t kMost = 8;

DirectedTransformation TransformationChoices::FindDefault(const DatumEnds& systems) {
    const auto known = std::ranges::find(defaults_, systems, &Default::systems);
    if (known != defaults_.end()) return known->transformation;
    DirectedTransformation made = NewDefault(systems);
    if (!made.transformation) return made;
    if (defaults_.size() == kMost) defaults_.erase(defaults_.begin());
    defaults_.push_back({systems, made});
    return made;
}

std::shared_ptr<const DefaultHeights> TransformationChoices::FindDefault(
    const projection::SystemPair& from, const projection::SystemPair& to,
    const std::function<std::shared_ptr<const DefaultHeights>()>& make) {
    const auto isSame = [](const projection::SystemPair& a, const projection::SystemPair& b) {
        return a.horizontal == b.horizontal && a.vertical == b.vertical;
    };
    for (const HeightDefault& known : heightDefaults_) {
        if (isSame(known.from, from) && isSame(known.to, to)) return known.ways;
    }
    auto made = make();
    if (heightDefaults_.size() == kMost) heightDefaults_.erase(heightDefaults_.begin());
    heightDefaults_.push_back({from, to, made});
    return made;
}

DirectedTransformation NewDefault(const DatumEnds& systems) {
    return Between(systems, ObjectOf(DefaultTransformation(*systems.from, *systems.to)));
}

static ComPtr<IGeoTransformation> ChainOf(std::span<const DirectedTransformation> steps) {
    const auto chain = Create<CompositeGeoTransformation>();
    for (const auto& [direction, step] : steps) Check(chain->Add(direction, step.Get()));
    return chain;
}

bool CountAlike(const DatumEnds& systems) {
    constexpr double kSameUnit = 1e-6;
    return std::abs(systems.from->unit->factor / systems.to->unit->factor - 1) <= kSameUnit &&
           systems.PrimeMeridianShift() == 0;
}

static DirectedTransformation ChangeOfUnits(const DatumEnds& systems) {
    const auto method = projection::FindTransformationMethod(projection::kUnitChangeMethod);
    const std::string name = systems.from->name + "_To_" + systems.to->name;
    return {TransformDirection::Forward,
            NewGeoTransformation(projection::MakeGeogTran(name, systems.from, systems.to, method, {}))};
}

DirectedTransformation Between(const DatumEnds& systems, DirectedTransformation found) {
    const auto shift = Query<IDatumShift>(found.transformation);
    const DatumEnds own = shift ? shift->Ends().Going(found.direction) : DatumEnds{};
    if (!own.from) return found;
    const DatumEnds before{systems.from, own.from}, after{own.to, systems.to};
    if (CountAlike(before) && CountAlike(after)) return found;
    std::vector<DirectedTransformation> steps;
    if (!CountAlike(before)) steps.push_back(ChangeOfUnits(before));
    steps.push_back(found);
    if (!CountAlike(after)) steps.push_back(ChangeOfUnits(after));
    const auto chain = ChainOf(steps);
    TextHolder name;  // the conversions need none
    if (!Failed(found.transformation->GetName(name.Receive()))) Check(chain->PutName(name.Get()));
    return {TransformDirection::Forward, chain};
}

DirectedTransformation ObjectOf(const projection::Chain& chain) {
    std::vector<DirectedTransformation> steps;
    std::string name;
    for (const auto& [definition, direction] : chain) {
        auto step = NewGeoTransformation(projection::As<projection::GeogTran>(definition));
        if (!step) return {};
        steps.push_back({DirectionOf(direction == projection::Direction::Forward), std::move(step)});
        name += (name.empty() ? "" : " + ") + definition->name;
    }
    if (steps.empty()) return {};
    if (steps.size() == 1) return steps[0];
    auto composite = ChainOf(steps);
    Check(composite->PutName(ToUtf16(name).c_str()));
    return {TransformDirection::Forward, std::move(composite)};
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
