/*
 * Pins down the serialized form of precompiled graphs: the exact bytes of a sample, the defaults
 * of absent fields and the survival of unknown enum values.
 */
#include <string>

#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/api/proto/precompiled_graph.pb.h"

namespace precompiled_graph_proto {
namespace {

using google::protobuf::TextFormat;

// Stored files rely on each number and default.
TEST(PrecompiledGraphTest, KeepsItsStoredForm) {
  PrecompiledGraph graph;
  ASSERT_TRUE(TextFormat::ParseFromString(
      R"(application { data_blob { parameter_location: 1 parameter_location: 300 } }
         stripe_configuration { dma_channel_configuration {
           component_range { end: 2 } retry_interval: 5 } }
         pipeline_graph { stage { alignment_offset { y: -1 } dma_num_dimensions: 3 } }
         pipeline_shape { buffer_shape { line_buffer_size { type: TYPE_SLIDING
           sb_size { sb_cols: 8 } } } })",
      &graph));
  // Compared as a whole, so a changed field number or type shows up. The string ends at the first
  // zero byte of the literal, so the sample must not produce any.
  const std::string kBytes =
      "\x1a\x07\x1a\x05\x20\x01\x20\xac\x02"
      "\x42\x08\x22\x06\x48\x05\x52\x02\x10\x02"
      "\x4a\x11\x0a\x0f\x70\x03\x7a\x0b\x10\xff\xff\xff\xff\xff\xff\xff\xff\xff"
      "\x01"
      "\x5a\x0a\x12\x08\x22\x06\x08\x02\x12\x02\x18\x08";
  EXPECT_EQ(graph.SerializeAsString(), kBytes);
}

// These defaults differ from zero or carry a meaning, so changing one would reinterpret files that
// leave the field out.
TEST(PrecompiledGraphTest, ReadsWhatIsAbsentByItsDefault) {
  EXPECT_EQ(DataBlob().partitions(), 1);
  EXPECT_EQ(DataBlob().vector_width(), 1);
  EXPECT_EQ(PaddingParameter().method(), PaddingParameter::CONSTANT);
}

// From a newer version.
TEST(PrecompiledGraphTest, KeepsValuesThatItDoesNotKnow) {
  const std::string bytes = "\x50\x0c";  // data_type: 12
  DataBlob blob;
  ASSERT_TRUE(blob.ParseFromString(bytes));
  // The getter falls back to the default while the number is kept among the unknown fields, so
  // writing the message again loses nothing.
  EXPECT_EQ(blob.data_type(), DataBlob::DATA_TYPE_UNKNOWN);
  EXPECT_EQ(blob.SerializeAsString(), bytes);
}

}  // namespace
}  // namespace precompiled_graph_proto
