/*
 * Checks constant textures through a shader. Each case fills a texture in which only the last
 * pixel is not zero, binds it as an image, lets a compute shader copy that pixel to a buffer and
 * reads the buffer back. A wrong extent, format or order of the data would thus bring other
 * numbers than 1, 2, 3, 4. A separate test covers data that is refused.
 */
#include "research/ombrin/flow/opengl31/gl_texture.h"

#include <cstring>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;

template <typename T>
std::vector<uint8_t> BytesOf(const std::vector<T>& values) {
  std::vector<uint8_t> bytes(values.size() * sizeof(T));
  memcpy(bytes.data(), values.data(), bytes.size());
  return bytes;
}

// One shape and type of texture, with the pieces of shader source that fit it.
struct TextureCase {
  const char* name;
  Object::Size size;
  DataType type;
  // Continues "layout(binding = 2, ": first the image format, which must fit `type`, then the
  // closing bracket and the kind of image.
  const char* declaration;
  // The coordinates are counted from 0, so they are one less than each extent: 5 x 3 ends at
  // ivec2(4, 2).
  const char* last_pixel;
};

// The host outlives the GL objects of the test body, which need its context when they are deleted.
class GlTextureTest : public testing::TestWithParam<TextureCase> {
 private:
  const platform::EglTestHost host_;
};

// All pixels are (0, 0, 0, 0) but for the last, which is (1, 2, 3, 4).
std::vector<uint8_t> MakePixels(int count, DataType type) {
  // `count` must be at least 1. With 15 pixels there are 60 components: 56 zeros, then the four of
  // the last pixel.
  if (type == DataType::kFloat16) {
    std::vector<uint16_t> halves(count * 4 - 4);
    // The bits of 1, 2, 3 and 4 as 16-bit floats.
    halves.insert(halves.end(), {0x3C00, 0x4000, 0x4200, 0x4400});
    return BytesOf(halves);
  }
  std::vector<float> floats(count * 4 - 4);
  floats.insert(floats.end(), {1, 2, 3, 4});
  return BytesOf(floats);
}

TEST_P(GlTextureTest, ShaderReadsItsPixels) {
  const TextureCase& c = GetParam();
  GlTexture texture;
  const uint3 extents = ExtentsOf(c.size);
  ASSERT_TRUE(CreateConstantTexture(
                  c.size, c.type,
                  MakePixels(extents.x * extents.y * extents.z, c.type),
                  &texture)
                  .ok());
  // The same number as the binding in the shader below.
  ASSERT_TRUE(texture.BindReadOnlyImage(2).ok());

  GlProgram program;
  ASSERT_TRUE(
      GlProgram::Link(
          CompileShader(
              std::string("layout(binding = 2, ") + c.declaration +
              " image; layout(std430, binding = 0) buffer Output { vec4 pixel; "
              "} result; void main() { result.pixel = imageLoad(image, " +
              c.last_pixel + "); }"),
          &program)
          .ok());
  // Starts with zeros, so the expected values can only come from the shader.
  const GlBuffer result = MakeBuffer(std::vector<float>(4));
  ASSERT_TRUE(result.BindRange(0).ok());
  ASSERT_TRUE(program.Dispatch({1, 1, 1}).ok());
  // Lets the read below see what the shader wrote.
  glMemoryBarrier(GL_ALL_BARRIER_BITS);
  EXPECT_THAT(ContentsOf(result), ElementsAre(1, 2, 3, 4));
}

// A single extent is read as a 2D image with one row, hence ivec2(7, 0) for 8 pixels. Both types
// appear in 2D and 3D, as these take different upload calls.
INSTANTIATE_TEST_SUITE_P(
    GlTexture, GlTextureTest,
    testing::Values(
        TextureCase{"Line", uint32_t{8}, DataType::kFloat32,
                    "rgba32f) readonly uniform highp image2D", "ivec2(7, 0)"},
        TextureCase{"Plane", uint2{5, 3}, DataType::kFloat32,
                    "rgba32f) readonly uniform highp image2D", "ivec2(4, 2)"},
        TextureCase{"HalfPlane", uint2{5, 3}, DataType::kFloat16,
                    "rgba16f) readonly uniform highp image2D", "ivec2(4, 2)"},
        TextureCase{"Volume", uint3{5, 3, 2}, DataType::kFloat32,
                    "rgba32f) readonly uniform highp image3D",
                    "ivec3(4, 2, 1)"},
        TextureCase{"HalfVolume", uint3{5, 3, 2}, DataType::kFloat16,
                    "rgba16f) readonly uniform highp image3D",
                    "ivec3(4, 2, 1)"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(CreateConstantTextureTest, DataMustFillIt) {
  const platform::EglTestHost host;
  GlTexture texture;
  // 2 x 1 pixels take 32 bytes. 28 and 36 miss that by one float and 64 is twice as much; all are
  // multiples of 4, so they pass the check for alignment and fail at the one for size.
  for (const int byte_count : {28, 36, 64}) {
    EXPECT_EQ(CreateConstantTexture(uint2{2, 1}, DataType::kFloat32,
                                    std::vector<uint8_t>(byte_count), &texture)
                  .message(),
              "Creating image texture failed. Source data size is not matching "
              "expected dimensions.");
  }
  // 31 is no multiple of 4, so the alignment is refused before the size is compared.
  EXPECT_EQ(CreateConstantTexture(uint2{2, 1}, DataType::kFloat32,
                                  std::vector<uint8_t>(31), &texture)
                .message(),
            "Texture size is not aligned");
  // 32 bytes would be the right size for 32-bit floats, which leaves only the type to blame.
  EXPECT_EQ(CreateConstantTexture(uint2{2, 1}, DataType::kInt32,
                                  std::vector<uint8_t>(32), &texture)
                .message(),
            "Textures support float16 or float32 only.");
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
