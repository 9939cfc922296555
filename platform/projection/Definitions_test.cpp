/*
 * Takes the codes of each table to a definition, writes that as text in both forms and reads it
 * back. For each table it prints how many definitions there were and how many texts did not lead
 * back to an equal one.
 */
#include "platform/projection/Definitions.h"

#include <gtest/gtest.h>

#include "platform/projection/Tables.h"

namespace ZEPH::projection {

// Until the formulas are there.
__attribute__((weak)) std::shared_ptr<const Projector> MakeProjector(int, const Ellipsoid&, const Places&) {
    // Being weak, this gives way when the linker finds an ordinary definition.
    return nullptr;
}

template <class T>
void RoundTrip(TableFile file, const char* name) {
    int none = 0, n = 0, bad = 0, alias = 0;
    for (int code : Table::Of(file).Codes()) {
        const auto x = ByCode<T>(code);
        if (!x) { ++none; continue; }
        ++n;
        // The table's code may lead to a definition that bears another code.
        if (x->code != code) { ++alias; }
        for (auto form : {TextForm::Plain, TextForm::WithAuthority}) {
            const auto y = FromText<T>(ToText(*x, form));
            // Counted for each form, so one code can add two to `bad`. Only the first six are
            // printed in full.
            if (y != x) {
                if (bad++ < 6) printf("%s %d -> %d\n  %s\n  %s\n", name, code, ValueOf(y).code, ToText(*x, form).c_str(), ToText(ValueOf(y), form).c_str());
            }
        }
    }
    printf("%s: %d, none %d, alias %d, bad %d\n", name, n, none, alias, bad);
}

TEST(Definitions, X) {
    RoundTrip<Unit>(TableFile::Units, "unit");
    RoundTrip<Spheroid>(TableFile::Spheroids, "spheroid");
    RoundTrip<Datum>(TableFile::Datums, "datum");
    RoundTrip<VerticalDatum>(TableFile::VerticalDatums, "vdatum");
    RoundTrip<PrimeMeridian>(TableFile::PrimeMeridians, "pm");
    RoundTrip<GeogCS>(TableFile::GeographicSystems, "gcs");
    RoundTrip<ProjCS>(TableFile::ProjectedSystems, "pcs");
    RoundTrip<VertCS>(TableFile::VerticalSystems, "vcs");
    RoundTrip<VertCS>(TableFile::Geodetic3DSystems, "vcs3");
}

}  // namespace ZEPH::projection
