#include "korvane/compiler/analysis/traversal_info.h"

#include <algorithm>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/program_util.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

bool IsEnabled(const Instruction* access) {
  return !access->HasModifier(INSTRUCTION_MODIFIER_phys) &&
         !(access->HasConstantInput(IO_INPUT_ENABLE) &&
           access->ReadConstantInput(IO_INPUT_ENABLE) == 0);
}

bool HoldsSheet(const Instruction* access) {
  return access->Opcode() == OPCODE_ldsheet ||
         access->Opcode() == OPCODE_stsheet;
}

// The elements that the access asks for, from an origin on. Ends are excluded.
struct Window {
  Window(const Instruction& access, int64_t x, int64_t y)
      : left(access.ReadConstantInput(IO_INPUT_SKIP_X) + x),
        right(access.ReadConstantInput(IO_INPUT_WIDTH) + x),
        top(access.ReadConstantInput(IO_INPUT_SKIP_Y) + y),
        bottom(access.ReadConstantInput(IO_INPUT_HEIGHT) + y) {}

  base::ImageRegion ToRegion(const Instruction& access) const {
    const base::ImageRegion region = {left, right - 1, top, bottom - 1};
    CHECK(region.IsValid())
        << "Instruction has invalid access region: " << access;
    return region;
  }

  int64_t left, right, top, bottom;
};

int64_t ElementsPerPosition(const BufferAxis& axis) {
  return std::max<int64_t>(axis.scale / axis.divisor, 1);
}

// Looks through moves, such as those that counters begin with.
OffsetOperand PlaceOf(Operand* coordinate) {
  OffsetOperand place = DecomposeOffsetOperand(coordinate);
  if (place.base == nullptr) return place;
  const OffsetOperand origin =
      DecomposeOffsetOperand(SkipMovesBackward(place.base));
  return {origin.base, origin.offset + place.offset};
}

// How far a coordinate may lie from the counter that it is made of.
Bounds DistanceFrom(const Operand* counter, const Operand* coordinate,
                    const Instruction& access) {
  AffineExpression expression;
  expression.base = const_cast<Operand*>(counter);
  CHECK(coordinate != nullptr &&
        MatchAffineExpression(*access.program(), coordinate, &expression) &&
        expression.scale == 1)
      << access << " is not at " << *counter;
  return expression.offset;
}

const Operand* FindScalarPosition(const Program& program, int64_t axis) {
  for (const Instruction* instruction : program.instructions()) {
    for (const Operand* output : instruction->Outputs()) {
      if (output->IsPosition() && output->IsScalar() && output->Index() == axis)
        return output;
    }
  }
  return nullptr;
}

}  // namespace

TraversalInfo::TraversalInfo(Program* program)
    : program_(program),
      loop_(FindTraversalLoop(*program, /*axis=*/0)),
      reads_(program->buffers().size()),
      writes_(program->buffers().size()) {
  program->RenumberInstructions();
  RefineBounds(program);
  for (Instruction* instruction : program->instructions()) {
    const Opcode opcode = instruction->Opcode();
    if ((HoldsSheet(instruction) || opcode == OPCODE_consume ||
         opcode == OPCODE_commit) &&
        IsEnabled(instruction)) {
      AddAccess(instruction);
    }
  }
  for (size_t i = 0; i < reads_.size(); ++i) {
    FindBaseIterations(&reads_[i]);
    FindBaseIterations(&writes_[i]);
  }
}

bool TraversalInfo::IsSheetAccess(const Instruction* instruction) {
  return HoldsSheet(instruction) && IsEnabled(instruction);
}

// --- Places

bool TraversalInfo::FindPhase(const Instruction* access, Phase* phase) const {
  CHECK(IsSheetAccess(access)) << *access;
  const OffsetOperand x = PlaceOf(access->Input(IO_INPUT_X));
  if (loop_ == nullptr || IsSurroundingBlock(loop_, access)) {
    *phase = Phase::kInLoop;
    return loop_ != nullptr || x.base == nullptr || x.base->IsScalar();
  }
  if (access->block_head() != loop_->block_head()) return false;
  if (x.base == GetBlockHandleTarget(loop_)->Output(kLoopCounter)) {
    *phase = Phase::kBehindLoop;
    return true;
  }
  *phase = Phase::kBeforeLoop;
  return x.base == PlaceOf(GetLoopStart(loop_)).base;
}

TraversalInfo::Phase TraversalInfo::PhaseOf(const Instruction* access) const {
  return accesses_.at(access).phase;
}

