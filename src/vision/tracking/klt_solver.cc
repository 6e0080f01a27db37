/*
 * Follows a point by repeated least-squares steps, level by level. Track takes the point and the
 * guess down to the smallest level, and TrackLevel refines the guess there and on each larger
 * level. In a round, MoveWindow settles which pixels both images can show, Sample interpolates
 * them into patches, and Step solves for the shift from gradients and differences. The patches and
 * the pixel buffer are members that get overwritten all the time, so one solver cannot serve two
 * threads at once.
 */
#include "vision/tracking/klt_solver.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "base/check.h"

namespace vision::tracking {
namespace {

// The whole number below. All that is far from any image, or no number, is one
// place.
int Floor(float value) {
  // Converting a float that int cannot hold is undefined, so such values never reach the cast. The
  // negated comparison catches NaN too. At kFar MoveWindow finds no columns or rows and gives up
  // before a pixel is read.
  constexpr int kFar = 1 << 24;
  if (!(std::abs(value) < kFar)) return kFar;
  // The cast goes towards zero, which is wrong below it: -0.5 becomes 0 and must be -1, while -3
  // stays -3.
  const int truncated = static_cast<int>(value);
  return truncated > value ? truncated - 1 : truncated;
}

}  // namespace

// Members are initialised in the order of their declaration, and the shares need x and y first.
// For 62.5 this gives pixel 62, share 0.5 and next_x 1.
KLTSolver::Place::Place(ImagePoint point)
    : x(Floor(point.x)),
      y(Floor(point.y)),
      right(point.x - x),
      lower(point.y - y),
      next_x(right > 0 ? 1 : 0),
      next_y(lower > 0 ? 1 : 0) {}

bool KLTSolver::Window::operator==(const Window& other) const {
  return std::tie(xmin, ymin, xmax, ymax) ==
         std::tie(other.xmin, other.ymin, other.xmax, other.ymax);
}

KLTSolver::KLTSolver(const KLTSolverOptions& options)
    : options_(options), row_size_(options.window_size + 1) {
  CHECK_EQ(options.window_size % 2, 1) << "Window size must be odd";
  // The spare column of each row makes room for the right neighbours. A window of 7 has rows of 8
  // and patches of 56 values.
  const int size = options.window_size * row_size_;
  previous_ = current_ = {Eigen::ArrayXf(size), Eigen::ArrayXf(size),
                          Eigen::ArrayXf(size)};
  // No garbage: pixels with a share of 0 are read, too.
  pixels_ = Eigen::ArrayXf::Zero(row_size_ * row_size_ + 1);
}

bool KLTSolver::Track(const KLTPyramid& previous, const KLTPyramid& current,
                      ImagePoint point, ImagePoint prediction,
                      ImagePoint* result, float* residual) {
  CHECK_EQ(previous.NumLevels(), current.NumLevels());
  *result = prediction;
  const int top = previous.NumLevels() - 1;
  // Each point moves by the mapping of its own pyramid.
  for (int level = 0; level < top; ++level) {
    previous.ToCoarserLevel(&point.x, &point.y);
    current.ToCoarserLevel(&result->x, &result->y);
  }
  for (int level = top; level >= 0; --level) {
    // The result on one level is the starting guess for the next larger one, and a loss on any
    // level ends the search. The residual is overwritten each time, so that of level 0 remains.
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
  // MoveWindow clips both places by the size of the previous image, which therefore has to hold
  // for the current one.
  CHECK_EQ(previous.image.Width(), current.image.Width());
  CHECK_EQ(previous.image.Height(), current.image.Height());
  const Place previous_place(point);
  // Starts empty and so equals no usable window, which makes the first MoveWindow sample the
  // previous image instead of keeping patches from another level or point.
  Window window;
  float step;
  int num_steps = 0;
  do {
    // Allows max_iterations + 1 steps: with 0, the first step is taken and a second one is
    // refused.
    if (num_steps++ > options_.max_iterations) return false;
    const Place place(*result);
    if (!MoveWindow(previous, previous_place, place, &window)) return false;
    SampleIntensity(current, place, window, &current_);
    SampleGradient(current, place, window, &current_);
    if (!Step(window, result, &step)) return false;
  } while (step >= options_.convergence_threshold);

  // The last step moved the point after its patch was taken, so the intensity is sampled once
  // more. The move may also have pushed too much of the window out of the image.
  const Place place(*result);
  if (!MoveWindow(previous, previous_place, place, &window)) return false;
  SampleIntensity(current, place, window, &current_);
  const float difference = MeanDifference(window);
  if (residual != nullptr) *residual = difference;
  return difference <= options_.max_mean_residual;
}

bool KLTSolver::MoveWindow(const PyramidLevel& previous,
                           const Place& previous_place,
                           const Place& current_place, Window* window) {
  const int half = options_.window_size / 2;
  Window visible = {-half, -half, half, half};
  for (const Place* place : {&previous_place, &current_place}) {
    // Where a right neighbour is needed, the last usable column is one less. At x = 62.5 in a
    // width of 64 it is 62, so its neighbour 63 still exists.
    const int last_x = previous.image.Width() - 1 - place->next_x;
    const int last_y = previous.image.Height() - 1 - place->next_y;
    visible.xmin = std::max(visible.xmin, -place->x);
    visible.ymin = std::max(visible.ymin, -place->y);
    visible.xmax = std::min(visible.xmax, last_x - place->x);
    visible.ymax = std::min(visible.ymax, last_y - place->y);
  }
  const int num_columns = visible.NumColumns(), num_rows = visible.NumRows();
  const int full_area = options_.window_size * options_.window_size;
  // The counts are tested singly because two negative ones have a positive product. A window of 7
  // needs 49 / 2 = 24 pixels: on an edge 4 * 7 = 28 are enough, in a corner 4 * 4 = 16 are not.
  if (num_columns <= 0 || num_rows <= 0 ||
      num_columns * num_rows < full_area / 2) {
    return false;
  }
  // The place in the previous image is fixed throughout a level, so its patch changes only with
  // the window.
  if (visible == *window) return true;
  *window = visible;
  SampleIntensity(previous, previous_place, visible, &previous_);
  SampleGradient(previous, previous_place, visible, &previous_);
  return true;
}

void KLTSolver::SampleIntensity(const PyramidLevel& level, const Place& place,
                                const Window& window, Patch* patch) {
  Sample(level.image, 0, place, window, &patch->intensity);
}

void KLTSolver::SampleGradient(const PyramidLevel& level, const Place& place,
                               const Window& window, Patch* patch) {
  Sample(level.gradient, 0, place, window, &patch->gradient_x);
  Sample(level.gradient, 1, place, window, &patch->gradient_y);
}

template <typename T, int C>
void KLTSolver::Sample(const WImageC<T, C>& image, int channel,
                       const Place& place, const Window& window,
                       Eigen::ArrayXf* samples) {
  const int num_columns = window.NumColumns(), num_rows = window.NumRows();
  // Neighbours without a share are not read, as they may lie outside the image. The buffer keeps
  // older values there, which the blend multiplies by 0.
  for (int i = 0; i < num_rows + place.next_y; ++i) {
    const T* const in = image.Row(place.y + window.ymin + i) +
                        C * (place.x + window.xmin) + channel;
    float* const out = pixels_.data() + i * row_size_;
    for (int k = 0; k < num_columns + place.next_x; ++k) out[k] = in[C * k];
  }

  // All rows at once.
  const int size = num_rows * row_size_;
  // The same stretch of the buffer, shifted to each pixel's neighbour. For a window of 7 the
  // furthest one starts at 1 + 8 and ends at 65, the full length of the buffer.
  const auto pixels = [&](int right, int down) {
    return pixels_.segment(right + down * row_size_, size);
  };
  const float right = place.right, lower = place.lower;
  samples->head(size) = (1 - right) * (1 - lower) * pixels(0, 0) +
                        right * (1 - lower) * pixels(1, 0) +
                        (1 - right) * lower * pixels(0, 1) +
                        right * lower * pixels(1, 1);
  // The blend also ran over the ends of the rows, where it mixed unrelated pixels. Step and
  // MeanDifference sum whole rows and rely on zeros there.
  for (int i = 0; i < num_rows; ++i) {
    std::fill(samples->data() + i * row_size_ + num_columns,
              samples->data() + (i + 1) * row_size_, 0.0f);
  }
}

bool KLTSolver::Step(const Window& window, ImagePoint* point,
                     float* length) const {
  // Both images' gradients, so that neither decides alone. Their sum is twice
  // the slope, which makes the step half as long.
  const int size = window.NumRows() * row_size_;
  // Eigen expressions rather than arrays: they are evaluated inside the sums below and take no
  // memory of their own.
  const auto x =
      previous_.gradient_x.head(size) + current_.gradient_x.head(size);
  const auto y =
      previous_.gradient_y.head(size) + current_.gradient_y.head(size);
  const auto error =
      previous_.intensity.head(size) - current_.intensity.head(size);
  const float xx = (x * x).sum(), xy = (x * y).sum(), yy = (y * y).sum();
  const float x_error = (x * error).sum(), y_error = (y * error).sum();

  // Solves the two equations by Cramer's rule. With xx = 3, xy = 1, yy = 2 and both errors 5, the
  // determinant is 5, dx = (10 - 5) / 5 = 1 and dy = (15 - 5) / 5 = 2.
  const float determinant = xx * yy - xy * xy;
  // Since x and y are sums of two gradients, the determinant is about 16 times that of one image,
  // which matters when choosing the limit. Negated so that NaN counts as lost.
  if (!(determinant >= options_.min_determinant)) return false;
  const float dx = (yy * x_error - xy * y_error) / determinant;
  const float dy = (xx * y_error - xy * x_error) / determinant;
  point->x += dx;
  point->y += dy;
  *length = std::max(std::abs(dx), std::abs(dy));
  return *length <= options_.max_step;
}

float KLTSolver::MeanDifference(const Window& window) const {
  const int size = window.NumRows() * row_size_;
  const float sum =
      (previous_.intensity.head(size) - current_.intensity.head(size))
          .abs()
          .sum();
  // Divides by the pixels seen, not by the values summed: 4 columns and 7 rows make 28, though 56
  // values were added, half of them zeros.
  return sum / (window.NumColumns() * window.NumRows());
}

}  // namespace vision::tracking
