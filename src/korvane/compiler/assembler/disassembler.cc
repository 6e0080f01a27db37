#include "korvane/compiler/assembler/disassembler.h"

#include <utility>

#include "base/check.h"
#include "korvane/compiler/assembler/lane_decoder.h"
#include "korvane/compiler/representation/isa_parser.h"

namespace korvane::assembler {
namespace {

// What holds for every program that can be assembled.
constexpr char kHeader[] = R"([words]
!pisa
.property __option_consume_and_commit=1
.property __option_final_pisa=1
.property __option_emulate_32bit_io=1
.property __option_preload_tables=1
.property __option_traversal_loops=1
.property __option_use_linebuffer_io=1
.property __option_use_shg_io=1
)";

}  // namespace

std::unique_ptr<Program> Disassembler::Disassemble(
    const AssembledProgram& assembled) const {
  const std::vector<uint8_t>& binary = assembled.binary;
  CHECK_EQ(binary.size() % InstructionWord::kBytes, 0u) << assembled.name;
  std::string text = kHeader;
  for (size_t i = 0; i < binary.size(); i += InstructionWord::kBytes) {
    text += WordToString({&binary[i], options_.reverse_byte_order}) + "\n";
  }
  auto program = ParseProgramFromString(text);
  CHECK(program.ok()) << program.status() << "\n" << text;
  (*program)->set_name(assembled.name);
  return *std::move(program);
}

std::string Disassembler::WordToString(const InstructionWord& word) const {
  const LaneDecoder scalar(Lane::kScalar, &encoding_, word);
  const LaneDecoder math(Lane::kMath, &encoding_, word);
  const LaneDecoder memory(Lane::kMemory, &encoding_, word);
  const bool is_signed = math.is_signed() || memory.is_signed();
  return "set.b16 bcast0 <- " + scalar.BroadcastText(is_signed) + " | " +
         scalar.ToString() + " | " + math.ToString() + " | " +
         memory.ToString() + ";";
}

}  // namespace korvane::assembler
