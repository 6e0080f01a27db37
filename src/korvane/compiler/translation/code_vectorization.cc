#include "korvane/compiler/translation/code_vectorization.h"

#include <cstdint>

#include "base/vlog.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;

RegisterType VectorTypeOf(RegisterType scalar) {
  switch (scalar) {
    case OPERAND_REGISTER_ScalarTemp:
      return OPERAND_REGISTER_Temp;
    case OPERAND_REGISTER_ScalarPredicate:
      return OPERAND_REGISTER_Predicate;
    case OPERAND_REGISTER_ScalarSpill:
      return OPERAND_REGISTER_Spill;
    default:
      return OPERAND_REGISTER_NONE;
  }
}

// A value of the first lane for all others is what each lane has anyway.
util::Status BypassBroadcast(const StencilProcessorDescription& processor,
                             Instruction* broadcast) {
  if (broadcast->Input(0)->IsScalar()) {
    return util::MakeInvalidArgumentStatus()
           << "broadcast a scalar register is weird! " << *broadcast;
  }
  if (!broadcast->IsConstantInt(1, 0) || !broadcast->IsConstantInt(2, 0) ||
      !broadcast->IsConstantInt(3, processor.simd_width) ||
      !broadcast->IsConstantInt(4, processor.simd_height)) {
    return util::MakeInvalidArgumentStatus()
           << "Broadcast is only vectorizable if it is like 'broadcast st0 <- "
              "t0, 0, 0, 16, 16;': "
           << *broadcast;
  }
  ReplaceAllUses(broadcast->Output(0), broadcast->Input(0));
  return util::OkStatus();
}

// An element for each sheet becomes one for each lane.
util::Status VectorizeInput(const StencilProcessorDescription& processor,
                            Instruction* input) {
  struct Axis {
    int coordinate;
    int32_t lanes;
    const char* lanes_name;
  };
  const Operand& component = *input->Input(GRID_INPUT_Z);
  for (const Axis& axis :
       {Axis{GRID_INPUT_X, processor.simd_width, "simd_width"},
        Axis{GRID_INPUT_Y, processor.simd_height, "simd_height"}}) {
    const int scale = axis.coordinate + GRID_SCALE;
    const int offset = axis.coordinate + GRID_OFFSET;
    const int divisor = axis.coordinate + GRID_DIVISOR;
    const int64_t positions = input->ReadConstantInput(divisor);
    if (!component.IsScalar() || !input->IsConstantInt(scale, 1) ||
        !input->HasConstantInput(offset) || !input->IsConstantInt(offset, 0) ||
        positions <= 0 || positions % axis.lanes != 0) {
      return util::MakeInvalidArgumentStatus()
             << "Vectorizable input instruction can only have scale = 1, "
                "offset = 0, div % "
             << axis.lanes_name << " == 0: " << *input;
    }
    SetInput(input, divisor,
             input->program()->GetConstantOperand(positions / axis.lanes));
  }
  return util::OkStatus();
}

util::Status VectorizeArithmetic(const StencilProcessorDescription& processor,
                                 Instruction* instruction) {
  bool is_vector = false;
  for (int i = 0; i < static_cast<int>(instruction->Inputs().size()); ++i) {
    Operand* const input = instruction->Input(i);
    is_vector = is_vector || !input->IsScalar() || input->IsPosition();
    if (!input->IsPosition()) continue;
    if (input->Index() > 1) {
      return util::MakeInvalidArgumentStatus()
             << "Lanes have no vector position for " << *instruction;
    }
    // The place of the lane's sheet.
    const int32_t lanes =
        input->Index() == 0 ? processor.simd_width : processor.simd_height;
    Operand* const lane = instruction->program()->GetOperand(
        SIMPLE_OPERAND_Position, input->Index());
    SetInput(instruction, i, Emitter(instruction)(OPCODE_mul, {lane, lanes}));
  }
  if (!is_vector) return util::OkStatus();
  for (int i = 0; i < static_cast<int>(instruction->Outputs().size()); ++i) {
    Operand* const scalar = instruction->Output(i);
    if (!scalar->IsScalar() || !scalar->IsRegister()) continue;
    const RegisterType type = VectorTypeOf(scalar->RegisterType());
    if (type == OPERAND_REGISTER_NONE) {
      return util::MakeInvalidArgumentStatus()
             << "Lanes have no register like " << *scalar;
    }
    Operand* const vector = CreateOperand(type);
    VLOG(3) << "replace " << *scalar << " w/ " << *vector;
    ReplaceAllUses(scalar, vector);
    SetOutput(instruction, i, vector);
  }
  return util::OkStatus();
}

}  // namespace

util::Status VectorizeScalarCode(
    const StencilProcessorDescription& processor,
    const std::vector<Instruction*>& instructions) {
  std::vector<Instruction*> bypassed;
  for (Instruction* instruction : instructions) {
    if (instruction->Opcode() == OPCODE_broadcast) {
      RETURN_IF_ERROR(BypassBroadcast(processor, instruction));
      bypassed.push_back(instruction);
    } else if (instruction->Opcode() == OPCODE_input) {
      RETURN_IF_ERROR(VectorizeInput(processor, instruction));
    } else if (instruction->IsArithmetic()) {
      RETURN_IF_ERROR(VectorizeArithmetic(processor, instruction));
    } else if (instruction->Opcode() != OPCODE_terminate) {
      return util::MakeInvalidArgumentStatus()
             << "Unsuppported instruction for vectorize pass: " << *instruction;
    }
  }
  for (Instruction* broadcast : bypassed) RemoveInstruction(broadcast);
  return util::OkStatus();
}

}  // namespace korvane::translation
