// A point from an old map of Europe on a map of today. The two maps stand on different datums, and the transformation
// between them is found by itself.

#include <iomanip>
#include <iostream>

#include "zeph/Zeph.h"

using namespace ZEPH;

int main() try {
    const auto environment = New<ISpatialReferenceFactory5>(CLSID_SpatialReferenceEnvironment);
    ComPtr<ISpatialReference> oldMap, newMap;
    Try(environment->CreateSpatialReference(23033, oldMap.Receive()));  // UTM zone 33 on the European Datum of 1950
    Try(environment->CreateSpatialReference(32633, newMap.Receive()));  // the same zone on WGS 84
    Try(environment->SetUseDefaultTransformations(VARIANT_TRUE));

    const auto berlin = New<IPoint>(CLSID_Point);
    Try(berlin->PutSpatialReference(oldMap.Get()));
    Try(berlin->PutCoords(391851, 5820269));
    Try(berlin->Project(newMap.Get()));

    double x, y;
    Try(berlin->QueryCoords(&x, &y));
    std::cout << std::fixed << std::setprecision(2) << "Berlin lies at " << x << ", " << y << "\n";
} catch (const std::exception& failure) {
    std::cerr << failure.what() << "\n";
    return 1;
}
