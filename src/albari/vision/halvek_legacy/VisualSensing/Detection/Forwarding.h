#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_FORWARDING_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_FORWARDING_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// Some operations come in pairs whose defaults call each other, so that a class
// need override only one. This notices a class that overrides neither, before
// the stack overflows:
//
//   void A::f(const Image& image) {
//     const vde_Forwarding forwarding(this, &image);
//     if (forwarding.isCircular()) raiseNotImplemented();
//     g(image);  // Whose default calls f().
//   }
class vde_Forwarding {
 public:
  explicit vde_Forwarding(const void* objectA, const void* argumentA = nullptr);
  ~vde_Forwarding();
  vde_Forwarding(const vde_Forwarding&) = delete;
  vde_Forwarding& operator=(const vde_Forwarding&) = delete;

  // Whether this call came from its own counterpart.
  bool isCircular() const { return isCircularE; }
  // Whether the call below came back.
  bool cameBack() const { return cameBackE; }

 private:
  const void* const objectE;
  const void* const argumentE;
  vde_Forwarding* const outerE;
  bool isCircularE = false;
  bool cameBackE = false;
};

// What such operations, and those without any default, say.
[[noreturn]] void vde_raiseNotImplemented(const char* signatureA,
                                          const ebs_Object& objectA);
[[noreturn]] void vde_raiseNotHandled(const char* signatureA,
                                      const ebs_Object& argumentA,
                                      const ebs_Object& objectA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_FORWARDING_H_
