/*
 * Generates shader code that joins tensors along one axis. Channels are stored in slices of four,
 * so a join along channels may have to move single components to other places, while a join along
 * height or width copies whole vectors. Each generator checks its inputs first and returns an
 * error, with the code untouched, if the case is not its own, so a caller can go on to another.
 * Most of the shaders set value_0 and leave storing it to the automatic output; the one that
 * handles all channels of a pixel at once writes the output itself.
 */
#include "research/ombrin/flow/opengl31/concat_shaders.h"

#include <cstdint>
#include <string>

#include "absl/strings/str_cat.h"

namespace research::ombrin::flow::opengl {
namespace {

bool IsAlongChannels(const GenerationContext& context,
                     const std::vector<BHWC>& inputs) {
  return context.node->operation.As<ConcatAttributes>().axis ==
             Axis::kChannels &&
         HaveEqualSize(inputs, &BHWC::h) && HaveEqualSize(inputs, &BHWC::w);
}

std::vector<int32_t> ChannelsOf(const std::vector<BHWC>& shapes) {
  std::vector<int32_t> channels;
  for (const BHWC& shape : shapes) channels.push_back(shape.c);
  return channels;
}

// Each invocation looks for the channels of its slice.
void FindChannels(const std::vector<BHWC>& inputs, GeneratedCode* code) {
  // With inputs of 100 and 200 channels, output channel 130 is not below 100, becomes 30 and is
  // found in the second input, in slice 7, component 2. In the last slice, channels past the end
  // match no input and are not assigned.
  code->source_code = R"(
  int pixel = gid.y * $workload_x$ + gid.x;
  int plane_size = $workload_x$ * $workload_y$;
  for (int i = 0; i < 4; ++i) {
    int channel = gid.z * 4 + i;
)";
  // One branch for each input, so the source grows with the number of inputs and not with that of
  // channels.
  for (size_t i = 0; i < inputs.size(); ++i) {
    absl::StrAppend(&code->source_code, "    if (channel < ", inputs[i].c,
                    ") {\n      value_0[i] = $input_data_", i,
                    "[channel / 4 * plane_size + pixel]$[channel % 4];\n"
                    "      continue;\n    }\n    channel -= ",
                    inputs[i].c, ";\n");
  }
  code->source_code += "  }\n";
  code->output = IOStructure::kAuto;
}

}  // namespace

util::Status GenerateSpecificConcat(const GenerationContext& context,
                                    GeneratedCode* code) {
  const std::vector<BHWC> inputs = InputShapes(context);
  const std::vector<int32_t> channels = ChannelsOf(inputs);
  const char* source = nullptr;
  if (channels == std::vector<int32_t>{3, 1, 1}) {
    // Five channels in two slices: the first input fills xyz of slice 0, the second supplies its
    // w, and the third starts slice 1.
    source = R"(
  int pixel = gid.y * $workload_x$ + gid.x;
  if (gid.z == 0) {
    value_0 = $input_data_0[pixel]$;
    value_0.w = $input_data_1[pixel]$.x;
  } else {
    value_0.x = $input_data_2[pixel]$.x;
  }
)";
  } else if (channels == std::vector<int32_t>{11, 5}) {
    // The first input ends with three channels in slice 2, where w is free for the first channel
    // of the second input. The other four go to slice 3: yzw of the second input's slice 0, then x
    // of its slice 1.
    source = R"(
  int pixel = gid.y * $workload_x$ + gid.x;
  if (gid.z < 3) {
    value_0 = $input_data_0[linear_index]$;
    if (gid.z == 2) value_0.w = $input_data_1[pixel]$.x;
  } else {
    value_0.xyz = $input_data_1[pixel]$.yzw;
    int next_slice = pixel + $workload_x$ * $workload_y$;
    value_0.w = $input_data_1[next_slice]$.x;
  }
)";
  }
  // The channel counts alone do not tell the axis, so inputs that match above can still be refused
  // here.
  if (source == nullptr || !IsAlongChannels(context, inputs)) {
    return util::UnimplementedError("This specific case is not supported");
  }
  code->source_code = source;
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

util::Status GenerateAlignedConcatByChannels(const GenerationContext& context,
                                             GeneratedCode* code) {
  const std::vector<BHWC> inputs = InputShapes(context);
  // With multiples of four, each output slice comes from a single input and can be copied whole.
  if (!IsAlongChannels(context, inputs) || inputs.size() != 2 ||
      inputs[0].c % 4 != 0 || inputs[1].c % 4 != 0) {
    return util::InvalidArgumentError(
        "This case is not supported by aligned concat");
  }
  // The first slice that belongs to the second input. With 8 channels in the first input it is 2,
  // and output slice 2 reads slice 0 of the second.
  code->parameters = {{"border", inputs[0].c / 4}};
  code->source_code = R"(
  if (gid.z < $border$) {
    value_0 = $input_data_0[linear_index]$;
  } else {
    int src_index = linear_index - $border$ * $workload_x$ * $workload_y$;
    value_0 = $input_data_1[src_index]$;
  }
)";
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

