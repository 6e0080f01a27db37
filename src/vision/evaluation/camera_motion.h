#ifndef VISION_EVALUATION_CAMERA_MOTION_H_
#define VISION_EVALUATION_CAMERA_MOTION_H_

#include <cstdint>
#include <vector>

#include "Eigen/Core"
#include "image/wimage/wimage.h"
#include "vision/features/feature.h"
#include "vision/sfm/ransac_solver.h"
#include "vision/tracking/klt_tracker.h"

// The steps from frames to their motion, with the settings of video
// stabilisation.
namespace vision::evaluation {

// The ten strongest corners in each of 4 x 4 cells.
std::vector<features::Feature> DetectFeatures(const WImageC<uint8_t, 1>& frame);

tracking::KLTTrackerOptions TrackerOptions();
tracking::PyramidOptions PyramidOptions();

// The last step of every active track.
std::vector<sfm::PointMatch> LastMatches(const tracking::KLTTracker& tracker);

// Found despite wrong matches, then fitted to all right ones.
Eigen::Matrix3d EstimateHomography(const std::vector<sfm::PointMatch>& matches);

// How far apart two homographies take a frame's corners, at most.
double CornerDistance(const Eigen::Matrix3d& a, const Eigen::Matrix3d& b,
                      int width, int height);

}  // namespace vision::evaluation

#endif  // VISION_EVALUATION_CAMERA_MOTION_H_
