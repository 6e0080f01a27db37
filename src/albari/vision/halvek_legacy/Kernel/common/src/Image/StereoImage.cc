/*
 * Treats two images as one by passing the work on to both. Access goes through left() and right(),
 * which create a missing half of the type in halfTypeE, so either pointer may be null until then.
 * Copying clones the halves that exist, assignment converts into the halves that are here, and
 * reading replaces both together with halfTypeE once they have passed the checks.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/StereoImage.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kGap = 4;  // Between the halves, in pixels.

// Null if the image is no pair.
const eim_StereoImage* asPair(const eim_Image& imageA) {
  return ebs_cast<eim_StereoImage>(imageA);
}

}  // namespace

// The type of a pair is that of its halves plus eim_STEREO_IMAGE: 518 - 512 gives halves of type
// 6, while 6 itself is kept. eim_STEREO_IMAGE alone is kept too and names no class for the halves,
// so half() refuses to create them.
eim_StereoImage::eim_StereoImage(eim_ImageType typeA) : halfTypeE(typeA) {
  if (typeA > eim_STEREO_IMAGE && typeA < eim_IMAGE_SEQUENCE) {
    halfTypeE = static_cast<eim_ImageType>(typeA - eim_STEREO_IMAGE);
  }
}

eim_StereoImage::eim_StereoImage(const eim_StereoImage& imageA)
    : ert_RefCounter(imageA), eim_Image(imageA), halfTypeE(imageA.halfTypeE) {
  // Cloning keeps the pixels of the two pairs apart. A half that is missing stays missing and is
  // created from halfTypeE when it is needed.
  if (imageA.leftE) leftE = imageA.leftE->clone();
  if (imageA.rightE) rightE = imageA.rightE->clone();
}

ebs_ObjectPtr eim_StereoImage::clone() const {
  ebs_ObjectPtr clone;
  clone.adopt(new eim_StereoImage(*this));
  return clone;
}

// The pointers are mutable, so even const methods such as width() may create a half and thereby
// write to the pair. The type is checked at creation only; a half that exists is returned as it
// is.
eim_Image& eim_StereoImage::half(eim_ImagePtr& halfPtrA) const {
  if (!halfPtrA) {
    if (halfTypeE >= eim_STEREO_IMAGE) {
      throw ert_Error(
          "eim_Image& eim_StereoImage::half( eim_ImagePtr& halfPtrA ) const: "
          "there are no halves of type '%s'",
          eim_string(halfTypeE).c_str());
    }
    halfPtrA.create(halfTypeE);
  }
  return *halfPtrA;
}

// The halves are assigned as eim_Image, so each converts to its own class, and halfTypeE stays
// valid without being copied.
eim_StereoImage& eim_StereoImage::operator=(const eim_StereoImage& imageA) {
  left() = imageA.left();
  right() = imageA.right();
  return *this;
}

eim_StereoImage& eim_StereoImage::operator=(const eim_Image& imageA) {
  const eim_StereoImage* const pair = asPair(imageA);
  if (pair == nullptr) {
    throw ert_Error(
        "operator=( const eim_Image& ) cannot copy image of type '%s'into "
        "StereoImage",
        eim_string(imageA.type()).c_str());
  }
  // The static type selects the assignment between pairs, not this one again.
  return *this = *pair;
}

bool eim_StereoImage::operator==(const eim_Image& imageA) const {
  // Different types are settled here as unequal. What the base class finds equal still says
  // nothing about the halves, so it ends in an error and not in an answer.
  if (!eim_Image::operator==(imageA)) return false;
  throw ert_NotImplementedError(
      "bool eim_StereoImage::operator==( const eim_StereoImage& /* "
      "stereoImageA */ ) const: not impleneted");
}

