// Checks the planar core against tables of cases: overlay-cases FILE...
// A case is one tab-separated line: operation, A, B, expected, tolerance. A, B and geometries that are
// expected are hexadecimal WKB; `#` begins a comment.

#include <fstream>
#include <iostream>
#include <map>
#include <set>
#include <sstream>

#include "platform/topology/Arrangement.h"
#include "platform/topology/Oracle.h"
#include "platform/topology/Relate.h"

namespace ZEPH::topology {
namespace {

struct Case {
    std::string operation;
    oracle::Geometry a, b;
    std::string expected;
    double tolerance;
};

struct Skipped : std::runtime_error {
    using std::runtime_error::runtime_error;
};

oracle::Geometry Read(const std::string& hex) {
    oracle::Geometry geometry = oracle::FromHex(hex);
    if (!geometry) throw Skipped("no WKB that can be read: " + hex.substr(0, 40));
    return geometry;
}

// Both operands as features on one grid.
class Operands {
public:
    explicit Operands(const Case& c) : first_(c.a.get()), second_(c.b.get()), a(first_.All()), b(second_.All()) {
        const WKSEnvelope e = first_.Extent(), f = second_.Extent();
        frame = FrameFor({std::min(e.xMin, f.xMin), std::min(e.yMin, f.yMin), std::max(e.xMax, f.xMax), std::max(e.yMax, f.yMax)});
    }

private:
    oracle::Features first_, second_;

public:
    std::vector<Feature> a, b;
    Frame frame;
};

Kind KindOf(const std::vector<Feature>& features) {
    Kind kind = Kind::Points;
    for (const Feature& feature : features) kind = std::max(kind, feature.kind);
    return kind;
}

// ---- Answers that are true or false

bool HasRelation(const std::string& name, const Operands& o) {
    const Matrix matrix = Relate(o.frame, o.a, o.b);
    const auto holds = [&](Relation relation) { return Holds(relation, matrix, KindOf(o.a), KindOf(o.b)); };
    if (name == "intersects") return holds(Relation::Intersects);
    if (name == "disjoint") return holds(Relation::Disjoint);
    if (name == "touches") return holds(Relation::Touches);
    if (name == "overlaps") return holds(Relation::Overlaps);
    if (name == "crosses") return holds(Relation::Crosses);
    if (name == "within") return holds(Relation::In);
    if (name == "coveredby") return holds(Relation::Within);
    if (name == "contains") return matrix.Matches("T*****FF*");
    if (name == "covers") return matrix.Matches("******FF*") && holds(Relation::Intersects);
    return matrix.Matches("**F**FFF*");      // equals; two empty geometries are
}

// The rings of areas enclose every place at most once, come to no point twice, and leave the inside of
// each polygon in one piece.
bool AreAreasValid(const Operands& o) {
    Arrangement arrangement(o.frame, Sources::All);
    size_t polygons = 0;
    std::vector<std::vector<WKSPoint>> turned;
    for (const Feature& feature : o.a) {
        if (feature.kind != Kind::Area) continue;
        ++polygons;
        for (const Path& ring : feature.paths) {
            double area = 0;
            for (size_t i = 1; i < ring.points.size(); ++i) area += (ring.points[i].x - ring.points[i - 1].x) * (ring.points[i].y + ring.points[i - 1].y - 2 * ring.points[0].y);
            turned.emplace_back(ring.points.begin(), ring.points.end());
            if ((area > 0) != (&ring == &feature.paths[0])) std::reverse(turned.back().begin(), turned.back().end());
        }
    }
    for (const auto& ring : turned) arrangement.AddRing(0, {ring});
    arrangement.Build();
    for (uint32_t face = 0; face < arrangement.FaceCount(); ++face) {
        if (const int32_t cover = arrangement.FaceCover(face)[0]; cover < 0 || cover > 1) return false;
    }
    // Each ring is there and passes a node once.
    std::set<uint32_t> rings;
    std::map<std::pair<uint32_t, uint32_t>, int> ends;
    std::vector<SourceLine> lines;
    for (uint32_t edge = 0; edge < arrangement.EdgeCount(); ++edge) {
        arrangement.SourcesOf(edge, lines);
        if (lines.size() > 1) return false;
        rings.insert(lines[0].path);
        for (uint32_t side : {2 * edge, 2 * edge + 1}) {
            if (++ends[{arrangement.Origin(side), lines[0].path}] > 2) return false;
        }
    }
    if (rings.size() != turned.size()) return false;
    const Shape inside = arrangement.Faces([](const FaceView& face) { return face.cover[0]; });
    return std::count_if(inside.parts.begin(), inside.parts.end(), [](const Part& part) { return !part.hole; }) == static_cast<ptrdiff_t>(polygons);
}

// Lines meet each other and themselves at their ends only.
bool AreLinesSimple(const Operands& o) {
    Arrangement arrangement(o.frame, Sources::All);
    size_t points = 0;
    std::vector<WKSPoint> ends;
    for (const Feature& feature : o.a) {
        if (feature.kind == Kind::Area) continue;
        arrangement.Add(0, feature);
        for (const Path& path : feature.paths) {
            points += feature.kind == Kind::Points ? path.points.size() : 0;
            if (feature.kind == Kind::Lines && path.points.front() != path.points.back()) ends.insert(ends.end(), {path.points.front(), path.points.back()});
        }
    }
    arrangement.Build();
    std::vector<uint32_t> degrees(arrangement.NodeCount());
    std::vector<SourceLine> lines;
    for (uint32_t edge = 0; edge < arrangement.EdgeCount(); ++edge) {
        arrangement.SourcesOf(edge, lines);
        if (lines.size() > 1) return false;
        for (uint32_t side : {2 * edge, 2 * edge + 1}) ++degrees[arrangement.Origin(side)];
    }
    for (uint32_t node = 0; node < degrees.size(); ++node) {
        points -= arrangement.ViewNode(node).point[0];
        if (degrees[node] > 2 && std::count(ends.begin(), ends.end(), arrangement.NodePoint(node)) != static_cast<ptrdiff_t>(degrees[node])) return false;
    }
    return points == 0;
}

// ---- Answers that are geometries

const std::map<std::string, Operation> kOverlays{
    {"union", Operation::Union}, {"intersection", Operation::Intersection}, {"difference", Operation::Difference}, {"symdifference", Operation::SymmetricDifference}};

oracle::Geometry OfDimension(const GEOSGeometry* geometry, int dimension) {
    std::vector<oracle::Geometry> parts;
    const auto add = [&](auto&& self, const GEOSGeometry* part) -> void {
        if (GEOSisEmpty(part)) return;
        if (GEOSGeomTypeId(part) >= GEOS_MULTIPOINT) {
            for (int i = 0; i < GEOSGetNumGeometries(part); ++i) self(self, GEOSGetGeometryN(part, i));
        } else if (GEOSGeom_getDimensions(part) == dimension) {
            parts.push_back(oracle::Checked(GEOSGeom_clone(part)));
        }
    };
    add(add, geometry);
    return oracle::Collect(dimension == 0 ? GEOS_MULTIPOINT : dimension == 1 ? GEOS_MULTILINESTRING : GEOS_MULTIPOLYGON, std::move(parts));
}

// The outline of the one lies within the tolerance of the other's.
bool AreAlike(const GEOSGeometry* result, const GEOSGeometry* expected, double tolerance) {
    for (int dimension : {0, 1, 2}) {
        const oracle::Geometry a = OfDimension(result, dimension), b = OfDimension(expected, dimension);
        if (dimension == 2) {
            const oracle::Geometry rest(GEOSSymDifference(a.get(), b.get()));
            if (!rest || oracle::Area(rest.get()) > tolerance * (oracle::Length(a.get()) + oracle::Length(b.get()))) return false;
        } else if (GEOSisEmpty(a.get()) || GEOSisEmpty(b.get())) {
            if (GEOSisEmpty(a.get()) != GEOSisEmpty(b.get())) return false;
        } else {
            double distance = 0;
            if (!GEOSHausdorffDistanceDensify(a.get(), b.get(), 0.1, &distance) || distance > tolerance) return false;
        }
    }
    return true;
}

double AreaOf(const Operands& o, Operation operation, const std::vector<Feature>& a, const std::vector<Feature>& b) {
    return oracle::Area(oracle::FromAreas(Overlay(o.frame, operation, a, b, Kind::Area).areas).get());
}

bool DoAreasAddUp(const Operands& o, bool relative, double tolerance) {
    const std::vector<Feature> nothing;
    const double a = AreaOf(o, Operation::Union, o.a, nothing), b = AreaOf(o, Operation::Union, o.b, nothing), both = AreaOf(o, Operation::Intersection, o.a, o.b);
    const double onlyA = AreaOf(o, Operation::Difference, o.a, o.b), onlyB = AreaOf(o, Operation::Difference, o.b, o.a);
    const double either = AreaOf(o, Operation::Union, o.a, o.b), one = AreaOf(o, Operation::SymmetricDifference, o.a, o.b);
    const double allowed = relative ? tolerance * std::max(a, b) : tolerance;
    for (double error : {a - both - onlyA, b - both - onlyB, either - both - onlyA - onlyB, one - onlyA - onlyB}) {
        if (!(std::fabs(error) <= allowed)) return false;
    }
    return true;
}

// ---- One case: empty when it passes, else what came out instead

std::string Check(const Case& c) {
    const Operands o(c);
    const auto compare = [&](bool answer) { return c.expected == (answer ? "true" : "false") ? "" : answer ? "true" : "false"; };
    if (c.operation == "relate") {
        const Matrix matrix = Relate(o.frame, o.a, o.b);
        if (matrix.Matches(c.expected)) return {};
        std::string text;
        for (int8_t d : matrix.dimensions) text += d < 0 ? 'F' : static_cast<char>('0' + d);
        return text;
    }
    for (const char* name : {"intersects", "contains", "within", "covers", "coveredby", "touches", "overlaps", "crosses", "disjoint", "equals"}) {
        if (c.operation == name) return compare(HasRelation(name, o));
    }
    if (c.operation == "isvalid") return compare(AreAreasValid(o));
    if (c.operation == "issimple") return compare(AreLinesSimple(o));
    if (c.operation == "area-identities") return DoAreasAddUp(o, c.expected == "relative", c.tolerance) ? "" : "areas do not add up";
    if (c.operation == "union-area" || c.operation == "union-length") {
        const oracle::Geometry all = oracle::FromResult(Overlay(o.frame, Operation::Union, o.a, o.b));
        const double number = (c.operation == "union-area" ? oracle::Area : oracle::Length)(all.get()), expected = std::stod(c.expected);
        return std::fabs(number - expected) <= std::max(c.tolerance, 1e-9 * std::fabs(expected)) ? "" : std::to_string(number);
    }
    const auto overlay = kOverlays.find(c.operation);
    if (overlay == kOverlays.end()) throw Skipped("nothing that the core answers: " + c.operation);
    const oracle::Geometry expected = Read(c.expected), result = oracle::FromResult(Overlay(o.frame, overlay->second, o.a, o.b));
    const double size = std::max({1e-300, std::fabs(o.frame.tolerance) * 0x1p20});       // what computing the expected one may have cost
    return AreAlike(result.get(), expected.get(), std::max(c.tolerance, size)) ? "" : oracle::Normal(result.get());
}

class Runner {
public:
    size_t passed = 0, failed = 0, skipped = 0;

