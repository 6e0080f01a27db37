#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_POSEALT_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_POSEALT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Takes a face in space to two or three of its landmarks, as an image shows
// them. So few do not tell how the head is turned, but their pose does.
ets_Float3DAlt vde_poseAlt(const egp_SpatialGraph& faceA,
                           const egp_SpatialGraph& landmarksA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_POSEALT_H_
