// A coordinate system by its code, its text, points on its map, and a distance on its spheroid.

#include <iomanip>
#include <iostream>

#include "zeph/Zeph.h"

using namespace ZEPH;

int main() try {
    const auto environment = New<ISpatialReferenceFactory>(CLSID_SpatialReferenceEnvironment);
    ComPtr<IProjectedCoordinateSystem> map;
    // 32633 is UTM zone 33 north on WGS 84, with its central meridian at 15 degrees east.
    Try(environment->CreateProjectedCoordinateSystem(32633, map.Receive()));

    Text text;
    uint32_t bytes = 0;
    Try(As<IZEPHSpatialReferenceGEN>(map)->ExportText(text.Receive(), &bytes));
    std::cout << text.Utf8() << "\n";

    WKSPoint positions[] = {{13.405, 52.52}, {12.4964, 41.9028}};  // longitude and latitude, projected in place
    // Afterwards the array holds metres, and the degrees are gone; the points below are made from
    // these metres. Rome is west of the central meridian, so its x is below 500000, the value UTM
    // gives that meridian.
    Try(map->Forward(2, positions));
    std::cout << std::fixed << std::setprecision(2) << "Rome lies at " << positions[1].x << ", " << positions[1].y
              << "\n";

    const auto berlin = New<IPoint>(CLSID_Point), rome = New<IPoint>(CLSID_Point);
    Try(berlin->PutSpatialReference(map.Get()));
    Try(berlin->PutCoords(positions[0].x, positions[0].y));
    Try(rome->PutSpatialReference(map.Get()));
    Try(rome->PutCoords(positions[1].x, positions[1].y));
    double meters = 0;
    // Measured on the spheroid, so the map's scale does not enter into it. Both points carry the
    // map's reference, which tells what their metres mean.
    Try(As<IGeodeticMeasurement>(berlin)->GeodeticDistance(rome.Get(), GeodeticType::Geodesic, &meters, nullptr,
                                                           nullptr));
    std::cout << "From Berlin it is " << meters / 1000 << " km\n";
} catch (const std::exception& failure) {
    std::cerr << failure.what() << "\n";
    return 1;
}
