// A coordinate system by its code, its definition as text, a place on its map, and a distance on its spheroid.

#include <cmath>
#include <iomanip>
#include <iostream>
#include <numbers>
#include <string>

#include "zeph/Automation.h"
#include "zeph/ClassIds.h"
#include "zeph/Library.h"
#include "zeph/SpatialReferenceEnvironment.h"

using namespace ZEPH;

static void PrintText(IUnknown* system) {
    BSTR text = nullptr;
    uint32_t bytes = 0;
    Query<IZEPHSpatialReferenceGEN>(system)->ExportText(&text, &bytes);
    std::cout << std::string(text, text + SysStringLen(text)) << "\n";
    SysFreeString(text);
}

// Along the parallel of a latitude, in metres.
static double DegreeOfLongitude(ISpheroid* spheroid, double latitude) {
    constexpr double kDegree = std::numbers::pi / 180;
    double axis = 0, flattening = 0;
    spheroid->GetSemiMajorAxis(&axis);
    spheroid->GetFlattening(&flattening);
    const double reduced = std::atan((1 - flattening) * std::tan(latitude * kDegree));
    return axis * std::cos(reduced) * kDegree;
}

int main() {
    const auto environment = CreateObject<ISpatialReferenceFactory>(CLSID_SpatialReferenceEnvironment);
    ComPtr<IProjectedCoordinateSystem> utm;
    if (!environment || Failed(environment->CreateProjectedCoordinateSystem(32633, utm.Receive()))) return 1;
    PrintText(utm.Get());

    const WKSPoint berlin{13.4050, 52.5200};
    WKSPoint onMap = berlin;
    utm->Forward(1, &onMap);
    std::cout << std::fixed << std::setprecision(2) << "Berlin lies at " << onMap.x << ", " << onMap.y << ".\n";

    ComPtr<IGeographicCoordinateSystem> geographic;
    ComPtr<IDatum> datum;
    ComPtr<ISpheroid> spheroid;
    utm->GetGeographicCoordinateSystem(geographic.Receive());
    geographic->GetDatum(datum.Receive());
    datum->GetSpheroid(spheroid.Receive());
    std::cout << "One degree further east is " << DegreeOfLongitude(spheroid.Get(), berlin.y) << " m away.\n";
}
