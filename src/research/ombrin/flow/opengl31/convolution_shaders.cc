/*
 * Writes shader text, parameters and weight objects for plain, transposed and depthwise
 * convolutions and for fully connected layers. A generator strings together pieces of text that
 * share names: a loop sets `coord` and `i`, kAddPixel or similar text adds to value_0, and
 * AddBias() follows once the loops are closed. Some steps assign to a field of the code and others
 * append to it, so their order matters. Except for pairs of pixels in GenerateConvolution1x1(),
 * the result stays in value_0 and the output is set to kAuto.
 */
#include "research/ombrin/flow/opengl31/convolution_shaders.h"

#include <cstdint>
#include <vector>

#include "research/ombrin/flow/opengl31/weight_layout.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// Where the elements of the kernel lie, relative to the output's pixel times
// the strides.
std::vector<int2> KernelOffsets(const Convolution2DAttributes& attr) {
  // Goes row by row, because the index of an offset is also the index of the element in the
  // weights. With 3 columns, a dilation of 2 and a padding of 1, the x offsets are -1, 1 and 3.
  std::vector<int2> offsets;
  for (int32_t y = 0; y < attr.weights.shape.h; ++y) {
    for (int32_t x = 0; x < attr.weights.shape.w; ++x) {
      offsets.push_back({attr.dilations.w * x - attr.padding.prepended.w,
                         attr.dilations.h * y - attr.padding.prepended.h});
    }
  }
  return offsets;
}

bool HasPadding(const Padding2D& padding) {
  return padding.prepended != HW{0, 0} || padding.appended != HW{0, 0};
}

// Begins a loop over the elements of the kernel, which the caller ends: element
// i meets the input's pixel at `coord`.
void BeginKernelLoop(const GenerationContext& context,
                     const Convolution2DAttributes& attr, GeneratedCode* code) {
  const BHWC input = InputShapes(context)[0];
  const OHWI& kernel = attr.weights.shape;
  // This replaces all parameters, so callers have to append theirs afterwards.
  code->parameters = {{"offsets_count", kernel.h * kernel.w},
                      {"offsets", KernelOffsets(attr)},
                      {"src_width", input.w},
                      {"src_height", input.h},
                      {"stride", int2{attr.strides.w, attr.strides.h}}};
  code->source_code += R"(
  for (int i = 0; i < $offsets_count$; ++i) {
    ivec2 coord = gid.xy * $stride$ + $offsets[i]$;
)";
  // With padding, some elements lie outside the input. Skipping them has the same effect as
  // reading zeros there. Without padding the test is left out of the inner loop, which relies on
  // an output size that keeps the kernel inside the input.
  if (!HasPadding(attr.padding)) return;
  code->source_code += R"(
    if (coord.x < 0 || coord.y < 0 ||
        coord.x >= $src_width$ || coord.y >= $src_height$) {
      continue;
    }
)";
}

// Adds what the pixel at `coord` gives through element i.
constexpr char kAddPixel[] = R"(
    for (int l = 0; l < $src_depth$; ++l) {
      int src_index = (l * $src_height$ + coord.y) * $src_width$ + coord.x;
      vec4 src = $input_data_0[src_index]$;
      value_0.x += dot(src, $weights[l * 4 + 0, i, gid.z]$);
      value_0.y += dot(src, $weights[l * 4 + 1, i, gid.z]$);
      value_0.z += dot(src, $weights[l * 4 + 2, i, gid.z]$);
      value_0.w += dot(src, $weights[l * 4 + 3, i, gid.z]$);
    }
)";

// Appends to the objects, so a later assignment to them would drop the weights. `size` sets how
// the shader indexes the data and has to fit the indices used in its text.
util::Status AddWeights(const Tensor<OHWI>& weights, const uint3& size,
                        GeneratedCode* code) {
  std::vector<float> data;
  RETURN_IF_ERROR(ConvertToPHWO4I4(weights, &data));
  code->objects.push_back({"weights", MakeReadonlyObject(size, data)});
  return util::OkStatus();
}

