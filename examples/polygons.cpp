// Two parcels come as GeoJSON in longitude and latitude. On a map in metres they are united and given a margin; the
// margin goes back as GeoJSON.

#include <iomanip>
#include <iostream>

#include "zeph/Zeph.h"

using namespace ZEPH;

static ComPtr<IGeometry> FromGeoJson(const char* text) {
    const auto reader = New<IJSONReader>(CLSID_JSONReader);
    Try(reader->SetText(Text(text)));
    ComPtr<IGeometry> geometry;
    Try(New<IGeoJSONConverterGeometry>(CLSID_JSONConverterGeometry)
            ->GeoJSONToGeometry(reader.Get(), 0, kAnyGeometryType, geometry.Receive()));
    return geometry;
}

static std::string ToGeoJson(IGeometry& geometry) {
    const auto writer = New<IJSONWriter>(CLSID_JSONWriter);
    Try(New<IGeoJSONConverterGeometry>(CLSID_JSONConverterGeometry)
            ->GeometryToGeoJSON(writer.Get(), nullptr, 0, &geometry));
    SAFEARRAY* bytes = nullptr;
    Try(writer->GetBuffer(&bytes));
    std::string text(static_cast<const char*>(bytes->data), bytes->elements);
    SafeArrayDestroy(bytes);
    return text;
}

int main() try {
    const auto parcel = FromGeoJson(R"({"type":"Polygon","coordinates":
        [[[13.400,52.520],[13.402,52.520],[13.402,52.521],[13.400,52.521],[13.400,52.520]]]})");
    const auto neighbour = FromGeoJson(R"({"type":"Polygon","coordinates":
        [[[13.402,52.520],[13.404,52.520],[13.404,52.521],[13.402,52.521],[13.402,52.520]]]})");

    ComPtr<ISpatialReference> globe, map;
    const auto environment = New<ISpatialReferenceFactory5>(CLSID_SpatialReferenceEnvironment);
    Try(environment->CreateSpatialReference(4326, globe.Receive()));  // longitude and latitude
    Try(environment->CreateSpatialReference(32633, map.Receive()));   // metres

    for (const auto& geometry : {parcel, neighbour}) {
        Try(geometry->Project(map.Get()));
        Try(Query<ITopologicalOperator>(geometry)->Simplify());
    }
    ComPtr<IGeometry> field, margin;
    Try(Query<ITopologicalOperator>(parcel)->Union(neighbour.Get(), field.Receive()));
    Try(Query<ITopologicalOperator>(field)->Buffer(5, margin.Receive()));

    double area = 0, withMargin = 0;
    Try(Query<IArea>(field)->GetArea(&area));
    Try(Query<IArea>(margin)->GetArea(&withMargin));
    std::cout << std::fixed << std::setprecision(0) << "The field has " << area << " square metres, and " << withMargin
              << " with a margin of 5 metres:\n";

    Try(Query<IPolycurve>(margin)->Densify(0, 0.1));  // GeoJSON has no arcs
    Try(margin->Project(globe.Get()));
    std::cout << ToGeoJson(*margin) << "\n";
} catch (const CallFailed& failure) {
    std::cerr << failure.what() << "\n";
    return 1;
}
