#include "operators/projection/MeridianCut.h"

#include <algorithm>
#include <cmath>

#include "math/base/Envelopes.h"
#include "math/polycurves/RingGroups.h"
#include "operators/projection/GlobeCuts.h"

namespace ZEPH::operators {

namespace {

class MeridianCut {
public:
    MeridianCut(const PolycurveView& rings, double west, double turn, const PlaceOnSide& placeOnSide)
        : rings_(rings),
          placeOnSide_(placeOnSide),
          west_(west),
          turn_(turn),
          pieces_{.attributes = rings.Attributes()},
          result_{.attributes = rings.Attributes(), .areas = true} {}

    std::optional<PolycurveData> Run(RingSide southPole) {
        for (size_t part = 0; part < rings_.PartCount(); ++part) AddRing(part);
        if (stretches_.empty()) {
            if (southPole == RingSide::Inside) SurroundWithWorld();
        } else if (!(southPole != RingSide::Inside && Connect(true)) &&
                   !(southPole != RingSide::Outside && Connect(false))) {
            return std::nullopt;
        }
        PutHolesBehindShells(result_);
        return std::move(result_);
    }

private:
    // What runs from one edge of the turn to the next: a piece, or two where the ring begins on the way.
    struct Stretch {
        size_t first, last;  // among the pieces
        bool isUsed = false;
    };

    double Boundary(double index) const { return west_ + index * turn_; }
    bool IsOnBoundary(double x) const { return x == Boundary(std::round((x - west_) / turn_)); }
    // What rounding has put beside the boundary belongs there.
    WKSPoint VertexAt(size_t i) const {
        const WKSPoint& p = rings_.points[i];
        const double boundary = Boundary(std::round((p.x - west_) / turn_));
        return {std::abs(p.x - boundary) < kRounding * turn_ ? boundary : p.x, p.y};
    }

    void AddRing(size_t part) {
        const size_t start = rings_.PartStart(part), end = rings_.PartEnd(part), firstPiece = pieces_.partStarts.size();
        isOpen_ = false;
        bool isCut = IsOnBoundary(VertexAt(start).x);
        const bool startsOnBoundary = isCut;
        for (size_t i = start; i + 1 < end; ++i) {
            const WKSPoint from = VertexAt(i), to = VertexAt(i + 1);
            const VertexAttributeRecord values = rings_.AttributesAt(i), last = rings_.AttributesAt(i + 1);
            WKSPoint reached = from;
            VertexAttributeRecord reachedValues = values;
            const double step = to.x > from.x ? 1 : -1, way = (to.x - from.x) * step;
            for (double k = std::round((from.x - west_) / turn_) - step; way > 0; k += step) {
                const double boundary = Boundary(k);
                if ((boundary - from.x) * step <= 0) continue;
                if ((boundary - to.x) * step >= 0) break;
                double ratio = (boundary - from.x) / (to.x - from.x), latitude = from.y + ratio * (to.y - from.y);
                if (placeOnSide_) std::tie(ratio, latitude) = placeOnSide_(i, boundary);
                VertexAttributeRecord there{.presence = values.presence};
                there.z = values.z + ratio * (last.z - values.z);
                there.m = values.m + ratio * (last.m - values.m);
                const WKSPoint crossing{boundary, latitude};
                AddSide(reached, reachedValues, crossing, there);
                reached = crossing;
                reachedValues = there;
                isCut = true;
            }
            AddSide(reached, reachedValues, to, last);
            isCut |= IsOnBoundary(to.x);
        }
        const size_t endPiece = pieces_.partStarts.size();
        if (firstPiece == endPiece) return;
        if (!isCut) {
            result_.AppendParts(pieces_.View(), firstPiece, endPiece);
            return;
        }
        // The ring's first vertex lies within a stretch, unless it lies on an edge.
        size_t first = firstPiece;
        if (!startsOnBoundary) stretches_.push_back({endPiece - 1, first++});
        const size_t plainEnd = startsOnBoundary ? endPiece : endPiece - 1;
        for (; first < plainEnd; ++first) stretches_.push_back({first, first});
    }

    // A side, or a piece of one, that lies within one turn. Along the edge itself there is nothing to keep.
    void AddSide(const WKSPoint& from, const VertexAttributeRecord& fromValues, const WKSPoint& to,
                 const VertexAttributeRecord& toValues) {
        if (from.x == to.x && IsOnBoundary(from.x)) return;
        const double shift = turn_ * std::floor(((from.x + to.x) / 2 - west_) / turn_);
        const auto add = [&](const WKSPoint& p, const VertexAttributeRecord& values) {
            // An edge is exactly where it is said to be.
            const double x = !IsOnBoundary(p.x) ? p.x - shift : p.x - shift < west_ + turn_ / 2 ? west_ : west_ + turn_;
            pieces_.Add({x, p.y}, values);
        };
        if (!isOpen_) {
            pieces_.StartPart();
            add(from, fromValues);
        }
        add(to, toValues);
        isOpen_ = !IsOnBoundary(to.x);
    }

