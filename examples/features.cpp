// In which country does a place lie? The countries are the features of a GeoJSON file.
//
//     example-features [FILE]    a FeatureCollection whose features have a "name" among their properties

#include <iostream>

#include "Features.h"

int main(int count, char** arguments) try {
    const auto environment = New<ISpatialReferenceFactory5>(CLSID_SpatialReferenceEnvironment);
    ComPtr<ISpatialReference> globe;
    Try(environment->CreateSpatialReference(4326, globe.Receive()));  // as GeoJSON has it
    environment->SetUseDefaultTransformations(VARIANT_TRUE);
    const auto place = New<IPoint>(CLSID_Point);
    Try(place->PutSpatialReference(globe.Get()));
    Try(place->PutCoords(4.35, 50.85));  // longitude first

    for (const Feature& country : ReadFeatures(count > 1 ? arguments[1] : "examples/data/countries.geojson")) {
        Try(country.geometry->Project(globe.Get()));  // national data may have a system of its own
        VARIANT_BOOL isInside = VARIANT_FALSE;
        Try(As<IRelationalOperator>(country.geometry)->Contains(place.Get(), &isInside));
        if (isInside) std::cout << "The place lies in " << country.name << "\n";
    }
} catch (const std::exception& failure) {
    std::cerr << failure.what() << "\n";
    return 1;
}
