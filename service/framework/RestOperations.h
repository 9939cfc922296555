// The REST operations: each reads its parameters, does its work and writes the members of its answer.

#pragma once

#include <string_view>
#include <vector>

namespace ZEPH {

class RestRequest;

void RestProject(RestRequest& request);
void RestSimplify(RestRequest& request);
void RestBuffer(RestRequest& request);
void RestAreasAndLengths(RestRequest& request);
void RestLengths(RestRequest& request);
void RestRelation(RestRequest& request);
void RestLabelPoints(RestRequest& request);
void RestDistance(RestRequest& request);
void RestGeneralize(RestRequest& request);
void RestDensify(RestRequest& request);
void RestConvexHull(RestRequest& request);
void RestOffset(RestRequest& request);
void RestTrimExtend(RestRequest& request);
void RestAutoComplete(RestRequest& request);
void RestCut(RestRequest& request);
void RestDifference(RestRequest& request);
void RestIntersect(RestRequest& request);
void RestReshape(RestRequest& request);
void RestUnion(RestRequest& request);
void RestToGeoCoordinateString(RestRequest& request);
void RestFromGeoCoordinateString(RestRequest& request);
void RestFindTransformations(RestRequest& request);

// What "conversionType" and "conversionMode" can be.
std::vector<std::string_view> NotationWords();
std::vector<std::string_view> NotationModeWords();

}  // namespace ZEPH
