/*
 * Compares assembled words with fixed bit patterns and checks that wrong words end the process
 * with the right message. Most tests go through Assemble, which parses the text of some words with
 * ReadWords, runs an Assembler and gives one line of hexadecimal digits per word. EncodeMath does
 * the same for a single math instruction but returns the word itself, so that single fields can be
 * read. The refusals at the end are a table with one test for each row.
 */
#include "korvane/compiler/assembler/assembler.h"

#include <cstdio>
#include <memory>
#include <string>

#include "base/check.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/interfaces/hardware/processor_features.h"

namespace korvane::assembler {
namespace {

using common::hardware::IsaVersion;
using common::hardware::kIsaVersions;
using ::testing::ElementsAre;

// Text that does not parse ends the process too, so a death test needs the expected message to
// tell a refusal by the assembler from a mistake in its own text.
std::unique_ptr<Program> ReadWords(const std::string& words) {
  auto program = ParseProgramFromString("[words]\n!pisa\n" + words);
  CHECK(program.ok()) << program.status() << "\n" << words;
  return *std::move(program);
}

AssemblerOptions ForVersion(IsaVersion version) {
  AssemblerOptions options;
  options.isa_version = version;
  return options;
}

// Each word in four groups of hexadecimal digits.
std::vector<std::string> Assemble(const std::string& words,
                                  const AssemblerOptions& options) {
  const std::unique_ptr<Program> program = ReadWords(words);
  std::vector<std::string> texts;
  int position = 0;
  // The loop holds on to a member of the temporary result, which keeps the whole result alive
  // until the loop ends.
  for (const uint8_t byte : Assembler(options).Assemble(program.get()).binary) {
    // Every 16 bytes start a new text, and a space stands before bytes 4, 8 and 12. A word thus
    // has 32 digits and 3 spaces.
    if (position % 16 == 0) texts.emplace_back();
    if (position % 4 == 0 && position % 16 != 0) texts.back() += " ";
    // Two digits and the terminating null.
    char digits[3];
    std::snprintf(digits, sizeof(digits), "%02X", byte);
    texts.back() += digits;
    ++position;
  }
  return texts;
}

// The numbers can be found in the digits. In the second word the 5 of the broadcast is shifted
// left by 10, giving 0x1400, and memimm(3) fills the lowest bits, so the word ends in 1403. The
// 2748 of ldu is 0xABC and is split: AB stands in the first group, C in the second.
TEST(AssemblerTest, WritesTheSameWordsForAllVersions) {
  for (const IsaVersion version : kIsaVersions) {
    EXPECT_THAT(Assemble(R"(set bcast0 <- zero | nop | nop | nop;
set bcast0 <- 5 | add st1 <- st0, st2 | add.s t0 <- t1, bcast0 | ldp t2 <- memimm(3);
set bcast0 <- zero | branch null <- sp3, 20 | nop | nop;
set bcast0 <- st4 | ldu st1 <- 2748 | madnn.s.f8.rtn t1 <- t2, bcast0, t3 | stp memimm(7) <- s1;
set bcast0 <- 3 | nop | add&shl null, t3 <- t0, t1, bypass0, bcast0 | nop;
)",
                         ForVersion(version)),
                ElementsAre("000FFFFF FFFFF3FF F777777F 74000000",
                            "00043F1F 02FFE11F D357F759 B8001403",
                            "004001FF E3F4F3FF F777777F 74000000",
                            "0042AB1F EFFC4918 575BC5CB 78000007",
                            "000FFFFF FFFFED0D 75D177FF 74000C00"));
  }
  // A word of four nops has the same bits as the one above that broadcasts zero, so lanes without
  // work have a fixed pattern that is not all zeros.
  EXPECT_THAT(Assemble(R"(set bcast0 <- 5 | nop | add t0 <- s0, bcast0 | nop;
nop | branch null <- spt, zero | nop | nop;
nop | nop | nop | nop;
)",
                       {}),
              ElementsAre("000FFFFF FFFFE10F D343F77F 74001400",
                          "0040FFFF FEFFF3FF F777777F 74000000",
                          "000FFFFF FFFFF3FF F777777F 74000000"));
}

