/*
 * Reads arrays of JSON vertices into flat vectors of positions, further numbers, part starts and
 * curves. Each call makes its own VertexReader, which gathers everything in one VertexText and
 * moves it out at the end, so a reader serves for one call. The running sum of steps is shared by
 * plain vertices and Bézier curves. A curve starts at the last position added, and its end is
 * added like any vertex, so the order of reading matters throughout.
 */
#include "serialize/json/VertexText.h"

#include <array>
#include <cmath>

#include "math/curves/CircularArcConstructions.h"
#include "math/curves/EllipticArcFitting.h"
#include "platform/base/Text.h"

namespace ZEPH {

namespace {

class VertexReader {
public:
    VertexReader(JsonSource& source, const JsonSettings& settings) : source_(source), settings_(settings) {}

    VertexText ReadPoints() {
        // There are no parts here, so steps add up over the whole array and no part starts are
        // recorded.
        source_.ReadArray([&] { AddVertex(); });
        return Finish();
    }

    VertexText ReadParts(bool areRings, bool withCurves) {
        source_.ReadArray([&] {
            sum_ = {0, 0};  // steps start anew with each part
            const size_t start = text_.positions.size();
            bool endsWithCurve = false;
            source_.ReadArray([&] {
                // Set anew for each element, so after the loop it tells about the last one.
                endsWithCurve = withCurves && source_.IsObjectStart();
                if (endsWithCurve) AddCurve(start);
                else AddVertex();
            });
            EndPart(start, areRings, endsWithCurve);
        });
        return Finish();
    }

private:
    using Numbers = std::array<double, 4>;

    void AddVertex() {
        Numbers numbers;
        const size_t count = ReadNumbers(numbers);
        WKSPoint position{numbers[0], numbers[1]};
        // Steps are summed on the grid first and only then mapped. Steps of [10,20] and [1,-2]
        // stand for the grid points (10,20) and (11,18).
        if (settings_.decodesSteps) position = NextPosition(position);
        if (settings_.mapsBack) position = settings_.grid.Map(position);
        Add(position, numbers, count);
    }

    size_t ReadNumbers(std::span<double> numbers) {
        size_t count = 0;
        source_.Require(source_.Reader().ReadNumbers(numbers, count));
        if (count < 2) ThrowSyntaxError(u"a vertex needs two numbers");
        return count;
    }
    WKSPoint ReadPosition() {
        double numbers[2];
        ReadNumbers(numbers);
        return {numbers[0], numbers[1]};
    }

    WKSPoint NextPosition(const WKSPoint& step) {
        // Steps are whole numbers, so a fraction is cut off toward zero: -1.7 counts as -1.
        sum_ = sum_ + WKSPoint{std::trunc(step.x), std::trunc(step.y)};
        return sum_;
    }

    void Add(const WKSPoint& position, const Numbers& numbers, size_t count) {
        // The further numbers go in before the position, because Put takes the number of positions
        // as the index of the coming vertex.
        if (count > 2) [[unlikely]]
            Put(text_.thirds, numbers[2]);
        if (count > 3) [[unlikely]]
            Put(text_.fourths, numbers[3]);
        text_.positions.push_back(position);
    }
    // The value of the vertex that comes next. Those before it may have none.
    void Put(std::vector<double>& values, double value) {
        // If the third vertex is the first to have a value, two kNoValue entries are filled in and
        // its value lands at index 2.
        values.resize(text_.positions.size(), kNoValue);
        values.push_back(value);
    }

    static double At(const std::vector<double>& values, size_t i) { return i < values.size() ? values[i] : kNoValue; }
    Numbers At(size_t i) const {
        return {text_.positions[i].x, text_.positions[i].y, At(text_.thirds, i), At(text_.fourths, i)};
    }
    void Repeat(size_t i) {
        // A copy, because Add may reallocate the vectors from which it comes.
        const Numbers vertex = At(i);
        // A fourth number never comes without a third, so the count is 2, 3 or 4 just as when the
        // vertex was read.
        Add({vertex[0], vertex[1]}, vertex, (i < text_.thirds.size() ? 3 : 2) + (i < text_.fourths.size() ? 1 : 0));
    }

    // The last vertex of a ring may have another measure than the first, such as the length of the ring.
    void EndPart(size_t start, bool isRing, bool endsWithCurve) {
        // NaN differs from itself, so without this a ring that begins and ends with empty
        // coordinates would be closed again.
        const auto areSame = [](double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); };
        if (text_.positions.size() == start) return;
        text_.partStarts.push_back(static_cast<int32_t>(start));
        const WKSPoint first = text_.positions[start], last = text_.positions.back();
        if (isRing && !(areSame(first.x, last.x) && areSame(first.y, last.y))) Repeat(start);
        // A ring of [0,0] and [5,0] is closed with [0,0] and has its three. A ring that ends with
        // a curve may do with two, as a full circle does.
        const size_t fewest = isRing && !endsWithCurve ? 3 : 2;
        while (text_.positions.size() - start < fewest) Repeat(text_.positions.size() - 1);
    }

    VertexText Finish() {
        // Part starts are kept as int32_t, so more positions than that can't be indexed.
        if (text_.positions.size() > INT32_MAX) throw FailedCall{E_OUTOFMEMORY};
        // Vertices at the end may have brought no value. A vector that is still empty stays so,
        // which shows that no vertex had one.
        if (!text_.thirds.empty()) text_.thirds.resize(text_.positions.size(), kNoValue);
        if (!text_.fourths.empty()) text_.fourths.resize(text_.positions.size(), kNoValue);
        return std::move(text_);
    }

