/*
 * Runs small compute shaders through Runtime and compares what they leave in a buffer, or the
 * error that stops them. The fixture owns the queue and two external buffers. Tests of results add
 * programs, call Prepare and Execute in that order and then read kOutput. Tests of refusals stop
 * at the call that has to fail, which is AddProgram for a bad object or workgroup count and
 * Prepare for sizes that disagree between programs.
 */
#include "research/ombrin/flow/opengl31/runtime.h"

#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;

constexpr uint32_t kInput = 0, kOutput = 1;  // Ids of external buffers.

// Names a buffer by id instead of carrying data. The size counts elements of four floats, so
// uint32_t{1} asks for 16 bytes. Access is read-write so that the same helper serves sources and
// targets.
Object Reference(uint32_t binding, uint32_t id, Object::Size size) {
  Object object;
  object.access = AccessType::kReadWrite;
  object.data_type = DataType::kFloat32;
  object.object_type = ObjectType::kBuffer;
  object.binding = binding;
  object.size = size;
  object.object = id;
  return object;
}

// Carries the values themselves as raw bytes. The count should be a multiple of 4, because the
// division rounds down: 8 floats give size 2 and 32 bytes of data.
Object Constant(uint32_t binding, const std::vector<float>& values) {
  Object object;
  object.data_type = DataType::kFloat32;
  object.object_type = ObjectType::kBuffer;
  object.binding = binding;
  object.size = static_cast<uint32_t>(values.size() / 4);
  Object::Data data(values.size() * sizeof(float));
  memcpy(data.data(), values.data(), data.size());
  object.object = std::move(data);
  return object;
}

// Four numbers go from kInput to kOutput.
class RuntimeTest : public testing::Test {
 protected:
  RuntimeTest() : queue_(MakeCommandQueue({})) {
    EXPECT_TRUE(
        external_.RegisterBuffer(kInput, MakeBuffer({1, 2, 3, 4})).ok());
    EXPECT_TRUE(
        external_.RegisterBuffer(kOutput, MakeBuffer({0, 0, 0, 0})).ok());
  }

  std::vector<float> Output() const {
    return ContentsOf(*external_.LookupBuffer(kOutput));
  }

  // The order matters: members are built from the top down and destroyed from the bottom up, so
  // the host is there before the queue and the buffers and goes after them.
  const platform::EglTestHost host_;
  const std::unique_ptr<CommandQueue> queue_;
  GlObjectTable external_;
};

// Runs its tests once for each combination of the two options, since neither may change a result.
class RuntimeOptionsTest : public RuntimeTest,
                           public testing::WithParamInterface<RuntimeOptions> {
};

TEST_P(RuntimeOptionsTest, RunsProgramsInOrder) {
  // to = from * factor + offset
  const GlShader shader = CompileShader(R"(
      layout(std430, binding = 0) buffer From { vec4 from; };
      layout(std430, binding = 1) buffer To { vec4 to; };
      layout(std430, binding = 2) buffer Offset { vec4 offset; };
      uniform highp float factor;
      void main() { to = from * factor + offset; })");
  Runtime runtime(GetParam(), queue_.get(), &external_);
  // Ids 7, 8 and 9 are not registered, so they become intermediate buffers. Each is written by one
  // step and read by the next, which gives wrong numbers if the order or the sharing of memory is
  // wrong.
  const std::pair<uint32_t, uint32_t> kSteps[] = {
      {kInput, 7}, {7, 8}, {8, 9}, {9, kOutput}};
  // Each step adds the id of its target to the fourth component, so every program needs a constant
  // of its own. The size of one element is given once as a number and once as a uint3; both must
  // mean the same buffer size.
  for (const auto& [from, to] : kSteps) {
    ASSERT_TRUE(runtime
                    .AddProgram(shader, {{"factor", 2.0f}},
                                {Reference(0, from, uint32_t{1}),
                                 Reference(1, to, uint3{1, 1, 1}),
                                 Constant(2, {0, 0, 0, float(to)})},
                                {1, 1, 1})
                    .ok());
  }
  ASSERT_TRUE(runtime.Prepare().ok());
  std::vector<float> progress;
  ASSERT_TRUE(
      runtime.Execute([&](float done) { progress.push_back(done); }).ok());
  // Four programs report after each one. Quarters are exact in floating point, so comparing for
  // equality works.
  EXPECT_THAT(progress, ElementsAre(0.25, 0.5, 0.75, 1));
  // Four doublings multiply the input by 16. In the fourth component the offset 7 is doubled by
  // three later steps, 8 by two, 9 by one and the last offset, 1, by none: 64 + 56 + 32 + 18 + 1 =
  // 171.
  EXPECT_THAT(Output(),
              ElementsAre(16, 32, 48, 64 + 7 * 8 + 8 * 4 + 9 * 2 + 1));

  // A second run needs no new Prepare and must see the changed input. Only the offsets remain in
  // the fourth component, 56 + 32 + 18 + 1 = 107, so nothing of the first run may leak into it.
  ASSERT_TRUE(external_.LookupBuffer(kInput)->Write({0, 1, 0, 0}).ok());
  ASSERT_TRUE(runtime.Execute([](float) {}).ok());
  EXPECT_THAT(Output(), ElementsAre(0, 16, 0, 107));
}

