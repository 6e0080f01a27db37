/*
 * Checks the cascade and the image lookup against answers worked out by hand. The cascade is read
 * from text, and tests then change its thresholds in place.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/CascadeMap.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Its stages see one coordinate each.
constexpr char kCascade[] =
    "vfs_CascadeMap 1.00\nmap arr = ebs_ObjectArr {\n"
    "  vfs_KernelScalarMap 1.00\n  kernel = est_IdentityKernel 1.00\n"
    "  vec = ets_FloatVec ( 1 0 )\n"
    "  vfs_KernelScalarMap 1.00\n  kernel = est_IdentityKernel 1.00\n"
    "  vec = ets_FloatVec ( 0 1 )\n"
    "}\nthr arr = ebs_FloatArr ( 0 0 )\n";

TEST(CascadeMapTest, TellsHowFarAVectorComes) {
  const auto map = readFrom<vfs_CascadeMap>(kCascade);
  // The margins are 0.2 and 0.1, and their sum is divided by 2 stages. In the next line the second
  // stage fails, which gives (0.2 - 2) / 2; in the third the first fails, so the 9 is not looked
  // at.
  EXPECT_FLOAT_EQ(map.map(floatVec({0.4f, 0.2f})), 0.15f);
  EXPECT_FLOAT_EQ(map.map(floatVec({0.4f, -0.2f})), -0.9f);
  EXPECT_FLOAT_EQ(map.map(floatVec({-0.2f, 9})), -1);
  EXPECT_EQ(vfs_CascadeMap().map(floatVec({1})), 1);
}

TEST(CascadeMapTest, CountsWhatIsAboveTheThresholds) {
  auto map = readFrom<vfs_CascadeMap>(kCascade);
  map.thrArr[0] = 0.1f;
  map.thrArr[1] = -0.2f;
  // Now the margins are (0.4 - 0.1) / 2 = 0.15 and (0.2 + 0.2) / 2 = 0.2. Below, -0.1 still passes
  // the threshold of -0.2 and adds 0.05.
  EXPECT_FLOAT_EQ(map.map(floatVec({0.4f, 0.2f})), 0.175f);
  EXPECT_FLOAT_EQ(map.map(floatVec({0.4f, -0.1f})), 0.1f);
  EXPECT_FLOAT_EQ(map.map(floatVec({0.05f, 9})), -1);
}

TEST(CascadeMapTest, RefusesMapsWithoutThreshold) {
  auto map = readFrom<vfs_CascadeMap>(kCascade);
  // The counts are compared before a stage is asked, so the values of the vector do not matter.
  map.thrArr.size(1, true);
  EXPECT_THAT(errorOf([&] {
                map.map(floatVec({1, 1}));
              }),
              HasSubstr("1 thresholds for 2 maps"));
}

TEST(Hist2DScalarMapTest, LooksUpWhereTheProductsPoint) {
  vfs_Hist2DScalarMap map;
  map.vx = floatVec({1, 0});
  map.vy = floatVec({0, 1});
  map.tx = 5;
  EXPECT_THAT(errorOf([&] {
                map.map(floatVec({5, 0}));
              }),
              HasSubstr("confImageE is empty"));
  map.confImage.size(3, 2);
  for (int32 i = 0; i < 6; ++i) {
    // The rows become 255, 204, 153 and 102, 51, 0.
    map.confImage.data[i] = static_cast<uint8>(255 - 51 * i);
  }
  // Column (4 - 5 + 1) / 2 * 2 = 0 and row (-1 + 1) / 2 = 0 hold 255, and 255 / 256 is the largest
  // answer there can be.
  EXPECT_EQ(map.map(floatVec({4, -1})), 0.99609375f);
  EXPECT_EQ(map.map(floatVec({4, 1})), 102 / 256.0f);
  EXPECT_EQ(map.map(floatVec({5, 1})), 51 / 256.0f);
  EXPECT_EQ(map.map(floatVec({1e30f, 1e30f})), 0);  // Stops at the border.
  EXPECT_EQ(written(*map.clone()), written(map));
}

}  // namespace

FACE_NAMESPACE_END
