#include "wireless/android/camera/orthane/modules/gradient_optimizer.h"

#include <optional>
#include <vector>

#include "base/log.h"
#include "wireless/android/camera/common/plane_expression.h"
#include "wireless/android/camera/orthane/modules/face_boxes.h"

namespace wireless_android_camera {
namespace orthane {

using common::PixelBox;
using common::Plane;
using common::Vector2_32f;
using common::Vector2_32i;

namespace {

float SquaredNorm(const Vector2_32f& v) {
  return v.x() * v.x() + v.y() * v.y();
}

}  // namespace

// The energy of a grid. For each vertex p within the border it adds
//
//   sum over its neighbours q of |s (p - q)|^2
//   + sum over its faces of |w ((p - c) - (d - c'))|^2
//
// where s is small for distances along a grid line and large for those across
// it, d is the vertex of the face as it should be, and c and c' are the
// weighted centres of the face as it is and as it should be.
class GradientOptimizer::MeshGradientProblem
    : public ceres::FirstOrderFunction {
 public:
  MeshGradientProblem(const GradientOptimizer* optimizer,
                      const MeshOptimizerInput& input,
                      const Vector2_32i& padded_size);

  bool Evaluate(const double* parameters, double* cost,
                double* gradient) const override;
  int NumParameters() const override { return size_.x() * size_.y() * 2; }

 private:
  struct Face {
    PixelBox box;  // Within the mesh.
    Vector2_32f data_centroid;
  };

  // The centre of a face in a grid that has `padding`. None without weights.
  std::optional<Vector2_32f> Centroid(const PixelBox& box,
                                      const Plane<float, 2>& positions,
                                      const Vector2_32i& padding) const;

  // Add the slope at a vertex to `gradient` and return its energy.
  float AddNeighbourTerms(const Plane<float, 2>& positions, int32_t x,
                          int32_t y, Vector2_32f* gradient) const;
  float AddFaceTerms(const Vector2_32f& position, int32_t x, int32_t y,
                     const std::vector<Vector2_32f>& centroids,
                     Vector2_32f* gradient) const;

  const GradientOptimizer& optimizer_;
  const MeshOptimizerInput& input_;
  const Vector2_32i size_;
  std::vector<Face> faces_;
};

GradientOptimizer::MeshGradientProblem::MeshGradientProblem(
    const GradientOptimizer* optimizer, const MeshOptimizerInput& input,
    const Vector2_32i& padded_size)
    : optimizer_(*optimizer), input_(input), size_(padded_size) {
  for (const PixelBox& face_box : input.face_boxes) {
    const PixelBox box = ClipBox(face_box, input.weights.Size());
    const std::optional<Vector2_32f> centroid =
        Centroid(box, input.data.GridData(), {0, 0});
    // A face that no vertex belongs to has no say.
    if (centroid.has_value()) faces_.push_back({box, *centroid});
  }
}

std::optional<Vector2_32f> GradientOptimizer::MeshGradientProblem::Centroid(
    const PixelBox& box, const Plane<float, 2>& positions,
    const Vector2_32i& padding) const {
  Vector2_32f sum;
  float total_weight = 0;
  for (int32_t y = box.top; y < box.bottom; ++y) {
    for (int32_t x = box.left; x < box.right; ++x) {
      const float weight = input_.weights.At(x, y);
      sum += weight * positions.At(x + padding.x(), y + padding.y());
      total_weight += weight;
    }
  }
  if (!(total_weight > 0)) return std::nullopt;
  return sum / total_weight;
}

float GradientOptimizer::MeshGradientProblem::AddNeighbourTerms(
    const Plane<float, 2>& positions, int32_t x, int32_t y,
    Vector2_32f* gradient) const {
  const float along = input_.options.smoothness_weight();
  const float across = input_.options.line_bending_weight();
  const Vector2_32f horizontal{along, across};
  const Vector2_32f vertical{across, along};
  const Vector2_32f& p = positions.At(x, y);
  const Vector2_32f right = (p - positions.At(x + 1, y)) * horizontal;
  const Vector2_32f left = (p - positions.At(x - 1, y)) * horizontal;
  const Vector2_32f above = (p - positions.At(x, y - 1)) * vertical;
  const Vector2_32f below = (p - positions.At(x, y + 1)) * vertical;
  // Not the exact slope, in which the weights are squared. The solver finds
  // other meshes with that.
  *gradient += right + left + above + below;
  return (SquaredNorm(right) + SquaredNorm(left)) +
         (SquaredNorm(above) + SquaredNorm(below));
}

float GradientOptimizer::MeshGradientProblem::AddFaceTerms(
    const Vector2_32f& position, int32_t x, int32_t y,
    const std::vector<Vector2_32f>& centroids, Vector2_32f* gradient) const {
  if (!input_.weights.Domain().Contains(x, y)) return 0;
  const float weight = input_.weights.At(x, y) * input_.options.face_weight();
  if (!(weight > 0)) return 0;
  float energy = 0;
  for (size_t i = 0; i < faces_.size(); ++i) {
    if (!faces_[i].box.Contains(x, y)) continue;
    const Vector2_32f difference =
        (position - input_.data.GridData().At(x, y)) -
        (centroids[i] - faces_[i].data_centroid);
    *gradient += weight * difference;
    energy += SquaredNorm(weight * difference);
  }
  return energy;
}

bool GradientOptimizer::MeshGradientProblem::Evaluate(const double* parameters,
                                                      double* cost,
                                                      double* gradient) const {
  const Plane<double, 2> grid(const_cast<double*>(parameters), size_.x(),
                              size_.y());
  Plane<float, 2> positions;
  positions = common::Convert<float>(grid);
  std::vector<Vector2_32f> centroids;
  for (const Face& face : faces_) {
    centroids.push_back(*Centroid(face.box, positions, input_.padding));
  }

  float energy = 0;
  Plane<float, 2> slope(size_.x(), size_.y());
  for (int32_t y = 1; y < size_.y() - 1; ++y) {
    for (int32_t x = 1; x < size_.x() - 1; ++x) {
      energy += AddNeighbourTerms(positions, x, y, &slope.At(x, y));
      energy +=
          AddFaceTerms(positions.At(x, y), x - input_.padding.x(),
                       y - input_.padding.y(), centroids, &slope.At(x, y));
    }
  }
  optimizer_.AddToHistory(grid);
  *cost = energy;
  if (gradient != nullptr) {
    Plane<double, 2> output(gradient, size_.x(), size_.y());
    output = common::Convert<double>(slope);
  }
  return true;
}

void GradientOptimizer::Solve(const MeshOptimizerInput& input,
                              Plane<double, 2>* padded_grid,
                              MeshOptimizerOutput* output) {
  ceres::GradientProblemSolver::Options options;
  options.line_search_direction_type = ceres::LBFGS;
  options.line_search_interpolation_type = ceres::CUBIC;
  options.max_num_iterations = 500;
  const ceres::GradientProblem problem(
      new MeshGradientProblem(this, input, padded_grid->Size()));
  ceres::Solve(options, problem, padded_grid->Row(0), &summary_);
  LOG(INFO) << summary_.FullReport();
  output->set_initial_cost(summary_.initial_cost);
  output->set_final_cost(summary_.final_cost);
}

std::string GradientOptimizer::SolverReport() const {
  return summary_.FullReport();
}

}  // namespace orthane
}  // namespace wireless_android_camera
