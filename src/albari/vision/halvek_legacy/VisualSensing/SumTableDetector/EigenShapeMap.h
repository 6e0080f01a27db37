#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_EIGENSHAPEMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_EIGENSHAPEMAP_H_

#include "albari/vision/halvek_legacy/VisualSensing/Operators/EigenShapeMap.h"

FACE_NAMESPACE_BEGIN

// Makes the shape of a face likely.
class vpf_EigenShapeMap : public vop_TmplEigenShapeMap<vpf_EigenShapeMap> {
 public:
  FACE_CLASS_ID(vpf_EigenShapeMap)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_EIGENSHAPEMAP_H_
