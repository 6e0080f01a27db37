#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_PATCHFVC_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_PATCHFVC_H_

#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/ModelFvc.h"

FACE_NAMESPACE_BEGIN

// Describes a face by the patch of each cue, without brightness and contrast.
// All cues need the same radius.
class vfv_PatchFvc : public ebs_TmplRecord<vfv_PatchFvc, vfv_PairFvc> {
 public:
  FACE_CLASS_ID(vfv_PatchFvc)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =         ", selfA.refGraph);
    visitA("eye distance =      ", selfA.eyeDistance);
    visitA("border =            ", selfA.border);
    visitA("cue model =         ", selfA.model);
    visitA("hist equalization = ", selfA.histEqualization);
    visitA("max depth angle =   ", selfA.maxDepthAngle);
    visitA("weight exp =        ", selfA.weightExp);
    visitA("vector map =        ", selfA.vectorMap);
  }

  // Of the wavelets that the cue also has.
  int32 cueVecSize(int32 cueIndexA) const {
    return 2 * cueModel().jetSize(cueIndexA);
  }

 protected:
  std::vector<vfv_CueInfo> usedCues(const char* functionA) const override;
  ets_FloatVec featuresOf(const vfv_CueInfo& cueA, const vfv_CueView& viewA,
                          const eim_ByteImage& imageA) const override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_PATCHFVC_H_
