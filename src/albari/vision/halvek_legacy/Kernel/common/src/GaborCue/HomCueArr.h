#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_HOMCUEARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_HOMCUEARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Jet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueArr.h"

FACE_NAMESPACE_BEGIN

// What takes jets of the same wavelets, one after the other:
//
//   jets.init(nodes, param);
//   for (int32 i = 0; i < nodes; ++i) {
//     jets.setCue(i, cueImage.cue(position[i]));
//   }
class egc_JetCollection : public evc_CueCollection {
 public:
  // The jets are undefined until they are set.
  virtual void init(int32 countA, const egc_GaborParam& gaborParamA) = 0;
  virtual void setCue(int32 indexA, const egc_APhCue& cueA) = 0;
};

// What the two arrays of jets have in common.
template <typename Self, typename Jet>
class egc_TmplHomCueArr : public egc_JetCollection {
 public:
  using Component = typename Jet::Component;

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  ebs_ObjectPtr createTrafo(int32 precisionA) const override {
    return cueE.createTrafo(precisionA);
  }

  int32 size() const override { return countE; }
  // The same object each time, with other components.
  const Jet& cue(int32 indexA) const override;

  void init(int32 countA, const egc_GaborParam& gaborParamA) override;

  const egc_GaborParam& gaborParam() const { return cueE.gaborParam; }
  const auto& components() const { return dataE; }
  // Of each jet.
  int32 cueSize() const { return gaborParam().size(); }
  const Component* jet(int32 indexA) const {
    return dataE.data + int64{indexA} * cueSize();
  }
  Component* jet(int32 indexA) {
    return dataE.data + int64{indexA} * cueSize();
  }

 protected:
  template <typename Arr>
  void setComponents(int32 indexA, const Arr& componentsA) {
    if (componentsA.size() < cueSize()) {
      egc_requireSize(cueSize(), componentsA.size(), "egc_HomCueArr::setCue()");
    }
    std::transform(componentsA.begin(), componentsA.begin() + cueSize(),
                   jet(indexA),
                   [](const auto& component) { return toOwn(component); });
  }

 private:
  static const Component& toOwn(const Component& componentA) {
    return componentA;
  }
  template <typename Other>
  static Component toOwn(const Other& componentA) {
    return egc_abs(componentA);
  }

  decltype(Jet::components) dataE;  // Jet by jet.
  mutable Jet cueE;
  int32 countE = 0;
};

// The jets of a face, or of any list of places.
class egc_APhHomCueArr
    : public egc_TmplHomCueArr<egc_APhHomCueArr, egc_APhCue> {
 public:
  FACE_CLASS_ID(egc_APhHomCueArr)

  egc_APhHomCueArr() = default;
  egc_APhHomCueArr(const egc_APhHomCueArr&) = default;
  egc_APhHomCueArr& operator=(const egc_APhHomCueArr&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;

  void setCue(int32 indexA, const egc_APhCue& cueA) override {
    setComponents(indexA, cueA.components);
  }
};

// Only their magnitudes.
class egc_AbsHomCueArr
    : public egc_TmplHomCueArr<egc_AbsHomCueArr, egc_AbsCue> {
 public:
  FACE_CLASS_ID(egc_AbsHomCueArr)

  egc_AbsHomCueArr() = default;
  egc_AbsHomCueArr(const egc_AbsHomCueArr&) = default;
  egc_AbsHomCueArr& operator=(const egc_AbsHomCueArr&) = default;
  // Takes the magnitudes of an egc_APhHomCueArr, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  void setCue(int32 indexA, const egc_APhCue& cueA) override {
    setComponents(indexA, cueA.components);
  }
  void setCue(int32 indexA, const egc_AbsCue& cueA) {
    setComponents(indexA, cueA.components);
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_HOMCUEARR_H_
