// What of the countries lies within 150 km of Brussels? Each is cut to that circle, measured, and written to a new file.
//
//     example-clip [FROM [TO]]    GeoJSON files; see Features.h

#include <iomanip>
#include <iostream>

#include "Features.h"

int main(int count, char** arguments) try {
    const auto environment = New<ISpatialReferenceFactory5>(CLSID_SpatialReferenceEnvironment);
    ComPtr<ISpatialReference> globe;
    Try(environment->CreateSpatialReference(4326, globe.Receive()));
    environment->SetUseDefaultTransformations(VARIANT_TRUE);
    const auto brussels = New<IPoint>(CLSID_Point);
    Try(brussels->PutSpatialReference(globe.Get()));
    Try(brussels->PutCoords(4.35, 50.85));

    const auto circle = New<IGeometry>(CLSID_Polygon);
    Try(As<IConstructGeodetic>(circle)->ConstructGeodeticCircle(brussels.Get(), nullptr, 150'000,
                                                                GeodeticDensifyMethod::Deviation, 100));

    std::vector<Feature> near;
    std::cout << std::fixed << std::setprecision(0);
    for (const Feature& country : ReadFeatures(count > 1 ? arguments[1] : "examples/data/countries.geojson")) {
        Try(country.geometry->Project(globe.Get()));                  // national data may have a system of its own
        Try(As<ITopologicalOperator>(country.geometry)->Simplify());  // what comes from outside may cross itself
        ComPtr<IGeometry> part;
        Try(As<ITopologicalOperator>(country.geometry)
                ->Intersect(circle.Get(), GeometryDimension::Areas, part.Receive()));
        VARIANT_BOOL isEmpty;
        Try(part->IsEmpty(&isEmpty));
        if (isEmpty) continue;
        double area;
        Try(As<IAreaGeodetic>(part)->GetGeodeticArea(GeodeticType::Geodesic, nullptr, &area));
        std::cout << country.name << ": " << area / 1e6 << " square kilometres\n";
        near.push_back({country.name, part});
    }
    if (count > 2) WriteFeatures(near, arguments[2]);
} catch (const std::exception& failure) {
    std::cerr << failure.what() << "\n";
    return 1;
}
