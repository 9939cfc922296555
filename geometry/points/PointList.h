// Geometries whose parts are single points, as lists of these: multipoints, and the triangles of a surface. What they
// have in common stands in three layers, over a store of points:
//
//     PointList             the points, as points and as parts
//     PointListAttributes   heights, measures and IDs
//     PointListTransforms   moves and transformations

#pragma once

#include "geometry/base/ElementRange.h"
#include "geometry/base/GeometryObject.h"
#include "geometry/points/PointStore.h"
#include "zeph/Collections.h"

namespace ZEPH {

struct IPointArray;

// The points that a caller brings, as objects. Throws FailedCall for whatever is none.
std::vector<ComPtr<IPoint>> PointsFrom(int32_t count, IPoint* const* points);
std::vector<ComPtr<IPoint>> PointsFrom(int32_t count, IGeometry* const* geometries);
std::vector<ComPtr<IPoint>> PointsOf(IPointCollection& collection);
std::vector<ComPtr<IPoint>> PointsOf(IGeometryCollection& collection);
// What they are now, mostly without an object for each.
VertexArrays VerticesIn(IPointCollection& collection);

// Points as XML has them.
ComPtr<IPointArray> PointArrayOf(PointStore& store);
std::vector<ComPtr<IPoint>> PointsOf(IPointArray& array);

// What the store, and what finds elements in it, answer without words.
inline constexpr Failure kPointFailures[] = {
    kIndexOutOfRange, kBeforeAndAfter, {GEOMETRY_E_NOT_A_POINT, 254}, kNotZAware, kNotMAware, kNotIdAware, kMissingZ,
};

template <class Base>
class PointList : public Base {
public:
    HRESULT PutSpatialReference(ISpatialReference* reference) override {
        return Done([&] {
            store_.Vertices();  // what callers have done to their points lies in the reference until now
            store_.LeaveFor(reference);
            Check(Base::PutSpatialReference(reference));
            store_.ShareReference();
        });
    }
    HRESULT IsEmpty(VARIANT_BOOL* isEmpty) override { return Answer(isEmpty, store_.Count() == 0); }
    HRESULT SetEmpty() override {
        return ChangePositions([&] { store_.Assign({}); });
    }
    HRESULT QueryEnvelope(IEnvelope* envelope) override {
        return !envelope ? E_POINTER : Done([&] { store_.QueryEnvelope(*envelope); });
    }
    HRESULT QueryWKSEnvelope(WKSEnvelope* envelope) override {
        return !envelope ? E_POINTER : Done([&] { *envelope = store_.Extent(); });
    }

    // IPointCollection to IPointCollection5

    HRESULT PointCount(int32_t* count) override { return Give(count, static_cast<int32_t>(store_.Count())); }
    HRESULT GetPoint(int32_t index, IPoint** point) override { return GetElement(index, point); }
    HRESULT AddPoint(IPoint* point, const VARIANT* before, const VARIANT* after) override {
        return Add(point, before, after);
    }
    HRESULT UpdatePoint(int32_t index, IPoint* point) override {
        return !point ? E_POINTER : Change([&] { store_.Update(IndexOf(index, store_.Count()), *point); });
    }
    HRESULT QueryPoints(int32_t index, int32_t count, IPoint* const* points) override {
        return !points ? E_POINTER : Done([&] {
            const ElementRange range = RangeToRead(index, count, store_.Count());
            for (size_t i = 0; i < range.count; ++i) store_.QueryPoint(range.first + i, points[i]);
        });
    }
    HRESULT InsertPoints(int32_t index, int32_t count, IPoint* const* points) override {
        return ReplacePoints(index, count, 0, points);
    }
    HRESULT InsertPointCollection(int32_t index, IPointCollection* points) override {
        return ReplaceByAll(index, 0, points);
    }
    HRESULT AddPoints(int32_t count, IPoint* const* points) override { return ReplacePoints(-1, count, 0, points); }
    HRESULT AddPointCollection(IPointCollection* points) override { return ReplaceByAll(-1, 0, points); }
    HRESULT SetPoints(int32_t count, IPoint* const* points) override { return ReplacePoints(0, count, -1, points); }
    HRESULT SetPointCollection(IPointCollection* points) override { return ReplaceByAll(0, -1, points); }
    HRESULT RemovePoints(int32_t index, int32_t count) override { return ReplacePoints(index, 0, count, nullptr); }
    HRESULT GetEnumVertices(IEnumVertex** vertices) override {
        return GiveMade(vertices, [&] { return EnumerateVertices(store_, *this->Self().This()); });
    }
    HRESULT AddWKSPoints(int32_t count, const WKSPoint* points) override { return InsertRecords(-1, count, points); }
    HRESULT SetWKSPoints(int32_t count, const WKSPoint* points) override { return SetRecords(count, points); }
    HRESULT QueryWKSPoints(int32_t index, int32_t count, WKSPoint* points) override {
        return QueryRecords<&VertexArrays::Position>(index, count, points);
    }

