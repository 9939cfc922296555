/*
 * Writes and reads grids and tolerances as named child elements of an XML document. A number that
 * is not set gets no element, and an absent element comes back as not set, so gaps survive both
 * directions. A call that reports failure ends either function with an exception.
 */
#include "spatialref/precision/PrecisionXml.h"

#include "zeph/Errors.h"

namespace ZEPH {

static void AddDouble(IXMLSerializeData& data, const char16_t* name, double value) {
    if (HasValue(value)) Check(data.AddDouble(name, value));
}

void WritePrecision(IXMLSerializeData& data, const Precision& precision, XmlVersion version) {
    const bool isOldest = version == kXmlVersion90;
    // The oldest format gets a default Grid in place of one in high precision. Its numbers still
    // pass through AddDouble, which writes no element for those without a value.
    const Grid grid = isOldest && precision.grid.highPrecision ? Grid{} : precision.grid;
    AddDouble(data, u"XOrigin", grid.x);
    AddDouble(data, u"YOrigin", grid.y);
    AddDouble(data, u"XYScale", grid.xyScale);
    AddDouble(data, u"ZOrigin", grid.z.origin);
    AddDouble(data, u"ZScale", grid.z.scale);
    AddDouble(data, u"MOrigin", grid.m.origin);
    AddDouble(data, u"MScale", grid.m.scale);
    if (isOldest) return;
    AddDouble(data, u"XYTolerance", precision.Tolerance(Ordinate::XY));
    AddDouble(data, u"ZTolerance", precision.Tolerance(Ordinate::Z));
    AddDouble(data, u"MTolerance", precision.Tolerance(Ordinate::M));
    Check(data.AddBoolean(u"HighPrecision", ToVariantBool(grid.highPrecision)));
}

Precision ReadPrecision(IXMLSerializeData& data, bool highPrecision) {
    const auto number = [&](const char16_t* name) { return FindDouble(data, name).value_or(kNoValue); };
    Precision precision;
    Grid& grid = precision.grid;
    const double x = number(u"XOrigin"), y = number(u"YOrigin"), scale = number(u"XYScale");
    // Taken together or not at all: an origin without a scale leaves all three at their defaults.
    // This assigns the whole grid, so the precision flag and the z and m grids must follow it.
    if (HasValue(x) && HasValue(y) && HasValue(scale)) grid = {x, y, scale, {}, {}};
    grid.highPrecision = FindBoolean(data, u"HighPrecision").value_or(highPrecision);
    if (!grid.IsUsable()) throw FailedCall{SPATIALREF_E_WRONG_PARAMETER};
    Check(grid.z.Put(number(u"ZOrigin"), number(u"ZScale")));
    Check(grid.m.Put(number(u"MOrigin"), number(u"MScale")));
    precision.tolerances = {number(u"XYTolerance"), number(u"ZTolerance"), number(u"MTolerance")};
    return precision;
}

}  // namespace ZEPH
