/*
 * Compiles programs with a mistake and checks that they are refused with an error that names the
 * cause or the place, then tries small changes to two other programs. GetMistakes pairs program
 * texts with expected errors, Frame completes a text to a program, and IsRefused cuts that into
 * stages, builds a graph on two host images and compiles it. FaultyProgramsTest wants each listed
 * program refused. ChangedProgramsTest takes either a refusal that names a place or a program that
 * CheckPipeline finds right. Errors reach both through a LogCapture, which has to exist before the
 * compile.
 */
#include <cstddef>
#include <regex>
#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_split.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/api/pipeline_check.h"
#include "korvane/host_sw/api/summing_graph.h"

// What authors of stage programs get wrong. Each mistake is an error that says
// what it is about, and the same process compiles the next program.
namespace imx_internal {
namespace {

using testing::Contains;
using testing::ContainsRegex;
using testing::HasSubstr;

// The whole program, if it has a line that begins with "[".
struct Mistake {
  // Becomes the last part of the test's name, so it has to be unique within GetMistakes and
  // consist of letters, digits and underscores, as gtest demands. Only the pointer is kept, which
  // works because the entries pass string literals.
  const char* name;
  // Frame decides by the first character what this is. With [ it is a complete program of one or
  // more stages, with . it is header lines such as .property, and with anything else it is
  // instructions for the frame's one stage. Header lines go above the input, so a text that begins
  // with . can't go on with instructions that use the frame's t0.
  std::string body;  // Between reading t0 from __in and writing it to __out.
  std::string error;
};

std::string Frame(const std::string& body) {
  // Nothing is added here, not even terminate, which is how NoTerminate can do without it. For an
  // empty string body[0] is defined and is a null character, so an empty body would give a plain
  // copy of __in to __out.
  if (body[0] == '[') return body;
  return absl::StrCat("[a]\n!visa\n", body[0] == '.' ? body : "",
                      "input t0 <- __in[x][y][0];\n",
                      body[0] == '.' ? "" : body,
                      "output __out[x][y][0] <- t0;\nterminate;\n");
}

// Copies the setting as it is written, so a text value has to bring its own quotes, as in
// enforce_padding_method="__in". The result begins with ., which makes Frame treat it as header
// lines, also when two are joined as in ProcessorWantedTwice. An entry that needs an option and
// its own instructions writes the whole program and puts the option behind !visa.
std::string Option(const std::string& setting) {
  // The line break at the end lets options be joined and lets instructions follow directly.
  return absl::StrCat(".property __translator_option_", setting, "\n");
}

std::string Stage(const std::string& name, const std::string& body) {
  return absl::StrCat("[", name, "]\n!visa\n", body, "terminate;\n");
}

std::string Repeat(int count, const std::string& lines) {
  std::string all;
  for (int i = 0; i < count; ++i) all += lines;
  return all;
}

// Makes a loop that reads each of count predicates before it writes it again. In the first round
// p3 comes from the slt in front of the loop, and in later rounds from the round before. All
// predicates thus hold a value that is still needed when a round ends, so no two can share a
// register. The entry that calls this with 12 expects the advice to keep conditions as numbers.
std::string ChangeConditionsInLoop(int count) {
  std::string before, inside;
  for (int i = 0; i < count; ++i) {
    // For 12 predicates the limits are 0, 99, 198 and so on up to 1089, so no two of these
    // comparisons are the same and could be merged into one.
    absl::StrAppend(&before, "slt p", i, " <- t0, ", 99 * i, ";\n");
    // sel has to stand in front of slt. The other way round, each round would write the predicate
    // before reading it, and nothing would have to be kept from one round to the next. Except for
    // p0, where both are 0, the limits also differ from those in front of the loop.
    absl::StrAppend(&inside, "sel t1 <- p", i, ", 3, 0;\nadd t0 <- t0, t1;\n",
                    "slt p", i, " <- t0, ", 88 * i, ";\n");
  }
  // The end of a loop is not part of it, so 0, 3, 1 means the rounds 0, 1 and 2. It takes more
  // than one round for a predicate to be carried over at all.
  return before + "loop st0 <- 0, 3, 1;\n" + inside + "endloop;\n";
}

// Each entry becomes a test of its own, so their order has no effect on the results. Apart from
// its mistake a program should be right, or another error may be logged in place of the expected
// one. Some numbers lie just beyond a limit: DistantRows keeps st0 between -128 and 128, which is
// 256 rows apart where 255 are allowed, and in HistogramOfMoreBinsThanStagesShare the and with 255
// leaves 256 components, again one too many.
std::vector<Mistake> GetMistakes() {
  return {
      // Words and signs.
      {"UnknownInstruction", "frobnicate t0 <- t0;\n", "Line 4"},
      {"NoSemicolon", "add t0 <- t0, 1\n", "Line 5"},
      {"ArrowTheOtherWay", "add t0 -> t0, 1;\n", "Line 4"},
      {"NumberOf17Bits", "min t0 <- t0, 70000;\n",
       "70000 needs more than 16 bits in min.b16 t0 <- t0, 70000 (line 4)"},
      {"NumberOf33Bits", "max.b32 t0 <- t0, 5000000000;\n",
       "5000000000 needs more than 32 bits"},
      {"PixelOf17Bits", "output __out2[x][y][0] <- 70000;\n",
       "70000 needs more than 16 bits"},
      {"RoundsOf17Bits",
       "loop st0 <- 0, 70000, 1;\nadd t0 <- t0, 1;\nendloop;\n",
       "70000 needs more than 16 bits in loop.b16 st0 <- 0, 70000, 1"},
      {"NamedNumberOf17Bits",
       "[a]\n!visa\n.set __k=70000\ninput t0 <- __in[x][y][0];\n"
       "min t0 <- t0, __k;\noutput __out[x][y][0] <- t0;\nterminate;\n",
       "70000 needs more than 16 bits in min.b16 t0 <- t0, __k (line 5)"},
      {"FractionForAPixel", "output __out[x][y][0] <- 1.5;\n",
       "A fraction for output"},
      {"FractionOfRounds",
       "loop st0 <- 0, 1.5, 1;\nadd t0 <- t0, 1;\nendloop;\n",
       "A fraction for loop"},
      {"FractionForAnInteger", "shr t0 <- t0, 1.5;\n", "Line 4"},
      {"FractionAsALimit", "min t0 <- t0, 1.0;\n", "A fraction for min"},
      {"ReadOnly", "add x <- t0, 1;\n", "Line 4: x cannot be written"},

      // Operands.
      {"NoArrow", "add st0, st1, st2;\n", "(line 4)"},
      {"TooFewInputs", "add t0 <- t0;\n", "(line 4)"},
      {"TooFewOutputs", "dmadnw t0 <- t0, t0, t0;\n", "dmadnw"},
      {"OperandsForNothing", "nop t0;\n", "(line 4)"},
      {"DumpWithoutAnArrow", "dump \"t0=\", t0;\n",
       "No arrow, as in dump <- t0, in dump.b16 \"t0=\", t0 (line 4)"},
      {"ThreeFactors", "mul t0 <- t0, 3, 5;\n", "Too many inputs"},
      {"CarryOfSeveralSums", "slt p0 <- t0, 9;\nadd.ci t0 <- t0, 3, 5, p0;\n",
       "Too many inputs"},
      {"SaturatedProduct", "mul.sat.f4 t0 <- t0, 90;\n",
       "(line 4). Only add and sub know .sat"},
      {"SaturatedDifference", "absd.s.sat t0 <- t0, -32700;\n",
       "(line 4). Only add and sub know .sat"},
      {"SaturatedPixel", "output.sat.b8 __out[x][y][0] <- t0;\n",
       "A suffix that only arithmetic knows in output.sat.b8 __out"},
      {"PredicateAmongNumbers", "slt p0 <- t0, 9;\nadd t0 <- t0, 3, p0;\n",
       "Too many inputs"},
      {"NobodyWritesRegister", "add t0 <- t0, t5;\n", "(line 4)"},
      {"ScalarForALane", "add st0 <- t0, 1;\nadd t0 <- t0, st0;\n", "(line 4)"},
      {"ScalarForConvertedLanes",
       "i2f.s t1 <- x;\nf2i.s st0 <- t1;\nadd t0 <- t0, st0;\n",
       "One register for all pixels in f2i.s.b16 st0 <- t1 (line 5)"},
      {"ScalarForLookups",
       "and t1 <- x, 7;\nlut st0 <- __lut, t1;\nadd t0 <- t0, st0;\n",
       "One register for all pixels in lut.b16 st0 <- __lut, t1 (line 5)"},
      {"ScalarPredicateForAWord", "ldc sp0 <- __k, 0;\nsel t0 <- sp0, t0, 1;\n",
       "A number as a predicate in ldc.b16 sp0 <- __k, 0 (line 4)"},
      {"PredicateForANumber", "add p0 <- t0, 1;\nsel t0 <- p0, t0, 1;\n",
       "(line 4)"},
      {"DivisionByZero", "div t0 <- t0, 0;\n", "(line 4)"},
      {"DivisionByWhatIsZero", "mov t1 <- 0;\ndiv t0 <- t0, t1;\n", "(line 5)"},
      {"ImageForANumber", "add t0 <- __in, t0;\n", "(line 4)"},
      {"TableWithoutAName", "lut t0 <- t0, 3;\n",
       "No name of an image or a memory in lut.b16 t0 <- t0, 3 (line 4)"},
      {"ImageForAPlaceInMemory", "store __memory, __in <- t0;\n", "(line 4)"},
      {"PixelsForAPredicate",
       "input p0 <- __in[x][y][0];\nsel t0 <- p0, 1, t0;\n", "(line 4)"},
      {"NoSuchParameter", "add t0 <- t0, __gain;\n",
       "a: __gain in line 4. .set __gain=0 null[-1] declares"},
      {"Pair", "add&shl t0, t1 <- t0, 4, t0, 3;\n", "A pair"},
      {"NumberOfTheCompiler", "add t0 <- t0, patch0;\n",
       "patch0, which only the compiler fills, in add.b16 t0 <- t0, patch0 "
       "(line 4)"},
      {"TwoEntriesOfATable", "lut t0, t1 <- __table, t0;\nadd t0 <- t0, t1;\n",
       "Not one result in lut.b16 t0, t1 <- __table, t0 (line 4)"},
      {"TwoNumbersForAPixel", "output __out[x][y][0] <- t0, 5;\n",
       "Too many inputs in output.b16 __out"},
      {"CarryForNobody", "add.co t0, pnull <- t0, 1;\n",
       "No register for a result in add.co.b16 t0, pnull <- t0, 1 (line 4)"},
      {"TableAsALateNumber",
       Stage("a",
             ".set __table=0 null[-1]\ninput t0 <- __in[x][y][0];\n"
             "lut t0 <- __table, t0;\noutput __out[x][y][0] <- t0;\n"),
       "__table, which .set makes a number, in lut.b16 t0 <- __table, t0 (line "
       "5)"},
      {"IndexBelow0", "sub.s t1 <- t0, 9;\nlut t0 <- __table, t1;\n",
       "The index of __table in line 5 may be below 0. max.s t0 <- t0, 0"},
      {"MemoryThatTakesAll",
       "loop st0 <- 0, 128, 1;\nstore __memory, st0 <- t0;\nendloop;\n"
       "load t0 <- __memory, 5;\n",
       "Memory __memory takes 128 of 128 entries of memory, and images need "
       "some, too"},
      {"TooFewInputsForHalves", "dadd t0 <- t0;\n", "Too few inputs"},
      {"OperationOfSimulators", "dadd t0 <- t0, t0;\n",
       "does not contain name dadd in dadd.b16"},
      {"SumInAMemory",
       "store __memory, 0 <- t0;\ndaadd t0, __memory, 0 <- 1;\n",
       "in place of load, add and store, in daadd.b16 t0, __memory, 0 <- 1 "
       "(line 5)"},
      {"OutputWhereOthersWrite",
       Stage("a",
             "input t0 <- __in[x][y][0];\nloop.s st0 <- -1, 2, 1;\n"
             "output __out[x+st0][y][0] <- t0;\nendloop;\n"),
       "(line 5). In a loop from 0 to 2, [x*2+st0] would do"},
      {"PairOfNothing", "mul.terminate t0 <- t0, 7;\n", "(line 4)"},
      {"NothingOnTheProcessor",
       "loop st0 <- 0, 3, 1;\nmulhi.b32 t0 <- t0, st0;\nendloop;\n",
       "(line 5)"},
      {"MoreThan16BitsAllow", "mulhi.b32 t0 <- t0, x;\n",
       "(line 4). It only goes with 16 bits"},
      {"LessThan16BitsAllow", "clz.b8 t0 <- t0;\n",
       "(line 4). It doesn't go with 8 bits"},
      {"MoreThan32Bits", "add.b64 t0 <- t0, 1;\n", "More than 32 bits"},
      {"NewerProcessorsOnly", "slt p0 <- t0, 9;\nsatu t0 <- p0, t0;\n",
       "(line 5) requires the Pelmar extended ISA"},
      {"FloatsThatNobodyKnows",
       "mov.s t1 <- t0;\ni2f.s.b32 t1 <- t1;\nmaxfp.b32 t1 <- t1, 1.5f;\n"
       "f2i.s t0 <- t1;\n",
       "Don't know how to emulate maxfp.b32"},
      {"FloatOfAnUnsignedNumber", "i2f.s.b32 t1 <- t0;\nf2i.s t0 <- t1;\n",
       "What it reads must have a sign"},
      {"HalfFloatForAFloat",
       "i2f.s.b16 t1 <- t0;\naddfp.b32 t1 <- t1, t1;\nf2i.s t0 <- t1;\n",
       "t1, a float of 16 bits from line 4, as a float of 32 bits in "
       "addfp.b32"},
      {"HalfFloatForAFloatInAConversion",
       "i2f.s.b16 t1 <- t0;\nf2i.s t0 <- t1, 32;\n", "(line 5)"},
      {"PredicateForAFloat",
       "mov.s t1 <- t0;\ni2f.s t1 <- t1;\nslt p0 <- t0, 9;\n"
       "addfp t1 <- t1, p0;\nf2i.s t0 <- t1;\n",
       "p0, a predicate, as a float of 16 bits"},
      {"IntegerForAFloat", "mulfp.b32 t1 <- t0, 1.5f;\nf2i.s t0 <- t1;\n",
       "t0, an integer from line 3, as a float of 32 bits"},
      {"NumberOfTheHostForAFloat",
       Stage("a",
             ".set __gain=0 null[-1]\ninput.s t0 <- __in[x][y][0];\n"
             "i2f.s t0 <- t0;\nmulfp t0 <- t0, __gain;\nf2i.s t0 <- t0;\n"
             "output __out[x][y][0] <- t0;\n"),
       "__gain, an integer, as a float in mulfp.b16 t0 <- t0, __gain (line 6). "
       "i2f.s converts it"},
      {"FloatForAnInteger", "i2f.s.b32 t1 <- t0;\nadd t0 <- t1, t0;\n",
       "t1, a float of 32 bits from line 4, as an integer"},
      {"IntegerForAFloatOfTheNextRound",
       "mov.s t1 <- t0;\ni2f.s t1 <- t1;\nloop.s st0 <- 0, 3, 1;\n"
       "f2i.s t0 <- t1;\nmov.s t1 <- t0;\nendloop;\n",
       "An integer from line 8 as a float in f2i.s.b16 t0 <- t1, 16 (line 7)"},
      {"FloatForAnIntegerOfTheNextRound",
       "mov.s t1 <- t0;\nloop.s st0 <- 0, 3, 1;\nadd.s t0 <- t0, t1;\n"
       "i2f.s t1 <- t0;\nendloop;\n",
       "A float from line 7 as an integer in add.s.b16 t0 <- t0, t1 (line 6)"},
      {"FloatForRounds",
       "i2f.s st0 <- __early;\nloop st1 <- 0, st0, 1;\nadd t0 <- t0, st1;\n"
       "endloop;\n",
       "st0, a float of 16 bits from line 4, as an integer in loop"},
      {"FloatAmongIntegers",
       "i2f.s.b32 t1 <- t0;\nsel.b32 t1 <- pt, t1, 1.5f;\nf2i.s t0 <- t1;\n",
       "t1, a float of 32 bits from line 4, as an integer (sel.fp takes "
       "floats) in sel"},
      {"FloatForAPixel", "i2f.s.b16 t0 <- t0;\n", "(line 5)"},
      {"SumOfFloats",
       Stage("a",
             "input.s t0 <- __in[x][y][0];\ni2f.s.b32 t0 <- t0;\n"
             "aaddfp.b32 __out[x/4][y/4][0] <- t0;\n"),
       "(line 5). i2f.s makes floats; images and memories have none"},
      {"ImageOfFloats",
       Stage("a",
             "input.fp.b32 t0 <- __in[x][y][0];\naddfp.b32 t0 <- t0, 1.5f;\n"
             "f2i.s t0 <- t0;\noutput __out[x][y][0] <- t0;\n"),
       "(line 3). Images and memories have no floats"},
      {"OutputOfFloats",
       Stage("a",
             "input.s t0 <- __in[x][y][0];\ni2f.s.b32 t0 <- t0;\n"
             "output.fp.b32 __out[x][y][0] <- t0;\n"),
       "Images and memories have no floats"},
      {"WholeNumberForAFloat",
       "i2f.s.b32 t1 <- t0;\nmulfp.b32 t1 <- t1, 5;\nf2i.s t0 <- t1;\n",
       "5 is not a float of 32 bits, like 1.0f (1.0 has 16 bits), in "
       "mulfp.b32"},
      {"ShortFloatByAName",
       Stage("a",
             ".set __gain=1.5\ninput.s t0 <- __in[x][y][0];\n"
             "i2f.s.b32 t0 <- t0;\n"
             "mulfp.b32 t0 <- t0, __gain;\nf2i.s t0 <- t0;\n"
             "output __out[x][y][0] <- t0;\n"),
       "15872 is not a float of 32 bits, like 1.0f"},
      {"NumberBelow0ForAFloat",
       "i2f.s.b32 t1 <- t0;\nmulfp.b32 t1 <- t1, -2;\nf2i.s t0 <- t1;\n",
       "-2 is not a float of 32 bits"},
      {"FloatOfANumberOfTooManyBits",
       "i2f.s.b32 t1 <- t0, 128;\nf2i.s t0 <- t1;\n",
       "A number of 128 bits in i2f.s.b32"},
      {"HalfNumberForAFloat",
       "i2f.s.b32 t1 <- t0;\nmulfp.b32 t1 <- t1, 1.5;\nf2i.s t0 <- t1;\n",
       "(line 5)"},

      // Blocks.
      {"NoTerminate",
       "[a]\n!visa\ninput t0 <- __in[x][y][0];\n"
       "output __out[x][y][0] <- t0;\n",
       "terminate"},
      {"TwoTerminates", "terminate;\n", "(line 5)"},
      {"EndloopAlone", "endloop;\n", "(line 4)"},
      {"LoopAlone", "loop st0 <- 0, 3, 1;\n", "(line 4)"},
      {"TooManyBlocksInBlocks",
       "slt sp0 <- 3, 5;\n" + Repeat(501, "if <- sp0;\n") +
           Repeat(501, "endif;\n"),
       "More than 500 blocks around each other in if.b16 <- sp0 (line 505)"},
      {"LoopsThatShareACounter",
       "loop st0 <- 0, 5, 1;\nloop st0 <- 0, 3, 1;\nadd t0 <- t0, 1;\n"
       "endloop;\nendloop;\n",
       "The counter of the loop around it in loop.b16 st0 <- 0, 3, 1 (line 5)"},
      {"TooLongAProgram", Repeat(5000, "add t0 <- t0, x;\nxor t0 <- t0, 3;\n"),
       "instructions, and processors have room for 4096"},
      {"TwoConditions",
       "slt sp0 <- 3, 5;\nif <- sp0, sp0;\nadd t0 <- t0, 1;\nendif;\n",
       "Too many inputs"},
      {"EndloopWithACounter",
       "loop st0 <- 0, 3, 1;\nadd t0 <- t0, st0;\nendloop <- st0;\n",
       "Operands without a use in endloop"},
      {"LoopClosedByEndif", "loop st0 <- 0, 3, 1;\nendif;\n", "(line 4)"},
      {"EndlessLoop", "loop st0 <- 0, 3, 0;\nadd t0 <- t0, 1;\nendloop;\n",
       "(line 4)"},
      {"PreambleBehindTheBeginning",
       "loop st0 <- 0, 3, 1;\nif <- __preamble;\nstore __memory, 0 <- 7;\n"
       "endif;\nendloop;\nload t0 <- __memory, 0;\n",
       "Instructions before preamble block aren't expected/supported in "
       "if.b16 <- __preamble (line 5)"},
      {"LoopThatCountsDown",
       "loop.s st0 <- 3, 10, -1;\nadd t0 <- t0, st0;\nendloop;\n",
       "Rounds that are counted down (count up, and subtract), in "
       "loop.s.b16 st0 <- 3, 10, -1"},
      {"LoopThatCountsDownToARegister",
       "ldc st1 <- __k, 0;\nloop st0 <- 3, st1, -1;\nadd t0 <- t0, st0;\n"
       "endloop;\n",
       "Rounds that are counted down"},
      {"ImageOfALoopWithoutRounds",
       Stage("a",
             "input t0 <- __in[x][y][0];\nloop st0 <- 1, 1, 1;\n"
             "output __out[x][y][0] <- t0;\nendloop;\n"),
       "Only a loop that never runs writes __out (line 5)"},
      {"ImageOfALoopWithoutRoundsOnceOthersAreGone",
       Stage("a",
             "input t0 <- __in[x][y][0];\nmov st0 <- 9;\nand st1 <- st0, 3;\n"
             "loop.b32 st2 <- 2, st1, 2;\noutput __out[x][y][0] <- t0;\n"
             "endloop;\n"
             "loop.s st3 <- -2, -2, 1;\nmov st4 <- 1;\n"
             "loop st5 <- st4, 2, 1;\nmov st0 <- 1;\nendloop;\nendloop;\n"),
       "Only a loop that never runs writes __out (line 7)"},
      {"ImageOfALoopWithoutRoundsIn16Bits",
       Stage("a",
             ".set __k=0 null[-1]\ninput t0 <- __in[x][y][0];\n"
             "mul.b32 st0 <- __k, 65536;\nloop st1 <- 0, st0, 1;\n"
             "output __out[x][y][0] <- t0;\nendloop;\n"),
       "Only a loop that never runs writes __out in a"},
      {"LoopOfALane", "loop t1 <- 0, 3, 1;\nadd t0 <- t0, t1;\nendloop;\n",
       "(line 4)"},
      {"ConditionOfANumber",
       "ldc st0 <- __k, 0;\nif <- st0;\nadd t0 <- t0, 1;\nendif;\n",
       "A number as a condition in if.b16 <- st0 (line 5)"},
      {"ConditionOfANamedNumber",
       Stage("a",
             ".set __on=1\ninput t0 <- __in[x][y][0];\nif <- __on;\n"
             "add t0 <- t0, 1;\nendif;\noutput __out[x][y][0] <- t0;\n"),
       "A number as a condition in if.b16 <- __on (line 5)"},
      {"ConditionOfALane",
       "slt p0 <- t0, 5;\nif <- p0;\nadd t0 <- t0, 1;\nendif;\n", "(line 5)"},
      {"ConditionWithoutAnArrow",
       "slt sp0 <- 3, 5;\nif sp0;\nadd t0 <- t0, 1;\nendif;\n",
       "No condition, as in if <- sp0, in if.b16 sp0 (line 5)"},
      {"MoreConditionsThanALoopCanChange", ChangeConditionsInLoop(12),
       "Conditions can wait as numbers: sel t1 <- p0, 1, 0 keeps one"},

      // Images and memories.
      {"DistantRows",
       Stage("a",
             ".set __d=0 null[-1]\nmax.s st0 <- __d, -128;\n"
             "min.s st0 <- st0, 128;\ninput t0 <- __in[x][y+st0][0];\n"
             "output __out[x][y][0] <- t0;\n"),
       "more than 255 rows apart"},
      {"RepetitionWithinAPosition",
       Stage("a", Option("enforce_padding_method=\"__in:repeat_image\"") +
                      "input t0 <- __in[x*5][y][0];\n"
                      "output __out[x][y][0] <- t0;\n"),
       "in steps that don't go into them"},
      {"RepetitionAtAFraction",
       Stage("a", Option("enforce_padding_method=\"__in:repeat_image\"") +
                      "input t0 <- __in[(x*3+0)/2][y][0];\n"
                      "output __out[x][y][0] <- t0;\n"),
       "a reads __in, which repeats itself, at another ratio"},
      {"ReflectionWithinAPosition",
       Stage("a", Option("enforce_padding_method=\"__in:mirror_image\"") +
                      "input t0 <- __in[x*2+-1][y][0];\n"
                      "output __out[x][y][0] <- t0;\n"),
       "a reads __in, whose edges are mirrored, at another ratio"},
      {"ReflectionOfAReflection",
       Stage("a", Option("enforce_padding_method=\"__in:mirror_image\"") +
                      "input t0 <- __in[x][y+-49][0];\n"
                      "output __out[x][y][0] <- t0;\n"),
       "a reads too far beside __in, whose mirrored edges have 64 columns and "
       "48 rows"},
      {"NoSuchImage", "input t0 <- __inn[x][y][0];\n", "__inn"},
      {"NoSuchComponent", "input t0 <- __in[x][y][1];\n",
       "__in has no component 1 for input.b16 t0 <- __in, x, 1, 0, 1, y, 1, 0, "
       "1, 1 (line 4). The host's image has 1"},
      {"NoSuchComponentBesideOneThatLanesChoose",
       "and t1 <- t0, 0;\ninput t1 <- __in[x][y][t1];\n"
       "input t2 <- __in[x][y][4097];\nadd t0 <- t1, t2;\n",
       "__in has no component 4097 for input.b16 t2"},
      {"NoSuchComponentInALoop",
       "loop st0 <- 0, 3, 1;\ninput t1 <- __in[x][y][st0];\n"
       "add t0 <- t0, t1;\nendloop;\n",
       "__in has no component 1"},
      {"OutputsAtTwoPlaces", "output __out[x+1][y][0] <- t0;\n",
       "Outputs at two places"},
      {"OutputsOfTwoPositions",
       Stage(
           "a",
           "input t0 <- __in[x][y][0];\noutput __out[x*2+1][y][0] <- t0;\n"
           "output __out[x*2][y][0] <- 1;\noutput __out[x*2+2][y][0] <- 2;\n"),
       "Outputs at two places"},
      {"SumsWithoutRoom",
       "[a]\n!visa\n.property __translator_option_reduction_input_width=512\n"
       "input t0 <- __in[x][y][0];\naadd __out[x/16][y/32][0] <- t0;\n"
       "terminate;\n",
       "reduction_input_width"},
      {"SumsOfUnknownWidth",
       Stage("a",
             "input t0 <- __in[x][y][0];\naadd __out[x/16][y/32][0] <- t0;\n"),
       "write .property __translator_option_reduction_input_width=640 above "
       "aadd"},
      {"SumsOfOddCells",
       Stage("a",
             "input t0 <- __in[x][y][0];\naadd __out[x/18][y/16][0] <- t0;\n"),
       "a: Cells that aren't 1, 2, 4, 8 or a multiple of 16 pixels wide and "
       "high, in aadd"},
      {"TooManySums",
       Stage("a", Option("reduction_input_width=512") +
                      "input t0 <- __in[x][y][0];\nand t1 <- t0, 7;\n"
                      "aadd __a[x/4][y/32][t1] <- t0;\n") +
           Stage("b",
                 "input t0 <- __a[x][y][7];\noutput __out[x][y][0] <- t0;\n"),
       "__a needs 272 sums at once, and there is memory for 128 in aadd.b16 "
       "__a"},
      {"HistogramOfAllNumbers",
       Stage("a",
             "input t0 <- __in[x][y][0];\naadd __a[x/16][y/16][t0] <- 1;\n") +
           Stage("b",
                 "input t0 <- __a[x][y][7];\noutput __out[x][y][0] <- t0;\n"),
       "Something like and t0 <- t0, 15 limits the components"},
      {"HistogramOfMoreBinsThanStagesShare",
       Stage("a",
             "input t0 <- __in[x][y][0];\nand t0 <- t0, 255;\n"
             "aadd __a[x/16][y/16][t0] <- 1;\n") +
           Stage("b",
                 "input t0 <- __a[x/16][y/16][255];\noutput __out[x][y][0] <- "
                 "t0;\n"),
       "__a has 256 components of 16 bits, and images between stages can have "
       "255"},
      {"HistogramWithoutRoomOnTheHost",
       Stage("a",
             "input t0 <- __in[x][y][0];\nand t1 <- t0, 7;\n"
             "aadd __out[x/16][y/16][t1] <- 1;\n"),
       "__out has no component 1"},
      {"SumsAtALargerScale",
       Stage("a", "input t0 <- __in[x][y][0];\naadd __out[x*2][y][0] <- t0;\n"),
       "Sums at larger scales than [x] in aadd.b16 __out"},
      {"SumsForOthers",
       Stage("a",
             "input t0 <- __in[x][y][0];\nand t1 <- t0, 3;\n"
             "aadd __out[(x+t1)/4][y/4][0] <- t0;\n"),
       "An offset that is only known when the program runs, which input can "
       "have, in aadd.b16 __out"},
      {"SumsOfPartsOfCells",
       "[a]\n!visa\ninput t0 <- __in[x][y][0];\n"
       "aadd __out[(x+4)/8][y/8][0] <- t0;\nterminate;\n",
       "multiples of their size"},
      {"ComponentOfALane", "output __out[x][y][t0] <- t0;\n", "(line 4)"},
      {"ComponentOfALaneAtAFraction",
       Stage("a",
             "input t0 <- __in[(x*2+0)/3][y][0];\nand t1 <- t0, 1;\n"
             "input t0 <- __in[(x*2+0)/3][y][t1];\n"
             "output __out[x][y][0] <- t0;\n"),
       "at a fraction that needs a stage of its own, in input.b16 t0 <- __in, "
       "x, 2,"},
      {"AnyComponent", "input t0 <- __in[x][y][t0];\n",
       "Lanes choose among 65536 components, and not among 64, in input.b16 t0 "
       "<- __in"},
      {"OwnOutput", "input t1 <- __out[x+-1][y][0];\nadd t0 <- t0, t1;\n",
       "The stage's own output __out, which only others can read, in input.b16 "
       "t1"},
      {"OffsetThatIsNeverSmall",
       "ldc st0 <- __k, 0;\nadd.sat st1 <- st0, 65534;\n"
       "input t0 <- __in[x][y+st1][0];\n",
       "An offset beyond any image in input.b16 t0 <- __in, x, 1, 0, 1, y, 1, "
       "st1, 1, 0 (line 6)"},
      {"AnyOffset",
       Stage("a",
             ".set __near=0 null[-1]\ninput t0 <- __in[x+__near][y][0];\n"
             "output __out[x][y][0] <- t0;\n"),
       "(line 4). Something like max.s st0 <- st0, -8 and min.s st0"},
      {"OffsetThatGrows",
       "mov st1 <- 0;\nloop st0 <- 0, 3, 1;\ninput t1 <- __in[x+st1][y][0];\n"
       "add t0 <- t0, t1;\nadd st1 <- st1, 2;\nendloop;\n",
       "Something like max.s st0 <- st0, -8 and min.s st0"},
      {"AnyOffsetOfALane", "input t0 <- __in[x+t0][y][0];\n",
       "(line 4). Lanes choose among few pixels; something like max.s"},
      {"AnyFractionOfALane",
       Stage("a",
             "and t0 <- x, 4095;\ninput t0 <- __in[(x*5000+t0)/4096][y][0];\n"
             "output __out[x][y][0] <- t0;\n"),
       "something like and t0 <- t0, 3840, which leaves 16 of 4096 fractions,"},
      {"ColumnForARow", "input t0 <- __in[y][x][0];\n", "(line 4)"},
      {"ColumnWithoutPosition", "input t0 <- __in[0][y][0];\n", "(line 4)"},
      {"OffsetOutOfRange", "input t0 <- __in[x+70000][y][0];\n", "(line 4)"},
      {"DivisorZero", "input t0 <- __in[(x*3+0)/0][y][0];\n", "(line 4)"},
      {"DivisorOf31Bits", "input t0 <- __in[x/2147483647][y][0];\n",
       "(line 4)"},
      {"ScaleZero", "input t0 <- __in[x*0][y][0];\n", "(line 4)"},
      {"ScaleWithAFraction", "input t0 <- __in[x*1.5][y][0];\n",
       "Line 4: syntax error: [x*1.5] is no place like [x+-1], [x*2+st0], "
       "[x/2]"},
      {"ScaleOfALargeFraction",
       Stage("a",
             "input t0 <- __in[(x*17+0)/2][y][0];\noutput __out[x][y][0] <- "
             "t0;\n"),
       "A fraction above 6, which takes two stages,"},
      {"ScaleBeyondTheSheets",
       Stage("a",
             "input t0 <- __in[x*33][y][0];\noutput __out[x][y][0] <- t0;\n"),
       "More than 32 elements along an axis"},
      {"TooManyElements",
       Stage(
           "a",
           "input t0 <- __in[x*16][y*16][0];\noutput __out[x][y][0] <- t0;\n"),
       "More than 64 elements for each position"},
      {"TooManyElementsAtAFraction",
       Stage("a",
             "input t0 <- __in[x*32][(y*3+1)/2][0];\n"
             "output __out[x][y][0] <- t0;\n"),
       "More than 16 elements for each position at a fraction, which takes two "
       "stages, in input.b16 t0 <- __in, x, 32,"},
      {"FarNeighboursAtAFraction",
       Stage("a",
             "input t0 <- __in[x][(y*3+0)/2][0];\n"
             "input t1 <- __in[x][(y*3+-4095)/2][0];\nadd t0 <- t0, t1;\n"
             "output __out[x][y][0] <- t0;\n"),
       "Too far apart from others of __in, at a fraction: input"},
      {"TwoRatios", "input t1 <- __in[x][y*2][0];\nadd t0 <- t0, t1;\n",
       "__in at two ratios, this and that of line 3 (each needs an image of "
       "its own, such as a copy that another stage writes), in input.b16 t1 <- "
       "__in, x, 1, 0, 1, y, 2,"},
      {"MirroredNeighbour", "input.flip_x t0 <- __in[x+1][y][0];\n",
       "An offset in mirrored blocks in input.b16.flip_x t0 <- __in"},
      {"MirroredThird", "input.flip_x t0 <- __in[(x+0)/3][y][0];\n",
       "A fraction in mirrored blocks in input.b16.flip_x t0 <- __in"},
      {"MirroredAndNot",
       "input.flip_x t1 <- __in[x][y][0];\nadd t0 <- t0, t1;\n",
       "__in mirrored otherwise than in line 3 (another stage can write a "
       "mirrored copy), in input.b16.flip_x t1 <- __in"},
      {"OneRatioInOtherNumbersWithARegister",
       "loop st0 <- 0, 3, 1;\ninput t1 <- __in[(x*2+st0)/2][y][0];\n"
       "add t0 <- t0, t1;\nendloop;\n",
       "__in at two ratios, or as [x] and [(x*2+st0)/2], in input.b16 t1 <- "
       "__in"},
      {"ZoomOfTheHostBesideAnotherRatio",
       "ldc st0 <- __zoom, 0;\nmax st0 <- st0, 4096;\nmin st0 <- st0, 8192;\n"
       "input t1 <- __in[(x*st0+0)/4096][y][0];\nadd t0 <- t0, t1;\n",
       "(line 7). Each ratio needs an image of its own, such as a copy that "
       "another stage writes"},
      {"OutputAtAFraction", "output __out1[(x*3+0)/2][y][0] <- t0;\n",
       "A fraction, which only input knows, in output.b16 __out1, x, 3, 0, 2,"},
      {"AnyComponentOfAnOutput",
       Stage("a",
             ".set __count=0 null[-1]\ninput t0 <- __in[x][y][0];\n"
             "loop st0 <- 0, __count, 1;\noutput __out[x][y][st0] <- t0;\n"
             "endloop;\n"),
       "(line 6). Something like min st0 <- st0, 3 in front of it"},
      {"SheetsThatBeginWithinElements",
       Stage("a",
             ".property __start_address_alignment_x=16\n"
             ".property __start_address_alignment_y=16\n"
             ".property __start_address_alignment_x_offset=0\n"
             ".property __start_address_alignment_y_offset=4\n"
             "input t0 <- __in[x][y][0];\noutput __out[x][y/8][0] <- t0;\n"),
       "a: Sheets that begin within blocks of 1 x 8 positions"},
      {"SheetsThatBeginWithinMirroredBlocks",
       Stage(
           "a",
           ".property __start_address_alignment_x=16\n"
           ".property __start_address_alignment_y=16\n"
           ".property __start_address_alignment_x_offset=8\n"
           ".property __start_address_alignment_y_offset=0\n"
           "input.flip_y t0 <- __in[x][y][0];\noutput __out[x][y][0] <- t0;\n"),
       "a: Sheets that begin within blocks of 16 x 16 positions"},
      {"ElementsOfThreePositions",
       Stage("a",
             "input t0 <- __in[x/3][y][0];\noutput __out[x/3][y][0] <- t0;\n"),
       "Elements that 3 x 1 positions share, and not 1, 2, 4, 8 or more"},
      {"ScaleOfALane", "input t0 <- __in[x*x][y][0];\n",
       "A scale that differs from pixel to pixel in input.b16 t0 <- __in, x, "
       "x, 0, 1, y, 1, 0, 1, 0 (line 4)"},
      {"ImageAsMemory", "load t1 <- __in, 0;\nadd t0 <- t0, t1;\n", "__in"},
      {"WordOfALane", "ldc t1 <- __k, t0;\nadd t0 <- t0, t1;\n",
       "A word that differs from pixel to pixel, which only lut reads, in "
       "ldc.b16 t1 <- __k, t0 (line 4)"},
      {"TableFromBelow0",
       "loop.s st0 <- -2, 3, 1;\nldc st1 <- __taps, st0;\n"
       "add t0 <- t0, st1;\nendloop;\n",
       "The first index of __taps is -2: something like add.s st0 <- st0, 2"},
      {"TableFromBelow0BesideAnotherStage",
       Stage("a",
             "input t0 <- __in[x][y][0];\nldc st1 <- __taps, 2;\n"
             "add t0 <- t0, st1;\noutput __mid[x][y][0] <- t0;\n") +
           Stage("b",
                 "input t0 <- __mid[x][y][0];\nloop.s st0 <- -1, 3, 1;\n"
                 "ldc st1 <- __taps, st0;\nadd t0 <- t0, st1;\nendloop;\n"
                 "output __out[x][y][0] <- t0;\n"),
       "The first index of __taps is -1"},
      {"TableThatLeavesNoRoomForParameters",
       Stage("a",
             ".set __late=0 null[-1]\ninput t0 <- __in[x][y][0];\n"
             "and st0 <- __late, 1023;\nldc.b32 st1 <- __k, st0;\n"
             "add t0 <- t0, st1;\noutput __out[x][y][0] <- t0;\n"),
       "No memory for the parameters of a beside its tables for ldc"},
      {"TooLargeATable", "lut t1 <- __lut, t0;\nadd t0 <- t0, t1;\n",
       "__lut in line 4 (8192). The table __lut has an entry for each index: "
       "and t0 <- t0, 255 limits them. .partition __lut /2,1 halves its room"},
      {"TooLargeATableOfTwoPartitions",
       Stage("a",
             ".partition __lut /2,1\ninput t0 <- __in[x][y][0];\n"
             "shr t0 <- t0, 5;\nlut t0 <- __lut, t0;\n"
             "output __out[x][y][0] <- t0;\n"),
       ".partition __lut /4,1 halves its room"},
      {"TooLargeAMemory",
       "loop st0 <- 0, 200, 1;\nstore __memory, st0 <- t0;\nendloop;\n"
       "loop st0 <- 0, 200, 1;\nload t0 <- __memory, st0;\nendloop;\n",
       "__memory in line 8 needs 200 elements of memory for each pixel, and "
       "there are 128"},
      {"MemoryWithoutALength",
       Stage("a",
             ".set __count=0 null[-1]\ninput t0 <- __in[x][y][0];\n"
             "loop st0 <- 0, __count, 1;\nstore __memory, st0 <- t0;\n"
             "endloop;\nload t0 <- __memory, 2;\n"
             "output __out[x][y][0] <- t0;\n"),
       "The memory __memory has an element for each index: and st0 <- st0, 15 "
       "limits them"},
      {"TableAsConstants",
       "lut t1 <- __k, 3;\nldc st0 <- __k, 2;\nadd t0 <- t1, st0;\n",
       "__k as constants for ldc, which is a table for lut in line 4 and needs "
       "another name, in ldc.b16 st0"},
      {"RegisterThatNothingWrites", "add t0 <- t0, t7;\n",
       "t7, which nothing has written, in add.b16 t0 <- t0, t7 (line 4)"},
      {"RegisterWrittenLater",
       "loop.s st0 <- 0, 3, 1;\nadd t0 <- t0, t7;\nendloop;\nmov t7 <- 3;\n",
       "t7, which nothing has written, in add.b16 t0 <- t0, t7 (line 5)"},
      {"StepThatItsLoopWrites",
       "loop st0 <- 0, 3, st1;\nadd st1 <- st0, 2;\nendloop;\n",
       "st1, which nothing has written, in loop.b16 st0 <- 0, 3, st1 (line 4)"},
      {"SumWithoutABeginning", "add t7 <- t7, t0;\nmov t0 <- t7;\n",
       "t7, which nothing has written, in add.b16 t7 <- t7, t0 (line 4)"},
      {"WordThatNobodyStores",
       "store __memory, 0 <- t0;\nload t0 <- __memory, 1;\n", "(line 5)"},

      // Several stages.
      {"StagesInACircle",
       Stage("a",
             "input t0 <- __in[x][y][0];\ninput t1 <- __b[x][y][0];\n"
             "add t0 <- t0, t1;\noutput __a[x][y][0] <- t0;\n") +
           Stage("b",
                 "input t0 <- __a[x][y][0];\noutput __b[x][y][0] <- t0;\n"
                 "output __out[x][y][0] <- t0;\n"),
       "Each waits for another one: b, a"},
      {"TwoWriters",
       Stage("a",
             "input t0 <- __in[x][y][0];\noutput __out[x][y][0] <- t0;\n") +
           Stage("b",
                 "input t0 <- __in[x][y][0];\noutput __out[x][y][0] <- t0;\n"),
       "one stage writes __out, not a and b"},
      {"NoReader", Stage("a", "output __out[x][y][0] <- x;\n"),
       "No program reads __in"},
      {"NoWriter",
       Stage("a", "input t0 <- __in[x][y][0];\noutput __o[x][y][0] <- t0;\n"),
       "No program writes __out"},
      {"NoOutput",
       Stage("a",
             "input t0 <- __in[x][y][0];\noutput __out[x][y][0] <- t0;\n") +
           Stage("b", "input t0 <- __in[x][y][0];\nadd t0 <- t0, 1;\n"),
       "b: No output, such as output __out[x][y][0] <- t0"},
      {"RegionsInOneStage",
       Stage("a",
             ".buffer_image_region __in 0 63 0 47\n"
             "input t0 <- __in[x][y][0];\noutput __a[x][y][0] <- t0;\n") +
           Stage("b",
                 "input t0 <- __a[x][y][0];\noutput __out[x][y][0] <- t0;\n"),
       "no .buffer_image_region in b"},
      {"ComponentOfNoStage",
       Stage("a", "input t0 <- __in[x][y][0];\noutput __a[x][y][0] <- t0;\n") +
           Stage("b",
                 "input t0 <- __a[x][y][3];\noutput __out[x][y][0] <- t0;\n"),
       "b: __a has no component 3 for input.b16 t0 <- __a, x, 1, 0, 1, y, 1, "
       "0, 1, 3 (line 3). a doesn't write it"},
      {"TableAsConstantsOfAnotherStage",
       Stage("a",
             "input t0 <- __in[x][y][0];\nlut t1 <- __k, 3;\n"
             "add t0 <- t0, t1;\noutput __a[x][y][0] <- t0;\n") +
           Stage("b",
                 "input t0 <- __a[x][y][0];\nldc st0 <- __k, 3;\n"
                 "add t0 <- t0, st0;\noutput __out[x][y][0] <- t0;\n"),
       "__k: tables for lut, constants for ldc"},

      // Options.
      {"NoSuchOption", Option("unrol_loops=1"), "unrol_loops"},
      {"NoSuchTextOption", Option("enforce_paddin_method=\"__in:zero\""),
       "enforce_paddin_method"},
      {"PaddingWithoutMethod", Option("enforce_padding_method=\"__in\""),
       "enforce_padding_method"},
      {"PaddingWithoutSuchMethod", Option("enforce_padding_method=\"__in:2\""),
       "Invalid padding method option: 2"},
      {"NoTraversal", Option("insert_traversal_code=0"),
       "insert_traversal_code can't be 0, but only 1"},
      {"StrideZero", Option("custom_stride_x=0"), "custom_stride_x"},
      {"StrideNegative", Option("custom_stride_y=-4"), "custom_stride_y"},
      {"StrideWiderThanAllLanes", Option("custom_stride_x=32"),
       "custom_stride_x can't be 32, but 1 to 16"},
      {"SubsampleRate", Option("subsample_rate=3"), "subsample_rate"},
      {"SubsampleRateOfSums",
       "[a]\n!visa\n" + Option("subsample_rate=2") +
           Option("reduction_input_width=64") +
           "input t0 <- __in[x][y][0];\nand t0 <- t0, 7;\n"
           "aadd __out[x/4][y/4][0] <- t0;\nterminate;\n",
       "subsample_rate"},
      {"SpanningWithoutHardware", Option("lbp_spanning=\"__in:1:9\""),
       "lbp_spanning"},
      {"DistantPixels",
       "[a]\n!visa\n" + Option("use_halo_emulation=0") +
           "input t0 <- __in[x][y][0];\ninput t1 <- __in[x+20][y][0];\n"
           "add t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\nterminate;\n",
       "use_halo_emulation"},
      {"WideNumbersWithoutEmulation",
       "[a]\n!visa\n" + Option("emulate_32bit=0") +
           "input t0 <- __in[x][y][0];\nmul.b32 t0 <- t0, t0;\n"
           "shr.b32 t0 <- t0, 9;\noutput __out[x][y][0] <- t0;\nterminate;\n",
       "(line 5) needs emulate_32bit=1"},
      {"TableWithoutEmulation",
       "[a]\n!visa\n" + Option("emulate_32bit=0") +
           "input t0 <- __in[x][y][0];\nand t0 <- t0, 255;\n"
           "lut.b8 t0 <- __k, t0;\nlut.b8 t0 <- __k, t0;\n"
           "output __out[x][y][0] <- t0;\nterminate;\n",
       "needs emulate_32bit=1"},
      {"WrittenOutLoopBeyondAllBranches",
       "[a]\n!visa\n" + Option("unroll_loops=1") +
           Option("max_unrolled_visa_size=10000") +
           "input t0 <- __in[x][y][0];\nmov t1 <- t0;\n"
           "loop st0 <- 0, 2200, 1;\nmul t1 <- t1, t0;\n"
           "xor t1 <- t1, st0;\nendloop;\n"
           "output __out[x][y][0] <- t1;\nterminate;\n",
       "instructions, and processors have room for 4096"},
      {"NumberBelowZero", Option("supersample_rate=-2"),
       "supersample_rate can't be -2, but at least 0"},
      {"TwoNumbers", Option("custom_stride_x=\"8\",\"4\""),
       "custom_stride_x has several values"},
      {"HeightOfTransfers", Option("dma_transfer_region_height_rows=6"),
       "dma_transfer_region_height_rows"},
      {"SheetsForRegisters", Option("reserve_sheet_as_spill=100000"),
       "reserve_sheet_as_spill (100000)"},
      {"NoSuchProcessor", Option("force_stp_mapping=99"),
       "force_stp_mapping is 99"},
      {"ProcessorWantedTwice",
       Option("clone_pipeline=2") + Option("force_stp_mapping=3"),
       "force_stp_mapping is 3"},
      {"StartAlignment",
       ".property __start_address_alignment_x=0\n"
       ".property __start_address_alignment_y=16\n",
       "start_address_alignment_x can't be 0"},
  };
}

// Tells only whether the compile failed, which Compile reports as nullptr. The reason goes to the
// log, so a caller who wants to check it needs a LogCapture that is alive during this call.
bool IsRefused(const std::string& text, const SummingGraph& summing,
               const SummingGraph::Images& images) {
  // A [ at the beginning of a line starts another stage, while those in __in[x][y][0] stand within
  // a line and don't match. The separator itself is removed: joined stages a and b give one piece
  // that begins with [a] and one that begins with b]. A text with one stage stays in one piece.
  std::vector<std::string> stages = absl::StrSplit(text, "\n[");
  for (size_t i = 1; i < stages.size(); ++i) stages[i].insert(0, "[");
  // Names and nodes belong together by position, so the first image is __in and the second is
  // __out. No other name gets a host image: one like __a has to be written by one stage for
  // another, or the graph is refused.
  const GraphPtr graph = CreateGraph(stages, {"__in", "__out"},
                                     {images.nodes()[0], images.nodes()[1]});
  return summing.Compile(graph) == nullptr;
}

// Has no state of its own. As each Mistake is a separate test, one that fails doesn't keep the
// rest from running.
class FaultyProgramsTest : public testing::TestWithParam<Mistake> {};

// Looks at the refusal, then at its error, then at whether compiling still works. As these are
// EXPECT and not ASSERT, a program that is wrongly accepted still goes through the other two
// checks, and the report shows what was missing.
TEST_P(FaultyProgramsTest, AreRefusedWithAWord) {
  const Mistake& mistake = GetParam();
  const SummingGraph summing;
  // 64 columns and 48 rows, on which some entries depend: ReflectionOfAReflection reads 49 rows
  // away, one more than the 48 that can be mirrored. Another size here means other numbers there.
  const SummingGraph::Images images(64, 48);
  // Has to exist before IsRefused runs, because the errors are logged during the compile. It comes
  // after summing and images, so their setup is over by then.
  const base::LogCapture log;
  EXPECT_TRUE(IsRefused(Frame(mistake.body), summing, images));
  // One matching error is enough, and others may stand beside it. This check ties the refusal to
  // the mistake, since IsRefused would also return true if something else in the program were
  // wrong.
  EXPECT_THAT(log.Errors(), Contains(HasSubstr(mistake.error)));
  // Uses the same summing as the refused compile and comes after it, so a state that the failure
  // left half changed could show here.
  EXPECT_NE(summing.Compile(images), nullptr);
}

// ValuesIn copies the elements, so the vector that GetMistakes returns may be a temporary. A test
// is then called, for example, Programs/FaultyProgramsTest.AreRefusedWithAWord/DivisionByZero, and
// --gtest_filter can run it alone.
INSTANTIATE_TEST_SUITE_P(Programs, FaultyProgramsTest,
                         testing::ValuesIn(GetMistakes()),
                         [](const auto& info) {
                           // Without this function gtest would number the tests, and a new entry
                           // in the middle would rename those behind it.
                           return std::string(info.param.name);
                         });

// A program to start from. It has no expected result, because that would differ from change to
// change; CheckPipeline judges those that compile.
struct Written {
  const char* name;
  // Has to begin with its [, right behind the opening of the raw string. With a line break in
  // front of it, IsRefused would cut there and pass an empty first stage to CreateGraph.
  std::string program;
};

// Each Written is one test that goes through three changes for each token but the last, so a
// single test here compiles many programs.
class ChangedProgramsTest : public testing::TestWithParam<Written> {};

// Each word and sign is left out, doubled and exchanged with the next one. That
// also makes programs which mean something else.
TEST_P(ChangedProgramsTest, GiveTheirPictureOrNameThePlace) {
  // The matches below hold iterators into this string, so it has to stay alive and unchanged. It
  // belongs to the test's parameter, which outlives the test body.
  const std::string& program = GetParam().program;
  const SummingGraph summing;
  const SummingGraph::Images images(64, 48);
  // The alternatives are tried from left to right: a whole word, then the arrow, then any other
  // single sign. The arrow has to stand before \S, or it would fall apart into < and -. So loop.s
  // st0 <- -1 gives loop, ., s, st0, <-, - and 1, and a name such as __in stays whole.
  const std::regex kToken("\\w+|<-|\\S");
  // The iterator keeps a pointer to the regex, which is why kToken is a variable and not a
  // temporary. The {} is an iterator made by default, which marks the end of the matches.
  const std::vector<std::smatch> tokens(
      std::sregex_iterator(program.begin(), program.end(), kToken), {});
  // Each step needs a token and the one behind it. Written as i + 1, the condition also holds up
  // without any tokens, where size() - 1 would wrap round to a huge number. The last token, the
  // semicolon behind terminate, takes part only as next.
  for (size_t i = 0; i + 1 < tokens.size(); ++i) {
    const std::string token = tokens[i].str();
    const std::string next = tokens[i + 1].str();
    // The prefix of a match is what lies between it and the match before. As the regex takes
    // everything but white space, that is the blanks and line breaks between the two tokens, or
    // nothing, as between x and / in [x/2].
    const std::string gap = tokens[i + 1].prefix();
    // head ends where the token begins, and tail begins where next ends. So head + token + gap +
    // next + tail is the whole program again, and a change touches nothing else.
    const std::string head(program.begin(), tokens[i][0].first);
    const std::string tail(tokens[i + 1][0].second, program.end());
    // For mov t0 <- 0; and the token mov these are " t0 <- 0;", "mov mov t0 <- 0;" and "t0 mov <-
    // 0;". The blank between the doubled tokens keeps them apart, or t0 would become the single
    // word t0t0. The gap stays in its place in each of them, so a line break between two tokens is
    // kept, and lines count as before.
    for (const std::string& change :
         {gap + next, token + " " + token + gap + next, next + gap + token}) {
      // Where no blank separates the tokens, a change can make new words: without its =,
      // unroll_loops=1 ends in unroll_loops1, and [x/2] with x and / exchanged becomes [/x2].
      const std::string changed = head + change + tail;
      // Adds the changed program to the report of a failure. Without it nothing would tell which
      // of the many changes failed, as they share one test.
      SCOPED_TRACE(changed);
      // A new one for each change, so that an error from an earlier program can't satisfy the
      // check for this one.
      const base::LogCapture log;
      // Being accepted is no failure, since some changes leave a program with another meaning.
      // Without the - in front of its 1, loop.s st0 <- -1, 2, 1 runs from 1 to 2 and has one round
      // where it had three. Such a program has to compute what it now says.
      if (!IsRefused(changed, summing, images)) {
        // The changed text goes in as the one stage of the pipeline. If the result isn't kRight,
        // result.text is printed with the failure.
        const PipelineResult result = CheckPipeline({changed}, {}, summing);
        EXPECT_EQ(result.kind, PipelineResult::kRight) << result.text;
        continue;
      }
      // A refusal has to give the author something to look for: a line number, or a name that
      // begins with two underscores, such as __out in "No program writes __out", which belongs to
      // no line. One such message among the errors is enough.
      EXPECT_THAT(log.Errors(), Contains(ContainsRegex("[Ll]ine [0-9]|__")));
    }
  }
}

// Between them the programs have a loop, a condition, offsets, a scale, 32-bit numbers, a
// .property with a number and one with a text, so that changes hit all of these. Window adds up
// three rows of the column on the left. In Arithmetic, t0 = 100 and x = 8 give 100 * 1000 + 8 =
// 100008, which needs .b32; shr by 7 makes that 781, sel picks 100 because it is below 200, and
// absd writes 681.
INSTANTIATE_TEST_SUITE_P(Programs, ChangedProgramsTest,
                         testing::Values(Written{"Window", R"([window]
!visa
.property __translator_option_unroll_loops=1
mov t0 <- 0;
loop.s st0 <- -1, 2, 1;
  input t1 <- __in[x+-1][y+st0][0];
  slt sp0 <- st0, 1;
  if <- sp0;
    mul t1 <- t1, 3;
  endif;
  add t0 <- t0, t1;
endloop;
shr t0 <- t0, 2;
output __out[x][y][0] <- t0;
terminate;
)"},
                                         Written{"Arithmetic", R"([arithmetic]
!visa
.property __translator_option_fb_extra_rows="__in:4"
input t0 <- __in[x/2][y][0];
mad.b32 t1 <- t0, 1000, x;
shr.b32 t1 <- t1, 7;
slt p0 <- t0, 200;
sel t2 <- p0, t0, 5;
absd t1 <- t1, t2;
output __out[x][y][0] <- t1;
terminate;
)"}),
                         [](const auto& info) {
                           // The same rules hold as for a Mistake: one name for one program,
                           // without blanks or signs.
                           return std::string(info.param.name);
                         });

}  // namespace
}  // namespace imx_internal
