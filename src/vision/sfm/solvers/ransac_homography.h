#ifndef VISION_SFM_SOLVERS_RANSAC_HOMOGRAPHY_H_
#define VISION_SFM_SOLVERS_RANSAC_HOMOGRAPHY_H_

#include <vector>

#include "Eigen/Core"
#include "vision/sfm/ransac_solver.h"

namespace vision::sfm {

// Finds the homography, of arbitrary scale, that takes (x1, y1) to (x2, y2) for
// most matches. It is fitted to four of them only: refine it on the inliers.
//
// A match's residual is the sum of two squared distances, one in each image.
// When nothing is found the summary is empty and the homography stays as it
// was.
void RansacHomography(const RansacOptions& options,
                      const std::vector<PointMatch>& matches,
                      Eigen::Matrix3d* homography, RansacSummary* summary);

}  // namespace vision::sfm

#endif  // VISION_SFM_SOLVERS_RANSAC_HOMOGRAPHY_H_
