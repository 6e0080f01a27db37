/*
 * Runs SetBufferPaddings on a chain of four stages whose buffers bear the names that splitting and
 * copying leave behind, and looks at the paddings afterwards. Each test gets a new pipeline and
 * hands in its own descriptions.
 */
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

  // Both cover 64 columns, from -8 to 55, and 48 rows, as the pipeline does, but differ in method
  // and value, so that a comparison tells which description a buffer got.
  const BufferPadding repeated_ = {PaddingMethod::PERIODIC, 1, {-8, 55, 0, 47}};
  const BufferPadding constant_ = {PaddingMethod::CONSTANT, 7, {-8, 55, 0, 47}};
  const TestPipeline pipeline_ = MakeImagePipeline(
      SumStage("a", {{"__in"}}, "__x.splitted_two") +
          SumStage("b", {{"__x.splitted_two"}},
                   "__x.splitted_one.splitted_two") +
          SumStage("c", {{"__x.splitted_one.splitted_two"}}, "__x.bypass.0") +
          SumStage("d", {{"__x.bypass.0"}}, "__out"),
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
  // So do all parts and copies of what was one buffer.
  for (const char* part :
       {"__x.splitted_two", "__x.splitted_one.splitted_two", "__x.bypass.0"}) {
    EXPECT_EQ(PaddingOf(part), constant_) << part;
  }
  // Its writer is a program, so it is sought among the internal images and gets nothing from the
  // description for kOutput.
  EXPECT_EQ(PaddingOf("__out"), BufferPadding());
}

// Stored pipelines have no programs that could ask for them again.
TEST_F(BufferPaddingsTest, KeepTheMirrorsThatProgramsAskedFor) {
  PipelineBuffer* const x =
      pipeline_->FindBufferByProgramBufferName("__x.bypass.0");
  // The region differs from that of constant_, which shows that only the method and value survive.
  x->set_padding({PaddingMethod::MIRROR_IMAGE, 0, {0, 63, 0, 47}});
  const util::Status status = SetBufferPaddings(
      {{"__in", Kind::kInput, repeated_}, {"__x", Kind::kInternal, constant_}},
      pipeline_.get());
  ASSERT_TRUE(status.ok()) << status;
  EXPECT_EQ(x->padding(), (BufferPadding{PaddingMethod::MIRROR_IMAGE, 0,
                                         constant_.padding_region}));
}

TEST_F(BufferPaddingsTest, NeedADescriptionOfEachInput) {
  // The name fits but the kind doesn't, so the lookup for an input finds nothing.
  EXPECT_FALSE(
      SetBufferPaddings({{"__in", Kind::kInternal, constant_}}, pipeline_.get())
          .ok());
}

}  // namespace
}  // namespace korvane::mapping
