// A road has milestones (M). An accident at kilometre 12.5 is found on the map, and the stretch that is closed for it.

#include <iomanip>
#include <iostream>

#include "zeph/Zeph.h"

using namespace ZEPH;

int main() try {
    const auto reader = New<IJSONReader>(CLSID_JSONReader);
    Try(reader->SetText(Text(R"({"hasM":true,"paths":[[[0,0,10],[3000,0,"NaN"],[3000,4000,"NaN"],[6000,4000,20]]]})")));
    ComPtr<IPolyline> road;
    Try(New<IJSONConverterGeometry>(CLSID_JSONConverterGeometry)
            ->ReadPolyline(reader.Get(), VARIANT_FALSE, VARIANT_TRUE, road.Receive()));

    const auto measures = As<IMSegmentation2>(road);
    Try(measures->CalculateNonSimpleMs());  // the bends get theirs from the distance between the milestones

    ComPtr<IMultipoint> accident;
    Try(measures->GetPointsAtM(12.5, 0, accident.Receive()));
    WKSPoint at;
    Try(As<IPointCollection>(accident)->QueryWKSPoints(0, 1, &at));
    std::cout << "kilometre 12.5 lies at " << at.x << ", " << at.y << "\n";

    ComPtr<IPolyline> closed;
    Try(measures->GetSubcurveBetweenMs(12, 14.5, closed.Receive()));
    double length = 0;
    Try(closed->Length(&length));
    std::cout << "closed from kilometre 12 to 14.5: " << length << " metres\n";
} catch (const CallFailed& failure) {
    std::cerr << failure.what() << "\n";
    return 1;
}
