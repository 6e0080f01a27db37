#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGEPTR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGEPTR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

FACE_NAMESPACE_BEGIN

// Shares an image with other pointers. What raises leaves it as it was.
class eim_ImagePtr : public ert_TmplPtr<eim_Image> {
 public:
  using ert_TmplPtr::ert_TmplPtr;
  using ert_TmplPtr::operator=;

  // Hold a new empty image. There are types without one, that of chroma images
  // among them.
  eim_ImagePtr& create(eim_ImageType typeA);
  eim_ImagePtr& create(const ebs_ClassId& classIdA);
  // Shares the object, or none. Raises if it is no image.
  eim_ImagePtr& operator=(const ebs_ObjectPtr& objectPtrA);
  // Reads an image of any class.
  esm_InStream& load(esm_InStream& inA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGEPTR_H_
