// Grids of datum shifts and geoid heights, read whole from files and shared while somebody uses them.

#pragma once

#include <array>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "projection/datum/GridValues.h"

namespace ZEPH::projection {

// Degrees; longitudes count from Greenwich to the east. Rows run north from the first, columns east.
struct GridTable {
    static constexpr size_t kMaxComponents = 3;

    double west = 0, south = 0, columnWidth = 0, rowHeight = 0;
    size_t columns = 0, rows = 0;
    std::array<GridValues, kMaxComponents> components{};
    bool isRoundGlobe = false;    // the last column is the first one again
    std::vector<size_t> finer{};  // tables that lie within this one

    double East() const { return west + (columns - 1) * columnWidth; }
    double North() const { return south + (rows - 1) * rowHeight; }
};

class Grid {
public:
    static constexpr size_t kMaxComponents = GridTable::kMaxComponents;
    using Values = std::array<double, kMaxComponents>;

    enum class Interpolation { Linear, Quadratic };

    // The tables that lie in no other one come first.
    Grid(std::vector<GridTable> tables, size_t topTables, size_t components, const Values& factors,
         Interpolation interpolation = Interpolation::Linear);

    size_t Components() const { return components_; }

    // Values in degrees east, degrees north and metres, or one value in metres. NaN outside, and where
    // a node in reach has none. `margin` is how far outside the nearest value still holds, in degrees.
    Values At(double longitude, double latitude, double margin = 0) const;

    // Of the two systems between which the file says that it shifts: in metres, 0 where it says nothing.
    double semiMajorFrom = 0, semiMajorTo = 0;
    std::string systemFrom, systemTo;  // as the file names them, or empty

private:
    const GridTable* Find(double& longitude, double& latitude, double margin) const;

    std::vector<GridTable> tables_;
    size_t topTables_, components_;
    Values factors_;
    Interpolation interpolation_;
};

// By the name that a transformation gives, with or without its prefix and the file's extension. Throws
// std::runtime_error, which tells where it was looked for, or what is wrong with it.
std::shared_ptr<const Grid> SharedGrid(std::string_view dataset);

// What the file must be called for that. The extension is for a name without one.
std::string GridFileOf(std::string_view dataset, std::string_view usualExtension);

// From one file; a grid of several files names the first. The content tells the format.
std::shared_ptr<const Grid> ReadGrid(const std::filesystem::path&);

}  // namespace ZEPH::projection
