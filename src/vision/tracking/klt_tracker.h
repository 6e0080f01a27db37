#ifndef VISION_TRACKING_KLT_TRACKER_H_
#define VISION_TRACKING_KLT_TRACKER_H_

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "image/wimage/wimage.h"
#include "vision/features/feature.h"
#include "vision/tracking/klt_pyramid.h"
#include "vision/tracking/klt_solver.h"

namespace vision::tracking {

struct KLTTrackerOptions : KLTSolverOptions {
  int32_t num_threads = 1;
  // When positive, points that come so close to each other, in columns and
  // rows, become one.
  int32_t duplicate_distance = 0;
  // Whether to forget lost tracks rather than keep them behind the active ones.
  bool remove_lost_tracks = false;
};

// Where a point was, frame after frame.
struct KLTTrack {
  int32_t start_time;  // The first position's frame, counted from Initialize.
  bool active;
  std::vector<ImagePoint> positions;  // Oldest first.
  int32_t id;                         // Never used again by the same tracker.
  float error;  // Mean difference to the frame before; infinite when lost.
};

// Follows points through frames of one size:
//
//   GaussianPyramidFactory factory({1, 3});
//   KLTTracker tracker(KLTTrackerOptions(), &factory);
//   tracker.Initialize(first_frame, features);
//   tracker.TrackImage(second_frame);
//   for (int i = 0; i < tracker.NumTracks(); ++i) Use(tracker.tracks()[i]);
//
// The number of threads does not change the result.
class KLTTracker {
 public:
  // The factory is only used here.
  KLTTracker(const KLTTrackerOptions& options, KLTPyramidFactory* factory);

  // Begins a new sequence with one track per feature.
  void Initialize(const WImageC<uint8_t, 1>& image,
                  const std::vector<features::Feature>& features);
  // The same on the last frame.
  void ResetFeatures(const std::vector<features::Feature>& features);

  // Follows all active tracks into the next frame, then sorts out duplicates
  // and lost tracks as the options say.
  void TrackImage(const WImageC<uint8_t, 1>& image);

  // Only follows the tracks. `predictions`, when given, says where to look for
  // each active one.
  void Track(const WImageC<uint8_t, 1>& image,
             const std::vector<ImagePoint>* predictions);

  // The active tracks come first. Their order changes when others are lost.
  int32_t NumTracks() const { return num_active_; }
  const std::vector<KLTTrack>& tracks() const { return tracks_; }

 private:
  // Follows one track after another until none is left.
  void TrackWorker(int32_t solver_index,
                   const std::vector<ImagePoint>* predictions);
  void RemoveDuplicateTracks();
  void MoveLostTracksBack();

  const KLTTrackerOptions options_;
  std::vector<KLTSolver> solvers_;  // One per thread.
  std::atomic<int32_t> next_track_index_ = 0;
  int32_t next_track_id_ = 0;
  std::vector<KLTTrack> tracks_;
  int32_t num_active_ = 0;
  std::unique_ptr<KLTPyramid> previous_, current_;
};

}  // namespace vision::tracking

#endif  // VISION_TRACKING_KLT_TRACKER_H_
