/*
 * Feeds program texts to the reader and compares what comes back: the text printed from it,
 * operands and their links, declarations, or the exact error message. Visa() puts two lines before
 * a piece of code, so the lines in expected errors count from 3. Tests that need a program call
 * Parse(), which reports a failure by itself; tests that need the message call ParseError(). The
 * parameterized tests run their tables through these helpers, and the last two tests are about
 * long and about damaged texts.
 */
#include "korvane/compiler/representation/isa_parser.h"

#include <memory>
#include <random>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

// A failure is reported here together with the text. The test then goes on with an empty program
// instead of a null pointer, so callers need no check.
std::unique_ptr<Program> Parse(const std::string& text) {
  auto program = ParseProgramFromString(text);
  EXPECT_TRUE(program.ok()) << program.status() << "\n" << text;
  return program.ok() ? std::move(*program) : std::make_unique<Program>();
}

// An empty string means that the text was accepted, so tables can hold good code beside bad. The
// message is copied, as the status dies with the local result.
std::string ParseError(const std::string& text) {
  const auto program = ParseProgramFromString(text);
  return program.ok() ? "" : std::string(program.status().message());
}

// A program with this code.
std::string Visa(const std::string& code) { return "[p]\n!visa\n" + code; }

// The text of the last instruction.
std::string Reprint(const std::string& code) {
  return Parse(Visa(code))->LastInstruction()->ToString();
}

// The printed form of kSumProgram is fixed here, and reading that form must print it unchanged.
// kDeclarationsProgram is in that form already, so it is its own expected text.
TEST(IsaParserTest, PrintsWhatItReads) {
  constexpr char kPrinted[] = R"([sum]
!visa
.set __limit=4
set.b16 st0 <- 0;
set.b16 st1 <- 0;
again:
loop.b16 handle0, st0, null, null, st1 <- null, st0, __limit, 1, st1;
  add.b16 st1 <- st1, st0;
endloop.b16 null, st0, null, null, st1 <- handle0, st0, __limit, 1, st1;
terminate.b16;
)";
  EXPECT_EQ(Parse(kSumProgram)->ToString(), kPrinted);
  EXPECT_EQ(Parse(kPrinted)->ToString(), kPrinted);
  EXPECT_EQ(Parse(kDeclarationsProgram)->ToString(), kDeclarationsProgram);
}

TEST(IsaParserTest, PrintsWordsInColumns) {
  const std::unique_ptr<Program> program = Parse(kJumpProgram);
  ASSERT_EQ(program->instructions().size(), 7u);
  const std::string text = program->ToString();
  EXPECT_THAT(text, HasSubstr("\nset.b16 st0 <- 1          | nop.b16"
                              "                  ;\n"));
  EXPECT_EQ(Parse(text)->ToString(), text);

  // Comes after the text was read back, as finalizing changes the operands: the first half of the
  // pair now writes null, and the second half takes its value from bypass0.
  for (Instruction* word : program->instructions()) word->FinalizeOperands();
  EXPECT_THAT(
      program->ToString(),
      HasSubstr("\nadd.b16&shl.b16 null, st3 <- st0, 4, bypass0, 3;\n"));
}

TEST(IsaParserTest, NumbersLinesOnRequest) {
  // The numbers count instructions from 0, not lines of text: two set come before the loop, so it
  // gets 2, and its label gets none.
  ProgramTextOptions options;
  options.numbers_lines = true;
  EXPECT_THAT(Parse(kSumProgram)->ToString(options),
              HasSubstr("\nagain:\n     2, loop.b16 handle0"));
}

TEST(IsaParserTest, EveryMnemonicReadsBack) {
  for (int i = OPCODE_add; i < OPCODE_unknown; ++i) {
    std::string code = OpcodeName(static_cast<Opcode>(i));
    code += ".s.b32 t0, t1 <- t2";
    // t2 to t15 make 14 inputs, so that mnemonics which need several operands are not refused for
    // having too few.
    for (int input = 3; input < 16; ++input) {
      code += ", t" + std::to_string(input);
    }
    const std::unique_ptr<Program> program = Parse(Visa(code + ";\n"));
    const std::unique_ptr<Program> copy = Parse(program->ToString());
    // Compared as instructions and not as texts, since something that the printer loses would be
    // missing from both texts.
    EXPECT_TRUE(program->FirstInstruction()->Equals(*copy->FirstInstruction()))
        << code;
  }
}

