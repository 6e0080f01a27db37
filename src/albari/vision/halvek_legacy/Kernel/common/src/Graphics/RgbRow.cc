/*
 * Converts one bitmap row at a time between its own pixel type and RGB triples. Types with whole
 * bytes for each pixel go through a table of loops indexed by the type, and bit masks go pixel by
 * pixel through the bitmap's accessors. The caller's buffer needs room for width() triples.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/RgbRow.h"

#include <cstring>

FACE_NAMESPACE_BEGIN

namespace {

// How rows of one pixel type are converted. The type is a constant in their
// loops, so that no pixel needs a switch.
struct RowForm {
  void (*get)(const uint8* fromA, int32 widthA, ebs_RGBByte* toA);
  void (*set)(const ebs_RGBByte* fromA, int32 widthA, uint8 alphaA, uint8* toA);
};

template <egr_PixelType type, typename Word>
void getRow(const uint8* fromA, int32 widthA, ebs_RGBByte* toA) {
  for (int32 x = 0; x < widthA; ++x, fromA += sizeof(Word), ++toA) {
    Word pixel;
    // Copied rather than read through a cast pointer, which would break the aliasing rules and
    // need aligned rows.
    std::memcpy(&pixel, fromA, sizeof(Word));
    uint8 alpha;
    // Alpha is dropped, since the triples have no place for it.
    egr_decompose(type, pixel, toA->r, toA->g, toA->b, alpha);
  }
}

template <egr_PixelType type, typename Word>
void setRow(const ebs_RGBByte* fromA, int32 widthA, uint8 alphaA, uint8* toA) {
  for (int32 x = 0; x < widthA; ++x, ++fromA, toA += sizeof(Word)) {
    // The cast loses nothing: composed gray stays within 255, and the 16-bit types within 0xFFFF.
    const Word pixel = static_cast<Word>(
        egr_compose(type, fromA->r, fromA->g, fromA->b, alphaA));
    std::memcpy(toA, &pixel, sizeof(Word));
  }
}

template <egr_PixelType type, typename Word>
constexpr RowForm kForm = {getRow<type, Word>, setRow<type, Word>};

// In the order of the types. Pixels of bit masks share bytes.
constexpr RowForm kForms[] = {
    {nullptr, nullptr},
    kForm<egr_BYTE_GRAY, uint8>,
    kForm<egr_SHORT_555_RGB, uint16>,
    kForm<egr_SHORT_565_RGB, uint16>,
    kForm<egr_LONG_RGB, uint32>,
    kForm<egr_LONG_ARGB, uint32>,
};

}  // namespace

void egr_getRgbRow(const egr_Bitmap& bitmapA, int32 yA, ebs_RGBByte* rowA) {
  // Bit masks have null entries in kForms and must not reach the call.
  if (bitmapA.pixelType() != egr_BIT_MASK) {
    kForms[bitmapA.pixelType()].get(bitmapA.row(yA), bitmapA.width(), rowA);
    return;
  }
  // Set bits become white and the others black.
  for (int32 x = 0; x < bitmapA.width(); ++x) {
    uint8 alpha;
    egr_decompose(egr_BIT_MASK, bitmapA.pixel(x, yA), rowA[x].r, rowA[x].g,
                  rowA[x].b, alpha);
  }
}

void egr_setRgbRow(egr_Bitmap& bitmapA, int32 yA, const ebs_RGBByte* rowA,
                   uint8 alphaA) {
  if (bitmapA.pixelType() != egr_BIT_MASK) {
    kForms[bitmapA.pixelType()].set(rowA, bitmapA.width(), alphaA,
                                    bitmapA.row(yA));
    return;
  }
  // Colors are reduced to one bit by egr_compose(), so 128, 128, 128 clears the bit and 129, 128,
  // 128 sets it.
  for (int32 x = 0; x < bitmapA.width(); ++x) {
    bitmapA.setPixel(
        x, yA,
        egr_compose(egr_BIT_MASK, rowA[x].r, rowA[x].g, rowA[x].b, alphaA));
  }
}

FACE_NAMESPACE_END
