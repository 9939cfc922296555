// Another library's geometries beside ours, for tests, benchmarks and case runners only.

#pragma once

#include <geos_c.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <stdexcept>
#include <string>

#include "platform/topology/Overlay.h"
#include "platform/topology/Samples.h"

namespace ZEPH::topology::oracle {

// GEOS allocates its geometries, so they go back to GEOS and not to delete.
struct Free {
    void operator()(GEOSGeometry* geometry) const { GEOSGeom_destroy(geometry); }
};
using Geometry = std::unique_ptr<GEOSGeometry, Free>;

// Swallows notices and error messages; a failure still shows in what the call returns.
inline void Ignore(const char*, ...) {}

// Has to come before other calls into GEOS. The static runs initGEOS once, however often this is
// called.
inline void Start() {
    static const bool started = (initGEOS(Ignore, Ignore), true);
    (void)started;
}

// Takes ownership. GEOS reports a failure to build a geometry by a null pointer, which becomes an
// exception here.
inline Geometry Checked(GEOSGeometry* geometry) {
    if (!geometry) throw std::runtime_error("the oracle cannot answer");
    return Geometry(geometry);
}

// Points, lines and rings of a geometry of any nesting, as features that view `points`.
class Features {
public:
    explicit Features(const GEOSGeometry* geometry) { Add(geometry); }

    // Valid while this object stays where it is.
    std::vector<Feature> All() const {
        std::vector<Feature> features;
        for (const Item& item : items_) features.push_back({item.kind, item.paths});
        return features;
    }

