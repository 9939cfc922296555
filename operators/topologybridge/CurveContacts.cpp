/*
 * Finds the stretches of curves that come within a given reach of another segment, or of another
 * part of the same curve, beyond the touch at a common end. Curves are cut into limbs, which are
 * compared in pairs. Around an end that two limbs share, the part where they have to be near is
 * measured first and set aside as a tip. The rest is halved until lines can stand for it and
 * decide. Contacts gather in one list, and where one is enough, the first ends the search.
 */
#include "operators/topologybridge/CurveContacts.h"

#include <cmath>

#include "math/curves/CurvePieces.h"
#include "math/search/IndexedShape.h"
#include "operators/topologybridge/CurveLines.h"
#include "runtime/WorkLimits.h"
#include "topology/arrangement/Net.h"

namespace ZEPH::operators {

namespace {

// A segment, or a stretch of a curve that turns by no more than a right angle and to one side only. So no two points of it
// are near that are not near along the way, and seen from one end, it lies between its tangent there and its chord.
struct Limb {
    uint32_t vertex;
    AnySegment core;
    double start = 0, end = 1;  // parameters on the whole segment
    bool isCurve = false;

    bool StartsAtVertex() const { return start == 0; }
    bool EndsAtVertex() const { return end == 1; }
    WKSPoint PointAt(double parameter) const {
        return std::visit([&](const auto& own) { return own.PointAt(parameter); }, core);
    }
    // Leaving one of the ends.
    WKSPoint DirectionFrom(bool atStart) const {
        // Turned round at the end, so that it points into the limb from either end.
        const WKSPoint along = std::visit([&](const auto& own) { return own.DirectionAt(atStart ? 0 : 1); }, core);
        return atStart ? along : -1 * along;
    }
};

struct Limbs {
    // LimbsOf puts in at most one limb for each gap between breaks, so there is room for curves of
    // up to nine breaks.
    Limb all[8];
    int count = 0;

    std::span<const Limb> Span() const { return {all, static_cast<size_t>(count)}; }
};

// A part of a limb, and the line that it follows.
struct Piece {
    SegmentPosition start, end;
    double stray;  // the limb is no farther from the line
};

class ContactSearch {
public:
    ContactSearch(const PolycurveView& view, double tolerance, double reach, bool findsAll)
        : view_(view),
          tolerances_{.xy = tolerance, .xyInForce = true},
          reach_(reach),
          findsAll_(findsAll),
          tree_(view, tolerances_),
          shape_(view, tree_) {}

    // Curves lead and lines come in as partners, so two lines are never compared. The contacts are
    // in the order found, and may overlap or repeat.
    std::vector<CurveContact> Run() {
        for (const CurveRecord& curve : view_.curves) {
            const auto vertex = static_cast<uint32_t>(view_.CurveStart(curve));
            const Limbs own = LimbsOf(vertex);
            for (int i = 0; i < own.count && !IsDone(); ++i) {
                for (int k = i + 1; k < own.count; ++k) Compare(own.all[i], own.all[k]);
                CompareWithOthers(own.all[i]);
            }
            if (IsDone()) break;
        }
        return std::move(contacts_);
    }

private:
    static constexpr double kLeastLimb = 2;  // in tolerances

    // From a common end on, parameters up to which two limbs may be near to each other.
    struct Tip {
        bool isStartOfA, isStartOfB;
        double a, b;

        bool Holds(const Piece& ofA, const Piece& ofB) const {
            return Holds(ofA, isStartOfA, a) && Holds(ofB, isStartOfB, b);
        }
        // With an extent of 0.3, a tip at the end holds pieces that start at 0.7 or later.
        // PiecesOf computes its cuts in the same way, so the exact comparison holds.
        static bool Holds(const Piece& piece, bool isStart, double extent) {
            return isStart ? piece.end.parameter <= extent : piece.start.parameter >= 1 - extent;
        }
    };

    bool IsDone() const { return !findsAll_ && !contacts_.empty(); }

