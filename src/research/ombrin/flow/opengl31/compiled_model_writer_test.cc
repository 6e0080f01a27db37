/*
 * Checks the bytes that CompiledModelWriter makes in three ways: by raw positions in the buffer,
 * through the accessors generated from the schema, and by reading them back with
 * ReadCompiledModel. Enums are compared as plain integers, because these numbers are what stored
 * files contain: a renumbering has to fail here even if writer and reader still agree with each
 * other. Parameters run through one parameterized test with a case for each kind of value, objects
 * through one test for constants and one for references.
 */
#include "research/ombrin/flow/opengl31/compiled_model_writer.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "research/ombrin/flow/opengl31/compiled_model_cache_generated.h"
#include "research/ombrin/flow/opengl31/compiled_model_reader.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;

// Finalizes the writer, so it can be used once for each writer. The record is a view into the
// writer's bytes and must not be used after the writer is gone.
const cache::CompiledModelRecord& RecordOf(CompiledModelWriter* writer) {
  return *cache::GetCompiledModelRecord(writer->Finalize().data());
}

TEST(CompiledModelWriterTest, MarksItsFormat) {
  CompiledModelWriter writer;
  const absl::Span<const uint8_t> bytes = writer.Finalize();
  // A FlatBuffer begins with a 4-byte offset to its root, followed by the 4-byte file identifier.
  // The next line reads up to byte 8, hence the assertion.
  ASSERT_GE(bytes.size(), 8);
  EXPECT_EQ(std::string(bytes.begin() + 4, bytes.begin() + 8), "OFCM");
}

TEST(CompiledModelWriterTest, KeepsShadersAndProgramsInOrder) {
  CompiledModelWriter writer;
  writer.AddShader("first");
  writer.AddShader("second");
  // The programs use the shaders in reverse, 1 and then 0, so that an index that merely counted
  // the programs would fail.
  writer.AddProgram({}, {}, {8, 8, 1}, {24, 24, 5}, 1);
  writer.AddProgram({}, {}, {4, 4, 64}, {1, 2, 3}, 0);
  const auto model = ReadCompiledModel(writer.Finalize());
  ASSERT_TRUE(model.has_value());
  EXPECT_THAT(model->shaders, ElementsAre("first", "second"));
  ASSERT_EQ(model->programs.size(), 2);
  EXPECT_EQ(model->programs[0].workgroup_size, (uint3{8, 8, 1}));
  EXPECT_EQ(model->programs[0].num_workgroups, (uint3{24, 24, 5}));
  EXPECT_EQ(model->programs[0].shader_index, 1);
  EXPECT_EQ(model->programs[1].shader_index, 0);
}

// Files outlive the schema.
TEST(CompiledModelWriterTest, FieldsKeepTheirPlaces) {
  using Tables = flatbuffers::Vector<flatbuffers::Offset<flatbuffers::Table>>;
  CompiledModelWriter writer;
  // The numbers differ from each other, so that two swapped fields cannot go unnoticed.
  writer.AddProgram({}, {Object()}, {1, 2, 3}, {4, 5, 6}, 9);
  // Fields count up from 4 in steps of 2.
  const auto* const root =
      flatbuffers::GetRoot<flatbuffers::Table>(writer.Finalize().data());
  // Field n of a table has the place 4 + 2 * n. So 8 is the third field of the root, and 4 below
  // is the first field of a program.
  const auto* const program = root->GetPointer<const Tables*>(8)->Get(0);
  const auto* const object = program->GetPointer<const Tables*>(4)->Get(0);
  const auto* const workgroup_size =
      program->GetPointer<const flatbuffers::Table*>(10);
  // The second argument is what GetField returns for an absent field. The expected values are not
  // 0, so a field that has moved or was not written fails.
  EXPECT_EQ(workgroup_size->GetField<uint32_t>(8, 0), 3);
  EXPECT_EQ(program->GetField<uint32_t>(12, 0), 9);
  EXPECT_EQ(object->GetField<uint8_t>(12, 0), 1);
  EXPECT_EQ(object->GetField<uint8_t>(16, 0), 1);
}

// A value together with what the file should hold for it. The name becomes the suffix of the
// test's name.
struct ParameterCase {
  const char* name;
  Variable::Value value;
  int type;
  int data_type;
  // A double holds every 32-bit integer and every float exactly, so one type serves for all
  // comparisons.
  std::vector<double> data;
};

class StoredParameterTest : public testing::TestWithParam<ParameterCase> {};

// The data is a union, and its accessors return null for a member that is not the stored one. What
// is neither signed nor unsigned is taken as floats.
std::vector<double> DataOf(const cache::ParameterRecord& parameter) {
  if (const auto* const ints = parameter.data_as_Int32Values()) {
    return {ints->data()->begin(), ints->data()->end()};
  }
  if (const auto* const uints = parameter.data_as_Uint32Values()) {
    return {uints->data()->begin(), uints->data()->end()};
  }
  const auto& floats = *parameter.data_as_FloatValues()->data();
  return {floats.begin(), floats.end()};
}

