#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Library.h"

FACE_NAMESPACE_BEGIN

void epi_initLib() {
  static ebs_Once once;
  once.run([] {
    egp_initLib();
    eim_initLib();
    enn_initLib();
    ebs_registerCatalogued(11, &epi_create);
  });
}

FACE_NAMESPACE_END
