/*
 * Builds conflict graphs from small programs and checks how strongly pairs of values conflict,
 * which values get a node, and what later edits do. The fixture's tests name a value by the
 * position of the instruction that writes it, so adding or moving a line in its program shifts the
 * numbers they use.
 */
#include "korvane/compiler/translation/conflict_graph.h"

#include <memory>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

class ConflictGraphTest : public testing::Test {
 protected:
  // What the numbered instruction writes first.
  OutputReference Value(int32_t instruction) const {
    return OutputReference(
        (*std::next(program_->instructions().begin(), instruction))->Output(0));
  }

  const std::unique_ptr<Program> program_ = ReadCode(R"(
mov t0 <- x;
mov t1 <- y;
slt p0 <- x, y;
add t2 <- t0, t1;
add t3 <- t2, t2;
sub t4 <- t3, t0;
sel t5 <- p0, t4, t4;
memdep <- t5;
)");
};

TEST_F(ConflictGraphTest, WeighsHowValuesMeet) {
  const ConflictGraph graph(*program_);
  // Instruction 3 reads t0 and t1 together, and instruction 5 reads t3 and t0.
  EXPECT_EQ(graph.Weight(Value(0), Value(1)), ConflictGraph::kSameInstruction);
  EXPECT_EQ(graph.Weight(Value(1), Value(0)), ConflictGraph::kSameInstruction);
  EXPECT_EQ(graph.Weight(Value(0), Value(4)), ConflictGraph::kSameInstruction);
  // Instruction 5 reads t0 again, so t0 is still needed when instruction 3 writes t2. t1 is read
  // there for the last time and has no conflict with t2.
  EXPECT_EQ(graph.Weight(Value(0), Value(3)), ConflictGraph::kOverlap);
  EXPECT_EQ(graph.Weight(Value(1), Value(3)), 0);
  EXPECT_EQ(graph.Find(Value(5)), nullptr) << "Alone, though read twice";
  EXPECT_EQ(graph.Find(Value(2)), nullptr) << "Other registers don't matter";
}

TEST(ConflictGraphKindTest, HaloDoesNotKeepValuesApart) {
  const auto program =
      ReadCode("mov t0 <- x;\nmov s0 <- y;\nmemdep <- t0, s0;\n");
  // memdep reads both values at once, so t0 gets a node although s0 is in another kind of
  // register.
  const ConflictGraph graph(*program);
  EXPECT_NE(graph.Find(OutputReference(program->FirstInstruction()->Output(0))),
            nullptr);
}

TEST_F(ConflictGraphTest, LooksAtTheChosenKindsOnly) {
  const ConflictGraph graph(*program_, {OPERAND_REGISTER_Predicate});
  EXPECT_EQ(graph.Weight(Value(0), Value(1)), 0);
}

TEST_F(ConflictGraphTest, KeepsTheGreatestWeight) {
  ConflictGraph graph(*program_);
  // The weaker weight must not replace the one that instruction 3 gave the pair.
  graph.AddConflict(Value(0), Value(1), ConflictGraph::kOverlap);
  EXPECT_EQ(graph.Weight(Value(0), Value(1)), ConflictGraph::kSameInstruction);
}

TEST_F(ConflictGraphTest, ForgetsRemovedValues) {
  ConflictGraph graph(*program_);
  graph.RemoveNode(Value(0));
  EXPECT_EQ(graph.Find(Value(0)), nullptr);
  // Asking for a pair with a removed value gives 0 rather than failing.
  EXPECT_EQ(graph.Weight(Value(1), Value(0)), 0);
}

}  // namespace
}  // namespace korvane::translation
