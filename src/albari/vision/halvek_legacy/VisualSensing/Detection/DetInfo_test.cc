#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"

#include <initializer_list>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kSize = 10;  // Of the pattern.

vde_DetInfoArr infos(std::initializer_list<vde_DetInfo> infosA) {
  vde_DetInfoArr arr;
  for (const vde_DetInfo& info : infosA) arr.append(info);
  return arr;
}

vde_DetInfo at(float xA, float yA, float actA) {
  return vde_DetInfo({xA, yA, 1}, actA);
}

std::string numbers(const ebs_IntArr& arrA) {
  std::string text;
  for (const int32 number : arrA) text += std::to_string(number) + " ";
  return text;
}

TEST(DetInfoArrTest, SortsByActivity) {
  const vde_DetInfoArr arr =
      infos({at(0, 0, 0.1f), at(0, 0, 0.9f), at(0, 0, -0.4f)});
  EXPECT_EQ(numbers(arr.sortIndexes(1)), "1 0 2 ");
  EXPECT_EQ(numbers(arr.sortIndexes(0)), "2 0 1 ");
  // Trackers rely on this order of equal ones.
  EXPECT_EQ(numbers(infos({at(0, 0, 1), at(0, 0, 1)}).sortIndexes(1)), "1 0 ");
}

TEST(DetInfoArrTest, MergesWhatOverlapsTheStrongest) {
  vde_DetInfoArr arr = infos({at(0, 0, 0.5f), at(5, 0, 0.9f), at(0, 5, 0.7f)});
  EXPECT_EQ(arr.mergeOverlaps(1, kSize, kSize), 3);
  ASSERT_EQ(arr.mergeOverlaps(0.25f, kSize, kSize), 2);
  EXPECT_EQ(arr[0].act, 0.9f);
  EXPECT_EQ(arr[0].hit, 2);
  EXPECT_EQ(arr[0].uls.x, 5);
  EXPECT_EQ(arr[1].act, 0.7f);
  EXPECT_EQ(arr[1].hit, 1);
}

TEST(DetInfoArrTest, CountsHitsOnlyOfTheSamePose) {
  vde_DetInfoArr arr = infos({at(0, 0, 1), at(0, 0, 2), at(0, 0, 3)});
  arr[0].roll = 10;
  arr[1].pan = 10;
  EXPECT_EQ(arr.mergeOverlapsSamePose(0.5f, kSize, kSize), 2);
  EXPECT_EQ(arr[0].hit, 1);
  EXPECT_EQ(arr.mergeOverlaps(0.5f, kSize, kSize), 1);
  EXPECT_EQ(arr[0].hit, 2);
}

TEST(DetInfoArrTest, GroupsWithoutMoving) {
  const vde_DetInfoArr arr =
      infos({at(50, 0, 0.1f), at(1, 0, 0.2f), at(50, 1, 0.5f), at(0, 0, 0.9f)});
  ebs_IntArr indexes, sizes;
  EXPECT_EQ(arr.group(0.25f, kSize, kSize, indexes, sizes), 2);
  EXPECT_EQ(numbers(indexes), "3 1 2 0 ");
  EXPECT_EQ(numbers(sizes), "2 2 ");
  EXPECT_EQ(vde_DetInfoArr().group(0.25f, kSize, kSize, indexes, sizes), 0);
  EXPECT_EQ(indexes.size() + sizes.size(), 0);
}

TEST(DetInfoArrTest, DropsWhatWasHitTooRarely) {
  vde_DetInfoArr arr = infos({at(0, 0, 1), at(1, 0, 1), at(2, 0, 1)});
  arr[1].hit = 3;
  arr[2].hit = 2;
  ASSERT_EQ(arr.filterHits(2), 2);
  EXPECT_EQ(arr[0].hit, 3);
  EXPECT_EQ(arr[1].hit, 2);
}

TEST(DetInfoTest, MergesArraysThatBelongTogether) {
  ets_Float3DVecArr uls;
  ebs_FloatArr acts;
  ebs_IntArr ids;
  for (const int32 id : {0, 1, 2}) {
    uls.append({id == 1 ? 50.0f : 0.0f, 0, 1});
    acts.append(static_cast<float>(id));
    ids.append(id);
  }
  EXPECT_EQ(vde_mergeOverlaps(0.5f, kSize, kSize, uls, acts, ids), 2);
  EXPECT_EQ(numbers(ids), "2 1 ");
  acts.append(1);
  EXPECT_NE(errorOf([&] { vde_mergeOverlaps(0.5f, kSize, kSize, uls, acts); }),
            "");
}

TEST(DetInfoTest, FindsTheCentreOfWholePixels) {
  const ets_Float3DVec center = vde_ulsToCenter({1, 2, 2}, 5, 10);
  EXPECT_EQ(center.x, 5);
  EXPECT_EQ(center.y, 12);
  EXPECT_EQ(vde_centerToUls(center, 5, 10).x, 1);
}

}  // namespace

FACE_NAMESPACE_END
