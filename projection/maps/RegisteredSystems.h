// For tests: the projected systems of the registry's tables as plain constants, and one with each of the maps that the
// registry lacks.

#pragma once

#include <cstdlib>
#include <fstream>
#include <map>
#include <numbers>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "projection/maps/Methods.h"

namespace ZEPH::projection {

// Joins tab-separated tables by their codes into self-contained records keyed by system code.
// RegisteredSystems() loads the tables through ReadTable, then follows each projected row to its
// base system, datum, spheroid, meridian, units and area. The synthetic systems come last because
// they borrow the ellipsoid of system 32633. Lookups use operator[], so a missing code or column
// reads as empty text, and as 0 once converted.
struct RegisteredSystem {
    int code, method;
    std::string name;
    bool deprecated;
    Ellipsoid ellipsoid;
    ParameterValues parameters;
    double unit;                      // metres
    double primeMeridian;             // degrees
    double west, south, east, north;  // area of use in degrees from Greenwich, west < east
};

using TableRow = std::map<std::string, std::string>;

// The rows of a table by their code. Run from the project's folder.
inline std::map<std::string, TableRow> ReadTable(const std::string& name) {
    std::ifstream file("data/epsg/" + name + ".tsv");
    if (!file) throw std::runtime_error("run from the project's folder: no data/epsg/" + name + ".tsv");
    const auto split = [](const std::string& line, char separator) {
        std::vector<std::string> fields;
        // The added separator keeps a trailing empty field: "a\t" gives "a" and "", where getline
        // alone would drop the second. A blank line still gives one field, so front() below is
        // valid.
        std::istringstream rest(line + separator);
        for (std::string field; std::getline(rest, field, separator);) fields.push_back(field);
        return fields;
    };
    std::string line;
    std::getline(file, line);
    const std::vector<std::string> header = split(line, '\t');
    std::map<std::string, TableRow> rows;
    while (std::getline(file, line)) {
        const std::vector<std::string> fields = split(line, '\t');
        TableRow row;
        for (size_t i = 0; i < header.size() && i < fields.size(); ++i) row[header[i]] = fields[i];
        // The first column is the key; a later row with the same key replaces the earlier one.
        rows[fields.front()] = row;
    }
    return rows;
}

inline std::map<int, RegisteredSystem> RegisteredSystems() {
    // Unlike std::stod, strtod gives 0 for empty text instead of throwing, and stops at the first
    // character that isn't part of the number.
    const auto number = [](const std::string& text) { return std::strtod(text.c_str(), nullptr); };
    auto units = ReadTable("units"), spheroids = ReadTable("spheroids"), datums = ReadTable("datums"),
         geographic = ReadTable("geographic_crs"), meridians = ReadTable("prime_meridians"), areas = ReadTable("areas"),
         geodetic = ReadTable("geodetic_3d_crs");
    std::map<int, RegisteredSystem> systems;
    for (auto& [code, row] : ReadTable("projected_crs")) {
        RegisteredSystem system;
        system.code = std::stoi(code);
        system.method = std::stoi(row["method"]);
        system.name = row["name"];
        system.deprecated = row["deprecated"] == "1";
        TableRow& datum = datums[(geographic.contains(row["base"]) ? geographic : geodetic)[row["base"]]["datum"]];
        TableRow& spheroid = spheroids[datum["spheroid"]];
        const double inverse = number(spheroid["inverse_flattening"]);
        // An inverse flattening of 0 or an empty one means a sphere, so the division is skipped.
        system.ellipsoid = {number(spheroid["semi_major"]), inverse == 0 ? 0 : 1 / inverse};
        system.primeMeridian = number(meridians[datum["prime_meridian"]]["longitude"]);
        system.unit = number(units[row["unit"]]["factor"]);
        // Defaults go in first, so parameters that the row leaves out keep them.
        system.parameters = DefaultsOf(system.method);
        std::istringstream parameters(row["parameters"]);
        for (std::string text; std::getline(parameters, text, ';');) {
            const int parameter = std::stoi(text);
            // An entry reads code=value@unit: "7=500@3" with a factor of 0.3048 for unit 3 gives
            // 152.4. The number's text still carries "@3", where strtod stops.
            const double value =
                number(text.substr(text.find('=') + 1)) * number(units[text.substr(text.find('@') + 1)]["factor"]);
            // Registry codes become slots of the method's parameters; a code that the method
            // doesn't list is dropped.
            for (const MethodParameter& index : ParametersOf(system.method)) {
                if (index.code == parameter) system.parameters[index.index] = value;
            }
        }
        TableRow& area = areas[row["area"]];
        system.west = number(area["west"]);
        system.south = number(area["south"]);
        system.east = number(area["east"]);
        system.north = number(area["north"]);
        // Areas across the antimeridian keep west < east this way: 170 to -170 becomes 170 to 190.
        if (system.east < system.west) system.east += 360;
        systems[system.code] = system;
    }
    for (const int method :
         {methods::kEquidistantConic, methods::kBonne, methods::kSinusoidal, methods::kMollweide, methods::kEckert4,
          methods::kRobinson, methods::kWinkelTripel, methods::kMiller, methods::kBehrmann}) {
        // The method's number serves as the system's code too, and so as its key in the result.
        RegisteredSystem system{method,
                                method,
                                std::string(FindMethod(method)->name),
                                false,
                                systems[32633].ellipsoid,
                                DefaultsOf(method),
                                1,
                                0,
                                -179,
                                -89,
                                179,
                                89};
        // Radians, about 40 degrees; this replaces the default set above.
        if (method == methods::kBonne || method == methods::kEquidistantConic)
            system.parameters[kStandardParallel1] = 0.7;
        if (method == methods::kEquidistantConic) system.parameters[kStandardParallel2] = 0.9;
        systems[method] = system;
    }
    return systems;
}

}  // namespace ZEPH::projection
