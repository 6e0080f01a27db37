/*
 * Checks the Huffman and run-length coders, and the offset form of integers, against packed bytes
 * written out in full, by round trips, and with cut or changed data. Small wrappers give both
 * coders the same shape, string in and string out, so that tables of cases can drive either
 * through function pointers. Errors are compared as text, where an empty string stands for none.
 */
#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/ByteForm.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/Huffman.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/RunLength.h"

FACE_NAMESPACE_BEGIN

namespace {

using std::string_literals::operator""s;
using testing::EndsWith;

ebs_ByteArr makeBytes(const std::string& bytesA) {
  ebs_ByteArr arr;
  for (const char byte : bytesA) arr.append(static_cast<uint8>(byte));
  return arr;
}

std::string toString(const ebs_ByteArr& arrA) {
  return {arrA.begin(), arrA.end()};
}

std::string huffmanEncoded(const std::string& bytesA) {
  ebs_ByteArr out;
  vpi_huffmanEncode(makeBytes(bytesA), out);
  return toString(out);
}

std::string huffmanDecoded(const std::string& bytesA) {
  ebs_ByteArr out;
  vpi_huffmanDecode(makeBytes(bytesA), out);
  return toString(out);
}

std::string rlEncoded(const std::string& bytesA) {
  return toString(vpi_rlEncode(makeBytes(bytesA)));
}

std::string rlDecoded(const std::string& bytesA) {
  return toString(vpi_rlDecode(makeBytes(bytesA)));
}

// Frequent and rare bytes, and runs of them.
std::string makeText() {
  std::string text(600, 'x');
  for (int32 i = 0; i < 3000; ++i) text += static_cast<char>(i * i % 251 / 7);
  for (int32 i = 0; i < 200; ++i) text += static_cast<char>(i);
  // The suffix keeps both zeros; as a plain C string this literal would end at the first one and
  // add nothing.
  return text + "\0\0"s;
}

TEST(OffsetFormTest, KeepsTheUpperBytesOfSmallNumbers) {
  uint8 bytes[8] = {};
  vpi_putOffset(-1, bytes);
  vpi_putOffset(-2000000000, bytes + 4);
  // The form adds 0x80808080 and stores the lowest byte first: -1 becomes 0x8080807f, and
  // -2000000000 becomes 0x094aec80.
  EXPECT_THAT(bytes, testing::ElementsAre(0x7f, 0x80, 0x80, 0x80, 0x80, 0xec,
                                          0x4a, 0x09));
  EXPECT_EQ(vpi_getOffset(bytes), -1);
  EXPECT_EQ(vpi_getOffset(bytes + 4), -2000000000);
}

struct CoderCase {
  const char* name;
  std::string (*encode)(const std::string&);
  std::string (*decode)(const std::string&);
  std::string bytes;
  std::string encoded;
};

class CoderTest : public testing::TestWithParam<CoderCase> {};

TEST_P(CoderTest, GivesWhatFilesHold) {
  const CoderCase& c = GetParam();
  EXPECT_EQ(c.encode(c.bytes), c.encoded);
  EXPECT_EQ(c.decode(c.encoded), c.bytes);
}

// In HuffmanThree, c gets the code 0, a gets 1 0 and b gets 1 1. Filled from the lowest bit, "abc"
// makes 1 0 1 1 0, which is 0x0d, and so do the leaf flags 1 0 1 1. The sum 97 + 98 + 99 = 0x126
// ends the data. In LongRun, the count after an escape byte is one less than the run: 256 + 256 +
// 88 = 600.
INSTANTIATE_TEST_SUITE_P(
    Coder, CoderTest,
    testing::Values(
        CoderCase{"HuffmanThree", huffmanEncoded, huffmanDecoded, "abc",
                  "\3\0\0\0\2c\1ab\x0d\x0d\x26\1\0\0"s},
        CoderCase{"HuffmanOne", huffmanEncoded, huffmanDecoded,
                  std::string(1000, 'x'), "\xe8\3\0\0\0x"s},
        CoderCase{"LongRun", rlEncoded, rlDecoded, std::string(600, 'x'),
                  "\x58\2\0\0\0\0\xffx\0\xffx\0\x57x\x40\x19\1\0"s},
        CoderCase{"PairsStay", rlEncoded, rlDecoded, "xx",
                  "\2\0\0\0\0xx\xf0\0\0\0"s},
        CoderCase{"NoRun", rlEncoded, rlDecoded, "", "\0\0\0\0\0\0\0\0\0"s}),
    [](const auto& info) { return std::string(info.param.name); });

// Readers refuse that, but take no bytes in six.
TEST(HuffmanTest, MakesNothingOfNothing) {
  EXPECT_EQ(huffmanEncoded(""), "\0\0\0\0"s);
  EXPECT_THAT(errorOf([] { huffmanDecoded("\0\0\0\0"s); }),
              EndsWith("invalid header"));
  EXPECT_EQ(huffmanDecoded("\0\0\0\0\0\0"s), "");
}

// Of all bytes, only the escape byte itself needs three.
TEST(RunLengthTest, EscapesASingleByte) {
  std::string bytes;
  for (int32 i = 0; i < 256; ++i) bytes += static_cast<char>(i);
  const std::string encoded = rlEncoded(bytes);
  // Behind the size of four bytes stands the escape byte, 0 here, then its own occurrence as
  // escape, count 0 and value 0, then 1 and 2 as they are.
  EXPECT_EQ(encoded.substr(4, 6), "\0\0\0\0\1\2"s);
  EXPECT_EQ(rlDecoded(encoded), bytes);
}

struct DamageCase {
  const char* name;
  std::string (*encode)(const std::string&);
  std::string (*decode)(const std::string&);
};

class DamageTest : public testing::TestWithParam<DamageCase> {};

TEST_P(DamageTest, IsNoticed) {
  const DamageCase& c = GetParam();
  const std::string text = makeText();
  const std::string encoded = c.encode(text);
  EXPECT_LT(encoded.size(), text.size());
  ASSERT_EQ(c.decode(encoded), text);
  // Every cut must raise. A changed byte may do so or leave the text intact, but must not give
  // other text. Up to 700 each byte is tried, then each 37th.
  for (size_t i = 0; i < encoded.size(); i += i < 700 ? 1 : 37) {
    EXPECT_NE(errorOf([&] { c.decode(encoded.substr(0, i)); }), "") << i;
    std::string changed = encoded;
    changed[i] = static_cast<char>(changed[i] + 1);
    std::string decoded;
    if (errorOf([&] { decoded = c.decode(changed); }).empty()) {
      EXPECT_EQ(decoded, text) << i;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    Coder, DamageTest,
    testing::Values(DamageCase{"Huffman", huffmanEncoded, huffmanDecoded},
                    DamageCase{"RunLength", rlEncoded, rlDecoded}),
    [](const auto& info) { return std::string(info.param.name); });

// A few bytes cannot ask for gigabytes.
TEST(CoderTest, ChecksSizesFirst) {
  EXPECT_THAT(errorOf([] { huffmanDecoded("\xff\xff\xff\x7f\0x"s); }),
              EndsWith("invalid header"));
  EXPECT_THAT(
      errorOf([] {
        // Two leaves and 99 bytes of data leave 792 bits, far fewer than the 2147483647 bytes
        // asked for, at one bit each.
        huffmanDecoded("\xff\xff\xff\x7f\1ab\3" + std::string(99, '\0'));
      }),
      EndsWith("parse error"));
  EXPECT_THAT(errorOf([] { rlDecoded("\xff\xff\xff\x7f\0\0\xffx\0\0\0\0"s); }),
              EndsWith("decoding error (input maybe corrupt)"));
}

// Codes of two bits for "a" to "d": each byte of data holds four, not eight.
TEST(HuffmanTest, NoticesDataThatEndsWithinItsCodes) {
  std::string encoded = huffmanEncoded("abcdabcdabcdabcd");
  ASSERT_EQ(huffmanDecoded(encoded), "abcdabcdabcdabcd");
  // Forty bytes pass the first check, as 64 bits remain, but at two bits each these end after 32.
  encoded[0] = 40;  // More than the checksum holds, too.
  EXPECT_THAT(errorOf([&] { huffmanDecoded(encoded); }),
              EndsWith("parse error"));
}

TEST(HuffmanTest, WritesOnlyWhatItReads) {
  // Both sides share the limit of 1 << 24 copies: exactly that many make the round trip, one more
  // raises in the encoder already.
  EXPECT_EQ(huffmanDecoded(huffmanEncoded(std::string(1 << 24, 'x'))).size(),
            1u << 24);
  EXPECT_THAT(errorOf([] { huffmanEncoded(std::string((1 << 24) + 1, 'x')); }),
              EndsWith("16777217 times the same byte"));
}

}  // namespace

FACE_NAMESPACE_END
