// The patches stand as a shape buffer in Base64, in which each material has no more than its name. What a material is
// made of stands beside them in plain JSON. Textures are not served yet.

#include "serialize/json/MultiPatchJson.h"

#include <algorithm>
#include <set>

#include "geometry/multipatch/Materials.h"
#include "geometry/multipatch/MultiPatch.h"
#include "platform/base/Base64.h"
#include "platform/json/JsonWriter.h"
#include "serialize/json/ReferenceJson.h"

namespace ZEPH {

using Kind = MaterialRecordKind;

static constexpr uint32_t kWholeBuffer = 0x20001002;  // in the general form, with materials as they are

static ComPtr<MultiPatch> OwnMultiPatch(IGeometry& geometry) {
    if (MultiPatch* const own = Own<MultiPatch>(&geometry)) return ComPtr<MultiPatch>(own);
    auto copy = Create<MultiPatch>();
    Check(copy->Assign(RequiredInterface<IClone>(&geometry).Get()));
    return copy;
}

static std::optional<std::string> GivenName(const MaterialBlock& materials, int32_t material) {
    const std::vector<MaterialRecord> records = RecordsOf(materials, material);
    return !records.empty() && records[0].kind == Kind::Name ? std::optional(NameIn(records[0])) : std::nullopt;
}

// Materials without a name get numbers that no other one has for a name.
static std::vector<std::string> NamesOf(const MaterialBlock& materials) {
    std::set<std::string> given;
    for (int32_t i = 0; i < materials.Count(); ++i) given.insert(GivenName(materials, i).value_or(""));
    std::vector<std::string> names;
    for (int32_t i = 0, next = 0; i < materials.Count(); ++i) {
        std::optional<std::string> name = GivenName(materials, i);
        while (!name) {
            std::string number = std::to_string(next++);
            if (!given.contains(number)) name = std::move(number);
        }
        names.push_back(std::move(*name));
    }
    return names;
}

// Materials that grow record by record. The region of records begins with its own length.
class MaterialBuilder {
public:
    MaterialBuilder() { materials_.records.resize(sizeof(int32_t)); }

    void Begin() { materials_.offsets.push_back(Size()); }
    template <class... Bytes>
    void Put(Kind kind, Bytes... bytes) {
        const uint8_t record[] = {static_cast<uint8_t>(kind), static_cast<uint8_t>(bytes)...};
        materials_.records.insert(materials_.records.end(), std::begin(record), std::end(record));
    }
    void PutNumber(int32_t number) {
        const auto* const bytes = reinterpret_cast<const uint8_t*>(&number);
        materials_.records.insert(materials_.records.end(), bytes, bytes + sizeof number);
    }
    void PutName(const std::string& name) {
        Put(Kind::Name);
        PutNumber(static_cast<int32_t>(name.size()) + 1);
        materials_.records.insert(materials_.records.end(), name.begin(), name.end());
        materials_.records.push_back(0);
    }
    // As shape buffers have them.
    std::vector<uint8_t> Take(uint32_t format) {
        const auto count = static_cast<int32_t>(materials_.offsets.size());
        const int32_t size = Size();
        std::memcpy(materials_.records.data(), &size, sizeof size);
        MaterialBuilder block;
        block.materials_.records.clear();
        block.PutNumber(count);
        if (count == 0) return std::move(block.materials_.records);
        block.PutNumber(static_cast<int32_t>(format));
        for (const int32_t offset : materials_.offsets) block.PutNumber(offset);
        block.PutNumber(size);
        auto& bytes = block.materials_.records;
        bytes.insert(bytes.end(), materials_.records.begin(), materials_.records.end());
        return std::move(bytes);
    }

private:
    int32_t Size() const { return static_cast<int32_t>(materials_.records.size()); }

