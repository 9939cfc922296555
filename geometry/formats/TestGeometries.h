// Geometries as well-known text, for tests:
//
//     const auto parcel = FromText("POLYGON Z ((0 0 5, 0 1 5, 1 1 5, 0 0 5))");
//     EXPECT_EQ(ToText(parcel), "POLYGON Z ((0 0 5, 0 1 5, 1 1 5, 0 0 5))");
//
// Rings are taken as they stand: exterior ones run clockwise in this library. A value that is missing is written nan.

#pragma once

#include <charconv>
#include <stdexcept>
#include <string>
#include <string_view>

#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "geometry/polycurves/ViewOf.h"
#include "spatialref/precision/ToleranceScopes.h"

namespace ZEPH {

// A cursor over the text: what is taken is cut from the front, and blanks are skipped before each
// look. Expect and TakeNumber throw std::invalid_argument where the text does not fit; the others
// answer with false or an empty word.
class TextOfGeometry {
public:
    explicit TextOfGeometry(std::string_view text) : text_(text) {}

    // Takes letters only and stops at the first other character, so before a bracket the word is
    // empty. Case is kept.
    std::string_view TakeWord() {
        SkipBlanks();
        size_t length = 0;
        while (length < text_.size() && std::isalpha(static_cast<unsigned char>(text_[length]))) ++length;
        return Take(length);
    }
    // Skips blanks but leaves the sign in place, so that a caller can choose a branch before
    // taking it.
    bool IsNext(char sign) {
        SkipBlanks();
        return !text_.empty() && text_[0] == sign;
    }
    bool TakeSign(char sign) {
        if (!IsNext(sign)) return false;
        Take(1);
        return true;
    }
    void Expect(char sign) {
        if (!TakeSign(sign)) throw std::invalid_argument("expected " + std::string(1, sign));
    }
    // std::from_chars reads nan as well, which is how missing values come in, and does not depend
    // on the locale. It accepts no leading blanks, so they are skipped first.
    double TakeNumber() {
        SkipBlanks();
        double value = 0;
        const auto [end, error] = std::from_chars(text_.data(), text_.data() + text_.size(), value);
        if (error != std::errc()) throw std::invalid_argument("expected a number");
        Take(static_cast<size_t>(end - text_.data()));
        return value;
    }
    bool AtEnd() {
        SkipBlanks();
        return text_.empty();
    }

private:
    void SkipBlanks() {
        while (!text_.empty() && text_[0] == ' ') text_.remove_prefix(1);
    }
    // The length must not exceed what is left, as remove_prefix does not check it.
    std::string_view Take(size_t length) {
        const std::string_view taken = text_.substr(0, length);
        text_.remove_prefix(length);
        return taken;
    }

