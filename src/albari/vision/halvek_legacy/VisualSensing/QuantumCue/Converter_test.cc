/*
 * Checks how quantised cues come out of a made-up face, how images are stamped, and what the
 * converter and the master graph deliver. The helpers fit together: describer() yields eight
 * features, quantizer() has thresholds for eight values, relator() has eight weights, and face()
 * builds the picture and the graph that go in. With 4 bits they lead to the single data word
 * 0x76543210, which the tests of the creator and of the converter both look for, so a change to
 * one helper has to be matched in the others.
 */
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Converter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_creators.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreCue/SclPreCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/CueCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/MasterGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Quantizer.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Relator.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

testing::Environment* const creatorsLibrary = startBeforeTests(&vfx_initLib);

// Eight features from -3.5 up, which become the values 0 to 7 if these have 4
// bits.
vfx_TestFvc describer() {
  vfx_TestFvc creator;
  for (int32 i = 0; i < 8; ++i) {
    creator.features.append(static_cast<float>(i) - 3.5f);
  }
  // The converter is expected to hand this weight on as the confidence.
  creator.weight = 0.25f;
  return creator;
}

vqc_Quantizer quantizer(int32 bitsA) {
  vqc_Quantizer quantizer;
  quantizer.bits = bitsA;
  quantizer.indices.size(8, false);
  quantizer.indices.setIndexes(0);
  // Each value gets 2^bits - 1 thresholds, counting up from -3. With 4 bits these are -3 to 11:
  // the feature -3.5 reaches none and becomes 0, while 3.5 reaches -3 to 3 and becomes 7. With 2
  // bits there are just -3, -2 and -1, so that 3 is the highest value.
  for (int32 i = 0; i < 8 * ((1 << bitsA) - 1); ++i) {
    quantizer.thresholds.append(static_cast<float>(i % ((1 << bitsA) - 1)) - 3);
  }
  return quantizer;
}

// Serves vqc_Relator and vqc_AdvancedRelator alike. The eight weights and the 4 bits have to match
// the cues that quantizer(4) leads to.
template <typename Relator>
Relator relator() {
  ebs_FloatArr weights;
  weights.size(8, false);
  weights.fill(1);
  ebs_ObjectSet data;
  data.set(vqc_WEIGHTS, weights);
  data.set(vqc_BITS, ebs_makeObj<ebs_IntObj>(4));
  Relator relator;
  relator.data.set(data);
  relator.simFactor = 1;
  relator.init();
  return relator;
}

// Two eyes, nose and mouth, 60 pixels between the eyes.
epi_CommonDCR face() {
  epi_CommonDCR carrier;
  auto& image = carrier.set<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  image.size(320, 320);
  image.fill(100);
  auto& graph = carrier.set<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  const egp_SpatialGraph master = vqc_masterGraph();
  for (const int32 id : {0, 1, 2, 3, 4}) {
    // The eyes of the master graph are 2 units apart, so the factor 30 gives the 60 pixels. Node
    // 0, at about (-1.00, -0.97), lands near (130, 131).
    const ets_Float3DVec position = master.position(master.nodeIndex(id)) * 30;
    graph.addNode(id, {160 + position.x, 160 + position.y, 0});
  }
  carrier.setTopFlag(true);
  return carrier;
}

