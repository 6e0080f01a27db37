/*
 * Tests the packed vector from its exact bit layout up to its products, its assignment and its
 * stream forms. The helpers expand a vector, make a sine wave as input and print the packed words
 * as hexadecimal text. Most expectations compare with the expanded vectors or with a freshly
 * packed one.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"

#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

ets_FloatVec expanded(const ets_CompactVec& vecA) {
  ets_FloatVec vec;
  vecA.expand(vec);
  return vec;
}

ets_FloatVec wave(int32 sizeA) {
  ets_FloatVec vec;
  for (int32 i = 0; i < sizeA; ++i) vec.append(std::sin(i * 0.7f) * 3);
  return vec;
}

// The data words, in hexadecimal form the last bytes of the binary form.
std::string words(const ets_CompactVec& vecA) {
  const std::string data = written(vecA, esm_IO_BINARY);
  std::string text;
  // The array holds 1 + size * bits / 16 words of two bytes each. Four codes of 5 bits are 20
  // bits, so 1 + 20 / 16 = 2 words are shown.
  for (size_t i = data.size() - 2 * (1 + vecA.size() * vecA.bits() / 16);
       i < data.size(); i += 2) {
    // Four digits, a blank and the closing zero.
    char word[6];
    // The low byte comes first in the stream, so the second one is printed first.
    std::snprintf(word, sizeof(word), "%02X%02X ",
                  static_cast<uint8>(data[i + 1]), static_cast<uint8>(data[i]));
    text += word;
  }
  return text;
}

TEST(CompactVecTest, PacksCodesWithoutGaps) {
  const ets_FloatVec four = floatVec({1, -0.5f, 0.25f, -1});
  // The largest 5-bit code is 15, so the elements become 15, -7.5 rounded to -8, 3.75 rounded to
  // 4, and -15. As 5-bit patterns 0F, 18, 04 and 11, shifted by 0, 5, 10 and 15 bits, they make
  // 8930F, low word first.
  EXPECT_EQ(words({four, 5}), "930F 0008 ");
  EXPECT_EQ(expanded({four, 5}), floatVec({1, -0.533333f, 0.266667f, -1}));
  EXPECT_EQ(words({floatVec({1, -0.5f, 0.25f, 0.1f, -1}), 4}), "12C7 0009 ");
  // A half rounds to the even code, and full words leave an empty one behind.
  EXPECT_EQ(words({floatVec({1, -0.5f, 0.25f}), 8}), "C07F 0020 ");
  EXPECT_EQ(words({floatVec({1, -1}), 8}), "817F 0000 ");
}

TEST(CompactVecTest, StaysWithinHalfAStep) {
  const ets_FloatVec vec = wave(37);
  for (int32 bits = 2; bits <= 16; ++bits) {
    const ets_FloatVec read = expanded({vec, bits});
    // The largest code is 2^(bits - 1) - 1: 1 with 2 bits, 127 with 8.
    const float step = vec.max() / ((1 << (bits - 1)) - 1);
    ASSERT_EQ(read.size(), vec.size());
    for (int32 i = 0; i < vec.size(); ++i)
      EXPECT_NEAR(read[i], vec[i], 0.501f * step) << bits;
  }
}

TEST(CompactVecTest, MultipliesLikeTheExpandedVectors) {
  const ets_FloatVec vec = wave(37);
  const ets_FloatVec other = wave(40).part(37, 3);
  for (int32 bits = 2; bits <= 16; ++bits) {
    const ets_CompactVec compact(vec, bits);
    EXPECT_NEAR(compact.dotProduct(other.data), expanded(compact).dotPrd(other),
                1e-3);
    // 18 - bits stays within 2 to 16 and pairs 2 with 16 or 3 with 15. Two vectors of 8 bits take
    // the byte path, the mixed pairs the code readers.
    for (const int32 otherBits : {bits, 18 - bits}) {
      const ets_CompactVec otherCompact(other, otherBits);
      EXPECT_NEAR(compact * otherCompact,
                  expanded(compact).dotPrd(expanded(otherCompact)), 1e-3);
    }
  }
  EXPECT_THAT(
      errorOf([&] { ets_CompactVec(vec, 8) * ets_CompactVec(wave(3), 8); }),
      testing::HasSubstr("Vectors have different size"));
}

TEST(CompactVecTest, MultipliesLongVectors) {
  // Beyond the 131071 elements of the byte path: 200000 * 127 * 127 = 3225800000 would not fit an
  // int32.
  constexpr int32 kSize = 200000;
  ets_FloatVec ones;
  ones.size(kSize, false);
  ones.fill(1);
  const ets_CompactVec compact(ones, 8);
  EXPECT_NEAR(compact * compact, kSize, 0.1);
}

TEST(CompactVecTest, KeepsItsBitsForTheNextVector) {
  ets_CompactVec vec(wave(5), 12);
  // Drops the elements but not the 12 bits, which the assignment below then packs with.
  vec.free();
  EXPECT_EQ(vec.size(), 0);
  static_cast<ebs_Object&>(vec) = wave(3);
  EXPECT_EQ(vec, ets_CompactVec(wave(3), 12));
  EXPECT_THAT(errorOf([&] { vec.create(wave(3), 17); }),
              testing::HasSubstr("not supported"));
  EXPECT_EQ(vec, ets_CompactVec(wave(3), 12));
  EXPECT_FALSE(vec == ets_CompactVec(wave(3), 11));
}

TEST(CompactVecTest, HoldsZerosAndNothing) {
  EXPECT_EQ(expanded({floatVec({0, 0}), 8}), floatVec({0, 0}));
  EXPECT_EQ(expanded({ets_FloatVec(), 8}), ets_FloatVec());
}

TEST(CompactVecTest, ReadsWhatItWrote) {
  // The codes 127 and -127 are the bytes 7F and 81, and the word 817F is -32385 as a signed
  // number. The factor is 1 / (127 * 256).
  EXPECT_EQ(written(ets_CompactVec(floatVec({1, -1}), 8)),
            "ets_CompactVec 1.00\nsize =       2\nbits =       8\nbwd factor = "
            "3.07579e-05\n"
            "data arr =   ebs_ShortArr size = 2 ( -32385, 0 )\n");
  for (const ets_CompactVec& vec :
       {ets_CompactVec(), ets_CompactVec(wave(9), 7)}) {
    // Starts with other contents and bits, so anything left over from them would show.
    ets_CompactVec read(wave(2), 3);
    readFrom(written(vec, esm_IO_BINARY), read, esm_IO_BINARY);
    EXPECT_EQ(read, vec);
  }
}

TEST(CompactVecTest, RefusesDataThatProductsWouldReadBeyond) {
  const std::string text = written(ets_CompactVec(wave(4), 8));
  // Four codes of 8 bits lie in three words, the last one empty. Six codes, or four of 12 bits,
  // would fill these 48 bits exactly and must still be refused, since the empty word has to
  // remain.
  for (const auto& [right, wrong] :
       {std::pair("size =       4", "size = 6"),
        std::pair("size =       4", "size = -1"),
        std::pair("size =       4", "size = 2147483647"),
        std::pair("bits =       8", "bits = 12"),
        std::pair("bits =       8", "bits = 1"),
        std::pair("bits =       8", "bits = 17")}) {
    std::string changed = text;
    changed.replace(changed.find(right), std::string(right).size(), wrong);
    ets_CompactVec vec(wave(2), 8);
    EXPECT_THAT(errorOf([&] { readFrom(changed, vec); }),
                testing::HasSubstr("cannot hold"))
        << wrong;
    // A refused read must not touch the target.
    EXPECT_EQ(vec, ets_CompactVec(wave(2), 8));
  }
}

}  // namespace

FACE_NAMESPACE_END
