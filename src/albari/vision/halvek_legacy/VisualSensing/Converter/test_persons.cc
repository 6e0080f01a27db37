/*
 * Draws made-up faces as sums of soft spots of light, with landmarks to match. The spots depend on
 * the person alone; a second generator, seeded with person and picture, varies size, roll, place,
 * contrast, brightness and noise. Spots and landmarks go through the same mapping, so they stay
 * together. The same two numbers give the same face again, which hangs on the order of the random
 * draws: a draw added or moved changes those after it.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_persons.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt2D.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kSide = 160;

// The distributions of the standard library differ between machines.
class Random {
 public:
  explicit Random(std::initializer_list<uint32> seedsA) {
    std::seed_seq seeds(seedsA);
    engineE.seed(seeds);
  }
  float operator()(float minA, float maxA) {
    // The shift leaves 24 bits, which a float holds exactly: 0 gives minA and 0xffffff gives maxA,
    // but for rounding.
    return minA + (maxA - minA) * static_cast<float>(engineE() >> 8) / 0xffffff;
  }
  float within(float rangeA) { return (*this)(-rangeA, rangeA); }

 private:
  std::mt19937 engineE;
};

// Adds height * exp(-distance^2 / width^2) to the light.
struct Spot {
  ets_Float2DVec center;
  float height, width;
};

std::vector<Spot> spotsOf(uint32 personA) {
  Random random{personA};
  std::vector<Spot> spots;
  for (int32 i = 0; i < 24; ++i) {
    // Drawn into variables one by one, which fixes their order; the order of function arguments is
    // not fixed.
    const float x = random.within(60), y = random.within(65);
    const float height = random.within(60);
    spots.push_back({{x, y}, height, random(6, 16)});
  }
  const egp_SpatialGraph landmarks = testPersonLandmarks();
  for (int32 i = 0; i < landmarks.nodeCount(); ++i) {
    // A dark spot under each landmark, the same for every person.
    spots.push_back({ets_Float2DVec(landmarks.position(i)), -60, 5});
  }
  return spots;
}

void add(const Spot& spotA, eim_FloatImage& lightA) {
  // At three widths exp(-9) is left, about 0.0001, so a height of 60 adds less than 0.01.
  const float reach = 3 * spotA.width;  // Next to nothing is left there.
  const auto [x, y] = std::pair(spotA.center.x, spotA.center.y);
  const int32 left = std::max(0, static_cast<int32>(x - reach));
  const int32 top = std::max(0, static_cast<int32>(y - reach));
  for (int32 row = top; row < kSide && row < y + reach; ++row) {
    for (int32 column = left; column < kSide && column < x + reach; ++column) {
      const float dx = static_cast<float>(column) - x;
      const float dy = static_cast<float>(row) - y;
      lightA.pixel(column, row) +=
          spotA.height *
          std::exp(-(dx * dx + dy * dy) / (spotA.width * spotA.width));
    }
  }
}

}  // namespace

TestPicture drawTestPerson(uint32 personA, uint32 pictureA) {
  Random random{personA, pictureA, 1};
  const float scale = random(0.8f, 1.2f);
  const float roll = random.within(20) * static_cast<float>(M_PI / 180);
  const float x = random.within(5), y = random.within(5);
  const float contrast = random(0.8f, 1.2f);
  const float brightness = 128 + random.within(10);
  ets_Float2DAlt place = ets_Float2DAlt().setRotation(roll, {}) *
                         ets_Float2DAlt().setScale(scale, {});
  // The middle of the face is at (0, 0) and comes to (80, 80), give or take 5.
  place.vec = {x + kSide / 2, y + kSide / 2};

  eim_FloatImage light;
  light.size(kSide, kSide);
  light.fill(0);
  for (Spot& spot : spotsOf(personA)) {
    add({place.mapVec(spot.center), spot.height, spot.width * scale}, light);
  }

  TestPicture picture;
  picture.image.size(kSide, kSide);
  std::transform(
      light.begin(), light.end(), picture.image.begin(), [&](float lightA) {
        const float value = brightness + contrast * lightA + random.within(8);
        // Clamped first, since converting a float outside the range of uint8 is undefined.
        return static_cast<uint8>(std::clamp(value, 0.f, 255.f));
      });
  picture.graph = testPersonLandmarks();
  picture.graph.mapXY(place);
  for (int32 i = 0; i < picture.graph.nodeCount(); ++i) {
    picture.graph.position(i).x += random.within(1);
    picture.graph.position(i).y += random.within(1);
  }
  return picture;
}

// Places relative to the middle of the face. Without roll, shift or scaling, node 0 is drawn at
// (50, 60). spotsOf() uses them, too, so a change here alters the pictures.
egp_SpatialGraph testPersonLandmarks() {
  egp_SpatialGraph graph;
  graph.addNode(0, {-30, -20, 0});
  graph.addNode(1, {30, -20, 0});
  graph.addNode(2, {0, 10, 0});
  graph.addNode(3, {-20, 35, 0});
  graph.addNode(4, {20, 35, 0});
  return graph;
}

FACE_NAMESPACE_END
