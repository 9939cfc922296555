// Another library's geometries beside ours, for tests, benchmarks and case runners only.

#pragma once

#include <geos_c.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <stdexcept>
#include <string>

#include "topology/operations/Overlay.h"
#include "topology/testing/Samples.h"

namespace ZEPH::topology::oracle {

struct Free {
    void operator()(GEOSGeometry* geometry) const { GEOSGeom_destroy(geometry); }
};
using Geometry = std::unique_ptr<GEOSGeometry, Free>;

inline void Ignore(const char*, ...) {}

inline void Start() {
    static const bool started = (initGEOS(Ignore, Ignore), true);
    (void)started;
}

inline Geometry Checked(GEOSGeometry* geometry) {
    if (!geometry) throw std::runtime_error("the oracle cannot answer");
    return Geometry(geometry);
}

// The points, lines and polygons of a geometry of any nesting. Features are valid while this object lives.
class Features {
public:
    explicit Features(const GEOSGeometry* geometry) { Add(geometry); }

    std::vector<Feature> All() const {
        std::vector<Feature> features;
        for (const Member& member : members_) {
            features.push_back({member.kind, std::span(paths_).subspan(member.firstPath, member.paths)});
        }
        return features;
    }

    // Of a geometry whose members are of one kind.
    Feature Whole() const { return {members_.at(0).kind, paths_}; }

private:
    struct Member {
        Kind kind;
        size_t firstPath, paths;
    };

    void AddPath(const GEOSGeometry* line) {
        const GEOSCoordSequence* sequence = GEOSGeom_getCoordSeq(line);
        unsigned size = 0;
        GEOSCoordSeq_getSize(sequence, &size);
        std::vector<WKSPoint>& points = points_.emplace_back(size);
        for (unsigned i = 0; i < size; ++i) GEOSCoordSeq_getXY(sequence, i, &points[i].x, &points[i].y);
        paths_.push_back({points});
        ++members_.back().paths;
    }

    void Add(const GEOSGeometry* geometry) {
        if (GEOSisEmpty(geometry)) return;
        if (GEOSGeomTypeId(geometry) >= GEOS_MULTIPOINT) {
            for (int i = 0; i < GEOSGetNumGeometries(geometry); ++i) Add(GEOSGetGeometryN(geometry, i));
            return;
        }
        members_.push_back({static_cast<Kind>(GEOSGeom_getDimensions(geometry)), paths_.size(), 0});
        if (members_.back().kind != Kind::Area) return AddPath(geometry);
        AddPath(GEOSGetExteriorRing(geometry));
        for (int i = 0; i < GEOSGetNumInteriorRings(geometry); ++i) AddPath(GEOSGetInteriorRingN(geometry, i));
    }

