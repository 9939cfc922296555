// Reads and writes the features of GeoJSON files. The library knows their geometries, and leaves what lies round them to
// programs.

#pragma once

#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "zeph/Zeph.h"

using namespace ZEPH;

// The geometry may be null and the name empty: ReadFeature leaves them so if the file has none.
// ReadFeatures passes on only features with a geometry.
struct Feature {
    std::string name;
    ComPtr<IGeometry> geometry;
};

// Looks at the coming token without taking it, so a caller can choose how to read the value and
// then still read all of it.
inline JsonToken Next(IJSONReader& reader) {
    JsonToken token;
    Try(reader.PeekToken(&token));
    return token;
}

// Calls read(name) for each member of the object that comes next; read takes the member's value from the reader. Null
// has none.
template <class Read>
inline void ForEachMember(IJSONReader& reader, Read read) {
    // The kind has to be asked before the token is skipped. For null that one token is the whole
    // value, and there is no closing brace to wait for.
    const bool isNull = Next(reader) == JsonToken::Null;
    Try(reader.SkipToken());  // {
    if (isNull) return;
    // This works only if read takes exactly one value. If it took less, the rest of the value
    // would be read as member names, or an inner closing brace would end the loop early.
    while (Next(reader) != JsonToken::EndOfObject) {
        Text name;
        Try(reader.ReadMemberName(name.Receive()));
        read(name.View());
    }
    Try(reader.SkipToken());  // }
}

// Objects and arrays go as a whole with all they contain; SkipToken alone would step over just the
// opening bracket.
inline void SkipValue(IJSONReader& reader) {
    const JsonToken token = Next(reader);
    Try(token == JsonToken::StartOfObject  ? reader.SkipObject()
        : token == JsonToken::StartOfArray ? reader.SkipArray()
                                           : reader.SkipToken());
}

inline Feature ReadFeature(IJSONReader& reader) {
    const auto converter = New<IGeoJSONConverterGeometry>(CLSID_JSONConverterGeometry);
    Feature feature;
    ForEachMember(reader, [&](std::u16string_view member) {
        // A null geometry fails this test and comes down to SkipValue, which takes the null and
        // leaves feature.geometry null.
        if (member == u"geometry" && Next(reader) != JsonToken::Null) {
            Try(converter->GeoJSONToGeometry(&reader, 0, kAnyGeometryType, feature.geometry.Receive()));
        } else if (member == u"properties") {
            ForEachMember(reader, [&](std::u16string_view property) {
                // A name that is no string, such as 7, is skipped like any other property, and the
                // feature's name stays empty. If the name comes twice, the last one counts.
                if (property != u"name" || Next(reader) != JsonToken::String) return SkipValue(reader);
                Text name;
                Try(reader.ReadString(name.Receive()));
                feature.name = name.Utf8();
            });
        } else {
            SkipValue(reader);
        }
    });
    return feature;
}

// Those that lie somewhere. Without a "crs" of the whole file, they are in longitude and latitude.
inline std::vector<Feature> ReadFeatures(const std::string& path) {
    std::ifstream file(path);
    if (!file) throw std::runtime_error("cannot read " + path);
    const auto reader = New<IJSONReader>(CLSID_JSONReader);
    // Reads the file to its end in one go; the empty braces stand for the iterator at the end of
    // the stream.
    Try(reader->SetText(Text(std::string(std::istreambuf_iterator<char>(file), {}))));
    const auto converter = New<IGeoJSONConverterGeometry>(CLSID_JSONConverterGeometry);
    std::vector<Feature> features;
    ComPtr<ISpatialReference> reference;
    ForEachMember(*reader, [&](std::u16string_view member) {
        if (member == u"crs") {
            Try(converter->GeoJSONToSpatialReference(reader.Get(), 0, reference.Receive()));
            return;
        }
        if (member != u"features") return SkipValue(*reader);
        Try(reader->SkipToken());  // [
        while (Next(*reader) != JsonToken::EndOfArray) {
            // ReadFeature takes one whole object from the array, also when the feature is then
            // dropped for want of a geometry.
            if (Feature feature = ReadFeature(*reader); feature.geometry) features.push_back(std::move(feature));
        }
        Try(reader->SkipToken());  // ]
    });
    // Done after the whole file is read, because "crs" may come after "features" in it.
    for (const Feature& feature : features) {
        if (reference) Try(feature.geometry->PutSpatialReference(reference.Get()));
    }
    return features;
}

// Their geometries are in longitude and latitude, and have no curves.
inline void WriteFeatures(const std::vector<Feature>& features, const std::string& path) {
    const auto writer = New<IJSONWriter>(CLSID_JSONWriter);
    const auto converter = New<IGeoJSONConverterGeometry>(CLSID_JSONConverterGeometry);
    // The outermost object and the elements of an array have no name, hence null; members of an
    // object are given theirs.
    Try(writer->StartObject(nullptr));
    Try(writer->WriteString(u"type", u"FeatureCollection"));
    Try(writer->StartArray(u"features"));
    for (const Feature& feature : features) {
        Try(writer->StartObject(nullptr));
        Try(writer->WriteString(u"type", u"Feature"));
        Try(writer->StartObject(u"properties"));
        Try(writer->WriteString(u"name", Text(feature.name)));
        Try(writer->EndObject());
        Try(converter->GeometryToGeoJSON(writer.Get(), u"geometry", 0, feature.geometry.Get()));
        Try(writer->EndObject());
    }
    Try(writer->EndArray());
    Try(writer->EndObject());

    // The bytes belong to this function once GetBuffer has filled the pointer, and are freed after
    // writing. Their number is in elements; no closing zero is relied on.
    SAFEARRAY* utf8 = nullptr;
    Try(writer->GetBuffer(&utf8));
    // Binary mode keeps the bytes as they are; text mode on Windows would change line ends.
    std::ofstream file(path, std::ios::binary);
    file.write(static_cast<const char*>(utf8->data), utf8->elements);
    SafeArrayDestroy(utf8);
    // Closing writes out what is still buffered, so the test after it also catches a disk that
    // fills up at the last moment. A file that could not be opened is reported there too.
    file.close();
    if (!file) throw std::runtime_error("cannot write " + path);
}
