// Writes the tables of transformations that are used when nobody has chosen one:
//
//     default-transformations [FOLDER]       (data, unless told otherwise)
//
// Each pair of systems that are in use in a common place gets a candidate that needs no data file, since none come
// with the library, or else the first of all: its missing file is then named, and no shift is left out silently.

#include <algorithm>
#include <fstream>
#include <iostream>
#include <map>
#include <string>

#include "platform/projection/datum/TransformationCandidates.h"

using namespace ZEPH::projection;

static bool NeedsNoFile(const Chain& chain) {
    return std::ranges::none_of(chain, [](const Step& step) { return step.transformation->method->UsesGrid(); });
}

// The share of the place common to both systems for which every step is made.
static double Reach(const Chain& chain, const GeogCS& from, const GeogCS& to) {
    std::optional<Region> reached = Intersection(AreaOfUse(from), AreaOfUse(to));
    const std::optional<Region> common = reached;
    for (const Step& step : chain) {
        if (reached) reached = Intersection(*reached, AreaOfUse(*step.transformation));
    }
    return reached ? Coverage(*common, *reached) : 0;
}

// The first, unless it is made for a corner only: two steps win where they reach more than twice as far.
static const Chain* Choose(const std::vector<Chain>& chains, const GeogCS& from, const GeogCS& to) {
    const Chain* best = nullptr;
    for (const Chain& chain : chains) {
        if (NeedsNoFile(chain) && (!best || Reach(chain, from, to) > 2 * Reach(*best, from, to))) best = &chain;
    }
    return best || chains.empty() ? best : &chains[0];
}

// One row on a line; a row ends up in the table once its array is closed.
static void Write(const std::string& path, const std::vector<std::string>& rows) {
    std::ofstream file(path);
    file << "{\n\"source\": \"EPSG Geodetic Parameter Dataset (IOGP), by tools/default-transformations; "
            "terms of use in epsg/README.md\",\n\"rows\": [\n";
    for (size_t i = 0; i < rows.size(); ++i) file << '[' << rows[i] << (i + 1 < rows.size() ? "],\n" : "]\n");
    file << "]\n}\n";
    if (!file.flush()) throw std::runtime_error("cannot write " + path);
    std::cout << path << ": " << rows.size() << " rows\n";
}

// From, to, and twice a code with 1 for reverse; a second code of 0 means that there is one step.
static std::vector<std::string> GeographicRows() {
    std::vector<std::string> rows;
    const std::span<const int> codes = Codes(kGeographicSystem);
    for (size_t i = 0; i < codes.size(); ++i) {
        for (size_t j = i + 1; j < codes.size(); ++j) {
            const auto from = ByCode<GeogCS>(codes[i]), to = ByCode<GeogCS>(codes[j]);
            if (Coverage(AreaOfUse(*from), AreaOfUse(*to)) == 0) continue;
            const std::vector<Chain> chains = Candidates(*from, *to);
            const Chain* chain = Choose(chains, *from, *to);
            if (!chain) continue;
            std::string row = std::to_string(codes[i]) + ',' + std::to_string(codes[j]);
            for (const Step& step : *chain) {
                row += ',' + std::to_string(step.transformation->code) +
                       (step.direction == Direction::Reverse ? ",1" : ",0");
            }
            rows.push_back(row + (chain->size() == 1 ? ",0,0" : ""));
        }
    }
    return rows;
}

// Geographic and vertical code from, both to, and a code for each step. Where no place is needed, the row holds
// for every geographic system: its codes are 0.
static std::vector<std::string> HeightRows() {
    std::map<std::string, const VertTran*> best;
    for (const int code : Codes(kVerticalTransformation)) {
        const auto t = ByCode<VertTran>(code);
        if (t->from->code == t->to->code) continue;
        const std::string system = std::to_string(t->method->NeedsPlaces() && t->horizontal ? t->horizontal->code : 0);
        const std::string key =
            system + ',' + std::to_string(t->from->code) + ',' + system + ',' + std::to_string(t->to->code);
        const VertTran*& place = best[key];
        if (!place || (place->method->UsesGrid() && !t->method->UsesGrid())) place = t.get();
    }
    std::vector<std::string> rows;
    for (const auto& [key, t] : best) rows.push_back(key + ',' + std::to_string(t->code));
    return rows;
}

int main(int count, char** arguments) try {
    const std::string folder = count > 1 ? arguments[1] : "data";
    Write(folder + "/gtdefaults.json", GeographicRows());
    Write(folder + "/hvtdefaults.json", HeightRows());
} catch (const std::exception& error) {
    std::cerr << "default-transformations: " << error.what() << '\n';
    return 1;
}
