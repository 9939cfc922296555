// What geographic and projected coordinate systems have in common: a shared, immutable definition, heights, labels and
// precision; the stored forms of all this, and comparing.
//
//     class ProjectedCoordinateSystem final
//         : public CoordinateSystem<ProjectedCoordinateSystem, projection::ProjCS, IProjectedCoordinateSystem5, ...> {
//     public:
//         static constexpr SystemForm kForm{...};
//
// Whatever is read or imported is built aside and takes the place of the old system when nothing more can fail.

#pragma once

#include <utility>

#include "runtime/ClassTable.h"
#include "spatialref/PreciseReference.h"
#include "spatialref/ProjectionCheck.h"
#include "spatialref/SharedSystems.h"
#include "spatialref/SystemRecord.h"
#include "spatialref/Units.h"
#include "spatialref/VerticalCoordinateSystem.h"
#include "zeph/GeometryInternals.h"

namespace ZEPH {

// Answered by the library's own geographic and projected systems only.
struct ISystemSource : Interface<ISystemSource> {
    // Computed at compile time from the text in quotes, so the interface keeps its identity only
    // as long as that text stays as it is.
    static constexpr GUID Id = NameUuid("ISystemSource");

    // Hands out C++ values instead of an HRESULT and may throw while it reads heights of other
    // origin. Call it from code that runs within AtBoundary.
    virtual projection::SystemPair GetSystems() const = 0;
};

// The definitions behind any reference, whoever made it; nothing behind null or an unknown system.
inline projection::SystemPair SystemsOf(IUnknown* reference) {
    // The library's own systems hand over the very definitions they share, without a detour
    // through text. The text way builds new definitions, which compare by value and not by
    // pointer.
    if (const auto own = Query<ISystemSource>(reference)) return own->GetSystems();
    return SystemsFromText(ExportedText(reference));
}

// The estimator's HRESULT is not looked at: a part without an estimator, or one that leaves the
// number alone, counts as 0 bytes.
inline uint64_t MemoryOf(IUnknown* part) {
    uint64_t bytes = 0;
    if (const auto estimator = Query<IGeometryMemoryEstimatorImpl>(part)) {
        estimator->EstimateMemory(VARIANT_FALSE, 0, &bytes);
    }
    return bytes;
}

// `Class` is the derived class itself, reached through Self(), and `System` the type of its
// definition. The class supplies kForm, kClass, kNotOfClass, LeftLongitude() and OwnMemory(). The
// definition is immutable and may be shared freely; the heights are an object that can change and
// may belong to several references at once, so the methods here replace or copy it before they
// alter anything in it.
template <class Class, class System, class... Interfaces>
class CoordinateSystem
    : public PreciseReference<Class, ISpatialReference3, Interfaces..., ISpatialReference4, IClone,
                              ICompareCoordinateSystems, IExactEquality, ISRPersistStream, IXMLSerialize,
                              IXMLVersionSupport, IDocumentVersionSupportGEN, IZEPHSpatialReference,
                              IZEPHSpatialReferenceGEN, IZEPHSpatialReferenceGEN2, IPRJSpatialReference,
                              IPRJSpatialReferenceGEN, ISpatialReferenceAuthority, IRQHandleAccessImpl,
                              IGeometryMemoryEstimatorImpl, ISystemSource> {
public:
    using Definition = std::shared_ptr<const System>;

    CoordinateSystem() = default;
    // Copies are made by Copy() alone, because a memberwise copy would leave both systems with one
    // object of heights, and a change to it would show in both.
    CoordinateSystem(const CoordinateSystem&) = delete;

    const Definition& Held() const { return system_; }
    // Without heights the vertical half is null. Heights of other origin are exported and read
    // again at each call, so keep the result where it is needed more than once.
    projection::SystemPair GetSystems() const override {
        return {system_, DefinitionOf<VerticalCoordinateSystem>(heights_.Get())};
    }

    // Takes the horizontal half only; a system of heights in the same text is dropped here.
    // ImportText goes through ReadSystems instead and keeps both.
    static Definition Read(std::string_view text) { return projection::As<System>(SystemsFromText(text).horizontal); }

    // ISpatialReference

    HRESULT GetName(BSTR* name) override {
        return GiveText(name, [&] { return std::string_view(Current().name); });
    }
    HRESULT GetAlias(BSTR* alias) override { return GiveLabel(alias, labels_.alias); }
    HRESULT GetAbbreviation(BSTR* abbreviation) override { return GiveLabel(abbreviation, labels_.abbreviation); }
    HRESULT GetRemarks(BSTR* remarks) override { return GiveLabel(remarks, labels_.remarks); }
    HRESULT GetUsage(BSTR* usage) { return GiveLabel(usage, labels_.usage); }
    // An object that nobody has defined answers -1, which keeps it apart from a defined system
    // whose code is 0.
    HRESULT GetFactoryCode(int32_t* code) override { return Give(code, system_ ? system_->code : -1); }
    HRESULT GetDefinition(const void** definition) override {
        // The cast comes before the conversion to void*, so that whoever casts back to Definition*
        // gets the right address. The pointer carries no share in the ownership: it is good only
        // while something holds this definition, and SetAuthority or Become can let go of it.
        return Give(definition, static_cast<const projection::Definition*>(system_.get()));
    }

    HRESULT GetZUnit(ILinearUnit** unit) override {
        if (!unit) return E_POINTER;
        *unit = nullptr;
        // A system without heights has no unit for them; that is a success with a null unit, not
        // an error.
        return heights_ ? heights_->GetCoordinateUnit(unit) : S_OK;
    }
    // Other references may hold the same system of heights.
    HRESULT PutZUnit(ILinearUnit* unit) override {
        return AtBoundary([&] {
            // Three cases: a unit with heights present changes a copy of them, a unit without
            // heights makes new ones in that unit, and a null unit leaves `changed` null and so
            // removes the heights. In each case heights_ is replaced only at the end, and a unit
            // that is refused leaves the old heights in place.
            ComPtr<IVerticalCoordinateSystem> changed;
            if (unit && heights_) {
                changed = CopyOfHeights();
                Check(changed->PutCoordinateUnit(unit));
            } else if (unit) {
                auto inUnit = VerticalCoordinateSystem::InUnit(DefinitionOf<LinearUnit>(unit));
                // No system of heights could be made from the unit's definition, so the argument
                // is to blame.
                if (!inUnit) return E_INVALIDARG;
                changed = Create<VerticalCoordinateSystem>(std::move(inUnit));
            }
            heights_ = std::move(changed);
            // Goes through Self() after the new heights are in place, because a class that derives
            // values from them must see the new unit.
            return Self().Changed();
        });
    }
    HRESULT Changed() override { return S_OK; }    // nothing here is derived from the definition

    // ISpatialReference3

    HRESULT GetVerticalCoordinateSystem(IVerticalCoordinateSystem** system) override {
        // The caller gets the very object that is held, or null with S_OK when there is none. What
        // is changed through it changes this system too.
        return GiveObject(system, [&] { return heights_; });
    }
    HRESULT PutVerticalCoordinateSystem(IVerticalCoordinateSystem* system) override {
        // Holds the caller's object itself, not a copy; null removes the heights. Later changes
        // made to that object from outside take effect here without a call of Changed().
        heights_ = system;
        return Self().Changed();
    }
    HRESULT CheckProjection(IGeometry* geometry, ISpatialReference* target, TransformDirection* direction,
                            ITransformation** transformation, uint32_t* hint) override {
        if (!direction || !transformation || !hint) return E_POINTER;
        return CheckProjectionFrom(static_cast<ISpatialReference3*>(this), geometry, target, *direction, transformation,
                                   *hint);
    }

    // IClone

    HRESULT Clone(IClone** copy) override {
        return GiveObject(copy, [&] { return Copy(); });
    }
    HRESULT Assign(IClone* source) override {
        if (!source) return E_POINTER;
        // Become would refuse as well, but with a bare E_FAIL. Asking first gives the caller an
        // error text.
        if (Self().IsFixed()) return this->template Report<IClone>(GeneralFailure(458));
        const Class* other = Own<Class>(source);
        if (!other) return this->template Report<IClone>(Class::kNotOfClass);
        // The source must stay whole, and Become empties what it is given, so it gets a copy.
        // Assigning an object to itself ends at once, without Changed().
        return AtBoundary([&] { return other == this ? S_OK : Become(*other->Copy()); });
    }
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override {
        return AtBoundary([&] {
            const Class* theirs = Own<Class>(other);
            // Labels, precision and longitudes play no part here. Anything that is not of this
            // very class, whatever its text says, counts as different.
            return AnswerOptional(equal, theirs && HasSystemOf(*theirs) && HasHeightsOf(*theirs));
        });
    }
    HRESULT IsIdentical(IClone*, VARIANT_BOOL*) override { return E_NOTIMPL; }

    // ICompareCoordinateSystems

    HRESULT IsSameCoordinateSystem(ISpatialReference* other, VARIANT_BOOL* same) override {
        return AtBoundary([&] {
            const Class* theirs = Own<Class>(other);
            // Heights are left out: two references with one horizontal system and different
            // heights are the same here, but not for IsEqual.
            return AnswerOptional(same, theirs && HasSystemOf(*theirs));
        });
    }
    HRESULT IsSameCoordinateSystemEx(ISpatialReference* other, VARIANT_BOOL compareVertical,
                                     VARIANT_BOOL* same) override {
        return AtBoundary([&] {
            const Class* theirs = Own<Class>(other);
            // A `compareVertical` of zero skips the heights, but the range of longitudes counts
            // either way. So this can say no where IsSameCoordinateSystem says yes, even without
            // heights in the comparison.
            return AnswerOptional(same, theirs && HasSystemOf(*theirs) && (!compareVertical || HasHeightsOf(*theirs)) &&
                                    Self().HasLongitudesOf(*theirs));
        });
    }

    // IExactEquality

    HRESULT IsExactlyEqual(IUnknown* other, VARIANT_BOOL* equal) override {
        return AtBoundary([&] {
            const Class* theirs = Own<Class>(other);
            if (!theirs || !HasSystemOf(*theirs) || !Self().HasLongitudesOf(*theirs)) {
                return AnswerOptional(equal, false);
            }
            const auto heights = Query<IExactEquality>(heights_);
            // One shared object, or none on both sides, settles it. Otherwise the heights judge
            // for themselves; the null pointer is allowed because only the S_OK matters. Heights
            // that do not answer IExactEquality match nothing but themselves.
            const bool sameHeights = heights_ == theirs->heights_ ||
                                     (heights && heights->IsExactlyEqual(theirs->heights_.Get(), nullptr) == S_OK);
            return AnswerOptional(equal,
                                  sameHeights && labels_ == theirs->labels_ && this->precision_ == theirs->precision_);
        });
    }

    // ISRPersistStream

    HRESULT GetClassID(GUID* classId) override { return Give(classId, Class::kClass.classId); }
    // S_OK means "changed" in this interface, so a container that asks will save the object each
    // time.
    HRESULT IsDirty() override { return S_OK; }
    HRESULT Load(IStream* stream) override {
        if (!stream) return E_POINTER;
        // The whole record is read into a new object first; a stream that breaks off throws before
        // anything here is touched. Unlike Deserialize, this fills in no defaults for precision.
        return AtBoundary([&] { return Become(*FromRecord(LoadSystem(*stream, Class::kForm))); });
    }
    HRESULT Save(IStream* stream, int32_t) override {
        if (!stream) return E_POINTER;
        return AtBoundary([&] {
            SaveSystem(*stream, Record(), Class::kForm);
            return S_OK;
        });
    }
    HRESULT GetSizeMax(uint64_t* size) override { return Give(size, 3114); }
    HRESULT GetDomainSize(uint32_t* bytes) override { return Give(bytes, 56); }
    HRESULT LoadDomain(IStream* stream) override {
        if (!stream) return E_POINTER;
        return AtBoundary([&] {
            // Only the grid is replaced; the tolerances stay as they were. The class is told
            // afterwards, once the new grid is in place. SaveDomain writes the same old form, so
            // the two must change together.
            this->precision_.grid = ReadGrid(*stream, GridForm::Old);
            Self().XYGridChanged();
            return S_OK;
        });
    }
    HRESULT SaveDomain(IStream* stream) override {
        if (!stream) return E_POINTER;
        return AtBoundary([&] {
            WriteGrid(*stream, this->precision_.grid, GridForm::Old);
            return S_OK;
        });
    }

    // IXMLSerialize, and what documents can hold

    HRESULT Serialize(IXMLSerializeData* data) override {
        if (!data) return E_POINTER;
        return AtBoundary([&] {
            WriteSystem(*data, Record(), Class::kForm);
            return S_OK;
        });
    }
    HRESULT Deserialize(IXMLSerializeData* data) override {
        if (!data) return E_POINTER;
        return AtBoundary([&] {
            const auto read = FromRecord(ReadSystem(*data, Class::kForm));
            // Defaults are worked out on the new object, before Become, so that a failure there
            // leaves the present system as it was. They are asked for only when the document held
            // a system.
            if (read->system_) read->CompletePrecision();
            return Become(*read);
        });
    }
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override {
        return GiveText(xmlNamespace, [] { return std::u16string_view(NamespaceOfVersion(kXmlVersion90)); });
    }
    HRESULT IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) override {
        // Any version from 0 upwards will do, so 0 answers true and -1 false.
        return Give(isSupported, ToVariantBool(documentVersion >= 0));
    }
    HRESULT ConvertToSupportedObject(int32_t, IUnknown**) override { return E_NOTIMPL; }

