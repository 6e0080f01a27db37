/*
 * Packs byte images into patches of 4 x 4 pixels and unpacks them. Both directions walk the image
 * through forEachPatch, so they agree on the order of the patches and on the smaller ones at the
 * edges without storing either. The code does not hold the size of the image, so the decoder must
 * be given the one that was encoded. The encoder writes into an array of the largest possible size
 * and shortens it at the end; the decoder checks the length of each patch before it reads the
 * pixels.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PatchCode.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kPatchSide = 4;
constexpr int32 kHeaderSize = 2;
// At 8 bits per pixel a full patch takes 2 + 16 = 18 bytes, more than any other.
constexpr int32 kMaxPatchSize = kHeaderSize + kPatchSide * kPatchSide;

// Rounds up, so that patches cut off by the edge count too: 5 x 4 pixels make 2 patches.
int64 patchCount(int64 widthA, int64 heightA) {
  return ((widthA + kPatchSide - 1) / kPatchSide) *
         ((heightA + kPatchSide - 1) / kPatchSide);
}

// Calls the function with the pixels of each patch: the first one, how many are
// in a row, and how many rows there are.
template <typename Image, typename Function>
void forEachPatch(Image& imageA, const Function& functionA) {
  for (int32 y = 0; y < imageA.height(); y += kPatchSide) {
    for (int32 x = 0; x < imageA.width(); x += kPatchSide) {
      functionA(&imageA.pixel(x, y), std::min(kPatchSide, imageA.width() - x),
                std::min(kPatchSide, imageA.height() - y));
    }
  }
}

// The fewest bits that hold the value: 0 for 0, 3 for 5, 8 for 255.
int32 bitsFor(int32 valueA) {
  int32 bits = 0;
  while (valueA >> bits != 0) ++bits;
  return bits;
}

}  // namespace

ebs_ByteArr eim_encodePatches(const eim_TmplImage<uint8>& imageA) {
  ebs_ByteArr code;
  code.size(static_cast<int32>(patchCount(imageA.width(), imageA.height()) *
                               kMaxPatchSize),
            false);
  uint8* next = code.data;
  forEachPatch(imageA, [&](const uint8* pixelsA, int32 widthA, int32 heightA) {
    uint8 min = 255;
    uint8 max = 0;
    for (int32 y = 0; y < heightA; ++y) {
      const uint8* const row = pixelsA + int64{y} * imageA.width();
      min = std::min(min, *std::min_element(row, row + widthA));
      max = std::max(max, *std::max_element(row, row + widthA));
    }
    const int32 bits = bitsFor(max - min);
    *next++ = static_cast<uint8>(bits);
    *next++ = min;
    uint32 buffer = 0;
    int32 buffered = 0;
    for (int32 y = 0; y < heightA; ++y) {
      for (int32 x = 0; x < widthA; ++x) {
        // At most 7 bits wait here before a pixel adds up to 8, so one byte out per pixel is
        // enough. Bits already written stay above and are lost in the cast to a byte.
        buffer =
            buffer << bits | (pixelsA[int64{y} * imageA.width() + x] - min);
        buffered += bits;
        if (buffered >= 8) {
          buffered -= 8;
          *next++ = static_cast<uint8>(buffer >> buffered);
        }
      }
    }
    if (buffered > 0) *next++ = static_cast<uint8>(buffer << (8 - buffered));
  });
  code.size(static_cast<int32>(next - code.data), true);
  return code;
}

void eim_decodePatches(const ebs_ByteArr& codeA, int32 widthA, int32 heightA,
                       eim_TmplImage<uint8>& imageA) {
  constexpr char kFunction[] =
      "esm_InStream& eim_ByteImage::readCompressed( esm_InStream& inA )";
  if (patchCount(widthA, heightA) * kHeaderSize > codeA.size()) {
    throw ert_Error("%s: %i bytes cannot hold %i x %i pixels", kFunction,
                    codeA.size(), widthA, heightA);
  }
  imageA.size(widthA, heightA);
  const uint8* next = codeA.begin();
  forEachPatch(imageA, [&](uint8* pixelsA, int32 widthA, int32 heightA) {
    const int64 left = codeA.end() - next;
    // Without a whole header the number of bits counts as 0, and the test of the length below
    // raises.
    const int32 bits = left < kHeaderSize ? 0 : next[0];
    // A full patch of 3 bits needs 2 + (48 + 7) / 8 = 8 bytes. The loop below relies on this test,
    // as it reads on without looking for the end.
    if (bits > 8 || left < kHeaderSize + (widthA * heightA * bits + 7) / 8) {
      throw ert_Error("%s: the code of a patch is wrong or incomplete",
                      kFunction);
    }
    const uint8 min = next[1];
    next += kHeaderSize;
    uint32 buffer = 0;
    int32 buffered = 0;
    for (int32 y = 0; y < heightA; ++y) {
      for (int32 x = 0; x < widthA; ++x) {
        if (buffered < bits) {
          buffer = buffer << 8 | *next++;
          buffered += 8;
        }
        buffered -= bits;
        // The mask removes the bits of earlier pixels. With 0 bits it is 0, and each pixel becomes
        // the smallest one.
        const uint32 difference = buffer >> buffered & ((1u << bits) - 1);
        pixelsA[int64{y} * imageA.width() + x] =
            static_cast<uint8>(min + difference);
      }
    }
  });
}

FACE_NAMESPACE_END
