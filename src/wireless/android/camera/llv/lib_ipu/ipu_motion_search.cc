/*
 * Keeps Gaussian pyramids of the current and the previous frame and refines the motion of tiles
 * between them. Update fills the pyramids, or reuses the current one as the previous one, and
 * Refine then searches a single level of both. Level 0 looks into the caller's frame, while the
 * other levels are allocated once by the constructor, so check valid() before the first Update.
 */
#include "wireless/android/camera/llv/lib_ipu/ipu_motion_search.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <limits>
#include <utility>

#include "base/check.h"
#include "korvane/apps/halide/common/zero_copy_buffer.h"
#include "korvane/apps/halide/ipu_pipelines.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/common/plane_buffer.h"
#include "wireless/android/camera/llv/lib_ipu/ipu_layers.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using korvane::halide::FixedToFloat;
using Offsets = Halide::Runtime::Buffer<int16_t>;

// Belongs to the first entry of kSearches, so level 4 uses the third.
constexpr int32_t kFirstSearchedLevel = 2;
constexpr decltype(&ipu_search_patch_halide) kSearches[] = {
    ipu_search_patch_duplicated_halide, ipu_search_patch_halide,
    ipu_search_patch_stride12_halide};

// Binary places of what the pipelines take and return.
constexpr int32_t kOffsetPlaces = 8;
constexpr int32_t kErrorPlaces = 4;

// Turns motion into where the tile came from, in 256ths of a pixel: 1.5 becomes -384. Clamping
// precedes the cast, which is undefined for a float that int16_t cannot hold, and limits motion to
// about 128 pixels.
int16_t ToOffset(float motion) {
  using Limits = std::numeric_limits<int16_t>;
  return static_cast<int16_t>(
      std::clamp(std::round(std::ldexp(-motion, kOffsetPlaces)),
                 float{Limits::min()}, float{Limits::max()}));
}

}  // namespace

// The pyramids are declared before valid_, so they exist when its initializer fills them.
IpuMotionSearch::IpuMotionSearch(int32_t width, int32_t height)
    : MotionSearch(width, height),
      valid_(Allocate(&previous_) && Allocate(&current_)) {}

bool IpuMotionSearch::Allocate(Pyramid* pyramid) const {
  const common::Vector2_32i size = LevelSize(0);
  // Level 0 is left out, as Build points it at a frame.
  for (size_t level = 1; level < pyramid->images.size(); ++level) {
    Image& image = pyramid->images[level];
    if (!AllocateIpuGaussianLayer(size.x(), size.y(),
                                  static_cast<int32_t>(level), &image)) {
      return false;
    }
    // The plane uses the image's memory. Swapping whole pyramids keeps the two together.
    pyramid->planes[level] = {image.data(), image.width(), image.height(),
                              image.raw_buffer()->dim[1].stride};
  }
  return true;
}

std::vector<IpuMotionSearch::Image*> IpuMotionSearch::ImagesOf(
    Pyramid* pyramid) {
  std::vector<Image*> images;
  for (Image& image : pyramid->images) images.push_back(&image);
  return images;
}

std::vector<IpuMotionSearch::Image*> IpuMotionSearch::CurrentPyramid() {
  return ImagesOf(&current_);
}

bool IpuMotionSearch::Update(const Luma& frame, const Luma* previous_frame) {
  const common::ScopedTimer timer("build gaussian pyramid");
  bool built = true;
  if (previous_frame != nullptr) {
    built = Build(*previous_frame, &previous_);
  } else {
    std::swap(previous_, current_);
  }
  // Its pixels may be gone.
  previous_.images[0] = {};
  // Build comes first in the expression, so the current frame is processed even if the previous
  // one failed.
  return Build(frame, &current_) && built;
}

bool IpuMotionSearch::Build(const Luma& frame, Pyramid* pyramid) {
  pyramid->images[0] = common::PlaneBuffer(frame);
  pyramid->images[0].set_host_dirty();
  bool built = IpuBuildGaussianPyramid(ImagesOf(pyramid)) == 0;
  // This waits, also after an error, so that nobody still reads the frame.
  for (size_t level = 1; level < pyramid->images.size(); ++level) {
    // Unlike &&, this still makes the call when built is already false.
    built &= pyramid->images[level].copy_to_host() == 0;
  }
  return built;
}

bool IpuMotionSearch::Refine(int32_t level, TileFlowField* flow) {
  CHECK(level >= kFirstSearchedLevel &&
        level < static_cast<int32_t>(kNumGaussianPyramidLevels));
  Offsets offsets, refined;
  const korvane::halide::ZeroCopyShape shape = {flow->columns(), flow->rows(),
                                                /*channels=*/3};
  if (!MakeZeroCopyIpuBuffer(shape, &offsets) ||
      !MakeZeroCopyIpuBuffer(shape, &refined)) {
    return false;
  }
  for (int32_t row = 0; row < flow->rows(); ++row) {
    for (int32_t column = 0; column < flow->columns(); ++column) {
      const TileFlow& tile = flow->At(column, row);
      offsets(column, row, 0) = ToOffset(tile.dx);
      offsets(column, row, 1) = ToOffset(tile.dy);
      // This channel brings back the error and goes in as zero.
      offsets(column, row, 2) = 0;
    }
  }
  offsets.set_host_dirty();
  // What fills up an image's last tiles does not move with it.
  const common::Vector2_32i size = LevelSize(level);
  const auto unpadded = [&](const Image& image) {
    return image.cropped(0, 0, size.x()).cropped(1, 0, size.y());
  };
  const int result = kSearches[level - kFirstSearchedLevel](
      nullptr, unpadded(previous_.images[level]),
      unpadded(current_.images[level]), offsets, refined);
  // The copy stands first so that it waits even if the launch failed, before the local buffers go
  // away.
  if (refined.copy_to_host() != 0 || result != 0) return false;
  for (int32_t row = 0; row < flow->rows(); ++row) {
    for (int32_t column = 0; column < flow->columns(); ++column) {
      // Reverses ToOffset: 640 becomes -2.5 pixels. Errors are in 16ths, so 8 becomes 0.5.
      flow->At(column, row) = {
          -FixedToFloat(refined(column, row, 0), kOffsetPlaces),
          -FixedToFloat(refined(column, row, 1), kOffsetPlaces),
          FixedToFloat(refined(column, row, 2), kErrorPlaces)};
    }
  }
  return true;
}

}  // namespace llv
}  // namespace wireless_android_camera
