/*
 * Writes the GLSL bodies for average pooling, max pooling and max unpooling, with the window's
 * geometry as parameters. An average is summed up directly over the part of the window inside the
 * input. A maximum goes through GenerateMaxPoolingIndices first, whose places GenerateMaxPooling
 * and GenerateMaxUnpooling decode. These nodes must therefore agree on kernel, strides and
 * padding, since a place has a meaning only relative to its window.
 */
#include "research/ombrin/flow/opengl31/pooling_shaders.h"

namespace research::ombrin::flow::opengl {
namespace {

std::vector<Variable> WindowParameters(const GenerationContext& context,
                                       const Pooling2DAttributes& attr) {
  // The first input sets src_size. For unpooling that is the pooled tensor, so its size is the
  // number of windows and not that of the pixels written.
  const BHWC input = InputShapes(context)[0];
  const HW& offset = attr.padding.prepended;
  return {{"src_size", int2{input.w, input.h}},
          {"stride", int2{attr.strides.w, attr.strides.h}},
          {"offset", int2{offset.w, offset.h}},
          {"window", int2{attr.kernel.w, attr.kernel.h}}};
}

// The input's pixels in the window: from `first` to in front of `end`.
constexpr char kWindow[] = R"(
  ivec2 window_start = gid.xy * $stride$ - $offset$;
  ivec2 first = max(window_start, 0);
  ivec2 end = min(window_start + $window$, $src_size$);
)";

// Adds to value_0, which therefore has to start at zero.
void GenerateAveragePooling(const Pooling2DAttributes& attr,
                            GeneratedCode* code) {
  code->source_code = kWindow;
  code->source_code += R"(
  for (int y = first.y; y < end.y; ++y) {
    for (int x = first.x; x < end.x; ++x) {
      int src_index = (gid.z * $src_size.y$ + y) * $src_size.x$ + x;
      value_0 += $input_data_0[src_index]$;
    }
  }
)";
  // With a 3x3 window, stride 1 and padding 1, the window at the corner starts at -1, so first is
  // 0 and end is 2. That leaves 4 pixels, divided by 9 if padding counts and by 4 if not. The
  // max() avoids a division by zero for a window with no pixel inside.
  code->source_code += attr.average_padding
                           ? "  ivec2 size = $window$;\n"
                           : "  ivec2 size = max(end - first, 1);\n";
  code->source_code += "  value_0 /= float(size.x * size.y);\n";
  code->output = IOStructure::kAuto;
}

// Reads each channel at its own place, as the four maxima may lie at different pixels. In a window
// 3 wide, place 5 is x = 5 % 3 = 2 and y = 5 / 3 = 1. Nothing is clamped here, so the places must
// point inside the input.
void GenerateMaxPooling(GeneratedCode* code) {
  code->source_code = R"(
  ivec4 places = ivec4($input_data_1[linear_index]$);
  ivec2 window_start = gid.xy * $stride$ - $offset$;
  for (int i = 0; i < 4; ++i) {
    ivec2 coord = window_start + ivec2(places[i] % $window.x$,
                                       places[i] / $window.x$);
    int src_index =
        (gid.z * $src_size.y$ + coord.y) * $src_size.x$ + coord.x;
    value_0[i] = $input_data_0[src_index]$[i];
  }
)";
  code->output = IOStructure::kAuto;
}

}  // namespace

util::Status GeneratePooling(const GenerationContext& context,
                             GeneratedCode* code) {
  const auto& attr = context.node->operation.As<Pooling2DAttributes>();
  code->parameters = WindowParameters(context, attr);
  switch (attr.type) {
    case PoolingType::kAverageForward:
      GenerateAveragePooling(attr, code);
      return util::OkStatus();
    case PoolingType::kMaxForward:
      GenerateMaxPooling(code);
      return util::OkStatus();
    default:
      return util::InvalidArgumentError("Incorrect attributes' type.");
  }
}

util::Status GenerateMaxPoolingIndices(const GenerationContext& context,
                                       GeneratedCode* code) {
  const auto& attr = context.node->operation.As<Pooling2DAttributes>();
  if (attr.type != PoolingType::kMaxIndices) {
    return util::InvalidArgumentError(
        "MaxPoolingIndices applies only specific type of attributes:  "
        "PoolingType::MAX_INDICES.");
  }
  const HW& offset = attr.padding.prepended;
  // Keeps the first window from lying wholly in the prepended padding. It would see no pixel there
  // and leave place 0, which GenerateMaxPooling would read at a negative coordinate.
  if (offset.h >= attr.kernel.h || offset.w >= attr.kernel.w) {
    return util::InvalidArgumentError("Padding is bigger than kernel.");
  }
  code->parameters = WindowParameters(context, attr);
  code->source_code = kWindow;
  // A stored place is at least 0.1, so a value_0 of zero means that the channel has no pixel yet.
  // The first pixel is thus taken whatever its value, and windows of negative numbers work
  // although maxima starts at 0. The strict comparison keeps the first of equal maxima.
  code->source_code += R"(
  highp vec4 maxima = vec4(0);
  for (int y = first.y; y < end.y; ++y) {
    for (int x = first.x; x < end.x; ++x) {
      int src_index = (gid.z * $src_size.y$ + y) * $src_size.x$ + x;
      highp vec4 src = $input_data_0[src_index]$;
      ivec2 coord = ivec2(x, y) - window_start;
      highp float place = float(coord.y * $window.x$ + coord.x) + 0.1;
      for (int i = 0; i < 4; ++i) {
        bool is_first = value_0[i] == 0.0;
        if (is_first || src[i] > maxima[i]) {
          value_0[i] = place;
          maxima[i] = src[i];
        }
      }
    }
  }
)";
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

util::Status GenerateMaxUnpooling(const GenerationContext& context,
                                  GeneratedCode* code) {
  const auto& attr = context.node->operation.As<Pooling2DAttributes>();
  if (attr.type != PoolingType::kMaxBackward) {
    return util::InvalidArgumentError(
        "MaxUnpooling applies only specific type of attributes:  "
        "PoolingType::MAX_BACKWARD.");
  }
  // Each output pixel searches the windows that may hold it. With stride 2, kernel 3 and no
  // padding, pixel 2 has last = 1 and first = 1 - 2 / 2 = 0, so it asks windows 0 and 1. If both
  // have their maximum there, they write the same value. A pixel that matches no place keeps the
  // initial value_0.
  code->parameters = WindowParameters(context, attr);
  // Asks all windows that cover the pixel, several if they overlap.
  code->source_code = R"(
  ivec2 last = (gid.xy + $offset$) / $stride$;
  ivec2 first = max(last - ($window$ - 1) / $stride$, 0);
  last = min(last, $src_size$ - 1);
  for (int y = first.y; y <= last.y; ++y) {
    for (int x = first.x; x <= last.x; ++x) {
      int src_index = (gid.z * $src_size.y$ + y) * $src_size.x$ + x;
      ivec4 places = ivec4($input_data_1[src_index]$);
      highp vec4 src = $input_data_0[src_index]$;
      ivec2 coord = gid.xy - (ivec2(x, y) * $stride$ - $offset$);
      for (int i = 0; i < 4; ++i) {
        ivec2 place = ivec2(places[i] % $window.x$, places[i] / $window.x$);
        if (place == coord) value_0[i] = src[i];
      }
    }
  }
)";
  code->output = IOStructure::kAuto;
  return util::OkStatus();
}

}  // namespace research::ombrin::flow::opengl
