/*
 * Edits the text form of one valid pipeline in a single place per case, and expects the validator
 * to accept the result or to complain in the given words. The edited text is parsed again first,
 * so the validator sees an ordinary message. A separate test wants the long pipeline to be valid
 * without edits.
 */
#include "korvane/compiler/pipeline_ir/validate_pipeline_ir.h"

#include <string>

#include "gmock/gmock.h"
#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"

namespace pipeline_ir {
namespace {

struct EditCase {
  // Ends the name of the test, so it has to be unique and consist of letters and digits.
  const char* name;
  // What changes in the text of a valid pipeline, where it first appears.
  const char* before;
  // Replaces before, or removes it if empty. A case that adds a field repeats before and continues
  // it, as with "reshape_info {".
  const char* after;
  const char* complaint;  // Empty if it stays valid.
};

class ValidatePipelineIrTest : public testing::TestWithParam<EditCase> {};

TEST_P(ValidatePipelineIrTest, FindsWhatDoesNotFit) {
  const EditCase& c = GetParam();
  std::string text;
  google::protobuf::TextFormat::PrintToString(HalvingPipeline(), &text);
  // Only the first match changes, so before must be long enough to pick the right one. An empty
  // before is found at 0 and leaves the text as it is.
  const size_t place = text.find(c.before);
  ASSERT_NE(place, std::string::npos);
  text.replace(place, std::string(c.before).size(), c.after);
  PipelineIr ir;
  // The edited text must still parse, even with a field missing, so that the validator is what
  // refuses it.
  ASSERT_TRUE(google::protobuf::TextFormat::ParseFromString(text, &ir));

  const util::Status status = ValidatePipelineIr(ir);
  EXPECT_EQ(status.ok(), std::string(c.complaint).empty()) << status;
  // Every message contains an empty complaint, so for valid cases only the check above decides.
  EXPECT_THAT(status.message(), testing::HasSubstr(c.complaint));
}

// Keys and numbers here are those of HalvingPipeline, and line breaks and indentation those of the
// text printer. A change to either can move an edit elsewhere.
INSTANTIATE_TEST_SUITE_P(
    ValidatePipelineIr, ValidatePipelineIrTest,
    testing::Values(
        EditCase{"Unchanged", "", "", ""},
        EditCase{"WithoutAnOptionalField", "group_id: 0", "", ""},
        EditCase{"WithoutAField", "target_device_hash: 6", "",
                 "pipeline_ir.PipelineIr.target_device_hash is missing"},
        EditCase{"WithoutAFieldInAMap", "allocation_size: 14", "",
                 "allocation_size is missing; at key 2; among buffers"},
        EditCase{
            "UnspecifiedKind", "kind: LUT", "kind: KIND_UNSPECIFIED",
            "pipeline_ir.Buffer.kind is unspecified; at key 3; among buffers"},
        EditCase{"ProgramAsText", "pisa_binary", "visa_text",
                 "Program without binary; in stage 4"},
        EditCase{"OneSidedLink", "reader_stage_id: 1", "reader_stage_id: 0",
                 "do not fit together"},
        EditCase{"PaddingWithoutItsNumber", "CONSTANT", "PERIODIC",
                 "Unsupported padding"},
        EditCase{"PartitionsOfScalars", "kind: LUT", "kind: CONSTANTS",
                 "Only tables have partitions; in buffer 3"},
        EditCase{"EdgeBeforeItsDestination", "dest_id: 4", "dest_id: 3",
                 "Edge 1 comes too early"},
        EditCase{"DivisionByZero", "divisor: 1", "divisor: 0",
                 "Edge 0 has wrong coordinates"},
        EditCase{"AlignmentToNothing", "stride: 16", "stride: 0",
                 "Wrong alignment of node 2"},
        EditCase{"SplitAtNothing", "split_alignment: 16", "split_alignment: 0",
                 "Wrong seed stage 1"},
        EditCase{"ScaleOfATransfer",
                 "kind: PATCH_SCALE_FACTOR\n    stage_id: 4",
                 "kind: PATCH_SCALE_FACTOR\n    stage_id: 0",
                 "Wrong patch of scale_x"},
        EditCase{"TransferThatReduces", "reshape_info {",
                 "reshape_info { global_reduction_stage_id: 1",
                 "No reduction stage 1"},
        EditCase{"PackedParameters", "element_type: INT16",
                 "element_type: INT12", "int12; of buffer 2"},
        EditCase{"TransfersOnOneChannel",
                 "dma_channel_id_map {\n        key: 1\n        value: 1",
                 "dma_channel_id_map {\n        key: 1\n        value: 0",
                 "Another transfer has channel 0"},
        EditCase{"ProgramOnAPool", "kind: STP_NODE", "kind: LBP_NODE",
                 "No processor for the program; of stage 4"},
        EditCase{"SymbolBehindItsBuffer", "index: 6", "index: 7",
                 "No place for symbol end_x of stage 4"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(LongPipelineTest, IsValid) {
  const util::Status status = ValidatePipelineIr(LongPipeline(29));
  EXPECT_TRUE(status.ok()) << status;
}

}  // namespace
}  // namespace pipeline_ir
