#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SHRINKING_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SHRINKING_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// Becomes a section, which has to lie inside the image, in a size smaller by a
// whole factor: each pixel is the mean of as many squared, rounded to even.
// What is left over at the right and at the bottom is dropped. May happen in
// place.
void eim_shrink(const eim_ByteImage& imageA, const ets_IntRect& sectionA,
                int32 factorA, eim_ByteImage& shrunkA);

// Of sums of so many numbers, squared.
class eim_RoundedMean {
 public:
  explicit eim_RoundedMean(int32 factorA)
      : weightE(static_cast<float>(1.0 / (double{1} * factorA * factorA))) {}

  uint8 operator()(int64 sumA) const {
    return static_cast<uint8>(
        ebs_roundToInt32(static_cast<float>(sumA) * weightE));
  }

 private:
  const float weightE;
};

// The same for pixels of so many bytes, with another way to round.
template <int32 Channels, typename Image, typename Mean>
void eim_shrink(const Image& imageA, const ets_IntRect& sectionA, int32 factorA,
                const Mean& meanA, Image& shrunkA) {
  if (factorA < 1) throw ert_Error("eim_shrink: factorA = %i", factorA);
  Image result;
  result.size(sectionA.width() / factorA, sectionA.height() / factorA);
  std::vector<int64> sums(size_t{Channels} * result.width());
  const auto* const in = reinterpret_cast<const uint8*>(imageA.begin());
  auto* out = reinterpret_cast<uint8*>(result.begin());
  for (int32 y = 0; y < result.height(); ++y) {
    std::fill(sums.begin(), sums.end(), 0);
    for (int32 row = 0; row < factorA; ++row) {
      const int64 first =
          int64{sectionA.vecMin.y + y * factorA + row} * imageA.width() +
          sectionA.vecMin.x;
      const uint8* pixel = in + first * Channels;
      for (int32 x = 0; x < result.width(); ++x) {
        int64* const sum = &sums[size_t{Channels} * x];
        for (int32 column = 0; column < factorA; ++column) {
          for (int32 c = 0; c < Channels; ++c) sum[c] += *pixel++;
        }
      }
    }
    for (const int64 sum : sums) *out++ = meanA(sum);
  }
  shrunkA = result;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SHRINKING_H_
