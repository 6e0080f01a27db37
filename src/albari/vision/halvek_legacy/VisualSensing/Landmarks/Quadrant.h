#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_QUADRANT_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_QUADRANT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/BoolArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// Faces may be turned in the image. Detectors that know only upright ones look
// at it in four quadrants: as it is, turned clockwise by 90 degrees, by 180,
// and by -90.
constexpr int32 vlf_QUADRANTS = 4;
constexpr float vlf_QUADRANT_ROLLS[] = {0, 90, 180, -90};

// Which quadrants to look at for faces of such rolls, in degrees: those of
// which the range has more than a quarter, or else the one of which it has
// most.
ebs_BoolArr vlf_rollQuadrants(float startA, float extentA);

// The image turned into a quadrant, and where a part of it is then.
void vlf_turnImage(const eim_ByteImage& sourceA, int32 quadrantA,
                   eim_ByteImage& imageA);
ets_IntRect vlf_turnRect(const ets_IntRect& rectA, int32 quadrantA,
                         int32 widthA, int32 heightA);
// Where a place in the turned image, which has this size, comes from.
ets_Float2DVec vlf_turnBack(const ets_Float2DVec& positionA, int32 quadrantA,
                            int32 widthA, int32 heightA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_QUADRANT_H_
