// A coordinate system by its code, its text, a point on its map, and a distance on its spheroid.

#include <iomanip>
#include <iostream>
#include <string>

#include "zeph/Automation.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"
#include "zeph/Points.h"
#include "zeph/SpatialReferenceEnvironment.h"

int main() {
    using namespace ZEPH;

    const auto environment = CreateObject<ISpatialReferenceFactory>(CLSID_SpatialReferenceEnvironment);
    ComPtr<IProjectedCoordinateSystem> map;
    if (!environment || Failed(environment->CreateProjectedCoordinateSystem(32633, map.Receive()))) return 1;

    BSTR text = nullptr;
    uint32_t bytes = 0;
    if (Failed(Query<IZEPHSpatialReferenceGEN>(map)->ExportText(&text, &bytes))) return 1;
    std::cout << std::string(text, text + SysStringLen(text)) << "\n";  // this text is plain ASCII
    SysFreeString(text);

    WKSPoint positions[] = {{13.405, 52.52}, {12.4964, 41.9028}};  // longitude and latitude, projected in place
    if (map->Forward(2, positions) != S_OK) return 1;
    std::cout << std::fixed << std::setprecision(2) << "Rome lies at " << positions[1].x << ", " << positions[1].y
              << "\n";

    const auto berlin = CreateObject<IPoint>(CLSID_Point), rome = CreateObject<IPoint>(CLSID_Point);
    if (!berlin || !rome) return 1;
    berlin->PutSpatialReference(map.Get());
    berlin->PutCoords(positions[0].x, positions[0].y);
    rome->PutSpatialReference(map.Get());
    rome->PutCoords(positions[1].x, positions[1].y);
    double meters = 0;
    const auto fromBerlin = Query<IGeodeticMeasurement>(berlin);
    if (Failed(fromBerlin->GeodeticDistance(rome.Get(), GeodeticType::Geodesic, &meters, nullptr, nullptr))) return 1;
    std::cout << "From Berlin it is " << meters / 1000 << " km\n";
}