    // Texts. Those of projection files are the same.

    HRESULT GetTextSize(uint32_t* bytes) override { return Give(bytes, 6144); }
    HRESULT ImportText(const char16_t* text, uint32_t* bytesRead) override {
        if (!text || !bytesRead) return E_POINTER;
        return AtBoundary([&] {
            const auto systems = ReadSystems(ToUtf8(text), Class::kForm);
            // Two cases share one answer: a text that could not be read at all, and one without a
            // horizontal system, such as heights alone.
            if (!systems || !systems->horizontal) {
                return this->template Report<IZEPHSpatialReference>(InvalidArgument(Class::kForm.notThisKind.text));
            }
            // Become takes over everything from the new object, so the labels, precision and left
            // longitude set earlier do not survive an import.
            const HRESULT result = Become(*Create<Class>(*systems));
            // The count is written only after the system has been taken over; on failure the
            // caller's variable stays untouched.
            if (Succeeded(result)) *bytesRead = BytesOf(text);
            return result;
        });
    }
    HRESULT ExportText(char16_t* buffer, uint32_t* bytesWritten) override {
        // The text is made from both halves, so heights are exported along with the horizontal
        // system.
        return ExportTo(buffer, bytesWritten, [&] { return SystemText(GetSystems(), projection::TextForm::Plain); });
    }
    HRESULT ExportText(BSTR* text, uint32_t* bytesWritten) override {
        return ExportTo(text, bytesWritten, [&] { return SystemText(GetSystems(), projection::TextForm::Plain); });
    }
    HRESULT ExportTextWithAuthority(BSTR* text, uint32_t* bytesWritten) override {
        return ExportTo(text, bytesWritten,
                        [&] { return SystemText(GetSystems(), projection::TextForm::WithAuthority); });
    }
    HRESULT GetPrjTextSize(uint32_t* bytes) override { return Give(bytes, 12288); }
    HRESULT ImportPrjText(const char16_t* text, uint32_t* bytesRead) override { return ImportText(text, bytesRead); }
    HRESULT ExportPrjText(char16_t* buffer, uint32_t* bytesWritten) override {
        return ExportText(buffer, bytesWritten);
    }
    HRESULT ExportPrjText(BSTR* text, uint32_t* bytesWritten) override { return ExportText(text, bytesWritten); }

