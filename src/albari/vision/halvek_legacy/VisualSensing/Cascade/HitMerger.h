#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_HITMERGER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_HITMERGER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"

FACE_NAMESPACE_BEGIN

// How one face is made of all windows that were taken for it.
struct vbs_MergeSettings {
  float overlapThr = 0;  // From which on two boxes are the same face.
  // How far a window may be from the strongest one, to count: in degrees, in
  // the logarithm of the size, and in widths of the window.
  float outlierRollDev = 0;
  float outlierLogScaleDev = 0;
  float outlierCenterDev = 0;
  ebs_ObjectRef panMap;  // Two of the family's angle maps, or none.
  ebs_ObjectRef tiltMap;
};

// Merges windows into faces, whose activities add up. The windows name the
// channel that saw them in gdx.
class vbs_HitMerger {
 public:
  vbs_HitMerger(const vbs_MergeSettings& settingsA, int32 widthA, int32 heightA)
      : settingsE(settingsA), widthE(widthA), heightE(heightA) {}

  // The strongest first. Faces with fewer windows are left out.
  template <typename AngleMap>
  vde_DetInfoArr merge(const vde_DetInfoArr& hitsA, int32 hitLimitA) const {
    const auto mapAngle = [](const ebs_ObjectRef& mapA, float angleA) {
      return mapA.ptr ? mapA.object<AngleMap>().map(angleA) : angleA;
    };
    vde_DetInfoArr faces = means(hitsA, hitLimitA);
    for (vde_DetInfo& face : faces) {
      face.pan = mapAngle(settingsE.panMap, face.pan);
      face.tilt = mapAngle(settingsE.tiltMap, face.tilt);
    }
    return faces;
  }
  // The mean of those at these places, by activity.
  vde_DetInfo mean(const vde_DetInfoArr& hitsA, const int32* beginA,
                   const int32* endA) const;

 private:
  vde_DetInfoArr means(const vde_DetInfoArr& hitsA, int32 hitLimitA) const;

  const vbs_MergeSettings& settingsE;
  const int32 widthE, heightE;  // Of the window at scale 1.
};

// The middle of a window that has this size at scale 1.
ets_Float2DVec vbs_centerOf(const vde_DetInfo& infoA, int32 widthA,
                            int32 heightA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_HITMERGER_H_
