#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_GL_PROGRAM_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_GL_PROGRAM_H_

#include <GLES3/gl31.h>

#include <string>
#include <utility>

#include "research/ombrin/flow/opengl31/gl_name.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "util/task/status.h"

// Compute programs:
//
//   GlShader shader;
//   RETURN_IF_ERROR(GlShader::Compile(GL_COMPUTE_SHADER, source, &shader));
//   GlProgram program;
//   RETURN_IF_ERROR(GlProgram::Link(shader, &program));
//   RETURN_IF_ERROR(program.SetUniform({"width", 192}));
//   RETURN_IF_ERROR(program.Dispatch(CountWorkgroups(workload, {8, 8, 1})));
//
// The context that was current at their creation must be current for every call
// and at the end. Compile and Link leave what they shall write as it was when
// they fail, and tell what the driver said.
namespace research::ombrin::flow::opengl {

class GlShader {
 public:
  GlShader() = default;

  static util::Status Compile(GLenum type, const std::string& source,
                              GlShader* shader);

  GLuint id() const { return shader_.get(); }  // 0 if there is none.

 private:
  explicit GlShader(GlShaderName shader) : shader_(std::move(shader)) {}

  GlShaderName shader_;
};

class GlProgram {
 public:
  GlProgram() = default;

  // The program does not need the shader afterwards.
  static util::Status Link(const GlShader& shader, GlProgram* program);

  // Names that the program does not use have no effect.
  util::Status SetUniform(const Variable& variable) const;

  util::Status Dispatch(const uint3& num_workgroups) const;

  GLuint id() const { return program_.get(); }  // 0 if there is none.

 private:
  explicit GlProgram(GlProgramName program) : program_(std::move(program)) {}

  GlProgramName program_;
};

// As many as it takes to cover the workload.
uint3 CountWorkgroups(const uint3& workload, const uint3& workgroup_size);
// Fails if the GPU does not start so many, so that every dispatch would fail.
util::Status CheckWorkgroups(const uint3& num_workgroups);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_GL_PROGRAM_H_
