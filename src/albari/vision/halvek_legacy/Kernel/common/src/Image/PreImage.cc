/*
 * Builds all image forms of a pre-image from two planes, brightness and colour, that derived
 * classes may supply. The segmented image joins the planes, the RGB image is converted from the
 * segmented one, and getImage() chooses a getter by the run-time class of its target. Getters for
 * a plane that is not overridden raise an error. The creator's returning overloads make an empty
 * object of the creator's class and let the filling overloads do the work.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PreImage.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

// The class name comes from classId(), so a derived class without an ID of its own is reported
// under its base's name.
[[noreturn]] void raiseNotAvailable(const char* functionA,
                                    const eim_PreImage& preImageA) {
  throw ert_Error("%s:\nFunction is not available in %s", functionA,
                  preImageA.classId().name);
}

void requireByteImage(const char* functionA, const eim_PreImage& preImageA) {
  if (preImageA.hasByteImage()) return;
  throw ert_Error("%s:\npre image has no byte image", functionA);
}

}  // namespace

ebs_Object& eim_PreImage::operator=(const ebs_Object& objectA) {
  // The converted object goes to the virtual assignment, so a derived class that overrides that
  // one also handles assignments through ebs_Object.
  return *this = ebs_convert<eim_PreImage>(objectA);
}

bool eim_PreImage::operator==(const ebs_Object& objectA) const {
  // Only the class counts here: the cast gives null for anything that is no pre-image.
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
  // Assigning a gray image sets up both planes at once, with neutral colour, so the target needs
  // no freeing and no ratio worked out here.
  if (!hasUVByteImage()) {
    eim_ByteImage gray;
    getByteImage(gray);
    imageA = gray;
    return;
  }
  imageA.free();  // Other holders of its images keep them as they are.
  getByteImage(imageA.yImage());
  getUVByteImage(imageA.uvImage());
  // Comes last, as the ratio follows from the sizes of both planes: 3 by 3 brightness with 2 by 2
  // colour gives 1.
  imageA.determineLog2SizeRatio();
}

void eim_PreImage::getRGBByteImage(eim_RGBByteImage& imageA) const {
  requireByteImage(
      "virtual void eim_PreImage::getRGBByteImage( eim_RGBByteImage& imageA ) "
      "const",
      *this);
  // Brightness was checked above already, so that the error names this function and not
  // getSegmLCByteImage(), which would check it too.
  eim_SegmLCByteImage segmented;
  getSegmLCByteImage(segmented);
  imageA = segmented;
}

void eim_PreImage::getImage(eim_Image& imageA) const {
  // The getters are virtual, so what a derived class overrides is used here as well. A target of
  // none of the four classes is left untouched.
  if (auto* const gray = ebs_cast<eim_ByteImage>(imageA)) {
    getByteImage(*gray);
  } else if (auto* const segmented = ebs_cast<eim_SegmLCByteImage>(imageA)) {
    getSegmLCByteImage(*segmented);
  } else if (auto* const chroma = ebs_cast<eim_UVByteImage>(imageA)) {
    getUVByteImage(*chroma);
  } else if (auto* const colors = ebs_cast<eim_RGBByteImage>(imageA)) {
    getRGBByteImage(*colors);
  } else {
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
  // preImageClassId() has to name a class derived from eim_PreImage, as the new object is filled
  // through that type.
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
