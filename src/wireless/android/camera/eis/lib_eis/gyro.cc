/*
 * Integrates angular velocities into orientations, one sample at a time, and interpolates between
 * them on request. A new sample is first judged by its timestamp; Begin then starts the streams
 * with it, or Append continues them. Append integrates the sample, renews the mean axis, feeds the
 * decomposed buffer and only then stores the sample and advances the clock that waiting threads
 * watch. Queries read the two buffers and change nothing. They need a timestamp that the full
 * buffer covers, so callers wait for the clock first.
 */
#include "wireless/android/camera/eis/lib_eis/gyro.h"

#include <algorithm>
#include <utility>

#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "wireless/android/camera/eis/lib_eis/device.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using common::Vector2_32f;
using common::Vector3_32f;

constexpr int64_t kAveragingNs = 1000000000;
// After a refused sample, others are refused without a word for so long.
constexpr int64_t kSilenceNs = 1000000000;
constexpr float kSecondsPerNanosecond = 1e-9f;
constexpr float kShortestAxis = 1e-6f;

Vector3_32f AngularVelocity(const GyroSample& sample) {
  return {sample.x, sample.y, sample.z};
}

// The orientation at a sample's time, from the one before it.
Quaternion Integrate(const GyroSample& previous, const Vector3_32f& velocity,
                     int64_t timestamp_ns) {
  // The new turn multiplies from the left because it happens about the camera's present axes,
  // after the previous rotation. Normalizing at each step keeps rounding errors from adding up
  // over thousands of products.
  const float seconds = NanosecondsBetween(previous.timestamp, timestamp_ns) *
                        kSecondsPerNanosecond;
  return Normalized(QuaternionMultiply(
      AngularVelocityToQuaternion(velocity, seconds), previous.rotation));
}

// Where samples were lost before the next one, the camera is taken to have
// turned at the mean of both speeds.
GyroSample AcrossGap(const GyroSample& last, GyroSample next) {
  constexpr int64_t kLongestIntervalNs = 30000000;  // Of any phone's gyro.
  // A sample's speed counts for the whole interval before it, so after a long gap one fast sample
  // would turn the camera too far. With speeds 0 and 0.2 rad/s, 40 ms apart, the turn is 0.004 rad
  // and not 0.008.
  if (next.timestamp - last.timestamp > kLongestIntervalNs) {
    next.x = (last.x + next.x) / 2;
    next.y = (last.y + next.y) / 2;
    next.z = (last.z + next.z) / 2;
  }
  return next;
}

int IndexAtOrAfter(const common::RingBuffer<GyroSample>& buffer,
                   int64_t timestamp_ns) {
  GyroSample key;
  key.timestamp = timestamp_ns;
  // The maximum keeps the upper bound from becoming -1 in an empty buffer.
  return buffer.LowerBound(key, 0, std::max(buffer.Size() - 1, 0));
}

// Needs at least one sample. A time before the oldest one gets the oldest rotation and an error in
// the log.
Quaternion RotationAt(const common::RingBuffer<GyroSample>& buffer,
                      int64_t timestamp_ns) {
  const int end = IndexAtOrAfter(buffer, timestamp_ns);
  const GyroSample& later = buffer.At(end);
  if (later.timestamp == timestamp_ns) return later.rotation;
  if (end == 0) {
    LOG(ERROR) << "SlerpWithRange got invalid start/end index: " << end - 1
               << ", " << end;
    return later.rotation;
  }
  const GyroSample& earlier = buffer.At(end - 1);
  // For samples at 10 and 15 ms, a request for 12 ms gives t = 0.4. The exact match above has
  // already returned, so the divisor is not zero here.
  const float t = NanosecondsBetween(earlier.timestamp, timestamp_ns) /
                  NanosecondsBetween(earlier.timestamp, later.timestamp);
  return Slerp(earlier.rotation, later.rotation, t, later.rotation);
}

}  // namespace

Quaternion AngularVelocityToQuaternion(const Vector3_32f& velocity,
                                       float seconds) {
  const float speed = Length(velocity);
  // Without motion there is no axis to normalize. Any unit axis will do then, as the angle is
  // close to zero too, and the division by zero is avoided.
  const Vector3_32f axis =
      speed < kShortestAxis ? Vector3_32f{1, 0, 0} : velocity / speed;
  Quaternion rotation;
  AxisAngleToQuaternion(axis, speed * seconds, &rotation);
  return rotation;
}

Quaternion ProjectOnAxis(const Quaternion& rotation,
                         const Vector3_32f& direction) {
  Vector3_32f axis;
  float angle;
  QuaternionToAxisAngle(rotation, &axis, &angle);
  // Treats axis times angle as a vector and keeps its component along the direction, which must
  // have length 1. A turn of 0.2 rad about y, projected on (0, 0.6, 0.8), leaves 0.12 rad. A zero
  // direction gives no rotation.
  return AngularVelocityToQuaternion(direction * (Dot(axis, direction) * angle),
                                     1);
}

