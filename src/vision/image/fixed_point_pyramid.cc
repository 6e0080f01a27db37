/*
 * Builds a Laplacian pyramid in 16-bit integers. Build scales the image into level 0 and makes
 * each further level by PyramidDownsample from the one before, which must still be whole; only
 * then does SubtractUpsampled turn that earlier level into a difference. Both steps filter along
 * rows first and then along columns, with edge pixels repeated, and the sizes that one makes are
 * those that the other checks.
 */
#include "vision/image/fixed_point_pyramid.h"

#include <algorithm>

#include "absl/numeric/bits.h"
#include "base/check.h"
#include "vision/image/extended_row.h"

namespace vision::image {
namespace {

// The filters' taps; every result is rounded to the nearest integer.

int16_t Blur(int a, int b, int c, int d, int e) {
  // The weights add up to 16, of which 8 is half. The sum is an int, since 16 * 32640 would not
  // fit 16 bits.
  return (a + e + 4 * (b + d) + 6 * c + 8) >> 4;
}

// Of a pixel that the smaller level has, and its neighbours there.
int16_t UpsampleEven(int previous, int pixel, int next) {
  constexpr int kPixelWeight = 26214, kNeighborWeight = 3277;  // 0.8 and 0.1
  // The weights add up to 32768, which is 1 << 15, so a constant stays as it is. Even with 32640
  // throughout, the sum fits an int.
  return (kNeighborWeight * (previous + next) + kPixelWeight * pixel + 16384) >>
         15;
}

// Of a pixel between two that the smaller level has.
int16_t UpsampleOdd(int previous, int next) {
  return (previous + next + 1) >> 1;
}

}  // namespace

int FixedPointPyramid::NumPyramidLevels(int width, int height, int requested) {
  const unsigned shorter_side = std::min(width, height);
  // A shorter side of 48 takes 6 bits and gets 4 levels, with 48, 25, 13 and 7 pixels. Sides below
  // 8, even 0, get one level.
  const int most = std::max<int>(absl::bit_width(shorter_side) - 2, 1);
  return requested > 0 ? std::min(requested, most) : most;
}

void FixedPointPyramid::Build(const WImageC<uint8_t, 1>& image, int requested) {
  const int width = image.Width(), height = image.Height();
  // New levels replace those of an earlier Build, so a reference from GetLevel must not be used
  // after the next one.
  levels_ = std::vector<Level>(NumPyramidLevels(width, height, requested));
  levels_[0].Allocate(width, height);
  for (int y = 0; y < height; ++y) {
    const uint8_t* const in = image.Row(y);
    int16_t* const out = levels_[0].Row(y);
    // 255 becomes 32640, which still fits 16 bits.
    for (int x = 0; x < width; ++x) out[x] = in[x] << 7;
  }
  for (size_t i = 1; i < levels_.size(); ++i) {
    PyramidDownsample(levels_[i - 1], &levels_[i]);
    SubtractUpsampled(levels_[i], &levels_[i - 1]);
  }
}

const FixedPointPyramid::Level& FixedPointPyramid::GetLevel(int level) const {
  CHECK_LT(level, static_cast<int>(levels_.size()));
  return levels_[level];
}

void PyramidDownsample(const WImageC<int16_t, 1>& src,
                       WImageBufferC<int16_t, 1>* dst) {
  const int width = src.Width(), height = src.Height();
  dst->Allocate(width / 2 + 1, height / 2 + 1);
  WImageBufferC<int16_t, 1> across(dst->Width(), height);
  // For an even width the last result is centred at `width`, one beyond the last pixel, and Blur
  // reads two more: a margin of three.
  ExtendedRow<int16_t> row(width, 3);
  for (int y = 0; y < height; ++y) {
    if (width < 3) {  // Too narrow to blur.
      // Widths of 1 and 2 give results just as wide, so copying fills the row.
      std::copy_n(src.Row(y), across.Width(), across.Row(y));
      continue;
    }
    std::copy_n(src.Row(y), width, row.data());
    row.ExtendEdges();
    int16_t* const out = across.Row(y);
    for (int x = 0; x < across.Width(); ++x) {
      const int16_t* const s = row.data() + 2 * x;
      out[x] = Blur(s[-2], s[-1], s[0], s[1], s[2]);
    }
  }
  for (int y = 0; y < dst->Height(); ++y) {
    if (height < 3) {  // Too low to blur.
      std::copy_n(across.Row(y), dst->Width(), dst->Row(y));
      continue;
    }
    const int16_t* rows[5];
    for (int k = 0; k < 5; ++k) rows[k] = ClampedRow(across, 2 * y + k - 2);
    int16_t* const out = dst->Row(y);
    for (int x = 0; x < dst->Width(); ++x) {
      out[x] = Blur(rows[0][x], rows[1][x], rows[2][x], rows[3][x], rows[4][x]);
    }
  }
}

void SubtractUpsampled(const WImageC<int16_t, 1>& src,
                       WImageBufferC<int16_t, 1>* dst) {
  const int width = src.Width(), height = src.Height();
  CHECK(dst != nullptr);
  // Two widths lead to the same `src`: 4 and 5 both shrink to 3, and 2 * 3 - 2 and 2 * 3 - 1 lead
  // back to them.
  CHECK_LE(dst->Width(), 2 * width - 1);
  CHECK_LE(dst->Height(), 2 * height - 1);
  CHECK_GE(dst->Width(), 2 * width - 2);
  CHECK_GE(dst->Height(), 2 * height - 2);
  // Each pixel of `src` writes two, so this is at least one column wider than `dst`.
  WImageBufferC<int16_t, 1> across(2 * width, height);
  ExtendedRow<int16_t> row(width, 1);
  for (int y = 0; y < height; ++y) {
    std::copy_n(src.Row(y), width, row.data());
    row.ExtendEdges();
    const int16_t* const in = row.data();
    int16_t* const out = across.Row(y);
    for (int x = 0; x < width; ++x) {
      out[2 * x] = UpsampleEven(in[x - 1], in[x], in[x + 1]);
      out[2 * x + 1] = UpsampleOdd(in[x], in[x + 1]);
    }
  }
  for (int y = 0; y < dst->Height(); ++y) {
    // The checks above keep y / 2 below `height`, so only the neighbours need clamping.
    const int16_t* const previous = ClampedRow(across, y / 2 - 1);
    const int16_t* const row = across.Row(y / 2);
    const int16_t* const next = ClampedRow(across, y / 2 + 1);
    int16_t* const out = dst->Row(y);
    // Even rows lie on a row of `src`, odd ones between two.
    if (y % 2 == 0) {
      for (int x = 0; x < dst->Width(); ++x) {
        out[x] -= UpsampleEven(previous[x], row[x], next[x]);
      }
    } else {
      for (int x = 0; x < dst->Width(); ++x) {
        out[x] -= UpsampleOdd(row[x], next[x]);
      }
    }
  }
}

}  // namespace vision::image
