/*
 * Guards the stored form of the pipeline messages: their exact bytes, the difference between unset
 * and zero fields, enum values without a name, and the two encodings of repeated numbers.
 */
#include <string>

#include "absl/strings/escaping.h"
#include "gmock/gmock.h"
#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"

namespace pipeline_ir {
namespace {

// Stored pipelines must stay readable, so their bytes are fixed.
TEST(PipelineIrProtoTest, KeepsItsWireFormat) {
  PipelineIr ir;
  ASSERT_TRUE(google::protobuf::TextFormat::ParseFromString(
      R"(reshape_info {
           edge {
             kind: OUTPUT_EDGE
             coordinate_parameters { dimension { divisor: 2 offset { start: -4 } } }
           }
           parameter_patch_info { kind: PATCH_SCALE_FACTOR edge_index: 7 }
         }
         target_device_hash: 6)",
      &ir));
  // Compares bytes instead of a round trip, since writer and reader would still agree with each
  // other after a field was renumbered.
  EXPECT_EQ(
      absl::BytesToHexString(ir.SerializeAsString()),
      "221d2215080222110a0f10021a0b08fcffffffffffffffff014a04080128074006");
}

TEST(PipelineIrProtoTest, TellsZeroFromAbsent) {
  PipelineIr ir;
  EXPECT_EQ(ir.SerializeAsString(), "");
  EXPECT_FALSE(ir.has_target_device_hash());
  // Setting a field to zero still marks it as present, and the mark must survive storage.
  ir.set_target_device_hash(0);
  PipelineIr copy;
  ASSERT_TRUE(copy.ParseFromString(ir.SerializeAsString()));
  EXPECT_TRUE(copy.has_target_device_hash());
  EXPECT_EQ(copy.target_device_hash(), 0);
}

// Newer writers may know more kinds of nodes: their number survives a copy.
TEST(PipelineIrProtoTest, KeepsEnumValuesThatItDoesNotKnow) {
  const std::string stored = absl::HexStringToBytes("08071003");
  IpuNodeIdentifier node;
  ASSERT_TRUE(node.ParseFromString(stored));
  // A number that the enum lacks leaves the field unset and is kept among the unknown fields.
  // Those are written after the known ones, which is why the two halves of the bytes change
  // places.
  EXPECT_FALSE(node.has_kind());
  EXPECT_EQ(node.id(), 3);
  EXPECT_EQ(absl::BytesToHexString(node.SerializeAsString()), "10030807");
}

TEST(PipelineIrProtoTest, ReadsPackedListsAndWritesThemUnpacked) {
  Stage stage;
  // The parser takes both encodings of a repeated number, so data from a writer that packs its
  // lists stays readable; writing gives each element its own tag.
  ASSERT_TRUE(stage.ParseFromString(absl::HexStringToBytes("1a020104")));
  EXPECT_THAT(stage.input_buffer_id(), testing::ElementsAre(1, 4));
  EXPECT_EQ(absl::BytesToHexString(stage.SerializeAsString()), "18011804");
}

}  // namespace
}  // namespace pipeline_ir
