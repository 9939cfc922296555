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

#include <optional>
#include <utility>

#include "runtime/ClassTable.h"
#include "spatialref/precision/PreciseReference.h"
#include "spatialref/systems/ProjectionCheck.h"
#include "spatialref/systems/SharedSystems.h"
#include "spatialref/systems/SystemRecord.h"
#include "spatialref/components/Units.h"
#include "spatialref/components/VerticalCoordinateSystem.h"
#include "zeph/CoordinateSystems.h"
#include "zeph/GeometryInternals.h"

namespace ZEPH {

// A part that does not offer the estimator counts as 0 bytes. The result of the call is not looked
// at, so a failing estimate does not stop the sum it belongs to.
inline uint64_t MemoryOf(IUnknown* part) {
    uint64_t bytes = 0;
    if (const auto estimator = Query<IGeometryMemoryEstimatorImpl>(part)) {
        estimator->EstimateMemory(VARIANT_FALSE, 0, &bytes);
    }
    return bytes;
}

// The interfaces of the particular class stand between ISpatialReference3 and the rest, which all
// coordinate systems built on this share.
template <class Class, class... Interfaces>
using SystemObject =
    PreciseReference<Class, ISpatialReference3, Interfaces..., ISpatialReference4, IClone, ICompareCoordinateSystems,
                     IExactEquality, ISRPersistStream, IXMLSerialize, IXMLVersionSupport, IDocumentVersionSupportGEN,
                     IZEPHSpatialReference, IZEPHSpatialReferenceGEN, IZEPHSpatialReferenceGEN2, IPRJSpatialReference,
                     IPRJSpatialReferenceGEN, ISpatialReferenceAuthority, IRQHandleAccessImpl,
                     IGeometryMemoryEstimatorImpl, ISystemSource>;

// `Class` is the final class itself, reached through Self(). The state is a shared definition, an
// object for heights, labels, longitudes and precision. It changes as a whole through Become(),
// which empties an object built aside, or by its definition alone through Redefine(), which also
// adapts the precision. Heights can be replaced without either. A new field needs a place in
// Copy() and Become(), and in Record() and FromRecord() if it is to be stored.
template <class Class, class System, class... Interfaces>
class CoordinateSystem : public Described<Class, System, SystemObject<Class, Interfaces...>> {
    using Base = Described<Class, System, SystemObject<Class, Interfaces...>>;

public:
    using typename Base::Definition;

    CoordinateSystem() { labels_ = Labels::AllEmpty(); }
    // Copy() is used instead: it gives the new object heights of its own, where copying member by
    // member would share them.
    CoordinateSystem(const CoordinateSystem&) = delete;

    // The horizontal part is null as long as nothing has been defined. The vertical part is taken
    // from the heights object at each call, so it follows changes made to that object.
    projection::SystemPair GetSystems() const override {
        return {definition_, DefinitionOf<VerticalCoordinateSystem>(heights_.Get())};
    }
    std::string Text(projection::TextForm form) const { return SystemText(GetSystems(), form); }

    // Heights in the text are dropped here. Import() is the way that keeps both parts.
    static Definition Read(std::string_view text) { return projection::As<System>(SystemsFromText(text).horizontal); }

    // ISpatialReference

    HRESULT GetUsage(BSTR* usage) { return GiveLabel(usage, labels_.usage); }
    // Without a definition the answer is -1. A definition with code 0 answers 0, and that is the
    // state in which SetAuthority() can still name it.
    HRESULT GetFactoryCode(int32_t* code) override { return Give(code, definition_ ? definition_->code : -1); }
    HRESULT GetDefinition(const void** definition) override { return this->LendDefinition(definition); }

