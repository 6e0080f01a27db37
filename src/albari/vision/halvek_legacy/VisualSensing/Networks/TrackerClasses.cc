/*
 * Makes objects from class ids by handing them to vin_createCommonOr.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/CommonClasses.h"

FACE_NAMESPACE_BEGIN

ebs_Object* vin_create(uint32 classIdA) { return vin_createCommonOr(classIdA); }

FACE_NAMESPACE_END
