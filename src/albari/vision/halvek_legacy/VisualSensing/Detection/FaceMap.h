#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_FACEMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_FACEMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"

FACE_NAMESPACE_BEGIN

// Detectors that look at an image mostly find no depths: all are the same.
bool vde_haveDepths(const ege_Cluster3D& landmarksA);

// The smooth map that takes a face in space to where its landmarks were found.
// The clusters hold the landmarks that both know, in one order. Without depths,
// these lie as deep as on the turned face. The pose counts where the landmarks
// hardly show it.
ege_RBFMap3D vde_faceMap(const ege_Cluster3D& faceA,
                         const ege_Cluster3D& landmarksA,
                         const ets_Float3DMat& poseA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_FACEMAP_H_
