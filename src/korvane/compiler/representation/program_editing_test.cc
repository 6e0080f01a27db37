/*
 * Runs the editing functions on small programs read from text and compares the text that results,
 * or looks at single operands where the text doesn't tell enough. At() finds instructions by
 * place, counted from 0, so tests that insert or remove instructions fetch their pointers
 * beforehand or count again afterwards. Blocks get the closest look, since a change at one end can
 * force one at the other.
 */
#include "korvane/compiler/representation/program_editing.h"

#include <iterator>
#include <memory>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

// Walks from the beginning on each call, and the place must exist.
Instruction* At(const Program& program, int place) {
  return *std::next(program.instructions().begin(), place);
}

TEST(ProgramEditingTest, InputsLoseAndGainOneReaderEach) {
  const auto program =
      ReadCode("set t0 <- 1;\nset t1 <- 2;\nmad t2 <- t0, 3, t0;\n");
  // The instruction reads t0 twice. The first edit takes away one use and must leave it among the
  // consumers, the second takes the other.
  Instruction* const mad = At(*program, 2);
  Operand* const t0 = mad->Input(0);
  SetInput(mad, 0, At(*program, 1)->Output(0));
  EXPECT_EQ(CodeOf(*program),
            "set t0 <- 1;\nset t1 <- 2;\nmad t2 <- t1, 3, t0;\n");
  EXPECT_THAT(t0->consumers(), ElementsAre(mad));
  RemoveInput(mad, t0);
  EXPECT_THAT(t0->consumers(), IsEmpty());
}

TEST(ProgramEditingTest, AllUsesMoveToAnotherValue) {
  const auto program = ReadCode(
      "set t0 <- 1;\nset t1 <- 2;\nadd t2 <- t0, t0;\nsub t3 <- 5, t0;\n");
  // The add reads t0 in two places, and both must change in one call.
  ReplaceAllUses(At(*program, 0)->Output(0), At(*program, 1)->Output(0));
  EXPECT_EQ(
      CodeOf(*program),
      "set t0 <- 1;\nset t1 <- 2;\nadd t2 <- t1, t1;\nsub t3 <- 5, t1;\n");
}

TEST(ProgramEditingTest, UsesInPartOfAProgramMove) {
  constexpr char kCode[] =
      "set t0 <- 1;\nset t9 <- 2;\nabs t1 <- t0;\nabs t2 <- t0;\nabs t3 <- "
      "t0;\n";
  // Reads the code anew for each function, since a replacement changes the program. The result
  // lists what the three readers at places 2 to 4 use afterwards.
  const auto replace = [&](auto function) {
    const auto program = ReadCode(kCode);
    function(program.get(), At(*program, 0)->Output(0),
             At(*program, 1)->Output(0));
    std::string used;
    for (int i = 2; i < 5; ++i) {
      used += " " + At(*program, i)->Input(0)->ToString();
    }
    return used;
  };
  // Only place 4 is behind the reference at place 3, whose own use stays.
  EXPECT_EQ(replace([](Program* program, Operand* from, Operand* to) {
              ReplaceOperandAfter(from, to, At(*program, 3));
            }),
            " t0 t0 t9");
  // Only place 2 is before it.
  EXPECT_EQ(replace([](Program* program, Operand* from, Operand* to) {
              ReplaceOperandBefore(from, to, At(*program, 3));
            }),
            " t9 t0 t0");
  // Place 2 is the first and stays out, while place 3 is the last and takes part.
  EXPECT_EQ(replace([](Program* program, Operand* from, Operand* to) {
              ReplaceOperandBetween(from, to, At(*program, 2), At(*program, 3));
            }),
            " t0 t9 t0");
}

// Both values come into the block; t3 has a name inside, t1 hasn't.
constexpr char kBlock[] = R"(set t0 <- 1;
set t1 <- 2;
if handle0, null, t2, null <- null, pt, t0, t1;
  add t3 <- t2, t1;
endif null, null, t4, null <- handle0, null, t3, t1;
)";

