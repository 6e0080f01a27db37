/*
 * Runs a compute program once: binds its images and buffers, sets its uniforms, dispatches enough
 * workgroups to cover global_size and then clears the bindings. The binding points end up empty,
 * not as they were before. A uniform that cannot be set is logged, and the dispatch goes on
 * without it.
 */
#include "wireless/android/camera/lib_face/inference_program.h"

#include "base/log.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

void SetUniform(GLuint program, InferenceProgram::Uniform* uniform) {
  // A location that was found is kept for later runs; a failed lookup leaves it negative and is
  // repeated by the next run.
  if (uniform->location < 0) {
    uniform->location = glGetUniformLocation(program, uniform->name.c_str());
  }
  if (uniform->location < 0) {
    LOG(ERROR) << "Getting uniform binding point failed!";
    return;
  }
  const std::vector<GLint>& values = uniform->values;
  switch (values.size()) {
    case 1:
      return glProgramUniform1i(program, uniform->location, values[0]);
    case 2:
      return glProgramUniform2i(program, uniform->location, values[0],
                                values[1]);
    case 4:
      return glProgramUniform4i(program, uniform->location, values[0],
                                values[1], values[2], values[3]);
    default:
      LOG(ERROR) << "uniform_item unsupported vector size!";
  }
}

}  // namespace

void InferenceProgram::Run() {
  glUseProgram(program);
  for (const Image& image : images) {
    glBindImageTexture(image.binding, image.texture, 0, GL_FALSE, 0,
                       image.access, image.format);
  }
  for (const Buffer& buffer : buffers) {
    glBindBufferBase(GL_SHADER_STORAGE_BUFFER, buffer.binding, buffer.buffer);
  }
  for (Uniform& uniform : uniforms) SetUniform(program, &uniform);

  const auto groups = [this](int axis) {
    // Rounds up so that a partial last group still runs: 9 invocations in groups of 4 give (9 + 3)
    // / 4 = 3 groups, which is 12 invocations.
    return (global_size[axis] + workgroup_size[axis] - 1) /
           workgroup_size[axis];
  };
  glDispatchCompute(groups(0), groups(1), groups(2));
  // Without this, a later shader could read buffers or images before the writes of this one are
  // visible.
  glMemoryBarrier(GL_SHADER_STORAGE_BARRIER_BIT |
                  GL_SHADER_IMAGE_ACCESS_BARRIER_BIT);

  for (const Buffer& buffer : buffers) {
    glBindBufferBase(GL_SHADER_STORAGE_BUFFER, buffer.binding, 0);
  }
  for (const Image& image : images) {
    glBindImageTexture(image.binding, 0, 0, GL_FALSE, 0, GL_READ_ONLY,
                       image.format);
  }
  glUseProgram(0);
}

}  // namespace lib_face
}  // namespace wireless_android_camera