    HRESULT GetZUnit(ILinearUnit** unit) override {
        if (!unit) return E_POINTER;
        *unit = nullptr;
        // Having no heights is no failure: the caller gets S_OK and a null unit.
        return heights_ ? heights_->GetCoordinateUnit(unit) : S_OK;
    }
    // Other references may hold the same system of heights.
    HRESULT PutZUnit(ILinearUnit* unit) override {
        // Without a unit the whole system of heights goes, not just its unit.
        if (!unit) return this->PutVerticalCoordinateSystem(nullptr);
        return AtBoundary([&] {
            // The unit is changed in a copy, which then replaces the old object here alone. A copy
            // with a definition keeps all but its unit; without one, a new system is made from the
            // unit. If that cannot be made, heights_ is still what it was.
            auto changed = CopyOfHeights();
            if (changed && changed->Held()) {
                Check(changed->PutCoordinateUnit(unit));
            } else {
                auto inUnit = VerticalCoordinateSystem::InUnit(DefinitionOf<LinearUnit>(unit));
                if (!inUnit) return E_INVALIDARG;
                changed = Create<VerticalCoordinateSystem>(std::move(inUnit));
            }
            return this->PutVerticalCoordinateSystem(changed.Get());
        });
    }
    HRESULT Changed() override { return S_OK; }  // nothing here is derived from the definition

    // ISpatialReference3

    HRESULT GetVerticalCoordinateSystem(IVerticalCoordinateSystem** system) override {
        return GiveObject(system, [&] { return heights_; });
    }
    HRESULT PutVerticalCoordinateSystem(IVerticalCoordinateSystem* system) override {
        // The given object itself is held, not a copy, so later changes to it show here as well.
        // Null removes the heights.
        heights_ = system;
        return S_OK;
    }
    HRESULT CheckProjection(IGeometry* geometry, ISpatialReference* target, TransformDirection* direction,
                            ITransformation** transformation, uint32_t* hint) override {
        // Direction and hint are handed on as references, so null has to be ruled out before they
        // are dereferenced.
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
        if (Self().IsFixed()) return this->template Report<IClone>(GeneralFailure(458));
        const Class* other = Own<Class>(source);
        if (!other) return this->template Report<IClone>(Class::kNotOfClass);
        // Become() moves the contents out of what it is given, so it gets a fresh copy and the
        // source stays whole. Assigning an object to itself succeeds and changes nothing.
        return AtBoundary([&] { return other == this ? S_OK : Become(*other->Copy()); });
    }
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override {
        return AtBoundary([&] {
            // Owns the object `theirs` may point to, so it has to live until the comparison is
            // done. Labels, precision and longitudes play no part in this answer.
            ComPtr<Class> standIn;
            const Class* theirs = ToCompare(other, standIn);
            return AnswerOptional(equal, theirs && HasSystemOf(*theirs) && HasHeightsOf(*theirs));
        });
    }

    // ICompareCoordinateSystems

    HRESULT IsSameCoordinateSystem(ISpatialReference* other, VARIANT_BOOL* same) override {
        return AtBoundary([&] {
            ComPtr<Class> standIn;
            const Class* theirs = ToCompare(other, standIn);
            return AnswerOptional(same, theirs && HasSystemOf(*theirs));
        });
    }
    HRESULT IsSameCoordinateSystemEx(ISpatialReference* other, VARIANT_BOOL compareVertical,
                                     VARIANT_BOOL* same) override {
        return AtBoundary([&] {
            ComPtr<Class> standIn;
            const Class* theirs = ToCompare(other, standIn);
            if (!theirs || !HasSystemOf(*theirs)) return AnswerOptional(same, false);
            // Longitudes count on every call that gets this far, heights only on request. Classes
            // that do not redeclare HasLongitudesOf() agree on longitudes at once.
            return AnswerOptional(same, (!compareVertical || HasHeightsOf(*theirs)) && Self().HasLongitudesOf(*theirs));
        });
    }

    // IExactEquality

    HRESULT IsExactlyEqual(IUnknown* other, VARIANT_BOOL* equal) override {
        return AtBoundary([&] {
            const Class* theirs = Own<Class>(other);
            if (!theirs || !HasSystemOf(*theirs)) return AnswerOptional(equal, false);
            const auto heights = Query<IExactEquality>(heights_);
            // The same object is equal without asking. Otherwise the answer is read from the
            // returned code, as no place for a result is passed: S_OK alone means yes.
            const bool sameHeights = heights_ == theirs->heights_ ||
                                     (heights && heights->IsExactlyEqual(theirs->heights_.Get(), nullptr) == S_OK);
            const bool sameNumbers = this->precision_ == theirs->precision_ &&
                                     IsSameValue(Self().Longitudes().left, theirs->Longitudes().left);
            return AnswerOptional(equal, sameHeights && sameNumbers && labels_ == theirs->labels_);
        });
    }

