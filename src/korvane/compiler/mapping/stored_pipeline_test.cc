// Follows a stored pipeline through everything that reads it.

#include <cctype>
#include <cstddef>
#include <cstdint>
#include <sstream>
#include <string>
#include <vector>

#include "absl/strings/str_join.h"
#include "absl/strings/str_split.h"
#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/compiled_application_builder.h"
#include "korvane/compiler/pipeline_ir/message_converter.h"
#include "korvane/compiler/pipeline_ir/pipeline_graph_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_reshape_info_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_splitter.h"
#include "korvane/compiler/pipeline_ir/stream_operators.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"
#include "korvane/compiler/pipeline_ir/validate_pipeline_ir.h"

namespace korvane::mapping {
namespace {

using pipeline_ir::PipelineIr;
using pipeline_ir::PipelineShape;

// Asks what the graph code asks when it configures line buffers and channels.
void AskAboutBuffers(const PipelineIr& ir) {
  // The answers are dropped: what counts is that asking doesn't end the process. Each value()
  // needs a conversion that succeeded, so ValidatePipelineIr has to refuse anything else before
  // this is called.
  const auto& graph = ir.pipeline_graph();
  const auto& info = ir.reshape_info();
  for (const auto& [id, buffer] : graph.buffer_map()) {
    if (!IsImageBuffer(buffer)) continue;
    const int32_t writer = buffer.writer_stage_id();
    // Edges are asked about only if the reshape info has the stage, whereas the index of a reader
    // further down needs the graph alone.
    if (HasStage(writer, info)) {
      GetOutputEdgeCoordinateParameters(id, writer, info);
    }
    for (const int32_t reader : buffer.reader_stage_id()) {
      GetReaderIndex(id, reader, graph);
      if (HasStage(reader, info)) {
        GetInputEdgeCoordinateParameters(id, reader, info);
      }
    }
    if (buffer.has_padding_parameter()) {
      ConvertPaddingParameter(buffer.padding_parameter()).value();
    }
  }
  for (const auto& [id, size] :
       ir.pipeline_configurations().line_buffer_size_parameters()) {
    ConvertLineBufferSizeParameter(size).value();
  }
  for (const auto& [id, mapping] : ir.pipeline_mapping().stage_mappings()) {
    ConvertIpuNodeIdentifier(mapping.node_id()).value();
    // Every mapped stage must be in the graph, or FindOrDie ends the process, and the alignment of
    // a transfer must have at least two dimensions.
    if (FindOrDie(graph.stage_map(), id).has_transfer() && HasStage(id, info)) {
      GetStagePostAlignment(id, info).dimension(1).stride();
    }
  }
}

// The images' new sizes, as the graph names them.
PipelineShape TargetShape(const PipelineIr& ir, int32_t width, int32_t height) {
  PipelineShape shape;
  for (const auto& [id, stage] : ir.pipeline_graph().stage_map()) {
    // Only streaming transfers get a new shape here; the other stages are left out.
    if (!stage.transfer().is_streaming()) continue;
    auto& image = (*shape.mutable_stage_shapes())[id];
    // Ends are inclusive, so a width of 640 ends at 639.
    image.add_dimension()->set_end(width - 1);
    image.add_dimension()->set_end(height - 1);
  }
  return shape;
}

// Fills every parameter of an application.
void UseApplication(CompiledApplication* application) {
  // Each blob gets host memory of its full size, entries times bytes per entry, before its
  // parameters are updated.
  for (const auto& blob : application->data_blobs()) {
    blob->SetHostBuffer(std::vector<uint8_t>(
        blob->num_entries() * GetDataTypeSizeInBytes(blob->data_type())));
    // Updates are tried only in blobs of 16-bit integers, whose type the 7 below fits.
    if (blob->data_type() != common::software::DATA_TYPE_INT16) continue;
    for (const auto& [name, index] : blob->parameters()) {
      EXPECT_TRUE(blob->UpdateParameter(name, 7).ok()) << name;
    }
  }
  std::ostringstream() << *application;
  application->GetIndex();
}

// Whether the pipeline works from its bytes on. Anything may say no.
bool Use(const std::string& bytes) {
  // The order matters: the bytes must parse and the pipeline must be valid before AskAboutBuffers
  // sees it, since that has no way to refuse. Building the application may still say no.
  PipelineIr ir;
  if (!ir.ParseFromString(bytes) || !ValidatePipelineIr(ir).ok()) return false;
  std::ostringstream() << ir;
  AskAboutBuffers(ir);
  common::hardware::IpuDescription ipu;
  ipu.num_line_buffer_pools = 2;
  const auto application = BuildCompiledApplicationFromPipelineIr(ir, ipu);
  if (!application.ok()) return false;
  UseApplication(application->get());
  bool works = true;
  // All three sizes are tried even after one has failed, because &= evaluates its right side in
  // any case. So a crash at a later size isn't hidden by an earlier refusal.
  for (const int32_t size : {16, 640, 2000}) {
    works &= SplitPipelineShape(ir.reshape_info(), ir.pipeline_shape(),
                                TargetShape(ir, size, size))
                 .ok();
  }
  // Comes before the result is returned, so that it also runs on pipelines whose shapes couldn't
  // be split.
  ClearPisaBinaries(&ir);
  return works;
}

std::string ToText(const PipelineIr& ir) {
  std::string text;
  EXPECT_TRUE(google::protobuf::TextFormat::PrintToString(ir, &text));
  return text;
}

// The line without what is in it, and what could stand there instead.
std::vector<std::string> Alternatives(const std::string& line) {
  // If nothing is found, npos + 2 wraps around to 1. A real match gives at least 2, so the two
  // can't be confused. Lines that open a message end up here and get no alternatives.
  const size_t value = line.find(": ") + 2;
  if (value == std::string::npos + 2) return {};
  const auto replace = [&](const char* text) {
    return line.substr(0, value) + text;
  };
  // The first character tells the kind of a value, in the way that text format prints it. What is
  // left at the end are numbers, which become -1, 0 and the largest signed 32-bit integer.
  if (line[value] == '"') return {replace("\"\"")};
  if (std::isupper(line[value])) return {replace("0")};  // An enumerator.
  if (std::islower(line[value])) return {};              // A bool.
  return {replace("-1"), replace("0"), replace("2147483647")};
}

// All texts that differ in one place: a line changes, or is missing with all
// that lies inside of it.
std::vector<std::string> EditText(const std::string& text) {
  // The three lines "a {", "  b: 5" and "}" give five texts: one without the block, one without b,
  // and three with another number for b.
  const std::vector<std::string> lines = absl::StrSplit(text, '\n');
  std::vector<std::string> edited;
  // Works on a copy, so that each text has one edit only. The lines from begin up to, but not
  // including, end make way for a single one; if that is empty, a blank line stays, which the
  // parser skips.
  const auto add = [&](size_t begin, size_t end, const std::string& instead) {
    std::vector<std::string> copy = lines;
    copy.erase(copy.begin() + begin, copy.begin() + end);
    copy.insert(copy.begin() + begin, instead);
    edited.push_back(absl::StrJoin(copy, "\n"));
  };
  for (size_t i = 0; i < lines.size(); ++i) {
    // A closing brace goes only together with its block, as the text wouldn't parse without it.
    if (lines[i].empty() || lines[i].back() == '}') continue;
    size_t end = i + 1;
    if (lines[i].back() == '{') {
      // The closing brace is indented as the line is.
      const std::string last(lines[i].find_first_not_of(' '), ' ');
      while (lines[end++] != last + "}") continue;
    }
    // For a block, end is now one behind its closing brace, because the loop above steps past the
    // line that it finds. For a plain field only the line itself goes.
    add(i, end, "");
    for (const std::string& line : Alternatives(lines[i])) add(i, i + 1, line);
  }
  return edited;
}

TEST(StoredPipelineTest, WorksFromItsBytesOn) {
  EXPECT_TRUE(Use(pipeline_ir::HalvingPipeline().SerializeAsString()));
}

// Refusing an edit is fine, and so is working with it. A crash anywhere in Use ends the test, and
// a parameter that can't be updated fails it.
TEST(StoredPipelineTest, WorksOrIsRefusedWhateverFieldChanges) {
  const std::vector<std::string> edited =
      EditText(ToText(pipeline_ir::HalvingPipeline()));
  int working = 0;
  for (const std::string& text : edited) {
    PipelineIr ir;
    // Edits keep the syntax intact, so a text that doesn't parse means that EditText broke it.
    ASSERT_TRUE(google::protobuf::TextFormat::ParseFromString(text, &ir));
    working += Use(ir.SerializeAsString());
  }
  // Without this the test could pass having tried next to nothing.
  EXPECT_GT(edited.size(), 1000);
  // Most fields matter, but not all: to refuse everything would be wrong.
  EXPECT_GT(working, 100);
  // If many more edits worked, changes that matter would be getting through unnoticed.
  EXPECT_LT(working, edited.size() / 3);
}

}  // namespace
}  // namespace korvane::mapping
