/*
 * Compares, stores, loads, cuts and mirrors images, written once for all kinds of pixels. Writing
 * and reading put the part of the base class and a version first and leave size and pixels to
 * writePixels and readPixels, which must agree on every label, comma and byte. Streams are either
 * text or binary, and each of the two takes its own path. Cutting only checks and sets the size
 * here; the pixels come from the copy function of the derived class.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

#include <type_traits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

// In text, numbers that are not whole and records need more than a blank
// between them.
template <typename Pixel>
constexpr bool kHasCommas = !std::is_integral_v<Pixel>;

// In binary form.
template <typename Pixel>
constexpr int64 kBytesPerPixel = sizeof(Pixel);
template <>
constexpr int64 kBytesPerPixel<ebs_AbsPhase> = 6;  // Has a gap in memory.

// Whether pixels have the same size in memory as in a file, so that all can go in one block. Those
// with a gap go one by one.
template <typename Pixel>
constexpr bool kIsBlock = kBytesPerPixel<Pixel> == sizeof(Pixel);

template <typename Pixel>
bool equal(const Pixel& aA, const Pixel& bA) {
  return aA == bA;
}

// Each part is compared on its own, so a large real part does not excuse a difference in the
// imaginary one.
bool equal(const ebs_Complex& aA, const ebs_Complex& bA) {
  return ebs_almostEqual(aA.re, bA.re) && ebs_almostEqual(aA.im, bA.im);
}

bool equal(const ebs_AbsPhase& aA, const ebs_AbsPhase& bA) {
  constexpr int32 kMaxSteps = 9;
  // The difference of two phases wraps around: 32767 and -32768 are one step apart.
  const int32 steps = (aA.phase - bA.phase).steps;
  return ebs_almostEqual(aA.abs, bA.abs) && std::abs(steps) <= kMaxSteps;
}

// In text, a missing number is an error, not 0.
template <typename Value>
void readTextValue(esm_InStream& inA, Value& valueA) {
  inA.skipBlanksAndComments();
  // Blanks are skipped before this, so that only the number itself can move the position.
  const int64 start = inA.tellg();
  ebs_readElement(inA, valueA);
  if (inA.tellg() == start) {
    inA.raiseParseError(
        "esm_InStream& eim_Image::read( esm_InStream& inA ): a number is "
        "missing");
  }
}

// Data without pixels could claim any size, and who then went through the rows
// would be busy for long.
constexpr int32 kMaxSideWithoutPixels = 65535;

// Boxes around faces may come from a damaged file. A section that consists of
// border pixels for the most part must not have more.
constexpr int64 kMaxRepeatedPixels = 1 << 24;

// Labels stand in text only; the binary form has just the numbers, width first.
int32 readSide(esm_InStream& inA, const char* labelA) {
  int32 side;
  if (inA.isText()) {
    inA.expect(labelA);
    readTextValue(inA, side);
  } else {
    inA >> side;
  }
  return side;
}

}  // namespace

template <typename Pixel>
bool eim_PixelImage<Pixel>::operator==(const eim_Image& imageA) const {
  const auto* const other = dynamic_cast<const eim_PixelImage*>(&imageA);
  // The sizes must agree before std::equal runs, as it gets no end for the second image and would
  // read beyond a smaller one.
  return other != nullptr && eim_Image::operator==(imageA) &&
         width() == other->width() && height() == other->height() &&
         std::equal(
             this->begin(), this->end(), other->begin(),
             [](const Pixel& aA, const Pixel& bA) { return equal(aA, bA); });
}

template <typename Pixel>
esm_OutStream& eim_PixelImage<Pixel>::write(esm_OutStream& outA) const {
  eim_Image::write(outA) << ebs_version100();
  writePixels(outA);
  return outA;
}

template <typename Pixel>
esm_InStream& eim_PixelImage<Pixel>::read(esm_InStream& inA) {
  ebs_Version version;
  eim_Image::read(inA) >> version;
  ebs_version100().checkNewer(version, classId());
  readPixels(inA);
  return inA;
}

template <typename Pixel>
void eim_PixelImage<Pixel>::writePixels(esm_OutStream& outA) const {
  if (!outA.isText()) {
    outA << width() << height();
    if constexpr (kIsBlock<Pixel>) {
      outA.writeBlock(this->data, pixelCount() * kBytesPerPixel<Pixel>);
    } else {
      for (const Pixel& pixel : *this) outA << pixel;
    }
    return;
  }
  outA << "width = " << width() << "\nheight = " << height() << "\n";
  for (int32 y = 0; y < height(); ++y) {
    for (int32 x = 0; x < width(); ++x) {
      // Gives "1.5, -2" for floats, but "0 255 " for bytes, with a blank after the last one as
      // well.
      if (kHasCommas<Pixel> && x > 0) outA << ", ";
      outA << this->pixel(x, y);
      if (!kHasCommas<Pixel>) outA << " ";
    }
    outA << "\n";
  }
}

template <typename Pixel>
void eim_PixelImage<Pixel>::readPixels(esm_InStream& inA) {
  const int32 width = readSide(inA, "width =");
  const int32 height = readSide(inA, "height =");
  // In text, even the shortest pixel comes with a blank.
  const int64 bytesPerPixel = inA.isText() ? 2 : kBytesPerPixel<Pixel>;
  const int64 pixels = int64{width} * height;
  // This comes before any memory is taken. Dividing the remaining bytes avoids a product that
  // could overflow: 100 bytes hold at most 25 floats. The signs need their own tests, as two
  // negative sides have a positive product.
  if (width < 0 || height < 0 || pixels > inA.remaining() / bytesPerPixel ||
      (pixels == 0 && std::max(width, height) > kMaxSideWithoutPixels)) {
    inA.raiseParseError(
        "esm_InStream& eim_Image::read( esm_InStream& inA ): the remaining "
        "%lli bytes cannot hold %i x %i pixels",
        inA.remaining(), width, height);
  }
  size(width, height);
  if (!inA.isText()) {
    if constexpr (kIsBlock<Pixel>) {
      inA.readBlock(this->data, pixelCount() * kBytesPerPixel<Pixel>);
    } else {
      for (Pixel& pixel : *this) inA >> pixel;
    }
    return;
  }
  for (int32 y = 0; y < height; ++y) {
    for (int32 x = 0; x < width; ++x) {
      if (kHasCommas<Pixel> && x > 0) inA.expect(",");
      readTextValue(inA, this->pixel(x, y));
    }
  }
}

template <typename Pixel>
void eim_PixelImage<Pixel>::cut(const eim_Image& imageA,
                                const ets_IntRect& sectionA) {
  // In 64 bits, as corners at both limits of int32 are 4294967295 apart.
  const int64 width = int64{sectionA.vecMax.x} - sectionA.vecMin.x;
  const int64 height = int64{sectionA.vecMax.y} - sectionA.vecMin.y;
  // At least 16777216 pixels are allowed, and more only for sources above 4194304 pixels.
  const int64 maxPixels =
      std::max(kMaxRepeatedPixels, int64{4} * imageA.pixelCount());
  // The first two tests keep the product within 64 bits.
  if (width != static_cast<int32>(width) ||
      height != static_cast<int32>(height) ||
      (width > 0 && width * height > maxPixels)) {
    throw ert_RangeError(
        "copy( const eim_Image&, const ets_IntRect& ): a section of %lli x "
        "%lli pixels is too large for an image of %i x %i",
        width, height, imageA.width(), imageA.height());
  }
  size(static_cast<int32>(width), static_cast<int32>(height));
  if (imageA.pixelCount() == 0) this->fill(Pixel());
  // The size has to be set before, as this copy fills only what lies in the target.
  copy(0, 0, imageA, sectionA);
}

template <typename Pixel>
void eim_PixelImage<Pixel>::mirrorX() {
  for (int32 y = 0; y < height(); ++y) {
    std::reverse(this->row(y), this->row(y) + width());
  }
}

template <typename Pixel>
void eim_PixelImage<Pixel>::mirrorY() {
  // Stops at half the height, or rows would be swapped back. The middle one of 3 rows stays where
  // it is.
  for (int32 y = 0; y < height() / 2; ++y) {
    std::swap_ranges(this->row(y), this->row(y) + width(),
                     this->row(height() - 1 - y));
  }
}

// The templates are defined in this file, so a new kind of pixel needs a line here to link.
template class eim_PixelImage<ebs_AbsPhase>;
template class eim_PixelImage<ebs_Complex>;
template class eim_PixelImage<ebs_RGBByte>;
template class eim_PixelImage<ebs_UVByte>;
template class eim_PixelImage<float>;
template class eim_PixelImage<int16>;
template class eim_PixelImage<int32>;
template class eim_PixelImage<uint8>;

FACE_NAMESPACE_END
