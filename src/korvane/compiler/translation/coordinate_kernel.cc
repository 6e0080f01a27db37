/*
 * Splits a stage that reads an image at computed places into two programs: one that works out the
 * place for each sheet, and the stage itself, which then reads the fetched pixels with offsets of
 * 0. ExtractCoordinateKernel finds the read whose offsets vary too much, lowers subsampling and
 * copies the stage. The copy is cut down to what that read depends on and stores x, y, z and 1,
 * either from all lanes together or from each lane for another sheet. The stage's own offsets are
 * cleared last, since the copy still needs them.
 */
#include "korvane/compiler/translation/coordinate_kernel.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <list>
#include <set>
#include <utility>
#include <vector>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_clone.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/code_vectorization.h"
#include "korvane/compiler/translation/dead_code_elimination.h"
#include "korvane/compiler/translation/sub_pixel.h"
#include "korvane/compiler/translation/super_pixel.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/constant_folding_pass.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;

// The lane array reaches so far by itself.
constexpr int32_t kMaxOffsetRange = 128;
// Absent or 0, all lanes compute one place. Above 0, each lane computes its own. Below 0 is an
// error.
constexpr char kFastKernel[] = "__translator_option_fast_coordinate_kernel";

// NeedsGather wants these inputs to be scalar, and ReadFetchedPixels sets them to 0. For z the
// input itself is the place, so it has no separate offset.
constexpr int kOffsets[] = {GRID_INPUT_X + GRID_OFFSET,
                            GRID_INPUT_Y + GRID_OFFSET, GRID_INPUT_Z};

// The id becomes part of the buffer name, so two kernels for the same image still get different
// buffers. The counter is atomic because several threads may translate at once.
int32_t NextKernelId() {
  static std::atomic<int32_t> next_id{1000};
  return next_id++;
}

// --- Finding the instruction

bool IsMultipleOf(const Instruction& gather, int input, int64_t divisor) {
  return gather.HasConstantInput(input)
             ? gather.ReadConstantInput(input) % divisor == 0
             : gather.program()
                   ->inferred_values()
                   .GetAlignment(gather.Input(input))
                   .IsMultipleOf(divisor);
}

// Expects an instruction that NeedsGather accepted, as the scales are read as constants without
// another check.
util::Status CheckGather(const StencilProcessorDescription& processor,
                         const Instruction& gather) {
  const Program& program = *gather.program();
  const auto refuse = [&](const char* fault) -> util::Status {
    return util::MakeInvalidArgumentStatus()
           << program.name() << ": " << fault << " " << gather;
  };
  if (gather.width() > 16) {
    return refuse("Can't fetch elements of more than 16 bits in gather inst");
  }
  const int32_t lanes[] = {processor.simd_width, processor.simd_height};
  for (const auto& [coordinate, axis] :
       {std::pair(GRID_INPUT_X, 0), std::pair(GRID_INPUT_Y, 1)}) {
    const Operand& position = *gather.Input(coordinate);
    if (!position.IsPosition() || position.Index() != axis) {
      return refuse("One input inst like [x+st0][y+st1][st2] is supported!");
    }
    const int64_t scale = gather.ReadConstantInput(coordinate + GRID_SCALE);
    const int64_t divisor = gather.ReadConstantInput(coordinate + GRID_DIVISOR);
    // The first pixel of each sheet must lie at the start of an element. With 16 lanes, scale 1
    // and divisor 2, sheets are 8 elements apart. With divisor 3, 16 % 3 leaves 1, so the second
    // sheet would begin within an element. The offset must not add a fraction either.
    if (lanes[axis] * scale % divisor != 0 ||
        !IsMultipleOf(gather, coordinate + GRID_OFFSET, divisor)) {
      return refuse("Can't begin within an element in gather inst");
    }
  }
  // Later the stage reads this image as fetched pixels with offsets of 0. Another read of the same
  // buffer would still mean places in the whole image.
  for (const Instruction* other : program.instructions()) {
    if (other != &gather && other->Opcode() == OPCODE_input &&
        other->Input(GRID_INPUT_BUFFER) == gather.Input(GRID_INPUT_BUFFER)) {
      return refuse("Can't also read the image of gather inst");
    }
  }
  return util::OkStatus();
}

// Returns null if no instruction needs a transfer, which is not an error. The scan runs to the end
// before CheckGather, so a second such read or one in a block is reported before faults of the
// instruction itself.
util::StatusOr<Instruction*> FindGather(
    const StencilProcessorDescription& processor, const Program& program) {
  Instruction* gather = nullptr;
  for (Instruction* instruction : program.instructions()) {
    if (!NeedsGather(instruction, kMaxOffsetRange)) continue;
    if (instruction->block_head() != nullptr) {
      return util::MakeInvalidArgumentStatus()
             << program.name()
             << ": gather inst inside of a loop/if block is not supported yet!";
    }
    if (gather != nullptr) {
      return util::MakeInvalidArgumentStatus()
             << program.name()
             << ": Multiple gather instructions are not supported yet!";
    }
    gather = instruction;
  }
  if (gather != nullptr) RETURN_IF_ERROR(CheckGather(processor, *gather));
  return gather;
}

