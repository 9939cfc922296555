// Fewer vertices, or more: simplify, generalize and densify.

#include "service/framework/RestOperations.h"
#include "service/framework/RestRequest.h"
#include "service/operations/Units.h"

namespace ZEPH {

// The list of the copies that the work has changed. It gets them under the reference.
template <class Work>
static HRESULT GiveChanged(ISpatialReference* reference, IGeometryArray* geometries, IGeometryArray** results,
                           const Work& work) {
    if (!reference || !geometries || !results) return MissingArgument(reference);
    return AtBoundary([&] {
        // The work changes geometries in place, so it gets copies. They are handed out only when
        // it has finished with all of them, and without the reference that it needed.
        const Geometries copies = CopiesOf(ElementsOf(*geometries));
        work(copies);
        PutReference(copies, nullptr);
        *results = ListOf<IGeometryArray>(copies).Detach();
        return S_OK;
    });
}

// Simplify

HRESULT GeometryServer::Simplify(ISpatialReference* reference, IGeometryArray* geometries,
                                 IGeometryArray** simplified) {
    // The free function has to be named with its namespace, since Simplify alone would mean this
    // method. The same holds for the other methods here.
    return GiveChanged(reference, geometries, simplified,
                       [&](const Geometries& copies) { ZEPH::Simplify(copies, PreparedReference(reference)); });
}

void RestSimplify(RestRequest& request) {
    Geometries geometries;
    ComPtr<ISpatialReference> reference;
    request.Read({{"geometries", geometries, kRequired}, {"sr", reference, kRequired}});
    Simplify(geometries, reference.Get());
    request.Write("geometries", geometries);
}

// Densify

// The new vertices are counted before any is made.
static void ExpectPieces(IGeometry& geometry, double maxSegmentLength) {
    double length = 0;
    // Written as a negation so that NaN is left out along with zero and negative lengths. Without
    // a greatest length there is nothing to divide by, and no estimate is made.
    if (!(maxSegmentLength > 0)) return;
    Check(Require<ICurve>(&geometry, kNeitherLineNorPolygon)->Length(&length));
    WorkLimits::Current().Expect(length / maxSegmentLength + VertexCount(geometry));
}

static void Densify(const Geometries& geometries, const PreparedReference& reference, double maxSegmentLength,
                    bool byDeviation, double parameter) {
    // The negated comparisons refuse NaN too. Zero is allowed for both values.
    if (!(maxSegmentLength >= 0) || !(parameter >= 0)) throw FailedCall{E_INVALIDARG};
    ForEach(geometries, reference, [&](IGeometry& geometry) {
        const auto curve = Require<IPolycurve2>(&geometry, kNeitherLineNorPolygon);
        // Has to stand before the call that adds the vertices, or the limit would be noticed only
        // after the memory is taken.
        ExpectPieces(geometry, maxSegmentLength);
        // The same parameter is a deviation in one case and an angle in the other, so byDeviation
        // decides how it is read.
        Check(byDeviation ? curve->Densify(maxSegmentLength, parameter)
                          : curve->DensifyByAngle(maxSegmentLength, parameter));
    });
}

static void DensifyGeodesic(const Geometries& geometries, const PreparedReference& reference, double maxSegmentLength,
                            ILinearUnit* unit) {
    const bool isOnMap = static_cast<bool>(Query<IProjectedCoordinateSystem>(reference));
    // Without a unit, the length is in map units on a projected system and in metres elsewhere. So
    // 100 means 30.48 m on a map in feet of 0.3048 m, but 100 m in a system of degrees.
    const double meters = maxSegmentLength * (unit ? MetersPerUnit(unit) : isOnMap ? UnitFactor(reference) : 1);
    ForEach(geometries, reference, [&](IGeometry& geometry) {
        const auto curve = Require<IPolycurve4>(&geometry, kNeitherLineNorPolygon);
        // Length measures in coordinate units, so the metres are turned back into those for the
        // estimate. In a system of degrees, 111,319.5 m becomes about 1.
        ExpectPieces(geometry, meters / MetersPerCoordinateUnit(reference));
        Check(curve->DensifyGeodeticByLength(meters));
    });
}

HRESULT GeometryServer::Densify(ISpatialReference* reference, IGeometryArray* geometries, double maxSegmentLength,
                                VARIANT_BOOL byDeviation, double parameter, IGeometryArray** densified) {
    return GiveChanged(reference, geometries, densified, [&](const Geometries& copies) {
        ZEPH::Densify(copies, reference, maxSegmentLength, byDeviation, parameter);
    });
}

HRESULT GeometryServer::DensifyGeodesic(ISpatialReference* reference, IGeometryArray* geometries,
                                        double maxSegmentLength, ILinearUnit* unit, IGeometryArray** densified) {
    return GiveChanged(reference, geometries, densified, [&](const Geometries& copies) {
        ZEPH::DensifyGeodesic(copies, reference, maxSegmentLength, unit);
    });
}

void RestDensify(RestRequest& request) {
    Geometries geometries;
    ComPtr<ISpatialReference> reference;
    ComPtr<IUnit> unit;
    // The negative start value stands for a length that was not given; the planar branch tests for
    // it below.
    double maxSegmentLength = -1, parameter = 0;
    bool isGeodesic = false, byDeviation = false;
    request.Read({{"geometries", geometries, kRequired},
                  {"sr", reference, kRequired},
                  {"maxSegmentLength", maxSegmentLength},
                  {"lengthUnit", unit},
                  {"geodesic", isGeodesic},
                  {"useDeviationDensification", byDeviation},
                  {"densificationParameter", parameter}});
    const auto linear = Query<ILinearUnit>(unit);
    // UnitsPerUnit could convert an angle as well, but this request accepts only linear units, for
    // both ways of densifying.
    if (unit && !linear) Fail(kWrongUnitKind, IRESTRequestHandler::Id);
    if (isGeodesic) {
        SimplifyForGeodesics(geometries, reference.Get());
        DensifyGeodesic(geometries, reference.Get(), maxSegmentLength, linear.Get());
    } else {
        // Asked here, ahead of the same test in Densify, so that the caller reads which parameter
        // is wrong.
        if (!(maxSegmentLength >= 0)) {
            Fail(E_INVALIDARG, u"The parameter maxSegmentLength must be given, and not be negative.",
                 IRESTRequestHandler::Id);
        }
        // Planar densifying works in coordinate units: 2 with a unit of kilometres becomes 2000 on
        // a map in metres. Only the length is converted; the densification parameter goes on as it
        // was sent.
        const double length = maxSegmentLength * UnitsPerUnit(unit.Get(), reference.Get());
        Densify(geometries, reference.Get(), length, byDeviation, parameter);
    }
    request.WriteTyped(geometries);
}

// Generalize

static void Generalize(const Geometries& geometries, const PreparedReference& reference, double maxDeviation,
                       IUnit* unit) {
    // Converted once for the whole list, since all the geometries share one reference. An offset
    // of 10 feet of 0.3048 m becomes 3.048 on a map in metres.
    const double maxOffset = maxDeviation * UnitsPerUnit(unit, reference);
    ForEach(geometries, reference, [&](IGeometry& geometry) {
        Check(Require<IPolycurve>(&geometry, kNeitherLineNorPolygon)->Generalize(maxOffset));
    });
}

HRESULT GeometryServer::Generalize(ISpatialReference* reference, IGeometryArray* geometries, double maxDeviation,
                                   IUnit* unit, IGeometryArray** results) {
    return GiveChanged(reference, geometries, results,
                       [&](const Geometries& copies) { ZEPH::Generalize(copies, reference, maxDeviation, unit); });
}

void RestGeneralize(RestRequest& request) {
    Geometries geometries;
    ComPtr<ISpatialReference> reference;
    ComPtr<IUnit> unit;
    // Optional, so that a deviation of zero that was sent differs from one that is missing.
    std::optional<double> maxDeviation;
    request.Read({{"geometries", geometries, kRequired},
                  {"sr", reference, kRequired},
                  {"maxDeviation", maxDeviation},
                  {"deviationUnit", unit}});
    // UnitsPerUnit answers 1 for a unit that is neither linear nor angular, and the deviation
    // would then silently count as coordinate units. Such units are refused before that.
    if (unit && !Query<ILinearUnit>(unit) && !Query<IAngularUnit>(unit)) {
        Fail(kWrongUnitKind, IRESTRequestHandler::Id);
    }
    if (!maxDeviation) FailMissingElement(u"maxDeviation");
    Generalize(geometries, reference.Get(), *maxDeviation, unit.Get());
    request.WriteTyped(geometries);
}

}  // namespace ZEPH
