// Common work on real layers, through the interfaces, beside what other libraries take for the same: a table of ratios of
// processor time. tools/compare-speed gets the layers and runs it.
//
//     bench-beside-peers FOLDER

#include <geos_c.h>

#include <GeographicLib/Geodesic.hpp>
#include <GeographicLib/PolygonArea.hpp>
#include <GeographicLib/TransverseMercator.hpp>
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <functional>
#include <iterator>
#include <utility>
#include <vector>

#include "zeph/Zeph.h"

using namespace ZEPH;

// A feature by both libraries.
struct Feature {
    // The bytes as they stood in the file, before either library mended anything. Copies made by
    // Shifted leave this empty, so only features from Read can go to CompareFormats.
    std::vector<uint8_t> wkb;
    // Shared by reference: a const Feature still lets the object behind it change, as
    // CompareMeasures and CompareGeodesy do.
    ComPtr<IGeometry> ours;
    // A bare pointer that the struct does not free. Whatever destroys its argument, such as
    // AreaOfPeer, must be given a geometry of its own and not this one.
    GEOSGeometry* peer;
};
using Features = std::vector<Feature>;

// Every reentrant GEOS call takes this context. No message handlers are set on it, so a failed
// call shows only in what it returns.
static const GEOSContextHandle_t geos = GEOS_init_r();

// Decodes each member of the collection twice, once by each library, and mends both results, so
// that the later comparisons start from valid shapes on either side.
static Features Read(const std::string& folder, const char* layer) {
    std::ifstream file(folder + "/" + layer + ".wkb", std::ios::binary);
    if (!file) throw std::runtime_error(folder + " has no layer " + layer + ".wkb");
    const std::vector<uint8_t> bytes(std::istreambuf_iterator<char>(file), {});
    GEOSWKBReader* const reader = GEOSWKBReader_create_r(geos);
    // The usual way leaves areas together with lines, for which it has no fast relations.
    GEOSMakeValidParams* const asAreas = GEOSMakeValidParams_create_r(geos);
    GEOSMakeValidParams_setMethod_r(geos, asAreas, GEOS_MAKE_VALID_STRUCTURE);
    // Parts that collapse to a line or a point are dropped, which keeps the mended result an area.
    GEOSMakeValidParams_setKeepCollapsed_r(geos, asAreas, 0);
    Features features;
    for (size_t at = 9; at < bytes.size();) {  // behind the head of the collection
        // The first byte of a member is its byte order, and the next is the low byte of the type
        // if the order is little-endian. 2 is a line string and 5 a multi-line string; a polygon
        // has 3 and a multipolygon 6, so those take the other branch.
        const bool isLine = bytes[at + 1] == 2 || bytes[at + 1] == 5;
        const auto ours = New<IWkb>(isLine ? CLSID_Polyline : CLSID_Polygon);
        uint32_t size = 0;
        Try(ours->ReadWkb(&size, bytes.data() + at));
        // Our reader has to go first: the collection stores no lengths, and the size it found is
        // what bounds the input of this one.
        GEOSGeometry* peer = GEOSWKBReader_read_r(geos, reader, bytes.data() + at, size);
        if (GEOSisValid_r(geos, peer) != 1) {  // it refuses to work on what is not
            GEOSGeometry* const valid = GEOSMakeValidWithParams_r(geos, peer, asAreas);
            // The exchange stores the mended geometry in peer and hands the old one to destroy, so
            // exactly one of the two stays alive.
            GEOSGeom_destroy_r(geos, std::exchange(peer, valid));
        }
        const auto simple = Query<ITopologicalOperator2>(ours);
        Try(simple->PutIsKnownSimple(VARIANT_FALSE));  // nor do we; some countries cross themselves
        Try(simple->Simplify());
        const auto start = bytes.begin() + static_cast<ptrdiff_t>(at);
        features.push_back({{start, start + size}, Query<IGeometry>(ours), peer});
        at += size;
    }
    GEOSMakeValidParams_destroy_r(geos, asAreas);
    GEOSWKBReader_destroy_r(geos, reader);
    return features;
}

