#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FINDERCOMMANDS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FINDERCOMMANDS_H_

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"

FACE_NAMESPACE_BEGIN

// The commands of modules that find faces. Each module has a vfr_RollFan rolls.

template <typename Module>
void vfr_setRoll(Module& moduleA, const void* argumentA) {
  moduleA.rolls.setReach(vde_floatOf(argumentA),
                         vde_executeSignature<Module>().c_str());
}

// The angle from one roll to the next, and how far they reach.
template <typename Module>
void vfr_setRollStepRange(Module& moduleA, const void* argumentA) {
  const ebs_String signature = vde_executeSignature<Module>();
  auto rolls = moduleA.rolls;
  rolls.step = vde_floatOf(argumentA);
  if (!(rolls.step > 0)) {
    throw ert_Error("%s:\nroll step must be positive", signature.c_str());
  }
  rolls.setReach(vde_floatOf(argumentA, 1), signature.c_str());
  moduleA.rolls = rolls;
}

template <typename Module>
void vfr_setRegion(Module& moduleA, const void* argumentA) {
  moduleA.scanRegion =
      vde_regionOf(argumentA, vde_executeSignature<Module>().c_str());
}

// The sizes of faces, for modules with a worker().
template <typename Module>
void vfr_setRange(Module& moduleA, const void* argumentA) {
  moduleA.worker().setRange(vde_floatOf(argumentA), vde_maxOf(argumentA));
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FINDERCOMMANDS_H_
