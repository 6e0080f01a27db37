/*
 * Compares the layers with plain formulas written out in the tests. expectResult() runs a layer
 * and the byte layer that convertToInt8() makes of it on the same pattern, and wants both to equal
 * the formula exactly. This works because inputs and weights are small integers and the exponents
 * are 0, so nothing is rounded or cut off. Further tests cover the exponents of byte activations,
 * very large pools, and layers whose sizes contradict each other.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <functional>

#include "albari/vision/halvek_legacy/VisualSensing/Networks/PlainLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/WeightedLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Small integers, so that bytes hold all results.
vin_Image pattern(int32 widthA, int32 heightA, uint32 seedA, int32 largestA) {
  // The same seed gives the same image. The upper half of the seed, modulo 2 * largestA + 1, less
  // largestA, lies between -largestA and largestA; the cast comes before the subtraction, which
  // would wrap around in unsigned numbers.
  vin_Image image({widthA, heightA}, 0);
  for (float& number : image) {
    seedA = seedA * 1664525 + 1013904223;
    number = static_cast<float>(
        static_cast<int32>((seedA >> 16) % (2 * largestA + 1)) - largestA);
  }
  return image;
}

// Gives each weight image its own seed, so a layer that mixes them up is noticed. Weights are from
// -2 to 2, and with rExp 0 the bytes of the twin are the results themselves.
template <typename Layer>
void setWeights(int32 countA, int32 widthA, int32 heightA, Layer& layerA) {
  layerA.rExp = 0;
  layerA.weightImageArr.size(countA, false);
  for (int32 i = 0; i < countA; ++i) {
    layerA.weightImageArr[i] = pattern(widthA, heightA, i + 1, 2);
  }
}

constexpr int32 kBundle = 3;
// The window starts away from the corner, to show that a layer heeds both offsets. In the input it
// moves by a whole bundle, so the numbers of a bundle keep their order.
const vin_Offset kFrom(kBundle, 1);
const vin_Offset kTo(2, 3);

// Whether the layer, and its twin for bytes, make the function's numbers from
// the pattern. The rest of the result has to stay.
template <typename Function>
void expectResult(const vin_Net& layerA, const vin_ImageSize& sizeA,
                  const Function& functionA) {
  // Numbers are from -3 to 3, so a product with a weight is at most 6. The largest sum in these
  // tests has 21 of them, 126 in all, which an int8 still holds.
  const vin_Image input = pattern(13 * kBundle, 11, 7, 3);
  vin_Int8Image bytes;
  bytes.import(input, 0);
  // Larger than what the layer writes and filled with 99, so that a number written outside its
  // area shows up.
  vin_Image result({30, 20}, 99);
  vin_Int8Image byteResult({30, 20}, 99, 0);
  ebs_ObjectStack stack;
  layerA.fwdMap(kFrom, kTo, input, result, stack);
  const ebs_ObjectRef twin = layerA.convertToInt8();
  twin.object<vin_Int8Net>().fwdMap(kFrom, kTo, bytes, byteResult, stack);
  // Lets the formulas count from the start of the window, as the layer does.
  const auto in = [&](int64 xA, int64 yA) {
    return input.pixel(static_cast<int32>(kFrom.x + xA),
                       static_cast<int32>(kFrom.y + yA));
  };
  for (int32 y = 0; y < 20; ++y) {
    for (int32 x = 0; x < 30; ++x) {
      const vin_Offset at(x - kTo.x, y - kTo.y);
      const bool isInside =
          at.x >= 0 && at.y >= 0 && at.x < sizeA.w && at.y < sizeA.h;
      const float expected = isInside ? functionA(in, at.x, at.y) : 99;
      ASSERT_EQ(result.pixel(x, y), expected) << x << " " << y;
      ASSERT_EQ(byteResult.pixel(x, y), expected) << x << " " << y;
    }
  }
}

TEST(LayerTest, ConvolutionWeighsWindows) {
  vin_BundledConvLayer layer;
  layer.fBundle = kBundle;
  layer.rBundle = 5;
  layer.kernelSize = {2, 3};
  layer.kernelSpacing = {2, 1};
  layer.step = {3, 2};
  layer.rSize = {3, 4};
  setWeights(5, 2 * kBundle, 3, layer);
  // Result column 7 is weight image 7 % 5 = 2 at place 7 / 5 = 1. With step 3 and spacing 2, its
  // kernel looks at bundles 3 and 5 of the input.
  const auto expected = [&](const auto& inA, int32 xA, int32 yA) {
    float sum = 0;
    for (int32 i = 0; i < 2 * 3 * kBundle; ++i) {
      const int32 column = i % (2 * kBundle);
      const int32 row = i / (2 * kBundle);
      const int32 place = xA / 5 * 3 + column / kBundle * 2;
      sum += layer.weightImageArr[xA % 5].pixel(column, row) *
             inA(place * kBundle + column % kBundle, yA * 2 + row);
    }
    return sum;
  };
  expectResult(layer, {15, 4}, expected);
}

TEST(LayerTest, ConvolutionCanKeepOnlyTheLargest) {
  vin_BundledConvPoolFwdLayer layer;
  layer.fBundle = kBundle;
  layer.rBundle = 4;
  layer.kernelSize = {3, 2};
  // The step between neighbours counts single numbers in x, so one bundle is kBundle.
  layer.convStep = {kBundle, 1};
  layer.poolSize = {2, 3};
  layer.poolSteps = {3, 2};
  setWeights(4, 3 * kBundle, 2, layer);
  // Pools lie side by side, each poolSize places on from the last; poolSteps is how many there
  // are. Result column 9 is weight image 9 % 4 = 1 in pool 9 / 4 = 2, the larger of the sums that
  // start at bundles 4 and 5.
  const auto expected = [&](const auto& inA, int32 xA, int32 yA) {
    float largest = -1000;
    for (int32 i = 0; i < 2 * 3; ++i) {
      float sum = 0;
      for (int32 j = 0; j < 3 * 2 * kBundle; ++j) {
        const int32 column = j % (3 * kBundle);
        const int32 row = j / (3 * kBundle);
        sum +=
            layer.weightImageArr[xA % 4].pixel(column, row) *
            inA((xA / 4 * 2 + i % 2) * kBundle + column, yA * 3 + i / 2 + row);
      }
      largest = std::max(largest, sum);
    }
    return largest;
  };
  expectResult(layer, {12, 2}, expected);

  // Neighbours without a step between them are one, however many there are.
  vin_BundledConvPoolFwdLayer column;
  column.fBundle = column.rBundle = 1;
  column.kernelSize = column.poolSteps = column.rAreaE = {1, 1};
  column.convStep = {0, 1};
  // With a step of 0 in x, all 65535 neighbours look at the same place. Going through each would
  // take 65535 * 40000, over 2.6 billion windows. The 5 is in the last row, so none of the 40000
  // rows may be skipped.
  column.poolSize = {0xffff, 40000};
  column.weightImageArr.append(vin_Image({1, 1}, 1));
  vin_Image input({1, 40000}, 0);
  input.pixel(0, 39999) = 5;
  EXPECT_EQ(column.activity(input), 5);
}

TEST(LayerTest, FullLayerWeighsItsWholeWindow) {
  vin_FullLayer layer;
  layer.fAreaE = {7, 3};
  layer.rAreaE = {3, 2};
  // Each number of the result has a weight image as large as the whole window, counted row by row:
  // 3 * 2 = 6 images of 7 x 3.
  setWeights(6, 7, 3, layer);
  const auto expected = [&](const auto& inA, int32 xA, int32 yA) {
    float sum = 0;
    for (int32 i = 0; i < 21; ++i) {
      sum += layer.weightImageArr[xA + 3 * yA].pixel(i % 7, i / 7) *
             inA(i % 7, i / 7);
    }
    return sum;
  };
  expectResult(layer, {3, 2}, expected);
}

TEST(LayerTest, FullLayerFreesWhatTrainingLeft) {
  vin_FullLayer layer;
  setWeights(6, 7, 3, layer);
  // Stands in for gradients; free() has to drop them and keep the weights.
  layer.gradImageArr = layer.weightImageArr;
  layer.free();
  EXPECT_EQ(layer.weightImageArr.size(), 6);
  EXPECT_EQ(layer.gradImageArr.size(), 0);
}

TEST(LayerTest, MaxPoolKeepsTheLargest) {
  vin_BundledMaxPoolLayer layer;
  layer.fBundle = kBundle;
  layer.poolArea = {3, 2};
  layer.step = {2, 3};
  layer.steps = {4, 3};
  // Windows overlap in x and leave out every third row in y. Each number of a bundle has its own
  // maximum: result column 7 is number 1 of window 2, which takes the largest of input columns 13,
  // 16 and 19.
  const auto expected = [&](const auto& inA, int32 xA, int32 yA) {
    float largest = -1000;
    for (int32 i = 0; i < 6; ++i) {
      largest = std::max(largest, inA((xA / 3 * 2 + i % 3) * kBundle + xA % 3,
                                      yA * 3 + i / 3));
    }
    return largest;
  };
  expectResult(layer, {4 * kBundle, 3}, expected);

  // Nor does it take long to look at most of a large map from each place.
  vin_BundledMaxPoolLayer wide;
  wide.fBundle = 1;
  // Looking at each window in full would take 1500 to the power of 4, some 5 million million
  // steps.
  wide.poolArea = wide.steps = {1500, 1500};
  wide.step = {1, 1};
  wide.rAreaE = {1500, 1500};
  vin_Image map({2999, 2999}, 0), result({1500, 1500}, 0);
  // The last column is seen only by windows that start at 1499, as 1499 + 1500 = 2999; those from
  // 1498 end just before it.
  map.pixel(2998, 1499) = 5;
  ebs_ObjectStack stack;
  wide.fwdMap({}, {}, map, result, stack);
  EXPECT_EQ(result.pixel(1498, 700), 0);
  EXPECT_EQ(result.pixel(1499, 700), 5);

  // Places without numbers take no time, however many there are.
  vin_BundledMaxPoolLayer empty;
  empty.poolArea = empty.steps = {0xffff, 4};
  empty.rAreaE = {1, 4};
  EXPECT_EQ(empty.activity(pattern(4, 7, 1, 1)), 0);
}

TEST(LayerTest, ActivationsMapEachNumber) {
  vin_RlinActLayer rectifier;
  rectifier.rAreaE = {9, 4};
  expectResult(rectifier, {9, 4}, [](const auto& inA, int32 xA, int32 yA) {
    return std::max(inA(xA, yA), 0.0f);
  });
  vin_ClinActLayer limiter;
  limiter.rAreaE = {9, 4};
  expectResult(limiter, {9, 4}, [](const auto& inA, int32 xA, int32 yA) {
    return std::min(std::max(inA(xA, yA), -1.0f), 1.0f);
  });
}

// What a layer of the twin's class makes of a byte.
template <typename Layer>
std::string bytesFrom(Layer layerA, int32 expA) {
  // Both ends of the range are here, as they are the first to be cut off.
  const int8 numbers[] = {-128, -64, 0, 32, 127};
  vin_Int8Image input({5, 1}, 0, expA), result;
  std::copy(std::begin(numbers), std::end(numbers), input.begin());
  layerA.rAreaE = {5, 1};
  ebs_ObjectStack stack;
  layerA.fwd(input, result, stack);
  std::string text = std::to_string(result.exp) + ":";
  for (const int8 number : result) text += " " + std::to_string(number);
  return text;
}

TEST(LayerTest, ActivationsOfBytesKnowTheExponent) {
  // At -6, 64 stands for 1, so -128 and 127 are cut to -64 and 64. At -7 all bytes lie between -1
  // and 1 and stay.
  EXPECT_EQ(bytesFrom(vin_ClinActInt8Layer(), -6), "-6: -64 -64 0 32 64");
  EXPECT_EQ(bytesFrom(vin_ClinActInt8Layer(), -7), "-7: -128 -64 0 32 127");
  EXPECT_EQ(bytesFrom(vin_RlinActInt8Layer(), -6), "-6: 0 0 0 32 127");
  // Tanh gives exponent -7 whatever it gets: -128 at -6 is -2, and tanh(-2) * 128 is -123. A
  // result of 1 would be 128, so large inputs end at 127.
  EXPECT_EQ(bytesFrom(vin_TanhInt8Layer(), -6), "-7: -123 -97 0 59 123");
  EXPECT_EQ(bytesFrom(vin_TanhInt8Layer(), 30), "-7: -128 -128 0 127 127");
  vin_BiasedTanhInt8Layer biased;
  // A bias of 64 at -6 adds 1 before the tanh: -64 stands for -1, and the sum is 0.
  biased.bias.init({5, 1}, 64, -6);
  EXPECT_EQ(bytesFrom(biased, -6), "-7: -97 0 97 116 127");
}

TEST(LayerTest, NormDividesByTheLength) {
  vin_BundledNormLayer layer;
  layer.fBundle = 2;
  layer.xBundles = 1;
  layer.rAreaE = {2, 1};
  // With ground 0 the numbers are divided by their length alone: the root of 0.09 + 0.16 is 0.5,
  // which gives 0.6 and -0.8.
  layer.ground = 0;
  vin_Image input({2, 1}, 0), result;
  input.pixel(0, 0) = 0.3f;
  input.pixel(1, 0) = -0.4f;
  ebs_ObjectStack stack;
  layer.fwd(input, result, stack);
  EXPECT_FLOAT_EQ(result.pixel(0, 0), 0.6f);
  EXPECT_FLOAT_EQ(result.pixel(1, 0), -0.8f);
  vin_Int8Image bytes, byteResult;
  bytes.import(input);
  layer.convertToInt8().object<vin_Int8Net>().fwd(bytes, byteResult, stack);
  EXPECT_EQ(byteResult.exp, -7);
  EXPECT_NEAR(byteResult.pixel(0, 0), 0.6 * 128, 1);
  EXPECT_NEAR(byteResult.pixel(1, 0), -0.8 * 128, 1);
}

TEST(LayerTest, RefusesWhatDoesNotFit) {
  // The sizes fit with nothing to spare: 3 places of a kernel of 2 need 4 columns, and 3 places of
  // 2 numbers make 6. So each change below breaks just what it touches.
  vin_BundledConvLayer good;
  good.fBundle = 1;
  good.rBundle = 2;
  good.kernelSize = {2, 2};
  good.rSize = {3, 3};
  good.fAreaE = {4, 4};
  good.rAreaE = {6, 3};
  setWeights(2, 2, 2, good);
  const vin_Image input = pattern(4, 4, 1, 1);
  const auto errorWith =
      [&](const std::function<void(vin_BundledConvLayer&)>& changeA) {
        // A fresh copy each time, so that changes do not add up.
        vin_BundledConvLayer layer = good;
        changeA(layer);
        vin_Image result;
        ebs_ObjectStack stack;
        return errorOf([&] { layer.fwd(input, result, stack); });
      };
  EXPECT_EQ(errorWith([](auto&) {}), "");
  EXPECT_THAT(errorWith([](auto& layerA) { layerA.rSize.w = 4; }),
              HasSubstr("does not fit into image (4,4)"));
  EXPECT_THAT(errorWith([](auto& layerA) { layerA.rAreaE.w = 5; }),
              HasSubstr("does not fit into image (5,3)"));
  EXPECT_THAT(errorWith([](auto& layerA) { layerA.step.x = -1; }),
              HasSubstr("-1 is no size or step"));
  // Three numbers for each place need three weight images, and there are two. The result would be
  // too wide as well, but the weights are what the error names.
  EXPECT_THAT(errorWith([](auto& layerA) { layerA.rBundle = 3; }),
              HasSubstr("weights do not fit"));
  EXPECT_THAT(errorWith([](auto& layerA) { layerA.kernelSize.h = 1; }),
              HasSubstr("weights do not fit"));
}

}  // namespace

FACE_NAMESPACE_END
