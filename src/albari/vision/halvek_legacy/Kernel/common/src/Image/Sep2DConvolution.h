#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SEP2DCONVOLUTION_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SEP2DCONVOLUTION_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageTrafo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

// Filters a float image with one kernel along its rows and another one along
// its columns. Each pixel becomes a sum of its neighbours, of which the one
// furthest to the left or to the top gets the first weight:
//
//   x kernel (1, 2, 3) makes of a row 1 0 0 the row 2 1 0.
//
// Neighbours outside the image count as 0. A kernel that is longer than the
// image, or empty, makes everything 0.
class eim_Sep2DConvolution
    : public ebs_TmplRecord<eim_Sep2DConvolution, eim_ImageTrafo> {
 public:
  FACE_CLASS_ID(eim_Sep2DConvolution)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("x kernel = ", selfA.xKernel);
    visitA("y kernel = ", selfA.yKernel);
  }

  // Not implemented.
  bool operator==(const ebs_Object& objectA) const override;
  void free() override;

  bool supports(const ebs_ClassId& inClassA,
                const ebs_ClassId& outClassA) const override;
  void process(const eim_Image& inImageA, eim_Image& outImageA) const override;
  using eim_ImageTrafo::process;

  ets_FloatVec xKernel;
  ets_FloatVec yKernel;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SEP2DCONVOLUTION_H_
