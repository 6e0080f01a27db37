#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CONFIGURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CONFIGURE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"

FACE_NAMESPACE_BEGIN

// Changes a trained feature by commands, one after the other, each of which
// ends with a semicolon: those for a left eye become those for a right one.
//
//   mirror hor;  mirror ver;
//   roll 90;                         by degrees
//   active stages = 5;  active stages = all;
//   clip stages = 2;                 leaves the last ones out, but never all
//   specs pan = -20;                 or tilt, or roll; turns nothing
//
// Blanks do not count. What it does not understand raises.
void vlf_configure(vlf_Feature& featureA, const ebs_String& commandA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CONFIGURE_H_