// Ends code that has the result in value_0.
void AddBias(const Tensor<Linear>& bias, GeneratedCode* code) {
  // Without a bias neither the object nor the line that reads it is added.
  if (bias.data.empty()) return;
  code->objects.push_back({"bias", MakeReadonlyObject(bias.data)});
  code->source_code += "value_0 += $bias[gid.z]$;\n";
}

// Of a kernel with a single element: four rows for each slice of input
// channels, for each slice of output channels.
uint3 SizeOf1x1Weights(const OHWI& kernel) {
  // The converted data is the same as for the general size, only indexed differently: with one
  // element, l * 4 + row in a single line becomes column `row` of line l. For 5 input and 6 output
  // channels this gives {4, 2, 2}, 16 vectors of four weights.
  return {4, static_cast<uint32_t>(SliceCount(kernel.i)),
          static_cast<uint32_t>(SliceCount(kernel.o))};
}

// Takes each pixel of the output from the one of the input at its place.
constexpr char kConvolve1x1[] = R"(
  for (int l = 0; l < $src_depth$; ++l) {
    int src_index = (l * $workload_y$ + gid.y) * $workload_x$ + gid.x;
    vec4 src = $input_data_0[src_index]$;
    value_0.x += dot(src, $weights[0, l, gid.z]$);
    value_0.y += dot(src, $weights[1, l, gid.z]$);
    value_0.z += dot(src, $weights[2, l, gid.z]$);
    value_0.w += dot(src, $weights[3, l, gid.z]$);
  }
)";

// The same for two pixels side by side, which share the weights.
constexpr char kConvolveTwo1x1[] = R"(
  highp vec4 value_0 = vec4(0);
  highp vec4 value_1 = vec4(0);
  for (int l = 0; l < $src_depth$; ++l) {
    vec4 weights_x = $weights[0, l, gid.z]$;
    vec4 weights_y = $weights[1, l, gid.z]$;
    vec4 weights_z = $weights[2, l, gid.z]$;
    vec4 weights_w = $weights[3, l, gid.z]$;
    int src_index = ((l * $workload_y$ + gid.y) * $workload_x$ + gid.x) * 2;
    vec4 src0 = $input_data_0[src_index]$;
    value_0.x += dot(src0, weights_x);
    value_0.y += dot(src0, weights_y);
    value_0.z += dot(src0, weights_z);
    value_0.w += dot(src0, weights_w);
    vec4 src1 = $input_data_0[src_index + 1]$;
    value_1.x += dot(src1, weights_x);
    value_1.y += dot(src1, weights_y);
    value_1.z += dot(src1, weights_z);
    value_1.w += dot(src1, weights_w);
  }
)";

// Names the first condition that fails. GenerateConvolution1x1() asks this before it writes to the
// code, so a refused convolution leaves the code as it was.
util::Status CheckIs1x1(const Convolution2DAttributes& attr) {
  const char* reason = nullptr;
  if (attr.weights.shape.h != 1 || attr.weights.shape.w != 1) {
    reason = "Height and width should be 1.";
  } else if (attr.dilations != HW{1, 1}) {
    reason = "Dilations are not supported.";
  } else if (attr.strides != HW{1, 1}) {
    reason = "Strides are not supported.";
  } else if (HasPadding(attr.padding)) {
    reason = "Padding is not supported.";
  }
  return reason == nullptr ? util::OkStatus()
                           : util::UnimplementedError(reason);
}

// Each choice has 256 invocations; with more slices, they move from the plane to the depth. For
// example, 6 output channels make 2 slices and get {16, 8, 2}. The tests depend on their ascending
// order.
uint3 WorkgroupFor1x1(int32_t dst_depth) {
  if (dst_depth < 2) return {16, 16, 1};
  if (dst_depth < 4) return {16, 8, 2};
  if (dst_depth < 8) return {8, 8, 4};
  if (dst_depth < 32) return {8, 4, 8};
  if (dst_depth < 64) return {4, 4, 16};
  return {2, 8, 16};
}

}  // namespace