// Adds the features in their own order and leaves out none, so that the bag has as many members as
// the vector.
static ComPtr<IGeometryCollection> BagOf(const Features& features) {
    const auto bag = New<IGeometryCollection>(CLSID_GeometryBag);
    for (const Feature& feature : features) Try(bag->AddGeometry(feature.ours.Get(), nullptr, nullptr));
    return bag;
}

// Moves copies by both libraries and leaves the given features where they are. Ours is cloned
// first because Move works in place, while GEOS returns a new geometry by itself.
static Features Shifted(const Features& features, double dx, double dy) {
    Features shifted;
    for (const Feature& feature : features) {
        ComPtr<IClone> copy;
        Try(Query<IClone>(feature.ours)->Clone(copy.Receive()));
        Try(Query<ITransform2D>(copy)->Move(dx, dy));
        std::pair<double, double> by{dx, dy};
        shifted.push_back({{},
                           Query<IGeometry>(copy),
                           GEOSGeom_transformXY_r(
                               geos, feature.peer,
                               [](double* x, double* y, void* step) {
                                   *x += static_cast<std::pair<double, double>*>(step)->first;
                                   *y += static_cast<std::pair<double, double>*>(step)->second;
                                   // 1 reports success to GEOS; 0 would make it give up the whole
                                   // transformation.
                                   return 1;
                               },
                               &by)});
    }
    return shifted;
}

// The pairs whose bounding boxes meet.
static std::vector<std::pair<size_t, size_t>> NearPairs(const Features& a, const Features& b) {
    // Each box is fetched once per feature, so the double loop below compares plain numbers and
    // makes no calls through interfaces.
    const auto boxes = [](const Features& features) {
        std::vector<WKSEnvelope> all;
        for (const Feature& feature : features) {
            ComPtr<IEnvelope> extent;
            Try(feature.ours->GetEnvelope(extent.Receive()));
            WKSEnvelope box;
            Try(extent->QueryCoords(&box.xMin, &box.yMin, &box.xMax, &box.yMax));
            all.push_back(box);
        }
        return all;
    };
    const std::vector<WKSEnvelope> first = boxes(a), second = boxes(b);
    std::vector<std::pair<size_t, size_t>> pairs;
    for (size_t i = 0; i < a.size(); ++i) {
        for (size_t j = 0; j < b.size(); ++j) {
            const WKSEnvelope &p = first[i], &q = second[j];
            // The comparisons include equality, so boxes that share only an edge count as near: 0
            // to 1 and 1 to 2 pass, as 0 <= 2 and 1 <= 1. Without that, neighbours that merely
            // touch could be lost before CompareRelations asks about them. Given one list twice,
            // this yields each pair in both orders and each feature with itself.
            if (p.xMin <= q.xMax && q.xMin <= p.xMax && p.yMin <= q.yMax && q.yMin <= p.yMax) pairs.emplace_back(i, j);
        }
    }
    return pairs;
}

// Counts the processor time of all threads of the process, so work spread over threads is not made
// to look cheaper, and time spent waiting is left out.
static double SecondsOf(const std::function<double()>& work, double& result) {
    timespec before, after;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &before);
    result = work();
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &after);
    // The difference of nanoseconds may be negative and still be right: from 1.9 s to 2.1 s gives
    // 1 - 0.8 = 0.2.
    return static_cast<double>(after.tv_sec - before.tv_sec) +
           1e-9 * static_cast<double>(after.tv_nsec - before.tv_nsec);
}

