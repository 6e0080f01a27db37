#include "wireless/android/camera/common/gl/gl_texture.h"

#include <cstdint>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "wireless/android/camera/common/gl/gl_buffer.h"
#include "wireless/android/camera/common/gl/gl_framebuffer.h"
#include "wireless/android/camera/common/gl/gl_program.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"

namespace wireless_android_camera {
namespace common {
namespace gl {
namespace {

using testing::ElementsAre;

class Texture2DTest : public testing::Test {
 protected:
  // What a shader reads at a pixel, times 255.
  static int Sample(const Texture2D& texture, int x, int y) {
    GlProgram program;
    EXPECT_TRUE(program.InitFromSource({R"(#version 310 es
        layout(local_size_x = 1) in;
        uniform highp sampler2D image;
        uniform highp ivec2 place;
        layout(std430, binding = 0) buffer Result { highp float result; };
        void main() { result = texelFetch(image, place, 0).r * 255.0; })"}));
    ShaderStorageBuffer result;
    EXPECT_TRUE(result.Create(4, GL_STREAM_READ, nullptr));
    glUseProgram(program.program());
    glUniform2i(glGetUniformLocation(program.program(), "place"), x, y);
    // The shader's "image" is never set and so keeps its initial value 0, which means texture unit
    // 0.
    texture.Bind(0);
    result.BindBase(0);
    glDispatchCompute(1, 1, 1);
    glMemoryBarrier(GL_BUFFER_UPDATE_BARRIER_BIT);
    glBindBuffer(GL_SHADER_STORAGE_BUFFER, result.buffer());
    const void* const value =
        glMapBufferRange(GL_SHADER_STORAGE_BUFFER, 0, 4, GL_MAP_READ_BIT);
    texture.Unbind(0);
    // Adding a half turns the cut to int into rounding, so 2.9999 still counts as 3. The value is
    // read before the buffer is destroyed.
    return *static_cast<const float*>(value) + 0.5f;
  }

  const platform::EglTestHost host_;
};

TEST_F(Texture2DTest, HoldsTightlyPackedPixels) {
  // Rows of three bytes expose a wrong alignment. Packed tightly, pixel (2, 1) is byte 1 * 3 + 2 =
  // 5 with the value 6; with rows padded to four bytes it would lie behind the array.
  const uint8_t pixels[] = {1, 2, 3, 4, 5, 6};
  Texture2D texture;
  ASSERT_TRUE(texture.Create(3, 2, GL_R8, GL_NEAREST, GL_RED, GL_UNSIGNED_BYTE,
                             pixels));
  EXPECT_EQ(Sample(texture, 2, 0), 3);
  EXPECT_EQ(Sample(texture, 2, 1), 6);
  EXPECT_EQ(texture.width(), 3);
  EXPECT_EQ(texture.height(), 2);
  EXPECT_EQ(texture.internal_format(), GL_R8);
  GLint alignment = 0;
  glGetIntegerv(GL_PACK_ALIGNMENT, &alignment);
  EXPECT_EQ(alignment, 1);
}

TEST_F(Texture2DTest, IsBoundToItsUnit) {
  Texture2D texture;
  ASSERT_TRUE(texture.Create(1, 1, GL_RGBA8, GL_LINEAR));
  GLint bound = 0;
  texture.Bind(3);
  glGetIntegerv(GL_TEXTURE_BINDING_2D, &bound);
  EXPECT_EQ(bound, texture.texture());
  // Moves to another unit first, so the check below passes only if Unbind switches back to unit 3
  // by itself.
  glActiveTexture(GL_TEXTURE0);
  texture.Unbind(3);
  glGetIntegerv(GL_TEXTURE_BINDING_2D, &bound);
  EXPECT_EQ(bound, 0);
}

TEST_F(Texture2DTest, ReplacesAndReleasesItsTexture) {
  Texture2D texture;
  ASSERT_TRUE(texture.Create(1, 1, GL_RGBA8, GL_LINEAR));
  const GLuint first = texture.texture();
  EXPECT_TRUE(glIsTexture(first));
  texture.Release();
  EXPECT_FALSE(glIsTexture(first));
  EXPECT_EQ(texture.texture(), 0);
}

TEST_F(Texture2DTest, ReportsWhatCannotBeAllocated) {
  Texture2D texture;
  base::LogCapture log;
  // GL allows no storage of width 0, so a texture name is generated but has to be released again.
  EXPECT_FALSE(texture.Create(0, 1, GL_RGBA8, GL_LINEAR));
  EXPECT_EQ(texture.texture(), 0);
  char not_ion[64];
  EXPECT_FALSE(texture.CreateFromIon(not_ion, 1, 1, 64, 1, 1, 64, false));
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("Unable to allocate texture.",
                  "Software fallback not implemented for aion::MapTexture2D!",
                  "Unable to allocate texture."));
}

TEST_F(Texture2DTest, ShadersSampleAnIonBlockAndDrawIntoIt) {
  const aion::Standin ion;
  aion::Init();
  auto* const pixels = static_cast<uint8_t*>(aion::Alloc(64 * 4));
  // Pixels have four bytes, so this is the red byte of pixel 2.
  pixels[4 * 2] = 7;
  {
    Texture2D texture;
    // The block's 256 bytes are one row of 64 pixels, of which the texture shows the first five.
    ASSERT_TRUE(texture.CreateFromIon(pixels, 5, 1, 64, 1, 1, 64 * 4, false));
    EXPECT_EQ(texture.internal_format(), GL_RGBA8);
    EXPECT_EQ(Sample(texture, 2, 0), 7);

    Framebuffer framebuffer;
    ASSERT_TRUE(framebuffer.Create());
    framebuffer.AttachTexture(GL_COLOR_ATTACHMENT0, texture.texture());
    // Green without red changes both bytes checked below: red from 7 to 0, green to 255.
    glClearColor(0, 1, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    framebuffer.DetachTexture(GL_COLOR_ATTACHMENT0);
    GLint bound = -1;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &bound);
    EXPECT_EQ(bound, 0);
    aion::Invalidate(pixels);
    EXPECT_EQ(pixels[4 * 2], 0);
    EXPECT_EQ(pixels[4 * 2 + 1], 255);
    EXPECT_EQ(ion.counts().native_buffers, 1);
  }
  // The inner block has destroyed the texture by now, so its mapping is gone before the memory is
  // freed.
  EXPECT_EQ(ion.counts().native_buffers, 0);
  aion::Free(pixels);
  aion::Deinit();
}

}  // namespace
}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera
