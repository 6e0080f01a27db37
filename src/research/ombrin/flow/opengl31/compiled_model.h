#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILED_MODEL_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILED_MODEL_H_

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "research/ombrin/flow/opengl31/command_queue.h"
#include "research/ombrin/flow/opengl31/gl_object_table.h"
#include "research/ombrin/flow/opengl31/gl_program.h"
#include "research/ombrin/flow/opengl31/inference_context.h"
#include "research/ombrin/flow/opengl31/runtime.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// Takes a model that CompiledModelWriter wrote out of its reader's hands: first
// all shaders, then all programs, each in the order of the file and with the
// codes of shader_code.h.
class DeserializationHandler {
 public:
  virtual ~DeserializationHandler() = default;

  virtual util::Status OnShader(const std::string& source) = 0;
  virtual util::Status OnProgram(std::vector<Variable> parameters,
                                 std::vector<Object> objects,
                                 const uint3& workgroup_size,
                                 const uint3& num_workgroups,
                                 uint32_t shader_index) = 0;
};

// The programs that compute the outputs of a model from its inputs:
//
//   std::unique_ptr<CompiledModel> model;
//   RETURN_IF_ERROR(Compile(..., &model));  // See compiler.h.
//   std::unique_ptr<InferenceContext> inference;
//   RETURN_IF_ERROR(model->NewRun({true, true}, &inputs_and_outputs,
//                                 queue.get(), progress, &inference));
//
// The GL context that was current at its creation must be current for every
// call and at the end.
class CompiledModel : public DeserializationHandler {
 public:
  // Makes a context of its own, which no longer needs this model, but the
  // queue and the external objects: buffers in PHWC4 order for the inputs and
  // outputs of the graph, by ValueId. Progress goes up to 1.
  util::Status NewRun(const RuntimeOptions& options,
                      const GlObjectTable* external_objects,
                      CommandQueue* command_queue,
                      const std::function<void(float)>& progress,
                      std::unique_ptr<InferenceContext>* inference) const;

  // Appends the model as CompiledModelWriter writes it.
  util::Status Serialize(std::vector<uint8_t>* serialized) const;

  // Adds a program behind those that are there.
  util::Status AddProgram(ShaderCode code, const uint3& workgroup_size);

  util::Status OnShader(const std::string& source) override;
  util::Status OnProgram(std::vector<Variable> parameters,
                         std::vector<Object> objects,
                         const uint3& workgroup_size,
                         const uint3& num_workgroups,
                         uint32_t shader_index) override;

 private:
  // One source makes a shader for each workgroup size.
  struct Shader {
    uint32_t source_index;
    uint3 workgroup_size;
    GlShader shader;
  };

  struct Program {
    std::vector<Variable> parameters;
    std::vector<Object> objects;
    uint3 num_workgroups;
    const Shader* shader;
  };

  util::Status FindOrCompile(uint32_t source_index, const uint3& workgroup_size,
                             const Shader** shader);

  std::vector<std::string> sources_;  // Each begins behind the workgroup size.
  std::deque<Shader> shaders_;
  std::vector<Program> programs_;  // In the order in which they run.
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILED_MODEL_H_
