/*
 * Supplies a picture with four bright spots and a small network that finds them, so that landmark
 * detectors can be tested against known positions. DieImage draws the spots into ION memory,
 * MakeSpotNetwork returns the network's description, shaders and constant as embedded files, and
 * ExpectSpots compares landmarks with spots. The shader and ExpectSpots both go through the
 * quarters in the order of kSpots, so a change of that order must be made in all three.
 */
#include "wireless/android/camera/lib_face/gpu_test_util.h"

#include <cmath>

#include "gtest/gtest.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/lib_face/embedded_files.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

constexpr int32_t kWidth = 320;
constexpr int32_t kHeight = 240;
constexpr float kSpotRadius = 6;  // The standard deviation of a Gaussian.

// Squares the brightness, then computes the centre of each quarter, over and
// over until there are enough.
constexpr char kSpotDescription[] = R"({
  "const_data": [{"orig_shader_id": 3, "binding": 1, "dim": [1, 1],
                  "filename": "buffer_3_1.f16"}],
  "buffers": [{"texbuf_id": "output", "size": 1088}],
  "textures": [
    {"texbuf_id": "input", "dimension": [32, 32], "type": "GL_RGBA8"},
    {"texbuf_id": "squares", "dimension": [32, 32], "type": "GL_RGBA16F"}],
  "programs": [
    {"shader_header": "mediump.header.comp",
     "shader_body": "square.body.comp",
     "workgroup_size": [8, 4, 1], "global_dim": [32, 32, 1],
     "objects_mapping": [
       {"new_binding": 0, "access": "readonly", "action": "texture",
        "texbuf_id": "input", "format": "GL_RGBA8"},
       {"new_binding": 1, "access": "writeonly", "action": "texture",
        "texbuf_id": "squares"}]},
    {"shader_header": "mediump.header.comp",
     "shader_body": "center.body.comp",
     "workgroup_size": [64, 1, 1], "global_dim": [133, 1, 1],
     "parameters": [{"name": "quarter", "type": "const", "value": [16, 16]},
                    {"name": "count", "type": "uniform", "value": [133]}],
     "objects_mapping": [
       {"new_binding": 0, "access": "readonly", "action": "texture",
        "texbuf_id": "squares"},
       {"new_binding": 1, "access": "readonly", "action": "const",
        "orig_shader_id": 3, "orig_binding": 1},
       {"new_binding": 0, "access": "writeonly", "action": "buffer",
        "texbuf_id": "output"}]}]})";

// Squaring weakens the faint surroundings of a spot, which would pull its centre away: 0.1 becomes
// 0.01, while 1 stays 1.
constexpr char kSquare[] = R"(
layout(rgba8, binding = 0) readonly uniform mediump image2D pixels;
layout(rgba16f, binding = 1) writeonly uniform mediump image2D squares;
void main() {
  ivec2 place = ivec2(gl_GlobalInvocationID.xy);
  vec4 pixel = imageLoad(pixels, place);
  imageStore(squares, place, pixel * pixel);
})";

// The mean position of a quarter's pixels, weighted by their values. Landmark 5 has i % 2 = 1 and
// i / 2 % 2 = 0, so it starts at (16, 0), the upper right quarter, as landmark 1 does. Groups of
// 64 don't divide 133 evenly, so surplus invocations leave at the check of count. The lower limit
// of 0.001 avoids a division by zero: a black quarter gives (0, 0).
constexpr char kCenter[] = R"(
layout(rgba16f, binding = 0) readonly uniform mediump image2D squares;
layout(rgba16f, binding = 1) readonly uniform mediump image2D scale;
layout(binding = 0) writeonly buffer Output { highp vec2 landmarks[]; };
void main() {
  int i = int(gl_GlobalInvocationID.x);
  if (i >= count) return;
  ivec2 first = ivec2(i % 2, i / 2 % 2) * quarter;
  highp vec3 sum = vec3(0.0);
  for (int y = 0; y < quarter.y; ++y) {
    for (int x = 0; x < quarter.x; ++x) {
      ivec2 place = first + ivec2(x, y);
      sum += imageLoad(squares, place).r * vec3(place, 1.0);
    }
  }
  landmarks[i] = sum.xy / max(sum.z, 0.001) * imageLoad(scale, ivec2(0)).r;
})";