    // ISpatialReferenceAuthority

    HRESULT GetAuthorityName(BSTR* name) override {
        return GiveText(name, [&] { return AuthorityOf(Current()).name; });
    }
    HRESULT GetAuthorityVersion(BSTR* version) override {
        return GiveText(version, [&] { return AuthorityOf(Current()).version; });
    }
    HRESULT GetAuthorityCode(int32_t* code) override {
        return AtBoundary([&] { return Give(code, AuthorityOf(Current()).code); });
    }
    HRESULT SetAuthority(const char16_t* name, int32_t code, const char16_t* version) override {
        // Only a defined system with code 0 can be given an authority. One that already has a
        // code, say 4326, is refused, as is an empty object.
        if (!system_ || system_->code) return this->template Report<ISpatialReferenceAuthority>(kNothingToName);
        return AtBoundary([&] {
            // The definition may be shared with copies of this object, so a changed one takes its
            // place and the others keep the old.
            system_ = WithAuthority(*system_, ChangeAuthority(AuthorityOf(*system_), name, code, version));
            return S_OK;
        });
    }

    HRESULT EstimateMemory(VARIANT_BOOL, int32_t, uint64_t* bytes) override {
        // Heights count in full, even when other references hold the same object; sums over
        // several references can therefore count them more than once.
        return Give(bytes, Self().OwnMemory() + labels_.Bytes() + MemoryOf(heights_.Get()));
    }