struct ReprintCase {
  const char* code;
  const char* text;
};

class ReprintTest : public testing::TestWithParam<ReprintCase> {};

TEST_P(ReprintTest, ShowsWhatTheReaderMadeOfIt) {
  EXPECT_EQ(Reprint(GetParam().code), GetParam().text);
}

// A missing size prints as .b16, and .s comes before it even when written behind it. Numbers have
// 32 bits, so 4294967295 prints as -1. Fractions become the bits of a half: 1.5 is 0x3E00 or
// 15872. A column or row becomes four operands, position, scale, offset and divisor: (y+3)/4 gives
// y, 1, 3, 4 and x/2 gives x, 1, 0, 2. The component, like the index of a look-up table, stays one
// operand.
INSTANTIATE_TEST_SUITE_P(
    Operands, ReprintTest,
    testing::Values(
        ReprintCase{"add t0 <- t1, 0x10;", "add.b16 t0 <- t1, 16"},
        ReprintCase{"add.b16.s t0 <- - 3, +4;", "add.s.b16 t0 <- -3, 4"},
        ReprintCase{"add t0 <- 4294967295, -2147483648;",
                    "add.b16 t0 <- -1, -2147483648"},
        ReprintCase{"xor t0 <- t1, -1.5;", "xor.b16 t0 <- t1, 48640"},
        ReprintCase{"seq p0 <- t1, 1.5;", "seq.b16 p0 <- t1, 15872"},
        ReprintCase{"undef t0;", "undef.b16 t0"},
        ReprintCase{"add p0 <- pt, pf, spt, pnull, zero;",
                    "add.b16 p0 <- pt, pf, spt, pnull, zero"},
        ReprintCase{"add t0 <- src4, internal2, patch1, memimm( - 3 );",
                    "add.b16 t0 <- src4, internal2, patch1, memimm(-3)"},
        ReprintCase{"add t0 <- x, id, sy;", "add.b16 t0 <- x, id, sy"},
        ReprintCase{"lut t0 <- __lut[t1];", "lut.b16 t0 <- __lut, t1"},
        ReprintCase{"input t0 <- __in[x*2+1][(y+3)/4][0];",
                    "input.b16 t0 <- __in, x, 2, 1, 1, y, 1, 3, 4, 0"},
        ReprintCase{"input t0 <- 2[x/2][(y*3+1)/4][t1];",
                    "input.b16 t0 <- 2, x, 1, 0, 2, y, 3, 1, 4, t1"},
        ReprintCase{"output __out[x][y][0] <- t2;",
                    "output.b16 __out, x, 1, 0, 1, y, 1, 0, 1, 0 <- t2"}),
    [](const auto& info) { return "Case" + std::to_string(info.index); });

TEST(IsaParserTest, RegistersLinkTheirWriterAndReaders) {
  const std::unique_ptr<Program> program =
      Parse(Visa("add t1 <- t0, t0;\nadd t1 <- t1, 1;\nadd t2 <- t1;\n"));
  Instruction* const first = program->FirstInstruction();
  Instruction* const second = program->NextInstruction(first);
  Instruction* const third = program->NextInstruction(second);
  EXPECT_EQ(first->source_line(), 3);
  EXPECT_EQ(first->Input(0)->producer(), nullptr);
  // The second add reads t1 before it writes t1, so its link goes to the first add and not to
  // itself. The third reads what the second wrote.
  EXPECT_EQ(second->Input(0)->producer(), first);
  EXPECT_EQ(third->Input(0)->producer(), second);
}

TEST(IsaParserTest, PropertiesAreTrimmedLists) {
  const std::unique_ptr<Program> program =
      Parse(Visa(".property __a=\" a\t\",\"\",\"b\"\n.property __b=\"\"\n"));
  // Blanks and tabs around an element go and empty elements are dropped, so three strings leave
  // two. A single empty string gives an empty list.
  EXPECT_THAT(program->properties().GetStringProperty("__a"),
              ElementsAre("a", "b"));
  EXPECT_THAT(program->properties().GetStringProperty("__b"), ElementsAre());
}

