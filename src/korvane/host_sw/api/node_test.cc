/*
 * Tests that nodes come only from valid records and keep the right parts of them. The
 * parameterized test starts from one valid record, lets each case change it and compares the error
 * code; the other two go through the four transfer types and the shapes of images inside a graph.
 * The create functions hand over ownership, so each test frees the nodes it gets.
 */
#include "korvane/host_sw/api/node.h"

#include <functional>
#include <memory>
#include <string>

#include "gtest/gtest.h"

namespace imx_internal {
namespace {

ImxCreateTransferNodeInfo MakeInfo() {
  ImxCreateTransferNodeInfo info;
  EXPECT_EQ(ImxDefaultCreateTransferNodeInfo(&info), IMX_SUCCESS);
  // The default record has no extents and would be refused. All entries of the array are filled,
  // since the default shape uses IMX_DIM_MAX dimensions.
  for (ImxDimension& dimension : info.parameter_type.shape.dimension) {
    dimension.extent = 4;
  }
  return info;
}

// One change to a valid record, and what ImxCreateTransferNode() must answer to it.
struct NodeCase {
  // Becomes part of the test's name, so it must be unique and made of letters and digits.
  const char* name;
  std::function<void(ImxCreateTransferNodeInfo*)> change;
  ImxError error;
};

class TransferNodeTest : public testing::TestWithParam<NodeCase> {};

TEST_P(TransferNodeTest, IsMadeOnlyOfValidRecords) {
  ImxCreateTransferNodeInfo info = MakeInfo();
  GetParam().change(&info);
  ImxNode* node = nullptr;
  EXPECT_EQ(ImxCreateTransferNode(&info, &node), GetParam().error);
  // A refused record must leave the pointer null, as it was before the call.
  EXPECT_EQ(node != nullptr, GetParam().error == IMX_SUCCESS);
  // After a refusal this deletes null, which must succeed too.
  EXPECT_EQ(ImxDeleteNode(node), IMX_SUCCESS);
}

INSTANTIATE_TEST_SUITE_P(
    Node, TransferNodeTest,
    testing::Values(
        NodeCase{"Defaults", [](auto*) {}, IMX_SUCCESS},
        NodeCase{"NoExtents",
                 [](auto* info) { ImxDefaultCreateTransferNodeInfo(info); },
                 IMX_INVALID_ARGUMENT},
        NodeCase{"NineDimensions",
                 [](auto* info) { info->parameter_type.shape.dimensions = 9; },
                 IMX_INVALID_ARGUMENT},
        NodeCase{"NoSuchType",
                 [](auto* info) { info->type = ImxTransferNodeType(4); },
                 IMX_INVALID_ARGUMENT},
        NodeCase{"Periodic",
                 [](auto* info) { info->border.mode = IMX_BORDER_PERIODIC; },
                 IMX_INVALID_ARGUMENT},
        NodeCase{"NoSuchConversion",
                 [](auto* info) { info->conversion = ImxConversion(2); },
                 IMX_INVALID_ARGUMENT},
        NodeCase{"NegativeStripes",
                 [](auto* info) { info->dma_stripe_height = -1; }, IMX_FAILURE},
        NodeCase{"PackedTenBits",
                 [](auto* info) {
                   // The packed layout goes only with IMX_UINT10, so both change together. The
                   // last case changes the layout alone, keeps the default IMX_UINT16 and is
                   // refused.
                   info->storage = {IMX_UINT10, IMX_LAYOUT_PACKED_UINT10};
                 },
                 IMX_SUCCESS},
        NodeCase{
            "PackedSixteenBits",
            [](auto* info) { info->storage.layout = IMX_LAYOUT_PACKED_UINT10; },
            IMX_INVALID_ARGUMENT}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(NodeTest, OnlyCameraLinksKeepTheirSettings) {
  ImxCreateTransferNodeInfo info = MakeInfo();
  info.mipi.mipi_data_type = 43;
  for (const auto& [type, kind, is_input] :
       {std::tuple(IMX_DMA_INPUT_NODE, NodeKind::kDmaTransfer, true),
        std::tuple(IMX_DMA_OUTPUT_NODE, NodeKind::kDmaTransfer, false),
        std::tuple(IMX_MIPI_INPUT_NODE, NodeKind::kMipiTransfer, true),
        std::tuple(IMX_MIPI_OUTPUT_NODE, NodeKind::kMipiTransfer, false)}) {
    info.type = type;
    ImxNode* new_node = nullptr;
    ASSERT_EQ(ImxCreateTransferNode(&info, &new_node), IMX_SUCCESS);
    const std::unique_ptr<ImxNode> node(new_node);
    EXPECT_EQ(node->kind, kind);
    EXPECT_EQ(node->is_input, is_input);
    EXPECT_EQ(node->mipi.mipi_data_type,
              kind == NodeKind::kMipiTransfer ? 43 : 0);
  }
}

TEST(NodeTest, ImagesInsideAGraphHaveAMaximumSize) {
  ImxCreateInternalNodeInfo info;
  info.shape.dimensions = 2;
  info.shape.dimension[0] = {IMX_MAXIMUM_SIZE, 640, 0};
  info.shape.dimension[1] = {IMX_MAXIMUM_SIZE, 480, 0};
  ImxNode* node = nullptr;
  ASSERT_EQ(ImxCreateInternalNode(&info, &node), IMX_SUCCESS);
  EXPECT_FALSE(node->IsTransfer());
  EXPECT_EQ(ImxDeleteNode(node), IMX_SUCCESS);
  // One extent of 0 is enough for a refusal. The failed call does not touch the pointer, which
  // still holds the address deleted above, so it must not be deleted again.
  info.shape.dimension[1].extent = 0;
  EXPECT_EQ(ImxCreateInternalNode(&info, &node), IMX_INVALID_ARGUMENT);
}

}  // namespace
}  // namespace imx_internal
