/*
 * Adds and removes the operands that order instructions without carrying data. AddDependency()
 * joins two instructions directly and keeps the imports and exports of blocks paired; the variants
 * for common level and nesting first settle which instructions to join or lead the operand inwards
 * afterwards. Resource dependencies get a new operand per call and pass through memdeps where they
 * cross a block. RebuildIoDependencies() goes the other way: it detaches the ordering of a
 * transfer and puts back what the row and buffer analysis can't rule out.
 */
#include "korvane/compiler/translation/util/dependency_edges.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iostream>
#include <string>

#include "base/check.h"
#include "korvane/base/buffer_padding.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/compiler/translation/util/debug_output.h"

namespace korvane::translation {
namespace {

using common::hardware::PaddingMethod;

Operand* CreatePlaceholder(const std::string& name) {
  auto* const placeholder =
      new ImpliedDependency(OPERAND_DEPENDENCY_Null, /*index=*/0);
  placeholder->set_display_name(name);
  return placeholder;
}

// Fills both ends of a block up, so that import k of one is import k of the
// other again, each with its export.
void CompleteBlockEnds(Instruction* boundary, const Operand& dependency) {
  Instruction* const start =
      boundary->IsBlockStart() ? boundary : GetBlockHandleSource(boundary);
  Instruction* const end = GetBlockHandleTarget(start);
  // The longest of the four lists sets the size. If the end has just got a fourth output and the
  // other lists hold three, each of those gets one placeholder.
  const size_t size = std::max({start->Inputs().size(), start->Outputs().size(),
                                end->Inputs().size(), end->Outputs().size()});
  const std::string name = dependency.ToString();
  for (Instruction* side : {start, end}) {
    while (side->Inputs().size() < size)
      side->AddInput(CreatePlaceholder(name));
    while (side->Outputs().size() < size)
      side->AddOutput(CreatePlaceholder(name));
  }
}

Operand* FindDependencyOutput(const Instruction* instruction,
                              DependencyType type) {
  for (Operand* output : instruction->Outputs()) {
    if (output->DependencyType() == type) return output;
  }
  return nullptr;
}

// --- Resources

// Moves both outwards until they lie in the same block. False if they are one
// then.
bool LiftToSameBlock(Instruction** producer, Instruction** consumer) {
  while (*producer != *consumer) {
    Instruction* const consumer_block = (*consumer)->block_head();
    // The block head of an end is its own start, so the surrounding block is one step further out.
    Instruction* const producer_block =
        (*producer)->IsBlockEnd() ? (*producer)->block_head()->block_head()
                                  : (*producer)->block_head();
    if (producer_block == consumer_block) return true;
    const bool leaves_producer =
        !IsSurroundingBlock(producer_block, consumer_block);
    const bool leaves_consumer =
        !IsSurroundingBlock(consumer_block, producer_block);
    // A producer leaves by the end of its block and a consumer by the start, so that the order
    // still holds for the whole block. With a producer inside a block and a consumer behind it,
    // the producer becomes the block's end and the next round succeeds.
    if (leaves_producer) *producer = GetBlockHandleTarget(producer_block);
    if (leaves_consumer) *consumer = consumer_block;
  }
  return false;
}

// What the first memdep in front of a block waits for: the instruction that
// decides about the block, where there is one that it can see.
Operand* CreateResourceOf(const Instruction* start) {
  Instruction* const producer = start->Input(1)->producer();
  // Without a producer that the start can see, a placeholder fills the memdep's input, and the
  // chain begins there.
  if (producer == nullptr || IsBlockBoundary(producer) ||
      !IsSurroundingOrSameBlock(producer->block_head(), start->block_head())) {
    return CreatePlaceholder("resource");
  }
  Operand* const resource = CreateDependency(OPERAND_DEPENDENCY_Resource);
  producer->AddOutput(resource);
  return resource;
}

// A memdep that reads the dependency. Returns what it writes.
Operand* PassOn(Operand* dependency, Instruction* memdep) {
  memdep->AddInput(dependency);
  ImportForConsumer(dependency, memdep);
  Operand* const passed = CreateDependency(OPERAND_DEPENDENCY_Resource);
  memdep->AddOutput(passed);
  return passed;
}

// Leads a dependency into a block and out again.
Operand* LeadThroughBlock(Instruction* end) {
  Instruction* const start = GetBlockHandleSource(end);
  Program* const program = start->program();

  Operand* const import = PassOn(CreateResourceOf(start), InsertMemdep(start));
  Operand* const inside = CreateDependency(OPERAND_DEPENDENCY_Resource);
  AddBlockImportExport(start, import, inside);

  // Has to lie inside the block, as it reads what the start hands in and feeds the end.
  auto* const first = CreateInstruction(end, OPCODE_memdep);
  program->AttachInstruction(start, first);
  Operand* const behind = CreateDependency(OPERAND_DEPENDENCY_Resource);
  AddBlockImportExport(end, PassOn(inside, first), behind);
  return behind;
}

// --- Transfers

// The rows that a transfer touches, counted from a value that two transfers may
// share.
struct Rows {
  const Operand* base;
  int64_t first;
  int64_t end;
};

// False if they are only known at run time.
bool GetRows(const Instruction* transfer, Rows* rows) {
  const auto read = [transfer](int input, int64_t fallback, int64_t* value) {
    *value = fallback;
    // A transfer with fewer inputs gets the fallback: no rows skipped, a height of one.
    if (static_cast<size_t>(input) >= transfer->Inputs().size()) return true;
    const OffsetOperand form = DecomposeOffsetOperand(transfer->Input(input));
    *value = form.offset;
    return form.base == nullptr;
  };
  int64_t skip, height;
  if (!read(IO_INPUT_SKIP_Y, 0, &skip) || !read(IO_INPUT_HEIGHT, 1, &height)) {
    return false;
  }
  // The height counts from y and includes skipped rows. For y = t0 + 4, a skip of 1 and a height
  // of 3, the base is t0 and the range 5 to 7, which is rows 5 and 6.
  const OffsetOperand y = DecomposeOffsetOperand(transfer->Input(IO_INPUT_Y));
  *rows = {y.base, y.offset + skip, y.offset + height};
  return true;
}

// Offsets compare only on the same base, since t0 + 1 and t1 + 5 may be one row. Ranges that just
// touch, such as 0 to 2 and 2 to 3, are apart. Anything unknown counts as not apart.
bool AreRowsApart(const Instruction* a, const Instruction* b) {
  Rows rows, others;
  return GetRows(a, &rows) && GetRows(b, &others) && rows.base == others.base &&
         (rows.end <= others.first || others.end <= rows.first);
}

// Whether what happens to a row of the buffer leaves all others as they are.
bool KeepsRowsApart(const Program& program, const ProgramBuffer& buffer) {
  const PaddingMethod padding = GetBufferPadding(program, buffer.name).method;
  return (padding == PaddingMethod::DO_NOT_PAD ||
          padding == PaddingMethod::CONSTANT) &&
         buffer.y.scale == 1 && buffer.y.divisor == 1;
}

// Answers true when in doubt, because a needless edge costs freedom in ordering while a lost one
// can change results.
bool MayConflict(const Instruction* earlier, const Instruction* later) {
  // A stall is judged by what it waits for, the producer of its first input.
  if (earlier->Opcode() == OPCODE_stall) {
    earlier = ProducerOfFirstInput(earlier);
    if (earlier == nullptr) return true;
  }
  if (!earlier->IsLineBufferAccess() || !later->IsLineBufferAccess()) {
    return true;
  }
  // Two reads may swap, whatever they touch.
  if (!earlier->IsStore() && !later->IsStore()) return false;
  const std::vector<int64_t> buffers = GetCandidateBufferIndices(later);
  // Every buffer that both may touch has to be shown harmless; one that isn't decides. Without a
  // common candidate there is no conflict.
  for (const int64_t index : GetCandidateBufferIndices(earlier)) {
    if (std::find(buffers.begin(), buffers.end(), index) == buffers.end()) {
      continue;
    }
    Program* const program = earlier->program();
    if (!KeepsRowsApart(*program, program->GetBuffer(index)) ||
        !AreRowsApart(earlier, later)) {
      return true;
    }
  }
  return false;
}

}  // namespace

// Returns null if both are the same instruction, as nothing can wait for itself. Calling it again
// for the same pair and type adds nothing and returns the same operand.
Operand* AddDependency(DependencyType type, Instruction* producer,
                       Instruction* consumer) {
  if (producer == consumer) return nullptr;
  CHECK(producer != nullptr);
  CHECK(consumer != nullptr);
  // To wait for a block means to wait for its end.
  if (producer->IsBlockStart()) producer = GetBlockHandleTarget(producer);
  // One output per type serves all consumers, so a second consumer adds just an input.
  Operand* dependency = FindDependencyOutput(producer, type);
  if (dependency == nullptr) {
    dependency = CreateDependency(type);
    producer->AddOutput(dependency);
    // The new output has no partner at the start yet. The same holds for a new input of a boundary
    // below.
    if (producer->IsBlockEnd()) CompleteBlockEnds(producer, *dependency);
  }
  if (consumer->HasInput(dependency)) return dependency;
  consumer->AddInput(dependency);
  if (IsBlockBoundary(consumer)) CompleteBlockEnds(consumer, *dependency);
  return dependency;
}

// Neither operand nor import enters a block here: what lies deeper is represented by the block
// around it. A producer moves out to a block start, which AddDependency() turns into the end. If
// the producer's block also holds the consumer, both become one instruction and nothing is added.
void AddDependencyAtCommonLevel(DependencyType type, Instruction* producer,
                                Instruction* consumer) {
  if (producer == nullptr || consumer == nullptr) return;
  while (!IsSurroundingOrSameBlock(producer->block_head(),
                                   consumer->block_head())) {
    producer = producer->block_head();
  }
  AddDependency(type, producer,
                GetAncestorInBlock(consumer, producer->block_head()));
}

Instruction* InsertMemdep(Instruction* before) {
  Instruction* const memdep = CreateInstruction(before, OPCODE_memdep);
  before->program()->InsertInstruction(before, memdep);
  return memdep;
}

// Keeps the consumer itself, however deep it lies, and imports the dependency through the blocks
// on the way. The producer's block must therefore surround the consumer's or be the same.
void AddNestedDependency(DependencyType type, Instruction* producer,
                         Instruction* consumer) {
  CHECK(
      IsSurroundingOrSameBlock(producer->block_head(), consumer->block_head()))
      << *producer << " and " << *consumer;
  Operand* const dependency = AddDependency(type, producer, consumer);
  if (dependency != nullptr) ImportForConsumer(dependency, consumer);
}

void AddResourceDependency(Instruction* producer, Instruction* consumer) {
  if (producer == nullptr || consumer == nullptr ||
      !LiftToSameBlock(&producer, &consumer)) {
    return;
  }
  // A consumer is still a block end here if the producer lies directly in that block.
  CHECK(!consumer->IsBlockEnd())
      << "Values cannot be produced in a loop and used after.";
  CHECK(!producer->IsBlockStart())
      << "Unimplemented case for adding dependency between instructions.";
  Operand* dependency;
  if (producer->IsBlockEnd()) {
    dependency = LeadThroughBlock(producer);
  } else {
    dependency = CreateDependency(OPERAND_DEPENDENCY_Resource);
    producer->AddOutput(dependency);
  }
  // A start needs a full import, since a bare input would leave the block's ends unpaired.
  if (consumer->IsBlockStart()) {
    ImportIntoBlock(consumer, dependency);
  } else {
    consumer->AddInput(dependency);
  }
  if (ShowsDebugOutput()) {
    std::cout << "Added resource dependency from " << *producer << " to "
              << *consumer << "\n";
  }
}

std::vector<int32_t> FindDependencies(const Instruction& instruction) {
  std::vector<int32_t> dependencies;
  for (const Operand* input : instruction.Inputs()) {
    if (!input->IsData()) dependencies.push_back(input->id());
  }
  return dependencies;
}

// Looks through memdeps to the instructions behind them. A producer reached by two ways is listed
// twice.
void CollectDependencyProducers(Instruction* instruction,
                                std::vector<Instruction*>* producers,
                                bool detach) {
  // The index stands still after a removal, because the next input moves into the gap. Data and
  // inputs without a producer are passed over and stay.
  for (int i = 0; i < static_cast<int>(instruction->Inputs().size());) {
    Operand* const input = instruction->Input(i);
    if (input->IsData() || input->producer() == nullptr) {
      ++i;
      continue;
    }
    if (input->producer()->Opcode() == OPCODE_memdep) {
      // A memdep keeps its inputs, as others may read what it writes.
      CollectDependencyProducers(input->producer(), producers,
                                 /*detach=*/false);
    } else {
      producers->push_back(input->producer());
    }
    if (detach) {
      instruction->RemoveInputAt(i);
    } else {
      ++i;
    }
  }
}

// Collects everything before it adds anything, so that new edges aren't gathered again. Producers
// found behind a memdep get a direct edge, and those that can't conflict get none.
void RebuildIoDependencies(Instruction* instruction) {
  std::vector<Instruction*> producers;
  CollectDependencyProducers(instruction, &producers, /*detach=*/true);
  for (Instruction* producer : producers) {
    if (MayConflict(producer, instruction)) {
      AddGenericDependency(producer, instruction);
    }
  }
}

}  // namespace korvane::translation
