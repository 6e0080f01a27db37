/*
 * Declares the interface through which a graph replaces the mean of its nodes' similarities by a
 * rule of its own, given the similarities in node order.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_INTEGRATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_INTEGRATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"

FACE_NAMESPACE_BEGIN

// Makes one similarity of those of all nodes.
class evc_Integrator : public ebs_Object {
 public:
  FACE_CLASS_ID(evc_Integrator)

  virtual float integrate(const ebs_FloatArr& simArrA) const = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_INTEGRATOR_H_
