#include "korvane/compiler/driver/source_checks.h"

#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

util::Status Refuse(const Instruction& instruction, const char* fault) {
  return util::MakeInvalidArgumentStatus()
         << instruction.program()->name() << ", line "
         << instruction.source_line() << ": " << fault << " in " << instruction;
}

// All bits count, whatever the instruction computes with.
bool IsZero(const Instruction& instruction, int input) {
  return instruction.HasConstantInput(input) &&
         instruction.ReadConstantInput(input) == 0;
}

// How many values arithmetic takes to give one. 0 for everything else.
int CountArguments(Opcode opcode) {
  switch (opcode) {
    case OPCODE_abs:
    case OPCODE_absfp:
    case OPCODE_clz:
    case OPCODE_mov:
    case OPCODE_not:
    case OPCODE_pnot:
    case OPCODE_popc:
    case OPCODE_rcpfp:
    case OPCODE_roundfp:
    case OPCODE_rsqrt:
    case OPCODE_rsqrtfp:
      return 1;
    case OPCODE_absadd:
    case OPCODE_absd:
    case OPCODE_add:
    case OPCODE_addfp:
    case OPCODE_and:
    case OPCODE_avg:
    case OPCODE_div:
    case OPCODE_divfp:
    case OPCODE_max:
    case OPCODE_maxfp:
    case OPCODE_min:
    case OPCODE_minfp:
    case OPCODE_mul:
    case OPCODE_mulfp:
    case OPCODE_mulhi:
    case OPCODE_or:
    case OPCODE_pand:
    case OPCODE_por:
    case OPCODE_rem:
    case OPCODE_seq:
    case OPCODE_seqfp:
    case OPCODE_shl:
    case OPCODE_shr:
    case OPCODE_sle:
    case OPCODE_slefp:
    case OPCODE_slt:
    case OPCODE_sltfp:
    case OPCODE_sne:
    case OPCODE_snefp:
    case OPCODE_sub:
    case OPCODE_subfp:
    case OPCODE_xor:
      return 2;
    case OPCODE_mad:
    case OPCODE_madfp:
    case OPCODE_madnn:
    case OPCODE_msub:
    case OPCODE_msubnn:
    case OPCODE_sel:
      return 3;
    default:
      return 0;
  }
}

util::Status CheckOperandCounts(const Instruction& instruction) {
  const int expected = CountArguments(instruction.Opcode());
  if (expected == 0) return util::OkStatus();
  const bool reads_carry = instruction.HasModifier(INSTRUCTION_MODIFIER_ci);
  const bool writes_flag = instruction.HasModifier(INSTRUCTION_MODIFIER_co) ||
                           instruction.HasModifier(INSTRUCTION_MODIFIER_ov);
  const int inputs = instruction.GetNumDataInputs() - reads_carry;
  const int outputs = instruction.GetNumDataOutputs() - writes_flag;
  if (inputs < expected) return Refuse(instruction, "Too few inputs");
  if (inputs > expected) return Refuse(instruction, "Too many inputs");
  if (outputs != 1) return Refuse(instruction, "Not one result");
  return util::OkStatus();
}

util::Status CheckPlace(const Instruction& access) {
  for (const int axis : {GRID_INPUT_X, GRID_INPUT_Y}) {
    if (IsZero(access, axis + GRID_SCALE)) {
      return Refuse(access, "A scale of 0");
    }
    if (IsZero(access, axis + GRID_DIVISOR)) {
      return Refuse(access, "Division by 0");
    }
  }
  if (!access.Input(GRID_INPUT_Z)->IsScalar()) {
    return Refuse(access, "A component that differs from pixel to pixel");
  }
  return util::OkStatus();
}

util::Status CheckInstruction(const Instruction& instruction) {
  RETURN_IF_ERROR(CheckOperandCounts(instruction));
  switch (instruction.Opcode()) {
    case OPCODE_input:
    case OPCODE_output:
    case OPCODE_aadd:
    case OPCODE_aaddfp:
      return CheckPlace(instruction);
    case OPCODE_div:
    case OPCODE_rem:
      return IsZero(instruction, 1) ? Refuse(instruction, "Division by 0")
                                    : util::OkStatus();
    default:
      return util::OkStatus();
  }
}

// --- Blocks

util::Status CheckBlockStart(const Instruction& start) {
  // Texts that the compiler has written give the block a handle.
  const bool has_handle =
      !start.Outputs().empty() &&
      start.Output(0)->RegisterType() == OPERAND_REGISTER_Handle;
  if (start.Opcode() == OPCODE_loop) {
    // The start, the limit and the step.
    if (start.GetNumDataInputs() < has_handle + 3) {
      return Refuse(start, "Too few inputs");
    }
    if (IsZero(start, has_handle + 2)) return Refuse(start, "An endless loop");
  }
  if (start.Opcode() == OPCODE_if) {
    if (start.GetNumDataInputs() < has_handle + 1) {
      return Refuse(start, "No condition");
    }
    if (!start.Input(has_handle)->IsScalar()) {
      return Refuse(start, "A condition that differs from pixel to pixel");
    }
  }
  return util::OkStatus();
}

bool Ends(const Instruction& start, const Instruction& end) {
  switch (start.Opcode()) {
    case OPCODE_loop:
      return end.Opcode() == OPCODE_endloop;
    case OPCODE_if:
      return end.Opcode() == OPCODE_endif;
    default:
      return end.Opcode() == OPCODE_block_end;
  }
}

}  // namespace

util::Status CheckSource(const Program& program) {
  std::vector<const Instruction*> blocks;
  const Instruction* last = nullptr;
  for (const Instruction* instruction : program.instructions()) {
    RETURN_IF_ERROR(CheckInstruction(*instruction));
    if (instruction->IsBlockStart()) {
      RETURN_IF_ERROR(CheckBlockStart(*instruction));
      blocks.push_back(instruction);
    } else if (instruction->IsBlockEnd()) {
      if (blocks.empty()) return Refuse(*instruction, "Nothing to end");
      if (!Ends(*blocks.back(), *instruction)) {
        return Refuse(*blocks.back(), "The wrong end of a block that begins");
      }
      blocks.pop_back();
    }
    last = instruction;
  }
  if (!blocks.empty()) return Refuse(*blocks.back(), "No end of the block");
  if (last == nullptr || last->Opcode() != OPCODE_terminate) {
    return util::MakeInvalidArgumentStatus()
           << program.name() << ": No terminate at the end";
  }
  return util::OkStatus();
}

}  // namespace korvane::translation
