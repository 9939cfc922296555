// Lengths along an ellipse whose half axes are 1 and `ratio`, in closed form. Angles are parametric: the ellipse is
// (cos t, ratio sin t).

#pragma once

namespace ZEPH {

// From one angle on over a sweep; negative for a negative one. As exact for a short stretch round the sharp end of a
// flat ellipse as for the whole.
double EllipseLength(double ratio, double from, double sweep);

// The other way round: the sweep from an angle that covers a length.
double EllipseSweep(double ratio, double from, double length);

}  // namespace ZEPH
