#include "spatialref/datum/CompositeGeoTransformation.h"

#include "platform/foundation/Persistence.h"
#include "platform/xml/XmlData.h"
#include "platform/xml/XmlNames.h"
#include "runtime/ClassTable.h"
#include "runtime/Creation.h"
#include "spatialref/components/Arguments.h"
#include "spatialref/datum/TransformationItem.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/Library.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

const ClassRow kCompositeGeoTransformationClass = RowOf<CompositeGeoTransformation>();

CompositeGeoTransformation::CompositeGeoTransformation() = default;
CompositeGeoTransformation::~CompositeGeoTransformation() = default;

CompositeGeoTransformation::Step::Step(TransformDirection given, ComPtr<IGeoTransformation> single)
    : direction(DirectionOf(IsForward(given))),
      transformation(std::move(single)),
      shift(Query<IDatumShift>(transformation).Get()) {
    if (!IsSingle(transformation.Get())) throw FailedCall{E_INVALIDARG};
}

// IDatumShift

DatumEnds CompositeGeoTransformation::Ends() const {
    if (steps_.empty()) return {};
    const DatumEnds ends{steps_.front().Ends().from, steps_.back().Ends().to};
    return ends.from && ends.to ? ends : DatumEnds{};
}

CompositeGeoTransformation::Steps CompositeGeoTransformation::CopyOf(const Steps& steps) {
    Steps copies;
    for (const Step& step : steps) copies.emplace_back(step.direction, step.shift->Twin());
    return copies;
}

ComPtr<IGeoTransformation> CompositeGeoTransformation::Twin() const {
    auto twin = Create<CompositeGeoTransformation>();
    twin->steps_ = CopyOf(steps_);
    twin->name_ = name_;
    return twin;
}

HRESULT CompositeGeoTransformation::Shift(TransformDirection direction, std::span<WKSPoint> points,
                                          std::span<double> heights, bool sparesPoles) {
    const bool forward = IsForward(direction);
    const auto run = [&](std::span<WKSPoint> positions, std::span<double> theirHeights) {
        for (size_t i = 0; i < steps_.size(); ++i) {
            const Step& step = steps_[forward ? i : steps_.size() - 1 - i];
            const TransformDirection way = forward ? step.direction : Opposite(step.direction);
            Check(step.shift->Shift(way, positions, theirHeights, sparesPoles));
        }
    };
    return AtBoundary([&] {
        run({}, {});  // a step that lacks its data file fails before any point has moved
        run(points, heights);
        return S_OK;
    });
}

// ICompositeGeoTransformation

HRESULT CompositeGeoTransformation::PutName(const char16_t* name) {
    return AtBoundary([&] {
        name_ = name ? name : u"";
        return S_OK;
    });
}

void CompositeGeoTransformation::Append(Steps& steps, TransformDirection direction,
                                        IGeoTransformation* transformation) {
    const auto chain = Query<ICompositeGeoTransformation>(transformation);
    if (!chain) {
        steps.emplace_back(direction, transformation);
        return;
    }
    int32_t count = 0;
    Check(chain->GetCount(&count));
    const bool forward = IsForward(direction);
    for (int32_t i = 0; i < count; ++i) {
        const int32_t next = forward ? i : count - 1 - i;
        ComPtr<IGeoTransformation> step;
        TransformDirection own{};
        Check(chain->GetTransformation(next, step.Receive()));
        Check(chain->GetDirection(next, &own));
        steps.emplace_back(forward ? own : Opposite(own), std::move(step));
    }
}

HRESULT CompositeGeoTransformation::Add(TransformDirection direction, IGeoTransformation* transformation) {
    if (!transformation) return E_POINTER;
    if (Own<CompositeGeoTransformation>(transformation) == this) return E_FAIL;
    return AtBoundary([&] {
        Steps more;
        Append(more, direction, transformation);
        steps_.insert(steps_.end(), more.begin(), more.end());
        return S_OK;
    });
}

