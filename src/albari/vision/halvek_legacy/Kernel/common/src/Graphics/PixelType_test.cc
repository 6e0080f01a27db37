/*
 * Checks that pixels of the different types are split into and packed from 8-bit channels with the
 * right shifts and rounding, and that names and numbers outside the enum raise.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/PixelType.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Gathers the four output arguments in the order red, green, blue, alpha.
std::vector<int> decompose(egr_PixelType pixelTypeA, uint32 pixelA) {
  uint8 red, green, blue, alpha;
  egr_decompose(pixelTypeA, pixelA, red, green, blue, alpha);
  return {red, green, blue, alpha};
}

TEST(PixelTypeTest, Decomposes) {
  EXPECT_THAT(decompose(egr_BIT_MASK, 1), ElementsAre(255, 255, 255, 255));
  EXPECT_THAT(decompose(egr_BYTE_GRAY, 7), ElementsAre(7, 7, 7, 255));
  // The fields are 31, 1 and 1. Shifted up by three bits they give 248, 8 and 8, so full red does
  // not reach 255.
  EXPECT_THAT(decompose(egr_SHORT_555_RGB, 0x7C21),
              ElementsAre(248, 8, 8, 255));
  EXPECT_THAT(decompose(egr_SHORT_565_RGB, 0xFFFF),
              ElementsAre(248, 252, 248, 255));
  // The top byte 0x99 is dropped here, but becomes alpha in the next case.
  EXPECT_THAT(decompose(egr_LONG_RGB, 0x99123456),
              ElementsAre(0x12, 0x34, 0x56, 255));
  EXPECT_THAT(decompose(egr_LONG_ARGB, 0x99123456),
              ElementsAre(0x12, 0x34, 0x56, 0x99));
}

TEST(PixelTypeTest, Composes) {
  // The product has to exceed 128 * 128 * 128, so middle gray itself still gives 0.
  EXPECT_EQ(egr_compose(egr_BIT_MASK, 128, 128, 128, 255), 0u);
  EXPECT_EQ(egr_compose(egr_BIT_MASK, 129, 128, 128, 255), 1u);
  // 61 / 3 is cut to 20.
  EXPECT_EQ(egr_compose(egr_BYTE_GRAY, 10, 20, 31, 255), 20u);
  EXPECT_EQ(egr_compose(egr_SHORT_555_RGB, 255, 8, 16, 255), 0x7C22u);
  EXPECT_EQ(egr_compose(egr_SHORT_565_RGB, 255, 4, 16, 255), 0xF822u);
  EXPECT_EQ(egr_compose(egr_LONG_RGB, 1, 2, 3, 255), 0x010203u);
  EXPECT_EQ(egr_compose(egr_LONG_ARGB, 1, 2, 3, 255), 0xFF010203u);
}

TEST(PixelTypeTest, HasNames) {
  EXPECT_EQ(egr_string(egr_SHORT_565_RGB), "egr_SHORT_565_RGB");
  EXPECT_EQ(egr_pixelType("egr_LONG_ARGB"), egr_LONG_ARGB);
  EXPECT_THAT(errorOf([] { egr_pixelType("egr_LONG"); }),
              HasSubstr("invalid string 'egr_LONG'"));
  EXPECT_THAT(errorOf([] { egr_bitsPerPixel(egr_PixelType{6}); }),
              HasSubstr("invalid type number '6'"));
}

}  // namespace

FACE_NAMESPACE_END
