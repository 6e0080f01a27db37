/*
 * Builds compute programs and runs them. Source text goes through Compile to a shader and through
 * Link to a program, which then takes its uniforms and is dispatched. Nearly every GL call goes
 * through GL_CALL, so the first GL error ends a method with a status; failures to compile or link
 * are no GL errors and are asked for separately. CountWorkgroups turns a workload into the counts
 * for Dispatch, and CheckWorkgroups compares such counts with the limits of the GPU.
 */
#include "research/ombrin/flow/opengl31/gl_program.h"

#include <string>
#include <variant>
#include <vector>

#include "absl/strings/str_cat.h"
#include "research/ombrin/flow/opengl31/gl_call.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// What the driver has to say about a shader or program.
template <typename GetInteger, typename GetLog>
std::string InfoLog(GLuint id, GetInteger get_integer, GetLog get_log) {
  GLint length = 0;
  get_integer(id, GL_INFO_LOG_LENGTH, &length);
  // GL counts the terminating null in the length and gives 0 if there is no log; the extra byte
  // keeps the buffer from being empty even then. `written` leaves out the null, so the resize
  // below cuts it off: a log of 5 characters has length 6, a buffer of 7 and a result of 5.
  std::string log(length + 1, '\0');
  GLsizei written = 0;
  get_log(id, log.size(), &written, &log[0]);
  log.resize(written);
  return log;
}

// Chooses the GL call by the type that the variable holds. std::visit must be able to call it with
// every type of the variant, so a new type needs an overload here. Signed and unsigned values have
// their own, as GL refuses a call whose type does not fit the uniform. The program need not be in
// use for these calls.
struct UniformSetter {
  util::Status operator()(int32_t value) const {
    return GL_CALL(glProgramUniform1i)(program, location, value);
  }
  util::Status operator()(const int2& value) const {
    return GL_CALL(glProgramUniform2i)(program, location, value.x, value.y);
  }
  util::Status operator()(const int4& value) const {
    return GL_CALL(glProgramUniform4i)(program, location, value.x, value.y,
                                       value.z, value.w);
  }
  util::Status operator()(uint32_t value) const {
    return GL_CALL(glProgramUniform1ui)(program, location, value);
  }
  util::Status operator()(const uint4& value) const {
    return GL_CALL(glProgramUniform4ui)(program, location, value.x, value.y,
                                        value.z, value.w);
  }
  util::Status operator()(float value) const {
    return GL_CALL(glProgramUniform1f)(program, location, value);
  }
  util::Status operator()(const float2& value) const {
    return GL_CALL(glProgramUniform2f)(program, location, value.x, value.y);
  }
  util::Status operator()(const float4& value) const {
    return GL_CALL(glProgramUniform4f)(program, location, value.x, value.y,
                                       value.z, value.w);
  }
  util::Status operator()(const std::vector<int2>& pairs) const {
    // GL wants the pairs flat but counts them as array elements: {9, 8}, {7, 6} become 9, 8, 7, 6
    // with a count of 2.
    std::vector<GLint> values;
    for (const int2& pair : pairs) {
      values.insert(values.end(), {pair.x, pair.y});
    }
    return GL_CALL(glProgramUniform2iv)(program, location, pairs.size(),
                                        values.data());
  }

  const GLuint program;
  const GLint location;
};

uint32_t DivideRoundUp(uint32_t a, uint32_t b) {
  // Cannot overflow, unlike (a + b - 1) / b. 9 by 4 gives 2 + 1 = 3, and 8 by 4 gives 2. `b` must
  // not be 0.
  return a / b + (a % b != 0 ? 1 : 0);
}

}  // namespace

