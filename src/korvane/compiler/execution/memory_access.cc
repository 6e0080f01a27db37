/*
 * Runs loads and stores in the memory of lanes, in words that a lane group shares, in scalar
 * memory and in vectors made of registers; opcodes that the two large switches don't list go on to
 * the buffer functions. A load first finds an optional value and writes output 0 only if there is
 * one, so a register stays as it is where memory has nothing to give. With a mask, lanes that are
 * left out store nothing, and loads let them keep a value. The address rule for groups is checked
 * for all lanes at once while lane (0, 0) runs, so this check has to come before a lane returns
 * because of its mask.
 */
#include "korvane/compiler/execution/memory_access.h"

#include <optional>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/execution/buffer_access.h"

namespace korvane {
namespace {

// What a vector has where nobody put an element.
constexpr int64_t kNoElement = 0xDEADBEEF;
// For loads and stores without a mask, where CheckGroupAddress has to look at every lane.
constexpr int64_t kAllLanes = -1;

bool IsEnabled(const Execution& execution, int64_t mask) {
  return execution.processor().IsLaneEnabled(execution.context, mask);
}

// The lanes of a group can only ask for one address together. Looks at all of
// them when lane (0, 0) runs.
void CheckGroupAddress(const Execution& execution, int address, int64_t mask) {
  Processor& processor = execution.processor();
  const Operand& operand = *execution.instruction.Input(address);
  // One lane does the work for all, or each lane would repeat the whole loop. A group of one lane
  // has nobody to disagree with, and scalars and constants are the same in all lanes.
  if (execution.context.x != 0 || execution.context.y != 0 ||
      processor.LanesPerGroup() == 1 || operand.IsScalar() ||
      operand.IsConstant()) {
    return;
  }
  const ProcessorConfig& config = processor.config();
  // Rounds up, so that groups cut off by the edge count too: 5 lanes in groups of 2 make 3 groups.
  // The loop then skips the places beyond the edge.
  const int64_t groups =
      base::CeilOfRatio(config.lanes_x, config.lane_group_width) *
      base::CeilOfRatio(config.lanes_y, config.lane_group_height);
  const int64_t lanes = groups * processor.LanesPerGroup();
  int64_t expected = 0;
  bool is_first = true;  // In its group.
  for (int64_t i = 0; i < lanes; ++i) {
    // Lane numbers go through one group after another. The flag stays set until a lane counts,
    // because the first lanes of a group may be disabled or beyond the edge and have no address to
    // compare with.
    if (i % processor.LanesPerGroup() == 0) is_first = true;
    const ExecutionContext lane = processor.LaneContext(i);
    if (lane.x >= config.lanes_x || lane.y >= config.lanes_y ||
        !processor.IsLaneEnabled(lane, mask)) {
      continue;
    }
    const int64_t actual = operand.Read(lane);
    if (!execution.Require(is_first || actual == expected,
                           "The lanes of a group have different addresses")) {
      return;
    }
    expected = actual;
    is_first = false;
  }
}

std::optional<int64_t> ReadGroupWord(const Execution& execution,
                                     int64_t address) {
  // Must come before the GroupWord is made: division rounds toward zero, so -1 % 4 is -1 and would
  // pick a lane in front of the group.
  if (!execution.Require(address >= 0, "Negative address")) return {};
  const GroupWord word(execution,
                       execution.processor().GetDataMemory(DATA_MEMORY_VECTOR),
                       address);
  if (!word.IsInitialized()) return {};
  return word.Read();
}

// --- Memory of the lane

std::optional<int64_t> ReadLaneMemory(const Execution& execution,
                                      int64_t address) {
  Memory* const memory =
      execution.processor().GetDataMemory(DATA_MEMORY_VECTOR);
  const auto index = static_cast<int32_t>(address);
  const ExecutionContext& lane = execution.context;
  // Without a value there is no read, and ExecuteLoadInstruction then leaves the output register
  // alone.
  if (!memory->IsInitialized(index, lane.x, lane.y)) return {};
  return memory->Read(index, lane.x, lane.y, execution.mnemonic());
}

void WriteLaneMemory(const Execution& execution, int64_t address,
                     int64_t value) {
  execution.processor()
      .GetDataMemory(DATA_MEMORY_VECTOR)
      ->Write(static_cast<int32_t>(address), execution.context.x,
              execution.context.y, value, execution.mnemonic());
}

// --- Vectors: registers that an instruction lists behind its other inputs

// The element at a byte offset. Nothing if that lies between two.
std::optional<int64_t> ElementIndex(const Execution& execution, int64_t offset,
                                    int64_t size) {
  // The test for zero comes first because the remainder would divide by it. With size 4, offset 12
  // is element 3 and offset 6 is refused.
  if (!execution.Require(size != 0 && offset % size == 0,
                         "The offset is between two elements")) {
    return {};
  }
  return offset / size;
}

// Loads have the value to keep, the mask, the offset and the element size in front of the vector.
// ExecuteVstpm has the mask, the offset, the new value and the size there, so the elements begin
// at the same input for both.
constexpr int kFirstElement = 4;

bool HasElement(const Execution& execution, int64_t index) {
  return index >= 0 &&
         index < execution.instruction.GetNumDataInputs() - kFirstElement;
}

int64_t ReadVector(const Execution& execution) {
  const std::optional<int64_t> index =
      ElementIndex(execution, execution.ReadRaw(2), execution.ReadRaw(3));
  // An index outside the vector is no error here, but reads as kNoElement. The test also has to
  // precede the cast to int, which could turn a huge index into a valid one.
  if (!index || !HasElement(execution, *index)) return kNoElement;
  return execution.ReadRaw(kFirstElement + static_cast<int>(*index));
}

// The lanes of a group share the vector: each element has a place in every
// lane.
int64_t ReadGroupVector(const Execution& execution) {
  const std::optional<int64_t> index =
      ElementIndex(execution, execution.ReadRaw(2), execution.ReadRaw(3));
  if (!index) return kNoElement;
  Processor& processor = execution.processor();
  // With four lanes in a group, index 6 is place 2 of element 1. Rounding down matters for
  // negative numbers: -1 becomes element -1, which HasElement turns away, while rounding toward
  // zero would make it element 0.
  const int64_t element = base::FloorOfRatio(*index, processor.LanesPerGroup());
  const int64_t place =
      base::remainder_round_minus_inf(*index, processor.LanesPerGroup());
  if (!HasElement(execution, element)) return kNoElement;
  const int32_t width = processor.config().lane_group_width;
  const int32_t height = processor.config().lane_group_height;
  // Finds the first lane of the group and counts the place along its rows. In groups of 2 x 2,
  // lane (5, 3) with place 2 reads from lane (4, 3).
  return execution.ReadRawInLane(
      kFirstElement + static_cast<int>(element),
      base::RoundDownToCongruent(execution.context.x, width, 0) + place % width,
      base::RoundDownToCongruent(execution.context.y, height, 0) +
          place / width);
}

// Whether the result takes the place of the value that lanes may keep.
bool KeepsInPlace(const Instruction& load) {
  // If both are the same register, a masked lane keeps its value when nothing is written, and
  // ReadMemory need not read the old one.
  const Operand& kept = *load.Input(0);
  const Operand& result = *load.Output(0);
  return kept.IsRegister() && kept.RegisterType() == result.RegisterType() &&
         kept.Index() == result.Index();
}

// Nothing if the memory has no value there, or if the lane keeps what it has.
std::optional<int64_t> ReadMemory(const Execution& execution) {
  switch (execution.opcode()) {
    case OPCODE_ldp:
      CheckGroupAddress(execution, 0, kAllLanes);
      return ReadLaneMemory(execution, execution.Read(0));
    case OPCODE_ldd:
      return ReadGroupWord(execution, execution.Read(0));
    case OPCODE_ldpm:
    case OPCODE_lddm:
    case OPCODE_vldpm:
    case OPCODE_vlddm:
      break;
    default:
      return ReadBuffer(execution);
  }
  // These let lanes that the mask leaves out keep a value.
  const int64_t mask = execution.Read(1);
  // Comes before the mask test because only lane (0, 0) checks. If the mask leaves that lane out,
  // an early return would skip the check for all the others.
  if (execution.opcode() == OPCODE_ldpm) {
    CheckGroupAddress(execution, 2, mask);
  }
  if (!IsEnabled(execution, mask)) {
    if (KeepsInPlace(execution.instruction)) return {};
    return execution.ReadRaw(0);
  }
  switch (execution.opcode()) {
    case OPCODE_ldpm:
      return ReadLaneMemory(execution, execution.Read(2));
    case OPCODE_lddm:
      // Only the low sixteen bits count, so 0x10002 reads word 2 and the address cannot be
      // negative. A plain ldd uses the whole address.
      return ReadGroupWord(execution, execution.Read(2) & 0xFFFF);
    case OPCODE_vldpm:
      return ReadVector(execution);
    default:
      return ReadGroupVector(execution);
  }
}

// --- Memory of the scalar unit

int64_t ReadScalarMemory(const Execution& execution, int64_t address) {
  return execution.processor()
      .GetDataMemory(DATA_MEMORY_SCALAR)
      ->Read(static_cast<int32_t>(address), 0, 0, execution.mnemonic());
}

// A store to where nothing can be written is lost.
void WriteScalarMemory(const Execution& execution, int64_t address,
                       int64_t value) {
  Memory* const memory =
      execution.processor().GetDataMemory(DATA_MEMORY_SCALAR);
  const auto index = static_cast<int32_t>(address);
  if (memory->IsWritable(index, 0, 0)) {
    memory->Write(index, 0, 0, value, execution.mnemonic());
  }
}

// Where a pair of words begins.
int64_t EvenAddress(int64_t address) { return address & ~int64_t{1}; }

void WriteGroupWord(const Execution& execution, int64_t address,
                    int64_t value) {
  if (!execution.Require(address >= 0, "Negative address")) return;
  GroupWord(execution, execution.processor().GetDataMemory(DATA_MEMORY_VECTOR),
            address)
      .Write(value);
}

}  // namespace

// Spreads consecutive addresses over the lanes of the group that the running lane is in. With four
// lanes in a group, lane number 6 is in the group that begins at 4, so address 9 is in lane 4 + 9
// % 4 = 5 at index 9 / 4 = 2. The address must not be negative; ReadGroupWord and WriteGroupWord
// see to that.
GroupWord::GroupWord(const Execution& execution, Memory* memory,
                     int64_t address)
    : memory_(memory), user_(execution.mnemonic()) {
  Processor& processor = execution.processor();
  const int64_t lanes = processor.LanesPerGroup();
  const int64_t first_lane =
      processor.LaneIndex(execution.context) / lanes * lanes;
  const ExecutionContext lane =
      processor.LaneContext(first_lane + address % lanes);
  index_ = static_cast<int32_t>(address / lanes);
  x_ = lane.x;
  y_ = lane.y;
}

void ExecuteLoadInstruction(const Execution& execution) {
  const std::optional<int64_t> value = ReadMemory(execution);
  if (value) execution.Write(0, *value);
}

void ExecuteStoreInstruction(const Execution& execution) {
  // Stores to lanes and buffers have their value last among the inputs, wherever the mask and the
  // address are. As this is called only where the value is needed, lanes that the mask leaves out
  // and scalar stores never read or convert it.
  const auto value = [&execution] {
    return execution.Convert(
        execution.ReadRaw(execution.instruction.GetNumDataInputs() - 1),
        execution.width());
  };
  switch (execution.opcode()) {
    case OPCODE_stu:
      return WriteScalarMemory(execution, execution.Read(0), execution.Read(1));
    case OPCODE_stw: {
      // An odd address means the same pair as the even one below it: 7 stores to 6 and 7. Each
      // half is tested on its own, so one can be lost while the other is written.
      const int64_t address = EvenAddress(execution.Read(0));
      WriteScalarMemory(execution, address, execution.Read(1));
      return WriteScalarMemory(execution, address + 1, execution.Read(2));
    }
    case OPCODE_stp:
      CheckGroupAddress(execution, 0, kAllLanes);
      return WriteLaneMemory(execution, execution.Read(0), value());
    // Unlike stp, this lets the lanes of a group store to different addresses.
    case OPCODE_stia:
      return WriteLaneMemory(execution, execution.Read(0), value());
    case OPCODE_stpm:
      // As with ldpm, the check has to come before the mask can end lane (0, 0).
      CheckGroupAddress(execution, 1, execution.Read(0));
      if (!IsEnabled(execution, execution.Read(0))) return;
      return WriteLaneMemory(execution, execution.Read(1), value());
    case OPCODE_stdm:
      if (!IsEnabled(execution, execution.Read(0))) return;
      return WriteGroupWord(execution, execution.Read(1), value());
    default:
      return WriteBuffer(execution, value());
  }
}

void ExecuteLdu(const Execution& execution) {
  // Not rounded to an even address as in ExecuteLdw: three outputs from address 5 on get words 5,
  // 6 and 7.
  const int64_t address = execution.Read(0);
  const int count = execution.instruction.GetNumDataOutputs();
  for (int i = 0; i < count; ++i) {
    execution.Write(i, ReadScalarMemory(execution, address + i));
  }
}

void ExecuteLdw(const Execution& execution) {
  // Read once, before the first write, as that may change the register that holds the address.
  const int64_t address = EvenAddress(execution.Read(0));
  execution.Write(0, ReadScalarMemory(execution, address));
  execution.Write(1, ReadScalarMemory(execution, address + 1));
}

void ExecuteVstpm(const Execution& execution) {
  if (!IsEnabled(execution, execution.ReadRaw(0))) return;
  const std::optional<int64_t> index =
      ElementIndex(execution, execution.ReadRaw(1), execution.ReadRaw(3));
  const int count = execution.instruction.GetNumDataInputs() - kFirstElement;
  for (int i = 0; i < count; ++i) {
    // Copies the old vector to the outputs, with input 2 in place of the chosen element. With size
    // 4 and offset 8, output 2 comes from input 2 and output 1 from input 5. An index outside the
    // vector, or none after a refused offset, equals no i, so the vector is copied unchanged.
    const int source = i == index ? 2 : kFirstElement + i;
    // Elements without a value stay so.
    if (HasValue(*execution.instruction.Input(source), execution.context)) {
      execution.WriteRaw(i, execution.ReadRaw(source));
    }
  }
}

void ExecuteVldu(const Execution& execution) {
  constexpr int kFirst = 2;
  const int64_t index = execution.Read(0);
  const int count = execution.instruction.GetNumDataOutputs();
  // Six inputs hold four elements, so two outputs fit from index 2 but not from index 3. This is
  // settled before the first write, so a refused load changes no output.
  if (!execution.Require(
          index >= 0 && index + count <=
                            execution.instruction.GetNumDataInputs() - kFirst,
          "The vector ends before")) {
    return;
  }
  for (int i = 0; i < count; ++i) {
    execution.WriteRaw(i, execution.Read(kFirst + i + static_cast<int>(index)));
  }
}

}  // namespace korvane