    // What a class does its own way, it declares again.
    bool IsFixed() const { return false; }
    // Not virtual: a class replaces it by declaring its own, which is found only when the call
    // goes through Self(). A direct call from this template would get this answer.
    bool HasLongitudesOf(const Class&) const { return true; }

protected:
    // Used also while system_ is null, for example by GetName on a new object. Go through here
    // instead of dereferencing system_.
    const System& Current() const { return projection::ValueOf(system_); }

    double MetersPerZUnit() const {
        const auto heights = DefinitionOf<VerticalCoordinateSystem>(heights_.Get());
        // Heights in feet of 0.3048 m give 0.3048; without heights, z is taken to be in metres and
        // the factor is 1.
        return heights ? heights->unit->factor : 1;
    }

    void Put(const projection::SystemPair& systems) {
        // Sets both halves, so a pair without a vertical one removes heights that were there.
        // Labels and precision stay, and Changed() is left to the caller.
        system_ = projection::As<System>(systems.horizontal);
        heights_ = systems.vertical ? Create<VerticalCoordinateSystem>(systems.vertical) : nullptr;
    }

    // Takes over all that the other holds. That one is done with.
    HRESULT Become(Class& other) {
        // Asked before the first move, so that a refusal leaves both objects whole.
        if (Self().IsFixed()) return E_FAIL;
        system_ = std::move(other.system_);
        heights_ = std::move(other.heights_);
        labels_ = std::move(other.labels_);
        leftLongitude_ = other.leftLongitude_;
        this->precision_ = other.precision_;
        // Comes last, since what the class derives may depend on any of the fields above,
        // precision included.
        return Self().Changed();
    }

