#ifndef VISION_SFM_SOLVERS_FIVE_POINT_H_
#define VISION_SFM_SOLVERS_FIVE_POINT_H_

#include <array>

#include "Eigen/Core"

namespace vision::sfm {

// Finds all essential matrices E with p2' E p1 = 0 for five matches. The points
// are (x, y, 1) in units of the focal length, relative to the principal point.
// Returns how many there are, none for degenerate matches. Their scale and sign
// are arbitrary.
int SolveFivePoint(const std::array<Eigen::Vector3d, 5>& points1,
                   const std::array<Eigen::Vector3d, 5>& points2,
                   std::array<Eigen::Matrix3d, 10>* essentials);

// Splits E = [t]x R. The camera turned by one of the two rotations; it moved
// along the unit vector `translation` or against it.
void DecomposeEssentialMatrix(const Eigen::Matrix3d& essential,
                              Eigen::Vector3d* translation,
                              Eigen::Matrix3d* rotation1,
                              Eigen::Matrix3d* rotation2);

}  // namespace vision::sfm

#endif  // VISION_SFM_SOLVERS_FIVE_POINT_H_
