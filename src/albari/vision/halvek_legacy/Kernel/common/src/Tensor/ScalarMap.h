#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_SCALARMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_SCALARMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

// What gives a single number or flag: classifiers, curves, thresholds and
// kernels, which data files can put in without the caller knowing their
// classes.
//
// The interfaces hold no data; copy() assigns through them. Two objects of one
// kind count as equal unless their class compares more.

class ets_ScalarMap : public ebs_TmplInterface<ets_ScalarMap> {
 public:
  FACE_CLASS_ID(ets_ScalarMap)

  virtual float map(const ets_FloatVec& vecA) const = 0;

 protected:
  ets_ScalarMap() = default;
  ets_ScalarMap(const ets_ScalarMap&) = default;
  ets_ScalarMap& operator=(const ets_ScalarMap&) = default;
};

class ets_ScalarOperator : public ebs_TmplInterface<ets_ScalarOperator> {
 public:
  FACE_CLASS_ID(ets_ScalarOperator)

  virtual float map(float valueA) const = 0;

 protected:
  ets_ScalarOperator() = default;
  ets_ScalarOperator(const ets_ScalarOperator&) = default;
  ets_ScalarOperator& operator=(const ets_ScalarOperator&) = default;
};

class ets_FlagOperator : public ebs_TmplInterface<ets_FlagOperator> {
 public:
  FACE_CLASS_ID(ets_FlagOperator)

  virtual bool map(float valueA) const = 0;

 protected:
  ets_FlagOperator() = default;
  ets_FlagOperator(const ets_FlagOperator&) = default;
  ets_FlagOperator& operator=(const ets_FlagOperator&) = default;
};

// How alike two vectors are.
class ets_ScalarRelation : public ebs_TmplInterface<ets_ScalarRelation> {
 public:
  FACE_CLASS_ID(ets_ScalarRelation)

  // Whether it is the dot product, which maps can use faster.
  virtual bool isIdentity() const { return false; }
  virtual float relation(const ets_FloatVec& aA,
                         const ets_FloatVec& bA) const = 0;
  virtual float relation(const ets_FloatVec& vecA) const {
    return relation(vecA, vecA);
  }

 protected:
  ets_ScalarRelation() = default;
  ets_ScalarRelation(const ets_ScalarRelation&) = default;
  ets_ScalarRelation& operator=(const ets_ScalarRelation&) = default;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_SCALARMAP_H_