    Limbs LimbsOf(uint32_t vertex) const {
        const PolySegment segment = shape_.Element(vertex);
        Limbs limbs;
        if (segment.IsLine()) {
            limbs.all[limbs.count++] = {vertex, LineCore{segment.from, segment.to}};
            return limbs;
        }
        VisitCore(segment, tolerances_, [&](const auto& core) {
            const CurveView curve(core);
            int first = 0;
            for (int i = 1; i < curve.breakCount; ++i) {
                // The last break is always taken, so that the limbs leave no gap. A break that is
                // passed over leaves `first` in place, and its small stretch joins the next limb.
                const bool isLast = i + 1 == curve.breakCount;
                const auto isFar = [&](int from) {
                    return Distance(curve.positions[from].point, curve.positions[i].point) >
                           kLeastLimb * tolerances_.xy;
                };
                // A hook smaller than the tolerance is no limb of its own.
                if (!isLast && !(isFar(first) && isFar(curve.breakCount - 1))) continue;
                const SegmentPosition start{curve.breaks[first], curve.positions[first].point},
                    end{curve.breaks[i], curve.positions[i].point};
                const bool isWhole = first == 0 && isLast;
                limbs.all[limbs.count++] = {vertex, isWhole ? core : core.Stretch(start, end), start.parameter,
                                            end.parameter, true};
                first = i;
            }
        });
        return limbs;
    }

    void CompareWithOthers(const Limb& limb) {
        // Hooks may stand out a little.
        const WKSEnvelope window =
            Expanded(EnvelopeOf(limb.PointAt(0), limb.PointAt(1)), reach_ + 2 * kLeastLimb * tolerances_.xy);
        for (const uint32_t other : ElementsNear(shape_, window)) {
            const bool isCurve = view_.CurveAt(other);
            // Lines never lead, so they pass whatever their number. Limbs of the same curve are
            // paired in Run.
            if (isCurve && other <= limb.vertex) continue;  // has been compared
            const Limbs limbs = LimbsOf(other);
            for (const Limb& its : limbs.Span()) {
                if (Intersects(EnvelopeOf(its.PointAt(0), its.PointAt(1)), window)) Compare(limb, its);
            }
            if (IsDone()) return;
        }
    }

    // Common ends come first. If the limbs part at once at one, the pair is done; if they do not
    // get clear of each other, the near part is a contact, and the pair is done too. Otherwise
    // they may still come near farther on, so all pieces are paired but those that share a tip.
    void Compare(const Limb& a, const Limb& b) {
        std::vector<Tip> tips;
        for (const bool isStartOfA : {true, false}) {
            for (const bool isStartOfB : {true, false}) {
                if (!AreCommon(a, isStartOfA, b, isStartOfB)) continue;
                if (PartAtOnce(a, isStartOfA, b, isStartOfB)) return;
                Tip tip{isStartOfA, isStartOfB, 0, 0};
                // Each call can only widen the two extents. If the first fails, the second is not
                // made, and the tip is what the first one found.
                const bool part = FindParting(a, isStartOfA, b, isStartOfB, tip.a, tip.b) &&
                                  FindParting(b, isStartOfB, a, isStartOfA, tip.b, tip.a);
                if (!part) {
                    AddFromEnd(a, isStartOfA, tip.a);
                    AddFromEnd(b, isStartOfB, tip.b);
                    return;
                }
                tips.push_back(tip);
            }
        }
        const std::vector<Piece> piecesOfB = PiecesOf(b, tips, &Tip::isStartOfB, &Tip::b);
        for (const Piece& first : PiecesOf(a, tips, &Tip::isStartOfA, &Tip::a)) {
            for (const Piece& second : piecesOfB) {
                const auto holds = [&](const Tip& tip) { return tip.Holds(first, second); };
                if (std::ranges::none_of(tips, holds)) Approach(a, first, b, second);
            }
        }
    }

