/*
 * Converts, combines, paints, warps and stores images of one byte per pixel. Where another image
 * comes in, its class at run time decides how its pixels are read, and the work itself is left to
 * shared templates. Methods that would resize or overwrite their own source work on a copy of it
 * or refuse. Image files go by way of egr_Bitmap; other streams hold the data of the base class, a
 * version and then the pixels, plain or as patch code, and read() has to follow the order in which
 * write() puts them.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/BitmapObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Graphics.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BitmapConversion.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PatchCode.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelOperation.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PreImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Section.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ShortImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Warping.h"

FACE_NAMESPACE_BEGIN

namespace {

// From this version on, text names the compression type, and the type byte of binary data may also
// stand for plain pixels. read() tells the older forms apart by it.
constexpr int32 kVersion = 101;

// The oldest binary data had a shorter version number.
int32 readVersion(esm_InStream& inA) {
  if (inA.isOldBinary() && inA.ioType() == esm_IO_BINARY4) {
    int16 version;
    inA >> version;
    return version;
  }
  return ebs_version(inA, eim_ByteImage::staticClassId(), kVersion, false);
}

}  // namespace

eim_ByteImage& eim_ByteImage::operator=(const eim_Image& imageA) {
  if (&imageA == this) return *this;
  if (const auto* const bytes = ebs_cast<eim_ByteImage>(imageA)) {
    return *this = *bytes;
  }
  // Of a segmented image only the Y part is taken.
  if (const auto* const segmented = ebs_cast<eim_SegmLCByteImage>(imageA)) {
    return *this = segmented->yImage();
  }
  if (!eim_assign<eim_FloatImage, eim_ComplexImage, eim_RGBByteImage,
                  eim_IntImage, eim_ShortImage>(*this, imageA)) {
    throw ert_Error(
        "eim_Image& eim_ByteImage::operator=( const eim_Image& imageA ): "
        "attempt to copy an unknown type");
  }
  return *this;
}

// Tries images first, then pre-images and bitmap objects. An image goes on to the overload for
// eim_Image, which picks the conversion by its class.
ebs_Object& eim_ByteImage::operator=(const ebs_Object& objectA) {
  if (const auto* const image = ebs_cast<eim_Image>(objectA)) {
    return *this = *image;
  }
  if (const auto* const preImage = ebs_cast<eim_PreImage>(objectA)) {
    preImage->getByteImage(*this);
    return *this;
  }
  if (const auto* const bitmapObj = ebs_cast<egr_BitmapObj>(objectA)) {
    const egr_Bitmap& bitmap = *bitmapObj;
    return *this = bitmap;
  }
  throw ert_Error(
      "ebs_Object& eim_ByteImage::operator=( const ebs_Object& objectA ):\n"
      "cannot convert %s into eim_ByteImage",
      objectA.classId().name);
}

eim_ByteImage& eim_ByteImage::operator=(const egr_Bitmap& bitmapA) {
  eim_import(bitmapA, *this);
  return *this;
}

eim_ByteImage& eim_ByteImage::operator+=(const eim_Image& imageA) {
  return eim_calculate<eim_ByteImage, eim_FloatImage, eim_IntImage>(
      *this, eim_Plus(), imageA);
}

eim_ByteImage& eim_ByteImage::operator-=(const eim_Image& imageA) {
  return eim_calculate<eim_ByteImage, eim_FloatImage, eim_IntImage>(
      *this, eim_Minus(), imageA);
}

eim_ByteImage& eim_ByteImage::operator*=(const eim_Image& imageA) {
  return eim_calculate<eim_ByteImage, eim_FloatImage, eim_IntImage>(
      *this, eim_Times(), imageA);
}

eim_ByteImage& eim_ByteImage::import(const eim_Image& imageA,
                                     ebs_CmplConvType typeA, float minA,
                                     float maxA) {
  // Maps minA to 0 and maxA to 255, so the two must differ. From -1 to 1 the scale is 127.5, and a
  // part of 0 becomes 127.5 before eim_cut() makes a byte of it.
  const float scale = 255 / (maxA - minA);
  eim_importPart(*this, imageA, typeA,
                 "eim_ByteImage& eim_ByteImage::import( const eim_Image& "
                 "imageA, ebs_CmplConvType typeA, float minA, float maxA )",
                 [=](float partA, const auto&) {
                   return eim_cut<uint8>(scale * (partA - minA));
                 });
  return *this;
}

eim_ByteImage& eim_ByteImage::import(const eim_ShortImage& imageA, float minA,
                                     float maxA) {
  const float scale = 255 / (maxA - minA);
  // The size has to be right before the loop, which writes as many pixels as the source has.
  size(imageA.width(), imageA.height());
  std::transform(imageA.begin(), imageA.end(), begin(), [=](int16 pixelA) {
    return eim_cut<uint8>(scale * (pixelA - minA));
  });
  return *this;
}

egr_Bitmap& eim_ByteImage::convertTo(egr_Bitmap& bitmapA) const {
  eim_export(*this, bitmapA);
  return bitmapA;
}

void eim_ByteImage::paint(const egr_Graphics& graphicsA, int32 xA,
                          int32 yA) const {
  if (pixelCount() == 0) return;
  egr_Bitmap bitmap;  // Of these pixels.
  // The cast is needed because create() takes memory that can be written to, while drawBitmap()
  // gets the bitmap as const. The bitmap is gone when this method returns, so the graphics must
  // not hold on to it.
  bitmap.create(const_cast<uint8*>(data), egr_BYTE_GRAY, width(), height(), 0);
  graphicsA.drawBitmap(xA, yA, width(), height(), bitmap, 0, 0, width(),
                       height());
}

void eim_ByteImage::paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                          int32 widthA, int32 heightA) const {
  if (pixelCount() == 0) return;
  eim_ByteImage scaled;
  // Scales into an image of its own, then paints that at its natural size.
  scaled.rescale(*this, widthA, heightA);
  scaled.paint(graphicsA, xA, yA);
}

void eim_ByteImage::copy(const eim_Image& imageA, const ets_IntRect& sectionA) {
  if (&imageA == this) {
    throw ert_Error(
        "void eim_ByteImage::copy( const eim_Image& imageA, const ets_IntRect& "
        "sectionA ): destination and source is the same image");
  }
  cut(imageA, sectionA);
}

void eim_ByteImage::copy(int32 xA, int32 yA, const eim_Image& imageA,
                         const ets_IntRect& sectionA) {
  // An empty source changes nothing, whatever its class.
  if (imageA.pixelCount() == 0) return;
  if (&imageA == this) {
    // Where source and target overlap, pixels would be overwritten before they are read: moved
    // right by one, the first pixel could spread over the whole row. The copy is another object,
    // so the call does not come back here.
    copy(xA, yA, eim_ByteImage(*this), sectionA);
    return;
  }
  const eim_Section section(xA, yA, sectionA, *this);
  if (!section.copy<eim_ByteImage, eim_FloatImage>(imageA, *this)) {
    throw ert_NotImplementedError(
        "void eim_ByteImage::copy( int32 xA, int32 yA, const eim_Image& "
        "imageA, const ets_IntRect& sectionA ): cannot copy from '%s'",
        imageA.classId().name);
  }
}

void eim_ByteImage::warp(const eim_Image& imageA, const ets_Float2DAlt& altA,
                         int32 widthA, int32 heightA) {
  const auto* source = ebs_cast<eim_ByteImage>(imageA);
  if (source == nullptr && ebs_cast<eim_RGBByteImage>(imageA) == nullptr) {
    throw ert_Error(
        "warp: only eim_RGBByteImage or eim_ByteImage allowed as first "
        "argument");
  }
  eim_ByteImage converted;
  // RGB images are turned into gray first. This image needs a copy, too, because size() below
  // changes it before its pixels are read.
  if (source == nullptr || source == this) {
    converted = imageA;
    source = &converted;
  }
  size(widthA, heightA);
  if (source->pixelCount() == 0) {
    // An empty source gives a black image of the requested size; in warpInverse() it gives a
    // medium gray of 128.
    fill(0);
  } else {
    // The inverse of altA is passed here, whereas warpInverse() hands on its map as it is.
    eim_warp<uint8>(*source, altA.inverse(), *this);
  }
}

void eim_ByteImage::warpInverse(const eim_Image& imageA,
                                const ets_VectorMap2D& mapA, int32 widthA,
                                int32 heightA) {
  const auto* const source = ebs_cast<eim_ByteImage>(imageA);
  if (source == nullptr) {
    throw ert_Error(
        "warpInverse: only eim_ByteImage allowed as first argument");
  }
  if (source == this) {
    // Like warp(), this must not resize its own source. RGB images are refused here rather than
    // converted.
    warpInverse(eim_ByteImage(*this), mapA, widthA, heightA);
    return;
  }
  size(widthA, heightA);
  if (source->pixelCount() == 0) {
    fill(128);
  } else {
    eim_warpThrough(*source, mapA, *this);
  }
}

esm_OutStream& eim_ByteImage::write(esm_OutStream& outA) const {
  if (eim_isImageFile(outA.ioType())) {
    const bool isGray = outA.ioType() != esm_IO_PPM;
    // PPM gets RGB pixels, the other formats gray ones.
    return eim_writeFile(outA, *this, isGray ? egr_BYTE_GRAY : egr_LONG_RGB);
  }
  eim_Image::write(outA);
  ebs_writeVersion(outA, staticClassId(), kVersion, false);
  if (outA.isText()) {
    // Text names the compression type, but its pixels are plain in any case.
    outA << "compression type = " << compressionType << "\n";
    writePixels(outA);
    return outA;
  }
  // The compressed form has 16 bits for each side.
  constexpr int32 kMaxSide = std::numeric_limits<int16>::max();
  // An image 40000 pixels wide is written plain, as 40000 exceeds 32767. The setting itself stays,
  // so a smaller image can be compressed later.
  const bool isCompressed = compressionType != eim_UNCOMPRESSED &&
                            width() <= kMaxSide && height() <= kMaxSide;
  // Tells what really follows, which may differ from compressionType; read() chooses by this byte.
  outA << static_cast<uint8>(isCompressed ? eim_4x4_PATCH : eim_UNCOMPRESSED);
  if (isCompressed) {
    writeCompressed(outA);
  } else {
    writePixels(outA);
  }
  return outA;
}

esm_InStream& eim_ByteImage::read(esm_InStream& inA) {
  if (eim_isImageFile(inA.ioType())) {
    egr_Bitmap bitmap;
    bitmap.read(inA);
    *this = bitmap;
    return inA;
  }
  eim_Image::read(inA);
  const bool isOld = readVersion(inA) < kVersion;
  if (inA.isText() && !isOld) {
    inA.expect("compression type =");
    inA >> compressionType;
  }
  // Text has plain pixels in every version. So has old binary data, except for esm_IO_BINARY4,
  // where a type byte comes first and must be eim_4x4_PATCH.
  if (inA.isText() || (isOld && inA.ioType() != esm_IO_BINARY4)) {
    readPixels(inA);
    return inA;
  }
  uint8 type;
  inA >> type;
  if (type == eim_4x4_PATCH) {
    readCompressed(inA);
  } else if (type == eim_UNCOMPRESSED && !isOld) {
    readPixels(inA);
  } else {
    throw ert_Error(
        "esm_InStream& eim_ByteImage::readCompressed( esm_InStream& inA ): "
        "unsupported compression type '%s'",
        eim_string(static_cast<eim_CompressionType>(type)).c_str());
  }
  // Set only once the pixels have been read, so an error leaves the former type.
  compressionType = static_cast<eim_CompressionType>(type);
  return inA;
}

void eim_ByteImage::writeCompressed(esm_OutStream& outA) const {
  // The sides must fit into 16 bits, which write() has checked; a larger one would be changed by
  // the cast.
  outA << static_cast<int16>(width()) << static_cast<int16>(height());
  ebs_writeArr(outA, eim_encodePatches(*this));
}

void eim_ByteImage::readCompressed(esm_InStream& inA) {
  // Must have the types and the order that writeCompressed() uses, as the code alone is not
  // enough: eim_decodePatches() also takes the size.
  int16 width, height;
  ebs_ByteArr code;
  inA >> width >> height;
  ebs_readArr(inA, code);
  eim_decodePatches(code, width, height, *this);
}

FACE_NAMESPACE_END
