#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BOUNDARYEXTRACTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BOUNDARYEXTRACTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"

FACE_NAMESPACE_BEGIN

// How to find boundaries in an image: the settings that model files hold.
// Nobody in this library extracts any.
class eim_BoundaryExtractor : public ebs_Object {
 public:
  FACE_CLASS_ID(eim_BoundaryExtractor)

  eim_BoundaryExtractor();
  eim_BoundaryExtractor(const eim_BoundaryExtractor&) = default;

  // Copies and files hold the arc error only.
  eim_BoundaryExtractor& operator=(const eim_BoundaryExtractor& extractorA) {
    maxArcError = extractorA.maxArcError;
    return *this;
  }
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // All are equal.
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  float maxArcError = 2;
  // Lets edges pass, and makes even areas 0.
  eim_FloatImage highPass;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BOUNDARYEXTRACTOR_H_
