#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_GRAPHCODE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_GRAPHCODE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Packs the nodes and the principal matrix of a graph, positions to 1/256 of a
// pixel. Raises if there are edges. Tags are lost.
ebs_ByteArr vpt_graphEncode(const egp_SpatialGraph& graphA);
// Takes data from anywhere, and raises if it is damaged.
egp_SpatialGraph vpt_graphDecode(const ebs_ByteArr& dataA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECUE_GRAPHCODE_H_
