/*
 * Makes the classes of this library available to code that knows only their names or numbers.
 * est_initLib() sets up the Tensor library first and then registers est_create() for the prefix
 * "est", once however often it is called. est_create() picks the class from a fixed list.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/ComponentAnalysis.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/KalmanReg.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/KalmanSRIF.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/KalmanSeq.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Kernel.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/LinearEstimator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/SVM.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Library.h"

FACE_NAMESPACE_BEGIN

void est_initLib() {
  static ebs_Once once;
  once.run([] {
    ets_initLib();
    ebs_registerCatalogued("est", &est_create);
  });
}

// One class a line.
ebs_Object* est_create(uint32 classIdA) {
  // A new class that files may hold needs a line here. One that is known but not listed, such as
  // est_Kalman, raises.
  return ebs_createOneOf<     //
      est_FermiKernel,        //
      est_FloatLinEstResult,  //
      est_GaussianKernel,     //
      est_ICA,                //
      est_IdentityKernel,     //
      est_KalmanReg,          //
      est_KalmanSRIF,         //
      est_KalmanSeq,          //
      est_LDA,                //
      est_LinearEstimator,    //
      est_SVM,                //
      est_SVMTrainData,       //
      est_SVMTrainParam>("est_create", classIdA);
}

FACE_NAMESPACE_END
