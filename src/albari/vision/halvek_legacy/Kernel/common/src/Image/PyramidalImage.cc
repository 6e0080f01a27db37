/*
 * Keeps an image together with smaller copies of it, each half as wide and high as the one before.
 * Assignment and arithmetic change level 0 only, and renewLevels() then calculates the others from
 * it, from fine to coarse. Both sides must therefore be divisible by 2 to the power of depth - 1.
 * Levels are created when first asked for, and those above 0 take the class of level 0.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PyramidalImage.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Halving.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

// It also keeps the shifts by depth - 1 within int32, as 1 << 30 still fits.
constexpr int32 kMaxDepth = 31;  // No side can be halved more often.

// Null if the image is no pyramid.
const eim_PyramidalImage* asPyramid(const eim_Image& imageA) {
  return ebs_cast<eim_PyramidalImage>(imageA);
}

// Fills some rows of an image from one that is twice as large.
template <typename Pixel>
void halveInto(const eim_TmplImage<Pixel>& finerA, int32 beginA, int32 endA,
               eim_TmplImage<Pixel>& imageA) {
  // Row y comes from rows 2y and 2y + 1, so rows 2 and 3 need rows 4 to 7 of the finer image,
  // which must be finished by then.
  for (int32 y = beginA; y < endA; ++y) {
    eim_halveRows(finerA.row(2 * y), finerA.row(2 * y + 1), imageA.width(),
                  imageA.row(y));
  }
}

}  // namespace

// Starts with a single empty slot. levelClassE decides what level() puts there, a byte image until
// another class is assigned.
eim_PyramidalImage::eim_PyramidalImage()
    : levelClassE(eim_ByteImage::staticClassId()) {
  levelsE.exactSize = true;
  levelsE.size(1, false);
}

// Changes only the number of slots. New levels get their size and pixels from size() or the next
// renewal.
void eim_PyramidalImage::depth(int32 depthA) {
  if (depthA <= 0) {
    throw ert_RangeError(
        "void eim_PyramidalImage::depth( int32 depthA ): depthA = %i must be "
        "higher than 0",
        depthA);
  }
  if (depthA > kMaxDepth) {
    throw ert_RangeError(
        "void eim_PyramidalImage::depth( int32 depthA ): depthA = %i must not "
        "be higher than %i",
        depthA, kMaxDepth);
  }
  if (depthA == depth()) return;
  // From here on a smaller depth may leave images in memory behind the end, which assignBase() has
  // to reckon with.
  levelsE.exactSize = false;
  levelsE.size(depthA, false);
}

eim_Image& eim_PyramidalImage::level(int32 indexA) const {
  eim_ImagePtr& image = levelsE[indexA];
  // Fills an empty slot even though the method is const. Higher levels ask level 0 for its class,
  // which creates that one first if need be. The index is not checked here, but in image().
  if (!image) image.create(indexA == 0 ? levelClassE : level(0).classId());
  return *image;
}

const eim_Image& eim_PyramidalImage::image(int32 indexA) const {
  if (indexA < 0 || indexA >= depth()) {
    throw ert_RangeError(
        "const eim_Image& eim_PyramidalImage::image( int32 indexA ) const: "
        "indexA = %i is out of range [ 0, %i ]",
        indexA, depth() - 1);
  }
  return level(indexA);
}

void eim_PyramidalImage::requireDivisible(int32 widthA, int32 heightA) const {
  // At depth 4 the rest is 7. Joining the sides by | tests both at once: 24 and 16 give 24, whose
  // low three bits are 0, while 20 and 16 give 20, which leaves 4 and is refused.
  const int32 rest = (1 << (depth() - 1)) - 1;
  if (((widthA | heightA) & rest) == 0) return;
  throw ert_RangeError(
      "void eim_PyramidalImage::size( int32 widthA, int32 heightA ): cannot "
      "allocate pyramid of depth %i from width = %i and height = %i",
      depth(), widthA, heightA);
}

void eim_PyramidalImage::size(int32 widthA, int32 heightA) {
  requireDivisible(widthA, heightA);
  for (int32 i = 0; i < depth(); ++i) {
    // At depth 3, 16 by 8 gives levels of 16 by 8, 8 by 4 and 4 by 2. No shift loses a bit, as the
    // sides were checked before.
    level(i).size(widthA >> i, heightA >> i);
  }
}

// Falls back to depth 1, so a deeper pyramid needs its depth set again. The class of the base is
// kept.
void eim_PyramidalImage::free() {
  levelsE.clear();
  levelsE.size(1, false);
}

eim_PyramidalImage& eim_PyramidalImage::operator=(
    const eim_PyramidalImage& imageA) {
  if (&imageA == this) return *this;
  // The depth has to come first, because assignBase() checks the sides against it and builds that
  // many levels. Only the other's level 0 is copied, the rest is calculated anew.
  depth(imageA.depth());
  assignBase(imageA.level(0));
  return *this;
}

// A pyramid brings its own depth along, while any other image becomes the base of a pyramid that
// keeps its present depth.
eim_PyramidalImage& eim_PyramidalImage::operator=(const eim_Image& imageA) {
  if (const eim_PyramidalImage* const pyramid = asPyramid(imageA)) {
    return *this = *pyramid;
  }
  assignBase(imageA);
  return *this;
}

void eim_PyramidalImage::assignBase(const eim_Image& imageA) {
  // Checked before anything changes, so an image that does not fit leaves the pyramid as it was.
  requireDivisible(imageA.width(), imageA.height());
  // The image may be a plane of a level that goes.
  ert_TmplArr<eim_ImagePtr> oldLevels;
  // level() creates images only in empty slots, so those of another class must go before the new
  // base is assigned. oldLevels holds them until the end of the method.
  if (imageA.classId().number != levelClassE.number) {
    oldLevels = levelsE;
    // Must be set before level(0) below creates the new base from it.
    levelClassE = imageA.classId();
    // Also those that a smaller depth has left in memory.
    const int32 depth = this->depth();
    levelsE.clear();
    levelsE.size(depth, false);
  }
  level(0) = imageA;
  renewLevels();
}

bool eim_PyramidalImage::operator==(const eim_Image& imageA) const {
  if (!eim_Image::operator==(imageA)) return false;
  throw ert_NotImplementedError(
      "bool eim_PyramidalImage::operator==( const eim_PyramidalImage& /* "
      "pyramidalImageA */ ) const: not impleneted");
}

