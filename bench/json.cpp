// Polygons as JSON text: ours beside simdjson for reading and RapidJSON for writing. Argument 0
// takes coordinates with all their digits, as projecting gives them, 1 takes whole millimetres.

#include <benchmark/benchmark.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>
#include <simdjson.h>

#include <cmath>
#include <random>
#include <vector>

#include "platform/json/JsonReader.h"
#include "platform/json/JsonWriter.h"

namespace ZEPH {

using Ring = std::vector<double>;  // x and y by turns

// Gives 100 rings of 1000 points, 200,000 numbers in all, which the readers check for. The fixed
// seed makes every benchmark work on the same rings, and both arguments start from the same walk.
static std::vector<Ring> Rings(bool inMillimetres) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> position(-2e7, 2e7), step(-500, 500);
    std::vector<Ring> rings(100);
    for (Ring& ring : rings) {
        // A ring starts anywhere within the range and then wanders. Each new number is the one two
        // places back plus a step of up to 500, so x follows x and y follows y: number 7 builds on
        // number 5.
        ring = {position(random), position(random)};
        while (ring.size() < 2000) ring.push_back(ring[ring.size() - 2] + step(random));
        if (inMillimetres) {
            // 12.34567 becomes 12346 / 1000 = 12.346, which has few digits to write and read.
            for (double& value : ring) value = std::round(value * 1000) / 1000;
        }
    }
    return rings;
}

// Writes one object with the member rings, an array of rings that are arrays of [x, y]. Both
// readers rely on this nesting.
static void Write(const std::vector<Ring>& rings, JsonWriter& writer) {
    writer.Reset();
    writer.StartObject();
    writer.StartArray("rings");
    for (const Ring& ring : rings) {
        writer.StartArray();
        // Takes two numbers at a time, so a ring must hold an even count.
        for (size_t i = 0; i < ring.size(); i += 2) {
            writer.StartArray();
            writer.WriteDoubleValue(ring[i]);
            writer.WriteDoubleValue(ring[i + 1]);
            writer.EndArray();
        }
        writer.EndArray();
    }
    writer.EndArray();
    writer.EndObject();
}

static std::string TextOf(const std::vector<Ring>& rings) {
    JsonWriter writer;
    Write(rings, writer);
    return std::string(writer.Text());
}

// Both writers keep their memory from one text to the next, as the service's writer does.

static void BM_Write(benchmark::State& state) {
    const auto rings = Rings(state.range(0));
    JsonWriter writer;
    for (auto _ : state) Write(rings, writer);
    // Write resets at its start, so the writer still holds exactly one text after the last turn.
    state.SetBytesProcessed(state.iterations() * writer.Text().size());
}
BENCHMARK(BM_Write)->Arg(0)->Arg(1);

static void BM_WriteRapidJson(benchmark::State& state) {
    const auto rings = Rings(state.range(0));
    rapidjson::StringBuffer buffer;
    for (auto _ : state) {
        buffer.Clear();
        rapidjson::Writer<rapidjson::StringBuffer> writer(buffer);
        writer.StartObject();
        writer.Key("rings");
        writer.StartArray();
        for (const Ring& ring : rings) {
            writer.StartArray();
            for (size_t i = 0; i < ring.size(); i += 2) {
                writer.StartArray();
                writer.Double(ring[i]);
                writer.Double(ring[i + 1]);
                writer.EndArray();
            }
            writer.EndArray();
        }
        writer.EndArray();
        writer.EndObject();
    }
    state.SetBytesProcessed(state.iterations() * buffer.GetSize());
}
BENCHMARK(BM_WriteRapidJson)->Arg(0)->Arg(1);

static void BM_Read(benchmark::State& state) {
    const std::string text = TextOf(Rings(state.range(0)));
    for (auto _ : state) {
        std::vector<double> values;
        JsonReader reader(text);
        std::string_view name;
        // Past the opening brace, the member name and the bracket of the outer array, to the first
        // ring. The name is read but not compared.
        reader.SkipToken();
        reader.ReadMemberName(name);
        reader.SkipToken();
        while (reader.IsArrayStart()) {
            reader.SkipToken();
            while (reader.IsArrayStart()) {
                double x = NAN, y = NAN;
                reader.SkipToken();
                reader.ReadDouble(x);
                reader.ReadDouble(y);
                // Closes the point; the skip after the inner loop closes the ring. The reader then
                // stands at another opening bracket or at the end of the array, which ends the
                // loop.
                reader.SkipToken();
                values.push_back(x);
                values.push_back(y);
            }
            reader.SkipToken();
        }
        // A reader that stops early gives too few numbers, and one that meets bad text may report
        // an error, so both are looked at.
        if (values.size() != 200'000 || !reader.Error().empty()) state.SkipWithError("not read");
    }
    state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK(BM_Read)->Arg(0)->Arg(1);

static void BM_ReadSimdJson(benchmark::State& state) {
    const simdjson::padded_string text(TextOf(Rings(state.range(0))));
    simdjson::ondemand::parser parser;
    for (auto _ : state) {
        std::vector<double> values;
        // On demand, numbers are parsed only as the loops reach them, so the walk has to visit
        // every value for a fair comparison. The elements must be taken in their order in the
        // text.
        auto document = parser.iterate(text);
        for (auto ring : document["rings"]) {
            for (auto point : ring) {
                for (auto value : point) values.push_back(value.get_double());
            }
        }
        if (values.size() != 200'000) state.SkipWithError("not read");
    }
    state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK(BM_ReadSimdJson)->Arg(0)->Arg(1);

}  // namespace ZEPH
