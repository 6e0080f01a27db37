/*
 * Compares the GLSL and the objects that ObjectAccessor gives out with the expected text and
 * bytes, without a GPU. The helpers make a GPU with small limits, constants that carry bytes, and
 * tensors that only refer to memory. This difference matters throughout, since only constants can
 * become textures or get a header. Most tests add objects first and then look at references,
 * declarations or the stored objects.
 */
#include "research/ombrin/flow/opengl31/object_accessor.h"

#include <algorithm>
#include <cstddef>
#include <variant>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::HasSubstr;
using testing::Not;

// The two limits differ, so a test can tell which of them was applied. The vendor is empty unless
// given, which means the common GLSL without Mali's exceptions.
GpuInfo Gpu(const std::string& vendor_name = "") {
  GpuInfo info;
  info.vendor_name = vendor_name;
  info.max_texture_size = 100;
  info.max_3d_texture_size = 10;
  return info;
}

// Holds 16 bytes whatever the size says, as the accessor does not compare the two. The value 0xff
// differs from the small extents and zeros of a header, so it shows where the elements begin.
Object Constant(const Object::Size& size,
                DataType data_type = DataType::kFloat32) {
  Object object;
  object.data_type = data_type;
  object.size = size;
  object.object = Object::Data(16, 0xff);
  return object;
}

// Carries a reference in place of bytes, so it stays a buffer even if textures are preferred.
Object Tensor(AccessType access, DataType data_type = DataType::kFloat32) {
  Object object;
  object.access = access;
  object.data_type = data_type;
  object.size = 8u;
  object.object = Object::Reference{5};
  return object;
}

// Folds status and output into one string, so the tables can hold GLSL and failures in the same
// column.
std::string Rewrite(const ObjectAccessor& accessor,
                    const std::string& reference) {
  std::string output;
  switch (accessor.Rewrite(reference, &output)) {
    case RewriteStatus::kSuccess:
      return output;
    case RewriteStatus::kNotRecognized:
      return "unknown";
    default:
      return "error " + output;
  }
}

TEST(ObjectAccessorTest, FindsElementsOfBuffersAndTextures) {
  ObjectAccessor buffers(Gpu(), ObjectType::kBuffer);
  ObjectAccessor textures(Gpu(), ObjectType::kTexture);
  // Both accessors get the same objects, so differences in the results come from the preferred
  // type alone.
  for (ObjectAccessor* accessor : {&buffers, &textures}) {
    const std::pair<const char*, Object> objects[] = {
        {"line", Constant(5u)},
        {"plane", Constant(uint2{5, 2})},
        {"cube", Constant(uint3{5, 2, 2})},
        {"in", Tensor(AccessType::kRead)},
        {"in16", Tensor(AccessType::kRead, DataType::kFloat16)},
        {"out", Tensor(AccessType::kWrite)},
        {"out16", Tensor(AccessType::kWrite, DataType::kFloat16)}};
    for (const auto& [name, object] : objects) {
      ASSERT_TRUE(accessor->AddObject(name, object).ok());
    }
  }
  // The columns agree for "in" and "out", which are buffers in both accessors. The constants
  // differ: a plane read with one index works as a buffer but fails as a texture, and writing with
  // two indices is the other way round. Double spaces in the expected text come from the blank
  // after a comma, which the parser keeps.
  const struct {
    const char* reference;
    const char* buffer;
    const char* texture;
  } cases[] = {
      {"line[i]", "line.data[i]", "imageLoad(line, ivec2(i, 0))"},
      {"plane[i, j]", "plane.data[i + plane.w * ( j)]",
       "imageLoad(plane, ivec2(i,  j))"},
      {"plane[i]", "plane.data[i]", "error WRONG_NUMBER_OF_INDICES"},
      {"cube[i * 4, j, k]", "cube.data[i * 4 + cube.w * ( j + cube.h * ( k))]",
       "imageLoad(cube, ivec3(i * 4,  j,  k))"},
      {"in[i]", "in.data[i]", "in.data[i]"},
      {"in16[i]", "Vec4FromHalf(in16.data[i])", "Vec4FromHalf(in16.data[i])"},
      {"out[i] = a + b", "out.data[i] = a + b", "out.data[i] = a + b"},
      {"out16[i] = a + b", "out16.data[i] = Vec4ToHalf(a + b)",
       "out16.data[i] = Vec4ToHalf(a + b)"},
      {"cube[i, j]", "error WRONG_NUMBER_OF_INDICES",
       "error WRONG_NUMBER_OF_INDICES"},
      {"out[i, j] = a", "error WRONG_NUMBER_OF_INDICES",
       "error WRONG_NUMBER_OF_INDICES"},
      {"plane[i, j] = a", "error WRONG_NUMBER_OF_INDICES",
       "imageStore(plane, ivec2(i,  j), a)"},
      {"other[i]", "unknown", "unknown"},
      {" ", "unknown", "unknown"},
      {"line", "error UNABLE_TO_PARSE_INDEXED_ELEMENT",
       "error UNABLE_TO_PARSE_INDEXED_ELEMENT"}};
  for (const auto& c : cases) {
    EXPECT_EQ(Rewrite(buffers, c.reference), c.buffer);
    EXPECT_EQ(Rewrite(textures, c.reference), c.texture);
  }
}

