#include "operators/buffer/BufferRun.h"

#include <algorithm>

#include "geometry/base/GeometryObject.h"
#include "geometry/polycurves/PolyBase.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "operators/enginebridge/EngineBuffers.h"
#include "operators/relational/Operand.h"
#include "spatialref/systems/Comparison.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

double ChordHeightFor(double distance) {
    static constexpr std::pair<double, double> kHeights[] = {{1, 0.001}, {1000, 0.1}, {10000, 1}, {100000, 5}};
    const auto row = std::ranges::find_if(kHeights, [&](const auto& r) { return distance <= r.first; });
    return row != std::end(kHeights) ? row->second : 10;
}

BufferRun::BufferRun(const BufferOptions& options, IGeometricBufferSourceSink& sourceSink)
    : options_(options), sourceSink_(sourceSink) {}

void BufferRun::Run() {
    ReadInputs();
    if (inputs_.empty()) return;
    FindUnits();
    const bool dissolvesAll = options_.dissolve && ends_.size() > 1;
    total_ = static_cast<int32_t>((ends_.size() + dissolvesAll) * offsets_.size());
    for (double offset : offsets_) RunPass(offset);
}

// The caller's geometries stay as they are.
void BufferRun::ReadInputs() {
    for (;;) {
        Input input{};
        Check(sourceSink_.NextSource(&input.id, input.geometry.Receive(), &input.distance));
        if (!input.geometry) break;
        input.geometry = operators::InPlane(*input.geometry);
        const auto reference = SpatialReferenceOf(*input.geometry);
        if (inputs_.empty()) reference_ = reference;
        if (!SpatialReferencesEqual(reference.Get(), reference_.Get())) {
            ComPtr<IClone> copy;
            Check(RequiredInterface<IClone>(input.geometry)->Clone(copy.Receive()));
            input.geometry = RequiredInterface<IGeometry>(copy);
            Check(input.geometry->Project(reference_.Get()));
        }
        Check(input.geometry->Dimension(&input.dimension));
        inputs_.push_back(std::move(input));
    }
    // Those of the first one's dimension come first.
    const GeometryDimension first = inputs_.empty() ? GeometryDimension::Unknown : inputs_[0].dimension;
    const auto rankOf = [&](const Input& input) { return std::pair(input.dimension != first, input.dimension); };
    std::ranges::stable_sort(inputs_, {}, rankOf);
    for (size_t i = 1; i <= inputs_.size(); ++i) {
        if (i == inputs_.size() || inputs_[i].dimension != inputs_[i - 1].dimension) ends_.push_back(i);
    }
    int32_t offsets = 0;
    if (options_.distanceOffsets) Check(options_.distanceOffsets->GetCount(&offsets));
    offsets_.resize(static_cast<size_t>(std::max(offsets, 1)));
    for (int32_t i = 0; i < offsets; ++i) Check(options_.distanceOffsets->GetElement(i, &offsets_[i]));
}

static double FactorOf(IUnit& unit) {
    double factor = 1;
    Check(unit.GetConversionFactor(&factor));
    return factor;
}

void BufferRun::FindUnits() {
    bool isGeodesic = options_.geodesic;
    const auto projected = Query<IProjectedCoordinateSystem>(reference_);
    const auto geographic = Query<IGeographicCoordinateSystem>(reference_);
    if (options_.distanceUnit && (projected || geographic)) {
        const bool isLinear = static_cast<bool>(Query<ILinearUnit>(options_.distanceUnit));
        if (projected && !isLinear) throw FailedCall{GEOMETRY_E_INCOMPATIBLE_UNITS};
        isGeodesic |= geographic && isLinear;
        ComPtr<ILinearUnit> ownLinear;
        ComPtr<IAngularUnit> ownAngular;
        if (projected) Check(projected->GetCoordinateUnit(ownLinear.Receive()));
        else Check(geographic->GetCoordinateUnit(ownAngular.Receive()));
        IUnit* const own = projected ? static_cast<IUnit*>(ownLinear.Get()) : ownAngular.Get();
        unitRatio_ = FactorOf(*options_.distanceUnit) / FactorOf(*own);
    }
    if (isGeodesic) throw FailedCall{E_NOTIMPL};
}

