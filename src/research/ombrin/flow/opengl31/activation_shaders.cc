/*
 * Generates the shader source of activation functions together with the parameters and objects it
 * names between dollar signs. Four generators pass statements that rewrite value_0, four channels
 * at a time, to SetElementwiseCode. Softmax needs all channels of a pixel at once and so writes
 * its own loops, reads and writes and sets its own workload.
 */
#include "research/ombrin/flow/opengl31/activation_shaders.h"

#include <string>
#include <variant>
#include <vector>

#include "absl/strings/str_cat.h"
#include "research/ombrin/flow/opengl31/weight_layout.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// A slope for each channel.
util::Status AddAlpha(const Tensor<Linear>& alpha, const BHWC& output,
                      GeneratedCode* code) {
  if (alpha.shape.v != output.c) {
    return util::InvalidArgumentError(
        "Alpha shape does not match the number of channels.");
  }
  code->objects = {{"alpha", MakeReadonlyObject(alpha.data)}};
  code->objects[0].second.object_type = ObjectType::kBuffer;
  return util::OkStatus();
}

// A slope for each element.
util::Status AddAlpha(const Tensor<HWC>& alpha, const BHWC& output,
                      GeneratedCode* code) {
  // The batch does not count: an output {1, 2, 3, 6} needs slopes of {2, 3, 6}.
  if (alpha.shape != ConvertShape<HWC>(output)) {
    return util::InvalidArgumentError(
        "Alpha shape does not match input shape.");
  }
  std::vector<float> slopes;
  // Puts the slopes in the order of the shader's values, slices of four channels one after
  // another, so that linear_index finds both.
  RETURN_IF_ERROR(ConvertToPHWC4(alpha, &slopes));
  code->objects = {{"alpha", MakeReadonlyObject(slopes)}};
  return util::OkStatus();
}

}  // namespace

util::Status GeneratePReLU(const GenerationContext& context,
                           GeneratedCode* code) {
  const auto& attr = context.node->operation.As<PReLUAttributes>();
  const BHWC output = OutputShape(context);
  RETURN_IF_ERROR(std::visit(
      [&](const auto& alpha) { return AddAlpha(alpha, output, code); },
      attr.alpha));
  const bool is_linear = std::holds_alternative<Tensor<Linear>>(attr.alpha);
  // A clip of 0 means no upper limit. With clip 20 and slope 0.5, 30 gives 20 and -4 gives 0 + 0.5
  // * -4 = -2.
  if (attr.clip != 0) code->parameters = {{"clip", attr.clip}};
  SetElementwiseCode(
      absl::StrCat(
          "value_0 = ",
          attr.clip == 0 ? "max(value_0, 0.0)" : "clamp(value_0, 0.0, $clip$)",
          " + $alpha[", is_linear ? "gid.z" : "linear_index",
          "]$ * min(value_0, 0.0);"),
      code);
  return util::OkStatus();
}

util::Status GenerateReLU(const GenerationContext& context,
                          GeneratedCode* code) {
  const auto& attr = context.node->operation.As<ReLUAttributes>();
  std::string source;
  // A slope rules out the floor, which is then not read: with 1.5, -2 becomes -3. Without a slope
  // and with floor -1, -2 becomes -1.
  if (attr.alpha != 0) {
    code->parameters.push_back({"alpha", attr.alpha});
    source = "value_0 = max(value_0, 0.0) + $alpha$ * min(value_0, 0.0);";
  } else {
    code->parameters.push_back({"lowest", attr.floor});
    source = "value_0 = max(value_0, $lowest$);";
  }
  if (attr.clip != 0) {
    code->parameters.push_back({"clip", attr.clip});
    source += " value_0 = min(value_0, $clip$);";
  }
  SetElementwiseCode(source, code);
  return util::OkStatus();
}

util::Status GenerateSigmoid(const GenerationContext&, GeneratedCode* code) {
  SetElementwiseCode("value_0 = 1.0 / (1.0 + exp(-1.0 * value_0));", code);
  return util::OkStatus();
}

// The maximum is subtracted from all, so that no power becomes too large for a
// float. One invocation takes all channels of a pixel.
util::Status GenerateSoftMax(const GenerationContext& context,
                             GeneratedCode* code) {
  const BHWC output = OutputShape(context);
  if (InputShapes(context)[0] != output) {
    return util::InvalidArgumentError("Input and output shape does not match");
  }
  if (context.node->operation.As<SoftMaxAttributes>().axis != Axis::kChannels) {
    return util::UnimplementedError(
        "Softmax is only supported for channels axis.");
  }
  // Tells whether a lane of the last slice holds a channel. For 6 channels, 5 % 4 = 1 keeps lanes
  // 0 and 1, a mask of {1, 1, 0, 0}; for 8, 7 % 4 = 3 keeps all.
  const auto is_channel = [&output](int lane) {
    return (output.c - 1) % 4 >= lane ? 1.0f : 0.0f;
  };
  code->parameters = {{"src_depth", SliceCount(output.c)},
                      {"mask", float4{is_channel(0), is_channel(1),
                                      is_channel(2), is_channel(3)}}};
  // One layer deep, as each invocation walks through the slices itself in steps of plane_size.
  code->workload = {static_cast<uint32_t>(output.w),
                    static_cast<uint32_t>(output.h), 1};
  // Unused lanes of the last slice first take its x, which is a real channel, so they cannot raise
  // the maximum. The mask then makes their powers 0, in the sum and in the output. The loops leave
  // out the last slice and do not run at all for up to 4 channels.
  code->source_code = R"(
  int plane_size = $workload_x$ * $workload_y$;
  int last_index = linear_index + ($src_depth$ - 1) * plane_size;
  highp vec4 last = $input_data_0[last_index]$;
  last = mix(last.xxxx, last, greaterThan($mask$, vec4(0.0)));
  highp vec4 maxima = last;
  for (int i = linear_index; i < last_index; i += plane_size) {
    maxima = max(maxima, $input_data_0[i]$);
  }
  highp float maximum =
      max(max(maxima.x, maxima.y), max(maxima.z, maxima.w));

  highp vec4 last_power = $mask$ * exp(last - maximum);
  highp float sum = dot(vec4(1.0), last_power);
  for (int i = linear_index; i < last_index; i += plane_size) {
    sum += dot(vec4(1.0), exp($input_data_0[i]$ - maximum));
  }
  for (int i = linear_index; i < last_index; i += plane_size) {
    highp vec4 power = exp($input_data_0[i]$ - maximum);
    $output_data_0[i] = power / sum$;
  }
  $output_data_0[last_index] = last_power / sum$;
)";
  return util::OkStatus();
}

util::Status GenerateTanh(const GenerationContext&, GeneratedCode* code) {
  // Large values make the power infinite, but not the result.
  SetElementwiseCode("value_0 = 1.0 - 2.0 / (exp(2.0 * value_0) + 1.0);", code);
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
