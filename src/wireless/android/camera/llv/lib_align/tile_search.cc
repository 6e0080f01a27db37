/*
 * Finds a tile's motion by iterated least squares on image gradients. Refine() reads the tile
 * once, sums its gradient products, and then alternates between Compare(), which measures the
 * differences at a trial motion, and a step computed from them. At last_process_level the steps
 * are fractional, tiles that are too flat are refused, and the result competes with no motion at
 * all; other levels step to whole pixels. The object keeps references to its planes and
 * parameters, so they must outlive it.
 */
#include "wireless/android/camera/llv/lib_align/tile_search.h"

#include <HalideBuffer.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdlib>

#include "llv_pipelines/alignment.h"

namespace wireless_android_camera {
namespace llv {
namespace {

constexpr int32_t kTileSize = 16;
constexpr int32_t kTilePixels = kTileSize * kTileSize;

// The first comparison counts too, so 4 evaluations allow at most 3 steps, and 3 allow 2.
constexpr int kIntegerEvaluations = 4;
constexpr int kSubPixelEvaluations = 3;

using Patch = std::array<int16_t, kTilePixels>;

int32_t Area(const common::PixelBox& box) {
  return (box.right - box.left) * (box.bottom - box.top);
}

// For 8-bit differences the sum fits: 256 * 255 * 255 is about 16.6 million. Callers widen it
// before they multiply further.
int32_t DotProduct(const Patch& a, const Patch& b) {
  int32_t sum = 0;
  for (int i = 0; i < kTilePixels; ++i) sum += a[i] * b[i];
  return sum;
}

// Lines of a finer level that stand for its detail lie this far apart, and so
// many of their pixels count.
constexpr int32_t kLinePixels = 32;

// The mean of the squares minus the square of the mean. Pixels that alternate between 0 and 20
// give 200 - 10 * 10 = 100. A step of 1 walks along a row, a step of the stride down a column.
float Variance(const uint8_t* pixels, ptrdiff_t step) {
  int32_t sum = 0;
  int32_t sum_of_squares = 0;
  for (int i = 0; i < kLinePixels; ++i) {
    const int32_t pixel = pixels[i * step];
    sum += pixel;
    sum_of_squares += pixel * pixel;
  }
  const float mean = static_cast<float>(sum) / kLinePixels;
  return static_cast<float>(sum_of_squares) / kLinePixels - mean * mean;
}

}  // namespace

struct TileSearch::Tile {
  common::PixelBox box;
  // Rows of 16 pixels from the box's corner on; 0 beyond the box.
  Patch pixels = {};
  Patch gradient_x = {};
  Patch gradient_y = {};
};

// How a tile differs from a part of the previous frame.
struct TileSearch::Match {
  // Starts at the worst value, so a default Match stands for no overlap, and its zero x and y ask
  // for no step.
  float error = 255.0f;  // Root mean square.
  // Half of what the differences and the gradients have in common.
  float x = 0.0f;
  float y = 0.0f;
};

TileSearch::TileSearch(const AlignParam& param, int32_t level,
                       const GaussLevel& previous, const GaussLevel& current,
                       const GradientLevel& gradient, const GaussLevel& finer)
    : param_(param),
      level_(level),
      is_finest_(level == param.last_process_level),
      previous_(previous),
      current_(current),
      gradient_(gradient),
      finer_(finer) {}

bool TileSearch::Refine(int32_t centre_x, int32_t centre_y,
                        TileFlow* flow) const {
  const Tile tile = ReadTile(centre_x, centre_y);
  const int64_t xx = DotProduct(tile.gradient_x, tile.gradient_x);
  const int64_t xy = DotProduct(tile.gradient_x, tile.gradient_y);
  const int64_t yy = DotProduct(tile.gradient_y, tile.gradient_y);
  const int64_t determinant = xx * yy - xy * xy;
  // The determinant is 0 if the gradients are absent or all parallel, when the equations below
  // have no single solution. It must be tested first: a tile beyond the level has no gradients and
  // leaves here before its area is used.
  if (determinant == 0 ||
      (is_finest_ && HasWeakGradient(tile) && HasFineDetail(tile))) {
    *flow = {0.0f, 0.0f, 255.0f};
    return false;
  }

  float dx = flow->dx;
  float dy = flow->dy;
  Match match = Compare(tile, dx, dy);
  const int evaluations =
      is_finest_ ? kSubPixelEvaluations : kIntegerEvaluations;
  for (int i = 1; i < evaluations; ++i) {
    // Gradients span two pixels.
    const float scale = 4.0f / determinant;
    // Solves the 2 x 2 system by its inverse. Gradients are twice the slope per pixel, so xx, xy
    // and yy are four times too large, which the 4 makes up for; match.x is halved already. With
    // xx = yy = 400, xy = 0 and match.x = 50, step_x is 4 / 160000 * 400 * 50 = 0.5.
    const float step_x = scale * (yy * match.x - xy * match.y);
    const float step_y = scale * (xx * match.y - xy * match.x);
    float next_dx = dx + step_x;
    float next_dy = dy + step_y;
    if (!is_finest_) {
      if (std::round(step_x) == 0 && std::round(step_y) == 0) break;
      next_dx = std::round(next_dx);
      next_dy = std::round(next_dy);
    }
    const Match next = Compare(tile, next_dx, next_dy);
    // A worse match ends the search and the motion before it is kept; an equal one is accepted.
    if (next.error > match.error) break;
    dx = next_dx;
    dy = next_dy;
    match = next;
  }

  const int32_t radius = param_.ilk_search_radius[level_];
  // Each axis is judged by itself against the flow passed in. A change of the radius or more is
  // dropped, and so is NaN, which fails the comparison.
  if (std::abs(dx - flow->dx) < radius) flow->dx = dx;
  if (std::abs(dy - flow->dy) < radius) flow->dy = dy;
  flow->error = match.error;
  if (is_finest_) {
    const float still_error = ZeroMotionError(tile);
    // A tie keeps the motion found. No motion can also replace a flow that led out of the frame,
    // whose error is 255.
    if (still_error < flow->error) *flow = {0.0f, 0.0f, still_error};
  }
  return true;
}

TileSearch::Tile TileSearch::ReadTile(int32_t centre_x,
                                      int32_t centre_y) const {
  constexpr int32_t kHalf = kTileSize / 2;
  Tile tile;
  tile.box = {std::max(centre_x - kHalf, 0), std::max(centre_y - kHalf, 0),
              std::min(centre_x + kHalf, current_.width),
              std::min(centre_y + kHalf, current_.height)};
  for (int32_t y = tile.box.top; y < tile.box.bottom; ++y) {
    // Patches are indexed from the box's corner, not the frame's. Around 72 in a width of 76 the
    // box spans 64 to 76, so 12 entries of each row are filled and 4 stay 0.
    int32_t i = (y - tile.box.top) * kTileSize;
    for (int32_t x = tile.box.left; x < tile.box.right; ++x, ++i) {
      tile.pixels[i] = current_.At(x, y);
      tile.gradient_x[i] = gradient_.At(x, y).x();
      tile.gradient_y[i] = gradient_.At(x, y).y();
    }
  }
  return tile;
}

// Along both axes.
bool TileSearch::HasWeakGradient(const Tile& tile) const {
  const int32_t num_pixels = Area(tile.box);
  const float limit = param_.valid_gradient_ratio[level_] * num_pixels;
  const auto is_weak = [&](const Patch& gradient) {
    const int32_t strongest = param_.valid_gradient_intensity[level_];
    const auto weak_pixels = std::count_if(
        gradient.begin(), gradient.end(),
        [&](int16_t value) { return std::abs(value) <= strongest; });
    // Entries beyond the box are 0 and were counted as weak, so they are taken off again. A 12 x
    // 16 box has 64 of them: a count of 230 leaves 166, which is above the limit of 153.6 that a
    // ratio of 0.8 gives.
    return weak_pixels - (kTilePixels - num_pixels) > limit;
  };
  return is_weak(tile.gradient_x) && is_weak(tile.gradient_y);
}

// Whether the finer level varies, along a row and a column near the tile, by
// more than noise explains.
bool TileSearch::HasFineDetail(const Tile& tile) const {
  constexpr int32_t kHalf = kLinePixels / 2;
  const auto centre = [](int32_t begin, int32_t end, int32_t size) {
    // Doubles the tile's centre for the finer level, but leaves room for 16 pixels after it. A box
    // from 64 to 76 gives 140, which a width of 152 limits to 136.
    return std::min((begin + end) / 2 * 2, size - kHalf);
  };
  const auto nearest_line = [](int32_t position, int32_t size) {
    // Lines lie at 16, 48, 80 and so on, one in each whole stretch of 32. A size of 152 has four
    // of these, so position 140 gets the last line, 112.
    return std::min(position / kLinePixels, size / kLinePixels - 1) *
               kLinePixels +
           kHalf;
  };
  const int32_t x = centre(tile.box.left, tile.box.right, finer_.width);
  const int32_t y = centre(tile.box.top, tile.box.bottom, finer_.height);
  const uint8_t* const row =
      finer_.Row(nearest_line(y, finer_.height)) + x - kHalf;
  const uint8_t* const column =
      finer_.Row(y - kHalf) + nearest_line(x, finer_.width);
  const float threshold = param_.flat_thld_shift + param_.flat_thld_scale;
  return Variance(row, 1) > threshold &&
         Variance(column, finer_.stride) > threshold;
}

// Compares the tile with the place in the previous frame from which it came if
// it moved by (dx, dy).
TileSearch::Match TileSearch::Compare(const Tile& tile, float dx,
                                      float dy) const {
  const int32_t width = previous_.width;
  const int32_t height = previous_.height;
  // Also keeps out what no integer can hold.
  if (!(std::abs(dx) < width && std::abs(dy) < height)) return {};

  // Pixel (x, y) lay between (x - shift_x, y - shift_y) and the next pixels to
  // the right and below.
  const int32_t shift_x = static_cast<int32_t>(std::ceil(dx));
  const int32_t shift_y = static_cast<int32_t>(std::ceil(dy));
  // Keeps the pixels whose four neighbours in the previous frame all exist. Hence the - 1: even
  // with dx = 0, a tile at the right edge loses its last column.
  const common::PixelBox box = {
      std::max(tile.box.left, shift_x), std::max(tile.box.top, shift_y),
      std::min(tile.box.right, width + shift_x - 1),
      std::min(tile.box.bottom, height + shift_y - 1)};
  if (box.Empty()) return {};

  // With dx = 1.25, shift_x is 2 and right is 0.75, as x - 1.25 lies three quarters of the way
  // from x - 2 to x - 1.
  const float right = shift_x - dx;
  const float below = shift_y - dy;
  const float weights[] = {(1 - right) * (1 - below), right * (1 - below),
                           (1 - right) * below, right * below};
  const int32_t num_pixels = Area(box);
  Patch differences = {};
  const auto warp = [&](int32_t row_pixels, const auto& blend) {
    for (int32_t y = box.top; y < box.bottom; ++y) {
      const uint8_t* const upper =
          previous_.Row(y - shift_y) + box.left - shift_x;
      const uint8_t* const lower = upper + previous_.stride;
      // Indexes the tile's patches even where the box starts further in, so that differences line
      // up with pixels and gradients.
      const int32_t first =
          (y - tile.box.top) * kTileSize + box.left - tile.box.left;
      for (int32_t x = 0; x < row_pixels; ++x) {
        differences[first + x] =
            blend(upper[x], upper[x + 1], lower[x], lower[x + 1]) -
            tile.pixels[first + x];
      }
    }
  };
  if (num_pixels == kTilePixels) {
    // Most tiles are whole; seven bits are enough for the fast way.
    std::array<uint16_t, 4> w;
    std::transform(weights, weights + 4, w.begin(),
                   [](float weight) { return std::lround(128 * weight); });
    warp(kTileSize, [&](uint16_t a, uint16_t b, uint16_t c, uint16_t d) {
      // The weights add up to about 128, so the sum reaches some 128 * 255 + 64 = 32704 and fits
      // in 16 bits. The 64 makes the shift round to the nearest value.
      const uint16_t sum = w[0] * a + w[1] * b + w[2] * c + w[3] * d + 64;
      return sum >> 7;
    });
  } else {
    warp(box.right - box.left, [&](float a, float b, float c, float d) {
      return static_cast<int32_t>(0.5f + weights[0] * a + weights[1] * b +
                                  weights[2] * c + weights[3] * d);
    });
  }

  // Pixels without a counterpart count like the average one.
  const auto total = [&](const Patch& gradient) {
    // Refine() sums its gradient products over the whole tile, so a sum over fewer pixels has to
    // grow in proportion: with 192 of 256 pixels, 300 becomes 400. The product may need 64 bits
    // before the division.
    return static_cast<int64_t>(DotProduct(differences, gradient)) *
           Area(tile.box) / num_pixels;
  };
  const float squares = DotProduct(differences, differences);
  return {std::sqrt(squares / num_pixels), 0.5f * total(tile.gradient_x),
          0.5f * total(tile.gradient_y)};
}

// Unlike Compare() at (0, 0), this needs no neighbours and so includes the frame's last row and
// column. Entries beyond the box are 0 in both patches and don't differ.
float TileSearch::ZeroMotionError(const Tile& tile) const {
  using Halide::Runtime::Buffer;
  Patch before = {};
  for (int32_t y = tile.box.top; y < tile.box.bottom; ++y) {
    std::copy(&previous_.At(tile.box.left, y),
              &previous_.At(tile.box.left, y) + tile.box.right - tile.box.left,
              before.begin() + (y - tile.box.top) * kTileSize);
  }
  // Copied because the tile is const, while the buffer takes a pointer to mutable pixels.
  Patch now = tile.pixels;
  int32_t squares = 0;
  Buffer<int32_t> sum(&squares, 0, nullptr);
  llv_pipelines::CalcSSEHalide(
      Buffer<int16_t>(before.data(), kTileSize, kTileSize),
      Buffer<int16_t>(now.data(), kTileSize, kTileSize), sum);
  return std::sqrt(static_cast<float>(squares) / Area(tile.box));
}

}  // namespace llv
}  // namespace wireless_android_camera
