/*
 * Runs each rewrite on short programs, and compares the resulting instruction or the offsets of
 * the buffer. The cases come in tables that pair what must change with close neighbours that must
 * not. Nothing writes t9, so its value is unknown, and what is known of other registers comes from
 * the instructions in the code.
 */
#include "korvane/compiler/translation/known_value_rewrites.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using testing::HasSubstr;

struct RewriteCase {
  const char* name;
  const char* code;
  // A part of the program's text after the rewrite. Where nothing may change, it repeats the
  // instruction.
  const char* result;
};

// In the first case t1 is 8 * t9 + 6, and 8 is a multiple of 4, so 6 % 4 = 2 remains. In the
// second one the factor 4 is no multiple of 3. Changed instructions are still remainders, with a
// smaller first input.
TEST(KnownValueRewritesTest, AlignmentsTellRemainders) {
  const RewriteCase kCases[] = {
      {"known", "mul t0 <- t9, 8; add t1 <- t0, 6; rem t2 <- t1, 4;",
       "rem t2 <- 2, 4"},
      {"unknown", "mul t0 <- t9, 4; add t1 <- t0, 1; rem t2 <- t1, 3;",
       "rem t2 <- t1, 3"},
      // 30000 * 3 leaves 2 in 16 bits.
      {"forgotten by registers", "mul t0 <- t9, 3; rem t2 <- t0, 3;",
       "rem t2 <- t0, 3"},
      {"constant", "add t0 <- 3, 4; rem t2 <- t0, 3;", "rem t2 <- 1, 3"},
      // -11 is 65525 without a sign, and -4 is 65532.
      {"negative", "rem t2 <- -11, 11;", "rem t2 <- 9, 11"},
      {"negative with a sign", "rem.s t2 <- -11, 11;", "rem.s t2 <- 0, 11"},
      {"negative divisor", "rem t2 <- 9, -4;", "rem t2 <- 9, -4"},
      {"nothing", "mul t0 <- t9, 8; rem t2 <- t0, 0;", "rem t2 <- t0, 0"}};
  for (const RewriteCase& c : kCases) {
    const auto program = ReadCode(c.code);
    EliminateAlignmentChecks(program.get());
    EXPECT_THAT(CodeOf(*program), HasSubstr(c.result)) << c.name;
  }
}

// The and bounds the values: with 255 they reach the limit at most, with 256 they can pass it by
// one. A limit of -10 is 65526 for the unsigned max, far above them.
TEST(KnownValueRewritesTest, ClampsOfValuesInsideGo) {
  const RewriteCase kCases[] = {
      {"not above", "and t0 <- t9, 255; min t1 <- t0, 255;", "mov t1 <- t0"},
      {"not below", "and t0 <- t9, 255; max t1 <- t0, 0;", "mov t1 <- t0"},
      {"may be above", "and t0 <- t9, 256; min t1 <- t0, 255;",
       "min t1 <- t0, 255"},
      // -5 is 65531 for the clamp.
      {"negative", "and t8 <- t9, 63; sub.s t0 <- t8, 5; min t1 <- t0, 255;",
       "min t1 <- t0, 255"},
      {"negative limit", "and t0 <- t9, 255; max t1 <- t0, -10;",
       "max t1 <- t0, -10"}};
  for (const RewriteCase& c : kCases) {
    const auto program = ReadCode(c.code);
    RemoveRedundantClamps(program.get());
    EXPECT_THAT(CodeOf(*program), HasSubstr(c.result)) << c.name;
  }
}

struct AlignmentCase {
  const char* name;
  const char* type;
  // Changes the default options before the buffer is aligned.
  void (*choose)(TranslatorOptions* options);
  // The expected start along x. It is -5 before, and the one along y is -1.
  int64_t start;
  int64_t y_start;
};

// Reused sheets move only the start along x, from -5 to -8. Force and accumulation also move the
// one along y, from -1 to -4.
TEST(KnownValueRewritesTest, OnlyTheStartOfOffsetsIsAligned) {
  const AlignmentCase kCases[] = {
      {"nothing asks for it", "IN", [](TranslatorOptions*) {}, -5, -1},
      {"forced", "IN",
       [](TranslatorOptions* o) { o->force_input_alignment = true; }, -8, -4},
      {"sheets are reused", "IN",
       [](TranslatorOptions* o) { o->reuse_sheets = true; }, -8, -1},
      {"accumulated", "ACCUM",
       [](TranslatorOptions* o) { o->reuse_sheets = true; }, -8, -4},
      {"output", "OUT",
       [](TranslatorOptions* o) { o->force_input_alignment = true; }, -5, -1}};
  for (const AlignmentCase& c : kCases) {
    SCOPED_TRACE(c.name);
    const auto program = ReadCode(
        std::string(".buffer __b ") + c.type +
        "[0].b16 1/1:1/1 [-5..3][-1..1][0..0][0..-1][0..-1] 0 1 16\nnop;");
    TranslatorOptions options;
    c.choose(&options);
    AlignIoBufferStarts(program.get(), {}, options);
    const ProgramBuffer& buffer = program->GetBuffer(0);
    EXPECT_EQ(buffer.x.min_offset, c.start);
    EXPECT_EQ(buffer.y.min_offset, c.y_start);
    // The ends stay in all cases, as the ranges may only grow downwards.
    EXPECT_EQ(buffer.x.max_offset, 3);
    EXPECT_EQ(buffer.y.max_offset, 1);
  }
}

}  // namespace
}  // namespace korvane::translation
