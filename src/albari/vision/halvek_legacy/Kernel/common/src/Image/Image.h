#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageType.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"

FACE_NAMESPACE_BEGIN

class egr_Bitmap;
class egr_Graphics;

// Any image. Its class tells which other images it takes, and it converts their
// pixels:
//
//   eim_ByteImage face;
//   face.rescale(photo, faceRect, 64, 64);
//
// Sections may reach beyond an image, whose border pixels then repeat. Angles
// are in radians, from y towards x. What a class cannot do raises
// ert_NotImplementedError. One thread at a time uses an image.
class eim_Image : public ebs_Object {
 public:
  FACE_CLASS_ID(eim_Image)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  virtual eim_Image& operator=(const eim_Image&) { return *this; }
  bool operator==(const ebs_Object& objectA) const override;
  virtual bool operator==(const eim_Image& imageA) const {
    return type() == imageA.type();
  }
  // Pixel by pixel, with images of the same size.
  virtual eim_Image& operator+=(const eim_Image& imageA);
  virtual eim_Image& operator-=(const eim_Image& imageA);
  virtual eim_Image& operator*=(const eim_Image& imageA);

  virtual int32 width() const = 0;
  virtual int32 height() const = 0;
  ets_IntRect rect() const { return {0, 0, width(), height()}; }
  virtual int32 pixelCount() const = 0;
  virtual eim_ImageType type() const = 0;
  // The mark in the type.
  virtual eim_ImageType compositeType() const { return eim_SINGLE_IMAGE; }
  // The pixels are undefined afterwards.
  virtual void size(int32 widthA, int32 heightA) = 0;

  // See ert_TmplArr.
  virtual bool ownData() const = 0;
  virtual int32 allocatedSize() const = 0;
  virtual bool exactSize() const = 0;
  virtual void exactSize(bool exactSizeA) = 0;

  // In original size, or scaled to a rectangle.
  virtual void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const;
  virtual void paint(const egr_Graphics& graphicsA,
                     const ets_Int2DVec& positionA) const;
  virtual void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                     int32 widthA, int32 heightA) const;
  virtual void paint(const egr_Graphics& graphicsA,
                     const ets_IntRect& rectA) const;
  // Keeps the bitmap's pixel type.
  virtual egr_Bitmap& convertTo(egr_Bitmap& bitmapA) const;

  // Becomes a section in the given size. Large sections are halved first, which
  // may cost them columns at the right and rows at the bottom: returns the
  // section that the image shows.
  virtual ets_IntRect rescale(const eim_Image& imageA, int32 widthA,
                              int32 heightA);
  virtual ets_IntRect rescale(const eim_Image& imageA,
                              const ets_IntRect& sectionA, int32 widthA,
                              int32 heightA);

  // Becomes the section.
  virtual void copy(const eim_Image& imageA, const ets_IntRect& sectionA);
  // Copy an image, or a section of it, to a place in this one, as far as it
  // reaches.
  virtual void copy(int32 xA, int32 yA, const eim_Image& imageA);
  virtual void copy(const ets_Int2DVec& positionA, const eim_Image& imageA);
  virtual void copy(int32 xA, int32 yA, const eim_Image& imageA,
                    const ets_IntRect& sectionA);
  virtual void copy(const ets_Int2DVec& positionA, const eim_Image& imageA,
                    const ets_IntRect& sectionA);
  using ebs_Object::copy;

  // Becomes the image turned about a centre. What leaves it on one side comes
  // in on the other.
  virtual void rotate(const eim_Image& imageA, float angleA, int32 xA,
                      int32 yA);
  virtual void rotate(const eim_Image& imageA, float angleA,
                      const ets_Int2DVec& centerA);
  // Becomes the image seen through a map that takes its pixels to those of this
  // one.
  virtual void warp(const eim_Image& imageA, const ets_Float2DAlt& altA,
                    int32 widthA, int32 heightA);

  // Exchange left and right, top and bottom.
  virtual void mirrorX();
  virtual void mirrorY();

 protected:
  eim_Image() = default;
  eim_Image(const eim_Image&) = default;

 private:
  [[noreturn]] void raiseNotImplemented(const char* functionA) const;
};

// Calls the function with the image as the first of the classes that it belongs
// to. False if it belongs to none:
//
//   eim_visit<eim_ByteImage, eim_FloatImage>(
//       imageA, [&](const auto& image) { sum = add(image.begin()); });
template <typename... Images, typename AnyImage, typename Function>
bool eim_visit(AnyImage& imageA, const Function& functionA) {
  const auto visit = [&functionA](auto* imagePtrA) {
    if (imagePtrA != nullptr) functionA(*imagePtrA);
    return imagePtrA != nullptr;
  };
  return (visit(ebs_cast<Images>(imageA)) || ...);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_IMAGE_H_
