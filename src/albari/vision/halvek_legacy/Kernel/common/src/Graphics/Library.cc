/*
 * Makes the bitmap object creatable by its class number; egr_initLib starts the basic library
 * before it registers egr_create, behind one static guard for all callers.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/BitmapObj.h"

FACE_NAMESPACE_BEGIN

ebs_Object* egr_create(uint32 classIdA) {
  return ebs_createOneOf<egr_BitmapObj>("egr_create", classIdA);
}

void egr_initLib() {
  static ebs_Once once;
  once.run([] {
    ebs_initLib();
    ebs_registerCatalogued("egr", &egr_create);
  });
}

FACE_NAMESPACE_END
