/*
 * Tests how graphs find the wavelets of their cues, how networks score jets and join similarities,
 * and how such objects survive being stored. Objects are filled step by step and errors are asked
 * for between the steps, so the order of the lines within a test matters. Stored objects go
 * through written() and readFrom() and are then compared with what went in.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Graph.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/TrainParam.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// A perceptron for so many inputs that was not trained.
enn_MlpNet makeNet(int32 inputsA) {
  // One output node gives a single activity. Two networks made for the same number of inputs must
  // answer alike, since ScoresJetsByTheirMagnitudes compares one with another.
  enn_MlpNet net;
  net.inNodes(inputsA);
  net.append(1);
  return net;
}

TEST(GraphTest, KnowsTheWaveletsOfItsCues) {
  egc_APhBunchGraph graph;
  // Without a collection, and next with one of another class, the graph has to raise rather than
  // answer.
  EXPECT_THAT(errorOf([&] { graph.gaborParam(); }),
              HasSubstr("evc_CueCollection"));
  graph.cueCollectionRef.set(egc_APhHomCueArr());
  EXPECT_THAT(errorOf([&] { graph.createTrafo(0); }),
              HasSubstr("cue data collection 'egc_APhHomCueArr'"));
  egc_APhBunchCueArr cues;
  cues.init(2, makeGaborParam());
  graph.cueCollectionRef.set(cues);
  EXPECT_EQ(graph.createTrafo(0)->classId().name, std::string("egc_APhPyrTrf"));
  const auto read = readFrom<egc_APhBunchGraph>(written(graph));
  EXPECT_TRUE(read.gaborParam() == makeGaborParam());
}

TEST(GraphTest, HasTheChoiceOfTransformsOnlyIfItKnowsItsCues) {
  egc_APhBunchCueArr cues;
  cues.init(2, makeGaborParam());
  egc_APhBunchGraph bunchGraph;
  evc_CueGraph graph;
  for (evc_CueGraph* const each :
       {&graph, static_cast<evc_CueGraph*>(&bunchGraph)}) {
    each->cueCollectionRef.set(cues);
  }
  // Both graphs hold the same cues and get the same precision, so only the class of the graph
  // makes the difference.
  EXPECT_STREQ(bunchGraph.createTrafo(1)->classId().name, "egc_APhHomTrf");
  EXPECT_STREQ(graph.createTrafo(1)->classId().name, "egc_APhPyrTrf");
}

TEST(AbsNetCueTest, ScoresJetsByTheirMagnitudes) {
  egc_AbsNetCueArr arr;
  arr.init(2, makeGaborParam());
  // Only the first network is set; the second stays empty for the error of arr.cue(1) below.
  arr.netArr[0].set(makeNet(16));
  egc_APhSpcCueImg image;
  image.init(makeTexture({}), makeGaborParam());
  const egc_APhCue& jet = image.cue(20, 30);
  egc_AbsCue abs;
  abs.copy(jet);
  const float score = makeNet(16).activity(abs.components);
  EXPECT_EQ(arr.cue(0).sim(jet), score);
  EXPECT_EQ(arr.cue(0).sim(abs), score);
  EXPECT_THAT(errorOf([&] { arr.cue(1).sim(jet); }), HasSubstr("enn_Net"));
  EXPECT_THAT(errorOf([&] { arr.cue(0).sim(arr); }),
              HasSubstr("cannot compare egc_AbsNetCue to egc_AbsNetCueArr"));
  const auto read = readFrom<egc_AbsNetCueArr>(written(arr));
  EXPECT_NEAR(read.cue(0).sim(jet), score, 1e-4);
}

TEST(NetIntegratorTest, TakesANetwork) {
  ebs_FloatArr sims;
  sims.size(3, false);
  sims.fill(0.5f);
  egc_NetIntegrator integrator;
  EXPECT_THAT(errorOf([&] { integrator.integrate(sims); }),
              HasSubstr("enn_Net"));
  enn_MlpNet net = makeNet(3);
  integrator.copy(net);
  const float before = net.activity(sims);
  for (int32 i = 0; i < 100; ++i) net.learn(sims, 1, enn_MlpLearnParam());
  // Shows that the training did change net; otherwise the next line would hold even if the
  // integrator shared the network.
  EXPECT_NE(net.activity(sims), before);
  EXPECT_EQ(integrator.integrate(sims), before);
}

TEST(TrainParamTest, IsStoredByName) {
  const egc_TrainDataParam param;
  EXPECT_THAT(written(param), HasSubstr("gt alt type =  ets_RIGID_MIRROR\n"
                                        "pg alt type =  ets_RIGID_MIRROR\n"
                                        "pg rbf type =  ege_RBF_LINEAR\n"));
  egc_NetGraphTrainParam graphParam;
  // Differs from the default, so that a value lost in storing shows up.
  graphParam.trainDataParam.scaleFactor = 2;
  const auto read = readFrom<egc_NetGraphTrainParam>(written(graphParam));
  EXPECT_TRUE(read == graphParam);
  EXPECT_FALSE(read == egc_NetGraphTrainParam());
}

}  // namespace

FACE_NAMESPACE_END
