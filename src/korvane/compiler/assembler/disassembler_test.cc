#include "korvane/compiler/assembler/disassembler.h"

#include <algorithm>
#include <iterator>
#include <random>
#include <regex>
#include <sstream>
#include <string>
#include <vector>

#include "base/check.h"
#include "base/log.h"
#include "gtest/gtest.h"
#include "korvane/compiler/assembler/random_words.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/interfaces/hardware/processor_features.h"

namespace korvane::assembler {
namespace {

using common::hardware::IsaVersion;
using common::hardware::kIsaVersions;

AssemblerOptions ForVersion(IsaVersion version) {
  AssemblerOptions options;
  options.isa_version = version;
  return options;
}

AssembledProgram Assemble(const std::string& text,
                          const AssemblerOptions& options) {
  const auto program = ParseProgramFromString(text);
  CHECK(program.ok()) << program.status();
  return Assembler(options).Assemble(program->get());
}

// The text of the only word.
std::string ReadBack(const std::string& word,
                     const AssemblerOptions& options = {}) {
  const AssembledProgram assembled =
      Assemble("[p]\n!pisa\n" + word + ";\n", options);
  return Disassembler(options).WordToString(
      {assembled.binary.data(), options.reverse_byte_order});
}

TEST(DisassemblerTest, ShowsWhatEachLaneDoes) {
  EXPECT_EQ(ReadBack("set bcast0 <- 5 | nop | add t0 <- s0, bcast0 | nop"),
            "set.b16 bcast0 <- 5 | nop.b16 null <- zero, zero | "
            "add.b16 t0 <- s0, bcast0 | nop.b16 null <- zero;");
  EXPECT_EQ(ReadBack("set bcast0 <- st4 | ldu st1 <- 2748 | "
                     "madnn.s.f8.rtn t1 <- t2, bcast0, t3 | "
                     "stp memimm(7) <- s1"),
            "set.b16 bcast0 <- st4 | ldu.b16 st1 <- 2748 | "
            "madnn.s.f8.rtn.b16 t1 <- t2, bcast0, t3 | "
            "stp.b16 memimm(7) <- s1;");
  EXPECT_EQ(ReadBack("nop | nop | add&shl null, t3 <- t0, t1, bypass0, t2 | "
                     "rdnx t0 <- t1, memimm(-1)")
                .substr(54),
            "add.b16&shl.b16 null, t3 <- t0, t1, bypass0, t2 | "
            "rdnx.b16 t0 <- t1, memimm(-1);");
  EXPECT_EQ(
      ReadBack("nop | stalli <- 5 | nop | nop", ForVersion(IsaVersion::PELMAR))
          .substr(0, 46),
      "set.b16 bcast0 <- zero | stalli.b16  <- 5 | no");
}

TEST(DisassemblerTest, KeepsTheProgramsName) {
  AssemblerOptions options;
  options.reverse_byte_order = true;
  AssembledProgram assembled = Assemble(
      "[p]\n!pisa\nnop | branch null <- spt, 9 | nop | nop;\n", options);
  assembled.name = "blur@2";
  const auto program = Disassembler(options).Disassemble(assembled);
  EXPECT_EQ(program->name(), "blur@2");
  EXPECT_EQ(program->instructions().size(), 1u);
  EXPECT_EQ(Assembler(options).Assemble(program.get()).binary,
            assembled.binary);
  assembled.binary.pop_back();
  EXPECT_DEATH(Disassembler(options).Disassemble(assembled), "blur@2");
}

TEST(DisassemblerTest, NamesModesThatTheScalarLaneDoesNotHave) {
  InstructionWord word;
  word.Set(kScalarLane.Mode(), 5);
  EXPECT_DEATH(Disassembler({}).WordToString(word), "Unknown mode 101");
}

TEST(DisassemblerTest, EveryWordComesBack) {
  for (const IsaVersion version : kIsaVersions) {
    const AssemblerOptions options = ForVersion(version);
    const AssembledProgram assembled =
        Assemble(MakeRandomProgram(version, 25000), options);
    const Disassembler disassembler(options);
    const auto program = disassembler.Disassemble(assembled);
    const AssembledProgram again = Assembler(options).Assemble(program.get());
    ASSERT_EQ(again.binary.size(), assembled.binary.size());
    for (size_t i = 0; i < assembled.binary.size();
         i += InstructionWord::kBytes) {
      ASSERT_TRUE(std::equal(&assembled.binary[i],
                             &assembled.binary[i] + InstructionWord::kBytes,
                             &again.binary[i]))
          << disassembler.WordToString({&assembled.binary[i], false}) << "\n"
          << disassembler.WordToString({&again.binary[i], false});
    }
  }
}

// Each word is assembled again with another register in the place of one. What
// it has no field for is refused, and never left out.
TEST(DisassemblerTest, EveryOperandCounts) {
  const std::regex kRegister("\\b(s|t|p|st|sp)[0-9]+\\b");
  constexpr const char* kOthers[] = {"s1", "t2", "p3", "st5", "sp6"};
  const base_logging::ThrowingFatalMessages throwing;
  std::minstd_rand random(1);
  for (const IsaVersion version : kIsaVersions) {
    const AssemblerOptions options = ForVersion(version);
    std::istringstream lines(MakeRandomProgram(version, 1500));
    for (std::string word; std::getline(lines, word);) {
      const std::vector<std::smatch> registers(
          std::sregex_iterator(word.begin(), word.end(), kRegister), {});
      if (registers.empty()) continue;
      const std::smatch& old = registers[random() % registers.size()];
      const std::string other = kOthers[random() % std::size(kOthers)];
      if (other == old.str()) continue;
      const std::string changed =
          old.prefix().str() + other + old.suffix().str();
      const std::string kHead = "[p]\n!pisa\n";
      try {
        EXPECT_NE(Assemble(kHead + changed, options).binary,
                  Assemble(kHead + word, options).binary)
            << word << "\n"
            << changed;
      } catch (const base_logging::FatalError&) {
      }
    }
  }
}

}  // namespace
}  // namespace korvane::assembler
