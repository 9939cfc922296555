// Which codes there are, what they were before, and the systems filed by region.

#include <bit>
#include <set>
#include <tuple>

#include "projection/maps/Methods.h"
#include "projection/definitions/ProjectedSystems.h"
#include "projection/datum/TransformationCatalogue.h"

namespace ZEPH::projection {

namespace {

// Hands over the rows in the order of the table. The same index serves Codes and At, which is what
// keeps a code with its row.
template <class Use>
void ForEachRowInUse(TableFile file, Use&& use) {
    const Table& table = Table::Of(file);
    for (size_t i = 0; i < table.Size(); ++i) {
        if (const Row row = table.At(i); !row.IsDeprecated()) use(table.Codes()[i], row);
    }
}

std::vector<int> CodesInUse(TableFile file) {
    std::vector<int> codes;
    ForEachRowInUse(file, [&](int code, const Row&) { codes.push_back(code); });
    return codes;
}

std::vector<int> UnitCodes(uint32_t kind) {
    std::vector<int> codes = CodesInUse(TableFile::Units);
    std::erase_if(codes, [&](int code) { return ValueOf(Find(Of<Unit>{}, code)).kinds != kind; });
    return codes;
}

// Each geographic system also gives a code for the heights above its spheroid. Sorting has to come
// before unique, which drops only equal neighbours.
std::vector<int> VerticalCodes() {
    std::vector<int> codes = CodesInUse(TableFile::VerticalSystems);
    for (int code : CodesInUse(TableFile::GeographicSystems)) codes.push_back(EllipsoidalHeightCode(code));
    std::ranges::sort(codes);
    codes.erase(std::ranges::unique(codes).begin(), codes.end());
    return codes;
}

std::vector<int> ProjectionCodes() {
    std::vector<int> codes;
    for (const Method& method : Methods()) codes.push_back(method.code);
    std::ranges::sort(codes);
    return codes;
}

// Geographic and vertical transformations share one table, and no column is read here to tell them
// apart: a row belongs to a kind when Find can make a definition of that kind from it.
std::vector<int> TransformationCodes(Kind kind) {
    std::vector<int> codes = CodesInUse(TableFile::Transformations);
    if (kind == kGeographicTransformation) {
        std::erase_if(codes, [](int code) { return !Find(Of<GeogTran>{}, code); });
        return codes;
    }
    // Most geoids that lead to a compound system stand in the registry once more with the heights alone.
    enum Column { kSource = 2, kTarget, kGrids = 6 };
    constexpr size_t kHeights = 3;
    std::set<std::tuple<int, int, std::string_view>> plain;
    // Source, target and grids of each row in use. A row from A to the compound system C with grid
    // G counts as repeated when C has the heights V and a row from A to V with G is in here too.
    ForEachRowInUse(TableFile::Transformations, [&](int, const Row& row) {
        plain.emplace(row.Integer(kSource), row.Integer(kTarget), row.Text(kGrids));
    });
    const auto isRepeated = [&](int code) {
        const Row row = Table::Of(TableFile::Transformations).Find(code);
        const Row compound = Table::Of(TableFile::CompoundSystems).Find(row.Integer(kTarget));
        // A target that is no compound system finds no row, so plain height rows are kept.
        return compound && plain.contains({row.Integer(kSource), compound.Integer(kHeights), row.Text(kGrids)});
    };
    // The order of the two tests saves making a definition for a row that is dropped anyway.
    std::erase_if(codes, [&](int code) { return isRepeated(code) || !Find(Of<VertTran>{}, code); });
    return codes;
}

std::vector<int> MakeCodes(Kind kind) {
    switch (kind) {
        case kLinearUnit:
        case kAngularUnit: return UnitCodes(kind);
        case kSpheroid: return CodesInUse(TableFile::Spheroids);
        case kDatum: return CodesInUse(TableFile::Datums);
        case kVerticalDatum: return CodesInUse(TableFile::VerticalDatums);
        case kPrimeMeridian: return CodesInUse(TableFile::PrimeMeridians);
        case kProjection: return ProjectionCodes();
        case kGeographicSystem: return CodesInUse(TableFile::GeographicSystems);
        case kProjectedSystem: return CodesInUse(TableFile::ProjectedSystems);
        case kVerticalSystem: return VerticalCodes();
        case kGeographicTransformation:
        case kVerticalTransformation: return TransformationCodes(kind);
        default: return {};
    }
}

// Where a table of systems says for which area a system is made.
constexpr struct {
    Kind kind;
    TableFile file;
    size_t areaColumn;
} kSystemTables[] = {
    {kGeographicSystem, TableFile::GeographicSystems, 5},
    {kProjectedSystem, TableFile::ProjectedSystems, 7},
    {kVerticalSystem, TableFile::VerticalSystems, 5},
    {kVerticalSystem, TableFile::GeographicSystems, 5},  // heights above their spheroids
};

}  // namespace

// Takes exactly one kind; a combination or zero gives an empty list. The position of the bit picks
// the slot, so 1 << 5 uses slot 5, and the list is made when first asked for.
std::span<const int> Codes(Kind kind) {
    // Left allocated on purpose: the spans handed out point into these vectors and stay valid
    // until the program ends.
    static const auto& lists = *new std::array<Lazy<std::vector<int>>, 32>;
    const uint32_t bits = kind;
    if (!std::has_single_bit(bits)) return {};
    return lists[std::countr_zero(bits) % 32].Get([&] { return MakeCodes(kind); });
}

// Accepts several kinds at once. Systems come table by table in the order of kSystemTables, so the
// codes are not sorted across the whole result.
std::vector<ListedSystem> Listing(uint32_t kinds) {
    std::vector<ListedSystem> systems;
    for (const auto& [kind, file, areaColumn] : kSystemTables) {
        if (!(kinds & kind)) continue;
        const bool heights = kind == kVerticalSystem && file == TableFile::GeographicSystems;
        ForEachRowInUse(file, [&, area = areaColumn](int code, const Row& row) {
            if (heights) code = EllipsoidalHeightCode(code);
            // The system's row holds only the code of its area; the region's name stands in the
            // row of that area.
            const std::string_view region = Table::Of(TableFile::Areas).Find(row.Integer(area)).Text(1);
            systems.push_back({code, std::string(CutName(Identifier(row.Text(1)), kMaxName)), std::string(region)});
        });
    }
    return systems;
}

// Find may answer an old code with the definition that replaced it, and the code of that
// definition shows the change. Geographic transformation 1508 gives {1508, 1753}, while 1753 gives
// nothing because it leads to itself. Kinds that are not tested here leave latest at 0 and give
// nothing.
static std::optional<CodeChange> ChangeFrom(int earlier, Kind kind) {
    int latest = 0;
    if (kind == kGeographicSystem) latest = ValueOf(Find(Of<GeogCS>{}, earlier)).code;
    if (kind == kProjectedSystem) latest = ValueOf(Find(Of<ProjCS>{}, earlier)).code;
    if (kind == kGeographicTransformation) latest = ValueOf(Find(Of<GeogTran>{}, earlier)).code;
    if (kind == kVerticalTransformation) latest = ValueOf(Find(Of<VertTran>{}, earlier)).code;
    return latest && latest != earlier ? std::optional(CodeChange{earlier, latest}) : std::nullopt;
}

std::span<const Supersession> Supersessions() {
    static const auto& all = *new std::vector<Supersession>([] {
        const Table& table = Table::Of(TableFile::Supersessions);
        std::vector<Supersession> rows;
        for (size_t i = 0; i < table.Size(); ++i) {
            rows.push_back({table.Codes()[i], table.At(i).Integer(1), table.At(i).Text(2) == "crs"});
        }
        return rows;
    }());
    return all;
}

// The binary search relies on the rows being in ascending order of the earlier code, as the table
// delivers them. One earlier code may have several rows, and the span points into the shared list.
std::span<const Supersession> SupersessionsOf(int earlier) {
    const auto found = std::ranges::equal_range(Supersessions(), earlier, {}, &Supersession::earlier);
    return {found.begin(), found.end()};
}

// Most codes that the registry has replaced named something else; only those that named the same thing count.
std::optional<CodeChange> FindCodeChange(Kind kind, int code) {
    // The same rows ordered by the later code, to look from a code back to those it replaced. The
    // stable sort keeps rows with the same later code in their former order, which decides the one
    // found first.
    static const auto& replaced = *new std::vector<Supersession>([] {
        std::vector<Supersession> changes(Supersessions().begin(), Supersessions().end());
        std::ranges::stable_sort(changes, {}, &Supersession::latest);
        return changes;
    }());
    for (const Supersession& change : std::ranges::equal_range(replaced, code, {}, &Supersession::latest)) {
        if (IsCorrected(change.earlier)) continue;  // others go on to take this code for the wrong map
        // A row in the table is not enough: the earlier code must really resolve to this one for
        // the given kind.
        const auto found = ChangeFrom(change.earlier, kind);
        if (found && found->latest == code) return found;
    }
    // Nothing older leads here, so the code may itself be the replaced one.
    return ChangeFrom(code, kind);
}

}  // namespace ZEPH::projection
