#include "korvane/compiler/analysis/buffer_access_list.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_pipelines.h"

namespace korvane::analysis {
namespace {

using testing::ElementsAre;

// "__in read start"
std::vector<std::string> Describe(const std::vector<BufferAccessPair>& list) {
  constexpr const char* kTypes[] = {" read start", " read end", " write start",
                                    " write end"};
  std::vector<std::string> texts;
  for (const BufferAccessPair& access : list) {
    texts.push_back(access.buffer->program_buffer_name() + kTypes[access.type]);
  }
  return texts;
}

class BufferAccessListTest : public testing::Test {
 protected:
  std::vector<std::string> Accesses(int stage_id, Dimension dimension) {
    return Describe(
        GetBufferAccessList(*pipeline_->FindStageById(stage_id), dimension));
  }

  const TestPipeline pipeline_ = MakeTestPipeline();
};

TEST_F(BufferAccessListTest, FollowsTheCode) {
  EXPECT_THAT(Accesses(0, Dimension::kRows),
              ElementsAre("__in read start", "__mid write start",
                          "__in read end", "__mid write end"));
}

TEST_F(BufferAccessListTest, OfATransferIsThatOfItsImage) {
  EXPECT_THAT(Accesses(2, Dimension::kRows),
              ElementsAre("__in write start", "__in write end"));
  EXPECT_THAT(Accesses(3, Dimension::kRows),
              ElementsAre("__out read start", "__out read end"));
}

TEST_F(BufferAccessListTest, IsWhatATranslatedProgramSays) {
  Program* const program = pipeline_->FindStageById(0)->program();
  program->set_buffer_accesses(BufferAccessLists{
      {{"__mid", BUFFER_WRITE_START}, {"__in", BUFFER_READ_END}},
      {{"__in", BUFFER_READ_START}}});
  EXPECT_THAT(Accesses(0, Dimension::kColumns),
              ElementsAre("__mid write start", "__in read end"));
  EXPECT_THAT(Accesses(0, Dimension::kRows), ElementsAre("__in read start"));
}

}  // namespace
}  // namespace korvane::analysis
