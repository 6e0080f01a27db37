/*
 * Registers egc_create for the "egc" classes, once per process and after the libraries that this
 * one builds on.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Library.h"

FACE_NAMESPACE_BEGIN

void egc_initLib() {
  static ebs_Once once;
  once.run([] {
    evc_initLib();
    enn_initLib();
    ebs_registerCatalogued("egc", &egc_create);
  });
}

FACE_NAMESPACE_END
