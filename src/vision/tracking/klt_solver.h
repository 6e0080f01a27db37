#ifndef VISION_TRACKING_KLT_SOLVER_H_
#define VISION_TRACKING_KLT_SOLVER_H_

#include <cstdint>
#include <vector>

#include "vision/tracking/klt_pyramid.h"

namespace vision::tracking {

// In pixels; whole numbers are pixel centres.
struct ImagePoint {
  float x, y;
};

struct KLTSolverOptions {
  int32_t window_size = 7;  // Odd.
  // A point is lost when the gradients in its window have a smaller
  // determinant, ...
  float min_determinant = 0.01f;
  // when it seems to jump further than this at once, ...
  float max_step = 10;
  // when its surroundings differ by more than this on average, ...
  float max_mean_residual = 10;
  // or when, on some level, more steps than this were not enough.
  int32_t max_iterations = 15;
  // Steps shorter than this end the search on a level.
  float convergence_threshold = 0.05f;
};

// Finds where a point of one image went in another: the place around which the
// window looks most alike, searched from the pyramids' smallest level to the
// largest.
//
//   KLTSolver solver(KLTSolverOptions{});
//   if (solver.Track(previous, current, point, point, &moved, nullptr)) ...
class KLTSolver {
 public:
  explicit KLTSolver(const KLTSolverOptions& options);

  // Begins at `prediction`. On success `residual`, when given, receives the
  // mean difference between the two windows. On failure the outputs mean
  // nothing.
  bool Track(const KLTPyramid& previous, const KLTPyramid& current,
             ImagePoint point, ImagePoint prediction, ImagePoint* result,
             float* residual);

 private:
  // The columns and rows around a point that are inside both images.
  struct Window {
    int Area() const { return (xmax + 1 - xmin) * (ymax + 1 - ymin); }
    bool operator==(const Window& other) const;

    int xmin = 0, ymin = 0, xmax = -1, ymax = -1;
  };

  // What a window shows, row by row.
  struct Patch {
    explicit Patch(int area);

    std::vector<float> intensity, gradient_x, gradient_y;
  };

  bool TrackLevel(const PyramidLevel& previous, const PyramidLevel& current,
                  ImagePoint point, ImagePoint* result, float* residual);
  // Finds the window for the two points and, when it is a new one, samples the
  // previous image in it. False when less than half of the full window is left.
  bool MoveWindow(const PyramidLevel& previous, ImagePoint previous_point,
                  ImagePoint current_point, Window* window);
  static void SampleIntensity(const PyramidLevel& level, ImagePoint point,
                              const Window& window, Patch* patch);
  static void SampleGradient(const PyramidLevel& level, ImagePoint point,
                             const Window& window, Patch* patch);
  // Moves the point so that the patches, of which `area` pixels are in use,
  // should match. Gives the longer side of the step.
  bool Step(int area, ImagePoint* point, float* length) const;
  float MeanDifference(int area) const;

  const KLTSolverOptions options_;
  Patch previous_, current_;
};

}  // namespace vision::tracking

#endif  // VISION_TRACKING_KLT_SOLVER_H_