// What one axis of the input says about places.
struct GatherAxis {
  int64_t scale;
  int64_t divisor;
  Operand* offset;
};

GatherAxis AxisOf(const Instruction& gather, int coordinate) {
  return {gather.ReadConstantInput(coordinate + GRID_SCALE),
          gather.ReadConstantInput(coordinate + GRID_DIVISOR),
          gather.Input(coordinate + GRID_OFFSET)};
}

// --- The program for the places

void CollectSources(const Instruction* instruction,
                    std::set<const Instruction*>* sources) {
  if (instruction == nullptr || !sources->insert(instruction).second) return;
  CollectSources(instruction->block_head(), sources);
  for (const Operand* input : instruction->Inputs()) {
    CollectSources(input->producer(), sources);
  }
}

// Also keeps both ends of blocks that others lie in.
void RemoveAllBut(const Instruction* gather, Program* program) {
  std::set<const Instruction*> sources;
  CollectSources(gather, &sources);
  size_t size;
  // Keeping the end of a block may bring in sources of its own, which may lie in further blocks.
  // So this repeats until a pass adds nothing.
  do {
    size = sources.size();
    for (const Instruction* instruction : program->instructions()) {
      if (instruction->IsBlockEnd() &&
          sources.count(instruction->block_head()) > 0) {
        CollectSources(instruction, &sources);
      }
    }
  } while (sources.size() > size);
  // A copy, since removing instructions changes the list. It is reversed so that readers go before
  // what they read.
  const std::vector<Instruction*> instructions(program->instructions().rbegin(),
                                               program->instructions().rend());
  for (Instruction* instruction : instructions) {
    if (sources.count(instruction) == 0 &&
        instruction->Opcode() != OPCODE_terminate) {
      RemoveInstruction(instruction);
    }
  }
}

// (position * scale + offset) / divisor, linked before the instruction. What it
// divides may need more than 16 bits.
Operand* ComputePlace(Instruction* before, Operand* position, int64_t scale,
                      const GatherAxis& axis) {
  // A position of 3000 with scale 16 gives 48000, too much for 16 signed bits, though dividing by
  // 16 leads back to 3000. With divisor 1 nothing shrinks the sum, so the place has to fit into 16
  // bits anyway.
  const Emitter emit(before, axis.divisor == 1
                                 ? InstructionModifiers::Signed16()
                                 : InstructionModifiers::Signed32());
  Operand* const product = emit(OPCODE_mul, {position, scale});
  Operand* const sum = emit(OPCODE_add, {product, axis.offset});
  return emit(OPCODE_div, {sum, axis.divisor});
}

// Where an output stores: element (position * scale + offset) / divisor.
struct Target {
  int64_t scale;
  int64_t offset;
  int64_t divisor;
};

// The order of the inputs is fixed: the buffer, then position, scale, offset and divisor for x and
// for y, then 0 for z and the value.
void StorePlace(Instruction* before, const std::string& buffer_name,
                const Target& x, const Target& y, Operand* value) {
  Program* const program = before->program();
  Emitter(before, InstructionModifiers::Unsigned16())
      .EmitInto(
          nullptr, OPCODE_output,
          {program->GetSymbolOperand(buffer_name),
           program->GetOperand(SIMPLE_OPERAND_Position, 0), x.scale, x.offset,
           x.divisor, program->GetOperand(SIMPLE_OPERAND_Position, 1), y.scale,
           y.offset, y.divisor, 0, value});
}

// Each lane computes the place for a sheet: four rows for x, y, z and 1.
util::Status StorePlaceInEachLane(const StencilProcessorDescription& processor,
                                  const std::string& buffer_name,
                                  Instruction* gather) {
  Program* const program = gather->program();
  // The list is taken before the places are emitted, as these are linked in front of the same
  // instruction and are meant for lanes already.
  std::vector<Instruction*> before;
  for (Instruction* instruction : program->instructions()) {
    if (instruction == gather) break;
    before.push_back(instruction);
  }
  RETURN_IF_ERROR(VectorizeScalarCode(processor, before));

  // The offsets are read after vectorization, so they are those the instruction has by then. A
  // lane stands for a whole sheet here, hence the scale times the number of lanes: with 16 lanes
  // and scale 1, lane 3 computes the place for pixel 48.
  const auto compute = [&](int32_t axis, int coordinate, int32_t lanes) {
    const GatherAxis place = AxisOf(*gather, coordinate);
    return ComputePlace(gather,
                        program->GetOperand(SIMPLE_OPERAND_Position, axis),
                        lanes * place.scale, place);
  };
  Operand* const values[] = {compute(0, GRID_INPUT_X, processor.simd_width),
                             compute(1, GRID_INPUT_Y, processor.simd_height),
                             gather->Input(GRID_INPUT_Z), CreateNumber(1)};
  int64_t row = 0;
  for (Operand* value : values) {
    // Rows of different sheets are interleaved: sheet row 5 stores its z, which is row 2, at 4 * 5
    // + 2 = 22.
    StorePlace(gather, buffer_name, {1, 0, 1}, {4, row++, 1}, value);
  }
  return util::OkStatus();
}

