/*
 * Holds a colour image as a plane of brightness and a plane of UV colours, in which one colour may
 * stand for a square of 2^n by 2^n pixels. log2SizeRatioE is that n, and uvOffsetE tells how far
 * the first colour reaches out beyond the left and the top border. uvSize() derives the size of
 * the colour plane from these and the brightness, so a change to one of them has to keep the
 * others in step. Scaling, and placing a section into the image, need a ratio of 0, which
 * log2SizeRatio() brings about.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BitmapConversion.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelOperation.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PreImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Resampling.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Section.h"

FACE_NAMESPACE_BEGIN

namespace {

// read() takes a stream with a lower version as having neither ratio nor offsets, and derives the
// ratio from the sizes.
constexpr int32 kVersion = 101;
// With 30, 1 << ratio still fits into int32, as the masks below need.
constexpr int32 kMaxLog2SizeRatio = 30;

// The smallest ratio with which the colour covers so many pixels. There must be
// some colour for them.
int32 log2Ratio(int64 sizeA, int64 uvSizeA) {
  // For 5 pixels and 3 colours, 3 << 0 is too little and 3 << 1 = 6 is enough, so the ratio is 1.
  // Without a colour the shift would stay at 0 and the loop would not end.
  int32 ratio = 0;
  while (uvSizeA << ratio < sizeA) ++ratio;
  return ratio;
}

void requireDefined(eim_YuvSampleType typeA, const char* functionA) {
  if (typeA == eim_UV_SAMPLE_FAST || typeA == eim_UV_SAMPLE_SMOOTH) return;
  throw ert_Error("eim_SegmLCByteImage::%s: undefined UV sample type",
                  functionA);
}

}  // namespace

eim_SegmLCByteImage::eim_SegmLCByteImage() {
  // Both planes must exist from the start, as assignment and size() write into them. The copying
  // constructors come here first for that reason.
  yImagePtrE.create();
  uvImagePtrE.create();
}

eim_SegmLCByteImage::eim_SegmLCByteImage(const eim_SegmLCByteImage& imageA)
    : eim_SegmLCByteImage() {
  *this = imageA;
}

eim_SegmLCByteImage::eim_SegmLCByteImage(const eim_Image& imageA)
    : eim_SegmLCByteImage() {
  *this = imageA;
}

// Takes over the two images themselves, not copies of them. The checks come before the first
// change, so that a failure leaves everything as it was.
void eim_SegmLCByteImage::imagePtr(const ebs_ObjectPtr& yImagePtrA,
                                   const ebs_ObjectPtr& uvImagePtrA) {
  constexpr char kFunction[] =
      "eim_SegmLCByteImage::imagePtr( const ebs_ObjectPtr&, const "
      "ebs_ObjectPtr& )";
  auto* const y = yImagePtrA ? ebs_cast<eim_ByteImage>(*yImagePtrA) : nullptr;
  if (y == nullptr) {
    throw ert_Error("%s: yImagePtrA is 0 or invalid", kFunction);
  }
  auto* const uv =
      uvImagePtrA ? ebs_cast<eim_UVByteImage>(*uvImagePtrA) : nullptr;
  if (uv == nullptr) {
    throw ert_Error("%s: uvImagePtrA is 0 or invalid", kFunction);
  }
  // The widths give a candidate, which must then fit exactly on both axes. 8 x 6 pixels with 4 x 3
  // colours give 1. For 7 x 6 pixels the candidate is 1 as well, but 4 << 1 is not 7.
  const int32 ratio = uv->width() > 0 ? log2Ratio(y->width(), uv->width()) : 0;
  if (int64{uv->width()} << ratio != y->width() ||
      int64{uv->height()} << ratio != y->height()) {
    throw ert_Error("%s: failed to determine a consistent log2SizeRatio",
                    kFunction);
  }
  yImagePtrE = y;
  uvImagePtrE = uv;
  log2SizeRatioE = ratio;
  uvOffsetE = ets_Int2DVec();
}

void eim_SegmLCByteImage::determineLog2SizeRatio() {
  const eim_UVByteImage& uv = uvImage();
  // log2Ratio() would not end for pixels without a colour.
  if ((width() != 0 && uv.width() == 0) ||
      (height() != 0 && uv.height() == 0)) {
    throw ert_Error(
        "void eim_SegmLCByteImage::determineLog2SizeRatio(): Y image size "
        "%dx%d / UV image size %dx%d is inconsistent",
        width(), height(), uv.width(), uv.height());
  }
  log2SizeRatioE = 0;
  if (pixelCount() == 0) return;
  // The axis that needs the larger ratio decides. What the first colour covers before the image
  // counts as well.
  log2SizeRatioE =
      std::max(log2Ratio(int64{width()} + uvOffsetE.x, uv.width()),
               log2Ratio(int64{height()} + uvOffsetE.y, uv.height()));
}

ets_Int2DVec eim_SegmLCByteImage::uvSize(int32 log2SizeRatioA) const {
  // Rounds up, so that a colour shown in part counts. With ratio 2, offset 3 and width 5 this is
  // (3 + 5 + 3) >> 2 = 2: the first colour covers pixel 0, the second pixels 1 to 4. 64 bits keep
  // the sum from overflowing.
  const int64 rest = (int64{1} << log2SizeRatioA) - 1;
  return {
      static_cast<int32>((rest + width() + uvOffsetE.x) >> log2SizeRatioA),
      static_cast<int32>((rest + height() + uvOffsetE.y) >> log2SizeRatioA)};
}

void eim_SegmLCByteImage::requireFittingColor(const char* functionA) const {
  const eim_UVByteImage& uv = uvImage();
  const ets_Int2DVec fitting = uvSize(log2SizeRatioE);
  if (uv.width() == fitting.x && uv.height() == fitting.y) return;
  throw ert_Error(
      "%s: size of uvImage is not consistent with size of yImage: %dx%d versus "
      "%dx%d",
      functionA, uv.width(), uv.height(), width(), height());
}

ets_IntRect eim_SegmLCByteImage::uvRect(int32 log2SizeRatioA) const {
  // Tells which colours the pixels show once the plane is refined to the given ratio. With offset
  // 3 and width 5, the plane of ratio 1 shows its colours from 3 >> 1 = 1 up to, but not
  // including, 4.
  const ets_Int2DVec end = uvSize(log2SizeRatioA);
  return {uvOffsetE.x >> log2SizeRatioA, uvOffsetE.y >> log2SizeRatioA, end.x,
          end.y};
}

eim_UVByteImage eim_SegmLCByteImage::coarserColor(
    int32 log2SizeRatioA, eim_YuvSampleType typeA) const {
  // Works on a copy, so that uvImage() stays until log2SizeRatio() has checked the new size.
  eim_UVByteImage uv(uvImage());
  for (int32 ratio = log2SizeRatioE + 1; ratio <= log2SizeRatioA; ++ratio) {
    // Only the first and the last step need to be smooth.
    const bool isInner = ratio > log2SizeRatioE + 1 && ratio < log2SizeRatioA;
    eim_downsampleBy2<ebs_UVByte>(eim_UVByteImage(uv), uv,
                                  isInner ? eim_UV_SAMPLE_FAST : typeA);
  }
  return uv;
}

eim_UVByteImage eim_SegmLCByteImage::finerColor(int32 log2SizeRatioA,
                                                eim_YuvSampleType typeA) const {
  // The same here, unless offsets show pixels in between.
  const bool isAligned =
      uvOffsetE.x == 0 && uvOffsetE.y == 0 &&
      int64{uvImage().width()} << log2SizeRatioE == width() &&
      int64{uvImage().height()} << log2SizeRatioE == height();
  eim_UVByteImage uv(uvImage());
  ets_Int2DVec start;  // Of what there is of the colour.
  for (int32 ratio = log2SizeRatioE - 1; ratio >= log2SizeRatioA; --ratio) {
    const bool isInner = ratio < log2SizeRatioE - 1 && ratio > log2SizeRatioA;
    eim_UVByteImage doubled;
    eim_upsampleBy2(uv, doubled,
                    isInner && isAligned ? eim_UV_SAMPLE_FAST : typeA);
    // All that no pixel shows goes at once: a few colours may stand for far
    // more pixels than the image has. The next step mixes in one more at the
    // left and at the top.
    ets_IntRect shown = uvRect(ratio);
    if (ratio > log2SizeRatioA) {
      shown.vecMin.x = std::max(shown.vecMin.x - 1, 0);
      shown.vecMin.y = std::max(shown.vecMin.y - 1, 0);
    }
    // shown counts from the first colour of the whole plane, but doubled begins at 2 * start. With
    // offset 7 and width 1, going from ratio 3 to 0 keeps colours 0 to 1, then 2 to 3, then 7. In
    // the last step start is 2, so colour 7 is found at 7 - 4 = 3.
    uv.copy(doubled,
            {shown.vecMin.x - 2 * start.x, shown.vecMin.y - 2 * start.y,
             shown.vecMax.x - 2 * start.x, shown.vecMax.y - 2 * start.y});
    start = shown.vecMin;
  }
  return uv;
}

void eim_SegmLCByteImage::log2SizeRatio(int32 log2SizeRatioA,
                                        eim_YuvSampleType typeA) {
  if (log2SizeRatioA < 0 || log2SizeRatioA > kMaxLog2SizeRatio) {
    throw ert_Error(
        "eim_SegmLCByteImage::log2SizeRatio( int32 ): log2( size ratio ) must "
        "be %s",
        log2SizeRatioA < 0 ? ">= 0" : "<= 30");
  }
  if (pixelCount() == 0 || uvImage().pixelCount() == 0) {
    log2SizeRatioE = log2SizeRatioA;
    return;
  }
  // The ratio is worked out again from the sizes of both planes, so that the steps start from what
  // they hold now.
  determineLog2SizeRatio();
  if (log2SizeRatioA == log2SizeRatioE) return;
  requireDefined(typeA, "log2SizeRatio( int32, const eim_YuvSampleType& )");

  if (log2SizeRatioA > log2SizeRatioE) {
    const eim_UVByteImage uv = coarserColor(log2SizeRatioA, typeA);
    const ets_Int2DVec size = uvSize(log2SizeRatioA);
    // Checked before the assignment, so that the old colour survives a failure. The offset stays,
    // as the coarser colours begin where the finer ones did.
    if (uv.width() != size.x || uv.height() != size.y) {
      throw ert_Error(
          "eim_SegmLCByteImage::log2SizeRatio( int32 ): downsampled uv image "
          "size %dx%d is different from %dx%d : something is wrong ",
          uv.width(), uv.height(), size.x, size.y);
    }
    uvImage() = uv;
  } else {
    uvImage() = finerColor(log2SizeRatioA, typeA);
    // What they skip in whole pixels is gone.
    const int32 mask = (1 << log2SizeRatioA) - 1;
    // finerColor() needs the old offset, so it changes only now. From ratio 2 to 1, an offset of 3
    // skips one whole colour of two pixels and leaves 1.
    uvOffsetE = {uvOffsetE.x & mask, uvOffsetE.y & mask};
  }
  log2SizeRatioE = log2SizeRatioA;
}

eim_SegmLCByteImage& eim_SegmLCByteImage::operator=(
    const eim_SegmLCByteImage& imageA) {
  yImage() = imageA.yImage();
  uvImage() = imageA.uvImage();
  log2SizeRatioE = imageA.log2SizeRatioE;
  uvOffsetE = imageA.uvOffsetE;
  return *this;
}

eim_SegmLCByteImage& eim_SegmLCByteImage::operator=(const eim_Image& imageA) {
  if (const auto* const segmented = ebs_cast<eim_SegmLCByteImage>(imageA)) {
    return *this = *segmented;
  }
  // The colour goes first, since other classes are refused here, before the brightness is touched.
  if (!eim_assign<eim_ByteImage, eim_RGBByteImage>(uvImage(), imageA)) {
    throw ert_Error(
        "eim_Image& eim_SegmLCByteImage::operator=( const eim_Image& imageA ): "
        "attempt to copy an unhandled type '%s'",
        imageA.classId().name);
  }
  yImage() = imageA;
  log2SizeRatioE = 0;
  uvOffsetE = ets_Int2DVec();
  return *this;
}

ebs_Object& eim_SegmLCByteImage::operator=(const ebs_Object& objectA) {
  if (const auto* const image = ebs_cast<eim_Image>(objectA)) {
    return *this = *image;
  }
  if (const auto* const preImage = ebs_cast<eim_PreImage>(objectA)) {
    preImage->getSegmLCByteImage(*this);
    return *this;
  }
  throw ert_Error(
      "ebs_Object& eim_SegmLCByteImage::operator=( const ebs_Object& objectA "
      "):\ncannot convert %s into eim_SegmLCByteImage",
      objectA.classId().name);
}

bool eim_SegmLCByteImage::operator==(const eim_Image& imageA) const {
  // Compares how the images are stored: the same picture with another ratio is not equal.
  const auto* const image = ebs_cast<eim_SegmLCByteImage>(imageA);
  return image != nullptr && log2SizeRatioE == image->log2SizeRatioE &&
         uvOffsetX() == image->uvOffsetX() &&
         uvOffsetY() == image->uvOffsetY() && yImage() == image->yImage() &&
         uvImage() == image->uvImage();
}

void eim_SegmLCByteImage::size(int32 widthA, int32 heightA) {
  // The brightness goes first, as uvSize() needs the new size. Ratio and offsets stay as they are,
  // so the colour plane can come out smaller.
  yImage().size(widthA, heightA);
  const ets_Int2DVec size = uvSize(log2SizeRatioE);
  uvImage().size(size.x, size.y);
}

void eim_SegmLCByteImage::free() {
  // New planes take the place of the old ones, which are not emptied, as they may have come from
  // outside through imagePtr(). The ratio stays.
  yImagePtrE.create();
  uvImagePtrE.create();
  uvOffsetE = ets_Int2DVec();
}

bool eim_SegmLCByteImage::ownData() const {
  throw ert_NotImplementedError(
      "bool eim_SegmLCByteImage::ownData() const: not implemented, use "
      "yOwnData() or uvOwnData() instead");
}

int32 eim_SegmLCByteImage::allocatedSize() const {
  throw ert_NotImplementedError(
      "int32 eim_SegmLCByteImage::allocatedSize() const: not implemented, "
      "doesn't make much sense here");
}

void eim_SegmLCByteImage::exactSize(bool exactSizeA) {
  yImage().exactSize(exactSizeA);
  uvImage().exactSize(exactSizeA);
}

void eim_SegmLCByteImage::paint(const egr_Graphics& graphicsA, int32 xA,
                                int32 yA) const {
  eim_RGBByteImage(static_cast<const eim_Image&>(*this))
      .paint(graphicsA, xA, yA);
}

void eim_SegmLCByteImage::paint(const egr_Graphics& graphicsA, int32 xA,
                                int32 yA, int32 widthA, int32 heightA) const {
  eim_RGBByteImage(static_cast<const eim_Image&>(*this))
      .paint(graphicsA, xA, yA, widthA, heightA);
}

ets_IntRect eim_SegmLCByteImage::rescale(const eim_Image& imageA, int32 widthA,
                                         int32 heightA) {
  return rescale(imageA, imageA.rect(), widthA, heightA);
}

ets_IntRect eim_SegmLCByteImage::rescale(const eim_Image& imageA,
                                         const ets_IntRect& sectionA,
                                         int32 widthA, int32 heightA) {
  if (ebs_cast<eim_SegmLCByteImage>(imageA) == nullptr) {
    throw ert_Error(
        "eim_SegmLCByteImage::rescale( const eim_Image&, const ets_IntRect&, "
        "int32, int32 ): only color image types are supported");
  }
  // Worked out before the target changes, as imageA may be this image.
  ets_IntRect shown = sectionA.intersect(imageA.rect());
  eim_SegmLCByteImage section;
  // copy() can refuse a section without pixels, so it is not called for one. The image stays empty
  // then, which is dealt with below.
  if (!sectionA.isEmpty() && widthA != 0 && heightA != 0) {
    section.copy(imageA, sectionA);
  }
  // copy() hands on the ratio of the source, but the two planes can be scaled alike only if they
  // have the same size.
  if (section.log2SizeRatio() != 0) {
    const bool isOnlyHigher =
        section.width() <= widthA && section.height() > heightA;
    throw ert_Error(
        "eim_SegmLCByteImage::sample%sDown( int32 ): uvOffsets and "
        "logSizeRatio must be zero\n",
        isOnlyHigher ? "Height" : "Width");
  }
  log2SizeRatioE = 0;
  uvOffsetE = ets_Int2DVec();
  if (section.pixelCount() == 0) {
    size(0, 0);
    return sectionA;
  }
  size(widthA, heightA);
  // Both planes have the same size before and after, so they lose the same columns and rows, and
  // the loss is taken off once.
  shown.vecMax -= eim_resample<uint8>(section.yImage(), yImage());
  eim_resample<ebs_UVByte>(section.uvImage(), uvImage());
  return shown;
}

void eim_SegmLCByteImage::downsampleBy2(const eim_SegmLCByteImage& imageA,
                                        eim_YuvSampleType typeA) {
  requireDefined(typeA,
                 "downsampleBy2( const eim_SegmLCByteImage&, const "
                 "eim_YuvSampleType& )");
  if (imageA.uvOffsetX() != 0 || imageA.uvOffsetY() != 0) {
    // Halved pixels may lie between those of the colour.
    eim_SegmLCByteImage full(imageA);
    full.log2SizeRatio(0, eim_UV_SAMPLE_FAST);
    // Read before the call below, which overwrites imageA if that is this image.
    const int32 ratio = imageA.log2SizeRatio();
    downsampleBy2(full, typeA);
    log2SizeRatio(ratio, eim_UV_SAMPLE_FAST);
    return;
  }
  // Without offsets, halving both planes keeps the ratio: 8 pixels and 4 colours become 4 and 2.
  eim_downsampleBy2<uint8>(imageA.yImage(), yImage(), typeA);
  eim_downsampleBy2<ebs_UVByte>(imageA.uvImage(), uvImage(), typeA);
  log2SizeRatioE = imageA.log2SizeRatioE;
  uvOffsetE = ets_Int2DVec();
}

void eim_SegmLCByteImage::copy(const eim_Image& imageA,
                               const ets_IntRect& sectionA) {
  if (&imageA == this) {
    throw ert_Error(
        "eim_SegmLCByteImage::copy( const eim_Image&, const ets_IntRect& ): "
        "destination and source is the same image");
  }
  const ets_IntRect section = sectionA.intersect(imageA.rect());
  const auto* const source = ebs_cast<eim_SegmLCByteImage>(imageA);
  if (source == nullptr || source->log2SizeRatio() == 0) {
    // The other copy() asks for a target with ratio 0 that has its size already, so both are set
    // first.
    log2SizeRatioE = 0;
    uvOffsetE = ets_Int2DVec();
    size(section.width(), section.height());
    copy(0, 0, imageA, section, eim_UV_SAMPLE_FAST);
    return;
  }

  source->requireFittingColor(
      "eim_SegmLCByteImage::copy( const eim_Image&, const ets_IntRect& )");
  const int32 ratio = source->log2SizeRatio();
  const int32 startX = section.vecMin.x + source->uvOffsetX();
  const int32 startY = section.vecMin.y + source->uvOffsetY();
  const int32 mask = (1 << ratio) - 1;
  // uvSize() needs the new width and offset, so these come first. A section from column 3 with
  // width 4, ratio 1 and no offset in the source starts at colour 3 >> 1 = 1 with offset 3 & 1 =
  // 1. It takes (1 + 4 + 1) >> 1 = 3 colours, which cover columns 2 to 7.
  yImage().copy(source->yImage(), section);
  log2SizeRatioE = ratio;
  uvOffsetE = {startX & mask, startY & mask};
  const ets_Int2DVec size = uvSize(ratio);
  uvImage().copy(source->uvImage(),
                 {startX >> ratio, startY >> ratio, (startX >> ratio) + size.x,
                  (startY >> ratio) + size.y});
}

void eim_SegmLCByteImage::copy(int32 xA, int32 yA, const eim_Image& imageA,
                               const ets_IntRect& sectionA,
                               eim_YuvSampleType typeA) {
  static constexpr char kFunction[] =
      "eim_SegmLCByteImage::copy( int32, int32, const eim_Image&, const "
      "ets_IntRect&, const eim_YuvSampleType& ): ";
  // The sizes are compared besides the ratio, as one eim_Section serves both planes.
  const auto requireFullColor = [](const eim_SegmLCByteImage& imageA) {
    const eim_UVByteImage& uv = imageA.uvImage();
    if (uv.width() == imageA.width() && uv.height() == imageA.height()) return;
    throw ert_Error(
        "%s uvImage has different size than yImage: %dx%d versus %dx%d",
        kFunction, uv.width(), uv.height(), imageA.width(), imageA.height());
  };
  if (imageA.pixelCount() == 0) return;
  if (&imageA == this) {
    throw ert_Error("%s destination and source is the same image", kFunction);
  }
  if (log2SizeRatioE != 0) {
    throw ert_Error("%s log2SizeRatioE != 0, do 'log2SizeRatio( 0 )' first!",
                    kFunction);
  }
  requireFullColor(*this);
  eim_Section section(xA, yA, sectionA, *this);
  // Without this, eim_Section would repeat the border pixels of the source beyond its edges.
  section.cutTo(imageA);
  if (section.isEmpty()) {
    throw ert_Error("%s no section shared by destination and source rectangle",
                    kFunction);
  }

  if (const auto* const source = ebs_cast<eim_SegmLCByteImage>(imageA)) {
    if (source->log2SizeRatio() != 0) {
      eim_SegmLCByteImage full;
      full.copy(imageA, sectionA);
      full.log2SizeRatio(0, typeA);
      ets_Int2DVec position(xA, yA);
      // full holds the section already cut to the image, so what is missing at the left and at the
      // top moves the position. A section from column -2 that goes to 5 begins at 7.
      position += sectionA.intersect(imageA.rect()).vecMin - sectionA.vecMin;
      copy(position.x, position.y, full, typeA);
      return;
    }
    requireFullColor(*source);
    section.copy<eim_ByteImage>(source->yImage(), yImage());
    section.copy<eim_UVByteImage>(source->uvImage(), uvImage());
    return;
  }
  // False, with nothing changed, if the class is neither of the two. The same classes are listed
  // for the colour below, so its result need not be looked at.
  if (!section.copy<eim_ByteImage, eim_RGBByteImage>(imageA, yImage())) {
    throw ert_Error("%s instance of imageA '%s' is not handled", kFunction,
                    imageA.classId().name);
  }
  section.copy<eim_ByteImage, eim_RGBByteImage>(imageA, uvImage());
}

// What the last colour covered beyond the last pixel, the first one now covers
// before the first.
int32 eim_SegmLCByteImage::mirroredOffset(int32 offsetA, int32 sizeA) const {
  // With ratio 2, offset 1 and width 5, two colours cover 8 pixels, 1 before the image and 2 after
  // it. -(1 + 5) & 3 = 2 is the new offset.
  const int64 mask = (int64{1} << log2SizeRatioE) - 1;
  return static_cast<int32>(-(int64{offsetA} + sizeA) & mask);
}

void eim_SegmLCByteImage::mirrorX() {
  yImage().mirrorX();
  uvImage().mirrorX();
  uvOffsetE.x = mirroredOffset(uvOffsetE.x, width());
}

void eim_SegmLCByteImage::mirrorY() {
  yImage().mirrorY();
  uvImage().mirrorY();
  uvOffsetE.y = mirroredOffset(uvOffsetE.y, height());
}

esm_OutStream& eim_SegmLCByteImage::write(esm_OutStream& outA) const {
  // PGM holds grey values only, so the colour is not written there.
  if (outA.ioType() == esm_IO_PGM) return yImage().write(outA);
  if (eim_isImageFile(outA.ioType())) {
    return eim_RGBByteImage(static_cast<const eim_Image&>(*this)).write(outA);
  }
  eim_Image::write(outA) << ebs_Version(kVersion);
  if (!outA.isText()) {
    return outA << yImage() << log2SizeRatio() << uvOffsetX() << uvOffsetY()
                << uvImage();
  }
  // read() looks for these labels, so both must change together. The binary form has the same
  // values in the same order, without labels.
  return outA << "luminance image (y):\n"
              << yImage() << "log2SizeRatio = " << log2SizeRatio()
              << "\nuvOffsetX = " << uvOffsetX()
              << "\nuvOffsetY = " << uvOffsetY()
              << "\nchrominance image (uv):\n"
              << uvImage();
}

esm_InStream& eim_SegmLCByteImage::read(esm_InStream& inA) {
  if (eim_isImageFile(inA.ioType())) {
    eim_RGBByteImage image;
    image.read(inA);
    *this = image;
    return inA;
  }
  ebs_Version version;
  eim_Image::read(inA) >> version;
  ebs_Version(kVersion).checkNewer(version, classId());
  // Read into an image of its own, so that this one keeps its content if something fails on the
  // way.
  eim_SegmLCByteImage image;
  ebs_readField(inA, "luminance image (y):", image.yImage());
  if (version.value >= kVersion) {
    ebs_readField(inA, "log2SizeRatio =", image.log2SizeRatioE);
    ebs_readField(inA, "uvOffsetX =", image.uvOffsetE.x);
    ebs_readField(inA, "uvOffsetY =", image.uvOffsetE.y);
  }
  ebs_readField(inA, "chrominance image (uv):", image.uvImage());
  if (version.value < kVersion) image.determineLog2SizeRatio();
  // An offset must lie within the first colour: ratio 2 allows 0 to 3.
  const auto isOffset = [&image](int32 offsetA) {
    return offsetA >= 0 && offsetA >> image.log2SizeRatioE == 0;
  };
  // The ratio is tested first, so that isOffset() does not shift by a negative or too large
  // number.
  if (image.log2SizeRatioE < 0 || image.log2SizeRatioE > kMaxLog2SizeRatio ||
      !isOffset(image.uvOffsetE.x) || !isOffset(image.uvOffsetE.y)) {
    inA.raiseParseError(
        "esm_InStream& eim_SegmLCByteImage::read( esm_InStream& inA ): "
        "log2SizeRatio %i does not go with uvOffsetX %i and uvOffsetY %i",
        image.log2SizeRatioE, image.uvOffsetE.x, image.uvOffsetE.y);
  }
  image.requireFittingColor(
      "esm_InStream& eim_SegmLCByteImage::read( esm_InStream& inA )");
  *this = image;
  return inA;
}

FACE_NAMESPACE_END
