/*
 * Builds the pieces of a curve from their two ends and halves them, with the new middle position
 * computed once and shared by both halves.
 */
#include "math/curves/CurvePieces.h"

namespace ZEPH {

CurvePiece::CurvePiece(const CurveView& curve, double start, double end, const CurveView::Position& first,
                       const CurveView::Position& last)
    : start(start), end(end), first(first), last(last) {
    // A curve may stand still at an end; then the way nearby tells its direction.
    const double negligible = 1e-9 * Distance(first.point, last.point) / (end - start), aside = 1e-7 * (end - start);
    // The negated comparison also catches NaN. The parameters hide the members of the same name,
    // so `this->` is what reaches the stored copy.
    if (!(Length(first.velocity) > negligible)) this->first.velocity = curve.At(start + aside).velocity;
    if (!(Length(last.velocity) > negligible)) this->last.velocity = curve.At(end - aside).velocity;
    leaving = Unit(this->first.velocity);
    arriving = Unit(this->last.velocity);
}

std::optional<std::pair<CurvePiece, CurvePiece>> CurvePiece::Halves(const CurveView& curve) const {
    const double middle = (start + end) / 2;
    // Fails once no double lies strictly between start and end, so halving cannot go on for ever.
    if (!(middle > start && middle < end)) return std::nullopt;
    const CurveView::Position position = curve.At(middle);
    return std::pair{CurvePiece(curve, start, middle, first, position), CurvePiece(curve, middle, end, position, last)};
}

}  // namespace ZEPH
