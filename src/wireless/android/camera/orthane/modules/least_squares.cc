/*
 * Minimizes half the sum of squared linear terms by damped steps. Start takes the variables,
 * AddTerm adds to the sum, and each Step builds the equations at the current values, factorizes
 * the sparse block of the local variables and changes the vector in place. Shared variables come
 * last in the vector and have dense matrices of their own.
 */
#include "wireless/android/camera/orthane/modules/least_squares.h"

#include <algorithm>

#include "Eigen/QR"
#include "base/check.h"

namespace wireless_android_camera {
namespace orthane {

using Eigen::MatrixXd;
using Eigen::VectorXd;

// Keeps the pointer, so the vector must outlive the steps and keep its size. The pattern of the
// previous problem is not cleared: one of the same shape reuses its analysis.
void LeastSquares::Start(std::vector<double>* variables, int num_shared) {
  variables_ = variables;
  num_shared_ = num_shared;
  num_local_ = static_cast<int>(variables->size()) - num_shared;
  CHECK(num_shared >= 0 && num_local_ > 0);
  terms_.clear();
}

void LeastSquares::AddTerm(std::initializer_list<Part> parts, double target) {
  Term term = {};
  CHECK(parts.size() <= term.variables.size());
  for (const Part& part : parts) {
    // Stored as an index, so the pointer must point into the vector given to Start.
    term.variables[term.num_parts] = part.variable - variables_->data();
    term.factors[term.num_parts++] = part.factor;
  }
  term.target = target;
  terms_.push_back(term);
}

double LeastSquares::Residual(const Term& term) const {
  double residual = -term.target;
  for (int i = 0; i < term.num_parts; ++i) {
    residual += term.factors[i] * (*variables_)[term.variables[i]];
  }
  return residual;
}

double LeastSquares::Cost() const {
  double sum = 0;
  for (const Term& term : terms_) {
    const double residual = Residual(term);
    sum += residual * residual;
  }
  return sum / 2;
}

// A smaller radius adds more to the diagonal and shortens the step: 4 divided by a radius of 2
// makes it 6. The radius must be above 0.
void LeastSquares::BuildEquations(double radius) {
  entries_.clear();
  meeting_.setZero(num_local_, num_shared_);
  shared_.setZero(num_shared_, num_shared_);
  slope_.setZero(num_local_ + num_shared_);
  // So that every variable has its place on the diagonal.
  for (int i = 0; i < num_local_; ++i) entries_.emplace_back(i, i, 0);

  for (const Term& term : terms_) {
    const double residual = Residual(term);
    for (int i = 0; i < term.num_parts; ++i) {
      const int a = term.variables[i];
      // Minus the derivative of Cost, whose half cancels the 2 from the square.
      slope_[a] -= term.factors[i] * residual;
      for (int j = 0; j < term.num_parts; ++j) {
        const int b = term.variables[j];
        const double product = term.factors[i] * term.factors[j];
        if (a >= num_local_ && b >= num_local_) {
          shared_(a - num_local_, b - num_local_) += product;
        } else if (b >= num_local_) {
          // The same pair with a and b swapped is passed over, since Step uses the transpose for
          // it.
          meeting_(a, b - num_local_) += product;
        } else if (a >= b && a < num_local_) {
          entries_.emplace_back(a, b, product);
        }
      }
    }
  }
  local_.resize(num_local_, num_local_);
  local_.setFromTriplets(entries_.begin(), entries_.end());

  // The diagonal comes first in each column.
  const auto hold = [=](double* diagonal) {
    *diagonal += std::max(*diagonal, 1e-6) / std::min(radius, kWholeStep);
  };
  for (int i = 0; i < num_local_; ++i) {
    // Finds the diagonal only because nothing above it is stored and each column has its entry, if
    // only a 0.
    hold(local_.valuePtr() + local_.outerIndexPtr()[i]);
  }
  for (int i = 0; i < num_shared_; ++i) hold(&shared_(i, i));
}

bool LeastSquares::Factorize() {
  const Index* const starts = local_.outerIndexPtr();
  const Index* const rows = local_.innerIndexPtr();
  const Index num_entries = local_.nonZeros();
  // The order of elimination depends only on where entries are, so it is worked out again only
  // when their places change.
  if (!std::equal(column_starts_.begin(), column_starts_.end(), starts,
                  starts + num_local_ + 1) ||
      !std::equal(rows_.begin(), rows_.end(), rows, rows + num_entries)) {
    column_starts_.assign(starts, starts + num_local_ + 1);
    rows_.assign(rows, rows + num_entries);
    factor_.analyzePattern(local_);
  }
  factor_.factorize(local_);
  return factor_.info() == Eigen::Success;
}

bool LeastSquares::Step(double radius) {
  BuildEquations(radius);
  if (!Factorize()) return false;

  // First the shared variables, as if the others followed them at once.
  const VectorXd alone = factor_.solve(slope_.head(num_local_));
  VectorXd step(num_local_ + num_shared_);
  step.head(num_local_) = alone;
  if (num_shared_ > 0) {
    const MatrixXd following = factor_.solve(meeting_);
    // What remains of the shared equations once the local variables are eliminated, the Schur
    // complement.
    const MatrixXd stiffness = shared_ - meeting_.transpose() * following;
    step.tail(num_shared_) = stiffness.completeOrthogonalDecomposition().solve(
        slope_.tail(num_shared_) - meeting_.transpose() * alone);
    step.head(num_local_) -= following * step.tail(num_shared_);
  }
  // Checked before anything is written, so a failed step leaves the variables as they were.
  if (!step.allFinite()) return false;
  for (int i = 0; i < step.size(); ++i) (*variables_)[i] += step[i];
  return true;
}

}  // namespace orthane
}  // namespace wireless_android_camera
