#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_CASCADE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_CASCADE_H_

#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StringList.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Feature.h"

FACE_NAMESPACE_BEGIN

// Features that look at a window one after the other, until one of them is
// below its threshold. The later that happens, the higher the activity. Without
// features, everything passes, with 1.
class vbf_Stages : public vbf_Feature {
 public:
  // The first feature's; 0 without one.
  int32 patchWidth() const override;
  int32 patchHeight() const override;
  int32 usedWidth() const override;
  float activity(const uint32* columnWordsA) const override {
    return activity(columnWordsA, std::numeric_limits<int32>::max());
  }
  Neighbours activities(const uint32* columnWordsA) const override;
  // By the first stages only.
  float activity(const uint32* columnWordsA, int32 maxStagesA) const;

 protected:
  // Raises if there is not one threshold for each feature, or if a weight is
  // missing.
  void checkStages() const;

  ebs_ObjectArr featuresE;
  ebs_FloatArr thresholdsE;
  ebs_FloatArr weightsE;  // Of what is above the thresholds; empty for 1.

 private:
  // All elements were found to be features.
  const vbf_Feature& feature(int32 indexA) const {
    return static_cast<const vbf_Feature&>(*featuresE[indexA].ptr);
  }
};

template <typename Self>
class vbf_TmplStages : public ebs_TmplRecord<Self, vbf_Stages> {
 public:
  // Raises if the features do not fit together. Then there are none.
  esm_InStream& read(esm_InStream& inA) override {
    try {
      ebs_TmplRecord<Self, vbf_Stages>::read(inA);
      this->checkStages();
    } catch (...) {
      this->featuresE.free();
      throw;
    }
    return inA;
  }
};

class vbf_Cascade : public vbf_TmplStages<vbf_Cascade> {
 public:
  FACE_CLASS_ID(vbf_Cascade)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("feature arr = ", selfA.featuresE);
    visitA("thr arr =     ", selfA.thresholdsE);
    visitA("info = ", selfA.infoE);
  }

 private:
  ebs_String infoE;
};

// Lines of text as a field.
struct vbf_Info : ebs_StringList {
  esm_OutStream& write(esm_OutStream& outA) const { return writeBlock(outA); }
  esm_InStream& read(esm_InStream& inA) { return readBlock(inA); }
};

class vbf_Sequence : public vbf_TmplStages<vbf_Sequence> {
 public:
  FACE_CLASS_ID(vbf_Sequence)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("feature arr = ", selfA.featuresE);
    visitA("thr arr =     ", selfA.thresholdsE);
    visitA("wgt arr =     ", selfA.weightsE, 101);
    visitA("info list = ", selfA.infoE);
  }

 private:
  vbf_Info infoE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_CASCADE_H_
