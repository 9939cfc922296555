#include "projection/datum/Transformations.h"

#include <algorithm>
#include <bitset>
#include <chrono>
#include <cmath>
#include <numbers>
#include <stdexcept>

#include "projection/datum/DatumShifts.h"
#include "projection/datum/Grids.h"
#include "projection/definitions/Names.h"

namespace ZEPH::projection {

using std::numbers::pi;

using Clock = std::chrono::steady_clock;

// Computed with, once the grid is there. A problem is remembered, so that a missing file is not
// looked for at every call.
struct PreparedTransformation {
    std::shared_ptr<const DatumShift> shift;  // null where nothing but units and meridians changes
    std::shared_ptr<const Grid> grid;         // of heights
    std::string problem;
    Clock::time_point nextTry{};  // after a problem
};

namespace {

constexpr double kDegree = pi / 180, kArcSecond = kDegree / 3600;

Ellipsoid EllipsoidOf(const GeogCS& system) {
    const Spheroid& spheroid = ValueOf(ValueOf(system.datum).spheroid);
    return {spheroid.semiMajor, spheroid.flattening};
}

double MeridianOf(const GeogCS& system) { return ValueOf(system.primeMeridian).longitude * kDegree; }

// 0 for a parameter that the method does not have.
double ValueAt(const Transformation& t, int index) { return std::isnan(t.values[index]) ? 0 : t.values[index]; }

// Some files run the other way than the transformation that names them. The spheroids tell, or else the names, which
// are short and spelt in many ways: only those of the systems themselves count.
bool RunsBackwards(const Grid& grid, const GeogTran& t) {
    const auto isOf = [](double semiMajor, const GeogCS& system) {
        return std::abs(semiMajor - EllipsoidOf(system).semiMajor) < 0.01;
    };
    if (isOf(grid.semiMajorFrom, *t.to) && isOf(grid.semiMajorTo, *t.from) && !isOf(grid.semiMajorTo, *t.to))
        return true;
    const auto names = [](const std::string& name, const GeogCS& system) {
        return !name.empty() && WordsOf(name) == WordsOf(system.name);
    };
    return names(grid.systemFrom, *t.to) && names(grid.systemTo, *t.from) && !names(grid.systemTo, *t.to);
}

// clang-format off
Vector VectorAt(const Transformation& t, int first, double unit = 1) {
    return {ValueAt(t, first) * unit, ValueAt(t, first + 1) * unit, ValueAt(t, first + 2) * unit};
}

// A grid of positions has two components or three, one of heights has one.
std::shared_ptr<const Grid> GridOf(const Transformation& t) {
    auto grid = SharedGrid(t.dataset);
    if ((grid->Components() == 1) != IsVertical(t.method->formula)) {
        throw std::runtime_error("The grid file " + t.dataset + " is of no use: it is made for another method.");
    }
    return grid;
}

std::shared_ptr<const DatumShift> MakeShift(const GeogTran& t) {
    const Ellipsoid from = EllipsoidOf(*t.from), to = EllipsoidOf(*t.to);
    const Vector translation = VectorAt(t, kTranslationIndex);
    switch (t.method->formula) {
        // Of shifts that change with time, the one at their reference epoch: coordinates bear no date.
        case Formula::GeocentricShift: {
            const double turn = t.method->rotatesFrame ? -kArcSecond : kArcSecond;
            return MakeGeocentricShift(from, to, {.translation = translation,
                                                  .rotation = VectorAt(t, kRotationIndex, turn),
                                                  .scaleDifference = ValueAt(t, kScaleIndex) * 1e-6,
                                                  .origin = VectorAt(t, kRotationOriginIndex)});
        }
        case Formula::Molodensky: return MakeMolodensky(from, to, translation, false);
        case Formula::AbridgedMolodensky: return MakeMolodensky(from, to, translation, true);
        // Between the systems' own meridians, which are changed anyway.
        case Formula::LongitudeRotation: {
            const double rotation = ValueAt(t, kLongitudeRotationIndex) * kArcSecond;
            return MakeOffsets({rotation - MeridianOf(*t.from) + MeridianOf(*t.to), 0, 0});
        }
        case Formula::Offsets: {
            const Vector offsets = VectorAt(t, kOffsetsIndex);
            return MakeOffsets({offsets.x * kArcSecond, offsets.y * kArcSecond, offsets.z});
        }
        case Formula::Grid: {
            auto grid = GridOf(t);
            if (RunsBackwards(*grid, t)) {
                throw std::runtime_error("The grid file " + t.dataset + " is of no use: it shifts the other way round.");
            }
            return MakeGridShift(std::move(grid));
        }
        default: return nullptr;
    }
}

std::shared_ptr<const PreparedTransformation> Prepare(const Transformation& t) {
    const Clock::time_point begin = Clock::now();
    auto prepared = std::make_shared<PreparedTransformation>();
    try {
        if (t.kinds == kGeographicTransformation) {
            prepared->shift = MakeShift(static_cast<const GeogTran&>(t));
        } else if (t.method->UsesGrid()) {
            prepared->grid = GridOf(t);
        }
    } catch (const std::runtime_error& error) {
        prepared->problem = error.what();
        // The file may still come. To look for it takes a hundredth of the time at most, however slow the disk is.
        const Clock::time_point end = Clock::now();
        prepared->nextTry = end + 99 * (end - begin);
    }
    return prepared;
}

// Threads that come at the same moment may each prepare it; grids are shared all the same.
std::shared_ptr<const PreparedTransformation> PreparedOf(const Transformation& t) {
    if (!t.method->UsesGrid()) {
        // Only lent: threads that count references to one object slow each other down.
        return {std::shared_ptr<void>(), t.preparedFormula.Get([&] { return Prepare(t); }).get()};
    }
    auto prepared = t.preparedGrid.Get();
    const bool mustTry = !prepared || (!prepared->problem.empty() && Clock::now() >= prepared->nextTry);
    if (mustTry) t.preparedGrid.Set(prepared = Prepare(t));
    return prepared;
}

// A geographic system's coordinates to radians from Greenwich and back.
struct Angles {
    double unit, meridian;