HRESULT CompositeGeoTransformation::GetTransformation(int32_t index, IGeoTransformation** transformation) {
    if (!transformation) return E_POINTER;
    *transformation = nullptr;
    if (!HasStep(index)) return Report<ICompositeGeoTransformation>(kBadIndexArgument);
    *transformation = ComPtr(steps_[static_cast<size_t>(index)].transformation).Detach();
    return S_OK;
}

HRESULT CompositeGeoTransformation::GetDirection(int32_t index, TransformDirection* direction) {
    if (!direction) return E_POINTER;
    if (!HasStep(index)) return Report<ICompositeGeoTransformation>(kBadIndexArgument);
    *direction = steps_[static_cast<size_t>(index)].direction;
    return S_OK;
}

HRESULT CompositeGeoTransformation::ClearSteps() {
    steps_.clear();
    return S_OK;
}

// What the chain leads from and to

HRESULT CompositeGeoTransformation::GetLibrarySpatialReferences(IGeographicCoordinateSystem** from,
                                                                IGeographicCoordinateSystem** to) {
    if (!from || !to) return E_POINTER;
    *from = *to = nullptr;
    if (steps_.empty()) return S_OK;
    return AtBoundary([&] {
        const auto systemsOf = [](const Step& step) {
            ComPtr<IGeographicCoordinateSystem> first, second;
            const auto own = Query<IGeoTransformationImpl>(step.transformation);
            Check(own->GetLibrarySpatialReferences(first.Receive(), second.Receive()));
            return IsForward(step.direction) ? std::pair(first, second) : std::pair(second, first);
        };
        auto start = systemsOf(steps_.front()).first, end = systemsOf(steps_.back()).second;
        *from = start.Detach();
        *to = end.Detach();
        return S_OK;
    });
}

HRESULT CompositeGeoTransformation::GetSpatialReferences(ISpatialReference** from, ISpatialReference** to) {
    if (!from || !to) return E_POINTER;
    ComPtr<IGeographicCoordinateSystem> start, end;
    const HRESULT result = GetLibrarySpatialReferences(start.Receive(), end.Receive());
    *from = start.Detach();
    *to = end.Detach();
    return result;
}

HRESULT CompositeGeoTransformation::GetPrimeMeridianShift(double* degrees) {
    const DatumEnds ends = Ends();
    return Give(degrees, ends.from ? ends.PrimeMeridianShift() : 0);
}

HRESULT CompositeGeoTransformation::LoadConstants() {
    return AtBoundary([&] {
        for (const Step& step : steps_) Check(Query<IDatumTransformationInfo>(step.transformation)->LoadConstants());
        return S_OK;
    });
}

// A bit for each step that must run in reverse when the first one runs as given; the first step has the lowest. A step
// that joins either way keeps its direction.
std::optional<uint64_t> CompositeGeoTransformation::ReversalsThatJoin(TransformDirection first) const {
    uint64_t reversals = 0;
    GeogCSHandle reached;
    for (size_t i = 0; i < steps_.size(); ++i) {
        const DatumEnds ends = steps_[i].shift->Ends();
        const auto joins = [&](TransformDirection way) { return Equal(*ends.Going(way).from, *reached); };
        TransformDirection direction = steps_[i].direction;
        if (ends.from) {
            if (!reached) direction = first;
            else if (joins(Opposite(direction)) && !joins(direction)) direction = Opposite(direction);
            else if (!joins(direction)) return std::nullopt;
            reached = ends.Going(direction).to;
        }
        reversals |= uint64_t{!IsForward(direction)} << i;
    }
    return reversals;
}

