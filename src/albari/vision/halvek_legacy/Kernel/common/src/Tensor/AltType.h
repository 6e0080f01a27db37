#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_ALTTYPE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_ALTTYPE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// Which affine map a fit may look for.
enum ets_AltType : int32 {
  ets_IDENTITY = 1,
  ets_TRANS = 2,
  ets_TRANS_SCALE = 3,
  ets_RIGID = 4,
  ets_LINEAR = 5,
  ets_TRANS_SCALE_XYZ = 6,
  ets_RIGID_MIRROR = 7,
  ets_RIGID_L2 = 8,
  ets_RIGID_MIRROR_L2 = 9
};

// Other values and names raise.
ebs_String ets_string(ets_AltType altTypeA);
ets_AltType ets_altType(const ebs_String& stringA);

// Text files hold the names, without quotes, but they are read with them, too;
// binary files hold the numbers.
esm_OutStream& operator<<(esm_OutStream& outA, ets_AltType altTypeA);
esm_InStream& operator>>(esm_InStream& inA, ets_AltType& altTypeA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_ALTTYPE_H_
