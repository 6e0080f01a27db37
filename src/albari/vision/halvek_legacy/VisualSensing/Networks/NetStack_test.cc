/*
 * Tests stacks of layers for their results, their storage in text and binary, and their errors, on
 * a small net whose numbers can be checked by hand. A longer net with many kinds of layers is then
 * read from damaged data. At last the byte layers are compared with a separate implementation, the
 * face detector's pipelines, on hashed weights and pixels.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/NetStack.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/PlainLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/WeightedLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_nets.h"
#include "face_detector_pipelines/detector_nets.h"
#include "face_detector_pipelines/test_nets.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Gives 2 and -3 times its number, but nothing below 0.
vin_NetStack smallNet() {
  // The factors alone would give -12 for 4; the rectifier behind them makes it 0.
  vin_NetStack stack = factorNet({2, -3});
  vin_RlinActLayer rectifier;
  rectifier.rAreaE = {2, 1};
  stack.append(rectifier);
  return stack;
}

std::string told(const vin_Net& netA, float numberA) {
  ets_FloatVec in, out;
  in.size(1, false);
  in[0] = numberA;
  netA.map(in, out);
  return std::to_string(out[0]) + " " + std::to_string(out[1]);
}

TEST(NetStackTest, PutsLayersOneBehindTheOther) {
  const vin_NetStack net = smallNet();
  EXPECT_EQ(told(net, 4), "8.000000 0.000000");
  // -1 gives -2 and 3, so now the other output is cut.
  EXPECT_EQ(told(net, -1), "0.000000 3.000000");
  EXPECT_EQ(net.minParam(), -3);
  EXPECT_EQ(net.maxParam(), 2);
  vin_Image input({1, 1}, 4);
  EXPECT_EQ(net.activity(input), 8);

  vin_Int8Image bytes;
  bytes.import(input);
  // The float network gives 8 for this input, but bytes end at 127 / 64 = 1.984375.
  EXPECT_EQ(net.convertToInt8().object<vin_Int8Net>().activity(bytes),
            1.984375f)
      << "the most that bytes with the default exponent hold";
}

TEST(NetStackTest, IsStored) {
  const vin_NetStack net = smallNet();
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(told(readFrom<vin_NetStack>(written(net, type), type), 4),
              told(net, 4));
  }
  // Only the layer with the factors is stored, without the rectifier, so -3 times 4 stays -12.
  const std::string layer = written(ebs_ObjectRef(net.layer(0)));
  EXPECT_EQ(
      told(readFrom<vin_NetStack>("vin_NetStack 1.00 { " + layer + " }"), 4),
      "8.000000 -12.000000")
      << "old text";
}

TEST(NetStackTest, RefusesWhatIsNoNetwork) {
  // Starts with layers, so that a size of 0 afterwards shows that the failed read removed them.
  vin_NetStack net = smallNet();
  EXPECT_NE(errorOf([&] {
              readFrom("vin_NetStack 1.00 { vin_ImageSize 1.00 { } }", net);
            }),
            "");
  EXPECT_EQ(net.size(), 0);
  EXPECT_THAT(errorOf([&] { net.fArea(); }), HasSubstr("network is empty"));
  // The byte stack has no old form, so a word other than the key is an error at once.
  EXPECT_THAT(errorOf([] {
                readFrom<vin_Int8NetStack>("vin_Int8NetStack 1.00 { layers }");
              }),
              HasSubstr("'}' expected"));
}

template <typename Layer>
void addWeights(int32 countA, const vin_ImageSize& sizeA, Layer& layerA) {
  // Each image holds one number throughout, 0.1 in the first, 0.2 in the second and so on, so
  // outputs differ from each other.
  for (int32 i = 0; i < countA; ++i) {
    layerA.weightImageArr.append(vin_Image(sizeA, 0.1f * (i + 1)));
  }
}

// Most kinds of layers, from 8 x 8 numbers to 2.
vin_NetStack longNet() {
  vin_NetStack net;
  // A 3 x 3 kernel fits into 8 x 8 numbers at 6 x 6 places. Two results at each place make the map
  // 12 wide.
  vin_BundledConvLayer conv;
  conv.fBundle = 1;
  conv.rBundle = 2;
  conv.kernelSize = {3, 3};
  conv.rSize = {6, 6};
  conv.fAreaE = {8, 8};
  conv.rAreaE = {12, 6};
  addWeights(2, {3, 3}, conv);
  net.append(conv);
  // The 12 columns are 6 bundles of 2; the size stays.
  vin_BundledNormLayer norm;
  norm.fBundle = 2;
  norm.xBundles = 6;
  norm.rAreaE = {12, 6};
  net.append(norm);
  // Three steps of 2 with a pool of 2 cover (3 - 1) * 2 + 2 = 6 bundles, which are 12 numbers.
  // What remains is 3 x 3 bundles, 6 numbers wide.
  vin_BundledMaxPoolLayer pool;
  pool.fBundle = 2;
  pool.poolArea = {2, 2};
  pool.step = {2, 2};
  pool.steps = {3, 3};
  pool.fAreaE = {12, 6};
  pool.rAreaE = {6, 3};
  net.append(pool);
  // The kernel leaves 2 x 2 of the 3 x 3 places and the pool makes one of them, with 3 results.
  // The weights are 4 wide because a kernel spans 2 places of 2 numbers.
  vin_BundledConvPoolFwdLayer convPool;
  convPool.fBundle = 2;
  convPool.rBundle = 3;
  convPool.kernelSize = {2, 2};
  convPool.convStep = {2, 1};
  convPool.poolSize = {2, 2};
  convPool.poolSteps = {1, 1};
  convPool.fAreaE = {6, 3};
  convPool.rAreaE = {3, 1};
  addWeights(3, {4, 2}, convPool);
  net.append(convPool);
  vin_ClinActLayer limiter;
  limiter.rAreaE = {3, 1};
  net.append(limiter);
  vin_FullLayer full;
  full.fAreaE = {3, 1};
  full.rAreaE = {2, 1};
  addWeights(2, {3, 1}, full);
  net.append(full);
  vin_BiasedTanhLayer tangent;
  tangent.rAreaE = {2, 1};
  tangent.bias.init({2, 1}, 0.1f);
  net.append(tangent);
  return net;
}

template <typename Stack>
void runDamaged(const Stack& stackA) {
  const typename Stack::Image input({8, 8}, 1);
  // Makes sure that the intact net runs through and gives more than zeros, or the damaged runs
  // would show little.
  EXPECT_NE(stackA.activity(input), 0);
  forDamagedData(stackA, [&](const std::string& dataA, esm_IOType typeA) {
    // Neither the error nor the result is looked at; the run only has to come to an end.
    errorOf([&] { readFrom<Stack>(dataA, typeA).activity(input); });
  });
}

// Whatever module files hold, it ends in an error or a result.
TEST(NetStackTest, SurvivesDamagedData) {
  runDamaged(longNet());
  // The reference that owns the converted stack is a temporary, which lives until this call is
  // over.
  runDamaged(longNet().convertToInt8().object<vin_Int8NetStack>());
}

// The face detector's pipelines round in one place where layers do not.
TEST(NetStackTest, AgreesWithTheFaceDetectorsPipelines) {
  int32 numbers = 0;
  int32 others = 0;
  for (int32 stage = 0; stage < face_detector_pipelines::kStages; ++stage) {
    SCOPED_TRACE(stage);
    const auto weights = face_detector_pipelines::MakeHashedWeights(stage);
    const vin_Int8NetStack whole = detectorNet(stage);
    vin_Int8NetStack net;
    // From the second stage on, the last layer is left out of the comparison.
    for (int32 i = 0; i < whole.size() - (stage > 0 ? 1 : 0); ++i) {
      net.append(whole.layer(i));
    }
    vin_Int8Image window(net.fArea(), 0, -7), result;
    ebs_ObjectStack stack;
    // Each round shifts the columns given to the hash by 31, for 20 different windows.
    for (int32 x = 0; x < 20; ++x) {
      const auto pixel = [x](int columnA, int rowA) {
        return face_detector_pipelines::HashedByte(31 * x + columnA, rowA, 0) -
               128;
      };
      // The index runs row by row: in a window 12 wide, 14 is column 2 of row 1.
      for (int32 i = 0; i < window.pixelCount(); ++i) {
        window.data[i] =
            static_cast<int8>(pixel(i % window.width(), i / window.width()));
      }
      net.fwd(window, result, stack);
      const std::vector<int8_t> expected =
          face_detector_pipelines::EvaluateNet(stage, weights, pixel);
      for (size_t i = 0; i < expected.size(); ++i) {
        const int32 distance = std::abs(result.data[i] - expected[i]);
        // A single result may be off by 2, but over all stages together fewer than one in ten may
        // differ at all.
        EXPECT_LE(distance, 2);
        others += distance > 0 ? 1 : 0;
        ++numbers;
      }
    }
  }
  EXPECT_LT(others, numbers / 10);
}

}  // namespace

FACE_NAMESPACE_END
