/*
 * Checks how masks and single bits change a field, and that both stream forms give back the same
 * bits.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/BitField.h"

#include <gtest/gtest.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(BitFieldTest, SetsAndClearsBits) {
  ebs_BitField field(15);
  // A mask, not a bit index: 15 loses bits 0 and 1 and becomes 12; adding 48 then gives 60.
  field.set(3, false);
  EXPECT_EQ(field.bits, 12);
  field.set(48, true);
  EXPECT_EQ(field.bits, 60);
  field.setBit(31, true);
  EXPECT_EQ(field & ebs_BitField(0x80000001), ebs_BitField(0x80000000));
  // Neither bit exists, so the field must stay as it is.
  field.setBit(32, true);
  field.setBit(-1, true);
  EXPECT_EQ(field.bits, 0x80000000 + 60);
}

TEST(BitFieldTest, ReadsWhatItWrote) {
  const ebs_BitField field(0x8000000F);
  EXPECT_EQ(written(field), "0X8000000F");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(readFrom<ebs_BitField>(written(field, ioType), ioType), field);
  }
  // Text without the 0X is read as decimal.
  EXPECT_EQ(readFrom<ebs_BitField>("17"), ebs_BitField(17));
}

}  // namespace

FACE_NAMESPACE_END
