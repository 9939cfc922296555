// Real layers as JSON and GeoJSON, through the interfaces: beside simdjson, which only parses text, RapidJSON, which
// writes the same numbers, and GEOS.

#include <benchmark/benchmark.h>
#include <geos_c.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>
#include <simdjson.h>

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <map>
#include <string>
#include <vector>

#include "bench/Layers.h"
#include "geometry/polycurves/ViewOf.h"
#include "platform/base/Text.h"
#include "platform/json/JsonObjects.h"
#include "zeph/ClassIds.h"
#include "zeph/JsonConverter.h"
#include "zeph/Library.h"
#include "zeph/Polycurves.h"
#include "zeph/Shapes.h"

namespace ZEPH {

// Times real layers on their way to JSON text and back, by our converters and by other libraries.
// Each benchmark takes its layer by number and returns at once if IsMissing says so. The readers
// get their input from our own writers, through TextOf for a whole layer or GeoJsonOf for single
// geometries, before the clock starts. Rates count the bytes of narrow text even where our reader
// takes UTF-16, so that they can be compared. A writer is reset before a text is begun, not after,
// which leaves the last text there to be measured.
static void Write(const Geometries& layer, IJSONConverterGeometry2& converter, IJSONWriter& writer) {
    writer.Reset();
    writer.StartArray(nullptr);
    for (const auto& geometry : layer) converter.WriteGeometry(&writer, nullptr, geometry.Get(), VARIANT_TRUE);
    writer.EndArray();
}

// The text is read from the concrete writer behind the interface and copied into a string, as the
// writer is released on return.
static std::string TextOf(const Geometries& layer) {
    const auto converter = CreateObject<IJSONConverterGeometry2>(CLSID_JSONConverterGeometry);
    const auto writer = CreateObject<IJSONWriter>(CLSID_JSONWriter);
    Write(layer, *converter, *writer);
    return std::string(PlainOf<JsonWriter>(writer.Get())->Text());
}

static void BM_Write(benchmark::State& state) {
    if (IsMissing(state)) return;
    const Geometries& layer = Layer(state.range(0));
    // Converter and writer are made once, so their creation stays out of the time.
    const auto converter = CreateObject<IJSONConverterGeometry2>(CLSID_JSONConverterGeometry);
    const auto writer = CreateObject<IJSONWriter>(CLSID_JSONWriter);
    for (auto _ : state) Write(layer, *converter, *writer);
    state.SetBytesProcessed(state.iterations() * PlainOf<JsonWriter>(writer.Get())->Text().size());
}
BENCHMARK(BM_Write)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);

static void BM_WriteRapidJson(benchmark::State& state) {
    if (IsMissing(state)) return;
    std::vector<GeometryView> views;
    // Finding the vertices is done before the clock starts, which leaves RapidJSON with little but
    // the formatting of numbers.
    for (const auto& geometry : Layer(state.range(0))) views.push_back(ViewOf(*geometry));
    rapidjson::StringBuffer buffer;
    for (auto _ : state) {
        buffer.Clear();
        // Clearing the buffer keeps its memory. The writer is made anew because it tracks the
        // nesting of a single document.
        rapidjson::Writer<rapidjson::StringBuffer> writer(buffer);
        writer.StartArray();
        for (const GeometryView& view : views) {
            writer.StartObject();
            writer.Key("rings");
            writer.StartArray();
            for (size_t part = 0; part < view.PartCount(); ++part) {
                writer.StartArray();
                for (const WKSPoint& p : view.Part(part)) {
                    writer.StartArray();
                    writer.Double(p.x);
                    writer.Double(p.y);
                    writer.EndArray();
                }
                writer.EndArray();
            }
            writer.EndArray();
            writer.EndObject();
        }
        writer.EndArray();
    }
    // This text has only rings and need not be as long as ours, so the rate is taken from its own
    // length.
    state.SetBytesProcessed(state.iterations() * buffer.GetSize());
}
BENCHMARK(BM_WriteRapidJson)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);