TEST_P(StoredParameterTest, HasItsTypeAndComponents) {
  const ParameterCase& c = GetParam();
  CompiledModelWriter writer;
  writer.AddProgram({{"alpha", c.value}}, {}, {1, 1, 1}, {1, 1, 1}, 0);
  const cache::ParameterRecord& parameter =
      *RecordOf(&writer).programs()->Get(0)->parameters()->Get(0);
  EXPECT_EQ(parameter.name()->str(), "alpha");
  EXPECT_EQ(static_cast<int>(parameter.type()), c.type);
  EXPECT_EQ(static_cast<int>(parameter.data_type()), c.data_type);
  EXPECT_EQ(DataOf(parameter), c.data);
}

// 4000000000 is above the largest int32_t, 2147483647, and would come back negative if it went
// through a signed type. The pairs are stored flat: three int2 give six numbers, with a type of
// their own, 3, but the data type of other signed integers, 1.
INSTANTIATE_TEST_SUITE_P(
    CompiledModelWriter, StoredParameterTest,
    testing::Values(
        ParameterCase{"Int", -3, 0, 1, {-3}},
        ParameterCase{"Int2", int2{1, -2}, 0, 1, {1, -2}},
        ParameterCase{"Int4", int4{1, 2, 3, 4}, 0, 1, {1, 2, 3, 4}},
        ParameterCase{"Uint", uint32_t{4000000000}, 1, 3, {4000000000}},
        ParameterCase{"Uint4", uint4{1, 2, 3, 4}, 1, 3, {1, 2, 3, 4}},
        ParameterCase{"Float", 0.5f, 2, 2, {0.5}},
        ParameterCase{"Float2", float2{0.5f, 2}, 2, 2, {0.5, 2}},
        ParameterCase{"Float4", float4{1, 2, 3, 4}, 2, 2, {1, 2, 3, 4}},
        ParameterCase{"Pairs",
                      std::vector<int2>{{1, 2}, {3, 4}, {5, 6}},
                      3,
                      1,
                      {1, 2, 3, 4, 5, 6}}),
    [](const auto& info) { return std::string(info.param.name); });

// An object that brings its own bytes. Those are stored as member 1 of the object union, whereas a
// reference is member 2.
TEST(CompiledModelWriterTest, StoresConstants) {
  Object weights;
  weights.data_type = DataType::kFloat16;
  weights.object_type = ObjectType::kBuffer;
  weights.binding = 7;
  weights.size = uint3{1, 2, 3};
  weights.object = Object::Data{9, 8, 7};
  CompiledModelWriter writer;
  writer.AddProgram({}, {weights}, {1, 1, 1}, {1, 1, 1}, 0);
  const cache::ObjectRecord& record =
      *RecordOf(&writer).programs()->Get(0)->objects()->Get(0);
  // Access was not set above, so this is the default of Object.
  EXPECT_EQ(static_cast<int>(record.access()), 0);
  EXPECT_EQ(record.binding(), 7);
  EXPECT_EQ(static_cast<int>(record.data_type()), 2);
  // This tells buffer (1) from texture (2). It is independent of object_type below, which tells
  // which union member holds the contents.
  EXPECT_EQ(static_cast<int>(record.type()), 1);
  EXPECT_EQ(static_cast<int>(record.size_type()), 3);
  EXPECT_EQ(record.size_as_Uint3Record()->z(), 3);
  EXPECT_EQ(static_cast<int>(record.object_type()), 1);
  EXPECT_THAT(*record.object_as_ObjectDataRecord()->data(),
              ElementsAre(9, 8, 7));
}

// An object that names its tensor by id only. Its access, data type, object type and size type all
// differ from those of the constant above, so a writer with fixed values could not pass both
// tests.
TEST(CompiledModelWriterTest, StoresReferences) {
  Object tensor;
  tensor.access = AccessType::kReadWrite;
  tensor.data_type = DataType::kFloat32;
  tensor.object_type = ObjectType::kTexture;
  tensor.size = uint2{4, 5};
  tensor.object = Object::Reference{42};
  CompiledModelWriter writer;
  writer.AddProgram({}, {tensor}, {1, 1, 1}, {1, 1, 1}, 0);
  const cache::ObjectRecord& record =
      *RecordOf(&writer).programs()->Get(0)->objects()->Get(0);
  EXPECT_EQ(static_cast<int>(record.access()), 2);
  EXPECT_EQ(static_cast<int>(record.data_type()), 1);
  EXPECT_EQ(static_cast<int>(record.type()), 2);
  EXPECT_EQ(static_cast<int>(record.size_type()), 2);
  EXPECT_EQ(static_cast<int>(record.object_type()), 2);
  EXPECT_EQ(record.object_as_ObjectRefRecord()->id(), 42);
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
