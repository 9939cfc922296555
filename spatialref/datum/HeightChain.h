// Steps that lead points with heights from one system to another, each in its own direction.

#pragma once

#include <string>
#include <vector>

#include "projection/datum/TransformationCandidates.h"
#include "spatialref/datum/HVDatumTransformation.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

// The geographic system that a reference is or stands on, and its heights. Either may be null.
projection::HeightSystem HeightSystemOf(ISpatialReference* reference);
bool AreSame(const projection::HeightSystem& a, const projection::HeightSystem& b);

class HeightChain {
public:
    struct Step {
        TransformDirection direction;
        ComPtr<HVDatumTransformation> transformation;
    };
    // The chain's own copy of the systems: nobody else's change with it.
    struct End {
        ComPtr<IGeographicCoordinateSystem> system;
        ComPtr<IVerticalCoordinateSystem> heights;

        projection::HeightSystem Definitions() const;
    };

    End from, to;
    std::vector<Step> steps;

    // Made of the steps' names when none was put.
    std::u16string Name() const;
    void PutName(std::u16string name);
    bool IsNamed() const { return isNamed_; }
    void Clear();  // steps and name

    void PutSystems(ISpatialReference* from, ISpatialReference* to);  // both or neither; throws FailedCall
    void PutHeights(IVerticalCoordinateSystem* from, IVerticalCoordinateSystem* to);
    // Ends that nobody has put are those of the steps.
    void DeriveEnds();

    void Append(const HeightChain& other, TransformDirection direction);
    HeightChain Reversed() const;

    // Whether it leads from the one reference to the other. Throws FailedCall for references without heights.
    bool AppliesTo(ISpatialReference* first, ISpatialReference* second) const;

    // In place; there may be no heights, and those that are NaN stay so.
    void Run(TransformDirection direction, std::span<WKSPoint> positions, std::span<double> heights) const;

private:
    // Whether a geographic step there does, between heights that may be null.
    bool MovesHeights(size_t position, const projection::VertCS* start, const projection::VertCS* end) const;

    std::u16string name_;
    bool isNamed_ = false;
};

// The steps of a chain from the catalogue, between the two references, which may be null.
HeightChain ChainOf(const projection::Chain& steps, ISpatialReference* from, ISpatialReference* to);
HeightChain ChainOf(const projection::Chain& steps, HeightChain start);  // behind those that it has

}  // namespace ZEPH
