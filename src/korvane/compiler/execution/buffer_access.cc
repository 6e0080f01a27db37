/*
 * Resolves the buffer operands of loads, stores, table lookups, image accesses and accumulations,
 * and moves the value for the lane in the execution's context. ReadBuffer and WriteBuffer pick a
 * helper by opcode. The helper gets the buffer from FindBuffer and its stretch of memory from
 * PlaceOf, then checks the other address operands before it touches the memory. A failed check is
 * reported through Require and ends in an empty result or no write. Nothing is kept here between
 * calls: all state is in the processor's memories.
 */
#include "korvane/compiler/execution/buffer_access.h"

#include <algorithm>
#include <iterator>

#include "korvane/base/integer_math.h"
#include "korvane/base/wrapping_math.h"
#include "korvane/compiler/execution/floating_point.h"
#include "korvane/compiler/execution/memory_access.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {
namespace {

// These sizes are distances as well as limits, since PlaceOf sets the buffers of a memory this far
// apart. Component 5 of the image with index 3 lies at 3 * 1024 + 5 = 3077.
constexpr int64_t kMaxImageComponents = 1024;
constexpr int64_t kMaxTableEntries = 1 << 20;
constexpr int64_t kMaxLocalWords = 256;  // In each lane.

struct MemoryOfType {
  DataMemory memory;
  int64_t size;  // For each buffer.
};
// The buffer's type is the index, so the rows must keep the order of that enumeration. The
// assertion below only counts rows and does not notice two that are swapped.
constexpr MemoryOfType kMemories[] = {
    {DATA_MEMORY_INPUT, kMaxImageComponents},
    {DATA_MEMORY_OUTPUT, kMaxImageComponents},
    {DATA_MEMORY_LOOKUP_TABLE, kMaxTableEntries},
    {DATA_MEMORY_CONSTANT_TABLE, kMaxTableEntries},
    {DATA_MEMORY_ACCUMULATOR, kMaxImageComponents},
    {DATA_MEMORY_LOCAL, kMaxLocalWords},
    {DATA_MEMORY_LOCAL, kMaxLocalWords},
    {DATA_MEMORY_LOCAL, kMaxLocalWords}};
static_assert(std::size(kMemories) == kProgramBufferTypes);

BufferPlace PlaceOf(const Execution& execution, const ProgramBuffer& buffer) {
  return korvane::PlaceOf(*execution.processor().GetProgram(), buffer);
}

// --- Tables

std::optional<int64_t> ReadTable(const Execution& execution) {
  const ProgramBuffer* const buffer = FindBuffer(execution);
  if (buffer == nullptr) return {};
  const BufferPlace place = PlaceOf(execution, *buffer);
  // Entries count from min_z: with min_z = -4 and max_z = 3, input 1 may be -4 to 3, which gives
  // entries 0 to 7. The space also limits the entry, or a wide declaration would reach into the
  // next table.
  const int64_t entry = execution.Read(1) - buffer->min_z;
  if (!execution.Require(entry >= 0 && entry <= buffer->max_z - buffer->min_z &&
                             entry < place.size,
                         "The table has no such entry")) {
    return {};
  }
  // A table holds one value for all lanes, kept at lane 0, 0. The buffer's type has chosen the
  // memory, so ldc and lut need no cases of their own.
  return execution.processor()
      .GetDataMemory(place.memory)
      ->Read(static_cast<int32_t>(place.first + entry), 0, 0,
             execution.mnemonic());
}

// --- Local buffers

// Input 1 is an offset in the buffer. Those that a lane group shares are as
// many times as large as it has lanes.
std::optional<int64_t> LocalAddress(const Execution& execution, int64_t lanes) {
  const ProgramBuffer* const buffer = FindBuffer(execution);
  if (buffer == nullptr) return {};
  const BufferPlace place = PlaceOf(execution, *buffer);
  const int64_t offset = execution.Read(1);
  // The limit is the space set aside, not the size that the buffer declares. With 16 lanes in a
  // group, a shared offset may go up to 16 * 256 - 1 = 4095, an unshared one up to 255.
  if (!execution.Require(offset >= 0 && offset < lanes * place.size,
                         "The local buffer has no such word")) {
    return {};
  }
  // The start grows by the same factor as the range, which keeps shared buffers apart: with 16
  // lanes, the buffer whose first word is 256 begins at 4096, just after the last word of the one
  // before it.
  return lanes * place.first + offset;
}

// The shared modifier decides both the range of the offset and the way to the word: through
// GroupWord for the group, or directly at the lane's own x and y.
std::optional<int64_t> LoadLocal(const Execution& execution) {
  Processor& processor = execution.processor();
  Memory* const memory = processor.GetDataMemory(DATA_MEMORY_LOCAL);
  const bool is_shared =
      execution.instruction.HasModifier(INSTRUCTION_MODIFIER_shared);
  const std::optional<int64_t> address =
      LocalAddress(execution, is_shared ? processor.LanesPerGroup() : 1);
  if (!address) return {};
  if (!is_shared) {
    return memory->Read(static_cast<int32_t>(*address), execution.context.x,
                        execution.context.y, execution.mnemonic());
  }
  const GroupWord word(execution, memory, *address);
  // A shared word without a value is not refused here. The empty result leaves it to the caller.
  if (!word.IsInitialized()) return {};
  return word.Read();
}

// Passes a lane count of 1, so offsets stay within the lane's own 256 words. Sums for the whole
// group go through AddToShared.
void StoreLocal(const Execution& execution, int64_t value) {
  const std::optional<int64_t> address = LocalAddress(execution, 1);
  if (!address) return;
  execution.processor()
      .GetDataMemory(DATA_MEMORY_LOCAL)
      ->Write(static_cast<int32_t>(*address), execution.context.x,
              execution.context.y, value, execution.mnemonic());
}

// Adds to a word that the lane group shares, and returns the sum, too.
void AddToShared(const Execution& execution, int64_t increment) {
  Processor& processor = execution.processor();
  const std::optional<int64_t> address =
      LocalAddress(execution, processor.LanesPerGroup());
  if (!address ||
      !execution.Require(increment >= 0, "The increment is negative")) {
    return;
  }
  const GroupWord word(execution, processor.GetDataMemory(DATA_MEMORY_LOCAL),
                       *address);
  // There is no implied zero to start from. Where LoadLocal returns nothing, an addition is
  // refused.
  if (!execution.Require(word.IsInitialized(), "Nothing to add to")) return;
  const int64_t sum = execution.opcode() == OPCODE_daadd
                          ? base::WrappingAdd(word.Read(), increment)
                          : AddFloatingPoint(execution, word.Read(), increment);
  // The output may be missing. If it is there, it gets the word's new value, not the old one:
  // adding 3 to 5 gives 8 in both places.
  if (!execution.instruction.Outputs().empty() &&
      execution.instruction.Output(0)->IsData()) {
    execution.WriteRaw(0, sum);
  }
  word.Write(sum);
}

// --- Images. Ten inputs are a grid address: the buffer, then for x and y a
// position with scale, offset and divisor, then the component.

constexpr int kGridX = 1;
// Each axis takes four inputs: 1 to 4 for x, 5 to 8 for y. The component follows as input 9, and a
// value to accumulate as input 10.
constexpr int kGridY = 5;
constexpr int kGridZ = 9;
constexpr int kGridInputs = 10;

// The constructor reads operands and divides nothing, while both element methods divide. This lets
// ReadGridAddress check the divisor in between.
struct GridAxis {
  // The operands begin at this input.
  GridAxis(const Execution& execution, int dimension, int input)
      : position(execution.processor().GetPosition(dimension)),
        lane(execution.Read(input) - position),
        scale(execution.Read(input + 1)),
        offset(execution.Read(input + 2)),
        divisor(execution.Read(input + 3)) {}

