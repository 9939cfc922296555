// A house grows out of its ground plan. Its volume is measured, and what a ray of the low sun meets first.

#include <iostream>

#include "zeph/Zeph.h"

using namespace ZEPH;

int main() try {
    const auto reader = New<IJSONReader>(CLSID_JSONReader);
    // An L of 8 by 12 and 12 by 6 metres, 168 square metres in all. Raised by 9 metres that makes
    // 1512 cubic metres; the walls are 64 metres round, and so have 576 square metres.
    Try(reader->SetText(u"{\"rings\":[[[0,0],[0,12],[8,12],[8,6],[20,6],[20,0],[0,0]]]}"));
    ComPtr<IPolygon> plan;
    Try(New<IJSONConverterGeometry>(CLSID_JSONConverterGeometry)
            ->ReadPolygon(reader.Get(), VARIANT_FALSE, VARIANT_FALSE, plan.Receive()));
    Try(As<ITopologicalOperator>(plan)->Simplify());

    const auto house = New<IConstructMultiPatch>(CLSID_MultiPatch);
    Try(house->ExtrudeBetweenHeights(0, 9, plan.Get()));
    double volume = 0, surface = 0;
    Try(As<IVolume>(house)->GetVolume(&volume));
    Try(As<IArea3D>(house)->GetArea3D(&surface));
    std::cout << "the house has " << volume << " cubic metres, and " << surface << " square metres of surface\n";

    // Both points are made here; lit stays empty until QueryFirstIntersection fills it.
    const auto sun = New<IPoint>(CLSID_Point), lit = New<IPoint>(CLSID_Point);
    Try(As<IZAware>(sun)->PutZAware(VARIANT_TRUE));
    Try(sun->PutCoords(40, 3));
    Try(sun->PutZ(14));
    const auto down = New<IVector3D>(CLSID_Vector3D);
    Try(down->PutComponents(-2, 0, -1));
    const auto ray = New<IRay>(CLSID_Ray);
    Try(ray->PutOrigin(sun.Get()));
    Try(ray->PutVector(down.Get()));
    // From (40, 3, 14) the ray falls 1 for every 2 it goes west. At roof height, 9, it is at x =
    // 30, still outside; it meets the east wall, x = 20, at height 4.
    Try(ray->QueryFirstIntersection(As<IGeometry>(house).Get(), lit.Get()));
    double x, y, z;
    Try(lit->QueryCoords(&x, &y));
    Try(lit->GetZ(&z));
    std::cout << "the sun meets it at " << x << ", " << y << ", " << z << "\n";
} catch (const CallFailed& failure) {
    std::cerr << failure.what() << "\n";
    return 1;
}
