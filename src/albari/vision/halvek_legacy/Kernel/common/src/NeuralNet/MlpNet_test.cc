/*
 * Checks perceptrons and their fast form against results worked out by hand, stored text and
 * expected error messages. Networks come from a list of layer sizes and stay without weights until
 * an input arrives, so several tests call recall() only to have the weights created. Equality of
 * whole networks is judged by what they write, which covers shape, weights and thresholds at once.
 * The tests share no state, and as the first weights are always the same, exact numbers can be
 * expected.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/MlpNet.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_graphics.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/FastMlpNet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Each number appends a layer with that many neurons. The number of inputs stays open until the
// network sees its first input.
enn_MlpNet makeNet(std::initializer_list<int32> layersA) {
  enn_MlpNet net;
  for (const int32 nodes : layersA) net.append(nodes);
  return net;
}

// With the default factors, a step consists of the gradient alone.
enn_MlpLearnParam learnParam(float learnFactorA, float decayFactorA = 0,
                             float momentumFactorA = 0) {
  enn_MlpLearnParam param;
  param.learnFactor = learnFactorA;
  param.decayFactor = decayFactorA;
  param.momentumFactor = momentumFactorA;
  return param;
}

// What only one of two inputs makes active.
struct ExclusiveOr {
  ExclusiveOr() {
    // The inputs come in the order 00, 01, 10, 11, which makes the outputs 0, 1, 1, 0.
    for (const float a : {0, 1}) {
      for (const float b : {0, 1}) {
        inputs.append(floatVec({a, b}));
        outputs.append(a != b);
      }
    }
  }
  ets_FloatVecArr inputs;
  ebs_FloatArr outputs;
};

TEST(MlpNetTest, IsBornWithTheSameWeightsEverywhere) {
  enn_MlpNet net = makeNet({2, 1});
  EXPECT_NEAR(net.activity(floatVec({1, 0.5f})), 0.393562f, 1e-6);
  EXPECT_EQ(net.inNodes(), 2);
  // Seeds 0 and 1 lead to the same successor.
  EXPECT_EQ(enn_random16(0), enn_random16(1));
  // Each layer starts from the same seed, so the first weights of both layers agree.
  EXPECT_EQ(net.layers()[0].nodes()[0].weightArr[0],
            net.layers()[1].nodes()[0].weightArr[0]);

  enn_MlpNet other;
  // The network is written before it has seen an input, so only its shape is stored. The reader
  // creates the weights itself and still arrives at the same activity.
  readFrom(written(makeNet({2, 1})), other);
  EXPECT_EQ(other.activity(floatVec({1, 0.5f})),
            net.activity(floatVec({1, 0.5f})));
}

// No single line separates the inputs with output 1 from those with output 0, so one layer of
// logistic neurons cannot solve this task. The hidden layer of four makes it possible.
TEST(MlpNetTest, LearnsWhatOneLayerCannot) {
  const ExclusiveOr task;
  enn_MlpNet net = makeNet({4, 1});
  for (int32 epoch = 0; epoch < 5000; ++epoch) {
    for (int32 i = 0; i < 4; ++i) {
      net.learn(task.inputs[i], task.outputs[i], learnParam(0.5f, 0, 0.5f));
    }
  }
  for (int32 i = 0; i < 4; ++i) {
    EXPECT_NEAR(net.activity(task.inputs[i]), task.outputs[i], 0.1) << i;
  }
}

TEST(MlpNetTest, LearnsASetUntilTheErrorStopsFalling) {
  const ExclusiveOr task;
  enn_MlpNet net = makeNet({4, 1});
  // Without weights for the examples, each of the four counts 1/4, which is why the mean below
  // divides by 4.
  const float error = net.batchLearn(task.inputs, task.outputs, learnParam(1));
  float mean = 0;
  for (int32 i = 0; i < 4; ++i) {
    const float difference = net.activity(task.inputs[i]) - task.outputs[i];
    mean += difference * difference / 4;
  }
  EXPECT_NEAR(error, mean, 0.05);
  // A network that answers 0.5 to everything has an error of 0.5 * 0.5 = 0.25, just below this
  // bound.
  EXPECT_LT(error, 0.26f);
  EXPECT_THAT(
      errorOf([&] {
        // The references set the number of steps: the fifth one asks for input 4 of a set that
        // ends at 3.
        net.batchLearn(task.inputs, floatVec({1, 0, 1, 0, 1}), learnParam(1));
      }),
      testing::HasSubstr("indexA '4' is out of range [0, 3]"));
}

// One step by hand: two weights, a threshold, and the error of one output.
TEST(MlpNodeTest, StepsAgainstItsError) {
  enn_MlpNode node;
  node.weightArr = floatVec({0.5f, -0.5f});
  node.threshold = 0.25f;
  const ets_FloatVec in = floatVec({1, 0.5f});
  // The sum is 1 * 0.5 - 0.5 * 0.5 - 0.25 = 0, where the logistic function gives 0.5.
  EXPECT_EQ(node.activity(in), 0.5f);
  // Returns the activity from before the step. Momentum has no effect yet, since there is no
  // earlier step to carry on.
  EXPECT_EQ(node.learn(in, 1, learnParam(2, 0.5f, 0.5f)), 0.5f);
  // The gradient is 0.5 * 0.5 * 0.5, the step twice as large.
  EXPECT_EQ(node.weightArr[0], 0.5f + 0.25f - 0.25f);
  // The input of 0.5 halves the step to 0.125. Decay takes away half of the old weight, and half
  // of -0.5 taken away adds 0.25.
  EXPECT_EQ(node.weightArr[1], -0.5f + 0.125f + 0.25f);
  // The threshold enters the sum with a minus sign, so it moves against the weights: down by 0.25
  // for the step and by 0.125 for the decay.
  EXPECT_EQ(node.threshold, 0.25f - 0.25f - 0.125f);

  // Without any factor, nothing changes. Decay alone shrinks.
  enn_MlpNode copy = node;
  // The momentum factor is 0 here, so the step remembered from above is not repeated.
  node.learn(in, 0, learnParam(0));
  EXPECT_EQ(written(node), written(copy));
  node.learn(in, 0, learnParam(0, 0.5f));
  EXPECT_EQ(node.weightArr[0], 0.25f);
  EXPECT_EQ(node.threshold, -0.0625f);
}

TEST(MlpNetTest, SaysWhatItCannotDo) {
  enn_MlpNet net;
  const ets_FloatVec in = floatVec({1, 2});
  EXPECT_THAT(errorOf([&] { net.recall(in); }),
              testing::EndsWith("const: network has no layers"));
  // A layer without a number of neurons is accepted, but recall() cannot guess the number.
  // Learning can, and takes it from the two references below.
  net.append();
  EXPECT_THAT(errorOf([&] { net.recall(in); }),
              testing::HasSubstr("no output nodes specified"));
  net.learn(in, floatVec({0, 1}), learnParam(1));
  EXPECT_EQ(net.outNodes(), 2);
  EXPECT_THAT(errorOf([&] { net.learn(in, 0.7f, learnParam(1)); }),
              testing::EndsWith("number of output nodes '2' is not 1"));
  EXPECT_THAT(errorOf([&] { net.recall(floatVec({1})); }),
              testing::EndsWith("size inArrA '1' differs from inNodesE '2'"));
  EXPECT_THAT(errorOf([&] { net.recall(ets_FloatMat()); }),
              testing::EndsWith("inObjA 'ets_FloatMat' mut be ebs_FloatArr"));
  EXPECT_THAT(
      errorOf([&] {
        // The base class of the parameters lacks the factors that a perceptron needs, so it is
        // refused.
        net.learn(in, floatVec({0, 1}), enn_LearnParam());
      }),
      testing::EndsWith("learnParamA 'enn_LearnParam' is of wrong type"));
}

TEST(MlpNetTest, IsStoredWithOrWithoutItsWeights) {
  // No input has been seen, so the number of inputs is 0 and the layers are stored as shapes.
  EXPECT_EQ(written(makeNet({2, 1})),
            "enn_MlpNet 1.01\n1.01\ninnodes = 0\nlayer 0: prenatal 2 nodes \n"
            "layer 1: prenatal 1 nodes \nend_of_list\n");
  enn_MlpNet net = makeNet({1});
  net.recall(floatVec({1}));
  EXPECT_EQ(written(net),
            "enn_MlpNet 1.01\n1.01\ninnodes = 1\nlayer 0: enn_MlpLayer 1.02  "
            "innodes = 1 outnodes = 1\nnode 0: enn_MlpNode 1.01\nthreshold =   "
            "   0\nweight arr =     ebs_FloatArr size = 1 ( -0.797028 )\n\n\n"
            "end_of_list\n");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    for (enn_MlpNet stored : {makeNet({3, 2}), net}) {
      // Starts with another shape, so reading has to replace the layers and not add to them.
      enn_MlpNet other = makeNet({7});
      readFrom(written(stored, ioType), other, ioType);
      EXPECT_EQ(written(other), written(stored));
    }
  }
}

TEST(MlpNetTest, ReadsOldFiles) {
  enn_MlpNet net;
  // In this older form the network has a tag, and both layer and neuron name an activator. The 3
  // in parentheses is the weight itself, not a count.
  readFrom(
      "enn_MlpNet 1.00 tag = \"none\" 1.01 innodes = 1 layer 0: enn_MlpLayer "
      "1.01 innodes = 1 outnodes = 1 activator type = enn_S_ACTIVATOR node 0: "
      "enn_MlpNode 1.00 activator type = enn_Z_ACTIVATOR threshold = 1 weight "
      "arr = ebs_FloatArr ( 3 ) end_of_list",
      net);
  // The sum is 3 * 1 - 1 = 2, and the logistic function of 2 is about 0.880797.
  EXPECT_NEAR(net.activity(floatVec({1})), 0.880797f, 1e-5);
}

// The text of one layer that does not fit into a network of two inputs, and a part of the message
// that it must cause.
struct BadNet {
  const char* name;
  const char* layer;
  const char* error;
};

class BadNetTest : public testing::TestWithParam<BadNet> {};

// The network has five neurons before the failed read and must still have them afterwards, so a
// reader may not give up the old layers before the new ones are complete.
TEST_P(BadNetTest, IsRefusedAndChangesNothing) {
  enn_MlpNet net = makeNet({5});
  const std::string error = errorOf([&] {
    readFrom("enn_MlpNet 1.01 1.01 innodes = 2 layer 0: " +
                 std::string(GetParam().layer) + " end_of_list",
             net);
  });
  EXPECT_THAT(error, testing::HasSubstr(GetParam().error));
  EXPECT_EQ(net.outNodes(), 5);
}

// For the first layer, the inputs of the network count as the outputs before it. Hence the message
// about 2 outputs, although no other layer comes first.
INSTANTIATE_TEST_SUITE_P(
    MlpNet, BadNetTest,
    testing::Values(
        BadNet{"TooFewWeights",
               "enn_MlpLayer 1.02 innodes = 2 outnodes = 1 node 0: enn_MlpNode "
               "1.01 threshold = 0 weight arr = ebs_FloatArr ( 1 )",
               "1 weights for 2 inputs"},
        BadNet{"OtherInputsThanTheNet",
               "enn_MlpLayer 1.02 innodes = 3 outnodes = 1 prenatal",
               "a layer of 3 inputs follows 2 outputs"},
        BadNet{"NegativeSize",
               "enn_MlpLayer 1.02 innodes = 2 outnodes = -1 prenatal",
               "2 inputs and -1 neurons"},
        BadNet{"UnknownActivator",
               "enn_MlpLayer 1.01 innodes = 2 outnodes = 1 activator type = x",
               "invalid string 'x'"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(MlpNetTest, RefusesToBeBornAsAGiant) {
  // Appending only notes the number. The limit applies when recall() needs the neurons, before
  // memory is taken for them.
  enn_MlpNet net = makeNet({2000000000, 1});
  EXPECT_THAT(errorOf([&] { net.recall(floatVec({1})); }),
              testing::HasSubstr("cannot create '2000000000' neurons"));
}

TEST(FastMlpNetTest, RecallsWhatThePerceptronDoes) {
  enn_MlpNet net = makeNet({5, 3});
  const ets_FloatVec in = floatVec({1, -0.5f, 0.25f, 3, 0.1f, -2, 4});
  // Creates the weights, so that there is something to copy and to compare.
  net.recall(in);
  enn_FastMlpNet fastNet;
  fastNet = net;
  EXPECT_EQ(written(fastNet.recall(in)), written(net.recall(in)));
  enn_MlpNet back;
  // The way back must lose nothing: weights and thresholds have to come out as they went in.
  back.copy(fastNet);
  EXPECT_EQ(written(back), written(net));

  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    // Both from its own form and from the perceptron's.
    for (const std::string& data :
         {written(fastNet, ioType), written(net, ioType)}) {
      enn_FastMlpNet other;
      readFrom(data, other, ioType);
      EXPECT_EQ(written(other), written(fastNet));
    }
  }
}

TEST(FastMlpNetTest, RefusesWhatItCannotUse) {
  enn_FastMlpNet net;
  EXPECT_THAT(errorOf([&] {
                net = makeNet({1, 2, 3});
              }),
              testing::EndsWith("cannot copy from network with 3 layers "
                                "(exactly 2 layers are required)"));
  // The beginning of a stored fast network, to be completed with node counts and weights.
  const std::string start =
      "enn_FastMlpNet 1.01 enn_FastMlpNet version = 1.00 in nodes = ";
  EXPECT_THAT(errorOf([&] {
                readFrom(start +
                             "1 hidden nodes = 1 out nodes = 1 weight arr = "
                             "ebs_FloatArr ( 1 2 3 )",
                         net);
              }),
              testing::HasSubstr("3 weights for 1, 1 and 1 nodes"));
  EXPECT_THAT(errorOf([&] { readFrom("ebs_FloatArr ( 1 )", net); }),
              testing::EndsWith("cannot read object 'ebs_FloatArr'"));
  EXPECT_THAT(errorOf([&] { net.learn(floatVec({1}), 1, learnParam(1)); }),
              testing::EndsWith("this network cannot be trained"));
}

TEST(MlpNetTest, PaintsABandForEachLayer) {
  enn_MlpNet net = makeNet({2, 1});
  net.recall(floatVec({1, 1}));
  egr_Bitmap bitmap;
  bitmap.create(egr_LONG_RGB, 100, 100);
  bitmap.fillRect(0, 0, 100, 100, 0);
  // Two layers share a height of 100, so each band is 50 high. The upper one has two columns of
  // 50, the lower one a single column of 100.
  net.paint(TestGraphics(bitmap), 0, 0);
  const uint32 white = egr_compose(egr_LONG_RGB, 255, 255, 255, 255);
  EXPECT_EQ(bitmap.pixel(0, 10), white);
  EXPECT_EQ(bitmap.pixel(50, 10), white);  // The second neuron above,
  EXPECT_NE(bitmap.pixel(50, 60), white);  // none below.
  const uint32 green = egr_compose(egr_LONG_RGB, 0, 255, 0, 255);
  // The middle of the upper band is at y = 25 and the first bar begins at x = 4. Green at y = 30
  // thus shows a negative first weight, whose bar hangs down.
  EXPECT_EQ(bitmap.pixel(5, 30), green);

  bitmap.fillRect(0, 0, 100, 100, 0);
  // Alone, the layer takes the rest of the picture: 80 wide, which makes columns at 20 and 60, and
  // the full height, so its frames reach y = 90.
  net.layers()[0].paint(TestGraphics(bitmap), 20, 0);
  EXPECT_EQ(bitmap.pixel(20, 90), white);
  EXPECT_EQ(bitmap.pixel(60, 90), white);
  EXPECT_NE(bitmap.pixel(0, 10), white);
}

}  // namespace

FACE_NAMESPACE_END
