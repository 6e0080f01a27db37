#ifndef VISION_SFM_SOLVERS_RANSAC_RELATIVE_POSE_H_
#define VISION_SFM_SOLVERS_RANSAC_RELATIVE_POSE_H_

#include <vector>

#include "Eigen/Core"
#include "vision/sfm/ransac_solver.h"

namespace vision::sfm {

// Finds how a camera turned and in which direction it moved between two views.
// A point at X1 before the first camera is at X2 = R X1 + t before the second;
// t has unit length, because images do not tell the scale.
//
// Matches are in units of the focal length, relative to the principal point.
// Their residual is the squared Sampson distance, infinite for points behind a
// camera. When nothing is found the summary is empty and the outputs stay as
// they were.
void RansacRelativePose(const RansacOptions& options,
                        const std::vector<PointMatch>& matches,
                        Eigen::Matrix3d* rotation_matrix,
                        Eigen::Vector3d* translation, RansacSummary* summary);

}  // namespace vision::sfm

#endif  // VISION_SFM_SOLVERS_RANSAC_RELATIVE_POSE_H_