TEST(ProgramEditingTest, BlocksImportAValueOnce) {
  auto program = ReadCode(kBlock);
  Instruction* start = At(*program, 2);
  // Place 2 imports t0 already, and place 3 has no name inside or behind the block. It therefore
  // disappears from both ends, and with it the t1 that the end took in.
  SetInput(start, 3, start->Input(2));
  EXPECT_EQ(start->ToString(), "if.b16 handle0, null, t2 <- null, pt, t0");
  EXPECT_EQ(program->LastInstruction()->ToString(),
            "endif.b16 null, null, t4 <- handle0, null, t3");

  // The first case has shortened the block, so the second starts over.
  program = ReadCode(kBlock);
  start = At(*program, 2);
  // Now t1 comes in twice, but place 2 is called t2 inside the block. A set in front of the block
  // gives it a value of its own.
  SetInput(start, 2, start->Input(3));
  const Instruction* const copy = program->PreviousInstruction(start);
  EXPECT_EQ(copy->Opcode(), OPCODE_set);
  EXPECT_EQ(copy->Input(0), start->Input(3));
  EXPECT_EQ(start->Input(2), copy->Output(0));
}

// The block leaves the value that it also lets through.
TEST(ProgramEditingTest, BothEndsOfABlockKeepTheirPlaces) {
  const auto program = ReadCode(R"(set t0 <- 1;
set t1 <- 2;
set t5 <- 3;
if handle0, null, t2, null <- null, pt, t0, t1;
endif null, null, t4, null <- handle0, null, t1, t1;
)");
  // At the start, t1 fills one place and is simply exchanged. At the end it fills two: place 2
  // changes first, and place 3 may then repeat t5 because its output is null.
  ReplaceAllUses(At(*program, 1)->Output(0), At(*program, 2)->Output(0));
  EXPECT_EQ(At(*program, 3)->ToString(),
            "if.b16 handle0, null, t2, null <- null, pt, t0, t5");
  EXPECT_EQ(At(*program, 4)->ToString(),
            "endif.b16 null, null, t4, null <- handle0, null, t5, t5");
}

// The start could do without one of them, the end cannot.
TEST(ProgramEditingTest, BothEndsOfABlockKeepTheSameImports) {
  const auto program = ReadCode(R"(set t0 <- 1;
set t1 <- 2;
if handle0, null, null, null <- null, pt, t0, t1;
endif null, null, t2, null <- handle0, null, t0, t1;
)");
  // Both are fetched before the edit, because the new sets move them to other places.
  const Instruction* const start = At(*program, 2);
  const Instruction* const end = At(*program, 3);
  ReplaceAllUses(At(*program, 0)->Output(0), At(*program, 1)->Output(0));
  // Place 2 of the end is exported as t2, so it can't go, and the start has to keep its partner.
  // Each end reads a set of the value that it imports in place 3.
  for (const Instruction* boundary : {start, end}) {
    ASSERT_EQ(boundary->Inputs().size(), 4u);
    EXPECT_EQ(boundary->Input(2)->producer()->Input(0), boundary->Input(3));
  }
}

TEST(ProgramEditingTest, TreesAreLinkedBeforeTheirReaders) {
  const auto program = ReadCode("set t0 <- 1;\nnop;\n");
  Operand* const t0 = At(*program, 0)->Output(0);
  // Without a reference, the instruction belongs to no program yet, and that is how InsertTree()
  // tells new ones from old ones.
  Instruction* const mul = CreateInstruction(nullptr, OPCODE_mul);
  mul->AddInput(t0);
  mul->AddOutput(CreateTempOperand(1));
  Instruction* const add = CreateInstruction(nullptr, OPCODE_add);
  // Two reads of one product, which must nevertheless be linked only once.
  for (int i = 0; i < 2; ++i) add->AddInput(mul->Output(0));
  add->AddOutput(CreateTempOperand(2));
  // Also reaches the mul through the inputs of the add, as both are still without modifiers and
  // program.
  ApplyModifiersToTree(InstructionModifiers::Signed32(), add);
  EXPECT_EQ(InsertTree(At(*program, 1), add), add);
  EXPECT_EQ(
      CodeOf(*program),
      "set t0 <- 1;\nmul.s.b32 t1 <- t0;\nadd.s.b32 t2 <- t1, t1;\nnop;\n");
  // The reference is now the first instruction, but the add stays at place 2, behind the set and
  // the mul.
  InsertTree(At(*program, 0), add);
  EXPECT_EQ(At(*program, 2), add) << "It has its place already";
}

