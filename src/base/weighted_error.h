#ifndef BASE_WEIGHTED_ERROR_H_
#define BASE_WEIGHTED_ERROR_H_

#include "base/ceres.h"

namespace base {

// Adds weight / 2 * |residual|^2 to what a problem minimises, unless the weight
// is 0 or less. `error` is a function object for automatic derivatives:
//
//   // residual = x - target.
//   struct DistanceError {
//     template <typename T>
//     bool operator()(const T* const x, T* residual) const {
//       residual[0] = x[0] - T(target);
//       return true;
//     }
//     double target;
//   };
//   AddWeightedError<1, 1>(DistanceError{3}, 0.5, &x, &problem);
template <int kNumResiduals, int kNumParameters, typename Error>
void AddWeightedError(const Error& error, double weight, double* parameters,
                      ceres::Problem* problem) {
  if (!(weight > 0)) return;
  problem->AddResidualBlock(
      new ceres::AutoDiffCostFunction<Error, kNumResiduals, kNumParameters>(
          new Error(error)),
      new ceres::ScaledLoss(nullptr, weight, ceres::TAKE_OWNERSHIP),
      parameters);
}

}  // namespace base

#endif  // BASE_WEIGHTED_ERROR_H_
