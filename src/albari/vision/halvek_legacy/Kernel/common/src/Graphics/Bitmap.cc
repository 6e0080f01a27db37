/*
 * Keeps the memory of a bitmap: checks its form, owns or borrows its pixels, copies and moves
 * them, and reads and writes single ones. Sizes pass through the Form constructor, which works out
 * the row length and throws before a member of the bitmap has changed. formE, dataE and ownE
 * describe one state and have to change together: rows are found from dataE and formE, while ownE
 * only keeps the memory alive.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <new>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

// At 27 a row with a single pixel already takes 2^27 bytes, so 15 such rows pass the size check
// below and 16 do not.
constexpr int32 kMaxAlignmentExponent = 27;
// No form of data packs pixels closer than eight to a byte, which take 32 bytes
// here. Only padding could take more.
constexpr int64 kMaxBytesPerByte = 32;

// Goes through memcpy because a caller's buffer, or an alignment exponent of 0, can put a wider
// pixel at an address that does not suit its type.
template <typename T>
T load(const uint8* rowA, int32 xA) {
  T value;
  std::memcpy(&value, rowA + int64{xA} * sizeof(T), sizeof(T));
  return value;
}

template <typename T>
void store(uint8* rowA, int32 xA, uint32 valueA) {
  const T value = static_cast<T>(valueA);
  std::memcpy(rowA + int64{xA} * sizeof(T), &value, sizeof(T));
}

}  // namespace

egr_Bitmap::Form::Form(egr_PixelType pixelTypeA, int32 widthA, int32 heightA,
                       int32 alignmentExponentA)
    : pixelType(pixelTypeA),
      width(widthA),
      height(heightA),
      alignmentExponent(alignmentExponentA),
      bitsPerPixel(egr_bitsPerPixel(pixelTypeA)),
      xMax(widthA),
      yMax(heightA) {
  const bool isValid = widthA >= 0 && heightA >= 0 && alignmentExponentA >= 0 &&
                       alignmentExponentA <= kMaxAlignmentExponent;
  constexpr int64 kMaxSize = std::numeric_limits<int32>::max();
  int64 bytes = 0;
  // The shift below is undefined for a negative exponent, so the row length is only worked out
  // once the arguments are known to be valid.
  if (isValid) {
    const int64 alignment = int64{1} << alignmentExponentA;
    // Rounds up twice, to whole bytes and then to the alignment: 10 pixels of one bit take 2
    // bytes, which exponent 2 pads to 4.
    bytes = (int64{widthA} * bitsPerPixel + 7) / 8;
    bytes = (bytes + alignment - 1) / alignment * alignment;
  }
  // The row is tested by itself as well, because with a height of 0 the product is 0 however long
  // the row is.
  if (!isValid || bytes > kMaxSize || bytes * heightA > kMaxSize) {
    throw ert_RangeError(
        "void egr_Bitmap::create( egr_PixelType pixelTypeA, int32 widthA, "
        "int32 heightA, int32 alignmentExponentA ): no room for %i x %i pixels "
        "with alignment exponent %i",
        widthA, heightA, alignmentExponentA);
  }
  bytesPerRow = static_cast<int32>(bytes);
}

egr_Bitmap& egr_Bitmap::operator=(const egr_Bitmap& bitmapA) {
  if (this == &bitmapA) return *this;
  egr_Bitmap copy;  // First, because the other one may show pixels of this one.
  copy.create(bitmapA.pixelType(), bitmapA.width(), bitmapA.height(),
              bitmapA.alignmentExponent());
  // The copy owns its pixels even if the source shows a caller's, and its clip rectangle is the
  // whole bitmap again.
  std::copy_n(bitmapA.dataE, bitmapA.size(), copy.dataE);
  return *this = std::move(copy);
}

// The clip rectangle moves along. dataE stays valid because a moved vector hands over its buffer
// without relocating the bytes.
egr_Bitmap& egr_Bitmap::operator=(egr_Bitmap&& bitmapA) noexcept {
  formE = std::exchange(bitmapA.formE, Form());
  dataE = std::exchange(bitmapA.dataE, nullptr);
  ownE = std::exchange(bitmapA.ownE, {});
  return *this;
}

bool egr_Bitmap::operator==(const egr_Bitmap& bitmapA) const {
  return width() == bitmapA.width() && height() == bitmapA.height() &&
         pixelType() == bitmapA.pixelType() &&
         alignmentExponent() == bitmapA.alignmentExponent() &&
         std::equal(dataE, dataE + size(), bitmapA.dataE);
}

const ebs_ClassId& egr_Bitmap::staticClassId() {
  static const ebs_ClassId& classId = ebs_cataloguedClassId("egr_Bitmap");
  return classId;
}

void egr_Bitmap::create(const Form& formA) {
  const int32 size = formA.bytesPerRow * formA.height;
  try {
    // The new vector is complete, and zeroed, before it replaces the old one, so running out of
    // memory leaves the bitmap as it was.
    ownE = std::vector<uint8>(size);
  } catch (const std::bad_alloc&) {
    throw ert_Error(
        "void egr_Bitmap::create( egr_PixelType pixelTypeA, int32 widthA, "
        "int32 heightA, int32 alignmentExponentA ): out of memory for %i bytes",
        size);
  }
  dataE = ownE.data();
  formE = formA;
}

void egr_Bitmap::create(egr_PixelType pixelTypeA, int32 widthA, int32 heightA,
                        int32 alignmentExponentA) {
  create(Form(pixelTypeA, widthA, heightA, alignmentExponentA));
}

void egr_Bitmap::create(uint8* bufferA, egr_PixelType pixelTypeA, int32 widthA,
                        int32 heightA, int32 alignmentExponentA) {
  // Comes first because it can throw. Nothing is zeroed here, and bufferA has to hold bytesPerRow
  // times heightA bytes.
  formE = Form(pixelTypeA, widthA, heightA, alignmentExponentA);
  dataE = bufferA;
  ownE = {};
}

void egr_Bitmap::createToFill(egr_PixelType pixelTypeA, int32 widthA,
                              int32 heightA, int32 alignmentExponentA,
                              int64 bytesPerRowThereA, int64 bytesLeftA) {
  const Form form(pixelTypeA, widthA, heightA, alignmentExponentA);
  if (widthA == 0 || heightA == 0) {
    create(pixelTypeA, 0, 0, alignmentExponentA);
    return;
  }
  const int64 size = int64{form.bytesPerRow} * heightA;
  // Divides rather than multiplies, so that a huge claimed row length cannot overflow. With 100
  // bytes left and 10 rows, a row may claim up to 10 bytes; the second test then allows up to 3231
  // bytes of memory.
  if (bytesPerRowThereA > bytesLeftA / heightA ||
      size / kMaxBytesPerByte > bytesLeftA) {
    throw ert_Error(
        "void egr_Bitmap::createToFill( egr_PixelType pixelTypeA, int32 "
        "widthA, int32 heightA, int32 alignmentExponentA, int64 "
        "bytesPerRowThereA, int64 bytesLeftA ): %lli bytes are not enough for "
        "%i x %i pixels with alignment exponent %i",
        bytesLeftA, widthA, heightA, alignmentExponentA);
  }
  create(form);
}

uint32 egr_Bitmap::pixel(int32 xA, int32 yA) const {
  const uint8* const row = this->row(yA);
  switch (bitsPerPixel()) {
    case 1:
      // The leftmost pixel is the highest bit: x = 10 is in byte 1, shifted down by 5.
      return row[xA >> 3] >> (7 - (xA & 7)) & 1;
    case 8:
      return row[xA];
    case 16:
      return static_cast<uint32>(load<int16>(row, xA));
    case 32:
      return load<uint32>(row, xA);
  }
  return 0;
}

void egr_Bitmap::setPixel(int32 xA, int32 yA, uint32 valueA) {
  uint8* const row = this->row(yA);
  switch (bitsPerPixel()) {
    case 1: {
      // Any value but 0 sets the bit, and the other seven pixels in the byte stay. The clip
      // rectangle is not consulted here.
      const uint8 mask = 128 >> (xA & 7);
      uint8& byte = row[xA >> 3];
      byte = valueA != 0 ? byte | mask : byte & ~mask;
      return;
    }
    case 8:
      row[xA] = static_cast<uint8>(valueA);
      return;
    case 16:
      store<uint16>(row, xA, valueA);
      return;
    case 32:
      store<uint32>(row, xA, valueA);
      return;
  }
}

void egr_Bitmap::clip(int32 xMinA, int32 yMinA, int32 xMaxA, int32 yMaxA) {
  // The minima have to be set first, as they are the lower bounds for the maxima. A reversed
  // rectangle so becomes empty: from 60 to 20 in a width of 100 gives 60 to 60.
  formE.xMin = std::clamp(xMinA, 0, width());
  formE.yMin = std::clamp(yMinA, 0, height());
  formE.xMax = std::clamp(xMaxA, formE.xMin, width());
  formE.yMax = std::clamp(yMaxA, formE.yMin, height());
}

FACE_NAMESPACE_END
