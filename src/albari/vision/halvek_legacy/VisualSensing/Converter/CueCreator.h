#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_CUECREATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_CUECREATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Makes cues of faces, as the last step of a converter.
class vcv_CueCreator : public ebs_TmplInterface<vcv_CueCreator> {
 public:
  FACE_CLASS_ID(vcv_CueCreator)

  virtual const ebs_ClassId& cueClassId() const = 0;
  // Of the images that it likes best. It gets colour only if it asks for
  // eim_SegmLCByteImage.
  virtual const ebs_ClassId& imageClassId() const = 0;
  // Only cues with the same one can be compared.
  virtual uint32 templateId() const = 0;
  // Fills a cue of its class.
  virtual float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                        float scoreA, evc_Cue& cueA) const = 0;

  // A new one. The score tells how good the picture is.
  ebs_ObjectRef createCue(const eim_Image& imageA,
                          const egp_SpatialGraph& graphA, float scoreA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_CUECREATOR_H_