    HRESULT InsertWKSPoints(int32_t index, int32_t count, const WKSPoint* points) override {
        return InsertRecords(index, count, points);
    }
    HRESULT ReplacePoints(int32_t index, int32_t count, int32_t removeCount, IPoint* const* points) override {
        return ReplaceBy(index, count, removeCount, points);
    }
    HRESULT ReplacePointCollection(int32_t index, int32_t removeCount, IPointCollection* points) override {
        return ReplaceByAll(index, removeCount, points);
    }
    HRESULT QueryPointAt(int32_t index, IPoint* point) override {
        return !point ? E_POINTER : Done([&] { store_.QueryPoint(IndexOf(index, store_.Count()), point); });
    }

    HRESULT AddWKSPointZs(int32_t count, const WKSPointZ* points) override { return InsertRecords(-1, count, points); }
    HRESULT SetWKSPointZs(int32_t count, const WKSPointZ* points) override { return SetRecords(count, points); }
    HRESULT QueryWKSPointZs(int32_t index, int32_t count, WKSPointZ* points) override {
        return QueryRecords<&VertexArrays::PositionZ>(index, count, points);
    }
    HRESULT InsertWKSPointZs(int32_t index, int32_t count, const WKSPointZ* points) override {
        return InsertRecords(index, count, points);
    }

    HRESULT AddVertexRecords(int32_t count, const VertexRecord* vertices) override {
        return InsertRecords(-1, count, vertices);
    }
    HRESULT SetVertexRecords(int32_t count, const VertexRecord* vertices) override {
        return SetRecords(count, vertices);
    }
    HRESULT QueryVertexRecords(int32_t index, int32_t count, VertexRecord* vertices) override {
        return QueryRecords < &VertexArrays::operator[]>(index, count, vertices);
    }
    HRESULT InsertVertexRecords(int32_t index, int32_t count, const VertexRecord* vertices) override {
        return InsertRecords(index, count, vertices);
    }

    // IGeometryCollection: the points as parts

    HRESULT GeometryCount(int32_t* count) override { return PointCount(count); }
    HRESULT GetGeometry(int32_t index, IGeometry** geometry) override { return GetElement(index, geometry); }
    HRESULT AddGeometry(IGeometry* geometry, const VARIANT* before, const VARIANT* after) override {
        return Add(geometry, before, after);
    }
    HRESULT QueryGeometries(int32_t index, int32_t count, IGeometry** geometries) override {
        if (!geometries) return E_POINTER;
        return Done([&] {
            const size_t first = IndexOf(index, store_.Count()), rest = store_.Count() - first;
            if (count < -1 || (count > 0 && static_cast<size_t>(count) > rest)) {
                throw FailedCall{this->template Report<IGeometryCollection>(kUnsuitableParameters)};
            }
            HandOut({first, count == -1 ? rest : static_cast<size_t>(count)}, geometries);
        });
    }
    HRESULT AddGeometries(int32_t count, IGeometry* const* geometries) override {
        return ReplaceBy(-1, count, 0, geometries);
    }
    HRESULT AddGeometryCollection(IGeometryCollection* geometries) override { return ReplaceByAll(-1, 0, geometries); }
    HRESULT InsertGeometries(int32_t index, int32_t count, IGeometry* const* geometries) override {
        return ReplaceBy(index, count, 0, geometries);
    }
    HRESULT InsertGeometryCollection(int32_t index, IGeometryCollection* geometries) override {
        return ReplaceByAll(index, 0, geometries);
    }
    HRESULT SetGeometries(int32_t count, IGeometry* const* geometries) override {
        return ReplaceBy(0, count, -1, geometries);
    }
    HRESULT SetGeometryCollection(IGeometryCollection* geometries) override { return ReplaceByAll(0, -1, geometries); }
    HRESULT RemoveGeometries(int32_t index, int32_t count) override { return RemovePoints(index, count); }
    HRESULT GeometriesChanged() override {
        return Change([&] { store_.ForgetSummaries(); });
    }

protected:
    // For a class to forget what it knows about its points: before they are edited, before all of them move or go, and
    // before their heights, measures or IDs change.
    void PointsChange() {}
    void PositionsChange() {}
    void AttributesChange() {}

