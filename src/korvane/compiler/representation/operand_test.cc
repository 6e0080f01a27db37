/*
 * Checks the text, flags, values and lifetime of operands. Most tests build operands directly and
 * read or write them through a context, which names a processor and a lane. TestProcessor is its
 * own memory, so that register accesses end in one map which the tests can look into. Operands on
 * the stack work as long as nobody pins and unpins them; those that are pinned here come from the
 * creation functions.
 */
#include "korvane/compiler/representation/operand.h"

#include <map>
#include <string>
#include <tuple>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/processor.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {
namespace {

// One register file for all types. Remembers who wrote last.
class TestProcessor : public Processor, public Memory {
 public:
  explicit TestProcessor(Program* program)
      : Processor(program, {/*id=*/1, /*lanes_x=*/4, /*lanes_y=*/4}) {}

  // Ignores the type, so registers of different types with the same index share a cell. Tests that
  // use two registers give them different indices.
  Memory* GetMemory(RegisterType) override { return this; }
  int64_t Read(int32_t index, int32_t x, int32_t y, const char*) override {
    // The map adds a 0 for a place that nobody has written, which is what an untouched lane reads.
    return values_[{index, x, y}];
  }
  void Write(int32_t index, int32_t x, int32_t y, int64_t value,
             const char* caller) override {
    values_[{index, x, y}] = value;
    last_writer = caller;
  }
  bool IsReadable(int32_t, int32_t, int32_t) const override { return true; }

  std::string last_writer;

