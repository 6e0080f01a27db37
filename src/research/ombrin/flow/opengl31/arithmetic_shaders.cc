/*
 * Generates shader source for adding, subtracting, masking and scaling. The code is picked by the
 * kind of attribute or by the input shapes, and inputs that cannot be combined give an error.
 * Where inputs are read at the same position, a statement on value_0 goes to SetElementwiseCode;
 * where the second is indexed differently, the source reads both itself and leaves the output to
 * kAuto.
 */
#include "research/ombrin/flow/opengl31/arithmetic_shaders.h"

#include <string>
#include <variant>

#include "absl/strings/str_cat.h"

namespace research::ombrin::flow::opengl {
namespace {

bool IsOnePixelFor(const BHWC& shape, const BHWC& image) {
  return shape.h == 1 && shape.w == 1 && shape.c == image.c;
}

}  // namespace

util::Status GenerateAdd(const GenerationContext& context,
                         GeneratedCode* code) {
  const auto& attr = context.node->operation.As<AddAttributes>();
  if (const auto* constant = std::get_if<Tensor<Linear>>(&attr.param)) {
    code->objects = {{"add_buffer", MakeReadonlyObject(constant->data)}};
    SetElementwiseCode("value_0 += $add_buffer[gid.z]$;", code);
    return util::OkStatus();
  }
  const std::vector<BHWC> inputs = InputShapes(context);
  // Spreads a second input of one pixel over the first. It has one element per slice, so gid.z
  // alone is its index. Comes before the loop below, which would refuse the unequal shapes.
  if (inputs.size() == 2 && IsOnePixelFor(inputs[1], inputs[0])) {
    code->source_code =
        "value_0 = $input_data_0[linear_index]$ + $input_data_1[gid.z]$;";
    code->output = IOStructure::kAuto;
    return util::OkStatus();
  }
  // Three inputs give value_0 = value_0 + value_1 + value_2; a single one passes through
  // unchanged.
  std::string source = "value_0 = value_0";
  for (size_t i = 1; i < inputs.size(); ++i) {
    if (inputs[i] != inputs[0]) {
      return util::InvalidArgumentError("Shapes are not equal");
    }
    absl::StrAppend(&source, " + value_", i);
  }
  SetElementwiseCode(source + ";", code);
  return util::OkStatus();
}

util::Status GenerateApplyMask(const GenerationContext& context,
                               GeneratedCode* code) {
  const std::vector<BHWC> inputs = InputShapes(context);
  if (inputs.size() != 2 || !HaveEqualSize(inputs, &BHWC::h) ||
      !HaveEqualSize(inputs, &BHWC::w) || inputs[1].c != 1) {
    return util::InvalidArgumentError(
        "This case is not supported by apply mask operation");
  }
  // The mask has one channel and so one slice, with its value in x; its index leaves out gid.z. In
  // a workload 3 wide, gid (2, 1) reads element 1 * 3 + 2 = 5.
  code->source_code = R"(
  int mask_index = gid.y * $workload_x$ + gid.x;
  value_0 = $input_data_0[linear_index]$ * $input_data_1[mask_index]$.x;
)";
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

util::Status GenerateMultiplyScalar(const GenerationContext& context,
                                    GeneratedCode* code) {
  const auto& attr = context.node->operation.As<MultiplyScalarAttributes>();
  if (const auto* scalar = std::get_if<float>(&attr.param)) {
    code->parameters = {{"scalar", *scalar}};
    SetElementwiseCode("value_0 *= $scalar$;", code);
    return util::OkStatus();
  }
  const auto& factors = std::get<Tensor<Linear>>(attr.param).data;
  // Refused before a buffer is made, as the shader would read a factor for each slice.
  if (factors.empty()) {
    return util::InvalidArgumentError("Empty parameters for Multiplication.");
  }
  code->objects = {{"mul_buffer", MakeReadonlyObject(factors)}};
  SetElementwiseCode("value_0 *= $mul_buffer[gid.z]$;", code);
  return util::OkStatus();
}

util::Status GenerateSubtract(const GenerationContext& context,
                              GeneratedCode* code) {
  const std::vector<BHWC> inputs = InputShapes(context);
  if (inputs.size() != 2 || inputs[0] != inputs[1]) {
    return util::InvalidArgumentError(
        "This case is not supported by subtract operation");
  }
  SetElementwiseCode("value_0 -= value_1;", code);
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
