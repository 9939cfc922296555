// Units, spheroids, datums, prime meridians, projections, parameters and coordinate systems as
// immutable values that threads share freely, and the operations that all of them have in common.
//
//     auto utm = ByCode<ProjCS>(32633);
//     ToText(*utm);                                   // PROJCS["WGS_84_UTM_zone_33N",...]
//     auto feet = WithUnits(*utm, ByCode<Unit>(9002), nullptr);
//     feet->code;                                     // 0: it is another system now
//
// A definition is recognised by what it is, not by how it was made: whatever equals an entry of
// the registry carries its code, and a changed definition has none.

#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "projection/base/Lazy.h"
#include "projection/maps/MapShape.h"
#include "projection/base/Projector.h"

namespace ZEPH::projection {

// Bits, since a unit of unknown name may be linear or angular.
enum Kind : uint32_t {
    kGeographicSystem = 0x1,
    kProjectedSystem = 0x2,
    kVerticalSystem = 0x8,
    kSpheroid = 0x10,
    kDatum = 0x20,
    kPrimeMeridian = 0x40,
    kGeographicTransformation = 0x80,
    kLinearUnit = 0x100,
    kAngularUnit = 0x200,
    kVerticalDatum = 0x400,
    kProjection = 0x800,
    kParameter = 0x1000,
    kMethod = 0x2000,
    kVerticalTransformation = 0x80000,
    kAreaUnit = 0x4000000,
};

inline constexpr double kNoValue = std::numeric_limits<double>::quiet_NaN();
inline constexpr size_t kMaxName = 79;  // bytes of UTF-8
inline constexpr size_t kMaxText = 3071;

struct Authority {
    std::string name;
    int code = 0;
    std::string version;

    friend bool operator==(const Authority&, const Authority&) = default;
};

enum class TextForm {
    Plain,          // equal definitions give equal texts
    WithAuthority,  // codes and authorities are written too
};

class TextWriter;

struct Definition {
    uint32_t kinds = 0;
    int code = 0;  // the registry's or the library's own; 0: none
    std::string name;
    std::shared_ptr<const Authority> authority;  // one that was set; see AuthorityOf

    virtual ~Definition() = default;
    virtual void Write(TextWriter&) const {}  // as text; an empty definition writes nothing
};

struct Unit : Definition {
    double factor = kNoValue;  // metres or radians per unit

    void Write(TextWriter&) const override;
};

struct AreaUnit : Definition {
    double factor = kNoValue;  // square metres per unit

    void Write(TextWriter&) const override;
};

struct Spheroid : Definition {
    double semiMajor = kNoValue;   // metres
    double flattening = kNoValue;  // not its inverse; 0 for a sphere

    void Write(TextWriter&) const override;
};

// What heights may refer to: a vertical datum, or the spheroid of a geodetic one.
struct AnyDatum : Definition {};

struct VerticalDatum : AnyDatum {
    void Write(TextWriter&) const override;
};

struct Datum : AnyDatum {
    std::shared_ptr<const Spheroid> spheroid;

    void Write(TextWriter&) const override;
};

struct PrimeMeridian : Definition {
    double longitude = kNoValue;  // degrees east of Greenwich

    void Write(TextWriter&) const override;
};

struct Parameter : Definition {
    double value = kNoValue;
    int index = -1;  // ParameterIndex, or -1 when the name is unknown

    void Write(TextWriter&) const override;
};

// Null where a parameter is not used.
using ParameterList = std::array<std::shared_ptr<const Parameter>, kParameterCount>;

// A projection method without values; its code is the registry's code of the method.
struct Projection : Definition {
    void Write(TextWriter&) const override;
};

// A geographic or a projected system.
struct CoordSys : Definition {};

struct GeogCS : CoordSys {
    std::shared_ptr<const Datum> datum;
    std::shared_ptr<const PrimeMeridian> primeMeridian;
    std::shared_ptr<const Unit> unit;  // angular

    void Write(TextWriter&) const override;
};

struct ProjCS : CoordSys {
    std::shared_ptr<const GeogCS> geographic;
    std::shared_ptr<const Projection> projection;
    std::shared_ptr<const Unit> unit;  // linear
    // Lengths in the linear unit, angles in the geographic system's; NaN where a parameter is not used.
    ParameterValues values;

    ProjCS() { values.fill(kNoValue); }
    void Write(TextWriter&) const override;

    Lazy<std::shared_ptr<const Projector>> projector;  // reach them through ProjectorOf and ShapeOf
    Lazy<std::shared_ptr<const MapShape>> shape;
};

struct VertCS : Definition {
    std::shared_ptr<const AnyDatum> datum;
    std::shared_ptr<const Unit> unit;  // linear
    double shift = kNoValue;           // in the unit
    double direction = kNoValue;       // 1: up, -1: down

