/*
 * Declares a map with one virtual overload to override and one that leads to it from general
 * graphs. A derived class that overrides the first hides the second, unless it has a using
 * declaration or is called through egp_SpatialMap.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_SPATIALMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_SPATIALMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Maps faces to faces.
class egp_SpatialMap : public ebs_TmplInterface<egp_SpatialMap> {
 public:
  FACE_CLASS_ID(egp_SpatialMap)

  virtual void map(const egp_SpatialGraph& inGraphA,
                   egp_SpatialGraph& outGraphA) const;
  // Raises for graphs that are not spatial.
  void map(const egp_Graph& inGraphA, egp_SpatialGraph& outGraphA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_SPATIALMAP_H_
