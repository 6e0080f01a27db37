#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_BITMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_BITMAP_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/PixelType.h"

FACE_NAMESPACE_BEGIN

// A picture to draw on, to convert, and to read from and write to image files:
//
//   egr_Bitmap bitmap;
//   bitmap.create(egr_LONG_RGB, 640, 480);
//   bitmap.drawOval(10, 10, 100, 50, 0xFF0000);
//   bitmap.write(out);  // A BMP file if the stream is of type esm_IO_BMP.
//
// The first row is the top one. Rows are padded to whole multiples of
// 2^alignmentExponent bytes.
class egr_Bitmap {
 public:
  egr_Bitmap() = default;
  egr_Bitmap(const egr_Bitmap& bitmapA) { *this = bitmapA; }
  // Leaves the other one empty.
  egr_Bitmap(egr_Bitmap&& bitmapA) noexcept { *this = std::move(bitmapA); }
  virtual ~egr_Bitmap() = default;
  egr_Bitmap& operator=(const egr_Bitmap& bitmapA);
  egr_Bitmap& operator=(egr_Bitmap&& bitmapA) noexcept;
  // Compares the padding, too.
  bool operator==(const egr_Bitmap& bitmapA) const;

  static const ebs_ClassId& staticClassId();
  virtual const ebs_ClassId& classId() const { return staticClassId(); }

  // All pixels become 0, the clip rectangle the whole bitmap. Sizes that no
  // memory can hold raise and change nothing.
  void create(egr_PixelType pixelTypeA, int32 widthA, int32 heightA,
              int32 alignmentExponentA = 2);
  // Shows the caller's pixels instead, which have to stay.
  void create(uint8* bufferA, egr_PixelType pixelTypeA, int32 widthA,
              int32 heightA, int32 alignmentExponentA = 2);
  // For pictures that come from outside: as above, but raises before it takes
  // any memory if the bytes that are left there cannot fill the rows. One
  // without pixels becomes 0 x 0, whatever it claims.
  void createToFill(egr_PixelType pixelTypeA, int32 widthA, int32 heightA,
                    int32 alignmentExponentA, int64 bytesPerRowThereA,
                    int64 bytesLeftA);
  void free() { *this = egr_Bitmap(); }

  int32 width() const { return formE.width; }
  int32 height() const { return formE.height; }
  egr_PixelType pixelType() const { return formE.pixelType; }
  int32 alignmentExponent() const { return formE.alignmentExponent; }
  int32 bytesPerRow() const { return formE.bytesPerRow; }
  int32 bitsPerPixel() const { return formE.bitsPerPixel; }
  // Of all rows, which follow each other.
  int32 size() const { return formE.bytesPerRow * formE.height; }
  uint8* row(int32 yA) { return dataE + int64{yA} * formE.bytesPerRow; }
  const uint8* row(int32 yA) const {
    return dataE + int64{yA} * formE.bytesPerRow;
  }

  // Only inside the bitmap. Those of 16 bits come back sign-extended.
  uint32 pixel(int32 xA, int32 yA) const;
  void setPixel(int32 xA, int32 yA, uint32 valueA);

  // Becomes a copy in another pixel type. If asked to, takes the alpha channel
  // for the picture. Raises and changes nothing if there is no such conversion;
  // there is none to gray and to ARGB.
  void import(const egr_Bitmap& srcA, egr_PixelType pixelTypeA,
              int32 alignmentExponentA, bool alphaA);

  // In the form of the stream: an object's text or binary form, or an image
  // file. Files are read as a whole or not at all: what cannot be read raises
  // and leaves the bitmap as it was.
  virtual esm_OutStream& write(esm_OutStream& outA) const;
  virtual esm_InStream& read(esm_InStream& inA);
  esm_OutStream& writeTiff(esm_OutStream& outA, bool lzwCmprA) const;

  // Nothing is drawn outside the clip rectangle, of which xMaxA and yMaxA are
  // already outside. It is cut to the bitmap.
  void clip(int32 xMinA, int32 yMinA, int32 xMaxA, int32 yMaxA);

  // fillA is a pixel of the bitmap's own type. On bit masks these only warn.
  void drawPixel(int32 xA, int32 yA, uint32 fillA);
  // With both ends.
  void drawLine(int32 x1A, int32 y1A, int32 x2A, int32 y2A, uint32 fillA);
  void drawRect(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA,
                uint32 fillA);
  void fillRect(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA,
                uint32 fillA);
  void drawOval(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA,
                uint32 fillA);
  void fillOval(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA,
                uint32 fillA);
  // Copies a rectangle to another place in the bitmap.
  void move(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA,
            int32 deltaXA, int32 deltaYA);

  // Copy a rectangle of another bitmap, or of this one, to the size of a
  // rectangle here: the first takes the nearest pixels, the second
  // interpolates. The clip rectangle does not count. What lies outside its
  // bitmap is cut off before the scale is taken, which squeezes the picture.
  // Pixels are converted, but between some types only; others raise.
  void copyScaled(int32 xA, int32 yA, int32 widthA, int32 heightA,
                  const egr_Bitmap& srcA, int32 srcXA, int32 srcYA,
                  int32 srcWidthA, int32 srcHeightA);
  void copyInterpolated(int32 xA, int32 yA, int32 widthA, int32 heightA,
                        const egr_Bitmap& srcA, int32 srcXA, int32 srcYA,
                        int32 srcWidthA, int32 srcHeightA);

 private:
  // The clip rectangle ends before xMax and yMax.
  struct Form {
    Form() = default;
    Form(egr_PixelType pixelTypeA, int32 widthA, int32 heightA,
         int32 alignmentExponentA);

    egr_PixelType pixelType = egr_LONG_RGB;
    int32 width = 0;
    int32 height = 0;
    int32 alignmentExponent = 2;
    int32 bytesPerRow = 0;
    int32 bitsPerPixel = 0;
    int32 xMin = 0;
    int32 yMin = 0;
    int32 xMax = 0;
    int32 yMax = 0;
  };

  void create(const Form& formA);
  void readText(esm_InStream& inA);
  void readBinary(esm_InStream& inA);
  void writeText(esm_OutStream& outA) const;
  void writeBinary(esm_OutStream& outA) const;

  bool isDrawable(const char* signatureA) const;
  void drawColumn(int64 xA, int64 yMinA, int64 yMaxA, uint32 fillA);
  void drawRow(int64 yA, int64 xMinA, int64 xMaxA, uint32 fillA);

  Form formE;
  uint8* dataE = nullptr;
  std::vector<uint8> ownE;  // Empty while the pixels are the caller's.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_BITMAP_H_
