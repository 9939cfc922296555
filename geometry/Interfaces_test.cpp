// Programs find interfaces by their identifiers, and methods by their places.

#include <gtest/gtest.h>

#include <bit>
#include <cstring>
#include <map>
#include <string>
#include <typeinfo>

#include "zeph/Areas.h"
#include "zeph/Collections.h"
#include "zeph/Enumerators.h"
#include "zeph/Envelopes.h"
#include "zeph/GeometryInternals.h"
#include "zeph/Operators.h"
#include "zeph/Paths.h"
#include "zeph/Points.h"
#include "zeph/Polycurves.h"
#include "zeph/Segments.h"
#include "zeph/Shapes.h"
#include "zeph/Surfaces.h"
#include "zeph/VertexAttributes.h"

namespace ZEPH {

using Owners = std::map<std::string, std::string>;   // identifier to interface

template <class I>
static void ExpectOwnIds(Owners& owners) {
    // This has to be decided at compile time: with a plain `if`, the body would be compiled for
    // IUnknown too, and the recursion would go on past the root.
    if constexpr (!std::is_same_v<I, IUnknown>) {
        // The raw bytes of the identifier are the key. The length is given because a GUID may
        // contain zero bytes, at which a string made from the pointer alone would end.
        const std::string id(reinterpret_cast<const char*>(&I::Id), sizeof(GUID));
        // emplace does not overwrite: it gives back the entry that was there first. A base shared
        // by several chains meets its own name again and passes, while a second interface with the
        // same identifier meets the name of the first and fails.
        EXPECT_EQ(owners.emplace(id, typeid(I).name()).first->second, typeid(I).name());
        ExpectOwnIds<typename I::Base>(owners);
    }
}

template <class... Interfaces>
static void ExpectOwnIdsInChains() {
    // One map serves all chains, so that a clash between interfaces of unrelated chains is found
    // as well as one within a chain.
    Owners owners;
    (ExpectOwnIds<Interfaces>(owners), ...);
}

TEST(GeometryInterfaces, EachHasAnIdentifierOfItsOwn) {
    // Naming the last interface of a chain covers those it extends, because the walk reaches them
    // through Base. A new interface that nothing listed here extends has to be added by hand.
    ExpectOwnIdsInChains<
        IArea, IArea3D, IAreaGeodetic, IAttributeAwareness, IBezierCurve3, IBezierCurveGEN, ICircularArc, IClone,
        IConstructBezierCurve, IConstructCircularArc2, IConstructCurve3, IConstructCurve4, IConstructEllipticArc,
        IConstructGeodetic, IConstructGeometryCollection, IConstructLine, IConstructMultipoint, IConstructPath,
        IConstructPoint2, IConversionNotation, ICurve3, ICurve3D, IEllipticArc, IEnumCurve2, IEnumGeometry,
        IEnumPointAndDistance, IEnumSegment, IEnumSplitPoint, IEnumVertex2, IEnvelope3, IEnvelope3D, IEnvelope4,
        IEnvelopeGEN, IGeodeticMeasurement, IGeometricBufferSourceSink, IGeometry5, IGeometryBag, IGeometryBagImpl,
        IGeometryCollection, IGeometryCollectionImpl, IGeometryMemoryEstimatorImpl, IHitTest, IHitTest3D,
        IInternalGeometryMethods, ILine3, IMAware, IMSegmentation4, IMSegmentationInternal, IMSnap, IMultipoint,
        IMultipointImpl, INetworkShape, INetworkShape3D, IOpenGLShape, IPoint, IPointAttributes2, IPointCollection5,
        IPointCollection6, IPointIDAware, IPolycurve3, IPolycurve3D, IPolycurve3DImpl, IPolycurveGeodetic,
        IPolycurveImpl, IPolygon4, IPolygon5, IPolyline6, IProximityOperator, IProximityOperator3D,
        IRelationalOperator2, IRelationalOperator3D2, IRelationalOperatorNxM, IRelationResult, IRing2, IRingImpl,
        ISegmentCollection, ISegmentID, ISegmentM, ISegmentZ2, ISpatialIndex2, ISurface, ISurfaceInterpolation,
        ISurfaceZQuery, ITopologicalOperator5, ITopologicalOperator6, ITopologicalSegment2, ITransform2D, ITransform3D,
        ITransform3D2, ITriangulatedShape, IVertexAttribute2, IVolume, IWin32Shape2, IWkb, IWkbSegment, IYnkShape, IZ2,
        IZAware, IZEPHSegment2, IZEPHShape3>();
}

// The place of a virtual method in its table: a pointer to it holds the offset there, plus one.
template <class Method>
static ptrdiff_t PlaceOf(Method method) {
    // This is the layout of the Itanium C++ ABI in its common form, so the test is tied to
    // platforms that use it. bit_cast compiles only if a pointer to a method has exactly the size
    // of these two fields.
    struct Pointer { ptrdiff_t offset, adjustment; };
    // With pointers of 8 bytes, the method at place 20 is held as 161, and (161 - 1) / 8 gives 20
    // again. Places count from zero and include the methods inherited from IUnknown. The method
    // must be virtual, or the first field is an address and no offset.
    return (std::bit_cast<Pointer>(method).offset - 1) / static_cast<ptrdiff_t>(sizeof(void*));
}

// One method from the end of each long chain, or from where programs call by place.
TEST(GeometryInterfaces, MethodsStandInTheirPlaces) {
    // The expected places are written out as numbers because they are a contract with programs
    // already built. A virtual method inserted anywhere earlier in a chain moves the later ones:
    // QueryCoordsWKS would go from 33 to 34. Two earlier methods that change places with each
    // other would not show here.
    const struct { const char* name; ptrdiff_t place, expected; } cases[] = {
        {"IGeometry5::ProjectEx", PlaceOf(&IGeometry5::ProjectEx), 20},
        {"IPoint::PutVertexAttribute", PlaceOf(&IPoint::PutVertexAttribute), 28},
        {"IEnvelope2::QueryMRange", PlaceOf(&IEnvelope2::QueryMRange), 65},
        {"ICurve3::QueryPointsAndDistances", PlaceOf(&ICurve3::QueryPointsAndDistances), 30},
        {"ITopologicalSegment2::QueryMonotonePartsEx", PlaceOf(&ITopologicalSegment2::QueryMonotonePartsEx), 64},
        {"ILine2::QueryCoordsWKS", PlaceOf(&ILine2::QueryCoordsWKS), 33},
        {"ICircularArc::PutCoordsByAngle", PlaceOf(&ICircularArc::PutCoordsByAngle), 32},
        {"IConstructCircularArc::ConstructCircle", PlaceOf(&IConstructCircularArc::ConstructCircle), 36},
        {"IBezierCurve3::GetParameterAtDistance", PlaceOf(&IBezierCurve3::GetParameterAtDistance), 42},
        {"IBezierCurveGEN::QueryInflectionPoint", PlaceOf(&IBezierCurveGEN::QueryInflectionPoint), 12},
        {"IEllipticArc::IsCircular", PlaceOf(&IEllipticArc::IsCircular), 50},
        {"IRing2::Cut", PlaceOf(&IRing2::Cut), 38},
        {"IPolycurve2::SplitAtPoints", PlaceOf(&IPolycurve2::SplitAtPoints), 35},
        {"IPolygon::Close", PlaceOf(&IPolygon::Close), 40},
        {"IPointCollection4::AddWKSPointZs", PlaceOf(&IPointCollection4::AddWKSPointZs), 25},
        {"ISegmentCollection::HasNonLinearSegments", PlaceOf(&ISegmentCollection::HasNonLinearSegments), 21},
        {"IGeometryCollection::GeometriesChanged", PlaceOf(&IGeometryCollection::GeometriesChanged), 14},
        {"ITopologicalOperator2::PutIsKnownSimple", PlaceOf(&ITopologicalOperator2::PutIsKnownSimple), 22},
        {"ITopologicalOperator4::CutIntoPieces", PlaceOf(&ITopologicalOperator4::CutIntoPieces), 26},
        {"IZEPHShape3::ReadShapeEx", PlaceOf(&IZEPHShape3::ReadShapeEx), 16},
        {"IMSegmentation::CalculateNonSimpleMs", PlaceOf(&IMSegmentation::CalculateNonSimpleMs), 16},
        {"IZ::CalculateNonSimpleZs", PlaceOf(&IZ::CalculateNonSimpleZs), 10},
        {"IEnumSplitPoint::GetID", PlaceOf(&IEnumSplitPoint::GetID), 28},
    };
    // EXPECT_EQ goes on after a failure, so one run names every listed method that has moved.
    for (const auto& c : cases) EXPECT_EQ(c.place, c.expected) << c.name;
}

}  // namespace ZEPH