TEST(ObjectAccessorTest, OnlyConstantsThatFitBecomeTextures) {
  const struct {
    // The limits are 100 for one or two extents and 10 for three. Sizes equal to a limit still
    // fit, and one more in a single extent is enough for a buffer.
    Object object;
    ObjectType type;
  } cases[] = {{Constant(100u), ObjectType::kTexture},
               {Constant(101u), ObjectType::kBuffer},
               {Constant(uint2{100, 100}), ObjectType::kTexture},
               {Constant(uint3{10, 10, 10}), ObjectType::kTexture},
               {Constant(uint3{1, 1, 11}), ObjectType::kBuffer},
               {Tensor(AccessType::kRead), ObjectType::kBuffer}};
  for (const auto& c : cases) {
    ObjectAccessor accessor(Gpu(), ObjectType::kTexture);
    ASSERT_TRUE(accessor.AddObject("object", c.object).ok());
    EXPECT_EQ(accessor.GetObjects()[0].object_type, c.type);
  }
}

// GLSL aligns the elements of a buffer to their size.
TEST(ObjectAccessorTest, BuffersBeginWithTheirExtents) {
  // The header is listed in integers of 32 bits. Two extents take 16 bytes in front of vec4 but
  // only 8 in front of uvec2, while one extent takes none. The third extent is not stored, since
  // no place is computed from it.
  const struct {
    Object object;
    std::vector<int32_t> header;
    const char* members;
  } cases[] = {{Constant(5u), {}, "{ vec4 data[]; }"},
               {Constant(uint2{5, 2}), {5, 2, 0, 0}, "{ int w; vec4 data[]; }"},
               {Constant(uint2{5, 2}, DataType::kFloat16),
                {5, 2},
                "{ int w; uvec2 data[]; }"},
               {Constant(uint3{5, 2, 3}),
                {5, 2, 0, 0},
                "{ int w; int h; int p1; int p2; vec4 data[]; }"}};
  for (const auto& c : cases) {
    ObjectAccessor accessor(Gpu(), ObjectType::kBuffer);
    ASSERT_TRUE(accessor.AddObject("object", c.object).ok());
    EXPECT_THAT(accessor.GetObjectDeclarations(), HasSubstr(c.members));
    const Object object = accessor.GetObjects()[0];
    const auto& data = std::get<Object::Data>(object.object);
    const size_t header_size = c.header.size() * sizeof(int32_t);
    // The 16 bytes of the constant must follow the header unchanged, so the total shows whether
    // the header has the right length.
    ASSERT_EQ(data.size(), header_size + 16);
    const auto* header = reinterpret_cast<const uint8_t*>(c.header.data());
    EXPECT_TRUE(std::equal(header, header + header_size, data.begin()));
    // The first byte after the header is already the constant's.
    EXPECT_EQ(data[header_size], 0xff);
  }
}

// Mixes textures and buffers to show that they share one sequence of binding points. The tensors
// become buffers despite the preference, and each block is named after its number.
TEST(ObjectAccessorTest, DeclaresObjectsInOrder) {
  ObjectAccessor accessor(Gpu(), ObjectType::kTexture);
  ASSERT_TRUE(accessor.AddObject("weights", Constant(uint3{1, 1, 1})).ok());
  ASSERT_TRUE(
      accessor.AddObject("bias", Constant(1u, DataType::kFloat16)).ok());
  ASSERT_TRUE(accessor.AddObject("in", Tensor(AccessType::kRead)).ok());
  ASSERT_TRUE(accessor.AddObject("out", Tensor(AccessType::kWrite)).ok());
  EXPECT_EQ(
      accessor.GetObjectDeclarations(),
      "layout(rgba32f, binding = 0) readonly uniform highp image3D weights;\n"
      "layout(rgba16f, binding = 1) readonly uniform mediump image2D bias;\n"
      "layout(binding = 2) readonly buffer B2 { vec4 data[]; } in;\n"
      "layout(binding = 3) writeonly buffer B3 { vec4 data[]; } out;\n");
  EXPECT_EQ(accessor.GetObjects()[3].binding, 3);
  // The name alone counts: "in" is refused although the new object is a constant and the old one a
  // tensor.
  EXPECT_EQ(accessor.AddObject("in", Constant(1u)).message(),
            "There is an object with the same name");
}

// With the vendor name "ARM" the word moves from the declaration of a read buffer to the
// parameters of the conversion functions. For other vendors the functions go without it.
TEST(ObjectAccessorTest, MaliWantsReadonlyInOtherPlaces) {
  ObjectAccessor mali(Gpu("ARM"), ObjectType::kBuffer);
  ObjectAccessor other(Gpu(), ObjectType::kBuffer);
  ASSERT_TRUE(mali.AddObject("in", Tensor(AccessType::kRead)).ok());
  EXPECT_EQ(mali.GetObjectDeclarations(),
            "layout(binding = 0) buffer B0 { vec4 data[]; } in;\n");
  EXPECT_THAT(mali.GetFunctionsDeclarations(),
              testing::AllOf(HasSubstr("Vec4FromHalf(in readonly uvec2 v)"),
                             HasSubstr("Vec4ToHalf(in readonly vec4 v)")));
  EXPECT_THAT(other.GetFunctionsDeclarations(), Not(HasSubstr("readonly")));
}

// Here the GPU is marked as Mali, but another vendor name stands for the driver. The accessor goes
// by the exact name, so "Google Inc. (ARM)" does not count as "ARM" and the usual declarations are
// written.
TEST(ObjectAccessorTest, OtherDriversForMaliWantItWhereAllDo) {
  for (const char* const vendor_name : {"Mesa", "Google Inc. (ARM)"}) {
    GpuInfo gpu = Gpu(vendor_name);
    gpu.vendor = GpuVendor::kMali;
    ObjectAccessor accessor(gpu, ObjectType::kBuffer);
    ASSERT_TRUE(accessor.AddObject("in", Tensor(AccessType::kRead)).ok());
    EXPECT_EQ(accessor.GetObjectDeclarations(),
              "layout(binding = 0) readonly buffer B0 { vec4 data[]; } in;\n");
    EXPECT_THAT(accessor.GetFunctionsDeclarations(),
                Not(HasSubstr("readonly")));
  }
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
