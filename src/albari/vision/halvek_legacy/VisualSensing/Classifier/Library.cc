#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Library.h"

FACE_NAMESPACE_BEGIN

void vcl_initLib() {
  static ebs_Once once;
  once.run([] {
    vde_initLib();
    vop_initLib();
    ebs_registerCatalogued("vcl", &vcl_create);
  });
}

FACE_NAMESPACE_END
