#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_JET_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_JET_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ComplexArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/GaborParam.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

inline float egc_abs(float componentA) { return componentA; }
inline float egc_abs(const ebs_AbsPhase& componentA) { return componentA.abs; }

// The sum of the products of magnitudes.
template <typename Component1, typename Component2>
float egc_absProduct(const Component1* jet1A, const Component2* jet2A,
                     int32 sizeA) {
  float sum = 0;
  for (int32 i = 0; i < sizeA; ++i) {
    sum += egc_abs(jet1A[i]) * egc_abs(jet2A[i]);
  }
  return sum;
}

// To length 1. A jet of zeros stays as it is.
template <typename Component>
void egc_normalize(Component* jetA, int32 sizeA);

// What jets have in common: a component for each wavelet.
template <typename Self, typename Arr>
class egc_TmplJet : public evc_Cue {
 public:
  using Component = typename Arr::value_type;

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  ebs_ObjectPtr createTrafo(int32 precisionA) const override;

  // Becomes a jet of zeros.
  void init(const egc_GaborParam& gaborParamA);
  int32 size() const { return components.size(); }
  void normalize() { egc_normalize(components.data, size()); }

  egc_GaborParam gaborParam;
  Arr components;
};

// What wavelets of several frequencies and directions respond to the picture
// around a place: how strongly, and where in its wave each of them is there.
//
//   ets_Float2DVec offset;
//   const float similarity = model.disp(seen, offset);
//
// Phases turn as the place moves, so that two jets tell how far apart they are,
// up to half the longest wavelength. From here to the other jet, offset is the
// way that a picture moved, y downwards.
class egc_APhCue : public egc_TmplJet<egc_APhCue, ebs_AbsPhaseArr> {
 public:
  FACE_CLASS_ID(egc_APhCue)

  egc_APhCue() = default;
  egc_APhCue(const egc_APhCue&) = default;
  egc_APhCue& operator=(const egc_APhCue&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;

  // By magnitudes. For jets of length 1 it is at most 1. Takes an egc_AbsCue,
  // too, but no jets of other classes.
  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;
  // By magnitudes and phases.
  float disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const override;

  // The same by only some components, and as if both jets had length 1.
  float rangeSim(const egc_APhCue& cueA, int32 startA, int32 sizeA) const;
  float rangeDisp(const egc_APhCue& cueA, int32 startA, int32 sizeA,
                  ets_Float2DVec& vecA) const;
};

// Only how strongly they respond.
class egc_AbsCue : public egc_TmplJet<egc_AbsCue, ebs_FloatArr> {
 public:
  FACE_CLASS_ID(egc_AbsCue)

  egc_AbsCue() = default;
  egc_AbsCue(const egc_AbsCue&) = default;
  egc_AbsCue& operator=(const egc_AbsCue&) = default;
  // Takes the magnitudes of an egc_APhCue, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;
};

// What egc_APhCue::disp() does, for components that need no cue.
float egc_phaseDisp(const ebs_AbsPhase* jet1A, const ebs_AbsPhase* jet2A,
                    const egc_GaborParam& gaborParamA, ets_Float2DVec& vecA);
float egc_phaseDispRange(const ebs_AbsPhase* jet1A, const ebs_AbsPhase* jet2A,
                         const egc_GaborParam& gaborParamA, int32 startA,
                         int32 sizeA, ets_Float2DVec& vecA);

// Raises unless the ranges of two jets, or both jets, can be compared.
void egc_requireSize(int32 size1A, int32 size2A, const char* signatureA);

// Raises unless stored components fit their wavelets.
void egc_checkSize(const esm_InStream& inA, int64 sizeA, int64 expectedA);
// The same for several jets. Without wavelets there are none.
void egc_checkJets(const esm_InStream& inA, int64 sizeA, int32 jetsA,
                   const egc_GaborParam& gaborParamA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_JET_H_
