/*
 * Checks how IsaScanner splits a text into tokens. Scan() writes all tokens of a text as one
 * string, so a parameterised case is just a text and the string expected for it. The plain tests
 * at the end check what that string leaves out: values and lines.
 */
#include "korvane/compiler/representation/isa_scanner.h"

#include <string>

#include "gtest/gtest.h"

namespace korvane {
namespace {

// The texts of the tokens, with a type in front where it isn't plain.
std::string Scan(const char* text) {
  IsaScanner scanner(text);
  std::string result;
  for (IsaToken token = scanner.Next(); token.type != IsaToken::kEnd;
       token = scanner.Next()) {
    // Types without an entry, such as whole numbers and punctuation, get no prefix.
    static constexpr struct {
      IsaToken::Type type;
      const char* name;
    } kNames[] = {{IsaToken::kUnknown, "?"},   {IsaToken::kMnemonic, "op:"},
                  {IsaToken::kModifier, "m:"}, {IsaToken::kRegister, "r:"},
                  {IsaToken::kConstant, "c:"}, {IsaToken::kDirective, "d:"},
                  {IsaToken::kLabel, "l:"},    {IsaToken::kName, "n:"},
                  {IsaToken::kSection, "s:"},  {IsaToken::kFloat, "f:"},
                  {IsaToken::kString, "q:"},   {IsaToken::kOutOfRange, "big:"}};
    if (!result.empty()) result += " ";
    for (const auto& name : kNames) {
      if (token.type == name.type) result += name.name;
    }
    result += token.text;
  }
  return result;
}

struct ScanCase {
  const char* text;
  const char* tokens;
};

class IsaScannerTest : public testing::TestWithParam<ScanCase> {};

TEST_P(IsaScannerTest, TakesTheLongestToken) {
  EXPECT_EQ(Scan(GetParam().text), GetParam().tokens) << GetParam().text;
}

// A colon makes even "add" a label. "ld" only begins known words such as ldp, so its letters come
// back one by one as unknown.
INSTANTIATE_TEST_SUITE_P(
    Words, IsaScannerTest,
    testing::Values(ScanCase{"add: add add2 __add",
                             "l:add op:add op:add 2 n:__add"},
                    ScanCase{"s5 s sp5 spt st5", "r:s5 m:s r:sp5 c:spt r:st5"},
                    ScanCase{"f2i f2 f2.b16", "op:f2i m:f2 m:f2 . m:b16"},
                    ScanCase{"ld", "?l ?d"}, ScanCase{"src4", "src 4"},
                    ScanCase{"__f(1).x: __f.x:", "n:__f(1).x : l:__f.x"},
                    ScanCase{"t99999999999", "big:t99999999999"}));

// A sign belongs to a fraction but not to a whole number. An exponent without digits is left out
// of the number.
INSTANTIATE_TEST_SUITE_P(
    Numbers, IsaScannerTest,
    testing::Values(ScanCase{"[0..-1]", "[ 0 . . - 1 ]"},
                    ScanCase{"x+1.5 x+1", "x f:+1.5 x + 1"},
                    ScanCase{"1.5e3f 1.5e 007", "f:1.5e3f f:1.5 ?e 0 0 7"},
                    ScanCase{"0x1F 0x", "0x1F 0 x"}));

// Sections and directives count only at the very start of a line. A // comment needs a line break
// after it, or its slashes become tokens.
INSTANTIATE_TEST_SUITE_P(
    Lines, IsaScannerTest,
    testing::Values(ScanCase{"[p]\n[x]\n [x]", "s:p s:x [ x ]"},
                    ScanCase{".set\n .set", "d:.set . op:set"},
                    ScanCase{".buffer_image_region", "d:.buffer_image_region"},
                    ScanCase{"x // y\n.set", "x d:.set"},
                    ScanCase{"x // y", "x / / y"}, ScanCase{"x\r\n", "x ?\r"}));

// In the second case no other quote follows, so the escaped one closes the string.
INSTANTIATE_TEST_SUITE_P(Strings, IsaScannerTest,
                         testing::Values(ScanCase{R"("x\"y" 1)", R"(q:x\"y 1)"},
                                         ScanCase{R"("x\" 1)", R"(q:x\ 1)"},
                                         ScanCase{R"("a","b")", "q:a , q:b"},
                                         ScanCase{"\"open",
                                                  "?\" ?o ?p ?e ?n"}));

// The value holds the fraction's bits, 16 of them unless an f asks for 32. 0.00001 is below 2^-14,
// the smallest normal half, and becomes 0; 99999.0 is above 65504, the largest, and becomes
// infinity.
TEST(IsaScannerTest, FractionsHave16Or32Bits) {
  const auto value = [](const char* text) {
    return IsaScanner(text).Next().value;
  };
  EXPECT_EQ(value("4294967296"), 4294967296) << "Whole numbers have more";
  EXPECT_EQ(value("1.5"), 0x3E00);
  EXPECT_EQ(value("1.5f"), 0x3FC00000);
  EXPECT_EQ(value("-2.0h"), 0xC000);
  EXPECT_EQ(value("0.00001"), 0) << "No subnormal numbers";
  EXPECT_EQ(value("99999.0"), 0x7C00);
}

TEST(IsaScannerTest, CountsLines) {
  // The first y is part of the comment, and the blank line counts too.
  IsaScanner scanner("x // y\n\n  y");
  EXPECT_EQ(scanner.Next().line, 1);
  EXPECT_EQ(scanner.Next().line, 3);
}

}  // namespace
}  // namespace korvane
