/*
 * Checks that a program is consistent, and ends the process with a message at the first rule that
 * is broken. VerifyProgram() walks the instructions in order, tests the links between operands and
 * their producers and consumers, and follows the nesting of blocks as it goes. Values used in
 * inner blocks must be imported by the blocks around them; a value reloaded from memory is traced
 * back through FindSpillSource(), which other code can call as well.
 */
#include "korvane/compiler/translation/util/program_verification.h"

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "base/check.h"
#include "base/log.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/isa_enums.h"

namespace korvane::translation {
namespace {

// Registers inside a pair of instructions exist nowhere else.
bool IsBypass(const Operand& operand) {
  return operand.RegisterType() == OPERAND_REGISTER_Bypass ||
         operand.RegisterType() == OPERAND_REGISTER_PredicateBypass;
}

bool HoldsInstructions(const Instruction& instruction) {
  return instruction.Opcode() == OPCODE_BUNDLED ||
         instruction.Opcode() == OPCODE_FUSED ||
         instruction.Opcode() == OPCODE_VLIW;
}

void VerifyInputs(const Instruction& instruction) {
  // Words have no declarations of registers.
  const bool has_declarations = instruction.program()->Type() == PROGRAM_VISA;
  for (const Operand* input : instruction.Inputs()) {
    // Links go both ways: whoever replaces an input must also update the set of consumers. The
    // cast is needed because that set holds pointers to mutable instructions; nothing is changed
    // here.
    CHECK(input->consumers().contains(const_cast<Instruction*>(&instruction)))
        << "Missing consumer for input " << *input << " in " << instruction;
    if (IsBypass(*input)) {
      CHECK(HoldsInstructions(instruction))
          << "Only pairs may read " << *input << ": " << instruction;
    } else {
      // Numbers and other operands that aren't registers need no producer. Registers do, but just
      // in PROGRAM_VISA.
      CHECK(!input->IsRegister() || input->producer() != nullptr ||
            !has_declarations)
          << "\ninput register '" << *input << "' has no producer\n"
          << instruction;
    }
  }
}

void VerifyOutputs(const Instruction& instruction) {
  for (const Operand* output : instruction.Outputs()) {
    if (output->IsConstant() || output->IsPosition()) continue;
    // Has to come before the next check, whose message prints the producer.
    CHECK(output->producer() != nullptr)
        << "NULL producer in output " << *output << " of " << instruction;
    CHECK(output->producer() == &instruction)
        << "Incorrect producer " << *output->producer() << " for output "
        << *output << " of " << instruction;
    // Finds readers that were taken out of the program without giving up their inputs.
    for (const Instruction* consumer : output->consumers()) {
      CHECK(consumer->program() != nullptr)
          << "Instruction " << *consumer
          << " is not part of the program, but is a consumer of "
          << instruction;
    }
  }
}

// --- Visibility

// The value itself or, if that comes from memory, the last one before it that
// can be seen from the instruction.
const Operand* FindVisibleSource(const Operand* input,
                                 const Instruction& instruction) {
  const Operand* source = input;
  // Each round steps from a reload to the value that was stored. If t1 is spilled in an outer
  // block and reloaded as t5 in a block that the instruction can't see into, t5 leads back to t1.
  // A value that is neither visible nor a reload ends the process.
  while (!IsSurroundingOrSameBlock(GetProducerBlock(source),
                                   instruction.block_head())) {
    const Operand* const next = FindSpillSource(source);
    CHECK(next != nullptr) << "\ndirect_input: " << *input
                           << "\ninst: " << instruction
                           << "\ninput: " << *source
                           << "\nproducer: " << *source->producer() << "\n";
    source = next;
  }
  return source;
}

void VerifyImports(const Instruction& instruction) {
  for (const Operand* input : instruction.Inputs()) {
    // Values without a producer belong to no block, and the search below needs a producer to start
    // from.
    if (input->producer() == nullptr) continue;
    const Operand* const source = FindVisibleSource(input, instruction);
    if (source->IsPosition()) continue;
    const Instruction* const producer_block = GetProducerBlock(source);
    // Climbs from the instruction's block outwards and stops before the producer's. A value from
    // outside two nested blocks must therefore be an input of both their starts, and one from the
    // same block of none. The walk arrives because the source is known to be visible.
    for (const Instruction* block = instruction.block_head();
         block != producer_block; block = block->block_head()) {
      CHECK(block->HasInput(source))
          << "Instruction: " << instruction << "\nMissing import " << *source
          << " in " << *block;
    }
  }
}

// --- Blocks

std::string NameAt(const std::vector<Operand*>& operands, size_t index) {
  // One list may be shorter than the other, and the log should still show what its partner lacks.
  if (index >= operands.size()) return "<missing>";
  const std::string& name = operands[index]->display_name();
  return name.empty() ? operands[index]->ToString() : name;
}

// Only writes to the log, with lines such as "4:a:b" for index, input and output, to help explain
// a failure.
void LogDifferences(const Instruction& start) {
  const size_t size = std::max(start.Inputs().size(), start.Outputs().size());
  for (size_t i = GetBlockImportIndex(&start); i < size; ++i) {
    const std::string input = NameAt(start.Inputs(), i);
    const std::string output = NameAt(start.Outputs(), i);
    if (input != output) LOG(ERROR) << i << ":" << input << ":" << output;
  }
}

void VerifyBlock(const Instruction& start) {
  // These three comparisons make the numbers of data inputs and outputs equal at both ends of the
  // block. The loop below relies on that when it uses one index for all four lists.
  CHECK_EQ(start.GetNumDataOutputs(), start.GetNumDataInputs()) << "\n"
                                                                << start;
  const Instruction& end = *GetBlockHandleTarget(&start);
  CHECK(end.IsBlockEnd()) << end;
  CHECK_EQ(end.GetNumDataOutputs(), end.GetNumDataInputs()) << "\n" << end;
  CHECK_EQ(end.GetNumDataInputs(), start.GetNumDataInputs())
      << "\ninst     : " << start << "\nblock_end: " << end;
  // Not an error in itself: the lists can also differ in the dependencies behind the data, which
  // the counts above leave out.
  if (start.Inputs().size() != start.Outputs().size()) LogDifferences(start);

  // Dependencies, which come behind these, have no register types.
  const int first_import = GetBlockImportIndex(&start);
  for (int i = first_import; i < start.GetNumDataInputs(); ++i) {
    // An output that is null has no register type to compare, at the start or at the end.
    if (!IsNull(start.Output(i))) {
      CHECK_EQ(start.Input(i)->RegisterType(), start.Output(i)->RegisterType())
          << "Index " << i << " " << start;
      CHECK_EQ(end.Input(i)->RegisterType(), end.Output(i)->RegisterType())
          << "Index " << i << " " << *end.Input(i) << " " << end;
    }
    // Values that begin in the block come out of it only.
    if (IsNull(start.Input(i))) continue;
    CHECK_EQ(start.Input(i)->RegisterType(), end.Input(i)->RegisterType())
        << "\nIndex i  : " << i << "\ninst     : " << start
        << "\nblock_end: " << end << "\n";
  }

  // A loop may begin and end with the same register.
  std::set<const Operand*> registers;
  for (int i = 0; i < static_cast<int>(start.Inputs().size()); ++i) {
    const Operand* const input = start.Input(i);
    if (!input->IsRegister()) continue;
    // Inserts first and tests the index afterwards, so registers ahead of the imports are
    // remembered too. With inputs r1, r1, r2 and imports from index 2, the second r1 passes; a
    // further r2 or r1 would fail.
    CHECK(registers.insert(input).second || i < first_import)
        << "Imported twice: " << *input << " in " << start;
  }
}

// --- What processors can do

bool HaveHalo(const std::vector<Operand*>& operands) {
  // Operands that aren't data don't count against a halo, so a list without any data has one by
  // this measure.
  return std::all_of(operands.begin(), operands.end(),
                     [](const Operand* operand) {
                       return !operand->IsData() || operand->HasHalo();
                     });
}

void VerifyNoHaloCompute(const Instruction& instruction) {
  const uint32_t kind =
      instruction.Meta() & (META_BUNDLEABLE | META_SHIFT_NETWORK);
  // Applies to instructions that can be bundled and don't use the shift network. One with both
  // flags, or with neither, is let through.
  if (kind != META_BUNDLEABLE || instruction.Inputs().empty()) return;
  // Fails just if both sides have a halo. Reading halo inputs into an output without one is
  // allowed.
  CHECK(!HaveHalo(instruction.Inputs()) || !HaveHalo(instruction.Outputs()))
      << "Attempt to compute on halo " << instruction;
}

}  // namespace

void VerifyProgram(const Program& program, const VerificationOptions& options) {
  // Programs in this final form are exempt from all the checks, not just from those on blocks.
  if (program.IsOptionSet(kOptionFinalPisa)) return;
  const bool has_visible_values =
      program.has_block_gates() && program.Type() == PROGRAM_VISA;
  // The innermost open block, or null at the top level.
  const Instruction* block = nullptr;
  for (const Instruction* instruction : program.instructions()) {
    CHECK(instruction->program() == &program)
        << "Wrong program in " << *instruction;
    CHECK(instruction->IsLinked()) << *instruction;
    CHECK(!instruction->IsPinned()) << *instruction;
    VerifyInputs(*instruction);
    VerifyOutputs(*instruction);
    if (has_visible_values) {
      // Compared before the block is updated, because a start belongs to the block around it and
      // an end to the block it closes. For start A, add, end A at the top level, the expected
      // heads are null, A and A, then null again.
      CHECK(instruction->block_head() == block)
          << "Wrong block in " << *instruction;
      VerifyImports(*instruction);
      if (instruction->IsBlockStart()) {
        block = instruction;
      } else if (instruction->IsBlockEnd()) {
        CHECK(block != nullptr) << "Nothing ends at " << *instruction;
        block = block->block_head();
      }
    }
    if (instruction->IsBlockStart()) VerifyBlock(*instruction);
    if (!options.allows_halo_compute) VerifyNoHaloCompute(*instruction);
    // Looks at all buffers that the instruction may use.
    if (HasDynamicBufferId(instruction)) GetIoBufferConfiguration(instruction);
  }
}

Operand* FindSpillSource(const Operand* operand) {
  const Instruction* const load = operand->producer();
  // Recognizes one pattern: an mmov out of memory whose slot was written by another mmov. For slot
  // <- t1 and t5 <- slot, asking for t5 gives t1. Anything else gives null, including operands
  // that no instruction produces.
  if (load == nullptr || load->Opcode() != OPCODE_mmov) return nullptr;
  const Operand* const slot = load->Input(0);
  if (!IsInMemory(slot)) return nullptr;
  const Instruction* const store = slot->producer();
  if (store == nullptr || store->Opcode() != OPCODE_mmov) return nullptr;
  Operand* const source = store->Input(0);
  // A source that is itself in memory would be a copy between slots, not the spill of a register.
  return !IsInMemory(source) ? source : nullptr;
}

}  // namespace korvane::translation
