/*
 * Collects the programs of a model and starts runs of them. Programs come in through AddProgram,
 * or through OnShader and OnProgram from a serialized model; both ways end in OnProgram, which has
 * FindOrCompile turn a source and a workgroup size into a shader. NewRun hands the programs to a
 * new Runtime. Serialize writes sources, not compiled shaders, so loading compiles them again.
 */
#include "research/ombrin/flow/opengl31/compiled_model.h"

#include <algorithm>
#include <utility>

#include "absl/strings/str_cat.h"
#include "research/ombrin/flow/opengl31/compiled_model_writer.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// GLSL wants the version before anything else. There is no line break at the end, so each source
// must begin with one.
std::string Header(const uint3& workgroup_size) {
  return absl::StrCat("#version 310 es\nlayout(local_size_x = ",
                      workgroup_size.x, ", local_size_y = ", workgroup_size.y,
                      ", local_size_z = ", workgroup_size.z, ") in;");
}

}  // namespace

// An error returns before *inference is set, so the caller's pointer then stays as it was.
util::Status CompiledModel::NewRun(
    const RuntimeOptions& options, const GlObjectTable* external_objects,
    CommandQueue* command_queue, const std::function<void(float)>& progress,
    std::unique_ptr<InferenceContext>* inference) const {
  auto runtime =
      std::make_unique<Runtime>(options, command_queue, external_objects);
  // The extra step is Prepare: three programs report 0.25, 0.5 and 0.75, and 1 follows once it is
  // done.
  const float step_count = programs_.size() + 1;
  float finished = 0;
  for (const Program& program : programs_) {
    RETURN_IF_ERROR(runtime->AddProgram(program.shader->shader,
                                        program.parameters, program.objects,
                                        program.num_workgroups));
    progress(++finished / step_count);
  }
  RETURN_IF_ERROR(runtime->Prepare());
  progress(1.0f);
  *inference = std::make_unique<InferenceContext>(std::move(runtime));
  return util::OkStatus();
}

util::Status CompiledModel::Serialize(std::vector<uint8_t>* serialized) const {
  CompiledModelWriter writer;
  // Keeps the order of sources_, so that source_index is also the shader's index in the file.
  for (const std::string& source : sources_) writer.AddShader(source);
  for (const Program& program : programs_) {
    writer.AddProgram(program.parameters, program.objects,
                      program.shader->workgroup_size, program.num_workgroups,
                      program.shader->source_index);
  }
  const absl::Span<const uint8_t> bytes = writer.Finalize();
  // The bytes belong to the writer and must be copied before it goes.
  serialized->insert(serialized->end(), bytes.begin(), bytes.end());
  return util::OkStatus();
}

util::Status CompiledModel::AddProgram(ShaderCode code,
                                       const uint3& workgroup_size) {
  const std::string source = absl::StrCat("\n", code.source_code);
  // For a new source this is the size of sources_, which is just the index it gets when appended.
  const uint32_t index =
      std::find(sources_.begin(), sources_.end(), source) - sources_.begin();
  if (index == sources_.size()) sources_.push_back(source);
  return OnProgram(std::move(code.parameters), std::move(code.objects),
                   workgroup_size,
                   CountWorkgroups(code.workload, workgroup_size), index);
}

// Doesn't look for duplicates: programs name shaders by position, and leaving one out would shift
// those behind it.
util::Status CompiledModel::OnShader(const std::string& source) {
  sources_.push_back(source);
  return util::OkStatus();
}

util::Status CompiledModel::OnProgram(std::vector<Variable> parameters,
                                      std::vector<Object> objects,
                                      const uint3& workgroup_size,
                                      const uint3& num_workgroups,
                                      uint32_t shader_index) {
  if (shader_index >= sources_.size()) {
    return util::InvalidArgumentError(
        absl::StrCat("There is no shader ", shader_index));
  }
  const Shader* shader;
  RETURN_IF_ERROR(FindOrCompile(shader_index, workgroup_size, &shader));
  // Reached only with a compiled shader, so a program that fails to compile is not added.
  programs_.push_back(
      {std::move(parameters), std::move(objects), num_workgroups, shader});
  return util::OkStatus();
}

util::Status CompiledModel::FindOrCompile(uint32_t source_index,
                                          const uint3& workgroup_size,
                                          const Shader** shader) {
  for (const Shader& known : shaders_) {
    if (known.source_index == source_index &&
        known.workgroup_size == workgroup_size) {
      *shader = &known;
      return util::OkStatus();
    }
  }
  GlShader compiled;
  RETURN_IF_ERROR(GlShader::Compile(
      GL_COMPUTE_SHADER,
      absl::StrCat(Header(workgroup_size), sources_[source_index]), &compiled));
  // A deque doesn't move its elements when it grows at the end, so the pointers in programs_ stay
  // valid. A vector would break them.
  shaders_.push_back({source_index, workgroup_size, std::move(compiled)});
  *shader = &shaders_.back();
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
