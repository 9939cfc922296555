/*
 * Keeps a chain of datum steps with the systems at both ends and runs points of x, y and height
 * through it. The editor gathers name, ends and steps in a chain of its own, and
 * CreateTransformation copies that chain into a new transformation. Stream and XML loading fill a
 * local chain first and replace the member only once everything has been read, so a failed load
 * leaves the old state. Helpers report failure by throwing, and the interface methods that call
 * them do so inside AtBoundary and answer with an HRESULT.
 */
#include "spatialref/datum/HVCompositeDatumTransformation.h"

#include "platform/base/Text.h"
#include "platform/xml/XmlData.h"
#include "platform/xml/XmlNames.h"
#include "runtime/ClassTable.h"
#include "spatialref/datum/TransformationItem.h"
#include "runtime/Creation.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

// Only make is taken over from RowOf; fields of the row not named here keep their defaults.
template <class Class>
static constexpr ClassRow kStandsAlone{.make = RowOf<Class>().make, .refusesOuter = true};

const ClassRow kHVCompositeDatumTransformationClass = kStandsAlone<HVCompositeDatumTransformation>;
const ClassRow kHVCompositeDatumTransformationEditorClass = kStandsAlone<HVCompositeDatumTransformationEditor>;

// An own object hands over a copy of its chain at once. Any other implementation is asked through
// its interface: the count, then each step with its direction, then the end systems. The first
// failing call throws, so no half-filled chain is returned.
HeightChain ChainBehind(IHVCompositeDatumTransformation& composite) {
    if (const auto* own = Own<HVCompositeDatumTransformation>(&composite)) return own->Chain();
    HeightChain chain;
    uint32_t count = 0;
    Check(composite.GetCount(&count));
    for (uint32_t i = 0; i < count; ++i) {
        ComPtr<IHVDatumTransformation> step;
        TransformDirection direction{};
        Check(composite.GetTransformation(static_cast<int32_t>(i), step.Receive()));
        Check(composite.GetDirection(static_cast<int32_t>(i), &direction));
        // OwnStep throws E_INVALIDARG for a step of another class, so a foreign composite can be
        // taken over only when its steps are own objects.
        chain.steps.push_back({direction, OwnStep(step.Get())});
    }
    ComPtr<ISpatialReference> from, to;
    Check(composite.GetSpatialReferences(from.Receive(), to.Receive()));
    chain.PutSystems(from.Get(), to.Get());
    return chain;
}

HVCompositeDatumTransformation::HVCompositeDatumTransformation() = default;
// The chain is a member of the base layer, which a constructor here cannot name in its initializer
// list, so it is moved in by assignment.
HVCompositeDatumTransformation::HVCompositeDatumTransformation(HeightChain chain) { chain_ = std::move(chain); }
HVCompositeDatumTransformation::~HVCompositeDatumTransformation() = default;

// IHVCompositeDatumTransformation

HRESULT HVCompositeDatumTransformation::GetInverse(IHVCompositeDatumTransformation** inverse) {
    // The result is set to null before the work that may fail, so a caller never finds a stale
    // pointer next to a failure code.
    if (!inverse) return E_POINTER;
    *inverse = nullptr;
    return AtBoundary([&] {
        *inverse = Create<HVCompositeDatumTransformation>(chain_.Reversed()).Detach();
        return S_OK;
    });
}

HRESULT HVCompositeDatumTransformation::AppliesTo(ISpatialReference* from, ISpatialReference* to,
                                                  VARIANT_BOOL* applies) {
    if (!applies) return E_POINTER;
    *applies = VARIANT_FALSE;
    return AtBoundary([&] { return Answer(applies, chain_.AppliesTo(from, to)); });
}

HRESULT HVCompositeDatumTransformation::LoadConstants() {
    return AtBoundary([&] {
        // Check throws at the first step whose file is not found, so the steps after it are not
        // asked.
        for (const auto& step : chain_.steps) Check(step.transformation->LoadConstants());
        return S_OK;
    });
}
HRESULT HVCompositeDatumTransformation::UnloadConstants() {
    // Unloading does not disable the chain: a step loads its grid again when it next runs.
    for (const auto& step : chain_.steps) step.transformation->UnloadConstants();
    return S_OK;
}

