#ifndef VISION_TRACKING_KLT_SOLVER_H_
#define VISION_TRACKING_KLT_SOLVER_H_

#include <cstdint>

#include "Eigen/Core"
#include "vision/tracking/klt_pyramid.h"

namespace vision::tracking {

// In pixels; whole numbers are pixel centres.
struct ImagePoint {
  float x, y;
};

struct KLTSolverOptions {
  int32_t window_size = 7;  // Odd.
  // A point is lost when the gradients in its window have a smaller
  // determinant,
  float min_determinant = 0.01f;
  // when it would have to jump further than this at once,
  float max_step = 10;
  // when its surroundings differ by more than this on average,
  float max_mean_residual = 10;
  // or when one step more than this is not enough on some level.
  int32_t max_iterations = 15;
  // A shorter step ends the search on a level.
  float convergence_threshold = 0.05f;
};

// Finds where a point of one image went in another: to the place around which
// the window looks most alike, searched from the pyramids' smallest level to
// the largest.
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
  // A point as a pixel and the shares of its right and lower neighbours.
  struct Place {
    explicit Place(ImagePoint point);

    int x, y;
    float right, lower;
    int next_x, next_y;  // 0 where the share is 0: the neighbour may not exist.
  };

  // The columns and rows around a point that are inside both images.
  struct Window {
    int NumColumns() const { return xmax + 1 - xmin; }
    int NumRows() const { return ymax + 1 - ymin; }
    bool operator==(const Window& other) const;

    int xmin = 0, ymin = 0, xmax = -1, ymax = -1;
  };

  // What a window shows, row by row. Rows are one value longer than the full
  // window; what is left of them is 0 and counts for nothing in a sum.
  struct Patch {
    Eigen::ArrayXf intensity, gradient_x, gradient_y;
  };

  bool TrackLevel(const PyramidLevel& previous, const PyramidLevel& current,
                  ImagePoint point, ImagePoint* result, float* residual);
  // Finds the window around two places and, when it is not the one from before,
  // samples the previous image in it. False when less than half of the full
  // window is left.
  bool MoveWindow(const PyramidLevel& previous, const Place& previous_place,
                  const Place& current_place, Window* window);
  void SampleIntensity(const PyramidLevel& level, const Place& place,
                       const Window& window, Patch* patch);
  void SampleGradient(const PyramidLevel& level, const Place& place,
                      const Window& window, Patch* patch);
  template <typename T, int C>
  void Sample(const WImageC<T, C>& image, int channel, const Place& place,
              const Window& window, Eigen::ArrayXf* samples);
  // Moves the point to where the patches should match, as far as the gradients
  // tell. Gives the longer side of that step.
  bool Step(const Window& window, ImagePoint* point, float* length) const;
  float MeanDifference(const Window& window) const;

  const KLTSolverOptions options_;
  const int row_size_;  // Of patches.
  Patch previous_, current_;
  Eigen::ArrayXf pixels_;  // Those between which Sample reads.
};

}  // namespace vision::tracking

#endif  // VISION_TRACKING_KLT_SOLVER_H_
