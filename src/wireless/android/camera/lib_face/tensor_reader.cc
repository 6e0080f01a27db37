#include "wireless/android/camera/lib_face/tensor_reader.h"

#include <cstddef>

#include "base/log.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/common/named_timers.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

constexpr int32_t kRgba8888 = 1;  // A HAL format.

// A rectangle that covers everything, in GL's and in texture coordinates.
constexpr GLfloat kPositions[] = {-1, -1, 1, -1, -1, 1, 1, 1};
constexpr GLfloat kTexturePositions[] = {0, 0, 1, 0, 0, 1, 1, 1};

}  // namespace

TensorReader::~TensorReader() {
  texture_.Release();
  aion::Free(memory_);
}

bool TensorReader::Create(int32_t size, const std::vector<uint8_t>& binary) {
  const size_t stride = aion::AlignTo64(size);
  const size_t bytes = stride * sizeof(float);
  memory_ = aion::Alloc(bytes);
  return memory_ != nullptr && CreateProgram(binary) && framebuffer_.Create() &&
         texture_.CreateFromIon(memory_, size, /*height=*/1, stride,
                                /*scanline=*/1, kRgba8888, bytes,
                                /*protected_content=*/false);
}

bool TensorReader::CreateProgram(const std::vector<uint8_t>& binary) {
  if (!binary.empty() &&
      program_.InitFromBinary(binary.data(), binary.size())) {
    return true;
  }
  return program_.Create("tensor_to_texture",
                         {"basic.vert", "tensor_to_texture.frag"});
}

const float* TensorReader::Read(const common::gl::ShaderStorageBuffer& tensor) {
  Draw(tensor);
  glFinish();
  // The GPU leaves out what it has no memory for.
  if (glGetError() == GL_OUT_OF_MEMORY) {
    LOG(ERROR) << "The GPU had no memory to run the network.";
    return nullptr;
  }
  const common::ScopedTimer timer("Invalidate Output Buffer");
  aion::Invalidate(memory_);
  return static_cast<const float*>(memory_);
}

void TensorReader::Draw(const common::gl::ShaderStorageBuffer& tensor) const {
  const common::ScopedTimer timer("TensorToTexture");
  glUseProgram(program_.program());
  const GLfloat* const attributes[] = {kPositions, kTexturePositions};
  for (GLuint i = 0; i < 2; ++i) {
    glVertexAttribPointer(i, 2, GL_FLOAT, GL_FALSE, 0, attributes[i]);
    glEnableVertexAttribArray(i);
  }
  tensor.BindBase(0);
  glViewport(0, 0, texture_.width(), 1);
  framebuffer_.AttachTexture(GL_COLOR_ATTACHMENT0, texture_.texture());
  const GLenum target = GL_COLOR_ATTACHMENT0;
  glDrawBuffers(1, &target);
  glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
  framebuffer_.DetachTexture(GL_COLOR_ATTACHMENT0);
  tensor.UnbindBase(0);
  for (GLuint i = 0; i < 2; ++i) glDisableVertexAttribArray(i);
  glUseProgram(0);
}

}  // namespace lib_face
}  // namespace wireless_android_camera
