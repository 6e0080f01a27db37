/*
 * Pins down the text and binary forms of numbers, booleans and tokens, and what the memory streams
 * do at the end of the data and with bad input. The helpers read() and written() turn a value into
 * one expression, while tests of the position keep a stream open over several reads. The
 * parameterized test at the end covers how a stream tells its form from the first bytes.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"

#include <gmock/gmock.h>

#include <cstdio>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "base/comma_locale.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// The base is built before text, so the stream is opened in the constructor's body, once the
// member holds the characters.
class InText : public esm_InMemStream {
 public:
  explicit InText(const std::string& textA) : text(textA) {
    open(text.data(), static_cast<int64>(text.size()), esm_IO_TEXT);
  }

 private:
  const std::string text;
};

template <typename T>
T read(const std::string& textA) {
  InText in(textA);
  T value;
  in >> value;
  return value;
}

TEST(OutStreamTest, WritesNumbersAsText) {
  EXPECT_EQ(written(int32{-5}), "-5");
  // A uint8 goes out as a number, while the char in the next line goes out as a character.
  EXPECT_EQ(written(uint8{200}), "200");
  EXPECT_EQ(written('x'), "x");
  EXPECT_EQ(written(int64{1} << 40), "1099511627776");
  EXPECT_EQ(written(0.1f), "0.1");
  // Six significant digits remain, so 123456789 is rounded to 1.23457e+08.
  EXPECT_EQ(written(123456789.0), "1.23457e+08");
  EXPECT_EQ(written(true), "true");
}

TEST(OutStreamTest, WritesTheSameTextInAnyLanguage) {
  const base::CommaLocale language;
  EXPECT_EQ(written(0.1f), "0.1");
}

TEST(OutStreamTest, WritesBytesInBinaryForms) {
  // The low byte comes first: 0x102 is written as 2, then 1.
  EXPECT_EQ(written(int16{0x102}, esm_IO_BINARY), std::string("\2\1", 2));
  // 1.5f has the bits 0x3FC00000, again written from the low byte up.
  EXPECT_EQ(written(1.5f, esm_IO_BINARY4), std::string("\0\0\xC0\x3F", 4));
  EXPECT_EQ(written(true, esm_IO_BINARY), "\1");
}

TEST(OutStreamTest, IndentsLinesButNotEmptyOnes) {
  esm_OutMemStream out(esm_IO_TEXT);
  out.indent();
  out.indent();
  // Tabs are put in when a line gets its first character, so the empty line stays empty and the c,
  // written after one unindent, gets one tab.
  out << "a\n\nb\n";
  out.unindent();
  out << "c";
  EXPECT_EQ(std::string(static_cast<const char*>(out.data()), out.length()),
            "\t\ta\n\n\t\tb\n\tc");
}

TEST(InStreamTest, ReadsIntegers) {
  EXPECT_EQ(read<int32>("  # a comment\n -5"), -5);
  EXPECT_EQ(read<int32>("0x1F"), 31);
  EXPECT_EQ(read<int32>("+07"), 7);
  // A word without digits gives 0 and does not raise, unlike a bad boolean.
  EXPECT_EQ(read<int32>("none"), 0);
  // The smallest int64 is written as a difference because 9223372036854775808 alone does not fit
  // into the signed type.
  EXPECT_EQ(read<int64>("-9223372036854775808"), -9223372036854775807 - 1);
  EXPECT_EQ(read<uint32>("0X8000000F"), 0x8000000F);
}

TEST(InStreamTest, LeavesNegativeDigitsToTheNextRead) {
  InText in("-7");
  uint16 unsignedValue = 1;
  int32 rest = 0;
  in >> unsignedValue >> rest;
  // The unsigned read takes the minus sign and gives 0. The digits stay, so the next read gives 7
  // and not -7.
  EXPECT_EQ(unsignedValue, 0);
  EXPECT_EQ(rest, 7);
}

TEST(InStreamTest, ReadsFloatingPoint) {
  EXPECT_EQ(read<double>("1e3"), 1000);
  EXPECT_EQ(read<float>("-.5"), -0.5f);
  EXPECT_EQ(read<float>("5."), 5);
  EXPECT_EQ(read<float>("0.1"), 0.1f);
  EXPECT_EQ(read<double>("-2.5E-2"), -0.025);
  // Files of other programs have more digits than 64 bits.
  EXPECT_NEAR(read<double>("0.333333333333333333333333333"), 1. / 3, 1e-14);
  // 1e23 is beyond the range of 64 bit integers, so the digits cannot simply be gathered in one.
  EXPECT_DOUBLE_EQ(read<double>("100000000000000000000000"), 1e23);
}

TEST(InStreamTest, ReadsBooleans) {
  EXPECT_TRUE(read<bool>(" TRUE"));
  EXPECT_TRUE(read<bool>("1"));
  EXPECT_FALSE(read<bool>("#\nfalse"));
  EXPECT_THROW(read<bool>("yes"), esm_Error);
}

TEST(InStreamTest, TokensMatchToTheBlank) {
  InText in("\n# x\n size =  3 ab");
  // Blanks inside a token count: the data has one before the equals sign, not two. A failed accept
  // leaves the position alone, so the next two calls still find the token.
  EXPECT_FALSE(in.accept("size  ="));
  EXPECT_TRUE(in.lookAhead("size ="));
  in.expect("size =");
  in.expect("3");
  // The end of the data comes once: putting it back would repeat the last byte.
  EXPECT_FALSE(in.accept("abc"));
  in.expect("ab");
  EXPECT_TRUE(in.eof());
  EXPECT_EQ(in.get(), 0);
}

TEST(InStreamTest, ParseErrorsNameTheLine) {
  InText in("a\nb\nsize = x\n");
  in.expect("a");
  in.expect("b");
  try {
    in.expect("width =");
    FAIL();
  } catch (const ert_Error& error) {
    EXPECT_STREQ(error.text(),
                 "ert_Error esm_InStream parse error in line 3:\n"
                 "reading  'size = x'\nexpected 'width ='\n");
  }
}

TEST(InStreamTest, MissingBytesRaise) {
  esm_InMemStream in("\1\2\3", 3, esm_IO_BINARY);
  int32 value = 7;
  // Four bytes are needed and three are there. The value becomes 0 and does not keep its 7.
  EXPECT_THROW(in >> value, ert_Error);
  EXPECT_EQ(value, 0);
  char block[4];
  // From the start again, so that the block of 4 fails on the same three bytes.
  in.seekg(0, SEEK_SET);
  EXPECT_THROW(in.readBlock(block, 4), ert_Error);
  uint8 byte = 7;
  in >> byte;  // At the end single bytes are 0.
  EXPECT_EQ(byte, 0);
}

TEST(InStreamTest, CountsMustFitIntoTheData) {
  const char data[] = "\2\0\0\0abcdefg";
  esm_InMemStream in(data, 12, esm_IO_BINARY);
  // The count takes 4 of the 12 bytes, the closing zero of the literal included, and leaves 8. Two
  // elements of 4 bytes just fit, but two of 5 would need 10, so the call below raises.
  EXPECT_EQ(in.readCount(4), 2);
  in.seekg(0, SEEK_SET);
  EXPECT_THROW(in.readCount(5), ert_Error);
  InText text("2 ( 1, 2 )");
  // In text the element size is not held strictly against the data: 2 passes with 100, though far
  // fewer than 200 characters follow.
  EXPECT_EQ(text.readCount(100), 2);
  EXPECT_THROW(InText("2000000000 ( 1 )").readCount(1), ert_Error);
  EXPECT_THROW(InText("-1 ( )").readCount(1), ert_Error);
}

struct FormCase {
  const char* name;
  std::string data;
  esm_IOType ioType;
  bool isOldBinary;
};

class DetectionTest : public testing::TestWithParam<FormCase> {};

TEST_P(DetectionTest, TellsFormsByTheFirstBytes) {
  const FormCase& c = GetParam();
  esm_InMemStream in(c.data.data(), c.data.size(), esm_IO_DETECT);
  EXPECT_EQ(in.ioType(), c.ioType);
  EXPECT_EQ(in.isOldBinary(), c.isOldBinary);
  // Detection must give back the bytes it looked at, since the reader starts with them.
  EXPECT_EQ(in.tellg(), 0);
}

// Bmp and TextLikeBmp differ only in their last two bytes, so the letters BM alone do not make an
// image. Binary and OldBinary have the same ioType and differ only in isOldBinary.
INSTANTIATE_TEST_SUITE_P(
    InStream, DetectionTest,
    testing::Values(
        FormCase{"Empty", "", esm_IO_TEXT, false},
        FormCase{"Text", "ebs_IntObj 7 ", esm_IO_TEXT, false},
        FormCase{"Binary", std::string("\0\4", 2), esm_IO_BINARY4, false},
        FormCase{"OldBinary", std::string("\2\0", 2), esm_IO_BINARY4, true},
        FormCase{"Bmp", std::string("BMabcd\0\0", 8), esm_IO_BMP, false},
        FormCase{"TextLikeBmp", "BMabcdef", esm_IO_TEXT, false},
        FormCase{"Tiff", std::string("MM\0*", 4), esm_IO_TIFF, false}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace

FACE_NAMESPACE_END
