#include "albari/vision/halvek_legacy/VisualSensing/Operators/Library.h"

FACE_NAMESPACE_BEGIN

ebs_Object* vop_create(uint32 classIdA) {
  ebs_raiseNotCreated("vop_create", classIdA);
}

FACE_NAMESPACE_END