    // ISRPersistStream

    HRESULT Load(IStream* stream) override {
        if (!stream) return E_POINTER;
        // Takes the precision as the stream gives it; Deserialize() is the one that fills gaps
        // with defaults.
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
            // Only the grid is replaced. Tolerances, definition and labels stay, and SaveDomain()
            // has to write the same form that is read here.
            this->precision_.grid = ReadGrid(*stream, GridForm::Old);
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
            // Done before Become(), while the result is still apart, so that defaults that cannot
            // be set leave this object as it was.
            read->CompletePrecision();
            return Become(*read);
        });
    }
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override {
        return GiveText(xmlNamespace, [] { return std::u16string_view(NamespaceOfVersion(kXmlVersion90)); });
    }
    HRESULT IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) override {
        return Give(isSupported, ToVariantBool(documentVersion >= 0));
    }
    HRESULT ConvertToSupportedObject(int32_t, IUnknown**) override { return E_NOTIMPL; }

    // Texts. Those of projection files are written alike, and read in the older form too.

    HRESULT GetTextSize(uint32_t* bytes) override { return Give(bytes, 6144); }
    HRESULT ImportText(const char16_t* text, uint32_t* bytesRead) override {
        return Import(text, bytesRead, [](std::string_view given) { return std::optional(SystemsFromText(given)); });
    }
    HRESULT GetPrjTextSize(uint32_t* bytes) override { return Give(bytes, 12288); }
    HRESULT ImportPrjText(const char16_t* text, uint32_t* bytesRead) override {
        return Import(text, bytesRead, SystemsFromPrjText);
    }
    HRESULT ExportPrjText(char16_t* buffer, uint32_t* bytesWritten) override {
        if (!definition_) return this->template Report<IPRJSpatialReference>(kUndefinable);
        return this->ExportText(buffer, bytesWritten);
    }
    HRESULT ExportPrjText(BSTR* text, uint32_t* bytesWritten) override {
        if (!text) return E_POINTER;
        *text = nullptr;
        if (!definition_) return this->template Report<IPRJSpatialReferenceGEN>(kUndefinable);
        return this->ExportText(text, bytesWritten);
    }

    // ISpatialReferenceAuthority

    HRESULT SetAuthority(const char16_t* name, int32_t code, const char16_t* version) override {
        // A code that is not 0 cannot be replaced by another. This is asked before IsFixed(), so a
        // fixed system with a code reports kNothingToName.
        if (!definition_ || definition_->code) return this->template Report<ISpatialReferenceAuthority>(kNothingToName);
        if (Self().IsFixed()) return this->template Report<ISpatialReferenceAuthority>(GeneralFailure(458));
        return AtBoundary([&] { return Redefine(this->WithChangedAuthority(name, code, version)); });
    }

    // IGeometryMemoryEstimatorImpl

    HRESULT EstimateMemory(VARIANT_BOOL, int32_t, uint64_t* bytes) override {
        // Heights count in full, even when other references hold the same object.
        return Give(bytes, Self().OwnMemory() + labels_.Bytes() + MemoryOf(heights_.Get()));
    }

    // What a class does its own way, it declares again.
    bool IsFixed() const { return false; }
    // These are not virtual. A redeclaration in the class hides them, and is found only by calls
    // through Self() or a pointer to the class.
    bool HasLongitudesOf(const Class&) const { return true; }
    LongitudeRange Longitudes() const { return {}; }
    HRESULT PutLongitudes(const LongitudeRange&) { return S_OK; }
    void CopyRestOf(const Class&) {}     // what the class holds besides, into a new copy
    // Become() calls this when the old contents are already gone, so a failure could no longer be
    // undone.
    void TakeRestOf(Class&) noexcept {}  // the same, from an object that is done with