void MapGyroAxes(GyroSample* sample, int camera_id) {
  const bool mirrored =
      camera_id == kSelfieCamera || camera_id == kWideAngleCamera;
  // An unknown camera is reported but still mapped, in the same way as the rear one.
  if (camera_id != kRearCamera && !mirrored) {
    LOG(ERROR) << "No gyro mapping method for camera " << camera_id;
  }
  const float sign = mirrored ? -1.0f : 1.0f;
  // The copy is needed because x is overwritten before y takes its old value. (1, 2, 3) becomes
  // (2, 1, 3), or (-2, 1, -3) if mirrored.
  const Vector3_32f velocity = AngularVelocity(*sample);
  sample->x = velocity.y() * sign;
  sample->y = velocity.x();
  sample->z = velocity.z() * sign;
}

GyroQueue::GyroQueue(int capacity)
    : gyro_buffer_(capacity), decomposed_buffer_(capacity) {}

bool GyroQueue::ProcessAndEnqueGyro(const GyroSample& sample,
                                    int64_t lookahead_ns) {
  const bool first = gyro_buffer_.Size() == 0;
  // No clock runs below 0, where also differences could overflow.
  const int64_t last_ns = first ? -1 : gyro_buffer_.Back().timestamp;
  if (first && sample.timestamp > last_ns) {
    Begin(sample, lookahead_ns);
    return true;
  }
  // Negative times are turned away before the guard sees them. This also covers a negative sample
  // in an empty queue, so the cases that read the last sample find one.
  const auto verdict = sample.timestamp < 0
                           ? JumpGuard<GyroSample>::kRefused
                           : jump_guard_.Judge(last_ns, sample);
  switch (verdict) {
    case JumpGuard<GyroSample>::kFollows:
      return Append(AcrossGap(gyro_buffer_.Back(), sample), lookahead_ns);
    case JumpGuard<GyroSample>::kBeginsAnew:
      LOG(WARNING) << "The gyro's clock jumped from " << last_ns << " to "
                   << sample.timestamp;
      // The sample that the guard held back becomes the new first one, and the present sample,
      // which confirmed the jump, is integrated from there.
      Begin(jump_guard_.first(), lookahead_ns);
      return Append(sample, lookahead_ns);
    case JumpGuard<GyroSample>::kRefused:
      break;
  }
  // Hosts may send the last samples of each frame with the next one, too.
  const std::optional<int64_t> last_refusal_ns =
      std::exchange(last_refusal_ns_, last_ns);
  // Silence is measured between the newest accepted timestamps, and each refusal renews it, logged
  // or not. Refusals at 5.0, 5.8 and 6.6 s log once; the next at 7.7 s logs again, 1.1 s after the
  // last.
  if (last_refusal_ns && last_ns - *last_refusal_ns <= kSilenceNs) return false;
  LOG(ERROR) << "GyroQueue::ProcessAndEnqueGyro(): gyro sample timestamp "
             << sample.timestamp
             << (sample.timestamp > last_ns ? " is much later than last one "
                                            : " is less than or equal to last "
                                              "one ")
             << last_ns << " in queue";
  return false;
}

// Restarts both streams at a sample but carries their last orientations over, so these must be
// read before the buffers are cleared. The first sample's velocity is not integrated, since no
// interval leads up to it.
void GyroQueue::Begin(const GyroSample& first, int64_t lookahead_ns) {
  if (gyro_buffer_.Size() > 0) {
    first_rotation_ = gyro_buffer_.Back().rotation;
  }
  if (decomposed_buffer_.Size() > 0) {
    first_decomposed_rotation_ = decomposed_buffer_.Back().rotation;
  }
  gyro_buffer_.Clear();
  decomposed_buffer_.Clear();
  average_sum_ = {};
  average_count_ = 0;
  average_start_ns_ = -1;
  lookahead_timestamp_ns_ = -1;
  // Timestamps from before the restart can't be compared with those after it.
  last_refusal_ns_.reset();

  GyroSample start = first;
  start.rotation = first_rotation_;
  gyro_buffer_.Push(start);
  // With a look-ahead the decomposed buffer stays empty until the next Append fills it.
  if (lookahead_ns == 0) {
    start.rotation = first_decomposed_rotation_;
    decomposed_buffer_.Push(start);
  }
  first_timestamp_ns_ = first.timestamp;
  clock_.Advance(first.timestamp);
}

