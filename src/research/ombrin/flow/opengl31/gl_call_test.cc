/*
 * Checks how GL errors become statuses. GL_CALL must run the GL function, hand on its result and
 * name the function and the place of a failure, while GetGlErrors must read the pending errors
 * until there are none and join them into one message. The first two tests call real GL functions
 * under an EglTestHost; the last two feed GetGlErrors a made-up source of errors instead.
 */
#include "research/ombrin/flow/opengl31/gl_call.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::EndsWith;
using testing::StartsWith;

TEST(GlCallTest, NamesFunctionAndPlaceOfAnError) {
  const platform::EglTestHost host;
  EXPECT_TRUE(GL_CALL(glBindBuffer)(GL_SHADER_STORAGE_BUFFER, 0).ok());

  // The call must stay on the line right below, or the expected number is wrong.
  const int line = __LINE__ + 1;
  const util::Status status = GL_CALL(glBindBuffer)(GL_TEXTURE_2D, 0);
  EXPECT_EQ(status.error_code(), util::error::INTERNAL);
  EXPECT_THAT(status.message(),
              StartsWith("[GL_INVALID_ENUM]: An unacceptable value is "
                         "specified for an enumerated argument.: glBindBuffer "
                         "in research/ombrin/flow/"));
  EXPECT_THAT(status.message(),
              EndsWith("gl_call_test.cc:" + std::to_string(line)));
  EXPECT_TRUE(GetGlErrors().ok());  // It has been read.
}

TEST(GlCallTest, ReturnsWhatTheFunctionDoes) {
  const platform::EglTestHost host;
  GLuint shader = 0;
  ASSERT_TRUE(GL_CALL(glCreateShader)(&shader, GL_COMPUTE_SHADER).ok());
  EXPECT_TRUE(glIsShader(shader));
  glDeleteShader(shader);
}

TEST(GlCallTest, JoinsAllPendingErrors) {
  // Static, so that the lambda can advance it without a capture.
  static const GLenum* next;
  // The second code is one that the message must report as unknown, without a description. The 0
  // is GL_NO_ERROR and ends the reading.
  constexpr GLenum kErrors[] = {GL_OUT_OF_MEMORY, 0x0503, GL_INVALID_VALUE, 0};
  next = kErrors;
  EXPECT_EQ(
      GetGlErrors({"glFlush", "here", 7}, [] { return *next++; }).message(),
      "[GL_OUT_OF_MEMORY]: There is not enough memory left to execute the "
      "command.,[UNKNOWN_GL_ERROR],[GL_INVALID_VALUE]: A numeric argument is "
      "out of range.: glFlush in here:7");
}

TEST(GlCallTest, EndsWhenErrorsDoNot) {
  // This source never gives GL_NO_ERROR, so the test would hang if the reading had no bound.
  EXPECT_FALSE(GetGlErrors([]() -> GLenum { return 0x0507; }).ok());
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
