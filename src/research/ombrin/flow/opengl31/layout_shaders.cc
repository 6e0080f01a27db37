/*
 * Generates the shader code for padding, reshaping, slicing and bilinear upsampling. Each
 * generator checks what it supports, passes shapes and attributes as parameters that the source
 * names between "$" signs, and leaves a body that computes value_0, the four channels of slice
 * gid.z at pixel gid.xy. All of them read the input as PHWC4, where a vec4 is at (slice * height +
 * y) * width + x. Sizes are handed over as width, height, channels to match the order of gid.
 */
#include "research/ombrin/flow/opengl31/layout_shaders.h"

#include <cstdint>

#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

bool IsNegative(const HWC& shape) {
  return shape.h < 0 || shape.w < 0 || shape.c < 0;
}

util::Status CheckUpsampling(const Upsample2DAttributes& attr,
                             const BHWC& input, const BHWC& output) {
  // Equal sizes pass; it is enough for one side to shrink to be refused.
  if (input.w > output.w || input.h > output.h) {
    return util::InvalidArgumentError("Output size is less than input size.");
  }
  if (ConvertShape<HW>(output) != attr.new_shape) {
    return util::InvalidArgumentError(
        "Output size does not match new_size in attributes.");
  }
  if (input.c != output.c) {
    return util::InvalidArgumentError("Input/output channels mismatch.");
  }
  if (attr.type != UpsamplingType::kBilinear) {
    return util::UnimplementedError("Upsample2D supports only bilinear type.");
  }
  return util::OkStatus();
}

// The way in the input that one pixel of the output stands for.
float ScaleFactor(int32_t input, int32_t output, bool align_corners) {
  // Aligned corners make the last pixels meet: from 3 to 5 pixels the factor is 2 / 4 = 0.5, and
  // pixel 4 reads at 2. Otherwise it is 3 / 5 = 0.6, and pixel 4 reads at 2.4. Sides of one pixel
  // take the second form, which also avoids a division by zero.
  return align_corners && input > 1 && output > 1
             ? static_cast<float>(input - 1) / (output - 1)
             : static_cast<float>(input) / output;
}

}  // namespace

util::Status GeneratePad(const GenerationContext& context,
                         GeneratedCode* code) {
  const auto& attr = context.node->operation.As<PadAttributes>();
  if (attr.type != PaddingContentType::kZeros) {
    return util::UnimplementedError(
        "Padding with content type ~= ZEROS is not supported.");
  }
  if (IsNegative(attr.prepended) || IsNegative(attr.appended)) {
    return util::UnimplementedError("Negative padding is not supported.");
  }
  const BHWC input = InputShapes(context)[0];
  const HWC& first = attr.prepended;
  code->parameters = {{"src_sizes", int4{input.w, input.h, input.c, 0}},
                      {"prepended", int4{first.w, first.h, first.c, 0}}};
  // Channels are moved one by one, because the padding before them need not be a multiple of four
  // and a slice can then draw on two slices of the input. With one channel prepended, component 0
  // of slice 1 is channel 4 - 1 = 3, from slice 0. Components that lie in the padding are not
  // assigned, so the code relies on value_0 being zero at the start.
  code->source_code = R"(
  ivec2 coord = gid.xy - $prepended$.xy;
  if (coord.x >= 0 && coord.x < $src_sizes.x$ &&
      coord.y >= 0 && coord.y < $src_sizes.y$) {
    for (int i = 0; i < 4; ++i) {
      int channel = gid.z * 4 + i - $prepended.z$;
      if (channel < 0 || channel >= $src_sizes.z$) continue;
      int src_index =
          (channel / 4 * $src_sizes.y$ + coord.y) * $src_sizes.x$ + coord.x;
      value_0[i] = $input_data_0[src_index]$[channel % 4];
    }
  }
)";
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

