#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_GABORFVC_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_GABORFVC_H_

#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/ModelFvc.h"

FACE_NAMESPACE_BEGIN

// Describes a face by the wavelets of each cue, in length 1.
class vfv_AdvancedFvc : public ebs_TmplRecord<vfv_AdvancedFvc, vfv_PairFvc> {
 public:
  FACE_CLASS_ID(vfv_AdvancedFvc)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =               ", selfA.refGraph);
    visitA("eye distance =            ", selfA.eyeDistance);
    visitA("border =                  ", selfA.border);
    visitA("cue model =               ", selfA.model);
    visitA("hist equalization =       ", selfA.histEqualization);
    visitA("max gabor depth angle =   ", selfA.maxDepthAngle);
    visitA("weight exp =              ", selfA.weightExp);
    visitA("vector map =              ", selfA.vectorMap);
  }

 protected:
  ets_FloatVec featuresOf(const vfv_CueInfo& cueA, const vfv_CueView& viewA,
                          const eim_ByteImage& imageA) const override;
};

// The same in the picture itself, which is only shrunk if the face is large.
class vfv_CompactFvc : public ebs_TmplRecord<vfv_CompactFvc, vfv_RefGraphFvc> {
 public:
  FACE_CLASS_ID(vfv_CompactFvc)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =         ", selfA.refGraph);
    visitA("eye distance =      ", selfA.eyeDistance);
    visitA("scale margin =      ", selfA.scaleMargin);
    visitA("cue model =         ", selfA.model);
    visitA("symmetric =         ", selfA.symmetric);
    visitA("hist equalization = ", selfA.histEqualization);
    visitA("max depth angle =   ", selfA.maxDepthAngle);
    visitA("weight influence =  ", selfA.weightInfluence, 101);
    visitA("vector map =        ", selfA.vectorMap);
  }

  // How many features come from a cue, before the map.
  int32 cueVecSize(int32 cueIndexA) const {
    return cueModel().jetSize(cueIndexA) * (symmetric ? 2 : 1);
  }

  // How much larger faces may be before they are shrunk.
  float scaleMargin = 0;
  bool symmetric = false;  // Whether to take the mirror image of each cue, too.
  // Cues count less the further they are turned away, and nothing from that
  // angle on. So with 0, and an influence of 1, there is nothing left.
  float maxDepthAngle = 0;
  float weightInfluence = 1;  // How much of that applies.

 protected:
  std::vector<vfv_CueInfo> usedCues(const char* functionA) const override {
    return cues(functionA, symmetric);
  }
  ets_FloatVec features(const eim_ByteImage& imageA,
                        const egp_SpatialGraph& graphA,
                        const egp_SpatialGraph& refGraphA,
                        const std::vector<vfv_CueInfo>& cuesA) const override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_GABORFVC_H_