    // Without any points the envelope stays inside out, from plus to minus infinity.
    WKSEnvelope Extent() const {
        WKSEnvelope e{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
        for (const Item& item : items_) {
            for (const Path& path : item.paths) {
                for (const WKSPoint& p : path.points) e = {std::min(e.xMin, p.x), std::min(e.yMin, p.y), std::max(e.xMax, p.x), std::max(e.yMax, p.y)};
            }
        }
        return e;
    }

private:
    struct Item {
        Kind kind;
        std::vector<std::vector<WKSPoint>> storage;
        std::vector<Path> paths;
    };

    // Copies the coordinates, since the sequence belongs to the geometry. An empty line or ring
    // adds no path.
    void AddPath(Item& item, const GEOSGeometry* line) {
        const GEOSCoordSequence* sequence = GEOSGeom_getCoordSeq(line);
        unsigned size = 0;
        GEOSCoordSeq_getSize(sequence, &size);
        if (size == 0) return;
        std::vector<WKSPoint> points(size);
        for (unsigned i = 0; i < size; ++i) GEOSCoordSeq_getXY(sequence, i, &points[i].x, &points[i].y);
        item.storage.push_back(std::move(points));
    }

    void Add(const GEOSGeometry* geometry) {
        if (GEOSisEmpty(geometry)) return;
        const int type = GEOSGeomTypeId(geometry);
        // The types that hold other geometries begin with GEOS_MULTIPOINT. Each member becomes a
        // feature by itself, so a multipoint of three gives three.
        if (type >= GEOS_MULTIPOINT) {
            for (int i = 0; i < GEOSGetNumGeometries(geometry); ++i) Add(GEOSGetGeometryN(geometry, i));
            return;
        }
        Item item{type == GEOS_POLYGON ? Kind::Area : type == GEOS_POINT ? Kind::Points : Kind::Lines, {}, {}};
        if (type == GEOS_POLYGON) {
            AddPath(item, GEOSGetExteriorRing(geometry));
            for (int i = 0; i < GEOSGetNumInteriorRings(geometry); ++i) AddPath(item, GEOSGetInteriorRingN(geometry, i));
        } else {
            AddPath(item, geometry);
        }
        for (const auto& points : item.storage) item.paths.push_back({points});
        // Moving hands over the heap blocks of `storage`, so the paths still view the same points.
        items_.push_back(std::move(item));
    }

    std::vector<Item> items_;
};

// Reads the points as one run of doubles, x and y in turn, so WKSPoint must hold these two and
// nothing else. `points` must not be empty.
inline GEOSCoordSequence* Sequence(std::span<const WKSPoint> points) {
    return GEOSCoordSeq_copyFromBuffer(&points[0].x, static_cast<unsigned>(points.size()), false, false);
}

inline Geometry Line(std::span<const WKSPoint> points) { return Checked(GEOSGeom_createLineString(Sequence(points))); }

// The first ring is the shell and the others are holes, so there must be at least one, and GEOS
// wants each of them closed. The polygon takes over the rings; the array of pointers stays ours.
inline Geometry Polygon(std::span<const std::vector<WKSPoint>> rings) {
    std::vector<GEOSGeometry*> holes;
    for (const auto& ring : rings.subspan(1)) holes.push_back(GEOSGeom_createLinearRing(Sequence(ring)));
    return Checked(GEOSGeom_createPolygon(GEOSGeom_createLinearRing(Sequence(rings[0])), holes.data(), static_cast<unsigned>(holes.size())));
}

inline Geometry Collect(int type, std::vector<Geometry> parts) {
    std::vector<GEOSGeometry*> raw;
    // The collection takes over its members, so they have to be released here or they would be
    // destroyed twice.
    for (Geometry& part : parts) raw.push_back(part.release());
    return Checked(GEOSGeom_createCollection(type, raw.data(), static_cast<unsigned>(raw.size())));
}

// A result of the core. Holes follow their shells.
inline Geometry FromAreas(const Shape& shape) {
    std::vector<Geometry> polygons;
    for (size_t i = 0; i < shape.parts.size();) {
        std::vector<std::vector<WKSPoint>> rings;
        // Takes the first part as a shell without a look at its flag, then all holes up to the
        // next shell. Shell, hole, hole, shell gives one polygon of three rings and one of a
        // single ring.
        do {
            const Part& part = shape.parts[i++];
            rings.emplace_back(shape.points.begin() + part.first, shape.points.begin() + part.first + part.count);
        } while (i < shape.parts.size() && shape.parts[i].hole);
        polygons.push_back(Polygon(rings));
    }
    return Collect(GEOS_MULTIPOLYGON, std::move(polygons));
}

inline Geometry FromLines(const Shape& shape) {
    std::vector<Geometry> lines;
    for (const Part& part : shape.parts) lines.push_back(Line(std::span(shape.points).subspan(part.first, part.count)));
    return Collect(GEOS_MULTILINESTRING, std::move(lines));
}

inline Geometry FromPoints(const Shape& shape) {
    std::vector<Geometry> points;
    for (const WKSPoint& p : shape.points) points.push_back(Checked(GEOSGeom_createPointFromXY(p.x, p.y)));
    return Collect(GEOS_MULTIPOINT, std::move(points));
}

// Not checked: text that cannot be read gives a null pointer, where FromText throws.
inline Geometry FromHex(const std::string& hex) {
    return Geometry(GEOSGeomFromHEX_buf(reinterpret_cast<const unsigned char*>(hex.data()), hex.size()));
}

inline Geometry FromText(const std::string& text) {
    return Checked(GEOSGeomFromWKT(text.c_str()));
}

// All parts of an overlay, those of the highest dimension first.
inline Geometry FromResult(const OverlayResult& result) {
    // Empty dimensions are left out, so an overlay without any result is a collection without
    // members.
    std::vector<Geometry> parts;
    if (!result.areas.IsEmpty()) parts.push_back(FromAreas(result.areas));
    if (!result.lines.IsEmpty()) parts.push_back(FromLines(result.lines));
    if (!result.points.IsEmpty()) parts.push_back(FromPoints(result.points));
    return Collect(GEOS_GEOMETRYCOLLECTION, std::move(parts));
}

// Points, lines or an area with small whole coordinates, simple and valid.
inline Geometry Random(samples::Source& source, uint32_t field) {
    // Writes a list such as (1 2,3 4,5 0,1 2). `count` leaves out the first point, which a closed
    // list repeats at its end.
    auto points = [&](uint32_t count, bool closed) {
        std::string text, first;
        for (uint32_t i = 0; i < count; ++i) {
            const std::string point = std::to_string(source.Below(field)) + ' ' + std::to_string(source.Below(field));
            if (i == 0) first = point;
            text += (i ? "," : "(") + point;
        }
        return text + (closed ? "," + first + ")" : ")");
    };
    // Random rings often cross themselves, so this draws again until a geometry passes both tests.
    for (;;) {
        std::string text;
        switch (source.Below(3)) {
            case 0: text = "MULTIPOINT" + points(1 + source.Below(3), false); break;
            case 1: text = "MULTILINESTRING(" + points(2 + source.Below(4), false) + "," + points(2 + source.Below(4), source.Below(3) == 0) + ")"; break;
            // Three to seven corners and, one time in three, a triangle as a hole, which need not
            // lie inside the shell.
            case 2: text = "POLYGON(" + points(3 + source.Below(5), true) + (source.Below(3) ? ")" : "," + points(3, true) + ")"); break;
        }
        Geometry geometry = FromText(text);
        // Both functions answer 2 on an error, which a plain test for true would let pass.
        if (GEOSisValid(geometry.get()) == 1 && GEOSisSimple(geometry.get()) == 1) return geometry;
    }
}

// As text, in a form that depends neither on the order of parts nor on where rings begin.
inline std::string Normal(const GEOSGeometry* geometry) {
    // GEOSNormalize changes its argument, and the caller's geometry has to stay as it is.
    const Geometry copy = Checked(GEOSGeom_clone(geometry));
    GEOSNormalize(copy.get());
    const std::unique_ptr<GEOSWKTWriter, decltype(&GEOSWKTWriter_destroy)> writer(GEOSWKTWriter_create(), GEOSWKTWriter_destroy);
    GEOSWKTWriter_setTrim(writer.get(), 1);
    // At most three decimals, so that 1.0004 and 1 give the same text.
    GEOSWKTWriter_setRoundingPrecision(writer.get(), 3);
    // The text belongs to GEOS and goes back through GEOSFree, after the returned string has
    // copied it.
    const std::unique_ptr<char, decltype(&GEOSFree)> text(GEOSWKTWriter_write(writer.get(), copy.get()), GEOSFree);
    return text.get();
}

inline double Area(const GEOSGeometry* geometry) {
    double area = 0;
    GEOSArea(geometry, &area);
    return area;
}

// For areas this is the length of all their rings, holes included.
inline double Length(const GEOSGeometry* geometry) {
    double length = 0;
    GEOSLength(geometry, &length);
    return length;
}

}  // namespace ZEPH::topology::oracle
