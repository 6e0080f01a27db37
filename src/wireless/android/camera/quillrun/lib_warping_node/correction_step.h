#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_CORRECTION_STEP_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_CORRECTION_STEP_H_

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/common/warp_mesh.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/orthane/lib_orthane/preview_manager.h"
#include "wireless/android/camera/orthane/live_orthane/live_orthane_processor.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// How the warping node answers frames of the wide-angle camera: with a mesh
// that straightens what the lens bends. Frames without data of the lens are
// only cropped.
class CorrectionStep {
 public:
  // The records belong to the node.
  CorrectionStep(const WarpingProperties* properties,
                 const WarpingMetadata* metadata)
      : properties_(*properties), metadata_(*metadata) {}

  // Whether the lens is known. It stays the same from then on.
  bool IsSetUp() const {
    return preview_manager_ != nullptr && preview_manager_->HasLens();
  }

  // Makes the frame's mesh. The picture becomes `crop_scale` times as large.
  std::vector<float> Run(int64_t frame_id, float crop_scale);

 private:
  // Makes it as soon as the host told all about the lens, and anew if that was
  // none.
  bool HasPreviewManager(int64_t frame_id);

  // The mesh in which faces have their shape, given the one that only
  // straightens the frame.
  common::LookupMesh CorrectFaces(int64_t frame_id,
                                  const common::Vector2_32i& frame_size,
                                  const common::LookupMesh& straightening);
  // Whether the host may have missed a face only for a moment.
  bool IsMiss(int64_t frame_id, const lib_face::FaceInfo& faces);

  const WarpingProperties& properties_;
  const WarpingMetadata& metadata_;

  // Both keep the lens that they were made for.
  std::unique_ptr<orthane::OrthanePreviewManager> preview_manager_;
  std::unique_ptr<orthane::LiveOrthaneProcessor> live_processor_;
  common::Vector2_32i live_frame_size_;  // That it was made for.
  std::string lens_;  // How the host described that of the preview.
  std::vector<lib_face::FaceInfo::Vector4_32f> face_boxes_;  // In its mesh.
  int64_t faces_frame_id_ = 0;  // The last one with so many.
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_CORRECTION_STEP_H_
