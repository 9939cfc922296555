// A single position with its vertex attributes, and the ways to find one: by construction, by geodetic measures and
// from the notations of maps. Angles are radians, counter-clockwise from +X.

#pragma once

#include "zeph/Geometry.h"

namespace ZEPH {

struct ICurve;
struct ILine;
struct IPointCollection;

struct IPoint : Interface<IPoint, IGeometry> {
    static constexpr GUID Id = Uuid("1B077915-38C5-11D0-92D2-00805F7C28B0");

    virtual HRESULT QueryCoords(double* x, double* y) = 0;
    // x is the longitude or easting, even if the registry names the other one first, and on maps that count westwards
    // the westing. NaN in either makes the point empty.
    virtual HRESULT PutCoords(double x, double y) = 0;
    virtual HRESULT GetX(double* x) = 0;
    virtual HRESULT PutX(double x) = 0;
    virtual HRESULT GetY(double* y) = 0;
    virtual HRESULT PutY(double y) = 0;
    virtual HRESULT GetZ(double* z) = 0;
    virtual HRESULT PutZ(double z) = 0;
    virtual HRESULT GetM(double* m) = 0;
    virtual HRESULT PutM(double m) = 0;
    virtual HRESULT GetID(int32_t* id) = 0;
    virtual HRESULT PutID(int32_t id) = 0;
    virtual HRESULT GetVertexAttribute(VertexAttributeType type, double* value) = 0;
    virtual HRESULT PutVertexAttribute(VertexAttributeType type, double value) = 0;
    // Slides the point along the ray from the anchor to the given distance.
    virtual HRESULT ConstrainDistance(double distance, IPoint* anchor) = 0;
    // Drops the point onto the ray from the anchor at an angle in radians, or onto the whole line.
    virtual HRESULT ConstrainAngle(double angle, IPoint* anchor, VARIANT_BOOL bothDirections) = 0;
    // -1, 0 or 1 by x, y, ID, Z, M. Positions within the resolution of the spatial reference count as equal.
    virtual HRESULT Compare(IPoint* other, int32_t* order) = 0;
};

struct IPointAttributes : Interface<IPointAttributes, IAttributeAwareness> {
    static constexpr GUID Id = Uuid("515F3313-D971-5E81-800C-C09170CE672A");

    virtual HRESULT QueryAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, VertexAttributeRecord* record) = 0;
    virtual HRESULT PutAttributes(VARIANT_BOOL values, VARIANT_BOOL awareness, const VertexAttributeRecord* record) = 0;
};

struct IPointAttributes2 : Interface<IPointAttributes2, IPointAttributes> {
    static constexpr GUID Id = Uuid("8FF80A4D-119D-5DB3-BE8C-C8F088BDC161");

    virtual HRESULT CopyCommonAttributes(IPoint* source) = 0;  // those that both points are aware of
};

// Each method makes the point anew. An extension is a mask of CurveExtension.
struct IConstructPoint : Interface<IConstructPoint> {
    static constexpr GUID Id = Uuid("1B733D40-2E61-57F2-B0DD-1F3062B985AF");

    virtual HRESULT ConstructAlong(ICurve* curve, uint32_t extension, double distance, VARIANT_BOOL asRatio) = 0;
    virtual HRESULT ConstructAngleDistance(IPoint* start, double angle, double distance) = 0;
    // From the line's start; the angle counts from the line's direction.
    virtual HRESULT ConstructFromCurveOperation(ILine* baseLine, double distance, double angle) = 0;
    // The third corner of the triangle over a line.
    virtual HRESULT ConstructFromBaseAngles(ILine* baseLine, double fromAngle, double toAngle,
                                            VARIANT_BOOL otherSide) = 0;
    // Where a and b appear under one angle, b and c under the other, both clockwise from a to b to c. `quality` is the
    // angle between the two circles. Angles lie between -pi and pi.
    virtual HRESULT ConstructResection(IPoint* a, double angleAB, IPoint* b, double angleBC, IPoint* c,
                                       double* quality) = 0;
    virtual HRESULT ConstructOffset(ICurve* curve, uint32_t extension, double distance, VARIANT_BOOL asRatio,
                                    double offset) = 0;  // positive to the right
    // From the reference point, along the curve's tangent at the position nearest to it.
    virtual HRESULT ConstructParallel(ICurve* curve, uint32_t extension, IPoint* reference, double distance) = 0;
    // On the line that halves the angle a, vertex, c: inside the angle, or to the right of the way from a to c.
    virtual HRESULT ConstructFromThreePoints(IPoint* a, IPoint* vertex, IPoint* c, double distance,
                                             VARIANT_BOOL inside) = 0;
    // From the reference point, square towards the curve; with `useSide`, a point on its right side goes away from it.
    // One on the curve, within a hundred times the XY tolerance, goes to its right.
    virtual HRESULT ConstructPerpendicular(ICurve* curve, uint32_t extension, IPoint* reference, double distance,
                                           VARIANT_BOOL useSide) = 0;
    virtual HRESULT ConstructAngleIntersection(IPoint* first, double firstAngle, IPoint* second,
                                               double secondAngle) = 0;  // stays empty for parallel directions
};

