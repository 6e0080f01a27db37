/*
 * Runs a converter over a carrier with a byte image and a spatial graph, and checks the cue that
 * ends up under epi_MAIN_VISUAL_CUE. makeCarrier() leaves the graph out, so that each test that
 * processes a carrier adds the nodes it needs. Both the image and the Gabor parameters come from
 * shared helpers, which lets a test compute the expected jet on its own.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/VisualCueCnv.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CompactCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Transforms.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

epi_CommonDCR makeCarrier() {
  epi_CommonDCR carrier;
  carrier.set(epi_MAIN_BYTE_IMAGE).set(makeTexture({}));
  carrier.imageID(42);
  carrier.setTopFlag(true);
  return carrier;
}

epi_VisualCueCnv makeConverter() {
  egc_APhSpcTrf trafo;
  trafo.setGaborParam(makeGaborParam());
  epi_VisualCueCnv converter;
  converter.trafoRef.set(trafo);
  return converter;
}

TEST(VisualCueCnvTest, TakesTheCuesOfAllNodes) {
  epi_CommonDCR carrier = makeCarrier();
  epi_VisualCueCnv converter = makeConverter();
  // The carrier has its image but no graph yet, so processing must raise and name what is missing.
  EXPECT_THAT(errorOf([&] { converter.process(carrier); }),
              HasSubstr("main spatial graph missing in data carrier"));
  auto& graph = carrier.set<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  graph.addNode(1, {20, 30, 0});
  graph.addNode(2, {40, 30, 5});
  const epi_CommonDCR result = converter.process(carrier);
  const auto& cue = result.object<evc_IdCue>(epi_MAIN_VISUAL_CUE);
  EXPECT_EQ(cue.id, 42);
  const auto& jets = cue.cueRef.object<egc_APhHomCueArr>();
  ASSERT_EQ(jets.size(), 2);
  egc_APhSpcCueImg image;
  // The reference is a transform of the same texture with the same parameters. Node 2 was added
  // second, so its jet has index 1, and it must match the one at (40, 30).
  image.init(makeTexture({}), makeGaborParam());
  EXPECT_NEAR(jets.cue(1).sim(image.cue(40, 30)), 1, 1e-4);

  // The cue in the carrier follows a later change of the image ID: 42 becomes 43 without another
  // process().
  carrier.imageID(43);
  EXPECT_EQ(carrier.object<evc_IdCue>(epi_MAIN_VISUAL_CUE).id, 43);
}

TEST(VisualCueCnvTest, PutsThemIntoAnotherCue) {
  epi_CommonDCR carrier = makeCarrier();
  carrier.set<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH).addNode(1, {9, 9, 0});
  epi_VisualCueCnv converter = makeConverter();
  converter.outCueRef.create(egc_APhCompactCueArr::staticClassId());
  expectStored(converter);
  const epi_CommonDCR result = converter.process(carrier);
  EXPECT_EQ(result.object<evc_IdCue>(epi_MAIN_VISUAL_CUE)
                .cueRef.object<egc_APhCompactCueArr>()
                .size(),
            1);
}

TEST(VisualCueCnvTest, ReadsOldFiles) {
  std::string text = written(makeConverter());
  // 31 is the length of the text replaced, version number included.
  text.replace(text.find("epi_VisualCueCnv version = 1.02"), 31,
               "epi_VisualCueCnv version = 1.01");
  // Cuts off the entry "out cue ref" and what follows, so that the class name of version 1.01 can
  // take its place.
  text.resize(text.find("out cue ref"));
  const auto converter = readFrom<epi_VisualCueCnv>(
      text + "out cue name = \"egc_APhCompactCueArr\"\n");
  EXPECT_STREQ(converter.outCueRef.object()->classId().name,
               "egc_APhCompactCueArr");
}

}  // namespace

FACE_NAMESPACE_END