OffsetOperand TraversalInfo::X(const Instruction* access,
                               int32_t iteration) const {
  const int64_t step = program_->traversal_method().block_width;
  if (loop_ == nullptr) {
    const Operand* const position = FindScalarPosition(*program_, 0);
    CHECK(position != nullptr) << "No position in " << program_->name();
    return {const_cast<Operand*>(position), iteration * step};
  }
  switch (PhaseOf(access)) {
    case Phase::kBeforeLoop: {
      OffsetOperand x = PlaceOf(GetLoopStart(loop_));
      x.offset += iteration * step;
      return x;
    }
    case Phase::kInLoop:
      return {loop_->Output(kLoopCounter), iteration * step};
    case Phase::kBehindLoop:
      break;
  }
  return {GetBlockHandleTarget(loop_)->Output(kLoopCounter),
          (iteration - 1) * step};
}

OffsetOperand TraversalInfo::Y(int32_t iteration) const {
  const Operand* const position =
      loop_ == nullptr
          ? FindScalarPosition(*program_, 1)
          : CHECK_NOTNULL(loop_->block_head())->Output(kLoopCounter);
  CHECK(position != nullptr) << "No position in " << program_->name();
  return {const_cast<Operand*>(position),
          int64_t{iteration} * program_->traversal_method().block_height};
}

// --- Single accesses

void TraversalInfo::AddAccess(Instruction* access) {
  const bool is_read =
      access->Opcode() == OPCODE_ldsheet || access->Opcode() == OPCODE_consume;
  for (const int64_t buffer : GetCandidateBufferIndices(access)) {
    BufferAccesses& accesses = (is_read ? reads_ : writes_).at(buffer);
    accesses.all.push_back(access);
    if (HoldsSheet(access)) accesses.sheets.push_back(access);
  }
  if (HoldsSheet(access)) accesses_.emplace(access, Describe(access));
}

TraversalInfo::Access TraversalInfo::DescribeWithoutLoop(
    const Instruction* access) const {
  const ProgramBuffer& buffer = GetIoBufferConfiguration(access);
  Window window(*access, PlaceOf(access->Input(IO_INPUT_X)).offset,
                PlaceOf(access->Input(IO_INPUT_Y)).offset);
  window.right += ElementsPerPosition(buffer.x) - 1;
  window.bottom += ElementsPerPosition(buffer.y) - 1;
  return {Phase::kInLoop, /*iteration=*/0, window.ToRegion(*access)};
}

TraversalInfo::Access TraversalInfo::Describe(const Instruction* access) const {
  Phase phase;
  CHECK(FindPhase(access, &phase))
      << "Address X operand has invalid base: " << *access;
  if (loop_ == nullptr) return DescribeWithoutLoop(access);

  const OffsetOperand x = PlaceOf(access->Input(IO_INPUT_X));
  const OffsetOperand y = PlaceOf(access->Input(IO_INPUT_Y));
  int64_t x_offset = x.offset;
  if (phase == Phase::kBeforeLoop) {
    x_offset -= PlaceOf(GetLoopStart(loop_)).offset;
  }
  const int64_t step = program_->traversal_method().block_width;
  const int64_t rounds = base::FloorOfRatio(x_offset, step);
  auto iteration =
      static_cast<int32_t>(phase == Phase::kBehindLoop ? rounds + 1 : rounds);
  const ProgramBuffer& buffer = GetIoBufferConfiguration(access);
  if (RepeatsWholeImage(*program_, buffer)) {
    return {phase, iteration, {-16384, 16384, -16384, 16383}};
  }
  if (phase != Phase::kInLoop) {
    return {
        phase, iteration,
        Window(*access, x_offset - rounds * step, y.offset).ToRegion(*access)};
  }
  const Bounds columns =
      DistanceFrom(loop_->Output(kLoopCounter), x.base, *access);
  const Bounds rows = DistanceFrom(Y(0).base, y.base, *access);
  if (columns.Range() == 0) {
    x_offset -= rounds * step;
  } else {
    iteration = 0;
  }
  Window window(*access, x_offset, y.offset);
  window.left += static_cast<int64_t>(columns.min);
  window.right += static_cast<int64_t>(columns.max);
  window.top += static_cast<int64_t>(rows.min);
  window.bottom += static_cast<int64_t>(rows.max);
  return {phase, iteration, window.ToRegion(*access)};
}

int32_t TraversalInfo::IterationOf(const Instruction* access) const {
  return accesses_.at(access).iteration;
}

const base::ImageRegion& TraversalInfo::RegionOf(
    const Instruction* access) const {
  return accesses_.at(access).region;
}

