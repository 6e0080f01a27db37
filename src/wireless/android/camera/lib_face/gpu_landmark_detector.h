#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_GPU_LANDMARK_DETECTOR_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_GPU_LANDMARK_DETECTOR_H_

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/common/gl/egl_context.h"
#include "wireless/android/camera/common/gl/gl_buffer.h"
#include "wireless/android/camera/common/gl/gl_texture.h"
#include "wireless/android/camera/common/gl/texture_pool.h"
#include "wireless/android/camera/lib_face/landmark_detector.h"
#include "wireless/android/camera/lib_face/tensor_reader.h"

namespace wireless_android_camera {
namespace lib_face {

// A neural network on the GPU that finds landmarks in a small grey image. Lives
// in the GL context that was current when it was made.
class LandmarkNetwork {
 public:
  virtual ~LandmarkNetwork() = default;

  virtual common::Vector2_32i InputSize() const = 0;
  virtual int32_t NumLandmarks() const = 0;

  // Looks at a region of the image. False, and an error in the log, if the GPU
  // refuses.
  virtual bool Run(const common::gl::Texture2D& image,
                   const common::RotatedRectangle& region) = 0;

  // Begins with x and y of each landmark, in pixels of the input.
  virtual const common::gl::ShaderStorageBuffer& Output() const = 0;
};

// What all detectors on the GPU share. They work in a GL context of their own,
// whatever is current on the calling thread, and read the image where it is: it
// must lie in ION memory that was flushed after the CPU wrote it.
class GpuLandmarkDetector : public LandmarkDetector {
 public:
  GpuLandmarkDetector() = default;
  ~GpuLandmarkDetector() override;
  GpuLandmarkDetector(const GpuLandmarkDetector&) = delete;
  GpuLandmarkDetector& operator=(const GpuLandmarkDetector&) = delete;

  // False if the network is missing. Then no landmarks are ever found.
  bool initialized() const { return gpu_.has_value(); }

  bool DetectLandmarks(const common::Plane<uint8_t, 1>& image,
                       const common::RotatedRectangle& face_region,
                       std::vector<common::Vector3_32f>* landmarks) override;

 protected:
  using NetworkFactory = std::function<std::unique_ptr<LandmarkNetwork>()>;

  // Calls the factory in the detector's GL context. It gives null if there is
  // no network.
  bool Initialize(const common::EmbeddedFile* repository,
                  const std::vector<uint8_t>& reader_binary,
                  const NetworkFactory& make_network);

  const common::EglContext& egl_context() const { return egl_context_; }
  const TensorReader& reader() const { return gpu_->reader; }

 private:
  // Keeps the ION library open.
  struct IonUser {
    IonUser();
    ~IonUser();
  };

  // What lives in the context.
  struct Gpu {
    explicit Gpu(const common::EmbeddedFile* repository) : reader(repository) {}

    const IonUser ion;
    common::gl::SharedAionTexturePool images;
    std::unique_ptr<LandmarkNetwork> network;
    TensorReader reader;
  };

  bool RunNetwork(const common::Plane<uint8_t, 1>& image,
                  const common::RotatedRectangle& face_region);

  common::EglContext egl_context_;
  std::optional<Gpu> gpu_;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_GPU_LANDMARK_DETECTOR_H_