// ITransformation

HRESULT HVCompositeDatumTransformation::TransformCoordinates(TransformDirection direction, int32_t count,
                                                             const double* in, double* out) {
    // A negative count must go first, because the cast to size_t below would turn it into a huge
    // number. A count of zero succeeds even with null arrays.
    if (count < 0) return E_INVALIDARG;
    if (count > 0 && (!in || !out)) return E_POINTER;
    return AtBoundary([&] {
        // Points go through in blocks of 1024, so the working arrays can live on the stack and the
        // heap is not needed here however many points come in. With 2500 points the blocks hold
        // 1024, 1024 and 452.
        constexpr size_t kBlock = 1 << 10;
        std::array<WKSPoint, kBlock> positions;
        std::array<double, kBlock> heights;
        for (size_t done = 0; done < static_cast<size_t>(count);) {
            const size_t block = std::min(kBlock, static_cast<size_t>(count) - done);
            // Each point takes three numbers, so the second block, with done at 1024, begins at
            // number 3072.
            const double* const from = in + 3 * done;
            double* const to = out + 3 * done;
            // The chain wants positions and heights in separate arrays. The whole block is copied
            // out before any of it is written back, so in and out may be the same array.
            for (size_t i = 0; i < block; ++i) {
                positions[i] = {from[3 * i], from[3 * i + 1]};
                heights[i] = from[3 * i + 2];
            }
            // A failure here throws out of the loop. Blocks finished earlier already stand in out,
            // so after a failure the output may be partly transformed.
            chain_.Run(direction, std::span(positions).first(block), std::span(heights).first(block));
            for (size_t i = 0; i < block; ++i) {
                to[3 * i] = positions[i].x;
                to[3 * i + 1] = positions[i].y;
                to[3 * i + 2] = heights[i];
            }
            done += block;
        }
        return S_OK;
    });
}

HRESULT HVCompositeDatumTransformation::TransformCoordinates(TransformDirection direction, SAFEARRAY** in,
                                                             SAFEARRAY** out) {
    // Whole points only: the division drops a remainder, so an array of 7 numbers runs as 2 points
    // and its last number is not transformed.
    return WithArrays<double, double>(in, out, [&](std::span<double> from, std::span<double> to) {
        return TransformCoordinates(direction, static_cast<int32_t>(from.size() / 3), from.data(), to.data());
    });
}

// Stored forms. Each system of heights is stored once, so the geographic systems go without theirs.

static constexpr int16_t kNewestRecord = 2;

// The system may be shared with other holders, so its heights are removed from a clone and not
// from the original. A system that cannot be cloned is returned as it is.
static ComPtr<IUnknown> WithoutHeights(const ComPtr<IGeographicCoordinateSystem>& system) {
    const auto original = Query<IClone>(system);
    if (!original) return Query<IUnknown>(system);
    ComPtr<IClone> copy;
    Check(original->Clone(copy.Receive()));
    // A clone that does not offer ISpatialReference3 is stored just as it was copied.
    if (const auto bare = Query<ISpatialReference3>(copy)) Check(bare->PutVerticalCoordinateSystem(nullptr));
    return Query<IUnknown>(copy);
}

