#ifndef VISION_TRACKING_KLT_PYRAMID_H_
#define VISION_TRACKING_KLT_PYRAMID_H_

#include <cstdint>
#include <memory>
#include <vector>

#include "image/wimage/wimage.h"

namespace vision::tracking {

struct PyramidOptions {
  float blur_sigma = 0;    // In pixels of the image; applied first.
  int32_t num_levels = 0;  // Above 0.
};

struct PyramidLevel {
  WImageBufferC<uint8_t, 1> image;
  WImageBufferC<float, 2> gradient;  // To the right and downwards.
};

// An image in several sizes, each about half the one before, for the tracker to
// follow points from the smallest to the largest:
//
//   pyramid->Compute(frame);
//   const PyramidLevel& half = pyramid->Level(1);
//
// Computing again reuses the memory. Threads may read a pyramid together.
class KLTPyramid {
 public:
  explicit KLTPyramid(const PyramidOptions& options);
  virtual ~KLTPyramid() = default;

  void Compute(const WImageC<uint8_t, 1>& image);

  // Move a point to where the next smaller or larger level has it.
  virtual void ToCoarserLevel(float* x, float* y) const = 0;
  virtual void ToFinerLevel(float* x, float* y) const = 0;

  // Level 0 is as large as the image. There are none before the first image.
  const PyramidLevel& Level(int32_t level) const { return levels_[level]; }
  int32_t NumLevels() const { return levels_.size(); }

 protected:
  // Fills the images of all levels.
  virtual void ComputeImages(const WImageC<uint8_t, 1>& image) = 0;

  const PyramidOptions options_;
  std::vector<PyramidLevel> levels_;
};

// Makes the pyramids that a tracker needs.
class KLTPyramidFactory {
 public:
  virtual ~KLTPyramidFactory() = default;
  virtual std::unique_ptr<KLTPyramid> Create() = 0;
};

}  // namespace vision::tracking

#endif  // VISION_TRACKING_KLT_PYRAMID_H_
