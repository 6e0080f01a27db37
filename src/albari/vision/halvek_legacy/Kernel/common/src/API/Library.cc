/*
 * Registers epi_create under "epi", once and after egc_initLib, however often it is called.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Library.h"

FACE_NAMESPACE_BEGIN

void epi_initLib() {
  static ebs_Once once;
  once.run([] {
    egc_initLib();
    ebs_registerCatalogued("epi", &epi_create);
  });
}

FACE_NAMESPACE_END
