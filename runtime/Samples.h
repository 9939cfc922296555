// For tests: objects with something in them, made as programs make them.

#pragma once

#include <cstring>
#include <map>
#include <string>

#include "zeph/Zeph.h"

namespace ZEPH {

// Compares the sixteen bytes as they lie in memory. The order differs from that of the written
// IDs, but a map needs no more than a consistent one in which different IDs never count as equal.
struct SampleOrder {
    bool operator()(const GUID& a, const GUID& b) const { return std::memcmp(&a, &b, sizeof a) < 0; }
};

// One object of each class that has contents, by class ID.
class Samples {
public:
    // The order matters, because later steps take earlier samples from the map. The datum
    // transformations start from the geographic coordinate system, and the lists need geometries,
    // an XML segment and datum transformations. Only the transformations of coordinates depend on
    // nothing before them.
    Samples() {
        AddGeometries();
        AddTransformationsOfCoordinates();
        AddSpatialReferences();
        AddDatumTransformations();
        AddLists();
    }

    // A new, empty object where the class has nothing to fill.
    ComPtr<IUnknown> Of(const GUID& classId) const {
        // A stored sample is shared: each request for its class returns the same object, so a
        // change made by one test shows in the next request to this Samples. An object made by New
        // here is not stored.
        const auto found = samples_.find(classId);
        return found != samples_.end() ? found->second : New<IUnknown>(classId);
    }
    bool Has(const GUID& classId) const { return samples_.contains(classId); }

    // The type is left open in the call, so the members of the text decide which geometry comes
    // back: "x" and "y" give a point, "curveRings" a polygon.
    static ComPtr<IGeometry> GeometryFromJson(const char* text) {
        const auto reader = New<IJSONReader>(CLSID_JSONReader);
        Try(reader->SetText(Text(text)));
        ComPtr<IGeometry> geometry;
        Try(New<IJSONConverterGeometry2>(CLSID_JSONConverterGeometry)
                ->ReadGeometry(reader.Get(), kAnyGeometryType, VARIANT_FALSE, VARIANT_FALSE, geometry.Receive()));
        return geometry;
    }

private:
    template <class I>
    void Add(const ComPtr<I>& object) {
        // The object is asked for its class, so callers need not know which class a factory or
        // reader has chosen.
        GUID classId;
        Try(Query<IClassID>(object)->GetClassID(&classId));
        // The first object of a class stays: emplace does nothing when the ID is already there.
        // AddGeometries relies on this when it offers the segments of a polyline that contains
        // more than one straight line.
        samples_.emplace(classId, Query<IUnknown>(object));
    }

    template <class I>
    ComPtr<I> Sample(const GUID& classId) const {
        // The map's at() throws when the class has no sample yet, so a wrong order of the Add
        // steps shows at once instead of yielding an empty object.
        return Query<I>(samples_.at(classId));
    }

