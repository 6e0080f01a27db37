#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PreImage.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

[[noreturn]] void raiseNotAvailable(const char* functionA,
                                    const eim_PreImage& preImageA) {
  throw ert_Error("%s:\nFunction is not available in %s", functionA,
                  preImageA.classId().name);
}

void requireByteImage(const char* functionA, const eim_PreImage& preImageA) {
  if (preImageA.hasByteImage()) return;
  throw ert_Error("%s:\npre image has no byte image", functionA);
}

// Calls the function if the image is of that class.
template <typename Image, typename Function>
bool visit(eim_Image& imageA, const Function& functionA) {
  Image* const imagePtr = ebs_cast<Image>(imageA);
  if (imagePtr != nullptr) functionA(*imagePtr);
  return imagePtr != nullptr;
}

}  // namespace

ebs_Object& eim_PreImage::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<eim_PreImage>(objectA);
}

bool eim_PreImage::operator==(const ebs_Object& objectA) const {
  return ebs_cast<eim_PreImage>(objectA) != nullptr;
}

void eim_PreImage::getByteImage(eim_ByteImage&) const {
  raiseNotAvailable(
      "void eim_PreImage::getByteImage( eim_ByteImage& imageA ) const", *this);
}

void eim_PreImage::getUVByteImage(eim_UVByteImage&) const {
  raiseNotAvailable(
      "void eim_PreImage::getUVByteImage( eim_UVByteImage& imageA ) const",
      *this);
}

void eim_PreImage::getSegmLCByteImage(eim_SegmLCByteImage& imageA) const {
  requireByteImage(
      "void eim_PreImage::getSegmLCByteImage( eim_SegmLCByteImage& imageA ) "
      "const",
      *this);
  if (!hasUVByteImage()) {
    eim_ByteImage gray;
    getByteImage(gray);
    imageA = gray;
    return;
  }
  imageA.free();  // Other holders of its images keep them as they are.
  getByteImage(imageA.yImage());
  getUVByteImage(imageA.uvImage());
  imageA.determineLog2SizeRatio();
}

void eim_PreImage::getRGBByteImage(eim_RGBByteImage& imageA) const {
  requireByteImage(
      "virtual void eim_PreImage::getRGBByteImage( eim_RGBByteImage& imageA ) "
      "const",
      *this);
  eim_SegmLCByteImage segmented;
  getSegmLCByteImage(segmented);
  imageA = segmented;
}

void eim_PreImage::getImage(eim_Image& imageA) const {
  const bool isKnown =
      visit<eim_ByteImage>(imageA, [&](auto& image) { getByteImage(image); }) ||
      visit<eim_SegmLCByteImage>(
          imageA, [&](auto& image) { getSegmLCByteImage(image); }) ||
      visit<eim_UVByteImage>(imageA,
                             [&](auto& image) { getUVByteImage(image); }) ||
      visit<eim_RGBByteImage>(imageA,
                              [&](auto& image) { getRGBByteImage(image); });
  if (!isKnown) {
    throw ert_Error(
        "void eim_PreImage::getImage( eim_Image& imageA ) const:\n"
        "cannot convert to image %s",
        imageA.classId().name);
  }
}

ebs_Object& eim_PreImageCreator::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<eim_PreImageCreator>(objectA);
}

bool eim_PreImageCreator::operator==(const ebs_Object& objectA) const {
  return ebs_cast<eim_PreImageCreator>(objectA) != nullptr;
}

ebs_ObjectRef eim_PreImageCreator::createPreImage(
    const eim_Image& imageA) const {
  ebs_ObjectRef preImage(preImageClassId());
  createPreImage(imageA, preImage.object<eim_PreImage>());
  return preImage;
}

ebs_ObjectRef eim_PreImageCreator::createPreImage(const char* fileNameA) const {
  ebs_ObjectRef preImage(preImageClassId());
  createPreImage(fileNameA, preImage.object<eim_PreImage>());
  return preImage;
}

FACE_NAMESPACE_END
