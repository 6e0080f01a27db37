/*
 * Checks that status() derives bit 30 from the top flag, and that text, binary and assignment
 * carry the stored word unchanged.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DataCarrier.h"

#include <gtest/gtest.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

class Carrier : public ebs_DataCarrier {
 public:
  // Makes the protected stored word visible, to compare it with status().
  uint32 word() const { return statusE.bits; }
};

TEST(DataCarrierTest, ShowsTheFlagAndItsOpposite) {
  Carrier carrier;
  EXPECT_EQ(carrier.status().bits, 0x40000000);
  carrier.setTopFlag(true);
  EXPECT_TRUE(carrier.topFlag());
  EXPECT_EQ(carrier.status().bits, 0x80000000);
  EXPECT_EQ(carrier.word(), 0x80000000);
  carrier.setTopFlag(false);
  EXPECT_EQ(carrier.word(), 0);
}

TEST(DataCarrierTest, KeepsItsStoredWord) {
  // Bits 31 and 30 are both set, which status() never shows: it clears bit 30 and gives
  // 0x80000001.
  const std::string text = "ebs_DataCarrier status = 0XC0000001\n";
  const auto carrier = readFrom<Carrier>(text);
  EXPECT_EQ(carrier.status().bits, 0x80000001);
  EXPECT_EQ(written(carrier), text);
  const auto binary =
      readFrom<Carrier>(written(carrier, esm_IO_BINARY), esm_IO_BINARY);
  EXPECT_EQ(written(binary), text);
  Carrier copy;
  // Through the base reference the virtual operator= is called; a plain assignment would take
  // Carrier's implicit one.
  static_cast<ebs_Object&>(copy) = carrier;
  EXPECT_EQ(written(copy), text);
}

}  // namespace

FACE_NAMESPACE_END
