// What geometries are to each other, and what they share: relations, unions, intersections and differences.

#include "geometry/formats/AnyGeometry.h"
#include "platform/base/Text.h"
#include "service/framework/RestOperations.h"
#include "service/framework/RestRequest.h"
#include "service/operations/Overlays.h"
#include "zeph/Enumerators.h"
#include "zeph/Operators.h"

namespace ZEPH {

// The reference is written into each geometry as well as into the bag, so whoever still needs the
// geometries unchanged must hand in copies. Members are added in list order, so member i of the
// bag is geometries[i]. RelatedPairs depends on that, since its pairs name geometries by index.
static ComPtr<IGeometryBag> BagOf(const Geometries& geometries, ISpatialReference* reference) {
    auto bag = NewObject<IGeometryBag>(CLSID_GeometryBag);
    Check(bag->PutSpatialReference(reference));
    const auto members = Query<IGeometryCollection>(bag);
    for (const auto& geometry : geometries) {
        Check(geometry->PutSpatialReference(reference));
        Check(members->AddGeometry(geometry.Get(), nullptr, nullptr));
    }
    return bag;
}

// Relations

static std::vector<RelationPair> RelatedPairs(const PreparedReference& reference, const Geometries& left,
                                              const Geometries& right, GeometryRelation relation,
                                              const char16_t* text) {
    const auto others = BagOf(right, reference);
    // Only the left bag has to offer the relational operator; the right one is passed to it as a
    // plain argument. Where the operator is not offered, the call ends with kWrongGeometryKind.
    const auto bag = Require<IRelationalOperatorNxM>(BagOf(left, reference), kWrongGeometryKind);
    ComPtr<IRelationResult> found;
    // The text counts only for GeometryRelation::Relation. For the other relations it is left
    // aside, so it may be empty there.
    Check(relation == GeometryRelation::Relation ? bag->RelationNxM(others.Get(), text, found.Receive())
                                                 : bag->RelateNxM(others.Get(), relation, found.Receive()));
    int32_t count = 0;
    Check(found->GetCount(&count));
    // Counted before the vector is allocated, so that a huge result meets the limit first: 1,000
    // pairs add 2,000 to the work.
    WorkLimits::Current().Add(2.0 * count);  // each is about as much to hold and to write as two vertices
    std::vector<RelationPair> pairs(static_cast<size_t>(count));
    // Element i of the vector is pair i of the result. Its left index points into the list `left`,
    // its right index into `right`.
    for (int32_t i = 0; i < count; ++i) Check(found->GetPair(i, &pairs[i].left, &pairs[i].right));
    return pairs;
}

HRESULT GeometryServer::Relation(ISpatialReference* reference, IGeometryArray* left, IGeometryArray* right,
                                 GeometryRelation relation, const char16_t* text, IRelationResultArray** pairs) {
    if (!reference || !left || !right || !pairs) return MissingArgument(reference);
    *pairs = nullptr;
    return AtBoundary([&] {
        auto list = NewObject<IRelationResultArray>(CLSID_RelationResultArray);
        // BagOf writes the reference into what it is given, so both lists are copied to leave the
        // caller's geometries as they were.
        const Geometries lefts = CopiesOf(ElementsOf(*left, kPassedOver));
        const Geometries rights = CopiesOf(ElementsOf(*right, kPassedOver));
        // The list is handed out only after every pair has been added. Should a step fail on the
        // way, the caller's pointer stays null.
        for (const RelationPair& pair : RelatedPairs(reference, lefts, rights, relation, text)) Check(list->Add(pair));
        *pairs = list.Detach();
        return S_OK;
    });
}

void RestRelation(RestRequest& request) {
    Geometries left, right;
    ComPtr<ISpatialReference> reference;
    // Stands when the request names no relation, since that parameter is not required.
    GeometryRelation relation = GeometryRelation::Disjoint;
    std::string text;
    request.Read({{"geometries1", left, kRequired},
                  {"geometries2", right, kRequired},
                  {"sr", reference, kRequired},
                  {"relation", relation},
                  {"relationParam", text}});
    // A relation given as text cannot be evaluated without its text. The other relations pass here
    // without one.
    if (relation == GeometryRelation::Relation && text.empty()) FailMissing("relationParam");
    // Both lists were read from this request and belong to it, so they are simplified in place and
    // no copies are made as in GeometryServer::Relation.
    Simplify(left, reference.Get());
    Simplify(right, reference.Get());
    JsonWriter& writer = request.Writer();
    // The UTF-16 string is a temporary that lives until the end of this statement. That is long
    // enough, because the pairs hold indices and nothing of the text.
    const auto pairs = RelatedPairs(reference.Get(), left, right, relation, ToUtf16(text).c_str());
    writer.StartArray("relations");
    for (size_t i = 0; i < pairs.size(); ++i) {
        // The limits are consulted at pairs 0, 1024, 2048 and so on, which keeps the cost of
        // asking small beside that of writing.
        if (i % 1024 == 0) WorkLimits::Current().GoOn();
        writer.StartObject();
        writer.WriteInteger("geometry1Index", pairs[i].left);
        writer.WriteInteger("geometry2Index", pairs[i].right);
        writer.EndObject();
    }
    writer.EndArray();
}

// Union

ComPtr<IGeometry> UnionOf(const PreparedReference& reference, const Geometries& geometries) {
    // Without a first geometry there is no kind to give the result, so callers have to expect
    // null.
    if (geometries.empty()) return nullptr;
    // The first geometry alone decides the kind of the result. A single point cannot hold the
    // union of several, so a list that starts with a point builds a multipoint.
    const GeometryTypeCode type = TypeOf(*geometries.front());
    auto result = NewGeometryOfType(type == GeometryTypeCode::Point ? GeometryTypeCode::Multipoint : type);
    Check(result->PutSpatialReference(reference));
    const auto members = Require<IEnumGeometry>(BagOf(geometries, reference), kWrongGeometryKind);
    Check(Require<ITopologicalOperator>(result, kWrongGeometryKind)->ConstructUnion(members.Get()));
    // The reference was needed for the union only. The result goes out without one, while the
    // geometries handed in keep theirs.
    Check(result->PutSpatialReference(nullptr));
    return result;
}

HRESULT GeometryServer::Union(ISpatialReference* reference, IGeometryArray* geometries, IGeometry** result) {
    if (!reference || !geometries || !result) return MissingArgument(reference);
    *result = nullptr;
    // UnionOf puts the reference into its input, hence the copies. For an empty list it gives
    // null, and the call still succeeds with a null result.
    return AtBoundary([&] {
        *result = UnionOf(reference, CopiesOf(ElementsOf(*geometries, kPassedOver))).Detach();
        return S_OK;
    });
}

void RestUnion(RestRequest& request) {
    Geometries geometries;
    ComPtr<ISpatialReference> reference;
    request.Read({{"geometries", geometries, kRequired}, {"sr", reference, kRequired}});
    Simplify(geometries, reference.Get());
    // With no geometries there is no union, and nothing is written to the answer.
    if (const auto result = UnionOf(reference.Get(), geometries)) request.WriteTyped(*result);
}

// Intersect and difference: each geometry with the other one

using Overlay = HRESULT (*)(ITopologicalOperator&, IGeometry* other, IGeometry** result);

static HRESULT IntersectWith(ITopologicalOperator& geometry, IGeometry* other, IGeometry** result) {
    return geometry.Intersect(other, GeometryDimension::Unknown, result);  // the lower dimension of the two
}

// Has the same signature as IntersectWith, so that OverlayAll can take either one. It replaces one
// error by a clearer message and passes every other outcome on.
static HRESULT Subtract(ITopologicalOperator& geometry, IGeometry* other, IGeometry** result) {
    const HRESULT outcome = geometry.Difference(other, result);
    // Both have the same reference here: their kinds are what differs.
    if (outcome == GEOMETRY_E_INPUTS_DIFFER_IN_SPATIAL_REFERENCE) {
        Fail(outcome, u"Only polygons can be subtracted from polygons, and no points from lines.");
    }
    return outcome;
}

static Geometries OverlayAll(const PreparedReference& reference, const Geometries& geometries, IGeometry& given,
                             Overlay overlay) {
    // The other geometry is given the reference too, so a copy takes it and the caller's own stays
    // untouched. This one copy serves for the whole list.
    const auto other = CopyOf(given);
    Check(other->PutSpatialReference(reference));
    Geometries results;
    ForEach(geometries, reference, [&](IGeometry& geometry) {
        ComPtr<IGeometry> result;
        // The geometry from the list is on the left side: for a difference, `other` is taken away
        // from it and not the reverse.
        Check(overlay(*Require<ITopologicalOperator>(&geometry, kWrongGeometryKind), other.Get(), result.Receive()));
        Keep(results, std::move(result));
    });
    // As with unions, the results leave without the reference that the work needed.
    PutReference(results, nullptr);
    return results;
}

// The server's side of both operations; they differ only in the overlay passed in. The results are
// handed out once the whole list is done, so a failure in one geometry yields no partial list.
static HRESULT GiveOverlays(ISpatialReference* reference, IGeometryArray* geometries, IGeometry* other, Overlay overlay,
                            IGeometryArray** results) {
    if (!reference || !geometries || !other || !results) return MissingArgument(reference);
    return AtBoundary([&] {
        *results = ListOf<IGeometryArray>(OverlayAll(reference, ElementsOf(*geometries), *other, overlay)).Detach();
        return S_OK;
    });
}

// The REST side of both operations. List and other geometry are simplified under the same
// reference before the overlay sees them.
static void AnswerOverlays(RestRequest& request, Overlay overlay) {
    Geometries geometries;
    ComPtr<IGeometry> other;
    ComPtr<ISpatialReference> reference;
    request.Read({{"geometries", geometries, kRequired}, {"geometry", other, kRequired}, {"sr", reference, kRequired}});
    Simplify(geometries, reference.Get());
    Simplify(*other, reference.Get());
    request.WriteTyped(OverlayAll(reference.Get(), geometries, *other, overlay));
}

HRESULT GeometryServer::Intersect(ISpatialReference* reference, IGeometryArray* geometries, IGeometry* other,
                                  IGeometryArray** results) {
    return GiveOverlays(reference, geometries, other, IntersectWith, results);
}

HRESULT GeometryServer::Difference(ISpatialReference* reference, IGeometryArray* geometries, IGeometry* other,
                                   IGeometryArray** results) {
    return GiveOverlays(reference, geometries, other, Subtract, results);
}

void RestIntersect(RestRequest& request) { AnswerOverlays(request, IntersectWith); }
void RestDifference(RestRequest& request) { AnswerOverlays(request, Subtract); }

}  // namespace ZEPH
