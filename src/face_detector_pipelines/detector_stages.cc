/*
 * Turns a list of buffers into the argument list of a stage's generated function.
 * RunDetectorStage() picks the function by number, and Call() reads from its type how many buffers
 * it takes, so stages with more or fewer layers share the same code. The function's return code is
 * passed on unchanged.
 */
#include "face_detector_pipelines/detector_stages.h"

#include <cstddef>
#include <utility>

#include "face_detector_pipelines/cnn_fd_stage0_net0_halide_precision.h"
#include "face_detector_pipelines/cnn_fd_stage1_halide_precision.h"
#include "face_detector_pipelines/cnn_fd_stage2_halide_precision.h"
#include "face_detector_pipelines/cnn_fd_stage3_halide_precision.h"
#include "face_detector_pipelines/cnn_fd_stage4_halide_precision.h"

namespace face_detector_pipelines {
namespace {

template <typename... Buffers, size_t... kIndices>
int Call(int (*pipeline)(const void*, Buffers...),
         const std::vector<halide_buffer_t*>& buffers,
         std::index_sequence<kIndices...>) {
  // A shorter list would be read past its end below, and a longer one would lose buffers
  // unnoticed.
  if (buffers.size() != sizeof...(Buffers))
    return halide_error_code_internal_error;
  // The null is the user context, which precedes the buffers.
  return pipeline(nullptr, buffers[kIndices]...);
}

template <typename... Buffers>
int Call(int (*pipeline)(const void*, Buffers...),
         const std::vector<halide_buffer_t*>& buffers) {
  return Call(pipeline, buffers, std::index_sequence_for<Buffers...>());
}

}  // namespace

int RunDetectorStage(int stage, const std::vector<halide_buffer_t*>& buffers) {
  switch (stage) {
    case 0:
      return Call(cnn_fd_stage0_net0_halide_precision, buffers);
    case 1:
      return Call(cnn_fd_stage1_halide_precision, buffers);
    case 2:
      return Call(cnn_fd_stage2_halide_precision, buffers);
    case 3:
      return Call(cnn_fd_stage3_halide_precision, buffers);
    case 4:
      return Call(cnn_fd_stage4_halide_precision, buffers);
  }
  return halide_error_code_internal_error;
}

}  // namespace face_detector_pipelines