TEST(ProgramEditingTest, ReplacementsTakeOutputsAndDependencies) {
  const auto program = ReadCode(
      "memdep dep0;\nmul t0, dep1 <- 2, 4, dep0;\nabs t1 <- t0, dep1;\n");
  Instruction* const mul = At(*program, 1);
  Instruction* const shl = CreateInstruction(mul, OPCODE_shl);
  shl->ApplyDefaultSize();
  // Shifting 2 by 2 gives 8, as 2 times 4 did. Only these data inputs are added by hand; dep0 must
  // come over from the mul.
  for (int value : {2, 2}) shl->AddInput(program->GetConstantOperand(value));
  ReplaceInstruction(mul, shl, /*move_outputs=*/true);
  EXPECT_EQ(CodeOf(*program),
            "memdep dep0;\nshl t0, dep1 <- 2, 2, dep0;\nabs t1 <- t0, dep1;\n");
}

struct RemoveCase {
  const char* name;
  const char* code;  // Its last instruction goes.
  // Counts the last instruction itself, too.
  int removed;
  const char* rest;
};

// Each case removes the last instruction recursively and compares both the count and the code that
// is left.
class RemoveInstructionTest : public testing::TestWithParam<RemoveCase> {};

TEST_P(RemoveInstructionTest, TakesWhatIsDeadWithoutIt) {
  const auto program = ReadCode(GetParam().code);
  EXPECT_EQ(RemoveInstruction(program->LastInstruction(), /*recursive=*/true),
            GetParam().removed);
  EXPECT_EQ(CodeOf(*program), GetParam().rest);
}