// Each side answers a sum over its results, so that both are known to have done the same. What crosses itself they mend
// a little differently.
static void Compare(const char* what, const char* peerName, const std::function<double()>& ours,
                    const std::function<double()>& peer) {
    // The fastest round of each side counts, since disturbance from outside mostly adds time.
    // Starting from infinity lets the first round replace both.
    double best = INFINITY, peerBest = INFINITY, result = 0, peerResult = 0;
    for (double spent = 0;
         spent < 1.5 || !std::isfinite(best);) {  // in turns: other work on the machine hits both alike
        // The declarators run from left to right, so ours goes first in each round. The 1.5
        // seconds are the sum of both sides and a round is never cut short: rounds of 0.6 s in all
        // make three, ending at 1.8.
        const double own = SecondsOf(ours, result), other = SecondsOf(peer, peerResult);
        best = std::min(best, own);
        peerBest = std::min(peerBest, other);
        spent += own + other;
    }
    // One percent of the peer's result is allowed: 100.9 against 100 passes. If the peer answers
    // 0, ours must be exactly 0, and a result that is not a number never agrees.
    const bool agree = std::abs(result - peerResult) <= 1e-2 * std::abs(peerResult);
    // The last figure is the peer's time over ours, so 3.0 means that the peer needs three times
    // as long and 0.5 that it needs half.
    std::printf("| %-46s | %-13s | %8.1f ms | %5.1f |%s\n", what, peerName, 1e3 * best, peerBest / best,
                agree ? "" : " the results differ");
    // Shows each row as soon as it is known, even when the output goes to a pipe.
    std::fflush(stdout);
}

// Only borrows the geometry, unlike its counterpart for GEOS below.
static double AreaOf(IGeometry& geometry) {
    double area = 0;
    Try(Query<IArea>(&geometry)->GetArea(&area));
    return area;
}
// Takes over the geometry and destroys it after measuring, so that results can be passed straight
// in. The freeing thereby falls into the timed work, as the release of our own results does.
static double AreaOfPeer(GEOSGeometry* geometry) {
    double area = 0;
    GEOSArea_r(geos, geometry, &area);
    GEOSGeom_destroy_r(geos, geometry);
    return area;
}

// Reading starts from the bytes of the file and answers the number of geometries; writing starts
// from the mended shapes and answers the number of bytes. Our side reads everything as a polygon,
// so a layer of lines does not belong here.
static void CompareFormats(const char* read, const char* written, const Features& features) {
    Compare(
        read, "GEOS",
        [&] {
            std::vector<ComPtr<IWkb>> all;
            for (const Feature& feature : features) {
                uint32_t size = 0;
                all.push_back(New<IWkb>(CLSID_Polygon));
                Try(all.back()->ReadWkb(&size, feature.wkb.data()));
            }
            return static_cast<double>(all.size());
        },
        [&] {
            GEOSWKBReader* const reader = GEOSWKBReader_create_r(geos);
            std::vector<GEOSGeometry*> all;
            for (const Feature& feature : features) {
                all.push_back(GEOSWKBReader_read_r(geos, reader, feature.wkb.data(), feature.wkb.size()));
            }
            // All geometries are kept until the reading is done and then freed within the timed
            // work. On our side the vector does the same when the lambda returns.
            for (GEOSGeometry* geometry : all) GEOSGeom_destroy_r(geos, geometry);
            GEOSWKBReader_destroy_r(geos, reader);
            return static_cast<double>(all.size());
        });
    Compare(
        written, "GEOS",
        [&] {
            std::vector<uint8_t> bytes;
            double total = 0;
            for (const Feature& feature : features) {
                const auto wkb = Query<IWkb>(feature.ours);
                uint32_t size = 0;
                Try(wkb->QueryWkbSize(&size));
                // One buffer serves all features and only ever grows: sizes of 100, 40 and 250
                // leave it at 100, 100 and 250 bytes.
                bytes.resize(std::max<size_t>(bytes.size(), size));
                Try(wkb->WriteWkb(&size, bytes.data()));
                total += size;
            }
            return total;
        },
        [&] {
            double total = 0;
            for (const Feature& feature : features) {
                size_t size = 0;
                // GEOS allocates a new buffer for each call, which has to go back through
                // GEOSFree_r. The size is already set when the buffer is freed.
                GEOSFree_r(geos, GEOSGeomToWKB_buf_r(geos, feature.peer, &size));
                total += static_cast<double>(size);
            }
            return total;
        });
}

