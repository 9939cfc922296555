// Three countries come as GeoJSON in longitude and latitude. On the old Dutch map, which stands on another datum, they
// are united and get a zone of twelve nautical miles; the result is measured, written as GeoJSON, and drawn.
//
//     example-polygons FOLDER [PICTURE]    FOLDER holds the countries, PICTURE is an SVG file to write

#include <algorithm>
#include <iomanip>
#include <iostream>
#include <vector>

#include "Features.h"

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

static double SquareKilometres(const ComPtr<IGeometry>& polygon) {
    double area = 0;
    Try(As<IAreaGeodetic>(polygon)->GetGeodeticArea(GeodeticType::Geodesic, nullptr, &area));
    return area / 1e6;
}

// One SVG path, in kilometres with north up.
static std::string Drawn(const ComPtr<IGeometry>& polygon, const char* style) {
    std::ostringstream path;
    path << std::fixed << std::setprecision(1) << "<path " << style << " d=\"";
    const auto rings = As<IGeometryCollection>(polygon);
    int32_t ringCount = 0;
    Try(rings->GeometryCount(&ringCount));
    for (int32_t i = 0; i < ringCount; ++i) {
        ComPtr<IGeometry> ring;
        Try(rings->GetGeometry(i, ring.Receive()));
        const auto vertices = As<IPointCollection>(ring);
        int32_t count = 0;
        Try(vertices->PointCount(&count));
        std::vector<WKSPoint> points(static_cast<size_t>(count));
        Try(vertices->QueryWKSPoints(0, count, points.data()));
        for (const WKSPoint& p : points) path << (&p == points.data() ? 'M' : 'L') << p.x / 1e3 << ' ' << -p.y / 1e3;
        path << 'Z';
    }
    path << "\"/>\n";
    return path.str();
}

int main(int count, char** arguments) try {
    const std::string folder = count > 1 ? arguments[1] : "examples/data";
    const auto environment = New<ISpatialReferenceFactory5>(CLSID_SpatialReferenceEnvironment);
    ComPtr<ISpatialReference> globe, map;
    Try(environment->CreateSpatialReference(4326, globe.Receive()));  // longitude and latitude on WGS 84
    Try(environment->CreateSpatialReference(28992, map.Receive()));   // metres, on the spheroid of Bessel
    Try(environment->SetUseDefaultTransformations(VARIANT_TRUE));     // between the two datums

    std::vector<ComPtr<IGeometry>> countries;
    const auto all = New<IGeometryCollection>(CLSID_GeometryBag);
    Try(As<IGeometry>(all)->PutSpatialReference(map.Get()));  // which its members then share
    std::cout << std::fixed << std::setprecision(0);
    for (const auto& [name, country] : ReadFeatures(folder + "/countries.geojson")) {
        Try(As<ITopologicalOperator>(country)->Simplify());  // what comes from outside may cross itself
        countries.push_back(country);
        std::cout << name << ": " << SquareKilometres(countries.back()) << " square kilometres\n";
        Try(countries.back()->Project(map.Get()));
        Try(all->AddGeometry(countries.back().Get(), nullptr, nullptr));
    }
    VARIANT_BOOL touch = VARIANT_FALSE;
    Try(As<IRelationalOperator>(countries[0])->Touches(countries[1].Get(), &touch));
    std::cout << "Belgium and the Netherlands " << (touch ? "have" : "do not have") << " a border\n";

    const auto united = New<ITopologicalOperator>(CLSID_Polygon);
    Try(united->ConstructUnion(As<IEnumGeometry>(all).Get()));
    ComPtr<IGeometry> withZone;
    Try(united->Buffer(12 * 1852, withZone.Receive()));
    Try(As<IPolycurve>(withZone)->Densify(0, 200));  // metres beside its arcs, of which GeoJSON has none
    std::cout << "together, with a zone of 12 nautical miles: " << SquareKilometres(withZone) << " square kilometres\n";

    if (count > 2) {
        ComPtr<IEnvelope> extent;
        double west, south, east, north;
        Try(withZone->GetEnvelope(extent.Receive()));
        Try(extent->QueryCoords(&west, &south, &east, &north));
        std::ofstream picture(arguments[2]);
        picture << std::fixed << std::setprecision(0)
                << "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"360\" viewBox=\"" << west / 1e3 - 1 << ' '
                << -north / 1e3 - 1 << ' ' << (east - west) / 1e3 + 2 << ' ' << (north - south) / 1e3 + 2 << "\">\n"
                << Drawn(withZone, "fill=\"#cfe3f1\" stroke=\"#5b8db3\"");
        constexpr const char* kFills[] = {"fill=\"#f2c14e\"", "fill=\"#f78154\"", "fill=\"#5fad56\""};
        for (size_t i = 0; i < countries.size(); ++i) picture << Drawn(countries[i], kFills[i]);
        picture << Drawn(As<IGeometry>(united), "fill=\"none\" stroke=\"#333\"") << "</svg>\n";
        std::cout << "drawn in " << arguments[2] << "\n";
    }

    Try(withZone->Project(globe.Get()));
    std::cout << "as GeoJSON: " << ToGeoJson(*withZone).substr(0, 100) << "...\n";
} catch (const std::exception& failure) {
    std::cerr << failure.what() << "\n";
    return 1;
}
