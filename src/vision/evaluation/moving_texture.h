#ifndef VISION_EVALUATION_MOVING_TEXTURE_H_
#define VISION_EVALUATION_MOVING_TEXTURE_H_

#include <cstdint>
#include <vector>

#include "Eigen/Core"
#include "image/wimage/wimage.h"

namespace vision::evaluation {

// Frames of a moving camera before a painted wall. The wall is a formula,
// evaluated afresh for every pixel, so that the motion is known exactly. Points
// move by 2 to 9 pixels per frame; the pixels have noise with a standard
// deviation of 2.
struct MovingTexture {
  // The same numbers give the same frames.
  MovingTexture(int width, int height, int num_frames);

  std::vector<WImageBufferC<uint8_t, 1>> frames;
  std::vector<Eigen::Matrix3d>
      motions;  // From each frame's pixels to the next's.
};

// Where a homography takes a point.
Eigen::Vector2d Map(const Eigen::Matrix3d& homography,
                    const Eigen::Vector2d& point);

}  // namespace vision::evaluation

#endif  // VISION_EVALUATION_MOVING_TEXTURE_H_
