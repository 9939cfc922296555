/*
 * Holds one geometry and turns it into a GML element or back, with one template serving five
 * geometry types. A geometry is put and then written, or read from an element and then fetched.
 * The type in the template's argument decides what may be written and what is asked of the reader.
 */
#include "serialize/gml/GmlGeometry.h"

#include "geometry/base/GeometryObject.h"
#include "platform/com/Give.h"
#include "runtime/ClassTable.h"
#include "zeph/Streams.h"

namespace ZEPH {

template <const GmlClass& kOwn>
HRESULT GMLGeometry<kOwn>::PutGeometry(IGeometry* geometry) {
    // Any type is accepted here; WriteElement is where a wrong one is refused.
    if (!geometry) return E_POINTER;
    geometry_ = geometry;
    return S_OK;
}

template <const GmlClass& kOwn>
HRESULT GMLGeometry<kOwn>::GetGeometry(IGeometry** geometry) {
    // The caller receives a reference of its own, or null with S_OK when nothing has been put or
    // read.
    if (!geometry) return E_POINTER;
    *geometry = ComPtr<IGeometry>(geometry_).Detach();
    return S_OK;
}

template <const GmlClass& kOwn>
HRESULT GMLGeometry<kOwn>::GetSrsNameForm(SrsNameForm* form) {
    return Give(form, form_);
}

static void WriteTo(IXMLWriter& writer, std::string_view markup) {
    ComPtr<IUnknown> output;
    Check(writer.GetOutputStream(output.Receive()));
    const auto stream = RequiredInterface<ISequentialStream>(output);
    while (!markup.empty()) {
        uint32_t written = 0;
        // At most 2^30 bytes go in one call, so the size fits 32 bits. Markup of 2.5 GiB takes at
        // least three.
        const auto size = static_cast<uint32_t>(std::min<size_t>(markup.size(), 1u << 30));
        Check(stream->Write(markup.data(), size, &written));
        // Zero would repeat the loop forever, and more than was offered would cut beyond the end.
        // A short write is fine: the rest follows in the next round.
        if (written == 0 || written > size) throw FailedCall{E_FAIL};
        markup.remove_prefix(written);
    }
}

template <const GmlClass& kOwn>
HRESULT GMLGeometry<kOwn>::WriteElement(IUnknown* target, IOptionSet* options, IXMLSerializeFlags* flags) {
    const auto writer = Query<IXMLWriter>(target);
    if (!writer) return E_INVALIDARG;
    return AtBoundary([&] {
        if (!geometry_ || GeometryTypeOf(*geometry_) != kOwn.type) {
            return PostError(kClass, IGMLGeometry::Id, E_FAIL, u"No geometry of this element's own type has been put.");
        }
        const GmlSettings settings(kClass, options, flags);
        // Envelopes go through the writer itself, the other types as finished markup sent to its
        // stream.
        if constexpr (kOwn.type == GeometryTypeCode::Envelope) WriteGmlEnvelope(*writer, *geometry_, settings);
        else WriteTo(*writer, GmlOf(*geometry_, settings));
        return S_OK;
    });
}

template <const GmlClass& kOwn>
HRESULT GMLGeometry<kOwn>::ReadElement(IXMLReader* reader, IOptionSet* options, IXMLSerializeFlags* flags) {
    // Cleared before the first check, so a failed read never leaves the previous geometry behind.
    geometry_ = nullptr;
    form_ = SrsNameForm::None;
    if (!reader) return E_POINTER;
    return AtBoundary([&] {
        geometry_ = ReadGml(*reader, kOwn.type, GmlSettings(kClass, options, flags), form_);
        return S_OK;
    });
}

// The classes

static constexpr const char16_t* kNoHelp = u"\"\"";

// These constants are template arguments by reference, so they need static storage.
static constexpr GmlClass kPoint{{CLSID_GMLPoint, u"GMLPoint", u"\"zeph.GMLPoint\"", kNoHelp}, GeometryTypeCode::Point};
static constexpr GmlClass kMultiPoint{{CLSID_GMLMultiPoint, u"GMLMultiPoint", u"\"zeph.GMLMultiPoint\"", kNoHelp},
                                      GeometryTypeCode::Multipoint};
static constexpr GmlClass kEnvelope{{CLSID_GMLEnvelope, u"GMLEnvelope", u"\"zeph.GMLEnvelope\"", kNoHelp},
                                    GeometryTypeCode::Envelope};
static constexpr GmlClass kPolygon{{CLSID_GMLPolygon, u"GMLPolygon", u"\"zeph.GMLPolygon\"", kNoHelp},
                                   GeometryTypeCode::Polygon};
static constexpr GmlClass kPolyline{{CLSID_GMLPolyline, u"GMLPolyline", nullptr, nullptr}, GeometryTypeCode::Polyline};

// Naming the row instantiates the template, whose member bodies are defined in this file.
const ClassRow kGMLPointClass = RowOf<GMLGeometry<kPoint>>();
const ClassRow kGMLMultiPointClass = RowOf<GMLGeometry<kMultiPoint>>();
const ClassRow kGMLEnvelopeClass = RowOf<GMLGeometry<kEnvelope>>();
const ClassRow kGMLPolygonClass = RowOf<GMLGeometry<kPolygon>>();
const ClassRow kGMLPolylineClass = RowOf<GMLGeometry<kPolyline>>();

}  // namespace ZEPH
