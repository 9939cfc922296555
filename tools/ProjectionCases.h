// Tables of projection, datum, geodesic and grid-reference cases, tab-separated: kind, subject, detail, input,
// expected. `#` begins a comment. Expected values are good to the digits shown: the last one may be off by one.

#pragma once

#include <algorithm>
#include <charconv>
#include <cmath>
#include <istream>
#include <numbers>
#include <ostream>
#include <sstream>
#include <string>
#include <vector>

#include "projection/definitions/DefinitionText.h"
#include "projection/geodesy/Geodesics.h"
#include "projection/notations/Notations.h"
#include "projection/definitions/Tables.h"
#include "projection/datum/Transformations.h"

namespace ZEPH::projection {

// One value that came out, with the error that it may have whatever the digits shown.
struct Outcome {
    std::string text;  // what is no number
    // Compared only when `text` is empty. NaN is told as "nothing" and matches no expected value.
    double number = 0;
    double tolerance = 0;
    bool isAngle = false;  // whole turns do not count
};

// Runs a table of cases against the projection library. Run cuts each line down to its columns,
// Check picks the calculation by the kind in the first column, and Compare holds the outcomes
// against the last column. A problem travels back as text, where empty means passed; calculations
// that cannot give a result throw instead, and Run turns that into a problem too. The two counts
// are the only state.
class ProjectionCases {
public:
    // Run adds to these and does not reset them, so several tables can be totalled in one object.
    size_t passed = 0, failed = 0;

    // Each case that fails is told with the table's name, its line and what came out.
    void Run(std::istream& table, std::string_view name, std::ostream& problems) {
        size_t lineNumber = 0;
        for (std::string line; std::getline(table, line);) {
            ++lineNumber;
            // A `#` anywhere in the line begins the comment. Without one, find gives npos, min
            // makes that the size, and nothing is erased.
            line.erase(std::min(line.find('#'), line.size()));
            // For a line of blanks only, npos + 1 wraps to 0 and the whole line goes. Tabs at the
            // end go too, so a case with an empty last column comes out short of five columns and
            // fails.
            line.erase(line.find_last_not_of(" \t\r") + 1);
            if (line.empty()) continue;
            std::string problem;
            try {
                // The exception is caught for each line, so a case that throws counts as failed
                // and the rest of the table still runs.
                problem = Check(Split(line, '\t'));
            } catch (const std::exception& error) { problem = error.what(); }
            ++(problem.empty() ? passed : failed);
            if (!problem.empty()) problems << name << ':' << lineNumber << ": " << line << "\n    " << problem << '\n';
        }
    }

private:
    using Fields = std::vector<std::string>;
    // Radians in a degree. An angular unit's factor divided by this is the number of degrees in
    // that unit.
    static constexpr double kDegree = std::numbers::pi / 180;

    static Fields Split(const std::string& text, char separator) {
        Fields fields;
        std::istringstream stream(text);
        for (std::string field; std::getline(stream, field, separator);) {
            // Empty columns between tabs must stay, or later ones would move up. Between blanks
            // they are dropped, so "1  2" gives two fields.
            if (separator == '\t' || !field.empty()) fields.push_back(field);
        }
        return fields;
    }

    // Gives nothing unless the whole text is a number: "12a" and "" both fail. The plus is removed
    // because from_chars does not accept one.
    template <class T = double>
    static std::optional<T> Number(std::string_view text) {
        if (text.starts_with('+')) text.remove_prefix(1);
        T number;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        return error == std::errc{} && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
    }

    static std::vector<double> Numbers(const std::string& text, size_t count) {
        std::vector<double> numbers;
        // What is no number becomes kNoValue, which the check for NaN below then finds.
        for (const std::string& field : Split(text, ' ')) numbers.push_back(Number(field).value_or(kNoValue));
        if (numbers.size() != count || std::ranges::any_of(numbers, [](double n) { return std::isnan(n); })) {
            throw std::runtime_error("the input should be " + std::to_string(count) + " numbers");
        }
        return numbers;
    }

