/*
 * Derives the buffers of a program from the instructions that access them. One pass over the
 * instructions collects the names of memories that are written, and a second describes each
 * access, checks its offsets and merges it into the entry of the same name. The finished entries
 * go to the program, after which preloading is selected and external types are filled in. Ranges
 * of registers come from Program::inferred_values(), so bounds have to be inferred before this
 * runs.
 */
#include "korvane/compiler/translation/util/buffer_discovery.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>
#include <set>
#include <string>

#include "base/check.h"
#include "korvane/base/data_type.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_buffer.h"
#include "korvane/compiler/translation/util/offset_signs.h"
#include "korvane/compiler/translation/util/preload_selection.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;
using common::software::DataType;

constexpr int kElement = 1;  // Where all others have the element's index.

// What one instruction says about its buffer.
struct Access {
  // Memories leave x and y at 0, and commit leaves z at 0 as well, so the range checks in Run hold
  // for them without special cases.
  ProgramBuffer buffer;
  Bounds x = Bounds(0);
  Bounds y = Bounds(0);
  Bounds z = Bounds(0);
};

bool IsGroupAccumulation(const Instruction& instruction) {
  return instruction.Opcode() == OPCODE_daadd ||
         instruction.Opcode() == OPCODE_daaddfp;
}

bool Accumulates(const Instruction& instruction) {
  return (instruction.Meta() & META_ACCUMULATE) != 0;
}

std::string BufferName(const Instruction& instruction) {
  return instruction.Input(0)->ToString();
}

InstructionModifiers ElementOf(const Instruction& instruction) {
  InstructionModifiers element = instruction.modifiers();
  element.ApplyDefaultSize();
  // aaddfp, for example, can be floating-point by its opcode alone. The modifier is added so that
  // DataTypeOf has to look in one place only.
  if (instruction.IsFloatingPoint() && !element.Has(INSTRUCTION_MODIFIER_fp)) {
    element.Add(INSTRUCTION_MODIFIER_fp);
  }
  return element;
}

DataType DataTypeOf(const InstructionModifiers& element) {
  const bool is_signed = element.is_signed();
  const bool is_float = element.Has(INSTRUCTION_MODIFIER_fp);
  switch (element.width()) {
    case 8:
      // There is no 8-bit floating-point type here, so this ends as unknown, and FindIoBuffers
      // then sets no external type.
      if (is_float) break;
      return is_signed ? DataType::DATA_TYPE_INT8 : DataType::DATA_TYPE_UINT8;
    case 16:
      if (is_float) return DataType::DATA_TYPE_FLOAT16;
      return is_signed ? DataType::DATA_TYPE_INT16 : DataType::DATA_TYPE_UINT16;
    case 32:
      if (is_float) return DataType::DATA_TYPE_FLOAT32;
      return is_signed ? DataType::DATA_TYPE_INT32 : DataType::DATA_TYPE_UINT32;
    default:
      break;
  }
  return DataType::DATA_TYPE_UNKNOWN;
}

// Offsets of unknown size would make a buffer of any size.
void CheckTight(const Bounds& bounds, const char* what, const char* advice,
                const Instruction& instruction) {
  // Any 16-bit range passes, since 0..65535 is far below 16777216. An unlimited 32-bit value does
  // not.
  constexpr double kMaxRange = 1 << 24;
  CHECK(bounds.Range() < kMaxRange)
      << "Unable to determine tight bounds for " << what << " in "
      << instruction << " (" << bounds << "). Something like " << advice
      << " in front of it gives them";
}

void CheckReach(const Bounds& offset, const BufferAxis& axis,
                const Instruction& instruction) {
  // Dividing turns offsets into elements. Only a range that lies outside 16 signed bits as a whole
  // is refused: -8 computed without a sign is 65528, which is beyond 32767 at a divisor of 1,
  // while 0..65535 passes because part of it can be reached.
  const auto divisor = static_cast<double>(axis.divisor);
  CHECK(offset.min / divisor <= INT16_MAX && offset.max / divisor >= INT16_MIN)
      << "An offset beyond any image in " << instruction << " (" << offset
      << "). What may be below 0 needs .s, as in max.s st0 <- st0, -8";
}

