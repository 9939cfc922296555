/*
 * Writes multipatches as JSON objects and builds them again from their parts. The patches travel
 * as Base64 of a binary shape and the materials beside them as an array, and names tie the two
 * together: the binary form has a table with nothing but names, in the order of the materials.
 * WriteMultiPatch therefore settles the names once and uses them on both sides. NewMultiPatch has
 * to import the shape first, since ReadMaterials looks up each name from it in the array, and then
 * puts the full materials in place of the names.
 */
#include "serialize/json/MultiPatchJson.h"

#include <cmath>
#include <map>
#include <set>

#include "geometry/multipatch/Materials.h"
#include "geometry/multipatch/MultiPatch.h"
#include "platform/base/Base64.h"
#include "platform/json/JsonWriter.h"
#include "serialize/json/ReferenceJson.h"
#include "serialize/json/TextureJson.h"

namespace ZEPH {

using Kind = MaterialRecordKind;

// The members of a material in the order of its records
enum class Form : uint8_t { Color, Number, Flag };
// Writing and reading both go through this table, so a member added here works in both directions.
// A colour has three bytes in its record, a number has one, and a flag has none, as the record's
// presence is its value.
static constexpr struct {
    std::string_view name;
    Kind kind;
    Form form;
} kMembers[] = {
    {"color", Kind::Color, Form::Color},          {"transparency", Kind::Transparency, Form::Number},
    {"shininess", Kind::Shininess, Form::Number}, {"cull", Kind::Cull, Form::Flag},
    {"edgeColor", Kind::EdgeColor, Form::Color},  {"edgeWidth", Kind::EdgeWidth, Form::Number},
};

// Writing

static ComPtr<MultiPatch> OwnMultiPatch(IGeometry& geometry) {
    // A multipatch of the library's own class is used as it is, without a copy, so writing must
    // not change it. Another implementation is first copied into one whose columns can be reached.
    if (MultiPatch* const own = Own<MultiPatch>(&geometry)) return ComPtr<MultiPatch>(own);
    auto copy = Create<MultiPatch>();
    Check(copy->Assign(RequiredInterface<IClone>(&geometry).Get()));
    return copy;
}

// Materials without a name get numbers that no other one has for a name. So do those whose name an earlier one has:
// readers find a material by its name.
static std::vector<std::string> NamesOf(const MaterialBlock& materials) {
    std::vector<std::optional<std::string>> given;
    std::set<std::string> taken;
    // Given names are gathered before numbers are handed out, because a later material may have a
    // number for its name. From "0", none, "a", "a" come "0", "1", "a", "2".
    for (int32_t i = 0; i < materials.Count(); ++i) {
        given.push_back(NameOf(materials, i));
        if (given.back() && !taken.insert(*given.back()).second) given.back().reset();
    }
    std::vector<std::string> names;
    int next = 0;
    for (std::optional<std::string>& name : given) {
        while (!name) {
            // The counter moves on even when the number is taken, so no number is handed out twice
            // and new ones need not go into `taken`.
            std::string number = std::to_string(next++);
            if (!taken.contains(number)) name = std::move(number);
        }
        names.push_back(std::move(*name));
    }
    return names;
}

// Builds the table that goes into the binary form: one material for each name, in the same order.
// A name that is too long is refused and not cut, since a shortened one would no longer match the
// JSON.
static MaterialBlock WithNamesAlone(const std::vector<std::string>& names) {
    static constexpr size_t kLongestName = 32766;
    MaterialWriter writer;
    for (const std::string& name : names) {
        if (name.size() > kLongestName) throw FailedCall{E_INVALIDARG};
        writer.Begin();
        writer.PutName(name);
    }
    return writer.Take(kPixels);
}

static void WriteMaterial(JsonWriter& writer, const MaterialBlock& materials, int32_t material,
                          const std::vector<std::string>& names, const JsonSettings& settings) {
    const auto find = [&](Kind kind) { return FindRecord(materials, material, kind); };
    Begun(writer.StartObject());
    writer.WriteString("name", names[static_cast<size_t>(material)]);
    for (const auto& [name, kind, form] : kMembers) {
        const auto record = find(kind);
        // What the material does not have is left out, not written as a default.
        if (!record) continue;
        if (form == Form::Flag) {
            writer.WriteBoolean(name, true);
        } else if (form == Form::Number) {
            writer.WriteDouble(name, record->Byte(1));
        } else {
            writer.StartArray(name);
            for (size_t i = 1; i <= 3; ++i) writer.WriteIntegerValue(record->Byte(i));
            // The fourth part is fixed, as the record has just three. ReadColor insists on four
            // items but uses only the first three.
            writer.WriteIntegerValue(255);
            writer.EndArray();
        }
    }
    if (const auto shared = find(Kind::SharedTexture)) {
        // The record holds the index of the other material. It is written as a name, because the
        // array may be read in another order.
        writer.WriteString("sharedTexture", names[static_cast<size_t>(shared->Number<int32_t>(1))]);
    }
    if (const auto texture = find(Kind::Texture)) WriteTexture(writer, TextureOf(*texture), settings);
    writer.EndObject();
}

void WriteMultiPatch(JsonWriter& writer, std::string_view name, IGeometry& multipatch, const JsonSettings& settings,
                     bool skipsReference) {
    constexpr uint32_t kGeneralForm = 0x20001002, kWithoutMaterials = 0x200;  // textures as they are
    // The address and the folder belong together: either both are given or neither.
    if (settings.textureAddress.empty() != settings.textureFolder.empty()) throw FailedCall{E_INVALIDARG};
    const auto surface = OwnMultiPatch(multipatch);
    const bool hasM = settings.withM && surface->Awareness() & kVertexM;
    const uint32_t flags = kGeneralForm | (hasM ? 0 : uint32_t{ShapeExportWithoutMs});

    Begun(writer.StartObject(name));
    writer.WriteBoolean("hasZ", true);
    if (hasM) writer.WriteBoolean("hasM", true);
    // A known texture address brings the materials in even when withMaterials is off.
    if (settings.withMaterials || !settings.textureAddress.empty()) {
        const MaterialBlock& materials = surface->Columns().materials;
        const std::vector<std::string> names = NamesOf(materials);
        writer.StartArray("materials");
        for (int32_t i = 0; i < materials.Count(); ++i) WriteMaterial(writer, materials, i, names, settings);
        writer.EndArray();
        // The names in the shape must be the very ones written above, numbers included, or a
        // reader could not match them.
        writer.WriteString("binaryPatches", ToBase64(surface->Export(flags, WithNamesAlone(names))));
    } else {
        writer.WriteString("binaryPatches", ToBase64(surface->Export(flags | kWithoutMaterials, {}), "\r\n"));
    }
    if (surface->Reference() && !skipsReference) {
        WriteReference(writer, "spatialReference", *surface->Reference(), settings.withPrecision);
    }
    writer.EndObject();
}

// Reading

static uint8_t ByteFrom(double value, double most = 255) {
    // NaN fails the comparison and gives 0, as negative values do. Others are capped before the
    // cast, which would be undefined beyond a byte: 300 becomes 255, and 2.7 is cut to 2.
    return value > 0 ? static_cast<uint8_t>(std::min(value, most)) : 0;
}

// Every material has a colour.
static void ReadColor(const JsonObject& material, std::string_view name, Kind kind, MaterialWriter& writer) {
    const auto color = Member<JsonArray>(material, name);
    if (!color) {
        // Grey stands in for a missing colour. A missing edge colour gets no record.
        if (kind == Kind::Color) writer.Put(kind, uint8_t{128}, uint8_t{128}, uint8_t{128});
        return;
    }
    if (color->size() < 4) throw FailedCall{E_INVALIDARG};
    const auto part = [&](size_t i) {
        const double* const value = std::get_if<double>(&(*color)[i].content);
        if (!value) throw FailedCall{E_INVALIDARG};
        // Colours are rounded, so 127.6 gives 128, whereas the plain numbers in ReadMaterial are
        // cut to 127.
        return ByteFrom(std::nearbyint(*value));
    };
    writer.Put(kind, part(0), part(1), part(2));
}

static void ReadMaterial(const JsonObject& material, int32_t index, const std::map<std::string, int32_t>& indexes,
                         const JsonSettings& settings, MaterialWriter& writer) {
    for (const auto& [name, kind, form] : kMembers) {
        if (form == Form::Color) {
            ReadColor(material, name, kind, writer);
        } else if (form == Form::Flag) {
            if (Member<bool>(material, name).value_or(false)) writer.Put(kind);
        } else if (const auto number = Member<double>(material, name)) {
            // Transparency ends at 100 and the others at 255.
            writer.Put(kind, ByteFrom(*number, kind == Kind::Transparency ? 100 : 255));
        }
    }
    if (!settings.withTextures) return;
    const auto sharedName = Member<std::string>(material, "sharedTexture");
    // A sharedTexture that names no known material is passed over, and the material's own texture
    // is read in its place.
    const auto shared = sharedName ? indexes.find(*sharedName) : indexes.end();
    if (shared == indexes.end()) {
        ReadTexture(material, settings, writer);
    } else {
        // A material cannot borrow its texture from itself.
        if (shared->second == index) throw FailedCall{E_INVALIDARG};
        writer.Put(Kind::SharedTexture, shared->second);
    }
}

// `named` has the names alone.
static MaterialBlock ReadMaterials(const JsonArray& materials, const MaterialBlock& named,
                                   const JsonSettings& settings) {
    if (static_cast<size_t>(named.Count()) != materials.size()) throw FailedCall{E_INVALIDARG};
    std::map<std::string, const JsonObject*> byName;  // of equal names the first counts
    for (const JsonValue& value : materials) {
        const auto* const object = std::get_if<JsonObject>(&value.content);
        auto name = object ? Member<std::string>(*object, "name") : std::nullopt;
        if (!name) throw FailedCall{E_INVALIDARG};
        byName.emplace(std::move(*name), object);
    }
    // All indexes must be known before the first material is read, since it may share the texture
    // of a later one. The order is that of the shape: for names a, b and an array of b, a, the
    // object of a comes first.
    std::map<std::string, int32_t> indexes;
    std::vector<const JsonObject*> inOrder;
    for (int32_t i = 0; i < named.Count(); ++i) {
        const auto name = NameOf(named, i);
        const auto found = name ? byName.find(*name) : byName.end();
        if (found == byName.end()) throw FailedCall{E_INVALIDARG};
        inOrder.push_back(found->second);
        indexes.emplace(*name, i);
    }
    MaterialWriter writer;
    for (int32_t i = 0; i < named.Count(); ++i) {
        writer.Begin();
        ReadMaterial(*inOrder[static_cast<size_t>(i)], i, indexes, settings, writer);
    }
    return writer.Take(kJpeg);
}

ComPtr<IGeometry> NewMultiPatch(std::string_view patches, const JsonArray& materials, bool hasM,
                                ISpatialReference* reference, const JsonSettings& settings) {
    const auto surface = Create<MultiPatch>();
    // Without patches the result is an empty multipatch, and the other arguments are not used.
    if (patches.empty()) return ComPtr<IGeometry>(surface->This());
    const std::vector<uint8_t> bytes = FromBase64(patches);
    Check(surface->ReadShapeEx(ShapeImportDefaults, static_cast<int64_t>(bytes.size()), bytes.data(), nullptr));
    Check(surface->PutMAware(ToVariantBool(hasM)));
    Check(surface->PutSpatialReference(reference));
    // At this point the surface still has the names from the shape, which the lookup needs. An
    // empty array leaves them as they are.
    if (!materials.empty()) surface->PutMaterials(ReadMaterials(materials, surface->Columns().materials, settings));
    return ComPtr<IGeometry>(surface->This());
}

}  // namespace ZEPH