bool GyroQueue::Append(const GyroSample& sample, int64_t lookahead_ns) {
  GyroSample integrated = sample;
  integrated.rotation =
      Integrate(gyro_buffer_.Back(), AngularVelocity(sample), sample.timestamp);

  // The sample in hand is not stored yet, so this mean ends with the one before it.
  mean_axis_ = UpdateMeanAxis();
  if (lookahead_ns == 0) {
    Decompose(sample);
  } else if (lookahead_timestamp_ns_ == -1) {
    // The starting entry bears this sample's own time. When the sample is decomposed later, it
    // spans no time from there and adds no turn.
    lookahead_timestamp_ns_ = sample.timestamp;
    GyroSample start = sample;
    start.rotation = first_decomposed_rotation_;
    decomposed_buffer_.Push(start);
  } else if (!DecomposeUpTo(sample.timestamp, lookahead_ns)) {
    return false;
  }
  gyro_buffer_.Push(integrated);
  // Comes after the push, so that a thread released by the clock finds the sample in the buffer.
  clock_.Advance(sample.timestamp);
  return true;
}

Vector3_32f GyroQueue::UpdateMeanAxis() {
  const GyroSample& last = gyro_buffer_.Back();
  average_sum_ += AngularVelocity(last).Cast<double>();
  ++average_count_;
  if (average_start_ns_ == -1) {
    average_start_ns_ = last.timestamp;
  } else if (last.timestamp - average_start_ns_ > kAveragingNs) {
    const int oldest = IndexAtOrAfter(gyro_buffer_, average_start_ns_);
    // What is subtracted must be exactly what was once added, so a neighbour in time won't do.
    if (gyro_buffer_.At(oldest).timestamp != average_start_ns_) {
      LOG(ERROR) << "Can't find valid gyro data for running avg";
    } else {
      average_sum_ -= AngularVelocity(gyro_buffer_.At(oldest)).Cast<double>();
      --average_count_;
      const int next = std::min(oldest + 1, gyro_buffer_.Size() - 1);
      average_start_ns_ = gyro_buffer_.At(next).timestamp;
    }
  }
  if (average_count_ < 1) return Vector3_32f::Zero();
  const Vector3_32f average =
      (average_sum_ / static_cast<double>(average_count_)).Cast<float>();
  const float length = Length(average);
  // A zero axis makes every projection on it zero, so the decomposed orientation rests while the
  // mean speed is negligible.
  return length > kShortestAxis ? average / length : Vector3_32f::Zero();
}

bool GyroQueue::DecomposeUpTo(int64_t timestamp_ns, int64_t lookahead_ns) {
  if (timestamp_ns - lookahead_timestamp_ns_ < lookahead_ns) return true;
  int next = IndexAtOrAfter(gyro_buffer_, lookahead_timestamp_ns_);
  if (next >= gyro_buffer_.Size() ||
      gyro_buffer_.At(next).timestamp != lookahead_timestamp_ns_) {
    LOG(ERROR) << "Can't find valid gyro data for caluclating decomposed data "
                  "in lookahead mode";
    return false;
  }
  // With a look-ahead of 100 ms and samples every 5 ms, a sample at 300 ms decomposes the one at
  // 200 ms and stops at 205 ms, which is only 95 ms old.
  while (timestamp_ns - lookahead_timestamp_ns_ >= lookahead_ns) {
    Decompose(gyro_buffer_.At(next));
    ++next;
    // The stored samples are used up. Next in line is the one that Append is about to push, known
    // here by its timestamp alone.
    if (next == gyro_buffer_.Size()) {
      lookahead_timestamp_ns_ = timestamp_ns;
      break;
    }
    lookahead_timestamp_ns_ = gyro_buffer_.At(next).timestamp;
  }
  return true;
}

void GyroQueue::Decompose(const GyroSample& sample) {
  const Vector3_32f velocity = AngularVelocity(sample);
  // About the axis (0, 1, 0), a velocity of (0.1, 0.3, 0) keeps (0, 0.3, 0). The sign of the axis
  // cancels out, as it enters twice.
  const Vector3_32f part = mean_axis_ * Dot(velocity, mean_axis_);
  decomposed_buffer_.Push(
      {part.x(), part.y(), part.z(), sample.timestamp,
       Integrate(decomposed_buffer_.Back(), part, sample.timestamp)});
}

// Needs a filled decomposed buffer and a time that the full buffer covers.
Quaternion GyroQueue::DecomposedRotationAt(int64_t timestamp_ns) const {
  const GyroSample& last = decomposed_buffer_.Back();
  if (timestamp_ns <= last.timestamp) {
    // With a look-ahead, the second sample is the first that is decomposed.
    return RotationAt(
        decomposed_buffer_,
        std::max(timestamp_ns, decomposed_buffer_.At(0).timestamp));
  }
  // Past the last decomposed sample, the full turn since then is projected on the present mean
  // axis and added on. If decomposing has reached 200 ms and 280 ms is asked for, this covers the
  // 80 ms between.
  const Quaternion since = QuaternionMultiply(
      RotationAt(gyro_buffer_, timestamp_ns),
      QuaternionInverse(RotationAt(gyro_buffer_, last.timestamp)));
  return QuaternionMultiply(ProjectOnAxis(since, mean_axis_), last.rotation);
}