// In the chain, the add, the abs and the set go, which makes 3, although the add reads t1 twice.
// With another reader, t0 is still used by the abs, so only the add goes. The branch has side
// effects and stays although nobody reads t2 any more, and so do the instructions that it needs.
INSTANTIATE_TEST_SUITE_P(
    ProgramEditing, RemoveInstructionTest,
    testing::Values(
        RemoveCase{"Chain", "set t0 <- 1;\nabs t1 <- t0;\nadd t2 <- t1, t1;\n",
                   3, ""},
        RemoveCase{"OtherReader",
                   "set t0 <- 1;\nabs t1 <- t0;\nadd t2 <- t0, t0;\n", 1,
                   "set t0 <- 1;\nabs t1 <- t0;\n"},
        RemoveCase{"SideEffects",
                   "set t0 <- 1;\nvoteand t1 <- t0;\nbranch t2 <- t1, 0;\n"
                   "abs t3 <- t2;\n",
                   1,
                   "set t0 <- 1;\nvoteand t1 <- t0;\nbranch t2 <- t1, 0;\n"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(ProgramEditingTest, PinnedInstructionsOutliveTheirRemoval) {
  const auto program = ReadCode("set t0 <- 1;\nabs t1 <- t0;\n");
  // The test owns the pinned instruction and deletes it. The program is declared first and so
  // outlives it, along with the operands that the instruction still names.
  const std::unique_ptr<Instruction> abs(At(*program, 1));
  abs->Pin();
  RemoveInstruction(abs.get(), /*recursive=*/true);
  // The set is gone as well: being pinned doesn't keep the producers of an instruction.
  EXPECT_THAT(program->instructions(), IsEmpty());
  EXPECT_EQ(abs->ToString(), "abs.b16 t1 <- t0");
}

TEST(ProgramEditingTest, DeadMayMeanWithoutReadersOfData) {
  // Nobody reads t0, but the abs waits for dep0. That reader counts unless only data does.
  const auto program = ReadCode("set t0, dep0 <- 1;\nabs t1 <- 2, dep0;\n");
  EXPECT_FALSE(IsDead(At(*program, 0), /*data_only=*/false));
  EXPECT_TRUE(IsDead(At(*program, 0), /*data_only=*/true));
}

TEST(ProgramEditingTest, DependenciesAreCopiedToThoseWhoUseTheMemory) {
  const auto program = ReadCode(R"(memdep lmdep0, gmdep0, rsdep0, nulldep0;
nop <- lmdep0, gmdep0, rsdep0, nulldep0;
ldu st0 <- 1;
stall <- interlock0;
)");
  // The nop carries one dependency of each kind. The load takes the local one and the stall the
  // global one, both take rsdep0, and neither takes the null one.
  for (int i : {2, 3}) {
    CopyDependencyInputs(At(*program, 1), At(*program, i), /*filter=*/true);
  }
  EXPECT_EQ(At(*program, 2)->ToString(), "ldu.b16 st0 <- 1, lmdep0, rsdep0");
  EXPECT_EQ(At(*program, 3)->ToString(),
            "stall.b16 <- interlock0, gmdep0, rsdep0");
  // Names stand for the same operands throughout the program, so the load loses the dependencies
  // that were just copied to it.
  RemoveDependencyOutputs(At(*program, 0));
  EXPECT_EQ(At(*program, 2)->ToString(), "ldu.b16 st0 <- 1");
}

TEST(ProgramEditingTest, BlocksKeepAPlaceForDependenciesThatAreGone) {
  const auto program = ReadCode(R"(memdep dep0;
if handle0, null, nulldep0, nulldep1 <- null, spt, dep0, lmdep0;
endif null, null, nulldep0, nulldep1 <- handle0, spt, nulldep0, nulldep1;
)");
  // Place 2 of the if read dep0. It is filled with a null dependency, because removing it would
  // shift lmdep0 away from its output.
  RemoveDependencyOutputs(At(*program, 0));
  EXPECT_EQ(At(*program, 1)->Inputs().size(), 4u);
  EXPECT_EQ(At(*program, 1)->Input(2)->DependencyType(),
            OPERAND_DEPENDENCY_Null);
}

TEST(ProgramEditingTest, OutputsMoveAndChangePlaces) {
  const auto program = ReadCode("addw t0, t1 <- 1;\nabs t2 <- t1;\n");
  Instruction* const addw = At(*program, 0);
  Instruction* const abs = At(*program, 1);
  // Only the outputs change places: the abs still reads t1, which the addw still writes.
  SwapOutputs(addw, 0, abs, 0);
  EXPECT_EQ(CodeOf(*program), "addw t2, t1 <- 1;\nabs t0 <- t1;\n");
  EXPECT_EQ(abs->Output(0)->producer(), abs);
  // Without a place given, the output goes behind t0.
  MoveOutput(addw, 0, abs);
  EXPECT_EQ(CodeOf(*program), "addw t1 <- 1;\nabs t0, t2 <- t1;\n");
}

TEST(ProgramEditingTest, EqualConstantsHaveOneTypeAndValue) {
  const auto program = ReadCode(
      ".set __a=4\nadd t0 <- 4, __a, t0;\nadd t1 <- memimm(4), 5, t0;\n");
  const Instruction* const first = At(*program, 0);
  const Instruction* const second = At(*program, 1);
  // Another operand than the 4 in the code, so equality can't come from the pointer. No
  // instruction reads it, hence the program is asked to keep it.
  Operand* const four = CreateNumber(4);
  program->Keep(four);
  EXPECT_TRUE(AreOperandsEqual(program.get(), first->Input(0), four));
  // Both are worth 4, but a plain number and a memimm differ in type.
  EXPECT_FALSE(
      AreOperandsEqual(program.get(), first->Input(0), second->Input(0)));
  // Here only the value counts, and __a is read as 4.
  EXPECT_TRUE(
      AreConstantsEqual(program.get(), first->Input(1), second->Input(0)));
  EXPECT_FALSE(
      AreOperandsEqual(program.get(), first->Input(0), second->Input(1)));
  // The first add is the reader that leads to the program, where __a has its value.
  EXPECT_EQ(ReadConstantValue(first->Input(1)), 4);
}

}  // namespace
}  // namespace korvane
