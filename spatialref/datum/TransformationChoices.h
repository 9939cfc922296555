// Which datum transformations a thread's projections take: those that the program has chosen, else the defaults.

#pragma once

#include <functional>
#include <vector>

#include "projection/datum/TransformationCandidates.h"
#include "spatialref/datum/GeoTransformationOperationSet.h"

namespace ZEPH {

// Where nothing is found, the answers have no transformation.
class TransformationChoices {
public:
    GeoTransformationOperationSet& Chosen();  // made when somebody asks

    // A chain without steps says that nothing is to be done.
    DirectedTransformation FindChosen(const DatumEnds& systems) const {
        return chosen_ ? chosen_->Find(systems) : DirectedTransformation{};
    }
    GeoTransformationOperationSet::HeightChoice FindChosen(const projection::HeightSystem& from,
                                                           const projection::HeightSystem& to) const {
        return chosen_ ? chosen_->Find(from, to) : GeoTransformationOperationSet::HeightChoice{};
    }

    // For projections under way: the same object again and again, so that it tells of a missing data file once.
    DirectedTransformation FindDefault(const DatumEnds& systems);
    // The same with heights. One that is not among the latest is made.
    ComPtr<ITransformation> FindDefault(const projection::HeightSystem& from, const projection::HeightSystem& to,
                                        const std::function<ComPtr<ITransformation>()>& make);

private:
    struct Default {
        int32_t from, to;  // codes of the systems
        DirectedTransformation transformation;
    };

    struct HeightDefault {
        projection::HeightSystem from, to;
        ComPtr<ITransformation> transformation;  // null: none is known
    };

    ComPtr<GeoTransformationOperationSet> chosen_;
    std::vector<Default> defaults_;  // the latest ones, the oldest first
    std::vector<HeightDefault> heightDefaults_;
};

// For callers, who may change what they get.
DirectedTransformation NewDefault(const DatumEnds& systems);

// A single step stands for itself, several are a chain that runs forward. Nothing when a step has no class.
DirectedTransformation ObjectOf(const projection::Chain& chain);

// One that runs in reverse becomes the only step of a chain.
ComPtr<IGeoTransformation> RunningForward(const DirectedTransformation& directed);

// Whether it is a chain, and an empty one.
bool HasNoSteps(IGeoTransformation* transformation);

}  // namespace ZEPH
