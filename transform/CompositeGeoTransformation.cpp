/*
 * Runs a list of datum transformations, each with its own direction, as if it were one. The list
 * stays flat: Append breaks up a chain that it is given into its steps, and Load refuses a chain
 * as a step. Going in reverse means walking the list from its end and turning each step's
 * direction, which Shift and Append both do. Add, Assign, Load and Deserialize build a new list
 * beside steps_ and move it in at the end, so a failure halfway leaves the present steps alone.
 */
#include "transform/CompositeGeoTransformation.h"

#include "platform/foundation/Persistence.h"
#include "platform/foundation/XmlData.h"
#include "platform/foundation/XmlNames.h"
#include "runtime/ClassTable.h"
#include "spatialref/Arguments.h"
#include "transform/TransformationItem.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/Library.h"
#include "zeph/XmlArrays.h"

namespace ZEPH {

const ClassRow kCompositeGeoTransformationClass = RowOf<CompositeGeoTransformation>();

// The pointer from Query is gone when this returns, but the reference stays good because the step
// itself holds the object. Steps enter the list after a test for IDatumShift, which is why the
// result is used without a check for null.
IDatumShift& CompositeGeoTransformation::Step::Shift() const { return *Query<IDatumShift>(transformation); }

// IDatumShift

HRESULT CompositeGeoTransformation::Shift(TransformDirection direction, std::span<WKSPoint> points,
                                          std::span<double> heights) {
    const bool forward = direction == TransformDirection::Forward;
    const auto run = [&](std::span<WKSPoint> places, std::span<double> theirHeights) {
        for (size_t i = 0; i < steps_.size(); ++i) {
            // To undo A then B, B has to be undone first. For steps A forward and B reverse, a
            // reverse run therefore does B forward and then A reverse.
            const Step& step = steps_[forward ? i : steps_.size() - 1 - i];
            Check(step.Shift().Shift(forward ? step.direction : Opposite(step.direction), places, theirHeights));
        }
        return S_OK;
    };
    return AtBoundary([&] {
        run({}, {});    // a step that lacks its data file fails before any point has moved
        return run(points, heights);
    });
}

// ICompositeGeoTransformation

HRESULT CompositeGeoTransformation::PutName(const char16_t* name) {
    return AtBoundary([&] {
        // Null counts as an empty name, since a string cannot be built from a null pointer.
        name_ = name ? name : u"";
        return S_OK;
    });
}

// Adds one transformation, or the steps of a whole chain, to the given list. It throws FailedCall
// and may by then have added some steps, so callers pass a list that they can drop and call it
// inside AtBoundary.
void CompositeGeoTransformation::Append(Steps& steps, TransformDirection direction,
                                        IGeoTransformation* transformation) {
    const auto chain = Query<ICompositeGeoTransformation>(transformation);
    if (!chain) {
        if (!Query<IDatumShift>(transformation)) throw FailedCall{E_INVALIDARG};
        steps.push_back({direction, transformation});
        return;
    }
    int32_t count = 0;
    Check(chain->GetCount(&count));
    const bool forward = direction == TransformDirection::Forward;
    for (int32_t i = 0; i < count; ++i) {
        // Appending the chain A forward, B reverse in reverse takes index 1 first and gives B
        // forward, A reverse, which is the order that undoes it.
        const int32_t next = forward ? i : count - 1 - i;
        ComPtr<IGeoTransformation> step;
        TransformDirection own{};
        Check(chain->GetTransformation(next, step.Receive()));
        Check(chain->GetDirection(next, &own));
        // The chain is read through its interface and may be of another class, so its steps are
        // tested as well. A chain inside it is refused rather than unfolded further.
        if (!Query<IDatumShift>(step) || Query<ICompositeGeoTransformation>(step)) throw FailedCall{E_INVALIDARG};
        steps.push_back({forward ? own : Opposite(own), std::move(step)});
    }
}

HRESULT CompositeGeoTransformation::Add(TransformDirection direction, IGeoTransformation* transformation) {
    if (!transformation) return E_POINTER;
    // A chain cannot become a step of itself.
    if (Own<CompositeGeoTransformation>(transformation) == this) return E_FAIL;
    return AtBoundary([&] {
        // Append may throw after it has added some steps, so it works on a copy.
        Steps more = steps_;
        Append(more, direction, transformation);
        steps_ = std::move(more);
        return S_OK;
    });
}

// Hands out the chain's own object and not a clone, so changes that a caller makes to it act on
// this chain. The step's direction has to be asked for separately, with GetDirection.
HRESULT CompositeGeoTransformation::GetTransformation(int32_t index, IGeoTransformation** transformation) {
    if (!transformation) return E_POINTER;
    *transformation = nullptr;
    // The test for a negative index must come first, because the cast to size_t would turn -1 into
    // a huge number.
    if (index < 0 || static_cast<size_t>(index) >= steps_.size()) {
        return Report<ICompositeGeoTransformation>(kBadIndexArgument);
    }
    *transformation = ComPtr(steps_[static_cast<size_t>(index)].transformation).Detach();
    return S_OK;
}

HRESULT CompositeGeoTransformation::GetDirection(int32_t index, TransformDirection* direction) {
    if (!direction) return E_POINTER;
    if (index < 0 || static_cast<size_t>(index) >= steps_.size()) {
        return Report<ICompositeGeoTransformation>(kBadIndexArgument);
    }
    *direction = steps_[static_cast<size_t>(index)].direction;
    return S_OK;
}

HRESULT CompositeGeoTransformation::ClearSteps() {
    steps_.clear();
    return S_OK;
}

// What the chain leads from and to

template <class I>
HRESULT CompositeGeoTransformation::GiveEnds(I** from, I** to) {
    if (!from || !to) return E_POINTER;
    *from = *to = nullptr;
    // A chain without steps leads nowhere: the call succeeds and both ends stay null.
    if (steps_.empty()) return S_OK;
    return AtBoundary([&] {
        const auto endsOf = [](const Step& step) {
            std::array<ComPtr<IGeographicCoordinateSystem>, 2> ends;
            Check(Query<IGeoTransformationImpl>(step.transformation)
                      ->GetLibrarySpatialReferences(ends[0].Receive(), ends[1].Receive()));
            // A step that runs in reverse starts where its transformation ends, so its two ends
            // change places.
            if (step.direction == TransformDirection::Reverse) std::swap(ends[0], ends[1]);
            return ends;
        };
        // Both ends are found before either is handed over, so a failure leaves both results null.
        // Only the outer steps are asked; whether the steps between them join is not looked at
        // here.
        auto start = endsOf(steps_.front())[0], end = endsOf(steps_.back())[1];
        *from = start.Detach();
        *to = end.Detach();
        return S_OK;
    });
}
// The template's body stands in this source file, so the two forms that other files may call have
// to be instantiated here.
template HRESULT CompositeGeoTransformation::GiveEnds(ISpatialReference**, ISpatialReference**);
template HRESULT CompositeGeoTransformation::GiveEnds(IGeographicCoordinateSystem**, IGeographicCoordinateSystem**);

HRESULT CompositeGeoTransformation::GetPrimeMeridianShift(double* degrees) {
    if (!degrees) return E_POINTER;
    *degrees = 0;
    return AtBoundary([&] {
        double sum = 0;
        for (const Step& step : steps_) {
            double shift = 0;
            Check(Query<IGeoTransformationImpl>(step.transformation)->GetPrimeMeridianShift(&shift));
            // A reverse step takes its shift back: 2.5 forward followed by 1 in reverse gives 1.5.
            // The sum is handed over once each step has answered, so after a failure the result is
            // still 0.
            sum += step.direction == TransformDirection::Forward ? shift : -shift;
        }
        *degrees = sum;
        return S_OK;
    });
}

HRESULT CompositeGeoTransformation::LoadConstants() {
    return AtBoundary([&] {
        // Stops at the first step that fails; the steps before it have had their call by then.
        for (const Step& step : steps_) Check(Query<IDatumTransformationInfo>(step.transformation)->LoadConstants());
        return S_OK;
    });
}

// The direction of the first step decides on all others. Of two ways that join, the one comes first to which one gets
// sooner by counting up from the present directions, read as a number with the first step as its lowest digit.
HRESULT CompositeGeoTransformation::AlignStepDirections(VARIANT_BOOL* aligned) {
    if (aligned) *aligned = VARIANT_FALSE;
    // The directions are kept as bits of a 64-bit number, and the mask below shifts by the number
    // of steps. A shift by 64 would be undefined.
    if (steps_.size() > 63) return E_FAIL;
    return AtBoundary([&] {
        using System = std::shared_ptr<const projection::GeogCS>;
        const auto isReverse = [&](size_t i) { return steps_[i].direction == TransformDirection::Reverse; };
        std::optional<uint64_t> best;
        uint64_t fewest = 0, present = 0;
        // Bit i is set when step i runs in reverse, so A reverse, B forward, C reverse reads as 1
        // + 4 = 5.
        for (size_t i = 0; i < steps_.size(); ++i) present |= uint64_t{isReverse(i)} << i;
        const uint64_t all = (uint64_t{1} << steps_.size()) - 1;

        // Tries the chain once with its first step forward and once in reverse. From there each
        // step must start where the one before it ended.
        for (const bool firstIsReverse : {false, true}) {
            uint64_t pattern = 0;
            System end;
            bool joins = true;
            for (size_t i = 0; i < steps_.size() && joins; ++i) {
                const GeogTranHandle step = steps_[i].Definition();
                // A step without a definition has no known ends. It puts no condition on its
                // neighbours, its bit stays 0, and the next step is compared with the end reached
                // before it.
                if (!step) continue;
                const auto startsAt = [&](const System& system) { return Equal(*system, *end); };
                const bool fitsForward = end ? startsAt(step->from) : !firstIsReverse;
                const bool fitsReverse = end ? startsAt(step->to) : firstIsReverse;
                // A step that fits both ways, because its two systems are equal, keeps the
                // direction it has now.
                const bool turned = fitsReverse && (!fitsForward || isReverse(i));
                joins = fitsForward || fitsReverse;
                pattern |= uint64_t{turned} << i;
                end = turned ? step->from : step->to;
            }
            // Unsigned subtraction wraps, and the mask keeps as many bits as there are steps. With
            // two steps, present 1 and patterns 0 and 3, the distances are (0 - 1) & 3 = 3 and (3
            // - 1) & 3 = 2, so pattern 3 wins. A chain that already joins has distance 0 and stays
            // as it is.
            const uint64_t distance = (pattern - present) & all;
            if (joins && (!best || distance < fewest)) {
                best = pattern;
                fewest = distance;
            }
        }
        // When neither way joins, best is empty and the directions are left untouched.
        for (size_t i = 0; best && i < steps_.size(); ++i) {
            steps_[i].direction = *best >> i & 1 ? TransformDirection::Reverse : TransformDirection::Forward;
        }
        return AnswerOptional(aligned, best.has_value());
    });
}

// IClone

CompositeGeoTransformation::Steps CompositeGeoTransformation::CopyOf(const Steps& steps) {
    Steps copies;
    for (const Step& step : steps) {
        ComPtr<IClone> copy;
        // Clones the transformations too, so that a later change to one in the copy does not reach
        // the source.
        Check(Query<IClone>(step.transformation)->Clone(copy.Receive()));
        copies.push_back({step.direction, Query<IGeoTransformation>(copy)});
    }
    return copies;
}

HRESULT CompositeGeoTransformation::Clone(IClone** copy) {
    return GiveObject(copy, [&] {
        auto twin = Create<CompositeGeoTransformation>();
        twin->steps_ = CopyOf(steps_);
        twin->name_ = name_;
        return twin;
    });
}

// The chain keeps its name.
HRESULT CompositeGeoTransformation::Assign(IClone* source) {
    if (!source) return E_POINTER;
    const auto chain = Query<ICompositeGeoTransformation>(source);
    if (!chain) return E_INVALIDARG;
    return AtBoundary([&] {
        Steps theirs;
        // Reads the source through its interface, so a chain of another class will do. The steps
        // are gathered in a list of their own first, which also lets a chain be assigned to
        // itself.
        Append(theirs, TransformDirection::Forward, chain.Get());
        steps_ = CopyOf(theirs);
        return S_OK;
    });
}

HRESULT CompositeGeoTransformation::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    return AtBoundary([&] {
        const auto chain = Query<ICompositeGeoTransformation>(other);
        Steps theirs;
        if (chain) Append(theirs, TransformDirection::Forward, chain.Get());
        const auto same = [](const Step& a, const Step& b) {
            // The answer is taken from the return code, S_OK meaning equal, so no place for a
            // VARIANT_BOOL is passed.
            return a.direction == b.direction &&
                   Query<IClone>(b.transformation)->IsEqual(Query<IClone>(a.transformation).Get(), nullptr) == S_OK;
        };
        // An object that is no chain leaves theirs empty, and without the test for steps an empty
        // chain would equal it. For the same reason two empty chains do not count as equal. Names
        // are not compared.
        return AnswerOptional(equal, !steps_.empty() && std::ranges::equal(steps_, theirs, same));
    });
}

