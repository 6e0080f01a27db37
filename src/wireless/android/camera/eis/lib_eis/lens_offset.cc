/*
 * Keeps the latest lens offsets in a ring buffer, in order of time, and answers for instants
 * between them by linear interpolation. Enqueue() converts each sample, lets jump_guard_ judge
 * whether it can follow the newest one, stores it and then advances clock_, on which
 * BlockTillTimeWithTimeout() waits. The readers rely on rising timestamps: the first and last
 * entries bound the covered time, and LowerBound() finds the neighbours of an instant.
 */
#include "wireless/android/camera/eis/lib_eis/lens_offset.h"

#include "base/log.h"
#include "base/vlog.h"

namespace wireless_android_camera {
namespace eis {
namespace {

constexpr int kCapacity = 10000;

common::Vector2_32f Offset(const LensOffsetSample& sample) {
  return {sample.x, sample.y};
}

}  // namespace

LensOffsetQueue::LensOffsetQueue() : lens_offset_buffer_(kCapacity) {}

void LensOffsetQueue::Enqueue(const LensOffsetSample& raw,
                              const LensOffsetSample& conversion) {
  LensOffsetSample sample;
  sample.x = raw.x * conversion.x;
  sample.y = raw.y * conversion.y;
  // The host may send any timestamp; a wrapped one is as useless, but harmless.
  sample.timestamp =
      static_cast<int64_t>(static_cast<uint64_t>(raw.timestamp) -
                           static_cast<uint64_t>(conversion.timestamp));
  // An empty buffer has no newest time to judge against, so the first sample goes in whatever its
  // timestamp.
  if (lens_offset_buffer_.Size() > 0) {
    const int64_t newest_ns = lens_offset_buffer_.Back().timestamp;
    switch (jump_guard_.Judge(newest_ns, sample)) {
      case JumpGuard<LensOffsetSample>::kFollows:
        break;
      case JumpGuard<LensOffsetSample>::kRefused:
        VLOG(1) << "no lens offset at " << sample.timestamp
                << " ns can follow the one at " << newest_ns << " ns";
        return;
      case JumpGuard<LensOffsetSample>::kBeginsAnew:
        LOG(WARNING) << "The lens's clock jumped from " << newest_ns << " to "
                     << sample.timestamp;
        // The old entries belong to another clock and would break the rising order. The sample
        // held back earlier goes in first and the present one follows below, so the new clock
        // starts with two samples to interpolate between.
        lens_offset_buffer_.Clear();
        lens_offset_buffer_.Push(jump_guard_.first());
        break;
    }
  }
  lens_offset_buffer_.Push(sample);
  // Comes after the push, so that a waiter who is let through finds the sample in the buffer.
  // Refused samples return earlier and leave the clock alone.
  clock_.Advance(sample.timestamp);
  logged_missing_ = false;
}

bool LensOffsetQueue::BlockTillTimeWithTimeout(int64_t timestamp_ns,
                                               int64_t timeout_ms) {
  if (clock_.WaitUntil(timestamp_ns, timeout_ms)) return true;
  LOG(INFO) << "LensOffsetQueue::BlockTillTimeWithTimeout(): timeout in "
            << timeout_ms << " milliseconds";
  return false;
}

bool LensOffsetQueue::HasSamplesNear(int64_t timestamp_ns) const {
  constexpr int64_t kNearNs = 1000000000;
  return lens_offset_buffer_.Size() > 0 &&
         lens_offset_buffer_.At(0).timestamp <= timestamp_ns + kNearNs &&
         lens_offset_buffer_.Back().timestamp >= timestamp_ns - kNearNs;
}

bool LensOffsetQueue::IsTimestampValid(int64_t timestamp_ns) const {
  if (timestamp_ns < 0) {
    VLOG(2) << "timestamp must be non-negative.";
    return false;
  }
  if (lens_offset_buffer_.Size() == 0) {
    VLOG(2) << "no lens offset data has been enqued yet.";
    return false;
  }
  if (lens_offset_buffer_.At(0).timestamp <= timestamp_ns &&
      timestamp_ns <= lens_offset_buffer_.Back().timestamp) {
    return true;
  }
  VLOG(2) << "timestamp " << timestamp_ns
          << " ns is not in the range of buffer";
  return false;
}

bool LensOffsetQueue::GetLensOffset(int64_t timestamp_ns,
                                    common::Vector2_32f* offset) const {
  if (!IsTimestampValid(timestamp_ns)) {
    if (lens_offset_buffer_.Size() == 0) return false;
    const LensOffsetSample& newest = lens_offset_buffer_.Back();
    // exchange() reads and sets the flag in one step, so only one of several readers logs.
    if (!logged_missing_.exchange(true)) {
      const int64_t excess =
          static_cast<int64_t>(static_cast<uint64_t>(timestamp_ns) -
                               static_cast<uint64_t>(newest.timestamp));
      LOG(ERROR) << "timestamp " << timestamp_ns << " invalid. (" << excess
                 << " ns away from the latest one)";
    }
    *offset = Offset(
        timestamp_ns > newest.timestamp ? newest : lens_offset_buffer_.At(0));
    return false;
  }
  const int later_index = lens_offset_buffer_.LowerBound(
      {0, 0, timestamp_ns}, 0, lens_offset_buffer_.Size() - 1);
  const LensOffsetSample& later = lens_offset_buffer_.At(later_index);
  if (later.timestamp == timestamp_ns) {
    *offset = Offset(later);
    return true;
  }
  // The index is at least 1 here: the first sample is not later than the instant, and an exact
  // match has already returned.
  const LensOffsetSample& earlier = lens_offset_buffer_.At(later_index - 1);
  // The share of the later sample: between samples at 100 and 200, an instant at 125 gives 0.25.
  const float weight = NanosecondsBetween(earlier.timestamp, timestamp_ns) /
                       NanosecondsBetween(earlier.timestamp, later.timestamp);
  *offset = Offset(earlier) * (1 - weight) + Offset(later) * weight;
  return true;
}

}  // namespace eis
}  // namespace wireless_android_camera
