#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_LIVE_ORTHANE_LIVE_ORTHANE_PROCESSOR_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_LIVE_ORTHANE_LIVE_ORTHANE_PROCESSOR_H_

#include <memory>
#include <optional>

#include "util/task/status.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/warp_mesh.h"
#include "wireless/android/camera/lib_face/face_info.h"
#include "wireless/android/camera/orthane/lib_orthane/image_buffer_ptr.h"
#include "wireless/android/camera/orthane/live_orthane/live_orthane.pb.h"
#include "wireless/android/camera/orthane/live_orthane/mesh_factory.h"
#include "wireless/android/camera/orthane/modules/face_weight_sampler.h"
#include "wireless/android/camera/orthane/modules/mesh_optimizer.h"
#include "wireless/android/camera/orthane/modules/segmenter.h"

namespace wireless_android_camera {
namespace orthane {

// Gives faces near the edge of wide-angle videos back their shape, which
// perspective stretches. The rest of the picture keeps its straight lines.
//
//   const auto processor = LiveOrthaneProcessor::Create(camera_info, use_case);
//   // For every frame:
//   processor->SetFrameRequest(request);
//   processor->SetFaceInfo(faces);
//   const util::Status status = processor->Process();
//   Show(frame, processor->OutputMesh());
class LiveOrthaneProcessor {
 public:
  // Null, and a line in the log, if there is no such camera or module.
  static std::unique_ptr<LiveOrthaneProcessor> Create(
      const CameraInfo& camera_info, const UseCaseOptions& use_case_options);

  void SetFrameRequest(const FrameRequest& request);

  // Both hold until the next call. Only some segmenters look at the image,
  // which the caller keeps.
  void SetFaceInfo(const lib_face::FaceInfo& faces);
  void SetImage(const ImageBufferPtr& image);

  // INVALID_ARGUMENT for faces in a frame that the camera cannot have taken,
  // INTERNAL before the first SetFaceInfo. The mesh moves nothing then.
  util::Status Process();

  // In pixels of the camera's image; moves nothing before the first Process.
  const common::LookupMesh& OutputMesh() const { return output_mesh_; }

 private:
  LiveOrthaneProcessor(const CameraInfo& camera_info,
                       const UseCaseOptions& use_case_options);
  util::Status Initialize();

  LiveOrthaneProcessorOptions options_;
  FrameRequest frame_request_;
  std::optional<ImageBufferPtr> image_;
  std::optional<lib_face::FaceInfo> external_faces_;

  common::LookupMesh initial_mesh_;
  std::optional<common::LookupMesh> target_mesh_;  // Of the frame request.
  common::LookupMesh output_mesh_;

  MeshFactory mesh_factory_;
  std::unique_ptr<Segmenter> segmenter_;
  std::unique_ptr<FaceWeightSampler> weight_sampler_;
  std::unique_ptr<MeshOptimizer> optimizer_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_LIVE_ORTHANE_LIVE_ORTHANE_PROCESSOR_H_
