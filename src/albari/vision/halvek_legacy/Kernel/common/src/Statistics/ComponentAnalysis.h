#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_COMPONENTANALYSIS_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_COMPONENTANALYSIS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

FACE_NAMESPACE_BEGIN

// What analyses of training data leave in files, and how they were set. Nothing
// here analyses.

// The directions that tell classes of vectors apart best. As ebs_Objects, all
// of them are equal.
class est_LDA : public ebs_TmplRecord<est_LDA> {
 public:
  FACE_CLASS_ID(est_LDA)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("size arr =        ", selfA.sizeArr);
    visitA("avg =             ", selfA.avg);
    visitA("avg arr =         ", selfA.avgArr);
    visitA("sb mat =          ", selfA.sbMat);
    visitA("sw mat =          ", selfA.swMat);
    visitA("eigen value arr = ", selfA.eigenValueArr);
    visitA("eigen vector mat = ", selfA.eigenVectorMat);
  }

  bool operator==(const ebs_Object& objectA) const override;
  void free() override;

  ebs_IntArr sizeArr;  // One number, and one mean vector, for each class.
  ets_FloatVec avg;
  ets_FloatVecArr avgArr;
  ets_FloatMat sbMat;  // Scatter between the classes, and within them.
  ets_FloatMat swMat;
  ebs_FloatArr eigenValueArr;
  ets_FloatMat eigenVectorMat;
};

// The settings of a search for independent components.
class est_ICA : public ebs_TmplRecord<est_ICA> {
 public:
  FACE_CLASS_ID(est_ICA)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("number of basis retained = ", selfA.numBasisRetained);
    visitA("number of ICA =            ", selfA.numIca);
    visitA("method =                   ", selfA.method);
    visitA("maximum number of iterations per try = ",
           selfA.maxIterationsPerTry);
    visitA("maximum number of tries =  ", selfA.maxTries);
    visitA("epsilon =\t\t\t\t\t",
           selfA.epsilon);  // Readers insist on the tabs.
  }

  // Drops the working memory.
  void free() override;

  int32 numBasisRetained = -1;
  int32 numIca = -1;
  int32 method = 1;
  int32 maxIterationsPerTry = 500;
  int32 maxTries = 5;
  float epsilon = 0.0001f;

  struct Work {
    ets_FloatVec vecs[2];
    ets_FloatMat mats[5];
  };
  ebs_Temporary<Work> work;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_COMPONENTANALYSIS_H_
