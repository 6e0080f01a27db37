#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_NORMALIZER_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_NORMALIZER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

// Scales vectors to length 1, as a step in a chain of maps. Zero stays zero.
class ets_Normalizer : public ebs_TmplRecord<ets_Normalizer, ets_VectorMap> {
 public:
  FACE_CLASS_ID(ets_Normalizer)

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_NORMALIZER_H_
