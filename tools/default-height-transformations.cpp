// Writes the table of transformations between heights that are used when nobody has chosen one:
//
//     default-height-transformations [FOLDER]       (data, unless told otherwise)
//
// One that needs no data file comes first, since none come with the library. tools/default-transformations writes the
// table for positions.

#include <algorithm>
#include <fstream>
#include <iostream>
#include <map>
#include <string>

#include "projection/datum/TransformationCandidates.h"

using namespace ZEPH::projection;

// One row on a line; a row ends up in the table once its array is closed.
static void Write(const std::string& path, const std::vector<std::string>& rows) {
    std::ofstream file(path);
    file << "{\n\"source\": \"EPSG Geodetic Parameter Dataset (IOGP), by tools/default-height-transformations; "
            "terms of use in epsg/README.md\",\n\"rows\": [\n";
    for (size_t i = 0; i < rows.size(); ++i) file << '[' << rows[i] << (i + 1 < rows.size() ? "],\n" : "]\n");
    file << "]\n}\n";
    if (!file.flush()) throw std::runtime_error("cannot write " + path);
    std::cout << path << ": " << rows.size() << " rows\n";
}

// Geographic and vertical code from, both to, and a code for each step. Where no point is needed, the row holds
// for every geographic system: its codes are 0.
static std::vector<std::string> HeightRows() {
    std::map<std::string, const VertTran*> best;
    for (const int code : Codes(kVerticalTransformation)) {
        const auto t = ByCode<VertTran>(code);
        if (t->from->code == t->to->code) continue;
        const std::string system =
            std::to_string(t->method->NeedsPositions() && t->horizontal ? t->horizontal->code : 0);
        const std::string key =
            system + ',' + std::to_string(t->from->code) + ',' + system + ',' + std::to_string(t->to->code);
        const VertTran*& position = best[key];
        if (!position || (position->method->UsesGrid() && !t->method->UsesGrid())) position = t.get();
    }
    std::vector<std::string> rows;
    for (const auto& [key, t] : best) rows.push_back(key + ',' + std::to_string(t->code));
    return rows;
}

int main(int count, char** arguments) try {
    const std::string folder = count > 1 ? arguments[1] : "data";
    Write(folder + "/hvtdefaults.json", HeightRows());
} catch (const std::exception& error) {
    std::cerr << "default-height-transformations: " << error.what() << '\n';
    return 1;
}