// Operands of one instruction mostly have different registers, so that two swapped fields would
// change the digits. Negative numbers are cut to their field: memimm(-5) ends in 3FB, which is
// 1024 - 5 in ten bits. The address 700 is 0x2BC and appears as 2B and C, for the load and the
// store alike.
TEST(AssemblerTest, FindsTheFieldOfEachOperand) {
  EXPECT_THAT(Assemble(R"(
nop | ldw st1, st2 <- 700 | sel t1 <- p3, s3, t0 | rdnx t2 <- t3, memimm(-5);
nop | stw 700 <- st1, st2 | satuw t1, t2 <- p5, s1, zero, t1, zero | rdnxyi t2 <- t3, 9, t2;
nop | startio interlock3 <- sp1, st2, st3, st4, sp2, null, sp4, shg48 | pnot&seq p1, p2 <- p3, pnull, s2, t1 | nop;
nop | startioi null <- sp2, st2, st3, st4, st5, sp3, sp4, sp5 | addw.s.ci.ov t1, t2, p6 <- s1, s2, s3, t0, p1 | lddm t4 <- t4, 33, s2;
nop | interrupt <- sp2, st7 | divit t1, t2 <- s0, s1, s2, s3 | voteand <- p7;
nop | rdstat st3 <- src9 | madww.s.f8 t1, t2 <- s0, s1, s2, s3 | stia 21 <- t3;
nop | stall <- interlock6 | madnw t1, t2 <- s0, s1, s2 | stdm 21, t3 <- t4;
nop | stu st4 <- st5 | slt&sel pnull, t2 <- s0, s1, pbypass0, s0, s2 | nop;
nop | branch null <- sp2, st9 | add t1 <- s0, s1 | quadrant t2 <- memimm(5), t3;
)",
                       ForVersion(IsaVersion::BORVELL)),
              ElementsAre("00442B12 EFFCF01F D74D3B61 9C0003FB",
                          "00452BFF E12CF4A2 95875771 9C000009",
                          "0046FF3F 1234F2E8 048F497F 74000000",
                          "004EFFFF 2345F575 D5848D16 08000021",
                          "0048FFFF 27FFF7DF 558048F7 5C000000",
                          "0047FF3F 9FFFFA10 55804C83 5C000015",
                          "0041FFFF 6FFFF800 15806087 5C000015",
                          "0043FFFF 45FFFE40 758074BF 74000000",
                          "0040FFFF 92FFF10F D7405F79 B8000005"));
}

// The word with one instruction for the math lane.
std::string MathWord(const std::string& instruction) {
  // The nop in the first slot lets the assembler add a broadcast when the instruction contains a
  // number.
  return "nop | nop | " + instruction + " | nop;\n";
}

InstructionWord EncodeMath(const std::string& instruction,
                           const AssemblerOptions& options) {
  const std::unique_ptr<Program> program = ReadWords(MathWord(instruction));
  // Reads the first word of the binary. The false stands for bytes in their usual order, which
  // holds as no caller sets reverse_byte_order.
  return {Assembler(options).Assemble(program.get()).binary.data(), false};
}

// The name is looked up with its flags, so add.s.ov has an opcode of its own, 010011, which is
// also the top six of the 24 bits read below. The default version has no such name, and the same
// text ends the process there.
TEST(AssemblerTest, FlagsArePartOfTheOperation) {
  const char* const kAdd = "add.s.ov t0, p4 <- t1, t2";
  const InstructionWord word = EncodeMath(kAdd, ForVersion(IsaVersion::PELMAR));
  EXPECT_EQ(word.Get(kMathLane.Mode()), 0u);
  EXPECT_EQ(word.Get(kMathLane.Opcode(0)), 0b010011u);
  EXPECT_EQ(word.Get(kMathLane.Opcode(1)), 0b111111u);
  EXPECT_EQ(word.Get({kMathLane.Output(0).offset, 24}),
            0b010011010101011011011101u);
  EXPECT_DEATH(EncodeMath(kAdd, {}), "does not contain name add.s.ov");
}

// Compares the 32 bits from bit 52 on. The pattern of abs on TAVIK is the measure: PELMAR must
// give the same bits for abs and for absadd with zero.
TEST(AssemblerTest, NewerProcessorsAddZeroForAbs) {
  const auto lane = [](const char* instruction, IsaVersion version) {
    return EncodeMath(instruction, ForVersion(version)).Get({52, 32});
  };
  const uint32_t abs = lane("abs t0 <- t1", IsaVersion::TAVIK);
  EXPECT_EQ(lane("abs t0 <- t1", IsaVersion::PELMAR), abs);
  EXPECT_EQ(lane("absadd t0 <- t1, zero", IsaVersion::PELMAR), abs);
}