// The direction of the first step decides on all others. Where both of its directions will do, the reversals are taken
// as numbers: those win to which one comes sooner by counting up from the present ones.
HRESULT CompositeGeoTransformation::AlignStepDirections(VARIANT_BOOL* aligned) {
    if (aligned) *aligned = VARIANT_FALSE;
    if (steps_.size() > 63) return E_FAIL;
    return AtBoundary([&] {
        uint64_t present = 0;
        for (size_t i = 0; i < steps_.size(); ++i) present |= uint64_t{!IsForward(steps_[i].direction)} << i;
        const uint64_t allSteps = (uint64_t{1} << steps_.size()) - 1;
        const auto distance = [&](uint64_t reversals) { return (reversals - present) & allSteps; };

        auto best = ReversalsThatJoin(TransformDirection::Forward);
        const auto other = ReversalsThatJoin(TransformDirection::Reverse);
        if (other && (!best || distance(*other) < distance(*best))) best = other;
        for (size_t i = 0; best && i < steps_.size(); ++i) steps_[i].direction = DirectionOf(!(*best >> i & 1));
        return AnswerOptional(aligned, best.has_value());
    });
}

// IClone

HRESULT CompositeGeoTransformation::Clone(IClone** copy) {
    return GiveObject(copy, [&] { return Query<IClone>(Twin()); });
}

// The chain keeps its name.
HRESULT CompositeGeoTransformation::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto chain = Query<ICompositeGeoTransformation>(source);
    if (!chain) return E_INVALIDARG;
    return AtBoundary([&] {
        Steps theirs;
        Append(theirs, TransformDirection::Forward, chain.Get());
        steps_ = CopyOf(theirs);
        return S_OK;
    });
}

HRESULT CompositeGeoTransformation::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    if (equal) *equal = VARIANT_FALSE;
    return AtBoundary([&] {
        const auto chain = Query<ICompositeGeoTransformation>(other);
        Steps theirs;
        if (chain) Append(theirs, TransformDirection::Forward, chain.Get());
        const auto same = [](const Step& a, const Step& b) {
            return a.direction == b.direction && AreEqual(a.transformation.Get(), b.transformation.Get());
        };
        return AnswerOptional(equal, !steps_.empty() && std::ranges::equal(steps_, theirs, same));
    });
}

HRESULT CompositeGeoTransformation::IsIdentical(IClone* other, VARIANT_BOOL* identical) {
    return AnswerOptional(identical, Query<IUnknown>(other) == Query<IUnknown>(static_cast<IClone*>(this)));
}

// Streams: version, name with its length in bytes, number of steps; for each its direction, class and own record

static constexpr int16_t kNewestRecord = 1;

HRESULT CompositeGeoTransformation::Load(IStream* stream) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        if (Read<uint16_t>(*stream) > kNewestRecord) return Report<IPersistStream>(kStreamTooNew);
        const size_t nameBytes = Read<uint16_t>(*stream);
        std::u16string name(nameBytes / sizeof(char16_t) + 1, u'\0');  // with room for an odd byte, which is dropped
        ReadBytes(*stream, name.data(), nameBytes);
        name.pop_back();
        const auto count = Read<int16_t>(*stream);
        Steps steps;
        for (int i = 0; i < count; ++i) {
            const auto direction = DirectionOf(Read<uint16_t>(*stream) == 0);
            const auto transformation = CreateObject<IGeoTransformation>(Read<GUID>(*stream));
            if (!IsSingle(transformation.Get())) return E_FAIL;
            Check(Query<IPersistStream>(transformation)->Load(stream));
            steps.emplace_back(direction, transformation);
        }
        name_ = std::move(name);
        steps_ = std::move(steps);
        return S_OK;
    });
}

// A step that the document cannot hold would leave a gap in it, so nothing is written then.
HRESULT CompositeGeoTransformation::Save(IStream* stream, int32_t clearDirty) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        const int32_t document = DocumentVersion(*stream);
        const size_t nameBytes = name_.size() * sizeof(char16_t);
        if (nameBytes > UINT16_MAX || steps_.size() > INT16_MAX) return E_FAIL;
        for (const Step& step : steps_) {
            if (!step.shift->Definition() || document < step.shift->FirstDocument()) return E_FAIL;
        }
        Write(*stream, kNewestRecord);
        Write(*stream, static_cast<uint16_t>(nameBytes));
        WriteBytes(*stream, name_.data(), nameBytes);
        Write(*stream, static_cast<int16_t>(steps_.size()));
        for (const Step& step : steps_) {
            const auto persistent = Query<IPersistStream>(step.transformation);
            GUID classId;
            Check(persistent->GetClassID(&classId));
            Write(*stream, static_cast<uint16_t>(step.direction));
            Write(*stream, classId);
            Check(persistent->Save(stream, clearDirty));
        }
        return S_OK;
    });
}