    MaterialBlock materials_;
};

static std::vector<uint8_t> BufferWith(MultiPatch& surface, const std::vector<uint8_t>& materials) {
    const auto length = static_cast<int64_t>(materials.size());
    int64_t size = 0;
    Check(surface.WriteShapeWithMaterials(kWholeBuffer, 0, nullptr, &size, length, materials.data()));
    std::vector<uint8_t> buffer(static_cast<size_t>(size));
    Check(surface.WriteShapeWithMaterials(kWholeBuffer, size, buffer.data(), &size, length, materials.data()));
    return buffer;
}

// The members of a material in the order of its records
enum class Form : uint8_t { Color, Number, Flag };
static constexpr struct {
    std::string_view name;
    Kind kind;
    Form form;
} kMembers[] = {
    {"color", Kind::Color, Form::Color},          {"transparency", Kind::Transparency, Form::Number},
    {"shininess", Kind::Shininess, Form::Number}, {"cull", Kind::Cull, Form::Flag},
    {"edgeColor", Kind::EdgeColor, Form::Color},  {"edgeWidth", Kind::EdgeWidth, Form::Number},
};

static void WriteMaterial(JsonWriter& writer, const MaterialBlock& materials, int32_t material,
                          const std::vector<std::string>& names) {
    const auto find = [&](Kind kind) { return FindRecord(materials, material, kind); };
    if (find(Kind::Texture)) throw FailedCall{E_NOTIMPL};
    Begun(writer.StartObject());
    writer.WriteString("name", names[static_cast<size_t>(material)]);
    for (const auto& [name, kind, form] : kMembers) {
        const auto record = find(kind);
        if (!record) continue;
        if (form == Form::Flag) {
            writer.WriteBoolean(name, true);
        } else if (form == Form::Number) {
            writer.WriteDouble(name, record->Byte(1));
        } else {
            writer.StartArray(name);
            for (size_t i = 1; i <= 3; ++i) writer.WriteIntegerValue(record->Byte(i));
            writer.WriteIntegerValue(255);
            writer.EndArray();
        }
    }
    if (const auto shared = find(Kind::SharedTexture)) {
        writer.WriteString("sharedTexture", names[static_cast<size_t>(shared->Number<int32_t>(1))]);
    }
    writer.EndObject();
}

void WriteMultiPatch(JsonWriter& writer, std::string_view name, IGeometry& multipatch, bool skipsReference) {
    const auto surface = OwnMultiPatch(multipatch);
    const MaterialBlock& materials = surface->Columns().materials;
    const std::vector<std::string> names = NamesOf(materials);
    Begun(writer.StartObject(name));
    writer.WriteBoolean("hasZ", true);
    if (surface->Awareness() & kVertexM) writer.WriteBoolean("hasM", true);
    writer.StartArray("materials");
    for (int32_t i = 0; i < materials.Count(); ++i) WriteMaterial(writer, materials, i, names);
    writer.EndArray();
    MaterialBuilder named;
    for (const std::string& material : names) {
        named.Begin();
        named.PutName(material);
    }
    writer.WriteString("binaryPatches", ToBase64(BufferWith(*surface, named.Take(kPixels))));
    if (surface->Reference() && !skipsReference) {
        WriteReference(writer, "spatialReference", *surface->Reference(), false);
    }
    writer.EndObject();
}

// Reading

template <class T>
static std::optional<T> Member(const JsonObject& object, std::string_view name) {
    T value{};
    bool isThere = false;
    if (!object.TryGet(name, value, isThere)) throw FailedCall{E_INVALIDARG};
    return isThere ? std::optional(std::move(value)) : std::nullopt;
}

static uint8_t ByteFrom(double value, double most = 255) {
    return value > 0 ? static_cast<uint8_t>(std::min(value, most)) : 0;
}

static void ReadColor(const JsonObject& material, std::string_view name, Kind kind, MaterialBuilder& builder) {
    const auto color = Member<JsonArray>(material, name);
    if (!color) {
        if (kind == Kind::Color) builder.Put(kind, 128, 128, 128);  // every material has one
        return;
    }
    uint8_t parts[3];
    if (color->size() < 4) throw FailedCall{E_INVALIDARG};
    for (size_t i = 0; i < 3; ++i) {
        const double* const part = std::get_if<double>(&(*color)[i].content);
        if (!part) throw FailedCall{E_INVALIDARG};
        parts[i] = ByteFrom(*part);
    }
    builder.Put(kind, parts[0], parts[1], parts[2]);
}

ComPtr<IGeometry> NewMultiPatch(std::string_view patches, const JsonArray& materials, bool hasM,
                                ISpatialReference* reference) {
    const auto surface = Create<MultiPatch>();
    if (patches.empty()) return ComPtr<IGeometry>(surface->This());
    const std::vector<uint8_t> bytes = FromBase64(patches);
    Check(surface->ReadShapeEx(ShapeImportDefaults, static_cast<int64_t>(bytes.size()), bytes.data(), nullptr));
    if (!materials.empty()) {
        const MaterialBlock& named = surface->Columns().materials;
        if (static_cast<size_t>(named.Count()) != materials.size()) throw FailedCall{E_INVALIDARG};
        const std::vector<std::string> names = NamesOf(named);
        MaterialBuilder builder;
        for (const std::string& name : names) {
            const auto found = std::ranges::find_if(materials, [&](const JsonValue& value) {
                const auto* const object = std::get_if<JsonObject>(&value.content);
                return object && Member<std::string>(*object, "name") == name;
            });
            if (found == materials.end()) throw FailedCall{E_INVALIDARG};
            const auto& material = std::get<JsonObject>(found->content);
            if (material.HasMember("texture") || material.HasMember("textureUrl")) throw FailedCall{E_NOTIMPL};
            builder.Begin();
            for (const auto& [member, kind, form] : kMembers) {
                if (form == Form::Color) {
                    ReadColor(material, member, kind, builder);
                } else if (form == Form::Flag) {
                    if (Member<bool>(material, member).value_or(false)) builder.Put(kind);
                } else if (const auto number = Member<double>(material, member)) {
                    builder.Put(kind, ByteFrom(*number, kind == Kind::Transparency ? 100 : 255));
                }
            }
            const auto shared = std::ranges::find(names, Member<std::string>(material, "sharedTexture").value_or(""));
            if (shared != names.end()) {
                builder.Put(Kind::SharedTexture);
                builder.PutNumber(static_cast<int32_t>(shared - names.begin()));
            }
        }
        const std::vector<uint8_t> whole = BufferWith(*surface, builder.Take(kJpeg));
        Check(surface->ReadShapeEx(ShapeImportDefaults, static_cast<int64_t>(whole.size()), whole.data(), nullptr));
    }
    Check(surface->PutMAware(ToVariantBool(hasM)));
    Check(surface->PutSpatialReference(reference));
    return ComPtr<IGeometry>(surface->This());
}

}  // namespace ZEPH