// 32 / 31 as a half float, four times: the last pixel lies on the border.
constexpr absl::string_view kScale("\x21\x3C\x21\x3C\x21\x3C\x21\x3C", 8);

}  // namespace

// The sum of a Gaussian is 2 * pi * sigma^2, with sigma in pixels of the input. The die is 120
// pixels wide, so an input pixel covers 120 / 31 = 3.87 of them, sigma is 1.55 and the sum about
// 15.1. It's computed at run time, so initializers of globals in other files can't count on it.
const float kSpotSum = [] {
  const float pixel_size = (kDie.x1 - kDie.x0) / (kSpotInputSize - 1);
  return 2 * M_PI * std::pow(kSpotRadius / pixel_size, 2);
}();

DieImage::DieImage(const std::array<common::Vector2_32f, 4>& spots)
    : plane_(static_cast<uint8_t*>(aion::Alloc(kWidth * kHeight)), kWidth,
             kHeight) {
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      float brightness = 0;
      for (const common::Vector2_32f& spot : spots) {
        // Measured from the middle of the pixel, hence the halves. The spot at (154, 78) is 0.71
        // pixels from the middle of pixel (153, 77), which gets 253.
        const float distance =
            std::hypot(x + 0.5f - spot.x(), y + 0.5f - spot.y()) / kSpotRadius;
        brightness += std::exp(-distance * distance / 2);
      }
      // The sum must fit into a byte, so spots have to lie well apart. Neighbours in kSpots are 60
      // pixels from each other, ten standard deviations.
      plane_.At(x, y) = std::lround(255 * brightness);
    }
  }
  // Without this the GPU might not see what the CPU has just written.
  aion::Flush(plane_.Row(0));
}

DieImage::~DieImage() { aion::Free(plane_.Row(0)); }

// Landmark 5 is compared with spot 1, and so on in turns of four. An empty list passes, so the
// caller has to check the number of landmarks.
void ExpectSpots(const std::vector<common::Vector3_32f>& landmarks,
                 const std::array<common::Vector2_32f, 4>& spots) {
  for (size_t i = 0; i < landmarks.size(); ++i) {
    const common::Vector2_32f& spot = spots[i % spots.size()];
    EXPECT_NEAR(landmarks[i].x() * kWidth, spot.x(), 0.5) << i;
    EXPECT_NEAR(landmarks[i].y() * kHeight, spot.y(), 0.5) << i;
    EXPECT_EQ(landmarks[i].z(), 1) << i;
  }
}

// Hands on pointers to the name and the contents, so both must outlive the file.
common::EmbeddedFile MakeEmbeddedFile(const char* name,
                                      absl::string_view contents) {
  return {name,
          reinterpret_cast<const uint8_t*>(contents.data()),
          static_cast<uint32_t>(contents.size()),
          {}};
}

// A description given by the caller must stay alive as long as the files. It can refer to the
// shaders and the constant by the names below.
std::vector<common::EmbeddedFile> MakeSpotNetwork(
    absl::string_view description) {
  std::vector<common::EmbeddedFile> files = {
      MakeEmbeddedFile("contours.tfl.json",
                       description.empty() ? kSpotDescription : description),
      MakeEmbeddedFile("square.body.comp", kSquare),
      MakeEmbeddedFile("center.body.comp", kCenter),
      MakeEmbeddedFile("buffer_3_1.f16", kScale)};
  const common::EmbeddedFile* file = kShaderRepository;
  // The repository ends with an entry without a name. That entry isn't copied here; an empty one
  // is added after the loop, so that the new list ends in the same way.
  for (; file->name != nullptr; ++file) files.push_back(*file);
  files.push_back({});
  return files;
}

}  // namespace lib_face
}  // namespace wireless_android_camera
