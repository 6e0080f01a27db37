/*
 * Checks the lookups on one small graph, written as a text proto, in which stage, buffer and node
 * ids differ and each edge has a scale of its own. The scale or stride that comes back thus shows
 * which edge or node was chosen.
 */
#include "korvane/compiler/pipeline_ir/pipeline_reshape_info_util.h"

#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"

namespace pipeline_ir {
namespace {

// Stage 3 has two copies, nodes 5 and 6. Buffer 1 (node 2) feeds only the
// second, twice, and both write buffer 4 (node 7).
PipelineReshapeInfo TwoCopies() {
  PipelineReshapeInfo info;
  EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(
      R"(stage_node_map { key: 3 value { entry: [ 5, 6 ] } }
         buffer_node_map { key: 1 value: 2 }
         buffer_node_map { key: 4 value: 7 }
         edge { source_id: 5 dest_id: 7
                coordinate_parameters { dimension { scale: 10 } } }
         edge { source_id: 6 dest_id: 7
                coordinate_parameters { dimension { scale: 11 } } }
         edge { source_id: 2 dest_id: 6
                coordinate_parameters { dimension { scale: 12 } } }
         edge { source_id: 2 dest_id: 6
                coordinate_parameters { dimension { scale: 13 } } }
         incoming_edge_index_map { key: 5 }
         incoming_edge_index_map { key: 6 value { entry: [ 3, 2 ] } }
         outgoing_edge_index_map { key: 5 value { entry: 0 } }
         outgoing_edge_index_map { key: 6 value { entry: 1 } }
         stage_post_alignments { key: 5 value { dimension { stride: 4 } } }
         stage_post_alignments { key: 6 value { dimension { stride: 8 } } })",
      &info));
  return info;
}

TEST(PipelineReshapeInfoUtilTest, KnowsStagesByTheirNodes) {
  const PipelineReshapeInfo info = TwoCopies();
  EXPECT_TRUE(HasStage(3, info));
  EXPECT_FALSE(HasStage(5, info));  // A node.
}

TEST(PipelineReshapeInfoUtilTest, TheFirstNodeAlignsTheStage) {
  // Node 5 comes first in the stage's list and has stride 4; node 6 has 8.
  EXPECT_EQ(GetStagePostAlignment(3, TwoCopies()).dimension(0).stride(), 4);
}

TEST(PipelineReshapeInfoUtilTest, FindsTheFirstEdgeBetweenStageAndBuffer) {
  const PipelineReshapeInfo info = TwoCopies();
  // Node 5 has an empty list, so the search goes on to node 6, whose list [3, 2] puts edge 3 with
  // scale 13 before edge 2.
  EXPECT_EQ(GetInputEdgeCoordinateParameters(1, 3, info).dimension(0).scale(),
            13);
  // Node 5 already writes buffer 4 through edge 0, so node 6 is not reached.
  EXPECT_EQ(GetOutputEdgeCoordinateParameters(4, 3, info).dimension(0).scale(),
            10);
  // The stage writes buffer 4 but does not read it.
  EXPECT_DEATH(GetInputEdgeCoordinateParameters(4, 3, info),
               "Cannot find edge: stage 3, input buffer id 4");
}

}  // namespace
}  // namespace pipeline_ir
