// Checks the topology engine against tables of cases: overlay-cases FILE...

#include <fstream>
#include <iostream>

#include "tools/OverlayCases.h"

// Runs every named file through one set of cases, which adds up the counts, and exits with 0 when
// each file was read to its end and no case failed.
int main(int count, char** files) {
    ZEPH::topology::OverlayCases cases;
    bool allRead = count > 1;
    if (!allRead) std::cerr << "overlay-cases FILE...\n";
    for (int i = 1; i < count; ++i) {
        std::ifstream file(files[i]);
        cases.Run(file, files[i], std::cout);
        // Opening a missing file fails without reaching an end, so it is reported here as well.
        if (file.eof()) continue;
        std::cerr << "overlay-cases: cannot read " << files[i] << '\n';
        allRead = false;
    }
    if (cases.skipped) std::cout << cases.skipped << " with true curves skipped\n";
    std::cout << cases.passed << " passed, " << cases.failed << " failed\n";
    return allRead && cases.failed == 0 ? 0 : 1;
}
