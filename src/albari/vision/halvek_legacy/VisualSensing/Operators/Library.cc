/*
 * Runs the vbs and egp initialisers before registering vop_create as "vop", through one static
 * ebs_Once shared by all calls.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Library.h"

FACE_NAMESPACE_BEGIN

void vop_initLib() {
  static ebs_Once once;
  once.run([] {
    vbs_initLib();
    egp_initLib();
    ebs_registerCatalogued("vop", &vop_create);
  });
}

FACE_NAMESPACE_END