util::Status GenerateConvolution(const GenerationContext& context,
                                 GeneratedCode* code) {
  const auto& attr = context.node->operation.As<Convolution2DAttributes>();
  const OHWI& kernel = attr.weights.shape;
  RETURN_IF_ERROR(AddWeights(attr.weights, PHWO4I4TextureSize(kernel), code));
  BeginKernelLoop(context, attr, code);
  // Has to follow BeginKernelLoop(), which assigns the parameters.
  code->parameters.push_back({"src_depth", SliceCount(kernel.i)});
  code->source_code += kAddPixel;
  // Ends the loop over the kernel. The bias comes after it, or it would be added once for each
  // element.
  code->source_code += "  }\n";
  AddBias(attr.bias, code);
  code->output = IOStructure::kAuto;
  // For other kernels and strides the workgroup is left as it came.
  if (attr.strides == HW{4, 4} && kernel.h == 7 && kernel.w == 7) {
    code->workgroup = {8, 8, 8};
  }
  return util::OkStatus();
}

util::Status GenerateConvolution1x1(const GenerationContext& context,
                                    GeneratedCode* code) {
  const auto& attr = context.node->operation.As<Convolution2DAttributes>();
  RETURN_IF_ERROR(CheckIs1x1(attr));
  const OHWI& kernel = attr.weights.shape;
  const BHWC output = OutputShape(context);
  const int32_t dst_depth = SliceCount(output.c);
  code->parameters = {{"src_depth", SliceCount(kernel.i)}};
  RETURN_IF_ERROR(AddWeights(attr.weights, SizeOf1x1Weights(kernel), code));
  code->workgroup = WorkgroupFor1x1(dst_depth);
  // Pairs of pixels need an even width. An odd one is computed pixel by pixel, with the workload
  // left alone.
  if (output.w % 2 != 0) {
    code->source_code = kConvolve1x1;
    AddBias(attr.bias, code);
    code->output = IOStructure::kAuto;
    return util::OkStatus();
  }
  code->source_code = kConvolveTwo1x1;
  AddBias(attr.bias, code);
  // AddBias() knows only value_0. Both pixels lie in the same slice, so they take the same bias.
  if (!attr.bias.data.empty()) {
    code->source_code += "value_1 += $bias[gid.z]$;\n";
  }
  code->source_code += R"(
  $output_data_0[linear_index * 2] = value_0$;
  $output_data_0[linear_index * 2 + 1] = value_1$;
)";
  // The workload counts pairs, and the indices in the text are doubled to match. For an output 8
  // wide and 4 high, x is halved to 4; pair 1 of row 2 in slice 1 reads from ((1 * 4 + 2) * 4 + 1)
  // * 2 = 50, which is pixel 2 of that row.
  code->workload = {static_cast<uint32_t>(output.w / 2),
                    static_cast<uint32_t>(output.h),
                    static_cast<uint32_t>(dst_depth)};
  return util::OkStatus();
}

