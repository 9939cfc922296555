// Geometries from JSON: the text is read into plain fields, and these are made a geometry.

#include <optional>

#include "geometry/points/Envelope.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "platform/base/Text.h"
#include "serialize/json/GeometryJson.h"
#include "serialize/json/MultiPatchJson.h"
#include "serialize/json/ReferenceJson.h"
#include "serialize/json/VertexText.h"

namespace ZEPH {

namespace {

using Type = GeometryTypeCode;

// What the members have said so far. Their order is not fixed, so nothing is made of them until
// the object has been read to its end. A number that comes twice keeps the later value.
struct GeometryFields {
    Type type = kAnyGeometryType;
    // Absent is told from present: a "z" makes a point aware of heights, and a missing one leaves
    // that to the caller's default.
    std::optional<double> x, y, z, m;
    std::optional<double> xMin, yMin, xMax, yMax, zMin, zMax, mMin, mMax;
    std::optional<bool> hasZ, hasM;
    ComPtr<ISpatialReference> reference;
    VertexText vertices;
    bool hasCurves = false;  // the vertices are those of a member with curves
    std::vector<ComPtr<IGeometry>> members;
    std::string patches;
    JsonArray materials;
};

// Only "x" and "xmin" tell the type. An object of "y" alone is therefore no point, while one of
// "x" alone is, and lacks its y.
constexpr struct NumberMember {
    std::string_view name;
    std::optional<double> GeometryFields::*number;
    Type type;
    bool tellsType = false;
} kNumberMembers[] = {
    {"x", &GeometryFields::x, Type::Point, true},
    {"y", &GeometryFields::y, Type::Point},
    {"z", &GeometryFields::z, Type::Point},
    {"m", &GeometryFields::m, Type::Point},
    {"xmin", &GeometryFields::xMin, Type::Envelope, true},
    {"ymin", &GeometryFields::yMin, Type::Envelope},
    {"xmax", &GeometryFields::xMax, Type::Envelope},
    {"ymax", &GeometryFields::yMax, Type::Envelope},
    {"zmin", &GeometryFields::zMin, Type::Envelope},
    {"zmax", &GeometryFields::zMax, Type::Envelope},
    {"mmin", &GeometryFields::mMin, Type::Envelope},
    {"mmax", &GeometryFields::mMax, Type::Envelope},
};

constexpr struct PartsMember {
    std::string_view name;
    Type type;
    bool withCurves;
} kPartsMembers[] = {
    {"rings", Type::Polygon, false},
    {"paths", Type::Polyline, false},
    {"curveRings", Type::Polygon, true},
    {"curvePaths", Type::Polyline, true},
};

// Good for one object, as Make moves the vertices out of the fields. For each member of a bag,
// ReadGeometry makes another reader on the same source.
class GeometryReader {
public:
    GeometryReader(JsonSource& source, Type type, DefaultAwareness awareness, const JsonSettings& settings)
        : source_(source), type_(type), awareness_(awareness), settings_(settings) {}

    ComPtr<IGeometry> Read() {
        source_.ReadObject([&](std::string_view name) {
            // A method that answers false must not have touched the value, and one that answers
            // true must have read it whole. Otherwise SkipValue would skip too much, or the source
            // would stand in the middle of a value.
            if (!ReadNumber(name) && !ReadParts(name) && !ReadOther(name)) source_.SkipValue();
        });
        return Make();
    }

private:
    [[noreturn]] void ThrowWrongType() const {
        ThrowSyntaxError(type_ == kAnyGeometryType ? u"no member, such as \"x\" or \"rings\", tells what geometry it is"
                                                   : u"it is not the type of geometry that was asked for");
    }
    bool Wants(Type type) const { return type_ == kAnyGeometryType || type_ == type; }

    bool ReadNumber(std::string_view name) {
        // No number has a longer name, so "rings" or "spatialReference" need not be looked up
        // here.
        if (name.size() > 4) return false;
        for (const auto& member : kNumberMembers) {
            if (!EqualNoCase(name, member.name)) continue;
            // A member of another type is no error but skipped: an "x" means nothing when a
            // polygon is wanted.
            if (!Wants(member.type)) return false;
            fields_.*member.number = source_.ReadDouble();
            // A later member can still change this, as with "x" and then "rings" when any type
            // will do.
            if (member.tellsType) fields_.type = member.type;
            return true;
        }
        return false;
    }

