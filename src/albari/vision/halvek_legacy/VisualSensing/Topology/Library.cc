/*
 * Readies the detection library first, then registers vtp_create under "vtp"; the static guard
 * makes this happen once.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"

FACE_NAMESPACE_BEGIN

void vtp_initLib() {
  static ebs_Once once;
  once.run([] {
    vde_initLib();
    ebs_registerCatalogued("vtp", &vtp_create);
  });
}

FACE_NAMESPACE_END
