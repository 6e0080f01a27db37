/*
 * Defines a vcl_create that makes no object and raises for whatever id it gets.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Library.h"

FACE_NAMESPACE_BEGIN

ebs_Object* vcl_create(uint32 classIdA) {
  ebs_raiseNotCreated("vcl_create", classIdA);
}

FACE_NAMESPACE_END