    // Parts with curves count for more than the same parts without, which other programs may add for those that know no
    // curves.
    bool ReadParts(std::string_view name) {
        for (const auto& member : kPartsMembers) {
            if (!EqualNoCase(name, member.name)) continue;
            if (!Wants(member.type)) {
                // One who asks for a polyline and meets "rings" is told so, even if "paths" is
                // there as well. For a point or multipoint the parts are just skipped.
                if (type_ == Type::Polyline || type_ == Type::Polygon) ThrowWrongType();
                return false;
            }
            // After "curveRings" a plain "rings" is skipped. In the other order the curves replace
            // what was read before.
            if (fields_.hasCurves && !member.withCurves) return false;
            // Needs the namespace, since the method of the same name hides the function.
            fields_.vertices = ZEPH::ReadParts(source_, settings_, member.type == Type::Polygon, member.withCurves);
            fields_.hasCurves = member.withCurves;
            fields_.type = member.type;
            return true;
        }
        return false;
    }

    bool ReadOther(std::string_view name) {
        if (EqualNoCase(name, "spatialReference")) {
            fields_.reference = ReadReference(source_);
        } else if (EqualNoCase(name, "hasZ")) {
            fields_.hasZ = source_.ReadBoolean();
        } else if (EqualNoCase(name, "hasM")) {
            fields_.hasM = source_.ReadBoolean();
        } else if (EqualNoCase(name, "points") && Wants(Type::Multipoint)) {
            fields_.vertices = ReadPoints(source_, settings_);
            fields_.type = Type::Multipoint;
        } else if (EqualNoCase(name, "geometries") && Wants(Type::GeometryBag)) {
            // A second "geometries" replaces the first instead of adding to it.
            fields_.members.clear();
            // The members may be of any readable type, bags too. They get the caller's defaults,
            // not the "hasZ" of the bag.
            source_.ReadArray(
                [&] { fields_.members.push_back(ReadGeometry(source_, kAnyGeometryType, awareness_, settings_)); });
            fields_.type = Type::GeometryBag;
        } else if (EqualNoCase(name, "binaryPatches") && Wants(Type::MultiPatch)) {
            // Null leaves the patches empty, yet tells the type all the same.
            if (!source_.SkipNull()) fields_.patches = source_.ReadString();
            fields_.type = Type::MultiPatch;
        } else if (EqualNoCase(name, "materials") && Wants(Type::MultiPatch)) {
            if (!source_.SkipNull()) source_.Require(ReadArray(source_.Reader(), fields_.materials));
        } else {
            return false;
        }
        return true;
    }

    ComPtr<IGeometry> Make() {
        // An object without "geometries" or "binaryPatches" is an empty bag or multipatch if that
        // was asked for. Any other type has to have been told by a member, or the switch ends in
        // ThrowWrongType.
        const bool mayBeEmpty = type_ == Type::GeometryBag || type_ == Type::MultiPatch;
        const Type type = mayBeEmpty ? type_ : fields_.type;
        // The object's own word goes before the caller's: "hasZ":false with a default of true
        // leaves kVertexZ out.
        const uint32_t awareness =
            kVertexZ * fields_.hasZ.value_or(awareness_.z) | kVertexM * fields_.hasM.value_or(awareness_.m);
        switch (type) {
            case Type::Point: return MakePoint();
            case Type::Multipoint: return MakeMultipoint(awareness);
            case Type::Polyline:
            case Type::Polygon: {
                PolycurveData data{.attributes = awareness, .areas = type == Type::Polygon};
                data.zs = fields_.vertices.TakeZs(awareness);
                data.ms = fields_.vertices.TakeMs(awareness);
                data.points = std::move(fields_.vertices.positions);
                data.partStarts = std::move(fields_.vertices.partStarts);
                data.curves = std::move(fields_.vertices.curves);
                // Vertices can lack a height although the geometry is aware of them. These get
                // kNoValue, so that the array is as long as the points, which must have been moved
                // into data by now.
                if (awareness & kVertexZ) data.zs.resize(data.points.size(), kNoValue);
                if (awareness & kVertexM) data.ms.resize(data.points.size(), kNoValue);
                return ComPtr<IGeometry>(NewPolycurve(std::move(data), fields_.reference.Get())->This());
            }
            case Type::Envelope: return MakeEnvelope();
            case Type::GeometryBag: return MakeBag();
            case Type::MultiPatch:
                return NewMultiPatch(fields_.patches, fields_.materials, awareness & kVertexM, fields_.reference.Get(),
                                     settings_);
            default: ThrowWrongType();
        }
    }

