#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FEATUREVECTORCREATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FEATUREVECTORCREATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/FeatureVectorCreator.h"

FACE_NAMESPACE_BEGIN

// The creators of this folder bring a face to where a reference graph has it,
// and describe what they see there. The eyes of a graph are its nodes 0 and 1.
class vfr_FeatureVectorCreator : public vcv_FeatureVectorCreator {
 public:
  FACE_CLASS_ID(vfr_FeatureVectorCreator)

  // How many wavelets it uses. -1 for those that use none.
  virtual int32 kernelCount() const { return -1; }
};

// What creators have in common. Errors begin with the signature.

// The reference graph with its eyes so many pixels apart, in the middle of a
// square image.
egp_SpatialGraph vfr_centeredReference(const ebs_ObjectRef& refGraphA,
                                       float eyeDistanceA, int32 widthA,
                                       const char* signatureA);

// They describe only grey images.
const eim_ByteImage& vfr_requireByteImage(const eim_Image& imageA,
                                          const char* signatureA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FEATUREVECTORCREATOR_H_