// The first word has a number but no broadcast, so the assembler makes one from its lowest 16
// bits. For -1 that is 0xFFFF, the same as when the broadcast is written out.
TEST(AssemblerTest, BroadcastsAreBarePatterns) {
  const std::string kWord = "nop | add.s st0 <- st1, st2 | add.s t0 <- t1, -1";
  EXPECT_EQ(Assemble(kWord + " | nop;\n", {}),
            Assemble("set bcast0 <- -1 | add.s st0 <- st1, st2 | "
                     "add.s t0 <- t1, bcast0 | nop;\n",
                     {}));
}

// Both lanes compare into pnull. The bits do not matter here, just that one word comes out and the
// process lives on.
TEST(AssemblerTest, ComparisonsNeedNoResult) {
  EXPECT_THAT(Assemble("nop | slt pnull <- st1, st2 | slt pnull <- t1, t2 | "
                       "nop;\n",
                       {}),
              ElementsAre(testing::_));
}

// One half of the pair is signed and the other is not, so both ways to write the number are
// accepted. 65532 is 65536 - 4 and has the same 16 bits as -4.
TEST(AssemblerTest, PairsOfBothSignsTakeBothRanges) {
  const std::string kPair = "nop | mov.s&mov st1, st2 <- st3, null, ";
  EXPECT_EQ(Assemble(kPair + "65532 | nop | nop;\n", {}),
            Assemble(kPair + "-4 | nop | nop;\n", {}));
}

// The order is reversed over all 16 bytes, not within each group: the last group B8001403 comes
// first, as 031400B8.
TEST(AssemblerTest, BytesMayBeReversed) {
  AssemblerOptions options;
  options.reverse_byte_order = true;
  EXPECT_THAT(Assemble("set bcast0 <- 5 | add st1 <- st0, st2 | "
                       "add.s t0 <- t1, bcast0 | ldp t2 <- memimm(3);\n",
                       options),
              ElementsAre("031400B8 59F757D3 1FE1FF02 1F3F0400"));
}

// Two of the three words stand before the overlay directive, and 2 * 16 bytes are 32.
TEST(AssemblerTest, LeavesOutWhatIsLoadedLater) {
  const std::string kNop = "nop | nop | nop | nop;\n";
  const auto program =
      ReadWords("block_start handle0 | nop | nop | nop;\n" + kNop +
                ".positional_directive __start_code_overlay=64\n" + kNop);
  // Must run before the next check, because assembling is what turns block_start into a nop in the
  // program itself.
  EXPECT_EQ(Assembler({}).Assemble(program.get()).binary.size(), 32u);
  EXPECT_EQ((*program->FirstInstruction()->Children().begin())->Opcode(),
            OPCODE_nop);
}

// An unknown symbol ends the process unless the options allow it, and then it has the same bits as
// a 0. With .set ahead of the word, the symbol counts as the number 7.
TEST(AssemblerTest, SymbolsMustBeDefined) {
  const std::string kWord = MathWord("add t0 <- t1, __a");
  EXPECT_DEATH(Assemble(kWord, {}), "Undefined symbol: __a");
  AssemblerOptions options;
  options.allow_undefined_symbols = true;
  EXPECT_EQ(Assemble(kWord, options),
            Assemble(MathWord("add t0 <- t1, 0"), {}));
  EXPECT_EQ(Assemble(".set __a=7\n" + kWord, {}),
            Assemble(MathWord("add t0 <- t1, 7"), {}));
}

// The message is a regular expression that is searched for in the error output. A dot matches any
// character there, as in ".0, 65535".
struct RefusalCase {
  const char* name;
  const char* word;
  const char* message;
};

class AssemblerRefusalTest : public testing::TestWithParam<RefusalCase> {};

TEST_P(AssemblerRefusalTest, SaysWhy) {
  // All rows use the same version, so a row must be wrong for BORVELL in just the way its message
  // says.
  EXPECT_DEATH(Assemble(GetParam().word, ForVersion(IsaVersion::BORVELL)),
               GetParam().message);
}

