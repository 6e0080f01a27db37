/*
 * Maintains the values that cross the borders of structured blocks, and answers where instructions
 * and values lie in the nesting. A start and its end find each other through the handle that the
 * start produces. Import k of one end belongs to import k of the other, so whole imports are added
 * to and removed from both. An import whose output is a Null placeholder keeps its old name, and
 * its readers must be looked for among the consumers of the original value. Nesting is followed
 * outward along block_head, where null is the outermost level.
 */
#include "korvane/compiler/representation/block_util.h"

#include <algorithm>

#include "base/check.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane {
namespace {

// Whether an export only lets its import through.
bool IsPlaceholder(const Operand* output) {
  return output->ConstantType() == OPERAND_CONSTANT_Null ||
         output->DependencyType() == OPERAND_DEPENDENCY_Null;
}

template <typename Predicate>
bool HasConsumer(const Operand* operand, Predicate predicate) {
  return std::any_of(operand->consumers().begin(), operand->consumers().end(),
                     predicate);
}

// Lets a value through one end of a block.
void AddPlaceholderImport(Instruction* boundary, Operand* operand) {
  // The placeholder is of the same sort as the operand, data or dependency, so inputs and outputs
  // keep the same order.
  Operand* const placeholder =
      operand->IsData() ? CreateConstantOperand(OPERAND_CONSTANT_Null)
                        : new ImpliedDependency(OPERAND_DEPENDENCY_Null, 0);
  placeholder->set_display_name(operand->ToString());
  AddBlockImportExport(boundary, operand, placeholder);
}

// Operands with data come first, also where a dependency was imported earlier.
void MoveDependenciesToEnd(Instruction* boundary) {
  const std::vector<Operand*>& inputs = boundary->Inputs();
  const auto is_dependency = [](const Operand* input) {
    return !input->IsData();
  };
  // Expects at most one data operand behind the dependencies, the one just added. Each turn moves
  // the front dependency to the back, which keeps their order: for a, d1, d2, b, first is 1 and
  // count 2, giving a, d2, b, d1 and then a, b, d1, d2. Without dependencies count is -1 and
  // nothing moves.
  const int first = static_cast<int>(
      std::find_if(inputs.begin(), inputs.end(), is_dependency) -
      inputs.begin());
  for (int count = static_cast<int>(inputs.size()) - 1 - first; count > 0;
       --count) {
    boundary->AddInput(boundary->RemoveInputAt(first));
    boundary->AddOutput(boundary->RemoveOutputAt(first));
  }
}

// Whether somebody in the block reads an import under its old name, and doesn't
// only let it through.
bool IsReadInBlock(const Instruction* start, int index) {
  const Operand* const import = start->Input(index);
  Instruction* const end = GetBlockHandleTarget(start);
  // Passing the import on makes the end a consumer once. If it consumes the value more often, it
  // also reads it elsewhere.
  const size_t lets_through = end->Input(index) == import ? 1 : 0;
  return import->consumers().count(end) > lets_through ||
         HasConsumer(import, [=](const Instruction* consumer) {
           // The end has the start as its block_head and would pass for an instruction inside, but
           // its uses are counted above. Boundaries of nested blocks do count as readers.
           return consumer != end && IsSurroundingBlock(start, consumer);
         });
}

void RemoveImportAt(Instruction* boundary, int index) {
  boundary->RemoveInputAt(index)->DeleteIfUnused();
  boundary->RemoveOutputAt(index)->DeleteIfUnused();
}

}  // namespace

bool IsBlockBoundary(const Instruction* instruction) {
  return instruction->IsBlockStart() || instruction->IsBlockEnd();
}

// Takes the first consumer of the handle for the end, so no other instruction may consume the
// handle before it.
Instruction* GetBlockHandleTarget(const Instruction* start) {
  if (start == nullptr) return nullptr;
  const Operand* const handle = start->Output(0);
  CHECK_EQ(handle->RegisterType(), OPERAND_REGISTER_Handle) << *start;
  CHECK(!handle->consumers().empty()) << "No end of " << *start;
  return handle->consumers().front();
}

Instruction* GetBlockHandleSource(const Instruction* end) {
  if (end == nullptr) return nullptr;
  const Operand* const handle = end->Input(0);
  CHECK_EQ(handle->RegisterType(), OPERAND_REGISTER_Handle) << *end;
  return handle->producer();
}

Operand* GetBlockHandle(const Instruction* boundary) {
  return boundary->IsBlockStart() ? boundary->Output(0) : boundary->Input(0);
}

// Operands before this index belong to the boundary itself, such as the handle; imports fill the
// rest of the list.
int GetBlockImportIndex(const Instruction* boundary) {
  switch (boundary->Opcode()) {
    case OPCODE_loop:
    case OPCODE_endloop:
      return 4;
    case OPCODE_block_start:
    case OPCODE_block_end:
    case OPCODE_if:
    case OPCODE_endif:
      return 2;
    default:
      LOG(FATAL) << "No block starts or ends at " << *boundary;
      return 0;
  }
}