 private:
  std::map<std::tuple<int32_t, int32_t, int32_t>, int64_t> values_;
};

struct TextCase {
  const char* text;
  SimpleOperandKind kind;
  int64_t index;
  uint32_t meta;
};

class SimpleOperandTest : public testing::TestWithParam<TextCase> {};

TEST_P(SimpleOperandTest, HasTextAndFlagsOfItsKind) {
  const TextCase& c = GetParam();
  const SimpleOperand operand(c.kind, c.index);
  EXPECT_EQ(operand.ToString(), c.text);
  EXPECT_EQ(operand.Meta(), c.meta);
}

// The last number is the sum of the flags. A constant is also scalar, which makes 3, and a
// predicate adds 16, hence 19 for "pt". A bypass has 134, and its predicate twin 134 + 16 = 150.
// The position with index 7 is there because it has no name and must give an empty text.
INSTANTIATE_TEST_SUITE_P(
    Operand, SimpleOperandTest,
    testing::Values(
        TextCase{"null", SIMPLE_OPERAND_Null, 0, 3},
        TextCase{"pnull", SIMPLE_OPERAND_PredicateNull, 0, 19},
        TextCase{"-3", SIMPLE_OPERAND_Constant, -3, 3},
        TextCase{"pt", SIMPLE_OPERAND_PredicateConstant, 5, 19},
        TextCase{"spf", SIMPLE_OPERAND_ScalarPredicateConstant, 0, 19},
        TextCase{"memimm(12)", SIMPLE_OPERAND_MemImm, 12, 3},
        TextCase{"zero", SIMPLE_OPERAND_Zero, 0, 3},
        TextCase{"src4", SIMPLE_OPERAND_SourceEncoded, 4, 3},
        TextCase{"internal2", SIMPLE_OPERAND_InternalConstant, 2, 3},
        TextCase{"t0", SIMPLE_OPERAND_Temp, 0, 4},
        TextCase{"s1", SIMPLE_OPERAND_Shift, 1, 12},
        TextCase{"p1", SIMPLE_OPERAND_Predicate, 1, 20},
        TextCase{"st1", SIMPLE_OPERAND_ScalarTemp, 1, 6},
        TextCase{"sp1", SIMPLE_OPERAND_ScalarPredicate, 1, 22},
        TextCase{"bcast0", SIMPLE_OPERAND_Broadcast, 0, 134},
        TextCase{"bypass0", SIMPLE_OPERAND_Bypass, 0, 134},
        TextCase{"pbypass0", SIMPLE_OPERAND_PredicateBypass, 0, 150},
        TextCase{"interlock7", SIMPLE_OPERAND_Interlock, 7, 134},
        TextCase{"spill1", SIMPLE_OPERAND_Spill, 1, 68},
        TextCase{"sspill1", SIMPLE_OPERAND_ScalarSpill, 1, 70},
        TextCase{"sconst1", SIMPLE_OPERAND_ScalarConst, 1, 70},
        TextCase{"sheet1", SIMPLE_OPERAND_Sheet, 1, 76},
        TextCase{"shg1", SIMPLE_OPERAND_SheetGenerator, 1, 134},
        TextCase{"handle1", SIMPLE_OPERAND_Handle, 1, 6},
        TextCase{"vote1", SIMPLE_OPERAND_Vote, 1, 22},
        TextCase{"lx", SIMPLE_OPERAND_Position, 3, 40},
        TextCase{"", SIMPLE_OPERAND_Position, 7, 40},
        TextCase{"sy", SIMPLE_OPERAND_ScalarPosition, 1, 34}),
    [](const auto& info) { return "Kind" + std::to_string(info.index); });

// The vector register keeps 9 at lane (2, 3) only, so lane (0, 3) still reads 0. The scalar write
// lands at (0, 0) whatever the lane, so the other lane sees it.
TEST(OperandTest, VectorRegistersDifferByLaneAndScalarOnesDoNot) {
  TestProcessor processor(nullptr);
  const ExecutionContext lane = {&processor, 2, 3}, other = {&processor, 0, 3};
  SimpleOperand vector(SIMPLE_OPERAND_Temp, 5);
  vector.Write(lane, 9);
  EXPECT_EQ(vector.Read(lane), 9);
  EXPECT_EQ(vector.Read(other), 0);
  EXPECT_EQ(processor.last_writer, "TempOperand::Write");

  SimpleOperand scalar(SIMPLE_OPERAND_ScalarPredicate, 6);
  scalar.Write(lane, 9);
  EXPECT_EQ(scalar.Read(other), -1) << "Predicates are 0 or -1";
}

TEST(OperandTest, ConstantsChangeOnlyWhileWritable) {
  SimpleOperand constant(SIMPLE_OPERAND_PredicateConstant, 5);
  // An empty context is enough, because constants never ask for the processor. The value stays 5,
  // since writing is not allowed yet; later the 2 arrives as -1.
  constant.Write({}, 0);
  EXPECT_EQ(constant.Read({}), 5);
  constant.SetWritable(true);
  constant.Write({}, 2);
  EXPECT_EQ(constant.Read({}), -1);
}

// Lane (2, 3) of a processor at (100, 200) has x = 100 + 2, and with four lanes in a row its id is
// 2 + 3 * 4 = 14. The scalar position leaves the lane out and stays at 200.
TEST(OperandTest, PositionsAddTheLaneToTheProcessor) {
  TestProcessor processor(nullptr);
  processor.SetPosition(100, 200);
  const ExecutionContext lane = {&processor, 2, 3}, scalar = {&processor};
  const SimpleOperand x(SIMPLE_OPERAND_Position, 0);
  const SimpleOperand id(SIMPLE_OPERAND_Position, 2);
  const SimpleOperand ly(SIMPLE_OPERAND_Position, 4);
  const SimpleOperand sy(SIMPLE_OPERAND_ScalarPosition, 1);
  EXPECT_EQ(x.Read(lane), 102);
  EXPECT_EQ(x.Read(scalar), 100);
  EXPECT_EQ(id.Read(lane), 2 + 3 * 4);
  EXPECT_EQ(ly.Read(lane), 3);
  EXPECT_EQ(sy.Read(lane), 200);
  EXPECT_EQ(PositionAxis(&x), 0);
  EXPECT_EQ(PositionAxis(&ly), 1);
  EXPECT_EQ(PositionAxis(&sy), 1);
  EXPECT_DEATH(PositionAxis(&id), "Unhandled operand.");
}

TEST(OperandTest, DependenciesCarryNoData) {
  const ImpliedDependency dependency(OPERAND_DEPENDENCY_LocalMemory, 12);
  EXPECT_EQ(dependency.ToString(), "lmdep12");
  EXPECT_EQ(dependency.DependencyType(), OPERAND_DEPENDENCY_LocalMemory);
  EXPECT_EQ(dependency.RegisterType(), OPERAND_REGISTER_NONE);
  EXPECT_FALSE(dependency.IsData());
  EXPECT_DEATH(dependency.Read({}), "Cannot read a non-data operand.");
}

TEST(OperandTest, PatchesAreFilledInLater) {
  PatchOperand patch(7);
  EXPECT_EQ(patch.ToString(), "patch7");
  EXPECT_EQ(patch.Read({}), 7);
  EXPECT_TRUE(patch.IsData());
  EXPECT_TRUE(patch.IsScalar());
  EXPECT_FALSE(patch.IsConstant());
  EXPECT_DEATH(patch.Write({}, 1), "Cannot write a patch operand.");
}

TEST(OperandTest, TeeWritesToBothAndHoldsThem) {
  TestProcessor processor(nullptr);
  Operand* const temp = CreateScalarTempOperand(1);
  Operand* const predicate = CreateScalarPredicateOperand(2);
  // Keeps temp alive beyond the tee. Without this pin the tee would delete it at the end of the
  // block, and the read below would use a dead operand.
  temp->Pin();
  {
    TeeOperand tee(temp, predicate);
    EXPECT_TRUE(tee.IsPredicate());
    tee.Write({&processor}, 7);
    EXPECT_EQ(predicate->Read({&processor}), -1);
  }  // Deletes the predicate, which nobody else needs.
  EXPECT_EQ(temp->Read({&processor}), 7);
  // Takes the last pin away and so deletes temp.
  temp->Unpin();
}

TEST(OperandTest, SymbolIsConstantOnceItsProgramHasAValue) {
  Program program;
  Operand* const symbol = program.GetSymbolOperand("__limit");
  EXPECT_EQ(program.GetSymbolOperand("__limit"), symbol);
  EXPECT_TRUE(symbol->IsScalar());
  auto* const set = new setInstruction;
  // IsConstant() asks the program of the first consumer, so the instruction must read the symbol
  // and belong to the program before the checks below.
  set->AddInput(symbol);
  program.AppendInstruction(set);
  EXPECT_FALSE(symbol->IsConstant());
  program.DefineSymbol("__limit", 4);
  EXPECT_TRUE(symbol->IsConstant());
  EXPECT_EQ(set->ReadConstantInput(0), 4);
  // Has a value, but a late-bound symbol must not count as a constant all the same.
  program.DefineSymbol("__late", 0, /*late_bound=*/true);
  set->AddInput(program.GetSymbolOperand("__late"));
  EXPECT_FALSE(set->Input(1)->IsConstant());
}

}  // namespace
}  // namespace korvane
