/*
 * Checks block construction on short programs read from text. The first tests look at operands and
 * block heads after linking and creating blocks. The thread cases go further: they link blocks
 * from the inside out, join the versions of a few registers and run the program on a simulated
 * lane, so that t9 shows which definition reached the reader. The last test compares operands
 * after positions were replaced by registers.
 */
#include "korvane/compiler/translation/util/block_construction.h"

#include <algorithm>
#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane::translation {
namespace {

Instruction* Find(const Program& program, Opcode opcode) {
  for (Instruction* instruction : program.instructions()) {
    if (instruction->Opcode() == opcode) return instruction;
  }
  return nullptr;
}

// All operands that print like this, which a text takes for one register.
std::vector<Operand*> VersionsOf(const Program& program,
                                 const std::string& name) {
  // Inputs are looked at too, so a version that nothing defines is found as well. An operand is
  // listed once, however often it is used.
  std::vector<Operand*> versions;
  for (const Instruction* instruction : program.instructions()) {
    for (const auto& operands :
         {instruction->Inputs(), instruction->Outputs()}) {
      for (Operand* operand : operands) {
        if (operand->ToString() == name &&
            std::find(versions.begin(), versions.end(), operand) ==
                versions.end()) {
          versions.push_back(operand);
        }
      }
    }
  }
  return versions;
}

// Linking puts the handle at place 0, so the counter and the condition are found at place 1
// afterwards.
TEST(BlockConstructionTest, CompletesBlocksThatPeopleWrite) {
  const auto program = ReadCode(
      "if <- p0; loop st1 <- st0, 4, 1; add t0 <- st1, 1; endloop; endif; add "
      "t1 <- st1, 2;");
  LinkLoop(Find(*program, OPCODE_loop), Find(*program, OPCODE_endloop));
  LinkIf(Find(*program, OPCODE_if), Find(*program, OPCODE_endif));
  const Instruction* const loop = Find(*program, OPCODE_loop);
  const Instruction* const endloop = Find(*program, OPCODE_endloop);
  EXPECT_EQ(GetBlockHandleTarget(loop), endloop);
  EXPECT_EQ(endloop->Input(1), loop->Output(1));
  // The reader behind the loop takes the counter of the endloop, which is not the operand from
  // inside although the text calls both st1.
  EXPECT_EQ(program->LastInstruction()->Input(0), endloop->Output(1));
  EXPECT_NE(endloop->Output(1), loop->Output(1));
  const Instruction* const endif = Find(*program, OPCODE_endif);
  EXPECT_EQ(GetBlockHandleSource(endif)->Opcode(), OPCODE_if);
  EXPECT_EQ(endif->Input(1)->ToString(), "p0");
}

TEST(BlockConstructionTest, MakesOneIfForEachSymbol) {
  const auto program = ReadCode("nop; terminate;");
  Instruction* const last = program->LastInstruction();
  Instruction* const block =
      GetOrCreateIfOnSymbol(program.get(), last, "__flag");
  EXPECT_EQ(GetOrCreateIfOnSymbol(program.get(), last, "__flag"), block);
  EXPECT_NE(GetOrCreateIfOnSymbol(program.get(), last, "__other"), block);
  // Going in just before the endif puts the nop inside the block, while the terminate stays
  // outside.
  Instruction* const inside =
      CreateInstruction(GetBlockHandleTarget(block), OPCODE_nop);
  program->InsertInstruction(GetBlockHandleTarget(block), inside);
  EXPECT_EQ(inside->block_head(), block);
  EXPECT_EQ(last->block_head(), nullptr);
}

// The number is what t9 must hold after the run, which is the last value of t0.
struct ThreadCase {
  const char* name;
  const char* code;
  int64_t t9;
};

// A register that blocks change keeps its latest value, wherever it is read.
TEST(ThreadValueThroughBlocksTest, ReadersGetTheLatestDefinition) {
  // In "nested", an outer round doubles t0 twice and adds 1: 1, 5, 21, 85. Where the loop starts
  // from st0, its three rounds leave 1, 2 and 4 in t0 although st0 changes, and the 3 in st0 at
  // the end makes 7.
  const ThreadCase kCases[] = {
      {"changed in a loop",
       "mov t0 <- 5; loop st1 <- 0, 4, 1; add t0 <- t0, 1; endloop;", 9},
      {"loop without rounds",
       "mov t0 <- 5; loop st1 <- 0, 0, 1; add t0 <- t0, 1; endloop;", 5},
      {"defined in a loop", "loop st1 <- 0, 4, 1; mov t0 <- 7; endloop;", 7},
      {"read, then changed",
       "mov t0 <- 5; loop st1 <- 0, 4, 1; add t1 <- t0, 1; mov t0 <- t1; "
       "endloop;",
       9},
      {"nested",
       "mov t0 <- 1; loop st1 <- 0, 3, 1; loop st2 <- 0, 2, 1; add t0 <- t0, "
       "t0; endloop;"
       "add t0 <- t0, 1; endloop;",
       85},
      {"branch not taken",
       "mov t0 <- 5; sne sp1 <- 0, 0; if <- sp1; mov t0 <- 6; endif;", 5},
      {"branch taken",
       "mov t0 <- 5; seq sp1 <- 0, 0; if <- sp1; mov t0 <- 6; endif;", 6},
      {"changes where its loop starts",
       "mov st0 <- 0; mov t0 <- 1; loop st1 <- st0, 3, 1; add t0 <- t0, st0; "
       "add st0 <- st0, 1; endloop; add t0 <- t0, st0;",
       7},
      {"only read inside",
       "mov t0 <- 5; loop st1 <- 0, 4, 1; mov t2 <- t0; endloop;", 5},
  };
  for (const ThreadCase& c : kCases) {
    SCOPED_TRACE(c.name);
    const auto program =
        ReadCode(std::string(c.code) + "mov t9 <- t0; terminate;");
    // A stack of open starts: an end belongs to the latest one, so inner blocks are linked first.
    std::vector<Instruction*> open;
    for (Instruction* instruction : program->instructions()) {
      if (instruction->IsBlockStart()) open.push_back(instruction);
      if (!instruction->IsBlockEnd()) continue;
      if (open.back()->Opcode() == OPCODE_loop) {
        LinkLoop(open.back(), instruction);
      } else {
        LinkIf(open.back(), instruction);
      }
      open.pop_back();
    }
    // The blocks must be linked by now. A name that a case doesn't use has no versions, and then
    // nothing happens.
    for (const char* name : {"t0", "t1", "st0"})
      ThreadValueThroughBlocks(VersionsOf(*program, name));

    LaneProcessor processor(LaneProcessor::ConfigForLanes(1, 1));
    const util::Status status = processor.Run(program.get());
    ASSERT_TRUE(status.ok()) << status << "\n" << *program->FirstInstruction();
    EXPECT_EQ(processor.GetMemory(OPERAND_REGISTER_Temp)->Read(9, 0, 0, "test"),
              c.t9)
        << program->ToString();
  }
}

// Two mov instructions in front set both axes to 0, so three instructions become five. The add
// that writes sx gets a new register as its output, and the last add must read that one, not the
// register from the front.
TEST(ReplacePositionOperandsTest, RegistersTakeTheirPlace) {
  const auto program =
      ReadCode("add.s t0 <- sx, sy; add.s sx <- sx, 16; add.s t1 <- sx, 1;");
  ReplacePositionOperands(program.get(), /*starts_with_0=*/true);
  const std::string code = CodeOf(*program);
  EXPECT_EQ(code.find("sx"), std::string::npos) << code;
  EXPECT_EQ(code.find("sy"), std::string::npos) << code;
  const std::vector<Instruction*> instructions(program->instructions().begin(),
                                               program->instructions().end());
  ASSERT_EQ(instructions.size(), 5u);
  EXPECT_EQ(instructions[2]->Input(0), instructions[0]->Output(0));  // sx
  EXPECT_EQ(instructions[2]->Input(1), instructions[1]->Output(0));  // sy
  EXPECT_EQ(instructions[4]->Input(0), instructions[3]->Output(0));
}

}  // namespace
}  // namespace korvane::translation