HRESULT CompositeGeoTransformation::IsIdentical(IClone* other, VARIANT_BOOL* identical) {
    // COM promises one fixed pointer per object for IUnknown alone, so both sides are asked for
    // that before they are compared.
    return AnswerOptional(identical, Query<IUnknown>(other) == Query<IUnknown>(static_cast<IClone*>(this)));
}

// Streams: version, name with its length in bytes, number of steps; for each its direction, class and own record

static constexpr int16_t kNewestRecord = 1;

HRESULT CompositeGeoTransformation::Load(IStream* stream) {
    if (!stream) return E_POINTER;
    return AtBoundary([&] {
        // Read as unsigned, a version with its top bit set counts as large and is turned away as
        // too new.
        if (Read<uint16_t>(*stream) > kNewestRecord) return Report<IPersistStream>(kStreamTooNew);
        // The stored length is in bytes: 10 bytes make a name of 5 characters.
        std::u16string name(Read<uint16_t>(*stream) / sizeof(char16_t), u'\0');
        ReadBytes(*stream, name.data(), name.size() * sizeof(char16_t));
        const auto count = Read<int16_t>(*stream);
        Steps steps;
        for (int i = 0; i < count; ++i) {
            // Any number other than 0 means reverse.
            const auto direction = Read<uint16_t>(*stream) ? TransformDirection::Reverse : TransformDirection::Forward;
            const auto transformation = CreateObject<IGeoTransformation>(Read<GUID>(*stream));
            const auto persistent = Query<IPersistStream>(transformation);
            // Tested before the step reads its own record, so that an object of an unsuitable
            // class takes nothing from the stream.
            if (!Query<IDatumShift>(transformation) || Query<ICompositeGeoTransformation>(transformation)) return E_FAIL;
            Check(persistent->Load(stream));
            steps.push_back({direction, transformation});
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
        // The limits come from the widths of the fields: the name's length is written in 16 bits
        // without sign, the number of steps in 16 bits with sign.
        if (nameBytes > UINT16_MAX || steps_.size() > INT16_MAX) return E_FAIL;
        // This loop has to finish before the first Write, since what is in the stream is not taken
        // back.
        for (const Step& step : steps_) {
            if (!step.Definition() || document < step.Shift().FirstDocument()) return E_FAIL;
        }
        Write(*stream, kNewestRecord);
        Write(*stream, static_cast<uint16_t>(nameBytes));
        WriteBytes(*stream, name_.data(), nameBytes);
        Write(*stream, static_cast<int16_t>(steps_.size()));
        for (const Step& step : steps_) {
            const auto persistent = Query<IPersistStream>(step.transformation);
            GUID classId;
            Check(persistent->GetClassID(&classId));
            // Direction, class and record must stay in this order, because Load needs the class to
            // create the object that then reads the record.
            Write(*stream, static_cast<uint16_t>(step.direction));
            Write(*stream, classId);
            Check(persistent->Save(stream, clearDirty));
        }
        return S_OK;
    });
}

// The 6 bytes are version, name length and step count at 2 each; the 18 per step are 2 for the
// direction and 16 for the class. A name of two characters and one step of 100 bytes give 6 + 4 +
// 18 + 100 = 128.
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
        // The older form repeats the same two element names for each step, so a reader has to rely
        // on their order.
        if (version < kXmlVersionNewest) {
            Check(data->AddString(u"Name", name_.c_str()));
            Check(data->AddInteger(u"Count", static_cast<int32_t>(steps_.size())));
            for (const Step& step : steps_) {
                Check(data->AddInteger(u"Direction", static_cast<int32_t>(step.direction)));
                Check(data->AddObject(u"XForm", step.transformation.Get()));
            }
            return S_OK;
        }
        // The newer form carries neither name nor count, just the list.
        const auto items = CreateObject<IArrayOfTransformationItem>(CLSID_ArrayOfTransformationItem);
        if (!items) return E_OUTOFMEMORY;
        for (const Step& step : steps_) {
            const auto item = Create<TransformationItem>(step.direction, Query<ISpatialReferenceInfo>(step.transformation));
            Check(items->Add(item.Get()));
        }
        return data->AddObject(u"XForms", items.Get());
    });
}

