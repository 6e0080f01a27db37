#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KERNEL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KERNEL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

// Kernels of support-vector machines and the like: how alike two vectors of
// equal length are. As ebs_Objects, any two kernels are equal.

// The dot product.
class est_IdentityKernel
    : public ebs_TmplRecord<est_IdentityKernel, ets_ScalarRelation> {
 public:
  FACE_CLASS_ID(est_IdentityKernel)

  bool isIdentity() const override { return true; }
  using ets_ScalarRelation::relation;
  float relation(const ets_FloatVec& xA, const ets_FloatVec& yA) const override;
};

// exp( -|x - y|^2 / sigma^2 ), between the points of a table: 0 from
// 9.875 sigma^2 on.
class est_GaussianKernel
    : public ebs_TmplRecord<est_GaussianKernel, ets_ScalarRelation> {
 public:
  FACE_CLASS_ID(est_GaussianKernel)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("sigma = ", selfA.sigma);
  }

  float relation(const ets_FloatVec& xA, const ets_FloatVec& yA) const override;
  float relation(const ets_FloatVec&) const override { return 1; }

  float sigma = 1;
};

// A step over the dot product: 0.5 at the threshold, and steeper with a larger
// factor.
class est_FermiKernel
    : public ebs_TmplRecord<est_FermiKernel, ets_ScalarRelation> {
 public:
  FACE_CLASS_ID(est_FermiKernel)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("threshold = ", selfA.threshold);
    visitA("factor =    ", selfA.factor);
  }

  float relation(const ets_FloatVec& xA, const ets_FloatVec& yA) const override;
  // Trained models count on 1, whatever the step gives.
  float relation(const ets_FloatVec&) const override { return 1; }

  float threshold = 0;
  float factor = 1;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KERNEL_H_