// --- Buffers

std::vector<Instruction*> TraversalInfo::Select(const BufferAccesses& accesses,
                                                Phase phase) const {
  std::vector<Instruction*> selected;
  std::copy_if(accesses.sheets.begin(), accesses.sheets.end(),
               std::back_inserter(selected),
               [this, phase](const Instruction* access) {
                 return PhaseOf(access) == phase;
               });
  return selected;
}

int32_t TraversalInfo::FirstIterationInLoop(
    const BufferAccesses& accesses) const {
  const std::vector<Instruction*> in_loop = Select(accesses, Phase::kInLoop);
  if (in_loop.empty()) return 0;
  int32_t first = IterationOf(in_loop.front());
  for (const Instruction* access : in_loop) {
    first = std::min(first, IterationOf(access));
  }
  return first;
}

std::map<int32_t, std::vector<Instruction*>>
TraversalInfo::GroupByBaseIteration(const BufferAccesses& accesses) const {
  std::map<int32_t, std::vector<Instruction*>> groups;
  for (Instruction* access : accesses.sheets) {
    groups[BaseIterationOf(access)].push_back(access);
  }
  return groups;
}

// None is counted for a later round than those behind it.
void TraversalInfo::SetBaseIterations(const std::vector<Instruction*>& accesses,
                                      int32_t last) {
  for (auto access = accesses.rbegin(); access != accesses.rend(); ++access) {
    last = std::min(last, IterationOf(*access));
    base_iterations_.emplace(*access, last);
  }
}

void TraversalInfo::FindBaseIterations(BufferAccesses* accesses) {
  const std::vector<Instruction*>& sheets = accesses->sheets;
  if (sheets.empty()) return;
  const std::vector<Instruction*> behind =
      Select(*accesses, Phase::kBehindLoop);
  if (!behind.empty()) SetBaseIterations(behind, IterationOf(behind.back()));
  std::vector<Instruction*> others;
  std::copy_if(sheets.begin(), sheets.end(), std::back_inserter(others),
               [this](const Instruction* access) {
                 return PhaseOf(access) != Phase::kBehindLoop;
               });
  if (!others.empty()) {
    const bool has_kernel = !Select(*accesses, Phase::kInLoop).empty();
    SetBaseIterations(others, has_kernel ? FirstIterationInLoop(*accesses) + 1
                                         : IterationOf(others.back()));
  }

  VLOG(2) << "Buffer access information: ";
  const Instruction* previous = nullptr;
  for (const Instruction* access : sheets) {
    const int32_t iteration = BaseIterationOf(access);
    const base::ImageRegion region = RegionInBaseIteration(access);
    accesses->region =
        previous == nullptr ? region : accesses->region.Union(region);
    accesses->iterations.Union({iteration, iteration});
    VLOG(2) << "Instruction iteration: " << IterationOf(access)
            << ", base iteration: " << iteration << ", inst: " << *access;
    if (previous != nullptr) {
      const int32_t difference = iteration - BaseIterationOf(previous);
      CHECK(difference == 0 || difference == 1)
          << "Invalid base iteration difference: " << difference << " at "
          << *access;
    }
    previous = access;
  }
}

int32_t TraversalInfo::BaseIterationOf(const Instruction* access) const {
  const auto found = base_iterations_.find(access);
  return found == base_iterations_.end() ? 0 : found->second;
}

base::ImageRegion TraversalInfo::RegionInBaseIteration(
    const Instruction* access) const {
  const int64_t rounds = IterationOf(access) - BaseIterationOf(access);
  CHECK_GE(rounds, 0) << *access;
  const int64_t distance = rounds * program_->traversal_method().block_width;
  base::ImageRegion region = RegionOf(access);
  region.left += distance;
  region.right += distance;
  return region;
}

void UpdateBufferRegions(Program* program) {
  const TraversalInfo info(program);
  const auto update = [](const TraversalInfo::BufferAccesses& accesses,
                         ProgramBuffer::PipelineAccess* target) {
    target->region = accesses.region;
    if (accesses.region.IsValid()) {
      target->min_iteration = accesses.iterations.start;
    }
  };
  int64_t index = 0;
  for (ProgramBuffer& buffer : program->buffers()) {
    if (buffer.type == IO_INPUT || buffer.type == IO_ACCUMULATOR) {
      update(info.Reads(index), &buffer.input_access);
    }
    if (buffer.IsOutputType()) {
      update(info.Writes(index), &buffer.output_access);
    }
    ++index;
  }
}

}  // namespace korvane::translation
