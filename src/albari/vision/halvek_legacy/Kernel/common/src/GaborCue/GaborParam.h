#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_GABORPARAM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_GABORPARAM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"

FACE_NAMESPACE_BEGIN

// The wavelets that jets are made of. Each has a wave vector in radians per
// pixel, whose y counts upwards, a width in wavelengths, and a precision: how
// much of it is sampled. Below 4, jets see places move by less than they do.
//
//   egc_GaborParam param;
//   param.init(5, 8, M_PI / 2, M_SQRT1_2, 2 * M_PI, 4);
//
// That makes 5 levels of 8 directions, from the highest frequency to the
// lowest. Such a set is compact, as files hold no more than the six numbers.
class egc_GaborParam : public ebs_Object {
 public:
  FACE_CLASS_ID(egc_GaborParam)

  egc_GaborParam() = default;
  egc_GaborParam(const egc_GaborParam&) = default;
  // The first levels of another compact set, or more of them.
  egc_GaborParam(const egc_GaborParam& paramA, int32 levelsA);

  egc_GaborParam& operator=(const egc_GaborParam&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Compact sets by their numbers, to one part in ten thousand, others by their
  // wavelets.
  bool operator==(const ebs_Object& objectA) const override;
  bool equalExceptPrecision(const ebs_Object& objectA) const;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  // The directions cover half a turn.
  void init(int32 levelsA, int32 directionsA, double maximumA, double factorA,
            double sigmaA, double precisionA);
  // These two make it a free set: any wavelets.
  void size(int32 sizeA);
  void set(int32 indexA, const ets_Float2DVec& kA, float sigmaA,
           float precisionA);

  int32 size() const { return kArrE.size(); }
  const ets_Float2DVec& k(int32 indexA) const { return kArrE[indexA]; }
  float kLength(int32 indexA) const { return kLengthArrE[indexA]; }
  float sigma(int32 indexA) const { return sigmaArrE[indexA]; }
  float precision(int32 indexA) const { return precisionArrE[indexA]; }
  // Whether the next lower frequency begins behind this wavelet.
  bool endsLevel(int32 indexA) const {
    return indexA + 1 < size() &&
           kLengthArrE[indexA] > kLengthArrE[indexA + 1] + 0.001f;
  }

  bool isCompact() const { return compactE; }
  // Whether the frequency never rises. Free sets don't know until they are read
  // from text; binary files tell it themselves.
  bool isSorted() const { return sortedE; }

  // Of compact sets.
  int32 levels() const { return levelsE; }
  int32 directions() const { return directionsE; }
  float maximum() const { return maximumE; }
  float factor() const { return factorE; }
  float sigma() const { return sigmaE; }
  float precision() const { return precisionE; }

  // Where the wavelets begin, or end, without so many levels of the highest, or
  // lowest, frequencies. Raise unless the set is sorted.
  int32 highLevelBeginIndex(int32 skipHighLevelsA) const;
  int32 lowLevelEndIndex(int32 skipLowLevelsA) const;

 private:
  template <typename Self, typename Visitor>
  static void forNumbers(Self& selfA, const Visitor& visitA) {
    visitA("levels =     ", selfA.levelsE);
    visitA("directions = ", selfA.directionsE);
    visitA("maximum =    ", selfA.maximumE);
    visitA("factor =     ", selfA.factorE);
    visitA("sigma =      ", selfA.sigmaE);
    visitA("precision =  ", selfA.precisionE);
  }
  template <typename Self, typename Visitor>
  static void forWavelets(Self& selfA, const Visitor& visitA) {
    visitA("k arr =         ", selfA.kArrE);
    visitA("sigma arr =     ", selfA.sigmaArrE);
    visitA("precision arr = ", selfA.precisionArrE);
  }
  bool equals(const ebs_Object& objectA, bool withPrecisionA) const;
  bool frequencyNeverRises() const;

  bool compactE = false;
  bool sortedE = false;
  int32 levelsE = 0;
  int32 directionsE = 0;
  float maximumE = 0;
  float factorE = 0;
  float sigmaE = 0;
  float precisionE = 0;
  ets_Float2DVecArr kArrE;
  ebs_FloatArr kLengthArrE;
  ebs_FloatArr sigmaArrE;
  ebs_FloatArr precisionArrE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_GABORPARAM_H_
