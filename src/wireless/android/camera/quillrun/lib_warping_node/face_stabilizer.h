#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FACE_STABILIZER_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FACE_STABILIZER_H_

#include <array>
#include <cstdint>
#include <functional>
#include <memory>

#include "util/task/statusor.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/quillrun/lib_warping_node/external_faces.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// Face-aware stabilisation, as far as the warping node uses it. Tests put a
// recorder in its place.
class FaceStabilizer {
 public:
  // Part of the host's interface, as the property "process".
  enum Mode : uint32_t {
    kExtractFaces = 0,
    kFilterAfterExtraction = 1,
    kExtractAndFilter = 2,
    kCropOnly = 3,
  };

  struct Frame {
    const common::Plane<uint8_t, 1>& luma;  // Empty if the host sent no frame.
    const eis::FrameMetadata& params;
    const RelativeCrop&
        face_crop;  // Where in the picture the faces were found.
    const util::StatusOr<lib_face::FaceInfo>& external_faces;
    Mode mode;
  };

  virtual ~FaceStabilizer() = default;

  // Any thread may call this, also while another is in Process.
  virtual void AddGyroSample(const eis::GyroSample& sample) = 0;

  // The vertices of the grids that Process makes.
  virtual common::Vector2_32i GridSize() const = 0;

  // From now on, faces count only as far as the host sent them.
  virtual void UseGyroOnly() = 0;

  // Fills in what the mode asks for: `compensation`, the 3 x 3 homography that
  // steadies the middle of the frame, `grid`, the warp of each part of it, and
  // `faces`, those that had a say.
  virtual void Process(const Frame& frame, std::array<float, 9>* compensation,
                       eis::VertexGrid* grid, lib_face::FaceInfo* faces) = 0;
};

using FaceStabilizerFactory = std::function<std::unique_ptr<FaceStabilizer>(
    const common::Vector2_32i& frame_size,
    const WarpingProperties& properties)>;

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_FACE_STABILIZER_H_
