// Checks the topology engine against tables of cases, and the interfaces that callers have of it.
//
// A case is one tab-separated line: operation, A, B, expected, tolerance, source; `#` begins a comment. A and B are
// hexadecimal WKB, and so are geometries that are expected. tools/cases/overlay.tsv shows every operation.

#pragma once

#include <istream>
#include <ostream>

#include "tools/overlay/Case.h"
#include "tools/overlay/Objects.h"

namespace ZEPH::topology {

class OverlayCases {
public:
    size_t passed = 0, failed = 0, skipped = 0;  // only true curves are skipped

    // Prints a line for each case that fails.
    void Run(std::istream& table, std::string_view name, std::ostream& problems) {
        size_t number = 0;
        for (std::string line; std::getline(table, line);) {
            ++number;
            if (line.ends_with('\r')) line.pop_back();
            if (line.empty() || line[0] == '#') continue;
            const Fields fields = Split(line);
            const std::optional<std::string> problem = Check(fields);
            ++(!problem ? skipped : problem->empty() ? passed : failed);
            if (!problem || problem->empty()) continue;
            problems << name << ':' << number << ": " << fields[kOperation] << ": " << *problem << " ("
                     << fields[kSource] << ")\n";
        }
    }

private:
    enum Field { kOperation, kFirst, kSecond, kExpected, kTolerance, kSource, kFields };
    using Fields = std::array<std::string, kFields>;

    // A dash stands for an empty field.
    static Fields Split(const std::string& line) {
        Fields fields;
        std::istringstream stream(line);
        for (std::string& field : fields) {
            if (std::getline(stream, field, '\t') && field == "-") field.clear();
        }
        return fields;
    }

    // The problem, empty for none. Nothing for true curves where only the core could answer, which has none.
    static std::optional<std::string> Check(const Fields& fields) {
        const auto& [operation, a, b, expected, toleranceText, source] = fields;
        try {
            const double tolerance = toleranceText.empty() ? 0 : cases::Case::NumberOf(toleranceText);
            std::optional<std::string> problem;
            try {
                problem = cases::Case(operation, a, b, expected, tolerance).Check();
            } catch (cases::CurvedKind) {}
            if (problem && !problem->empty()) return problem;
            using cases::ObjectCase;
            std::optional<std::string> ofObjects = ObjectCase(operation, a, b, expected, tolerance).Check();
            // The tolerance may be the size of a fixed grid.
            if (ofObjects && !ofObjects->empty() && tolerance > 0) {
                const auto onGrid = ObjectCase(operation, a, b, expected, tolerance, true).Check();
                if (onGrid && onGrid->empty()) ofObjects = onGrid;
            }
            return ofObjects ? ofObjects : problem;
        } catch (cases::CurvedKind) { return std::nullopt; } catch (Status status) {
            return "status " + std::to_string(status.category) + ", " + std::to_string(status.code);
        } catch (const FailedCall& call) {
            return "result " + std::to_string(call.result) + " from the interfaces";
        } catch (const std::exception& error) { return error.what(); }
    }
};

}  // namespace ZEPH::topology
