// Callers find an interface by its identifier and a method by its slot in the interface.

#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <sstream>

#include <gtest/gtest.h>

#include "zeph/Collections.h"
#include "zeph/Enumerators.h"
#include "zeph/Envelopes.h"
#include "zeph/Gml.h"
#include "zeph/Operators.h"
#include "zeph/Paths.h"
#include "zeph/Points.h"
#include "zeph/Polycurves.h"
#include "zeph/Rays.h"
#include "zeph/Segments.h"
#include "zeph/Shapes.h"
#include "zeph/SpatialReferenceEnvironment.h"
#include "zeph/Vectors.h"
#include "zeph/VertexAttributes.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

// Read from the headers, so that no interface is forgotten: nothing else notices a copied identifier.
TEST(Interfaces, EachHasAnIdentifierOfItsOwn) {
    const std::filesystem::path headers = "include/zeph";  // tests run in the project's folder
    // Captures the interface's name, then "Name" if the identifier is made by NameUuid, then the
    // quoted string. The class between name and brace must not contain a semicolon or a brace, so
    // a forward declaration such as "struct IPoint;" cannot run on into the body of the next
    // interface. The identifier has to be the first member, or the interface is not found.
    const std::regex interface(R"re(struct (I\w+)[^;{}]*\{\s*static constexpr GUID Id =\s*(Name)?Uuid\("([^"]*)"\))re");
    std::map<std::string, std::string> owners;
    for (const auto& header : std::filesystem::directory_iterator(headers)) {
        std::stringstream buffer;
        buffer << std::ifstream(header.path()).rdbuf();
        // Needs a name of its own: the matches point into this string, so it must outlive the
        // loop.
        const std::string text = buffer.str();
        for (std::sregex_iterator match(text.begin(), text.end(), interface), end; match != end; ++match) {
            const std::string name = (*match)[1], id = (*match)[3];
            // An identifier made by NameUuid must be made from the interface's own name, which
            // catches a declaration that was copied and only half renamed. One made by plain Uuid
            // passes here with any string and is only tested for being unique.
            EXPECT_TRUE(id == name || !(*match)[2].matched) << name << " is identified as " << id;
            // A second interface with the same string does not replace the first, so the message
            // can name both.
            const auto [owner, isNew] = owners.emplace(id, name);
            EXPECT_TRUE(isNew) << name << " has the identifier of " << owner->second;
        }
    }
    // If the pattern stopped matching the headers, the loops above would find nothing and pass;
    // this lower limit makes that fail.
    EXPECT_GT(owners.size(), 100u);
}

// A pointer to a virtual method holds the offset of its slot, and 1.
template <class Method>
int64_t PositionOf(Method method) {
    // Takes just the first eight bytes of the method pointer, which is larger: the rest adjusts
    // the object's address and plays no part here. For slot 20 with pointers of 8 bytes the value
    // is 20 * 8 + 1 = 161, and (161 - 1) / 8 gives 20 again. This layout belongs to the platform's
    // C++ ABI, and a method that is not virtual would give a meaningless number.
    int64_t offset;
    std::memcpy(&offset, &method, sizeof offset);
    return (offset - 1) / static_cast<int64_t>(sizeof(void*));
}

// The last method of each longer interface, and others that programs reach by number.
TEST(Interfaces, MethodsStandWhereCallersExpectThem) {
// Builds one row: the method as text for the message, the slot measured from its pointer, and the
// slot expected. The method must not be overloaded, or its address would be ambiguous.
#define AT(position, method) \
    { #method, PositionOf(&method), position }
    // Slots count from 0 and include the inherited ones, so the three methods of IUnknown take 0
    // to 2. A virtual method added in front of a listed one moves it up: one more before
    // IPoint::PutVertexAttribute would make it 29 instead of 28. Testing the last method therefore
    // notices an addition or a removal anywhere before it, also in the interfaces that it extends.
    // Callers compiled against these numbers would otherwise reach the wrong method.
    const struct {
        const char* name;
        int64_t actual, expected;
    } cases[] = {
        AT(20, IGeometry5::ProjectEx),
        AT(28, IPoint::PutVertexAttribute),
        AT(65, IEnvelope2::QueryMRange),
        AT(30, ICurve3::QueryPointsAndDistances),
        AT(64, ITopologicalSegment2::QueryMonotonePartsEx),
        AT(33, ILine2::QueryCoordsWKS),
        AT(32, ICircularArc::PutCoordsByAngle),
        AT(36, IConstructCircularArc::ConstructCircle),
        AT(42, IBezierCurve3::GetParameterAtDistance),
        AT(12, IBezierCurveGEN::QueryInflectionPoint),
        AT(50, IEllipticArc::IsCircular),
        AT(38, IRing2::Cut),
        AT(35, IPolycurve2::SplitAtPoints),
        AT(40, IPolygon::Close),
        AT(25, IPointCollection4::AddWKSPointZs),
        AT(21, ISegmentCollection::HasNonLinearSegments),
        AT(14, IGeometryCollection::GeometriesChanged),
        AT(22, ITopologicalOperator2::PutIsKnownSimple),
        AT(26, ITopologicalOperator4::CutIntoPieces),
        AT(16, IZEPHShape3::ReadShapeEx),
        AT(16, IMSegmentation::CalculateNonSimpleMs),
        AT(10, IZ::CalculateNonSimpleZs),
        AT(28, IEnumSplitPoint::GetID),
        AT(7, ISpatialReference::GetFactoryCode),
        AT(18, ISpatialReference::GetXYOriginAndScale),
        AT(29, ISpatialReference::Changed),
        AT(33, ISpatialReference2::SnapPoints),
        AT(37, ISpatialReference3::CheckProjection),
        AT(34, ISpatialReference2GEN::SnapVertices),
        AT(8, IControlPrecision3::PutControlPrecisionFlag),
        AT(5, ISpatialReferenceTolerance::GetXYTolerance),
        AT(20, ISpatialReferenceTolerance::IsZToleranceEqual),
        AT(12, ISpatialReferenceResolution::SetDefaultMResolution),
        AT(10, ISRPersistStream::SaveDomain),
        AT(10, IAreaUnit::GetLinearUnit),
        AT(12, IParameterEdit::PutIndex),
        AT(16, IVerticalCoordinateSystem::GetParameters),
        AT(34, IGeographicCoordinateSystem::GetUnitExtents),
        AT(41, IGeographicCoordinateSystem2::FitLongitudeRange),
        AT(18, IGeographicCoordinateSystemImpl::FromDMS),
        AT(35, IProjectedCoordinateSystem::Forward),
        AT(69, IProjectedCoordinateSystem::GetUnitExtents),
        AT(80, IProjectedCoordinateSystem4GEN::InverseFromLongitude),
        AT(87, IProjectedCoordinateSystem5::GetProjectedHorizon),
        AT(99, IProjectedCoordinateSystem5::GetConvergenceAngle),
        AT(7, ITransformation::TransformCoordinates),
        AT(18, IGridTransformation::UnloadGridConstants),
        AT(19, ICompositeGeoTransformation::ClearSteps),
        AT(12, IHVCompositeDatumTransformation::UnloadConstants),
        AT(22, IHVCompositeDatumTransformationEditor::CreateStepFromTransformation),
        AT(19, IGeoTransformationOperationSet2::CopyTo),
        AT(34, IAffineTransformation2D::Project),
        AT(39, IAffineTransformation2D3::PutCoefficients),
        AT(37, IAffineTransformation2D3GEN::PutCoefficients),
        AT(14, IAffineTransformation3D::GetControlPointErrors),
        AT(20, IProjectiveTransformation2D::PutCoefficients),
        AT(19, IProjectiveTransformation2DGEN::PutCoefficients),
        AT(23, ISpatialReferenceFactory2::CreateSpatialReference),
        AT(34, ISpatialReferenceFactory3::ExportSpatialReferenceToPrjFile),
        AT(47, ISpatialReferenceFactory6::SetPreserveShapeParameters),
        AT(25, ISpatialReferenceFactoryImpl::ReportPendingTransformationError),
        AT(7, IOptionSet::SetProperty),
        AT(9, IXMLSerializeData::Find),
        AT(19, IXMLSerializeData::GetObject),
        AT(30, IXMLSerializeData::AddObject),
        AT(34, IXMLSerializeData::GetProperty),
        AT(8, IRelationResultArray::Insert),
        AT(28, IVector3D::QueryComponents),
        AT(36, IVector3D::ConstructCrossProduct),
        AT(27, IRay2::QueryPlaneIntersection),
        AT(19, ISphere::PutRadius),
    };
#undef AT
    // A mismatch does not stop the loop, so one run names every method that has moved.
    for (const auto& c : cases) EXPECT_EQ(c.actual, c.expected) << c.name;
}

}  // namespace ZEPH
