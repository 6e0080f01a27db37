/*
 * Checks on a pipeline of two stages that the borders of the host's nodes reach the padding of its
 * buffers. The fixture holds the pipeline and an input node. Tests hand SetBufferPaddings a map
 * from names to nodes and look at its status or read the paddings back from the same pipeline.
 */
#include "korvane/host_sw/api/buffer_paddings.h"

#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/host_sw/api/node.h"

namespace imx_internal {
namespace {

using common::hardware::BufferPadding;
using common::hardware::PaddingMethod;

ImxNode MakeNode(bool is_transfer, ImxBorderMode mode) {
  ImxNode node;
  node.kind = is_transfer ? NodeKind::kDmaTransfer : NodeKind::kInternal;
  node.is_input = is_transfer;
  node.parameter_type.shape.dimensions = 2;
  node.parameter_type.shape.dimension[0] = {IMX_ACTUAL_SIZE, 64, -8};
  node.parameter_type.shape.dimension[1] = {IMX_ACTUAL_SIZE, 48, 0};
  // The 7 is expected again only under the constant mode; an edge that repeats gives PERIODIC and
  // 1.
  node.border = {mode, 7, 2};
  return node;
}

class BufferPaddingsTest : public testing::Test {
 protected:
  const BufferPadding& PaddingOf(const char* name) const {
    return pipeline_->FindBufferByProgramBufferName(name)->padding();
  }

  const ImxNode input_ = MakeNode(true, IMX_BORDER_REPEAT_EDGE);
  const korvane::TestPipeline pipeline_ = korvane::mapping::MakeImagePipeline(
      korvane::mapping::SumStage("a", {{"__in"}}, "__x.splitted_two") +
          korvane::mapping::SumStage("b", {{"__x.splitted_two"}}, "__out"),
      64, 48);
};

TEST_F(BufferPaddingsTest, FollowTheNodes) {
  const ImxNode constant = MakeNode(false, IMX_BORDER_CONSTANT);
  const util::Status status = SetBufferPaddings(
      {{"__in", &input_}, {"__x", &constant}}, pipeline_.get());
  ASSERT_TRUE(status.ok()) << status;
  // First and last places, both inside: 64 pixels from -8 end at -8 + 64 - 1 = 55, and 48 from 0
  // end at 47.
  const base::ImageRegion image = {-8, 55, 0, 47};
  EXPECT_EQ(PaddingOf("__in"),
            (BufferPadding{PaddingMethod::PERIODIC, 1, image}));
  // Of both parts of what was one buffer.
  EXPECT_EQ(PaddingOf("__x.splitted_two"),
            (BufferPadding{PaddingMethod::CONSTANT, 7, image}));
  // Has no node, which is no error here.
  EXPECT_EQ(PaddingOf("__out"), BufferPadding());
}

TEST_F(BufferPaddingsTest, NeedANodeForEachImageOfTheHost) {
  // A node inside the graph is none.
  const ImxNode internal = MakeNode(false, IMX_BORDER_ZERO);
  EXPECT_FALSE(SetBufferPaddings({{"__in", &internal}}, pipeline_.get()).ok());
}

}  // namespace
}  // namespace imx_internal
