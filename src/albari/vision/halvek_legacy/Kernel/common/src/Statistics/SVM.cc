#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/SVM.h"

FACE_NAMESPACE_BEGIN

esm_InStream& est_SVM::read(esm_InStream& inA) {
  est_SVM svm;
  svm.ebs_TmplRecord::read(inA);
  if (svm.cffArr.size() < svm.vecArr.size()) {
    inA.raiseParseError("%i coefficients for %i support vectors",
                        svm.cffArr.size(), svm.vecArr.size());
  }
  *this = svm;
  return inA;
}

bool est_SVM::operator==(const ebs_Object& objectA) const {
  return ebs_cast<est_SVM>(objectA) != nullptr;
}

void est_SVM::free() {
  vecArr.free();
  cffArr.free();
  thr = 0;
  kernelRef.ptr.release();
}

float est_SVM::map(const ets_FloatVec& vecA) const {
  float sum = 0;
  if (kernelRef.ptr) {
    const auto& kernel = kernelRef.object<ets_ScalarRelation>();
    for (int32 i = 0; i < vecArr.size(); ++i)
      sum += cffArr[i] * kernel.relation(vecA, vecArr[i]);
  } else {
    ets_FloatVec scaled;
    for (int32 i = 0; i < vecArr.size(); ++i) {
      scaled = vecA;
      scaled *= cffArr[i];
      sum += scaled.dotPrd(vecArr[i]);
    }
  }
  return sum - thr;
}

bool est_SVMTrainParam::operator==(const ebs_Object& objectA) const {
  return ebs_cast<est_SVMTrainParam>(objectA) != nullptr;
}

bool est_SVMTrainData::operator==(const ebs_Object& objectA) const {
  return ebs_cast<est_SVMTrainData>(objectA) != nullptr;
}

void est_SVMTrainData::free() {
  kernelRef.ptr.release();
  vecArr.free();
  clsArr.free();
  alpArr.free();
  errArr.free();
  maxErrInd = 0;
  minErrInd = 0;
  rndSeed = 0;
  kernelMatrix.free();
  thr = 0;
}

FACE_NAMESPACE_END
