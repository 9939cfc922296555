// Touches, contains, disjoint, crosses, overlaps, and relations given as text. Questions end at their first proof:
// rectangles, then single points, then a search along both indexes, and the topology engine last.

#include "geometry/bag/BagRelations.h"
#include "geometry/base/GeometryObject.h"
#include "geometry/base/OperatorBodies.h"
#include "operators/relational/TopologyRelations.h"
#include "operators/relational/PointRelations.h"
#include "operators/relational/RelationsInSpace.h"
#include "platform/base/Text.h"
#include "runtime/ThreadSettings.h"
#include "runtime/WorkLimits.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/GeometryEnvironment.h"

namespace ZEPH::operators {

using Type = GeometryTypeCode;
using topology::Relation;

static constexpr Failure kWrongFirstKind = InvalidArgument(366), kWrongKinds = InvalidArgument(368),
                         kDimensionTooHigh = InvalidArgument(369);

static HRESULT Refuse(const Failure& failure) { return PostOperatorError(IRelationalOperatorImpl::Id, failure); }

// What no relation of this name is defined for: mostly no failure, but no.
static HRESULT RefuseUnlessLenient(const Failure& failure) {
    return ThreadSettings::Current().lenientOperands ? S_FALSE : Refuse(failure);
}

static bool IsPolycurve(Type type) { return type == Type::Polyline || type == Type::Polygon; }
static bool IsPoints(Type type) { return type == Type::Point || type == Type::Multipoint; }
// Of lines and areas.
static bool IsExtended(Type type) { return IsPolycurve(type) || type == Type::Envelope; }
static bool IsSegment(Type type) { return type >= Type::Line && type <= Type::EllipticArc; }

static bool AreApart(Operand& a, Operand& b, const Tolerances& tolerances) {
    return ZEPH::Disjoint(Expanded(a.Extent(), ReachOf(tolerances)), b.Extent());
}

// Sides within the tolerance of each other count as one.
static WKSEnvelope AlignedTo(const WKSEnvelope& other, WKSEnvelope box, double reach) {
    const auto align = [reach](double& side, double low, double high) {
        if (std::abs(side - low) <= reach) side = low;
        else if (std::abs(side - high) <= reach) side = high;
    };
    for (double* x : {&box.xMin, &box.xMax}) align(*x, other.xMin, other.xMax);
    for (double* y : {&box.yMin, &box.yMax}) align(*y, other.yMin, other.yMax);
    return box;
}

HRESULT Touches(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) {
    if (!a || !b || !result) return E_POINTER;
    *result = VARIANT_FALSE;
    return AtRelationBoundary([&]() -> HRESULT {
        if (IsEmptyGeometry(*a) || IsEmptyGeometry(*b)) return S_FALSE;
        Operand first(*a), second(*b);
        const CommonReference reference(first, second);
        if (!reference.Exists()) return Refuse(kDifferentSpatialReferences);
        const Type typeA = first.Type(), typeB = second.Type();
        if (!(IsPoints(typeA) && IsExtended(typeB)) && !(IsExtended(typeA) && (IsPoints(typeB) || IsExtended(typeB)))) {
            return RefuseUnlessLenient(kWrongKinds);
        }
        const ToleranceScope tolerances = reference.Tolerances();
        if (AreApart(first, second, tolerances)) return S_OK;  // which still says no
        if (first.ArePoints()) return Answer(result, PointsTouch(second, first, tolerances));
        if (second.ArePoints()) return Answer(result, PointsTouch(first, second, tolerances));
        if (first.IsEnvelope() && second.IsEnvelope()) {
            const WKSEnvelope box = AlignedTo(first.Extent(), second.Extent(), ReachOf(tolerances));
            return Answer(result, ZEPH::Touches(first.Extent(), box));
        }
        // Where clustering leaves a gap between what comes within the tolerance, that is contact too.
        return Answer(result, Meet(first.Shape(tolerances), second.Shape(tolerances), tolerances) &&
                                  !TopologyRelates(Relation::InteriorsMeet, first, second, reference.Get()));
    });
}

// Contains

HRESULT Contains(IGeometry* container, IGeometry* content, ContainsMode mode, VARIANT_BOOL* result) {
    if (!container || !content || !result) return E_POINTER;
    *result = VARIANT_FALSE;
    return AtRelationBoundary([&]() -> HRESULT {
        IGeometry *a = container, *b = content;
        auto dimensionA = GeometryDimension::Unknown, dimensionB = GeometryDimension::Unknown;
        Check(a->Dimension(&dimensionA));
        Check(b->Dimension(&dimensionB));
        if (dimensionB > dimensionA) return RefuseUnlessLenient(kDimensionTooHigh);
        Operand first(*a), second(*b);
        const CommonReference reference(first, second);
        if (!reference.Exists()) return Refuse(kDifferentSpatialReferences);
        if (IsEmptyGeometry(*a)) return S_FALSE;
        if (IsEmptyGeometry(*b)) return Answer(result, true);
        if (const auto contains = PolygonContainsPoint(first, second, mode, reference))
            return Answer(result, *contains);
        const Type typeA = first.Type(), typeB = second.Type();

        // Bags ask their members.
        const auto canAskBag = [](Type type) { return IsPoints(type) || IsPolycurve(type); };
        if (typeB == Type::GeometryBag && canAskBag(typeA)) {
            const ToleranceScope tolerances(a, b);
            return RequiredInterface<IRelationalOperator>(&second.InPlane())->Within(&first.InPlane(), result);
        }
        if (typeA == Type::GeometryBag && canAskBag(typeB)) {
            const ToleranceScope tolerances(a, b);
            return RequiredInterface<IRelationalOperator>(&first.InPlane())->Contains(&second.InPlane(), result);
        }
        const bool isServed = (IsPoints(typeB) && (IsPoints(typeA) || IsExtended(typeA))) ||
                              (typeA == Type::Ring && typeB == Type::Point) ||
                              (typeA == Type::Polyline && typeB == Type::Polyline) ||
                              ((typeA == Type::Polygon || typeA == Type::Envelope) && IsExtended(typeB));
        if (!isServed) return Refuse(kWrongKinds);
        const ToleranceScope tolerances = reference.Tolerances();
        if (const auto contains = ContainsAtSight(first, second, mode, tolerances)) return Answer(result, *contains);
        const auto inverse = mode == ContainsMode::Closed ? Relation::Within : Relation::In;
        return Answer(result, TopologyRelates(inverse, second, first, reference.Get()));
    });
}

// Disjoint

// Segments are asked of points, envelopes and each other; lines of all that polylines are asked of.
static bool IsDisjointServed(Type a, Type b) {
    const auto isPlain = [](Type type) { return IsPoints(type) || IsExtended(type); };
    if (IsSegment(b) && !IsSegment(a)) std::swap(a, b);
    if (!IsSegment(a)) return isPlain(a) && isPlain(b);
    if (a == Type::Line || b == Type::Line) return isPlain(b) || IsSegment(b);
    if (IsSegment(b)) return a != Type::EllipticArc && b != Type::EllipticArc;
    return b == Type::Point || b == Type::Envelope;
}

HRESULT Disjoint(IGeometry* a, IGeometry* b, Space space, VARIANT_BOOL* result) {
    if (!a || !b || !result) return E_POINTER;
    *result = VARIANT_TRUE;
    return AtRelationBoundary([&]() -> HRESULT {
        if (space == Space::ThreeDimensions) {
            if (!SpatialReferencesMatch(a, b) || !HeightsMatch(a, b)) return Refuse(kDifferentSpatialReferences);
            return IsEmptyGeometry(*a) || IsEmptyGeometry(*b) ? S_OK : AnswerDisjointInSpace(*a, *b, result);
        }
        Operand first(*a), second(*b);
        const CommonReference reference(first, second);
        if (!reference.Exists()) return Refuse(kDifferentSpatialReferences);
        if (IsEmptyGeometry(*a) || IsEmptyGeometry(*b)) return S_OK;
        if (const auto contains = PolygonContainsPoint(first, second, ContainsMode::Closed, reference)) {
            return Answer(result, !*contains);
        }
        if (!IsDisjointServed(first.Type(), second.Type())) return Refuse(kWrongKinds);
        const ToleranceScope tolerances = reference.Tolerances();
        if (AreApart(first, second, tolerances)) return Answer(result, true);
        return Answer(result, !ComeWithin(first, second, ReachOf(tolerances), tolerances));
    });
}

// Crosses and overlaps

HRESULT Crosses(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) {
    if (!a || !b || !result) return E_POINTER;
    *result = VARIANT_FALSE;
    return AtRelationBoundary([&]() -> HRESULT {
        Operand first(*a), second(*b);
        const CommonReference reference(first, second);
        if (!reference.Exists()) return Refuse(kDifferentSpatialReferences);
        if (IsEmptyGeometry(*a) || IsEmptyGeometry(*b)) return S_FALSE;
        const Type typeA = first.Type(), typeB = second.Type();
        const bool isServed =
            IsExtended(typeA) && IsExtended(typeB) && (typeA == Type::Polyline || typeB == Type::Polyline);
        if (!isServed) return RefuseUnlessLenient(kWrongKinds);
        const ToleranceScope tolerances = reference.Tolerances();
        if (AreApart(first, second, tolerances)) return S_FALSE;
        return Answer(result, Meet(first.Shape(tolerances), second.Shape(tolerances), tolerances) &&
                                  TopologyRelates(Relation::Crosses, first, second, reference.Get()));
    });
}

HRESULT Overlaps(IGeometry* a, IGeometry* b, VARIANT_BOOL* result) {
    if (!a || !b || !result) return E_POINTER;
    *result = VARIANT_FALSE;
    return AtRelationBoundary([&]() -> HRESULT {
        Operand first(*a), second(*b);
        const CommonReference reference(first, second);
        if (!reference.Exists()) return Refuse(kDifferentSpatialReferences);
        if (IsEmptyGeometry(*a) || IsEmptyGeometry(*b)) return S_FALSE;
        const Type typeA = first.Type(), typeB = second.Type();
        const auto isArea = [](Type type) { return type == Type::Polygon || type == Type::Envelope; };
        const bool isServed = (typeA == Type::Multipoint && typeB == Type::Multipoint) ||
                              (typeA == Type::Polyline && typeB == Type::Polyline) || (isArea(typeA) && isArea(typeB));
        if (!isServed) return RefuseUnlessLenient(kWrongKinds);
        const ToleranceScope tolerances = reference.Tolerances();
        if (first.ArePoints()) {
            return Answer(result, ComeWithin(first, second, ReachOf(tolerances), tolerances) &&
                                      !ContainsPoints(first, second, ContainsMode::Closed, tolerances) &&
                                      !ContainsPoints(second, first, ContainsMode::Closed, tolerances));
        }
        if (first.IsEnvelope() && second.IsEnvelope()) {
            const WKSEnvelope box = AlignedTo(first.Extent(), second.Extent(), ReachOf(tolerances));
            return Answer(result, ZEPH::Overlaps(first.Extent(), box));
        }
        return Answer(result, Meet(first.Shape(tolerances), second.Shape(tolerances), tolerances) &&
                                  TopologyRelates(Relation::Overlaps, first, second, reference.Get()));
    });
}

// Relations given as text

// Seen from above, a line that rises over one point has neither an interior nor ends of its own there.
static bool RisesOverOnePoint(Operand& operand) {
    const PolycurveView& view = operand.View();
    if (operand.Type() != Type::Polyline || view.zs.empty()) return false;
    return std::ranges::any_of(Segments(view), [&](const PolySegment& segment) {
        return segment.IsLine() && segment.from == segment.to &&
               view.zs[segment.vertex] != view.zs[segment.vertex + 1] &&
               HasValue(view.zs[segment.vertex] - view.zs[segment.vertex + 1]);
    });
}

static bool HasMatrix(Type type) { return IsPoints(type) || IsExtended(type); }

static void RequireMatrix(Operand& operand) {
    if (!RisesOverOnePoint(operand)) return;
    throw FailedCall{PostOperatorError(IRelationalOperator::Id, {GEOMETRY_E_VERTICAL_SEGMENTS, 506})};
}

// Throws FailedCall for what is no pattern of nine characters.
static std::string PatternOf(const char16_t* relation) {
    const std::string pattern = ToUtf8(relation);
    if (pattern.size() == 9 && pattern.find_first_not_of("TF*012") == std::string::npos) return pattern;
    throw FailedCall{PostOperatorError(IRelationalOperator::Id, {GEOMETRY_E_UNKNOWN, 274})};
}

HRESULT Relation(IGeometry* a, IGeometry* b, const char16_t* relation, VARIANT_BOOL* result) {
    if (!a || !b || !relation || !result) return E_POINTER;
    *result = VARIANT_FALSE;
    return AtRelationBoundary([&]() -> HRESULT {
        const std::string pattern = PatternOf(relation);
        Operand first(*a), second(*b);
        if (!HasMatrix(first.Type()) || !HasMatrix(second.Type())) return Refuse(kWrongFirstKind);
        const CommonReference reference(first, second);
        if (!reference.Exists()) return Refuse(kDifferentSpatialReferences);
        if (IsEmptyGeometry(first.InPlane()) || IsEmptyGeometry(second.InPlane())) return S_FALSE;
        RequireMatrix(first);
        RequireMatrix(second);
        return Answer(result, TopologyMatrix(first, second, reference.Get()).Matches(pattern));
    });
}

// Pairs that do not meet have few different matrices: each needs one look.
std::vector<RelationPair> RelatedPairs(const std::vector<ComPtr<IGeometry>>& first,
                                       const std::vector<ComPtr<IGeometry>>& second, const char16_t* relation) {
    const std::string pattern = PatternOf(relation);
    std::vector<RelationPair> pairs;
    const MemberList a(first), b(second);
    for (const MemberList* list : {&a, &b}) {
        for (Operand* operand : list->operands) {
            if (!HasMatrix(operand->Type())) throw FailedCall{Refuse(kWrongFirstKind)};
            RequireMatrix(*operand);
        }
    }
    if (a.operands.empty() || b.operands.empty()) return pairs;
    const CommonReference reference = ReferenceOf(a, b);
    const std::vector<topology::RelatedPair> related = TopologyMatrices(a.operands, b.operands, reference.Get());
    const auto add = [&](uint32_t i, uint32_t k) { pairs.push_back({a.indexes[i], b.indexes[k]}); };
    const auto isEmptyIn = [&](size_t i) { return pattern[i] == 'F' || pattern[i] == '*'; };
    if (!(isEmptyIn(0) && isEmptyIn(1) && isEmptyIn(3) && isEmptyIn(4))) {
        for (const auto& [i, k, matrix] : related) {
            if (matrix.Matches(pattern)) add(i, k);
        }
        return pairs;
    }
    std::vector<topology::Matrix> kinds;  // that occur
    const auto kindsOf = [&](const MemberList& list) {
        std::vector<size_t> own;
        for (const auto& operand : list.operands) {
            const topology::Matrix alone = MatrixWithNothing(*operand, reference.Get());
            own.push_back(static_cast<size_t>(std::ranges::find(kinds, alone) - kinds.begin()));
            if (own.back() == kinds.size()) kinds.push_back(alone);
        }
        return own;
    };
    const std::vector<size_t> kindsOfA = kindsOf(a), kindsOfB = kindsOf(b);
    std::vector<bool> answers;  // by both kinds
    for (const topology::Matrix& one : kinds) {
        for (const topology::Matrix& other : kinds) answers.push_back(DisjointMatrix(one, other).Matches(pattern));
    }
    auto next = related.begin();
    for (uint32_t i = 0; i < a.operands.size(); ++i) {
        WorkLimits::Current().GoOn();
        for (uint32_t k = 0; k < b.operands.size(); ++k) {
            const bool areRelated = next != related.end() && next->first == i && next->second == k;
            if (areRelated ? (next++)->matrix.Matches(pattern) : answers[kindsOfA[i] * kinds.size() + kindsOfB[k]]) {
                add(i, k);
            }
        }
    }
    return pairs;
}

// Within a distance

HRESULT IsWithinDistance(IGeometry* a, IGeometry* b, double distance, Space space, VARIANT_BOOL* result) {
    if (!result) return E_POINTER;
    *result = VARIANT_FALSE;
    if (distance == 0) {
        VARIANT_BOOL apart = VARIANT_TRUE;
        const HRESULT asked = Disjoint(a, b, space, &apart);
        return Failed(asked) ? asked : Answer(result, !apart);
    }
    if (!a || !b) return E_POINTER;
    return AtRelationBoundary([&]() -> HRESULT {
        if (!SpatialReferencesMatch(a, b)) return Refuse(kDifferentSpatialReferences);
        const Type givenA = GeometryTypeOf(*a), givenB = GeometryTypeOf(*b);
        // Inwards there is a distance only from the side of an area.
        const bool isPointsAndPolygon =
            (IsPoints(givenA) && givenB == Type::Polygon) || (IsPoints(givenB) && givenA == Type::Polygon);
        if (distance < 0 && !isPointsAndPolygon) {
            return PostOperatorError(IRelationalOperator2::Id, GEOMETRY_E_NEGATIVE_DISTANCE,
                                     u"A negative distance is one between points and the side of a polygon.");
        }
        if (IsEmptyGeometry(*a) || IsEmptyGeometry(*b)) return S_OK;  // which still says no
        if (space == Space::ThreeDimensions) {
            if (!HeightsMatch(a, b)) return Refuse(kDifferentSpatialReferences);
            if (givenA == Type::Envelope || givenB == Type::Envelope) return Refuse(kWrongKinds);
            return AnswerWithinInSpace(*a, *b, distance, result);
        }
        Operand first(*a), second(*b);
        const auto isServed = [](Type type) { return IsPoints(type) || IsPolycurve(type); };
        if (!isServed(first.Type()) || !isServed(second.Type())) return Refuse(kWrongKinds);
        if (!(distance > 0)) return S_FALSE;  // no point is nearer to a polygon than its inside
        const ToleranceScope tolerances = CommonReference(first, second).Tolerances();
        const double reach = distance + ReachOf(tolerances);
        if (ZEPH::Disjoint(Expanded(first.Extent(), reach), second.Extent())) return S_FALSE;
        return Answer(result, ComeWithin(first, second, reach, tolerances));
    });
}

}  // namespace ZEPH::operators
