/*
 * Sets up the detection and wavelet libraries, then registers the classes of this one, once
 * however often it is called.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"

FACE_NAMESPACE_BEGIN

void vtr_initLib() {
  static ebs_Once once;
  once.run([] {
    vde_initLib();
    egc_initLib();
    ebs_registerCatalogued("vtr", &vtr_create);
  });
}

FACE_NAMESPACE_END
