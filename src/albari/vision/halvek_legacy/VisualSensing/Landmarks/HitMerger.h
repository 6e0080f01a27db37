#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_HITMERGER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_HITMERGER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"

FACE_NAMESPACE_BEGIN

class eim_ByteImage;

// How one face is made of all windows that were taken for it.
struct vlf_MergeSettings {
  float overlapThr = 0;  // From which on two boxes are the same face.
  // How far a window may be from the strongest one, to count: in degrees, in
  // the logarithm of the size, and in widths of the window.
  float outlierRollDev = 0;
  float outlierLogScaleDev = 0;
  float outlierCenterDev = 0;
  bool rollRefinement = true;
  ebs_ObjectRef panMap;  // Two of vlf_AngleMap, or none.
  ebs_ObjectRef tiltMap;
};

// Merges windows into faces, whose activities add up. The windows name the
// channel that saw them in gdx, and are those of a region of the image.
class vlf_HitMerger {
 public:
  vlf_HitMerger(const vlf_MergeSettings& settingsA, int32 widthA, int32 heightA)
      : settingsE(settingsA), widthE(widthA), heightE(heightA) {}

  // Faces with fewer windows are left out.
  void merge(const vde_DetInfoArr& hitsA, int32 hitLimitA,
             const std::vector<vlf_FeaturePtr>& channelsA,
             const eim_ByteImage& imageA, const ets_Int2DVec& originA,
             vde_DetInfoArr& infoArrA) const;

  // The mean of those at these places, by activity.
  vde_DetInfo mean(const vde_DetInfoArr& hitsA, const int32* beginA,
                   const int32* endA) const;
  // The roll at which the feature sees most.
  float refinedRoll(const vde_DetInfo& infoA, const vlf_Feature& featureA,
                    const eim_ByteImage& imageA) const;

 private:
  ets_Float2DVec centerOf(const vde_DetInfo& infoA) const;
  ets_Float2DVec halfWindow() const { return {widthE * 0.5f, heightE * 0.5f}; }

  const vlf_MergeSettings& settingsE;
  const int32 widthE, heightE;  // Of the window at scale 1.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_HITMERGER_H_
