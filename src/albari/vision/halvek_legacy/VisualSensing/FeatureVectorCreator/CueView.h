#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_CUEVIEW_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_CUEVIEW_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/CueInfo.h"

FACE_NAMESPACE_BEGIN

// How an image shows a cue: where it is, and what becomes there of the plane of
// its surface.
struct vfv_CueView {
  // The cue's own position is in the image, which shows the model as it is.
  explicit vfv_CueView(const vfv_CueInfo& cueA);
  // The pose takes the model close to the image, the map all the way. A surface
  // that is turned away further than so many degrees counts as turned by these.
  vfv_CueView(const vfv_CueInfo& cueA, const ets_Float3DAlt& poseA,
              const ets_VectorMap2D& mapA, float maxDepthAngleA = 180);

  ets_Float2DVec position;
  ets_Float2DMat mat;
};

// The magnitudes of the cue's wavelets, level by level. These functions raise
// in the name of another one.
ets_FloatVec vfv_jet(const vfv_CueInfo& cueA, const vfv_CueView& viewA,
                     const eim_ByteImage& imageA, const char* functionA);
// The same in length 1. Raises if the wavelets have no width.
ets_FloatVec vfv_normalizedJet(const vfv_CueInfo& cueA,
                               const vfv_CueView& viewA,
                               const eim_ByteImage& imageA,
                               const char* functionA);

// The cue's patch, as seen from the front. Cues with negative spin get it
// mirrored. Raises if there is no radius.
eim_ByteImage vfv_patch(const vfv_CueInfo& cueA, const vfv_CueView& viewA,
                        const eim_ByteImage& imageA, const char* functionA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_CUEVIEW_H_
