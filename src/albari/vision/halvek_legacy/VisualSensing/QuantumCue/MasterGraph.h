#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_MASTERGRAPH_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_MASTERGRAPH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// The landmarks of a face in space, about its centre, in halves of the distance
// between the eyes. Those with a smaller depth are nearer to the viewer.
egp_SpatialGraph vqc_masterGraph();

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_MASTERGRAPH_H_