    // A new system has four empty labels, not missing ones, so the getters have an empty text to
    // give instead of null.
    Labels labels_{u"", u"", u"", u""};
    Definition system_;
    ComPtr<IVerticalCoordinateSystem> heights_;
    double leftLongitude_ = kNoValue;         // of geographic systems; not set: half a turn west of zero

private:
    Class& Self() { return static_cast<Class&>(*this); }
    const Class& Self() const { return static_cast<const Class&>(*this); }

    ComPtr<IVerticalCoordinateSystem> CopyOfHeights() const {
        if (!heights_) return nullptr;
        // Heights of other origin cannot be copied this way; the next line makes an object of the
        // library's own from their definition, so a copy may hold heights of another class than
        // the original.
        if (const auto* own = Own<VerticalCoordinateSystem>(heights_)) return Create<VerticalCoordinateSystem>(*own);
        return Create<VerticalCoordinateSystem>(DefinitionOf<VerticalCoordinateSystem>(heights_.Get()));
    }

    ComPtr<Class> Copy() const {
        auto copy = Create<Class>();
        // Sharing is enough for the definition because nobody changes it; the heights can be
        // changed through their interface and need an object of their own.
        copy->system_ = system_;
        copy->heights_ = CopyOfHeights();
        copy->labels_ = labels_;
        copy->leftLongitude_ = leftLongitude_;
        copy->precision_ = this->precision_;
        return copy;
    }

    bool HasSystemOf(const Class& other) const {
        // The pointers settle the common case of copies, and that of two undefined systems,
        // without comparing values.
        return system_ == other.system_ || projection::Equal(Current(), other.Current());
    }
    bool HasHeightsOf(const Class& other) const {
        if (heights_ == other.heights_) return true;
        const auto ours = GetSystems().vertical, theirs = other.GetSystems().vertical;
        // Heights on one side only are different. So are two separate objects whose definitions
        // both cannot be had, since nothing shows that they agree.
        return ours && theirs && projection::Equal(*ours, *theirs);
    }

    // Asks the class for the left longitude instead of storing the bare field, which may hold
    // kNoValue.
    SystemRecord Record() const { return {GetSystems(), labels_, this->precision_, Self().LeftLongitude()}; }

    static ComPtr<Class> FromRecord(SystemRecord record) {
        // Changed() is not called on this object; it serves as a source for Become, which calls it
        // on the receiver.
        auto made = Create<Class>();
        made->Put(record.systems);
        made->labels_ = std::move(record.labels);
        made->leftLongitude_ = record.leftLongitude;
        made->precision_ = record.precision;
        return made;
    }

    // Defaults for what a document did not tell.
    void CompletePrecision() {
        Precision& precision = this->precision_;
        // Setting a default resolution may alter tolerances as well, so those the document gave
        // are kept aside and put back. If it told an XY tolerance of 0.01 but no grid, the grid
        // gets its defaults, 0.01 returns, and only axes without a tolerance get one below.
        const auto tolerances = precision.tolerances;
        if (!precision.grid.HasXY()) Check(this->SetDefaultXYResolution());
        if (!precision.grid.z) Check(this->SetDefaultZResolution());
        if (!precision.grid.m) Check(this->SetDefaultMResolution());
        precision.tolerances = tolerances;
        for (const Ordinate axis : {Ordinate::XY, Ordinate::Z, Ordinate::M}) {
            // Must follow the restoring above; done earlier, these defaults would be overwritten
            // by the saved values, gaps included.
            if (!HasValue(precision.Tolerance(axis))) this->SetDefaultTolerance(axis);
        }
    }
};

}  // namespace ZEPH