    // Which points a caller means, and others in their place. Classes whose points stand in parts have their own rules.
    ElementRange RangeOfPoints(int32_t index, int32_t removeCount) const {
        return RangeToReplace(index, removeCount, store_.Count());
    }
    void PutPoints(ElementRange range, auto points) { store_.Replace(range.first, range.count, std::move(points)); }

    template <class Work>
    HRESULT Change(Work&& work) {
        this->Self().PointsChange();
        return Done(work);
    }
    template <class Work>
    HRESULT ChangePositions(Work&& work) {
        this->Self().PositionsChange();
        return Done(work);
    }
    template <class Work>
    HRESULT Done(Work&& work) const {
        return Explain(AtBoundary([&] {
            work();
            return S_OK;
        }));
    }
    HRESULT Explain(HRESULT result) const {
        for (const Failure& failure : kPointFailures) {
            if (failure.result == result) return this->template Report<IPointCollection>(failure);
        }
        return result;
    }

    void HandOut(ElementRange range, auto** elements) {
        std::vector<ComPtr<IPoint>> points;
        for (size_t i = 0; i < range.count; ++i) points.push_back(store_.PointAt(range.first + i));
        for (auto& point : points) *elements++ = point.Detach();
    }

    static VertexArrays VerticesFrom(int32_t count, const auto* records) {
        return VertexArrays(std::span(records, RangeOf(0, count, INT32_MAX).count));
    }

    PointStore store_{this->reference_};

private:
    HRESULT GetElement(int32_t index, auto** element) {
        return Explain(GiveMade(element, [&] { return store_.PointAt(IndexOf(index, store_.Count())); }));
    }
    // An empty point adds nothing.
    HRESULT Add(auto* element, const VARIANT* before, const VARIANT* after) {
        return !element ? E_POINTER : Change([&] {
            if (IsEmptyGeometry(*element)) return;
            const size_t position = PositionToAdd(before, after, store_.Count());
            this->Self().PutPoints({position, 0}, PointsFrom(1, &element));
        });
    }
    HRESULT ReplaceBy(int32_t index, int32_t count, int32_t removeCount, auto* const* elements) {
        if (!elements && count > 0) return E_POINTER;
        return Change([&] { Replace(index, removeCount, PointsFrom(count, elements)); });
    }
    HRESULT ReplaceByAll(int32_t index, int32_t removeCount, auto* collection) {
        return !collection ? E_POINTER : Change([&] { Replace(index, removeCount, PointsOf(*collection)); });
    }
    void Replace(int32_t index, int32_t removeCount, std::vector<ComPtr<IPoint>> points) {
        if (points.empty() && removeCount == 0) return;
        this->Self().PutPoints(this->Self().RangeOfPoints(index, removeCount), std::move(points));
    }

    HRESULT InsertRecords(int32_t index, int32_t count, const auto* records) {
        return !records && count > 0 ? E_POINTER : Change([&] {
            if (count == 0) return;
            this->Self().PutPoints(this->Self().RangeOfPoints(index, 0), VerticesFrom(count, records));
        });
    }
    HRESULT SetRecords(int32_t count, const auto* records) {
        return !records && count > 0 ? E_POINTER : Change([&] {
            this->Self().PutPoints({0, store_.Count()}, VerticesFrom(count, records));
        });
    }
    template <auto kRecordAt>
    HRESULT QueryRecords(int32_t index, int32_t count, auto* records) {
        return !records ? E_POINTER : Done([&] {
            const ElementRange range = RangeToRead(index, count, store_.Count());
            const VertexArrays& vertices = store_.Vertices(range.first, range.count);
            for (size_t i = 0; i < range.count; ++i) records[i] = (vertices.*kRecordAt)(range.first + i);
        });
    }
};

}  // namespace ZEPH
