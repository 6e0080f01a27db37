/*
 * Provides the steps that turn frames into homographies. Corners spread over a grid are meant to
 * start a tracker, the last two positions of its tracks become point matches, and RANSAC with a
 * final fit turns these into a motion. The caller runs the tracker in between, and no state is
 * kept here from one call to the next.
 */
#include "vision/evaluation/camera_motion.h"

#include <algorithm>

#include "vision/evaluation/moving_texture.h"
#include "vision/features/fast/fast_detector.h"
#include "vision/sfm/numeric/std_mt_random.h"
#include "vision/sfm/solvers/homography.h"
#include "vision/sfm/solvers/ransac_homography.h"

namespace vision::evaluation {

using Eigen::Matrix3d;
using Eigen::Vector2d;
using features::Feature;

std::vector<Feature> DetectFeatures(const WImageC<uint8_t, 1>& frame) {
  constexpr int kCells = 4;
  constexpr size_t kFeaturesPerCell = 10;
  // The division drops remainders: a width of 643 gives cells of 160, so columns 640 to 642 are
  // not searched.
  const int width = frame.Width() / kCells, height = frame.Height() / kCells;
  features::fast::FastDetector detector({20, 0, 5});
  std::vector<Feature> features, in_cell;
  for (int cell = 0; cell < kCells * kCells; ++cell) {
    const int left = cell % kCells * width, top = cell / kCells * height;
    detector.Detect(WImageViewC<uint8_t, 1>(frame, left, top, width, height),
                    &in_cell);
    // Stable, so that corners of equal strength stay in the detector's order and the choice is
    // repeatable.
    std::stable_sort(in_cell.begin(), in_cell.end(),
                     [](const Feature& a, const Feature& b) {
                       return a.strength > b.strength;
                     });
    // Without the minimum, a cell with fewer corners would be padded with empty features.
    in_cell.resize(std::min(in_cell.size(), kFeaturesPerCell));
    for (const Feature& feature : in_cell) {
      features.push_back({feature.x + left, feature.y + top, feature.strength});
    }
  }
  return features;
}

tracking::KLTTrackerOptions TrackerOptions() {
  tracking::KLTTrackerOptions options;
  options.max_iterations = 5;
  return options;
}

tracking::PyramidOptions PyramidOptions() { return {1, 3}; }

std::vector<sfm::PointMatch> LastMatches(const tracking::KLTTracker& tracker) {
  std::vector<sfm::PointMatch> matches;
  for (int i = 0; i < tracker.NumTracks(); ++i) {
    const auto& positions = tracker.tracks()[i].positions;
    // Needs two positions in each track, so an image must have been tracked first.
    const tracking::ImagePoint from = positions[positions.size() - 2];
    const tracking::ImagePoint to = positions.back();
    matches.push_back({from.x, from.y, to.x, to.y});
  }
  return matches;
}

Matrix3d EstimateHomography(const std::vector<sfm::PointMatch>& matches) {
  // A fresh generator with a fixed seed makes equal matches give equal results.
  sfm::StdMTRandom random(0);
  sfm::RansacOptions options;
  options.max_iterations = 100;
  options.min_iterations = 20;
  options.expected_confidence = 0.999;
  options.inlier_threshold = 0.5;
  options.use_truncated_cost = true;
  options.random = &random;
  Matrix3d homography = Matrix3d::Identity();
  sfm::RansacSummary summary;
  sfm::RansacHomography(options, matches, &homography, &summary);
  // Four pairs are the least that determine a homography. With fewer inliers the result is what
  // RANSAC left, starting from the identity.
  if (summary.inliers.size() < 4) return homography;

  std::vector<Vector2d> from, to;
  for (const int32_t i : summary.inliers) {
    from.emplace_back(matches[i].x1, matches[i].y1);
    to.emplace_back(matches[i].x2, matches[i].y2);
  }
  sfm::ComputeHomography(from.size(), from.data(), to.data(), &homography);
  return homography;
}

double CornerDistance(const Matrix3d& a, const Matrix3d& b, int width,
                      int height) {
  double distance = 0;
  for (const double x : {0.0, width - 1.0}) {
    for (const double y : {0.0, height - 1.0}) {
      const Vector2d corner(x, y);
      distance = std::max(distance, (Map(a, corner) - Map(b, corner)).norm());
    }
  }
  return distance;
}

}  // namespace vision::evaluation
