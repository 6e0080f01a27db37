#include "wireless/android/camera/orthane/modules/sparse_optimizer.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "base/check.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace orthane {

using common::HomographyTransform;
using common::Plane;
using common::Vector2_32f;
using common::Vector2_32i;

namespace {

using Vector2_64f = common::Vector<double, 2>;

// residual = weight * (a - b).
struct PairWiseFunctor {
  template <typename T>
  bool operator()(const T* const a, const T* const b, T* residual) const {
    residual[0] = weight * (a[0] - b[0]);
    return true;
  }
  double weight;
};

// residual = weight * (a - target).
struct LocalFunctor {
  template <typename T>
  bool operator()(const T* const a, T* residual) const {
    residual[0] = weight * (a[0] - target);
    return true;
  }
  double weight, target;
};

// residual = weight * (a - b - (c1 * s1 + c2 * s2)), where (c1, c2) is a point
// or an edge of a pattern and the similarity (s1, s2) turns and scales it.
struct SimilarityFunctor {
  template <typename T>
  bool operator()(const T* const a, const T* const b, const T* const s1,
                  const T* const s2, T* residual) const {
    residual[0] = weight * (a[0] - b[0] - c1 * s1[0] - c2 * s2[0]);
    return true;
  }
  double weight, c1, c2;
};

// How a face differs from a pattern: it is shifted, and turned and scaled by
// (a, b) = scale * (cos angle, sin angle).
struct FaceShape {
  Vector2_64f translation;
  Vector2_64f similarity{1, 0};
};

Vector2_64f Apply(const HomographyTransform& homography, const Vector2_32f& p) {
  const common::Vector3_32f q = homography.TransformPoint({p.x(), p.y(), 1});
  return Vector2_32f{q.x() / q.z(), q.y() / q.z()}.Cast<double>();
}

enum Axis { kX = 0, kY = 1 };

Axis Other(Axis axis) { return axis == kX ? kY : kX; }

// One side of the image, which cuts through the padded grid.
struct Border {
  Axis axis;  // Of the coordinate that is the same all along.
  bool far;   // Right or bottom.
  double limit;
  // Where each vertex may lie without cost: at the limit or farther out.
  std::vector<double> slack;
};

// The variables of a mesh, and the terms of one level at a time. A level varies
// only vertices that are `step` apart.
class MeshProblem {
 public:
  MeshProblem(const MeshOptimizerInput& input, Plane<double, 2>* padded_grid);

  std::unique_ptr<ceres::Problem> Build(int32_t step);

  // Puts vertices half-way between those of a level.
  void Refine(int32_t step);

  // How much each face was scaled, compared with the target mesh and with its
  // homography.
  void FillOutput(MeshOptimizerOutput* output) const;

 private:
  // Every variable is a parameter block of its own.
  template <typename Functor, typename... Doubles>
  void AddTerm(const Functor& functor, Doubles*... variables) {
    using CostFunction =
        ceres::AutoDiffCostFunction<Functor, 1,
                                    sizeof(Doubles) / sizeof(double)...>;
    problem_->AddResidualBlock(new CostFunction(new Functor(functor)), nullptr,
                               variables...);
  }
  void AddSimilarityTerms(double weight, Vector2_64f* a, Vector2_64f* b,
                          Vector2_64f* similarity, const Vector2_64f& point);

  void AddLineTerms(Axis along, int32_t line);
  void AddBorderTerms(Border* border);
  void AddQuadTerms();
  void AddFaceTerms();

  const MeshOptimizerInput& input_;
  const MeshOptimizerOptions& options_;
  const Vector2_32i size_;  // Of the mesh, without padding.
  Plane<double, 2>& grid_;

  // The size and the turn of each cell.
  Plane<double, 2> quads_;
  std::vector<Border> borders_;
  std::vector<FaceShape> data_shapes_;
  std::vector<FaceShape> homography_shapes_;

