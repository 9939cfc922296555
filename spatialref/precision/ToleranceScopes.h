// The tolerances of an operation, taken from what it works on:
//
//     const ToleranceScope tolerances(this);
//     return Crosses(first, second, tolerances);
//
// As long as the scope lives they are in force on the thread too, for other objects that the operation calls.

#pragma once

#include "math/base/Tolerances.h"
#include "runtime/ThreadSettings.h"
#include "zeph/Geometry.h"
#include "zeph/SpatialReferences.h"

namespace ZEPH {

// What is in force now.
Tolerances CurrentTolerances();

// The attributes that either geometry is aware of. `second` may be null.
uint32_t AttributeAwareness(IUnknown* first, IUnknown* second = nullptr);

// The rectangle round a geometry of any implementation. Empty without points, and for what cannot tell.
WKSEnvelope ExtentOf(IGeometry* geometry);

// An operation called by another one keeps the tolerances that it finds in force.
enum class Enclosing { Keep, Replace };

// `attributes` is a mask of VertexAttributeType: of these, heights and measures are compared within tolerances of their
// own, all others exactly.
class ToleranceScope : public Tolerances {
public:
    // Those of the geometry's spatial reference, or the other's. Where there is none, they suit the extent of both.
    explicit ToleranceScope(IGeometry* geometry, uint32_t attributes = 0, Enclosing enclosing = Enclosing::Keep);
    ToleranceScope(IGeometry* first, IGeometry* second, uint32_t attributes = 0, Enclosing enclosing = Enclosing::Keep);

    // For a segment that knows its own size. The reference may be null.
    ToleranceScope(ISpatialReference* reference, double size, uint32_t attributes = 0,
                   Enclosing enclosing = Enclosing::Keep);

    explicit ToleranceScope(const WKSEnvelope& extent, Enclosing enclosing = Enclosing::Keep);
    explicit ToleranceScope(double xyTolerance, Enclosing enclosing = Enclosing::Keep);

    ToleranceScope(const ToleranceScope&) = delete;
    ToleranceScope& operator=(const ToleranceScope&) = delete;
    ~ToleranceScope();

private:
    ToleranceScope(Enclosing enclosing, uint32_t attributes);

    bool SetsAnything() const { return setsXY_ || setsAttributes_; }
    void TakeFrom(ISpatialReference* reference);
    void SetAttribute(VertexAttributeType type, double tolerance);
    void Publish() { static_cast<Tolerances&>(*this) = CurrentTolerances(); }

    ThreadSettings& settings_;
    const double outerXY_, outerRatio_;
    const bool setsXY_;
    uint32_t setsAttributes_;
};

}  // namespace ZEPH
