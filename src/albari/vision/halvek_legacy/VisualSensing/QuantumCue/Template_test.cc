#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Template.h"

#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// As an advanced cue has it, with its code in words 4 and 5.
std::vector<uint32> protectedWords() {
  vqc_AdvancedCue cue;
  static_cast<ebs_Object&>(cue) = makeCue({0, 1, 2, 3, 4, 5, 6, 7});
  return exported(cue);
}

vqc_Damage repair(std::vector<uint32>& wordsA) {
  const auto size = static_cast<int32>(wordsA.size());
  const vqc_Damage damage = vqc_hammingTest(wordsA.data(), size, 4, 5);
  EXPECT_EQ(vqc_hammingRepair(wordsA.data(), size, 4, 5), damage);
  return damage;
}

TEST(TemplateTest, RepairsEverySingleBit) {
  const std::vector<uint32> words = protectedWords();
  for (uint32 bit = 0; bit < words.size() * 32; ++bit) {
    std::vector<uint32> damaged = words;
    damaged[bit / 32] ^= uint32{1} << bit % 32;
    const vqc_Damage damage = repair(damaged);
    // Of the code itself one copy is enough. Bits of the negative one may look
    // like more.
    const bool isCode = bit / 32 == 4 || bit / 32 == 5;
    if (!isCode) {
      EXPECT_EQ(damage, vqc_ONE_BIT) << bit;
    }
    if (damage != vqc_SEVERAL_BITS) {
      EXPECT_EQ(damaged, words) << bit;
    }
    EXPECT_TRUE(damage != vqc_SEVERAL_BITS || bit / 32 == 5) << bit;
  }
  std::vector<uint32> damaged = words;
  damaged[5] ^= 1;
  EXPECT_EQ(repair(damaged), vqc_SEVERAL_BITS);
}

TEST(TemplateTest, NoticesTwoBits) {
  std::vector<uint32> damaged = protectedWords();
  damaged[0] ^= 8;
  damaged[11] ^= 0x80000000;
  const std::vector<uint32> before = damaged;
  EXPECT_EQ(repair(damaged), vqc_SEVERAL_BITS);
  EXPECT_EQ(damaged, before);
}

TEST(TemplateTest, ProtectsOnlyWhatItCan) {
  std::vector<uint32> words(3);
  EXPECT_EQ(vqc_hammingTest(words.data(), 3, 0, 3), vqc_OUT_OF_RANGE);
  EXPECT_THAT(errorOf([&] { vqc_hammingSetup(words.data(), 3, -1, 0); }),
              HasSubstr("posIdxA (-1) out of range [0, 2]."));
  EXPECT_THAT(errorOf([&] { vqc_hammingSetup(words.data(), 3, 0, 3); }),
              HasSubstr("negIdxA (3) out of range [0, 2]."));
  EXPECT_THAT(errorOf([&] { vqc_checksumSetup(words.data(), 3, 3); }),
              HasSubstr("idxA (3) out of range [0, 2]."));
  EXPECT_THAT(errorOf([&] { vqc_hammingParity(nullptr, 1 << 25, 0, 1); }),
              HasSubstr("Array size (33554432) too large for encoding"));
}

}  // namespace

FACE_NAMESPACE_END