HRESULT CompositeGeoTransformation::GetSizeMax(uint64_t* size) {
    if (!size) return E_POINTER;
    *size = 6 + name_.size() * sizeof(char16_t);
    for (const Step& step : steps_) {
        uint64_t own = 0;
        Query<IPersistStream>(step.transformation)->GetSizeMax(&own);
        *size += 18 + own;
    }
    return S_OK;
}

// XML: older documents have a name, a count and pairs of elements; newer ones a list of items

HRESULT CompositeGeoTransformation::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        const XmlVersion version = DocumentVersion(*data);
        Check(data->PutTypeName(kClass.name));
        Check(data->PutTypeNamespace(NamespaceOfVersion(version)));
        if (version < kXmlVersionNewest) {
            Check(data->AddString(u"Name", name_.c_str()));
            Check(data->AddInteger(u"Count", static_cast<int32_t>(steps_.size())));
            for (const Step& step : steps_) {
                Check(data->AddInteger(u"Direction", static_cast<int32_t>(step.direction)));
                Check(data->AddObject(u"XForm", step.transformation.Get()));
            }
            return S_OK;
        }
        const auto items = NewObject<IArrayOfTransformationItem>(CLSID_ArrayOfTransformationItem);
        if (!items) return E_OUTOFMEMORY;
        for (const Step& step : steps_) {
            const auto transformation = Query<ISpatialReferenceInfo>(step.transformation);
            Check(items->Add(Create<TransformationItem>(step.direction, transformation).Get()));
        }
        return data->AddObject(u"XForms", items.Get());
    });
}

// A chain that lacks a step would put points where they are not, so nothing is passed over.
static ComPtr<IGeoTransformation> StepRead(IUnknown* object) {
    auto step = Query<IGeoTransformation>(object);
    if (!step) throw FailedCall{E_FAIL};
    return step;
}

CompositeGeoTransformation::Steps CompositeGeoTransformation::ReadItems(IXMLSerializeData& data, int32_t index) {
    Steps steps;
    for (const auto& [direction, transformation] : ReadTransformationItems(data, index)) {
        Append(steps, direction, StepRead(transformation.Get()).Get());
    }
    return steps;
}

// They follow the count, and are found by their index.
CompositeGeoTransformation::Steps CompositeGeoTransformation::ReadPairs(IXMLSerializeData& data) {
    int32_t index = 0, count = 0;
    if (data.Find(u"Count", &index) == S_OK) Check(data.GetInteger(index, &count));
    Steps steps;
    for (int32_t i = 0; i < count; ++i) {
        int32_t direction = 0;
        ComPtr<IUnknown> object;
        Check(data.GetInteger(++index, &direction));
        Check(data.GetObject(++index, kXmlNamespace, u"GeoTransformation", object.Receive()));
        Append(steps, DirectionOf(direction == 0), StepRead(OfMethodClass(std::move(object)).Get()).Get());
    }
    return steps;
}

HRESULT CompositeGeoTransformation::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        int32_t index = 0;
        if (data->Find(u"XForms", &index) == S_OK) {
            steps_ = ReadItems(*data, index);
        } else if (auto name = FindString(*data, u"Name")) {
            steps_ = ReadPairs(*data);
            name_ = *std::move(name);
        }
        return S_OK;
    });
}

HRESULT CompositeGeoTransformation::GetMinimumNamespace(BSTR* xmlNamespace) {
    return GiveText(xmlNamespace, [] { return std::u16string_view(kXmlNamespace93); });
}

}  // namespace ZEPH
