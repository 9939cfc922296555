// A transformation between two geographic coordinate systems on different datums, for programs. Fifteen classes are
// one template; what sets a class apart stands in its row of GeoTransformations.cpp.
//
// The object holds an immutable definition, and each change makes a new one. All that was known of the old one, its
// code and its loaded grid, goes with it.

#pragma once

#include <array>
#include <cmath>
#include <concepts>
#include <utility>

#include "platform/base/Text.h"
#include "platform/xml/XmlData.h"
#include "projection/base/DataFiles.h"
#include "projection/base/Lazy.h"
#include "runtime/ClassTable.h"
#include "spatialref/systems/CoordinateSystem.h"
#include "spatialref/systems/NewReference.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "spatialref/datum/DatumShift.h"
#include "zeph/ClassIds.h"

namespace ZEPH {

struct MethodClass {
    ClassInfo info;
    uint16_t notOfClass;                  // the text for an object of another class; 0: this one is for any method
    GeogTranHandle (*initial)();          // what a new object is
    int32_t firstDocument = 0;            // older documents cannot hold the class
    int32_t offeredFrom = firstDocument;  // and programs are told so for these

    constexpr bool IsForAnyMethod() const { return notOfClass == 0; }
};

inline constexpr Failure kEmptyTransformation = GeneralFailure(470);
inline constexpr Failure kGridNameTooLong = GeneralFailure(468);

// The stored forms of a definition. A call that cannot do its work throws FailedCall.
void SaveTransformation(IStream& stream, const GeogTranHandle& definition, const MethodClass& method);
GeogTranHandle LoadTransformation(IStream& stream, const MethodClass& method);
void WriteTransformation(IXMLSerializeData& data, const GeogTranHandle& definition);
GeogTranHandle ReadTransformation(IXMLSerializeData& data, const MethodClass& method);  // null: it says nothing

// Whether documents would hold the same for both, which may be null.
bool AreStoredAlike(const GeogTranHandle& a, const GeogTranHandle& b);

// Whether the data file can be had. One that was missing is looked for once more.
bool FindsGrid(const projection::Transformation& definition);

// Posts what there is to tell about a data file that cannot be had, keeps it for whoever asks the thread's environment,
// and answers TRANSFORMATION_E_DATA_FILE.
HRESULT ReportMissingFile(const ClassInfo& reporter, const projection::Transformation& definition);

template <const MethodClass& kMethod, class... Interfaces>
class GeoTransformation final
    : public DatumShiftLayer<Object<GeoTransformation<kMethod, Interfaces...>, Interfaces..., ITransformationGEN,
                                    IPersistStream, IClone, IGeoTransformationImpl, IXMLSerialize, IXMLVersionSupport,
                                    ISpatialReferenceAuthority, ISpatialReferenceInfo, ITransformationProperties,
                                    IDatumTransformationInfo, IGeometryApartmentDetector, IDatumShift>> {
    using GeogTran = projection::GeogTran;

public:
    static constexpr ClassInfo kClass = kMethod.info;

    GeoTransformation() : definition_(kMethod.initial()) {}
    explicit GeoTransformation(GeogTranHandle definition) : definition_(std::move(definition)) {}
    GeoTransformation(const GeoTransformation& other) : definition_(other.definition_), ends_(other.ends_) {}

    // IDatumShift

    GeogTranHandle Definition() const override { return definition_; }
    DatumEnds Ends() const override {
        return definition_ ? DatumEnds{definition_->from, definition_->to} : DatumEnds{};
    }
    int32_t FirstDocument() const override { return kMethod.firstDocument; }
    ComPtr<IGeoTransformation> Twin() const override { return Create<GeoTransformation>(*this); }

    // Fails as long as the data file is missing: points that are not shifted would be wrong and look right.
    HRESULT Shift(TransformDirection direction, std::span<WKSPoint> points, std::span<double> heights,
                  bool sparesPoles) override {
        return WithDefinition<IGeoTransformation>([&](const GeogTran& now) {
            if (LacksGrid(now)) return ReportMissingFile(kClass, now);
            ShiftBy(now, direction, points, heights, sparesPoles);
            return S_OK;
        });
    }

    // IGeoTransformation

    HRESULT GetName(BSTR* name) override {
        return GiveOwn(name, [](const GeogTran& now) { return std::string_view(now.name); });
    }
    HRESULT PutName(const char16_t* name) override {
        return WithDefinition<IGeoTransformation>([&](const GeogTran& now) {
            const std::string newName = ToUtf8(name ? name : u"");
            return Become(MakeGeogTran(newName, now.from, now.to, now.method, ParametersOf(now)), ends_);
        });
    }
    HRESULT GetSpatialReferences(ISpatialReference** from, ISpatialReference** to) override {
        return GiveEnds(from, to, [](const ComPtr<ISpatialReference>& end) { return end; });
    }
    HRESULT PutSpatialReferences(ISpatialReference* from, ISpatialReference* to) override {
        if (!from || !to) return E_POINTER;
        return WithDefinition<IGeoTransformation>([&](const GeogTran& now) -> HRESULT {
            const DatumEnds systems = SystemsBelow(from, to);
            if (!systems.from) return E_POINTER;
            return Become(MakeGeogTran(now.name, systems.from, systems.to, now.method, ParametersOf(now)), {from, to});
        });
    }

    // IGridTransformation

    HRESULT PutGridDatasetName(const char16_t* name) {
        return WithDefinition<IGridTransformation>([&](const GeogTran& now) {
            const std::string file = ToUtf8(name ? name : u"");
            if (file.size() >= projection::kMaxName) {
                return this->template Report<IGridTransformation>(kGridNameTooLong);
            }
            projection::AllowDataFile(file);
            auto parameters = ParametersOf(now);
            parameters[projection::kDatasetIndex] = projection::MakeParameter(file, 0);
            return Become(MakeGeogTran(now.name, now.from, now.to, now.method, parameters), ends_);
        });
    }
    HRESULT GetGridDatasetName(BSTR* name) {
        return GiveOwn(name, [](const GeogTran& now) { return std::string_view(now.dataset); });
    }
    HRESULT LoadGridConstants() {
        if (!definition_) return this->template Report<IGridTransformation>(kEmptyTransformation);
        return LoadConstants();
    }
    HRESULT UnloadGridConstants() {
        return WithDefinition<IGridTransformation>([&](const GeogTran& now) {
            UnloadGrid(now);
            return S_OK;
        });
    }

    // The numbers of the methods

    HRESULT GetTranslation(double* dx, double* dy, double* dz) { return Get(0, dx, dy, dz); }
    HRESULT PutTranslation(double dx, double dy, double dz) { return Put(0, dx, dy, dz); }
    HRESULT GetParameters(double* dx, double* dy, double* dz, double* rx, double* ry, double* rz, double* scale) {
        return Get(0, dx, dy, dz, rx, ry, rz, scale);
    }
    HRESULT PutParameters(double dx, double dy, double dz, double rx, double ry, double rz, double scale) {
        return Put(0, dx, dy, dz, rx, ry, rz, scale);
    }
    HRESULT GetParameters(double* dx, double* dy, double* dz, double* rx, double* ry, double* rz, double* scale,
                          double* px, double* py, double* pz) {
        return Get(0, dx, dy, dz, rx, ry, rz, scale, px, py, pz);
    }
    HRESULT PutParameters(double dx, double dy, double dz, double rx, double ry, double rz, double scale, double px,
                          double py, double pz) {
        return Put(0, dx, dy, dz, rx, ry, rz, scale, px, py, pz);
    }
    HRESULT GetRotation(double* rotation) { return Get(5, rotation); }
    HRESULT GetOffsets(double* longitudeOffset, double* latitudeOffset) {
        return Get(10, longitudeOffset, latitudeOffset);
    }
    HRESULT PutOffsets(double longitudeOffset, double latitudeOffset) {
        return Put(10, longitudeOffset, latitudeOffset);
    }

    // IGeoTransformationImpl, IDatumTransformationInfo, ITransformationProperties

    HRESULT GetDefinition(const void** definition) override { return Give(definition, definition_.get()); }
    HRESULT GetPrimeMeridianShift(double* degrees) override {
        if (!degrees) return E_POINTER;
        return WithDefinition<IGeoTransformation>(
            [&](const GeogTran&) { return Give(degrees, Ends().PrimeMeridianShift()); });
    }
    HRESULT GetLibrarySpatialReferences(IGeographicCoordinateSystem** from, IGeographicCoordinateSystem** to) override {
        return GiveEnds(from, to, [](const ComPtr<ISpatialReference>& end) { return GeographicSystemOf(end.Get()); });
    }
    HRESULT LoadConstants() override {
        if (!definition_) return S_OK;
        return AtBoundary([&] { return FindsGrid(*definition_) ? S_OK : ReportMissingFile(kClass, *definition_); });
    }
    HRESULT GetCoordinateDimension(uint32_t* dimension) override { return Give(dimension, 2u); }

    // ISpatialReferenceInfo, ISpatialReferenceAuthority

    HRESULT GetAlias(BSTR*) override { return E_NOTIMPL; }
    HRESULT GetAbbreviation(BSTR*) override { return E_NOTIMPL; }
    HRESULT GetRemarks(BSTR*) override { return E_NOTIMPL; }
    HRESULT GetFactoryCode(int32_t* code) override { return Give(code, definition_ ? definition_->code : 0); }

    HRESULT GetAuthorityName(BSTR* name) override {
        return GiveOwn(name, [](const GeogTran& now) { return AuthorityOf(now).name; });
    }
    HRESULT GetAuthorityVersion(BSTR* version) override {
        return GiveOwn(version, [](const GeogTran& now) { return AuthorityOf(now).version; });
    }
    HRESULT GetAuthorityCode(int32_t* code) override {
        if (!code) return E_POINTER;
        return WithDefinition<ISpatialReferenceAuthority>(
            [&](const GeogTran& now) { return Give(code, AuthorityOf(now).code); });
    }
    HRESULT SetAuthority(const char16_t* name, int32_t code, const char16_t* version) override {
        if (!definition_) return this->template Report<ISpatialReferenceAuthority>(kNothingToName);
        return WithDefinition<ISpatialReferenceAuthority>([&](const GeogTran& now) {
            return Become(WithAuthority(now, ChangeAuthority(AuthorityOf(now), name, code, version)), ends_);
        });
    }

    // IClone. Only the classes of the methods hand out copies.

    HRESULT Clone(IClone** copy) override {
        if (copy) *copy = nullptr;
        if (kMethod.IsForAnyMethod()) return E_NOTIMPL;
        return GiveObject(copy, [&] { return Create<GeoTransformation>(*this); });
    }
    HRESULT Assign(IClone* source) override {
        return WithOther(source, [&](const GeogTranHandle& theirs) { return Become(theirs, {}); });
    }
    HRESULT IsEqual(IClone* other, VARIANT_BOOL* equal) override {
        if (equal) *equal = VARIANT_FALSE;
        return WithOther(other, [&](const GeogTranHandle& theirs) {
            return AnswerOptional(equal, IsSingle(other) && AreStoredAlike(definition_, theirs));
        });
    }
    HRESULT IsIdentical(IClone* other, VARIANT_BOOL* identical) override {
        if (kMethod.IsForAnyMethod()) return E_NOTIMPL;
        return AnswerOptional(identical, Query<IUnknown>(other) == Query<IUnknown>(static_cast<IClone*>(this)));
    }

    // Stored forms, and the documents that can hold them

    HRESULT GetClassID(GUID* classId) override { return Give(classId, kClass.classId); }
    HRESULT IsDirty() override { return S_OK; }
    HRESULT Load(IStream* stream) override {
        if (!stream) return E_POINTER;
        return AtBoundary([&] { return Become(LoadTransformation(*stream, kMethod), {}); });
    }
    HRESULT Save(IStream* stream, int32_t) override {
        if (!stream) return E_POINTER;
        return WithDefinition<IPersistStream>([&](const GeogTran&) {
            SaveTransformation(*stream, definition_, kMethod);
            return S_OK;
        });
    }
    HRESULT GetSizeMax(uint64_t* size) override { return Give(size, projection::kMaxText + 1); }
    HRESULT Serialize(IXMLSerializeData* data) override {
        if (!data) return E_POINTER;
        return WithDefinition<IXMLSerialize>([&](const GeogTran&) {
            WriteTransformation(*data, definition_);
            return S_OK;
        });
    }
    HRESULT Deserialize(IXMLSerializeData* data) override {
        if (!data) return E_POINTER;
        return AtBoundary([&] {
            auto read = ReadTransformation(*data, kMethod);
            return read ? Become(std::move(read), {}) : S_OK;
        });
    }
    HRESULT GetMinimumNamespace(BSTR* xmlNamespace) override {
        return GiveText(xmlNamespace, [] { return std::u16string_view(NamespaceOfVersion(kXmlVersion92)); });
    }
    HRESULT IsSupportedAtVersion(int32_t documentVersion, VARIANT_BOOL* isSupported) {
        return Give(isSupported, ToVariantBool(documentVersion >= kMethod.offeredFrom));
    }
    HRESULT ConvertToSupportedObject(int32_t, IUnknown** object) { return Give(object, nullptr); }

private:
    using References = std::array<ComPtr<ISpatialReference>, 2>;

    // All that needs a definition comes here.
    template <class I, class Work>
    HRESULT WithDefinition(Work&& work) {
        if (!definition_) return this->template Report<I>(kEmptyTransformation);
        return AtBoundary([&, now = definition_] { return work(*now); });
    }
    HRESULT Become(GeogTranHandle definition, const References& ends) {
        if (!definition) return E_INVALIDARG;
        definition_ = std::move(definition);
        ends_ = ends;
        ownEnds_.Reset();
        return S_OK;
    }

    template <class Make>
    HRESULT GiveOwn(BSTR* text, Make&& make) {
        if (!text) return E_POINTER;
        *text = nullptr;
        return WithDefinition<IGeoTransformation>(
            [&](const GeogTran& now) { return GiveText(text, [&] { return make(now); }); });
    }

    template <class I, class Choose>
    HRESULT GiveEnds(I** from, I** to, Choose&& choose) {
        if (!from || !to) return E_POINTER;
        *from = *to = nullptr;
        return WithDefinition<IGeoTransformation>([&](const GeogTran& now) {
            const auto make = [&]() -> References {
                return {Query<ISpatialReference>(NewReference({now.from, nullptr})),
                        Query<ISpatialReference>(NewReference({now.to, nullptr}))};
            };
            const References& ends = ends_[0] ? ends_ : ownEnds_.Get(make);
            ComPtr<I> chosen[] = {choose(ends[0]), choose(ends[1])};
            *from = chosen[0].Detach();
            *to = chosen[1].Detach();
            return S_OK;
        });
    }

    template <std::same_as<double>... Numbers>
    HRESULT Get(size_t position, Numbers*... numbers) {
        if (!(numbers && ...)) return E_POINTER;
        return WithDefinition<IGeoTransformation>([&](const GeogTran& now) {
            ((*numbers = now.values[position++]), ...);
            return (HasValue(*numbers) && ...) ? S_OK : E_FAIL;  // an object can hold another method than its own
        });
    }
    template <std::same_as<double>... Numbers>
    HRESULT Put(size_t position, Numbers... numbers) {
        if (!(std::isfinite(numbers) && ...)) return E_INVALIDARG;  // no document could hold them
        return WithDefinition<IGeoTransformation>([&](const GeogTran& now) {
            auto parameters = ParametersOf(now);
            for (const double number : {numbers...}) {
                auto& parameter = parameters[position++];
                if (!parameter) return E_FAIL;
                parameter = projection::MakeParameter(parameter->name, number);
            }
            return Become(MakeGeogTran(now.name, now.from, now.to, now.method, parameters), ends_);
        });
    }

    // The class of a method takes only its like. `work` gets the other's definition, null where it has none.
    template <class Work>
    HRESULT WithOther(IClone* other, Work&& work) {
        if (!other) return E_POINTER;
        if (!Query<IPersistStream>(other)) {
            return kMethod.IsForAnyMethod() ? E_INVALIDARG : this->template Report<IClone>(kNotPersistent);
        }
        if (!kMethod.IsForAnyMethod() && !Own<GeoTransformation>(other)) {
            return this->template Report<IClone>(InvalidArgument(kMethod.notOfClass));
        }
        const auto shift = Query<IDatumShift>(other);
        return AtBoundary([&] { return work(shift ? shift->Definition() : nullptr); });
    }

    static bool LacksGrid(const GeogTran& now) { return LoadGrid(now) == projection::GridState::Unavailable; }

    GeogTranHandle definition_;
    References ends_;                       // as callers have put them
    projection::Lazy<References> ownEnds_;  // else: the definition's own
};

}  // namespace ZEPH
