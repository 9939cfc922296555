// Whether a polyline or polygon is simple, and its simple form.

#pragma once

#include "operators/topologybridge/TopologyJob.h"
#include "topology/arrangement/Arrangement.h"
#include "zeph/Operators.h"

namespace ZEPH::operators {

// None, Crossing, or NoLength for what is shorter than the tolerance throughout.
NonSimpleReason TopologyValidateShape(const PolycurveView& shape, ISpatialReference* reference);

// Nothing for what is simple as it stands. Open rings are closed. Lines end where others meet them, or go on there.
std::optional<PolycurveData> TopologySimplifyShape(const PolycurveView& shape, ISpatialReference* reference,
                                                   topology::Joining joining = topology::Joining::AlongSources,
                                                   MovedEnds movedEnds = MovedEnds::TakeCurve);

}  // namespace ZEPH::operators