HRESULT HVCompositeDatumTransformation::Save(IStream* stream, int32_t clearDirty) {
    return SaveWhole(stream, [&] {
        // The -1 entries are targets that have no record form. For them the save ends here with
        // S_OK and writes no chain.
        if (SaveVersion(*stream, {-1, -1, -1, -1, -1, -1, -1, kNewestRecord}) < 0) return S_OK;
        // The number of steps is stored in 16 bits. Without this test 65537 steps would be written
        // as a count of 1, followed by more objects than Load would read.
        if (chain_.steps.size() > UINT16_MAX) return E_FAIL;
        Write(*stream, kNewestRecord);
        WriteText(*stream, chain_.IsNamed() ? chain_.Name() : std::u16string());
        // The flag follows the text so that Load can tell a chain without a name from one whose
        // name is empty.
        Write(*stream, static_cast<uint8_t>(chain_.IsNamed()));
        // The order is fixed by Load: both geographic systems, from before to, then both height
        // systems in the same order.
        SaveObject(*stream, WithoutHeights(chain_.from.system).Get(), clearDirty);
        SaveObject(*stream, WithoutHeights(chain_.to.system).Get(), clearDirty);
        SaveObject(*stream, chain_.from.heights.Get(), clearDirty);
        SaveObject(*stream, chain_.to.heights.Get(), clearDirty);
        Write(*stream, static_cast<uint16_t>(chain_.steps.size()));
        for (const auto& [direction, step] : chain_.steps) {
            SaveObject(*stream, Query<IUnknown>(step).Get(), clearDirty);
            // The byte is 0 for forward and 1 for reverse; Load takes 0 as forward and anything
            // else as reverse.
            Write(*stream, static_cast<uint8_t>(!IsForward(direction)));
        }
        return S_OK;
    });
}

HRESULT HVCompositeDatumTransformation::Load(IStream* stream) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        const auto version = Read<uint16_t>(*stream);
        // A higher version may be laid out differently, so it is refused before more is read.
        if (version > kNewestRecord) return Report<IPersistStream>(kStreamTooNew);
        HeightChain read;
        std::u16string name = ReadText(*stream);
        // Records below version 2 go from the name straight to the step count. Their name text is
        // still read, since the stream has to move past it, but it is not kept.
        if (version == kNewestRecord) {
            if (Read<uint8_t>(*stream)) read.PutName(std::move(name));
            const auto from = LoadObject<IGeographicCoordinateSystem>(*stream);
            const auto to = LoadObject<IGeographicCoordinateSystem>(*stream);
            const auto heightsFrom = LoadObject<IVerticalCoordinateSystem>(*stream);
            const auto heightsTo = LoadObject<IVerticalCoordinateSystem>(*stream);
            read.PutSystems(Query<ISpatialReference>(from).Get(), Query<ISpatialReference>(to).Get());
            // The systems were saved without their heights, so the heights come from their own two
            // objects.
            read.PutHeights(heightsFrom.Get(), heightsTo.Get());
        }
        const auto count = Read<uint16_t>(*stream);
        for (int i = 0; i < count; ++i) {
            const auto step = LoadObject<IHVDatumTransformation>(*stream);
            // An object that is not an own step makes OwnStep throw, which ends the whole load.
            read.steps.push_back({DirectionOf(Read<uint8_t>(*stream) == 0), OwnStep(step.Get())});
        }
        // The only change to this object, made after the last read, so any earlier failure leaves
        // the old chain in place.
        chain_ = std::move(read);
        return S_OK;
    });
}

HRESULT HVCompositeDatumTransformation::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        Check(data->PutTypeName(kClass.name));
        Check(data->PutTypeNamespace(NamespaceOfVersion(DocumentVersion(*data))));
        // Left out for an unnamed chain, and Deserialize takes a missing element as no name.
        if (chain_.IsNamed()) Check(data->AddString(u"Name", chain_.Name().c_str()));
        const auto items = NewObject<IArrayOfTransformationItem>(CLSID_ArrayOfTransformationItem);
        if (!items) return E_OUTOFMEMORY;
        for (const auto& [direction, step] : chain_.steps) {
            // Each step is wrapped together with its direction, which the step itself does not
            // know.
            Check(items->Add(Create<TransformationItem>(direction, Query<ISpatialReferenceInfo>(step)).Get()));
        }
        Check(data->AddObject(u"XForms", items.Get()));
        const auto add = [&](const char16_t* name, const ComPtr<IUnknown>& object) {
            // An end that is not set leaves no element, and reading then finds null for it.
            if (object) Check(data->AddObject(name, object.Get()));
        };
        add(u"GCS1", WithoutHeights(chain_.from.system));
        add(u"VCS1", Query<IUnknown>(chain_.from.heights));
        add(u"GCS2", WithoutHeights(chain_.to.system));
        add(u"VCS2", Query<IUnknown>(chain_.to.heights));
        return S_OK;
    });
}

