/*
 * Runs a landmark network on a grey image that the GPU reads in place, and turns its output into
 * landmarks of that image. Initialize builds the texture pool, the network and the reader in the
 * detector's own GL context. DetectLandmarks makes that context current, wraps the image in a
 * texture, runs the network and reads the positions back. Both the destructor and DetectLandmarks
 * go by whether gpu_ has a value, so a failed setup must leave it empty.
 */
#include "wireless/android/camera/lib_face/gpu_landmark_detector.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "base/log.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/lib_face/face_region.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

constexpr int32_t kLumaFormat = 0x10D;  // A HAL format.

}  // namespace

// Gpu declares its IonUser first, so ION is opened before the texture pool is made and closed
// after the pool is destroyed.
GpuLandmarkDetector::IonUser::IonUser() { aion::Init(); }
GpuLandmarkDetector::IonUser::~IonUser() { aion::Deinit(); }

GpuLandmarkDetector::~GpuLandmarkDetector() {
  if (!initialized()) return;
  // GL would look for the objects' names in the caller's context.
  const common::EglContextScope scope(&egl_context_, /*timed=*/false);
  // Members are destroyed after the body, when the scope has already ended, so this can't be left
  // to them.
  gpu_.reset();
}

bool GpuLandmarkDetector::Initialize(const common::EmbeddedFile* repository,
                                     const std::vector<uint8_t>& reader_binary,
                                     const NetworkFactory& make_network) {
  if (!egl_context_.Initialize()) {
    LOG(ERROR) << "egl_context_ init failed!";
    return false;
  }
  const common::EglContextScope scope(&egl_context_, /*timed=*/false);
  // The context must be current from here on. Each failure below empties gpu_ again, which keeps
  // initialized() false.
  gpu_.emplace(repository);
  gpu_->network = make_network();
  if (gpu_->network == nullptr) {
    gpu_.reset();
    return false;
  }
  // Two floats for each landmark, so 133 landmarks need 266. The output may go on after them.
  if (!gpu_->reader.Create(2 * gpu_->network->NumLandmarks(), reader_binary)) {
    LOG(ERROR) << "Can't initialize output_tensor_texture_";
    gpu_.reset();
    return false;
  }
  return true;
}

bool GpuLandmarkDetector::DetectLandmarks(
    const common::Plane<uint8_t, 1>& image,
    const common::RotatedRectangle& face_region,
    std::vector<common::Vector3_32f>* landmarks) {
  const common::ScopedTimer timer("DetectLandmarks");
  if (landmarks == nullptr) {
    LOG(WARNING) << "Output landmark pointer is null.";
    return false;
  }
  // Comes before the other checks, so that after a failure the caller doesn't find landmarks of an
  // earlier image.
  landmarks->clear();
  if (!initialized()) {
    LOG(WARNING) << "Landmark detector is not initialized.";
    return false;
  }
  const common::EglContextScope scope(&egl_context_, /*timed=*/false);
  const float* positions = nullptr;
  {
    const common::ScopedTimer workload("LandmarksDetectionWorkload");
    if (RunNetwork(image, face_region)) {
      positions = gpu_->reader.Read(gpu_->network->Output());
    }
    // The caller may free the image now, and put another one in its place.
    gpu_->images.Clear();
  }
  if (positions == nullptr) return false;

  const common::ScopedTimer transform("TransformLandmarks");
  const int32_t count = gpu_->network->NumLandmarks();
  landmarks->reserve(count);
  for (int32_t i = 0; i < count; ++i) {
    // x and y alternate: landmark 3 is at positions 6 and 7. The 1 goes into z, where head_pose.h
    // expects the visibility.
    landmarks->push_back({positions[2 * i], positions[2 * i + 1], 1});
  }
  TransformLandmarks(image.Size(), gpu_->network->InputSize(), face_region,
                     landmarks);
  // A single NaN or infinity rejects the whole set. This runs after the transformation, so it also
  // catches what goes wrong there.
  const bool are_numbers = std::all_of(
      landmarks->begin(), landmarks->end(), [](const common::Vector3_32f& l) {
        return std::isfinite(l.x()) && std::isfinite(l.y());
      });
  if (!are_numbers) {
    LOG(ERROR) << "The landmark network gives no numbers.";
    landmarks->clear();
  }
  return are_numbers;
}

bool GpuLandmarkDetector::RunNetwork(
    const common::Plane<uint8_t, 1>& image,
    const common::RotatedRectangle& face_region) {
  // The pool takes a mutable pointer, hence the cast. The size below starts with size_t{1} so that
  // the whole product is computed in size_t.
  auto* const pixels = const_cast<uint8_t*>(image.Row(0));
  const common::gl::Texture2D* const texture = gpu_->images.GetOrCreate(
      pixels, image.Width(), image.Height(), image.stride,
      /*scanline=*/image.Height(), kLumaFormat,
      size_t{1} * image.stride * image.Height(), /*extra=*/0);
  return texture != nullptr && gpu_->network->Run(*texture, face_region);
}

}  // namespace lib_face
}  // namespace wireless_android_camera
