/*
 * Finds the file behind a dataset's name, reads it once for all who use it at the same time, and
 * interpolates in it. SharedGrid collects the possible file names, has the file looked up and
 * keeps a weak pointer for each path. Grid::At asks Find for the finest table around a point,
 * weighs the nodes near it and brings the sum to the grid's units by a factor for each component.
 */
#include "projection/datum/Grids.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <mutex>
#include <stdexcept>

#include "projection/base/DataFiles.h"
#include "projection/datum/TransformationMethods.h"

namespace ZEPH::projection {

static constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

Grid::Grid(std::vector<GridTable> tables, size_t topTables, size_t components, const Values& factors,
           Interpolation interpolation)
    : tables_(std::move(tables)),
      topTables_(topTables),
      components_(components),
      factors_(factors),
      interpolation_(interpolation) {}

// The finest table that holds the point; brings the longitude to the table's side of the globe, and a point
// in the margin onto the edge.
const GridTable* Grid::Find(double& longitude, double& latitude, double margin) const {
    // Changes the point only when it answers true, so a table that does not fit leaves it as it
    // was for the next one. A NaN fits nowhere.
    const auto holds = [&](const GridTable& table, double slack) {
        const double middle = (table.west + table.East()) / 2;
        // Brings the longitude within 180 degrees of the table's middle: for a table from 170 to
        // 190 and a point at -175, the remainder of -355 is 5, and x becomes 185.
        const double x = middle + std::remainder(longitude - middle, 360);
        if (!(x >= table.west - slack && x <= table.East() + slack)) return false;
        if (!(latitude >= table.south - slack && latitude <= table.North() + slack)) return false;
        longitude = std::clamp(x, table.west, table.East());
        latitude = std::clamp(latitude, table.south, table.North());
        return true;
    };
    constexpr double kRounding = 1e-11;
    const GridTable* found = nullptr;
    for (size_t i = 0; i < topTables_ && !found; ++i) {
        if (holds(tables_[i], kRounding)) found = &tables_[i];
    }
    // A second round, so that a point just outside one table but inside its neighbour gets the
    // neighbour's values and not those of the edge.
    for (size_t i = 0; i < topTables_ && !found && margin > 0; ++i) {
        if (holds(tables_[i], margin)) found = &tables_[i];
    }
    // Goes down one generation at a time and stops where no finer table holds the point. No slack
    // is needed, as the point has been brought into the table above.
    for (bool finer = found; finer;) {
        const auto next = std::ranges::find_if(found->finer, [&](size_t i) { return holds(tables_[i], 0); });
        finer = next != found->finer.end();
        if (finer) found = &tables_[*next];
    }
    return found;
}

Grid::Values Grid::At(double longitude, double latitude, double margin) const {
    Values values{kNaN, kNaN, kNaN};
    const GridTable* table = Find(longitude, latitude, margin);
    if (!table) return values;
    const double x = (longitude - table->west) / table->columnWidth, y = (latitude - table->south) / table->rowHeight;
    const bool quadratic = interpolation_ == Interpolation::Quadratic && table->columns > 2 && table->rows > 2;

    // The first node in reach and the weights of two or three from there on.
    struct Reach {
        size_t first;
        std::array<double, 3> weights;
    };
    const auto reach = [&](double at, size_t nodes) -> Reach {
        if (quadratic) {
            // Puts the nearest node in the middle of three, except at the edges. For 4.3 first is
            // 3 and t is 1.3, with weights of -0.105, 0.91 and 0.195, which add up to 1.
            const size_t first = std::clamp<ptrdiff_t>(std::lround(at) - 1, 0, nodes - 3);
            const double t = at - first;
            return {first, {(t - 1) * (t - 2) / 2, t * (2 - t), t * (t - 1) / 2}};
        }
        // On the last node, first stays one before it and the weights become 0 and 1, so nothing
        // is read beyond the table.
        const size_t first = std::clamp<ptrdiff_t>(static_cast<ptrdiff_t>(at), 0, nodes - 2);
        return {first, {1 - (at - first), at - first, 0}};
    };
    const Reach column = reach(x, table->columns), row = reach(y, table->rows);
    const size_t size = quadratic ? 3 : 2;
    for (size_t component = 0; component < components_; ++component) {
        double sum = 0;
        for (size_t j = 0; j < size; ++j) {
            double along = 0;
            for (size_t i = 0; i < size; ++i) {
                const size_t at = column.first + i;
                // The last column of such a table has no bytes in the file and is read from column
                // 0.
                const bool isFirstAgain = table->isRoundGlobe && at + 1 == table->columns;
                // A node without a value makes the whole sum NaN, even where its weight is 0.
                along += column.weights[i] * table->components[component].At(row.first + j, isFirstAgain ? 0 : at);
            }
            sum += row.weights[j] * along;
        }
        values[component] = sum * factors_[component];
    }
    return values;
}

// Where the registry names a file that comes in another form than the one it is offered in.
static constexpr struct {
    // A registry name may occur twice: GridFileOf answers with its first entry, while FindGridFile
    // offers all of them.
    std::string_view registryName, name;
} kOtherNames[] = {
    {"Und_min2.5x2.5_egm2008_isw=82_WGS84_TideFree.gz", "egm2008-2_5.pgm"},
    {"Und_min1x1_egm2008_isw=82_WGS84_TideFree.gz", "egm2008-1.pgm"},
    {"WW15MGH.GRD", "egm96-15.pgm"},
    {"WW15MGH.GRD", "egm96_15.gtx"},
    // NTv2 files whose first value is no shift but the geoid's height.
    {"AUSGeoid09_V1.01.gsb", "AUSGeoid09_V1.01.gtx"},
    {"AUSGeoid09_GDA94_V1.01_DOV_windows.gsb", "AUSGeoid09_GDA94_V1.01_DOV_windows.gtx"},
    {"AUSGeoid2020_20180201.gsb", "AUSGeoid2020_20180201.gtx"},
    {"AGQG_20201120.gsb", "AGQG_20201120.gtx"},
};

// Many geoids are named in formats that only their publishers' programs read. They are taken as .gtx.
static std::string InReadableFormat(std::string_view name) {
    static constexpr std::string_view kUnreadable[] = {".94",  ".asc", ".byn", ".csv", ".dat", ".gra", ".grd",
                                                       ".gri", ".gvb", ".gz",  ".htm", ".mnt", ".sid", ".txt"};
    const size_t end = name.rfind('.');
    std::string extension(end == name.npos ? "" : name.substr(end));
    // Setting that bit makes a capital ASCII letter small, so .GRD is found as .grd.
    for (char& c : extension) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c | 0x20) : c;
    const bool isReadable = std::ranges::find(kUnreadable, extension) == std::end(kUnreadable);
    return std::string(isReadable ? name : name.substr(0, end)) + (isReadable ? "" : ".gtx");
}