    explicit Angles(const GeogCS& system) : unit(ValueOf(system.unit).factor), meridian(MeridianOf(system)) {}

    double Longitude(double x) const {
        constexpr double kManyTurns = 1e6;   // radians; the formulas' sines hold up to there
        return std::abs(x * unit) <= kManyTurns ? x * unit + meridian : kNoValue;
    }
    double Latitude(double y) const {
        const double latitude = y * unit;
        // A pole given in grads can come out a few digits beyond a quarter turn.
        return std::abs(latitude) <= pi / 2 + 1e-14 ? std::clamp(latitude, -pi / 2, pi / 2) : kNoValue;
    }
    WKSPoint Back(double longitude, double latitude) const { return {(longitude - meridian) / unit, latitude / unit}; }

    friend bool operator==(const Angles&, const Angles&) = default;
};
// clang-format on

// Formulas bring longitudes back to within half a turn of Greenwich. A datum shift of some seconds never moves a point
// to another turn, though.
double OnTurnOf(double before, double longitude) {
    const double difference = before - longitude;
    return std::abs(difference) > pi ? longitude + 2 * pi * std::round(difference / (2 * pi)) : longitude;
}

// Formulas that add angles can carry a point over the pole.
void ComeDownFromPole(double& longitude, double& latitude) {
    if (!(std::abs(latitude) > pi / 2)) return;
    latitude = std::copysign(pi, latitude) - latitude;
    longitude += pi;
}

bool IsPosition(WKSPoint p) { return std::isfinite(p.x) && std::isfinite(p.y); }

// Where there are no heights, the way forward starts from height 0 and drops the height that comes out. The way back
// starts from that height, which is found by trying. A position stands still once its own height is found, so that its
// neighbours do not change its last digits.
void Reverse(const DatumShift& shift, PositionBlock& block, size_t count,
             const std::bitset<PositionBlock::kSize>& lacksHeight) {
    constexpr int kMostTrials = 7;
    PositionBlock trial = block;
    shift.Inverse(block, count);
    std::bitset<PositionBlock::kSize> moving = lacksHeight;
    PositionBlock image = block;
    for (int step = 1; step < kMostTrials; ++step) {
        for (size_t i = 0; i < count; ++i) {
            moving[i] = moving[i] && std::abs(image.height[i]) > 1e-4;
            if (moving[i]) trial.height[i] -= image.height[i];
        }
        if (moving.none()) return;
        image = trial;
        shift.Inverse(image, count);
        for (size_t i = 0; i < count; ++i) {
            if (!moving[i]) continue;
            block.longitude[i] = image.longitude[i];
            block.latitude[i] = image.latitude[i];
        }
    }
}

// By how much heights, in metres upwards, grow from the first system of a transformation to the second.
class Rise {
public:
    Rise(const VertTran& t, const Grid* grid)
        : formula_(t.method->formula),
          grid_(grid),
          angles_(ValueOf(t.horizontal)),
          // Offsets count along the axis of the second system.
          direction_(t.to->direction),
          offset_(ValueAt(t, kVerticalOffsetIndex)),
          centre_{ValueAt(t, kPlaneCentreIndex + 1) * kDegree, ValueAt(t, kPlaneCentreIndex) * kDegree} {
        const auto [semiMajor, flattening] = EllipsoidOf(ValueOf(t.horizontal));
        const double e2 = flattening * (2 - flattening), sine = std::sin(centre_.y), bend = 1 - e2 * sine * sine;
        const double across = semiMajor / std::sqrt(bend), along = across * (1 - e2) / bend;  // radii of curvature
        northward_ = ValueAt(t, kInclinationIndex) * kArcSecond * along;
        eastward_ = ValueAt(t, kInclinationIndex + 1) * kArcSecond * across;
    }

