#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANINFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANINFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"

FACE_NAMESPACE_BEGIN

// The windows that may show a landmark, while one feature after the other, each
// on a level of its own, drops some of them.
class vbf_LocalScanInfo : public ebs_TmplRecord<vbf_LocalScanInfo> {
 public:
  FACE_CLASS_ID(vbf_LocalScanInfo)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("idx arr =  ", selfA.indexes);
    visitA("act arr =  ", selfA.activities);
    visitA("best idx = ", selfA.bestIndex);
    visitA("best act = ", selfA.bestActivity);
    visitA("best lvl = ", selfA.bestLevel);
    visitA("levels =   ", selfA.levels);
    visitA("best pos = ", selfA.bestPosition);
    visitA("weighted best position = ", selfA.weightedBestPosition);
  }

  void reset();
  // On the first level.
  void add(int32 indexA, float activityA);
  // On the others: what the level thinks of a window.
  void update(int32 levelA, int32 placeA, float activityA);
  // Drops the windows that were rejected.
  void finish(int32 levelA);
  // All that are left together.
  float jointActivity() const;
  // Without a window, the higher the later the last one was rejected.
  float score() const;

  ebs_IntArr indexes;
  ebs_FloatArr activities;  // On the first level.
  int32 bestIndex = 0;
  float bestActivity = -1;
  int32 bestLevel = 0;
  int32 levels = 0;
  ets_Float2DVec bestPosition;
  bool weightedBestPosition = false;  // Or else that of the best window.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALSCANINFO_H_