    static std::string Check(const Fields& fields) {
        if (fields.size() != 5) return "a case has five columns";
        const std::string &kind = fields[0], &input = fields[3];
        // A subject that is no whole number becomes 0; the kinds utm and mgrs do not use it.
        const int code = Number<int>(fields[1]).value_or(0);
        if (kind == "projection") return Compare(Project(code, input), fields[4]);
        if (kind == "datum") return Compare(Transform(code, input), fields[4]);
        if (kind == "geodesic") return Compare(Geodesic(code, input), fields[4]);
        if (kind == "utm") return Compare(Utm(input), fields[4]);
        // Compare splits at blanks, and a reference is a single outcome: "31N AA 66021 00000" has
        // to become "31NAA6602100000" first.
        if (kind == "mgrs") return Compare(Mgrs(input), WithoutBlanks(fields[4]));
        return "the kind is unknown";
    }

    static std::vector<Outcome> Project(int code, const std::string& input) {
        const auto system = ByCode<ProjCS>(code);
        if (!system) throw std::runtime_error("there is no such system");
        const std::vector<double> degrees = Numbers(input, 2);
        // `unit` is in degrees, and the tolerance is a tenth of a millimetre in the map's own
        // unit: with a factor of 0.3048 it is about 0.00033.
        const double unit = system->geographic->unit->factor / kDegree, tolerance = 1e-4 / system->unit->factor;
        WKSPoint point{degrees[0] / unit, degrees[1] / unit};
        // A cylindrical map goes on beside itself; a table means the sheet round the central meridian.
        if (const auto& shape = ShapeOf(*system)) {
            const double off = degrees[0] - shape->centralLongitude / kDegree;
            // With the central meridian at 170, a longitude of -175 is off by -345, which rounds
            // to -1 turn, so the point moves to 185. The small allowance keeps points on the edge,
            // at 180 exactly, from jumping to the other side.
            if (std::abs(off) > 180 + 1e-9) point.x -= 360 * std::round(off / 360) / unit;
        }
        Forward(*system, {&point, 1});
        return {{"", point.x, tolerance}, {"", point.y, tolerance}};
    }

    // The code may name a chain of transformations or a single one. Between steps the point is
    // kept in degrees, so each step can convert to the units of its own systems.
    static std::vector<Outcome> Transform(int code, const std::string& input) {
        const std::vector<double> degrees = Numbers(input, 2);
        WKSPoint point{degrees[0], degrees[1]};
        double height = 0;  // in the first system, and carried from step to step
        const auto apply = [&](int step, Direction direction) {
            const auto t = ByCode<GeogTran>(step);
            if (!t) throw std::runtime_error("there is no such transformation");
            std::string problem;
            if (LoadGrid(*t, &problem) == GridState::Unavailable) throw std::runtime_error(problem);
            double from = t->from->unit->factor / kDegree, to = t->to->unit->factor / kDegree;
            // In reverse the point starts in the system that the transformation leads to, so the
            // units change places. If the starting unit is 0.9 degrees, 45 degrees go in as 50.
            if (direction == Direction::Reverse) std::swap(from, to);
            point = {point.x / from, point.y / from};
            Apply(*t, {&point, 1}, {&height, 1}, direction);
            point = {point.x * to, point.y * to};
        };
        if (const Row chain = Table::Of(TableFile::ConcatenatedTransformations).Find(code)) {
            std::string_view steps = chain.Text(4);
            for (ListItem step; NextItem(steps, step);) {
                // A negative code in the list means that the step is made backwards: -1234 applies
                // 1234 in reverse.
                apply(std::abs(step.code), step.code < 0 ? Direction::Reverse : Direction::Forward);
            }
        } else {
            apply(code, Direction::Forward);
        }
        // 1e-8 degrees are about a millimetre of latitude. The height is carried along but not
        // compared.
        return {{"", point.x, 1e-8, true}, {"", point.y, 1e-8}};
    }

