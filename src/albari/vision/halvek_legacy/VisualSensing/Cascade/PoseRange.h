#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_POSERANGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_POSERANGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// Which faces a feature or a detector was made for: how they are turned, and
// how far they may be from that. Angles are in degrees.
struct vbs_PoseRange {
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("tilt =      ", selfA.tilt);
    visitA("pan =       ", selfA.pan);
    visitA("roll =      ", selfA.roll);
    visitA("tilt dev =  ", selfA.tiltDev);
    visitA("pan dev =   ", selfA.panDev);
    visitA("roll dev =  ", selfA.rollDev);
    visitA("trans dev = ", selfA.transDev);
    visitA("scale dev = ", selfA.scaleDev);
  }

  void addRoll(float angleA);
  // As a mirror shows them: the sides change places for 0, top and bottom
  // for 90. Other angles raise.
  void mirror(float angleA);

  // The longest stretch of a range of rolls that it shares. Negative if none.
  float rollOverlap(float startA, float extentA) const;
  // Whether the middle of another range lies in this one, grown by so much.
  bool matches(const vbs_PoseRange& rangeA, float toleranceA) const;

  float tilt = 0;
  float pan = 0;
  float roll = 0;
  float tiltDev = 0;
  float panDev = 0;
  float rollDev = 0;
  float transDev = 0;  // In pixels.
  float scaleDev = 0;
};

// From -180 to 180 degrees.
float vbs_wrapRoll(float rollA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_POSERANGE_H_