static std::vector<HeightChain::Step> ReadSteps(IXMLSerializeData& data, int32_t index) {
    std::vector<HeightChain::Step> steps;
    // The order of the items is the order of the steps, and one item that is no own step fails the
    // whole list.
    for (const auto& [direction, transformation] : ReadTransformationItems(data, index)) {
        steps.push_back({direction, OwnStep(Query<IHVDatumTransformation>(transformation).Get())});
    }
    return steps;
}

HRESULT HVCompositeDatumTransformation::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        HeightChain read;
        if (auto name = FindString(*data, u"Name")) read.PutName(*std::move(name));
        // Shared by all the lookups below; each Find overwrites it, and it is used only when Find
        // has answered S_OK.
        int32_t index = 0;
        if (data->Find(u"XForms", &index) == S_OK) read.steps = ReadSteps(*data, index);
        const auto find = [&](const char16_t* name, const char16_t* type) {
            ComPtr<IUnknown> object;
            // A missing element is allowed and gives null, but one that is present and cannot be
            // read throws.
            if (data->Find(name, &index) == S_OK) Check(data->GetObject(index, kXmlNamespace, type, object.Receive()));
            return object;
        };
        const auto from = Query<ISpatialReference>(find(u"GCS1", u"SpatialReference"));
        const auto to = Query<ISpatialReference>(find(u"GCS2", u"SpatialReference"));
        const auto heightsFrom = Query<IVerticalCoordinateSystem>(find(u"VCS1", u"VerticalCoordinateSystem"));
        const auto heightsTo = Query<IVerticalCoordinateSystem>(find(u"VCS2", u"VerticalCoordinateSystem"));
        // Systems are taken only as a pair; with just one of them in the document neither is put
        // in.
        if (from && to) read.PutSystems(from.Get(), to.Get());
        read.PutHeights(heightsFrom.Get(), heightsTo.Get());
        // A document with steps but nothing at the from end has its ends worked out from the
        // steps. If only VCS1 is present, that counts as given and nothing is derived.
        if (!read.from.system && !read.from.heights) read.DeriveEnds();
        chain_ = std::move(read);
        return S_OK;
    });
}

HRESULT HVCompositeDatumTransformation::GetMinimumNamespace(BSTR* xmlNamespace) {
    return GiveText(xmlNamespace, std::u16string_view(NamespaceOfVersion(kXmlVersionNewest)));
}
HRESULT HVCompositeDatumTransformation::IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) {
    // Support begins at the same constant that GetMinimumNamespace reports, so the two have to
    // change together.
    return Give(isSupported, ToVariantBool(documentVersion >= kXmlVersionNewest));
}

// The builder

HVCompositeDatumTransformationEditor::HVCompositeDatumTransformationEditor() = default;
HVCompositeDatumTransformationEditor::~HVCompositeDatumTransformationEditor() = default;

template <class Work>
static HRESULT Done(Work&& work) {
    // Lets editor methods pass work that returns nothing: coming to its end means S_OK, and a
    // failure leaves by exception.
    return AtBoundary([&] {
        work();
        return S_OK;
    });
}

