/*
 * Sorts the frames of a video into those to denoise and those only to copy, and tells whether the
 * earlier frames are of use. Select joins three answers: IsInNeed looks at the frame's rate and
 * the camera's own noise reduction, HasTime at the average that AddRuntime renews, and Select
 * itself at gaps between start times. Ids and the last denoised start are kept from call to call,
 * so frames have to come in order.
 */
#include "wireless/android/camera/quillrun/lib_llv_node/frame_selector.h"

#include <algorithm>

#include "base/log.h"
#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// Frames at 30 per second have more, those at 60 have less.
constexpr int64_t kMinIntervalNs = 30000000;
// Over two frames, or since the last denoised one. Frames at 10 per second
// never come quite evenly.
constexpr int64_t kMaxGapNs = 210000000;

constexpr int32_t kRuntimesPerAverage = 60;
constexpr int64_t kRuntimeBudgetUs = 33000;
// After so many frames, the fuse does not even wait for the next one.
constexpr int64_t kLongVideo = 7200;

// The host may send any times.
int64_t Interval(const std::optional<int64_t>& from,
                 const std::optional<int64_t>& to, int64_t if_unknown) {
  if (!from || !to) return if_unknown;
  // Unsigned subtraction wraps where a signed one would overflow, which is undefined: from
  // INT64_MAX to INT64_MIN gives 1. Times that run backwards give a negative interval.
  return static_cast<int64_t>(static_cast<uint64_t>(*to) -
                              static_cast<uint64_t>(*from));
}

}  // namespace

FrameSelector::Decision FrameSelector::Select(int64_t frame_id,
                                              const Timing& timing,
                                              int32_t fuse) {
  const bool starts_video =
      !last_frame_id_ || !FrameIds::AreOfOneVideo(*last_frame_id_, frame_id);
  last_frame_id_ = frame_id;
  if (starts_video) first_frame_id_ = frame_id;
  // Counted by ids, since the host may also give times from before this video. If it starts at
  // frame 3, frame 5 is the first with two before it.
  const bool has_two_before = frame_id - first_frame_id_ >= 2;

  const auto& [start, previous_start, second_last_start] = timing.start;
  const bool is_in_need = IsInNeed(frame_id, timing, starts_video);
  // HasTime stands first so that it runs for frames that need no denoising too, and IsInNeed has
  // already run, so neither misses a frame it may have to log.
  const bool denoise = HasTime(frame_id, fuse) && is_in_need;
  const bool skipped_last =
      has_two_before &&
      Interval(second_last_start, previous_start, INT64_MAX) < kMinIntervalNs;
  const bool after_gap =
      has_two_before && Interval(second_last_start, start, 0) > kMaxGapNs;
  // Has to be worked out before last_denoised_start_ is renewed below, or the interval would be 0
  // for the frame itself.
  const bool remembers_old_scene =
      Interval(last_denoised_start_, start, 0) > kMaxGapNs;
  if (is_slow_.Check(frame_id, after_gap)) {
    LOG(INFO) << "Frame " << frame_id
              << " is only copied: the second last one came "
              << Interval(second_last_start, start, 0)
              << " ns earlier, and more than " << kMaxGapNs
              << " let too much change.";
  }
  if (denoise && !after_gap) last_denoised_start_ = start;
  return {denoise && !after_gap,
          denoise && (starts_video || skipped_last || remembers_old_scene)};
}

bool FrameSelector::IsInNeed(int64_t frame_id, const Timing& timing,
                             bool starts_video) {
  int64_t interval_ns = timing.duration.value_or(INT64_MAX);
  if (!starts_video) {
    // The shorter of duration and distance counts. A first frame has only its duration, as the one
    // before belongs to another video.
    interval_ns = std::min(
        interval_ns, Interval(timing.start[1], timing.start[0], INT64_MAX));
  }
  const bool is_fast = interval_ns <= kMinIntervalNs;
  if (is_fast_.Check(frame_id, is_fast)) {
    LOG(INFO) << "Frame " << frame_id << " is only copied: it comes after "
              << interval_ns << " ns, and up to " << kMinIntervalNs
              << " leave no time.";
  }
  const uint32_t mode = timing.noise_reduction_mode.value_or(2);
  if (has_other_denoiser_.Check(frame_id, mode <= 1)) {
    LOG(INFO) << "Frame " << frame_id
              << " is only copied: noise_reduction_mode is " << mode
              << ", not above 1.";
  }
  return !is_fast && mode > 1;
}

// Whether denoising is fast enough to go on.
bool FrameSelector::HasTime(int64_t frame_id, int32_t fuse) {
  if (over_budget_) return fuse != kStop;
  // kIgnore leaves over_budget_ unset, so a later change to kWarn or kStop still logs the error.
  if (average_runtime_us_ <= kRuntimeBudgetUs || fuse < kWarn) return true;
  over_budget_ = true;
  LOG(ERROR) << "Average runtime over budget: " << average_runtime_us_ * 0.001f
             << "ms.";
  // Otherwise it stops with the next frame.
  if (fuse != kStop || frame_id <= kLongVideo) return true;
  LOG(INFO) << "Disable LLV.";
  return false;
}

void FrameSelector::AddRuntime(int64_t runtime_us) {
  total_runtime_us_ += runtime_us;
  // Until 60 runtimes are in, the old average holds, at first 0. After a round of 33000 us, 59 of
  // 33001 change nothing; the 60th lifts the average to 33001, just over the budget.
  if (++num_runtimes_ < kRuntimesPerAverage) return;
  average_runtime_us_ = total_runtime_us_ / kRuntimesPerAverage;
  num_runtimes_ = 0;
  total_runtime_us_ = 0;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
