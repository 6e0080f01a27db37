/*
 * Moves the scanner over images with one bright block and checks which windows it offers: every
 * place across the phases, only those inside the region, and errors for settings it cannot show.
 * Bits are read from columnWords(), one word a column with the top row in the lowest bit.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanner.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;

// One bright block of 2 x 2 pixels, which only one phase shows as one pixel.
eim_ByteImage blockImage(int32 xA, int32 yA) {
  eim_ByteImage image(41, 41);
  image.fill(100);
  for (int32 i = 0; i < 4; ++i) image.pixel(xA + i % 2, yA + i / 2) = 200;
  return image;
}

TEST(LocalScannerTest, SeesEveryPlaceInPhases) {
  vbf_LocalScanner scanner;
  scanner.patchWidth = scanner.patchHeight = 4;
  scanner.scaleExp = 1;
  scanner.assign(blockImage(21, 20), vbf_BitParam());
  std::string found;
  do {
    scanner.region({16, 16, 31, 30});
    // 16 to 31 and 16 to 30 both become 8 to 15 when halved, which leaves 3 x 3 windows of 4.
    EXPECT_EQ(scanner.positions(), (15 - 8 - 4) * (15 - 8 - 4));
    do {
      // A single bright pixel, one to the right and one below the corner.
      const uint32* const words = scanner.columnWords();
      const bool isAlone =
          (words[0] & 7) == 0 && (words[1] & 7) == 2 && (words[2] & 7) == 0;
      if (!isAlone) continue;
      const ets_Float2DVec place = scanner.position(scanner.index());
      found += ebs_format("(%g %g) ", place.x, place.y);
    } while (scanner.next());
  } while (scanner.nextPhase());
  // Only phase (1, 0) halves the block at (21, 20) into one pixel, at (10, 10). The window starts
  // one before it, at (9, 9), which is (19, 18) in the image.
  EXPECT_EQ(found, "(19 18) ");
  EXPECT_FALSE(scanner.nextPhase());
}

TEST(LocalScannerTest, StaysInItsRegion) {
  vbf_LocalScanner scanner;
  scanner.patchWidth = scanner.patchHeight = 8;
  scanner.assign(blockImage(10, 12), vbf_BitParam());
  EXPECT_EQ(scanner.positions(), 33 * 33);
  scanner.goTo(10, 12);
  // The block covers the two upper rows of column 1.
  EXPECT_EQ(scanner.columnWords()[1] & 7, 3);
  EXPECT_EQ(scanner.index(), 10 + 12 * 41);
  scanner.region({-5, 30, 10, 99});
  // Cut to the image, the region is 0 to 10 by 30 to 41: (10 - 8) * (11 - 8).
  EXPECT_EQ(scanner.positions(), 2 * 3);
  scanner.goTo(1, 32);
  EXPECT_THAT(errorOf([&] { scanner.goTo(2, 32); }),
              EndsWith("xA out of range"));
  EXPECT_THAT(errorOf([&] { scanner.goTo(1, 33); }),
              EndsWith("yA out of range"));
  scanner.region({50, 0, 90, 40});
  EXPECT_EQ(scanner.positions(), 0);
}

TEST(LocalScannerTest, RefusesWhatItCannotShow) {
  vbf_LocalScanner scanner;
  vbf_BitParam param;
  const auto error = [&] {
    return errorOf([&] { scanner.assign(blockImage(0, 0), param); });
  };
  // Halving 41 pixels four times leaves about 2.
  scanner.scaleExp = 4;
  EXPECT_THAT(error(), EndsWith("image is too small"));
  scanner.scaleExp = 99;
  EXPECT_THAT(error(), EndsWith("scale exp must be from 0 to 15"));
  scanner.scaleExp = 0;
  param.innerRadius = 1;
  EXPECT_THAT(error(), EndsWith("outer radius <= inner radius"));
}

}  // namespace

FACE_NAMESPACE_END
