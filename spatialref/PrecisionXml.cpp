/*
 * Writes a grid and its tolerances as named XML values and reads them back. Values that are not
 * set are left out on writing and come back as kNoValue on reading, so a gap survives the round
 * trip. The two directions are tied together by the element names alone, which have to stay the
 * same in both.
 */
#include "spatialref/PrecisionXml.h"

#include "platform/com/Boundary.h"

namespace ZEPH {

static void AddDouble(IXMLSerializeData& data, const char16_t* name, double value) {
    if (HasValue(value)) Check(data.AddDouble(name, value));
}

void WritePrecision(IXMLSerializeData& data, const Precision& precision, int32_t documentVersion) {
    const bool isOld = documentVersion < 2;
    // An old document cannot say that its grid is of high precision, so such a grid is replaced by
    // an empty one instead of being written as if it were low.
    const Grid grid = isOld && precision.grid.highPrecision ? Grid{} : precision.grid;
    AddDouble(data, u"XOrigin", grid.x);
    AddDouble(data, u"YOrigin", grid.y);
    AddDouble(data, u"XYScale", grid.xyScale);
    AddDouble(data, u"ZOrigin", grid.z.origin);
    AddDouble(data, u"ZScale", grid.z.scale);
    AddDouble(data, u"MOrigin", grid.m.origin);
    AddDouble(data, u"MScale", grid.m.scale);
    if (isOld) return;
    AddDouble(data, u"XYTolerance", precision.Tolerance(Axis::XY));
    AddDouble(data, u"ZTolerance", precision.Tolerance(Axis::Z));
    AddDouble(data, u"MTolerance", precision.Tolerance(Axis::M));
    Check(data.AddBoolean(u"HighPrecision", ToVariantBool(grid.highPrecision)));
}

static double FindDouble(IXMLSerializeData& data, const char16_t* name) {
    int32_t index;
    double value = kNoValue;
    // The index has a value just when the name was found, so any other result skips the read.
    if (data.Find(name, &index) == S_OK) Check(data.GetDouble(index, &value));
    return value;
}

Precision ReadPrecision(IXMLSerializeData& data, bool highPrecision) {
    Precision precision;
    Grid& grid = precision.grid;
    grid.highPrecision = highPrecision;
    int32_t index;
    // What the document says wins over the caller's argument, and it is settled before the grid is
    // filled.
    if (data.Find(u"HighPrecision", &index) == S_OK) {
        VARIANT_BOOL high;
        Check(data.GetBoolean(index, &high));
        grid.highPrecision = high != VARIANT_FALSE;
    }
    const double x = FindDouble(data, u"XOrigin"), y = FindDouble(data, u"YOrigin");
    const double scale = FindDouble(data, u"XYScale");
    // Origin and scale go in together or not at all: a document with XOrigin and YOrigin but no
    // XYScale leaves this part of the grid unset.
    if (HasValue(x) && HasValue(y) && HasValue(scale)) Check(grid.PutXY(x, y, scale));
    Check(grid.z.Put(FindDouble(data, u"ZOrigin"), FindDouble(data, u"ZScale")));
    Check(grid.m.Put(FindDouble(data, u"MOrigin"), FindDouble(data, u"MScale")));
    precision.Tolerance(Axis::XY) = FindDouble(data, u"XYTolerance");
    precision.Tolerance(Axis::Z) = FindDouble(data, u"ZTolerance");
    precision.Tolerance(Axis::M) = FindDouble(data, u"MTolerance");
    return precision;
}

}  // namespace ZEPH
