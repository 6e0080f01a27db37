/*
 * Puts the similarity of two graphs behind one interface that can be called like a function:
 * operator() forwards to the virtual sim(), which derived classes implement. The standard metric
 * accepts egp_Graph in its signature but works on spatial graphs, so a wrong class shows at run
 * time and not when compiling.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHMETRIC_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHMETRIC_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Graph.h"

FACE_NAMESPACE_BEGIN

// Tells how similar two graphs are.
class egp_GraphMetric : public ebs_TmplInterface<egp_GraphMetric> {
 public:
  FACE_CLASS_ID(egp_GraphMetric)

  float operator()(const egp_Graph& graph1A, const egp_Graph& graph2A) const {
    return sim(graph1A, graph2A);
  }
  virtual float sim(const egp_Graph& graph1A,
                    const egp_Graph& graph2A) const = 0;
};

// By egp_sim(). Raises for graphs that are not spatial.
class egp_StdGraphMetric
    : public ebs_TmplRecord<egp_StdGraphMetric, egp_GraphMetric> {
 public:
  FACE_CLASS_ID(egp_StdGraphMetric)

  float sim(const egp_Graph& graph1A, const egp_Graph& graph2A) const override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHMETRIC_H_
