#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_RUNTIME_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_RUNTIME_H_

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <vector>

#include "research/ombrin/flow/opengl31/buffer_pool.h"
#include "research/ombrin/flow/opengl31/command_queue.h"
#include "research/ombrin/flow/opengl31/gl_object_table.h"
#include "research/ombrin/flow/opengl31/gl_program.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "research/ombrin/flow/opengl31/shared_buffer.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

struct RuntimeOptions {
  // Intermediate tensors share memory where the programs allow it.
  bool reuse_internal_buffers = false;
  // All constant buffers become parts of one.
  bool pack_read_only_buffers = false;
};

// Runs the programs of one compiled model in order:
//
//   Runtime runtime({true, true}, queue.get(), &inputs_and_outputs);
//   for (...) {
//     RETURN_IF_ERROR(runtime.AddProgram(shader, parameters, objects, count));
//   }
//   RETURN_IF_ERROR(runtime.Prepare());
//   RETURN_IF_ERROR(runtime.Execute(progress));  // As often as wanted.
//
// References to buffers that the external objects lack are intermediate: the
// runtime makes these buffers itself. Queue and external objects are the
// caller's and must outlive the runtime. The context that was current at its
// creation must be current for every call and at the end. After a failure of
// AddProgram or Prepare, throw the runtime away.
class Runtime {
 public:
  Runtime(const RuntimeOptions& options, CommandQueue* command_queue,
          const GlObjectTable* external_objects);

  util::Status AddProgram(const GlShader& shader,
                          const std::vector<Variable>& parameters,
                          const std::vector<Object>& objects,
                          const uint3& num_workgroups);

  // Once, after the last program.
  util::Status Prepare();

  // Tells after each program which part of them is done, up to 1.
  util::Status Execute(const std::function<void(float)>& progress);

 private:
  // What a program finds at a binding point.
  template <typename T>
  struct Binding {
    uint32_t binding;
    const T* object;
  };

  struct Program {
    GlProgram program;
    uint3 num_workgroups;
    std::vector<Binding<GlBuffer>> buffers;
    std::vector<Binding<GlTexture>> textures;
  };

  // These work for the last program.
  util::Status AddConstant(const Object& object, const Object::Data& data);
  util::Status AddConstantBuffer(const Object& object,
                                 const Object::Data& data);
  util::Status AddConstantTexture(const Object& object,
                                  const Object::Data& data);
  util::Status AddReference(const Object& object, Object::Reference id);

  util::Status AddInternalBuffer(uint32_t id, size_t size_in_bytes);
  // Makes the buffer if it is not there yet.
  util::Status BindInternalBuffer(const BufferRef& ref, Program* program);

  const RuntimeOptions options_;
  CommandQueue* const command_queue_;
  const GlObjectTable* const external_objects_;
  std::optional<SharedBuffer> shared_buffer_;  // Of constants, until Prepare.
  std::deque<GlBuffer> const_buffers_;
  std::deque<GlTexture> const_textures_;
  GlObjectTable internal_buffers_;
  std::vector<Program> programs_;
  // Of each program, the intermediate buffers that do not exist yet.
  std::vector<std::vector<BufferRef>> refs_;
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_RUNTIME_H_
