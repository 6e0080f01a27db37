/*
 * Checks which registers RegisterConstraints ties together, on small programs given as text. Read
 * adds the constraints of each instruction in program order, a test then enters a number for one
 * operand in settled_, and Find must derive the number of another operand from it.
 */
#include "korvane/compiler/translation/register_constraints.h"

#include <map>
#include <memory>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using testing::ElementsAre;
using testing::Optional;
using testing::Pair;

class RegisterConstraintsTest : public testing::Test {
 protected:
  void Read(const std::string& code) {
    program_ = ReadCode(code);
    for (Instruction* instruction : program_->instructions()) {
      constraints_.AddConstraintsOf(instruction);
    }
  }

  std::optional<int32_t> Find(Operand* operand) {
    return constraints_.Find(operand).number;
  }

  std::unique_ptr<Program> program_;
  std::map<const Operand*, int32_t> settled_;
  // The last function looks into settled_ at each call, so a number that a test enters after Read
  // counts in the next Find.
  RegisterConstraints constraints_{
      {},
      [](const Operand* operand) { return operand->IsRegister(); },
      [this](const Operand* operand) -> std::optional<int32_t> {
        const auto found = settled_.find(operand);
        if (found == settled_.end()) return {};
        return found->second;
      }};
};

TEST_F(RegisterConstraintsTest, BlocksCarryValuesInOneRegister) {
  Read(R"(
mov t0 <- x;
loop handle0, st0, null, null, t1 <- null, 0, 3, 1, t0;
  add t2 <- t1, 1;
endloop null, st1, null, null, t3 <- handle0, st0, 3, 1, t2;
memdep <- t3;
)");
  Operand* const before = program_->FirstInstruction()->Output(0);
  // Output 4 of the endloop is t3. It is tied to t0 only by way of the block: t0 enters as t1, and
  // t2 leaves as t3.
  const Operand* const behind =
      program_->PreviousInstruction(program_->LastInstruction())->Output(4);
  EXPECT_EQ(Find(before), std::nullopt);
  settled_[behind] = 5;
  EXPECT_THAT(Find(before), Optional(5));
}

TEST_F(RegisterConstraintsTest, VectorsLieSideBySide) {
  Read(R"(
mov t0 <- x;
mov t1 <- x;
mov t2 <- x;
declvec <- t0, t1, t2;
)");
  const Instruction* const vector = program_->LastInstruction();
  EXPECT_THAT(constraints_.Find(vector->Input(1)).members,
              ElementsAre(Pair(vector->Input(1), 0), Pair(vector->Input(0), -1),
                          Pair(vector->Input(2), 1)));
  settled_[vector->Input(2)] = 9;
  // Input 2 lies two registers above input 0, so 9 - 2 = 7.
  EXPECT_THAT(Find(vector->Input(0)), Optional(7));
}

}  // namespace
}  // namespace korvane::translation