  int32_t step_ = 0;
  std::unique_ptr<ceres::Problem> problem_;
};

MeshProblem::MeshProblem(const MeshOptimizerInput& input,
                         Plane<double, 2>* padded_grid)
    : input_(input),
      options_(input.options),
      size_(input.init.GridData().Size()),
      grid_(*padded_grid),
      quads_(grid_.Width() - 1, grid_.Height() - 1),
      data_shapes_(input.face_boxes.size()),
      homography_shapes_(input.face_boxes.size()) {
  for (int32_t y = 0; y < size_.y(); ++y) {
    for (int32_t x = 0; x < size_.x(); ++x) {
      grid_.At(x + input.padding.x(), y + input.padding.y()) =
          input.init.GridData().At(x, y).Cast<double>();
    }
  }

  const Vector2_32f& cell_size = input.init.CellSize();
  quads_.Fill({cell_size.x(), 0});
  for (const Axis axis : {kY, kX}) {
    const int32_t length = size_[Other(axis)];
    borders_.push_back({axis, false, 0, std::vector<double>(length, 0)});
    // In whole pixels. The search starts one cell farther out.
    borders_.push_back(
        {axis, true, std::trunc(cell_size[axis] * (size_[axis] - 1)),
         std::vector<double>(length,
                             std::trunc(cell_size[axis] * size_[axis]))});
  }
}

std::unique_ptr<ceres::Problem> MeshProblem::Build(int32_t step) {
  CHECK((grid_.Width() - 1) % step == 0 && (grid_.Height() - 1) % step == 0)
      << "Invalid mesh boundary.";
  CHECK(input_.padding.x() % step == 0);
  CHECK(input_.padding.y() % step == 0);
  step_ = step;
  problem_ = std::make_unique<ceres::Problem>();

  for (int32_t y = 0; y < grid_.Height(); y += step) AddLineTerms(kX, y);
  for (int32_t x = 0; x < grid_.Width(); x += step) AddLineTerms(kY, x);
  if (options_.boundary_weight() > 0) {
    for (Border& border : borders_) AddBorderTerms(&border);
  }
  if (options_.quad_similarity_weight() > 0) AddQuadTerms();
  AddFaceTerms();
  return std::move(problem_);
}

// a = b + the point, turned and scaled.
void MeshProblem::AddSimilarityTerms(double weight, Vector2_64f* a,
                                     Vector2_64f* b, Vector2_64f* similarity,
                                     const Vector2_64f& point) {
  double* const s1 = &similarity->x();
  double* const s2 = &similarity->y();
  AddTerm(SimilarityFunctor{weight, point.x(), point.y()}, &a->x(), &b->x(), s1,
          s2);
  AddTerm(SimilarityFunctor{weight, point.y(), -point.x()}, &a->y(), &b->y(),
          s1, s2);
}

// Keeps neighbours on a row or a column at the same distance, and the line
// straight. The ends of the line keep their place along it, and the outermost
// lines theirs across.
void MeshProblem::AddLineTerms(Axis along, int32_t line) {
  const float level_weight = std::sqrt(static_cast<float>(step_));
  const double smoothness = options_.smoothness_weight() / level_weight;
  const double straightness = options_.line_bending_weight() / level_weight;
  const Axis across = Other(along);
  const int32_t last = grid_.Size()[along] - 1;
  const bool outermost = line == 0 || line == grid_.Size()[across] - 1;
  const auto vertex = [&](int32_t i) -> Vector2_64f& {
    return along == kX ? grid_.At(i, line) : grid_.At(line, i);
  };
  for (int32_t i = 0; i < last; i += step_) {
    Vector2_64f& a = vertex(i);
    Vector2_64f& b = vertex(i + step_);
    if (i == 0) {
      AddTerm(LocalFunctor{smoothness, a[along]}, &b[along]);
    } else if (i + step_ == last) {
      AddTerm(LocalFunctor{smoothness, b[along]}, &a[along]);
    } else {
      AddTerm(PairWiseFunctor{smoothness}, &a[along], &b[along]);
    }
    if (!outermost) {
      AddTerm(PairWiseFunctor{straightness}, &a[across], &b[across]);
    }
  }
}

// Keeps the vertices on a side of the image there, or lets them move outwards.
void MeshProblem::AddBorderTerms(Border* border) {
  const double weight = options_.boundary_weight();
  const Axis axis = border->axis;
  const int32_t line =
      input_.padding[axis] + (border->far ? size_[axis] - 1 : 0);
  for (int32_t i = 0; i < size_[Other(axis)]; i += step_) {
    const int32_t along = input_.padding[Other(axis)] + i;
    double* const position =
        axis == kX ? &grid_.At(line, along).x() : &grid_.At(along, line).y();
    if (!options_.relax_boundary()) {
      AddTerm(LocalFunctor{weight, border->limit}, position);
      continue;
    }
    double* const slack = &border->slack[i];
    AddTerm(PairWiseFunctor{weight}, position, slack);
    if (border->far) {
      problem_->SetParameterLowerBound(slack, 0, border->limit);
    } else {
      problem_->SetParameterUpperBound(slack, 0, border->limit);
    }
  }
}

// Keeps cells square, whatever their size.
void MeshProblem::AddQuadTerms() {
  const double weight = options_.quad_similarity_weight();
  for (int32_t y = 0; y < grid_.Height() - step_; y += step_) {
    for (int32_t x = 0; x < grid_.Width() - step_; x += step_) {
      Vector2_64f* const a = &grid_.At(x, y);
      Vector2_64f* const b = &grid_.At(x + step_, y);
      Vector2_64f* const c = &grid_.At(x + step_, y + step_);
      Vector2_64f* const d = &grid_.At(x, y + step_);
      Vector2_64f* const quad = &quads_.At(x, y);
      AddSimilarityTerms(weight, a, b, quad, {-1, 0});
      AddSimilarityTerms(weight, b, c, quad, {0, -1});
      AddSimilarityTerms(weight, c, d, quad, {1, 0});
      AddSimilarityTerms(weight, d, a, quad, {0, 1});
    }
  }
}

// Gives faces the shape that they have in the target mesh, or by their
// homographies.
void MeshProblem::AddFaceTerms() {
  const Plane<float, 2>& data = input_.data.GridData();
  CHECK(data.Width() > 2 && data.Height() > 2) << "Grid too small.";
  const double homography_weight =
      input_.homography_warps.empty() ? 0 : options_.homography_weight();
  const Vector2_32i& padding = input_.padding;
  // The outermost vertices of the padded grid belong to no face.
  const Vector2_32i start{std::max(step_ - padding.x(), 0),
                          std::max(step_ - padding.y(), 0)};
  const Vector2_32i end{std::min(size_.x() + padding.x() - step_, size_.x()),
                        std::min(size_.y() + padding.y() - step_, size_.y())};
  for (int32_t y = start.y(); y < end.y(); y += step_) {
    for (int32_t x = start.x(); x < end.x(); x += step_) {
      const double weight = input_.weights.At(x, y);
      if (!(weight > 0)) continue;
      Vector2_64f* const vertex = &grid_.At(x + padding.x(), y + padding.y());
      for (size_t face = 0; face < input_.face_boxes.size(); ++face) {
        if (!input_.face_boxes[face].Contains(x, y)) continue;
        if (options_.face_weight() > 0) {
          FaceShape& shape = data_shapes_[face];
          AddSimilarityTerms(weight * options_.face_weight(), vertex,
                             &shape.translation, &shape.similarity,
                             data.At(x, y).Cast<double>());
        }
        if (homography_weight > 0) {
          FaceShape& shape = homography_shapes_[face];
          AddSimilarityTerms(weight * homography_weight, vertex,
                             &shape.translation, &shape.similarity,
                             Apply(input_.homography_warps[face],
                                   input_.init.GridPosition(x, y)));
        }
      }
    }
  }
  for (size_t face = 0; face < input_.face_boxes.size(); ++face) {
    const float native_scale = input_.native_scales[face];
    if (native_scale > 1) {
      AddTerm(LocalFunctor{options_.scale_weight(),
                           options_.scale_target() / native_scale},
              &data_shapes_[face].similarity.x());
    }
  }
}

void MeshProblem::Refine(int32_t step) {
  const int32_t half = step / 2;
  for (int32_t y = 0; y < grid_.Height(); y += step) {
    for (int32_t x = half; x < grid_.Width(); x += step) {
      grid_.At(x, y) = (grid_.At(x - half, y) + grid_.At(x + half, y)) * 0.5;
    }
  }
  for (int32_t y = half; y < grid_.Height(); y += step) {
    for (int32_t x = 0; x < grid_.Width(); x += half) {
      grid_.At(x, y) = (grid_.At(x, y - half) + grid_.At(x, y + half)) * 0.5;
    }
  }
}

void MeshProblem::FillOutput(MeshOptimizerOutput* output) const {
  const auto scale = [](const FaceShape& shape) {
    return std::hypot(shape.similarity.x(), shape.similarity.y());
  };
  for (const FaceShape& shape : data_shapes_) {
    output->add_data_face_scale(scale(shape));
  }
  for (const FaceShape& shape : homography_shapes_) {
    output->add_homography_face_scale(scale(shape));
  }
}

}  // namespace

