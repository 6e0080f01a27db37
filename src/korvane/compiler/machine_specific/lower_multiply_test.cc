/*
 * Checks what LowerMultiply makes of short programs that multiply in several steps. The table at
 * the end gives a program, a piece of text that its lowered form should have and, where the
 * default does not fit, the instruction that reads the result. The one test here puts definitions
 * before the program and its reader behind it, and hands that to CheckArithmetic together with the
 * pass. Some rows expect a merged instruction, others that a shift or a product stays on its own.
 */
#include "korvane/compiler/machine_specific/lower_multiply.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/arithmetic_check.h"

namespace korvane::translation {
namespace {

struct MultiplyCase {
  const char* name;
  // t0 and t1 have a sign, t2 and t3 have none. The result is in t9.
  const char* code;
  const char* result;
  // How much of t9 is read decides what may be merged. ScaledProduct and WholeResult have the same
  // code, but dump.s.b32 reads 32 bits, so there the shift has to stay.
  const char* sink = "dump.s <- t9";
};

class MultiplyTest : public testing::TestWithParam<MultiplyCase> {};

TEST_P(MultiplyTest, TakesAsFewInstructionsAsItCan) {
  ArithmeticCase product;
  // For the row Product this gives "def.s t0; def.s t1; def t2; def t3; mul t9 <- t0, t1; dump.s
  // <- t9;". The sink comes last because it reads t9.
  product.code = "def.s t0; def.s t1; def t2; def t3; " +
                 std::string(GetParam().code) + "; " + GetParam().sink + ";";
  product.pass = [](Program* program) { LowerMultiply(program).Translate(); };
  // A substring is enough, so a row that must not be merged just names what has to be left, such
  // as shr.s.b32.
  product.result = testing::HasSubstr(GetParam().result);
  product.rounds = 20'000;
  CheckArithmetic(product);
}

// Rounding is merged when the added number is half of what the shift cuts off: 128 is half of 1 <<
// 8 in RoundedSum and 2048 is half of 1 << 12 in RoundedProduct, but OtherRounding adds 2048
// before a shift by 8 and keeps its shift. ScaledDifference shifts by 16, so it takes the upper
// half of a wide result and leaves the lower one null. ShiftedSum expects a shift by 3 to become a
// product with 8.
INSTANTIATE_TEST_SUITE_P(
    Patterns, MultiplyTest,
    testing::Values(
        MultiplyCase{"ScaledSum",
                     "mul.s.b32 t4 <- t0, t1; shr.s.b32 t5 <- t4, 12; "
                     "add.s t9 <- t3, t5",
                     "t3;\nmadnn.s.f12 t9 <- t0, t1, t3;"},
        MultiplyCase{"ScaledDifference",
                     "mul.b32 t4 <- t2, t3; shr.b32 t5 <- t4, 16; "
                     "sub t9 <- t5, t0",
                     "msubww null, t9 <- t2, t3, 0, t0;"},
        MultiplyCase{"RoundedSum",
                     "mul.s.b32 t4 <- t0, t1; add.s.b32 t5 <- t4, 128; "
                     "shr.s.b32 t6 <- t5, 8; mov.s t7 <- t6; "
                     "add.s t9 <- t7, t2",
                     "madnn.s.f8.rtn t9 <- t0, t1, t2;"},
        MultiplyCase{"RoundedProduct",
                     "mul.b32 t4 <- t2, t3; add.b32 t5 <- 2048, t4; "
                     "shr.b32 t9 <- t5, 12",
                     "madnn.f12.rtn t9 <- t2, t3, 0;"},
        MultiplyCase{"ScaledProduct",
                     "mul.s.b32 t4 <- t0, t1; shr.s.b32 t9 <- t4, 8",
                     "madnn.s.f8 t9 <- t0, t1, 0;"},
        MultiplyCase{"WholeResult",
                     "mul.s.b32 t4 <- t0, t1; shr.s.b32 t9 <- t4, 8",
                     "shr.s.b32", "dump.s.b32 <- t9"},
        MultiplyCase{"UpperHalfOfResult",
                     "mul.s.b32 t4 <- t0, t1; shr.s.b32 t5 <- t4, 8; "
                     "unpack.s t6, t9 <- t5",
                     "shr.s.b32"},
        MultiplyCase{"FloatOfResult",
                     "mul.s.b32 t4 <- t0, t1; shr.s.b32 t5 <- t4, 8; "
                     "i2f.s t9 <- t5, 32",
                     "shr.s.b32", "dump.fp <- t9"},
        MultiplyCase{"OtherSign",
                     "mul.s.b32 t4 <- t2, t1; shr.s.b32 t9 <- t4, 8",
                     "shr.s.b32"},
        MultiplyCase{"OtherRounding",
                     "mul.s.b32 t4 <- t0, t1; add.s.b32 t5 <- t4, 2048; "
                     "shr.s.b32 t9 <- t5, 8",
                     "mad.s.b32 t5 <- t0, t1, 2048;\nshr.s.b32"},
        MultiplyCase{"Sum", "mul t4 <- t0, t2; add t9 <- t1, t4",
                     "madnn t9 <- t0, t2, t1;"},
        MultiplyCase{"WideSum",
                     "mul.s.b32 t4 <- t0, t2; sub.s.b32 t9 <- t4, t1",
                     "msub.s.b32 t9 <- t0, t2, t1;", "dump.s.b32 <- t9"},
        MultiplyCase{"WideSumOfSmallProduct",
                     "mul.s t4 <- t0, t2; add.s.b32 t9 <- t4, t1",
                     "madnn.s t4 <- t0, t2, 0;\nadd.s.b32", "dump.s.b32 <- t9"},
        MultiplyCase{"ShiftedSum",
                     "shl.s.b32 t4 <- t0, 3; add.s.b32 t9 <- t4, t2",
                     "mad.s.b32 t9 <- t0, 8, t2;", "dump.s.b32 <- t9"},
        MultiplyCase{"HighHalf", "mulhi.s t9 <- t0, t1",
                     "madww.s null, t9 <- t0, t1, 0, 0;"},
        MultiplyCase{"Product", "mul t9 <- t0, t1", "madnn t9 <- t0, t1, 0;"},
        MultiplyCase{"SharedProduct",
                     "mul t4 <- t0, t1; add t5 <- t4, t2; xor t9 <- t4, t5",
                     "madnn t4 <- t0, t1, 0;\nadd"},
        MultiplyCase{"Fraction", "mul.f4 t4 <- t2, t3; add t9 <- t4, t0",
                     "mul.f4"},
        MultiplyCase{"Bytes", "mul.b8 t9 <- t2, t3", "mul.b8", "dump.b8 <- t9"},
        MultiplyCase{"Floats",
                     "i2f.s.b32 t5 <- t0, 16; i2f.s.b32 t6 <- t1, 16; "
                     "mulfp.b32 t4 <- t5, t6; addfp.b32 t9 <- t4, t6",
                     "madfp.b32 t9 <- t5, t6, t6;", "dump.fp.b32 <- t9"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