    // The texts give, in turn, a point, a multipoint, an envelope, a polyline and a polygon. They
    // include the awkward cases: a multipoint with an empty last point, paths with curves and
    // measures, and a ring with a curve and a second ring inside it.
    void AddGeometries() {
        for (const char* text :
             {R"({"x":412345.25,"y":5712345.5,"z":71,"m":3,"spatialReference":{"wkid":32633}})",
              R"({"hasZ":true,"points":[[1,2,3],[4,5,6],["NaN","NaN"]],"spatialReference":{"wkid":4326}})",
              R"({"xmin":1,"ymin":2,"xmax":30,"ymax":40,"spatialReference":{"wkid":32633}})",
              R"({"hasZ":true,"hasM":true,"curvePaths":[[[0,0,1,5],{"c":[[3,3,2,6],[1,4]]},[5,3,2,7],
                  {"b":[[9,0,1,8],[6,6],[8,-2]]},{"a":[[9,4,1,9],[9,2],1,0,0.3,3,0.6]}],[[20,0,0,0],[25,5,1,1]]],
                  "spatialReference":{"wkid":32633}})",
              R"({"curveRings":[[[0,0],[0,9],{"c":[[9,9],[5,12]]},[9,0],[0,0]],[[2,2],[4,2],[4,4],[2,2]]],
                  "spatialReference":{"wkid":32633}})"}) {
            Add(GeometryFromJson(text));
        }
        // Its first path runs from (0,0) by a circular arc to (3,3), a line to (5,3), a Bézier
        // curve to (9,0) and an elliptic arc to (9,4). The second is a line from (20,0) to (25,5).
        // So this one polyline supplies all four segment classes, and removing a curve from the
        // text would make the lookup for its serializer fail.
        const auto line = Sample<ISegmentCollection>(CLSID_Polyline);
        int32_t segments = 0;
        Try(line->SegmentCount(&segments));
        // Each segment class with the class that serializes it. The table is used after the loop
        // over the segments, as each serializer is given the sample of its segment class.
        const std::pair<GUID, GUID> serializers[] = {{CLSID_Line, CLSID_XMLLine},
                                                     {CLSID_CircularArc, CLSID_XMLCircularArc},
                                                     {CLSID_BezierCurve, CLSID_XMLBezierCurve},
                                                     {CLSID_EllipticArc, CLSID_XMLEllipticArc}};
        for (int32_t i = 0; i < segments; ++i) {
            ComPtr<ISegment> segment;
            Try(line->GetSegment(i, segment.Receive()));
            Add(segment);
        }
        for (const auto& [segment, serializer] : serializers) {
            const auto object = New<IXMLSerializeImpl>(serializer);
            Try(object->SetSerializedObject(Sample<ISegment>(segment).Get()));
            // Stored under the ID from the table, without asking the object for its class as Add
            // does.
            samples_.emplace(serializer, Query<IUnknown>(object));
        }
        // The first part of the polyline is a path and that of the polygon a ring. AddLists later
        // asks for both under their own class IDs.
        for (const GUID& whole : {CLSID_Polyline, CLSID_Polygon}) {
            ComPtr<IGeometry> part;
            Try(Sample<IGeometryCollection>(whole)->GetGeometry(0, part.Receive()));
            Add(part);
        }
        // All three classes get the same six corners. Read as separate triangles they are (0,0),
        // (5,0), (5,5) and (0,0), (5,5), (0,5), which together cover a square of side 5. The
        // heights 0, 1, 2 and 0, 2, 1 agree at the two shared corners.
        for (const GUID& strip : {CLSID_TriangleStrip, CLSID_TriangleFan, CLSID_Triangles}) {
            const auto points = New<IPointCollection>(strip);
            for (const char* corner : {R"({"x":0,"y":0,"z":0})", R"({"x":5,"y":0,"z":1})", R"({"x":5,"y":5,"z":2})",
                                       R"({"x":0,"y":0,"z":0})", R"({"x":5,"y":5,"z":2})", R"({"x":0,"y":5,"z":1})"}) {
                Try(points->AddPoint(Query<IPoint>(GeometryFromJson(corner)).Get(), nullptr, nullptr));
            }
            Add(points);
        }
        // Needs the polygon sample: its area is extruded from height 0 to height 10.
        const auto building = New<IConstructMultiPatch>(CLSID_MultiPatch);
        Try(building->ExtrudeBetweenHeights(0, 10, Sample<IGeometry>(CLSID_Polygon).Get()));
        Add(building);
        // Two different kinds of geometry in one bag, both with the same spatial reference in
        // their texts.
        const auto bag = New<IGeometryCollection>(CLSID_GeometryBag);
        Try(bag->AddGeometry(Sample<IGeometry>(CLSID_Point).Get(), nullptr, nullptr));
        Try(bag->AddGeometry(Sample<IGeometry>(CLSID_Polyline).Get(), nullptr, nullptr));
        Add(bag);

        const auto vector = New<IVector3D>(CLSID_Vector3D);
        // The components become 1, 2 and 3, all different, so that an exchange of axes would be
        // noticed.
        for (int32_t i = 0; i < 3; ++i) Try(vector->PutComponent(i, 1 + i));
        Add(vector);
        // The ray takes its direction from the vector filled just above, and both the ray and the
        // sphere are placed at the sample point.
        const auto ray = New<IRay>(CLSID_Ray);
        Try(ray->PutOrigin(Sample<IPoint>(CLSID_Point).Get()));
        Try(ray->PutVector(vector.Get()));
        Add(ray);
        const auto sphere = New<ISphere>(CLSID_Sphere);
        Try(sphere->PutCenter(Sample<IPoint>(CLSID_Point).Get()));
        Try(sphere->PutRadius(7));
        Add(sphere);
    }

    void AddTransformationsOfCoordinates() {
        // An affine map keeps the sums of opposite corners equal. Here they are (1+10, 2+13) =
        // (11,15) and (12+0, 3+11) = (12,14), so the affine fit cannot meet all four points and
        // has to leave residuals. The projective one has eight free coefficients for the eight
        // coordinates and can meet them.
        const WKSPoint from[] = {{0, 0}, {10, 0}, {10, 10}, {0, 10}}, to[] = {{1, 2}, {12, 3}, {10, 13}, {0, 11}};
        const auto affine = New<IAffineTransformation2D>(CLSID_AffineTransformation2D);
        Try(affine->FitAffineFromWKSPoints(4, from, to));
        Add(affine);
        const auto projective = New<IProjectiveTransformation2D>(CLSID_ProjectiveTransformation2D);
        Try(projective->FitFromWKSPoints(4, from, to));
        Add(projective);
        // The last point is raised to 5 so that the four do not lie in one plane. In a plane they
        // would leave the twelve coefficients of a spatial affine map undetermined. Heights are
        // merely shifted by 3, as 5 to 8.
        const WKSPointZ fromZ[] = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 5}};
        const WKSPointZ toZ[] = {{1, 2, 3}, {12, 3, 3}, {10, 13, 3}, {0, 11, 8}};
        const auto inSpace = New<IAffineTransformation3D>(CLSID_AffineTransformation3D);
        Try(inSpace->FitFromWKSPointZs(4, fromZ, toZ));
        Add(inSpace);
    }

    // Takes the factory's method as a pointer, so that one helper serves all methods of the form
    // (code, result). The raw pointer from Get() is needed for the ->* operator, and the
    // parentheses because a call binds more tightly.
    template <class I>
    void AddMade(HRESULT (ISpatialReferenceFactory6::*create)(int32_t, I**), int32_t code) {
        ComPtr<I> made;
        Try((environment_.Get()->*create)(code, made.Receive()));
        Add(made);
    }

    void AddSpatialReferences() {
        using F = ISpatialReferenceFactory6;
        // Both units come through the same interface, but Add stores each under the class it
        // reports itself. Two codes of one class would leave just the first.
        AddMade<IUnit>(&F::CreateUnit, 9001);
        AddMade<IUnit>(&F::CreateUnit, 9102);
        AddMade<ISpheroid>(&F::CreateSpheroid, 7004);
        AddMade<IDatum>(&F::CreateDatum, 6230);
        AddMade<IPrimeMeridian>(&F::CreatePrimeMeridian, 8903);
        AddMade<IProjection>(&F::CreateProjection, 9807);
        AddMade<IParameter>(&F::CreateParameter, 100002);
        AddMade<IGeographicCoordinateSystem>(&F::CreateGeographicCoordinateSystem, 4230);
        AddMade<IProjectedCoordinateSystem>(&F::CreateProjectedCoordinateSystem, 23033);
        AddMade<IVerticalDatum>(&F::CreateVerticalDatum, 5129);
        AddMade<IVerticalCoordinateSystem>(&F::CreateVerticalCoordinateSystem, 5701);
    }

    void AddDatumTransformations() {
        // The common starting point of the transformations below; AddSpatialReferences must have
        // run.
        const auto from = Sample<ISpatialReference>(CLSID_GeographicCoordinateSystem);
        ComPtr<ISpatialReference> to;
        Try(environment_->CreateSpatialReference(4326, to.Receive()));
        // The unnamed pointer is never read. Its type tells the lambda which interface to create,
        // so callers pass a null pointer cast to that interface. Name and references are set
        // before fill puts the parameters that differ between the classes.
        const auto make = [&]<class I>(const GUID& classId, I*, auto&& fill) {
            const auto made = New<I>(classId);
            Try(made->PutName(u"The way to WGS 84"));
            Try(made->PutSpatialReferences(from.Get(), to.Get()));
            fill(*made);
            Add(made);
        };
        const auto nothing = [](auto&) {};
        const auto translate = [](auto& made) { Try(made.PutTranslation(-87, -98, -121)); };
        const auto turn = [](auto& made) { Try(made.PutParameters(-87, -98, -121, 0.1, 0.2, 0.3, 4)); };
        make(CLSID_GeocentricTranslation, static_cast<IGeocentricTranslation*>(nullptr), translate);
        make(CLSID_MolodenskyTransformation, static_cast<IMolodenskyTransformation*>(nullptr), translate);
        make(CLSID_AbridgedMolodenskyTransformation, static_cast<IMolodenskyTransformation*>(nullptr), translate);
        make(CLSID_CoordinateFrameTransformation, static_cast<ICoordinateFrameTransformation*>(nullptr), turn);
        make(CLSID_PositionVectorTransformation, static_cast<IPositionVectorTransformation*>(nullptr), turn);
        // The seven numbers that turn also uses, and three more that this class's method takes.
        make(CLSID_MolodenskyBadekasTransformation, static_cast<IMolodenskyBadekasTransformation*>(nullptr),
             [](auto& made) { Try(made.PutParameters(-87, -98, -121, 0.1, 0.2, 0.3, 4, 5, 6, 7)); });
        make(CLSID_Geographic2DOffsetTransformation, static_cast<IGeographic2DOffsetTransformation*>(nullptr),
             [](auto& made) { Try(made.PutOffsets(1, -2)); });
        // These have no parameters to put, so name and references are all their contents.
        for (const GUID& classId :
             {CLSID_LongitudeRotationTransformation, CLSID_NullTransformation, CLSID_UnitChangeTransformation}) {
            make(classId, static_cast<IGeoTransformation*>(nullptr), nothing);
        }
        for (const GUID& classId : {CLSID_NADCONTransformation, CLSID_HARNTransformation, CLSID_GEOCONTransformation,
                                    CLSID_NTv2Transformation}) {
            make(classId, static_cast<IGridTransformation*>(nullptr),
                 [](auto& made) { Try(made.PutGridDatasetName(u"a grid")); });
        }
        // The same step there and back again, so the chain contains both directions although just
        // one transformation is needed for it.
        const auto chain = New<ICompositeGeoTransformation>(CLSID_CompositeGeoTransformation);
        const auto step = Sample<IGeoTransformation>(CLSID_GeocentricTranslation);
        Try(chain->Add(TransformDirection::Forward, step.Get()));
        Try(chain->Add(TransformDirection::Reverse, step.Get()));
        Add(chain);

        // The editor is used in order: it wraps the existing step, takes the wrapped step in, and
        // then makes the composite from what it has been given. The wrapped step is a sample of
        // its own as well.
        const auto editor = New<IHVCompositeDatumTransformationEditor>(CLSID_HVCompositeDatumTransformationEditor);
        ComPtr<IHVDatumTransformation> heightStep;
        Try(editor->CreateStepFromTransformation(step.Get(), heightStep.Receive()));
        Add(heightStep);
        Try(editor->AddStep(heightStep.Get(), TransformDirection::Forward));
        ComPtr<IHVCompositeDatumTransformation> withHeights;
        Try(editor->CreateTransformation(withHeights.Receive()));
        Add(withHeights);
    }

    // Each list gets three entries: the element, a null and the same element again. Gaps and
    // repeated references are thus part of the sample, which matters to code that copies or writes
    // lists.
    template <class List, class Element>
    void AddList(const GUID& classId, const ComPtr<Element>& element) {
        const auto list = New<List>(classId);
        Try(list->Add(element.Get()));
        Try(list->Add(nullptr));
        Try(list->Add(element.Get()));
        samples_.emplace(classId, Query<IUnknown>(list));
    }

    void AddLists() {
        AddList<IPointArray>(CLSID_PointArray, Sample<IPoint>(CLSID_Point));
        AddList<IPathArray>(CLSID_PathArray, Sample<IPath>(CLSID_Path));
        AddList<IRingArray>(CLSID_RingArray, Sample<IRing>(CLSID_Ring));
        AddList<IPolylineArray>(CLSID_PolylineArray, Sample<IPolyline>(CLSID_Polyline));
        AddList<IPolygonArray>(CLSID_PolygonArray, Sample<IPolygon>(CLSID_Polygon));
        AddList<IGeometryArray>(CLSID_GeometryArray, Sample<IGeometry>(CLSID_Multipoint));
        // The element is a serializer for a segment, passed as IXMLSerialize, and not the segment
        // itself.
        AddList<ISegmentArray>(CLSID_SegmentArray, Sample<IXMLSerialize>(CLSID_XMLCircularArc));
        // The item is completed before it enters the list. Its direction is set to Reverse, while
        // the composites above have a step with Forward.
        const auto item = New<ITransformationItem>(CLSID_TransformationItem);
        Try(item->SetDirection(TransformDirection::Reverse));
        Try(item->SetTransformation(Sample<ISpatialReferenceInfo>(CLSID_GeocentricTranslation).Get()));
        samples_.emplace(CLSID_TransformationItem, Query<IUnknown>(item));
        AddList<IArrayOfTransformationItem>(CLSID_ArrayOfTransformationItem, item);
        AddList<IArrayOfCompositeHVDatumTransformation>(
            CLSID_ArrayOfCompositeHVDatumTransformation,
            Sample<IHVCompositeDatumTransformation>(CLSID_HVCompositeDatumTransformation));
        // Filled by hand because its Add takes a pair of numbers by value, for which AddList could
        // pass no null.
        const auto relations = New<IRelationResultArray>(CLSID_RelationResultArray);
        Try(relations->Add({3, 4}));
        samples_.emplace(CLSID_RelationResultArray, Query<IUnknown>(relations));
    }

    // Initialized before the constructor's body runs, which already calls it. Declared before the
    // map, it also outlives the samples when the whole is destroyed.
    ComPtr<ISpatialReferenceFactory6> environment_ = New<ISpatialReferenceFactory6>(CLSID_SpatialReferenceEnvironment);
    std::map<GUID, ComPtr<IUnknown>, SampleOrder> samples_;
};

}  // namespace ZEPH