// Some rows look alike but fail at different steps. With "set bcast0 <- 4" and a 5 in the math
// lane, two numbers compete for one field. With "set bcast0 <- st3" there is one number, but the
// first slot is taken, so no broadcast is added for it. TwoImmediates fails within a single lane,
// as 0x1234 and 0x1235 differ in one bit. TwoUsersOfAField has a madww with four sources, whose
// field the source of stp needs as well. The names become parts of test names, so they must differ
// and consist of letters and digits.
INSTANTIATE_TEST_SUITE_P(
    Words, AssemblerRefusalTest,
    testing::Values(
        RefusalCase{"TwoUsersOfAField",
                    "nop | nop | madww t0, t1 <- t2, t3, t4, t5 | "
                    "stp memimm(1) <- s1;",
                    "Resource is already in use"},
        RefusalCase{"SelectByAnotherPredicate",
                    "nop | nop | sel t0 <- p3, s2, t1 | nop;",
                    "Invalid sel: predicate must match 1st source register"},
        RefusalCase{"ThreeSlots", "nop | nop | nop;",
                    "Unexpected number of slots in VLIW 0"},
        RefusalCase{"TwoImmediates",
                    "nop | nop | add t0 <- 0x1234, 0x1235 | nop;",
                    "Immediate bits not equivalent"},
        RefusalCase{"ImmediatesOfTwoLanes",
                    "set bcast0 <- 4 | nop | add t0 <- t1, 5 | nop;",
                    "Immediates don't match in VLIW 0"},
        RefusalCase{"MemoryImmediates",
                    "nop | nop | add t0 <- t1, memimm(4) | "
                    "ldp t2 <- memimm(3);",
                    "Memory immediates don't match in VLIW0"},
        RefusalCase{"Shift", "nop | nop | madnn.f4 t0 <- t1, t2, t3 | nop;",
                    "Unsupported shift modifier"},
        RefusalCase{"UnsignedRange", "nop | nop | add t0 <- t1, -1 | nop;",
                    "-1 outside 16-bit range .0, 65535"},
        RefusalCase{"Width", "nop | nop | add.b32 t0 <- t1, t2 | nop;",
                    "Found .b32 modifier"},
        RefusalCase{"OperationOfAnotherLane", "nop | nop | ldu t0 <- t1 | nop;",
                    "Map Math does not contain name ldu"},
        RefusalCase{"ResultOfNoOtherOperation",
                    "nop | nop | addw t0, t1 <- t2, t3, bypass0, t4 | nop;",
                    "Bypass in the wrong place"},
        RefusalCase{"PredicateWanted", "nop | nop | slt t0 <- t1, t2 | nop;",
                    "Expected a predicate register but got t0"},
        RefusalCase{"KeptRegister",
                    "nop | nop | nop | rdnxyi t0 <- t1, memimm(5), t2;",
                    "Only the output can keep its value"},
        RefusalCase{"NumberThatNobodyBroadcasts",
                    "set bcast0 <- st3 | nop | add t0 <- t1, 5 | nop;",
                    "Nobody broadcasts 5"},
        RefusalCase{"DoubleSelectByAnotherPredicate",
                    "nop | nop | dsel t0 <- p1, p2, t1, t3 | nop;",
                    "Invalid dsel: predicate 0 must match source 0"},
        RefusalCase{"SelectInAPairByAnotherPredicate",
                    "nop | nop | sel&add null, t3 <- p3, s2, t1, bypass0, t2 | "
                    "nop;",
                    "Invalid sel: predicate must match 1st source register"},
        RefusalCase{
            "FlagOfAnotherRegister",
            "nop | startio interlock1 <- spt, st0, st1, st2, sp4, null, "
            "null, shg16 | nop | nop;",
            "Invalid startio: predicate must match"},
        RefusalCase{"PredicateForANumber",
                    "nop | nop | add t0 <- t1, p3 | nop;",
                    "No register of numbers: p3"},
        RefusalCase{"TooManyOperands",
                    "nop | nop | add t0 <- t1, t2, t3 | nop;",
                    "No field for t3"},
        RefusalCase{"NoPlaceForANumber", "nop | stall <- src16 | nop | nop;",
                    "must be in the range .0,16"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::assembler
