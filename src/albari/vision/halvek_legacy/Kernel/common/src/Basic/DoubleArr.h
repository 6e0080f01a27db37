#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_DOUBLEARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_DOUBLEARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArrObj.h"

FACE_NAMESPACE_BEGIN

// Text "ebs_DoubleArr size = 2 ( 1.5, 2 )". Takes float, byte, int, complex and
// abs-phase arrays, of the last two the magnitudes. Of an empty array, min(),
// max(), minIndex() and sum() warn and give 0.
class ebs_DoubleArr : public ebs_TmplArrObj<ebs_DoubleArr, double> {
 public:
  FACE_CLASS_ID(ebs_DoubleArr)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  // To one part in ten thousand. As an ebs_Object it equals every other array
  // of its class.
  bool operator==(const ebs_DoubleArr& arrA) const;
  using ebs_Object::operator==;

  double min() const;
  double max() const;
  int32 minIndex() const;  // The first of several.
  double sum() const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_DOUBLEARR_H_
