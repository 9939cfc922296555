// The library's own result codes. The error information of a failed call tells the particular case in words.
//
// Geometries and spatial references number their failures apart, so a few values stand under two names.

#pragma once

#include "zeph/Types.h"

namespace ZEPH {

// Successes that tell more than S_OK. The first five also leave error information.
inline constexpr HRESULT GEOMETRY_S_UNDEFINED = 0x00040201;  // the property has no value for this geometry
inline constexpr HRESULT GEOMETRY_S_UNSUITABLE_ARGUMENTS = 0x00040203;
inline constexpr HRESULT GEOMETRY_S_UNSUITABLE_RADIUS = 0x00040204;
inline constexpr HRESULT GEOMETRY_S_UNSUITABLE_CHORD = 0x00040205;
inline constexpr HRESULT GEOMETRY_S_INVALID_ANGLE = 0x0004020D;
inline constexpr HRESULT GEOMETRY_S_EMPTY = 0x00040248;            // nothing to do: the geometry is empty
inline constexpr HRESULT GEOMETRY_S_PROJECTED_EMPTY = 0x00040254;  // nothing lies where the target is defined

// Geometries
inline constexpr HRESULT GEOMETRY_E_UNDEFINED = Result(0x80040201);
inline constexpr HRESULT GEOMETRY_E_EMPTY = Result(0x80040202);
inline constexpr HRESULT GEOMETRY_E_UNSUITABLE_ARGUMENTS = Result(0x80040203);  // no result exists for these arguments
inline constexpr HRESULT GEOMETRY_E_UNSUITABLE_RADIUS = Result(0x80040204);
inline constexpr HRESULT GEOMETRY_E_UNSUITABLE_CHORD = Result(0x80040205);
inline constexpr HRESULT GEOMETRY_E_ENVELOPE_ROTATION = Result(0x80040208);  // a turned rectangle is no envelope
inline constexpr HRESULT GEOMETRY_E_ENVELOPE_TRANSFORMATION = Result(0x80040209);
inline constexpr HRESULT GEOMETRY_E_WRONG_KIND = Result(0x8004020A);  // of an argument or an element
inline constexpr HRESULT GEOMETRY_E_UNKNOWN_KIND = Result(0x8004020B);
inline constexpr HRESULT GEOMETRY_E_INVALID_ANGLE = Result(0x8004020D);
inline constexpr HRESULT GEOMETRY_E_NOT_A_POINT = Result(0x80040210);
inline constexpr HRESULT GEOMETRY_E_DIFFERENT_SPATIAL_REFERENCES = Result(0x80040215);
inline constexpr HRESULT GEOMETRY_E_PART_NOT_FOUND = Result(0x80040217);
inline constexpr HRESULT GEOMETRY_E_NOT_SIMPLE = Result(0x80040218);
inline constexpr HRESULT GEOMETRY_E_SPLIT_OUTSIDE_CURVE = Result(0x8004021C);
inline constexpr HRESULT GEOMETRY_E_NULL_GEOMETRY = Result(0x8004021D);
inline constexpr HRESULT GEOMETRY_E_NOT_A_POLYGON = Result(0x8004021F);
inline constexpr HRESULT GEOMETRY_E_NOT_A_POLYLINE = Result(0x80040220);
inline constexpr HRESULT GEOMETRY_E_NOT_A_GEOMETRY = Result(0x80040221);
inline constexpr HRESULT GEOMETRY_E_NO_SPATIAL_REFERENCE = Result(0x80040227);
inline constexpr HRESULT GEOMETRY_E_INPUTS_DIFFER_IN_SPATIAL_REFERENCE = Result(0x80040229);
inline constexpr HRESULT GEOMETRY_E_NEEDS_DATUM_TRANSFORMATION = Result(0x8004022E);
inline constexpr HRESULT GEOMETRY_E_NO_FILLET = Result(0x8004022F);  // no arc is tangent to both segments
inline constexpr HRESULT GEOMETRY_E_UNSUITABLE_AXES = Result(0x80040230);
inline constexpr HRESULT GEOMETRY_E_UNCLASSIFIED_CUT = Result(0x80040231);   // a piece is neither left nor right
inline constexpr HRESULT GEOMETRY_E_NEGATIVE_DISTANCE = Result(0x80040232);  // a distance inwards needs a polygon
inline constexpr HRESULT GEOMETRY_E_CURVES_NOT_EXPORTED = Result(0x80040233);
inline constexpr HRESULT GEOMETRY_E_NOT_Z_AWARE = Result(0x80040234);
inline constexpr HRESULT GEOMETRY_E_NOT_M_AWARE = Result(0x80040235);
inline constexpr HRESULT GEOMETRY_E_NOT_A_POLYCURVE = Result(0x80040236);
inline constexpr HRESULT GEOMETRY_E_NO_TOPOLOGY = Result(0x80040237);    // the segments could not be structured
inline constexpr HRESULT GEOMETRY_E_OUT_OF_BOUNDS = Result(0x80040238);  // outside the reference's domain
inline constexpr HRESULT GEOMETRY_E_INTERNAL = Result(0x80040239);
inline constexpr HRESULT GEOMETRY_E_SHAPE_MEMORY = Result(0x8004023C);  // while comparing shapes
inline constexpr HRESULT GEOMETRY_E_UNKNOWN = Result(0x8004023E);
inline constexpr HRESULT GEOMETRY_E_CURSOR_NOT_MOVING = Result(0x8004023F);
inline constexpr HRESULT GEOMETRY_E_NOT_ID_AWARE = Result(0x80040240);
inline constexpr HRESULT GEOMETRY_E_POINT_CANNOT_HOLD_UNION = Result(0x80040242);
inline constexpr HRESULT GEOMETRY_E_UNSUPPORTED_EXTENSION = Result(0x80040243);  // for a Bezier curve
inline constexpr HRESULT GEOMETRY_E_MISSING_Z = Result(0x80040244);
inline constexpr HRESULT GEOMETRY_E_MISSING_M = Result(0x80040245);
inline constexpr HRESULT GEOMETRY_E_NOT_A_MULTIPATCH = Result(0x80040249);
inline constexpr HRESULT GEOMETRY_E_WRONG_RING_TYPE = Result(0x8004024B);
inline constexpr HRESULT GEOMETRY_E_AMBIGUOUS_PART_TYPE = Result(0x8004024C);
inline constexpr HRESULT GEOMETRY_E_INVALID_RING_ORDER = Result(0x8004024D);  // such as an inner ring without outer
inline constexpr HRESULT GEOMETRY_E_INVALID_COUNT = Result(0x8004024E);
inline constexpr HRESULT GEOMETRY_E_NO_INTERIOR_PART = Result(0x8004024F);
inline constexpr HRESULT GEOMETRY_E_NOT_A_TRIANGLE_STRIP = Result(0x80040250);
inline constexpr HRESULT GEOMETRY_E_NOT_A_TRIANGLE_FAN = Result(0x80040251);
inline constexpr HRESULT GEOMETRY_E_NOT_A_VECTOR3D = Result(0x80040252);
inline constexpr HRESULT GEOMETRY_E_DEGENERATE = Result(0x80040253);
inline constexpr HRESULT GEOMETRY_E_TOO_FEW_CONTROL_POINTS = Result(0x80040256);
inline constexpr HRESULT GEOMETRY_E_NOT_BEZIER_CURVES = Result(0x80040257);
inline constexpr HRESULT GEOMETRY_E_UNDEFINED_TRANSFORMATION = Result(0x80040258);
inline constexpr HRESULT GEOMETRY_E_NO_Z_DOMAIN = Result(0x80040259);
inline constexpr HRESULT GEOMETRY_E_ENGINE_OUT_OF_BOUNDS = Result(0x8004025A);  // while overlaying
inline constexpr HRESULT GEOMETRY_E_MIXED_KINDS = Result(0x8004025B);
inline constexpr HRESULT GEOMETRY_E_NEEDS_POLYCURVES = Result(0x8004025C);
inline constexpr HRESULT GEOMETRY_E_EDIT_REGIONS_OVERLAP = Result(0x8004025D);
inline constexpr HRESULT GEOMETRY_E_PART_WITHOUT_Z = Result(0x8004025E);
inline constexpr HRESULT GEOMETRY_E_NO_SEGMENT_TO_EXTRAPOLATE = Result(0x8004025F);
inline constexpr HRESULT GEOMETRY_E_EDITS_OVERLAP = Result(0x80040260);
inline constexpr HRESULT GEOMETRY_E_INCOMPATIBLE_UNITS = Result(0x80040261);  // linear against angular
inline constexpr HRESULT GEOMETRY_E_NO_BUFFER_DISTANCE = Result(0x80040262);
inline constexpr HRESULT GEOMETRY_E_CANCELLED = Result(0x80040263);
inline constexpr HRESULT GEOMETRY_E_BUFFER_BUSY = Result(0x80040266);  // called again while it works
inline constexpr HRESULT GEOMETRY_E_BUFFER_FAILED = Result(0x80040267);
inline constexpr HRESULT GEOMETRY_E_CLUSTER_TOLERANCE = Result(0x80040268);  // too large for the extent
inline constexpr HRESULT GEOMETRY_E_BUFFER_SIDE = Result(0x80040269);
inline constexpr HRESULT GEOMETRY_E_BUFFER_END = Result(0x8004026A);
inline constexpr HRESULT GEOMETRY_E_INVALID_BUFFER_DISTANCE = Result(0x8004026B);
inline constexpr HRESULT GEOMETRY_E_TOO_SMALL = Result(0x8004026E);
inline constexpr HRESULT GEOMETRY_E_CURVES_IN_3D = Result(0x80040272);       // 3D operations need straight lines
inline constexpr HRESULT GEOMETRY_E_RESHAPE_PARTS = Result(0x80040273);      // the reshaping line has one part
inline constexpr HRESULT GEOMETRY_E_VERTICAL_SEGMENTS = Result(0x80040274);  // no matrix relation exists for them
inline constexpr HRESULT GEOMETRY_E_BUFFER_COVERS_POLES = Result(0x80040278);
inline constexpr HRESULT GEOMETRY_E_OUTSIDE_GLOBE = Result(0x80040279);
inline constexpr HRESULT GEOMETRY_E_CURVES_IN_JSON = Result(0x8004027A);
inline constexpr HRESULT GEOMETRY_E_JSON_SYNTAX = Result(0x8004027B);
inline constexpr HRESULT GEOMETRY_E_NEGATIVE_BUFFER = Result(0x8004027C);  // only polygons shrink
inline constexpr HRESULT GEOMETRY_E_SHORT_POINT_ARRAY = Result(0x8004027D);
inline constexpr HRESULT GEOMETRY_E_ZERO_BUFFER = Result(0x8004027E);
inline constexpr HRESULT GEOMETRY_E_INDEX = Result(0x80040585);

// Spatial references
inline constexpr HRESULT SPATIALREF_E_NO_XY_PRECISION = Result(0x80040202);
inline constexpr HRESULT SPATIALREF_E_WRONG_PARAMETER = Result(0x80040203);  // not one of this projection
inline constexpr HRESULT SPATIALREF_E_UNDEFINED = Result(0x80040204);        // the information does not define one
inline constexpr HRESULT SPATIALREF_E_EXTENT_AT_HIGH_PRECISION = Result(0x80040205);
inline constexpr HRESULT SPATIALREF_E_EXTENT_AT_LOW_PRECISION = Result(0x80040206);
inline constexpr HRESULT SPATIALREF_E_NOT_A_PRJ_FILE = Result(0x80040207);
inline constexpr HRESULT SPATIALREF_E_NOT_GEOGRAPHIC = Result(0x80040208);  // the code or text given
inline constexpr HRESULT SPATIALREF_E_NOT_PROJECTED = Result(0x80040209);
inline constexpr HRESULT SPATIALREF_E_NOT_A_UNIT = Result(0x8004020A);
inline constexpr HRESULT SPATIALREF_E_NO_UNIT_GIVEN = Result(0x8004020B);
inline constexpr HRESULT SPATIALREF_E_EMPTY = Result(0x8004020C);
inline constexpr HRESULT SPATIALREF_E_NO_M_PRECISION = Result(0x8004020E);
inline constexpr HRESULT SPATIALREF_E_NO_Z_PRECISION = Result(0x8004020F);
inline constexpr HRESULT SPATIALREF_E_WRONG_UNIT_KIND = Result(0x80040212);  // linear for angular, or the reverse
inline constexpr HRESULT SPATIALREF_E_AUTHORITY_TOO_LONG = Result(0x8004026C);
inline constexpr HRESULT SPATIALREF_E_TEXT_TOO_LONG = Result(0x8004026D);
inline constexpr HRESULT SPATIALREF_E_ZM_OUT_OF_BOUNDS = Result(0x8004026F);
inline constexpr HRESULT SPATIALREF_E_Z_OUT_OF_BOUNDS = Result(0x80040270);
inline constexpr HRESULT SPATIALREF_E_M_OUT_OF_BOUNDS = Result(0x80040271);

// Datum transformations
inline constexpr HRESULT TRANSFORMATION_E_DATA_FILE = Result(0x80040210);  // its grid cannot be loaded

}  // namespace ZEPH
