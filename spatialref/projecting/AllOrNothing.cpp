/*
 * Tells by its type whether a transformation is a datum shift, affine or projective, so that
 * AllOrNothing can do without a copy.
 */
#include "spatialref/projecting/AllOrNothing.h"

#include "transform/AffineTransformation2D.h"
#include "spatialref/datum/DatumShift.h"
#include "transform/ProjectiveTransformation2D.h"

namespace ZEPH {

bool FailsEarly(ITransformation& transformation) {
    return Query<IDatumShift>(&transformation) || Own<AffineTransformation2D>(&transformation) ||
           Own<ProjectiveTransformation2D>(&transformation);
}

}  // namespace ZEPH
