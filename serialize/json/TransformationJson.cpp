/*
 * Writes datum transformations as JSON and builds them from it. Writing picks one of three shapes
 * by the interfaces that the object offers, and each shape ends in WriteStep for its single
 * transformations. Reading gathers the members of an object in whatever order they come and
 * creates the result only when the object has ended, because a name or a reference may follow the
 * steps. ReadAny and ReadList call each other, so lists may nest, while the steps of a chain are
 * read by ReadChain and put together by an editor.
 */
#include "serialize/json/TransformationJson.h"

#include <optional>
#include <string>

#include "platform/base/Text.h"
#include "runtime/Failures.h"
#include "serialize/json/ReferenceJson.h"
#include "spatialref/components/Described.h"
#include "spatialref/datum/CompositeGeoTransformation.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "zeph/JsonConverter.h"
#include "zeph/Library.h"

namespace ZEPH {

namespace {

// Posted when a "wkt" cannot be parsed as a geographic transformation.
constexpr Failure kNoTransformation = GeneralFailure(407);

// A transformation and the way that it is run.
template <class I>
struct Directed {
    ComPtr<I> transformation;
    // A step that says nothing about its direction runs forward, and so does a bare code.
    TransformDirection direction = TransformDirection::Forward;
};

}  // namespace

static ComPtr<IHVCompositeDatumTransformationEditor> NewEditor() {
    void* editor = nullptr;
    Check(CoCreateInstance(CLSID_HVCompositeDatumTransformationEditor, nullptr,
                           IHVCompositeDatumTransformationEditor::Id, &editor));
    // CoCreateInstance has already counted a reference for the caller, so the holder adopts it
    // instead of adding another.
    return ComPtr<IHVCompositeDatumTransformationEditor>::Adopt(
        static_cast<IHVCompositeDatumTransformationEditor*>(editor));
}

// Writing

static projection::CodeChange CodesOf(int code) {
    // A code is looked for among the geographic transformations first, then among the vertical
    // ones. One without a recorded change stands for both, so 1623 can be written as "wkid" 1623
    // and "latestWkid" 1623.
    for (const auto kind : {projection::kGeographicTransformation, projection::kVerticalTransformation}) {
        if (const auto change = projection::FindCodeChange(kind, code)) return *change;
    }
    return {code, code};
}

// `makeText` answers the definition of a transformation that has no code.
template <class MakeText>
static void WriteStep(JsonWriter& writer, std::string_view name, IUnknown* transformation,
                      std::optional<TransformDirection> direction, const MakeText& makeText) {
    const auto info = Query<ISpatialReferenceInfo>(transformation);
    if (!info) throw FailedCall{E_INVALIDARG};
    int32_t code = -1;
    // A transformation that can't tell its code is treated like one without a code and written by
    // its definition.
    if (Failed(info->GetFactoryCode(&code))) code = -1;
    // The definition and the name are fetched before the object is started, so a failure in either
    // leaves no half-written object behind.
    const std::string text = code > 0 ? std::string() : makeText();
    TextHolder ownName;
    Check(info->GetName(ownName.Receive()));

    Begun(writer.StartObject(name));
    if (code > 0) {
        const auto [earlier, latest] = CodesOf(code);
        writer.WriteInteger("wkid", earlier);
        writer.WriteInteger("latestWkid", latest);
    } else {
        writer.WriteString("wkt", text);
    }
    // Only steps get this member. ReadAny refuses it outside a list, so writing it for a single
    // transformation would make text that can't be read back.
    if (direction) writer.WriteBoolean("transformForward", IsForward(*direction));
    writer.WriteString("name", ToUtf8(ownName.View()));
    writer.EndObject();
}

static void WriteSingle(JsonWriter& writer, std::string_view name, IGeoTransformation* transformation,
                        std::optional<TransformDirection> direction) {
    // The definition is made only when there is no code, so a transformation with a code need not
    // offer IDatumShift.
    WriteStep(writer, name, transformation, direction, [&] {
        const auto shift = Query<IDatumShift>(transformation);
        const auto definition = shift ? shift->Definition() : nullptr;
        if (!definition) throw FailedCall{E_INVALIDARG};
        return DefinitionText(*definition, projection::TextForm::Plain);
    });
}

static void WriteList(JsonWriter& writer, std::string_view name, ICompositeGeoTransformation& list) {
    int32_t count = 0;
    Check(list.GetCount(&count));
    Begun(writer.StartObject(name));
    Begun(writer.StartArray("geoTransforms"));
    for (int32_t i = 0; i < count; ++i) {
        Directed<IGeoTransformation> step;
        Check(list.GetTransformation(i, step.transformation.Receive()));
        Check(list.GetDirection(i, &step.direction));
        // Elements of an array have no name, hence the empty one. The direction is written for
        // each step, also when it is forward.
        WriteSingle(writer, {}, step.transformation.Get(), step.direction);
    }
    writer.EndArray();
    writer.EndObject();
}

static std::vector<Directed<IHVDatumTransformation>> StepsOf(IHVCompositeDatumTransformation& chain) {
    uint32_t count = 0;
    Check(chain.GetCount(&count));
    // The vector gets its full size first, so the loop can receive straight into its elements.
    std::vector<Directed<IHVDatumTransformation>> steps(count);
    for (uint32_t i = 0; i < count; ++i) {
        Check(chain.GetTransformation(static_cast<int32_t>(i), steps[i].transformation.Receive()));
        Check(chain.GetDirection(static_cast<int32_t>(i), &steps[i].direction));
    }
    return steps;
}

// The name that somebody has given to the chain. One that has none answers a name made of those of its steps.
static std::u16string GivenName(IHVCompositeDatumTransformation& chain,
                                std::span<const Directed<IHVDatumTransformation>> steps) {
    // A second chain with the same steps and no name shows what name would be made for them. If
    // the chain answers the same, "name" is left out. A given name that happens to equal the made
    // one is left out too, which loses nothing.
    const auto unnamed = NewEditor();
    for (const auto& step : steps) Check(unnamed->AddStep(step.transformation.Get(), step.direction));
    TextHolder name, madeName;
    Check(chain.GetName(name.Receive()));
    Check(unnamed->GetName(madeName.Receive()));
    return name.View() == madeName.View() ? std::u16string() : std::u16string(name.View());
}

static void WriteChain(JsonWriter& writer, std::string_view name, IHVCompositeDatumTransformation& chain,
                       bool withPrecision) {
    const auto steps = StepsOf(chain);
    const std::u16string givenName = GivenName(chain, steps);
    ComPtr<ISpatialReference> from, to;
    ComPtr<IVerticalCoordinateSystem> heightsFrom, heightsTo;
    // The chain's ends are fetched before its object is started, so a failure here writes nothing.
    Check(chain.GetSpatialReferences(from.Receive(), to.Receive()));
    Check(chain.GetVerticalCoordinateSystems(heightsFrom.Receive(), heightsTo.Receive()));

    Begun(writer.StartObject(name));
    if (!givenName.empty()) writer.WriteString("name", ToUtf8(givenName));
    Begun(writer.StartArray("hvTransforms"));
    for (const auto& step : steps) {
        WriteStep(writer, {}, step.transformation.Get(), step.direction, [&] {
            TextHolder text;
            Check(step.transformation->GetText(text.Receive()));
            return ToUtf8(text.View());
        });
    }
    writer.EndArray();
    // One pair at most is written, and the spatial references win over the heights. A pair with
    // only one end is left out.
    if (from && to) {
        WriteReference(writer, "srIn", *from, withPrecision);
        WriteReference(writer, "srOut", *to, withPrecision);
    } else if (heightsFrom && heightsTo) {
        WriteHeights(writer, "vcsIn", *heightsFrom);
        WriteHeights(writer, "vcsOut", *heightsTo);
    }
    writer.EndObject();
}

void WriteTransformation(JsonWriter& writer, std::string_view name, ITransformation& transformation,
                         bool withPrecision) {
    // The order decides for an object that offers several of these interfaces: chain first, then
    // list, then single.
    if (const auto chain = Query<IHVCompositeDatumTransformation>(&transformation)) {
        WriteChain(writer, name, *chain, withPrecision);
    } else if (const auto list = Query<ICompositeGeoTransformation>(&transformation)) {
        WriteList(writer, name, *list);
    } else if (const auto single = Query<IGeoTransformation>(&transformation)) {
        WriteSingle(writer, name, single.Get(), std::nullopt);
    } else {
        throw FailedCall{E_INVALIDARG};
    }
}

// Reading

namespace {

// What single transformations, steps and chains may say.
struct TransformationFields {
    std::string text;
    // Only codes above 0 count, so -1 means that the member was absent.
    int32_t code = -1, latestCode = -1;
    TransformDirection direction = TransformDirection::Forward;
    // Optional, so that an empty name, which is still handed to PutName, differs from an absent
    // one.
    std::optional<std::u16string> name;

