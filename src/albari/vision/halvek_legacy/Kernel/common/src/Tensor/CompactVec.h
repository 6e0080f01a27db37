#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPACTVEC_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPACTVEC_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

// A float vector in 2 to 16 bits per element, which keeps big trained models
// small:
//
//   ets_CompactVec compact(features, 5);
//   const float similarity = compact * otherCompact;
//
// The largest magnitude becomes the largest code, and every element the nearest
// whole code. The codes lie in 16-bit words one after the other without gaps,
// the low bits first. Products read them where they are.
class ets_CompactVec : public ebs_Object {
 public:
  FACE_CLASS_ID(ets_CompactVec)

  ets_CompactVec() = default;
  ets_CompactVec(const ets_FloatVec& vecA, int32 bitsA) { create(vecA, bitsA); }
  ets_CompactVec(const ets_CompactVec&) = default;

  ets_CompactVec& operator=(const ets_CompactVec&) = default;
  // Takes a float vector, too, in as many bits as this one has.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  void create(const ets_FloatVec& vecA, int32 bitsA);
  void create(const ets_FloatVec& vecA) { create(vecA, bitsE); }
  void expand(ets_FloatVec& vecA) const;

  int32 size() const { return sizeE; }
  int32 bits() const { return bitsE; }

  // With size() floats.
  float dotProduct(const float* valuesA) const;
  // With a vector of the same size in any number of bits.
  float operator*(const ets_CompactVec& vecA) const;

 private:
  int32 sizeE = 0;
  int32 bitsE = 8;
  // What the lowest bit of a code means once the code stands at the top of 16
  // bits.
  float bwdFactorE = 0;
  ebs_ShortArr dataArrE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPACTVEC_H_
