/*
 * Follows points from frame to frame by keeping the pyramids of the last two images and swapping
 * them when a new one arrives. Workers draw track numbers from a shared atomic counter until the
 * active tracks run out. Those fill the first num_active_ places of tracks_; a pass clears the
 * flags of lost ones, and MoveLostTracksBack then restores that order. Initialize must come first,
 * because it fills the pyramid that later images are checked against.
 */
#include "vision/tracking/klt_tracker.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "base/callback.h"
#include "base/check.h"
#include "thread/thread_pool.h"

namespace vision::tracking {
namespace {

constexpr float kLost = std::numeric_limits<float>::infinity();

}  // namespace

// Even a zero or negative num_threads leaves one solver, because Track then runs worker 0 on the
// calling thread.
KLTTracker::KLTTracker(const KLTTrackerOptions& options,
                       KLTPyramidFactory* factory)
    : options_(options),
      solvers_(std::max(options.num_threads, 1), KLTSolver(options)),
      previous_(factory->Create()),
      current_(factory->Create()) {}

void KLTTracker::Initialize(const WImageC<uint8_t, 1>& image,
                            const std::vector<features::Feature>& features) {
  current_->Compute(image);
  ResetFeatures(features);
}

void KLTTracker::ResetFeatures(const std::vector<features::Feature>& features) {
  CHECK_GT(current_->NumLevels(), 0) << "KLT not initialized";
  tracks_.clear();
  for (const features::Feature& feature : features) {
    // The error starts infinite although the track is active, as there is no earlier frame to
    // compare with.
    KLTTrack track = {0, true, {}, next_track_id_++, kLost};
    track.positions.reserve(128);
    track.positions.push_back({feature.x, feature.y});
    tracks_.push_back(std::move(track));
  }
  num_active_ = tracks_.size();
}

void KLTTracker::TrackImage(const WImageC<uint8_t, 1>& image) {
  Track(image, nullptr);
  if (options_.duplicate_distance > 0) RemoveDuplicateTracks();
  if (options_.remove_lost_tracks) {
    tracks_.erase(tracks_.begin() + num_active_, tracks_.end());
  }
}

void KLTTracker::Track(const WImageC<uint8_t, 1>& image,
                       const std::vector<ImagePoint>* predictions) {
  CHECK_GT(current_->NumLevels(), 0) << "KLT not initialized";
  CHECK_EQ(image.Width(), current_->Level(0).image.Width())
      << "Dimension mismatch";
  CHECK_EQ(image.Height(), current_->Level(0).image.Height())
      << "Dimension mismatch";
  if (predictions != nullptr) {
    CHECK_EQ(predictions->size(), num_active_)
        << "Number of predictions doesn't match active tracks";
  }
  std::swap(previous_, current_);
  current_->Compute(image);
  next_track_index_ = 0;
  if (options_.num_threads <= 1) {
    TrackWorker(0, predictions);
  } else {
    // The pool lives only in this block and is gone before tracks are reordered, since workers
    // hold references into tracks_.
    ThreadPool pool(options_.num_threads);
    pool.StartWorkers();
    for (int32_t i = 0; i < options_.num_threads; ++i) {
      pool.Schedule(
          NewCallback(this, &KLTTracker::TrackWorker, i, predictions));
    }
  }
  MoveLostTracksBack();
}

void KLTTracker::TrackWorker(int32_t solver_index,
                             const std::vector<ImagePoint>* predictions) {
  KLTSolver& solver = solvers_[solver_index];
  int32_t i;
  // The atomic step gives an index to one worker alone, so the tracks need no lock.
  while ((i = next_track_index_++) < num_active_) {
    KLTTrack& track = tracks_[i];
    const ImagePoint start = track.positions.back();
    const ImagePoint prediction =
        predictions == nullptr ? start : (*predictions)[i];
    ImagePoint position;
    track.active = solver.Track(*previous_, *current_, start, prediction,
                                &position, &track.error);
    if (track.active) {
      track.positions.push_back(position);
    } else {
      track.error = kLost;
    }
  }
}

void KLTTracker::RemoveDuplicateTracks() {
  const float distance = options_.duplicate_distance;
  for (int32_t i = 0; i < num_active_; ++i) {
    const ImagePoint position = tracks_[i].positions.back();
    // Earlier flags are already settled, so a removed point removes no others: with distance 2,
    // points at columns 10, 11.5 and 13 of one row lose just the middle one.
    tracks_[i].active = std::none_of(
        tracks_.begin(), tracks_.begin() + i, [&](const KLTTrack& earlier) {
          const ImagePoint other = earlier.positions.back();
          return earlier.active && std::abs(other.x - position.x) <= distance &&
                 std::abs(other.y - position.y) <= distance;
        });
  }
  MoveLostTracksBack();
}

void KLTTracker::MoveLostTracksBack() {
  for (int32_t i = 0; i < num_active_;) {
    if (tracks_[i].active) {
      ++i;
    } else {
      // i stays put because the track swapped in is still unchecked. If ids 0 and 2 of four are
      // lost, the order becomes 3, 1, 2, 0 with two active.
      std::swap(tracks_[i], tracks_[--num_active_]);
    }
  }
}

}  // namespace vision::tracking
