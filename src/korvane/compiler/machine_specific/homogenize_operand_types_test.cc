/*
 * Runs HomogenizeOperandTypes over small programs in which numbers, lane conditions and scalars
 * stand where an instruction may take another kind of operand, and holds the code that comes out
 * against a pattern. A fixed opening defines the operands, each TypeCase adds the instructions
 * that lead to t9, and its pattern names the conversion that must appear or the operand that must
 * stay.
 */
#include "korvane/compiler/machine_specific/homogenize_operand_types.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/picture_case.h"

namespace korvane::translation {
namespace {

using testing::ContainsRegex;

struct TypeCase {
  const char* name;
  // Computes t9 from numbers, conditions for lanes (p0, p1) and for all (sp0).
  const char* code;
  // A regular expression that has to match somewhere in the code; registers made by the pass can
  // so have any number.
  const char* result;
};

class OperandTypeTest : public testing::TestWithParam<TypeCase> {};

TEST_P(OperandTypeTest, BecomesWhatTheInstructionTakes) {
  // Both outcomes can occur: t0 is 0 to 3, and p0 holds for 0 and 1; t1 is 0 or 1, and p1 holds
  // for 1.
  PassCase types = PictureCase(std::string(R"(
and t0 <- x, 3;
and t1 <- y, 1;
slt p0 <- t0, 2;
sne p1 <- t1, 0;
slt sp0 <- sx, 20;
set st0 <- 7;
)") + GetParam().code);
  types.pass = [](Program* program) {
    HomogenizeOperandTypes(program).Translate();
  };
  types.code = ContainsRegex(GetParam().result);
  CheckPass(types);
}

// Places matter: a scalar is moved to a vector register as the first choice of a sel, but stays as
// the second. The carry p2 stays too, although it links two additions of numbers.
INSTANTIATE_TEST_SUITE_P(
    Types, OperandTypeTest,
    testing::Values(
        TypeCase{"AndOfBoth", "and p2 <- p0, t1; sel t9 <- p2, t0, 9",
                 "sne (p[0-9]+) <- t1, 0;\npand p2 <- p0, p"},
        TypeCase{"Xor", "xor p2 <- p0, p1; sel t9 <- p2, t0, 9", "pnot"},
        TypeCase{"NotOfScalar", "not sp1 <- sp0; sel t9 <- sp1, t0, 9",
                 "pnot sp1 <- sp0"},
        TypeCase{"NumberAsCondition", "sel t9 <- t1, t0, 9",
                 "sne (p[0-9]+) <- t1, 0;\nsel t9 <- p[0-9]+, t0, 9"},
        TypeCase{"ScalarCondition", "sel t9 <- sp0, t0, 9",
                 "sel t9 <- p[0-9]+, t0, 9"},
        TypeCase{"ScalarChoice", "sel t9 <- p0, st0, 9",
                 "mov (t[0-9]+) <- st0;\nsel t9 <- p0, t[0-9]+, 9"},
        TypeCase{"ScalarSecondChoice", "sel t9 <- p0, t0, st0",
                 "sel t9 <- p0, t0, st0"},
        TypeCase{"ComparisonAsNumber", "seq t2 <- t0, 1; add t9 <- t2, t0",
                 "seq (p[0-9]+) <- t0, 1;\nsel t2 <- p[0-9]+, 1, 0"},
        TypeCase{"PredicateAsNumber",
                 "mov t2 <- p0; sne p2 <- t2, 0; sel t9 <- p2, 1, 2",
                 "sel (t[0-9]+) <- p0, 1, 0;\nmov t2 <- t"},
        TypeCase{"CarryStays",
                 "add.co t2, p2 <- t0, 65534; add.ci t9 <- t0, 0, p2",
                 "add.ci t9 <- t0, 0, p2"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