// Stages may have numbers as names, which hints list.
TEST(IsaParserTest, NumbersInQuotesAreNumbers) {
  const std::unique_ptr<Program> program =
      Parse(Visa(".property __a=\"8\"\n.property __hint_b=\"8\"\n"));
  // The name decides: the same "8" becomes an integer here but stays a string under the hint, and
  // the getter must match.
  EXPECT_EQ(program->properties().GetIntegerProperty("__a"), 8);
  EXPECT_THAT(program->properties().GetStringProperty("__hint_b"),
              ElementsAre("8"));
}

TEST(IsaParserTest, NamesEndBeforeTheParenthesisAroundThem) {
  const std::unique_ptr<Program> program =
      Parse(Visa("input t0 <- __a(int)[(x*2+__b)/3][y][0];\n"));
  // Input 0 is the buffer, then come x, scale 2, offset __b and divisor 3. The parenthesis behind
  // __b closes the one before x, while (int) belongs to its name.
  const Instruction& input = *program->FirstInstruction();
  EXPECT_EQ(input.Input(0)->ToString(), "__a(int)");
  EXPECT_EQ(input.Input(3)->ToString(), "__b");
  EXPECT_EQ(input.Input(4)->ToString(), "3");
}

TEST(IsaParserTest, ReadsSeveralPrograms) {
  const std::string text = "[a]\n[b]\n!visa\nnop;\n";
  const auto programs = ParseProgramsFromString(text);
  ASSERT_TRUE(programs.ok()) << programs.status();
  // [a] has neither !visa nor code and still counts as a program.
  ASSERT_EQ(programs->size(), 2u);
  EXPECT_EQ((*programs)[1]->name(), "b");
  EXPECT_EQ(ParseError(text), "Line 2: syntax error at \"[b]\"");
  EXPECT_EQ(ParseError("!visa\nnop;\n"),
            "Line 1: syntax error: no [name] before the program at \"!visa\"");
  EXPECT_EQ(ParseError("[a]\nnop;\n"),
            "Line 2: syntax error: no !visa behind the name, but code at "
            "\"nop;\"");
}

struct ErrorCase {
  // Becomes part of the test's name, so it may have letters, digits and underscores and must be
  // unique in its table.
  const char* name;
  const char* code;  // Begins in line 3.
  const char* error;
};

class IsaParserErrorTest : public testing::TestWithParam<ErrorCase> {};

TEST_P(IsaParserErrorTest, NamesTheLine) {
  EXPECT_EQ(ParseError(Visa(GetParam().code)), GetParam().error);
}

// A valid line, of which RefusesWrongDeclarations changes one piece at a time. The pieces it looks
// for must stay spelled this way.
constexpr char kBufferLine[] =
    ".buffer __b IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16\n";