  // A raw output writes a whole sheet for each cell, when the processor stands
  // on the cell's last position.
  int64_t ElementOfCell(int32_t lanes) const {
    // The first two terms number the element in the picture, the last one makes it relative to the
    // position. With 4 lanes, a divisor of 2, a scale of 1 and position 12, the cell is 12 / 8 =
    // 1, so lanes 0 to 3 have elements 4 to 7. Less 12 / 2 = 6, that is -2 to 1. The offset plays
    // no part.
    return base::FloorOfRatio(position, lanes * divisor) * lanes + lane -
           base::FloorOfRatio(position * scale, divisor);
  }

  // The element, counted from the one at the processor's position.
  int64_t Element() const {
    // The remainder carries over what the position's own division drops. At position 5 with scale
    // 1, offset 0 and divisor 2, lane 2 gives (2 + 0 + 1) / 2 = 1. That agrees with the picture,
    // where 7 / 2 = 3 is one after 5 / 2 = 2. Without the remainder, odd positions would shift
    // some lanes by an element.
    const int64_t remainder =
        base::remainder_round_minus_inf(position * scale, divisor);
    return base::FloorOfRatio(lane * scale + offset + remainder, divisor);
  }

  // Must stay ahead of lane: members are initialized in the order of their declaration, and lane
  // subtracts the position.
  int64_t position;
  int64_t lane;
  int64_t scale;
  int64_t offset;
  int64_t divisor;
};

// The place of one lane's access. The index counts components through all images of the memory,
// while x and y are relative to the processor's position and can be negative.
struct GridAddress {
  Memory* memory;
  int32_t index;
  int32_t x;
  int32_t y;
  int64_t divisor_x;
  int64_t divisor_y;
};

std::optional<GridAddress> ReadGridAddress(const Execution& execution) {
  const Instruction& instruction = execution.instruction;
  if (!execution.Require(instruction.GetNumDataInputs() >= kGridInputs &&
                             instruction.Input(kGridX)->IsPosition() &&
                             instruction.Input(kGridY)->IsPosition(),
                         "No grid address")) {
    return {};
  }
  const ProgramBuffer* const buffer = FindBuffer(execution);
  if (buffer == nullptr) return {};
  const BufferPlace place = PlaceOf(execution, *buffer);
  const GridAxis x(execution, 0, kGridX);
  const GridAxis y(execution, 1, kGridY);
  const int64_t component = execution.Read(kGridZ) - buffer->min_z;
  // Has to come before Element and ElementOfCell, which divide by these. The component is held to
  // the image's space, so that it cannot land in the next image.
  if (!execution.Require(x.divisor > 0 && y.divisor > 0,
                         "A divisor is not positive") ||
      !execution.Require(component >= 0 && component < place.size,
                         "The image has no such component")) {
    return {};
  }
  // A raw sheet has an element for each lane. Divisors of 1 let every lane pass IsFirstOfElement,
  // whatever the operands say.
  if (instruction.HasModifier(INSTRUCTION_MODIFIER_raw)) {
    const ProcessorConfig& config = execution.processor().config();
    return GridAddress{execution.processor().GetDataMemory(place.memory),
                       static_cast<int32_t>(place.first + component),
                       static_cast<int32_t>(x.ElementOfCell(config.lanes_x)),
                       static_cast<int32_t>(y.ElementOfCell(config.lanes_y)),
                       /*divisor_x=*/1,
                       /*divisor_y=*/1};
  }
  return GridAddress{execution.processor().GetDataMemory(place.memory),
                     static_cast<int32_t>(place.first + component),
                     static_cast<int32_t>(x.Element()),
                     static_cast<int32_t>(y.Element()),
                     x.divisor,
                     y.divisor};
}

// With a divisor, several lanes share an element: the first one acts for all.
bool IsFirstOfElement(const Execution& execution, const GridAddress& address) {
  // With a divisor of 2 in x and 1 in y, the lanes at x = 0, 2, 4 and so on act, in every row.
  return execution.context.x % address.divisor_x == 0 &&
         execution.context.y % address.divisor_y == 0;
}

std::optional<int64_t> ReadInput(const Execution& execution) {
  const std::optional<GridAddress> address = ReadGridAddress(execution);
  if (!address) return {};
  return address->memory->Read(address->index, address->x, address->y,
                               execution.mnemonic());
}

// The address is worked out before the lane is ruled out, so the operands of lanes that write
// nothing are checked as well.
void WriteOutput(const Execution& execution, int64_t value) {
  const std::optional<GridAddress> address = ReadGridAddress(execution);
  if (!address || !IsFirstOfElement(execution, *address)) return;
  address->memory->Write(address->index, address->x, address->y, value,
                         execution.mnemonic());
}

// Adds the values of all lanes that share the element. Where lanes choose the
// component, each adds its own.
void Accumulate(const Execution& execution) {
  const std::optional<GridAddress> address = ReadGridAddress(execution);
  const bool is_shared = execution.instruction.Input(kGridZ)->IsScalar();
  if (!address || (is_shared && !IsFirstOfElement(execution, *address))) return;
  Memory* const memory = address->memory;
  // As with shared words, the element needs a value before the first addition.
  if (!execution.Require(
          memory->IsReadable(address->index, address->x, address->y),
          "Nothing to add to")) {
    return;
  }
  int64_t sum = memory->Read(address->index, address->x, address->y,
                             execution.mnemonic());
  const ProcessorConfig& config = execution.processor().config();
  // The block ends at the edge of the sheet. With 4 lanes and a divisor of 3, lane 0 covers min(4
  // - 0, 3) = 3 lanes and lane 3 covers min(4 - 3, 3) = 1.
  const auto lanes = [is_shared](int64_t all, int64_t place, int64_t divisor) {
    return is_shared ? std::min(all - place, divisor) : 1;
  };
  const int64_t width =
      lanes(config.lanes_x, execution.context.x, address->divisor_x);
  const int64_t height =
      lanes(config.lanes_y, execution.context.y, address->divisor_y);
  for (int64_t y = 0; y < height; ++y) {
    for (int64_t x = 0; x < width; ++x) {
      // Reads the value of each lane in the block, not just that of the acting lane. This is why
      // Accumulate takes no value from WriteBuffer.
      const int64_t value = execution.Convert(
          execution.ReadRawInLane(kGridInputs, execution.context.x + x,
                                  execution.context.y + y),
          execution.width());
      // The order of the lanes, by x within y, can matter for floating-point sums, which round.
      sum = execution.opcode() == OPCODE_aadd
                ? base::WrappingAdd(sum, value)
                : AddFloatingPoint(execution, value, sum);
    }
  }
  memory->Write(address->index, address->x, address->y,
                execution.Convert(sum, execution.width()),
                execution.mnemonic());
}

}  // namespace