    // What has not been taken yet. It and the words taken point into the caller's text, which must
    // outlive them.
    std::string_view text_;
};

// Reads kind, dimension tag and lists into one PolycurveData, whatever the kind, and builds the
// object from that at the end. Throws std::invalid_argument for text that does not fit.
inline ComPtr<IGeometry> FromText(std::string_view text, ISpatialReference* reference = nullptr) {
    TextOfGeometry source(text);
    const std::string kind(source.TakeWord());
    std::string_view word = source.TakeWord();
    PolycurveData data{.areas = kind.ends_with("POLYGON")};
    if (word == "Z" || word == "ZM") data.attributes |= kVertexZ;
    if (word == "M" || word == "ZM") data.attributes |= kVertexM;
    // Only a dimension tag has been used up here, so the next word is fetched: in "POINT Z EMPTY"
    // that is EMPTY. Without a tag the word in hand is already the one to test.
    if (data.attributes) word = source.TakeWord();

    const auto takeVertex = [&] {
        // Declarators are evaluated in order, so x is read before y. As two arguments of one call
        // the numbers could be taken in either order.
        const double x = source.TakeNumber(), y = source.TakeNumber();
        VertexAttributeRecord values{.presence = static_cast<uint8_t>(data.attributes)};
        if (data.attributes & kVertexZ) values.z = source.TakeNumber();
        if (data.attributes & kVertexM) values.m = source.TakeNumber();
        data.Add({x, y}, values);
    };
    // A list of vertices is a part, however many lists it stands in.
    const auto takeList = [&](const auto& self) -> void {
        // Recurses while another bracket follows, and only the innermost list starts a part: "(((0
        // 0, 0 1, 1 1, 0 0)), ((5 5, 5 6, 6 6, 5 5)))" gives two parts of four vertices. The
        // lambda gets itself as an argument because it cannot name itself.
        source.Expect('(');
        if (source.IsNext('(')) {
            do self(self);
            while (source.TakeSign(','));
        } else {
            data.StartPart();
            do takeVertex();
            while (source.TakeSign(','));
        }
        source.Expect(')');
    };
    if (word != "EMPTY") takeList(takeList);
    if (!source.AtEnd()) throw std::invalid_argument("more than one geometry");

    if (kind == "POINT") {
        const auto point = Create<Point>(data.IsEmpty() ? kEmptyPoint : data.points[0], reference);
        if (!data.IsEmpty()) point->Become(data.points[0], data.View().AttributesAt(0), reference);
        return Query<IGeometry>(point);
    }
    if (kind == "MULTIPOINT") {
        auto points = Create<Multipoint>();
        Check(points->PutSpatialReference(reference));
        // Only the arrays are moved out of data; its attribute mask is still read below.
        VertexArrays vertices(std::move(data.points));
        vertices.zs = std::move(data.zs);
        vertices.ms = std::move(data.ms);
        points->Points().Assign(std::move(vertices));
        // The mask comes from the tag and not from the values, so "MULTIPOINT Z EMPTY" is still
        // aware of Z.
        points->Points().PutAwareness(data.attributes);
        return Query<IGeometry>(points);
    }
    // The kind is checked only after the lists are read, so a mistake in the brackets or numbers
    // is reported before an unknown kind.
    if (!kind.ends_with("LINESTRING") && !data.areas) throw std::invalid_argument("unknown kind: " + kind);
    return ComPtr<IGeometry>(NewPolycurve(std::move(data), reference)->This());
}

// Curves are written as their chords.
template <class Geometry>
std::string ToText(const ComPtr<Geometry>& object) {
    const auto geometry = Query<IGeometry>(object);
    if (!geometry) return "null";
    const GeometryTypeCode type = GeometryTypeOf(*geometry);
    PolycurveData data;
    if (Point* const point = Own<Point>(geometry)) {
        // Set even if the point is empty, so that the tag is written then too.
        data.attributes = point->Attributes().presence;
        if (!IsEmpty(point->Position())) data.Add(point->Position(), point->Attributes());
    } else if (Multipoint* const points = Own<Multipoint>(geometry)) {
        data.attributes = points->Awareness();
        const VertexArrays& vertices = points->Points().Vertices();
        for (size_t i = 0; i < vertices.Count(); ++i) data.Add(vertices.Position(i), vertices.AttributesAt(i));
    } else {
        // A copy, as its attributes are then set to those the geometry is aware of, which must not
        // touch the geometry itself.
        data = CopyOf(ViewOf(*geometry));
        data.PutAttributes(AttributeAwareness(geometry.Get()) & kAllVertexAttributes);
    }
    const PolycurveView view = data.View();

    std::string text;
    const auto addNumber = [&](double value, const char* before) {
        // The shortest form that reads back as the same double has at most 24 characters, as in
        // -1.7976931348623157e+308. No terminating zero is written, hence the append by range.
        char digits[32];
        text += before;
        text.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
    };
    const auto addVertices = [&](size_t first, size_t end) {
        for (size_t i = first; i < end; ++i) {
            addNumber(view.points[i].x, i == first ? "(" : ", ");
            addNumber(view.points[i].y, " ");
            if (!view.zs.empty()) addNumber(view.zs[i], " ");
            if (!view.ms.empty()) addNumber(view.ms[i], " ");
        }
        text += ")";
    };
    const std::string mask =
        std::string(data.attributes & kVertexZ ? "Z" : "") + (data.attributes & kVertexM ? "M" : "");
    // Reads text when called, so it comes last. With mask "Z" and text "(1 2 3)", POINT becomes
    // "POINT Z (1 2 3)"; without vertices text is empty and the result is "POINT Z EMPTY".
    const auto headed = [&](const char* kind) {
        return kind + (mask.empty() ? "" : " " + mask) + (view.IsEmpty() ? " EMPTY" : " ") + text;
    };
    const bool isLine = type == GeometryTypeCode::Polyline || type == GeometryTypeCode::Path ||
                        type == GeometryTypeCode::Line || !view.areas;
    if (type == GeometryTypeCode::Point || type == GeometryTypeCode::Multipoint) {
        if (!view.IsEmpty()) addVertices(0, view.points.size());
        return headed(type == GeometryTypeCode::Point ? "POINT" : "MULTIPOINT");
    }
    // Every exterior ring but the first begins another polygon.
    size_t polygons = 0;
    for (size_t part = 0; part < view.PartCount(); ++part) {
        // A positive area marks an exterior ring. The first part opens a polygon whatever its
        // area, so that the brackets balance even if it is a hole.
        const bool begins = !isLine && (part == 0 || AreaOfPart(view, part) > 0);
        // For an exterior ring a, its hole b and another exterior ring c the text grows to "((a),
        // (b)), ((c)": the separator "), (" closes one polygon and opens the next. The bracket
        // after the loop closes the last, and the outer pair for several polygons gives "(((a),
        // (b)), ((c)))".
        if (begins) text += polygons++ > 0 ? "), (" : "(";
        else if (part > 0) text += ", ";
        addVertices(view.PartStart(part), view.PartEnd(part));
    }
    if (!isLine && polygons > 0) text += ")";
    // A single line keeps just the brackets of its vertices, "(a)"; two become "((a), (b))".
    const bool several = isLine ? view.PartCount() > 1 : polygons > 1;
    if (several) text = "(" + text + ")";
    return headed(isLine ? several ? "MULTILINESTRING" : "LINESTRING" : several ? "MULTIPOLYGON" : "POLYGON");
}

}  // namespace ZEPH
