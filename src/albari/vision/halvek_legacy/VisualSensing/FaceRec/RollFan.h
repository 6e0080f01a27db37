#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_ROLLFAN_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_ROLLFAN_H_

#include <functional>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt2D.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"

FACE_NAMESPACE_BEGIN

// The rolls of heads that a face finder looks for, in degrees: as many steps to
// one side as to the other. Without steps it looks for upright heads.
struct vfr_RollFan {
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA, int32 sinceA = 0) {
    visitA("slant start angle deg = ", selfA.start, sinceA);
    visitA("slant step angle deg =  ", selfA.step, sinceA);
    visitA("slant steps =           ", selfA.steps, sinceA);
  }

  float extent() const { return step * static_cast<float>(steps - 1); }
  // Covers an angle to both sides. Raises in the name of a function, changing
  // nothing, if that cannot be.
  void setReach(float angleA, const char* signatureA);

  float start = 0;
  float step = 22.5f;
  int32 steps = 0;
};

// Turns an image by an angle in radians, and makes the target as large as that
// needs. Returns the map from the image to the target.
ets_Float2DAlt vfr_rotateImage(const eim_ByteImage& imageA,
                               eim_ByteImage& targetA, float angleA);

// Finds heads of all rolls with a detector for upright ones, whose pattern has
// the given size.
vde_DetInfoArr vfr_findRolled(
    const eim_ByteImage& imageA, const vfr_RollFan& fanA, int32 widthA,
    int32 heightA,
    const std::function<void(const eim_ByteImage&, vde_DetInfoArr&)>&
        findUprightA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_ROLLFAN_H_
