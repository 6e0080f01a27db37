/*
 * Checks arithmetic instructions in two ways. The first part runs short programs on a simulated
 * processor with one lane and compares the scalar registers afterwards with numbers written down
 * here. The second part needs no such numbers: it executes single instructions on random inputs,
 * changes bits of one input at a time, and uses the results to test what BitsRead says about that
 * input.
 */
#include "korvane/compiler/execution/arithmetic.h"

#include <memory>
#include <random>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/wrapping_math.h"
#include "korvane/compiler/execution/execution.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/representation/value_formats.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane {
namespace {

struct ArithmeticCase {
  // Becomes part of the test's name through NameOf, so it must be unique within its suite and
  // consist of letters, digits or underscores. Two suites may share a name, as with "Halves".
  const char* name;
  // Statements without a semicolon behind the last, because the test appends "; terminate;".
  const char* code;
  // What is in st0, st1 and so on afterwards.
  std::vector<int64_t> expected;
};

class ArithmeticTest : public testing::TestWithParam<ArithmeticCase> {};

TEST_P(ArithmeticTest, ComputesAsTheHardware) {
  ProcessorConfig config = LaneProcessor::ConfigForLanes(1, 1);
  config.isa_version = common::hardware::IsaVersion::PELMAR;
  LaneProcessor processor(config);
  const auto program = ReadCode(std::string(GetParam().code) + "; terminate;");
  ASSERT_EQ(processor.Run(program.get()), util::OkStatus());
  for (size_t i = 0; i < GetParam().expected.size(); ++i) {
    // With one lane, the place is always 0, 0. Registers beyond the expected list are not
    // compared: DivisionInSteps leaves its divisor 7 in st2 and lists only st0 and st1.
    EXPECT_EQ(processor.GetMemory(OPERAND_REGISTER_ScalarTemp)
                  ->Read(static_cast<int32_t>(i), 0, 0, "test"),
              GetParam().expected[i])
        << "st" << i;
  }
}

std::string NameOf(const testing::TestParamInfo<ArithmeticCase>& info) {
  return info.param.name;
}

// Operands have 16 bits unless the code names another width. Wide instructions take both low
// halves first: 65535 + 1 gives 0 and a carry, then 1 + 2 + 1 gives 4. Division keeps the
// remainder from being negative, so -7 / 2 is -4 with 1 left over, and 7 / -2 is -3. The smallest
// 64-bit number divided by -1 wraps to itself. satu.s takes an overflow flag and the wrapped
// result, whose sign tells the direction: 32768 is negative, so the sum was too large and becomes
// 32767.
INSTANTIATE_TEST_SUITE_P(
    Integer, ArithmeticTest,
    testing::Values(
        ArithmeticCase{"CarryGoesOn",
                       "add.co st0, sp0 <- 65535, 1; add.ci st1 <- 2, 3, sp0",
                       {0, 6}},
        ArithmeticCase{"BorrowGoesOn",
                       "sub.co st0, sp0 <- 0, 1; sub.ci st1 <- 5, 2, sp0",
                       {65535, 2}},
        ArithmeticCase{"CarryBeforeDependency",
                       "memdep dep0; set sp0 <- 1; "
                       "add.ci st0 <- 2, 3, sp0, dep0",
                       {6}},
        ArithmeticCase{"OverflowFlag",
                       "add.s.ov st0, sp0 <- 32767, 1; sel st1 <- sp0, 1, 0",
                       {-32768, 1}},
        ArithmeticCase{"Saturates",
                       "add.s.sat st0 <- 32767, 1; sub.sat st1 <- 3, 5",
                       {32767, 0}},
        ArithmeticCase{"Wide", "addw st0, st1 <- 65535, 1, 1, 2", {0, 4}},
        ArithmeticCase{"WideFlag",
                       "addw.co st0, st1, sp0 <- 65535, 1, 65535, 0; "
                       "sel st2 <- sp0, 1, 0",
                       {0, 0, 1}},
        ArithmeticCase{
            "WideShift", "shrw.s st0, st1 <- 0, 4, 4096, 4", {0, 256}},
        ArithmeticCase{"DivisionInSteps",
                       "set st0 <- 100; set st1 <- 0; set st2 <- 7; "
                       "divit st0, st1 <- st0, st2, st1, st2; "
                       "divit st0, st1 <- st0, st2, st1, st2; "
                       "divit st0, st1 <- st0, st2, st1, st2; "
                       "divit st0, st1 <- st0, st2, st1, st2; "
                       "divit st0, st1 <- st0, st2, st1, st2; "
                       "divit st0, st1 <- st0, st2, st1, st2; "
                       "divit st0, st1 <- st0, st2, st1, st2; "
                       "divit st0, st1 <- st0, st2, st1, st2",
                       {14, 2}},
        ArithmeticCase{"RemainderIsNotNegative",
                       "div.s st0 <- -7, 2; rem.s st1 <- -7, 2; "
                       "div.s st2 <- -7, -2; div.s st3 <- 7, -2",
                       {-4, 1, 4, -3}},
        ArithmeticCase{"LargestQuotient",
                       "shl.s.b64 st0 <- 1, 63; div.s.b64 st1 <- st0, -1; "
                       "rem.s.b64 st2 <- st0, -1",
                       {INT64_MIN, INT64_MIN, 0}},
        ArithmeticCase{"FarShifts",
                       "shr.s st0 <- -9, 16; shr st1 <- 9, 99; "
                       "shl st2 <- 1, 16; shl.s.b64 st3 <- 1, 64; "
                       "shl st4 <- 1, 15",
                       {-1, 0, 0, 0, 32768}},
        ArithmeticCase{"CountsBits",
                       "clz st0 <- 0; clz st1 <- 1; popc st2 <- -1",
                       {16, 15, 16}},
        ArithmeticCase{
            "Averages", "avg st0 <- 1, 2; avg.s st1 <- -1, -2", {2, -1}},
        ArithmeticCase{"SaturatesAfterwards",
                       "satu.s st0 <- 1, 32768; satu.s st1 <- 1, 5; "
                       "satu st2 <- 1, 5; satu st3 <- 0, 5",
                       {32767, -32768, 65535, 5}},
        ArithmeticCase{"Halves",
                       "dseq.s st0 <- 258, 258; dadd st1 <- 511, 257; "
                       "pack st2 <- 4660, 86; unpack.b8 st3, st4 <- 4736; "
                       "dsel st5 <- 1, 0, 258, 772",
                       {65535, 512, 0x5634, 0x80, 0x12, 0x302}},
        ArithmeticCase{"ReciprocalRoot", "rsqrt st0 <- 100", {6548}}),
    NameOf);

// With f8 the product loses 8 bits before the addend comes in: 256 * 384 is 98304, shifted 384,
// and then 394 or 374. 3 * 50 is 150, less than 256, so it becomes 0, or 1 where rtn rounds it.
// The packed form multiplies byte by byte and adds up: 2 * 4 + 3 * 5 + 1 is 24. The upper half of
// -90000 is -2, as the shift rounds downwards.
INSTANTIATE_TEST_SUITE_P(
    Multiply, ArithmeticTest,
    testing::Values(
        ArithmeticCase{"Fraction",
                       "madnn.s.f8 st0 <- 256, 384, 10; "
                       "msubnn.s.f8 st1 <- 256, 384, 10",
                       {394, 374}},
        ArithmeticCase{"Rounds",
                       "madnn.f8 st0 <- 3, 50, 0; "
                       "madnn.f8.rtn st1 <- 3, 50, 0; mul.f8.rtn st2 <- 3, 50",
                       {0, 1, 1}},
        ArithmeticCase{"Packed", "madnn.pk st0 <- 770, 1284, 1", {24}},
        ArithmeticCase{"SaturatedSum",
                       "madnn.s.f8.sat st0 <- 32767, 32767, 32767",
                       {32767}},
        ArithmeticCase{
            "WideAddend", "madww st0, st1 <- 1000, 1000, 1, 1", {16961, 16}},
        ArithmeticCase{"UpperHalf", "mulhi.s st0 <- -300, 300", {-2}}),
    NameOf);

// Floats are written as the integers with the same bits. The expected reciprocal of 2 is 0x37FF,
// one step below the exact 0x3800, so these are the approximations of the instruction and not
// correctly rounded results. A constant 65536 converts to 0 unless 32 bits are asked for, but st2,
// set by add.b32, converts as a whole and is too large for a half. Conversions to integers with
// sat turn infinities into the limits of the type.
INSTANTIATE_TEST_SUITE_P(
    FloatingPoint, ArithmeticTest,
    testing::Values(
        ArithmeticCase{"Halves",
                       "rcpfp st0 <- 16384; rsqrtfp st1 <- 17408; "
                       "divfp st2 <- 15360, 16896; maxfp st3 <- 48128, 0",
                       {0x37FF, 0x37F8, 0x3554, 0}},
        ArithmeticCase{"NanEqualsItselfAsAHalf",
                       "seqfp sp0 <- 32767, 32767; sel st0 <- sp0, 1, 0; "
                       "seqfp.b32 sp0 <- 2143289344, 2143289344; "
                       "sel st1 <- sp0, 1, 0",
                       {1, 0}},
        ArithmeticCase{"FromIntegers",
                       "i2f st0 <- 65536, 32; i2f st1 <- 65536; "
                       "i2f.b32.s st2 <- -200; "
                       "and.b8 st4 <- 1, 200; i2f.b32.s st3 <- 200",
                       {0x7C00, 0, 0xC3480000, 0x43480000}},
        ArithmeticCase{"FromIntegersOfOtherWidths",
                       "add.b32 st2 <- 65535, 1; i2f st0 <- st2; "
                       "sub st3 <- 0, 1; i2f.s.b32 st1 <- st3",
                       {0x7C00, 0xBF800000}},
        ArithmeticCase{
            "ToIntegers",
            "f2i.s.sat st0 <- 31744; f2i.b32.s.sat st1 <- 4286578688; "
            "f2i.b32.s st2 <- 3276275712",
            {32767, INT32_MIN, -200}}),
    NameOf);

// Goes on where a number has no result, as with a division by 0.
class PatientProcessor final : public LaneProcessor {
 public:
  PatientProcessor() : LaneProcessor(ConfigForLanes(1, 1)) {}
  // CheckBitsRead draws 0 for about a third of its inputs, divisors included, so refusals are
  // ordinary there. Both runs that are compared go through the same processor and treat them
  // alike.
  void Refuse(const Instruction&, const std::string&) override {}
};

// Writes the numbers to the inputs in order, executes the instruction directly, without a program,
// and reads the outputs back. All inputs are written on every call, so nothing depends on what an
// earlier call left in them. There must not be more numbers than inputs.
std::vector<int64_t> Compute(const Instruction& instruction,
                             const std::vector<int64_t>& numbers,
                             const ExecutionContext& lane) {
  for (size_t i = 0; i < numbers.size(); ++i) {
    instruction.Inputs()[i]->Write(lane, numbers[i]);
  }
  Execute(instruction, lane);
  std::vector<int64_t> results;
  // Every output is kept, so a difference that shows only in a second result counts too.
  for (const Operand* output : instruction.Outputs()) {
    results.push_back(output->Read(lane));
  }
  return results;
}

// Flips bits that an instruction is said to read, and those above.
void CheckBitsRead(const Instruction& instruction) {
  // Names the instruction in failures, which would otherwise look the same for all opcodes.
  SCOPED_TRACE(instruction);
  PatientProcessor processor;
  const ExecutionContext lane = {&processor, 0, 0};
  // The fixed seed gives the same numbers in each run, so a failure can be repeated.
  std::mt19937_64 random(1);
  const size_t count = instruction.Inputs().size();
  // Set for an input once any round shows that its highest counted bit matters.
  std::vector<bool> needs_last_bit(count);
  for (int round = 0; round < 300; ++round) {
    // For conditions and comparisons, some are 0 or equal.
    std::vector<int64_t> numbers(count);
    // Shared by the inputs of a round. Independent 64-bit numbers would practically never be
    // equal, and a comparison would then show only one of its outcomes.
    const auto common = static_cast<int64_t>(random());
    for (int64_t& number : numbers) {
      const uint64_t choice = random() % 3;
      number = choice == 0   ? 0
               : choice == 1 ? common
                             : static_cast<int64_t>(random());
    }
    const std::vector<int64_t> expected = Compute(instruction, numbers, lane);
    for (size_t i = 0; i < count; ++i) {
      const int32_t bits = BitsRead(instruction, instruction.Inputs()[i]);
      std::vector<int64_t> others = numbers;
      // The shift leaves the lowest bits 0, so the input changes only above what is said to be
      // read. With 16 bits, bits 0 to 15 stay as they were.
      others[i] ^= base::ShiftLeft(static_cast<int64_t>(random()), bits);
      // A failure leaves this function only; the test goes on with the next instruction.
      ASSERT_EQ(Compute(instruction, others, lane), expected)
          << "Input " << i << " has more than " << bits << " bits";
      // The shift comes before the exclusive or, so exactly one bit flips: bit 15 if 16 are read.
      // BitsRead must therefore give at least 1 here.
      others[i] = numbers[i] ^ int64_t { 1 } << (bits - 1);
      // One differing round is enough, since a 0 in another input, for example, can hide the bit
      // in other rounds.
      if (Compute(instruction, others, lane) != expected) {
        needs_last_bit[i] = true;
      }
    }
  }
  // Some halves and the signs of some floats are for nothing.
  if ((instruction.Meta() & (META_WIDE | META_FLOATING_POINT)) == 0) {
    // Catches a BitsRead that is too large, while the comparison in the loop catches one that is
    // too small.
    EXPECT_THAT(needs_last_bit, testing::Each(true));
  }
}

TEST(BitsReadTest, AreThoseThatChangeResults) {
  // Walks the values of the enum, so an opcode placed between these two is tested without being
  // listed here.
  for (int32_t opcode = OPCODE_add; opcode < OPCODE_unknown; ++opcode) {
    for (const int32_t width : {8, 16, 32}) {
      for (const bool is_signed : {false, true}) {
        std::vector<Operand*> inputs;
        for (size_t i = 0; i < LeastOperands(Opcode(opcode)).inputs; ++i) {
          inputs.push_back(CreateTempOperand());
        }
        const std::unique_ptr<Instruction> instruction(BuildInstruction(
            Opcode(opcode), inputs,
            WithWidth(is_signed ? InstructionModifiers::Signed16()
                                : InstructionModifiers::Unsigned16(),
                      width)));
        const bool is_conversion = opcode == OPCODE_i2f || opcode == OPCODE_f2i;
        // Without inputs there is nothing to flip. Floating-point instructions and conversions are
        // tested with 16 and 32 bits only.
        if (inputs.empty() ||
            !(instruction->IsArithmetic() || is_conversion ||
              opcode == OPCODE_pack || opcode == OPCODE_unpack) ||
            (width == 8 && (instruction->IsFloatingPoint() || is_conversion))) {
          continue;
        }
        // With two inputs, each of the 300 rounds executes the instruction five times: once as
        // drawn and twice per input.
        CheckBitsRead(*instruction);
      }
    }
  }
}

}  // namespace
}  // namespace korvane