// Only the areas enter the sums that are compared. The centroids are worked out for their time
// alone.
static void CompareMeasures(const Features& counties) {
    Compare(
        "Area and centroid of all counties", "GEOS",
        [&] {
            double total = 0;
            const auto centroid = New<IPoint>(CLSID_Point);
            for (const Feature& feature : counties) {
                // The step is large enough to survive rounding, as doubles near 100 lie about
                // 1.4e-14 apart. The moves add up over the rounds in the shared objects, but a
                // thousand of them come to 1e-9, far below what the later comparisons could
                // notice.
                Try(Query<ITransform2D>(feature.ours)->Move(1e-12, 0));  // what is known of a polygon is kept
                total += AreaOf(*feature.ours);
                Try(Query<IArea>(feature.ours)->QueryCentroid(centroid.Get()));
            }
            return total;
        },
        [&] {
            double total = 0;
            for (const Feature& feature : counties) {
                double area = 0;
                GEOSArea_r(geos, feature.peer, &area);
                total += area;
                // The centroid is a new geometry and has to be freed.
                GEOSGeom_destroy_r(geos, GEOSGetCentroid_r(geos, feature.peer));
            }
            return total;
        });
}

static void CompareOverlays(const Features& countries, const Features& counties, const Features& lines) {
    Compare(
        "Union of all countries (1:10 million)", "GEOS",
        [&] {
            // Filling the bag is part of the timed work because the other side has to build a
            // collection as well.
            const auto bag = BagOf(countries);
            const auto all = New<ITopologicalOperator>(CLSID_Polygon);
            Try(all->ConstructUnion(Query<IEnumGeometry>(bag).Get()));
            return AreaOf(*Query<IGeometry>(all));
        },
        [&] {
            std::vector<GEOSGeometry*> parts;
            // The collection takes ownership of its parts, so it gets clones. Destroying it frees
            // those and leaves the features intact.
            for (const Feature& feature : countries) parts.push_back(GEOSGeom_clone_r(geos, feature.peer));
            GEOSGeometry* const all = GEOSGeom_createCollection_r(geos, GEOS_GEOMETRYCOLLECTION, parts.data(),
                                                                  static_cast<unsigned>(parts.size()));
            GEOSGeometry* const united = GEOSUnaryUnion_r(geos, all);
            GEOSGeom_destroy_r(geos, all);
            return AreaOfPeer(united);
        });
    // The copies and the pairs are made once, before any timing, and both sides go through the
    // same pairs.
    const Features copies = Shifted(counties, 0.05, 0.03);
    const auto pairs = NearPairs(counties, copies);
    Compare(
        "Counties intersected with a shifted copy", "GEOS",
        [&] {
            double total = 0;
            for (const auto& [i, j] : pairs) {
                ComPtr<IGeometry> shared;
                // Only areas are asked for. GEOS may also return shared lines or points, but these
                // add nothing to its sum.
                Try(Query<ITopologicalOperator>(counties[i].ours)
                        ->Intersect(copies[j].ours.Get(), GeometryDimension::Areas, shared.Receive()));
                total += AreaOf(*shared);
            }
            return total;
        },
        [&] {
            double total = 0;
            for (const auto& [i, j] : pairs) {
                total += AreaOfPeer(GEOSIntersection_r(geos, counties[i].peer, copies[j].peer));
            }
            return total;
        });
    // The distance is in the units of the layer's coordinates: 0.05 for the counties, 10 or 100
    // for the roads.
    const auto buffers = [](const char* what, const Features& features, double distance,
                            BufferSide side = BufferSide::Full) {
        const bool isOneSided = side != BufferSide::Full;
        Compare(
            what, "GEOS",
            [&, distance] {
                const auto construction = New<IBufferConstruction>(CLSID_BufferConstruction);
                // Sixteen lines to a quarter of a circle, as there.
                const auto properties = Query<IBufferConstructionProperties>(construction);
                // A chord that spans an angle t lies r * (1 - cos(t / 2)) from its arc. Sixteen
                // chords to a quarter give t = pi / 32, hence the 64; a distance of 10 allows a
                // height of about 0.012.
                Try(properties->PutChordHeight(distance * (1 - std::cos(std::acos(-1) / 64))));
                Try(properties->PutSideOption(side));
                // A one-sided buffer by GEOS has flat ends whatever is asked, so ours must be flat
                // there for the areas to match.
                Try(properties->PutEndOption(isOneSided ? BufferEnd::Flat : BufferEnd::Round));
                const auto inputs = BagOf(features);
                const auto outputs = New<IGeometryCollection>(CLSID_GeometryBag);
                Try(construction->ConstructBuffers(Query<IEnumGeometry>(inputs).Get(), distance, outputs.Get()));
                double total = 0;
                // Counts over the inputs, so the construction has to deliver one buffer for each
                // feature and must not merge them.
                for (size_t i = 0; i < features.size(); ++i) {
                    ComPtr<IGeometry> buffer;
                    Try(outputs->GetGeometry(static_cast<int32_t>(i), buffer.Receive()));
                    total += AreaOf(*buffer);
                }
                return total;
            },
            [&, distance] {
                GEOSBufferParams* const parameters = GEOSBufferParams_create_r(geos);
                GEOSBufferParams_setQuadrantSegments_r(geos, parameters, 16);
                // With a positive distance GEOS builds the left side, which matches
                // BufferSide::Left, the one single side asked for below.
                GEOSBufferParams_setSingleSided_r(geos, parameters, isOneSided);
                double total = 0;
                for (const Feature& feature : features) {
                    total += AreaOfPeer(GEOSBufferWithParams_r(geos, feature.peer, parameters, distance));
                }
                GEOSBufferParams_destroy_r(geos, parameters);
                return total;
            });
    };
    buffers("Buffers of all counties, 5 km", counties, 0.05);
    buffers("Buffers of 2,000 long roads, 10 m", lines, 10);
    buffers("Buffers of 2,000 long roads, 100 m", lines, 100);
    buffers("Left sides of 2,000 long roads, 10 m", lines, 10, BufferSide::Left);
}