static void BM_Read(benchmark::State& state) {
    if (IsMissing(state)) return;
    const size_t count = Layer(state.range(0)).size();
    const std::string narrow = TextOf(Layer(state.range(0)));
    // The reader takes UTF-16; widening the text beforehand keeps that work out of the time.
    const std::u16string text = ToUtf16(narrow);
    const auto converter = CreateObject<IJSONConverterGeometry2>(CLSID_JSONConverterGeometry);
    const auto reader = CreateObject<IJSONReader>(CLSID_JSONReader);
    for (auto _ : state) {
        reader->SetText(text.c_str());
        // Steps over the bracket that opens the layer's array, so that the reader stands at the
        // first geometry.
        reader->SkipToken();
        size_t read = 0;
        // ReadPolygon has to use up one whole object, so that the next token either opens another
        // or closes the array. An empty layer ends the loop at once.
        for (JsonToken token{}; Succeeded(reader->PeekToken(&token)) && token == JsonToken::StartOfObject; ++read) {
            ComPtr<IPolygon> polygon;
            converter->ReadPolygon(reader.Get(), VARIANT_FALSE, VARIANT_FALSE, polygon.Receive());
        }
        // The loop also ends when peeking fails or an unexpected token turns up; comparing the
        // counts tells that from a proper end.
        if (read != count) state.SkipWithError("not read");
    }
    state.SetBytesProcessed(state.iterations() * narrow.size());
}
BENCHMARK(BM_Read)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);

static void BM_ParseSimdJson(benchmark::State& state) {
    if (IsMissing(state)) return;
    // simdjson reads in blocks that may pass the end of the text, so it wants spare bytes there,
    // which padded_string provides.
    const simdjson::padded_string text(TextOf(Layer(state.range(0))));
    simdjson::dom::parser parser;
    // Parses the whole document, numbers included, but makes no geometry from it. The parser is
    // kept between turns and with it its memory. Passing the error on keeps the call from being
    // optimized away.
    for (auto _ : state) benchmark::DoNotOptimize(parser.parse(text).error());
    state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK(BM_ParseSimdJson)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);

// GeoJSON, a text for each geometry

static std::vector<std::string> GeoJsonOf(const Geometries& layer) {
    const auto converter = CreateObject<IGeoJSONConverterGeometry>(CLSID_JSONConverterGeometry);
    const auto writer = CreateObject<IJSONWriter>(CLSID_JSONWriter);
    std::vector<std::string> texts;
    for (const auto& geometry : layer) {
        // Without this each text would follow those of the geometries before it.
        writer->Reset();
        converter->GeometryToGeoJSON(writer.Get(), nullptr, 0, geometry.Get());
        texts.emplace_back(PlainOf<JsonWriter>(writer.Get())->Text());
    }
    return texts;
}

static void BM_ReadGeoJson(benchmark::State& state) {
    if (IsMissing(state)) return;
    std::vector<std::u16string> texts;
    size_t size = 0;
    for (const std::string& text : GeoJsonOf(Layer(state.range(0)))) {
        texts.push_back(ToUtf16(text));
        // Counts the narrow text, not the UTF-16 that is read, to match BM_ReadGeoJsonGeos.
        size += text.size();
    }
    const auto converter = CreateObject<IGeoJSONConverterGeometry>(CLSID_JSONConverterGeometry);
    const auto reader = CreateObject<IJSONReader>(CLSID_JSONReader);
    for (auto _ : state) {
        for (const std::u16string& text : texts) {
            // Starts empty for each text, so the test below cannot be met by an earlier geometry.
            // Its release falls within the time.
            ComPtr<IGeometry> geometry;
            reader->SetText(text.c_str());
            converter->GeoJSONToGeometry(reader.Get(), 0, GeometryTypeCode::Polygon, geometry.Receive());
            if (!geometry) state.SkipWithError("not read");
        }
    }
    state.SetBytesProcessed(state.iterations() * size);
}
BENCHMARK(BM_ReadGeoJson)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);

static void BM_ReadGeoJsonGeos(benchmark::State& state) {
    if (IsMissing(state)) return;
    const std::vector<std::string> texts = GeoJsonOf(Layer(state.range(0)));
    size_t size = 0;
    for (const std::string& text : texts) size += text.size();
    // The functions ending in _r take their state from this handle, so it must outlive the reader
    // and the geometries.
    const GEOSContextHandle_t geos = GEOS_init_r();
    GEOSGeoJSONReader* const reader = GEOSGeoJSONReader_create_r(geos);
    for (auto _ : state) {
        for (const std::string& text : texts) {
            GEOSGeometry* const geometry = GEOSGeoJSONReader_readGeometry_r(geos, reader, text.c_str());
            if (!geometry) state.SkipWithError("not read");
            // Freed within the turn, as our own geometries are, so both sides pay for it.
            GEOSGeom_destroy_r(geos, geometry);
        }
    }
    GEOSGeoJSONReader_destroy_r(geos, reader);
    GEOS_finish_r(geos);
    state.SetBytesProcessed(state.iterations() * size);
}
BENCHMARK(BM_ReadGeoJsonGeos)->DenseRange(0, 3)->Unit(benchmark::kMillisecond);

}  // namespace ZEPH
