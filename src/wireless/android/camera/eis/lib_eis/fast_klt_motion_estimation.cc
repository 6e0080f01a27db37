/*
 * Follows image features from frame to frame with a KLT tracker and fits a homography and a
 * relative camera pose to their tracks. Each frame is first tracked and its motion estimated; only
 * then are new features sought, and only if there were none to follow or too many were lost. The
 * order matters because new features replace the tracks from which the motion is computed.
 * Detection runs cell by cell, on several threads if asked for, and keeps the strongest features
 * of each cell.
 */
#include "wireless/android/camera/eis/lib_eis/fast_klt_motion_estimation.h"

#include <algorithm>
#include <optional>

#include "base/callback.h"
#include "base/check.h"
#include "thread/thread_pool.h"
#include "vision/features/fast/fast_detector.h"
#include "vision/tracking/gaussian_pyramid.h"
#include "vision/tracking/klt_feature_detector.h"
#include "vision/tracking/laplacian_pyramid.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using vision::features::Feature;
using vision::features::FeatureDetectorInterface;

// Called once per cell, so that cells searched at the same time do not share a detector. The two
// kinds have thresholds of their own, but the suppression radius applies to both.
std::unique_ptr<FeatureDetectorInterface> MakeDetector(
    const FastKLTParams& params) {
  if (params.use_fast_detector) {
    vision::features::fast::FastDetectorOptions options;
    options.threshold = params.fast_threshold;
    options.suppression_radius = params.nonmax_suppression_radius;
    return std::make_unique<vision::features::fast::FastDetector>(options);
  }
  vision::tracking::KLTFeatureDetectorOptions options;
  options.threshold = params.klt_detector_threshold;
  options.window_size = params.klt_detector_window_size;
  options.nonmax_suppression_radius = params.nonmax_suppression_radius;
  return std::make_unique<vision::tracking::KLTFeatureDetector>(options);
}

std::unique_ptr<vision::tracking::KLTPyramidFactory> MakePyramidFactory(
    const FastKLTParams& params) {
  constexpr int kLaplacian = 1;
  // Filled by position, so the blur has to come before the number of levels.
  const vision::tracking::PyramidOptions options = {params.pyramid_blur_sigma,
                                                    params.pyramid_num_levels};
  if (params.pyramid_type == kLaplacian) {
    return std::make_unique<vision::tracking::LaplacianPyramidFactory>(options);
  }
  return std::make_unique<vision::tracking::GaussianPyramidFactory>(options);
}

vision::tracking::KLTTrackerOptions MakeTrackerOptions(
    const FastKLTParams& params) {
  vision::tracking::KLTTrackerOptions options;
  options.window_size = params.tracker_window_size;
  options.max_iterations = params.tracker_max_iterations;
  options.num_threads = params.tracker_num_threads;
  return options;
}

}  // namespace

FastKLTMotionEstimation::FastKLTMotionEstimation(int width, int height,
                                                 const FastKLTParams& params)
    : width_(width),
      height_(height),
      params_(params),
      cells_(params.grid_cols * params.grid_rows),
      tracker_(MakeTrackerOptions(params), MakePyramidFactory(params).get()),
      model_(width, height, params.model) {
  // cells_ was created with the right size but without detectors, 4 * 4 = 16 of them by default.
  // DetectInCell relies on each cell having one.
  for (Cell& cell : cells_) cell.detector = MakeDetector(params);
}