INSTANTIATE_TEST_SUITE_P(
    Syntax, IsaParserErrorTest,
    testing::Values(
        ErrorCase{"NoStatement", "", "Line 3: syntax error at the end"},
        ErrorCase{"UnknownMnemonic", "ld t0 <- t1;",
                  "Line 3: syntax error at \"ld t0 <- t1;\""},
        ErrorCase{"UnknownCharacter", "nop;\r\nnop;",
                  "Line 3: Unknown character at \"\\r\""},
        ErrorCase{"UnknownWordAtTheEndOfALine", ".property __p=true\nnop;",
                  "Line 3: syntax error at \"true\""},
        ErrorCase{"IndentedDirective", "nop;\n .set __a=1",
                  "Line 4: syntax error at \".set __a=1\""},
        ErrorCase{"BarInVirtualCode", "nop | nop;",
                  "Line 3: syntax error at \"| nop;\""},
        ErrorCase{"SecondArrow", "add t0 <- t1 <- t2;",
                  "Line 3: syntax error at \"<- t2;\""},
        ErrorCase{"PairBehindModifier", "mad.b32.add t0 <- t1;",
                  "Line 3: syntax error at \"mad.b32.add t0 <- t1;\""},
        ErrorCase{"UnknownFraction", "mul.f10 t0 <- t1, 3;",
                  "Line 3: syntax error at \"mul.f10 t0 <- t1, 3;\""},
        ErrorCase{
            "NoSemicolon", "nop;\nadd t0 <- t1, 3 // Three.\n\nnop;",
            "Line 6: syntax error: line 4 has no ; and goes on at \"nop;\""},
        ErrorCase{"QuotientInSum", "input t0 <- 0[x+1/2][y][0];",
                  "Line 3: syntax error: [x+1/2] is no place like [x+-1], "
                  "[x*2+st0], [x/2] or [(x*3+1)/2]"},
        ErrorCase{"ScaleWithFraction", "input t0 <- 0[x*1.5][y][0];",
                  "Line 3: syntax error: [x*1.5] is no place like [x+-1], "
                  "[x*2+st0], [x/2] or [(x*3+1)/2]"},
        ErrorCase{"SumAsComponent", "input t0 <- 0[x][y][st0+1];",
                  "Line 3: syntax error: [st0+1] is no component like [1] or "
                  "[st0]"},
        ErrorCase{"NoComponent", "input t0 <- __in[x][y];",
                  "Line 3: syntax error: no component, as in [x][y][0], at "
                  "\";\""},
        ErrorCase{"NameWithoutUnderscores", "input t0 <- in[x][y][0];",
                  "Line 3: Unknown character at \"in[x][y][0];\""},
        ErrorCase{"TableWithProduct", "lut t0 <- __b[t1*2];",
                  "Line 3: syntax error at \";\""},
        ErrorCase{"HugeNumber", "\nset t0 <- 99999999999999999999;",
                  "Line 4: Number out of range at \"99999999999999999999;\""}),
    [](const auto& info) { return std::string(info.param.name); });

