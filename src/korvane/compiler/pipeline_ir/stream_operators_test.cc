/*
 * Pins down the exact text that the stream operators write, including blanks and empty lines. A
 * value, or a message parsed from text format, is streamed into a string and compared as a whole,
 * so a changed separator fails the test. One test lists all of HalvingPipeline(), whose numbers
 * must therefore change together with the expected text. The others cover cases which that
 * pipeline lacks, such as absent parts, a gathering transfer and values that end the process.
 */
#include "korvane/compiler/pipeline_ir/stream_operators.h"

#include <sstream>
#include <string>

#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"

namespace pipeline_ir {
namespace {

// Starts with a fresh stream for each value, so neither text nor formatting state passes from one
// to the next.
template <typename T>
std::string Print(const T& value) {
  std::ostringstream stream;
  stream << value;
  return stream.str();
}

// Message cannot be deduced from the text, so callers name it. A text that does not parse fails
// the test without ending it: what the message holds by then is still printed and compared.
template <typename Message>
std::string PrintParsed(const char* text) {
  Message message;
  EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(text, &message));
  return Print(message);
}

// Symbols come out by name, not as stored: end_x stands before scale_x, which the text gives
// first. Edges keep their stored order, because patches refer to them by index. The two empty
// lines at the bottom end the last listing and the whole pipeline.
TEST(StreamOperatorsTest, ListsAWholePipeline) {
  EXPECT_EQ(Print(HalvingPipeline()),
            "### Pipeline IR: \n"
            "Name: halving_cluster0\n"
            "Target device hash: 6\n"
            "Pipeline graph: \n"
            "  stage 0: transfer, __in, uint16, dim: 2, in, streaming, (input: "
            "output: 0)\n"
            "  stage 1: transfer, __out, uint16, dim: 2, out, streaming, "
            "(input: 1 output:)\n"
            "  stage 2: transfer, __halve.ipu_params, int16, dim: 1, in, "
            "preload, (input: output: 2)\n"
            "  stage 3: transfer, __curve, uint16, dim: 1, in, preload, "
            "(input: output: 3)\n"
            "  stage 4: compute,  halve, (input: 0 2 3 output: 1)\n"
            "  buffer 0: in, inout, mirror_interior, (writer: 0 reader: 4)\n"
            "  buffer 1: out, inout, const(0), (writer: 4 reader: 1)\n"
            "  buffer 2: halve.ipu_params, const, (writer: 2 reader: 4)\n"
            "  buffer 3: curve, lut, (writer: 3 reader: 4)\n"
            "\n"
            "Pipeline Shape: \n"
            "  stage 0: 0:1279/0:719\n"
            "  stage 1: 0:639/0:359\n"
            "  stage 2: 0:6\n"
            "  stage 3: 0:255\n"
            "  stage 4: 0:639/0:367\n"
            "\n"
            "  buffer 0: -4:1279/-4:735/0:0\n"
            "  buffer 1: 0:639/0:359/0:0\n"
            "  buffer 2: 0:6\n"
            "  buffer 3: 0:255\n"
            "\n"
            "Pipeline Reshape Info: \n"
            "  Stage-node map:\n"
            "    stage 0: [0]\n"
            "    stage 1: [1]\n"
            "    stage 4: [2]\n"
            "  Buffer-node map:\n"
            "    buffer 0: 3\n"
            "    buffer 1: 4\n"
            "  Seed stages:\n"
            "    seed: stage 1: split alignment 16\n"
            "  Pre-alignment:\n"
            "    node 0: 4:0/4:0\n"
            "    node 1: 4:0/4:0\n"
            "    node 2: 16:0/16:0\n"
            "  Post-alignment:\n"
            "    node 0: 4:0/4:0\n"
            "    node 1: 4:0/4:0\n"
            "    node 2: 16:0/16:0\n"
            "  Parameter patch info:\n"
            "    scale:  stage 4, dimension 0, parameter scale_x, edges  2\n"
            "  Global reduction stages:\n"
            "  Repeat image buffers: :\n"
            "  Data edges:\n"
            "    edge 0: node 4 -> node 1 (in): s=1,d=1,o=0:0/s=1,d=1,o=0:0\n"
            "    edge 1: node 2 -> node 4 (out): s=1,d=1,o=0:0/s=1,d=1,o=0:0\n"
            "    edge 2: node 3 -> node 2 (in): s=2,d=1,o=-4:1/s=2,d=1,o=-1:1\n"
            "    edge 3: node 0 -> node 3 (out): s=1,d=1,o=0:0/s=1,d=1,o=0:0\n"
            "\n"
            "Pipeline Configurations: \n"
            "  buffer 0: sb_size[fb_rows 8,sb_rows 36,sb_cols 36,fb_offset "
            "-4,reuse_rows 0]\n"
            "  buffer 1: fb_size[fb_rows 32,reuse_rows 0]\n"
            "  stage 0: dma transfer sheet_size 16/4, stripe_height 4\n"
            "  stage 1: dma transfer sheet_size 16/4, stripe_height 4\n"
            "  stage 0: stride 16:4\n"
            "  stage 1: stride 16:4\n"
            "  stage 4: stride 16:16\n"
            "\n"
            "Pipeline Mapping: \n"
            "  stage 0: DMA0: buffer 0 -> ch 0, \n"
            "  stage 1: DMA0: buffer 1 -> ch 1, \n"
            "  stage 4: STP1: \n"
            "  buffer 0: LBP0: lb_id:0,fb:0,sb:20544,size:23136, \n"
            "  buffer 1: LBP1: lb_id:0,fb:0,sb:0,size:40960, \n"
            "  buffer 2: STP1: scalar_data,offset:64,size:14, \n"
            "  buffer 3: STP1: vector_broadcast,offset:0,size:512, \n"
            "\n"
            "Pipeline Symbol Tables: \n"
            "  stage 4:\n"
            "    end_x: buffer 2,index 6\n"
            "    scale_x: buffer 2,index 0\n"
            "\n"
            "\n");
}

// The hash and the listings that are not set leave no trace, but a shape that is set and empty
// keeps its heading. The line ends after it belong to the heading, the gap between stages and
// buffers, the end of the listing and the end of the pipeline.
TEST(StreamOperatorsTest, ListsOnlyThePartsThatAreThere) {
  EXPECT_EQ(PrintParsed<PipelineIr>("pipeline_name: 'empty' pipeline_shape {}"),
            "### Pipeline IR: \nName: empty\nPipeline Shape: \n\n\n\n");
}

// Empty id lists leave just their label, as the inputs of this stage and the readers of the buffer
// below show.
TEST(StreamOperatorsTest, PrintsStagesAndBuffers) {
  EXPECT_EQ(PrintParsed<Stage>(R"(
      transfer { name: "in0" layout { element_type: UINT16 num_dimensions: 1 }
                 direction: HOST_TO_IPU is_streaming: true is_gather: true }
      output_buffer_id: 4)"),
            "transfer, in0, uint16, dim: 1, in, streaming, gather, "
            "(input: output: 4)");
  // A padding method with a value carries it in parentheses, so period 2 becomes period(2).
  EXPECT_EQ(PrintParsed<Buffer>(R"(
      name: "in0_padded" kind: ACCUMULATOR writer_stage_id: 1
      padding_parameter { method: PERIODIC period: 2 })"),
            "in0_padded, acc, period(2), (writer: 1 reader:)");
}

// Coordinates may be absent: the line then stops after the colon and a blank.
TEST(StreamOperatorsTest, PrintsEdgesWithoutCoordinates) {
  EXPECT_EQ(PrintParsed<PipelineReshapeInfo::DataEdge>(
                "kind: OUTPUT_EDGE source_id: 2 dest_id: 5"),
            "node 2 -> node 5 (out): ");
}

// Each statement runs in a child process, since printing such a value ends it; the error output
// must match the pattern.
TEST(StreamOperatorsDeathTest, NamesWhatItCannotPrint) {
  EXPECT_DEATH(Print(NUMERIC_TYPE_UNSPECIFIED), "Unknown numeric type: 0");
  EXPECT_DEATH(Print(Buffer::KIND_UNSPECIFIED), "Unknown buffer kind: 0");
  // An absent start is fatal and not printed as 0. The pattern is a regular expression, hence the
  // escaped parentheses.
  EXPECT_DEATH(Print(Range()), "range.has_start\\(\\)");
  EXPECT_DEATH(Print(LineBufferSizeParameter()), "Invalid size parameter type");
}

}  // namespace
}  // namespace pipeline_ir
