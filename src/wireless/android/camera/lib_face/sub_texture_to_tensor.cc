#include "wireless/android/camera/lib_face/sub_texture_to_tensor.h"

#include <string>

#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/lib_face/face_region.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

// As in the shaders.
constexpr common::Vector2_32i kWorkgroupSize = {16, 4};

}  // namespace

bool SubTextureToTensor::Create(const std::vector<uint8_t>& binary) {
  if (!binary.empty() &&
      program_.InitFromBinary(binary.data(), binary.size())) {
    return true;
  }
  const std::string name = output_ == Output::kTensor
                               ? "subtexture_to_tensor_r8_float"
                               : "subtexture_to_tensor_r8_float_tex";
  return program_.Create(name, {name + ".comp"});
}

void SubTextureToTensor::Run(
    const common::gl::Texture2D& image, const common::RotatedRectangle& region,
    const common::Vector2_32i& size,
    const common::gl::ShaderStorageBuffer& tensor) const {
  tensor.BindBase(0);
  Dispatch(image, region, size);
  tensor.UnbindBase(0);
}

void SubTextureToTensor::Run(const common::gl::Texture2D& image,
                             const common::RotatedRectangle& region,
                             const common::gl::Texture2D& texture) const {
  glBindImageTexture(0, texture.texture(), 0, GL_FALSE, 0, GL_WRITE_ONLY,
                     GL_RGBA8);
  Dispatch(image, region, {texture.width(), texture.height()});
  glBindImageTexture(0, 0, 0, GL_FALSE, 0, GL_WRITE_ONLY, GL_RGBA8);
}

void SubTextureToTensor::Dispatch(const common::gl::Texture2D& image,
                                  const common::RotatedRectangle& region,
                                  const common::Vector2_32i& size) const {
  const common::ScopedTimer timer("SubTextureToTensor");
  const RegionToImage to_image(region, {image.width(), image.height()});
  const common::Vector2_32f& origin = to_image.origin();
  const common::Vector2_32f& across = to_image.across();
  const common::Vector2_32f& down = to_image.down();
  // Column by column.
  const GLfloat matrix[] = {across.x(), across.y(), 0, 0,  //
                            down.x(),   down.y(),   0, 0,  //
                            0,          0,          1, 0,  //
                            origin.x(), origin.y(), 0, 1};

  const GLuint program = program_.program();
  glUseProgram(program);
  image.Bind(0);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  glUniform1i(glGetUniformLocation(program, "input_image"), 0);
  glUniform4i(glGetUniformLocation(program, "dst_size"), size.x(), size.y(), 0,
              0);
  glUniformMatrix4fv(glGetUniformLocation(program, "transform_matrix"), 1,
                     GL_FALSE, matrix);
  const common::Vector2_32i groups =
      (size + kWorkgroupSize - common::Vector2_32i{1, 1}) / kWorkgroupSize;
  glDispatchCompute(groups.x(), groups.y(), 1);
  // For the network, which reads the result.
  glMemoryBarrier(GL_SHADER_STORAGE_BARRIER_BIT |
                  GL_SHADER_IMAGE_ACCESS_BARRIER_BIT);
  glFlush();
  image.Unbind(0);
  glUseProgram(0);
}

}  // namespace lib_face
}  // namespace wireless_android_camera
