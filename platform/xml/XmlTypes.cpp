/*
 * Maps the type names used in XML to the classes that are created for them. The lookup is a linear
 * search through a fixed table, exact in case, and gives null for an unknown name, which
 * ReadObject reports as an unregistered class.
 */
#include "platform/xml/XmlTypes.h"

#include <algorithm>
#include <iterator>

#include "zeph/ClassIds.h"
#include "zeph/Containers.h"

namespace ZEPH {

// Names must be unique, since the search stops at the first match. None may end in a capital N or
// B, because the lookup strips that letter and would never find the entry.
static constexpr struct {
    std::string_view name;
    GUID classId;
} kTypes[] = {
    // Geometries: these names and, for the two forms of their content, the same with N or B at the end.
    {"Point", CLSID_Point},
    {"Multipoint", CLSID_Multipoint},
    {"Polyline", CLSID_Polyline},
    {"Polygon", CLSID_Polygon},
    {"Envelope", CLSID_Envelope},
    {"MultiPatch", CLSID_MultiPatch},
    {"GeometryBag", CLSID_GeometryBag},
    {"Path", CLSID_Path},
    {"Ring", CLSID_Ring},
    {"TriangleStrip", CLSID_TriangleStrip},
    {"TriangleFan", CLSID_TriangleFan},
    {"Triangles", CLSID_Triangles},

    // Segments have serializers.
    {"Line", CLSID_XMLLine},
    {"CircularArc", CLSID_XMLCircularArc},
    {"EllipticArc", CLSID_XMLEllipticArc},
    {"BezierCurve", CLSID_XMLBezierCurve},

    {"GeographicCoordinateSystem", CLSID_GeographicCoordinateSystem},
    {"ProjectedCoordinateSystem", CLSID_ProjectedCoordinateSystem},
    {"UnknownCoordinateSystem", CLSID_UnknownCoordinateSystem},
    {"VerticalCoordinateSystem", CLSID_VerticalCoordinateSystem},
    {"AngularUnit", CLSID_AngularUnit},
    {"LinearUnit", CLSID_LinearUnit},
    {"AreaUnit", CLSID_AreaUnit},
    {"GeoTransformation", CLSID_GeoTransformation},
    {"CompositeGeoTransformation", CLSID_CompositeGeoTransformation},
    {"HVDatumTransformation", CLSID_HVDatumTransformation},
    {"HVCompositeDatumTransformation", CLSID_HVCompositeDatumTransformation},
    {"TransformationItem", CLSID_TransformationItem},
    {"RelationResult", CLSID_XMLRelationResult},

    {"ArrayOfDouble", CLSID_DoubleArray},
    {"ArrayOfInteger", CLSID_IntegerList},
    {"ArrayOfPoint", CLSID_PointArray},
    {"ArrayOfPath", CLSID_PathArray},
    {"ArrayOfRing", CLSID_RingArray},
    {"ArrayOfSegment", CLSID_SegmentArray},
    {"ArrayOfSurfacePatch", CLSID_SurfacePatchArray},
    {"ArrayOfPolyline", CLSID_PolylineArray},
    {"ArrayOfPolygon", CLSID_PolygonArray},
    {"ArrayOfGeometry", CLSID_GeometryArray},
    {"ArrayOfTransformationItem", CLSID_ArrayOfTransformationItem},
    {"ArrayOfHVCompositeDatumTransformation", CLSID_ArrayOfCompositeHVDatumTransformation},
    {"ArrayOfRelationResult", CLSID_RelationResultArray},
};

const GUID* ClassOfXmlType(std::string_view typeName) {
    // Drops one letter at most: "PointN" and "PointB" both become "Point", while "PointNB" becomes
    // "PointN" and is not found. "Polygon" keeps its small n. The rule applies to all names, not
    // just to geometries.
    if (typeName.ends_with('N') || typeName.ends_with('B')) typeName.remove_suffix(1);
    const auto* found = std::ranges::find(kTypes, typeName, [](const auto& type) { return type.name; });
    // The pointer leads into the static table, so it stays valid and callers must not free it.
    return found == std::end(kTypes) ? nullptr : &found->classId;
}

}  // namespace ZEPH
