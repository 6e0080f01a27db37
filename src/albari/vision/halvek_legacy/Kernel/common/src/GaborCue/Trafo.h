#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TRAFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TRAFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/GaborParam.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Trafo.h"

FACE_NAMESPACE_BEGIN

// A transform to jets.
class egc_Trafo : public evc_Trafo {
 public:
  virtual void setGaborParam(const egc_GaborParam& gaborParamA) = 0;
  // Whether cues between pixels differ from those of the nearest one. Only some
  // transforms have the choice.
  virtual void setSubPixelPrecision(bool) {}
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_TRAFO_H_