// Where lanes choose a component, all of them are loaded. Images that others
// make have the components that are written.
void CheckChoice(const Bounds& components, const Instruction& access) {
  // The range is the last component minus the first, so 0..1023 is the widest that passes from 0,
  // and an unlimited 16-bit index is refused.
  constexpr double kMaxWritten = 1024;
  CHECK(access.Opcode() != OPCODE_output || components.Range() < kMaxWritten)
      << "One of " << components.Range() + 1 << " components in " << access
      << ". Something like min st0 <- st0, 3 in front of it, or of the loop "
         "for its limit, tells how many there are";
  // A scalar index is the same for all lanes and has no limit here. For others, 0..63 still
  // passes.
  constexpr double kMaxComponents = 64;
  CHECK(access.Opcode() != OPCODE_input ||
        access.Input(GRID_INPUT_Z)->IsScalar() ||
        components.Range() < kMaxComponents)
      << "Lanes choose among " << components.Range() + 1
      << " components, and not among " << kMaxComponents << ", in " << access
      << ". Something like and t0 <- t0, 3 in front of it tells how many there "
         "are";
}

// Serves one program: the constructor looks ahead for writes, and a single call of Run then
// collects and hands over the buffers.
class BufferFinder {
 public:
  BufferFinder(Program* program, const StencilProcessorDescription& processor)
      : program_(program), lane_group_size_(processor.lane_group_size()) {
    // Needs a pass of its own before Run, because a load may come before the store that makes its
    // memory a local one.
    for (const Instruction* instruction : program->instructions()) {
      if (instruction->Opcode() == OPCODE_store ||
          IsGroupAccumulation(*instruction)) {
        stored_.insert(BufferName(*instruction));
      }
    }
  }

  void Run() {
    for (const Instruction* instruction : program_->instructions()) {
      Access access;
      if (!Describe(*instruction, &access)) continue;
      // These checks come before Add, which casts the ends to integers; an endless range would not
      // fit into one.
      CheckTight(access.x, "x offset", kOffsetLimits, *instruction);
      CheckTight(access.y, "y offset", kOffsetLimits, *instruction);
      CheckReach(access.x, access.buffer.x, *instruction);
      CheckReach(access.y, access.buffer.y, *instruction);
      CheckTight(access.z, "z", "and st0 <- st0, 15", *instruction);
      CheckChoice(access.z, *instruction);
      Add(*instruction, &access);
    }
    // The map hands the buffers over in the order of their names, while type_index follows the
    // order of their first accesses.
    for (const auto& [name, buffer] : buffers_) program_->AddBuffer(buffer);
  }

 private:
  // False for what accesses no buffer.
  bool Describe(const Instruction& instruction, Access* access) const {
    ProgramBuffer& buffer = access->buffer;
    switch (instruction.Opcode()) {
      case OPCODE_input:
      case OPCODE_output:
      case OPCODE_aadd:
      case OPCODE_aaddfp:
        DescribeGrid(instruction, access);
        return true;
      // Has no offsets or index to read, so it describes a single component at offset 0.
      case OPCODE_commit:
        buffer.type = IO_OUTPUT;
        buffer.size = 1;
        return true;
      case OPCODE_lut:
        buffer.type = IO_LUT;
        break;
      case OPCODE_ldc:
        buffer.type = IO_CONSTANTS;
        break;
      case OPCODE_load:
        // A memory that no instruction writes can only be filled from outside, so its loads read
        // block constants.
        buffer.type = stored_.count(BufferName(instruction)) != 0
                          ? IO_LOCAL
                          : IO_BLOCK_CONSTANTS;
        CHECK(buffer.type == IO_LOCAL || instruction.width() <= 16)
            << "The host has no more than 16 bits for each lane in "
            << instruction << ". Two loads could read the halves";
        break;
      case OPCODE_store:
        buffer.type = IO_LOCAL;
        break;
      case OPCODE_daadd:
      case OPCODE_daaddfp:
        buffer.type = IO_GROUP_LOCAL;
        break;
      default:
        return false;
    }
    // All memories share the rest. Type and z have to be set before CountEntries, which reads
    // both.
    const Operand* const index = instruction.Input(kElement);
    access->z = BoundsOf(index);
    buffer.is_indexed_dynamically =
        buffer.type != IO_CONSTANTS && !index->IsConstant();
    buffer.size = CountEntries(*access);
    return true;
  }