    // Cut where the tips end.
    static std::vector<Piece> PiecesOf(const Limb& limb, std::span<const Tip> tips, bool Tip::*isStart,
                                       double Tip::*extent) {
        std::vector<double> cuts{0, 1};
        // Extents of 0.6 from both ends cut at 0.4 and 0.6, which makes three pieces. Cuts that
        // coincide make none.
        for (const Tip& tip : tips) cuts.push_back(tip.*isStart ? tip.*extent : 1 - tip.*extent);
        std::ranges::sort(cuts);
        std::vector<Piece> pieces;
        for (size_t i = 1; i < cuts.size(); ++i) {
            if (cuts[i] > cuts[i - 1])
                pieces.push_back(PieceOf(limb, PositionOn(limb, cuts[i - 1]), PositionOn(limb, cuts[i])));
        }
        return pieces;
    }

    bool AreCommon(const Limb& a, bool isStartOfA, const Limb& b, bool isStartOfB) const {
        // Limbs of one segment may share a cut between them, but those of two segments have to
        // share vertices. So a cut that happens to lie on another segment's end does not hide a
        // contact there.
        const bool areVertices = (isStartOfA ? a.StartsAtVertex() : a.EndsAtVertex()) &&
                                 (isStartOfB ? b.StartsAtVertex() : b.EndsAtVertex());
        if (!areVertices && a.vertex != b.vertex) return false;
        return Distance(a.PointAt(!isStartOfA), b.PointAt(!isStartOfB)) <= tolerances_.xy;
    }

    // Whether they leave a common end in ways that lie well apart.
    bool PartAtOnce(const Limb& a, bool isStartOfA, const Limb& b, bool isStartOfB) const {
        struct Wedge {
            WKSPoint middle;
            double half, length;
        };
        const auto wedgeOf = [](const Limb& limb, bool isStart) {
            const WKSPoint chord = isStart ? limb.PointAt(1) - limb.PointAt(0) : limb.PointAt(0) - limb.PointAt(1);
            // The limb lies between its tangent and its chord, so a wedge about their middle
            // direction, half their angle to each side, holds it.
            const WKSPoint leaving = limb.DirectionFrom(isStart), middle = Unit(leaving + Unit(chord));
            return Wedge{middle, std::atan2(std::fabs(Cross(leaving, middle)), Dot(leaving, middle)), Length(chord)};
        };
        const Wedge first = wedgeOf(a, isStartOfA), second = wedgeOf(b, isStartOfB);
        const double angle =
            std::atan2(std::fabs(Cross(first.middle, second.middle)), Dot(first.middle, second.middle));
        // Middles 90 degrees apart with halves of 15 and 0 leave 75 degrees. With a shorter chord
        // of 10, the sine makes that 9.7, beyond a reach of 2; with a chord of 1 it is not. Past a
        // right angle the sine would shrink again, hence the bound.
        const double between = std::min(angle - first.half - second.half, std::numbers::pi / 2);
        return between > 0 && std::min(first.length, second.length) * std::sin(between) > reach_;
    }

    // Follows the first limb from a common end to where it is clear of the second.
    bool FindParting(const Limb& limb, bool isStart, const Limb& other, bool isStartOfOther, double& extent,
                     double& extentOfOther) const {
        constexpr double kStep = 1.2, kBeyond = 1.5;
        // With a reach of 1 and a size of 20, the ways are 0.1, 0.12, 0.144 and so on; if 0.144 is
        // clear, the extent is 1.5 times that, 0.216. The reach has to be above 0, as a way of 0
        // would never grow.
        for (double way = std::min(2 * reach_ / SizeOf(limb), 1.0);; way = std::min(kStep * way, 1.0)) {
            const WKSPoint p = limb.PointAt(isStart ? way : 1 - way);
            const NearestPosition nearest =
                std::visit([&](const auto& own) { return own.Nearest(p, ExtendNowhere, Tolerances{}); }, other.core);
            const bool areClear = nearest.distance > reach_;
            if (!areClear && way < 1) continue;
            const double there = std::clamp(nearest.parameter, 0.0, 1.0);
            extent = std::max(extent, std::min(kBeyond * way, 1.0));
            extentOfOther = std::max(extentOfOther, std::min(kBeyond * (isStartOfOther ? there : 1 - there), 1.0));
            // False if even the far end is within reach; the extent is then the whole limb.
            return areClear;
        }
    }