    void Run(std::istream& table, const std::string& name) {
        size_t number = 0;
        for (std::string line; std::getline(table, line);) {
            ++number;
            if (line.ends_with('\r')) line.pop_back();
            if (line.empty() || line[0] == '#') continue;
            std::vector<std::string> fields;
            std::istringstream stream(line);
            for (std::string field; std::getline(stream, field, '\t');) fields.push_back(field);
            fields.resize(std::max<size_t>(fields.size(), 5));
            std::string problem;
            try {
                const Case c{fields[0], Read(fields[1]), fields[2].empty() ? oracle::FromText("GEOMETRYCOLLECTION EMPTY") : Read(fields[2]), fields[3],
                             fields[4].empty() ? 0 : std::stod(fields[4])};
                problem = Check(c);
            } catch (const Skipped& reason) {
                ++skipped;
                std::cout << name << ':' << number << ": skipped, " << reason.what() << '\n';
                continue;
            } catch (Status status) {
                problem = "status " + std::to_string(status.category) + ", " + std::to_string(status.code);
            } catch (const std::exception& error) {
                problem = error.what();
            }
            ++(problem.empty() ? passed : failed);
            if (!problem.empty()) std::cout << name << ':' << number << ": " << fields[0] << " is " << problem.substr(0, 300) << '\n';
        }
    }
};

}  // namespace
}  // namespace ZEPH::topology

int main(int count, char** files) {
    ZEPH::topology::oracle::Start();
    ZEPH::topology::Runner runner;
    bool allRead = count > 1;
    if (!allRead) std::cerr << "overlay-cases FILE...\n";
    for (int i = 1; i < count; ++i) {
        std::ifstream file(files[i]);
        if (!file) std::cerr << "overlay-cases: cannot read " << files[i] << '\n';
        allRead = allRead && file;
        runner.Run(file, files[i]);
    }
    if (runner.skipped) std::cout << runner.skipped << " skipped\n";
    std::cout << runner.passed << " passed, " << runner.failed << " failed\n";
    return allRead && runner.failed == 0 ? 0 : 1;
}
