#include "platform/projection/Transformations.h"

#include <algorithm>
#include <bitset>
#include <cmath>
#include <numbers>
#include <stdexcept>

#include "platform/projection/DatumShifts.h"
#include "platform/projection/Grids.h"

namespace ZEPH::projection {

using std::numbers::pi;

// Computed with, once the grid is there. A problem is remembered, so that a missing file is not
// looked for at every call.
struct PreparedTransformation {
    std::shared_ptr<const DatumShift> shift;   // null where nothing but units and meridians changes
    std::shared_ptr<const Grid> grid;          // of heights
    std::string problem;
};

namespace {

constexpr double kDegree = pi / 180, kArcSecond = kDegree / 3600;

Ellipsoid EllipsoidOf(const GeogCS& system) {
    const Spheroid& spheroid = ValueOf(ValueOf(system.datum).spheroid);
    return {spheroid.semiMajor, spheroid.flattening};
}

double MeridianOf(const GeogCS& system) { return ValueOf(system.primeMeridian).longitude * kDegree; }

std::shared_ptr<const DatumShift> MakeShift(const GeogTran& t) {
    const auto value = [&](int place) { return std::isnan(t.values[place]) ? 0 : t.values[place]; };
    const Ellipsoid from = EllipsoidOf(*t.from), to = EllipsoidOf(*t.to);
    const Vector translation{value(0), value(1), value(2)};
    switch (t.method->formula) {
        // Of shifts that change with time, the one at their reference epoch: coordinates bear no date.
        case Formula::GeocentricShift: {
            const double turn = t.method->rotatesFrame ? -kArcSecond : kArcSecond;
            return MakeGeocentricShift(from, to,
                                       {translation,
                                        {value(3) * turn, value(4) * turn, value(5) * turn},
                                        value(6) * 1e-6,
                                        {value(7), value(8), value(9)}});
        }
        case Formula::Molodensky: return MakeMolodensky(from, to, translation, false);
        case Formula::AbridgedMolodensky: return MakeMolodensky(from, to, translation, true);
        // Between the systems' own meridians, which are changed anyway.
        case Formula::LongitudeRotation:
            return MakeOffsets({value(5) * kArcSecond - MeridianOf(*t.from) + MeridianOf(*t.to), 0, 0});
        case Formula::Offsets: return MakeOffsets({value(10) * kArcSecond, value(11) * kArcSecond, value(12)});
        case Formula::Grid: return MakeGridShift(SharedGrid(t.dataset));
        default: return nullptr;
    }
}

std::shared_ptr<const PreparedTransformation> Prepare(const Transformation& t) {
    auto prepared = std::make_shared<PreparedTransformation>();
    try {
        if (t.kinds == kGeographicTransformation) {
            prepared->shift = MakeShift(static_cast<const GeogTran&>(t));
        } else if (t.method->UsesGrid()) {
            prepared->grid = SharedGrid(t.dataset);
        }
    } catch (const std::runtime_error& error) {
        prepared->problem = error.what();
    }
    return prepared;
}

// Threads that come at the same moment may each prepare it; grids are shared all the same.
std::shared_ptr<const PreparedTransformation> PreparedOf(const Transformation& t) {
    auto prepared = t.prepared.Get();
    if (!prepared) t.prepared.Set(prepared = Prepare(t));
    return prepared;
}

// A geographic system's coordinates to radians from Greenwich and back.
struct Angles {
    double unit, meridian;

    explicit Angles(const GeogCS& system) : unit(ValueOf(system.unit).factor), meridian(MeridianOf(system)) {}

    double Longitude(double x) const { return x * unit + meridian; }
    double Latitude(double y) const {
        const double latitude = y * unit;
        // A pole given in grads can come out a few digits beyond a quarter turn.
        return std::abs(latitude) <= pi / 2 + 1e-14 ? std::clamp(latitude, -pi / 2, pi / 2) : kNoValue;
    }
    WKSPoint Back(double longitude, double latitude) const { return {(longitude - meridian) / unit, latitude / unit}; }

