#include "korvane/compiler/analysis/buffer_access_list.h"

#include "base/check.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline_util.h"

namespace korvane::analysis {
namespace {

using AccessList = std::vector<BufferAccessPair>;

AccessList FromStoredList(const PipelineStage& stage,
                          const std::vector<BufferAccess>& stored) {
  AccessList accesses;
  for (const BufferAccess& access : stored) {
    const bool is_read =
        access.type == BUFFER_READ_START || access.type == BUFFER_READ_END;
    PipelineBuffer* const buffer =
        is_read ? stage.FindInputBufferByName(access.buffer_name)
                : stage.FindOutputBufferByName(access.buffer_name);
    CHECK(buffer != nullptr) << access.buffer_name << " of " << stage;
    accesses.push_back({buffer, access.type});
  }
  return accesses;
}

// Finds out when accesses start, in the order of the code.
class AccessFinder {
 public:
  explicit AccessFinder(const PipelineStage& stage) : stage_(stage) {}

  void Visit(const Instruction* instruction) {
    for (const Instruction* child : instruction->Children()) Visit(child);
    if (instruction->Opcode() == OPCODE_startio ||
        !(IsHighLevelLineBufferAccess(instruction) ||
          instruction->IsLineBufferAccess())) {
      return;
    }
    const std::string& name = GetIoBufferRecord(instruction).name;
    if (instruction->IsLoad()) {
      Add({stage_.FindInputBufferByName(name), BUFFER_READ_START});
    }
    if (instruction->IsStore() || !instruction->IsLoad()) {
      Add({stage_.FindOutputBufferByName(name), BUFFER_WRITE_START});
    }
  }

  // All accesses end with the program.
  AccessList Finish() {
    if (accesses_.empty()) return {};
    for (const ProgramBuffer& buffer : stage_.program()->buffers()) {
      if (buffer.type != IO_INPUT && buffer.type != IO_ACCUMULATOR) continue;
      Add({stage_.FindInputBufferByName(buffer.name), BUFFER_READ_END});
    }
    for (const ProgramBuffer& buffer : stage_.program()->buffers()) {
      if (!buffer.IsOutputType()) continue;
      Add({stage_.FindOutputBufferByName(buffer.name), BUFFER_WRITE_END});
    }
    return std::move(accesses_);
  }

 private:
  // An accumulator that nobody reads is no input.
  void Add(const BufferAccessPair& access) {
    if (access.buffer == nullptr || Contains(accesses_, access)) return;
    accesses_.push_back(access);
  }

  const PipelineStage& stage_;
  AccessList accesses_;
};

AccessList FromBuffers(const PipelineStage& stage) {
  AccessList accesses;
  for (PipelineBuffer* output : stage.output_buffers()) {
    if (!output->IsImage()) continue;
    accesses.push_back({output, BUFFER_WRITE_START});
    accesses.push_back({output, BUFFER_WRITE_END});
  }
  for (PipelineBuffer* input : stage.input_buffers()) {
    if (!input->IsImage()) continue;
    accesses.push_back({input, BUFFER_READ_START});
    accesses.push_back({input, BUFFER_READ_END});
  }
  return accesses;
}

}  // namespace

AccessList GetBufferAccessList(const PipelineStage& stage,
                               Dimension dimension) {
  if (stage.IsDmaStage()) return FromBuffers(stage);
  const Program& program = *stage.program();
  if (program.buffer_accesses().has_value()) {
    const BufferAccessLists& stored = *program.buffer_accesses();
    return FromStoredList(stage, dimension == Dimension::kColumns
                                     ? stored.along_row
                                     : stored.next_row);
  }
  for (const char* option : {kOptionConsumeAndCommit, kOptionTraversalLoops}) {
    CHECK(!program.IsOptionSet(option)) << option << " in " << stage;
  }
  AccessFinder finder(stage);
  for (const Instruction* instruction : program.instructions()) {
    finder.Visit(instruction);
  }
  AccessList accesses = finder.Finish();
  return accesses.empty() ? FromBuffers(stage) : accesses;
}

}  // namespace korvane::analysis