    // Curves

    [[noreturn]] static void ThrowNoCurve() {
        ThrowSyntaxError(u"a curve is an object with the one member \"a\", \"b\" or \"c\"");
    }

    void AddCurve(size_t partStart) {
        // Compared with the start of the part, so a curve can't begin at the last vertex of the
        // part before.
        if (text_.positions.size() == partStart) ThrowSyntaxError(u"a curve needs a vertex before it, to start from");
        bool isRead = false;
        source_.ReadObject([&](std::string_view name) {
            if (isRead || name.size() != 1) ThrowNoCurve();
            isRead = true;
            source_.Expect(JsonToken::StartOfArray);
            switch (ToLower(name[0])) {
                case 'b': AddBezier(); break;
                case 'c': AddArcThroughPoint(); break;
                case 'a': AddArcAboutCenter(); break;
                default: ThrowNoCurve();
            }
            // The Add functions read just what they need, so a surplus item in the array fails
            // here.
            source_.Expect(JsonToken::EndOfArray);
        });
        if (!isRead) ThrowNoCurve();
    }

    template <SegmentCore S>
    void Add(const S& curve, const WKSPoint& end, const Numbers& numbers, size_t count) {
        // The curve is recorded under the index of its start vertex, so this must come before its
        // end is added. With three vertices present it gets index 2, and the end becomes vertex 3.
        text_.curves.push_back(RecordOf(curve, text_.positions.size() - 1));
        Add(end, numbers, count);
    }

    void AddBezier() {
        Numbers numbers;
        const size_t count = ReadNumbers(numbers);
        // JSON gives the end first, but steps run along the curve, so the end is moved behind the
        // control points. After (10,10) the steps [1,0],[2,3],[4,1] give the controls (12,13) and
        // (16,14) and the end (17,14).
        WKSPoint positions[] = {ReadPosition(), ReadPosition(), {numbers[0], numbers[1]}};
        for (WKSPoint& position : positions) {
            if (settings_.decodesSteps) position = NextPosition(position);
            if (settings_.mapsBack) position = settings_.grid.Map(position);
        }
        const auto& [fromControl, toControl, end] = positions;
        Add(BezierCore{text_.positions.back(), fromControl, toControl, end}, end, numbers, count);
    }

    // Arcs are never written as steps, and so never read as such. One that lacks a coordinate is an empty curve.
    static bool AreFinite(const WKSPoint& start, const WKSPoint& end, const WKSPoint& position) {
        // A NaN or an infinity in one of the six carries through the sum, so one test covers them
        // all.
        return std::isfinite(start.x + start.y + end.x + end.y + position.x + position.y);
    }

    void AddArcThroughPoint() {
        Numbers numbers;
        const size_t count = ReadNumbers(numbers);
        const WKSPoint start = text_.positions.back(), end{numbers[0], numbers[1]}, middle = ReadPosition();
        CircularArcCore arc;
        if (AreFinite(start, end, middle)) {
            // When start and end coincide, the middle is taken as the opposite point of a full
            // circle: (0,0) and (4,0) give the center (2,0).
            arc = start == end ? FullCircle(Midpoint(start, middle), start, false) : ArcKeeping(start, middle, end);
        }
        Add(arc, end, numbers, count);
    }

    void AddArcAboutCenter() {
        Numbers numbers;
        const size_t count = ReadNumbers(numbers);
        const WKSPoint start = text_.positions.back(), end{numbers[0], numbers[1]}, center = ReadPosition();
        // The two flags have opposite senses: 1 means minor in the first, but 0 means
        // counterclockwise in the second.
        const bool isMinor = source_.ReadInteger() != 0, isCounterClockwise = source_.ReadInteger() == 0;
        const bool isSound = AreFinite(start, end, center);
        // An array that ends after the flags is a circular arc. Three more numbers make it an
        // elliptic one.
        if (source_.Peek() == JsonToken::EndOfArray) {
            const auto arc =
                isSound ? ArcAsWritten(center, start, end, isCounterClockwise, isMinor) : CircularArcCore();
            return Add(arc, end, numbers, count);
        }
        const double rotation = source_.ReadDouble(), semiMajor = source_.ReadDouble(), ratio = source_.ReadDouble();
        const Ellipse ellipse{center, semiMajor, ratio, rotation};
        // All numbers have been read by now even if the arc turns out empty, so the reader stands
        // at the end of the array either way.
        Add(isSound ? ArcOfGivenEllipse(ellipse, start, end, isCounterClockwise, isMinor, {}) : EllipticArcCore(), end,
            numbers, count);
    }

    JsonSource& source_;
    const JsonSettings& settings_;
    VertexText text_;
    WKSPoint sum_{0, 0};
};

}  // namespace

VertexText ReadPoints(JsonSource& source, const JsonSettings& settings) {
    return VertexReader(source, settings).ReadPoints();
}

VertexText ReadParts(JsonSource& source, const JsonSettings& settings, bool areRings, bool withCurves) {
    return VertexReader(source, settings).ReadParts(areRings, withCurves);
}

}  // namespace ZEPH