protected:
    using Base::Current, Base::Self, Base::definition_, Base::labels_;

    // Nothing where no system of heights tells it.
    std::optional<double> MetersPerZUnit() const {
        // Objects of this library's own class give the factor straight from their definition, or
        // nothing while undefined. Others are asked through their interface, and only a number
        // above 0 is accepted. A unit of 0.3048 meters thus yields 0.3048.
        if (const auto* own = Own<VerticalCoordinateSystem>(heights_)) {
            return own->Held() ? std::optional(own->Held()->unit->factor) : std::nullopt;
        }
        ComPtr<ILinearUnit> unit;
        double meters = kNoValue;
        if (heights_ && Succeeded(heights_->GetCoordinateUnit(unit.Receive())) && unit) unit->GetMetersPerUnit(&meters);
        return meters > 0 ? std::optional(meters) : std::nullopt;
    }

    // Sets the two systems and nothing else: labels, longitudes and precision are left to the
    // caller. Heights held before are lost if the pair has none.
    void Put(const projection::SystemPair& systems) {
        definition_ = projection::As<System>(systems.horizontal);
        heights_ = systems.vertical ? Create<VerticalCoordinateSystem>(systems.vertical) : nullptr;
    }

    // What this object would be, had it been made of these systems.
    ComPtr<Class> WithDefaults(const projection::SystemPair& systems) const {
        auto made = Create<Class>(systems);
        // Keeps the defaults in the kind of grid this object uses. The flag has to be lowered
        // before SetDefaults() is called, and the new object is otherwise left as its constructor
        // made it.
        if (!this->precision_.grid.highPrecision) {
            made->precision_.grid.highPrecision = false;
            made->SetDefaults();
        }
        return made;
    }

    // The end of every change of the definition.
    HRESULT Redefine(Definition changed) {
        // Null is refused before anything changes. IsFixed() is not asked here, so callers such as
        // SetAuthority() do that first.
        if (!changed) return E_INVALIDARG;
        const auto after = WithDefaults({Shared(std::move(changed)), GetSystems().vertical});
        // Has to be made while definition_ is still the old one. Both sets of defaults go to
        // WithNewDefaults() along with the present precision. An object without a definition is
        // represented by an empty one.
        const auto before = definition_ ? WithDefaults(GetSystems()) : Create<Class>();
        // New units per old unit: with 1 unit per standard unit before and 100 after, the ratio is
        // 100 / 1 = 100. Without an old definition there is nothing to convert, hence 1.
        const double xyUnitsPerOldUnit =
            definition_ ? after->Traits().xyPerStandardUnit / before->Traits().xyPerStandardUnit : 1;
        this->precision_ = WithNewDefaults(this->precision_, before->precision_, after->precision_, xyUnitsPerOldUnit);
        definition_ = after->definition_;
        return Self().Changed();
    }

    // The definition can be shared because it is immutable. Heights can be changed through their
    // interface, so the copy gets its own. What the class adds follows last, when all common
    // fields are in place.
    ComPtr<Class> Copy() const {
        auto copy = Create<Class>();
        copy->definition_ = definition_;
        copy->heights_ = CopyOfHeights();
        copy->labels_ = labels_;
        copy->longitudes_ = longitudes_;
        copy->precision_ = this->precision_;
        copy->CopyRestOf(Self());
        return copy;
    }

    // May be null, may be shared with other references, and need not be of this library's class;
    // hence the checks with Own() before its definition is used directly.
    ComPtr<IVerticalCoordinateSystem> heights_;
    LongitudeRange longitudes_;  // of geographic systems, as far as somebody has set them