// Points all over the largest feature, and those in it.
static void ComparePoints(const Features& features) {
    // The largest is the one with the most vertices, not the one with the most area, as vertices
    // are what makes the question costly. The list must not be empty, since the result is
    // dereferenced.
    const auto size = [](const Feature& feature) { return GEOSGetNumCoordinates_r(geos, feature.peer); };
    const auto largest = std::ranges::max_element(features, {}, size);
    WKSEnvelope box;
    Try(Query<IGeometry3>(largest->ours)->QueryWKSEnvelope(&box));
    std::vector<ComPtr<IGeometry>> points;
    std::vector<GEOSGeometry*> peers;
    for (int i = 0; i < 100'000; ++i) {
        // Walks through 317 columns over and over, while the multiplication scatters the rows.
        // Point 1 lies at 1/317 of the width and 7919/100003 (0.08) of the height; point 318 is
        // back in that column at 18167/100003 (0.18). No two points share a height, and each run
        // gets the same ones.
        const double x = box.xMin + (box.xMax - box.xMin) * (i % 317) / 317;
        const double y = box.yMin + (box.yMax - box.yMin) * (i * 7919LL % 100'003) / 100'003;
        const auto point = New<IPoint>(CLSID_Point);
        Try(point->PutCoords(x, y));
        points.push_back(Query<IGeometry>(point));
        peers.push_back(GEOSGeom_createPointFromXY_r(geos, x, y));
    }
    // Preparing happens once, outside the timed work. The prepared geometry refers to the
    // original, which has to outlive it.
    const GEOSPreparedGeometry* const prepared = GEOSPrepare_r(geos, largest->peer);
    Compare(
        "100,000 points, one by one, in a country", "GEOS",
        [&] {
            double count = 0;
            const auto relations = Query<IRelationalOperator>(largest->ours);
            for (const auto& point : points) {
                VARIANT_BOOL contains = VARIANT_FALSE;
                Try(relations->Contains(point.Get(), &contains));
                // VARIANT_TRUE is -1, so adding the value itself would count downwards.
                count += contains != VARIANT_FALSE;
            }
            return count;
        },
        [&] {
            double count = 0;
            // The answer is 2 if the call failed, so only 1 may count as a hit.
            for (const GEOSGeometry* point : peers) count += GEOSPreparedContains_r(geos, prepared, point) == 1;
            return count;
        });
}

static void CompareRelations(const Features& countries, const Features& counties) {
    ComparePoints(countries);
    const auto some = BagOf(counties), others = BagOf(countries);
    // These pairs serve the GEOS side only. Ours gets the two whole bags and has to find the
    // candidates itself within its timed work.
    const auto nearby = NearPairs(counties, countries);
    std::vector<const GEOSPreparedGeometry*> prepared;
    // Same order as the countries, so the second index of a pair picks the matching one.
    for (const Feature& country : countries) prepared.push_back(GEOSPrepare_r(geos, country.peer));
    Compare(
        "Which counties lie in which countries", "GEOS",
        [&] {
            ComPtr<IRelationResult> related;
            Try(Query<IRelationalOperatorNxM>(some)->WithinNxM(Query<IGeometryBag>(others).Get(), related.Receive()));
            int32_t count = 0;
            Try(related->GetCount(&count));
            return static_cast<double>(count);
        },
        [&] {
            double count = 0;
            for (const auto& [i, j] : nearby) {
                // Asks whether the country contains the county, which is the same as the county
                // lying within it. Turned this way, the prepared side is the country, and one
                // preparation serves many counties.
                count += GEOSPreparedContains_r(geos, prepared[j], counties[i].peer) == 1;
            }
            return count;
        });
    // Each touching pair is counted twice, once in either order, and a county with itself not at
    // all, because its interior meets itself. Both sides count alike.
    const auto pairs = NearPairs(counties, counties);
    Compare(
        "Which counties touch", "GEOS",
        [&] {
            double count = 0;
            for (const auto& [i, j] : pairs) {
                VARIANT_BOOL touches = VARIANT_FALSE;
                Try(Query<IRelationalOperator>(counties[i].ours)->Touches(counties[j].ours.Get(), &touches));
                count += touches != VARIANT_FALSE;
            }
            return count;
        },
        [&] {
            double count = 0;
            for (const auto& [i, j] : pairs) count += GEOSTouches_r(geos, counties[i].peer, counties[j].peer) == 1;
            return count;
        });
    Compare(
        "Distances from 20 counties to all others", "GEOS",
        [&] {
            double total = 0;
            // Takes the first 20, so the layer must have at least that many. Each also meets
            // itself, which adds 0.
            for (size_t i = 0; i < 20; ++i) {
                for (const Feature& other : counties) {
                    double distance = 0;
                    Try(Query<IProximityOperator>(counties[i].ours)->ReturnDistance(other.ours.Get(), &distance));
                    total += distance;
                }
            }
            return total;
        },
        [&] {
            double total = 0;
            for (size_t i = 0; i < 20; ++i) {
                for (const Feature& other : counties) {
                    double distance = 0;
                    GEOSDistance_r(geos, counties[i].peer, other.peer, &distance);
                    total += distance;
                }
            }
            return total;
        });
}

static void CompareGeodesy(const Features& counties) {
    ComPtr<IProjectedCoordinateSystem> map;
    ComPtr<ISpatialReference> globe;
    const auto environment = New<ISpatialReferenceFactory2>(CLSID_SpatialReferenceEnvironment);
    // 32633 is UTM zone 33 north on WGS 84. Its central meridian of 15 degrees is what the peer
    // gets as its first argument.
    Try(environment->CreateProjectedCoordinateSystem(32633, map.Receive()));
    Try(environment->CreateSpatialReference(4326, globe.Receive()));
    std::vector<WKSPoint> points(1'000'000);
    for (size_t i = 0; i < points.size(); ++i) {
        // Longitudes run from 12 to just below 18, the width of the zone, and start again every
        // 1000 points, while latitudes climb slowly from 0 towards 80. Point 1500 is at 15 and
        // 0.12.
        points[i] = {12 + 6 * static_cast<double>(i % 1000) / 1000, 80 * static_cast<double>(i) / 1e6};
    }
    Compare(
        "A million points into a UTM zone", "GeographicLib",
        [&] {
            // Forward overwrites what it gets, so each round needs a fresh copy; its cost counts
            // as ours.
            std::vector<WKSPoint> images = points;
            Try(map->Forward(static_cast<int32_t>(images.size()), images.data()));
            double total = 0;
            for (const WKSPoint& p : images) total += p.y;
            return total;
        },
        [&] {
            double total = 0;
            for (const WKSPoint& p : points) {
                double x, y;
                // Takes the latitude before the longitude. Its x lacks the 500 km that UTM adds to
                // eastings, so both sides sum y alone.
                GeographicLib::TransverseMercator::UTM().Forward(15, p.y, p.x, x, y);
                total += y;
            }
            return total;
        });

    // This stays with the shared county objects, so work meant for plain coordinates has to come
    // before this function, as it does in main.
    for (const Feature& feature : counties) Try(feature.ours->PutSpatialReference(globe.Get()));
    Compare(
        "Area of all counties on the spheroid", "GeographicLib",
        [&] {
            double total = 0;
            for (const Feature& feature : counties) {
                double area = 0;
                Try(Query<IAreaGeodetic>(feature.ours)->GetGeodeticArea(GeodeticType::Geodesic, nullptr, &area));
                total += area;
            }
            return total;
        },
        [&] {
            double total = 0;
            for (const Feature& feature : counties) {
                // GEOS counts a single polygon as one geometry and returns it for index 0, so this
                // covers polygons and multipolygons alike.
                for (int i = 0; i < GEOSGetNumGeometries_r(geos, feature.peer); ++i) {
                    const GEOSGeometry* const polygon = GEOSGetGeometryN_r(geos, feature.peer, i);
                    const int holes = GEOSGetNumInteriorRings_r(geos, polygon);
                    // -1 stands for the outer ring and 0 upwards for the holes. Rings and vertices
                    // are borrowed from the feature and must not be freed.
                    for (int ring = -1; ring < holes; ++ring) {
                        const GEOSGeometry* const line = ring < 0 ? GEOSGetExteriorRing_r(geos, polygon)
                                                                  : GEOSGetInteriorRingN_r(geos, polygon, ring);
                        const GEOSCoordSequence* const vertices = GEOSGeom_getCoordSeq_r(geos, line);
                        unsigned count = 0;
                        GEOSCoordSeq_getSize_r(geos, vertices, &count);
                        GeographicLib::PolygonArea sum(GeographicLib::Geodesic::WGS84());
                        // The last vertex repeats the first, while PolygonArea closes the ring
                        // itself, so it is left out. Writing k + 1 < count avoids the wrap that
                        // count - 1 would have for an empty ring.
                        for (unsigned k = 0; k + 1 < count; ++k) {
                            double x, y, perimeter, area;
                            GEOSCoordSeq_getXY_r(geos, vertices, k, &x, &y);
                            sum.AddPoint(y, x);
                            // True at the last vertex taken: with 5 stored vertices k ends at 3,
                            // and 3 + 2 == 5.
                            if (k + 2 == count) {
                                // The second flag asks for a signed area. Without it, a ring that
                                // runs clockwise would yield the rest of the globe; with it, the
                                // absolute value is right for either direction.
                                sum.Compute(false, true, perimeter, area);
                                total += ring < 0 ? std::abs(area) : -std::abs(area);
                            }
                        }
                    }
                }
            }
            return total;
        });
}

int main(int count, char** arguments) try {
    if (count != 2) throw std::runtime_error("usage: bench-beside-peers FOLDER");
    const std::string folder = arguments[1];
    // Both layers are shared by all the comparisons, whereas the lines are read for the overlays
    // alone and released after them.
    const Features counties = Read(folder, "counties"), countries = Read(folder, "countries-10m");
    std::printf("| %-46s | %-13s | %11s | %s |\n|---|---|---|---|\n", "work", "peer", "our time", "times as fast");
    CompareFormats("WKB of all counties, read", "WKB of all counties, written", counties);
    CompareMeasures(counties);
    CompareOverlays(countries, counties, Read(folder, "lines"));
    CompareRelations(countries, counties);
    CompareGeodesy(counties);
} catch (const std::exception& failure) {
    // Goes to the error stream, so that a table sent to a file stays a table.
    std::fprintf(stderr, "%s\n", failure.what());
    return 1;
}
