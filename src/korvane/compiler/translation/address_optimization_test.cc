/*
 * Runs AddressOptimization on small programs and checks both the text that comes out and, through
 * pictures and expected results, what the programs compute. The parameterized cases load from
 * memory by one address each way it can be written; the single test at the end covers an address
 * that is a sum of two others.
 */
#include "korvane/compiler/translation/address_optimization.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

struct AddressCase {
  const char* name;
  const char* code;
  // Matched against the program's text after the pass, so it can name the very register that must
  // survive.
  Matcher<std::string> result;
};

class AddressTest : public testing::TestWithParam<AddressCase> {};

// The sheets of this buffer lie at 8 to 39.
TEST_P(AddressTest, IsOneCalculation) {
  PassCase pass_case;
  pass_case.program = std::string(R"(
.set __base=3
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..31][0..-1][0..-1] 8 32 16
mov st0 <- __base;
mov st9 <- 4;
)") + GetParam().code +
                      "\noutput __out[x][y][0] <- t9;";
  // A step of one sheet changes the value by 100, so a load from a neighbouring sheet shows in the
  // output.
  pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t z) {
    return 100 * z + 10 * y + x;
  };
  pass_case.prepare = [](Program* program) {
    // Only with this set does the pass bring a base into the block of its new calculation, as
    // OtherBlock needs.
    program->set_has_block_gates(true);
  };
  pass_case.pass = [](Program* program) {
    AddressOptimization(program, AddressOptimization::MemoryAddresses())
        .Translate();
  };
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

// st0 starts as 3. LongWay loads from (3 + 1) * 4 + 3 = 19, which is 3 * 4 + 7. Shared reaches 12
// both as 3 + 1 + 8 and as 3 + 4 + 5, so the second load can use st2. In OtherValueOfOneName st0
// becomes 4 * 3 = 12 before the second load, whose address is then 21: matching bases by register
// name would load from 12 again.
INSTANTIATE_TEST_SUITE_P(
    Address, AddressTest,
    testing::Values(
        AddressCase{"LongWay",
                    "add st1 <- st0, 1; shl st2 <- st1, 2; add st3 <- st2, 3; "
                    "ldp t9 <- st3;",
                    AllOf(HasSubstr("mad st3 <- st0, 4, 7"),
                          HasSubstr("ldp t9 <- st3"))},
        AddressCase{"Shared",
                    "add st1 <- st0, 1; add st2 <- st1, 8; ldp t0 <- st2; "
                    "add st3 <- st0, 4; add st4 <- st3, 5; ldp t1 <- st4; "
                    "add t9 <- t0, t1;",
                    HasSubstr("ldp t1 <- st2")},
        AddressCase{"OthersReadItBefore",
                    "add st1 <- st0, 1; add st2 <- st1, 8; mov t2 <- st2; "
                    "ldp t0 <- st2; add t9 <- t0, t2;",
                    HasSubstr("add st2 <- st0, 9;\nmov t2 <- st2")},
        // Both look like st0 + 9.
        AddressCase{"OtherValueOfOneName",
                    "add st1 <- st0, 1; add st2 <- st1, 8; ldp t0 <- st2; "
                    "mul st0 <- st9, 3; add st3 <- st0, 1; add st4 <- st3, 8; "
                    "ldp t1 <- st4; add t9 <- t0, t1;",
                    HasSubstr("ldp t1 <- st4")},
        AddressCase{"Constant",
                    "mul st1 <- st0, 4; rem st2 <- st1, 4; add st3 <- st2, 9; "
                    "ldp t9 <- st3;",
                    HasSubstr("ldp t9 <- 9;")},
        AddressCase{"AlreadyShort", "add st1 <- st0, 9; ldp t9 <- st1;",
                    HasSubstr("add st1 <- st0, 9;\nldp t9 <- st1")},
        AddressCase{"OtherBlock", R"(
if handle0, null, null <- null, spt, st0;
  add st1 <- st0, 1;
  if handle1, null, null <- null, spt, st1;
    add st2 <- st1, 8;
    ldp t0 <- st2;
    output __out[x][y][0] <- t0;
  endif null, null, null <- handle1, null, st1;
endif null, null, null <- handle0, null, st0;
mov t9 <- 1;)",
                    HasSubstr("add st2 <- st0, 9")}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(AddressOptimizationTest, PartsOfASumAreAddresses) {
  PassCase pass_case;
  // t2 is t0 + 3 - 2 = t0 + 1, and t4 is t0 + 2 - 2 = t0. For odd x, t5 is 2 * 2 + 1 = 5 and
  // selects 15; for even x it is 1 * 2 + 0 = 2 and selects 12.
  pass_case.program = R"(
and t0 <- x, 1;
add t1 <- t0, 3;
sub t2 <- t1, 2;
add t3 <- t0, 2;
sub t4 <- t3, 2;
mad t5 <- t2, 2, t4;
vldpm t9 <- 0, 255, t5, 1, 10, 11, 12, 13, 14, 15;
output __out[x][y][0] <- t9;
)";
  pass_case.prepare = [](Program* program) {
    program->set_has_block_gates(true);
  };
  pass_case.pass = [](Program* program) {
    AddressOptimization(program, AddressOptimization::SelectionAddresses())
        .Translate();
  };
  pass_case.code =
      AllOf(HasSubstr("add t2 <- t0, 1"), HasSubstr("mov t4 <- t0"));
  pass_case.results["__out"] = [](int64_t x, int64_t, int64_t) {
    return 10 + (x % 2 + 1) * 2 + x % 2;
  };
  CheckPass(pass_case);
}

}  // namespace
}  // namespace korvane::translation
