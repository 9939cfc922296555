/*
 * Makes parameter objects, changes their name or value and delivers lists of them. PutValue and
 * PutName both lead to Change, which builds a new definition and installs it with Become. A
 * ParameterList may have empty places; MakeObjects closes these gaps for the functions that fill a
 * plain array, an existing SAFEARRAY or a new one. Ownership passes to the receiver through
 * Detach.
 */
#include "spatialref/components/Parameter.h"

#include <array>

namespace ZEPH {

const ClassRow kParameterClass = RowOf<Parameter>();

// Unlike a new datum, a new parameter already has a definition, so its value can be changed at
// once.
Parameter::Parameter() : Component(projection::MakeParameter("new parameter", 0), 0) {}
Parameter::Parameter(Definition definition, int32_t code) : Component(std::move(definition), code) {}
// Copies the Component part only; belongsToSystem_ is not taken over from the original.
Parameter::Parameter(const Parameter& other) : Component(other) {}
Parameter::~Parameter() = default;

ComPtr<Parameter> Parameter::OfSystem(Definition definition) {
    auto parameter = Create<Parameter>(std::move(definition));
    parameter->belongsToSystem_ = true;
    return parameter;
}

// IParameterEdit

HRESULT Parameter::Change(std::string_view name, double value) {
    return AtBoundary([&]() -> HRESULT {
        Definition made = projection::MakeParameter(name, value);
        if (!made) return E_INVALIDARG;
        // The new definition is made from name and value alone, so the authority has to be carried
        // over.
        if (Current().authority) made = WithAuthority(*made, *Current().authority);
        // Must come before the move, which leaves made empty.
        const int32_t code = CodeOfSame(made);
        Become(std::move(made), code);
        return S_OK;
    });
}

HRESULT Parameter::PutValue(double value) { return Change(Current().name, value); }

HRESULT Parameter::PutName(const char16_t* name) {
    if (!name) return E_POINTER;
    // The conversion of the name can throw before Change sets up its own boundary.
    return AtBoundary([&] { return Change(ToUtf8(name), Current().value); });
}

// IRQDisplayName

HRESULT Parameter::GetDisplayName(BSTR* name) {
    return GiveText(name, [&] { return DisplayName(Current()); });
}

// Lists

using ParameterObjects = std::array<ComPtr<Parameter>, projection::kParameterCount>;

// Fills objects from the front: parameters in places 0 and 3 become objects 0 and 1, and the count
// is 2.
static size_t MakeObjects(const projection::ParameterList& list, bool ofSystem, ParameterObjects& objects) {
    size_t count = 0;
    for (const auto& parameter : list) {
        if (parameter) objects[count++] = ofSystem ? Parameter::OfSystem(parameter) : Create<Parameter>(parameter);
    }
    return count;
}

HRESULT GiveParameters(IParameter** parameters, const projection::ParameterList& list, bool ofSystem) {
    if (!parameters) return E_POINTER;
    // Cleared first, so that the caller finds nulls and no stray pointers if making the objects
    // fails.
    std::fill_n(parameters, projection::kParameterCount, nullptr);
    return AtBoundary([&] {
        ParameterObjects objects;
        MakeObjects(list, ofSystem, objects);
        // Starts only when all objects exist; an exception before this releases those already
        // made. Unused places detach as null.
        for (size_t i = 0; i < objects.size(); ++i) parameters[i] = objects[i].Detach();
        return S_OK;
    });
}

HRESULT GiveParameters(SAFEARRAY** parameters, const projection::ParameterList& list) {
    if (!parameters || !*parameters) return E_POINTER;
    const SAFEARRAY& array = **parameters;
    const bool holdsObjects = array.type == VT_UNKNOWN || array.type == VT_DISPATCH;
    const bool hasRoom = array.data && array.elements >= projection::kParameterCount;
    if (array.dimensions != 1 || !holdsObjects || !hasRoom) return E_INVALIDARG;
    IParameter* made[projection::kParameterCount];
    // The new objects are made before the array is touched, so a failure leaves its contents in
    // place.
    const HRESULT result = GiveParameters(made, list, true);
    if (Failed(result)) return result;
    for (size_t i = 0; i < projection::kParameterCount; ++i) {
        IUnknown*& index = static_cast<IUnknown**>(array.data)[i];
        // The array owns a reference to what it holds, which must be given up before the element
        // is overwritten, also when the new one is null.
        if (index) index->Release();
        index = made[i];
    }
    return S_OK;
}

SAFEARRAY* NewParameterArray(const projection::ParameterList& list) {
    ParameterObjects objects;
    const size_t count = MakeObjects(list, false, objects);
    ArrayHolder array(VT_UNKNOWN, static_cast<uint32_t>(count));
    for (size_t i = 0; i < count; ++i) {
        // The cast by way of IParameter picks one IUnknown among those that Parameter inherits
        // through its interfaces.
        static_cast<IUnknown**>(array->data)[i] = static_cast<IParameter*>(objects[i].Detach());
    }
    return array.Detach();
}

}  // namespace ZEPH
