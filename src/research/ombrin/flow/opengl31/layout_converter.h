#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_LAYOUT_CONVERTER_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_LAYOUT_CONVERTER_H_

#include "research/ombrin/flow/opengl31/command_queue.h"
#include "research/ombrin/flow/opengl31/gl_buffer.h"
#include "research/ombrin/flow/opengl31/gl_program.h"
#include "research/ombrin/flow/shape.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// Moves tensors on the GPU between the order of TensorFlow Lite, BHWC, and that
// of the engine's programs, PHWC4:
//
//   LayoutConverter converter;
//   RETURN_IF_ERROR(
//       LayoutConverter::Create(LayoutConverter::kBhwcToPhwc4, &converter));
//   RETURN_IF_ERROR(
//       converter.Convert({1, 256, 256, 3}, image, queue.get(), input));
//
// Only single images. The context that was current at its creation must be
// current for every call and at the end.
class LayoutConverter {
 public:
  enum Direction { kBhwcToPhwc4, kPhwc4ToBhwc };

  LayoutConverter() = default;

  static util::Status Create(Direction direction, LayoutConverter* converter);

  // Without a queue, the caller sees to it that others see the result. Buffers
  // that are too small stay as they are.
  util::Status Convert(const BHWC& shape, const GlBuffer& source,
                       CommandQueue* command_queue,
                       const GlBuffer& destination) const;

  // Whether the GPU starts enough workgroups for such a tensor.
  bool CanConvert(const BHWC& shape) const;

 private:
  LayoutConverter(Direction direction, GlProgram program)
      : direction_(direction), program_(std::move(program)) {}

  uint3 WorkloadFor(const BHWC& shape) const;

  Direction direction_ = kBhwcToPhwc4;
  GlProgram program_;
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_LAYOUT_CONVERTER_H_
