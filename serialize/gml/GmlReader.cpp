// Elements are found by their names alone, whichever of the two namespaces of GML they are in.

#include "geometry/points/Envelope.h"
#include "geometry/points/Multipoint.h"
#include "geometry/points/Point.h"
#include "geometry/polycurves/PolyBase.h"
#include "math/base/Rings.h"
#include "platform/base/Text.h"
#include "platform/com/Holders.h"
#include "serialize/gml/GmlText.h"

namespace ZEPH {

namespace {

class GmlReader {
public:
    GmlReader(IXMLReader& reader, const GmlSettings& settings) : reader_(reader), settings_(settings) {}

    ComPtr<IGeometry> Read(GeometryTypeCode type, SrsNameForm& form) {
        if (type == GeometryTypeCode::Point) RequireElement({"Point"});
        outermost_ = settings_.ReadReference(reader_, form);
        reference_ = outermost_.reference.Get();
        srsName_ = GmlAttributes(reader_).Get(u"srsName");
        heights_ = settings_.Heights();
        RequireSameCoordinates();
        const auto geometry = ReadGeometry(type);
        Check(geometry->SnapToSpatialReference());
        return geometry;
    }

private:
    ComPtr<IGeometry> ReadGeometry(GeometryTypeCode type) {
        switch (type) {
            case GeometryTypeCode::Point: return ReadPoint();
            case GeometryTypeCode::Multipoint: return ReadMultipoint();
            case GeometryTypeCode::Envelope: return ReadEnvelope();
            case GeometryTypeCode::Polyline: return ReadPolyline();
            default: return ReadPolygon();
        }
    }

    // Elements

    bool IsElement(std::string_view name) {
        TextHolder localName, xmlNamespace;
        Check(reader_.GetLocalName(localName.Receive()));
        Check(reader_.GetNamespace(xmlNamespace.Receive()));
        const bool isGml = xmlNamespace.View() == kGmlNamespace || xmlNamespace.View() == kGml32Namespace;
        return isGml && ToUtf8(localName.View()) == name;
    }
    // The one of the names that the element bears.
    std::string_view RequireElement(std::initializer_list<std::string_view> names) {
        for (const std::string_view name : names) {
            if (!IsElement(name)) continue;
            if (reference_) RequireSameCoordinates();
            return name;
        }
        TextHolder name;
        Check(reader_.GetLocalName(name.Receive()));
        settings_.Fail(GmlFailure::WrongElement, u" Its name is " + std::u16string(name.View()) + u".");
    }
    void Require(HRESULT moved) {
        if (moved != S_OK) settings_.Fail(GmlFailure::WrongElement);
    }

    bool IsLast() {
        VARIANT_BOOL isLast = VARIANT_TRUE;
        Check(reader_.IsLast(&isLast));
        return isLast != VARIANT_FALSE;
    }
    // Stands on the first child while `read` runs, which must come to the last one: what is passed over would be lost.
    template <class Read>
    void Within(Read&& read) {
        Require(reader_.Enter());
        try {
            read();
            if (!IsLast()) {
                Require(reader_.MoveNext());
                RequireElement({});
            }
        } catch (...) {
            reader_.Leave();  // the caller may go on with the next element
            throw;
        }
        Require(reader_.Leave());
    }
    // The same with each child in turn.
    template <class Read>
    void ForEachChild(Read&& read) {
        Within([&] {
            for (read(); !IsLast(); read()) Require(reader_.MoveNext());
        });
    }
    // Collections may be empty.
    template <class Read>
    void ForEachMember(Read&& read) {
        if (reader_.HasChildren() == S_OK) ForEachChild(read);
    }

    // Coordinates

    std::string TextHere() {
        TextHolder text;
        Check(reader_.GetText(text.Receive()));
        return ToUtf8(text.View());
    }

