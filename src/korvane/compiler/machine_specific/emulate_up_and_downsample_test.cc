/*
 * Checks the pass mostly by the text it leaves. Load and Store give a transfer with its stall for
 * a named buffer, and Emulate puts it after a promise and three buffers, runs the pass and prints
 * the program. Patterns leave the numbers of new registers open. One test goes through CheckPass
 * instead and compares stored elements with values from a formula.
 */
#include "korvane/compiler/machine_specific/emulate_up_and_downsample.h"

#include <string>

#include "absl/strings/str_cat.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

// What a program says that only stands where elements begin.
constexpr char kBeginsWithElements[] = R"(
.property __start_address_alignment_x=32
.property __start_address_alignment_y=32
.property __start_address_alignment_x_offset=0
.property __start_address_alignment_y_offset=0
)";

// The text has a buffer for each divisor.
std::string Emulate(const std::string& code,
                    const TranslatorOptions& options = {},
                    const std::string& promise = kBeginsWithElements) {
  const auto program = ReadCode(promise + R"(
.buffer __one IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
.buffer __two IN[1].b16 1/2:1/32 [0..0][0..0][0..0][0..0][0..0] 0 1 16
.buffer __three IN[2].b16 1/3:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
set s0 <- 5;
)" + code + " terminate;");
  // The empty description still has lanes: 32 shared rows are expected to give a factor of 16
  // below.
  EmulateUpAndDownsample(program.get(), {}, options).Translate();
  return CodeOf(*program);
}

std::string Load(const std::string& buffer) {
  // The odd width shows the rounding, and unequal shifts would show if x and y were swapped.
  return "ldsheet interlock0, s1 <- " + buffer +
         ", 0, 0, 0, spt, spf, spf, spf, 0, 0, 17, 16, 2, 1; "
         "stall s2 <- interlock0, s1; copy s3 <- s2;";
}

std::string Store(const std::string& buffer) {
  // The null after s0 is a place without a value and comes through as it is.
  return "stsheet interlock0 <- " + buffer +
         ", 0, 0, 0, spt, spf, spf, spf, 0, 0, 17, 16, 0, 0, s0, null; "
         "stall <- interlock0, s0, null;";
}

TEST(EmulateUpAndDownsampleTest, KeepsPictures) {
  PassCase halves;
  halves.program = absl::StrCat("[halves]\n!visa", kBeginsWithElements, R"(
.buffer __in IN[0].b16 1/2:1/4 [0..0][0..0][0..0][0..0][0..0] 0 1 16
.buffer __out OUT[0].b16 1/4:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
ldsheet interlock0, s0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stall s1 <- interlock0, s0;
mad t0 <- s1, 3, 1;
stsheet interlock1 <- __out, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, t0;
stall <- interlock1, t0;
terminate;
)");
  halves.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
    return 10 * y + x;
  };
  halves.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    // Element (3, 5) begins at position (12, 5), which reads element (6, 1) = 16, so it is 49.
    // Positions 12 to 15 read elements 6, 6, 7 and 7, and the first of them is kept.
    return 3 * (10 * (y / 4) + x * 2) + 1;
  };
  halves.pass = [](Program* program) {
    EmulateUpAndDownsample(program, {}, {}).Translate();
  };
  halves.code = AllOf(HasSubstr("expand"), HasSubstr("compact"));
  CheckPass(halves);
}

TEST(EmulateUpAndDownsampleTest, SpreadsWhatWasLoaded) {
  // 17 x 16 positions are 9 x 1 elements. The shifts 2, 1 are gone from the load and follow the
  // expand.
  EXPECT_THAT(Emulate(Load("__two")),
              AllOf(ContainsRegex("ldsheet.raw .*, 0, 0, 9, 1, 0, 0;"),
                    ContainsRegex("expand s[0-9]+ <- s[0-9]+, 2, 16;\n"
                                  "shift s[0-9]+ <- s[0-9]+, 2, 1;\n"
                                  "mmov s[0-9]+ <- s[0-9]+;\ncopy")));
  // Elsewhere, the sheet generator finds the first lane's element.
  EXPECT_THAT(Emulate(Load("__two"), {}, /*promise=*/""),
              Not(HasSubstr("expand")));
}

TEST(EmulateUpAndDownsampleTest, PacksWhatIsStored) {
  EXPECT_THAT(Emulate(Store("__two")),
              AllOf(ContainsRegex("compact t[0-9]+ <- t[0-9]+, 2, 16;"),
                    ContainsRegex("stsheet.raw .*, 9, 1, 0, 0, s[0-9]+, null"),
                    HasSubstr("stall <- interlock0, s")));
  // Unlike a load from this buffer, the store can't be left alone.
  EXPECT_DEATH(Emulate(Store("__three")), "3 x 1 positions share");
}

TEST(EmulateUpAndDownsampleTest, LeavesOthersAlone) {
  TranslatorOptions options;
  options.emulate_upsample = false;
  EXPECT_THAT(Emulate(Load("__two"), options), Not(HasSubstr("raw")));
  // A divisor of 1 leaves nothing to do, and 3 is no power of two.
  for (const std::string& code :
       {Load("__one"), Store("__one"), Load("__three")}) {
    EXPECT_THAT(Emulate(code), Not(HasSubstr("raw"))) << code;
  }
}

TEST(EmulateUpAndDownsampleTest, TakesTheWholeArrayForACustomStride) {
  TranslatorOptions options;
  options.custom_stride_x = 2;
  // The stride equals the smaller of 16 and 2, so x takes all 16 lanes; y has 16 from its divisor
  // of 32.
  EXPECT_THAT(Emulate(Store("__two"), options), HasSubstr(", 16, 16;"));
}

}  // namespace
}  // namespace korvane::translation