    void Write(TextWriter&) const override;
};

// A horizontal system with heights; either may be missing.
struct SystemPair {
    std::shared_ptr<const CoordSys> horizontal;
    std::shared_ptr<const VertCS> vertical;
};

// What stands behind a handle. Behind a null one stands an empty definition: no name, code 0, no
// parts, and NaN for every number. It may go into every operation below.
template <class T>
const T& ValueOf(const std::shared_ptr<const T>& handle) {
    static const T& empty = *new T;  // threads may still ask when the process ends
    return handle ? *handle : empty;
}

// The definition as one of a more special kind, or null.
template <class T, class From>
std::shared_ptr<const T> As(const std::shared_ptr<const From>& handle) {
    return std::dynamic_pointer_cast<const T>(handle);
}

// By code. T: Unit, AreaUnit, Spheroid, AnyDatum, Datum, VerticalDatum, PrimeMeridian, Parameter,
// Projection, CoordSys, GeogCS, ProjCS, VertCS. Null when the code names no such thing. The
// registry's objects are shared: a code gives the same one every time.
template <class T>
std::shared_ptr<const T> ByCode(int code);

// From text, for the same types. Null when the text describes nothing of the kind.
template <class T>
std::shared_ptr<const T> FromText(std::string_view text);

// Empty for an empty definition, and when the text would be longer than kMaxText.
std::string ToText(const Definition&, TextForm = TextForm::Plain);

// A pair is the horizontal text, a comma and the vertical text; one part alone is its own text.
std::optional<SystemPair> PairFromText(std::string_view text);
std::string ToText(const SystemPair&, TextForm = TextForm::Plain);

// From parts. Null when one is missing or makes no sense. Names are cut to kMaxName bytes.
std::shared_ptr<const Unit> MakeUnit(std::string_view name, double factor);
std::shared_ptr<const AreaUnit> MakeAreaUnit(std::string_view name, double factor);
std::shared_ptr<const Spheroid> MakeSpheroid(std::string_view name, double semiMajor, double flattening);
std::shared_ptr<const Datum> MakeDatum(std::string_view name, std::shared_ptr<const Spheroid>);
std::shared_ptr<const VerticalDatum> MakeVerticalDatum(std::string_view name);
std::shared_ptr<const PrimeMeridian> MakePrimeMeridian(std::string_view name, double longitude);
std::shared_ptr<const Parameter> MakeParameter(std::string_view name, double value);
std::shared_ptr<const GeogCS> MakeGeogCS(std::string_view name, std::shared_ptr<const Datum>,
                                         std::shared_ptr<const PrimeMeridian>, std::shared_ptr<const Unit>);
// Parameters that are not given have their defaults.
std::shared_ptr<const ProjCS> MakeProjCS(std::string_view name, std::shared_ptr<const GeogCS>,
                                         std::shared_ptr<const Projection>, const ParameterList&,
                                         std::shared_ptr<const Unit>);
std::shared_ptr<const VertCS> MakeVertCS(std::string_view name, std::shared_ptr<const AnyDatum>, double shift,
                                         double direction, std::shared_ptr<const Unit>);

// With changed parts: the same point on the ground, so lengths and angles are converted. A null unit stays.
std::shared_ptr<const GeogCS> WithUnit(const GeogCS&, std::shared_ptr<const Unit> angular);
std::shared_ptr<const ProjCS> WithUnits(const ProjCS&, std::shared_ptr<const Unit> linear,
                                        std::shared_ptr<const Unit> angular);
std::shared_ptr<const VertCS> WithUnit(const VertCS&, std::shared_ptr<const Unit> linear);
// Null when the projection has no such parameter. The value counts in the system's own units.
std::shared_ptr<const ProjCS> WithParameter(const ProjCS&, ParameterIndex, double value);

// The authority that was set, else the registry for whatever has a code, else an empty one.
Authority AuthorityOf(const Definition&);
template <class T>
std::shared_ptr<const T> WithAuthority(const T&, const Authority&);

// Names compare without regard to case, blanks and punctuation, numbers to about 1e-12.
bool Equal(const Definition&, const Definition&);
bool EqualWithoutNames(const ProjCS&, const ProjCS&);

// Parameters of a projection with their default values, and of a system with its own.
ParameterList DefaultParameters(const Projection&);
ParameterList ParametersOf(const ProjCS&);
ParameterList ParametersOf(const VertCS&);  // "Vertical_Shift" at 0, "Direction" at 1
std::string DisplayName(const Parameter&);

// Texts for people: "m", "meter", "meters". A unit that the library does not know has its name only.
struct UnitTexts {
    std::string abbreviation, singular, plural;
};
UnitTexts TextsOf(const Unit&);
UnitTexts TextsOf(const AreaUnit&);
std::shared_ptr<const AreaUnit> SquareOf(const Unit& linear);  // null when there is none
std::shared_ptr<const Unit> SideOf(const AreaUnit&);           // null when there is none

// Heights above the spheroid of a geographic system. 0 when there is no such system.
int EllipsoidalHeightCode(int geographicCode);
bool IsAboveSpheroid(const VertCS&);

// The prepared projection, made once; null when the library cannot compute the method.
const std::shared_ptr<const Projector>& ProjectorOf(const ProjCS&);

// What the map shows, made once, in radians and metres; null when the library cannot compute the method.
const std::shared_ptr<const MapShape>& ShapeOf(const ProjCS&);

// In place and in the system's own units: longitude, latitude in the geographic system's angular unit,
// counted from its prime meridian; easting, northing in the linear unit. They answer how many points were
// converted; a point that has no image becomes NaN and the others go on.
size_t Forward(const ProjCS&, std::span<WKSPoint> points);
size_t Inverse(const ProjCS&, std::span<WKSPoint> points, double centre);  // within half a turn of the centre
size_t Inverse(const ProjCS&, std::span<WKSPoint> points);                 // of the central meridian

// Codes that ByCode knows, ascending. Deprecated ones are made by code but not listed.
std::span<const int> Codes(Kind);

// Coordinate systems with the region under which they are filed. Names are unique within a region.
struct ListedSystem {
    int code;
    std::string name, region;
};
std::vector<ListedSystem> Listing(uint32_t kinds);

// Two codes of one and the same object, found by either. Objects made by either carry the latest one.
struct CodeChange {
    int earlier, latest;
};
std::optional<CodeChange> FindCodeChange(Kind, int code);

}  // namespace ZEPH::projection
