// What coordinate systems and transformations need of points and envelopes. The geometry classes define it.

#pragma once

#include "zeph/ComPtr.h"
#include "zeph/Envelopes.h"
#include "zeph/Points.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

struct ICurve;

ComPtr<IPoint> NewPoint();
ComPtr<IPoint> NewPoint(const WKSPoint& position, ISpatialReference* reference);

// Of any implementation of a point. What is missing, or cannot be told, is NaN.
WKSPoint PositionOf(IPoint* point);
WKSPointZ PositionZOf(IPoint* point);

// The rectangle of any implementation of an envelope. What cannot be told is NaN.
WKSEnvelope RectOf(IEnvelope* envelope);

// Itself, or what stands for it in this reference if it has another one: its image, or for an envelope what that covers. Both
// throw FailedCall when the datum shift fails.
ComPtr<IPoint> PointIn(IPoint* point, ISpatialReference* reference);
ComPtr<IEnvelope> EnvelopeIn(IEnvelope* envelope, ISpatialReference* reference);

// From the start of a line or segment to its end, in the coordinates of the reference.
HRESULT WayAlong(ICurve* line, ISpatialReference* reference, WKSPoint* way);
HRESULT WayAlong(ICurve* line, ISpatialReference* reference, WKSPointZ* way);  // z is NaN unless both ends have one

}  // namespace ZEPH