void FastKLTMotionEstimation::Estimate(const common::Plane<uint8_t, 1>& luma,
                                       float focal_ratio) {
  // Stops the process on a mismatch, as the tracker, the cells and the model are all set up for
  // one size.
  CHECK(luma.width == width_ && luma.height == height_)
      << "image size changed, need to re-initialize motion estimation object";
  const Image image(luma.Row(0), luma.width, luma.height, luma.stride);

  // False for the first frame and after a detection that found nothing. The tracker then has
  // nothing to compare with, and this frame becomes a new start.
  const bool following = !features_.empty();
  if (following) tracker_.TrackImage(image);
  // A count of 0 leaves the model without correspondences, so no motion left over from an earlier
  // frame is reported.
  model_.SetCorrespondences(tracker_.tracks(),
                            following ? tracker_.NumTracks() : 0,
                            previous_focal_ratio_, focal_ratio);
  motion_ = model_.EstimateHomography();
  model_.EstimateRelativePose();
  // Only now, since SetCorrespondences needs the ratios of both frames, which differ when the
  // focus or zoom changes.
  previous_focal_ratio_ = focal_ratio;

  if (following && !LostTooManyTracks()) return;
  DetectFeatures(image);
  // A running tracker already has this image from TrackImage and needs just the new features;
  // otherwise it has to be given both.
  if (following) {
    tracker_.ResetFeatures(features_);
  } else {
    tracker_.Initialize(image, features_);
  }
  detected_count_ = tracker_.NumTracks();
}

bool FastKLTMotionEstimation::LostTooManyTracks() const {
  const int num_tracks = tracker_.NumTracks();
  // With a ratio of 0.75 and 160 tracks after the last detection, 120 tracks are still enough and
  // 119 are not. The second test catches detections that found little to begin with, where a large
  // share may still be too few.
  return num_tracks < params_.redetection_ratio * detected_count_ ||
         num_tracks < params_.model.min_num_correspondences;
}

void FastKLTMotionEstimation::DetectFeatures(const Image& image) {
  // Rounded down, so all cells have one size and stay inside the frame. A width of 1922 in 4
  // columns gives 480 each, and the last 2 pixels are not searched.
  const int width = width_ / params_.grid_cols;
  const int height = height_ / params_.grid_rows;
  // A cell is the smallest piece of work, so 50 threads for 16 cells become 16. With one thread,
  // the cells are searched right here without a pool.
  const int num_threads =
      std::min<int>(params_.num_detection_threads, cells_.size());
  std::optional<ThreadPool> pool;
  if (num_threads > 1) {
    pool.emplace(num_threads);
    pool->StartWorkers();
  }
  for (size_t i = 0; i < cells_.size(); ++i) {
    // Cell 6 of a 4 by 4 grid on a 640 by 360 frame is in column 2 and row 1, so it starts at x =
    // 320, y = 90.
    const int x0 = i % params_.grid_cols * width;
    const int y0 = i / params_.grid_cols * height;
    const Image view(image, x0, y0, width, height);
    if (pool.has_value()) {
      // Each task writes to its own cell only, so no lock is needed.
      pool->Schedule(NewCallback(this, &FastKLTMotionEstimation::DetectInCell,
                                 view, &cells_[i], x0, y0));
    } else {
      DetectInCell(view, &cells_[i], x0, y0);
    }
  }
  pool.reset();  // Waits for all cells.

  // Reads the cells' results, so it must follow the wait above. Joining them in cell order makes
  // the list independent of which thread finished first.
  features_.clear();
  for (const Cell& cell : cells_) {
    features_.insert(features_.end(), cell.features.begin(),
                     cell.features.end());
  }
}

void FastKLTMotionEstimation::DetectInCell(Image view, Cell* cell, int x0,
                                           int y0) const {
  std::vector<Feature>& features = cell->features;
  cell->detector->Detect(view, &features);
  // partial_sort needs its middle within the range, and a cell may hold fewer features than the
  // limit.
  const size_t num_kept =
      std::min<size_t>(features.size(), params_.max_features_per_cell);
  std::partial_sort(features.begin(), features.begin() + num_kept,
                    features.end(), [](const Feature& a, const Feature& b) {
                      return a.strength > b.strength;
                    });
  features.resize(num_kept);
  for (Feature& feature : features) {
    // Detection counts from the corner of the view, the tracker from that of the frame: (10, 5) in
    // the cell at (320, 90) becomes (330, 95).
    feature.x += x0;
    feature.y += y0;
  }
}

}  // namespace eis
}  // namespace wireless_android_camera
