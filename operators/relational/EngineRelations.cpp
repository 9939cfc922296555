#include "operators/relational/EngineRelations.h"

#include "geometry/bag/BagRelations.h"
#include "geometry/base/GeometryObject.h"
#include "operators/enginebridge/EngineJob.h"
#include "operators/enginebridge/EngineStatus.h"
#include "zeph/GeometryEnvironment.h"

namespace ZEPH::operators {

using topology::Relation;

// Points are one part that has them all.
static constexpr int32_t kOnePart[] = {0};

static EngineOperand EngineOperandOf(Operand& operand) {
    if (!operand.ArePoints()) return EngineOperand(operand.View());
    PolycurveView view = operand.View();
    view.partStarts = kOnePart;
    return EngineOperand(view, topology::Kind::Points);
}

template <class Work>
static auto InJobOf(Operand& a, Operand& b, ISpatialReference* reference, Work&& work) {
    return InEngine<IRelationalOperatorImpl>([&] {
        const EngineOperand operands[] = {EngineOperandOf(a), EngineOperandOf(b)};
        return work(EngineJob(reference, operands, 0));
    });
}

bool EngineRelates(Relation relation, Operand& a, Operand& b, ISpatialReference* reference) {
    return InJobOf(a, b, reference, [&](const EngineJob& job) {
        return topology::Relates(job.Frame(), relation, job.Feature(0), job.Feature(1), job.Progress());
    });
}

topology::Matrix EngineMatrix(Operand& a, Operand& b, ISpatialReference* reference) {
    return InJobOf(a, b, reference, [&](const EngineJob& job) {
        return topology::Relate(job.Frame(), job.Feature(0), job.Feature(1), job.Progress());
    });
}

// All pairs of two lists

static Relation EngineRelationOf(GeometryRelation relation) {
    switch (relation) {
        case GeometryRelation::Disjoint: return Relation::Disjoint;
        case GeometryRelation::Intersection: return Relation::Intersects;
        case GeometryRelation::InteriorIntersection: return Relation::InteriorsMeet;
        case GeometryRelation::In: return Relation::In;
        case GeometryRelation::Within: return Relation::Within;
        case GeometryRelation::PointTouch: return Relation::TouchesAtPoints;
        case GeometryRelation::LineTouch: return Relation::TouchesAlongLines;
        case GeometryRelation::Touch: return Relation::Touches;
        case GeometryRelation::LineCoincidence: return Relation::SharesLine;
        case GeometryRelation::Cross: return Relation::Crosses;
        case GeometryRelation::Overlap: return Relation::Overlaps;
        default: throw FailedCall{E_NOTIMPL};
    }
}

namespace {

// Members without a place have no relations; the others keep their numbers.
struct MemberList {
    std::vector<std::unique_ptr<Operand>> operands;
    std::vector<int32_t> indexes;

    explicit MemberList(const std::vector<ComPtr<IGeometry>>& members) {
        for (size_t i = 0; i < members.size(); ++i) {
            if (IsEmptyGeometry(*members[i])) continue;
            operands.push_back(std::make_unique<Operand>(*InPlane(*members[i])));
            indexes.push_back(static_cast<int32_t>(i));
        }
    }
};

}  // namespace

std::vector<RelationPair> RelatedPairs(const std::vector<ComPtr<IGeometry>>& first,
                                       const std::vector<ComPtr<IGeometry>>& second, GeometryRelation relation) {
    const Relation wanted = EngineRelationOf(relation);
    const MemberList a(first), b(second);
    std::vector<RelationPair> pairs;
    if (a.operands.empty() || b.operands.empty()) return pairs;

    std::vector<EngineOperand> operands;
    for (const MemberList* list : {&a, &b}) {
        for (const auto& operand : list->operands) operands.push_back(EngineOperandOf(*operand));
    }
    const auto reference = SpatialReferenceOf(*first.front());
    const size_t firstCount = a.operands.size();
    const auto related = InEngine<IRelationalOperatorNxM>([&] {
        const EngineJob job(reference.Get(), operands, 0);
        const auto features = job.Features();
        return topology::RelateAll(job.Frame(), features.first(firstCount), features.subspan(firstCount),
                                   job.Progress());
    });
    const auto add = [&](uint32_t i, uint32_t k) { pairs.push_back({a.indexes[i], b.indexes[k]}); };
    if (wanted == Relation::Disjoint) {
        // All the others.
        auto next = related.begin();
        for (uint32_t i = 0; i < firstCount; ++i) {
            for (uint32_t k = 0; k < b.operands.size(); ++k) {
                if (next != related.end() && next->first == i && next->second == k) ++next;
                else add(i, k);
            }
        }
        return pairs;
    }
    for (const auto& [i, k, matrix] : related) {
        if (topology::Holds(wanted, matrix, operands[i].kind, operands[firstCount + k].kind)) add(i, k);
    }
    return pairs;
}

}  // namespace ZEPH::operators
