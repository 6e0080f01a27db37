#include "korvane/compiler/translation/kernel_fusion.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <list>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/position_rewriting.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"
#include "korvane/interfaces/hardware/noc_description.h"

namespace korvane::translation {
namespace {

using base::ImageRegion;
using common::hardware::kNocDataBlockWidth;
using common::hardware::StencilProcessorDescription;

bool HasUnitRatio(const ProgramBuffer& buffer) {
  return buffer.x.scale == 1 && buffer.x.divisor == 1 && buffer.y.scale == 1 &&
         buffer.y.divisor == 1;
}

// Whether a position uses elements of its neighbours, too.
bool HasHalo(const ProgramBuffer& buffer) {
  return buffer.x.max_offset - buffer.x.min_offset >= buffer.x.scale ||
         buffer.y.max_offset - buffer.y.min_offset >= buffer.y.scale;
}

ImageRegion WidenToBlocks(const ImageRegion& region) {
  ImageRegion wide = region;
  wide.left = base::RoundDownToCongruent(region.left, kNocDataBlockWidth, 0);
  wide.right = wide.left - 1 +
               base::RoundUpToCongruent(region.right - wide.left + 1,
                                        kNocDataBlockWidth, 0);
  return wide;
}

int32_t RoundUp(int64_t length, int32_t modulo) {
  return static_cast<int32_t>(base::RoundUpToCongruent(length, modulo, 0));
}

std::string Describe(int32_t x, int32_t y) {
  return absl::StrCat("(", x, "x", y, ")");
}

std::string Describe(const StartAddressAlignment& alignment) {
  return absl::StrCat(alignment.x, ":", alignment.y, "/", alignment.x_offset,
                      ":", alignment.y_offset);
}

// By as many positions as the reader uses the buffer beyond what was written.
void ExtendShift(const StencilProcessorDescription& processor,
                 const ProgramBuffer& written, const ProgramBuffer& read,
                 Pixels* shift) {
  CHECK(HasUnitRatio(written) ? HasUnitRatio(read) : written.SameRatio(read))
      << written << " and " << read;
  const ImageRegion lanes = {0, processor.simd_width - 1, 0,
                             processor.simd_height - 1};
  const bool has_halo = HasHalo(read);
  ImageRegion needed = read.AccessedRegion(lanes);
  if (has_halo) needed = WidenToBlocks(needed);
  const ImageRegion there = written.WrittenRegion(lanes);
  BufferSize missing = {static_cast<int32_t>(needed.right - there.right),
                        static_cast<int32_t>(needed.bottom - there.bottom)};
  if (has_halo || shift->x != 0 || shift->y != 0) {
    missing = {RoundUp(missing.width, kNocDataBlockWidth),
               RoundUp(missing.height, kNocDataBlockWidth)};
  }
  const BufferSize positions = written.IterationSizeOfOutput(missing);
  shift->x = std::max(shift->x, positions.width);
  shift->y = std::max(shift->y, positions.height);
  VLOG(2) << "Shift amount = " << Describe(shift->x, shift->y) << ", halo "
          << has_halo << ", input region " << needed << ", output region "
          << there << ", buffer diff "
          << Describe(missing.width, missing.height) << ", alu diff "
          << Describe(positions.width, positions.height);
}

// Also names the buffers between the two.
Pixels FindFusionShift(const StencilProcessorDescription& processor,
                       const Program& upstream, const Program& downstream,
                       std::vector<std::string>* fused_buffers) {
  VLOG(2) << "Fusing " << upstream.name() << " & " << downstream.name();
  Pixels shift;
  for (const ProgramBuffer& read : downstream.buffers()) {
    if (read.type != IO_INPUT && read.type != IO_ACCUMULATOR) continue;
    const ProgramBuffer* const written = upstream.FindBuffer(read.name);
    if (written == nullptr || !written->IsOutputType()) continue;
    ExtendShift(processor, *written, read, &shift);
    fused_buffers->push_back(read.name);
  }
  return shift;
}

// Symbols belong to a program; everything else belongs to those that use it.
void AdoptSymbols(Instruction* instruction, Program* program) {
  for (int i = 0; i < static_cast<int>(instruction->Inputs().size()); ++i) {
    const Operand* const input = instruction->Input(i);
    if (!input->IsSymbol()) continue;
    instruction->ReplaceInputAt(i,
                                program->GetSymbolOperand(input->ToString()));
  }
}

// Registers of one number may hold different values in two programs. Gives all
// of this one numbers that no other program has.
void RenumberRegisters(Program* program) {
  std::map<std::pair<RegisterType, int64_t>, int64_t> numbers;
  std::set<Operand*> renumbered;
  const auto renumber = [&](Operand* operand) {
    if (!operand->IsRegister() || !renumbered.insert(operand).second) return;
    const RegisterType type = operand->RegisterType();
    const auto [number, is_new] =
        numbers.try_emplace({type, operand->Index()}, 0);
    if (is_new) {
      number->second = std::unique_ptr<Operand>(CreateOperand(type))->Index();
    }
    operand->SetIndex(number->second);
  };
  for (const Instruction* instruction : program->instructions()) {
    for (Operand* input : instruction->Inputs()) renumber(input);
    for (Operand* output : instruction->Outputs()) renumber(output);
  }
}

// One program cannot begin at two alignments.
void MergeAlignments(const Program& upstream, Program* downstream) {
  if (!upstream.HasStartAddressAlignment() ||
      !downstream->HasStartAddressAlignment()) {
    return;
  }
  const StartAddressAlignment a = upstream.GetStartAddressAlignment();
  const StartAddressAlignment b = downstream->GetStartAddressAlignment();
  CHECK(a.x == b.x && a.y == b.y && a.x_offset == b.x_offset &&
        a.y_offset == b.y_offset)
      << upstream.name() << " and " << downstream->name();
  for (const char* property :
       {kStartAddressAlignmentX, kStartAddressAlignmentY,
        kStartAddressAlignmentXOffset, kStartAddressAlignmentYOffset}) {
    downstream->properties().RemoveIntegerProperty(property);
  }
}

void MergePrograms(const std::vector<std::string>& fused_buffers,
                   Program* upstream, Program* downstream) {
  RemoveTerminate(upstream);
  if (!fused_buffers.empty()) {
    // Nothing is read before all of it was written.
    Instruction* const barrier = CreateInstruction(nullptr, OPCODE_membar);
    barrier->ApplyDefaultSize();
    for (const std::string& name : fused_buffers) {
      barrier->AddInput(upstream->GetSymbolOperand(name));
    }
    upstream->AppendInstruction(barrier);
  }
  RenumberRegisters(downstream);
  while (Instruction* const instruction = downstream->FirstInstruction()) {
    downstream->RemoveInstruction(instruction);
    instruction->set_program(upstream);
    AdoptSymbols(instruction, upstream);
    upstream->AppendInstruction(instruction);
  }
  upstream->symbol_table().Merge(downstream->symbol_table());
  MergeAlignments(*upstream, downstream);
  upstream->properties().Merge(downstream->properties());
  PreprocessProgram(upstream);
}

// Steps that suit only one of them could cut through elements that positions of
// the other one share.
TraversalMethod ShareSteps(const StencilProcessorDescription& processor,
                           const Program& upstream, const Program& downstream) {
  TraversalMethod steps = upstream.traversal_method();
  const TraversalMethod& others = downstream.traversal_method();
  if (steps.block_width != others.block_width) {
    steps.block_width = processor.simd_width;
  }
  if (steps.block_height != others.block_height) {
    steps.block_height = processor.simd_height;
  }
  return steps;
}

// How far a zoom would have to go is only known at run time, and the limits of
// an offset that a loop carries only where it is read itself.
bool CanMove(const Instruction& access, int coordinate) {
  const Operand* const offset = access.Input(coordinate + GRID_OFFSET);
  return access.HasConstantInput(coordinate + GRID_SCALE) &&
         !(offset->IsRegister() &&
           InferBoundsOf(access.program(), offset) == Bounds());
}

// Whether a sheet that reads one large cell, such as the sums of a whole page,
// still does when the program has moved.
bool KeepsCells(const Program& program, int coordinate, int32_t positions) {
  constexpr int64_t kLargeCell = 33;
  return std::all_of(program.instructions().begin(),
                     program.instructions().end(),
                     [&](const Instruction* access) {
                       if (access->Opcode() != OPCODE_input ||
                           !access->IsConstantInt(coordinate + GRID_SCALE, 1)) {
                         return true;
                       }
                       const int64_t cell =
                           access->ReadConstantInput(coordinate + GRID_DIVISOR);
                       return cell < kLargeCell || positions % cell == 0;
                     });
}

}  // namespace

void FuseKernels(const StencilProcessorDescription& processor,
                 Program* upstream, Program* downstream) {
  std::vector<std::string> fused_buffers;
  const Pixels shift =
      FindFusionShift(processor, *upstream, *downstream, &fused_buffers);
  VLOG(2) << "Alignment requirements: upstream "
          << upstream->HasStartAddressAlignment() << ", downstream "
          << downstream->HasStartAddressAlignment();
  if (upstream->HasStartAddressAlignment()) {
    const StartAddressAlignment alignment =
        downstream->HasStartAddressAlignment()
            ? downstream->GetStartAddressAlignment()
            : StartAddressAlignment();
    VLOG(2) << "Shifting downstream due to alignment: upstream "
            << Describe(upstream->GetStartAddressAlignment()) << ", downstream "
            << Describe(alignment);
    ShiftProgram(
        {-RoundUp(shift.x, alignment.x), -RoundUp(shift.y, alignment.y)},
        downstream);
  } else {
    ShiftProgram(shift, upstream);
  }
  upstream->set_traversal_method(ShareSteps(processor, *upstream, *downstream));
  MergePrograms(fused_buffers, upstream, downstream);
  VerifyProgram(*upstream);
}

void ShiftProgram(const Pixels& shift, Program* program) {
  if (shift.x == 0 && shift.y == 0) return;
  VLOG(1) << "Shifting program " << program->name() << " by "
          << Describe(shift.x, shift.y);
  const auto move = [program](int coordinate, int32_t positions,
                              Instruction* instruction) {
    if (positions == 0) return;
    const int64_t scale =
        instruction->ReadConstantInput(coordinate + GRID_SCALE);
    const int offset = coordinate + GRID_OFFSET;
    // Named constants, too, can then be more than 16 bits have.
    Operand* const old = instruction->HasConstantInput(offset)
                             ? program->GetConstantOperand(
                                   instruction->ReadConstantInput(offset))
                             : instruction->Input(offset);
    SetInput(instruction, offset,
             CreateAddressCalculation(instruction, old, 1, scale * positions));
  };
  const std::list<Instruction*> instructions = program->instructions();
  for (Instruction* instruction : instructions) {
    if (!IsHighLevelLineBufferAccess(instruction)) continue;
    move(GRID_INPUT_X, shift.x, instruction);
    move(GRID_INPUT_Y, shift.y, instruction);
  }

  // What it computes of positions goes with it. Lanes keep their places among
  // the others.
  Instruction* const first = program->FirstInstruction();
  const Emitter emit(first, InstructionModifiers::Signed16());
  RewritePositions(program, first, [&](Operand* position, int32_t axis) {
    const int32_t positions = axis == 0 ? shift.x : shift.y;
    const bool is_in_image = position->Index() < 2;
    return positions == 0 || !is_in_image
               ? position
               : emit(OPCODE_add, {position, positions});
  });
}

void KernelOutputNormalization::Translate() {
  constexpr int64_t kNone = std::numeric_limits<int64_t>::max();
  const StartAddressAlignment start = program_->GetStartAddressAlignment();
  const auto find_shift = [&](int coordinate) -> int32_t {
    int64_t first = kNone;
    int64_t alignment = coordinate == GRID_INPUT_X ? start.x : start.y;
    for (const Instruction* instruction : program_->instructions()) {
      if (IsHighLevelLineBufferAccess(instruction) &&
          !CanMove(*instruction, coordinate)) {
        return 0;
      }
      const bool is_output = instruction->Opcode() == OPCODE_output;
      if (!is_output && (instruction->Meta() & META_ACCUMULATE) == 0) continue;
      // Sheets keep their places among those that share an element.
      constexpr int64_t kSheetSize = 16;
      const int64_t divisor =
          instruction->ReadConstantInput(coordinate + GRID_DIVISOR);
      alignment = base::LeastCommonMultiple(
          alignment, is_output ? std::min(divisor, kSheetSize) : divisor);
      if (!is_output ||
          !instruction->HasConstantInput(coordinate + GRID_OFFSET)) {
        continue;
      }
      first = std::min(
          first, base::FloorOfRatio(
                     instruction->ReadConstantInput(coordinate + GRID_OFFSET),
                     instruction->ReadConstantInput(coordinate + GRID_SCALE)));
    }
    if (first == kNone) return 0;
    const auto shift = static_cast<int32_t>(
        -base::RoundDownToCongruent(first, static_cast<int32_t>(alignment), 0));
    return KeepsCells(*program_, coordinate, shift) ? shift : 0;
  };
  ShiftProgram({find_shift(GRID_INPUT_X), find_shift(GRID_INPUT_Y)}, program_);
}

}  // namespace korvane::translation
