#include "korvane/compiler/mapping/buffer_paddings.h"

#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"
#include "korvane/compiler/representation/pipeline_buffer.h"

namespace korvane::mapping {
namespace {

using common::hardware::BufferPadding;
using common::hardware::PaddingMethod;
using Kind = GraphImage::Kind;

class BufferPaddingsTest : public testing::Test {
 protected:
  const BufferPadding& PaddingOf(const char* name) const {
    return pipeline_->FindBufferByProgramBufferName(name)->padding();
  }

  const BufferPadding repeated_ = {PaddingMethod::PERIODIC, 1, {-8, 55, 0, 47}};
  const BufferPadding constant_ = {PaddingMethod::CONSTANT, 7, {-8, 55, 0, 47}};
  const TestPipeline pipeline_ =
      MakeImagePipeline(SumStage("a", {{"__in"}}, "__x.splitted_two") +
                            SumStage("b", {{"__x.splitted_two"}}, "__out"),
                        64, 48);
};

TEST_F(BufferPaddingsTest, FollowTheImages) {
  const util::Status status =
      SetBufferPaddings({{"__in", Kind::kInput, repeated_},
                         {"__x", Kind::kInternal, constant_},
                         {"__out", Kind::kOutput, constant_}},
                        pipeline_.get());
  ASSERT_TRUE(status.ok()) << status;
  EXPECT_EQ(PaddingOf("__in"), repeated_);
  // Of both parts of what was one buffer.
  EXPECT_EQ(PaddingOf("__x.splitted_two"), constant_);
  EXPECT_EQ(PaddingOf("__out"), BufferPadding());
}

TEST_F(BufferPaddingsTest, NeedADescriptionOfEachInput) {
  EXPECT_FALSE(
      SetBufferPaddings({{"__in", Kind::kInternal, constant_}}, pipeline_.get())
          .ok());
}

}  // namespace
}  // namespace korvane::mapping