util::Status GlShader::Compile(GLenum type, const std::string& source,
                               GlShader* shader) {
  GLuint id = 0;
  RETURN_IF_ERROR(GL_CALL(glCreateShader)(&id, type));
  // Owns the id from here on, so that each return on failure below deletes the shader.
  GlShaderName name(id);
  const char* const text = source.c_str();
  RETURN_IF_ERROR(GL_CALL(glShaderSource)(id, 1, &text, nullptr));
  RETURN_IF_ERROR(GL_CALL(glCompileShader)(id));
  GLint compiled = GL_FALSE;
  RETURN_IF_ERROR(GL_CALL(glGetShaderiv)(id, GL_COMPILE_STATUS, &compiled));
  // Bad source does not raise a GL error; only this flag tells.
  if (compiled != GL_TRUE) {
    return util::InternalError(
        absl::StrCat("Shader compilation failed: ",
                     InfoLog(id, glGetShaderiv, glGetShaderInfoLog),
                     "\nProblem shader is:\n", source));
  }
  *shader = GlShader(std::move(name));
  return util::OkStatus();
}

util::Status GlProgram::Link(const GlShader& shader, GlProgram* program) {
  GLuint id = 0;
  RETURN_IF_ERROR(GL_CALL(glCreateProgram)(&id));
  // Without a context, GL may give neither a program nor an error, so the check above does not
  // suffice.
  if (id == 0) {
    return util::UnknownError("Can't create opengl program: 0 program_id");
  }
  GlProgramName name(id);
  // GL keeps an attached shader until the program is deleted, even if its GlShader ends first.
  RETURN_IF_ERROR(GL_CALL(glAttachShader)(id, shader.id()));
  RETURN_IF_ERROR(GL_CALL(glLinkProgram)(id));
  GLint linked = GL_FALSE;
  RETURN_IF_ERROR(GL_CALL(glGetProgramiv)(id, GL_LINK_STATUS, &linked));
  if (linked != GL_TRUE) {
    return util::UnavailableError(
        absl::StrCat("Program is not properly linked: ",
                     InfoLog(id, glGetProgramiv, glGetProgramInfoLog)));
  }
  *program = GlProgram(std::move(name));
  return util::OkStatus();
}

util::Status GlProgram::SetUniform(const Variable& variable) const {
  // GL gives -1 for a name that is no active uniform and silently ignores values set there.
  GLint location = -1;
  RETURN_IF_ERROR(
      GL_CALL(glGetUniformLocation)(&location, id(), variable.name.c_str()));
  return std::visit(UniformSetter{id(), location}, variable.value);
}

util::Status GlProgram::Dispatch(const uint3& num_workgroups) const {
  // GL itself would accept a 0 and run nothing, without an error.
  if (num_workgroups.x == 0 || num_workgroups.y == 0 || num_workgroups.z == 0) {
    return util::InvalidArgumentError("Invalid workgroups");
  }
  // The dispatch runs whichever program is in use, and this one stays in use afterwards. No memory
  // barrier is set here: whoever reads what the shader wrote must set it.
  RETURN_IF_ERROR(GL_CALL(glUseProgram)(id()));
  return GL_CALL(glDispatchCompute)(num_workgroups.x, num_workgroups.y,
                                    num_workgroups.z);
}

uint3 CountWorkgroups(const uint3& workload, const uint3& workgroup_size) {
  return {DivideRoundUp(workload.x, workgroup_size.x),
          DivideRoundUp(workload.y, workgroup_size.y),
          DivideRoundUp(workload.z, workgroup_size.z)};
}

util::Status CheckWorkgroups(const uint3& num_workgroups) {
  const uint32_t counts[] = {num_workgroups.x, num_workgroups.y,
                             num_workgroups.z};
  // GL has a limit for each axis; the index 0, 1, 2 stands for x, y, z.
  for (GLuint i = 0; i < 3; ++i) {
    GLint limit = 0;
    RETURN_IF_ERROR(
        GL_CALL(glGetIntegeri_v)(GL_MAX_COMPUTE_WORK_GROUP_COUNT, i, &limit));
    // If GL leaves the limit at 0, every count is refused.
    if (counts[i] == 0 || counts[i] > static_cast<uint32_t>(limit)) {
      return util::InvalidArgumentError(
          absl::StrCat("GPU cannot start ", counts[0], " x ", counts[1], " x ",
                       counts[2], " workgroups"));
    }
  }
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
