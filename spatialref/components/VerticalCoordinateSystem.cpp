/*
 * Holds a system of heights as a shared definition plus labels, and changes it by making a new
 * definition that takes the place of the old. The setters for shift and direction meet in Change,
 * and DefineEx leads into Define. Most changes call Component::Become directly, which keeps the
 * labels or lets the caller set them, whereas the class's own Become clears them. Comparison comes
 * in two strengths: by meaning, which passes over labels, and exactly, which includes them.
 */
#include "spatialref/components/VerticalCoordinateSystem.h"

#include "math/base/Numbers.h"
#include "spatialref/components/Datums.h"
#include "spatialref/components/Parameter.h"
#include "spatialref/components/Units.h"

namespace ZEPH {

const ClassRow kVerticalCoordinateSystemClass = RowOf<VerticalCoordinateSystem>();

VerticalCoordinateSystem::VerticalCoordinateSystem() = default;
VerticalCoordinateSystem::VerticalCoordinateSystem(Definition definition, int32_t code)
    : Component(std::move(definition), code) {}
// The base part is copied first and the labels are then added by hand, so that a copy is also
// exactly equal to its source.
VerticalCoordinateSystem::VerticalCoordinateSystem(const VerticalCoordinateSystem& other) : Component(other) {
    labels_ = other.labels_;
}
VerticalCoordinateSystem::~VerticalCoordinateSystem() = default;

static constexpr Failure kNoSuchParameter{SPATIALREF_E_WRONG_PARAMETER, 240};
static constexpr Failure kNotAVerticalSystem = InvalidArgument(430);
static constexpr Failure kNoDirection = InvalidArgument(431);

VerticalCoordinateSystem::Definition VerticalCoordinateSystem::InUnit(std::shared_ptr<const projection::Unit> unit) {
    const auto datum = projection::MakeVerticalDatum("Unknown");
    // A shift of 0 and a direction of 1 leave heights as they are, so the unit is all that matters
    // in such a system.
    return projection::MakeVertCS("Unknown VCS from Morvane Workstation", datum, 0, 1, std::move(unit));
}

bool VerticalCoordinateSystem::AreSame(IUnknown* a, IUnknown* b) {
    const auto *ownA = Own<VerticalCoordinateSystem>(a), *ownB = Own<VerticalCoordinateSystem>(b);
    // Two systems that hold nothing also meet here, since both pointers are null, and count as the
    // same.
    if (ownA && ownB && ownA->Held() == ownB->Held()) return true;  // the usual case, and the fastest
    const auto first = DefinitionOf<VerticalCoordinateSystem>(a), second = DefinitionOf<VerticalCoordinateSystem>(b);
    // If either definition is null, comparing the pointers gives true just when both are. A
    // missing system thus equals another missing one but no real one.
    return first && second ? projection::Equal(*first, *second) : first == second;
}

// IVerticalCoordinateSystem, IVerticalCoordinateSystemGEN

HRESULT VerticalCoordinateSystem::GetDatum(IHVDatum** datum) {
    return GiveObject(datum, [&] { return WrapDatum(Current().datum); });
}

HRESULT VerticalCoordinateSystem::GetCoordinateUnit(ILinearUnit** unit) {
    return GiveObject(unit, [&] { return Create<LinearUnit>(Current().unit); });
}

HRESULT VerticalCoordinateSystem::PutCoordinateUnit(ILinearUnit* unit) {
    if (!unit) return E_POINTER;
    return AtBoundary([&] {
        const auto linear = DefinitionOf<LinearUnit>(unit);
        // A unit that yields no definition, or one with which no system can be made, ends in
        // E_INVALIDARG before anything is changed.
        auto changed = linear ? WithUnit(Current(), linear) : nullptr;
        if (!changed) return E_INVALIDARG;
        // The qualified call goes past this class's own Become, which would throw away the labels.
        // The code is dropped because the system is no longer the one it stood for.
        Component::Become(std::move(changed), kFromDefinition);
        return S_OK;
    });
}

HRESULT VerticalCoordinateSystem::GetVerticalShift(double* shift) {
    // A system without a definition reports an error here instead of giving a shift of 0 that
    // nobody set.
    if (!Held()) return Report<IVerticalCoordinateSystem>(kNoSuchParameter);
    return Give(shift, Held()->shift);
}

// Current is used because this argument is evaluated before Change has found out whether a
// definition is held.
HRESULT VerticalCoordinateSystem::PutVerticalShift(double shift) { return Change(shift, Current().direction); }

HRESULT VerticalCoordinateSystem::GetPositiveDirection(int32_t* direction) {
    if (!Held()) return Report<IVerticalCoordinateSystem>(kNoSuchParameter);
    return Give(direction, ToInt32(Held()->direction));
}

// Any other number would stretch all heights.
static bool IsDirection(int32_t direction) { return direction == 1 || direction == -1; }

HRESULT VerticalCoordinateSystem::PutPositiveDirection(int32_t direction) {
    if (!IsDirection(direction)) return Report<IVerticalCoordinateSystem>(kNoDirection);
    return Change(Current().shift, direction);
}

// Replaces shift and direction together and keeps name, datum, unit and labels. It needs a
// definition to start from, so an empty system must first be given one by other means.
HRESULT VerticalCoordinateSystem::Change(double shift, double direction) {
    if (!Held()) return Report<IVerticalCoordinateSystem>(kNoSuchParameter);
    return AtBoundary([&] {
        // Assign lets two systems hold the same definition, so a changed one is built anew;
        // altering it in place would change the other system too.
        auto changed = projection::MakeVertCS(Held()->name, Held()->datum, shift, direction, Held()->unit);
        if (!changed) return E_INVALIDARG;
        Component::Become(std::move(changed), kFromDefinition);
        return S_OK;
    });
}

HRESULT VerticalCoordinateSystem::GetParameters(IParameter** parameters) {
    // The last argument marks the parameters as those of a system: their values can be changed,
    // but not which parameters they are.
    return AtBoundary([&] { return GiveParameters(parameters, ParametersOf(Current()), true); });
}

HRESULT VerticalCoordinateSystem::GetParameters(SAFEARRAY** parameters) {
    return AtBoundary([&] { return GiveParameters(parameters, ParametersOf(Current())); });
}

// IVerticalCoordinateSystemEdit

HRESULT VerticalCoordinateSystem::Define(const char16_t* name, const char16_t* alias, const char16_t* abbreviation,
                                         const char16_t* remarks, const char16_t* usage, IHVDatum* datum,
                                         ILinearUnit* unit, const double* verticalShift,
                                         const int32_t* positiveDirection) {
    // Checked ahead of all other work, so a bad direction leaves both definition and labels
    // untouched.
    if (positiveDirection && !IsDirection(*positiveDirection)) {
        return Report<IVerticalCoordinateSystemEdit>(kNoDirection);
    }
    return AtBoundary([&] {
        const auto& now = Current();
        // What is omitted comes from the present system. If it has shift 5 and direction 1,
        // passing only a direction of -1 gives shift 5 and direction -1.
        auto made = projection::MakeVertCS(
            ChooseName(name, now.name, "Undefined_VCS_Name"), datum ? AnyDatumOf(datum) : now.datum,
            verticalShift ? *verticalShift : now.shift, positiveDirection ? *positiveDirection : now.direction,
            unit ? DefinitionOf<LinearUnit>(unit) : now.unit);
        if (!made) return Report<IVerticalCoordinateSystemEdit>(kUndefinable);
        // Built before Become because copying texts can fail. After it the labels are merely
        // moved, so definition and labels change together or not at all.
        Labels labels = Labels::AllOf(alias, abbreviation, remarks, usage);
        Component::Become(std::move(made), kFromDefinition);
        labels_ = std::move(labels);
        return S_OK;
    });
}

HRESULT VerticalCoordinateSystem::DefineEx(const VARIANT* name, const VARIANT* alias, const VARIANT* abbreviation,
                                           const VARIANT* remarks, const VARIANT* usage, const VARIANT* datum,
                                           const VARIANT* unit, const VARIANT* verticalShift,
                                           const VARIANT* positiveDirection) {
    return AtBoundary([&] {
        const Arguments given(kClass, IVerticalCoordinateSystemEdit::Id);
        const TextHolder texts[] = {given.Text(name, 432), given.Text(alias, 433), given.Text(abbreviation, 434),
                                    given.Text(remarks, 435), given.Text(usage, 438)};
        // Define gets bare pointers to these two objects and to the texts above, so all of them
        // must stay in scope during the call.
        const auto hvDatum = given.Object<IHVDatum>(datum, 436);
        const auto linearUnit = given.Object<ILinearUnit>(unit, 437);
        const auto shift = given.Number(verticalShift, 443);
        const auto direction = given.Integer(positiveDirection, kNoDirection.text);
        return Define(texts[0].Get(), texts[1].Get(), texts[2].Get(), texts[3].Get(), texts[4].Get(), hvDatum.Get(),
                      linearUnit.Get(), AddressOf(shift), AddressOf(direction));
    });
}

// IClone, IExactEquality

HRESULT VerticalCoordinateSystem::Assign(IClone* source) {
    if (!source) return E_POINTER;
    // The order of the checks decides the error: a source that cannot be persisted is reported as
    // such, and one that can but is of another class as no vertical system.
    if (!Query<IPersistStream>(source)) return Report<IClone>(kNotPersistent);
    const auto* other = Own<VerticalCoordinateSystem>(source);
    if (!other) return Report<IClone>(kNotAVerticalSystem);
    return AtBoundary([&] {
        // Copied first, so that a failure leaves this system as it was and assigning a system to
        // itself does no harm.
        Labels labels = other->labels_;
        Component::Become(other->Held(), kFromDefinition);
        labels_ = std::move(labels);
        return S_OK;
    });
}

HRESULT VerticalCoordinateSystem::IsEqual(IClone* other, VARIANT_BOOL* equal) {
    return AtBoundary([&] {
        // An object of another kind makes the answer false, not an error.
        const bool isOfHeights = static_cast<bool>(Query<IVerticalCoordinateSystem>(other));
        // The class has several interfaces that derive from IUnknown, so the cast names the one
        // through which this object is passed.
        return AnswerOptional(equal, isOfHeights && AreSame(static_cast<IClone*>(this), other));
    });
}

HRESULT VerticalCoordinateSystem::IsExactlyEqual(IUnknown* other, VARIANT_BOOL* equal) {
    return AtBoundary([&] {
        constexpr auto kForm = projection::TextForm::WithAuthority;
        const auto* theirs = Own<VerticalCoordinateSystem>(other);
        // The labels count here. Two systems that share a definition but differ in their alias are
        // equal for IsEqual and not for this method.
        if (!theirs || theirs->labels_ != labels_) return AnswerOptional(equal, false);
        // The same definition needs no further look; otherwise both are written out and their
        // texts compared, authority included.
        return AnswerOptional(equal, theirs->Held() == Held() || theirs->Text(kForm) == Text(kForm));
    });
}

// IXMLSerialize

HRESULT VerticalCoordinateSystem::Serialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        // Written out before the document is touched, so a failure here leaves no half-filled
        // element.
        const std::string text = Text(projection::TextForm::WithAuthority);
        const XmlVersion version = DocumentVersion(*data);
        Check(data->PutTypeName(kClass.name));
        Check(data->PutTypeNamespace(NamespaceOfVersion(version)));
        return data->AddString(u"WKT", ToUtf16(text).c_str());
    });
}

