#ifndef WIRELESS_ANDROID_CAMERA_COMMON_EXTERNAL_LANDMARKS_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_EXTERNAL_LANDMARKS_H_

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "wireless/android/camera/common/data_series.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace common {

// The metadata in which the host sends the face landmarks that it found itself,
// those of one face behind those of the other.
struct ExternalLandmarkSeries {
  const DataSeries<int32_t>& num_landmarks;  // Of each face.
  const DataSeries<float[20]>& xy;           // Interleaved.
  const DataSeries<float[10]>& z;
};

// Gets the landmarks of one face of a frame. `positions` says where the host's
// i-th landmark goes in `landmarks`; one that it does not know goes to 0.
//
// False, leaving `landmarks` alone, unless the host sent `needed_count`
// landmarks for each face and those of this face have found room in the
// metadata.
bool GetExternalLandmarks(const ExternalLandmarkSeries& series,
                          int64_t frame_id, int32_t face_index,
                          const std::unordered_map<int32_t, int32_t>& positions,
                          int32_t needed_count,
                          std::vector<Vector3_32f>* landmarks);

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_EXTERNAL_LANDMARKS_H_
