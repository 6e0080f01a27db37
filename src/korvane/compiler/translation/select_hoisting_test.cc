/*
 * Runs HoistSelects on small programs in which p0 picks one of two results, and counts how many
 * instructions of one opcode are left. A case supplies just the middle of its program: the test
 * defines p0, t0 and t1 ahead of it and writes t9 behind it, then hands the whole to CheckPass.
 */
#include "korvane/compiler/translation/select_hoisting.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

struct SelectCase {
  const char* name;
  const char* code;  // Its result is t9.
  Opcode operation;
  // 1 if the two operations became one, 2 if both have to stay.
  int operations;  // That are left.
};

class SelectHoistingTest : public testing::TestWithParam<SelectCase> {};

TEST_P(SelectHoistingTest, DoesOnceWhatIsDoneEitherWay) {
  const SelectCase& c = GetParam();
  CheckPass(MakePreparedCase(
      "slt p0 <- x, 5; add t0 <- x, 7; add t1 <- y, x;\n" +
          std::string(c.code) + "output __out[x][y][0] <- t9;",
      [&c](Program* program) {
        // The count is taken directly after hoisting, on the program that the pass itself leaves.
        HoistSelects(program);
        EXPECT_EQ(CountInstructions(*program, c.operation), c.operations);
      }));
}

// "Nested" needs two steps: the xor instructions differ in both inputs, and the mul instructions
// can merge just after the xor instructions have. In "AlsoReadElsewhere" the add still needs t2,
// whatever p0 says.
INSTANTIATE_TEST_SUITE_P(
    Selects, SelectHoistingTest,
    testing::Values(
        SelectCase{"OneInputDiffers",
                   "mul t2 <- t0, 3; mul t3 <- t1, 3; sel t9 <- p0, t2, t3;",
                   OPCODE_mul, 1},
        SelectCase{"Nested",
                   "mul t2 <- t0, 3; mul t3 <- t1, 3; xor t4 <- t2, 1; xor t5 "
                   "<- t3, 2; sel t9 <- p0, t4, t5;",
                   OPCODE_mul, 1},
        // t1 means two values.
        SelectCase{"SameNameOtherValue",
                   "mul t2 <- t1, 3; add t1 <- t1, 1; mul t3 <- t1, 3; sel t9 "
                   "<- p0, t2, t3;",
                   OPCODE_mul, 1},
        SelectCase{"OtherOperation",
                   "mul t2 <- t0, 3; xor t3 <- t1, 3; sel t9 <- p0, t2, t3;",
                   OPCODE_mul, 1},
        // A choice among what they read would only keep half of its bits.
        SelectCase{"ReadsWiderNumbers",
                   "i2f.s.b32 t2 <- t0, 16; i2f.s.b32 t3 <- t1, 16; f2i.s t4 "
                   "<- t2, 32; f2i.s t5 <- t3, 32; sel.s t9 <- p0, t4, t5;",
                   OPCODE_f2i, 2},
        SelectCase{"ReadsFloats",
                   "i2f.s t2 <- t0; i2f.s t3 <- t1; sltfp t4 <- t2, 9.0; sltfp "
                   "t5 <- t3, 20.0; sel t9 <- p0, t4, t5;",
                   OPCODE_sltfp, 2},
        SelectCase{"AlsoReadElsewhere",
                   "mul t2 <- t0, 3; mul t3 <- t1, 3; sel t4 <- p0, t2, t3; "
                   "add t9 <- t4, t2;",
                   OPCODE_mul, 2}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