INSTANTIATE_TEST_SUITE_P(
    Runtime, RuntimeOptionsTest,
    testing::Values(RuntimeOptions{false, false}, RuntimeOptions{true, false},
                    RuntimeOptions{false, true}, RuntimeOptions{true, true}),
    [](const auto& info) {
      // GoogleTest takes only letters, digits and underscores here and wants unique names, such as
      // SharedPacked.
      return std::string(info.param.reuse_internal_buffers ? "Shared" : "Own") +
             (info.param.pack_read_only_buffers ? "Packed" : "Loose");
    });

// Else every run would fail.
TEST_F(RuntimeTest, RefusesMoreWorkgroupsThanTheGpuStarts) {
  const GlShader shader = CompileShader("void main() {}");
  Runtime runtime({}, queue_.get(), &external_);
  // The refusal comes from AddProgram already, before anything is dispatched. 1u << 31 is the
  // 2147483648 of the message.
  EXPECT_EQ(runtime.AddProgram(shader, {}, {}, {1, 1u << 31, 1}).message(),
            "GPU cannot start 1 x 2147483648 x 1 workgroups");
  // An extent of zero is refused too; it would start no workgroup at all.
  EXPECT_FALSE(runtime.AddProgram(shader, {}, {}, {1, 1, 0}).ok());
}

TEST_F(RuntimeTest, ReadsConstantsFromTextures) {
  // Eight floats make two texels in a row. The shader loads the one at x = 1, hence 5 to 8 and not
  // 1 to 4.
  Object image = Constant(3, {1, 2, 3, 4, 5, 6, 7, 8});
  image.object_type = ObjectType::kTexture;
  Runtime runtime({true, true}, queue_.get(), &external_);
  ASSERT_TRUE(runtime
                  .AddProgram(CompileShader(R"(
      layout(rgba32f, binding = 3) readonly uniform highp image2D image;
      layout(std430, binding = 0) buffer Output { vec4 result; };
      void main() { result = imageLoad(image, ivec2(1, 0)); })"),
                              {}, {image, Reference(0, kOutput, uint32_t{1})},
                              {1, 1, 1})
                  .ok());
  ASSERT_TRUE(runtime.Prepare().ok());
  ASSERT_TRUE(runtime.Execute([](float) {}).ok());
  EXPECT_THAT(Output(), ElementsAre(5, 6, 7, 8));
}

// One way to make a valid constant unacceptable. The function changes the object in place, and the
// message is the whole text expected from AddProgram.
struct RefusedCase {
  const char* name;
  void (*spoil)(Object* constant);
  const char* message;
};

class RefusedObjectTest : public RuntimeTest,
                          public testing::WithParamInterface<RefusedCase> {};

// Starts from four floats at binding 0, so that what spoil changes is the reason for the refusal.
TEST_P(RefusedObjectTest, SaysWhy) {
  Object object = Constant(0, {1, 2, 3, 4});
  GetParam().spoil(&object);
  Runtime runtime({}, queue_.get(), &external_);
  EXPECT_EQ(
      runtime
          .AddProgram(CompileShader("void main() {}"), {}, {object}, {1, 1, 1})
          .message(),
      GetParam().message);
}

// Six bytes are not a whole number of 32-bit floats, and an unknown data type has elements of size
// 0; both end in the same message about alignment.
constexpr RefusedCase kRefusedCases[] = {
    {"NoData", [](Object* object) { object->object = Object::Data(); },
     "ObjectData is empty"},
    {"NoType",
     [](Object* object) { object->object_type = ObjectType::kUnknown; },
     "Unknown object type"},
    {"PartOfAnElement",
     [](Object* object) { object->object = Object::Data(6); },
     "Buffer size is not aligned"},
    {"NoElementType",
     [](Object* object) { object->data_type = DataType::kUnknown; },
     "Buffer size is not aligned"},
    {"TextureToWrite",
     [](Object* object) {
       object->object_type = ObjectType::kTexture;
       // Write access alone is enough to draw the message about read-write textures.
       object->access = AccessType::kWrite;
     },
     "Read-write textures are not supported"},
    {"TextureReference",
     [](Object* object) {
       object->object_type = ObjectType::kTexture;
       // Nothing is registered under 3. As a buffer this would be an intermediate one, but a
       // texture is refused whether or not the id is known.
       object->object = Object::Reference{3};
     },
     "Texture references are not supported"},
    {"ReferenceWithoutType",
     [](Object* object) {
       object->object_type = ObjectType::kUnknown;
       object->object = Object::Reference{3};
     },
     "Unknown object type"},
    {"ExternalBufferTooSmall",
     [](Object* object) {
       // 3 x 2 elements of four 32-bit floats need 6 * 16 = 96 bytes, while kOutput holds 4 * 4 =
       // 16.
       object->size = uint2{3, 2};
       object->object = kOutput;
     },
     "Buffer 1 size in bytes 16 < requested size_in_bytes 96"},
};

INSTANTIATE_TEST_SUITE_P(Runtime, RefusedObjectTest,
                         testing::ValuesIn(kRefusedCases),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

// Both programs name id 5, first with 16 bytes and then with 32. AddProgram accepts each, since it
// does not yet compare them; the conflict has to surface in Prepare, with and without shared
// memory.
TEST_F(RuntimeTest, LaterProgramCannotWantMoreOfATensor) {
  for (const bool reuse : {false, true}) {
    Runtime runtime({reuse, false}, queue_.get(), &external_);
    for (const uint32_t size : {1, 2}) {
      ASSERT_TRUE(runtime
                      .AddProgram(CompileShader("void main() {}"), {},
                                  {Reference(0, 5, size)}, {1, 1, 1})
                      .ok());
    }
    EXPECT_EQ(runtime.Prepare().error_code(), util::error::FAILED_PRECONDITION);
  }
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
