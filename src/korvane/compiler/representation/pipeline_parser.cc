/*
 * Turns program texts into compute stages of a pipeline. Both entry points parse everything into a
 * vector first and call AddStages only when no program has failed, which is why an error leaves
 * the pipeline unchanged.
 */
#include "korvane/compiler/representation/pipeline_parser.h"

#include <utility>
#include <vector>

#include "base/check.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "util/task/status_builder.h"

namespace korvane {
namespace {

void AddStages(std::vector<std::unique_ptr<Program>> programs,
               Pipeline* pipeline) {
  for (std::unique_ptr<Program>& program : programs) {
    // release() keeps the vector's destructor from deleting a program that the stage still points
    // to.
    pipeline->AddStage(program.release());
  }
}

util::StatusOr<std::unique_ptr<Program>> ParseStoredProgram(
    const pipeline_ir::KernelProgram& stored) {
  const bool is_virtual = stored.has_visa_text();
  if (!is_virtual && !stored.has_pisa_text()) {
    return util::UnimplementedError("No program as text");
  }
  auto program = ParseProgramFromString(is_virtual ? stored.visa_text()
                                                   : stored.pisa_text());
  // The type exists only after a successful parse, so ok() is asked first. Comparing two truth
  // values catches both mistakes: a pISA program stored as vISA text, and the reverse.
  if (program.ok() && ((*program)->Type() == PROGRAM_VISA) != is_virtual) {
    return util::InvalidArgumentError(
        "Mismatch between PIR and program text types");
  }
  return program;
}

}  // namespace

util::Status ParsePipelineFromString(std::string_view text,
                                     Pipeline* pipeline) {
  auto programs = ParseProgramsFromString(text);
  if (!programs.ok()) return programs.status();
  AddStages(*std::move(programs), pipeline);
  // Comes after AddStages so that the new programs are in the pipeline when it runs.
  pipeline->RecordDumpLocations();
  return util::OkStatus();
}

util::Status AddProgramsFromPipelineIr(const pipeline_ir::PipelineIr& ir,
                                       Pipeline* pipeline) {
  std::vector<std::unique_ptr<Program>> programs;
  // Protobuf maps have no fixed iteration order. The ids only sort the stages: in an empty
  // pipeline, ids 7 and -3 become stage1 and stage0.
  for (const auto* entry :
       pipeline_ir::SortedMapEntries(ir.pipeline_graph().stage_map())) {
    auto program = ParseStoredProgram(entry->second.program());
    RETURN_IF_ERROR(program.status()).SetPrepend()
        << "Stage " << entry->first << ": ";
    programs.push_back(*std::move(program));
  }
  AddStages(std::move(programs), pipeline);
  return util::OkStatus();
}

std::unique_ptr<Program> ParseStageProgram(std::string_view text) {
  auto program = ParseProgramFromString(text);
  CHECK(program.ok()) << program.status() << "\n" << text;
  return *std::move(program);
}

}  // namespace korvane
