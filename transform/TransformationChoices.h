// Which datum transformations a thread's projections take: those that the program has chosen, else the library's defaults.

#pragma once

#include <vector>

#include "transform/GeoTransformationOperationSet.h"

namespace ZEPH {

class TransformationChoices {
public:
    GeoTransformationOperationSet& Chosen();    // made when somebody asks

    // Null: nothing was chosen. A choice without steps says that nothing is to be done.
    const DirectedTransformation* FindChosen(const GeogCSHandle& from, const GeogCSHandle& to) const {
        return chosen_ ? chosen_->Find(from, to) : nullptr;
    }

    // For projections under way: the same object again and again, so that it tells of a missing data file once. Its
    // transformation is null when there is no default.
    DirectedTransformation FindDefault(const GeogCSHandle& from, const GeogCSHandle& to);

    // For callers, who may change what they get.
    static DirectedTransformation NewDefault(const GeogCSHandle& from, const GeogCSHandle& to);

private:
    struct Default {
        GeogCSHandle from, to;
        DirectedTransformation transformation;
    };

    ComPtr<GeoTransformationOperationSet> chosen_;
    std::vector<Default> defaults_;             // the latest ones, the oldest first
};

// Whether a chain of its own stands for "nothing is to be done".
bool HasNoSteps(IGeoTransformation* transformation);

}  // namespace ZEPH