  void DescribeGrid(const Instruction& instruction, Access* access) const {
    ProgramBuffer& buffer = access->buffer;
    // The flag goes before the opcode, as otherwise whatever isn't an input would count as a plain
    // output.
    if (Accumulates(instruction)) {
      buffer.type = IO_ACCUMULATOR;
    } else {
      buffer.type = instruction.Opcode() == OPCODE_input ? IO_INPUT : IO_OUTPUT;
    }
    buffer.size = 1;
    DescribeAxis(instruction, GRID_INPUT_X, &buffer.x);
    DescribeAxis(instruction, GRID_INPUT_Y, &buffer.y);
    access->x = BoundsOf(instruction.Input(GRID_INPUT_X + GRID_OFFSET));
    access->y = BoundsOf(instruction.Input(GRID_INPUT_Y + GRID_OFFSET));
    access->z = BoundsOf(instruction.Input(GRID_INPUT_Z));
    buffer.is_indexed_dynamically =
        !instruction.Input(GRID_INPUT_Z)->IsConstant();
  }

  // A scale that is only known at run time counts as one element for each
  // position.
  void DescribeAxis(const Instruction& instruction, int coordinate,
                    BufferAxis* axis) const {
    CHECK(instruction.Input(coordinate + GRID_SCALE)->IsScalar())
        << instruction;
    CHECK(instruction.Input(coordinate + GRID_DIVISOR)->IsConstant())
        << instruction;
    // Has to be read before the scale, which falls back to it.
    axis->divisor = instruction.ReadConstantInput(coordinate + GRID_DIVISOR);
    CHECK(instruction.HasConstantInput(coordinate + GRID_SCALE) ||
          (instruction.Opcode() == OPCODE_input && axis->divisor > 1))
        << "A scale that is only known when the program runs needs a divisor, "
        << "such as 4096, and an input, in " << instruction;
    // With a divisor of 4096, an unknown scale becomes 4096 / 4096, one element for each position.
    axis->scale =
        instruction.ReadConstantInputOr(coordinate + GRID_SCALE, axis->divisor);
  }

  Bounds BoundsOf(const Operand* operand) const {
    // A constant is its own exact range and doesn't depend on inference having seen it.
    if (operand->IsConstant()) {
      return Bounds(
          static_cast<double>(operand->Read(program_->ConstantContext())));
    }
    return program_->inferred_values().GetBounds(operand);
  }

  // Of a memory; what only is read counts as one.
  int64_t CountEntries(const Access& access) const {
    const ProgramBufferType type = access.buffer.type;
    // Endless ranges are refused later.
    if (type == IO_LUT || type == IO_CONSTANTS || access.z.Range() > 1e9) {
      return 1;
    }
    // Both ends count, so an index of 0..99 means 100 entries. Memory of a group is spread over
    // its lanes: with 32 of them, 100 entries need 4 in each lane, rounded up.
    const int64_t entries = static_cast<int64_t>(access.z.Range()) + 1;
    return type == IO_GROUP_LOCAL ? base::CeilOfRatio(entries, lane_group_size_)
                                  : entries;
  }