void BufferRun::TellProgress() {
    VARIANT_BOOL goOn = VARIANT_TRUE;
    if (options_.progress) options_.progress->Progress(++position_, total_, &goOn);
    if (!goOn) throw topology::kCancelled;
}

topology::BufferStyle BufferRun::StyleFor(double distance) const {
    using Style = topology::BufferStyle;
    constexpr double kFine = 1e-3;  // of the distance: short arcs are to remain arcs
    double height = options_.chordHeight > 0 ? options_.chordHeight * unitRatio_ : ChordHeightFor(distance);
    if (options_.trueCurves) height = std::min(height, kFine * std::fabs(distance));
    return {.side = options_.side == BufferSide::Left    ? Style::Side::Left
                    : options_.side == BufferSide::Right ? Style::Side::Right
                                                         : Style::Side::Both,
            .ends = options_.end == BufferEnd::Flat ? Style::End::Flat : Style::End::Round,
            .deviation = height,
            .arcs = options_.trueCurves,
            .outsideOnly = options_.areaOption};
}

PolycurveData BufferRun::BufferOf(std::span<const Input> inputs, double offset) const {
    std::vector<operators::EngineInput> held;
    held.reserve(inputs.size());
    std::vector<operators::EngineOperand> operands;
    std::vector<double> distances;
    double farthest = 0;
    for (const Input& input : inputs) {
        const operators::OverlayOperand operand(input.geometry.Get());
        if (operand.isEmpty) continue;
        const double distance = (input.distance + offset) * unitRatio_;
        const bool isArea = operand.dimension == GeometryDimension::Areas;
        if (!HasValue(distance)) throw FailedCall{GEOMETRY_E_INVALID_BUFFER_DISTANCE};
        if (!isArea && distance == 0) throw FailedCall{GEOMETRY_E_ZERO_BUFFER};
        operands.push_back(held.emplace_back(operand).Get());
        distances.push_back(distance);
        farthest = std::max(farthest, std::fabs(distance));
    }
    if (operands.empty()) return {.areas = true};
    topology::Progress progress;
    if (options_.progress) {
        progress = [this](double done) {
            VARIANT_BOOL goOn = VARIANT_TRUE;
            return Succeeded(options_.progress->StepsCompleted(static_cast<int32_t>(done * 100), 100, &goOn)) && goOn;
        };
    }
    return operators::EngineBuffer(operands, distances, reference_.Get(), StyleFor(farthest), progress);
}

// Unless the buffers are to be one, each input has its own.
void BufferRun::RunPass(double offset) {
    if (options_.dissolve) {
        HandOut(kOfSeveral, BufferOf(inputs_, offset));
        for (size_t i = 0; i < ends_.size(); ++i) TellProgress();
        return;
    }
    size_t first = 0;
    for (size_t end : ends_) {
        for (; first < end; ++first) HandOut(inputs_[first].id, BufferOf({&inputs_[first], 1}, offset));
        TellProgress();
    }
}

void BufferRun::HandOut(uint32_t id, PolycurveData buffer) {
    const auto handOut = [&](PolycurveData polygon) {
        const auto made = NewPolycurve(std::move(polygon), reference_.Get(), PolyBase::Simplicity::Known);
        Check(made->ClipToDomain());
        Check(sourceSink_.PutResult(static_cast<int32_t>(id), made->This()));
    };
    if (!options_.explode) return handOut(std::move(buffer));
    // An outer ring comes before its holes.
    const PolycurveView view = buffer.View();
    for (size_t part = 0, end = 0; part < view.PartCount(); part = end) {
        for (end = part + 1; end < view.PartCount() && AreaOfPart(view, end) <= 0;) ++end;
        PolycurveData polygon{.attributes = buffer.attributes, .areas = true};
        polygon.AppendParts(view, part, end);
        handOut(std::move(polygon));
    }
}

}  // namespace ZEPH