HRESULT CompositeGeoTransformation::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        Steps steps;
        // Starts with the present name, because the newer form has none to replace it.
        std::u16string name = name_;
        int32_t index = 0;
        if (data->Find(u"XForms", &index) == S_OK) {
            ComPtr<IUnknown> object;
            Check(data->GetObject(index, kXmlNamespace, u"ArrayOfTransformationItem", object.Receive()));
            const auto items = Query<IArrayOfTransformationItem>(object);
            int32_t count = 0;
            if (!items || Failed(items->Count(&count))) return E_FAIL;
            for (int32_t i = 0; i < count; ++i) {
                ComPtr<ITransformationItem> item;
                ComPtr<ISpatialReferenceInfo> transformation;
                TransformDirection direction{};
                Check(items->Element(i, item.Receive()));
                if (!item) return E_FAIL;
                Check(item->GetDirection(&direction));
                Check(item->GetTransformation(transformation.Receive()));
                const auto step = Query<IGeoTransformation>(transformation);
                if (!step) return E_FAIL;       // a chain that lacks a step moves places
                // Goes through Append, so an item that is itself a chain is unfolded into its
                // steps here too.
                Append(steps, direction, step.Get());
            }
        } else if (const auto ownName = FindString(*data, u"Name")) {
            name = *ownName;
            const int32_t count = FindInteger(*data, u"Count").value_or(0);
            // The pairs share their names and are therefore read by position, counted from the
            // Count element. With Count at 1, the directions are at 2 and 4 and the
            // transformations at 3 and 5.
            data->Find(u"Count", &index);
            for (int32_t i = 0; i < count; ++i) {
                int32_t direction = 0;
                ComPtr<IUnknown> object;
                Check(data->GetInteger(++index, &direction));
                Check(data->GetObject(++index, kXmlNamespace, u"GeoTransformation", object.Receive()));
                const auto step = Query<IGeoTransformation>(OfMethodClass(std::move(object)));
                if (!step) return E_FAIL;
                Append(steps, direction ? TransformDirection::Reverse : TransformDirection::Forward, step.Get());
            }
        } else {
            // With neither a list nor a name there is nothing to read: the chain stays as it was
            // and the call succeeds.
            return S_OK;
        }
        steps_ = std::move(steps);
        name_ = std::move(name);
        return S_OK;
    });
}

HRESULT CompositeGeoTransformation::GetMinimumNamespace(BSTR* xmlNamespace) {
    return GiveText(xmlNamespace, [] { return std::u16string_view(kXmlNamespace93); });
}

}  // namespace ZEPH