HRESULT HVCompositeDatumTransformationEditor::PutName(const char16_t* name) {
    // A null name is taken as empty text, because a string must not be built from a null pointer.
    return Done([&] { chain_.PutName(name ? name : u""); });
}
HRESULT HVCompositeDatumTransformationEditor::SetSpatialReferences(ISpatialReference* from, ISpatialReference* to) {
    return Done([&] { chain_.PutSystems(from, to); });
}
HRESULT HVCompositeDatumTransformationEditor::SetVerticalCoordinateSystems(IVerticalCoordinateSystem* from,
                                                                           IVerticalCoordinateSystem* to) {
    return Done([&] { chain_.PutHeights(from, to); });
}
HRESULT HVCompositeDatumTransformationEditor::AddStep(IHVDatumTransformation* step, TransformDirection direction) {
    // The direction goes through IsForward and back, so the chain holds one of the two values
    // DirectionOf gives, whatever number the caller passed.
    return Done([&] { chain_.steps.push_back({DirectionOf(IsForward(direction)), OwnStep(step)}); });
}
HRESULT HVCompositeDatumTransformationEditor::AddComposite(IHVCompositeDatumTransformation* composite,
                                                           TransformDirection direction) {
    if (!composite) return E_INVALIDARG;
    // The other chain is gathered completely before Append runs, so a composite that cannot be
    // read adds no steps.
    return Done([&] { chain_.Append(ChainBehind(*composite), direction); });
}
HRESULT HVCompositeDatumTransformationEditor::RemoveStep(int32_t index) {
    if (!Has(index)) return E_INVALIDARG;
    // Later steps move down by one: after removing index 1 of three, the former step 2 is found at
    // index 1. The end systems are not touched.
    chain_.steps.erase(chain_.steps.begin() + index);
    return S_OK;
}
HRESULT HVCompositeDatumTransformationEditor::ClearSteps() {
    chain_.Clear();
    return S_OK;
}
HRESULT HVCompositeDatumTransformationEditor::Assign(IHVCompositeDatumTransformation* source) {
    if (!source) return E_INVALIDARG;
    // The new chain is built before the assignment, so a source that fails leaves the editor as it
    // was.
    return Done([&] { chain_ = ChainBehind(*source); });
}

HRESULT HVCompositeDatumTransformationEditor::CreateTransformation(IHVCompositeDatumTransformation** transformation) {
    if (!transformation) return E_POINTER;
    *transformation = nullptr;
    return Done([&] {
        // The work is done on a copy, so the editor can go on being changed without reaching
        // transformations already made. Ends derived here stay out of the editor too, and the next
        // call derives them afresh from the steps then present.
        HeightChain made = chain_;
        if (!made.from.system && !made.from.heights) made.DeriveEnds();
        *transformation = Create<HVCompositeDatumTransformation>(std::move(made)).Detach();
    });
}

// Shared frame of the three CreateStep methods: find yields a definition, and an empty one, as
// from an unknown code or unreadable text, becomes E_INVALIDARG with a null step.
template <class Find>
static HRESULT GiveStep(IHVDatumTransformation** step, Find&& find) {
    if (!step) return E_POINTER;
    *step = nullptr;
    return AtBoundary([&] {
        HVDatumTransformation::Definition definition = find();
        if (!definition) return E_INVALIDARG;
        *step = Create<HVDatumTransformation>(std::move(definition)).Detach();
        return S_OK;
    });
}

HRESULT HVCompositeDatumTransformationEditor::CreateStepFromCode(int32_t code, IHVDatumTransformation** step) {
    return GiveStep(step, [&]() -> HVDatumTransformation::Definition {
        // Geographic transformations are looked up first, so a code known to both kinds gives the
        // geographic one.
        if (auto geographic = projection::ByCode<projection::GeogTran>(code)) return geographic;
        return projection::ByCode<projection::VertTran>(code);
    });
}
HRESULT HVCompositeDatumTransformationEditor::CreateStepFromText(const char16_t* text, IHVDatumTransformation** step) {
    return GiveStep(step, [&]() -> HVDatumTransformation::Definition {
        const std::string narrow = ToUtf8(text ? text : u"");
        // The same order of kinds as for codes; vertical text is tried only when the geographic
        // reading fails.
        if (auto geographic = projection::FromText<projection::GeogTran>(narrow)) return geographic;
        return projection::FromText<projection::VertTran>(narrow);
    });
}
HRESULT HVCompositeDatumTransformationEditor::CreateStepFromTransformation(IGeoTransformation* transformation,
                                                                           IHVDatumTransformation** step) {
    return GiveStep(step, [&]() -> HVDatumTransformation::Definition {
        // The test guards the call through the queried pointer. What is not a single
        // transformation gives an empty definition, and so E_INVALIDARG.
        return IsSingle(transformation) ? Query<IDatumShift>(transformation)->Definition() : nullptr;
    });
}

}  // namespace ZEPH