    static SegmentPosition PositionOn(const Limb& limb, double parameter) {
        return {parameter, limb.PointAt(parameter)};
    }
    static Piece PieceOf(const Limb& limb, const SegmentPosition& start, const SegmentPosition& end) {
        return {start, end, StrayOf(limb.core, start, end)};
    }

    // How far what counts as straight may stray. Beyond the size of the Earth, that is a share of the curve's own size.
    double StraightFor(const Limb& limb) const {
        constexpr double kOfReach = 1.0 / 16, kOfSize = 1e-10;
        // With a reach of 0.016, the first share is 0.001, and the second one exceeds it for sizes
        // above 1e7.
        return std::max(kOfReach * reach_, kOfSize * SizeOf(limb));
    }
    static double SizeOf(const Limb& limb) {
        return std::visit([](const auto& own) { return own.Size(); }, limb.core);
    }

    void Approach(const Limb& a, const Piece& first, const Limb& b, const Piece& second) {
        if (++steps_ % 1024 == 0) WorkLimits::Current().GoOn();
        const auto areWithin = [&](double distance) {
            return DistanceLineSegments(first.start.point, first.end.point, second.start.point, second.end.point,
                                        Tolerances{})
                       .distance <= distance;
        };
        if (IsDone() || !areWithin(reach_ + first.stray + second.stray)) return;
        const bool halvesFirst = first.stray >= second.stray;
        const Limb& limb = halvesFirst ? a : b;
        const Piece& piece = halvesFirst ? first : second;
        const SegmentPosition middle = PositionOn(limb, (piece.start.parameter + piece.end.parameter) / 2);
        // Either the larger stray is too small to matter, or no point is left between the ends,
        // and halving would go on without gain. From here the lines decide, without their strays.
        if (piece.stray <= StraightFor(limb) || middle.point == piece.start.point || middle.point == piece.end.point) {
            if (!areWithin(reach_)) return;
            Add(a, first.start.parameter, first.end.parameter);
            Add(b, second.start.parameter, second.end.parameter);
            return;
        }
        for (const Piece& half : {PieceOf(limb, piece.start, middle), PieceOf(limb, middle, piece.end)}) {
            if (halvesFirst) Approach(a, half, b, second);
            else Approach(a, first, b, half);
        }
    }

    void AddFromEnd(const Limb& limb, bool isStart, double extent) {
        if (isStart) Add(limb, 0, extent);
        else Add(limb, 1 - extent, 1);
    }
    void Add(const Limb& limb, double from, double to) {
        if (!limb.isCurve) return;
        const double length = limb.end - limb.start;
        // A limb from 0.25 to 0.5 that is near along its second half gives a contact from 0.375 to
        // 0.5.
        contacts_.push_back({limb.vertex, limb.start + from * length, limb.start + to * length});
    }

    const PolycurveView& view_;
    const Tolerances tolerances_;
    const double reach_;
    const bool findsAll_;
    // Built with tolerances_, and shape_ is built from it, so the order of these members has to
    // stay.
    const SegmentTree tree_;
    const IndexedShape shape_;
    std::vector<CurveContact> contacts_;
    size_t steps_ = 0;
};

}  // namespace

bool HasCurveContact(const PolycurveView& view, double tolerance) {
    return view.HasCurves() &&
           !ContactSearch(view, tolerance, topology::Net::kSettledReach * tolerance, false).Run().empty();
}

std::vector<CurveContact> FindCurveContacts(const PolycurveView& view, double tolerance) {
    constexpr double kMore = 1.1;
    if (!view.HasCurves()) return {};
    // The reach is a tenth more than in HasCurveContact, so what is a contact there is not lost
    // here by rounding.
    return ContactSearch(view, tolerance, kMore * topology::Net::kSettledReach * tolerance, true).Run();
}

}  // namespace ZEPH::operators
