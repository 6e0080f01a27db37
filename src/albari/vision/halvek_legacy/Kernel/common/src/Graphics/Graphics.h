#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_GRAPHICS_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_GRAPHICS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

FACE_NAMESPACE_BEGIN

// Where images, graphs and networks paint themselves. The library has none:
// whoever wants to see them derives one from this class.
//
// Painters get it const. For a colour of their own they take a clone, which
// draws on the same surface:
//
//   egr_GraphicsPtr pen(graphicsA);
//   pen->setColor(0, 255, 0);
//   pen->drawLine(0, 0, pen->width() - 1, 0);
class egr_Graphics : public ebs_Object {
 public:
  FACE_CLASS_ID(egr_Graphics)

  virtual int32 width() const = 0;
  virtual int32 height() const = 0;

  // Of what is drawn from now on, each from 0 to 255.
  virtual void setColor(int32 redA, int32 greenA, int32 blueA) = 0;
  virtual void drawLine(int32 x1A, int32 y1A, int32 x2A, int32 y2A) const = 0;
  virtual void drawRect(int32 xA, int32 yA, int32 widthA,
                        int32 heightA) const = 0;
  virtual void drawCircle(int32 xA, int32 yA, int32 radiusA) const = 0;
  // A mark at a point.
  virtual void drawPoint(int32 xA, int32 yA, int32 sizeA) const = 0;
  // Scales a rectangle of the bitmap to the size of one here.
  virtual void drawBitmap(int32 xA, int32 yA, int32 widthA, int32 heightA,
                          const egr_Bitmap& bitmapA, int32 srcXA, int32 srcYA,
                          int32 srcWidthA, int32 srcHeightA) const = 0;
};

class egr_GraphicsPtr : public ert_TmplPtr<egr_Graphics> {
 public:
  using ert_TmplPtr::ert_TmplPtr;
  using ert_TmplPtr::operator=;
  // Holds a clone.
  explicit egr_GraphicsPtr(const egr_Graphics& graphicsA) {
    *this = graphicsA.clone();
  }

  // Shares the object, or none. Raises if it is no drawing target.
  egr_GraphicsPtr& operator=(const ebs_ObjectPtr& objectPtrA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_GRAPHICS_H_