    // Takes the value of a member that it knows.
    bool Read(JsonSource& source, std::string_view member) {
        // Names match in any case, and the last of several equal members wins. On false the value
        // has not been consumed, so the caller must read or skip it before going on.
        if (EqualNoCase(member, "wkt")) text = source.ReadString();
        else if (EqualNoCase(member, "latestWkid")) latestCode = source.ReadInteger();
        else if (EqualNoCase(member, "wkid")) code = source.ReadInteger();
        else if (EqualNoCase(member, "transformForward")) direction = DirectionOf(source.ReadBoolean());
        else if (EqualNoCase(member, "name")) name = ToUtf16(source.ReadString());
        else return false;
        return true;
    }
};

// Where a chain that carries heights begins and ends. A pair counts when it is complete.
struct ChainEnds {
    ComPtr<IGeographicCoordinateSystem> from, to;
    ComPtr<IVerticalCoordinateSystem> heightsFrom, heightsTo;

    bool Read(JsonSource& source, std::string_view member) {
        // Only the geographic system of the reference is kept, so a projected reference
        // contributes the one beneath it.
        if (EqualNoCase(member, "srIn")) from = GeographicSystemOf(ReadReference(source).Get());
        else if (EqualNoCase(member, "srOut")) to = GeographicSystemOf(ReadReference(source).Get());
        else if (EqualNoCase(member, "vcsIn")) heightsFrom = ReadHeights(source);
        else if (EqualNoCase(member, "vcsOut")) heightsTo = ReadHeights(source);
        else return false;
        return true;
    }
};

}  // namespace

static ComPtr<IGeoTransformation> CreateSingle(const TransformationFields& fields) {
    // A definition wins over codes, which are then not looked at.
    if (!fields.text.empty()) {
        auto definition = projection::FromText<projection::GeogTran>(fields.text);
        if (!definition) throw FailedCall{PostError(kJsonConverter, IJSONDeserializer::Id, kNoTransformation)};
        return NewGeoTransformation(std::move(definition));
    }
    auto& factory = SpatialReferenceEnvironment::OfThread();
    ComPtr<ITransformation> created;
    const bool hasLatest = fields.latestCode > 0, hasEarlier = fields.code > 0;
    if (hasLatest) {
        const HRESULT result = factory.CreateGeoTransformation(fields.latestCode, created.Receive());
        // An unknown latest code is forgiven when there is an earlier one to try. With
        // "latestWkid" unknown and "wkid" 1623 the result is 1623, while without "wkid" the
        // failure of the latest code is thrown.
        if (Failed(result) && !hasEarlier) throw FailedCall{result};
    }
    if (!created && hasEarlier) Check(factory.CreateGeoTransformation(fields.code, created.Receive()));
    // With neither text nor code nothing was created and the answer is null. ReadTransformation
    // passes that on, while ReadList makes it a syntax error.
    return Query<IGeoTransformation>(created);
}

// Declared ahead because ReadList needs it for its steps, and it needs ReadList in turn.
static Directed<ITransformation> ReadAny(JsonSource& source, bool isStep);

static ComPtr<CompositeGeoTransformation> ReadList(JsonSource& source) {
    auto list = Create<CompositeGeoTransformation>();
    source.ReadArray([&] {
        const auto [step, direction] = ReadAny(source, true);
        const auto shift = Query<IGeoTransformation>(step);
        if (!shift) ThrowSyntaxError(u"a step names no transformation");  // coordinates would end elsewhere without it
        Check(list->Add(direction, shift.Get()));
    });
    return list;
}

static ComPtr<IHVCompositeDatumTransformationEditor> ReadChain(JsonSource& source) {
    auto chain = NewEditor();
    source.ReadArray([&] {
        TransformationFields fields;
        // The whole object is read before the step is made, as its direction may come before or
        // after its code.
        source.ReadObject([&](std::string_view member) {
            if (!fields.Read(source, member)) source.SkipValue();
        });
        // The latest code is preferred here too, but unlike in CreateSingle a failure with it does
        // not fall back to the earlier one.
        const int32_t code = fields.latestCode > 0 ? fields.latestCode : fields.code;
        ComPtr<IHVDatumTransformation> step;
        if (!fields.text.empty()) {
            Check(chain->CreateStepFromText(ToUtf16(fields.text).c_str(), step.Receive()));
        } else if (code > 0) {
            Check(chain->CreateStepFromCode(code, step.Receive()));
        } else {
            ThrowSyntaxError(u"a step has neither \"wkid\" nor \"wkt\"");
        }
        // Steps are added in the order of the array, each with its own direction.
        Check(chain->AddStep(step.Get(), fields.direction));
    });
    return chain;
}

static ComPtr<ITransformation> Finish(IHVCompositeDatumTransformationEditor& chain, const TransformationFields& fields,
                                      const ChainEnds& ends) {
    // Name and ends are given to the editor before CreateTransformation, which makes the finished
    // object from what the editor holds by then.
    if (fields.name) Check(chain.PutName(fields.name->c_str()));
    if (ends.from && ends.to) {
        const auto from = Query<ISpatialReference>(ends.from), to = Query<ISpatialReference>(ends.to);
        Check(chain.SetSpatialReferences(from.Get(), to.Get()));
    }
    // Tested apart from the references, so a chain may be given both pairs.
    if (ends.heightsFrom && ends.heightsTo) {
        Check(chain.SetVerticalCoordinateSystems(ends.heightsFrom.Get(), ends.heightsTo.Get()));
    }
    ComPtr<IHVCompositeDatumTransformation> finished;
    Check(chain.CreateTransformation(finished.Receive()));
    return Query<ITransformation>(finished);
}

// Only steps have a direction, and only what is no step can be a chain.
static Directed<ITransformation> ReadAny(JsonSource& source, bool isStep) {
    TransformationFields fields;
    // A bare number is taken as a "wkid", so 1623 reads like {"wkid":1623}.
    if (source.Peek() == JsonToken::Number) {
        fields.code = source.ReadInteger();
        return {Query<ITransformation>(CreateSingle(fields))};
    }
    ChainEnds ends;
    ComPtr<CompositeGeoTransformation> list;
    ComPtr<IHVCompositeDatumTransformationEditor> chain;
    source.ReadObject([&](std::string_view member) {
        // In a step "hvTransforms" is an error, elsewhere "transformForward" is. They are refused
        // rather than skipped, since ignoring either would silently change the transformation.
        const bool isMisplaced = EqualNoCase(member, isStep ? "hvTransforms" : "transformForward");
        if (isMisplaced) ThrowSyntaxError(u"\"" + ToUtf16(member) + u"\" does not belong here");
        // Each kind of array discards the other, so if both are present the later one counts and
        // no more than one of `list` and `chain` is set.
        if (EqualNoCase(member, "geoTransforms")) {
            list = ReadList(source);
            chain = nullptr;
        } else if (EqualNoCase(member, "hvTransforms")) {
            chain = ReadChain(source);
            list = nullptr;
        } else if (!fields.Read(source, member) && !ends.Read(source, member)) {
            source.SkipValue();
        }
    });
    // Once there is a chain or a list, a code or "wkt" beside it is ignored. The ends matter to a
    // chain alone.
    if (chain) return {Finish(*chain, fields, ends), fields.direction};
    if (!list) return {Query<ITransformation>(CreateSingle(fields)), fields.direction};
    if (fields.name) Check(list->PutName(fields.name->c_str()));
    return {Query<ITransformation>(static_cast<ICompositeGeoTransformation*>(list.Get())), fields.direction};
}

// The direction can be dropped, because at this level it can't have been given and is still
// forward.
ComPtr<ITransformation> ReadTransformation(JsonSource& source) { return ReadAny(source, false).transformation; }

}  // namespace ZEPH
