/*
 * Paints on an egr_Bitmap by handing each drawing call on to the bitmap's own methods, so that
 * tests can look at the resulting pixels. setColor() stores a fill value, which the shapes drawn
 * afterwards use, while drawBitmap() takes its colors from the source. The drawing methods are
 * const and yet change the bitmap, as it is reached through a pointer.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_TEST_GRAPHICS_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_TEST_GRAPHICS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Graphics.h"

FACE_NAMESPACE_BEGIN

// Lets tests see what is painted: draws on a bitmap, white at first.
class TestGraphics : public egr_Graphics {
 public:
  explicit TestGraphics(egr_Bitmap& bitmapA) : bitmapE(&bitmapA) {
    setColor(255, 255, 255);
  }

  ebs_ObjectPtr clone() const override {
    ebs_ObjectPtr clone;
    // The clone has its own fill color but paints on the same bitmap.
    clone.adopt(new TestGraphics(*this));
    return clone;
  }

  int32 width() const override { return bitmapE->width(); }
  int32 height() const override { return bitmapE->height(); }
  void setColor(int32 redA, int32 greenA, int32 blueA) override {
    // The color is encoded for the pixel type that the bitmap has now. If the bitmap is created
    // anew with another type, the color must be set again.
    fillE =
        egr_compose(bitmapE->pixelType(), static_cast<uint8>(redA),
                    static_cast<uint8>(greenA), static_cast<uint8>(blueA), 255);
  }
  void drawLine(int32 x1A, int32 y1A, int32 x2A, int32 y2A) const override {
    bitmapE->drawLine(x1A, y1A, x2A, y2A, fillE);
  }
  void drawRect(int32 xA, int32 yA, int32 widthA,
                int32 heightA) const override {
    bitmapE->drawRect(xA, yA, widthA, heightA, fillE);
  }
  void drawCircle(int32 xA, int32 yA, int32 radiusA) const override {
    // The box has an odd side, so the center is a pixel: a radius of 2 around 10 covers 8 to 12.
    bitmapE->drawOval(xA - radiusA, yA - radiusA, 2 * radiusA + 1,
                      2 * radiusA + 1, fillE);
  }
  // A square.
  void drawPoint(int32 xA, int32 yA, int32 sizeA) const override {
    bitmapE->fillRect(xA - sizeA / 2, yA - sizeA / 2, sizeA, sizeA, fillE);
  }
  void drawBitmap(int32 xA, int32 yA, int32 widthA, int32 heightA,
                  const egr_Bitmap& bitmapA, int32 srcXA, int32 srcYA,
                  int32 srcWidthA, int32 srcHeightA) const override {
    bitmapE->copyScaled(xA, yA, widthA, heightA, bitmapA, srcXA, srcYA,
                        srcWidthA, srcHeightA);
  }

 private:
  // Not owned, so the bitmap must outlive this object and its clones.
  egr_Bitmap* bitmapE;
  uint32 fillE = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_TEST_GRAPHICS_H_
