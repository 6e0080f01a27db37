#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_COMMAND_QUEUE_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_COMMAND_QUEUE_H_

#include <memory>

#include "research/ombrin/flow/opengl31/gl_program.h"
#include "research/ombrin/flow/opengl31/gpu_info.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// Gives programs to the GPU, so that each sees what those before it wrote.
class CommandQueue {
 public:
  virtual ~CommandQueue() = default;
  virtual util::Status Dispatch(const GlProgram& program,
                                const uint3& num_workgroups) = 0;
};

// The one that suits this GPU.
std::unique_ptr<CommandQueue> MakeCommandQueue(const GpuInfo& gpu_info);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_COMMAND_QUEUE_H_
