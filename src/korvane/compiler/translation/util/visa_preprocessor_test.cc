/*
 * Checks the preparation of programs that are given as text, by their block heads, numbers,
 * buffers or printed code. The first test goes through the registered pass and then calls the
 * function directly; the others call a single step, so a wrong conversion or block shows without
 * the rest.
 */
#include "korvane/compiler/translation/util/visa_preprocessor.h"

#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/program_pass.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

TEST(VisaPreprocessorTest, ProgramsKnowTheirBlocksAndBuffers) {
  const auto program = ReadCode(R"(
if <- __flag;
loop st0 <- 0, 3, 1;
add st1 <- 2, 3;
input t0 <- __in[x+st0][y][0];
output __out[x][y][0] <- t0;
endloop;
endif;
terminate;
)");
  // As a pipeline asks for it.
  RunProgramPass(ProgramPass::kPreprocess, program.get());
  std::vector<const Instruction*> code(program->instructions().begin(),
                                       program->instructions().end());
  // Eight instructions are written but seven expected: the sum of 2 and 3, which nothing reads, is
  // gone. That leaves input, output and endloop with the loop as their head.
  ASSERT_EQ(code.size(), 7u) << program->ToString();
  const Instruction* const if_start = code[0];
  const Instruction* const loop = code[1];
  const std::vector<const Instruction*> heads = {
      nullptr, if_start, loop, loop, loop, if_start, nullptr};
  for (size_t i = 0; i < code.size(); ++i) {
    EXPECT_EQ(code[i]->block_head(), heads[i]) << *code[i];
    // Numbers must be consecutive, whatever the first one is.
    EXPECT_EQ(code[i]->sequence_number(), code[0]->sequence_number() + i);
  }
  const ProgramBuffer& in = *program->FindBuffer("__in");
  EXPECT_EQ(in.type, IO_INPUT);
  // st0 takes 0, 1 and 2, so x+st0 reaches at most 2 to the right.
  EXPECT_EQ(in.x.max_offset, 2);
  EXPECT_EQ(program->FindBuffer("__out")->type, IO_OUTPUT);

  // A second run must leave the printed program as it is.
  const std::string once = program->ToString();
  PreprocessProgram(program.get());
  EXPECT_EQ(program->ToString(), once);
}

struct ConversionCase {
  const char* code;
  const char* converted;  // The last instruction.
};

TEST(VisaPreprocessorTest, ConversionsNameTheWidthOfTheirInput) {
  // Instructions without a width suffix have 16 bits here. The constant -32 has no producer, so it
  // takes the conversion's 16 bits and, being a constant, makes it signed; it fits, so nothing is
  // doubled. The last conversion names 8 already and keeps it, though t0 has 16 bits and a sign.
  const ConversionCase kCases[] = {
      {"add.s t0 <- x, 1; i2f t1 <- t0;", "i2f.s t1 <- t0, 16;"},
      {"add.b8 t0 <- x, 1; i2f.s t1 <- t0;", "i2f t1 <- t0, 8;"},
      {"add.b32 t0 <- x, 1; f2i.s t1 <- t0;", "f2i.s t1 <- t0, 32;"},
      // Others that read the constant don't count.
      {"and.b8 t0 <- x, 200; i2f.s.b32 t1 <- 200;", "i2f.s.b32 t1 <- 200, 32;"},
      // Only one branch leaves so few bits.
      {"mul.s.b32 t0 <- x, 9; if handle0, null, t1 <- null, __flag, t0; "
       "mov t2 <- 5; endif null, null, t3 <- handle0, __flag, t2; "
       "i2f t4 <- t3;",
       "i2f.s t4 <- t3, 32;"},
      // Only 17 bits hold both 50000 and numbers below 0.
      {"mul.s t0 <- x, 9; if handle0, null, t1 <- null, __flag, t0; "
       "add t2 <- __late, 5; endif null, null, t3 <- handle0, __flag, t2; "
       "i2f t4 <- t3;",
       "i2f.s t4 <- t3, 32;"},
      {"mul.s t0 <- x, 9; if handle0, null, t1 <- null, __flag, t0; "
       "mov t2 <- 5; endif null, null, t3 <- handle0, __flag, t2; "
       "i2f t4 <- t3;",
       "i2f.s t4 <- t3, 16;"},
      {"add.s t0 <- x, 1; i2f.s t1 <- 40000;", "i2f.s t1 <- 40000, 32;"},
      // These need no instruction to have a sign.
      {"add.s t0 <- x, 1; i2f t1 <- -32;", "i2f.s t1 <- -32, 16;"},
      {"add.s t0 <- x, 1; i2f t1 <- x;", "i2f.s t1 <- x, 16;"},
      {"add.s t0 <- x, 1; i2f t1 <- t0, 8;", "i2f t1 <- t0, 8;"}};
  for (const ConversionCase& c : kCases) {
    const auto program = ReadCode(c.code);
    AddConversionWidths(program.get());
    // The newline in front makes the whole last line count, while the instructions that set up the
    // input are left out.
    EXPECT_THAT(CodeOf(*program),
                testing::EndsWith("\n" + std::string(c.converted) + "\n"));
  }
}

TEST(VisaPreprocessorDeathTest, BlocksMustEndAsTheyBegin) {
  const std::pair<const char*, const char*> kCases[] = {
      {"endloop;", "Nothing ends at endloop"},
      {"loop st0 <- 0, 3, 1; add t0 <- x, 1;", "Nothing ends loop"},
      {"if <- __flag; endloop;", "endloop.* does not end .* if"}};
  for (const auto& [code, message] : kCases) {
    // Parsing has to succeed, so that it is ProcessLoops() that ends the process.
    const auto program =
        ParseProgramFromString(std::string("[test]\n!visa\n") + code);
    ASSERT_TRUE(program.ok()) << program.status();
    EXPECT_DEATH(ProcessLoops(program->get()), message) << code;
  }
}

}  // namespace
}  // namespace korvane::translation
