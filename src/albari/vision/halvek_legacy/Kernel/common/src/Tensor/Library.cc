/*
 * Makes the tensor classes from their class numbers and registers the factory with the catalogue
 * under the prefix ets. ets_initLib() belongs before the first reading of data that names such
 * classes.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ComplexVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/DoubleMat.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatAlt.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Normalizer.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Triangle3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMapArr.h"

FACE_NAMESPACE_BEGIN

void ets_initLib() {
  // Shared by all calls, so that repeated ones do not register the factory again. The base library
  // is set up first.
  static ebs_Once once;
  once.run([] {
    ebs_initLib();
    ebs_registerCatalogued("ets", &ets_create);
  });
}

// One class a line.
ebs_Object* ets_create(uint32 classIdA) {
  // A class can be created only if it has a line here; a number in the catalogue is not enough.
  // For example, 4107 is ets_Float2DVec, which is not listed, so the call raises. The given
  // function name opens the message.
  return ebs_createOneOf<  //
      ets_AbsPhaseVec,     //
      ets_CompactAlt,      //
      ets_CompactMat,      //
      ets_CompactVec,      //
      ets_ComplexVec,      //
      ets_DoubleMat,       //
      ets_DoubleVec,       //
      ets_DoubleVecArr,    //
      ets_Float2DAlt,      //
      ets_Float2DMat,      //
      ets_Float2DVecArr,   //
      ets_Float3DAlt,      //
      ets_Float3DMat,      //
      ets_Float3DMatArr,   //
      ets_Float3DVecArr,   //
      ets_FloatAlt,        //
      ets_FloatMat,        //
      ets_FloatRect,       //
      ets_FloatRectObj,    //
      ets_FloatVec,        //
      ets_FloatVecArr,     //
      ets_Int2DVecArr,     //
      ets_Int3DVecArr,     //
      ets_IntRect,         //
      ets_Normalizer,      //
      ets_SparseAlt,       //
      ets_SparseMat,       //
      ets_Triangle3D,      //
      ets_VectorMap2DArr,  //
      ets_VectorMapArr>("ets_create", classIdA);
}

FACE_NAMESPACE_END