template <typename Operator>
eim_PyramidalImage& eim_PyramidalImage::calculate(const eim_Image& imageA,
                                                  const char* functionA,
                                                  const Operator& operatorA) {
  // Of another pyramid only level 0 takes part, and its depth does not matter. For a plain image
  // the size check is left to the operator of level 0.
  const eim_PyramidalImage* const pyramid = asPyramid(imageA);
  if (pyramid != nullptr &&
      (pyramid->width() != width() || pyramid->height() != height())) {
    throw ert_RangeError(
        "eim_Image& eim_PyramidalImage::%s( const eim_Image& imageA ): images "
        "differ in size",
        functionA);
  }
  operatorA(level(0), pyramid != nullptr ? pyramid->level(0) : imageA);
  renewLevels();
  return *this;
}

eim_PyramidalImage& eim_PyramidalImage::operator+=(const eim_Image& imageA) {
  // The lambda calls the operator of the level's own class. The name serves only for the error
  // about sizes.
  return calculate(imageA, "operator+=",
                   [](eim_Image& aA, const eim_Image& bA) { aA += bA; });
}

eim_PyramidalImage& eim_PyramidalImage::operator-=(const eim_Image& imageA) {
  return calculate(imageA, "operator-=",
                   [](eim_Image& aA, const eim_Image& bA) { aA -= bA; });
}

eim_PyramidalImage& eim_PyramidalImage::operator*=(const eim_Image& imageA) {
  return calculate(imageA, "operator*=",
                   [](eim_Image& aA, const eim_Image& bA) { aA *= bA; });
}

void eim_PyramidalImage::renewLevels() {
  // With a single level nothing is derived, so the base may then be of any class. Deeper pyramids
  // need one of the three below.
  if (depth() == 1) return;
  const eim_Image& base = level(0);
  if (ebs_cast<eim_ByteImage>(base) != nullptr) {
    average<eim_ByteImage>();
  } else if (ebs_cast<eim_RGBByteImage>(base) != nullptr) {
    average<eim_RGBByteImage>();
  } else if (ebs_cast<eim_SegmLCByteImage>(base) != nullptr) {
    // Each level is made from the one before, so the order must go upwards. The casts hold because
    // level() gives all levels the class of level 0.
    for (int32 i = 1; i < depth(); ++i) {
      dynamic_cast<eim_SegmLCByteImage&>(level(i)).downsampleBy2(
          dynamic_cast<eim_SegmLCByteImage&>(level(i - 1)), eim_UV_SAMPLE_FAST);
    }
  } else {
    throw ert_Error(
        "void eim_PyramidalImage::create() : instance of baseImageL '%s' is "
        "not handled",
        base.classId().name);
  }
}

template <typename Image>
void eim_PyramidalImage::average() {
  // Needed here too, as calculate() does not check the sides and the depth may have grown since
  // they were set.
  requireDivisible(width(), height());
  for (int32 i = 1; i < depth(); ++i) {
    level(i).size(width() >> i, height() >> i);
  }
  // Stripe by stripe through all levels, so that the rows are still in the
  // cache when the next level needs them.
  const int32 stripe = 1 << (depth() - 1);
  for (int32 y = 0; y < height(); y += stripe) {
    // Level i - 1 must have its rows of this stripe before level i reads them, so the levels
    // cannot be taken in another order.
    for (int32 i = 1; i < depth(); ++i) {
      halveInto(dynamic_cast<const Image&>(level(i - 1)), y >> i,
                (y + stripe) >> i, dynamic_cast<Image&>(level(i)));
    }
  }
}

void eim_PyramidalImage::paint(const egr_Graphics& graphicsA, int32 xA,
                               int32 yA) const {
  // Only the full resolution is painted, the smaller levels are not shown.
  level(0).paint(graphicsA, xA, yA);
}

void eim_PyramidalImage::paint(const egr_Graphics& graphicsA, int32 xA,
                               int32 yA, int32 widthA, int32 heightA) const {
  level(0).paint(graphicsA, xA, yA, widthA, heightA);
}

esm_OutStream& eim_PyramidalImage::write(esm_OutStream& outA) const {
  eim_Image::write(outA) << ebs_version100();
  throw ert_NotImplementedError(
      outA.isText() ? "write(esm_OutStream& outA) not yet implemented"
                    : "write( esm_OutStream& outA ) not yet implemented");
}

esm_InStream& eim_PyramidalImage::read(esm_InStream& inA) {
  ebs_Version version;
  eim_Image::read(inA) >> version;
  ebs_version100().checkNewer(version, classId());
  throw ert_NotImplementedError(
      inA.isText() ? "read(esm_InStream& inA) not yet implemented"
                   : "read( esm_InStream& inA ) not yet implemented");
}

FACE_NAMESPACE_END
