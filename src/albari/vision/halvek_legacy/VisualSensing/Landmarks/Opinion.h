#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_OPINION_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_OPINION_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Status.h"

FACE_NAMESPACE_BEGIN

// What features think of a window. Each adds to it, so that one opinion can sum
// up several features; callers start with a new one.
class vlf_Opinion : public ebs_TmplRecord<vlf_Opinion> {
 public:
  FACE_CLASS_ID(vlf_Opinion)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("activity =   ", selfA.activity);
    visitA("stage =      ", selfA.stage);
    visitA("stages =     ", selfA.stages);
    visitA("status =     ", selfA.status);
    visitA("confidence = ", selfA.confidence);
    visitA("hit = ", selfA.hit);
  }

  // Ranks windows: by the stages that they passed, then by confidence.
  double value() const;

  float activity = 0;
  uint32 stage = 0;   // How many stages were passed,
  uint32 stages = 0;  // of how many.
  int32 status = vbs_PASSED;
  float confidence = 0;  // By how much, stage by stage.
  int32 hit = 1;         // For detectors. Features leave it.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_OPINION_H_
