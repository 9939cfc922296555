// Curves divided into pieces of one length.

#include "geometry/bag/GeometryBag.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "geometry/segments/SegmentAttributes.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "runtime/WorkLimits.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

namespace {

// Takes stretches of segments in order, and ends paths and polylines where the division wants it.
class PieceBuilder {
public:
    PieceBuilder(uint32_t attributes, CurveDivision division) : attributes_(attributes), division_(division) {
        // One polyline is there from the start, so that Add has a last one to write to.
        polylines_.push_back({.attributes = attributes});
    }

    void EndPath() { pathIsOpen_ = false; }
    // Only notes that a piece has ended. The next path or polyline is begun by Add when a further
    // stretch comes, so an end after the last stretch leaves nothing empty behind. With
    // CutSegments the path goes on, and the cuts show only as shorter segments.
    void EndPiece() {
        if (division_ == CurveDivision::CutSegments) return;
        EndPath();
        endsPolyline_ = division_ == CurveDivision::OnePolylinePerPiece;
    }

    template <class Core>
    void Add(const Core& stretch, const SegmentAttributeBlock& values) {
        if (std::exchange(endsPolyline_, false)) polylines_.push_back({.attributes = attributes_});
        PolycurveData& data = polylines_.back();
        // Only the first stretch of a path brings its start vertex. Later ones begin where the one
        // before ended and add just their curve and end.
        if (!std::exchange(pathIsOpen_, true)) {
            data.StartPart();
            data.Add(stretch.from, values.from);
        }
        data.AddCurve(stretch, values.to);
    }

    std::vector<PolycurveData> Take() { return std::move(polylines_); }

private:
    uint32_t attributes_;
    CurveDivision division_;
    std::vector<PolycurveData> polylines_;
    bool pathIsOpen_ = false, endsPolyline_ = false;
};

}  // namespace

HRESULT GeometryBag::DivideCurveIntoEqualParts(ICurve* curve, int32_t parts, CurveDivision division) {
    if (!curve) return E_POINTER;
    if (parts <= 0) return E_INVALIDARG;
    double length = 0;
    const HRESULT measured = curve->Length(&length);
    // A length of 10 in 4 parts gives a separation of 2.5.
    return Failed(measured) ? measured : DivideCurveByLength(curve, length / parts, VARIANT_FALSE, division);
}

HRESULT GeometryBag::DivideCurveByLength(ICurve* curve, double separation, VARIANT_BOOL asRatio,
                                         CurveDivision division) {
    constexpr double kMostPieces = 2147483645;
    if (!curve) return E_POINTER;
    return AtBoundary([&] {
        // Done first, so a division that fails later leaves an empty bag, not the former members.
        SetEmpty();
        const ToleranceScope tolerances(curve);
        const double tolerance = tolerances.XYInForceOr(0);
        const GeometryView view = ViewOf(*curve);
        const double whole = Length(view, tolerances);
        // A ratio of 0.25 on a curve of length 40 becomes a separation of 10.
        if (asRatio) separation *= whole;
        PieceBuilder pieces(AttributeAwareness(curve) & kAllVertexAttributes, division);
        // Runs on through all paths and is not reset where a new one begins, so a piece can start
        // in one path and end in the next.
        double done = 0;  // where the segment starts
        // Cuts are counted and multiplied by the separation, not summed up, so rounding errors do
        // not grow along the curve.
        double cuts = 1;  // the next one, so many separations from the start
        for (const PolySegment& segment : Segments(view)) {
            if (segment.index == 0) pieces.EndPath();
            VisitCore(segment, tolerances, [&](const auto& core) {
                const double length = core.Length();
                // As a length is not negative, this also refuses a separation that is zero,
                // negative or NaN, with which the loop below would not move on.
                if (!(separation * kMostPieces > length)) {
                    throw FailedCall{Report<IConstructGeometryCollection>(kTooSmall)};
                }
                // The expected number of cuts is announced before any of them is made.
                WorkLimits::Current().Add(length / separation);
                const SegmentAttributeBlock values = AttributesOf(view, segment);
                SegmentPosition start{0, core.from};
                double startRatio = 0;
                const auto addUntil = [&](const SegmentPosition& end, double endRatio) {
                    // A segment without a cut is added as it is, which keeps its ends and
                    // attributes exact.
                    const bool isWhole = startRatio == 0 && endRatio == 1;
                    pieces.Add(isWhole ? core : core.Stretch(start, end),
                               isWhole ? values : AttributesOfStretch(values, startRatio, endRatio));
                    start = end;
                    startRatio = endRatio;
                };
                // With a separation of 4 and two segments of length 6, the first is cut at 4. In
                // the second, where done is 6, the cut at 8 falls at 2 and the one at 12 at its
                // end. The piece from 4 to 8 so consists of two stretches, one from each segment.
                for (; cuts * separation < done + length + tolerance; ++cuts) {
                    const double cut = cuts * separation - done;
                    // A cut within the tolerance of the end, on either side, is moved onto the
                    // end. No sliver remains, and since startRatio is then exactly 1, nothing is
                    // added after the loop.
                    if (cut >= length - tolerance) {
                        addUntil({1, core.to}, 1);
                    } else {
                        // Equal steps of the parameter need not be equal lengths on a curve, so
                        // the share of the length is converted. The attributes go by the share
                        // itself.
                        const double parameter = core.ParameterAt(cut / length);
                        addUntil({parameter, core.PointAt(parameter)}, cut / length);
                    }
                    // Segments without length at the end are no piece of their own.
                    if (whole - cuts * separation > tolerance) pieces.EndPiece();
                }
                // What is left behind the last cut, or the whole segment if none fell into it,
                // belongs to the piece that the next segment continues.
                if (startRatio < 1) addUntil({1, core.to}, 1);
                done += length;
            });
        }
        const auto reference = SpatialReferenceOf(*curve);
        Members polylines;
        for (PolycurveData& data : pieces.Take()) {
            polylines.emplace_back(NewPolycurve(std::move(data), reference.Get())->This());
        }
        // Stored only when all polylines have been made.
        members_ = std::move(polylines);
        reference_ = reference;
        return S_OK;
    });
}

}  // namespace ZEPH
