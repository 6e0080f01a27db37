/*
 * Measures the vector between two landmarks of a graph, in space or in the image, and derives the
 * scale that brings it to a wanted length. The measuring methods report a missing landmark as -1,
 * while factor() turns it into an error.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

std::optional<ets_Float3DVec> vde_RefDistance::span(
    const egp_SpatialGraph& graphA) const {
  int32 first = -1;
  int32 second = -1;
  // Stops once both are found. If id1 and id2 are equal, the second is not found and the result is
  // empty.
  for (int32 i = 0; i < graphA.nodeCount() && (first < 0 || second < 0); ++i) {
    if (graphA.node(i).id == id1) {
      first = i;
    } else if (graphA.node(i).id == id2) {
      second = i;
    }
  }
  if (first < 0 || second < 0) return {};
  return graphA.position(second) - graphA.position(first);
}

float vde_RefDistance::distance(const egp_SpatialGraph& graphA) const {
  const auto span = this->span(graphA);
  return span ? static_cast<float>(span->norm()) : -1;
}

float vde_RefDistance::distanceInImage(const egp_SpatialGraph& graphA) const {
  const auto span = this->span(graphA);
  return span ? static_cast<float>(ets_Float2DVec(*span).norm()) : -1;
}

float vde_RefDistance::factor(const egp_SpatialGraph& graphA,
                              const char* functionA) const {
  const float found = distance(graphA);
  if (found < 0) {
    throw ert_Error("%s:\nreference graph has no eye nodes", functionA);
  }
  // Put as a negation so that NaN is refused, too.
  if (!(found > 0 && value > 0)) {
    throw ert_Error("%s:\nreference distance is not above 0", functionA);
  }
  // A wanted distance of 60 and a found one of 30 give 2.
  return value / found;
}

FACE_NAMESPACE_END
