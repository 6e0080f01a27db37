/*
 * Converts tensors between BHWC and PHWC4 with one compute program per direction. Create()
 * compiles the shared header with the body for the direction; Convert() checks the sizes, sets the
 * uniform, binds the source to 0 and the destination to 1 as the shaders declare, and dispatches.
 * WorkloadFor() gives the work its extent for both Convert() and CanConvert(), so the two agree on
 * the number of workgroups.
 */
#include "research/ombrin/flow/opengl31/layout_converter.h"

#include "absl/strings/str_cat.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// Must equal the local sizes in kHeader. If it were larger, too few groups would start and part of
// the tensor would stay unwritten.
constexpr uint3 kWorkgroupSize = {4, 4, 4};

// sizes_ holds width, height and depth of the work, then the channels.
constexpr char kHeader[] = R"(#version 310 es
layout(local_size_x = 4, local_size_y = 4, local_size_z = 4) in;
layout(std430) buffer;
precision highp float;
uniform ivec4 sizes_;
)";

// For each pixel and slice.
constexpr char kBhwcToPhwc4Body[] = R"(
layout(binding = 0) readonly buffer Source { float source[]; };
layout(binding = 1) writeonly buffer Destination { vec4 destination[]; };
void main() {
  ivec3 gid = ivec3(gl_GlobalInvocationID);
  if (any(greaterThanEqual(gid, sizes_.xyz))) return;
  int channel = gid.z * 4;
  int pixel = (gid.y * sizes_.x + gid.x) * sizes_.w;
  vec4 slice = vec4(0);
  for (int i = 0; i < 4 && channel < sizes_.w; ++i, ++channel) {
    slice[i] = source[pixel + channel];
  }
  destination[(gid.z * sizes_.y + gid.y) * sizes_.x + gid.x] = slice;
})";

// For each pixel and channel.
constexpr char kPhwc4ToBhwcBody[] = R"(
layout(binding = 0) readonly buffer Source { vec4 source[]; };
layout(binding = 1) writeonly buffer Destination { float destination[]; };
void main() {
  ivec3 gid = ivec3(gl_GlobalInvocationID);
  if (any(greaterThanEqual(gid, sizes_.xyz))) return;
  vec4 slice =
      source[((gid.z / 4) * sizes_.y + gid.y) * sizes_.x + gid.x];
  destination[(gid.y * sizes_.x + gid.x) * sizes_.w + gid.z] = slice[gid.z % 4];
})";

}  // namespace

util::Status LayoutConverter::Create(Direction direction,
                                     LayoutConverter* converter) {
  GlShader shader;
  RETURN_IF_ERROR(GlShader::Compile(
      GL_COMPUTE_SHADER,
      absl::StrCat(kHeader, direction == kBhwcToPhwc4 ? kBhwcToPhwc4Body
                                                      : kPhwc4ToBhwcBody),
      &shader));
  GlProgram program;
  // The converter is assigned only after this succeeds, so a failure leaves it as it was.
  RETURN_IF_ERROR(GlProgram::Link(shader, &program));
  *converter = LayoutConverter(direction, std::move(program));
  return util::OkStatus();
}

util::Status LayoutConverter::Convert(const BHWC& shape, const GlBuffer& source,
                                      CommandQueue* command_queue,
                                      const GlBuffer& destination) const {
  const bool to_phwc4 = direction_ == kBhwcToPhwc4;
  const char* const name = to_phwc4 ? "BhwcToPhwc4" : "Phwc4ToBhwc";
  // A 256 x 256 image with 3 channels takes 786432 bytes in BHWC, but 1048576 in PHWC4, where each
  // pixel is filled up to 4 channels.
  const uint64_t bhwc_size = ElementCount(shape) * sizeof(float);
  const uint64_t phwc4_size = Phwc4ElementCount(shape) * sizeof(float);
  // Larger buffers pass. These checks come before any GL call, so a refused conversion writes
  // nothing.
  if (source.bytes_size() < (to_phwc4 ? bhwc_size : phwc4_size)) {
    return util::InvalidArgumentError(
        absl::StrCat(name, ": Input data size does not match expected size."));
  }
  if (destination.bytes_size() < (to_phwc4 ? phwc4_size : bhwc_size)) {
    return util::InvalidArgumentError(
        absl::StrCat(name, ": output data size does not match expected size."));
  }
  // The shaders compute places from row, column and channel only, so they would never reach a
  // second image.
  if (shape.b != 1) {
    return util::UnimplementedError(
        absl::StrCat(name, ": Batch size is not equal to 1."));
  }

  const uint3 workload = WorkloadFor(shape);
  // The third component is the depth of the work, slices or channels by direction, and bounds
  // gid.z. The fourth is the true number of channels, the distance between pixels in BHWC.
  RETURN_IF_ERROR(program_.SetUniform(
      {"sizes_",
       int4{shape.w, shape.h, static_cast<int32_t>(workload.z), shape.c}}));
  RETURN_IF_ERROR(source.BindRange(0));
  RETURN_IF_ERROR(destination.BindRange(1));
  // Whole groups cover more than the tensor: a width of 9 takes 3 groups, or 12 invocations, and
  // the last 3 return at once because of the comparison with sizes_.
  const uint3 num_workgroups = CountWorkgroups(workload, kWorkgroupSize);
  return command_queue != nullptr
             ? command_queue->Dispatch(program_, num_workgroups)
             : program_.Dispatch(num_workgroups);
}

// Looks at the number of workgroups alone. Convert() can still refuse the shape for its batch or
// its buffers.
bool LayoutConverter::CanConvert(const BHWC& shape) const {
  return CheckWorkgroups(CountWorkgroups(WorkloadFor(shape), kWorkgroupSize))
      .ok();
}

// One invocation writes a whole vec4 towards PHWC4, but a single float towards BHWC. With 18
// channels the depth is thus 5 or 18.
uint3 LayoutConverter::WorkloadFor(const BHWC& shape) const {
  const int32_t depth =
      direction_ == kBhwcToPhwc4 ? SliceCount(shape.c) : shape.c;
  return {static_cast<uint32_t>(shape.w), static_cast<uint32_t>(shape.h),
          static_cast<uint32_t>(depth)};
}

}  // namespace research::ombrin::flow::opengl