INSTANTIATE_TEST_SUITE_P(
    Instructions, IsaParserErrorTest,
    testing::Values(
        ErrorCase{"TooFewOperands", "store;",
                  "Line 3: Too few operands for "
                  "store"},
        ErrorCase{"TwoSizes", "add.b8.b32 t0 <- t1;",
                  "Line 3: Multiple size modifiers specified for .b8.b32"},
        ErrorCase{"TwoPrecisions", "mul.f4.f8 t0 <- t1, 3;",
                  "Line 3: Multiple precision modifiers specified for .f4.f8"},
        ErrorCase{"SymbolWritten", "add __a <- t1;",
                  "Line 3: __a cannot be written"},
        ErrorCase{"NoArrow", "add t0, t1, 3;",
                  "Line 3: 3 cannot be written: no arrow, as in t0 <- t1"},
        ErrorCase{"NamedFraction", ".set __a=1.5\nmul t0 <- t1, __a;",
                  "Line 4: A fraction for mul"},
        ErrorCase{"DependencyTwice", "add t0 <- dep0, dep0;",
                  "Line 3: Repeated dependency dep0"},
        ErrorCase{"ValueBehindDependency", "stu dep0, t0 <- t1;", ""},
        ErrorCase{"ValueReadBehindDependency", "stu t0 <- dep0, t1;",
                  "Line 3: Operands without a value must come last"},
        ErrorCase{"BypassOfNothing", "add&add <- t0, t1, bypass0, t2;",
                  "Line 3: Nothing to put into bypass0"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(IsaParserTest, RefusesWrongDeclarations) {
  const std::string buffer = kBufferLine;
  const auto error = [&buffer](const std::string& line) {
    return ParseError(Visa(buffer + line));
  };
  // Replaces the first match in a copy. The piece must be there, as replace() throws for the npos
  // that find() gives otherwise.
  const auto changed = [&buffer](const char* from, const char* to) {
    std::string line = buffer;
    line.replace(line.find(from), std::string(from).size(), to);
    return ParseError(Visa(line));
  };
  // The unchanged line must pass first, or the refusals of its changed copies would prove nothing.
  EXPECT_EQ(error(""), "");
  EXPECT_EQ(changed("1/1:", "0/1:"),
            "Line 3: Scales and divisors must be positive");
  EXPECT_EQ(changed(".b16", ""), "");
  EXPECT_EQ(changed(".b16", ".b16.b8"),
            "Line 3: Multiple size modifiers specified for .b8.b16");
  EXPECT_EQ(changed("[0..0]", "[1..0]"),
            "Line 3: Range that ends before it starts");
  // Even the same line again is refused for a buffer, whereas .set may repeat a symbol as long as
  // its value is the same.
  EXPECT_EQ(error(buffer), "Line 4: Conflicting symbol value for __b");
  EXPECT_EQ(error(".set __b=1\n"), "Line 4: Conflicting symbol kind for __b");
  EXPECT_EQ(error(".set __a=1\n.set __a=1\n"), "");
  EXPECT_EQ(error(".set __a=1\n.set __a=2\n"),
            "Line 5: Conflicting symbol value for __a");
  EXPECT_EQ(error(".positional_directive __x=1\n"),
            "Line 4: unsupported positional_property: __x");
  // The order counts: behind this property, a .set that names a place in a buffer comes too late.
  EXPECT_EQ(error(".property __phase_parameter_buffer_allocation=1\n"
                  ".set __a=1 null[-1]\n"),
            "Line 5: Cannot add a symbol in buffer after parameter buffer "
            "allocation");
  EXPECT_EQ(error(".set __a=1 __c[0]\n"), "Line 4: No place 0 in buffer __c");
  EXPECT_EQ(error(".external_type __b UINT 12\n"),
            "Line 4: Unknown bit width: 12");
  EXPECT_EQ(error(".partition __b /3,1\n"),
            "Line 4: Partitions and their granularity must be 1, 2, 4 or 8");
  EXPECT_EQ(error(".partition_minimum_size __b 8\n"),
            "Line 4: __b is no look-up table");
  EXPECT_EQ(error(".symbol_bound __a 2 1\n"),
            "Line 4: Second or wrong bounds for __a");
  EXPECT_EQ(error(".buffer_mapping __b[0:0:0:31:0] buffer_type: "
                  "MAPPING_UNKNOWN base_address: -1\n"),
            "Line 4: No processor has such slices");
  EXPECT_EQ(error(".buffer_image_region __b 0 -1 0 5\n"),
            "Line 4: Found invalid manual image region override specified for "
            "__b 0, -1, 0, 5");
}

// Each character could be looked at again for every token before it.
TEST(IsaParserTest, ReadsLongRowsOfLettersAtOnce) {
  const std::string letters(1 << 20, 'q');
  EXPECT_EQ(ParseError(Visa(letters)),
            "Line 3: syntax error at \"" + letters.substr(0, 60) + "\"");
  std::string code = "add";
  // A label may have dots and letters, so this is one row of about 2^20 characters. Looking for
  // its end anew at each of the 2^19 modifiers would take about 2^38 steps; the scanner keeps the
  // end instead.
  for (int i = 0; i < 1 << 19; ++i) code += ".s";
  EXPECT_EQ(ParseError(Visa(code + ";")), "");
}

// Whatever somebody does to a text, reading it never ends the process, and what
// can be read can be printed and finished.
TEST(IsaParserTest, SurvivesDamagedTexts) {
  // A fixed seed gives the same damaged texts in each run, so a failure can be repeated.
  std::minstd_rand random(1);
  // The end must not be 0. Three changes take away at most 36 characters, so the originals must be
  // longer than that.
  const auto below = [&random](size_t end) { return random() % end; };
  for (const char* original :
       {kSumProgram, kJumpProgram, kDeclarationsProgram}) {
    for (int i = 0; i < 3000; ++i) {
      std::string text = original;
      for (size_t changes = 1 + below(3); changes > 0; --changes) {
        const size_t from = below(text.size());
        const size_t length = 1 + below(12);
        // Copied before it may be erased. The two draws below are independent, so the part is
        // removed, doubled, moved or left as it was.
        const std::string part = text.substr(from, length);
        if (below(2) == 0) text.erase(from, length);
        if (below(2) == 0) text.insert(below(text.size()), part);
      }
      const auto program = ParseProgramFromString(text);
      if (!program.ok()) continue;
      (*program)->ToString();
      // Finalizing changes operands, so the program is printed once before it and once after.
      for (Instruction* instruction : (*program)->instructions()) {
        instruction->FinalizeOperands();
      }
      (*program)->ToString();
    }
  }
}

}  // namespace
}  // namespace korvane