TEST(CueCreatorTest, MakesCuesOfItsClass) {
  vqc_CueCreator creator;
  creator.featureVectorCreator.set(describer());
  creator.quantizer.set(quantizer(4));
  creator.cueFormatId = 5;
  // Captures the creator by reference, so that each change to its fields below shows in the next
  // cue.
  const auto createCue = [&] {
    const epi_CommonDCR carrier = face();
    return creator.createCue(
        carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE),
        carrier.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH), 0.75f);
  };
  const ebs_ObjectRef plain = createCue();
  const auto& cue = plain.object<vqc_Cue>();
  EXPECT_EQ(cue.data()[0], 0x76543210);
  EXPECT_EQ(cue.formatId(), 5);
  // There is no relator yet, so the norm keeps its default.
  EXPECT_EQ(cue.invNorm, 1);
  EXPECT_NE(cue.stamp, 0u);

  creator.relator.set(relator<vqc_Relator>());
  const ebs_ObjectRef normed = createCue();
  // Compared with itself, the cue reaches 1 with the inverse norm that the creator took from an
  // equal relator.
  EXPECT_FLOAT_EQ(relator<vqc_Relator>().sim(normed.object<vqc_Cue>(),
                                             normed.object<vqc_Cue>()),
                  1);

  // Files name the class.
  readFrom(written(creator), creator);
  creator.cueClass = vqc_AdvancedCue::staticClassId();
  EXPECT_THAT(written(creator), EndsWith("cue pid = vqc_AdvancedCue \n"));
  // The relator is still the vqc_Relator from above, which does not go with the new class.
  EXPECT_THAT(errorOf(createCue),
              EndsWith("relE must be NULL or vqc_AdvancedRelator"));
  creator.relator.set(relator<vqc_AdvancedRelator>());
  const ebs_ObjectRef advanced = createCue();
  const auto& advancedCue = advanced.object<vqc_AdvancedCue>();
  advancedCue.checkConsistency();
  EXPECT_EQ(advancedCue.formatId(), 5);
  // The score comes back exactly, as 0.75 * 2^28 is a whole number.
  EXPECT_EQ(advancedCue.score(), 0.75f);
  EXPECT_FLOAT_EQ(relator<vqc_AdvancedRelator>().sim(advancedCue, advancedCue),
                  1);

  // The error arises where the quantised cue is turned into a vqc_AdvancedCue, before the relator
  // gets its turn.
  creator.quantizer.set(quantizer(2));
  EXPECT_THAT(errorOf(createCue), HasSubstr("cueL.bits() == 2, 4 expected"));
  creator.quantizer = ebs_ObjectRef();
  EXPECT_THAT(errorOf(createCue), EndsWith("missing or incorrect qtzE"));
  creator.cueClass = vfx_TestPreCue::staticClassId();
  EXPECT_NE(errorOf(createCue), "");
}

TEST(CueCreatorTest, StampsImages) {
  eim_ByteImage image(1, 1);
  image.fill(0);
  // Both steps are 1 here. The high half is the width 1 plus a black pixel, the low half the
  // height 1 plus nothing, as there is no second row.
  EXPECT_EQ(vqc_imageStamp(image), 0x10001u);
  // The steps are 2 and 3: a pixel of an even and one of an odd row, and two
  // that nobody looks at.
  image.size(400, 600);
  image.fill(0);
  const uint32 stamp = vqc_imageStamp(image);
  EXPECT_EQ(stamp, 400u << 16 | 600);
  // (2, 6) lies in the columns 0, 2, 4 of the rows 0, 6, 12 and adds 3 to the high half. (3, 9)
  // lies in the columns 1, 3, 5 of the rows 3, 9, 15 and adds 4 to the low half. The two pixels
  // set to 9 are in such rows, but in the columns between.
  image.pixel(2, 6) = 3;
  image.pixel(3, 9) = 4;
  image.pixel(1, 6) = image.pixel(2, 9) = 9;
  EXPECT_EQ(vqc_imageStamp(image), stamp + (3 << 16) + 4);
}

vqc_Converter converter() {
  vqc_Converter module;
  module.featureVectorCreator.set(describer());
  module.quantizer.set(quantizer(4));
  module.cueFormatId = 5;
  return module;
}

TEST(ConverterTest, MakesCues) {
  vqc_Converter module = converter();
  const epi_CommonDCR plain = module.process(face());
  EXPECT_EQ(plain.object<vqc_Cue>(epi_MAIN_VISUAL_CUE).data()[0], 0x76543210);
  EXPECT_FALSE(plain.contains(epi_CONFIDENCE));
  module.setsConfidence = true;
  module.normRelator.set(relator<vqc_Relator>());
  const epi_CommonDCR sure = module.process(face());
  // This is the weight from describer().
  EXPECT_EQ(sure.confidence(), 0.25f);
  const auto& cue = sure.object<vqc_Cue>(epi_MAIN_VISUAL_CUE);
  EXPECT_FLOAT_EQ(relator<vqc_Relator>().sim(cue, cue), 1);
  module.normRelator.set(relator<vqc_AdvancedRelator>());
  EXPECT_THAT(errorOf([&] { module.process(face()); }),
              EndsWith("normRelatorRefE must be NULL or vqc_Relator"));
  EXPECT_THAT(errorOf([] { vqc_Converter().in(face()); }),
              EndsWith("wrong or missing feature vector creator"));
}

