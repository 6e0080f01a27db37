/*
 * Lets a map for spatial graphs be called with a general graph: the graph is cast and handed on to
 * the virtual overload, where derived classes do their work. Both that overload's default and a
 * failed cast raise an error that names the map's class.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialMap.h"

FACE_NAMESPACE_BEGIN

void egp_SpatialMap::map(const egp_SpatialGraph&, egp_SpatialGraph&) const {
  throw ert_Error(
      "void egp_SpatialMap::map( const egp_SpatialGraph& inGraphA, "
      "egp_SpatialGraph& outGraphA ) const:\nFunction is not implemented in %s",
      classId().name);
}

void egp_SpatialMap::map(const egp_Graph& inGraphA,
                         egp_SpatialGraph& outGraphA) const {
  const auto* const graph = ebs_cast<egp_SpatialGraph>(inGraphA);
  if (graph == nullptr) {
    throw ert_Error(
        "void egp_SpatialMap::map( const egp_Graph& inGraphA, "
        "egp_SpatialGraph& outGraphA ) const:\nMapping %s -> %s not "
        "implemented in %s",
        inGraphA.classId().name, outGraphA.classId().name, classId().name);
  }
  map(*graph, outGraphA);
}

FACE_NAMESPACE_END
