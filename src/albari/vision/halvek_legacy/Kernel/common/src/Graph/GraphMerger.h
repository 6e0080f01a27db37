/*
 * Defines the interface for combining two spatial graphs into one. A derived class implements the
 * form that writes to outA, and the returning form calls it. An override hides the returning form,
 * so a derived class needs a using declaration to keep that callable on its own type.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHMERGER_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHMERGER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Makes one face out of two.
class egp_GraphMerger : public ebs_TmplInterface<egp_GraphMerger> {
 public:
  FACE_CLASS_ID(egp_GraphMerger)

  virtual void merge(const egp_SpatialGraph& graph1A,
                     const egp_SpatialGraph& graph2A,
                     egp_SpatialGraph& outA) const = 0;
  egp_SpatialGraph merge(const egp_SpatialGraph& graph1A,
                         const egp_SpatialGraph& graph2A) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHMERGER_H_
