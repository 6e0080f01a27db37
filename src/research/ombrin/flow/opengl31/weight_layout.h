#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_WEIGHT_LAYOUT_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_WEIGHT_LAYOUT_H_

#include <cstdint>
#include <vector>

#include "absl/types/span.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "research/ombrin/flow/operations.h"
#include "research/ombrin/flow/shape.h"
#include "util/task/status.h"

// Constants in the order in which shaders read them: as groups of four
// channels, the last one filled up with zeros. The letters of a layout name its
// dimensions from the slowest to the fastest; P stands for the group.
//
//   std::vector<float> weights;
//   RETURN_IF_ERROR(ConvertToPHWO4I4(attr.weights, &weights));
//
// Source and destination must have exactly the sizes that the shape asks for.
namespace research::ombrin::flow::opengl {

// Convolutions: for each group of output channels and each element of the
// kernel, 4 x 4 matrices, one for each group of input channels.
int64_t PHWO4I4ElementCount(const OHWI& shape);
uint3 PHWO4I4TextureSize(const OHWI& shape);
util::Status TransposeToPHWO4I4(absl::Span<const float> in, const OHWI& shape,
                                absl::Span<float> out);
util::Status ConvertToPHWO4I4(const Tensor<OHWI>& tensor,
                              std::vector<float>* out);

// Depthwise convolutions: a channel for each pair of an input and an output
// channel.
int64_t PIOHW4ElementCount(const OHWI& shape);
util::Status TransposeToPIOHW4(absl::Span<const float> in, const OHWI& shape,
                               absl::Span<float> out);
util::Status ConvertToPIOHW4(const Tensor<OHWI>& tensor,
                             std::vector<float>* out);

// Tensors of the graph. Only single images. Phwc4ElementCount() gives the size.
util::Status TransposeToPHWC4(absl::Span<const float> in, const BHWC& shape,
                              absl::Span<float> out);
util::Status ConvertToPHWC4(const Tensor<BHWC>& tensor,
                            std::vector<float>* out);
util::Status ConvertToPHWC4(const Tensor<HWC>& tensor, std::vector<float>* out);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_WEIGHT_LAYOUT_H_
