/*
 * Tests the map helpers on small literal maps, and the clearing of binaries on a graph with one
 * transfer and one program stage.
 */
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"

#include <cstdint>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace pipeline_ir {
namespace {

template <typename Key, typename Value>
std::vector<Key> SortedKeys(const google::protobuf::Map<Key, Value>& map) {
  std::vector<Key> keys;
  for (const auto* entry : SortedMapEntries(map)) keys.push_back(entry->first);
  return keys;
}

TEST(SortedMapEntriesTest, OrdersNumbersBySignAndTextsByByte) {
  google::protobuf::Map<int32_t, int32_t> numbers;
  for (const int32_t key : {3, -1, 0}) numbers[key] = 0;
  EXPECT_THAT(SortedKeys(numbers), testing::ElementsAre(-1, 0, 3));

  google::protobuf::Map<std::string, int32_t> texts;
  // std::string compares bytes as unsigned, so "\xe9" (233) comes after "b" (98), though a signed
  // char would make it negative. "ab" follows its own prefix "a".
  for (const char* key : {"b", "a", "\xe9", "ab"}) texts[key] = 0;
  EXPECT_THAT(SortedKeys(texts), testing::ElementsAre("a", "ab", "b", "\xe9"));
}

TEST(FindOrDieDeathTest, NamesTheMissingKey) {
  google::protobuf::Map<int32_t, int32_t> map;
  map[4] = 5;
  EXPECT_EQ(FindOrDie(map, 4), 5);
  EXPECT_DEATH(FindOrDie(map, -4), "Cannot find key: -4");
}

TEST(ClearPisaBinariesTest, KeepsNamesAndTransfers) {
  PipelineIr ir;
  auto& stages = *ir.mutable_pipeline_graph()->mutable_stage_map();
  stages[0].mutable_transfer()->set_name("in0");
  stages[1].mutable_program()->set_name("blur");
  // The binary has to be set, since ClearPisaBinaries dies on a program without one.
  stages[1].mutable_program()->set_pisa_binary("code");
  ClearPisaBinaries(&ir);
  EXPECT_EQ(stages[0].transfer().name(), "in0");
  EXPECT_EQ(stages[1].program().name(), "blur");
  // Clearing the oneof unsets the case itself and does not leave an empty binary behind.
  EXPECT_EQ(stages[1].program().program_case(), KernelProgram::PROGRAM_NOT_SET);
}

}  // namespace
}  // namespace pipeline_ir
