#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_GRAPHSIM_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_GRAPHSIM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// How close two graphs lie in the image for their size, from 0 to 1, node by
// node, whatever their ids. Raises when one has more nodes.
float vtr_plainSim(const egp_SpatialGraph& graph1A,
                   const egp_SpatialGraph& graph2A);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_GRAPHSIM_H_