    friend bool operator==(const Angles&, const Angles&) = default;
};

// Formulas bring longitudes back to within half a turn of Greenwich. A datum shift of some seconds never moves a place
// to another turn, though.
double OnTurnOf(double before, double longitude) {
    const double difference = before - longitude;
    return std::abs(difference) > pi ? longitude + 2 * pi * std::round(difference / (2 * pi)) : longitude;
}

bool IsPlace(WKSPoint p) { return std::isfinite(p.x) && std::isfinite(p.y); }

// Where there are no heights, the way forward starts from height 0 and drops the height that comes out. The way back
// starts from that height, which is found by trying.
void Reverse(const DatumShift& shift, PositionBlock& block, size_t count,
             const std::bitset<PositionBlock::kSize>& lacksHeight) {
    const PositionBlock given = block;
    std::array<double, PositionBlock::kSize> heights;
    std::ranges::copy(given.height, heights.begin());
    for (int step = 0; step < 6; ++step) {
        shift.Inverse(block, count);
        double worst = 0;
        for (size_t i = 0; i < count; ++i) {
            if (!lacksHeight[i]) continue;
            heights[i] -= block.height[i];
            worst = std::max(worst, std::abs(block.height[i]));
        }
        if (!(worst > 1e-4)) return;
        block = given;
        std::ranges::copy(heights, block.height);
    }
    shift.Inverse(block, count);
}

}  // namespace

size_t Apply(const GeogTran& t, std::span<WKSPoint> points, std::span<double> heights, Direction direction) {
    const bool forward = direction == Direction::Forward;
    const auto prepared = t.method ? PreparedOf(t) : nullptr;
    if (!prepared || (!heights.empty() && heights.size() < points.size())) {
        std::ranges::fill(points, WKSPoint{kNoValue, kNoValue});
        return 0;
    }
    const DatumShift* shift = prepared->shift.get();
    const Angles source(forward ? *t.from : *t.to), target(forward ? *t.to : *t.from);
    if (!shift && source == target) return std::ranges::count_if(points, IsPlace);

    size_t converted = 0;
    for (size_t start = 0; start < points.size(); start += PositionBlock::kSize) {
        const size_t count = std::min(points.size() - start, PositionBlock::kSize);
        PositionBlock block;
        std::bitset<PositionBlock::kSize> lacksHeight;
        for (size_t i = 0; i < count; ++i) {
            block.longitude[i] = source.Longitude(points[start + i].x);
            block.latitude[i] = source.Latitude(points[start + i].y);
            const double height = heights.empty() ? kNoValue : heights[start + i];
            lacksHeight[i] = std::isnan(height);
            if (!lacksHeight[i]) block.height[i] = height;
        }
        if (shift && forward) {
            shift->Forward(block, count);
        } else if (shift) {
            Reverse(*shift, block, count, lacksHeight);
        }
        for (size_t i = 0; i < count; ++i) {
            const double longitude = OnTurnOf(source.Longitude(points[start + i].x), block.longitude[i]);
            const WKSPoint point = target.Back(longitude, block.latitude[i]);
            const bool isPlace = IsPlace(point);
            points[start + i] = isPlace ? point : WKSPoint{kNoValue, kNoValue};
            if (!lacksHeight[i]) heights[start + i] = isPlace ? block.height[i] : kNoValue;
            converted += isPlace;
        }
    }
    return converted;
}

size_t Apply(const VertTran& t, std::span<const WKSPoint> points, std::span<double> heights, Direction direction) {
    const auto prepared = t.method ? PreparedOf(t) : nullptr;
    const Formula formula = t.method ? t.method->formula : Formula::None;
    const bool needsPlaces = t.method && (t.method->UsesGrid() || formula == Formula::VerticalPlane);
    if (!prepared || (needsPlaces && (!t.horizontal || points.size() < heights.size()))) {
        std::ranges::fill(heights, kNoValue);
        return 0;
    }
    const auto value = [&](int place) { return std::isnan(t.values[place]) ? 0 : t.values[place]; };
    const GeogCS& horizontal = ValueOf(t.horizontal);
    const Angles angles(horizontal);

    // A plane rises by so much for each radian to the north and to the east, on the ellipsoid's own curves.
    const auto [semiMajor, flattening] = EllipsoidOf(horizontal);
    const double e2 = flattening * (2 - flattening), sine = std::sin(value(7) * kDegree), w2 = 1 - e2 * sine * sine;
    const double eastward = value(4) * kArcSecond * semiMajor / std::sqrt(w2);
    const double northward = value(3) * kArcSecond * semiMajor / std::sqrt(w2) * (1 - e2) / w2;

    // By how much heights, in metres upwards, grow from the first system to the second.
    const auto rise = [&](size_t i) -> double {
        const double longitude = needsPlaces ? angles.Longitude(points[i].x) : 0;
        const double latitude = needsPlaces ? angles.Latitude(points[i].y) : 0;
        const auto ofGrid = [&] {
            return prepared->grid ? prepared->grid->At(longitude / kDegree, latitude / kDegree)[0] : 0;
        };
        switch (formula) {
            case Formula::VerticalOffset: return t.from->direction * value(0);
            case Formula::VerticalPlane:
                return t.from->direction * (value(0) + northward * (latitude - value(7) * kDegree) +
                                            eastward * (longitude - value(8) * kDegree) * std::cos(latitude));
            case Formula::GeoidGrid: return -ofGrid();
            case Formula::VerticalOffsetGrid: return ofGrid();
            default: return 0;
        }
    };
    const bool forward = direction == Direction::Forward;
    const VertCS &source = forward ? *t.from : *t.to, &target = forward ? *t.to : *t.from;
    const double sourceUnit = source.direction * ValueOf(source.unit).factor;
    const double targetUnit = target.direction * ValueOf(target.unit).factor;
    size_t converted = 0;
    for (size_t i = 0; i < heights.size(); ++i) {
        const double upwards = (heights[i] - source.shift) * sourceUnit + (forward ? rise(i) : -rise(i));
        heights[i] = upwards / targetUnit + target.shift;
        converted += std::isfinite(heights[i]);
    }
    return converted;
}

GridState StateOfGrid(const Transformation& t) {
    if (!t.method || !t.method->UsesGrid()) return GridState::NotNeeded;
    const auto prepared = t.prepared.Get();
    if (!prepared) return GridState::NotLoaded;
    return prepared->problem.empty() ? GridState::Loaded : GridState::Unavailable;
}

GridState LoadGrid(const Transformation& t, std::string* problem) {
    if (!t.method || !t.method->UsesGrid()) return GridState::NotNeeded;
    const auto prepared = PreparedOf(t);
    if (problem) *problem = prepared->problem;
    return prepared->problem.empty() ? GridState::Loaded : GridState::Unavailable;
}

void UnloadGrid(const Transformation& t) {
    if (t.method && t.method->UsesGrid()) t.prepared.Set(nullptr);
}

}  // namespace ZEPH::projection
