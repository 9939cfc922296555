// True curves go through an overlay: two ponds are round, and so is what they are together.

#include <iomanip>
#include <iostream>

#include "zeph/Zeph.h"

using namespace ZEPH;

// The polygon is made through its segments, so its boundary is a true arc and not a chain of short
// lines.
static ComPtr<IGeometry> Circle(double x, double y, double radius) {
    const auto center = New<IPoint>(CLSID_Point);
    Try(center->PutCoords(x, y));
    const auto circle = New<ISegmentCollection>(CLSID_Polygon);
    Try(circle->SetCircle(center.Get(), radius));
    Try(As<ITopologicalOperator>(circle)->Simplify());
    return As<IGeometry>(circle);
}

int main() try {
    ComPtr<IGeometry> ponds;
    // The centres are 6 apart and the radii 5, so the circles cross at (3, 4) and (3, -4).
    // Together they cover about 134.71, with a shore of about 44.29. The second circle is a
    // temporary that lives until Union returns.
    Try(As<ITopologicalOperator>(Circle(0, 0, 5))->Union(Circle(6, 0, 5).Get(), ponds.Receive()));

    double area = 0, length = 0;
    Try(As<IArea>(ponds)->GetArea(&area));
    Try(As<ICurve>(ponds)->Length(&length));
    std::cout << std::setprecision(10) << "area " << area << ", shore " << length << ", made of\n";

    const auto shore = As<ISegmentCollection>(ponds);
    int32_t count = 0;
    Try(shore->SegmentCount(&count));
    for (int32_t i = 0; i < count; ++i) {
        ComPtr<ISegment> segment;
        Try(shore->GetSegment(i, segment.Receive()));
        const auto arc = Query<ICircularArc>(segment);  // null for other segments
        // Stays 0 for a segment that is no arc.
        double radius = 0;
        if (arc) Try(arc->GetRadius(&radius));
        // Uses the variable of the whole shore again, whose length is already printed.
        Try(segment->Length(&length));
        std::cout << (arc ? "  an arc" : "  another segment") << " of length " << length << " and radius " << radius
                  << "\n";
    }
} catch (const CallFailed& failure) {
    std::cerr << failure.what() << "\n";
    return 1;
}
