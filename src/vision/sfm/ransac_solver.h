#ifndef VISION_SFM_RANSAC_SOLVER_H_
#define VISION_SFM_RANSAC_SOLVER_H_

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <vector>

#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "util/random/random_base.h"
#include "vision/sfm/numeric/fisher_yates_sampler.h"

namespace vision::sfm {

// A point seen in two images.
struct PointMatch {
  float x1, y1;
  float x2, y2;
};

struct RansacOptions {
  // Both above 0. The run ends when it has drawn a sample without outliers with
  // the expected confidence, but not before min_iterations.
  int32_t max_iterations = 0;
  int32_t min_iterations = 0;
  double expected_confidence = 0;  // Between 0 and 1.
  // When positive, the first limit follows from this guess.
  int32_t expected_min_inliers = 0;
  // A match is an inlier when its residual is below this.
  double inlier_threshold = 0;
  // Inliers cost their residual, outliers the threshold. Otherwise inliers cost
  // nothing and outliers 1.
  bool use_truncated_cost = false;
  // Draws the samples. With null every run draws the same ones.
  RandomBase* random = nullptr;
};

struct RansacSummary {
  std::vector<int32_t> inliers;  // Ascending; empty when no model was found.
  int32_t num_iterations = 0;    // The last limit, not the iterations run.
  double confidence = 0;
};

// Fits a model to matches of which some are wrong: the cheapest of many models,
// each fitted to a few random matches. The problem says how:
//
//   struct RotationProblem {
//     static constexpr int kSampleSize = 2;
//     using Model = Rotation;
//     // Appends every model that suits the sample.
//     static void Fit(const std::vector<PointMatch>& sample,
//                     std::vector<Model>* models);
//     static double Residual(const PointMatch& match, const Model& model);
//   };
template <typename Problem>
class RansacSolver {
 public:
  using Model = typename Problem::Model;

  // Keeps a reference to the options.
  explicit RansacSolver(const RansacOptions& options) : options_(options) {
    CHECK_GT(options.expected_confidence, 0.0);
    CHECK_LT(options.expected_confidence, 1.0);
    CHECK_GT(options.max_iterations, 0);
  }

  // Leaves the model alone when the summary names no inliers.
  void Solve(const std::vector<PointMatch>& data, Model* model,
             RansacSummary* summary) const {
    CHECK_LT(data.size(), std::numeric_limits<int32_t>::max())
        << "Data vector cannot be larger than INT_MAX";
    *summary = RansacSummary();
    const int32_t size = data.size();
    if (size < Problem::kSampleSize) {
      LOG(ERROR) << "Too few data points (" << size << " < "
                 << Problem::kSampleSize << ") for RANSAC";
      return;
    }

    FisherYatesSampler sampler(size, options_.random);
    std::vector<int32_t> indices(Problem::kSampleSize);
    std::vector<PointMatch> sample(Problem::kSampleSize);
    std::vector<Model> candidates;
    double best_cost = std::numeric_limits<double>::max();
    int32_t limit = FirstLimit(size);
    for (int32_t i = 0; i < limit; ++i) {
      sampler.Sample(&indices);
      for (size_t k = 0; k < sample.size(); ++k) sample[k] = data[indices[k]];
      candidates.clear();
      Problem::Fit(sample, &candidates);
      for (const Model& candidate : candidates) {
        const Score score = Evaluate(candidate, data);
        if (score.num_inliers < Problem::kSampleSize) continue;
        if (score.cost >= best_cost) continue;
        best_cost = score.cost;
        *model = candidate;
        if (limit > options_.min_iterations) {
          const double inlier_ratio = 1.0 * score.num_inliers / size;
          const int32_t required = ComputeRequiredIterations(inlier_ratio);
          VLOG(2) << "Inlier ratio is " << inlier_ratio << " at iteration " << i
                  << "; " << required << " iterations required.";
          limit = std::min(limit, required);
        }
      }
    }
    if (best_cost == std::numeric_limits<double>::max()) return;

    for (int32_t i = 0; i < size; ++i) {
      if (IsInlier(Problem::Residual(data[i], *model))) {
        summary->inliers.push_back(i);
      }
    }
    summary->num_iterations = limit;
    summary->confidence = Confidence(summary->inliers.size(), size, limit);
  }

 private:
  struct Score {
    double cost = 0;
    int32_t num_inliers = 0;
  };

  bool IsInlier(double residual) const {
    return residual < options_.inlier_threshold;  // False for NaN.
  }

  Score Evaluate(const Model& model,
                 const std::vector<PointMatch>& data) const {
    const bool truncated = options_.use_truncated_cost;
    const double outlier_cost = truncated ? options_.inlier_threshold : 1;
    Score score;
    for (const PointMatch& match : data) {
      const double residual = Problem::Residual(match, model);
      if (IsInlier(residual)) {
        ++score.num_inliers;
        if (truncated) score.cost += residual;
      } else {
        score.cost += outlier_cost;
      }
    }
    return score;
  }

  int32_t FirstLimit(int32_t size) const {
    if (options_.expected_min_inliers <= 0) return options_.max_iterations;
    const int32_t limit =
        ComputeRequiredIterations(1.0 * options_.expected_min_inliers / size);
    if (limit < options_.max_iterations) {
      VLOG(2) << "Change max_iterations from " << options_.max_iterations
              << " to " << limit << " according to expected_min_inliers";
    }
    return limit;
  }

  // The probability that a random sample holds inliers only.
  static double GoodSampleProbability(double inlier_ratio) {
    return std::pow(inlier_ratio, double{Problem::kSampleSize});
  }

  int32_t ComputeRequiredIterations(double inlier_ratio) const {
    CHECK_GT(inlier_ratio, 0.0);
    if (inlier_ratio >= 1) return options_.min_iterations;
    const double bad_sample = 1 - GoodSampleProbability(inlier_ratio);
    if (bad_sample == 1) return options_.max_iterations;
    const double required = std::ceil(
        std::log(1 - options_.expected_confidence) / std::log(bad_sample));
    return std::max<double>(
        options_.min_iterations,
        std::min<double>(required, options_.max_iterations));
  }

  // The probability that one of so many samples held inliers only.
  static double Confidence(int32_t num_inliers, int32_t size,
                           int32_t num_iterations) {
    if (num_inliers >= size) return 1;
    const double good_sample = GoodSampleProbability(1.0 * num_inliers / size);
    return 1 - std::pow(1 - good_sample, num_iterations);
  }

  const RansacOptions& options_;
};

}  // namespace vision::sfm

#endif  // VISION_SFM_RANSAC_SOLVER_H_
