// A coordinate system by its code, its definition as text, and a place on its map.

#include <iomanip>
#include <iostream>
#include <string>

#include "zeph/Automation.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"
#include "zeph/SpatialReferenceEnvironment.h"

int main() {
    using namespace ZEPH;

    const auto environment = CreateObject<ISpatialReferenceFactory>(CLSID_SpatialReferenceEnvironment);
    ComPtr<IProjectedCoordinateSystem> utm;
    if (!environment || Failed(environment->CreateProjectedCoordinateSystem(32633, utm.Receive()))) return 1;

    BSTR text = nullptr;
    uint32_t bytes = 0;
    Query<IZEPHSpatialReferenceGEN>(utm)->ExportText(&text, &bytes);
    std::cout << std::string(text, text + SysStringLen(text)) << "\n";
    SysFreeString(text);

    WKSPoint berlin{13.4050, 52.5200};
    utm->Forward(1, &berlin);
    std::cout << std::fixed << std::setprecision(2) << "Berlin lies at " << berlin.x << ", " << berlin.y << "\n";
}
