#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_TRAFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_TRAFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueImage.h"

FACE_NAMESPACE_BEGIN

// Makes a cue image of an image. Two transforms are equal when they would make
// the same one. One thread at a time uses a transform.
class evc_Trafo : public ebs_Object {
 public:
  FACE_CLASS_ID(evc_Trafo)

  bool operator==(const ebs_Object& objectA) const override {
    return equals(objectA);
  }
  virtual bool equals(const ebs_Object& objectA) const = 0;

  // Of the cue images that it fills. Others raise.
  virtual const ebs_ClassId& cueImageClassId() const = 0;
  virtual evc_CueImage& transform(const eim_Image& imageA,
                                  evc_CueImage& outCueImageA) const = 0;
};

// Shares a transform with other pointers.
using evc_TrafoPtr = ert_TmplPtr<evc_Trafo>;

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_TRAFO_H_
