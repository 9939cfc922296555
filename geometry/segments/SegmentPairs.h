// What two segments of any kinds are to one another.

#pragma once

#include "geometry/segments/AnySegment.h"
#include "math/curves/SegmentIntersections.h"

namespace ZEPH {

struct IMultipoint;

// How the way turns where `next` starts at the end of `first`: a Turn. When both share their tangent there, the side to
// which the next one bends away is added to Straight or Back. Across a gap they run on until they meet; none for lines
// that never do.
std::optional<uint32_t> ClassifyTurn(const LineOrArc& first, const LineOrArc& next, const Tolerances& tolerances);

// Two segments on one curve, cut where either of them ends. `other` starts first; when the two run against one another,
// one of them is taken the other way round.
struct CutOverlap {
    enum class Owner : uint8_t { Segment, Other, Both };
    struct Piece {
        AnySegment shape;
        Owner owner;
    };

    OverlapCase overlapCase = OverlapCase::SameExtent;
    int count = 0;
    Piece pieces[3];
};
// None when a length cannot be told.
std::optional<CutOverlap> CutWhereTheyOverlap(const AnySegment& segment, const AnySegment& other,
                                              const Tolerances& tolerances);

namespace operators {

// Only for lines and circular arcs.
HRESULT TurnCode(ISegment* first, ISegment* next, uint32_t* code);

// `points` are as many objects of the caller as `capacity` tells, while `count` is the true one; `touches` gets a bit
// for each point, from the lowest on. All outputs may be null. S_FALSE when they have no single points in common:
// the ends of a stretch along which they overlap are none.
HRESULT IntersectSegments(ISegment* a, uint32_t extensionA, ISegment* b, uint32_t extensionB, int32_t capacity,
                          uint16_t* count, IPoint* const* points, double* ratiosA, double* ratiosB, uint32_t* touches,
                          bool* overlap = nullptr);

// Fills the multipoint with the points of the curve where tangents from the point touch it. S_FALSE when either is
// empty.
HRESULT ConstructTangentPoints(IMultipoint* target, ICurve* curve, IPoint* point);

HRESULT MergeCollinear(ISegment* segment, ISegment* other, ISegment* attributeSource, ISegment** pieces,
                       OverlapCase* overlapCase);

}  // namespace operators

}  // namespace ZEPH