class SparseOptimizer::MeshHistoryCallback : public ceres::IterationCallback {
 public:
  MeshHistoryCallback(const SparseOptimizer* optimizer,
                      const Plane<double, 2>* padded_grid)
      : optimizer_(*optimizer), padded_grid_(*padded_grid) {}

  ceres::CallbackReturnType operator()(
      const ceres::IterationSummary&) override {
    optimizer_.AddToHistory(padded_grid_);
    return ceres::SOLVER_CONTINUE;
  }

 private:
  const SparseOptimizer& optimizer_;
  const Plane<double, 2>& padded_grid_;
};

void SparseOptimizer::Solve(const MeshOptimizerInput& input,
                            Plane<double, 2>* padded_grid,
                            MeshOptimizerOutput* output) {
  const int32_t depth = input.options.pyramid_depth();
  CHECK(depth >= 1 && depth < 31) << "Invalid pyramid depth.";
  ceres::Solver::Options options;
  options.minimizer_type = ceres::TRUST_REGION;
  options.minimizer_progress_to_stdout = true;
  options.max_num_line_search_step_size_iterations = 1;
  options.max_num_iterations = input.options.max_num_iterations();
  options.initial_trust_region_radius =
      input.options.initial_trust_region_radius();
  options.function_tolerance = input.options.function_tolerance();
  MeshHistoryCallback history(this, padded_grid);

  MeshProblem mesh(input, padded_grid);
  for (int32_t level = depth - 1; level >= 0; --level) {
    const int32_t step = 1 << level;
    timers_.Start("Orthane_setup_cost_term_time");
    const std::unique_ptr<ceres::Problem> problem = mesh.Build(step);
    timers_.Stop("Orthane_setup_cost_term_time");
    // Coarser levels know only some of the vertices.
    if (level == 0 && HistoryEnabled()) {
      options.update_state_every_iteration = true;
      options.callbacks.push_back(&history);
    }
    {
      const common::ScopedTimer timer("Orthane_actual_ceres_time", &timers_);
      ceres::Solve(options, problem.get(), &summary_);
    }
    LOG(INFO) << summary_.FullReport();
    LayerOutput* const layer = output->add_layer_output();
    layer->set_level(level);
    layer->set_iterations(summary_.iterations.size());
    if (level > 0) mesh.Refine(step);
  }
  LOG(INFO) << timers_.Report();
  mesh.FillOutput(output);
  output->set_initial_cost(summary_.initial_cost);
  output->set_final_cost(summary_.final_cost);
}

std::string SparseOptimizer::SolverReport() const {
  return summary_.FullReport();
}

}  // namespace orthane
}  // namespace wireless_android_camera