    double At(WKSPoint point) const {
        const double longitude = angles_.Longitude(point.x), latitude = angles_.Latitude(point.y);
        switch (formula_) {
            case Formula::VerticalOffset: return direction_ * offset_;
            case Formula::VerticalPlane: {
                const double east = std::remainder(longitude - centre_.x, 2 * pi) * std::cos(latitude);
                return direction_ * (offset_ + northward_ * (latitude - centre_.y) + eastward_ * east);
            }
            case Formula::GeoidGrid: return -OfGrid(longitude, latitude);
            case Formula::VerticalOffsetGrid: return OfGrid(longitude, latitude);
            default: return 0;
        }
    }

private:
    double OfGrid(double longitude, double latitude) const {
        return grid_ ? grid_->At(longitude / kDegree, latitude / kDegree)[0] : 0;
    }

    Formula formula_;
    const Grid* grid_;
    Angles angles_;
    double direction_, offset_;
    WKSPoint centre_;              // of a plane
    double northward_, eastward_;  // what it rises for each radian
};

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
    if (!shift && source == target) return std::ranges::count_if(points, IsPosition);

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
            ComeDownFromPole(block.longitude[i], block.latitude[i]);
            const double longitude = OnTurnOf(source.Longitude(points[start + i].x), block.longitude[i]);
            const WKSPoint point = target.Back(longitude, block.latitude[i]);
            const bool isPosition = IsPosition(point);
            points[start + i] = isPosition ? point : WKSPoint{kNoValue, kNoValue};
            if (!lacksHeight[i]) heights[start + i] = isPosition ? block.height[i] : kNoValue;
            converted += isPosition;
        }
    }
    return converted;
}

size_t Apply(const VertTran& t, std::span<const WKSPoint> points, std::span<double> heights, Direction direction) {
    const auto prepared = t.method ? PreparedOf(t) : nullptr;
    const bool needsPositions = t.method && t.method->NeedsPositions();
    if (!prepared || (needsPositions && (!t.horizontal || points.size() < heights.size()))) {
        std::ranges::fill(heights, kNoValue);
        return 0;
    }
    const Rise rise(t, prepared->grid.get());
    const bool forward = direction == Direction::Forward;
    const VertCS &source = forward ? *t.from : *t.to, &target = forward ? *t.to : *t.from;
    const double sourceUnit = source.direction * ValueOf(source.unit).factor;
    const double targetUnit = target.direction * ValueOf(target.unit).factor;
    size_t converted = 0;
    for (size_t i = 0; i < heights.size(); ++i) {
        const double growth = rise.At(needsPositions ? points[i] : WKSPoint{});
        const double upwards = (heights[i] - source.shift) * sourceUnit + (forward ? growth : -growth);
        heights[i] = upwards / targetUnit + target.shift;
        converted += std::isfinite(heights[i]);
    }
    return converted;
}

GridState StateOfGrid(const Transformation& t) {
    if (!t.method || !t.method->UsesGrid()) return GridState::NotNeeded;
    const auto prepared = t.preparedGrid.Get();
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
    if (t.method && t.method->UsesGrid()) t.preparedGrid.Set(nullptr);
}

std::string GridFileOf(const Transformation& t) {
    return GridFileOf(t.dataset, ValueOf(t.method).name == "NTv2" ? ".gsb" : ".las");
}

}  // namespace ZEPH::projection
