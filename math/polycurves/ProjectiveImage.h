// Curves of polylines and polygons under a projective mapping, as from a photo to a map.
//
// An ellipse that lies on one side of the mapping's horizon has an ellipse as its image, and an arc of it is answered
// exactly: so areas that share a border still do, whatever pieces each has it in. Other curves become Bezier curves
// beside the true image.

#pragma once

#include "math/polycurves/PolycurveData.h"
#include "math/transforms/Projective2.h"

namespace ZEPH {

// The data holds the vertices of the source, already mapped, and gets the images of its curves. Some Bezier curves take
// several, with vertices between them, to stay within a tenth of the tolerance or a millionth of their size.
void AddCurveImages(PolycurveData& data, const PolycurveView& source, const Projective2& mapping,
                    const Tolerances& tolerances);

}  // namespace ZEPH