// Adding, moving and removing imports use one index for inputs and outputs alike, and rely on this
// being equal to the import index.
int GetBlockExportIndex(const Instruction* boundary) {
  return GetBlockImportIndex(boundary);
}

// Only meaningful where input i and output i belong together, as at block boundaries. Returns null
// if the instruction doesn't have this output.
Operand* GetInputForOutput(const Instruction* instruction,
                           const Operand* output) {
  const int index = FindOutputIndex(instruction, output);
  return index < 0 ? nullptr : instruction->Input(index);
}

// Here input counts from the first input, not from the first import: the second import of a loop
// is 5.
bool IsBlockExportUnused(const Instruction* boundary, int input) {
  return !boundary
              ->Output(input - GetBlockImportIndex(boundary) +
                       GetBlockExportIndex(boundary))
              ->IsRegister();
}

// Accepts either end of the block, and wants no register from the import at both.
bool IsImportUnnamed(const Instruction* boundary, int input) {
  const Instruction* const start =
      boundary->IsBlockStart() ? boundary : GetBlockHandleSource(boundary);
  return IsBlockExportUnused(start, input) &&
         IsBlockExportUnused(GetBlockHandleTarget(start), input);
}

// Changes one end only, so the caller has to do the same at the other. New data goes in front of
// the dependencies, which shifts their indices by one.
void AddBlockImportExport(Instruction* boundary, Operand* input,
                          Operand* output) {
  CHECK(IsBlockBoundary(boundary)) << *boundary;
  CHECK_EQ(boundary->Inputs().size() - GetBlockImportIndex(boundary),
           boundary->Outputs().size() - GetBlockExportIndex(boundary))
      << *boundary;
  boundary->AddOutput(output);
  boundary->AddInput(input);
  if (input->IsData()) MoveDependenciesToEnd(boundary);
}

// Does nothing if the start has the operand as an input already, so repeated calls add no
// duplicates.
void ImportIntoBlock(Instruction* start, Operand* operand) {
  if (start->HasInput(operand)) return;
  // The end gets one even if it reads the value already: import k of one end is
  // import k of the other.
  AddPlaceholderImport(start, operand);
  AddPlaceholderImport(GetBlockHandleTarget(start), operand);
}

void ImportForConsumer(Operand* operand, const Instruction* consumer) {
  CHECK(operand != nullptr);
  CHECK(consumer != nullptr);
  // Values without a producer, such as constants, don't need to be imported.
  if (operand->producer() == nullptr) return;
  const Instruction* const producer_block = GetProducerBlock(operand);
  CHECK(IsSurroundingOrSameBlock(producer_block, consumer))
      << *operand << " is not visible in " << *consumer;
  // Goes from the innermost block outward and stops at the one that produces the value. For a
  // value from the outermost level that is read in B inside A, B imports it first and then A.
  for (Instruction* block = consumer->block_head();
       block != nullptr && block != producer_block;
       block = block->block_head()) {
    ImportIntoBlock(block, operand);
  }
}

void ImportForAllConsumers(Operand* operand) {
  // A copy, since each import adds boundaries to the consumers while the loop runs.
  const std::vector<Instruction*> consumers(operand->consumers().begin(),
                                            operand->consumers().end());
  for (const Instruction* consumer : consumers) {
    ImportForConsumer(operand, consumer);
  }
}

void RemoveBlockImport(Instruction* start, const Operand* operand) {
  const int index = FindInputIndex(start, operand);
  // Refuses operands that the start doesn't have, and those that belong to the boundary itself.
  CHECK_GE(index, GetBlockImportIndex(start)) << *operand << " of " << *start;
  Instruction* const end = GetBlockHandleTarget(start);
  RemoveImportAt(start, index);
  RemoveImportAt(end, index);
}

// Removes data imports that are neither read in the block nor read under a new name behind it.
// Dependencies stay. Returns whether any import was removed.
bool PruneUnusedBlockImports(Instruction* start) {
  Instruction* const end = GetBlockHandleTarget(start);
  const size_t old_count = start->Inputs().size();
  // Runs backward, so a removal doesn't shift the indices still to be visited.
  for (int i = static_cast<int>(start->Outputs().size()) - 1;
       i >= GetBlockExportIndex(start); --i) {
    const Operand* const inside = start->Output(i);
    const Operand* const behind = end->Output(i);
    // A new name inside is read if it has consumers, even if that is only the end passing it on.
    // Behind the block a placeholder doesn't count, since readers there use the old name and don't
    // need this import.
    const bool is_read =
        (IsPlaceholder(inside) ? IsReadInBlock(start, i)
                               : !inside->consumers().empty()) ||
        (!IsPlaceholder(behind) && !behind->consumers().empty());
    if (start->Input(i)->IsData() && !is_read) {
      RemoveImportAt(start, i);
      RemoveImportAt(end, i);
    }
  }
  return start->Inputs().size() < old_count;
}

