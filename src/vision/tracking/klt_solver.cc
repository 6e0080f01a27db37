#include "vision/tracking/klt_solver.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "base/check.h"

namespace vision::tracking {
namespace {

// Reads between four pixels.
struct Interpolation {
  explicit Interpolation(ImagePoint point)
      : x(std::floor(point.x)),
        y(std::floor(point.y)),
        next_x(point.x > x ? 1 : 0),
        next_y(point.y > y ? 1 : 0) {
    const float right = point.x - x, lower = point.y - y;
    weights[0] = (1 - right) * (1 - lower);
    weights[1] = right * (1 - lower);
    weights[2] = (1 - right) * lower;
    weights[3] = right * lower;
  }

  float operator()(float upper_left, float upper_right, float lower_left,
                   float lower_right) const {
    return weights[0] * upper_left + weights[1] * upper_right +
           weights[2] * lower_left + weights[3] * lower_right;
  }

  const int x, y;            // The upper left pixel.
  const int next_x, next_y;  // From there to the others; 0 on a pixel's centre.
  float weights[4];
};

}  // namespace

KLTSolver::Patch::Patch(int area)
    : intensity(area), gradient_x(area), gradient_y(area) {}

bool KLTSolver::Window::operator==(const Window& other) const {
  return std::tie(xmin, ymin, xmax, ymax) ==
         std::tie(other.xmin, other.ymin, other.xmax, other.ymax);
}

KLTSolver::KLTSolver(const KLTSolverOptions& options)
    : options_(options),
      previous_(options.window_size * options.window_size),
      current_(options.window_size * options.window_size) {
  CHECK_EQ(options.window_size % 2, 1) << "Window size must be odd";
}

bool KLTSolver::Track(const KLTPyramid& previous, const KLTPyramid& current,
                      ImagePoint point, ImagePoint prediction,
                      ImagePoint* result, float* residual) {
  CHECK_EQ(previous.NumLevels(), current.NumLevels());
  *result = prediction;
  const int top = previous.NumLevels() - 1;
  for (int level = 0; level < top; ++level) {
    previous.ToCoarserLevel(&point.x, &point.y);
    current.ToCoarserLevel(&result->x, &result->y);
  }
  for (int level = top; level >= 0; --level) {
    if (!TrackLevel(previous.Level(level), current.Level(level), point, result,
                    residual)) {
      return false;
    }
    if (level > 0) {
      previous.ToFinerLevel(&point.x, &point.y);
      current.ToFinerLevel(&result->x, &result->y);
    }
  }
  return true;
}

bool KLTSolver::TrackLevel(const PyramidLevel& previous,
                           const PyramidLevel& current, ImagePoint point,
                           ImagePoint* result, float* residual) {
  CHECK_EQ(previous.image.Width(), current.image.Width());
  CHECK_EQ(previous.image.Height(), current.image.Height());
  Window window;
  float step;
  int num_steps = 0;
  do {
    if (num_steps > options_.max_iterations) return false;
    if (!MoveWindow(previous, point, *result, &window)) return false;
    SampleIntensity(current, *result, window, &current_);
    SampleGradient(current, *result, window, &current_);
    if (!Step(window.Area(), result, &step)) return false;
    ++num_steps;
  } while (step >= options_.convergence_threshold);

  if (!MoveWindow(previous, point, *result, &window)) return false;
  SampleIntensity(current, *result, window, &current_);
  const float difference = MeanDifference(window.Area());
  if (residual != nullptr) *residual = difference;
  return difference <= options_.max_mean_residual;
}

bool KLTSolver::MoveWindow(const PyramidLevel& previous,
                           ImagePoint previous_point, ImagePoint current_point,
                           Window* window) {
  const float half = options_.window_size / 2;
  const float last_x = previous.image.Width() - 1;
  const float last_y = previous.image.Height() - 1;
  const ImagePoint &p = previous_point, &q = current_point;
  const float xmin = std::max({-half, -std::floor(p.x), -std::floor(q.x)});
  const float ymin = std::max({-half, -std::floor(p.y), -std::floor(q.y)});
  const float xmax =
      std::min({half, last_x - std::ceil(p.x), last_x - std::ceil(q.x)});
  const float ymax =
      std::min({half, last_y - std::ceil(p.y), last_y - std::ceil(q.y)});
  if (!(xmin <= xmax && ymin <= ymax)) return false;

  const Window found = {static_cast<int>(xmin), static_cast<int>(ymin),
                        static_cast<int>(xmax), static_cast<int>(ymax)};
  if (found.Area() < options_.window_size * options_.window_size / 2) {
    return false;
  }
  if (found == *window) return true;
  *window = found;
  SampleIntensity(previous, previous_point, found, &previous_);
  SampleGradient(previous, previous_point, found, &previous_);
  return true;
}

void KLTSolver::SampleIntensity(const PyramidLevel& level, ImagePoint point,
                                const Window& window, Patch* patch) {
  const Interpolation interpolate(point);
  const int next_x = interpolate.next_x;
  float* out = patch->intensity.data();
  for (int y = interpolate.y + window.ymin; y <= interpolate.y + window.ymax;
       ++y) {
    const int first = interpolate.x + window.xmin;
    const uint8_t* upper = level.image.Row(y) + first;
    const uint8_t* lower = level.image.Row(y + interpolate.next_y) + first;
    for (int x = window.xmin; x <= window.xmax; ++x, ++upper, ++lower) {
      *out++ = interpolate(upper[0], upper[next_x], lower[0], lower[next_x]);
    }
  }
}

void KLTSolver::SampleGradient(const PyramidLevel& level, ImagePoint point,
                               const Window& window, Patch* patch) {
  const Interpolation interpolate(point);
  const int next_x = 2 * interpolate.next_x;
  float* out_x = patch->gradient_x.data();
  float* out_y = patch->gradient_y.data();
  for (int y = interpolate.y + window.ymin; y <= interpolate.y + window.ymax;
       ++y) {
    const int first = 2 * (interpolate.x + window.xmin);
    const float* upper = level.gradient.Row(y) + first;
    const float* lower = level.gradient.Row(y + interpolate.next_y) + first;
    for (int x = window.xmin; x <= window.xmax; ++x, upper += 2, lower += 2) {
      *out_x++ = interpolate(upper[0], upper[next_x], lower[0], lower[next_x]);
      *out_y++ =
          interpolate(upper[1], upper[next_x + 1], lower[1], lower[next_x + 1]);
    }
  }
}

bool KLTSolver::Step(int area, ImagePoint* point, float* length) const {
  float xx = 0, xy = 0, yy = 0, x_error = 0, y_error = 0;
  for (int i = 0; i < area; ++i) {
    // Both images' gradients, so that neither decides alone. Their sum is twice
    // the slope, which makes the step half as long.
    const float x = previous_.gradient_x[i] + current_.gradient_x[i];
    const float y = previous_.gradient_y[i] + current_.gradient_y[i];
    const float error = previous_.intensity[i] - current_.intensity[i];
    xx += x * x;
    xy += x * y;
    yy += y * y;
    x_error += x * error;
    y_error += y * error;
  }
  const float determinant = xx * yy - xy * xy;
  if (!(determinant >= options_.min_determinant)) return false;
  const float dx = (yy * x_error - xy * y_error) / determinant;
  const float dy = (xx * y_error - xy * x_error) / determinant;
  point->x += dx;
  point->y += dy;
  *length = std::max(std::abs(dx), std::abs(dy));
  return *length <= options_.max_step;
}

float KLTSolver::MeanDifference(int area) const {
  float sum = 0;
  for (int i = 0; i < area; ++i) {
    sum += std::abs(previous_.intensity[i] - current_.intensity[i]);
  }
  return sum / area;
}

}  // namespace vision::tracking
