/*
 * Dispatches programs with a memory barrier behind each, and on Adreno GPUs also flushes at a
 * fixed interval. MakeCommandQueue picks the queue by vendor and the interval by renderer name.
 */
#include "research/ombrin/flow/opengl31/command_queue.h"

#include <GLES3/gl31.h>

#include "absl/strings/match.h"
#include "research/ombrin/flow/opengl31/gl_call.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

class DefaultCommandQueue : public CommandQueue {
 public:
  util::Status Dispatch(const GlProgram& program,
                        const uint3& num_workgroups) override {
    RETURN_IF_ERROR(program.Dispatch(num_workgroups));
    // The barrier covers each kind of access, so the next program may read the results as buffer
    // or texture.
    return GL_CALL(glMemoryBarrier)(GL_ALL_BARRIER_BITS);
  }
};

// Starts the GPU early: it would wait for long lists of commands.
class AdrenoCommandQueue : public DefaultCommandQueue {
 public:
  explicit AdrenoCommandQueue(uint32_t flush_interval)
      : flush_interval_(flush_interval) {}

  util::Status Dispatch(const GlProgram& program,
                        const uint3& num_workgroups) override {
    RETURN_IF_ERROR(DefaultCommandQueue::Dispatch(program, num_workgroups));
    // Counts only successful dispatches. An interval of 10 flushes after programs 10, 20 and so
    // on; it must not be 0.
    if (++program_counter_ % flush_interval_ == 0) glFlush();
    return util::OkStatus();
  }

 private:
  const uint32_t flush_interval_;  // In programs.
  uint32_t program_counter_ = 0;
};

}  // namespace

std::unique_ptr<CommandQueue> MakeCommandQueue(const GpuInfo& gpu_info) {
  if (gpu_info.vendor == GpuVendor::kAdreno) {
    // The space keeps the match from starting inside a longer number.
    const bool is_630 = absl::StrContains(gpu_info.renderer_name, " 630");
    return std::make_unique<AdrenoCommandQueue>(is_630 ? 10 : 1);
  }
  return std::make_unique<DefaultCommandQueue>();
}

}  // namespace research::ombrin::flow::opengl
