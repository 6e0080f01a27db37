#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"

FACE_NAMESPACE_BEGIN

ebs_Object* vcl_create(uint32 classIdA) {
  ebs_raiseNotCreated("vcl_create", classIdA);
}

void vcl_initLib() {
  static ebs_Once once;
  once.run([] {
    vde_initLib();
    ebs_registerCatalogued(1066, &vcl_create);
  });
}

FACE_NAMESPACE_END