    // Pairs of numbers, with the sign between the two of each and blanks between the pairs. Those with a comma are from
    // GML 2, where x comes first, whatever the reference says.
    std::vector<WKSPoint> ParsePairs(std::string_view text, char between) {
        std::vector<WKSPoint> positions;
        const auto fail = [&] {
            settings_.Fail(GmlFailure::WrongCoordinates,
                           between == ' ' ? u" They stand in pairs, as in \"1 2 3 4\", on one line."
                                          : u" They stand in pairs, as in \"1,2 3,4\", on one line.");
        };
        const bool isSwapped = outermost_.isNorthingFirst && between == ' ';
        const char *at = text.data(), *const end = at + text.size();
        const auto skipBlanks = [&] {
            while (at != end && *at == ' ') ++at;
        };
        const auto takeNumber = [&] {
            double value = kNoValue;
            if (std::string_view(at, end).starts_with("NaN")) {
                at += 3;
                return value;
            }
            const char* const stop = at != end && *at != '+' ? ReadNumber(at, end, value) : nullptr;
            if (!stop) fail();
            at = stop;
            return value;
        };
        for (skipBlanks(); at != end; skipBlanks()) {
            WKSPoint position{takeNumber(), 0};
            if (at == end || *at != between) fail();
            ++at;
            if (between == ' ') skipBlanks();
            position.y = takeNumber();
            if (isSwapped) std::swap(position.x, position.y);
            positions.push_back(position);
            if (at != end && *at != ' ') fail();
        }
        return positions;
    }
    WKSPoint OnlyPair(std::string_view text, char between) {
        const std::vector<WKSPoint> positions = ParsePairs(text, between);
        if (positions.size() != 1) settings_.Fail(GmlFailure::WrongCoordinates);
        return positions[0];
    }

    // Triples of numbers would pass for pairs, and coordinates of one reference for those of another.
    void RequireSameCoordinates() {
        const GmlAttributes attributes(reader_);
        if (attributes.AreNone()) return;
        for (const char16_t* const name : {u"srsDimension", u"dimension"}) {
            const std::string dimension = attributes.Get(name);
            if (!dimension.empty() && dimension != "2") settings_.Fail(GmlFailure::WrongCoordinates);
        }
        const std::string srsName = attributes.Get(u"srsName");
        if (srsName.empty() || srsName == srsName_) return;
        SrsNameForm form = SrsNameForm::None;
        if (settings_.ReadReference(reader_, form) != outermost_) {
            settings_.Fail(GmlFailure::WrongReference, u" An element within names another one.");
        }
        srsName_ = srsName;
    }

    // "posList" or "coordinates"
    std::vector<WKSPoint> ReadList() {
        const bool isNew = RequireElement({"posList", "coordinates"}) == "posList";
        return ParsePairs(TextHere(), isNew ? ' ' : ',');
    }

    // "pos", "coordinates", or "coord" with its elements "X" and "Y"
    WKSPoint ReadPosition() {
        const std::string_view name = RequireElement({"pos", "coordinates", "coord"});
        return name == "coord" ? ReadCoord() : OnlyPair(TextHere(), name == "pos" ? ' ' : ',');
    }
    WKSPoint ReadCoord() {
        WKSPoint position{0, 0};
        Within([&] {
            RequireElement({"X"});
            Require(reader_.GetNumber(&position.x));
            Require(reader_.MoveNext());
            RequireElement({"Y"});
            Require(reader_.GetNumber(&position.y));
        });
        return position;
    }

    // Geometries

    ComPtr<IGeometry> ReadPoint() {
        WKSPoint position;
        Within([&] { position = ReadPosition(); });
        const VertexAttributeRecord values{.z = heights_.areSet ? heights_.z : kNoValue,
                                           .presence = static_cast<uint8_t>(kVertexZ * heights_.areSet)};
        return Query<IGeometry>(Create<Point>(position, values, reference_));
    }

    ComPtr<IGeometry> ReadMultipoint() {
        RequireElement({"MultiPoint"});
        VertexArrays vertices;
        ForEachMember([&] {
            RequireElement({"pointMember"});
            Within([&] {
                RequireElement({"Point"});
                Within([&] { vertices.positions.push_back(ReadPosition()); });
            });
        });
        if (heights_.areSet) vertices.zs.assign(vertices.positions.size(), heights_.z);
        const auto multipoint = Create<Multipoint>();
        Check(multipoint->PutSpatialReference(reference_));
        multipoint->Points().PutAwareness(kVertexZ * heights_.areSet);
        multipoint->Points().Assign(std::move(vertices));
        return Query<IGeometry>(multipoint);
    }