util::Status GenerateFlatConcat(const GenerationContext& context,
                                GeneratedCode* code) {
  const std::vector<BHWC> inputs = InputShapes(context);
  const Axis axis = context.node->operation.As<ConcatAttributes>().axis;
  const bool by_height = axis == Axis::kHeight;
  // The sizes across the axis must agree, and so must the channels, since whole slices are copied.
  if (inputs.size() < 2 || (!by_height && axis != Axis::kWidth) ||
      !HaveEqualSize(inputs, by_height ? &BHWC::w : &BHWC::h) ||
      !HaveEqualSize(inputs, &BHWC::c)) {
    return util::InvalidArgumentError(
        "This case is not supported by flat concat");
  }
  HW first = {0, 0};  // Where in the output the input begins.
  const char* separator = "";
  for (size_t i = 0; i < inputs.size(); ++i) {
    const HW size = ConvertShape<HW>(inputs[i]);
    // Testing the upper end is enough: the branches form an else-if chain, and smaller positions
    // were taken by earlier inputs.
    const std::string is_inside =
        by_height ? absl::StrCat("gid.y < ", first.h + size.h)
                  : absl::StrCat("gid.x < ", first.w + size.w);
    // The index uses the input's own height and width. For widths 2 and 3 and height 4, the output
    // position x = 3, y = 1, z = 1 gives (4 + 1) * 3 + 3 - 2 = 16, which is x = 1 in the second
    // input.
    absl::StrAppend(&code->source_code, separator, "if (", is_inside, ") {\n",
                    "  int src_index = (gid.z * ", size.h, " + gid.y - ",
                    first.h, ") * ", size.w, " + gid.x - ", first.w, ";\n",
                    "  value_0 = $input_data_", i, "[src_index]$;\n}");
    separator = " else ";
    (by_height ? first.h : first.w) += by_height ? size.h : size.w;
  }
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

// One invocation takes all channels of a pixel, unless they are many.
util::Status GenerateConcatByAnyChannel(const GenerationContext& context,
                                        GeneratedCode* code) {
  const std::vector<BHWC> inputs = InputShapes(context);
  if (!IsAlongChannels(context, inputs) || inputs.size() < 2) {
    return util::UnimplementedError("This case is not supported by concat");
  }
  const BHWC output = OutputShape(context);
  // Drivers take minutes to compile a line for each of some thousand.
  constexpr int32_t kMostChannelsWithALine = 256;
  if (output.c > kMostChannelsWithALine) {
    FindChannels(inputs, code);
    return util::OkStatus();
  }
  // The depth is 1 since each invocation loops over all slices itself. Width and height are still
  // those of the output, so plane_size is the distance between two slices.
  code->workload = {static_cast<uint32_t>(output.w),
                    static_cast<uint32_t>(output.h), 1};
  std::string& source = code->source_code;
  source = R"(
  int plane_size = $workload_x$ * $workload_y$;
  highp vec4 src;
  highp vec4 dst = vec4(0);
)";
  int32_t dst_channel = 0;
  for (size_t i = 0; i < inputs.size(); ++i) {
    for (int32_t channel = 0; channel < inputs[i].c; ++channel) {
      // Fetches the next slice of the input once for the four channels that follow. It also starts
      // afresh at channel 0 of each input.
      if (channel % 4 == 0) {
        absl::StrAppend(&source, "src = $input_data_", i, "[linear_index + ",
                        channel / 4, " * plane_size]$;\n");
      }
      // Source and target components drift apart when an input ends within a slice: after 3
      // channels, the next input's src[0] goes to dst[3].
      absl::StrAppend(&source, "dst[", dst_channel % 4, "] = src[", channel % 4,
                      "];\n");
      ++dst_channel;
      // Stores a slice when it is full or the channels run out. With 5 channels, slice (4 - 1) / 4
      // = 0 is stored after the fourth and slice (5 - 1) / 4 = 1 after the fifth.
      if (dst_channel % 4 == 0 || dst_channel == output.c) {
        absl::StrAppend(&source, "$output_data_0[linear_index + ",
                        (dst_channel - 1) / 4, " * plane_size] = dst$;\n");
      }
    }
  }
  // The output mode is left alone here, as the source already contains the writes to
  // $output_data_0.
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
