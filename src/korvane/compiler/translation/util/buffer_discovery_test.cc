/*
 * Runs small textual programs through bounds inference and buffer discovery, then compares the
 * declarations with expected text. Find() is the shared way in: it parses, infers bounds and
 * discovers, in that order, because discovery needs bounded offsets. The parameterized cases
 * compare the whole printed declaration of __a, so a change of kind, ratio, range or width shows
 * up. The plain tests check how buffers are numbered and which programs must die.
 */
#include "korvane/compiler/translation/util/buffer_discovery.h"

#include <memory>
#include <sstream>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/bounds_inference.h"

namespace korvane::translation {
namespace {

// Passes a default processor description and default options, so that results rest on the program
// text alone.
std::unique_ptr<Program> Find(const std::string& code) {
  auto program = ReadCode(code);
  InferBounds(program.get());
  FindIoBuffers(program.get(), {}, {});
  return program;
}

struct BufferCase {
  const char* name;
  const char* code;
  const char* declaration;  // Of __a.
};

class FindIoBuffersTest : public testing::TestWithParam<BufferCase> {};

TEST_P(FindIoBuffersTest, DeclaresWhatTheCodeUses) {
  const auto program = Find(GetParam().code);
  // Ends the case here if nothing was declared, since the lines below dereference the result.
  ASSERT_NE(program->FindBuffer("__a"), nullptr);
  std::ostringstream declaration;
  declaration << *program->FindBuffer("__a");
  EXPECT_EQ(declaration.str(), GetParam().declaration);
  // Once more gives the same.
  const std::string text = program->DeclarationsToString();
  FindIoBuffers(program.get(), {}, {});
  EXPECT_EQ(program->DeclarationsToString(), text);
}

// A range spans all offsets that the accesses use. In Input, st0 is -1, so x*2+st0 and x*2+3 give
// -1..3 for x at ratio 2/1, while y and y+2 give 0..2. In GroupLocal the mask allows 0..15 and the
// min cuts that to 0..9. The commit names offset 0, yet x stays at the 1..1 of the output.
INSTANTIATE_TEST_SUITE_P(
    Programs, FindIoBuffersTest,
    testing::Values(
        BufferCase{
            "Input",
            "mov.s st0 <- -1; input.s t0 <- __a[x*2+st0][y][0]; input t1 <- "
            "__a[x*2+3][y+2][1];",
            "__a IN[0].s.b16 2/1:1/1 [-1..3][0..2][0..1][0..-1][0..-1] -1 1 "
            "16"},
        BufferCase{
            "InputAndOutput",
            "input t0 <- __a[x+1][y][0]; output __a[x][y][0] <- t0;",
            "__a ACCUM[0].b16 1/1:1/1 [0..1][0..0][0..0][0..0][0..0] -1 1 16"},
        BufferCase{"LoadOnly", "load t0 <- __a, 7;",
                   "__a BLOCK_CONST[0].b16 1/1:1/1 "
                   "[0..0][0..0][0..7][0..-1][0..-1] -1 1 16"},
        BufferCase{"LoadAndStore", "load t0 <- __a, 7; store __a, 3 <- t0;",
                   "__a LOCAL[0].b16 1/1:1/1 [0..0][0..0][0..7][0..-1][0..-1] "
                   "-1 1 16"},
        BufferCase{"GroupLocal",
                   "and t0 <- lx, 15; min t0 <- t0, 9; daadd t1, __a, t0 <- 1; "
                   "load t2 <- __a, 3;",
                   "__a GROUP_LOCAL[0].b16 1/1:1/1 "
                   "[0..0][0..0][0..9][0..0][0..0] -1 2 16"},
        BufferCase{
            "Table", "and t0 <- x, 255; lut.b8 t1 <- __a, t0;",
            "__a LUT[0].b8 1/1:1/1 [0..0][0..0][0..255][0..-1][0..-1] -1 1 16"},
        BufferCase{"WideElements", "output.b32 __a[x][y][0] <- x;",
                   "__a OUT[0].b32 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] "
                   "-1 1 32"},
        BufferCase{"Constants", "ldc st0 <- __a, 4;",
                   "__a CONST[0].b16 1/1:1/1 [0..0][0..0][0..4][0..-1][0..-1] "
                   "-1 1 16"},
        BufferCase{
            "CommitWidensNothing",
            "output __a[x+1][y][0] <- 1; commit <- __a, 0, 0, 0, spt, "
            "spf, spf, spf;",
            "__a OUT[0].b16 1/1:1/1 [1..1][0..0][0..0][1..1][0..0] -1 1 16"}),
    [](const auto& info) { return std::string(info.param.name); });

// The list is sorted by name, so __b comes first. Its type index is still 1, because the code
// names the input __z before it. __c is the one output, and outputs count from 0 on their own.
TEST(FindIoBuffersTest, NumbersBuffersOfEachKind) {
  const auto program = Find(
      "input t0 <- __z[x][y][0]; input t1 <- __b[x][y][0]; output "
      "__c[x][y][0] <- t0;");
  ASSERT_EQ(program->buffers().size(), 3u);
  EXPECT_EQ(program->buffers()[0].name, "__b");
  EXPECT_EQ(program->buffers()[0].type_index, 1);
  EXPECT_EQ(program->buffers()[1].type_index, 0);
  EXPECT_EQ(program->symbol_table().GetExternalType("__b"),
            common::software::DATA_TYPE_UINT16);
}

// EXPECT_DEATH runs each program in a child process, so a failed check there doesn't end this
// test.
TEST(FindIoBuffersTest, RefusesWhatMakesNoBuffer) {
  EXPECT_DEATH(Find("ldu t0 <- 0; load t1 <- __a, t0;"
                    "input t2 <- __a[x][y][0];"),
               "Invalid type change");
  EXPECT_DEATH(Find("ldu.b32 t0 <- 0; load t1 <- __a, t0;"),
               "Unable to determine tight bounds for z in load");
  EXPECT_DEATH(Find("input t0 <- __a[x][y][0]; input t1 <- __a[x/2][y][0];"),
               "__a at two ratios");
  EXPECT_DEATH(Find("ldc st0 <- __k, 0; input t0 <- __a, x, st0, 0, 1, y, 1, "
                    "0, 1, 0;"),
               "needs a divisor");
  EXPECT_DEATH(Find("load.b32 t1 <- __a, 0;"), "no more than 16 bits");
}

}  // namespace
}  // namespace korvane::translation
