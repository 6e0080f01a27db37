#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_SVM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_SVM_H_

#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVecArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

// Support-vector machines and what their training left in files. As
// ebs_Objects, all of one class are equal.

// Tells two classes apart by the sign of a sum over the support vectors s:
//
//   map( x ) = sum of cff * kernel( x, s ) - thr
class est_SVM : public ebs_TmplRecord<est_SVM, ets_ScalarMap> {
 public:
  FACE_CLASS_ID(est_SVM)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("vec arr =    ", selfA.vecArr);
    visitA("cff arr =    ", selfA.cffArr);
    visitA("thr =        ", selfA.thr);
    visitA("kernel ref = ", selfA.kernelRef);
  }

  // Refuses vectors without a coefficient.
  esm_InStream& read(esm_InStream& inA) override;
  bool operator==(const ebs_Object& objectA) const override;
  void free() override;
  float map(const ets_FloatVec& vecA) const override;

  ets_FloatVecArr vecArr;
  ebs_FloatArr cffArr;
  float thr = 0;
  ebs_ObjectRef kernelRef;  // An ets_ScalarRelation; none is the dot product.
};

class est_SVMTrainParam : public ebs_TmplRecord<est_SVMTrainParam> {
 public:
  FACE_CLASS_ID(est_SVMTrainParam)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("smb = ", selfA.smb);
    visitA("tol = ", selfA.tol);
    visitA("eps = ", selfA.eps);
    visitA("cache matrix = ", selfA.cacheMatrix);
    visitA("max iterations = ", selfA.maxIterations);
  }

  bool operator==(const ebs_Object& objectA) const override;

  float smb = std::numeric_limits<float>::max();
  float tol = 0.001f;
  float eps = 1e-6f;
  bool cacheMatrix = false;
  int32 maxIterations = -1;
};

// Where a training stands.
class est_SVMTrainData : public ebs_TmplRecord<est_SVMTrainData> {
 public:
  FACE_CLASS_ID(est_SVMTrainData)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("kernel ref =    ", selfA.kernelRef);
    visitA("train param =   ", selfA.trainParam);
    visitA("vec arr =       ", selfA.vecArr);
    visitA("cls arr =       ", selfA.clsArr);
    visitA("alp arr =       ", selfA.alpArr);
    visitA("err arr =       ", selfA.errArr);
    visitA("max err ind =   ", selfA.maxErrInd);
    visitA("min err ind =   ", selfA.minErrInd);
    visitA("rnd seed =      ", selfA.rndSeed);
    visitA("kernel matrix = ", selfA.kernelMatrix);
    visitA("thr = ", selfA.thr);
  }

  bool operator==(const ebs_Object& objectA) const override;
  // Keeps the parameters.
  void free() override;

  ebs_ObjectRef kernelRef;
  est_SVMTrainParam trainParam;
  ets_FloatVecArr vecArr;
  ebs_IntArr clsArr;
  ebs_Temporary<ebs_IntArr> workArr;
  ebs_FloatArr alpArr;
  ebs_FloatArr errArr;
  int32 maxErrInd = 0;
  int32 minErrInd = 0;
  float rndSeed = 0;
  ets_FloatVecArr kernelMatrix;
  float thr = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_SVM_H_
