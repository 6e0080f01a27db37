/*
 * Runs the pass on one loaded sheet with different readers and looks for the expected piece of
 * code in the printed program. The cases cover a distance that moves into the load, a reader that
 * prevents this, and negative distances.
 */
#include "korvane/compiler/translation/shift_optimization.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using testing::HasSubstr;

// The last two inputs of ldsheet are the shift that the pass may set. The results begin with the
// sheet's size in front of them, so they check the load as well as its readers.
constexpr char kLoad[] = R"(
.buffer __in IN[0].b16 1/1:1/1 [0..3][0..1][0..0][0..-1][0..-1] 0 1 16
ldsheet interlock5, s2 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
stall s2 <- interlock5, s2;
)";

struct ShiftCase {
  const char* name;
  std::string code;
  const char* result;
};

// In the first case (1, 0) goes into the load, which leaves 0, 1 and (2, 1). The second shift goes
// on from the first, but the third differs from the second on both axes and keeps reading s2.
TEST(ShiftOptimizationTest, ShiftsGoOnFromOthers) {
  const ShiftCase kCases[] = {
      {"one step of three is common",
       "shift s10 <- s2, 1, 0; shift s11 <- s2, 2, 0; shift s12 <- s2, 3, 1;",
       "20, 20, 1, 0;\n"
       "stall s2 <- interlock5, s2;\n"
       "shift s10 <- s2, 0, 0;\n"
       "shift s11 <- s10, 1, 0;\n"
       "shift s12 <- s2, 2, 1;\n"},
      {"somebody needs the sheet itself",
       "shift s10 <- s2, 1, 0; add t0 <- s2, 1; shift s11 <- s2, 2, 0;",
       "20, 20, 0, 0;\n"
       "stall s2 <- interlock5, s2;\n"
       "shift s10 <- s2, 1, 0;\n"
       "add t0 <- s2, 1;\n"
       "shift s11 <- s10, 1, 0;\n"},
      {"to the left and up", "shift s10 <- s2, -1, 0; shift s11 <- s2, -1, -1;",
       "20, 20, 19, 0;\n"
       "stall s2 <- interlock5, s2;\n"
       "shift s10 <- s2, 0, 0;\n"
       "shift s11 <- s10, 0, 19;\n"}};
  for (const ShiftCase& c : kCases) {
    SCOPED_TRACE(c.name);
    const auto program = ReadCode(kLoad + c.code);
    // With the default description the ring has 20 lanes, hence 19 for a shift by -1.
    ShiftOptimization(program.get(), {}).Translate();
    EXPECT_THAT(CodeOf(*program), HasSubstr(c.result));
  }
}

}  // namespace
}  // namespace korvane::translation
