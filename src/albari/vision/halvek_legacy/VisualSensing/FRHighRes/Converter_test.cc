/*
 * Runs three converters on drawn test persons and checks their cues. Converters are read from
 * text, with a reference graph written into it, and carriers are made afresh from a person and a
 * picture number. The main tests compare two pictures of each of five persons and ask that the
 * same person always scores higher than different ones. Others cover the gate, error messages,
 * colour images, the choice and weights of nodes, common normalization, and files of an older
 * format.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Converter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_persons.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/AdvancedConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitVecArrCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

epi_CommonDCR carrierOf(uint32 personA, uint32 pictureA) {
  const TestPicture picture = drawTestPerson(personA, pictureA);
  epi_CommonDCR carrier;
  carrier.set(epi_MAIN_BYTE_IMAGE).set(picture.image);
  carrier.set(epi_MAIN_SPATIAL_GRAPH).set(picture.graph);
  // The number comes back as the id of the stored cue, which separation checks.
  carrier.imageID(42);
  // Exactly the limit that expectGate sets, so that the gate is tested at its edge.
  carrier.confidence(0.5f);
  carrier.setTopFlag(true);
  return carrier;
}

// Builds the text form of a converter and reads it back. The fields start with the version of the
// class and must contain GRAPH, whose five letters are replaced by the written graph.
template <typename Converter>
Converter makeConverter(const std::string& fieldsA,
                        const egp_SpatialGraph& graphA) {
  const std::string name = Converter::staticClassId().name;
  return readFrom<Converter>(
      name +
      " epi_Module version = 2.01\nmodule id = 1\nprocess approved only = "
      "true\n" +
      fieldsA.substr(0, fieldsA.find("GRAPH")) + written(graphA) +
      fieldsA.substr(fieldsA.find("GRAPH") + 5));
}

// The landmarks, the corners 8 and 9 of a square around the face, and a grid of
// 5 x 5 nodes in group 3.
egp_SpatialGraph makeReference() {
  egp_SpatialGraph graph = testPersonLandmarks();
  // The corners are 160 apart, which gives the cue its width of 160 at an eye distance of 60.
  graph.addNode(8, {-80, -80, 0});
  graph.addNode(9, {80, 80, 0});
  for (int32 i = 0; i < 25; ++i) {
    // Nodes are 24 apart and run from -48 to 48, row by row. For i = 7 the column is 2 and the row
    // 1, which gives x = 0 and y = -24.
    const auto x = static_cast<float>(i % 5 * 24 - 48);
    const auto y = static_cast<float>(i / 5 * 24 - 48);
    graph.addNode(10 + i, {x, y, 0}).groups.setBit(3, true);
  }
  return graph;
}

// The worst case of each kind: the lowest score between pictures of one person and the highest
// between different persons. The starting values are the ends from which min and max can move, so
// greatestOther does not fall below 0.
struct Separation {
  float leastSame = 1;
  float greatestOther = 0;
};

template <typename Relator>
Separation separation(epi_Module& converterA, const Relator& relatorA) {
  constexpr uint32 kPersons = 5;
  // The first index is the picture, the second the person. Picture 0 of each person is later
  // compared with picture 1 of each, which makes 5 pairs of the same person and 20 of different
  // ones.
  std::vector<ebs_ObjectRef> cues[2];
  for (uint32 person = 0; person < kPersons; ++person) {
    for (const uint32 picture : {0, 1}) {
      const epi_CommonDCR result =
          converterA.process(carrierOf(person, picture));
      const auto& cue = result.object<evc_IdCue>(epi_MAIN_VISUAL_CUE);
      EXPECT_EQ(cue.id, 42);
      cues[picture].push_back(cue.cueRef);
    }
  }
  Separation result;
  for (uint32 i = 0; i < kPersons; ++i) {
    for (uint32 j = 0; j < kPersons; ++j) {
      const float sim = relatorA.sim(cues[0][i].object<evc_Cue>(),
                                     cues[1][j].object<evc_Cue>());
      if (i == j) {
        result.leastSame = std::min(result.leastSame, sim);
      } else {
        result.greatestOther = std::max(result.greatestOther, sim);
      }
    }
  }
  return result;
}

constexpr char kBitImgFields[] =
    "1.00\nlm ref = NULL\nref graph = GRAPH\neye distance = 60\nwarp image = "
    "false\nwarp graph = true\nulc id = 8\nllc id = 9\nfilter radius = "
    "12\nstore graph = true\n";

TEST(BitImgConverterTest, TellsPersonsApart) {
  vfh_BitImgRigid32Relator rigid;
  rigid.xb = rigid.yb = 1;
  rigid.cols = rigid.rows = 3;
  rigid.maxDev = 3;
  vfh_BitImgRelator relator;
  relator.refGraph.set(makeReference());
  relator.patchBit = 3;
  relator.cols = 5;
  relator.searchWidth = 48;
  relator.maxDev = 3;
  auto converter =
      makeConverter<vfh_BitImgConverter>(kBitImgFields, makeReference());
  Separation result = separation(converter, relator);
  // The margin asks for a clear gap between the worst match and the best mismatch, not just the
  // right order.
  EXPECT_GT(result.leastSame, result.greatestOther + 0.2f);
  converter.warpImage = true;
  result = separation(converter, relator);
  EXPECT_GT(result.leastSame, result.greatestOther + 0.2f);
  // Else the pictures differ in size.
  converter.warpImage = false;
  converter.warpGraph = false;
  // The rigid relator takes over from the one with a reference graph, as neither image nor graph
  // is warped now.
  result = separation(converter, rigid);
  EXPECT_GT(result.leastSame, result.greatestOther + 0.2f);
}

constexpr char kAdvancedFields[] =
    "1.00\nlm ref = NULL\nref graph = GRAPH\neye distance = 30\npatch width = "
    "16\npatch bit = 3\nwarp image = false\nlocal vec map = NULL\nglobal vec "
    "map = NULL\n";

TEST(AdvancedConverterTest, TellsPersonsApart) {
  auto converter =
      makeConverter<vfh_AdvancedConverter>(kAdvancedFields, makeReference());
  // The same converter serves both rounds, and just the way the patches are cut changes.
  for (const bool warpImage : {false, true}) {
    converter.warpImage = warpImage;
    const Separation result = separation(converter, evc_Relator());
    EXPECT_GT(result.leastSame, result.greatestOther + 0.1f);
  }
}

// Version 1.08 is the newest that the class knows, so the text has to carry all its fields. The
// band of 0.1 to 0.5 is the same for all nodes, since it is given as single numbers.
constexpr char kConverterFields[] =
    "1.08\nlm ref = NULL\nref graph = GRAPH\neye distance = 60\npatch width = "
    "32\npatch bit = 3\nwarp image = true\nf min = ebs_FloatObj 0.1\nf max = "
    "ebs_FloatObj 0.5\nuni map = NULL\nvector map arr = NULL\neer = NULL\nthr "
    "= "
    "NULL\nregion analyzer = NULL\nsub dim = -1\ncue vectors = -1\nzero avg = "
    "true\nnormalize = true\ncue bits = 32\ncue format id = 5\nfermi center = "
    "0.5\nfermi factor = 4\nmin eye distance = -1\nmin confidence = -1\ncreate "
    "bit vec arr cue = false\n";

TEST(ConverterTest, TellsPersonsApart) {
  auto converter =
      makeConverter<vfh_Converter>(kConverterFields, makeReference());
  // Goes through the three ways to store a part: floats, compact vectors and signs. The cue of bit
  // vectors needs signs, so it is asked for with 1 bit alone. The 8 bit round also covers patches
  // without warping.
  for (const int32 bits : {32, 8, 1}) {
    converter.cueBits = bits;
    converter.warpImage = bits != 8;
    converter.createBitVecArrCue = bits == 1;
    const Separation result = separation(converter, evc_Relator());
    EXPECT_GT(result.leastSame, result.greatestOther + 0.05f);
  }
}

TEST(BitImgConverterTest, StoresTheGraphOnDemand) {
  auto converter =
      makeConverter<vfh_BitImgConverter>(kBitImgFields, makeReference());
  converter.warpGraph = false;
  // Takes the converter by reference, so that the settings changed further down count in later
  // calls.
  const auto cueOf = [&] {
    return converter.process(carrierOf(1, 0))
        .object<evc_IdCue>(epi_MAIN_VISUAL_CUE)
        .cueRef.object<vfh_BitImgCue>();
  };
  const vfh_BitImgCue cue = cueOf();
  const auto& graph = cue.refGraph.object<egp_SpatialGraph>();
  EXPECT_NEAR(graph.position(0).x, 50, 1e-3);  // An eye, from the corner.
  EXPECT_NEAR(graph.position(0).y, 60, 1e-3);
  EXPECT_EQ(cue.width(), 160);
  converter.storeGraph = false;
  // Half the eye distance halves the cue, from 160 to 80 pixels.
  converter.eyeDistance = 30;
  EXPECT_EQ(cueOf().refGraph.object(), nullptr);
  EXPECT_EQ(cueOf().width(), 80);
}

// What all three do with faces that they do not like.
template <typename Converter>
void expectGate(Converter& converterA) {
  // The carrier's confidence is 0.5 as well, and the gate refuses only what is below its limit. So
  // this face has to pass, while 0.49 has to fail.
  converterA.minConfidence = 0.5f;
  converterA.minEyeDistance = 30;
  EXPECT_TRUE(
      converterA.process(carrierOf(1, 0)).contains(epi_MAIN_VISUAL_CUE));
  const auto isRefused = [&](const auto& spoilA) {
    epi_CommonDCR carrier = carrierOf(1, 0);
    // An old cue is put in first. Its absence from the result shows that the gate removed it, and
    // not merely that no new one was made. The top flag has to survive.
    carrier.set(epi_MAIN_VISUAL_CUE).set(makeFloatCue({1}));
    spoilA(carrier);
    const epi_CommonDCR result = converterA.process(carrier);
    return !result.contains(epi_MAIN_VISUAL_CUE) && result.topFlag();
  };
  EXPECT_TRUE(isRefused([](auto& carrier) { carrier.confidence(0.49f); }));
  EXPECT_TRUE(isRefused([](auto& carrier) {
    // Shrinks the landmarks but not the image, so that the eyes come closer than the limit of 30
    // pixels.
    carrier.template object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH)
        .scale(0.3f, {});
  }));
}

TEST(ConverterTest, LeavesBadFacesWithoutCue) {
  auto converter =
      makeConverter<vfh_Converter>(kConverterFields, makeReference());
  expectGate(converter);
  auto bitImgConverter =
      makeConverter<vfh_BitImgConverter>(kBitImgFields, makeReference());
  expectGate(bitImgConverter);
}

template <typename Converter>
void expectErrors(Converter& converterA) {
  const auto errorWith = [&](const auto& spoilA) {
    // Each case starts from a copy of the converter and a new carrier, and spoils just one thing
    // in them.
    Converter converter = converterA;
    epi_CommonDCR carrier = carrierOf(1, 0);
    spoilA(converter, carrier);
    return errorOf([&] { converter.process(carrier); });
  };
  // The unspoiled run must work, or the errors below would prove nothing about their cause.
  EXPECT_EQ(errorWith([](auto&, auto&) {}), "");
  EXPECT_THAT(errorWith([](auto& converter, auto&) {
                auto& graph =
                    converter.refGraph.template object<egp_SpatialGraph>();
                // Eyes are found by the ids of their nodes, so renaming one is enough to lose
                // them.
                graph.node(1).id = 77;
              }),
              HasSubstr("reference graph has no eye nodes"));
  EXPECT_THAT(errorWith([](auto& converter, auto&) {
                converter.refGraph.ptr.release();
              }),
              HasSubstr("egp_SpatialGraph"));
  // Image and landmarks are both required. The wording is left open here, as long as there is an
  // error.
  for (const epi_DCRID id : {epi_MAIN_BYTE_IMAGE, epi_MAIN_SPATIAL_GRAPH}) {
    EXPECT_NE(errorWith([id](auto&, auto& carrier) { carrier.remove(id); }),
              "");
  }
}

TEST(ConverterTest, SaysWhatIsMissing) {
  auto converter =
      makeConverter<vfh_Converter>(kConverterFields, makeReference());
  expectErrors(converter);
  auto bitImgConverter =
      makeConverter<vfh_BitImgConverter>(kBitImgFields, makeReference());
  expectErrors(bitImgConverter);
  auto advancedConverter =
      makeConverter<vfh_AdvancedConverter>(kAdvancedFields, makeReference());
  expectErrors(advancedConverter);

  // The ids in the reference graph end at 34, the last node of the grid.
  bitImgConverter.lowerRightId = 99;
  EXPECT_THAT(errorOf([&] { bitImgConverter.process(carrierOf(1, 0)); }),
              HasSubstr("reference graph has no node 99"));
  converter.patchWidth = 0;
  EXPECT_THAT(errorOf([&] { converter.process(carrierOf(1, 0)); }),
              HasSubstr("patch width 0 is not supported"));
  // Puts back a valid width, so that the next error can come from the eye distance alone.
  converter.patchWidth = 32;
  converter.eyeDistance = 1e9f;
  EXPECT_THAT(errorOf([&] { converter.process(carrierOf(1, 0)); }),
              HasSubstr("pixels"));
}

TEST(AdvancedConverterTest, TakesColourImages) {
  auto converter =
      makeConverter<vfh_AdvancedConverter>(kAdvancedFields, makeReference());
  converter.patchWidth = 8;
  epi_CommonDCR carrier = carrierOf(1, 0);
  const auto featuresOf = [&] {
    return converter.process(carrier)
        .object<evc_IdCue>(epi_MAIN_VISUAL_CUE)
        .cueRef.object<evc_FloatCue>()
        .features;
  };
  const ets_FloatVec features = featuresOf();
  // The grid has 25 nodes, and each gives a patch of 8 x 8 values, 1600 in all.
  EXPECT_EQ(features.size(), 25 * 8 * 8);
  EXPECT_NEAR(features.norm(), 1, 1e-4);
  eim_RGBByteImage colour;
  colour = carrier.object<eim_Image>(epi_MAIN_BYTE_IMAGE);
  carrier.set(epi_MAIN_BYTE_IMAGE).set(colour);
  // For vectors of length 1 the dot product is the cosine of their angle, so a value near 1 means
  // that the colour image led to almost the same features. The lambda reads the carrier anew and
  // therefore sees the replaced image.
  EXPECT_GT(features.dotPrd(featuresOf()), 0.99f);
}

// Works while createBitVecArrCue is off, since the stored cue is of another class otherwise.
vfr_SivCue convert(vfh_Converter& converterA) {
  return converterA.process(carrierOf(1, 0))
      .object<evc_IdCue>(epi_MAIN_VISUAL_CUE)
      .cueRef.object<vfr_SivCue>();
}

TEST(ConverterTest, KeepsTheBestNodes) {
  egp_SpatialGraph reference = testPersonLandmarks();
  auto converter = makeConverter<vfh_Converter>(kConverterFields, reference);
  // These landmarks are used without the grid of group 3, so the patches must not be limited to
  // that group.
  converter.patchBit = -1;
  converter.threshold.set(floatVec({1, 2, 3, 4, 5}));
  const vfr_SivCue all = convert(converter);
  EXPECT_EQ(all.id, 5);
  // Without error rates each of the five nodes weighs 1, which becomes 1 / 5 when the sum is
  // scaled to 1.
  EXPECT_EQ(all.weights, floatVec({0.2f, 0.2f, 0.2f, 0.2f, 0.2f}));

  // One only guesses, and the rates of the last two are no good.
  converter.errorRate.set(floatVec({0.5f, 0.2f, 0.1f, 1, 2}));
  converter.cueVectors = 2;
  const vfr_SivCue best = convert(converter);
  ASSERT_EQ(best.parts.size(), 2);
  EXPECT_EQ(best.parts[0], all.parts[2]);
  // The lowest rates are 0.1 at node 2 and 0.2 at node 1, in this order, so the thresholds 3 and 2
  // move along with their nodes.
  EXPECT_EQ(best.thresholds, floatVec({3, 2}));
  // About 1.78 and 0.56, so the better node gets a share of about 0.76.
  const float weight1 = 0.4f * 0.4f / (0.9f * 0.1f);
  const float weight2 = 0.3f * 0.3f / (0.8f * 0.2f);
  EXPECT_NEAR(best.weights[0], weight1 / (weight1 + weight2), 1e-5);
  converter.cueVectors = -1;
  const vfr_SivCue rated = convert(converter);
  EXPECT_EQ(rated.weights[0], 0);
  EXPECT_EQ(rated.weights[3], 0);
  EXPECT_EQ(rated.weights[4], 0);

  // One threshold for five nodes: node 0 finds its number, node 1 does not.
  converter.threshold.set(floatVec({1}));
  EXPECT_THAT(errorOf([&] { convert(converter); }),
              HasSubstr("thrE is invalid"));
  // The threshold is still too short, but the region analyzer is checked before settings are read,
  // so its message comes first.
  converter.regionAnalyzer.set(ebs_IntObj());
  EXPECT_THAT(errorOf([&] { convert(converter); }),
              HasSubstr("region analyzer is no int32er supported"));
}

TEST(ConverterTest, NormalizesVectorsTogether) {
  auto converter =
      makeConverter<vfh_Converter>(kConverterFields, testPersonLandmarks());
  converter.patchBit = -1;
  converter.normalize = false;
  // Vectors are shortened before they are normalized together, so the lengths that count are those
  // of the 7 elements kept.
  converter.subDim = 7;
  const vfr_SivCue cue = convert(converter);
  float length = 0;
  for (const ebs_ObjectRef& part : cue.parts) {
    EXPECT_EQ(part.object<ets_FloatVec>().size(), 7);
    length += part.object<ets_FloatVec>().norm();
  }
  // Five vectors with a mean length of 1 add up to 5, though single ones may be longer or shorter.
  EXPECT_NEAR(length, 5, 1e-4);
}

TEST(ConverterTest, ReadsOldFiles) {
  // Version 1.00 has none of the fields that came with later versions, such as normalize and sub
  // dim. They have to keep the defaults of the class.
  const auto converter = readFrom<vfh_Converter>(
      "vfh_Converter epi_Module version = 2.01\nmodule id = 1\nprocess "
      "approved "
      "only = true\n1.00\nlm ref = NULL\nref graph = NULL\neye distance = "
      "60\npatch width = 32\npatch bit = 3\nf min = NULL\nf max = NULL\nvector "
      "map arr = NULL\neer = NULL\nthr = NULL\ncue bits = 1\ncue format id = "
      "7\n");
  EXPECT_EQ(converter.cueFormatId, 7);
  EXPECT_TRUE(converter.normalize);
  EXPECT_EQ(converter.subDim, -1);
  // Sends the converter through the binary format as well and compares the text forms, which shows
  // a difference in any written field.
  const auto copy =
      readFrom<vfh_Converter>(written(converter, esm_IO_BINARY), esm_IO_BINARY);
  EXPECT_EQ(written(copy), written(converter));
}

}  // namespace

FACE_NAMESPACE_END
