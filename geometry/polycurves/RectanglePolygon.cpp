#include "geometry/polycurves/RectanglePolygon.h"

#include "runtime/GeometryAccess.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

static WKSEnvelope WithArea(const WKSEnvelope& extent, double tolerance) {
    constexpr double kLeastTolerance = 1e-5;
    const double margin = tolerance > 0 ? tolerance : kLeastTolerance;
    return Expanded(extent, Width(extent) == 0 ? margin : 0, Height(extent) == 0 ? margin : 0);
}

// How many pieces a side is cut into.
static int PiecesOf(double side, int vertices, double maxStep) {
    double step = side / (vertices + 1);
    if (maxStep > 0 && step > maxStep) step = maxStep;
    const double pieces = std::ceil(side / step);
    constexpr double kMostPieces = 1 << 24;
    if (!(pieces <= kMostPieces)) throw FailedCall{E_INVALIDARG};
    return static_cast<int>(pieces);
}

ComPtr<PolyBase> PolygonAround(IEnvelope& envelope, int32_t vertexCount, double maxStep, uint32_t attributes) {
    const auto reference = SpatialReferenceOf(envelope);
    PolycurveData data{.attributes = attributes & kAllVertexAttributes, .areas = true};
    if (const WKSEnvelope extent = RectOf(&envelope); !IsEmpty(extent)) {
        const ToleranceScope tolerances(&envelope);
        const WKSEnvelope area = WithArea(extent, tolerances.xy);
        const double width = Width(area), height = Height(area);
        // Of each pair of sides; the shorter ones round up.
        const int half = (std::max(vertexCount, 0) + 1) / 2;
        const int shorter = static_cast<int>(std::ceil(half * std::min(width, height) / (width + height)));
        const int level = width < height ? shorter : half - shorter, upright = half - level;
        data.StartPart();
        for (const WKSPoint& p : Densify(area, PiecesOf(width, level, maxStep), PiecesOf(height, upright, maxStep))) {
            data.Add(p);
        }
    }
    return NewPolycurve(std::move(data), reference.Get(), PolyBase::Simplicity::Known);
}

}  // namespace ZEPH
