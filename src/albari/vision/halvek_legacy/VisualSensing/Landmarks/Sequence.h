/*
 * Turns the generic cascade sequence into a class of its own for vlf_Feature objects; apart from
 * the class id, its behaviour comes from the template.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SEQUENCE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SEQUENCE_H_

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Sequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"

FACE_NAMESPACE_BEGIN

class vlf_Sequence : public vbs_TmplSequence<vlf_Sequence, vlf_Feature> {
 public:
  FACE_CLASS_ID(vlf_Sequence)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SEQUENCE_H_
