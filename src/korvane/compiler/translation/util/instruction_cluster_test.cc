/*
 * Checks clusters on small programs written as text. A test that moves instructions runs the loop
 * in the simulator and expects its carried value to come out as in an unmoved loop read from the
 * same text, or as a number worked out by hand; VerifyProgram checks the form of the changed
 * program first. Refusals and the values that go in and out are compared directly. ResultOf gives
 * registers new numbers, so it comes last for each program.
 */
#include "korvane/compiler/translation/util/instruction_cluster.h"

#include <memory>
#include <sstream>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane::translation {
namespace {

Instruction* Find(const Program& program, Opcode opcode) {
  for (Instruction* instruction : program.instructions()) {
    if (instruction->Opcode() == opcode) return instruction;
  }
  return nullptr;
}

// What the loop does in each round, with its sum in t9 behind it.
std::unique_ptr<Program> ReadLoop(const std::string& limit,
                                  const std::string& code) {
  // The code has to write t6: endloop hands it on as the next round's t7, and as t9 after the last
  // round. The counter st1 starts at 0, and t7 starts as 1.
  auto program = ReadCode(
      "set t8 <- 1; loop handle0, st1, null, null, t7 <- "
      "null, 0, " +
      limit + ", 1, t8; " + code +
      "endloop null, st1, null, null, t9 <- handle0, st1, " + limit +
      ", 1, t6; terminate;");
  program->set_has_block_gates(true);
  return program;
}

int64_t ResultOf(Program* program) {
  // Operands of one name are values of their own now.
  for (const Instruction* instruction : program->instructions()) {
    for (Operand* output : instruction->Outputs()) {
      if (output->RegisterType() == OPERAND_REGISTER_Temp ||
          output->RegisterType() == OPERAND_REGISTER_ScalarTemp) {
        // Writes into the program itself, so a test that still needs the loop as it was reads a
        // second one.
        output->SetIndex(output->id());
      }
    }
  }
  LaneProcessor processor(LaneProcessor::ConfigForLanes(1, 1));
  const util::Status status = processor.Run(program);
  EXPECT_TRUE(status.ok()) << status << "\n" << program->ToString();
  const Instruction* const end = Find(*program, OPCODE_endloop);
  // Place 4 holds the first carried value, after null, st1, null, null. Its index is the id given
  // above.
  return processor.GetMemory(OPERAND_REGISTER_Temp)
      ->Read(static_cast<int32_t>(end->Output(4)->Index()), 0, 0, "test");
}

TEST(HoistClusterTest, RoundsFindWhatTheLastOneHasComputed) {
  const std::string code =
      "add t0 <- st1, 5; mul t1 <- t0, 3; add t2 <- t7, t1; add t6 <- t2, t0; ";
  // Without rounds, what runs before the loop must do no harm. One round uses only that; from two
  // on, the loop also needs what the end of a round computes for the next. With 2, the sum goes
  // from 1 to 21 to 45.
  for (const char* limit : {"0", "1", "2", "7"}) {
    SCOPED_TRACE(limit);
    const int64_t expected = ResultOf(ReadLoop(limit, code).get());
    const auto program = ReadLoop(limit, code);
    HoistCluster cluster(Find(*program, OPCODE_loop));
    ASSERT_TRUE(cluster.TryAdd(Find(*program, OPCODE_mul)));
    EXPECT_EQ(cluster.members().size(), 2u) << "With what it reads";
    cluster.Move();
    VerifyProgram(*program);
    EXPECT_EQ(ResultOf(program.get()), expected);
  }
}

TEST(HoistClusterTest, ReadsValuesThatMoveOnWithEachRound) {
  const auto read = [] {
    auto program = ReadCode(
        "set t8 <- 1; set t10 <- 2; "
        "loop handle0, st1, null, null, t7, t11 <- null, 0, 4, 1, t8, t10; "
        "sub t2 <- t11, t7; add t6 <- t2, st1; "
        "endloop null, st1, null, null, t9, t12 <- "
        "handle0, st1, 4, 1, t6, t7; terminate;");
    program->set_has_block_gates(true);
    return program;
  };
  // At the end of a round, the sub has to read t11 and t7 as the next round will see them: as t7
  // and t6. Replacing one after the other would turn t11 into t6 as well; the sub would then give
  // 0, and the result would be 3 instead of 2.
  const int64_t expected = ResultOf(read().get());
  const auto program = read();
  HoistCluster cluster(Find(*program, OPCODE_loop));
  ASSERT_TRUE(cluster.TryAdd(Find(*program, OPCODE_sub)));
  cluster.Move();
  VerifyProgram(*program);
  EXPECT_EQ(ResultOf(program.get()), expected);
}

// Loads are known by how far they are from the counter.
TEST(HoistClusterTest, OthersComputeAddressesAgain) {
  const auto program =
      ReadLoop("3", "add st2 <- st1, 5; mul t1 <- st2, 3; add t6 <- t1, st2; ");
  HoistCluster cluster(Find(*program, OPCODE_loop));
  ASSERT_TRUE(cluster.TryAdd(Find(*program, OPCODE_mul)));
  cluster.Move();
  VerifyProgram(*program);
  // Goes back from the endloop, as there may be several adds by now. The second input of the sum
  // is the address, which must come from an add that reads the loop's own counter.
  const Instruction* sum = Find(*program, OPCODE_endloop)->Input(4)->producer();
  const Instruction* const address = sum->Input(1)->producer();
  ASSERT_EQ(address->Opcode(), OPCODE_add) << *address;
  EXPECT_EQ(address->Input(0), Find(*program, OPCODE_loop)->Output(1));
  // The last round has st2 = 2 + 5 = 7. As t7 is not read, no earlier round counts.
  EXPECT_EQ(ResultOf(program.get()), 7 * 3 + 7);
}

struct RefusalCase {
  const char* name;
  const char* code;  // The cluster has the sub and is offered the mul.
};

TEST(HoistClusterTest, RefusalsLeaveTheClusterAsItWas) {
  const RefusalCase kCases[] = {
      {"result of the round",
       "sub t0 <- st1, 1; add t1 <- t0, 1; mul t6 <- t1, 2; "},
      {"register by its number",
       "sub t0 <- st1, 1; vldpm t1 <- 0, 255, st1, 1, t0, t0; mul t2 <- t1, 2; "
       "add t6 <- t2, t7; "},
      {"position of a lane",
       "sub t0 <- st1, 1; mul t2 <- x, 2; add t6 <- t2, t7; "}};
  for (const RefusalCase& c : kCases) {
    const auto program = ReadLoop("3", c.code);
    HoistCluster cluster(Find(*program, OPCODE_loop));
    // The sub reads just the counter and a constant, so it brings nothing along. In the first case
    // the mul also needs the add, which must not stay behind after the refusal.
    ASSERT_TRUE(cluster.TryAdd(Find(*program, OPCODE_sub))) << c.name;
    EXPECT_FALSE(cluster.TryAdd(Find(*program, OPCODE_mul))) << c.name;
    EXPECT_EQ(cluster.members().size(), 1u) << c.name;
  }
}

// The loop hands the same result on as two values, of which only one has no
// first value.
TEST(SinkClusterTest, LeavesResultsThatAreCarriedTwice) {
  const auto read = [] {
    auto program = ReadCode(
        "set t8 <- 1; def t10; set t13 <- 2; "
        "loop handle0, st1, null, null, t7, t11, t14 <- "
        "null, 0, 4, 1, t8, t10, t13; "
        "add t5 <- t7, t14; mul t6 <- st1, 3; "
        "endloop null, st1, null, null, t9, t12, t15 <- "
        "handle0, st1, 4, 1, t5, t6, t6; undef t12; undef t15; terminate;");
    program->set_has_block_gates(true);
    return program;
  };
  const int64_t expected = ResultOf(read().get());
  const auto program = read();
  SinkCluster cluster(Find(*program, OPCODE_loop));
  // Either answer will do, as only the result counts. The first round must read 2 from t14 and not
  // a product, so that t5 goes 3, 3, 6, 12. Looking only at t11, which gets the same product but
  // has no first value, would miss this.
  if (cluster.TryAdd(Find(*program, OPCODE_mul))) cluster.Move();
  VerifyProgram(*program);
  EXPECT_EQ(ResultOf(program.get()), expected);
}

TEST(InstructionClusterTest, KnowsWhatGoesInAndOut) {
  const auto program = ReadCode(
      "set t0 <- 1; add t1 <- t0, 2; mul t2 <- t1, t0; sub t3 <- t2, t1;");
  InstructionCluster cluster(nullptr);
  // Added against program order, so that sorting has something to do.
  cluster.Add(Find(*program, OPCODE_mul));
  cluster.Add(Find(*program, OPCODE_add));
  cluster.SortByProgramOrder();
  EXPECT_EQ(cluster.members().front()->Opcode(), OPCODE_add);
  EXPECT_EQ(cluster.LiveIns().size(), 3u) << "t0 twice, and a constant";
  // The sub reads t2 and t1. That the mul, a member, reads t1 too does not matter.
  EXPECT_EQ(cluster.LiveOuts().size(), 2u);
  std::ostringstream text;
  text << cluster;
  EXPECT_EQ(text.str(),
            "## Instruction Cluster for top-level\n  add.b16 t1 <- t0, 2\n  "
            "mul.b16 t2 <- t1, t0\n");
}

}  // namespace
}  // namespace korvane::translation
