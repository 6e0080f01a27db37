#ifndef VISION_SFM_SOLVERS_HOMOGRAPHY_H_
#define VISION_SFM_SOLVERS_HOMOGRAPHY_H_

#include "Eigen/Core"

namespace vision::sfm {

// The homography H that takes n >= 4 points to their matches, x2 ~ H x1, by the
// direct linear transform. Its scale and sign are arbitrary. With more than
// four points, H minimises the algebraic error.
//
// Returns whether the points fix H. When they do not, as with three of four
// matches on lines, `hmatrix` is written but means nothing.
//
// Normalises the points first, so that large coordinates cost no precision.
bool ComputeHomography(int n, const Eigen::Vector2d* x1,
                       const Eigen::Vector2d* x2, Eigen::Matrix3d* hmatrix);

// Takes homogeneous points as they are.
bool ComputeHomographyHomogeneous(int n, const Eigen::Vector3d* x1,
                                  const Eigen::Vector3d* x2,
                                  Eigen::Matrix3d* hmatrix);

}  // namespace vision::sfm

#endif  // VISION_SFM_SOLVERS_HOMOGRAPHY_H_
