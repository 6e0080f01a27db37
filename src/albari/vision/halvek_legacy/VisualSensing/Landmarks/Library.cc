/*
 * Runs the setup of four other libraries and then registers vlf_create under "vlf", with a
 * function-local static ebs_Once as guard, so that callers may repeat the call.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Library.h"

FACE_NAMESPACE_BEGIN

void vlf_initLib() {
  static ebs_Once once;
  once.run([] {
    vcl_initLib();
    vop_initLib();
    vtp_initLib();
    vtr_initLib();
    ebs_registerCatalogued("vlf", &vlf_create);
  });
}

FACE_NAMESPACE_END
