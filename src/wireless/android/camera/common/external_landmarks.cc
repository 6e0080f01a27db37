/*
 * Copies one face's landmarks from the host's metadata for a frame into the order that the caller
 * wants. The checks all come before the first write to the output, and each refusal logs one
 * warning.
 */
#include "wireless/android/camera/common/external_landmarks.h"

#include "base/log.h"

namespace wireless_android_camera {
namespace common {
namespace {

// Must match the array sizes of the series: 10 values of z, and 20 of xy at two per landmark.
constexpr int64_t kMaxLandmarks = 10;  // Of all faces of a frame.

}  // namespace

bool GetExternalLandmarks(const ExternalLandmarkSeries& series,
                          int64_t frame_id, int32_t face_index,
                          const std::unordered_map<int32_t, int32_t>& positions,
                          int32_t needed_count,
                          std::vector<Vector3_32f>* landmarks) {
  const int32_t* const count = series.num_landmarks.Read(frame_id);
  if (count == nullptr || *count != needed_count) {
    LOG(WARNING) << "Indices of the external landmarks from face detection and "
                    "the needed landmarks mismatch.";
    return false;
  }
  const auto* const xy = series.xy.Read(frame_id);
  const auto* const z = series.z.Read(frame_id);
  if (xy == nullptr || z == nullptr) {
    LOG(WARNING) << "No external landmarks for frame " << frame_id << ".";
    return false;
  }
  // Widened before multiplying, since 6 landmarks and face 2147483647 give 12884901882, which
  // overflows 32 bits.
  const int64_t first = int64_t{needed_count} * face_index;
  // With 6 landmarks per face, face 1 would need 6 to 11, but the arrays end at 9.
  if (first < 0 || first + needed_count > kMaxLandmarks) {
    LOG(WARNING) << "No room for external landmarks of face " << face_index
                 << ".";
    return false;
  }

  // Positions must lie below `needed_count`, the new size. If several landmarks go to 0, the last
  // one stays.
  landmarks->resize(needed_count);
  for (int32_t i = 0; i < needed_count; ++i) {
    const auto position = positions.find(i);
    const int64_t k = first + i;
    (*landmarks)[position == positions.end() ? 0 : position->second] = {
        (*xy)[2 * k], (*xy)[2 * k + 1], (*z)[k]};
  }
  return true;
}

}  // namespace common
}  // namespace wireless_android_camera