private:
    template <class Read>
    HRESULT Import(const char16_t* text, uint32_t* bytesRead, const Read& read) {
        if (!text || !bytesRead) return E_POINTER;
        return AtBoundary([&] {
            const std::optional<projection::SystemPair> systems = read(ImportedText(text));
            // `kinds` is a set of bits: if the class asks for 2, kinds of 3 pass, as 3 & 2 is 2,
            // while kinds of 1 give 0 and are refused. A text with heights alone is refused too.
            if (!systems || !systems->horizontal || !(systems->horizontal->kinds & Class::kForm.kind)) {
                return this->template Report<IZEPHSpatialReference>(InvalidArgument(Class::kForm.notThisKind.text));
            }
            const HRESULT result = Become(*Create<Class>(*systems));
            // Stays unwritten on failure. Success replaces labels, longitudes and precision along
            // with the systems.
            if (Succeeded(result)) *bytesRead = BytesOf(text);
            return result;
        });
    }

    // Takes over all that the other holds. That one is done with.
    HRESULT Become(Class& other) {
        // Comes first, so that a fixed object refuses before anything has been moved.
        if (Self().IsFixed()) return E_FAIL;
        definition_ = std::move(other.definition_);
        heights_ = std::move(other.heights_);
        labels_ = std::move(other.labels_);
        longitudes_ = other.longitudes_;
        this->precision_ = other.precision_;
        this->controlPrecisionFlag_ = VARIANT_FALSE;
        // Called after the new fields are in place and before TakeRestOf(): what a class discards
        // as outdated in the first, it can still receive from the other object in the second.
        Self().Changed();
        Self().TakeRestOf(other);
        return S_OK;
    }

    // An object of our own class is copied whole. Any other is rebuilt from its definition, so the
    // result can always be changed through VerticalCoordinateSystem.
    ComPtr<VerticalCoordinateSystem> CopyOfHeights() const {
        if (!heights_) return nullptr;
        if (const auto* own = Own<VerticalCoordinateSystem>(heights_)) return Create<VerticalCoordinateSystem>(*own);
        return Create<VerticalCoordinateSystem>(DefinitionOf<VerticalCoordinateSystem>(heights_.Get()));
    }

    // The other reference when it is of this class. For one of a program's own, a stand-in with what it tells of itself;
    // null when that is no system of this kind.
    static const Class* ToCompare(IUnknown* other, ComPtr<Class>& standIn) {
        // Here standIn stays empty and the result lives as long as `other`. In the other case it
        // lives as long as standIn.
        if (const Class* own = Own<Class>(other)) return own;
        const projection::SystemPair systems = SystemsOf(other);
        if (!projection::As<System>(systems.horizontal)) return nullptr;
        standIn = Create<Class>();
        standIn->Put(systems);
        if (const auto geographic = Query<IGeographicCoordinateSystem2>(other)) {
            geographic->GetLeftLongitude(VARIANT_FALSE, &standIn->longitudes_.left);
        }
        return standIn.Get();
    }

    bool HasSystemOf(const Class& other) const {
        // The shared pointer settles most copies without comparing parameters. Two undefined
        // objects both hold null and so count as the same.
        return definition_ == other.definition_ || projection::Equal(Current(), other.Current());
    }
    bool HasHeightsOf(const Class& other) const {
        // Two references without heights agree here, since null equals null.
        return heights_ == other.heights_ || VerticalCoordinateSystem::AreSame(heights_.Get(), other.heights_.Get());
    }

    // Both Save() and Serialize() write from this. Longitudes come through Self(), so the class
    // decides what is stored.
    SystemRecord Record() const { return {GetSystems(), labels_, this->precision_, Self().Longitudes()}; }

    static ComPtr<Class> FromRecord(SystemRecord record) {
        auto made = Create<Class>();
        made->Put(record.systems);
        made->labels_ = std::move(record.labels);
        // Follows Put(), because longitudes are set only where there is a definition. The
        // precision comes after it, so the recorded one stands whatever PutLongitudes() did.
        if (made->definition_ && HasValue(record.longitudes.left)) Check(made->PutLongitudes(record.longitudes));
        made->precision_ = record.precision;
        return made;
    }

    // Defaults for what a document did not tell. Those of x and y depend on the definition.
    void CompletePrecision() {
        Precision& precision = this->precision_;
        // Kept aside so that setting default resolutions cannot alter tolerances the document
        // gave. A given tolerance of 0.5 is put back afterwards, and HasValue() then spares it
        // from the default. Missing tolerances are set last, when the resolutions are complete.
        const auto tolerances = precision.tolerances;
        if (definition_ && !precision.grid.HasXY()) Check(this->SetDefaultXYResolution());
        if (!precision.grid.z) Check(this->SetDefaultZResolution());
        if (!precision.grid.m) Check(this->SetDefaultMResolution());
        precision.tolerances = tolerances;
        for (const Ordinate axis : kOrdinates) {
            if (!HasValue(precision.Tolerance(axis))) this->SetDefaultTolerance(axis);
        }
    }
};

}  // namespace ZEPH