  // Completes the buffer in access and merges it into the entry of that name, or makes it the
  // entry if it is the first.
  void Add(const Instruction& instruction, Access* access) {
    const std::string name = BufferName(instruction);
    CHECK(!name.empty()) << instruction;
    ProgramBuffer& found = access->buffer;
    found.name = name;
    found.element = ElementOf(instruction);
    // Narrow elements share words of 16 bits.
    found.element_width = std::max(found.element_width, found.element.width());
    found.x.min_offset = static_cast<int64_t>(access->x.min);
    found.x.max_offset = static_cast<int64_t>(access->x.max);
    found.y.min_offset = static_cast<int64_t>(access->y.min);
    found.y.max_offset = static_cast<int64_t>(access->y.max);
    found.min_z = static_cast<int64_t>(access->z.min);
    found.max_z = static_cast<int64_t>(access->z.max);
    // No component is below 0, whatever the index could be. Sums that may add
    // to one are refused later.
    if (found.IsStreamed() && found.type != IO_ACCUMULATOR) {
      found.min_z = std::max<int64_t>(found.min_z, 0);
    }
    if (found.type == IO_OUTPUT) {
      // Of the positions that share an element, the first one writes it.
      for (BufferAxis* axis : {&found.x, &found.y}) {
        // Rounds down also below 0: with a divisor of 4, an offset of 6 becomes 4 and -1 becomes
        // -4, where a plain integer division would give 0. The write offsets further down use the
        // rounded values.
        for (int64_t* offset : {&axis->min_offset, &axis->max_offset}) {
          *offset = base::FloorOfRatio(*offset, axis->divisor) * axis->divisor;
        }
      }
    }

    const auto place = buffers_.find(name);
    // Only the first access of a name takes a number, so that numbers of one type have no gaps. A
    // later commit changes nothing in an entry, since it has no ratio or offsets of its own to
    // compare or merge.
    if (place == buffers_.end()) {
      found.type_index = NextTypeIndex(found.type);
      found.Init();
    } else if (instruction.Opcode() != OPCODE_commit) {
      CHECK(place->second.SameRatio(found))
          << name << " at two ratios, or as [x] and [(x*2+st0)/2], in "
          << instruction
          << ". Each ratio needs an image of its own, such as a copy that "
             "another stage writes";
      place->second.Merge(found);
    }
    // emplace inserts only if the name is new. Otherwise it returns the entry that was merged
    // above, so that the lines below work for both.
    ProgramBuffer& buffer = buffers_.emplace(name, found).first->second;
    const PartitionRecord partition =
        program_->symbol_table().GetPartition(name);
    buffer.partition_parameters = partition.parameters;
    buffer.partition_minimum_size = partition.minimum_size;
    // One access with an index from a register is enough to mark the whole buffer.
    buffer.is_indexed_dynamically |= found.is_indexed_dynamically;
    // Writes are also recorded apart from the merged offsets, which cover reads as well. This has
    // to go to the entry in the map, since found is gone after this instruction.
    if (instruction.Opcode() == OPCODE_output || Accumulates(instruction)) {
      buffer.x.AddWriteOffsets(found.x.min_offset, found.x.max_offset);
      buffer.y.AddWriteOffsets(found.y.min_offset, found.y.max_offset);
    }
  }

  int64_t NextTypeIndex(ProgramBufferType type) {
    // Local and group-local memories draw from one counter, so they never share a number: a local
    // one that comes first gets 0 and a group-local one after it 1.
    return type_counts_[type == IO_GROUP_LOCAL ? IO_LOCAL : type]++;
  }

  Program* const program_;
  const int32_t lane_group_size_;
  std::set<std::string> stored_;  // Names of memories that are written.
  std::map<std::string, ProgramBuffer> buffers_;
  std::array<int64_t, kProgramBufferTypes> type_counts_ = {};
};

}  // namespace

void FindIoBuffers(Program* program,
                   const StencilProcessorDescription& processor,
                   const TranslatorOptions& options) {
  // Drops the buffers of an earlier run, so that the pass can be repeated after the program has
  // changed.
  program->ClearBuffers();
  BufferFinder(program, processor).Run();
  SelectPreloadBuffers(program, options);
  ProgramSymbolTable& symbols = program->symbol_table();
  for (const ProgramBuffer& buffer : program->buffers()) {
    const DataType type = DataTypeOf(buffer.element);
    // A type that the symbol table already has wins over the one derived from the accesses.
    if (type != DataType::DATA_TYPE_UNKNOWN &&
        symbols.GetExternalType(buffer.name) == DataType::DATA_TYPE_UNKNOWN) {
      symbols.SetExternalType(buffer.name, type);
    }
  }
}

}  // namespace korvane::translation
