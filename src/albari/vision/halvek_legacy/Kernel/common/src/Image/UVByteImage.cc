/*
 * Lets a UV byte image be filled from objects whose type is known only at run time. Assignment
 * narrows in steps: an ebs_Object is tried as an image, then as a pre-image, and an image has to
 * be an eim_UVByteImage before the pixels are taken over. The copy methods take a rectangle of
 * another image instead. Sources of a kind that is not handled raise ert_Error.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PreImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Section.h"

FACE_NAMESPACE_BEGIN

eim_UVByteImage& eim_UVByteImage::operator=(const eim_Image& imageA) {
  const auto* const source = ebs_cast<eim_UVByteImage>(imageA);
  if (source == nullptr) {
    throw ert_Error(
        "eim_Image& eim_UVByteImage::operator=( const eim_Image& imageA ): "
        "attempt to copy an unhandled type \"%s\"",
        eim_string(imageA.type()).c_str());
  }
  // The static type now picks the defaulted assignment. With imageA itself this operator would
  // call itself for ever.
  return *this = *source;
}

ebs_Object& eim_UVByteImage::operator=(const ebs_Object& objectA) {
  // Other image types end here with the error of the overload for eim_Image, and are not tried as
  // pre-images.
  if (const auto* const image = ebs_cast<eim_Image>(objectA)) {
    return *this = *image;
  }
  if (const auto* const preImage = ebs_cast<eim_PreImage>(objectA)) {
    preImage->getUVByteImage(*this);
    return *this;
  }
  throw ert_Error(
      "ebs_Object& eim_UVByteImage::operator=( const ebs_Object& objectA ):\n"
      "cannot convert %s into eim_UVByteImage",
      objectA.classId().name);
}

void eim_UVByteImage::copy(const eim_Image& imageA,
                           const ets_IntRect& sectionA) {
  if (&imageA == this) {
    throw ert_Error(
        "void eim_UVByteImage::copy( const eim_Image& imageA, const "
        "ets_IntRect& sectionA ):\n: destination and source is the same image");
  }
  cut(imageA, sectionA);
}

void eim_UVByteImage::copy(int32 xA, int32 yA, const eim_Image& imageA,
                           const ets_IntRect& sectionA) {
  constexpr char kFunction[] =
      "void eim_UVByteImage::copy( int32 xA, int32 yA, const eim_Image& "
      "imageA, const ets_IntRect& sectionA )";
  // Stands before the check for the same image, so copying an empty image onto itself does nothing
  // and does not raise.
  if (imageA.pixelCount() == 0) return;
  if (&imageA == this) {
    throw ert_Error("%s:\ndestination and source is the same image", kFunction);
  }
  const eim_Section section(xA, yA, sectionA, *this);
  // Rectangles that do not meet are only worth a warning, and the destination keeps its pixels.
  if (section.isApart()) {
    ert_warn("%s:\nno section shared by destination and source rectangle",
             kFunction);
    return;
  }
  if (!section.copy<eim_UVByteImage>(imageA, *this)) {
    throw ert_Error("%s:\n: source image (%s) not handled", kFunction,
                    imageA.classId().name);
  }
}

FACE_NAMESPACE_END
