// Checks the projection engine against tables of cases: projection-cases FILE...

#include <fstream>
#include <iostream>

#include "tools/ProjectionCases.h"

int main(int count, char** files) {
    ZEPH::projection::ProjectionCases cases;
    // Without files nothing is checked, and that counts as failure: the exit code is 1.
    bool allRead = count > 1;
    if (!allRead) std::cerr << "projection-cases FILE...\n";
    for (int i = 1; i < count; ++i) {
        std::ifstream file(files[i]);
        cases.Run(file, files[i], std::cout);
        // A file that could not be opened has its fail bit set but not its end bit, so it is
        // reported below.
        if (file.eof()) continue;
        std::cerr << "projection-cases: cannot read " << files[i] << '\n';
        allRead = false;
    }
    std::cout << cases.passed << " passed, " << cases.failed << " failed\n";
    return allRead && cases.failed == 0 ? 0 : 1;
}
