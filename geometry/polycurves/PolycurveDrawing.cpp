// Polylines and polygons for drawing: as records of integer points, and as plain arrays.

#include "geometry/drawing/DrawingRecords.h"
#include "geometry/points/Envelope.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/RingGaps.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "runtime/ThreadSettings.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"

namespace ZEPH {

// What shows of the geometry; null when nothing does. Lines end a little outside of the clip, so that nobody sees them end.
static ComPtr<PolyBase> Visible(PolyBase& polycurve, IGeometry* clipOnAnyMap) {
    if (!clipOnAnyMap) return ComPtr<PolyBase>(&polycurve);
    ComPtr<IGeometry> clip(clipOnAnyMap);
    if (!SpatialReferencesMatch(polycurve.This(), clipOnAnyMap)) {
        ComPtr<IClone> copy;
        Check(RequiredInterface<IClone>(clipOnAnyMap)->Clone(copy.Receive()));
        clip = RequiredInterface<IGeometry>(copy);
        Check(clip->Project(polycurve.Reference()));
    }
    const WKSEnvelope window = ExtentOf(clip.Get()), extent = polycurve.Extent();
    if (IsEmpty(window) || IsEmpty(extent)) return ComPtr<PolyBase>(&polycurve);
    const WKSEnvelope wider = Expanded(window, 0.05 * Width(window), 0.05 * Height(window));
    if (!Intersects(wider, extent)) return nullptr;
    const bool isPolygon = GeometryTypeOf(*clip) == GeometryTypeCode::Polygon;
    const bool isWhole = wider.xMin <= extent.xMin && wider.yMin <= extent.yMin && wider.xMax >= extent.xMax &&
                         wider.yMax >= extent.yMax;
    if (isWhole && !isPolygon) return ComPtr<PolyBase>(&polycurve);

    VARIANT_BOOL isSimple = VARIANT_FALSE;
    Check(polycurve.IsKnownSimple(&isSimple));
    auto shown = NewPolycurve(CopyOf(polycurve.View()), polycurve.Reference(),
                              isSimple ? PolyBase::Simplicity::Known : PolyBase::Simplicity::Unknown);
    Check(shown->Simplify());
    if (isPolygon) {
        ComPtr<IGeometry> common;
        const auto dimension = polycurve.IsPolygon() ? GeometryDimension::Areas : GeometryDimension::Curves;
        Check(shown->Intersect(clip.Get(), dimension, common.Receive()));
        return ComPtr<PolyBase>(OwnPolycurve(common.Get()));
    }
    const auto envelope = Create<Envelope>();
    Check(envelope->PutCoords(wider.xMin, wider.yMin, wider.xMax, wider.yMax));
    Check(envelope->PutSpatialReference(polycurve.Reference()));
    Check(shown->Clip(envelope.Get()));
    return shown;
}

// What a device shows as half a pixel; -1 without one.
static double HalfPixel(ITransformation* display) {
    if (!display) return -1;
    RequirePlane(*display);
    const WKSPoint pixels[] = {{0, 0}, {0.5, 0}, {0, 0.5}};
    WKSPoint onMap[3];
    Check(display->TransformCoordinates(TransformDirection::Reverse, 3, &pixels[0].x, &onMap[0].x));
    return std::max(Distance(onMap[0], onMap[1]), Distance(onMap[0], onMap[2]));
}

// So many bytes of a drawing, or vertices with curves, that an area comes in pieces.
static size_t MostUndiced() { return size_t{8} * static_cast<size_t>(ThreadSettings::Current().cMaxNoDiceLimit); }

// IWin32Shape, IWin32Shape2

HRESULT PolyBase::QueryWin32Shape(ITransformation* display, IGeometry* clip, uint32_t* size, uint8_t** buffer,
                                  VARIANT_BOOL orient, VARIANT_BOOL* dice) {
    return QueryWin32ShapeToFill(VARIANT_FALSE, display, clip, size, buffer, orient, dice);
}

// `dice` asks for trapezoids in the place of a large area, and tells whether they came.
HRESULT PolyBase::QueryWin32ShapeToFill(VARIANT_BOOL fill, ITransformation* display, IGeometry* clip, uint32_t* size,
                                        uint8_t** buffer, VARIANT_BOOL orient, VARIANT_BOOL* dice) {
    if (!size || !buffer) return E_POINTER;
    const bool dices = dice && *dice && isPolygon_ && ThreadSettings::Current().dicePolygons;
    if (dice) *dice = VARIANT_FALSE;
    return AtBoundary([&] {
        const ToleranceScope tolerances(This());
        ComPtr<PolyBase> shown(&WithoutGaps(*this));
        const bool cutsItself = ThreadSettings::Current().useOwnPolygonSplit;
        if (dices && cutsItself && View().HasCurves() && View().points.size() > MostUndiced()) {
            shown = NewPolycurve(CopyOf(shown->View()), Reference());
            Check(shown->Densify(0, HalfPixel(display)));
        }
        shown = Visible(*shown, clip);
        if (!shown) return Give(size, 0u);
        PolycurveView view = shown->View();
        PolycurveData begun, oriented;
        if (fill) {
            begun = BegunMidSide(view, tolerances);
            view = begun.View();
        }
        if (view.HasCurves() && orient && view.areas) {
            oriented = PolycurveData{.areas = true};
            for (size_t part = 0; part < view.PartCount(); ++part) {
                if (AreaOfPart(view, part, tolerances) > 0) oriented.AppendReversedPart(view, part, tolerances);
                else oriented.AppendParts(view, part, part + 1);
            }
            view = oriented.View();
        }
        DrawingRecords records = DrawingOf(view, display);
        if (dices && !view.HasCurves() && records.Size() > MostUndiced()) {
            records.DiceArea();
            *dice = VARIANT_TRUE;
        }
        records.Give(size, buffer);
        return S_OK;
    });
}

// IOpenGLShape: a shape buffer without its header

static constexpr uint32_t kArrayFlags = ShapeExportKeepNaN | ShapeExportWithoutCurves, kHeaderBytes = 44;

HRESULT PolyBase::QueryArraysSize(uint32_t* size) { return QueryShapeSizeWithFlags(kArrayFlags, size); }

HRESULT PolyBase::QueryArrays(uint32_t* modifiers, int32_t* partCount, int32_t* pointCount, uint8_t** buffer,
                              uint32_t* size, VARIANT_BOOL* allocated) {
    if (!modifiers || !partCount || !pointCount || !buffer || !size || !allocated) return E_POINTER;
    *allocated = VARIANT_FALSE;
    return AtBoundary([&] {
        int64_t needed = 0;
        Check(WriteShapeEx(kArrayFlags, 0, nullptr, &needed));
        std::vector<uint8_t> shape(static_cast<size_t>(needed));
        Check(WriteShapeEx(kArrayFlags, needed, shape.data(), &needed));
        ByteReader reader(shape);
        reader.Skip(kHeaderBytes - 8);
        const auto parts = reader.Take<int32_t>(), points = reader.Take<int32_t>();
        const bool failsWhenTiny = isEditForm_ || View().HasCurves();
        if (!reader.Good() || (points <= 1 && failsWhenTiny))
            return Report<IOpenGLShape>({GEOMETRY_E_UNDEFINED, kPropertyUndefined.text});
        const auto arrays = std::span(shape).subspan(kHeaderBytes);
        if (arrays.size() > *size || !*buffer) {
            auto* const block = static_cast<uint8_t*>(CoTaskMemAlloc(arrays.size()));
            if (!block) return E_OUTOFMEMORY;
            *buffer = block;
            *allocated = VARIANT_TRUE;
        }
        std::ranges::copy(arrays, *buffer);
        *modifiers = ModifiersFor(Awareness());
        *partCount = parts;
        *pointCount = points;
        return Give(size, static_cast<uint32_t>(arrays.size()));
    });
}

}  // namespace ZEPH