// Left goes with left and right with right, which also holds for a pair added to itself. The same
// rule applies to the two operators below.
eim_StereoImage& eim_StereoImage::operator+=(const eim_Image& imageA) {
  const eim_StereoImage* const pair = asPair(imageA);
  left() += pair != nullptr ? pair->left() : imageA;
  right() += pair != nullptr ? pair->right() : imageA;
  return *this;
}

eim_StereoImage& eim_StereoImage::operator-=(const eim_Image& imageA) {
  const eim_StereoImage* const pair = asPair(imageA);
  left() -= pair != nullptr ? pair->left() : imageA;
  right() -= pair != nullptr ? pair->right() : imageA;
  return *this;
}

eim_StereoImage& eim_StereoImage::operator*=(const eim_Image& imageA) {
  const eim_StereoImage* const pair = asPair(imageA);
  left() *= pair != nullptr ? pair->left() : imageA;
  right() *= pair != nullptr ? pair->right() : imageA;
  return *this;
}

eim_ImageType eim_StereoImage::type() const {
  // Halves of type 1 give 1 | 512 = 513. This undoes the subtraction in the constructor.
  return halfTypeE < eim_STEREO_IMAGE ? halfTypeE | eim_STEREO_IMAGE
                                      : eim_STEREO_IMAGE;
}

void eim_StereoImage::size(int32 widthA, int32 heightA) {
  left().size(widthA, heightA);
  right().size(widthA, heightA);
}

// halfTypeE is kept, so halves created later are of the same class as before.
void eim_StereoImage::free() {
  leftE.release();
  rightE.release();
}

void eim_StereoImage::exactSize(bool exactSizeA) {
  left().exactSize(exactSizeA);
  right().exactSize(exactSizeA);
}

void eim_StereoImage::paint(const egr_Graphics& graphicsA, int32 xA,
                            int32 yA) const {
  left().paint(graphicsA, xA, yA);
  right().paint(graphicsA, xA + left().width() + kGap, yA);
}

void eim_StereoImage::paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                            int32 widthA, int32 heightA) const {
  // A width of 100 gives halves of 48 and a gap of 4. With 101 the halves are the same and the
  // last column stays free, since both divisions round down.
  const int32 halfWidth = widthA / 2 - kGap / 2;
  left().paint(graphicsA, xA, yA, halfWidth, heightA);
  right().paint(graphicsA, xA + halfWidth + kGap, yA, halfWidth, heightA);
}

esm_OutStream& eim_StereoImage::write(esm_OutStream& outA) const {
  // Missing halves are created by this, so the data holds two images even for a pair not used
  // before. read() relies on the same order.
  return eim_Image::write(outA) << ebs_version100() << left() << right();
}

esm_InStream& eim_StereoImage::read(esm_InStream& inA) {
  constexpr char kFunction[] =
      "esm_InStream& eim_StereoImage::read( esm_InStream& inA )";
  ebs_Version version;
  eim_Image::read(inA) >> version;
  ebs_version100().checkNewer(version, classId());
  // Read into locals first, so that an error in either half or in the comparison leaves the
  // present halves untouched.
  eim_ImagePtr halves[2];
  for (eim_ImagePtr& half : halves) {
    // A pair in a pair could go on for ever.
    ebs_ClassId classId;
    // Looks at the class without consuming it, as load() needs to read it again.
    classId.peek(inA);
    if (classId.isDerivedFrom(staticClassId())) {
      throw ert_Error("%s: a half is a stereo image itself", kFunction);
    }
    half.load(inA);
  }
  if (halves[0]->type() != halves[1]->type() ||
      halves[0]->width() != halves[1]->width() ||
      halves[0]->height() != halves[1]->height()) {
    throw ert_Error("%s: left and right image have different settings ",
                    kFunction);
  }
  leftE = halves[0];
  rightE = halves[1];
  // Has to follow the halves that were read, or type() and halves created after free() would be of
  // the old type.
  halfTypeE = leftE->type();
  return inA;
}

FACE_NAMESPACE_END
