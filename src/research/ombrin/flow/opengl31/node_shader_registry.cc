/*
 * Finds the function that writes the GLSL of a node. The registry walks a constant table from top
 * to bottom, skips the entries of other operation types and returns the code of the first
 * generator that succeeds. Several entries of one type thus form a chain, in which their order
 * decides which shader a node gets. When the chain ends without success, the messages of its
 * generators are joined into one error.
 */
#include "research/ombrin/flow/opengl31/node_shader_registry.h"

#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"
#include "research/ombrin/flow/opengl31/activation_shaders.h"
#include "research/ombrin/flow/opengl31/arithmetic_shaders.h"
#include "research/ombrin/flow/opengl31/concat_shaders.h"
#include "research/ombrin/flow/opengl31/convolution_shaders.h"
#include "research/ombrin/flow/opengl31/layout_shaders.h"
#include "research/ombrin/flow/opengl31/pooling_shaders.h"

namespace research::ombrin::flow::opengl {
namespace {

// A generator is a plain function pointer, so the table can be a compile-time constant.
struct Registration {
  OperationType type;
  CodeGenerator generate;
};

// For each node, the first one counts that takes it.
constexpr Registration kRegistrations[] = {
    {OperationType::kAdd, GenerateAdd},
    {OperationType::kApplyMask, GenerateApplyMask},
    {OperationType::kConcat, GenerateSpecificConcat},
    {OperationType::kConcat, GenerateAlignedConcatByChannels},
    {OperationType::kConcat, GenerateFlatConcat},
    {OperationType::kConcat, GenerateConcatByAnyChannel},
    {OperationType::kConvolution2D, GenerateConvolution1x1},
    {OperationType::kConvolution2D, GenerateConvolution},
    {OperationType::kConvolutionTransposed, GenerateConvolutionTransposed},
    {OperationType::kDepthwiseConvolution, GenerateDepthwiseConvolution},
    {OperationType::kFullyConnected, GenerateFullyConnected},
    {OperationType::kMaxPoolingIndices, GenerateMaxPoolingIndices},
    {OperationType::kMaxUnpoolingIndices, GenerateMaxUnpooling},
    {OperationType::kMultiplyScalar, GenerateMultiplyScalar},
    {OperationType::kPad, GeneratePad},
    {OperationType::kPooling2D, GeneratePooling},
    {OperationType::kPReLU, GeneratePReLU},
    {OperationType::kReLU, GenerateReLU},
    {OperationType::kReshape, GenerateReshape},
    {OperationType::kSigmoid, GenerateSigmoid},
    {OperationType::kSlice, GenerateSlice},
    {OperationType::kSoftMax, GenerateSoftMax},
    {OperationType::kSubtract, GenerateSubtract},
    {OperationType::kTanh, GenerateTanh},
    {OperationType::kUpsample2D, GenerateUpsamplingBilinear}};

// Holds no state of its own, so one call leaves nothing behind for the next.
class Registry : public NodeShader {
 public:
  util::Status GenerateCode(const GenerationContext& context,
                            GeneratedCode* code) const override {
    // Stays empty if no entry has the node's type. The error then ends after the colon and space.
    std::vector<std::string> reasons;
    for (const Registration& registration : kRegistrations) {
      // The node keeps its type as text, so the comparison is between strings.
      if (context.node->operation.type != ToString(registration.type)) continue;
      *code = {};
      // Generators expect empty code, and one that fails may already have filled some of it.
      // Clearing it before each attempt keeps those leftovers out of the next result.
      const util::Status status = registration.generate(context, code);
      if (status.ok()) return status;
      reasons.push_back(status.message());
    }
    // The status codes of the generators are dropped here and only their messages survive, so
    // callers see NOT_FOUND whatever the cause was.
    return util::NotFoundError(absl::StrCat(
        "Suitable node shader is not found: ", absl::StrJoin(reasons, ", ")));
  }
};

}  // namespace

std::unique_ptr<NodeShader> NewNodeShaderRegistry() {
  return std::make_unique<Registry>();
}

}  // namespace research::ombrin::flow::opengl
