#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGETRAFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGETRAFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

FACE_NAMESPACE_BEGIN

// Turns images into others. Model files name the class and hold its settings:
//
//   ebs_ObjectRef filter;
//   in >> filter;
//   filter.object<eim_ImageTrafo>().process(face, filtered);
class eim_ImageTrafo : public ebs_Object {
 public:
  FACE_CLASS_ID(eim_ImageTrafo)

  // Takes other transforms. Classes with settings copy those of their like.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  // Whether it turns images of one class into images of the other.
  virtual bool supports(const ebs_ClassId& inClassA,
                        const ebs_ClassId& outClassA) const;
  // Both may be the same image.
  virtual void process(const eim_Image& inImageA,
                       eim_Image& outImageA) const = 0;
  // Into a new image of the same class.
  virtual ebs_ObjectRef process(const eim_Image& inImageA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGETRAFO_H_
