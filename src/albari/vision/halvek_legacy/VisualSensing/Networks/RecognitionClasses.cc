/*
 * Creates objects from their class ids, adding both kinds of features to the common classes.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/CommonClasses.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Feature.h"

FACE_NAMESPACE_BEGIN

ebs_Object* vin_create(uint32 classIdA) {
  return vin_createCommonOr<vin_Feature, vin_Int8Feature>(classIdA);
}

FACE_NAMESPACE_END
