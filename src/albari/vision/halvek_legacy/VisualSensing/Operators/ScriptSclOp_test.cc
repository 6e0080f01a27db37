/*
 * Checks the results of formulas, the place and wording of errors, the nesting limit, and the ways
 * a formula gets into the operator: set directly, read from text, or assigned from a string
 * object.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/ScriptSclOp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Sets the formula without read(), so blanks reach the parser.
vop_ScriptSclOp script(const std::string& formulaA) {
  vop_ScriptSclOp op;
  op.formula = formulaA;
  return op;
}

TEST(ScriptSclOpTest, Evaluates) {
  // The quotients depend on the build: from the right, 8/4/2 is 8/(4/2) = 4; from the left it is
  // 1. Differences go from the left in both.
  const struct {
    const char* formula;
    float x, expected;
  } kCases[] = {
      {"x", 2.5f, 2.5f},        {"2*x+1", 3, 7},
      {"-x*2", 3, -6},          {"2*-3", 0, -6},
#ifdef FACE_NAMESPACE
      {"8/4/2", 0, 4},          {"12/2*3", 0, 2},
#else
      {"8/4/2", 0, 1},          {"12/2*3", 0, 18},
#endif
      {"1-2-3", 0, -4},         {"PI", 0, 3.14159265f},
      {"1.5e2", 0, 150},        {"5.", 0, 5},
      {"2E-1", 0, 0.2f},        {"2e", 0, 2},
      {" sqrt\t( 4\n) ", 0, 2}, {"pow(2, 10)", 0, 1024},
      {"max(1,5,3)", 0, 5},     {"min(4)", 0, 4},
      {"abs(x)", -3, 3},        {"2*(x+1)-atan(0)", 1, 4},
  };
  for (const auto& c : kCases) {
    EXPECT_FLOAT_EQ(script(c.formula).map(c.x), c.expected) << c.formula;
  }
  EXPECT_TRUE(std::isnan(script("sqrt(-1)").map(0)));
}

TEST(ScriptSclOpTest, SaysWhereAMistakeIs) {
  // The quoted position is where parsing stopped: "sinh(x)" fails at the 'h', after "sin" was
  // taken. A number needs a digit before its point, and names are case-sensitive.
  const struct {
    const char *formula, *error;
  } kCases[] = {
      {"", "parse error at position ''"},
      {".5", "parse error at position '.5'"},
      {"foo", "parse error at position 'foo'"},
      {"X", "parse error at position 'X'"},
      {"sinh(x)", "parse error at position 'h(x)'\n'(' expected"},
      {"(1+2", "parse error at position ''\n')' expected"},
      {"1+2)", "Premature completion of expression '1+2)' at ')'"},
      {"1 2", "invalid termination at position '2'"},
      {"pow(2)", "pow requires two arguments"},
      {"pow(1,2,3)", "pow requires two arguments"},
  };
  for (const auto& c : kCases) {
    EXPECT_THAT(errorOf([&] { script(c.formula).map(0); }), HasSubstr(c.error))
        << c.formula;
  }
}

TEST(ScriptSclOpTest, LimitsNesting) {
  // 256 signs and the x make 257 nested factors, the most allowed. The number of signs is even, so
  // the result is 1.
  EXPECT_EQ(script(std::string(256, '-') + "x").map(1), 1);
  // Signs recurse directly and brackets by way of sum(); both must meet the limit before the stack
  // runs out.
  for (const char opening : {'-', '('}) {
    EXPECT_THAT(errorOf([&] { script(std::string(1000000, opening)).map(1); }),
                HasSubstr("nested too deeply"));
  }
}

TEST(ScriptSclOpTest, ReadsBareFormulas) {
  const auto op = readFrom<vop_ScriptSclOp>(
      "vop_ScriptSclOp 1.00\n{ 1/(1+exp(-x)) # logistic\n}\n");
  // exp(-0) is 1, so this is 1 / 2; the comment was not taken into the formula.
  EXPECT_EQ(op.map(0), 0.5f);
  const std::string text = written(op);
  // A bare formula is written in the labelled form, which must read back the same.
  EXPECT_THAT(text, HasSubstr("string = \"1/(1+exp(-x))\"\n"));
  EXPECT_EQ(readFrom<vop_ScriptSclOp>(text).formula, op.formula);
  EXPECT_THAT(
      errorOf([] { readFrom<vop_ScriptSclOp>("vop_ScriptSclOp 1.00\n{ x+1"); }),
      HasSubstr("}"));
}

TEST(ScriptSclOpTest, TakesStrings) {
  vop_ScriptSclOp op;
  // Assigning through the base class reaches the override that takes strings.
  ebs_Object& object = op;
  object = ebs_makeObj<ebs_StringObj>("x*x");
  EXPECT_EQ(op.map(3), 9);
  // Other classes go on to the base class, which refuses an integer.
  EXPECT_THAT(errorOf([&] { object = ebs_IntObj(); }),
              HasSubstr("cannot convert class"));
}

}  // namespace

FACE_NAMESPACE_END