// All lanes compute one place. Each quarter of their rows stores a part of it:
// x, y, z and 1.
void StorePlaceOnce(const StencilProcessorDescription& processor,
                    const std::string& buffer_name, Instruction* gather) {
  Program* const program = gather->program();
  const auto compute = [&](int32_t axis, int coordinate) {
    const GatherAxis place = AxisOf(*gather, coordinate);
    return ComputePlace(
        gather, program->GetOperand(SIMPLE_OPERAND_ScalarPosition, axis),
        place.scale, place);
  };
  Operand* const x = compute(0, GRID_INPUT_X);
  Operand* const y = compute(1, GRID_INPUT_Y);
  Operand* const row = program->GetOperand(SIMPLE_OPERAND_Position, 1);
  const Emitter emit(gather, {});
  // Tests one bit of the row, which tells the quarters apart only if the height is a power of two
  // and at least 4.
  const auto has_bit = [&](int32_t bit) {
    return emit.Into(OPERAND_REGISTER_Predicate, OPCODE_sne,
                     {emit(OPCODE_and, {row, bit}), 0});
  };
  const auto select = [&emit](Operand* condition, Operand* yes, Operand* no) {
    return emit.Into(OPERAND_REGISTER_Temp, OPCODE_sel, {condition, yes, no});
  };
  const int32_t height = processor.simd_height;
  Operand* const is_odd_quarter = has_bit(height / 4);
  Operand* const is_lower_half = has_bit(height / 2);
  // With 16 rows, rows 0 to 3 choose x, 4 to 7 y, 8 to 11 z and 12 to 15 the 1. Row 22 has bit 4
  // but not bit 8, so it chooses y.
  Operand* const value = select(
      is_lower_half,
      select(is_odd_quarter, CreateNumber(1), gather->Input(GRID_INPUT_Z)),
      select(is_odd_quarter, y, x));
  // All lanes of a quarter write the same value to the same element. Row 22 goes to 22 / 4 = 5,
  // which is row 1 of the second sheet and so matches the layout of StorePlaceInEachLane.
  StorePlace(gather, buffer_name, {1, 0, processor.simd_width},
             {1, 0, height / 4}, value);
}

util::StatusOr<std::unique_ptr<Program>> BuildCoordinateProgram(
    const StencilProcessorDescription& processor,
    const CoordinateKernel& kernel, const Instruction& original) {
  const Program& stage_program = *original.program();
  std::unique_ptr<Program> program = CopyProgram(stage_program);
  program->set_name(stage_program.name() + ".coordinates");
  const std::list<Instruction*>& instructions = stage_program.instructions();
  // The copy has instructions of its own, so the one wanted is found by its position. This must
  // happen before anything is changed in the copy, and it needs the copy to keep the order.
  const auto index = std::distance(
      instructions.begin(),
      std::find(instructions.begin(), instructions.end(), &original));
  Instruction* const gather =
      *std::next(program->instructions().begin(), index);
  CHECK(gather->Opcode() == OPCODE_input) << *gather;
  ProcessLoops(program.get());
  RemoveAllBut(gather, program.get());

  bool is_fast = false;
  if (program->properties().HasIntegerProperty(kFastKernel)) {
    const int32_t option =
        program->properties().GetIntegerProperty(kFastKernel);
    if (option < 0) {
      return util::MakeInvalidArgumentStatus()
             << "translator_option.fast_coordinate_kernel can only be "
                "non-negative!";
    }
    is_fast = option > 0;
  }
  if (is_fast) {
    RETURN_IF_ERROR(StorePlaceInEachLane(processor, kernel.name, gather));
  } else {
    StorePlaceOnce(processor, kernel.name, gather);
  }
  // Until here the instruction marked where to link the new code and supplied its offsets, so it
  // can't go earlier.
  RemoveInstruction(gather);
  PreprocessProgram(program.get());
  return program;
}

// --- The stage's own program

