#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_COMMAND_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_COMMAND_H_

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"

FACE_NAMESPACE_BEGIN

// The commands of a module, which hand settings on to what does its work:
//
//   const vde_Command<vde_DetectorModule> kCommands[] = {
//       {"set roll", &vde_DetectorModule::allowRollChange, &vde_setRoll}, ...
//
// Arguments are floats: one, or a minimum and a maximum.
template <typename Module>
struct vde_Command {
  const char* name;
  bool Module::*allow;  // The flag that it needs. Null for none.
  void (*run)(Module& moduleA, const void* argumentA);
  bool takesNull = false;  // As argument.
};

// How errors of commands begin.
template <typename Module>
ebs_String vde_executeSignature() {
  return ebs_format(
      "const void* %s::execute( const ebs_String& commandA, const void* "
      "argPtrA )",
      Module::staticClassId().name);
}

// Null if the module does not take the command now.
template <typename Module, size_t Count>
const vde_Command<Module>* vde_findCommand(
    const vde_Command<Module> (&commandsA)[Count], const Module& moduleA,
    const ebs_String& nameA) {
  for (const vde_Command<Module>& command : commandsA) {
    if (nameA != command.name) continue;
    const bool isAllowed = command.allow == nullptr || moduleA.*command.allow;
    return isAllowed ? &command : nullptr;
  }
  return nullptr;
}

inline float vde_floatOf(const void* argumentA, int32 indexA = 0) {
  return static_cast<const float*>(argumentA)[indexA];
}
// The maximum is never below the minimum.
inline float vde_maxOf(const void* argumentA) {
  return std::max(vde_floatOf(argumentA, 0), vde_floatOf(argumentA, 1));
}
inline float vde_extentOf(const void* argumentA) {
  return vde_maxOf(argumentA) - vde_floatOf(argumentA);
}

// What several modules have. worker() is the detector or tracker, and raises if
// there is none.
template <typename Module>
void vde_setRoll(Module& moduleA, const void* argumentA) {
  const float angle = vde_floatOf(argumentA);
  moduleA.worker().setRollRange(-angle, angle + std::abs(angle));
}

template <typename Module>
void vde_setRollRange(Module& moduleA, const void* argumentA) {
  moduleA.worker().setRollRange(vde_floatOf(argumentA),
                                vde_extentOf(argumentA));
}

template <typename Module>
void vde_setPanRange(Module& moduleA, const void* argumentA) {
  moduleA.worker().setPanRange(vde_floatOf(argumentA), vde_extentOf(argumentA));
}

template <typename Module>
void vde_setTiltRange(Module& moduleA, const void* argumentA) {
  moduleA.worker().setTiltRange(vde_floatOf(argumentA),
                                vde_extentOf(argumentA));
}

template <typename Module>
void vde_setSensitivity(Module& moduleA, const void* argumentA) {
  moduleA.worker().setSensitivity(vde_floatOf(argumentA));
}

template <typename Module>
void vde_setConfThresh(Module& moduleA, const void* argumentA) {
  moduleA.worker().setConfThresh(vde_floatOf(argumentA));
}

template <typename Module>
void vde_setMaxObjects(Module& moduleA, const void* argumentA) {
  moduleA.worker().setMaxObjects(vde_floatOf(argumentA));
}

// From four integers. Raises in the name of a function unless they are a left,
// top, right and bottom.
ets_IntRect vde_regionOf(const void* argumentA, const char* signatureA);

// Only the face tracker's modules know some commands, and only recognition's
// some others.
#ifdef FACE_NAMESPACE
constexpr bool vde_isForTracking = true;
#else
constexpr bool vde_isForTracking = false;
#endif

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_COMMAND_H_
