/*
 * Sets up the landmark library and then registers vin_create under "vin", on the first call only,
 * however often it is called.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Library.h"

FACE_NAMESPACE_BEGIN

void vin_initLib() {
  static ebs_Once once;
  once.run([] {
    vlf_initLib();
    ebs_registerCatalogued("vin", &vin_create);
  });
}

FACE_NAMESPACE_END
