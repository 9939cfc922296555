// A point from an old map of Europe on a map of today. The two maps stand on different datums, and the transformation
// between them is found by itself.

#include <iomanip>
#include <iostream>

#include "zeph/ClassIds.h"
#include "zeph/Library.h"
#include "zeph/Points.h"
#include "zeph/SpatialReferenceEnvironment.h"

int main() {
    using namespace ZEPH;

    const auto environment = CreateObject<ISpatialReferenceFactory5>(CLSID_SpatialReferenceEnvironment);
    const auto berlin = CreateObject<IPoint>(CLSID_Point);
    ComPtr<ISpatialReference> oldMap, newMap;
    if (!environment || !berlin || Failed(environment->CreateSpatialReference(23033, oldMap.Receive())) ||
        Failed(environment->CreateSpatialReference(32633, newMap.Receive()))) {
        return 1;
    }
    environment->SetUseDefaultTransformations(VARIANT_TRUE);

    berlin->PutSpatialReference(oldMap.Get());  // UTM zone 33 on the European Datum of 1950
    berlin->PutCoords(391851, 5820269);
    if (Failed(berlin->Project(newMap.Get()))) return 1;  // the same zone on WGS 84

    double x, y;
    if (berlin->QueryCoords(&x, &y) != S_OK) return 1;
    std::cout << std::fixed << std::setprecision(2) << "Berlin lies at " << x << ", " << y << "\n";
}