util::Status GenerateReshape(const GenerationContext& context,
                             GeneratedCode* code) {
  const BHWC input = InputShapes(context)[0];
  const BHWC output = OutputShape(context);
  // Equal counts keep the element number computed in the shader within the input.
  if (ElementCount(input) != ElementCount(output)) {
    return util::InvalidArgumentError(
        "Dimensions product is reshape don't match");
  }
  if (context.node->operation.As<ReshapeAttributes>().new_shape != output) {
    return util::InvalidArgumentError(
        "Dimensions for output does not match new_shape attribute");
  }
  code->parameters = {{"src_pixels", input.h * input.w},
                      {"src_channels", input.c},
                      {"dst_channels", output.c}};
  // Goes through the element's number in BHWC order. From 1 x 2 x 3 to 1 x 3 x 2 (height, width,
  // channels), channel 1 of pixel 1 is element 1 * 2 + 1 = 3, which is channel 0 of pixel 1 in the
  // input. This needs $workload_x$ to be the output's width.
  code->source_code = R"(
  for (int i = 0; i < 4; ++i) {
    int dst_channel = gid.z * 4 + i;
    if (dst_channel >= $dst_channels$) break;
    // Its place among all elements, whose order stays the same.
    int element =
        (gid.y * $workload_x$ + gid.x) * $dst_channels$ + dst_channel;
    int src_pixel = element / $src_channels$;
    int src_channel = element % $src_channels$;
    int src_index = src_channel / 4 * $src_pixels$ + src_pixel;
    value_0[i] = $input_data_0[src_index]$[src_channel % 4];
  }
)";
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

util::Status GenerateSlice(const GenerationContext& context,
                           GeneratedCode* code) {
  const auto& attr = context.node->operation.As<SliceAttributes>();
  const BHWC input = InputShapes(context)[0];
  const HWC& starts = attr.starts;
  const HWC& strides = attr.strides;
  code->parameters = {{"starts", int4{starts.w, starts.h, starts.c, 0}},
                      {"strides", int4{strides.w, strides.h, strides.c, 0}},
                      {"src_size", int2{input.w, input.h}},
                      {"dst_channels", OutputShape(context).c}};
  // Each component finds its own source, as a stride can lead neighbouring channels into different
  // slices. With start 1 and stride 2, channel 2 comes from channel 1 + 2 * 2 = 5, which is
  // component 1 of slice 1. Where the slice ends follows from the output's shape alone.
  code->source_code = R"(
  for (int i = 0; i < 4; ++i) {
    int dst_channel = gid.z * 4 + i;
    if (dst_channel >= $dst_channels$) break;
    ivec3 src = $starts$.xyz + ivec3(gid.xy, dst_channel) * $strides$.xyz;
    int src_index =
        (src.z / 4 * $src_size.y$ + src.y) * $src_size.x$ + src.x;
    value_0[i] = $input_data_0[src_index]$[src.z % 4];
  }
)";
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

util::Status GenerateUpsamplingBilinear(const GenerationContext& context,
                                        GeneratedCode* code) {
  const auto& attr = context.node->operation.As<Upsample2DAttributes>();
  const BHWC input = InputShapes(context)[0];
  const BHWC output = OutputShape(context);
  RETURN_IF_ERROR(CheckUpsampling(attr, input, output));
  code->output = IOStructure::kAuto;
  // With a single pixel there is nothing to interpolate: all pixels of the output repeat it, and
  // its index is just the slice.
  if (input.w == 1 && input.h == 1) {
    code->source_code = "value_0 = $input_data_0[gid.z]$;";
    return util::OkStatus();
  }
  code->parameters = {
      {"src_width", input.w},
      {"src_height", input.h},
      {"scale_factor",
       float2{ScaleFactor(input.w, output.w, attr.align_corners),
              ScaleFactor(input.h, output.h, attr.align_corners)}}};
  // Coordinates are never negative, so the cast to ivec2 rounds down. `high` is held at the last
  // pixel, which keeps reads inside the row and column: from width 2 to 4 with factor 0.5, pixel 3
  // is at 1.5, both neighbours are pixel 1, and the mix returns it unchanged. Pixel 1 is at 0.5,
  // halfway between pixels 0 and 1. Slices don't mix, so four channels are done at once.
  code->source_code = R"(
  highp vec2 coord = vec2(gid.xy) * $scale_factor$;
  ivec2 low = ivec2(coord);
  ivec2 high = min(low + 1, ivec2($src_width$, $src_height$) - 1);
  vec2 t = coord - vec2(low);
  int low_row = (gid.z * $src_height$ + low.y) * $src_width$;
  int high_row = (gid.z * $src_height$ + high.y) * $src_width$;
  value_0 = mix(mix($input_data_0[low_row + low.x]$,
                    $input_data_0[low_row + high.x]$, t.x),
                mix($input_data_0[high_row + low.x]$,
                    $input_data_0[high_row + high.x]$, t.x),
                t.y);
)";
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