TEST(ConverterTest, CutsFacesOutAndGoesOnFromThere) {
  vqc_Converter module = converter();
  // Capitals here and small letters in the next test: the mode has to be understood in both.
  module.execute("set pretemplate mode", "OUT");
  EXPECT_EQ(module.preCueCreator.object<vpt_SclPreCueCreator>().refDistance,
            60);
  epi_CommonDCR carrier = module.process(face());
  EXPECT_FALSE(carrier.contains(epi_MAIN_VISUAL_CUE));
  const auto& preCue = carrier.object<vpt_SclPreCue>(epi_PRE_CUE);
  // The same 5 that converter() puts into cueFormatId.
  EXPECT_EQ(preCue.id(), 5);
  EXPECT_NEAR(preCue.width(), 200, 10);
  EXPECT_NEAR(preCue.height(), 240, 10);

  // Without the picture and the graph, the pre-cue is all that a cue can be made from.
  carrier.remove(epi_MAIN_BYTE_IMAGE);
  carrier.remove(epi_MAIN_SPATIAL_GRAPH);
  carrier.setTopFlag(true);
  module.execute("set pretemplate mode", "off");
  // The mode "off" must not keep the converter from using a pre-cue that is already there.
  EXPECT_TRUE(module.process(carrier).contains(epi_MAIN_VISUAL_CUE));
  // Looks at the carrier that was passed in, not at the result: the pre-cue has to be gone from
  // it.
  EXPECT_FALSE(carrier.contains(epi_PRE_CUE));
}

TEST(ConverterTest, TakesTwoCommands) {
  vqc_Converter module = converter();
  // The answer comes back as an untyped pointer, here to an int32 with the cue format id.
  EXPECT_EQ(
      *static_cast<const int32*>(module.execute("get template id", nullptr)),
      5);
  module.preCueCreator.set(vfx_TestPreCueCreator());
  module.execute("set pretemplate mode", "out");
  module.preCueCreator.object<vfx_TestPreCueCreator>();  // Stays.
  EXPECT_TRUE(module.executes("set pretemplate mode"));
  EXPECT_FALSE(module.executes("set mode"));
  EXPECT_THAT(
      errorOf([&] { module.execute("set pretemplate mode", "banana"); }),
      EndsWith("command = set pretemplate mode\nInvalid argument (banana), "
               "\"in\"|\"out\"|\"off\" expected."));
}

TEST(ConverterTest, ReadsOldFiles) {
  // This record has no line about the confidence, so setsConfidence has to come out false. The
  // mode is stored as a number, 2 for vcv_PRE_CUE_IN.
  const auto module = readFrom<vqc_Converter>(R"(vqc_Converter
epi_Module version = 2.01
module id = 1
process approved only = true
1.01
lm ref = NULL
feature vector creator ref = NULL
qtz ref = NULL
cue format id = 7
norm relator ref = NULL
pre cue mode = 2
pre cue creator = NULL
)");
  EXPECT_EQ(module.cueFormatId, 7);
  EXPECT_EQ(module.preCueMode, vcv_PRE_CUE_IN);
  EXPECT_FALSE(module.setsConfidence);
}

TEST(MasterGraphTest, IsAFace) {
  const egp_SpatialGraph graph = vqc_masterGraph();
  EXPECT_EQ(graph.nodeCount(), 68);
  const ets_Float3DVec eye = graph.position(graph.nodeIndex(0));
  EXPECT_NEAR(eye.x, -1.00067, 1e-5);
  EXPECT_NEAR(eye.y, -0.970429, 1e-5);
  EXPECT_NEAR(eye.z, -0.198377, 1e-5);
  // Together with the x of node 0 this makes a distance of 2, which face() counts on.
  EXPECT_NEAR(graph.position(graph.nodeIndex(1)).x, 0.999333, 1e-5);
  EXPECT_LT(graph.center().norm(), 0.2);
}

}  // namespace

FACE_NAMESPACE_END