std::string GridFileOf(std::string_view dataset, std::string_view usualExtension) {
    if (dataset.starts_with(kDatasetPrefix)) dataset.remove_prefix(kDatasetPrefix.size());
    // Has to come before the rules for extensions, which would only turn a name ending in .gz into
    // one ending in .gtx.
    for (const auto& [registryName, other] : kOtherNames) {
        if (registryName == dataset) return std::string(other);
    }
    if (!dataset.empty() && dataset.find('.') == dataset.npos) return std::string(dataset).append(usualExtension);
    return InReadableFormat(dataset);
}

static std::filesystem::path FindGridFile(std::string_view name) {
    std::vector<std::string> names;
    for (const auto& [registryName, other] : kOtherNames) {
        if (registryName == name) names.emplace_back(other);
    }
    // Tries the name as it stands and with the prefix, each time bare and with two usual
    // extensions, because a transformation may leave out either.
    for (const std::string& known : {std::string(name), std::string(kDatasetPrefix) + std::string(name)}) {
        for (const char* const extension : {"", ".gsb", ".las"}) names.push_back(known + extension);
    }
    names.push_back(InReadableFormat(name));
    return FindDataFile(names);
}

std::shared_ptr<const Grid> SharedGrid(std::string_view dataset) {
    if (dataset.starts_with(kDatasetPrefix)) dataset.remove_prefix(kDatasetPrefix.size());
    const std::filesystem::path path = FindGridFile(dataset);
    if (path.empty()) {
        std::string folders;
        for (const auto& folder : DataFolders()) folders += (folders.empty() ? "" : " or ") + folder.string();
        throw std::runtime_error("There is no such file in " + folders + ".");
    }

    // Whoever needs a file that is being read waits for it; others do not.
    struct Slot {
        std::mutex reading;
        std::weak_ptr<const Grid> grid;
    };
    static auto& mutex = *new std::mutex;  // threads may still ask when the process ends
    static auto& slots = *new std::map<std::filesystem::path, Slot>;
    // The lock on the map is held only for the lookup. The reference stays good afterwards, since
    // a std::map does not move its entries when others are added.
    Slot& slot = [&]() -> Slot& {
        const std::lock_guard lock(mutex);
        return slots[path];
    }();
    const std::lock_guard lock(slot.reading);
    std::shared_ptr<const Grid> grid = slot.grid.lock();
    // Whoever waited for the lock finds the grid that the other has read. If ReadGrid throws, the
    // slot stays empty and the next caller tries again; once the last user lets go of a grid, it
    // is read anew.
    if (!grid) slot.grid = grid = ReadGrid(path);
    return grid;
}

}  // namespace ZEPH::projection
