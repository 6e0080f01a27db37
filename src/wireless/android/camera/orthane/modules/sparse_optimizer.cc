#include "wireless/android/camera/orthane/modules/sparse_optimizer.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>
#include <vector>

#include "absl/strings/str_format.h"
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
  std::vector<bool> is_free;  // The vertices that may lie farther out.
};

// How faces differ from a pattern: each is turned and scaled around a point of
// the pattern, its pivot, by (a, b) = scale * (cos angle, sin angle), and the
// pivot put to a place.
struct FaceShapes {
  static constexpr int kVariablesPerFace = 4;

  // Lie at `variables`.
  void Start(double* variables, int count) {
    shapes = Plane<double, 2>(variables, 2, count);
    pivots.assign(count, std::nullopt);
    for (int face = 0; face < count; ++face) Similarity(face) = {1, 0};
  }

  Vector2_64f& Place(int face) { return shapes.At(0, face); }
  Vector2_64f& Similarity(int face) { return shapes.At(1, face); }

  // The first point that a face asks for is its pivot.
  Vector2_64f FromPivot(int face, const Vector2_64f& point) {
    std::optional<Vector2_64f>& pivot = pivots[face];
    if (!pivot.has_value()) Place(face) = *(pivot = point);
    return point - *pivot;
  }

  Plane<double, 2> shapes;
  std::vector<std::optional<Vector2_64f>> pivots;
};

// The variables of a mesh, and the terms of one level at a time. A level varies
// only vertices that are `step` apart.
class MeshProblem {
 public:
  MeshProblem(const MeshOptimizerInput& input,
              const Plane<double, 2>& padded_grid);
  MeshProblem(const MeshProblem&) = delete;
  MeshProblem& operator=(const MeshProblem&) = delete;

  // Gives the solver the terms of a level.
  void Start(int32_t step, LeastSquares* solver);

  // Vertices on the sides of the image cost nothing farther out, if the options
  // say so. Whether that changes terms after a step of the solver.
  bool RelaxBorders();

  // Puts vertices half-way between those of a level.
  void Refine(int32_t step);

  const Plane<double, 2>& PaddedGrid() const { return grid_; }

  // How much each face was scaled, compared with the target mesh and with its
  // homography.
  void FillOutput(MeshOptimizerOutput* output);

 private:
  // The terms are factor * (variable - target), factor * (a - b) and
  // factor * (a - b - the point, turned and scaled).
  void AddLocalTerm(double factor, const double& variable, double target);
  void AddPairTerm(double factor, const double& a, const double& b);
  void AddSimilarityTerms(double factor, const Vector2_64f& a,
                          const Vector2_64f& b, const Vector2_64f& similarity,
                          const Vector2_64f& point);

  void AddLineTerms(Axis along, int32_t line);
  void AddBorderTerms(const Border& border);
  void AddQuadTerms();
  void AddFaceTerms();

  const double& PositionAcross(const Border& border, int32_t i) const;

  const MeshOptimizerInput& input_;
  const MeshOptimizerOptions& options_;
  const Vector2_32i size_;  // Of the mesh, without padding.
  const bool has_homographies_;

  // The grid, the size and the turn of each cell, and the faces look into the
  // variables.
  std::vector<double> variables_;
  Plane<double, 2> grid_;
  Plane<double, 2> quads_;
  FaceShapes data_shapes_;
  FaceShapes homography_shapes_;
  int num_face_variables_;

  std::vector<Border> borders_;
  int32_t step_ = 0;
  LeastSquares* solver_ = nullptr;
};

MeshProblem::MeshProblem(const MeshOptimizerInput& input,
                         const Plane<double, 2>& padded_grid)
    : input_(input),
      options_(input.options),
      size_(input.init.GridData().Size()),
      has_homographies_(options_.homography_weight() > 0 &&
                        !input.homography_warps.empty()) {
  const int num_faces = input.face_boxes.size();
  const int num_homographies = has_homographies_ ? num_faces : 0;
  const Vector2_32i grid_size = padded_grid.Size();
  const Vector2_32i num_quads = options_.quad_similarity_weight() > 0
                                    ? grid_size - Vector2_32i{1, 1}
                                    : Vector2_32i{0, 0};
  const size_t quads_start = size_t{2} * grid_size.x() * grid_size.y();
  const size_t faces_start =
      quads_start + size_t{2} * num_quads.x() * num_quads.y();
  num_face_variables_ =
      FaceShapes::kVariablesPerFace * (num_faces + num_homographies);
  variables_.resize(faces_start + num_face_variables_);

  double* const variables = variables_.data();
  grid_ = Plane<double, 2>(variables, grid_size.x(), grid_size.y());
  quads_ =
      Plane<double, 2>(variables + quads_start, num_quads.x(), num_quads.y());
  data_shapes_.Start(variables + faces_start, num_faces);
  homography_shapes_.Start(
      variables + faces_start + FaceShapes::kVariablesPerFace * num_faces,
      num_homographies);

  grid_ = padded_grid;
  for (int32_t y = 0; y < size_.y(); ++y) {
    for (int32_t x = 0; x < size_.x(); ++x) {
      grid_.At(x + input.padding.x(), y + input.padding.y()) =
          input.init.GridData().At(x, y).Cast<double>();
    }
  }
  const Vector2_32f& cell_size = input.init.CellSize();
  quads_.Fill({cell_size.x(), 0});
  for (const Axis axis : {kY, kX}) {
    const std::vector<bool> pinned(size_[Other(axis)], false);
    borders_.push_back({axis, false, 0, pinned});
    // In whole pixels.
    borders_.push_back(
        {axis, true, std::trunc(cell_size[axis] * (size_[axis] - 1)), pinned});
  }
}