bool GyroQueue::BlockTillTimeWithTimeout(int64_t timestamp_ns,
                                         int64_t timeout_ms) {
  // Looks at the clock and not at the buffers, so it can run beside a thread that enqueues.
  if (clock_.WaitUntil(timestamp_ns, timeout_ms)) return true;
  LOG(INFO) << "GyroQueue::BlockTillTimeWithTimeout(): timeout in "
            << timeout_ms << " milliseconds";
  return false;
}

bool GyroQueue::IsTimestampValid(int64_t timestamp_ns,
                                 bool need_decomposed) const {
  if (timestamp_ns < 0) {
    VLOG(2) << "timestamp must be non-negative.";
    return false;
  }
  if (gyro_buffer_.Size() == 0) {
    VLOG(2) << "no gyro data has been enqued yet.";
    return false;
  }
  const bool covered = gyro_buffer_.At(0).timestamp <= timestamp_ns &&
                       timestamp_ns <= gyro_buffer_.Back().timestamp;
  // One decomposed sample is enough, because DecomposedRotationAt clamps earlier times and extends
  // to later ones.
  if (covered && (!need_decomposed || decomposed_buffer_.Size() > 0)) {
    return true;
  }
  VLOG(2) << "timestamp " << timestamp_ns
          << " ns is not in the range of buffer";
  return false;
}

bool GyroQueue::GetQuaternion(int64_t timestamp_ns, Quaternion* rotation,
                              Quaternion* decomposed_rotation) const {
  if (!IsTimestampValid(timestamp_ns, decomposed_rotation != nullptr)) {
    // Frames from before the first sample are normal at the start, so they fail without an error.
    if (HasStartedBy(timestamp_ns)) {
      LOG(ERROR) << "timestamp " << timestamp_ns << " invalid";
    }
    return false;
  }
  *rotation = RotationAt(gyro_buffer_, timestamp_ns);
  if (decomposed_rotation != nullptr) {
    *decomposed_rotation = DecomposedRotationAt(timestamp_ns);
  }
  return true;
}

// Undoes the first orientation, then applies the second. The times may come in either order;
// swapping them gives the inverse.
bool GyroQueue::GetRelativeRotation(int64_t from_ns, int64_t to_ns,
                                    Quaternion* rotation) const {
  Quaternion from, to;
  if (!GetQuaternion(from_ns, &from, nullptr) ||
      !GetQuaternion(to_ns, &to, nullptr)) {
    return false;
  }
  *rotation = QuaternionMultiply(to, QuaternionInverse(from));
  return true;
}

bool GyroQueue::GetProjectionMatrix(
    int64_t timestamp_ns, float focal_length,
    const Vector2_32f& principal_point,
    HomographyTransform* projection_matrix) const {
  CHECK(projection_matrix != nullptr);
  HomographyTransform intrinsic;
  if (!intrinsic.Set({focal_length, 0, principal_point.x(),  //
                      0, focal_length, principal_point.y(),  //
                      0, 0, 1})) {
    LOG(ERROR) << "error setting intrinsic_mat";
    return false;
  }
  Quaternion orientation;
  if (!GetQuaternion(timestamp_ns, &orientation, nullptr)) {
    LOG(ERROR) << "error getting quat at time " << timestamp_ns;
    return false;
  }
  float rotation[9];
  QuaternionToRotationMatrix(orientation, rotation);
  if (!projection_matrix->Set(rotation)) {
    LOG(ERROR) << "error setting projection_matrix";
    return false;
  }
  // Rotation acts first, then the intrinsic matrix. Without any rotation, the direction (0, 0, 1)
  // lands on the principal point.
  projection_matrix->PreMultiply(intrinsic);
  return true;
}

std::vector<GyroSample> GyroQueue::GetSamplesInRange(int64_t begin_ns,
                                                     int64_t end_ns) const {
  std::vector<GyroSample> samples;
  if (begin_ns >= end_ns) return samples;
  if (gyro_buffer_.Size() == 0) {
    LOG(ERROR) << "gyro buffer is empty.";
    return samples;
  }
  // The half-open range lets adjoining calls share no sample: of samples at 10, 15 and 20 ms, the
  // range from 10 to 20 ms yields the first two.
  for (int i = IndexAtOrAfter(gyro_buffer_, begin_ns);
       i < gyro_buffer_.Size() && gyro_buffer_.At(i).timestamp < end_ns; ++i) {
    samples.push_back(gyro_buffer_.At(i));
  }
  return samples;
}

}  // namespace eis
}  // namespace wireless_android_camera