util::Status ReadFetchedPixels(Instruction* gather) {
  Program* const program = gather->program();
  for (const int offset : kOffsets) {
    SetInput(gather, offset, program->GetConstantOperand(0));
  }
  // Without the offsets, the code that computed them is dead. It goes first so that the check for
  // super pixels sees only what the stage still reads and writes.
  DeadCodeElimination(program).Translate();
  const int32_t rate = GetSupersampleRate(*program);
  if (rate != 1) {
    if (!CanUseSuperPixels(*program, {rate, rate})) {
      return util::MakeInvalidArgumentStatus()
             << program->name()
             << ": supersample_rate doesn't suit what the program reads and "
                "writes";
    }
    SuperPixel(program, {rate, rate}).Translate();
  }
  PreprocessProgram(program);
  return util::OkStatus();
}

}  // namespace

// False also covers reads that a transfer couldn't serve, such as those whose offsets differ
// between lanes. They are left to the lanes, however far they reach.
bool NeedsGather(const Instruction* instruction, int32_t max_range) {
  if (instruction->Opcode() != OPCODE_input) return false;
  for (const int offset : kOffsets) {
    const Operand& input = *instruction->Input(offset);
    if (input.IsScalar()) continue;
    VLOG(1) << "Non-scalar offset (x,y,z) registers are not supported yet!";
    return false;
  }
  // Lanes look for their own pixels where only the host knows the scale.
  if (!instruction->HasConstantInput(GRID_INPUT_X + GRID_SCALE) ||
      !instruction->HasConstantInput(GRID_INPUT_Y + GRID_SCALE)) {
    return false;
  }
  const auto range_of = [instruction](int coordinate) {
    const int offset = coordinate + GRID_OFFSET;
    const Bounds bounds =
        InferBoundsOf(instruction->program(), instruction->Input(offset));
    // Only the spread counts, not the distance: offsets from 7 to 262 have a range of 255, just as
    // those from 0 to 255.
    const double range = bounds.max - bounds.min;
    // Transfers cannot begin within an element, but lanes near it can.
    const int64_t divisor =
        instruction->ReadConstantInput(coordinate + GRID_DIVISOR);
    // An offset from 0 to 255 that isn't known to be a multiple of divisor 2 counts as 127.5,
    // which is still within 128.
    return IsMultipleOf(*instruction, offset, divisor)
               ? range
               : range / static_cast<double>(divisor);
  };
  const double width = range_of(GRID_INPUT_X);
  const double height = range_of(GRID_INPUT_Y);
  // A range equal to the limit is still near, and one axis beyond it is enough for a transfer. z
  // plays no part.
  if (width <= max_range && height <= max_range) return false;
  VLOG(3) << *instruction << " w(" << width << ") h(" << height << ")";
  return true;
}

util::StatusOr<CoordinateKernel> ExtractCoordinateKernel(
    const StencilProcessorDescription& processor, Program* program) {
  CoordinateKernel kernel;
  ASSIGN_OR_RETURN(Instruction* const gather, FindGather(processor, *program));
  // Nothing has been changed so far, so a stage without such a read keeps its program as it was.
  // After this point a failure may leave it partly translated.
  if (gather == nullptr) return kernel;

  const int32_t rate = GetSubsampleRate(*program);
  if (rate > 1) {
    RETURN_IF_ERROR(CheckSubPixels(*program, {rate, rate}));
    SubPixel(program, {rate, rate}).Translate();
  }
  // The rate goes once it has been applied, so that neither the stage nor its copy carries it on.
  // Folding and inferring come after SubPixel because the steps below read scales and divisors as
  // constants from the rewritten code.
  EraseSubsampleRate(program);
  FoldConstants(program);
  InferBounds(program);

  kernel.id = NextKernelId();
  kernel.buffer_name = gather->Input(GRID_INPUT_BUFFER)->ToString();
  kernel.name = kernel.buffer_name + ".coordinates" + std::to_string(kernel.id);
  const GatherAxis x = AxisOf(*gather, GRID_INPUT_X);
  const GatherAxis y = AxisOf(*gather, GRID_INPUT_Y);
  // How far the place moves from one sheet to the next. For scale 2, 16 rows and divisor 1, step_y
  // is 32.
  kernel.step_x =
      static_cast<int32_t>(x.scale * processor.simd_width / x.divisor);
  kernel.step_y =
      static_cast<int32_t>(y.scale * processor.simd_height / y.divisor);
  ASSIGN_OR_RETURN(kernel.program,
                   BuildCoordinateProgram(processor, kernel, *gather));
  // Must follow the copy, which would otherwise find offsets of 0 and compute the same place for
  // any shift.
  RETURN_IF_ERROR(ReadFetchedPixels(gather));
  return kernel;
}

}  // namespace korvane::translation
