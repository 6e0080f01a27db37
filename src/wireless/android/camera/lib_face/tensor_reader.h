#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_TENSOR_READER_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_TENSOR_READER_H_

#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/common/gl/gl_buffer.h"
#include "wireless/android/camera/common/gl/gl_framebuffer.h"
#include "wireless/android/camera/common/gl/gl_program.h"
#include "wireless/android/camera/common/gl/gl_texture.h"

namespace wireless_android_camera {
namespace lib_face {

// Shows the CPU what a network on the GPU has computed. Reading a buffer would
// copy it through the driver; instead, the GPU draws it, bit by bit, into a
// texture whose memory the CPU sees as well.
//
// Lives in the GL context that was current when it was made, and only while the
// ION library is in use.
class TensorReader {
 public:
  explicit TensorReader(const common::EmbeddedFile* repository)
      : program_(repository) {}
  ~TensorReader();
  TensorReader(const TensorReader&) = delete;
  TensorReader& operator=(const TensorReader&) = delete;

  // For tensors of `size` numbers, once. What GetBinary gave before saves
  // compiling.
  [[nodiscard]] bool Create(int32_t size,
                            const std::vector<uint8_t>& binary = {});
  std::vector<uint8_t> GetBinary() const { return program_.GetBinary(); }

  // The numbers of a tensor, as soon as the GPU has finished. They stay until
  // the next call. Null if it had no memory for the work since the last one.
  const float* Read(const common::gl::ShaderStorageBuffer& tensor);

 private:
  bool CreateProgram(const std::vector<uint8_t>& binary);
  void Draw(const common::gl::ShaderStorageBuffer& tensor) const;

  common::gl::GlProgram program_;
  common::gl::Framebuffer framebuffer_;
  void* memory_ = nullptr;  // ION.
  common::gl::Texture2D texture_;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_TENSOR_READER_H_
