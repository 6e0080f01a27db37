#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_JETCREATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_JETCREATOR_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Phase.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/GaborParam.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"

FACE_NAMESPACE_BEGIN

// What creators have in common that describe faces by wavelets. Their reference
// graph has many nodes. Those that are landmarks go where the face has them,
// and the others along. The nodes of one half of the face may count as
// mirrored, so that both halves of an even face look the same.
class vfr_JetCreator : public vfr_FeatureVectorCreator {
 public:
  int32 kernelCount() const override { return gaborParam.size(); }

  egc_GaborParam gaborParam;
  ebs_ObjectRef refGraph;  // An egp_SpatialGraph.
  int32 filterBit = -1;    // The group of nodes to look at; -1 for all.
  int32 mirrorBit = -1;    // The group that is mirrored; -1 for none.
  float eyeDistance = 100;
  int32 workWidth = 128;  // Of the square that shows the face; a multiple of 8.
  bool backgroundSuppression = false;
  bool histEqualization = false;
  ebs_ObjectRef vectorMap;  // An ets_VectorMap, or none.

 protected:
  struct Face {
    eim_ByteImage image;
    ege_Cluster2D nodes;  // Where to look, in this image.
    std::vector<bool> isMirrored;
  };

  // Errors begin with the signature.
  Face align(const eim_Image& imageA, const egp_SpatialGraph& graphA,
             const char* signatureA) const;

  static float radians(ebs_Phase phaseA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_JETCREATOR_H_
