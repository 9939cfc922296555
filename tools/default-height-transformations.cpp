// Writes the table of transformations between heights that are used when nobody has chosen one:
//
//     default-height-transformations [FOLDER]       (data, unless told otherwise)
//
// It holds for everybody, wherever their points lie. So it has the constant shifts that are the only known way between two
// surfaces. Where there are several, or data files, the library chooses while it projects. tools/default-transformations
// writes the table for positions.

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

// Geographic and vertical code from, both to, and a code for each step. The geographic codes are 0: no point is needed, and
// the row holds in every system.
static std::vector<std::string> HeightRows() {
    std::map<std::pair<int, int>, std::vector<const VertTran*>> shifts;
    for (const int code : Codes(kVerticalTransformation)) {
        const auto t = ByCode<VertTran>(code);
        shifts[std::minmax(t->from->code, t->to->code)].push_back(t.get());
    }
    std::vector<std::string> rows;
    for (const auto& [ends, known] : shifts) {
        const VertTran& t = *known.front();
        if (known.size() > 1 || t.from == t.to || t.method->NeedsPositions()) continue;
        rows.push_back("0," + std::to_string(t.from->code) + ",0," + std::to_string(t.to->code) + ',' +
                       std::to_string(t.code));
    }
    return rows;
}

int main(int count, char** arguments) try {
    const std::string folder = count > 1 ? arguments[1] : "data";
    Write(folder + "/hvtdefaults.json", HeightRows());
} catch (const std::exception& error) {
    std::cerr << "default-height-transformations: " << error.what() << '\n';
    return 1;
}