    static std::vector<Outcome> Geodesic(int code, const std::string& input) {
        const auto spheroid = ByCode<Spheroid>(code);
        if (!spheroid) throw std::runtime_error("there is no such spheroid");
        const std::vector<double> degrees = Numbers(input, 4);
        const Ellipsoid ellipsoid{spheroid->semiMajor, spheroid->flattening};
        const WKSPoint from{degrees[0] * kDegree, degrees[1] * kDegree}, to{degrees[2] * kDegree, degrees[3] * kDegree};
        const GeodeticLine line = GeodeticInverse(ellipsoid, from, to, CurveType::Geodesic);

        // An azimuth is as good as the point where it leads, 15 nanometres to the side. To the start itself, and to
        // where geodesics meet again, any will do.
        constexpr double length = 1.5e-8, kTurn = 1e-4;
        const auto end = [&](double turn) {
            return GeodeticDirect(ellipsoid, from, line.length, line.azimuth + turn, CurveType::Geodesic);
        };
        // Two lines turned 1e-4 radians to either side show how far the end moves with the
        // azimuth. For a line of one metre the ends lie 0.0002 metres apart, which allows about
        // 8.6e-7 degrees. Where they lie no further apart than the length's own tolerance, 180
        // accepts every azimuth.
        const double spread = GeodeticInverse(ellipsoid, end(-kTurn), end(kTurn), CurveType::Geodesic).length;
        const double angle = spread > length ? length / (spread - length) * 2 * kTurn / kDegree : 180;
        return {{"", line.length, length},
                {"", line.azimuth / kDegree, angle, true},
                {"", line.backAzimuth / kDegree + 180, angle, true}};
    }

    // Four outcomes, so the expected column needs zone, letter, easting and northing with blanks
    // between them. The zone has no tolerance and must match exactly.
    static std::vector<Outcome> Utm(const std::string& input) {
        const std::vector<double> degrees = Numbers(input, 2);
        const auto position = Notations(*ByCode<GeogCS>(4326)).UtmOf({degrees[0], degrees[1]});
        if (!position) throw std::runtime_error("the place has no grid");
        return {{"", static_cast<double>(position->zone)},
                {position->north ? "N" : "S"},
                {"", position->easting, 1e-4},
                {"", position->northing, 1e-4}};
    }

    static std::vector<Outcome> Mgrs(const std::string& input) {
        const std::vector<double> degrees = Numbers(input, 2);
        const Notations notations(*ByCode<GeogCS>(4326));
        const std::string reference = notations.ToMgrs({degrees[0], degrees[1]}, 5, false, false, kMeridian180InZone1);
        if (reference.empty()) throw std::runtime_error("the place has no grid");
        return {{reference}};
    }

    // Empty when all is well.
    static std::string Compare(const std::vector<Outcome>& outcomes, const std::string& expected) {
        const Fields fields = Split(expected, ' ');
        // This also guards `fields[i]` below: when the numbers of fields and outcomes differ, no
        // field is read. The loop still runs to its end, so that the message lists every outcome.
        bool same = fields.size() == outcomes.size();
        std::string came = "came out:";
        for (size_t i = 0; i < outcomes.size(); ++i) {
            const Outcome& outcome = outcomes[i];
            if (!outcome.text.empty()) {
                came += ' ' + outcome.text;
                same = same && Plain(outcome.text) == Plain(fields[i]);
                continue;
            }
            came += ' ' + (std::isnan(outcome.number) ? "nothing" : NumberText(outcome.number));
            if (!same) continue;
            const double difference = outcome.number - Number(fields[i]).value_or(kNoValue);
            // For angles, 359.5 and -0.5 differ by 360, whose remainder is 0. Otherwise the larger
            // allowance holds: "12.34" accepts 12.35, since 1.1 times 0.01 leaves room for
            // rounding in the subtraction. An expected field that is no number gives NaN, which
            // fails.
            same = std::abs(outcome.isAngle ? std::remainder(difference, 360) : difference) <=
                   std::max(outcome.tolerance, 1.1 * LastDigit(fields[i]));
        }
        return same ? "" : came;
    }

    // What the last digit of a number counts. A whole number is meant exactly.
    static double LastDigit(const std::string& text) {
        const size_t point = text.find('.'), end = std::min(text.find_first_of("eE"), text.size());
        if (point == text.npos) return 0;
        // "12.345" has three decimals and gives 0.001; "1.50e3" has two and an exponent of 3, so
        // its last digit counts 10.
        const int exponent = end < text.size() ? Number<int>(text.substr(end + 1)).value_or(0) : 0;
        return std::pow(10., exponent - static_cast<double>(end - point - 1));
    }

    static std::string WithoutBlanks(std::string text) {
        std::erase(text, ' ');
        return text;
    }

    // Zones are written with and without a zero before them.
    static std::string Plain(std::string text) { return text.starts_with('0') ? text.substr(1) : text; }
};

}  // namespace ZEPH::projection