// Reports a bad index itself, so callers only have to return on null. The pointer leads into the
// program's own table and must not outlive a change to it.
const ProgramBuffer* FindBuffer(const Execution& execution) {
  const int64_t index = execution.Read(0);
  const auto& buffers = execution.processor().GetProgram()->buffers();
  if (!execution.Require(
          index >= 0 && index < static_cast<int64_t>(buffers.size()),
          "The program has no such buffer")) {
    return nullptr;
  }
  return &buffers[static_cast<size_t>(index)];
}

// Only the type and the index count, not the declared size. A lookup table with index 2 begins at
// 2 * 1048576 = 2097152.
BufferPlace PlaceOf(const Program& program, const ProgramBuffer& buffer) {
  const auto [memory, size] = kMemories[buffer.type];
  return {memory, program.BufferIndex(&buffer) * size, size};
}

std::optional<int64_t> ReadBuffer(const Execution& execution) {
  switch (execution.opcode()) {
    case OPCODE_load:
      return LoadLocal(execution);
    case OPCODE_ldc:
    case OPCODE_lut:
      return ReadTable(execution);
    case OPCODE_input:
      return ReadInput(execution);
    default:
      execution.Refuse("Unreachable code");
      return {};
  }
}

// The value goes to stores, outputs and shared additions. For aadd and aaddfp it is left unused,
// since Accumulate reads the lanes itself.
void WriteBuffer(const Execution& execution, int64_t value) {
  switch (execution.opcode()) {
    case OPCODE_store:
      return StoreLocal(execution, value);
    case OPCODE_daadd:
    case OPCODE_daaddfp:
      return AddToShared(execution, value);
    case OPCODE_aadd:
    case OPCODE_aaddfp:
      return Accumulate(execution);
    case OPCODE_output:
      return WriteOutput(execution, value);
    default:
      execution.Refuse("Unreachable code");
  }
}

}  // namespace korvane