void MeshProblem::Start(int32_t step, LeastSquares* solver) {
  CHECK((grid_.Width() - 1) % step == 0 && (grid_.Height() - 1) % step == 0)
      << "Invalid mesh boundary.";
  CHECK(input_.padding.x() % step == 0);
  CHECK(input_.padding.y() % step == 0);
  step_ = step;
  solver_ = solver;
  solver->Start(&variables_, num_face_variables_);

  for (int32_t y = 0; y < grid_.Height(); y += step) AddLineTerms(kX, y);
  for (int32_t x = 0; x < grid_.Width(); x += step) AddLineTerms(kY, x);
  if (options_.boundary_weight() > 0) {
    for (const Border& border : borders_) AddBorderTerms(border);
  }
  if (options_.quad_similarity_weight() > 0) AddQuadTerms();
  AddFaceTerms();
}

void MeshProblem::AddLocalTerm(double factor, const double& variable,
                               double target) {
  solver_->AddTerm({{factor, &variable}}, factor * target);
}

void MeshProblem::AddPairTerm(double factor, const double& a, const double& b) {
  solver_->AddTerm({{factor, &a}, {-factor, &b}}, 0);
}

void MeshProblem::AddSimilarityTerms(double factor, const Vector2_64f& a,
                                     const Vector2_64f& b,
                                     const Vector2_64f& similarity,
                                     const Vector2_64f& point) {
  const Vector2_64f scaled = factor * point;
  const double* const s1 = &similarity.x();
  const double* const s2 = &similarity.y();
  solver_->AddTerm({{factor, &a.x()},
                    {-factor, &b.x()},
                    {-scaled.x(), s1},
                    {-scaled.y(), s2}},
                   0);
  solver_->AddTerm({{factor, &a.y()},
                    {-factor, &b.y()},
                    {-scaled.y(), s1},
                    {scaled.x(), s2}},
                   0);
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
  const auto vertex = [&](int32_t i) -> const Vector2_64f& {
    return along == kX ? grid_.At(i, line) : grid_.At(line, i);
  };
  for (int32_t i = 0; i < last; i += step_) {
    const Vector2_64f& a = vertex(i);
    const Vector2_64f& b = vertex(i + step_);
    if (i == 0) {
      AddLocalTerm(smoothness, b[along], a[along]);
    } else if (i + step_ == last) {
      AddLocalTerm(smoothness, a[along], b[along]);
    } else {
      AddPairTerm(smoothness, a[along], b[along]);
    }
    if (!outermost) AddPairTerm(straightness, a[across], b[across]);
  }
}

// The coordinate that a border keeps in place, of one of its vertices.
const double& MeshProblem::PositionAcross(const Border& border,
                                          int32_t i) const {
  const Vector2_32i& padding = input_.padding;
  const int32_t line =
      padding[border.axis] + (border.far ? size_[border.axis] - 1 : 0);
  return border.axis == kX ? grid_.At(line, padding.y() + i).x()
                           : grid_.At(padding.x() + i, line).y();
}

void MeshProblem::AddBorderTerms(const Border& border) {
  for (size_t i = 0; i < border.is_free.size(); i += step_) {
    if (border.is_free[i]) continue;
    AddLocalTerm(options_.boundary_weight(), PositionAcross(border, i),
                 border.limit);
  }
}

bool MeshProblem::RelaxBorders() {
  if (!options_.relax_boundary()) return false;
  bool changed = false;
  for (Border& border : borders_) {
    for (size_t i = 0; i < border.is_free.size(); i += step_) {
      const double position = PositionAcross(border, i);
      const bool is_outside =
          border.far ? position > border.limit : position < border.limit;
      changed = changed || is_outside != border.is_free[i];
      border.is_free[i] = is_outside;
    }
  }
  return changed;
}

