/*
 * Lets objects of this library be created from their class number. enn_initLib() first sets up the
 * tensor and graphics libraries, then registers enn_create() under "enn".
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/BoostedClassifier.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/FastMlpNet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/MlpNet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Library.h"

FACE_NAMESPACE_BEGIN

void enn_initLib() {
  static ebs_Once once;
  // The static object is shared by all calls, so that the registration is not repeated.
  once.run([] {
    ets_initLib();
    egr_initLib();
    ebs_registerCatalogued("enn", &enn_create);
  });
}

// One class a line.
ebs_Object* enn_create(uint32 classIdA) {
  // A class that is missing here cannot be created by number, even if it is known.
  return ebs_createOneOf<     //
      enn_ActivityScheme,     //
      enn_AdaBoostParam,      //
      enn_BoostedClassifier,  //
      enn_FastMlpNet,         //
      enn_MlpLayer,           //
      enn_MlpLearnParam,      //
      enn_MlpNet,             //
      enn_MlpNode,            //
      enn_TrainParam>("enn_create", classIdA);
}

FACE_NAMESPACE_END
