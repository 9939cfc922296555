#include "geometry/polycurves/PartAnswers.h"

#include "geometry/base/AttributeSummaries.h"
#include "math/attributes/MeasureIndex.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

PartAnswers::PartAnswers() = default;
PartAnswers::~PartAnswers() = default;

void PartAnswers::Forget(PolycurveChange change) {
    measures_.reset();
    companions_.reset();
    if (change != PolycurveChange::Attributes) {
        extent_.reset();
        index.Reset();
        area_.reset();
        rings_.reset();
    }
    if (change == PolycurveChange::Shape || change == PolycurveChange::Anything) distances.Forget(Measure::Plane);
    if (change != PolycurveChange::Move) distances.Forget(Measure::Space);
    if (change == PolycurveChange::Attributes || change == PolycurveChange::Anything) summary_.reset();
}

void PartAnswers::ForgetTolerance(const PolycurveView& view) {
    companions_.reset();
    area_.reset();
    if (view.HasCurves()) distances.Forget(Measure::Plane);
}

void PartAnswers::TakeFrom(const PartAnswers& other) {
    extent_ = other.extent_;
    summary_ = other.summary_ ? std::make_unique<const AttributeSummary>(*other.summary_) : nullptr;
}

const WKSEnvelope& PartAnswers::Extent(const PolycurveView& view) {
    if (!extent_) extent_ = EnvelopeOf(view, CurrentTolerances());
    return *extent_;
}

const AttributeSummary& PartAnswers::Summary(const PolycurveView& view) {
    if (!summary_) summary_ = std::make_unique<const AttributeSummary>(Summarize(view));
    return *summary_;
}

const AreaAndCentroid& PartAnswers::Area(const PolycurveView& view) {
    if (!area_) area_ = MeasureArea(view, CurrentTolerances());
    return *area_;
}

const RingGroups& PartAnswers::Rings(const PolycurveView& view) {
    if (!rings_) rings_ = std::make_unique<const RingGroups>(GroupRings(view, CurrentTolerances()));
    return *rings_;
}

const MeasureIndex& PartAnswers::Measures(const PolycurveView& view) {
    if (!measures_) measures_ = std::make_unique<const MeasureIndex>(view.ms);
    return *measures_;
}

double PartAnswers::Length(const PolycurveView& view, Measure measure) {
    return distances.Length(view, measure, CurrentTolerances());
}

}  // namespace ZEPH
