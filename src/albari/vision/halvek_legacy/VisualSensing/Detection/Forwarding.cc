#include "albari/vision/halvek_legacy/VisualSensing/Detection/Forwarding.h"

FACE_NAMESPACE_BEGIN

namespace {

thread_local vde_Forwarding* innermost = nullptr;

}  // namespace

vde_Forwarding::vde_Forwarding(const void* objectA, const void* argumentA)
    : objectE(objectA), argumentE(argumentA), outerE(innermost) {
  if (outerE != nullptr && outerE->objectE == objectA &&
      outerE->argumentE == argumentA) {
    isCircularE = true;
    outerE->cameBackE = true;
  }
  innermost = this;
}

vde_Forwarding::~vde_Forwarding() { innermost = outerE; }

void vde_raiseNotImplemented(const char* signatureA,
                             const ebs_Object& objectA) {
  throw ert_NotImplementedError("%s:\nfunction is not implemented in %s",
                                signatureA, objectA.classId().name);
}

void vde_raiseNotHandled(const char* signatureA, const ebs_Object& argumentA,
                         const ebs_Object& objectA) {
  throw ert_Error("%s:\n%s is not handled in %s", signatureA,
                  argumentA.classId().name, objectA.classId().name);
}

FACE_NAMESPACE_END
