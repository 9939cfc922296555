// Which datum transformations a thread's projections take: those that the program has chosen, else the defaults.

#pragma once

#include <functional>
#include <vector>

#include "projection/datum/TransformationCandidates.h"
#include "spatialref/datum/GeoTransformationOperationSet.h"

namespace ZEPH {

class DefaultHeights;

// Where nothing is found, the answers have no transformation.
class TransformationChoices {
public:
    GeoTransformationOperationSet& Chosen();  // made when somebody asks

    // A chain without steps says that nothing is to be done.
    DirectedTransformation FindChosen(const DatumEnds& systems) const;
    GeoTransformationOperationSet::HeightChoice FindChosen(const projection::HeightSystem& from,
                                                           const projection::HeightSystem& to) const {
        return chosen_ ? chosen_->Find(from, to) : GeoTransformationOperationSet::HeightChoice{};
    }

    // For projections under way, which may be as many as there are points.
    DirectedTransformation FindDefault(const DatumEnds& systems);
    // The same with heights. One that is not among the latest is made.
    std::shared_ptr<const DefaultHeights> FindDefault(
        const projection::SystemPair& from, const projection::SystemPair& to,
        const std::function<std::shared_ptr<const DefaultHeights>()>& make);

private:
    // Kept by their definitions: all systems of a program's own have the same code, 0.
    struct Default {
        DatumEnds systems;
        DirectedTransformation transformation;
    };

    struct HeightDefault {
        projection::SystemPair from, to;             // of two maps on one globe, each can have a geoid of its own
        std::shared_ptr<const DefaultHeights> ways;  // null: none is known
    };

    ComPtr<GeoTransformationOperationSet> chosen_;
    std::vector<Default> defaults_;  // the latest ones, the oldest first
    std::vector<HeightDefault> heightDefaults_;
};

// For callers, who may change what they get.
DirectedTransformation NewDefault(const DatumEnds& systems);

// The same way between systems that count in other units or from other meridians than the transformation's own: steps
// before and after it convert them. Other components' transformations stay as they are.
DirectedTransformation Between(const DatumEnds& systems, DirectedTransformation found);

// Whether coordinates of the two systems differ in nothing but their datums.
bool CountAlike(const DatumEnds& systems);

// A single step stands for itself, several are a chain that runs forward. Nothing when a step has no class.
DirectedTransformation ObjectOf(const projection::Chain& chain);

// One that runs in reverse becomes the only step of a chain.
ComPtr<IGeoTransformation> RunningForward(const DirectedTransformation& directed);

// Whether it is a chain, and an empty one.
bool HasNoSteps(IGeoTransformation* transformation);

}  // namespace ZEPH
