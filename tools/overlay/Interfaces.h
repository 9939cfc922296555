// What the public interfaces answer to the questions of a table.

#pragma once

#include "geometry/polycurves/PolyBase.h"
#include "math/base/Rings.h"
#include "platform/base/Text.h"
#include "tools/overlay/Measures.h"
#include "tools/overlay/Validity.h"
#include "zeph/ClassIds.h"
#include "zeph/Collections.h"
#include "zeph/Library.h"
#include "zeph/Operators.h"

namespace ZEPH::topology::cases {

// Nothing where the interfaces have no answer that could be compared: for empty and invalid geometries, for those that are
// of several kinds, and where the tolerance decides.
class InterfaceAnswers {
public:
    // Leaving early keeps a_ and b_ null, and every question below then answers with nothing.
    InterfaceAnswers(const Figure& a, const Figure& b) {
        if (a.empty() || b.empty() || !IsFinite(a) || !IsFinite(b)) return;
        // The same relation is computed with the usual tolerance and with the exact frame of
        // MatrixOf. If the two differ, the interfaces could rightly answer otherwise than the
        // table.
        const Matrix withTolerance = Relate(FrameFor(ExtentOf(a, b)), FeatureList(a), FeatureList(b));
        if (!(withTolerance == MatrixOf(a, b))) return;
        a_ = ObjectOf(a);
        b_ = ObjectOf(b);
        // Elsewhere a closed line has no ends, and neither has a point where an even number of lines end.
        if (a_ && b_) pointsAndLines_ = a[0].kind != b[0].kind && a[0].kind != Kind::Area && b[0].kind != Kind::Area;
    }

    std::optional<bool> Relation(std::string_view name) const {
        using Method = HRESULT (IRelationalOperator::*)(IGeometry*, VARIANT_BOOL*);
        static const std::map<std::string_view, Method> kMethods{
            {"disjoint", &IRelationalOperator::Disjoint}, {"touches", &IRelationalOperator::Touches},
            {"overlaps", &IRelationalOperator::Overlaps}, {"crosses", &IRelationalOperator::Crosses},
            {"within", &IRelationalOperator::Within},     {"contains", &IRelationalOperator::Contains}};
        if (!a_ || !b_) return std::nullopt;
        VARIANT_BOOL holds = VARIANT_FALSE;
        if (name == "intersects") {
            // Asked as the opposite of Disjoint, so the result is turned round.
            Check(Query<IRelationalOperator>(a_)->Disjoint(b_.Get(), &holds));
            return !holds;
        }
        if (name == "covers" || name == "coveredby") {
            // std::tie makes pairs of references, so the roles are exchanged without copying a
            // pointer: for "covers" A is the container, for "coveredby" B.
            const auto& [container, content] = name == "covers" ? std::tie(a_, b_) : std::tie(b_, a_);
            Check(
                Query<IRelationalOperator2>(container)->ContainsWithMode(content.Get(), ContainsMode::Closed, &holds));
            return holds != VARIANT_FALSE;
        }
        // Names outside the map, such as "equals" or "isvalid", have no answer here. Between
        // points and lines "disjoint" alone goes on, since the others depend on what counts as the
        // end of a line; "intersects", "covers" and "coveredby" have returned above.
        if (!kMethods.contains(name) || (pointsAndLines_ && name != "disjoint")) return std::nullopt;
        const auto isPoints = [](IGeometry& geometry) { return Query<IMultipoint>(&geometry) != nullptr; };
        if (name == "crosses" && (isPoints(*a_) || isPoints(*b_))) return std::nullopt;  // not asked of points
        Check((Query<IRelationalOperator>(a_).Get()->*kMethods.at(name))(b_.Get(), &holds));
        return holds != VARIANT_FALSE;
    }

    std::optional<bool> Matches(const std::string& pattern) const {
        if (!a_ || !b_) return std::nullopt;
        VARIANT_BOOL holds = VARIANT_FALSE;
        Check(Query<IRelationalOperator>(a_)->Relation(b_.Get(), ToUtf16(pattern).c_str(), &holds));
        return holds != VARIANT_FALSE;
    }

    std::optional<double> Distance() const {
        if (!a_ || !b_) return std::nullopt;
        double distance = 0;
        Check(Query<IProximityOperator>(a_)->ReturnDistance(b_.Get(), &distance));
        // The objects are larger than the figures by kScale, so the distance is brought back: 2^31
        // between the objects is 0.5 between the figures. AreWithin multiplies its distance
        // instead.
        return distance / kScale;
    }

    std::optional<bool> AreWithin(double distance) const {
        if (!a_ || !b_) return std::nullopt;
        VARIANT_BOOL holds = VARIANT_FALSE;
        Check(Query<IRelationalOperator2>(a_)->IsWithinDistance(b_.Get(), distance * kScale, &holds));
        return holds != VARIANT_FALSE;
    }

private:
    // Coordinates below 1 come near to the edge of the usual grid. There its tolerance is hardly more than their last
    // points.
    static constexpr double kScale = 0x1p32;

    static ComPtr<IGeometry> ObjectOf(const Figure& figure) {
        const auto isOther = [&](const Member& member) { return member.kind != figure[0].kind; };
        // The test for an empty figure has to come first, because isOther looks at figure[0].
        if (figure.empty() || std::ranges::any_of(figure, isOther) || !IsValid(figure)) return nullptr;
        const Kind kind = figure[0].kind;
        PolycurveData data{.areas = kind == Kind::Area};
        for (const Member& member : figure) {
            for (const Points& path : member.paths) {
                // The shell is recognized by its address, so path has to be a reference into
                // member.paths and not a copy.
                const bool isShell = &path == &member.paths[0];
                // Shells go in with a positive RingArea and holes with a negative one. A hole of
                // RingArea 4 is turned, as is a shell of -4, while a shell of 4 keeps its order.
                const bool turns = data.areas && (RingArea(path) > 0) != isShell;
                data.StartPart();
                // A turned path is read from its end: of five points, i = 0 takes the point at 4
                // and i = 4 the one at 0.
                for (size_t i = 0; i < path.size(); ++i) data.Add(kScale * path[turns ? path.size() - 1 - i : i]);
            }
        }
        if (kind != Kind::Points) return ComPtr<IGeometry>(NewPolycurve(std::move(data), nullptr)->This());
        const auto points = CreateObject<IPointCollection>(CLSID_Multipoint);
        // Even a single point becomes a multipoint, by which Relation recognizes points.
        Check(points->SetWKSPoints(static_cast<int32_t>(data.points.size()), data.points.data()));
        return Query<IGeometry>(points);
    }

    // Either both are asked or neither: one null pointer is enough for no answer.
    ComPtr<IGeometry> a_, b_;
    bool pointsAndLines_ = false;
};

}  // namespace ZEPH::topology::cases