    std::vector<std::vector<WKSPoint>> points_;
    std::vector<Path> paths_;
    std::vector<Member> members_;
};

inline GEOSCoordSequence* Sequence(std::span<const WKSPoint> points) {
    return GEOSCoordSeq_copyFromBuffer(&points[0].x, static_cast<unsigned>(points.size()), false, false);
}

inline Geometry Point(const WKSPoint& p) { return Checked(GEOSGeom_createPointFromXY(p.x, p.y)); }

inline Geometry Line(std::span<const WKSPoint> points) { return Checked(GEOSGeom_createLineString(Sequence(points))); }

inline Geometry Polygon(std::span<const std::vector<WKSPoint>> rings) {
    std::vector<GEOSGeometry*> holes;
    for (const auto& ring : rings.subspan(1)) holes.push_back(GEOSGeom_createLinearRing(Sequence(ring)));
    return Checked(GEOSGeom_createPolygon(GEOSGeom_createLinearRing(Sequence(rings[0])), holes.data(),
                                          static_cast<unsigned>(holes.size())));
}

inline Geometry Collect(int type, std::vector<Geometry> parts) {
    std::vector<GEOSGeometry*> raw;
    for (Geometry& part : parts) raw.push_back(part.release());
    return Checked(GEOSGeom_createCollection(type, raw.data(), static_cast<unsigned>(raw.size())));
}

// A result of the core. Holes follow their shells.
inline Geometry FromAreas(const Shape& shape) {
    std::vector<Geometry> polygons;
    for (size_t i = 0; i < shape.parts.size();) {
        std::vector<std::vector<WKSPoint>> rings;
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
    for (const WKSPoint& p : shape.points) points.push_back(Point(p));
    return Collect(GEOS_MULTIPOINT, std::move(points));
}

inline Geometry FromText(const std::string& text) { return Checked(GEOSGeomFromWKT(text.c_str())); }

// All parts of an overlay, those of the highest dimension first.
inline Geometry FromResult(const OverlayResult& result) {
    std::vector<Geometry> parts;
    if (!result.areas.IsEmpty()) parts.push_back(FromAreas(result.areas));
    if (!result.lines.IsEmpty()) parts.push_back(FromLines(result.lines));
    if (!result.points.IsEmpty()) parts.push_back(FromPoints(result.points));
    return Collect(GEOS_GEOMETRYCOLLECTION, std::move(parts));
}

// Points, lines or an area with small whole coordinates, simple and valid.
inline Geometry Random(samples::Source& source, uint32_t field) {
    auto points = [&](uint32_t count, bool closed) {
        std::string text, first;
        for (uint32_t i = 0; i < count; ++i) {
            const std::string point = std::to_string(source.Below(field)) + ' ' + std::to_string(source.Below(field));
            if (i == 0) first = point;
            text += (i ? "," : "(") + point;
        }
        return text + (closed ? "," + first + ")" : ")");
    };
    for (;;) {
        std::string text;
        switch (source.Below(3)) {
            case 0: text = "MULTIPOINT" + points(1 + source.Below(3), false); break;
            case 1:
                text = "MULTILINESTRING(" + points(2 + source.Below(4), false) + "," +
                       points(2 + source.Below(4), source.Below(3) == 0) + ")";
                break;
            case 2:
                text = "POLYGON(" + points(3 + source.Below(5), true) +
                       (source.Below(3) ? ")" : "," + points(3, true) + ")");
                break;
        }
        Geometry geometry = FromText(text);
        if (GEOSisValid(geometry.get()) == 1 && GEOSisSimple(geometry.get()) == 1) return geometry;
    }
}

// As text, in a form that depends neither on the order of parts nor on where rings begin.
inline std::string Normal(const GEOSGeometry* geometry) {
    const Geometry copy = Checked(GEOSGeom_clone(geometry));
    GEOSNormalize(copy.get());
    const std::unique_ptr<GEOSWKTWriter, decltype(&GEOSWKTWriter_destroy)> writer(GEOSWKTWriter_create(),
                                                                                  GEOSWKTWriter_destroy);
    GEOSWKTWriter_setTrim(writer.get(), 1);
    GEOSWKTWriter_setRoundingPrecision(writer.get(), 3);
    const std::unique_ptr<char, decltype(&GEOSFree)> text(GEOSWKTWriter_write(writer.get(), copy.get()), GEOSFree);
    return text.get();
}

inline double Area(const GEOSGeometry* geometry) {
    double area = 0;
    GEOSArea(geometry, &area);
    return area;
}

inline double Length(const GEOSGeometry* geometry) {
    double length = 0;
    GEOSLength(geometry, &length);
    return length;
}

inline double Distance(const WKSPoint& p, const GEOSGeometry* geometry) {
    double distance = 0;
    if (!GEOSDistance(Point(p).get(), geometry, &distance)) throw std::runtime_error("the oracle cannot measure");
    return distance;
}

// How far the outlines of two areas lie apart in the mean: what only one of them covers, along the longer outline.
inline double Gap(const GEOSGeometry* a, const GEOSGeometry* b) {
    const double difference = Area(Checked(GEOSSymDifference(a, b)).get());
    return difference == 0 ? 0 : difference / std::max(Length(a), Length(b));
}

// All that the areas cover, in a form that the oracle can compute with.
inline Geometry Repaired(const GEOSGeometry* areas) {
    const std::unique_ptr<GEOSMakeValidParams, decltype(&GEOSMakeValidParams_destroy)> how(GEOSMakeValidParams_create(),
                                                                                           GEOSMakeValidParams_destroy);
    GEOSMakeValidParams_setMethod(how.get(), GEOS_MAKE_VALID_STRUCTURE);
    GEOSMakeValidParams_setKeepCollapsed(how.get(), false);
    return Checked(GEOSisValid(areas) == 1 ? GEOSGeom_clone(areas) : GEOSMakeValidWithParams(areas, how.get()));
}

}  // namespace ZEPH::topology::oracle