// Gathers what the input's pixels add to this one of the output: pixel x of the
// input and element k of the kernel meet at x * stride + k - padding.
util::Status GenerateConvolutionTransposed(const GenerationContext& context,
                                           GeneratedCode* code) {
  const auto& attr =
      context.node->operation.As<ConvolutionTransposedAttributes>();
  const BHWC input = InputShapes(context)[0];
  const OHWI& kernel = attr.weights.shape;
  // Only the padding in front moves pixels. The appended padding is not read here; it matters just
  // for the size of the output.
  const HW& padding = attr.padding.prepended;
  code->parameters = {{"src_width", input.w},
                      {"src_height", input.h},
                      {"src_depth", SliceCount(kernel.i)},
                      {"kernel_size", int2{kernel.w, kernel.h}},
                      {"stride", int2{attr.stride.w, attr.stride.h}},
                      {"padding", int2{padding.w, padding.h}}};
  RETURN_IF_ERROR(AddWeights(attr.weights, PHWO4I4TextureSize(kernel), code));
  // Walks over the elements k for which place - k is a multiple of the stride. With stride 2,
  // padding 1 and 4 elements, output pixel 1 has place 2: k = 0 meets input pixel 1 and k = 2
  // meets pixel 0. Since `end` is at most place + 1, coordinates cannot become negative and only
  // the upper bounds are tested.
  code->source_code = R"(
  ivec2 place = gid.xy + $padding$;
  ivec2 first = place % $stride$;
  ivec2 end = min(place + 1, $kernel_size$);
  for (int ky = first.y; ky < end.y; ky += $stride.y$) {
    for (int kx = first.x; kx < end.x; kx += $stride.x$) {
      ivec2 coord = (place - ivec2(kx, ky)) / $stride$;
      if (coord.x >= $src_width$ || coord.y >= $src_height$) continue;
      int i = ky * $kernel_size.x$ + kx;
)";
  code->source_code += kAddPixel;
  // Closes both loops over the kernel, before the bias is added once.
  code->source_code += "    }\n  }\n";
  AddBias(attr.bias, code);
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

util::Status GenerateDepthwiseConvolution(const GenerationContext& context,
                                          GeneratedCode* code) {
  const auto& attr =
      context.node->operation.As<DepthwiseConvolution2DAttributes>();
  std::vector<float> weights;
  RETURN_IF_ERROR(ConvertToPIOHW4(attr.weights, &weights));
  // Assigns the objects, so this has to come before AddBias() appends one.
  code->objects = {{"weights", MakeReadonlyObject(weights)}};
  // With a multiplier of 2, output slice 3 holds channels 12 to 15. It reads slice 1,
  // first_channel is 4, and `channels` becomes 2, 2, 3, 3: input channels 6, 6, 7, 7. This text is
  // assigned, so it must precede the loop, which is appended.
  code->source_code = R"(
  // The slice and in it the channels that become those of the output's slice.
  int src_slice = gid.z / $channel_multiplier$;
  int first_channel = gid.z % $channel_multiplier$ * 4;
  ivec4 channels = (first_channel + ivec4(0, 1, 2, 3)) / $channel_multiplier$;
)";
  BeginKernelLoop(context, attr, code);
  // The first size of the weights is the number of output channels made from each input channel.
  // It is appended after BeginKernelLoop() has replaced the parameters.
  code->parameters.push_back({"channel_multiplier", attr.weights.shape.o});
  code->source_code += R"(
    int src_index = (src_slice * $src_height$ + coord.y) * $src_width$ + coord.x;
    vec4 src = $input_data_0[src_index]$;
    int weight_index = gid.z * $offsets_count$ + i;
    value_0 += vec4(src[channels.x], src[channels.y], src[channels.z],
                    src[channels.w]) * $weights[weight_index]$;
  }
)";
  AddBias(attr.bias, code);
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

// Input and output are single pixels.
util::Status GenerateFullyConnected(const GenerationContext& context,
                                    GeneratedCode* code) {
  const auto& attr = context.node->operation.As<FullyConnectedAttributes>();
  const OHWI& kernel = attr.weights.shape;
  // With one pixel gid.x and gid.y are 0, so the text for 1x1 kernels reads slice l at index l.
  // The kernel's height and width have to be 1: they are not checked here, and the size of the
  // weights ignores them.
  code->parameters = {{"src_depth", SliceCount(kernel.i)}};
  RETURN_IF_ERROR(AddWeights(attr.weights, SizeOf1x1Weights(kernel), code));
  code->source_code = kConvolve1x1;
  AddBias(attr.bias, code);
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
