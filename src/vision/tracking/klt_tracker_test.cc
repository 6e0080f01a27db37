/*
 * Runs the tracker on a synthetic noise image whose middle third is flat, so that a feature's
 * column decides whether its track survives. Follow repeats the same image once and returns the
 * ids in their final order, which shows how tracks were swapped or removed. Other tests drive a
 * tracker directly over several frames, a shifted image or wrong input.
 */
#include "vision/tracking/klt_tracker.h"

#include <cmath>
#include <cstdint>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "vision/image/test_util.h"
#include "vision/tracking/gaussian_pyramid.h"

namespace vision::tracking {
namespace {

using features::Feature;
using testing::ElementsAre;
using Image = WImageBufferC<uint8_t, 1>;

// Noise, but nothing to hold on to in the middle third.
class KLTTrackerTest : public testing::Test {
 protected:
  KLTTrackerTest() : image_(120, 60) {
    image::FillWithNoise(1, &image_);
    // Columns 40 to 79 become 128 and so have no gradient; the others are read from the image
    // being filled and keep their noise.
    image::FillImage(
        [this](int x, int y) { return x / 40 == 1 ? 128 : image_.Row(y)[x]; },
        &image_);
  }

  // The ids of all tracks after one frame in which nothing moved.
  std::vector<int> Follow(const KLTTrackerOptions& options,
                          const std::vector<Feature>& features) {
    KLTTracker tracker(options, &factory_);
    tracker.Initialize(image_, features);
    tracker.TrackImage(image_);
    // Saved here because the tracker dies with this call, and the ids may include lost tracks.
    num_tracks_ = tracker.NumTracks();
    return Ids(tracker);
  }

  static std::vector<int> Ids(const KLTTracker& tracker) {
    std::vector<int> ids;
    for (const KLTTrack& track : tracker.tracks()) ids.push_back(track.id);
    return ids;
  }

  GaussianPyramidFactory factory_{{1, 2}};
  Image image_;
  int num_tracks_ = -1;
};

constexpr Feature kLeft = {20, 30, 0}, kFlat = {60, 30, 0},
                  kRight = {100, 30, 0};

TEST_F(KLTTrackerTest, LostTracksMoveBehindTheActiveOnes) {
  KLTTracker tracker(KLTTrackerOptions(), &factory_);
  tracker.Initialize(image_, {kLeft, kFlat, kRight});
  tracker.TrackImage(image_);
  // The second frame shows that a lost track is left alone: it stays at one position while the
  // others reach three.
  tracker.TrackImage(image_);
  EXPECT_EQ(tracker.NumTracks(), 2);
  EXPECT_THAT(Ids(tracker), ElementsAre(0, 2, 1));
  const KLTTrack &right = tracker.tracks()[1], &lost = tracker.tracks()[2];
  EXPECT_TRUE(right.active);
  EXPECT_EQ(right.positions.size(), 3u);
  EXPECT_EQ(right.positions.back().x, 100);
  EXPECT_LT(right.error, 0.01f);
  EXPECT_FALSE(lost.active);
  EXPECT_EQ(lost.positions.size(), 1u);
  EXPECT_TRUE(std::isinf(lost.error));
}

TEST_F(KLTTrackerTest, LostTracksMayBeForgotten) {
  KLTTrackerOptions options;
  options.remove_lost_tracks = true;
  // Id 0 is lost and trades places with 3, giving 3, 1, 2, 0; then 2 is lost in the last active
  // place, and both at the end are erased.
  EXPECT_THAT(Follow(options, {kFlat, kLeft, kFlat, kRight}),
              ElementsAre(3, 1));
  EXPECT_EQ(num_tracks_, 2);
}

TEST_F(KLTTrackerTest, OfTwoCloseTracksTheFirstStays) {
  KLTTrackerOptions options;
  EXPECT_THAT(Follow(options, {{10, 10, 0}, {11.5f, 12, 0}}),
              ElementsAre(0, 1));
  EXPECT_EQ(num_tracks_, 2);
  options.duplicate_distance = 2;
  // The third is only close to the second, which goes.
  Follow(options, {{10, 10, 0}, {11.5f, 12, 0}, {13, 13.5f, 0}});
  EXPECT_EQ(num_tracks_, 2);
  // 2.5 columns are more than 2, so sharing a row is not enough to merge.
  Follow(options, {{10, 10, 0}, {12.5f, 10, 0}});
  EXPECT_EQ(num_tracks_, 2);
}

TEST_F(KLTTrackerTest, NewFeaturesGetNewIds) {
  KLTTracker tracker(KLTTrackerOptions(), &factory_);
  tracker.Initialize(image_, {kLeft, kRight});
  tracker.TrackImage(image_);
  tracker.ResetFeatures({kRight, kLeft});
  EXPECT_THAT(Ids(tracker), ElementsAre(2, 3));
  tracker.TrackImage(image_);
  EXPECT_EQ(tracker.tracks()[0].positions.size(), 2u);
  EXPECT_EQ(tracker.tracks()[0].start_time, 0);
}

TEST_F(KLTTrackerTest, PredictionsSayWhereToLook) {
  Image moved(120, 60);
  // The content moves 15 columns to the right, which takes the feature from 20 to 35; the columns
  // before 15 repeat column 0.
  image::FillImage(
      [this](int x, int y) { return image_.Row(y)[std::max(x - 15, 0)]; },
      &moved);
  KLTTracker tracker(KLTTrackerOptions(), &factory_);
  tracker.Initialize(image_, {kLeft});
  // The guess is off by 0.4 columns and 0.3 rows, more than the 0.1 allowed below, so the solver
  // has to refine it.
  const std::vector<ImagePoint> predictions = {{34.6f, 30.3f}};
  tracker.Track(moved, &predictions);
  ASSERT_EQ(tracker.NumTracks(), 1);
  EXPECT_NEAR(tracker.tracks()[0].positions.back().x, 35, 0.1);
  EXPECT_NEAR(tracker.tracks()[0].positions.back().y, 30, 0.1);
}

TEST_F(KLTTrackerTest, MisuseEndsTheProcess) {
  KLTTracker tracker(KLTTrackerOptions(), &factory_);
  EXPECT_DEATH(tracker.ResetFeatures({}), "KLT not initialized");
  EXPECT_DEATH(tracker.TrackImage(image_), "KLT not initialized");
  tracker.Initialize(image_, {kLeft});
  EXPECT_DEATH(tracker.TrackImage(Image(121, 60)), "Dimension mismatch");
  // Two predictions for one active track; the image has the right size, so the check on their
  // number is the one that fails.
  const std::vector<ImagePoint> predictions(2);
  EXPECT_DEATH(tracker.Track(image_, &predictions),
               "Number of predictions doesn't match active tracks");
}

}  // namespace
}  // namespace vision::tracking