// Keeps cells square, whatever their size.
void MeshProblem::AddQuadTerms() {
  const double weight = options_.quad_similarity_weight();
  for (int32_t y = 0; y < grid_.Height() - step_; y += step_) {
    for (int32_t x = 0; x < grid_.Width() - step_; x += step_) {
      const Vector2_64f& a = grid_.At(x, y);
      const Vector2_64f& b = grid_.At(x + step_, y);
      const Vector2_64f& c = grid_.At(x + step_, y + step_);
      const Vector2_64f& d = grid_.At(x, y + step_);
      const Vector2_64f& quad = quads_.At(x, y);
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
  const Vector2_32i& padding = input_.padding;
  const auto follow = [&](double weight, int face, const Vector2_64f& vertex,
                          const Vector2_64f& point, FaceShapes* shapes) {
    const Vector2_64f from_pivot = shapes->FromPivot(face, point);
    AddSimilarityTerms(weight, vertex, shapes->Place(face),
                       shapes->Similarity(face), from_pivot);
  };
  // The outermost vertices of the padded grid belong to no face.
  const Vector2_32i start{std::max(step_ - padding.x(), 0),
                          std::max(step_ - padding.y(), 0)};
  const Vector2_32i end{std::min(size_.x() + padding.x() - step_, size_.x()),
                        std::min(size_.y() + padding.y() - step_, size_.y())};
  for (int32_t y = start.y(); y < end.y(); y += step_) {
    for (int32_t x = start.x(); x < end.x(); x += step_) {
      const double weight = input_.weights.At(x, y);
      if (!(weight > 0)) continue;
      const Vector2_64f& vertex = grid_.At(x + padding.x(), y + padding.y());
      for (size_t face = 0; face < input_.face_boxes.size(); ++face) {
        if (!input_.face_boxes[face].Contains(x, y)) continue;
        if (options_.face_weight() > 0) {
          follow(weight * options_.face_weight(), face, vertex,
                 data.At(x, y).Cast<double>(), &data_shapes_);
        }
        if (has_homographies_) {
          follow(weight * options_.homography_weight(), face, vertex,
                 Apply(input_.homography_warps[face],
                       input_.init.GridPosition(x, y)),
                 &homography_shapes_);
        }
      }
    }
  }
  for (size_t face = 0; face < input_.face_boxes.size(); ++face) {
    const float native_scale = input_.native_scales[face];
    if (native_scale > 1) {
      AddLocalTerm(options_.scale_weight(), data_shapes_.Similarity(face).x(),
                   options_.scale_target() / native_scale);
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

void MeshProblem::FillOutput(MeshOptimizerOutput* output) {
  const auto scale = [](const Vector2_64f& similarity) {
    return std::hypot(similarity.x(), similarity.y());
  };
  for (size_t face = 0; face < input_.face_boxes.size(); ++face) {
    output->add_data_face_scale(scale(data_shapes_.Similarity(face)));
    output->add_homography_face_scale(
        has_homographies_ ? scale(homography_shapes_.Similarity(face)) : 1);
  }
}

}  // namespace

void SparseOptimizer::Solve(const MeshOptimizerInput& input,
                            Plane<double, 2>* padded_grid,
                            MeshOptimizerOutput* output) {
  const MeshOptimizerOptions& options = input.options;
  const int32_t depth = options.pyramid_depth();
  CHECK(depth >= 1 && depth < 31) << "Invalid pyramid depth.";
  report_.clear();
  MeshProblem mesh(input, *padded_grid);
  for (int32_t level = depth - 1; level >= 0; --level) {
    const int32_t step = 1 << level;
    LeastSquares& solver = solvers_[level];
    const auto set_up = [&] {
      const common::ScopedTimer timer("Orthane_setup_cost_term_time", &timers_);
      mesh.Start(step, &solver);
      return solver.Cost();
    };
    double cost = set_up();
    output->set_initial_cost(cost);

    double radius = options.initial_trust_region_radius();
    int iterations = 0;
    while (iterations < options.max_num_iterations()) {
      {
        const common::ScopedTimer timer("Orthane_actual_ceres_time", &timers_);
        if (!solver.Step(radius)) {
          LOG(ERROR) << "No mesh shows these faces as they should be.";
          break;
        }
      }
      ++iterations;
      // Coarser levels know only some of the vertices.
      if (level == 0) AddToHistory(mesh.PaddedGrid());
      const double last_cost = cost;
      cost = solver.Cost();
      if (mesh.RelaxBorders()) {
        cost = set_up();
      } else if (radius >= LeastSquares::kWholeStep ||
                 last_cost - cost <= options.function_tolerance() * last_cost) {
        break;
      }
      radius *= 3;
    }

    output->set_final_cost(cost);
    LayerOutput* const layer = output->add_layer_output();
    layer->set_level(level);
    layer->set_iterations(iterations);
    report_ += absl::StrFormat("Level %d: cost %g after %d steps, %g before.\n",
                               level, cost, iterations, output->initial_cost());
    if (level > 0) mesh.Refine(step);
  }
  *padded_grid = mesh.PaddedGrid();
  mesh.FillOutput(output);
  LOG(INFO) << report_ << timers_.Report();
}

}  // namespace orthane
}  // namespace wireless_android_camera
