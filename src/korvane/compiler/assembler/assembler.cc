/*
 * Turns a program of four-slot words into 16 bytes for each word. Assemble takes the words in
 * order: PrepareSlots swaps what has no encoding for nops, EncodeWord hands each slot to its
 * lane's encoder, and WriteNumbers fills in the numbers that the lanes share. The encoders are
 * members that hold the word at hand, so the steps of one word must not mix with those of another.
 * Whatever does not fit together ends the process through a CHECK.
 */
#include "korvane/compiler/assembler/assembler.h"

#include <optional>

#include "base/check.h"
#include "base/log.h"

namespace korvane::assembler {
namespace {

// EncodeWord steps through the slots without counting them, so PrepareSlots has to check this
// number first.
constexpr size_t kSlots = 4;

// Adds a lane's number to that of the word. The lanes share the field.
void Share(const std::optional<int32_t>& number, const BitField& field,
           const char* mismatch, const VeryLargeInstructionWord& word,
           std::optional<uint32_t>* shared) {
  if (!number.has_value()) return;
  // Compares bit patterns, not values: in a field of 16 bits, -4 and 65532 both become 0xFFFC and
  // agree. The field must be narrower than 32 bits for the shift to work.
  const uint32_t bits =
      static_cast<uint32_t>(*number) & ((1u << field.width) - 1);
  if (!shared->has_value()) *shared = bits;
  CHECK_EQ(**shared, bits) << mismatch << word.sequence_number() << "\n"
                           << word;
}

}  // namespace

bool IsNonEncodable(const Instruction& instruction) {
  switch (instruction.Opcode()) {
    case OPCODE_block_start:
    case OPCODE_block_end:
    case OPCODE_dump:
    case OPCODE_dumpc:
    case OPCODE_terminate:
    case OPCODE_assert:
      return true;
    default:
      return false;
  }
}

// The lanes are given the address of encoding_, so it must stay declared ahead of them in the
// class.
Assembler::Assembler(const AssemblerOptions& options)
    : options_(options),
      encoding_(options.isa_version),
      scalar_(Lane::kScalar, &encoding_, options),
      math_(Lane::kMath, &encoding_, options),
      memory_(Lane::kMemory, &encoding_, options) {}

AssembledProgram Assembler::Assemble(Program* program) {
  AssembledProgram result;
  result.name = program->name();
  result.copy_index = program->clone_number();
  const size_t count = program->CountResidentInstructions();
  result.binary.resize(count * InstructionWord::kBytes);
  uint8_t* next = result.binary.data();
  for (Instruction* instruction : program->instructions()) {
    // The binary has room for the resident words alone, so these must come first in the program.
    // Later instructions are neither checked nor changed.
    if (next == result.binary.data() + result.binary.size()) break;
    auto* const word = dynamic_cast<VeryLargeInstructionWord*>(instruction);
    CHECK(word != nullptr) << *instruction;
    PrepareSlots(word);
    EncodeWord(*word).CopyTo(next, options_.reverse_byte_order);
    next += InstructionWord::kBytes;
  }
  return result;
}

void Assembler::PrepareSlots(VeryLargeInstructionWord* word) const {
  // Works on a copy of the list, because ReplaceChild changes the word while the loop runs. The
  // change stays in the caller's program.
  const std::vector<Instruction*> slots(word->Slots().begin(),
                                        word->Slots().end());
  CHECK_EQ(slots.size(), kSlots) << "Unexpected number of slots in VLIW "
                                 << word->sequence_number() << "\n"
                                 << *word;
  for (Instruction* slot : slots) {
    if (!IsNonEncodable(*slot)) continue;
    auto* const nop = new nopInstruction;
    nop->ApplyDefaultSize();
    word->ReplaceChild(slot, nop);
  }
}

InstructionWord Assembler::EncodeWord(const VeryLargeInstructionWord& word) {
  for (LaneEncoder* lane : {&scalar_, &math_, &memory_}) lane->BeginWord(&word);
  auto slot = word.Slots().begin();
  const Instruction& broadcast = **slot++;
  scalar_.EncodeBroadcast(broadcast);
  scalar_.Encode(**slot++);
  math_.Encode(**slot++);
  memory_.Encode(**slot);
  // The memory lane's source is known once its slot is encoded. It takes a field that the math
  // lane may have filled already, as madww with four sources does.
  math_.ClaimSharedSource(memory_.shared_source());
  // Has to follow the math and memory slots, which tell the number to broadcast. A broadcast that
  // the program wrote itself is left as it is.
  if (broadcast.Opcode() == OPCODE_nop) BroadcastImplicitImmediate(word);

  InstructionWord bits;
  for (const LaneEncoder* lane : {&scalar_, &math_, &memory_}) {
    lane->WriteTo(&bits);
  }
  WriteNumbers(word, &bits);
  return bits;
}

void Assembler::BroadcastImplicitImmediate(
    const VeryLargeInstructionWord& word) {
  // If both lanes have a number, the math lane's is taken, and WriteNumbers then demands that the
  // other has the same bits.
  const std::optional<int32_t>& number =
      math_.immediate().has_value() ? math_.immediate() : memory_.immediate();
  if (!number.has_value()) return;
  LOG(WARNING) << "Generating broadcast for implicit immediate in instruction. "
               << "Use explicit broadcast. Instruction: #"
               << word.sequence_number() << ": " << word;
  scalar_.EncodeBroadcast(static_cast<uint16_t>(*number));
}

void Assembler::WriteNumbers(const VeryLargeInstructionWord& word,
                             InstructionWord* bits) const {
  std::optional<uint32_t> immediate, memory_immediate;
  for (const LaneEncoder* lane : {&scalar_, &math_, &memory_}) {
    Share(lane->immediate(), kImmediate, "Immediates don't match in VLIW ",
          word, &immediate);
    // Matching bits are not enough: with "set bcast0 <- st3", a 5 in the math lane has no rival
    // but would not reach it.
    CHECK(lane == &scalar_ || !lane->immediate().has_value() ||
          scalar_.Broadcasts(*lane->immediate()))
        << "Nobody broadcasts " << *lane->immediate() << " in VLIW "
        << word.sequence_number() << "\n"
        << word;
  }
  // The scalar lane is left out here, as its memory immediate has a split field of its own.
  for (const LaneEncoder* lane : {&math_, &memory_}) {
    Share(lane->memory_immediate(), kMemoryImmediate,
          "Memory immediates don't match in VLIW", word, &memory_immediate);
  }
  bits->Set(kImmediate, immediate.value_or(0));
  bits->Set(kMemoryImmediate, memory_immediate.value_or(0));

  if (!scalar_.memory_immediate().has_value()) return;
  const auto address = static_cast<uint32_t>(*scalar_.memory_immediate());
  const auto& [high, low] = kScalarMemoryImmediate;
  // The upper bits go to one field and the lowest to the other: with a low part of 4 bits, 2748
  // (0xABC) becomes 0xAB and 0xC.
  bits->Set(high, address >> low.width);
  bits->Set(low, address);
}

}  // namespace korvane::assembler
