#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DETINFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DETINFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/InfoArr.h"

FACE_NAMESPACE_BEGIN

// A face, or another object, that a detector found.
class vde_DetInfo : public ebs_TmplRecord<vde_DetInfo> {
 public:
  FACE_CLASS_ID(vde_DetInfo)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("uls =  ", selfA.uls);
    visitA("tilt = ", selfA.tilt);
    visitA("pan =  ", selfA.pan);
    visitA("roll = ", selfA.roll);
    visitA("act =  ", selfA.act);
    visitA("gdx =  ", selfA.gdx);
    visitA("hit =  ", selfA.hit);
  }

  vde_DetInfo() = default;
  vde_DetInfo(const ets_Float3DVec& ulsA, float actA, float tiltA = 0,
              float panA = 0, float rollA = 0, int32 gdxA = 0, int32 hitA = 1)
      : uls(ulsA),
        tilt(tiltA),
        pan(panA),
        roll(rollA),
        act(actA),
        gdx(gdxA),
        hit(hitA) {}

  // The upper left corner of its box in pixels, and the scale that makes the
  // detector's pattern as large as the box.
  ets_Float3DVec uls;
  float tilt = 0;  // These three in degrees.
  float pan = 0;
  float roll = 0;
  float act = 0;          // How sure it is. Above 0 it is a face.
  int32 gdx = 0;          // Which of the detector's reference graphs fits.
  int32 hit = 1;          // How many findings were merged into this one.
  ets_Float2DVec extent;  // Not stored.
};

// What a detector found in one image. Sizes are those of the detector's
// pattern. Two boxes overlap if what they share is more than a part of the
// smaller one.
class vde_DetInfoArr : public vde_TmplInfoArr<vde_DetInfoArr, vde_DetInfo> {
 public:
  FACE_CLASS_ID(vde_DetInfoArr)

  // Places by activity: ascending for 0, descending for 1.
  ebs_IntArr sortIndexes(int32 orderA) const;

  // Keep the strongest of those that overlap, as they are but for their hits:
  // these add up where graph and roll agree. Return how many are left.
  int32 mergeOverlaps(float overlapA, int32 widthA, int32 heightA);
  // Only those with the same tilt and pan.
  int32 mergeOverlapsSamePose(float overlapA, int32 widthA, int32 heightA);
  // Places, group by group, each led by its strongest. Returns how many groups
  // there are.
  int32 group(float overlapA, int32 widthA, int32 heightA, ebs_IntArr& indexesA,
              ebs_IntArr& groupSizesA) const;
  // Removes those with fewer hits. Returns how many are left.
  int32 filterHits(int32 minHitsA);
};

// Merge what detectors found before they make a vde_DetInfoArr of it.
int32 vde_mergeOverlaps(float overlapA, int32 widthA, int32 heightA,
                        ets_Float3DVecArr& ulsArrA, ebs_FloatArr& actArrA);
int32 vde_mergeOverlaps(float overlapA, int32 widthA, int32 heightA,
                        ets_Float3DVecArr& ulsArrA, ebs_FloatArr& actArrA,
                        ebs_IntArr& idArrA);

// Whether two boxes share more than a part of the smaller one.
bool vde_overlap(const ets_Float3DVec& uls1A, const ets_Float3DVec& uls2A,
                 float overlapA, int32 widthA, int32 heightA);

// From the corner of a box to its centre, and back.
ets_Float3DVec vde_ulsToCenter(const ets_Float3DVec& ulsA, int32 widthA,
                               int32 heightA);
ets_Float3DVec vde_centerToUls(const ets_Float3DVec& centerA, int32 widthA,
                               int32 heightA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DETINFO_H_
