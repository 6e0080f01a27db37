#include "wireless/android/camera/orthane/modules/face_weight_sampler.h"

#include <cmath>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::PixelBox;
using common::Plane;

// 11 x 9 vertices, 10 pixels apart.
FaceWeightSamplerOptions SmallGrid() {
  return {{100, 80}, {11, 9}, {10, 10}, std::nullopt};
}

float Sum(const Plane<float, 1>& weights) {
  float sum = 0;
  for (int y = 0; y < weights.Height(); ++y) {
    for (int x = 0; x < weights.Width(); ++x) sum += weights.At(x, y);
  }
  return sum;
}

TEST(FaceWeightSamplerTest, MakesConesOfFaces) {
  FaceWeightSampler sampler(SmallGrid());
  // Vertices 2 to 5 across and 1 to 6 down: a radius of sqrt(2^2 + 3^2).
  const PixelBox face = {20, 10, 60, 70};
  const Plane<float, 1> weights = sampler.Sample({face}, std::nullopt);
  ASSERT_EQ(weights.Size(), (common::Vector2_32i{11, 9}));
  EXPECT_EQ(weights.At(4, 4), 1);
  EXPECT_FLOAT_EQ(weights.At(3, 4), 1 - 1 / std::sqrt(13.0f));
  EXPECT_FLOAT_EQ(weights.At(2, 1), 0);
  EXPECT_EQ(weights.At(6, 4), 0);  // Beyond the box.
  EXPECT_EQ(weights.At(4, 7), 0);

  const PixelBox other = {40, 10, 80, 70};
  const Plane<float, 1> both = sampler.Sample({face, other}, std::nullopt);
  EXPECT_EQ(both.At(4, 4), 1);
  EXPECT_EQ(both.At(6, 4), 1);
  EXPECT_FLOAT_EQ(both.At(5, 4), 1 - 1 / std::sqrt(13.0f));
}

TEST(FaceWeightSamplerTest, IgnoresFacesWithoutRoom) {
  FaceWeightSampler sampler(SmallGrid());
  EXPECT_EQ(Sum(sampler.Sample({{20, 20, 35, 35},    // One vertex.
                                {60, 60, 20, 20},    // Inside out.
                                {200, 0, 300, 80}},  // Outside.
                               std::nullopt)),
            0);
}

// A mask of one pixel per two of the image; 255 in the box.
Plane<uint8_t, 1> Mask(const PixelBox& people) {
  Plane<uint8_t, 1> mask(50, 40);
  for (int y = people.top; y < people.bottom; ++y) {
    for (int x = people.left; x < people.right; ++x) mask.At(x, y) = 255;
  }
  return mask;
}

Plane<float, 1> SampleMask(const FaceWeightSamplerOptions& options,
                           const Plane<uint8_t, 1>& mask, const PixelBox& face,
                           const std::optional<LensCorrection>& lens = {}) {
  NearestFaceWeightSampler sampler(options);
  sampler.SetSubjectMaskPtr(&mask);
  return sampler.Sample({face}, lens);
}

constexpr PixelBox kEverything = {0, 0, 100, 80};

TEST(NearestFaceWeightSamplerTest, CountsPeopleInsideFaces) {
  const Plane<float, 1> all =
      SampleMask(SmallGrid(), Mask({0, 0, 50, 40}), kEverything);
  EXPECT_EQ(Sum(all), 11 * 9);  // The last vertices lie one pixel outside.

  // Cells are 5 pixels of the mask. Of the person's 20 x 20 pixels, those
  // survive that lie 2 from the border.
  const Plane<float, 1> person =
      SampleMask(SmallGrid(), Mask({10, 10, 30, 30}), kEverything);
  EXPECT_EQ(person.At(4, 4), 1);
  EXPECT_FLOAT_EQ(person.At(2, 4), 0.2f);  // A window of columns 8 to 12.
  EXPECT_FLOAT_EQ(person.At(2, 2), 0.04f);
  EXPECT_FLOAT_EQ(person.At(6, 4), 0);  // Columns 28 to 32.
  EXPECT_EQ(person.At(1, 4), 0);

  // Half of the person is no face.
  const Plane<float, 1> face =
      SampleMask(SmallGrid(), Mask({10, 10, 30, 30}), {0, 0, 40, 80});
  EXPECT_EQ(face.At(3, 4), 1);
  EXPECT_FLOAT_EQ(face.At(4, 4), 0.4f);  // Columns 18 and 19 of 18 to 22.
  EXPECT_EQ(face.At(5, 4), 0);
}

TEST(NearestFaceWeightSamplerTest, NeedsRoomAroundPeople) {
  EXPECT_EQ(Sum(SampleMask(SmallGrid(), Mask({10, 10, 14, 40}), kEverything)),
            0);
  Plane<uint8_t, 1> faint(50, 40);
  faint.Fill(128);
  EXPECT_EQ(Sum(SampleMask(SmallGrid(), faint, kEverything)), 0);
}

TEST(NearestFaceWeightSamplerTest, SparesTheCentre) {
  FaceWeightSamplerOptions options = SmallGrid();
  options.modulation = {20, 5};
  const Plane<float, 1> weights =
      SampleMask(options, Mask({0, 0, 50, 40}), kEverything);
  EXPECT_FLOAT_EQ(weights.At(5, 4), 1 / (1 + std::exp(4.0f)));
  EXPECT_FLOAT_EQ(weights.At(7, 4), 0.5f);
  EXPECT_GT(weights.At(0, 0), 0.99f);
}

TEST(NearestFaceWeightSamplerTest, FollowsTheLens) {
  GeometricCalibration calibration;
  calibration.set_focal_length_x(50);
  calibration.set_focal_length_y(50);
  calibration.set_principal_point_x(50);
  calibration.set_principal_point_y(40);
  LensCorrection lens = *CreateLensCorrection(calibration);
  lens.zoom = 2;  // Vertices lie twice as far from the centre.
  const Plane<float, 1> weights =
      SampleMask(SmallGrid(), Mask({0, 0, 50, 40}), kEverything, lens);
  EXPECT_EQ(weights.At(5, 4), 1);
  EXPECT_EQ(weights.At(3, 4), 1);
  EXPECT_EQ(weights.At(2, 4), 0);
  EXPECT_EQ(weights.At(9, 4), 0);
}

TEST(NearestFaceWeightSamplerDeathTest, NeedsAMask) {
  NearestFaceWeightSampler sampler(SmallGrid());
  EXPECT_DEATH(sampler.Sample({}, std::nullopt), "Subject mask not provided.");
  const Plane<uint8_t, 1> empty;
  sampler.SetSubjectMaskPtr(&empty);
  EXPECT_DEATH(sampler.Sample({}, std::nullopt), "Invalid subject mask.");
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
