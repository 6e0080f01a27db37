#include "korvane/compiler/assembler/isa_encoding.h"

#include "gtest/gtest.h"

namespace korvane::assembler {
namespace {

using common::hardware::IsaVersion;

TEST(IsaEncodingTest, NewerProcessorsKnowMore) {
  const struct {
    IsaVersion version;
    size_t scalar, math, mad;
  } kSizes[] = {{IsaVersion::TAVIK, 10, 31, 13},
                {IsaVersion::PELMAR, 12, 46, 49},
                {IsaVersion::MIRLOX, 12, 47, 49},
                {IsaVersion::BORVELL, 12, 47, 49}};
  for (const auto& sizes : kSizes) {
    const IsaEncoding encoding(sizes.version);
    EXPECT_EQ(encoding.scalar.codes().size(), sizes.scalar);
    EXPECT_EQ(encoding.math.codes().size(), sizes.math);
    EXPECT_EQ(encoding.mad.codes().size(), sizes.mad);
    EXPECT_EQ(encoding.memory.codes().size(), 16u);
    EXPECT_EQ(encoding.scalar_predicates.codes().size(), 16u);
  }
  EXPECT_DEATH(IsaEncoding(static_cast<IsaVersion>(99)),
               "Unknown isa_version 99");
}

TEST(IsaEncodingTest, FlagsAddToCodes) {
  const IsaEncoding encoding(IsaVersion::BORVELL);
  EXPECT_EQ(encoding.math.CodeOf("add.s.ci.ov"), 23u);
  EXPECT_EQ(encoding.math.CodeOf("sub.co"), 26u);
  EXPECT_EQ(encoding.math.CodeOf("avg.s"), 54u);
  EXPECT_EQ(encoding.mad.CodeOf("msubww.s.pk.ov"), 47u);
  EXPECT_EQ(encoding.mad_shift.NameOf(33), "f8.rtn");
  for (const auto& [name, code] : encoding.scalar.codes()) {
    EXPECT_EQ(code & 3, 3u) << name;
  }
}

TEST(IsaEncodingTest, UnknownCodesNameTheirTable) {
  const IsaEncoding first(IsaVersion::TAVIK);
  EXPECT_EQ(first.math.NameOf(0), "abs");
  EXPECT_DEATH(first.math.NameOf(7), "Map Math does not contain value 0x7");
  EXPECT_DEATH(first.math.CodeOf("popc"),
               "Map Math does not contain name popc");
}

}  // namespace
}  // namespace korvane::assembler
