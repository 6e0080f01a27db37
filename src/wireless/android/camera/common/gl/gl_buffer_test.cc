/*
 * Checks contents, binding points, ownership and failed allocation of shader storage buffers by
 * asking OpenGL ES directly. The fixture's host provides the current context that these calls
 * need.
 */
#include "wireless/android/camera/common/gl/gl_buffer.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"

namespace wireless_android_camera {
namespace common {
namespace gl {
namespace {

using testing::ElementsAre;

class ShaderStorageBufferTest : public testing::Test {
 protected:
  static GLint BoundTo(GLuint index) {
    // Not a possible buffer name, so a query that fails cannot pass for "nothing bound", which is
    // 0.
    GLint buffer = -1;
    glGetIntegeri_v(GL_SHADER_STORAGE_BUFFER_BINDING, index, &buffer);
    return buffer;
  }

  // A member of the fixture, so it outlives the buffers in the test bodies, which need the context
  // when they end.
  const platform::EglTestHost host_;
};

TEST_F(ShaderStorageBufferTest, HoldsItsData) {
  ShaderStorageBuffer buffer;
  // Five bytes, because the terminating zero is stored too and the string comparison below relies
  // on it.
  ASSERT_TRUE(buffer.Create(5, GL_STREAM_COPY, "data"));
  EXPECT_EQ(buffer.size(), 5);
  glBindBuffer(GL_SHADER_STORAGE_BUFFER, buffer.buffer());
  const void* const data =
      glMapBufferRange(GL_SHADER_STORAGE_BUFFER, 0, 5, GL_MAP_READ_BIT);
  EXPECT_STREQ(static_cast<const char*>(data), "data");
}

TEST_F(ShaderStorageBufferTest, IsBoundToItsIndex) {
  ShaderStorageBuffer buffer;
  ASSERT_TRUE(buffer.Create(16, GL_STREAM_COPY, nullptr));
  buffer.BindBase(2);
  EXPECT_EQ(BoundTo(2), buffer.buffer());
  buffer.UnbindBase(2);
  EXPECT_EQ(BoundTo(2), 0);
}

TEST_F(ShaderStorageBufferTest, OnlyItsOwnBufferIsDeleted) {
  ShaderStorageBuffer owner, user;
  ASSERT_TRUE(owner.Create(24, GL_STREAM_COPY, nullptr));
  const GLuint name = owner.buffer();
  EXPECT_TRUE(user.Wrap(name));
  EXPECT_EQ(user.size(), 24);
  user.Release();
  EXPECT_EQ(user.buffer(), 0);
  EXPECT_TRUE(glIsBuffer(name));
  // Creating again deletes the 24 byte buffer first. GL may give the same name to the new one, so
  // the name is checked after that is released as well.
  ASSERT_TRUE(owner.Create(8, GL_STREAM_COPY, nullptr));
  owner.Release();
  EXPECT_FALSE(glIsBuffer(name));
}

TEST_F(ShaderStorageBufferTest, ReportsWhatCannotBeAllocated) {
  ShaderStorageBuffer buffer;
  base::LogCapture log;
  // GL rejects a negative size and leaves the new buffer empty, so 0 does not match -1.
  EXPECT_FALSE(buffer.Create(-1, GL_STREAM_COPY, nullptr));
  EXPECT_EQ(buffer.buffer(), 0);
  EXPECT_THAT(log.Errors(), ElementsAre("Unable to allocate buffer."));
}

}  // namespace
}  // namespace gl
}  // namespace common
}  // namespace wireless_android_camera