    void SurroundWithWorld() {
        PolycurveData world{.attributes = result_.attributes, .areas = true};
        world.StartPart();
        const VertexAttributeRecord values = rings_.AttributesAt(0);
        for (const WKSPoint& p : CornerRing({west_, -turn_ / 4, west_ + turn_, turn_ / 4})) world.Add(p, values);
        world.Append(result_.View());
        result_ = std::move(world);
    }

    // A place on the rim, which runs up in the west, over the north pole, and down in the east.
    struct Position {
        bool isEast;
        double along;
        size_t stretch;
        bool isExit;

        auto Place() const { return std::pair(isEast, along); }
    };

    WKSPoint EntryOf(const Stretch& s) const { return pieces_.points[pieces_.View().PartStart(s.first)]; }
    WKSPoint ExitOf(const Stretch& s) const { return pieces_.points[pieces_.View().PartEnd(s.last) - 1]; }
    Position PositionOf(const WKSPoint& p, size_t stretch, bool isExit) const {
        const bool isEast = p.x != west_;
        return {isEast, isEast ? -p.y : p.y, stretch, isExit};
    }

    // From where a ring leaves the turn, the polygon's boundary follows the rim to where the next one enters it.
    bool Connect(bool startsWithExit) {
        std::vector<Position> rim;
        for (size_t i = 0; i < stretches_.size(); ++i) {
            rim.push_back(PositionOf(EntryOf(stretches_[i]), i, false));
            rim.push_back(PositionOf(ExitOf(stretches_[i]), i, true));
        }
        std::ranges::sort(rim, {}, [](const Position& p) { return std::tuple(p.Place(), p.stretch, p.isExit); });
        for (size_t i = 0; i < rim.size(); ++i) {
            // Where rings touch the rim in one point, exits and entries take turns.
            const bool wantsExit = (i % 2 == 0) == startsWithExit;
            size_t found = i;
            while (found < rim.size() && rim[found].Place() == rim[i].Place() && rim[found].isExit != wantsExit)
                ++found;
            if (found == rim.size() || rim[found].Place() != rim[i].Place()) return false;
            std::swap(rim[i], rim[found]);
        }
        std::vector<size_t> exits(stretches_.size());
        for (size_t i = 0; i < rim.size(); ++i) {
            if (rim[i].isExit) exits[rim[i].stretch] = i;
        }
        for (size_t first = 0; first < stretches_.size(); ++first) {
            if (!stretches_[first].isUsed) AddLoop(first, rim, exits);
        }
        return true;
    }

    void AddLoop(size_t first, const std::vector<Position>& rim, const std::vector<size_t>& exits) {
        result_.StartPart();
        const auto start = static_cast<size_t>(result_.partStarts.back());
        for (size_t i = first; !stretches_[i].isUsed;) {
            stretches_[i].isUsed = true;
            AddPiece(stretches_[i].first, start);
            if (stretches_[i].last != stretches_[i].first) AddPiece(stretches_[i].last, start);
            const size_t entry = (exits[i] + 1) % rim.size();
            AddCorners(rim[exits[i]], rim[entry], entry == 0);
            i = rim[entry].stretch;
        }
        result_.ClosePart();
        if (result_.points.size() < start + 4) result_.DropLastPart();
    }

    void AddPiece(size_t piece, size_t ringStart) {
        const PolycurveView view = pieces_.View();
        for (size_t i = view.PartStart(piece); i < view.PartEnd(piece); ++i) {
            const WKSPoint& p = view.points[i];
            // Round a pole, a ring ends a turn away from its start, and on the way back rounding comes between the two.
            const bool isRepeated = result_.points.size() > ringStart && result_.points.back().y == p.y &&
                                    std::abs(result_.points.back().x - p.x) < kRounding * turn_;
            if (isRepeated) result_.points.back() = p;
            else result_.Add(p, view.AttributesAt(i));
        }
    }

    // Those that the rim has on its way. `isOver` tells that this way leads over its beginning, in the south-west.
    void AddCorners(const Position& exit, const Position& entry, bool isOver) {
        const double pole = turn_ / 4, east = west_ + turn_;
        const WKSPoint corners[] = {{west_, pole}, {east, pole}, {east, -pole}, {west_, -pole}};
        const size_t first = exit.isEast ? 2 : 0;
        const size_t count = exit.isEast == entry.isEast ? (isOver ? 4 : 0) : 2;
        const VertexAttributeRecord values =
            pieces_.View().AttributesAt(pieces_.View().PartEnd(stretches_[exit.stretch].last) - 1);
        for (size_t i = 0; i < count; ++i) {
            const WKSPoint& corner = corners[(first + i) % 4];
            if (result_.points.back() != corner) result_.Add(corner, values);
        }
    }

    static constexpr double kRounding = 1e-13;  // of a turn

    const PolycurveView& rings_;
    const PlaceOnSide& placeOnSide_;
    const double west_, turn_;
    PolycurveData pieces_, result_;
    std::vector<Stretch> stretches_;
    bool isOpen_ = false;  // the last piece goes on
};

}  // namespace

std::optional<PolycurveData> CutOpen(const PolycurveView& rings, double west, double turn, RingSide southPole,
                                     const PlaceOnSide& placeOnSide) {
    return MeridianCut(rings, west, turn, placeOnSide).Run(southPole);
}

}  // namespace ZEPH::operators
