// Datum transformations by code and text, and the ones that a program chooses.

#include "platform/foundation/Containers.h"
#include "spatialref/systems/CoordinateSystem.h"
#include "spatialref/environment/SpatialReferenceEnvironment.h"
#include "spatialref/datum/HeightTransformations.h"

namespace ZEPH {

using projection::GeogTran;

static constexpr Failure kNoGeographicSystems = InvalidArgument(447);

// By code and text

template <class I>
static HRESULT GiveTransformation(GeogTranHandle definition, I** transformation) {
    if (!definition) {
        return PostError(SpatialReferenceEnvironment::kClass, ISpatialReferenceFactory::Id, kNoGeoTransformation);
    }
    *transformation = NewGeoTransformation(std::move(definition)).Detach();
    return *transformation ? S_OK : E_FAIL;
}

HRESULT SpatialReferenceEnvironment::CreateGeoTransformation(int32_t code, ITransformation** transformation) {
    if (!transformation) return E_POINTER;
    *transformation = nullptr;
    return AtBoundary([&] { return GiveTransformation(projection::ByCode<GeogTran>(code), transformation); });
}

HRESULT SpatialReferenceEnvironment::CreateGeoTransformationFromText(const char16_t* text,
                                                                     IGeoTransformation** transformation) {
    if (!text || !transformation) return E_POINTER;
    *transformation = nullptr;
    return AtBoundary([&] { return GiveTransformation(projection::FromText<GeogTran>(ToUtf8(text)), transformation); });
}

// Lists

HRESULT SpatialReferenceEnvironment::CreatePredefinedGeoTransformations(IObjectSet** transformations) {
    return GiveObject(transformations, [&] {
        const auto all = ComPtr<IObjectSet>::Adopt(new ObjectSet);
        for (const int code : projection::Codes(projection::kGeographicTransformation)) {
            const auto transformation = NewGeoTransformation(projection::ByCode<GeogTran>(code));
            // A code that gives no object is left out instead of failing the whole list.
            if (transformation) Check(all->Add(transformation.Get()));
        }
        ComPtr<IObjectArray> custom;
        int32_t count = 0;
        // A broken file of the user's does not take the registry's transformations with it.
        if (GetCustomTransformations(custom.Receive()) == E_OUTOFMEMORY) throw std::bad_alloc();
        // If custom stays null, count stays 0 and the loop below adds nothing, so the set then
        // holds the registry's transformations alone.
        if (custom) Check(custom->GetCount(&count));
        for (int32_t i = 0; i < count; ++i) {
            ComPtr<IUnknown> transformation;
            Check(custom->GetElement(i, transformation.Receive()));
            Check(all->Add(transformation.Get()));
        }
        return all;
    });
}

HRESULT SpatialReferenceEnvironment::GetCachedGeoTransformations(IObjectSet** transformations) {
    return GiveObject(transformations, [&] {
        StayWithThread();
        // Built on the first call and kept for later ones, which get the same object and not a
        // copy: what one caller adds to it, the next one sees.
        if (!geoTransformations_) Check(CreatePredefinedGeoTransformations(geoTransformations_.Receive()));
        // The shared set has one reading position, so it goes back to the start before each
        // handover.
        geoTransformations_->Reset();
        return geoTransformations_;
    });
}

// Between two systems

static DatumEnds RequireSystems(ISpatialReference* from, ISpatialReference* to) {
    DatumEnds systems = SystemsBelow(from, to);
    // A set from stands for both ends. Otherwise the error is posted and thrown as FailedCall, so
    // the callers need no test of their own.
    if (systems.from) return systems;
    throw FailedCall{
        PostError(SpatialReferenceEnvironment::kClass, ISpatialReferenceFactoryImpl::Id, kNoGeographicSystems)};
}

HRESULT SpatialReferenceEnvironment::GetGeoTransformationBetween(VARIANT_BOOL vertical, ISpatialReference* from,
                                                                 ISpatialReference* to, IUnknown*,
                                                                 ITransformation** transformation,
                                                                 TransformDirection* direction) {
    if (!transformation || !direction) return E_POINTER;
    *transformation = nullptr;
    *direction = TransformDirection::Forward;
    return AtBoundary([&] {
        const DatumEnds systems = RequireSystems(from, to);
        // Heights come first, but only if asked for and if both systems have a vertical part. When
        // no height transformation is found, the search goes on with the datums.
        if (vertical && SystemsOf(from).vertical && SystemsOf(to).vertical) {
            DatumStep found = HeightTransformationBetween(from, to);
            *direction = found.direction;
            *transformation = found.transformation.Detach();
            if (*transformation) return S_OK;
        }
        // What the program has chosen goes before the default. A choice without steps means that
        // nothing is to be done: it ends the search with S_FALSE and a null transformation.
        // NewDefault gets its turn only where nothing was chosen.
        DirectedTransformation found = choices_.FindChosen(systems);
        if (HasNoSteps(found.transformation.Get())) return S_FALSE;
        if (!found.transformation) found = NewDefault(systems);
        *direction = found.direction;
        *transformation = found.transformation.Detach();
        return *transformation ? S_OK : S_FALSE;
    });
}

HRESULT SpatialReferenceEnvironment::GetDefaultGeoTransformation(ISpatialReference* from, ISpatialReference* to,
                                                                 IGeoTransformation** transformation) {
    if (!from || !to || !transformation) return E_POINTER;
    *transformation = nullptr;
    // The choices of the program are not asked here. There is no direction to hand back either, so
    // RunningForward has to give a transformation that runs from the first system to the second.
    return AtBoundary([&] {
        *transformation = RunningForward(NewDefault(RequireSystems(from, to))).Detach();
        return *transformation ? S_OK : S_FALSE;
    });
}

// What the program has chosen

HRESULT SpatialReferenceEnvironment::GetOperationSet(IGeoTransformationOperationSet** operations) {
    return GiveObject(operations, [&] {
        StayWithThread();
        // Hands out the live set of choices_, not a copy, so a change made to it counts in the
        // next FindChosen.
        return ComPtr<IGeoTransformationOperationSet>(&choices_.Chosen());
    });
}

HRESULT SpatialReferenceEnvironment::GetOperationSetCopy(IGeoTransformationOperationSet** operations) {
    return GiveObject(operations, [&] {
        auto copy = Create<GeoTransformationOperationSet>();
        Check(choices_.Chosen().CopyTo(copy.Get()));
        return copy;
    });
}

HRESULT SpatialReferenceEnvironment::SetOperationSetCopy(IGeoTransformationOperationSet* operations) {
    if (!operations) return E_POINTER;
    return AtBoundary([&]() -> HRESULT {
        StayWithThread();
        const auto source = Query<IGeoTransformationOperationSet2>(operations);
        if (!source) return E_NOINTERFACE;
        // The live set from GetOperationSet cannot be its own source and is refused.
        if (Own<GeoTransformationOperationSet>(operations) == &choices_.Chosen()) return E_FAIL;
        // The new choices go into a separate set first. If the source fails, Check throws before
        // RemoveAll and the present choices stay as they are.
        const auto copy = Create<GeoTransformationOperationSet>();
        Check(source->CopyTo(copy.Get()));
        choices_.Chosen().RemoveAll();
        return copy->CopyTo(&choices_.Chosen());
    });
}

}  // namespace ZEPH
