/*
 * Turns a stream of geometries, each with its own distance, into buffer polygons and passes them
 * to a sink. Reading skips shapes that can have no buffer and brings the rest into the first one's
 * spatial reference, which then fixes the units and whether distances run over the globe. Inputs
 * are either buffered as they arrive or held, sorted by dimension and worked through once for each
 * distance offset. Units must be known before any distance is used, and the total of steps before
 * a dimension is reported finished. Progress callbacks can end the run by exception when some
 * results are already with the sink.
 */
#include "operators/buffer/BufferRun.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <deque>

#include "geometry/base/GeometryObject.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/PolycurveTopology.h"
#include "math/polycurves/PolycurveMeasures.h"
#include "operators/buffer/GeodesicBuffers.h"
#include "operators/topologybridge/TopologyBuffers.h"
#include "operators/topologybridge/TopologyOverlays.h"
#include "operators/topologybridge/TopologyTolerances.h"
#include "operators/relational/Operand.h"
#include "platform/os/Files.h"
#include "spatialref/precision/ToleranceScopes.h"
#include "spatialref/systems/Comparison.h"
#include "spatialref/systems/ProjectionPairs.h"
#include "topology/base/Grid.h"
#include "zeph/CoordinateSystems.h"

namespace ZEPH {

// In degrees all distances are short ones, and a disc is to stay round.
double ChordHeightFor(double distance) {
    static constexpr std::pair<double, double> kHeights[] = {{1, 0.001}, {1000, 0.1}, {10000, 1}, {100000, 5}};
    constexpr double kMostOfDistance = 0.01;
    // Takes the first row whose limit is not exceeded, so a negative distance lands in the finest
    // one. 500 gives min(0.1, 5) = 0.1, 0.05 gives min(0.001, 0.0005) = 0.0005, and -500 gives
    // 0.001. Beyond the last limit the height is 10.
    const auto row = std::ranges::find_if(kHeights, [&](const auto& r) { return distance <= r.first; });
    return row != std::end(kHeights) ? std::min(row->second, kMostOfDistance * std::fabs(distance)) : 10;
}

std::vector<int32_t> TakeLoggedIds() {
    constexpr size_t kMostBytes = 1 << 20;
    constexpr const char* kBlanks = " ,\n\r\t";
    const char* const chosen = std::getenv("QUVTMPDIR");
    std::error_code error;
    const std::filesystem::path folder = chosen && *chosen ? chosen : std::filesystem::temp_directory_path(error);
    const std::filesystem::path path = folder / "BufferLogFile.txt";
    if (!IsOwnFile(path)) return {};
    std::vector<int32_t> ids;
    try {
        const std::string text = ReadFile(path, kMostBytes);
        bool isId = false;
        for (size_t at = text.find_first_not_of(kBlanks), end; at != text.npos;
             at = text.find_first_not_of(kBlanks, end)) {
            // The last word may have no blank after it; the search then yields npos, which is cut
            // back to the size of the text.
            end = std::min(text.find_first_of(kBlanks, at), text.size());
            const std::string_view word = std::string_view(text).substr(at, end - at);
            int32_t id = 0;
            if (isId) {
                // A word that is no number leaves id at 0, and that 0 is still listed.
                std::from_chars(word.data(), word.data() + word.size(), id);
                ids.push_back(id);
            }
            // A word taken as an ID cannot also announce the next one. "GeomID: 7 GeomID: 9" gives
            // 7 and 9, while "GeomID:7" without a blank gives nothing.
            isId = !isId && word == "GeomID:";
        }
    } catch (const std::system_error&) { return {}; }
    // Removed once read, so that the next call does not report the same IDs again. When reading
    // fails, the function has returned before this and the file stays.
    std::filesystem::remove(path, error);
    return ids;
}

BufferRun::BufferRun(const BufferOptions& options, IGeometricBufferSourceSink& sourceSink, IIntegerList& troubled)
    : options_(options), sourceSink_(sourceSink), troubled_(troubled) {}

// A source may have more inputs than memory holds. So those of the first one's dimension are answered as they come,
// unless all are to be one, or are needed again.
void BufferRun::Run() {
    ReadOffsets();
    const bool answersAtOnce = !options_.dissolve && offsets_.size() == 1;
    GeometryDimension first = GeometryDimension::Unknown;
    for (Input input; Read(input); input = {}) {
        if (first == GeometryDimension::Unknown) {
            first = input.dimension;
            // Needs the reference that Read took from the first input, and must come before
            // BufferOne, which converts distances with the factors found here.
            FindUnits();
            if (answersAtOnce) StartDimension(0);
        }
        // The first dimension goes straight to the sink; inputs of other dimensions wait in
        // inputs_ for RunPass.
        if (answersAtOnce && input.dimension == first) BufferOne(input, offsets_[0]);
        else inputs_.push_back(std::move(input));
    }
    if (first == GeometryDimension::Unknown) return;
    SortByDimension(first);
    const bool hasOneOffset = options_.distanceOffsets && offsets_.size() == 1;
    // Counts the dimensions in inputs_, which holds every input when dissolving. RunPass looks at
    // this flag in that case alone.
    staysApart_ = hasOneOffset && ends_.size() == 2 && first != GeometryDimension::Points;
    const bool mergesDimensions = options_.dissolve && ends_.size() > 1 && !staysApart_;
    // One step for each dimension in each pass, plus one where the first dimension was answered on
    // arrival or where dimensions are merged. Dissolving three dimensions at two offsets makes (3
    // + 1) * 2 = 8 steps. RunPass has to finish just as many.
    total_ = static_cast<int32_t>((ends_.size() + (answersAtOnce || mergesDimensions)) * offsets_.size());
    if (answersAtOnce) FinishDimension();
    for (double offset : offsets_) RunPass(offset);
}

void BufferRun::ReadOffsets() {
    int32_t count = 0;
    if (options_.distanceOffsets) Check(options_.distanceOffsets->GetCount(&count));
    // Without offsets a single 0 remains, so there is still one pass, at the inputs' own
    // distances.
    offsets_.resize(static_cast<size_t>(std::max(count, 1)));
    for (int32_t i = 0; i < count; ++i) Check(options_.distanceOffsets->GetElement(i, &offsets_[i]));
}

// Nothing lies beside a line that is hardly longer than the tolerance, only round it: the strip would be too narrow.
bool BufferRun::HasBuffer(IGeometry& geometry) const {
    if (IsEmptyGeometry(geometry)) return false;
    const bool isRound = options_.side == BufferSide::Full && options_.end == BufferEnd::Round;
    const auto line = isRound ? nullptr : Query<IPolyline>(&geometry);
    if (!line) return true;
    double length = 0;
    Check(line->Length(&length));
    const topology::Frame frame =
        operators::TopologyFrame(PrecisionOf(SpatialReferenceOf(geometry).Get()), ExtentOf(&geometry));
    // The grid's clearance is brought back to coordinate units to be comparable with the length.
    return length > topology::Grid(frame).Clearance() / frame.units;
}

// The next that has a buffer, in the first one's reference. The caller's geometries stay as they are.
bool BufferRun::Read(Input& input) {
    do {
        input.geometry = nullptr;
        Check(sourceSink_.NextSource(&input.id, input.geometry.Receive(), &input.distance));
        // A null geometry ends the input. Shapes without a buffer are passed over without a result
        // or an entry in the troubled list; they are judged in their own reference, before any
        // projection.
        if (!input.geometry) return false;
    } while (!HasBuffer(*input.geometry));
    input.geometry = operators::InPlane(*input.geometry);
    const auto reference = SpatialReferenceOf(*input.geometry);
    if (!hasReference_) reference_ = reference;
    // Kept apart from reference_, since the first input may have no reference: a null one then
    // still counts as settled and is not replaced by that of a later input.
    hasReference_ = true;
    if (!SpatialReferencesEqual(reference.Get(), reference_.Get())) {
        ComPtr<IClone> copy;
        Check(RequiredInterface<IClone>(input.geometry)->Clone(copy.Receive()));
        input.geometry = RequiredInterface<IGeometry>(copy);
        Check(input.geometry->Project(reference_.Get()));
    }
    Check(input.geometry->Dimension(&input.dimension));
    return true;
}

void BufferRun::SortByDimension(GeometryDimension first) {
    // False sorts before true, so the first input's dimension leads and the others follow by their
    // enum value. The stable sort keeps the order of arrival within a dimension.
    const auto rankOf = [&](const Input& input) { return std::pair(input.dimension != first, input.dimension); };
    std::ranges::stable_sort(inputs_, {}, rankOf);
    // Runs one past the last index to close the final group as well. Two areas followed by a point
    // give the ends 2 and 3; no inputs give no ends.
    for (size_t i = 1; i <= inputs_.size(); ++i) {
        if (i == inputs_.size() || inputs_[i].dimension != inputs_[i - 1].dimension) ends_.push_back(i);
    }
}

static double FactorOf(IUnit& unit) {
    double factor = 1;
    Check(unit.GetConversionFactor(&factor));
    return factor;
}

void BufferRun::FindUnits() {
    isGeodesic_ = options_.geodesic;
    const auto projected = Query<IProjectedCoordinateSystem>(reference_);
    const auto geographic = Query<IGeographicCoordinateSystem>(reference_);
    // With any other reference, or none, all factors stay 1 and distances count as given.
    if (!projected && !geographic) return;
    ComPtr<ILinearUnit> ownLinear;
    ComPtr<IAngularUnit> ownAngular;
    if (projected) Check(projected->GetCoordinateUnit(ownLinear.Receive()));
    else Check(geographic->GetCoordinateUnit(ownAngular.Receive()));
    const double own = FactorOf(projected ? static_cast<IUnit&>(*ownLinear.Get()) : *ownAngular.Get());
    if (options_.distanceUnit) {
        const bool isLinear = static_cast<bool>(Query<ILinearUnit>(options_.distanceUnit));
        // A length cannot be laid off in angular coordinates, so a linear unit on a geographic
        // system makes the buffer geodesic even where the option is off.
        isGeodesic_ |= geographic && isLinear;
        if ((projected || isGeodesic_) && !isLinear) throw FailedCall{GEOMETRY_E_INCOMPATIBLE_UNITS};
        // Planar distances end up in coordinate units, geodesic ones in metres. Kilometres on a
        // map in metres give 1000 / 1 = 1000; metres on a map in feet of 0.3048 m give about 3.28.
        // Without a distance unit the ratio stays 1, so geodesic distances are then read as
        // metres.
        unitRatio_ = FactorOf(*options_.distanceUnit) / (isGeodesic_ ? 1 : own);
    }
    if (!isGeodesic_) return;
    const GeodeticFrame globe = GeodeticFrame::Of(Query<ISpatialReference>(GeographicSystemOf(reference_.Get())).Get());
    const double axis = globe.Ellipsoid().semiMajor;
    // An angular unit's factor is in radians, so times the semi-major axis it gives the length of
    // one unit along the equator: about 111319 m for a degree on an axis of 6378137 m.
    metresPerUnit_ = projected ? own : axis * own;
    constexpr double kEarth = 6.4e6;
    sizeInEarths_ = std::max(1.0, axis / kEarth);
}

void BufferRun::StartDimension(size_t inputs) {
    done_ = 0;
    toDo_ = static_cast<int32_t>(inputs);
    VARIANT_BOOL goOn = VARIANT_TRUE;
    if (options_.progress) options_.progress->StartSequence(1, 1, &goOn);
    if (!goOn) throw topology::kCancelled;
}

// Asked after each input, and again and again while one takes long.
bool BufferRun::MayGoOn() {
    VARIANT_BOOL goOn = VARIANT_TRUE;
    // A failing callback counts as a wish to stop; without a progress object the run goes on.
    return !options_.progress || (Succeeded(options_.progress->StepsCompleted(done_, toDo_, &goOn)) && goOn);
}

void BufferRun::FinishDimension() {
    // Collected before the step is reported, so the caller's list is up to date even if that
    // report cancels the run.
    for (int32_t id : TakeLoggedIds()) Check(troubled_.Add(id));
    FinishStep();
}

void BufferRun::FinishStep() {
    VARIANT_BOOL goOn = VARIANT_TRUE;
    if (options_.progress) options_.progress->Progress(++position_, total_, &goOn);
    if (!goOn) throw topology::kCancelled;
}

topology::BufferStyle BufferRun::StyleFor(double distance) const {
    using Style = topology::BufferStyle;
    constexpr double kFine = 1e-3;  // of the distance: short arcs are to remain arcs
    const bool keepsArcs = options_.trueCurves && !isGeodesic_;
    // Inwards, densified arcs are as fine as for the shortest distances. On the globe that would take minutes.
    const double usual =
        sizeInEarths_ * ChordHeightFor((keepsArcs || isGeodesic_ ? std::fabs(distance) : distance) / sizeInEarths_);
    // A height set by the caller is in distance units and needs the same conversion as the
    // distances.
    double height = options_.chordHeight > 0 ? options_.chordHeight * unitRatio_ : usual;
    // At a distance of 20 the table gives 0.1, and this lowers it to 0.02.
    if (keepsArcs) height = std::min(height, kFine * std::fabs(distance));
    return {.side = options_.side == BufferSide::Left    ? Style::Side::Left
                    : options_.side == BufferSide::Right ? Style::Side::Right
                                                         : Style::Side::Both,
            .ends = options_.end == BufferEnd::Flat ? Style::End::Flat : Style::End::Round,
            .deviation = height,
            .arcs = keepsArcs,
            .outsideOnly = options_.areaOption};
}

// At no distance, areas are their own buffers, and lines and points have none.
PolycurveData BufferRun::BufferOf(std::span<const Input> inputs, double offset) {
    // A deque does not move its elements when it grows at the end, so whatever the operands refer
    // to in here stays valid.
    std::deque<operators::Operand> held;
    std::vector<topology::Operand> operands;
    std::vector<double> distances;
    double farthest = 0;  // and less than 0 when that is the only one
    // In the unit of the converted distances: metresPerUnit_ is 1 for planar buffers and turns the
    // tolerance into metres for geodesic ones.
    const double tolerance = PrecisionOf(reference_.Get()).Tolerance(Ordinate::XY) * metresPerUnit_;
    for (const Input& input : inputs) {
        const double distance = (input.distance + offset) * unitRatio_;
        const bool isArea = input.dimension == GeometryDimension::Areas;
        if (!HasValue(distance)) throw FailedCall{GEOMETRY_E_INVALID_BUFFER_DISTANCE};
        const bool isNone = distance == 0 || tolerance >= std::fabs(distance);
        if (isNone && inputs.size() == 1 && isArea && !options_.areaOption) return CopyOf(ViewOf(*input.geometry));
        // Among several inputs, an area at no distance stays in with distance 0, so that its own
        // shape becomes part of the union.
        if (isNone && !isArea) continue;
        operands.push_back(held.emplace_back(*input.geometry).ForOverlays());
        distances.push_back(isNone ? 0 : distance);
        // Sets the arc height for the whole batch. Several inputs share the one that suits the
        // largest distance, whatever its sign.
        farthest = inputs.size() == 1 ? distance : std::max(farthest, std::fabs(distance));
    }
    if (operands.empty()) return {.areas = true};
    topology::Progress progress = operators::TopologyProgress();
    if (options_.progress) {
        progress = [this, all = inputs.size()](double done) {
            // The engine's share of the work becomes a count of inputs: 0.5 of 8 is 4. For a
            // single input done_ is left alone, as BufferOne does the counting there.
            if (all > 1) done_ = static_cast<int32_t>(done * static_cast<double>(all));
            return MayGoOn();
        };
    }
    const topology::BufferStyle style = StyleFor(farthest);
    if (!isGeodesic_) return operators::TopologyBuffer(operands, distances, reference_.Get(), style, progress);

    if (!reference_) throw FailedCall{GEOMETRY_E_NO_SPATIAL_REFERENCE};
    const operators::GeodesicBuffers buffers(*reference_.Get(), style, progress);
    std::vector<PolycurveData> made;
    for (size_t i = 0; i < operands.size(); ++i) {
        // Each geodesic buffer is made by itself and united below, unlike the planar case, where
        // one call takes all operands.
        made.push_back(distances[i] != 0 ? buffers.Make(operands[i], distances[i]) : CopyOf(operands[i].view));
    }
    if (made.size() == 1) return std::move(made[0]);
    std::vector<topology::Operand> all;
    // These are views into made, which therefore has to outlive the union and must not change
    // before it.
    for (const PolycurveData& one : made) all.emplace_back(one.View());
    return operators::UnionOf(all, reference_.Get(), 0);
}

// At lengths on the globe that are no more than a map can tell apart, a point is its own buffer.
bool BufferRun::IsMerePoint(const Input& input, double offset) const {
    if (!isGeodesic_ || !reference_ || GeometryTypeOf(*input.geometry) != GeometryTypeCode::Point) return false;
    const double distance = (input.distance + offset) * unitRatio_;
    const double onMap = distance / metresPerUnit_;
    // Written as a negation so that NaN also counts as none; BufferOf then rejects it. A distance
    // within the tolerance goes there too and yields an empty buffer.
    const bool isNone = !(distance > 0) || PrecisionOf(reference_.Get()).Tolerance(Ordinate::XY) >= onMap;
    // What remains is the narrow band above the tolerance and up to the snapping distance, both in
    // map units. Five metres in degrees are about 5 / 111319 = 0.000045.
    return !isNone && operators::TopologyTolerancesOf(*reference_.Get()).snap >= onMap;
}

void BufferRun::BufferOne(const Input& input, double offset) {
    if (IsMerePoint(input, offset)) {
        ComPtr<IClone> copy;
        Check(RequiredInterface<IClone>(input.geometry)->Clone(copy.Receive()));
        Check(sourceSink_.PutResult(static_cast<int32_t>(input.id), RequiredInterface<IGeometry>(copy).Get()));
    } else {
        PolycurveData buffer;
        try {
            buffer = BufferOf({&input, 1}, offset);
        } catch (...) {
            // Noted before the exception goes on and ends the run, so that the caller can tell
            // which input stopped it.
            Check(troubled_.Add(static_cast<int32_t>(input.id)));
            throw;
        }
        HandOut(input.id, std::move(buffer), {&input, 1});
    }
    ++done_;
    // The result has been handed out by now, so cancelling here does not take it back.
    if (!MayGoOn()) throw topology::kCancelled;
}

// Unless the buffers are to be one, each input has its own.
void BufferRun::RunPass(double offset) {
    size_t first = 0;
    if (options_.dissolve) {
        StartDimension(inputs_.size());
        // All dimensions go into one buffer. Its ID reaches the sink as -1, since it belongs to no
        // single input.
        if (!staysApart_) HandOut(kOfSeveral, BufferOf(inputs_, offset), inputs_);
        for (size_t end : ends_) {
            const auto own = std::span<const Input>(inputs_).subspan(first, end - first);
            if (staysApart_) HandOut(kOfSeveral, BufferOf(own, offset), own);
            first = end;
            // Reported for each dimension even when all were merged above, to keep in step with
            // total_.
            FinishDimension();
        }
        // The extra step that total_ holds for the merger.
        if (ends_.size() > 1 && !staysApart_) FinishStep();
        return;
    }
    for (size_t end : ends_) {
        StartDimension(end - first);
        // first carries on from one dimension to the next, so each input is visited once in a
        // pass.
        for (; first < end; ++first) BufferOne(inputs_[first], offset);
        FinishDimension();
    }
}

void BufferRun::HandOut(uint32_t id, PolycurveData buffer, std::span<const Input> sources) {
    WKSEnvelope extent = kEmptyEnvelope;
    // The sources' joint extent tells the clipping below where the polygon belongs.
    for (const Input& source : sources) extent = Union(extent, ExtentOf(source.geometry.Get()));
    const auto handOut = [&](PolycurveData polygon) {
        const auto made = NewPolycurve(std::move(polygon), reference_.Get(), PolyBase::Simplicity::Known);
        operators::ClipToDomainOf(*made, extent);
        Check(sourceSink_.PutResult(static_cast<int32_t>(id), made->This()));
    };
    // Without exploding, an empty buffer still gives one result; the loop below gives none for a
    // buffer without parts.
    if (!options_.explode) return handOut(std::move(buffer));
    // An outer ring comes before its holes.
    const PolycurveView view = buffer.View();
    for (size_t part = 0, end = 0; part < view.PartCount(); part = end) {
        // Parts whose area is not positive are holes and stay with the outer ring before them.
        // Areas of 9, -1 and 4 make two polygons: parts 0 and 1, then part 2.
        for (end = part + 1; end < view.PartCount() && AreaOfPart(view, end) <= 0;) ++end;
        PolycurveData polygon{.attributes = buffer.attributes, .areas = true};
        polygon.AppendParts(view, part, end);
        handOut(std::move(polygon));
    }
}

}  // namespace ZEPH
