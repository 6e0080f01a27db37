#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_SUB_TEXTURE_TO_TENSOR_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_SUB_TEXTURE_TO_TENSOR_H_

#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/common/gl/gl_buffer.h"
#include "wireless/android/camera/common/gl/gl_program.h"
#include "wireless/android/camera/common/gl/gl_texture.h"
#include "wireless/android/camera/common/rotated_rectangle.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace lib_face {

// Gives a network on the GPU what it looks at: a tilted region of a grey image,
// scaled to the network's input. Lives in the GL context that was current when
// it was made.
class SubTextureToTensor {
 public:
  enum class Output { kTensor, kTexture };

  SubTextureToTensor(const common::EmbeddedFile* repository, Output output)
      : program_(repository), output_(output) {}

  // What GetBinary gave before saves compiling.
  [[nodiscard]] bool Create(const std::vector<uint8_t>& binary = {});
  std::vector<uint8_t> GetBinary() const { return program_.GetBinary(); }

  // Writes `size` pixels, each (grey, grey, grey, 0) with values from 0 to 1.
  // `region` is in pixels of the image. The output must be of the kind that the
  // constructor was told.
  void Run(const common::gl::Texture2D& image,
           const common::RotatedRectangle& region,
           const common::Vector2_32i& size,
           const common::gl::ShaderStorageBuffer& tensor) const;
  void Run(const common::gl::Texture2D& image,
           const common::RotatedRectangle& region,
           const common::gl::Texture2D& texture) const;

 private:
  void Dispatch(const common::gl::Texture2D& image,
                const common::RotatedRectangle& region,
                const common::Vector2_32i& size) const;

  common::gl::GlProgram program_;
  const Output output_;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_SUB_TEXTURE_TO_TENSOR_H_
