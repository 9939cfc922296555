// What has been worked out for the parts of a polyline or polygon, until they change. The view is always that of the parts.

#pragma once

#include <memory>
#include <optional>

#include "geometry/base/VertexArrays.h"
#include "math/polycurves/DistanceIndex.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "math/polycurves/RingGroups.h"
#include "math/search/TreeSlot.h"

namespace ZEPH {

class MeasureIndex;

// What a change leaves as it was decides which answers stay.
enum class PolycurveChange : uint8_t { Move, Shape, Attributes, Anything };

class PartAnswers {
public:
    PartAnswers();
    ~PartAnswers();

    void Forget(PolycurveChange change);
    void ForgetTolerance(const PolycurveView& view);  // by another one, small curves count or not
    void TakeFrom(const PartAnswers& other);          // of the same parts

    const WKSEnvelope& Extent(const PolycurveView& view);
    const AttributeSummary& Summary(const PolycurveView& view);
    const AreaAndCentroid& Area(const PolycurveView& view);
    const RingGroups& Rings(const PolycurveView& view);
    const MeasureIndex& Measures(const PolycurveView& view);
    double Length(const PolycurveView& view, Measure measure);
    DistancesAlong distances;
    TreeSlot index;

    // Other forms of the same parts
    struct Companion {
        virtual ~Companion() = default;
    };
    struct Companions {
        std::unique_ptr<const Companion> inSpace, closed, simple;
    };
    Companions& GetCompanions() {
        if (!companions_) companions_ = std::make_unique<Companions>();
        return *companions_;
    }

private:
    std::optional<WKSEnvelope> extent_;
    std::optional<AreaAndCentroid> area_;
    // What few are asked for stands apart, so that polygons stay small.
    std::unique_ptr<const AttributeSummary> summary_;
    std::unique_ptr<const RingGroups> rings_;
    std::unique_ptr<const MeasureIndex> measures_;
    std::unique_ptr<Companions> companions_;
};

}  // namespace ZEPH