    // Two corners: in elements of their own, or in one list. Envelopes have no heights here.
    ComPtr<IGeometry> ReadEnvelope() {
        const bool isBox = RequireElement({"Envelope", "Box"}) == "Box";
        std::vector<WKSPoint> corners;
        Within([&] {
            if (isBox && IsElement("coordinates")) {
                corners = ParsePairs(TextHere(), ',');
                return;
            }
            for (const std::string_view name : {"lowerCorner", "upperCorner"}) {
                if (!corners.empty()) Require(reader_.MoveNext());
                if (isBox) {
                    RequireElement({"coord"});
                    corners.push_back(ReadCoord());
                } else {
                    RequireElement({name, "pos"});
                    corners.push_back(OnlyPair(TextHere(), ' '));
                }
            }
        });
        if (corners.size() != 2) settings_.Fail(GmlFailure::WrongCoordinates);
        const auto envelope = Create<Envelope>();
        Check(envelope->PutSpatialReference(reference_));
        Check(envelope->PutCoords(corners[0].x, corners[0].y, corners[1].x, corners[1].y));
        return Query<IGeometry>(envelope);
    }

    void AddPart(PolycurveData& data, std::span<const WKSPoint> positions) {
        data.StartPart();
        for (const WKSPoint& position : positions) data.Add(position, {.z = heights_.z});
    }

    ComPtr<IGeometry> ReadPolyline() {
        PolycurveData data{.attributes = kVertexZ * heights_.areSet};
        const auto readLine = [&] { Within([&] { AddPart(data, ReadList()); }); };
        if (RequireElement({"MultiCurve", "MultiLineString", "LineString"}) == "LineString") {
            readLine();
        } else {
            ForEachMember([&] {
                RequireElement({"curveMember", "lineStringMember"});
                Within([&] {
                    RequireElement({"LineString"});
                    readLine();
                });
            });
        }
        return Simplified(std::move(data));
    }

    ComPtr<IGeometry> ReadPolygon() {
        PolycurveData data{.attributes = kVertexZ * heights_.areSet, .areas = true};
        const auto readRings = [&] { ForEachChild([&] { ReadRing(data); }); };
        if (RequireElement({"MultiSurface", "MultiPolygon", "Polygon"}) == "Polygon") {
            readRings();
        } else {
            // One form of member does for the options' format, the other for older documents.
            const bool isOld = settings_.Format() == GmlFormat::Gml2;
            ForEachMember([&] {
                if (IsElement(isOld ? "surfaceMember" : "polygonMember")) settings_.Fail(GmlFailure::WrongElement);
                Within([&] {
                    RequireElement({"Polygon"});
                    readRings();
                });
            });
        }
        return Simplified(std::move(data));
    }

    void ReadRing(PolycurveData& data) {
        const std::string_view boundary =
            RequireElement({"exterior", "interior", "outerBoundaryIs", "innerBoundaryIs"});
        const bool isNew = boundary == "exterior" || boundary == "interior";
        const bool isHole = boundary == "interior" || boundary == "innerBoundaryIs";
        Within([&] {
            RequireElement({"LinearRing"});
            Within([&] {
                RequireElement({isNew ? "posList" : "coordinates"});
                std::vector<WKSPoint> ring = ReadList();
                if (ring.empty() || ring.front() != ring.back()) settings_.Fail(GmlFailure::WrongGeometry);
                // Rings run the other way round there. Turned here, they keep their first vertex.
                if ((RingArea(ring) > 0) == isHole) std::ranges::reverse(ring);
                AddPart(data, ring);
            });
        });
    }

    // Areas and lines may hold all kinds of things.
    ComPtr<IGeometry> Simplified(PolycurveData data) {
        const auto polycurve = NewPolycurve(std::move(data), reference_);
        TidyForGml(*polycurve);
        return ComPtr<IGeometry>(polycurve->This());
    }

    IXMLReader& reader_;
    const GmlSettings& settings_;
    GmlReference outermost_;
    ISpatialReference* reference_ = nullptr;  // its own
    std::string srsName_;                     // the last one that means the same
    GmlHeights heights_;
};

}  // namespace

ComPtr<IGeometry> ReadGml(IXMLReader& reader, GeometryTypeCode type, const GmlSettings& settings, SrsNameForm& form) {
    return GmlReader(reader, settings).Read(type, form);
}

}  // namespace ZEPH