// The end must hand back the counter the loop defined, apart from moves, and the same step, as one
// operand or as equal constants.
bool KeepsItsStep(const Instruction& loop) {
  const Instruction* const end = GetBlockHandleTarget(&loop);
  const Operand* const first = loop.Input(kLoopStep);
  const Operand* const last = end->Input(kLoopStep);
  return SkipMovesBackward(end->Input(kLoopCounter)) ==
             loop.Output(kLoopCounter) &&
         (first == last || AreConstantsEqual(loop.program(), first, last));
}

bool IsSurroundingBlock(const Instruction* outer, const Instruction* inner) {
  return outer != inner && IsSurroundingOrSameBlock(outer, inner);
}

// A null outer surrounds everything, because the walk then ends at null. A start counts as lying
// in its own block.
bool IsSurroundingOrSameBlock(const Instruction* outer,
                              const Instruction* inner) {
  CHECK(outer == nullptr || outer->IsBlockStart()) << *outer;
  while (inner != nullptr && inner != outer) inner = inner->block_head();
  return inner == outer;
}

// Outputs of a start are visible inside its block. Those of an end are visible behind it, so the
// way leads from the end to its start and on to the block around that.
Instruction* GetProducerBlock(const Operand* operand) {
  Instruction* const producer = operand->producer();
  CHECK(producer != nullptr) << "No producer for " << *operand;
  if (producer->IsBlockStart()) return producer;
  return producer->IsBlockEnd() ? producer->block_head()->block_head()
                                : producer->block_head();
}

// For an instruction in B inside A, asking with the start of A gives the start of B. The result is
// null if the block doesn't contain the instruction.
Instruction* GetAncestorInBlock(Instruction* instruction,
                                const Instruction* block) {
  while (instruction != nullptr && instruction->block_head() != block) {
    instruction = instruction->block_head();
  }
  return instruction;
}

bool ContainsNestedBlock(const Instruction* start) {
  const Instruction* const end = GetBlockHandleTarget(start);
  const Program* const program = start->program();
  for (const Instruction* i = program->NextInstruction(start); i != end;
       i = program->NextInstruction(i)) {
    if (i->IsBlockStart()) return true;
  }
  return false;
}

// Needs an instruction inside a block, with inputs that are available before that block starts.
void HoistOutOfBlock(Instruction* instruction) {
  Instruction* const block = instruction->block_head();
  instruction->set_block_head(block->block_head());
  instruction->program()->MoveInstructionBefore(block, instruction);
  // The outputs now come from outside, so the block has to import them for its readers.
  for (Operand* output : instruction->Outputs()) {
    ImportIntoBlock(block, output);
  }
  CopyDependencyInputs(block, instruction, /*filter=*/false);
}

// Goes from the end back to the start, so readers disappear before the values they read. Nested
// blocks go along with the rest.
void RemoveBlock(Instruction* start) {
  const Program* const program = start->program();
  Instruction* instruction = GetBlockHandleTarget(start);
  while (instruction != start) {
    // Fetched first, because the instruction can't be asked for its neighbour after its removal.
    Instruction* const previous = program->PreviousInstruction(instruction);
    RemoveInstruction(instruction);
    instruction = previous;
  }
  RemoveInstruction(start);
}

bool HasBlockStartConsumer(const Operand* operand) {
  return HasConsumer(operand,
                     [](const Instruction* i) { return i->IsBlockStart(); });
}

bool HasBlockEndConsumer(const Operand* operand) {
  return HasConsumer(operand,
                     [](const Instruction* i) { return i->IsBlockEnd(); });
}

bool HasBlockBoundaryConsumer(const Operand* operand) {
  return HasConsumer(operand, IsBlockBoundary);
}

// Unlike HasInput, this skips the operands that belong to the boundary itself.
bool IsImportedBy(const Instruction* consumer, const Operand* operand) {
  if (!IsBlockBoundary(consumer)) return false;
  const std::vector<Operand*>& inputs = consumer->Inputs();
  return std::find(inputs.begin() + GetBlockImportIndex(consumer), inputs.end(),
                   operand) != inputs.end();
}

bool AreImportedTogether(const Operand* a, const Operand* b) {
  return HasConsumer(a, [b](const Instruction* i) {
    return IsBlockBoundary(i) && i->HasInput(b);
  });
}

// A single output with a name makes this false, even if the operand is imported a second time as a
// placeholder. It is true if the operand isn't an input at all.
bool ImportsOnlyAsPlaceholder(const Instruction* boundary,
                              const Operand* operand) {
  for (size_t i = 0; i < boundary->Inputs().size(); ++i) {
    if (boundary->Inputs()[i] == operand &&
        !IsPlaceholder(boundary->Output(static_cast<int>(i)))) {
      return false;
    }
  }
  return true;
}

// Live means that some block start gives the value a new name inside, instead of only letting it
// through.
bool HasLiveStartImport(const Operand* operand) {
  return HasConsumer(operand, [operand](const Instruction* i) {
    return i->IsBlockStart() && !ImportsOnlyAsPlaceholder(i, operand);
  });
}

bool HasLiveEndImport(const Operand* operand) {
  return HasConsumer(operand, [operand](const Instruction* i) {
    return i->IsBlockEnd() && !ImportsOnlyAsPlaceholder(i, operand);
  });
}

}  // namespace korvane