struct IConstructPoint2 : Interface<IConstructPoint2, IConstructPoint> {
    static constexpr GUID Id = Uuid("A566011E-0B89-5F66-B464-72EE12DB41D1");

    // Weighted by a vertex attribute; 0: all alike.
    virtual HRESULT ConstructWeightedAverage(IPointCollection* points, VertexAttributeType weight) = 0;
};

// On the spheroid of the point's coordinate system, in metres. Azimuths are radians, clockwise from north. The other
// point of a distance has the same coordinate system, or none.
struct IGeodeticMeasurement : Interface<IGeodeticMeasurement> {
    static constexpr GUID Id = Uuid("DA0DD0AE-616D-5EB9-ADA2-FE0AB927309C");

    virtual HRESULT GeodeticDistance(IPoint* other, GeodeticType type, double* distance, double* azimuthThere,
                                     double* azimuthBack) = 0;  // outputs may be null
    virtual HRESULT GeodeticMove(GeodeticType type, double distance, double azimuth, IPoint* result) = 0;
};

// The position in the usual grid and text notations. `round` rounds the last digit instead of cutting, `spaces` puts
// blanks between the groups. The point needs a geographic or projected system. A square's text gives its south-west
// corner.
struct IConversionMGRS : Interface<IConversionMGRS> {
    static constexpr GUID Id = Uuid("0F1DD0EE-3C25-5773-9B8B-9C46652230FF");

    virtual HRESULT FromMGRS(const char16_t* text, MgrsFormat format) = 0;
    virtual HRESULT ToMGRS(int32_t precision, VARIANT_BOOL round, MgrsFormat format, BSTR* text) = 0;
};

// Degrees count from the prime meridian of the point's own system, and all grids from Greenwich. All are on its datum.
struct IConversionNotation : Interface<IConversionNotation, IConversionMGRS> {
    static constexpr GUID Id = Uuid("AEDE032E-D1DC-553A-B5DB-C1C21D1A4A34");

    virtual HRESULT ToUSNG(int32_t precision, VARIANT_BOOL round, VARIANT_BOOL spaces, BSTR* text) = 0;
    virtual HRESULT ToUTM(UtmLetter letter, BSTR* text) = 0;  // fails on the polar caps, which MGRS knows
    virtual HRESULT ToGARS(BSTR* text) = 0;
    virtual HRESULT ToGEOREF(int32_t precision, VARIANT_BOOL round, BSTR* text) = 0;
    virtual HRESULT ToDD(int32_t precision, BSTR* text) = 0;   // decimal degrees
    virtual HRESULT ToDDM(int32_t precision, BSTR* text) = 0;  // and minutes
    virtual HRESULT ToDMS(int32_t precision, BSTR* text) = 0;  // and seconds
    virtual HRESULT FromUSNG(const char16_t* text) = 0;
    virtual HRESULT FromUTM(UtmLetter letter, const char16_t* text) = 0;
    virtual HRESULT FromGARS(GarsCorner corner, const char16_t* text) = 0;
    virtual HRESULT FromGEOREF(const char16_t* text) = 0;
    virtual HRESULT FromDD(const char16_t* text) = 0;
    virtual HRESULT FromDDM(const char16_t* text) = 0;
    virtual HRESULT FromDMS(const char16_t* text) = 0;
};

}  // namespace ZEPH