HRESULT VerticalCoordinateSystem::Deserialize(IXMLSerializeData* data) {
    if (!data) return E_POINTER;
    return AtBoundary([&] {
        const auto text = FindString(*data, u"WKT");
        Definition read = text ? Read(ToUtf8(*text)) : nullptr;
        // Only a text that is there but cannot be read is an error. Without one, or with an empty
        // one, the system may end up holding nothing.
        if (!read && text && !text->empty()) return Report<IXMLSerialize>(kNotAVerticalSystem);
        // This is the class's own Become, so labels from before the reading do not survive it.
        Become(std::move(read), kFromDefinition);
        return S_OK;
    });
}

// For the library itself

HRESULT VerticalCoordinateSystem::IsEllipsoidal(VARIANT_BOOL* ellipsoidal) {
    // Without a definition the answer is false, and the test also keeps a null pointer from being
    // followed.
    return AnswerOptional(ellipsoidal, Held() && IsAboveSpheroid(*Held()));
}

HRESULT VerticalCoordinateSystem::EstimateMemory(VARIANT_BOOL, int32_t, uint64_t* bytes) {
    // A fixed amount plus what the labels take. The size of the definition does not enter, and
    // neither argument changes the result.
    return Give(bytes, 464 + labels_.Bytes());
}

}  // namespace ZEPH