    // Goes by "z" and "m" themselves and the defaults; "hasZ" and "hasM" have no say for a point.
    // A missing x or y becomes kNoValue.
    ComPtr<IGeometry> MakePoint() {
        WKSPoint position{fields_.x.value_or(kNoValue), fields_.y.value_or(kNoValue)};
        // Coordinates on the grid are mapped back before the point is made, as nothing maps them
        // afterwards.
        if (settings_.mapsBack) position = settings_.grid.Map(position);
        const VertexAttributeRecord values{
            .z = fields_.z.value_or(kNoValue),
            .m = fields_.m.value_or(kNoValue),
            .presence =
                static_cast<uint8_t>(kVertexZ * (fields_.z || awareness_.z) | kVertexM * (fields_.m || awareness_.m)),
        };
        return Query<IGeometry>(Create<Point>(position, values, fields_.reference.Get()));
    }

    ComPtr<IGeometry> MakeMultipoint(uint32_t awareness) {
        VertexArrays vertices;
        vertices.zs = fields_.vertices.TakeZs(awareness);
        vertices.ms = fields_.vertices.TakeMs(awareness);
        vertices.positions = std::move(fields_.vertices.positions);
        const auto multipoint = Create<Multipoint>();
        Check(multipoint->PutSpatialReference(fields_.reference.Get()));
        multipoint->Points().PutAwareness(awareness);
        multipoint->Points().Assign(std::move(vertices));
        return Query<IGeometry>(multipoint);
    }

    // One that lacks a side is empty, and keeps the rest.
    ComPtr<IGeometry> MakeEnvelope() {
        const auto envelope = Create<Envelope>();
        Check(envelope->PutSpatialReference(fields_.reference.Get()));
        const WKSEnvelope sides{fields_.xMin.value_or(kNoValue), fields_.yMin.value_or(kNoValue),
                                fields_.xMax.value_or(kNoValue), fields_.yMax.value_or(kNoValue)};
        // A side given as no number counts as missing too.
        const bool isWhole =
            HasValue(sides.xMin) && HasValue(sides.yMin) && HasValue(sides.xMax) && HasValue(sides.yMax);
        if (isWhole) Check(envelope->PutCoords(sides.xMin, sides.yMin, sides.xMax, sides.yMax));
        // One end alone is the whole range.
        const auto putRange = [&](std::optional<double> from, std::optional<double> to, auto put) {
            const double low = from.value_or(kNoValue), high = to.value_or(kNoValue);
            // With neither end the range stays unset, though the envelope is aware of the
            // attribute.
            if (!HasValue(low) && !HasValue(high)) return;
            // A "zmin" of 5 alone gives 5 to 5.
            Check((envelope.Get()->*put)(HasValue(low) ? low : high, HasValue(high) ? high : low));
        };
        // "zmin" or the caller's default makes it aware; a "zmax" without either is not looked at.
        if (fields_.zMin || awareness_.z) {
            Check(envelope->PutZAware(VARIANT_TRUE));
            putRange(fields_.zMin, fields_.zMax, &Envelope::PutZRange);
        }
        if (fields_.mMin || awareness_.m) {
            Check(envelope->PutMAware(VARIANT_TRUE));
            putRange(fields_.mMin, fields_.mMax, &Envelope::PutMRange);
        }
        return Query<IGeometry>(envelope);
    }

    // All that lies in a bag comes into the bag's spatial reference, if it has one.
    ComPtr<IGeometry> MakeBag() {
        auto bag = NewGeometry(CLSID_GeometryBag, fields_.reference.Get());
        const auto collection = RequiredInterface<IGeometryCollection>(bag);
        std::vector<IGeometry*> members;
        // Bare pointers for the call below; the fields keep the geometries alive meanwhile.
        for (const auto& member : fields_.members) members.push_back(member.Get());
        if (!members.empty()) Check(collection->AddGeometries(static_cast<int32_t>(members.size()), members.data()));
        return bag;
    }

    // Both the source and the settings belong to the caller and have to outlive the reader.
    JsonSource& source_;
    const Type type_;
    const DefaultAwareness awareness_;
    const JsonSettings& settings_;
    GeometryFields fields_;
};

}  // namespace

ComPtr<IGeometry> ReadGeometry(JsonSource& source, GeometryTypeCode type, DefaultAwareness awareness,
                               const JsonSettings& settings) {
    return GeometryReader(source, type, awareness, settings).Read();
}

}  // namespace ZEPH
