#!/usr/bin/env bash
# A call for each operation of the geometry service, and what it answers. Start a host first:
#
#     ./run serve
#     examples/rest.sh [ADDRESS]
set -euo pipefail

address=${1:-http://127.0.0.1:8765}
geo() { curl -sS -H 'Content-Type: application/json' -d "$2" "$address/$1"; echo; }

square='{"rings":[[[0,0],[0,10],[10,10],[10,0],[0,0]]]}'
later='{"rings":[[[5,5],[5,15],[15,15],[15,5],[5,5]]]}'
line='{"paths":[[[0,0],[10,0]]]}'
squares='{"geometryType":"zephGeometryPolygon","geometries":['$square']}'
lines='{"geometryType":"zephGeometryPolyline","geometries":['$line']}'

# Points may be given as a flat list x1, y1, x2, y2. "sr" is a registry code or an object.
geo project '{"inSR":4326,"outSR":3857,"geometries":[10,20]}'
# {"geometries":[{"x":1113194.9079327357,"y":2273030.926987688}]}

geo distance '{"sr":3857,"geometry1":{"geometryType":"zephGeometryPoint","geometry":{"x":0,"y":0}},"geometry2":{"geometryType":"zephGeometryPoint","geometry":{"x":3,"y":4}}}'
# {"distance":5}

geo simplify '{"sr":3857,"geometries":{"geometryType":"zephGeometryPolygon","geometries":[{"rings":[[[0,0],[2,2],[2,0],[0,2],[0,0]]]}]}}'
# one polygon of two rings, triangles that meet in (1,1)

geo buffer '{"inSR":3857,"distances":[10],"geometries":[0,0]}'
# one polygon of one ring, every vertex 10 from (0,0)

geo areasAndLengths '{"sr":3857,"areaUnit":{"areaUnit":"zephHectares"},"polygons":['$square']}'
# {"areas":[0.01],"lengths":[40]}   for degrees, add "calculationType":"geodesic"

geo lengths '{"sr":4326,"calculationType":"geodesic","polylines":[{"paths":[[[0,0],[1,0]]]}]}'
# {"lengths":[111319.49079327358]}   metres

geo relation '{"sr":3857,"relation":"zephGeometryRelationIn","geometries1":[5,5,20,20],"geometries2":'$squares'}'
# {"relations":[{"geometry1Index":0,"geometry2Index":0}]}

geo labelPoints '{"sr":3857,"polygons":['$square']}'
# one point inside the square

geo generalize '{"sr":3857,"maxDeviation":1,"geometries":{"geometryType":"zephGeometryPolyline","geometries":[{"paths":[[[0,0],[5,0.1],[10,0]]]}]}}'
# {"geometryType":"zephGeometryPolyline","geometries":[{"paths":[[[0,0],[10,0]]]}]}

geo densify '{"sr":3857,"maxSegmentLength":3,"geometries":'$lines'}'
# {"geometryType":"zephGeometryPolyline","geometries":[{"paths":[[[0,0],[2.5,0],[5,0],[7.5,0],[10,0]]]}]}

geo convexHull '{"sr":3857,"geometries":[0,0,4,0,4,3,1,1,0,3]}'
# a polygon through (0,0), (0,3), (4,3) and (4,0)

geo offset '{"sr":3857,"offsetDistance":2,"offsetHow":"zephGeometryOffsetMitered","geometries":'$lines'}'
# {"geometryType":"zephGeometryPolyline","geometries":[{"paths":[[[0,-2],[10,-2]]]}]}   positive is right

geo trimExtend '{"sr":3857,"polylines":['$line'],"trimExtendTo":{"paths":[[[5,-5],[5,5]]]}}'
# {"geometryType":"zephGeometryPolyline","geometries":[{"paths":[[[0,0],[5,0]]]}]}   what lies left of the target

geo autoComplete '{"sr":3857,"polygons":['$square'],"polylines":[{"paths":[[[10,2],[15,2],[15,8],[10,8]]]}]}'
# one new polygon through (10,2), (10,8), (15,8) and (15,2)

geo cut '{"sr":3857,"cutter":{"paths":[[[5,-5],[5,5]]]},"target":'$lines'}'
# {"geometryType":"zephGeometryPolyline","geometries":[{"paths":[[[0,0],[5,0]]]},{"paths":[[[5,0],[10,0]]]}],"cutIndexes":[0,0]}

geo difference '{"sr":3857,"geometries":'$squares',"geometry":{"geometryType":"zephGeometryPolygon","geometry":'$later'}}'
# an L of area 75

geo intersect '{"sr":3857,"geometries":'$squares',"geometry":{"geometryType":"zephGeometryPolygon","geometry":'$later'}}'
# the square from (5,5) to (10,10)

geo reshape '{"sr":3857,"target":{"geometryType":"zephGeometryPolyline","geometry":'$line'},"reshaper":{"paths":[[[2,-1],[2,3],[8,3],[8,-1]]]}}'
# {"geometryType":"zephGeometryPolyline","geometry":{"paths":[[[0,0],[2,0],[2,3],[8,3],[8,0],[10,0]]]}}

geo union '{"sr":3857,"geometries":{"geometryType":"zephGeometryPolygon","geometries":['$square','$later']}}'
# one polygon of eight corners, area 175

geo toGeoCoordinateString '{"sr":4326,"conversionType":"MGRS","rounding":false,"coordinates":[[2.2945,48.8582]]}'
# {"strings":["31UDQ4825111932"]}

geo fromGeoCoordinateString '{"sr":4326,"conversionType":"MGRS","strings":["31UDQ4825111932"]}'
# {"coordinates":[[2.294489245230151,48.85819383792175]]}   the corner of a square metre

geo findTransformations '{"inSR":4267,"outSR":4326}'
# {"transformations":[{...}]}   the default one

# The same operations speak SOAP. The body's element names the method, its children the parameters; "type" names the
# class where several are possible.
curl -sS -H 'Content-Type: text/xml' --data-binary @- "$address/soap" <<'XML'
<s:Envelope xmlns:s="http://schemas.xmlsoap.org/soap/envelope/" xmlns:i="http://www.w3.org/2001/XMLSchema-instance"><s:Body>
  <GetDistance>
    <SpatialReference i:type="ProjectedCoordinateSystem"><WKID>3857</WKID></SpatialReference>
    <G1 i:type="PointN"><X>0</X><Y>0</Y></G1>
    <G2 i:type="PointN"><X>3</X><Y>4</Y></G2>
  </GetDistance>
</s:Body></s:Envelope>
XML
echo
# <GetDistanceResponse><Result>5</Result></GetDistanceResponse> in an envelope
