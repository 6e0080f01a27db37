#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BOUNDARYEXTRACTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BOUNDARYEXTRACTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"

FACE_NAMESPACE_BEGIN

// How to find boundaries in an image: the settings that model files hold.
// Nobody in this library extracts any.
class eim_BoundaryExtractor : public ebs_TmplRecord<eim_BoundaryExtractor> {
 public:
  FACE_CLASS_ID(eim_BoundaryExtractor)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME | ebs_REC_BLANK};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("max arc error = ", selfA.maxArcError);
  }

  eim_BoundaryExtractor();
  eim_BoundaryExtractor(const eim_BoundaryExtractor&) = default;

  // Copies and files hold the arc error only.
  eim_BoundaryExtractor& operator=(const eim_BoundaryExtractor& extractorA) {
    maxArcError = extractorA.maxArcError;
    return *this;
  }
  using ebs_TmplRecord::operator=;

  float maxArcError = 2;
  // Lets edges pass, and makes even areas 0.
  eim_FloatImage highPass;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BOUNDARYEXTRACTOR_H_
