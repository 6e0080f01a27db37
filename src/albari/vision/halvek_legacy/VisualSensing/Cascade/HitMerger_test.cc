#include "albari/vision/halvek_legacy/VisualSensing/Cascade/HitMerger.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

FACE_NAMESPACE_BEGIN

namespace {

vde_DetInfo window(float rollA, float activityA) {
  return vde_DetInfo({10, 10, 1}, activityA, 0, 0, rollA);
}

struct MeanCase {
  std::vector<vde_DetInfo> windows;
  float rollDev, roll, activity;
};

TEST(HitMergerTest, AveragesAboutTheStrongest) {
  for (const MeanCase& c :
       {MeanCase{
            {window(10, 2), window(20, 1), window(30, 1)}, 15, 13.3333f, 3},
        MeanCase{{window(170, 2), window(-170, 1)}, 30, 176.6667f, 3},
        MeanCase{{window(10, 0)}, 0, 10, 0}}) {
    vbs_MergeSettings settings;
    settings.outlierRollDev = c.rollDev;
    vde_DetInfoArr hits;
    for (const vde_DetInfo& hit : c.windows) hits.append(hit);
    ebs_IntArr places;
    places.size(hits.size(), false);
    std::iota(places.begin(), places.end(), 0);
    const vde_DetInfo mean = vbs_HitMerger(settings, 20, 20)
                                 .mean(hits, places.begin(), places.end());
    EXPECT_NEAR(mean.roll, c.roll, 1e-3);
    EXPECT_EQ(mean.act, c.activity);
    EXPECT_EQ(mean.uls.x, 10);
    EXPECT_EQ(mean.uls.z, 1);
  }
}

}  // namespace

FACE_NAMESPACE_END
