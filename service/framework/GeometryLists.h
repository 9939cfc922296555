// What all operations of the service do with their geometries: take them out of lists, copy them, put them under the
// request's spatial reference and make lists of the results. Failures are posted and thrown.

#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/com/Give.h"
#include "runtime/Creation.h"
#include "runtime/Failures.h"
#include "runtime/WorkLimits.h"
#include "zeph/ClassIds.h"
#include "zeph/ComPtr.h"
#include "zeph/Containers.h"
#include "zeph/GeometryServer.h"
#include "zeph/Points.h"
#include "zeph/Polycurves.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

inline constexpr Failure kNullElement = GeneralFailure(495);
inline constexpr Failure kNullPolygon = GeneralFailure(466);
inline constexpr Failure kNullPolyline = GeneralFailure(467);
inline constexpr Failure kNeitherLineNorPolygon = GeneralFailure(501);
inline constexpr Failure kUnknownSystem = InvalidArgument(493);

// Under the service's name.
[[noreturn]] void Fail(const Failure& failure, const GUID& interfaceId = IGeometryServer::Id);
[[noreturn]] void Fail(HRESULT result, const std::u16string& text, const GUID& interfaceId = IGeometryServer::Id);

// "Missing parameter: InGeometryArray"
[[noreturn]] void FailMissingElement(std::u16string_view name);

// "There is no choice named "within" here, but only: ..."
[[noreturn]] void FailChoice(std::string_view word, const std::vector<std::string_view>& choices);

// What a call answers that lacks an argument.
HRESULT MissingArgument(ISpatialReference* reference);

// A caller's reference, fit for use: itself, or a copy with the default tolerance, and the default grid if it has none.
// A null one fails.
class PreparedReference : public ComPtr<ISpatialReference> {
public:
    PreparedReference(ISpatialReference* given);
    operator ISpatialReference*() const { return Get(); }
};

using Geometries = std::vector<ComPtr<IGeometry>>;

template <class Array>
inline constexpr GUID kListClass{};
template <>
inline constexpr GUID kListClass<IGeometryArray> = CLSID_GeometryArray;
template <>
inline constexpr GUID kListClass<IPointArray> = CLSID_PointArray;
template <>
inline constexpr GUID kListClass<IPolylineArray> = CLSID_PolylineArray;
template <>
inline constexpr GUID kListClass<IPolygonArray> = CLSID_PolygonArray;

template <class I, class T>
ComPtr<I> Require(const T& object, const Failure& otherwise) {
    auto found = Query<I>(object);
    if (!found) Fail(otherwise);
    return found;
}

inline constexpr Failure kPassedOver{S_FALSE, 0}, kKeptAsNull{S_OK, 0};

// The very objects in a list. A null one fails, or is passed over, or keeps its place.
template <class Array, class Element>
Geometries ElementsOf(ArrayInterface<Array, Element*>& list, const Failure& whenNull = kNullElement) {
    int32_t count = 0;
    Check(list.Count(&count));
    Geometries elements;
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<Element> element;
        Check(list.Element(i, element.Receive()));
        if (element || whenNull.result == kKeptAsNull.result) elements.push_back(std::move(element));
        else if (Failed(whenNull.result)) Fail(whenNull);
    }
    return elements;
}

template <class Array>
ComPtr<Array> ListOf(const Geometries& geometries) {
    auto list = NewObject<Array>(kListClass<Array>);
    const auto add = [&]<class Element>(ArrayInterface<Array, Element*>& typed) {
        for (const auto& geometry : geometries) {
            if constexpr (std::is_same_v<Element, IGeometry>) Check(typed.Add(geometry.Get()));
            else Check(typed.Add(Require<Element>(geometry, kWrongGeometryKind).Get()));
        }
    };
    add(*list);
    return list;
}

std::vector<double> NumbersIn(IDoubleArray& list);
ComPtr<IDoubleArray> ListOf(const std::vector<double>& numbers);

GeometryTypeCode TypeOf(IGeometry& geometry);
bool IsEmpty(IGeometry& geometry);
double VertexCount(IGeometry& geometry);
ComPtr<IGeometry> CopyOf(IGeometry& geometry);
Geometries CopiesOf(const Geometries& geometries);
void Keep(Geometries& results, ComPtr<IGeometry> result);  // its vertices count among those that the request may have
void PutReference(const Geometries& geometries, ISpatialReference* reference);  // null takes it away

// Makes a geometry simple under the reference. Points and envelopes only get the reference.
void Simplify(IGeometry& geometry, ISpatialReference* reference);
void Simplify(const Geometries& geometries, ISpatialReference* reference);
// The same before work along geodesics, whose sides lead the short way across the antimeridian.
void SimplifyForGeodesics(const Geometries& geometries, ISpatialReference* reference);

// Works on each geometry under the reference, until the request has run out of time.
template <class Work>
void ForEach(const Geometries& geometries, ISpatialReference* reference, Work work) {
    for (const auto& geometry : geometries) {
        WorkLimits::Current().GoOn();
        Check(geometry->PutSpatialReference(reference));
        work(*geometry);
    }
}

}  // namespace ZEPH
