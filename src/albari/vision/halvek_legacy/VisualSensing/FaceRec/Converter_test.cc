// Both converters that describe faces by vectors, on drawn persons.

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Converter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMapArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CompactCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/ImageProjector.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/AdvancedConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_creators.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

epi_CommonDCR personCarrier(uint32 personA, uint32 pictureA) {
  const TestPicture picture = drawTestPerson(personA, pictureA);
  epi_CommonDCR carrier;
  carrier.set(epi_MAIN_BYTE_IMAGE).set(picture.image);
  carrier.set(epi_MAIN_SPATIAL_GRAPH).set(picture.graph);
  carrier.imageID(static_cast<int32>(10 * personA + pictureA));
  carrier.setTopFlag(true);
  return carrier;
}

template <typename Cue>
const Cue& cueOf(const epi_CommonDCR& carrierA) {
  return carrierA.object<evc_IdCue>(epi_MAIN_VISUAL_CUE).cueRef.object<Cue>();
}

constexpr char kGaborFile[] = R"(vfr_Converter
epi_Module version = 2.01
module id = 1
process approved only = true
1.09
lm ref = NULL
ref graph = REFERENCE
scale factor = 0.7
work width = 96
hist equalization = true
gabor param = egc_GaborParam egc_GaborParam version = 1.00
levels = 3
directions = 8
maximum = 0.785398
factor = 0.707107
sigma = 6.28319
precision = 2
create abs float cue = true
create cpl float cue = false
sub space dim = -1
cue bits = 8
cue format id overlay = 3
cue mapper ref = ebs_ObjectSet {
id = 2 ebs_FloatObj 0.9
id = 3 ebs_FloatObj 40
id = 4 ebs_IntObj 256
}
center graph = true
image projector ref = NULL
ipj sub dim = -1
)";

constexpr char kAdvancedFile[] = R"(vfr_AdvancedConverter
epi_Module version = 2.01
module id = 1
process approved only = true
1.03
lm ref = NULL
feature vector creator = vfr_DirectFeatureVectorCreator 1.01
ref graph = REFERENCE
eye distance = 16
image width = 32
normalize landmarks = false
separate symmetric halves = false
normalize vector = true
vector map = NULL
cue mapper ref = NULL
out dim = -1
cue bits = 8
cue format id = 5
fermi center = 0.65
fermi factor = 10
set confidence = true
normalize vec = true
create object cue = false
create conf cue = false
)";

template <typename Module>
Module converterOf(const char* fileA) {
  Module module;
  readFrom(withTestReference(fileA), module);
  return module;
}

struct ConverterCase {
  const char* name;
  const char* file;
};

class ConverterTest : public testing::TestWithParam<ConverterCase> {};

TEST_P(ConverterTest, TellsPersonsApart) {
  ebs_ObjectRef converter;
  readFrom(withTestReference(GetParam().file), converter);
  constexpr int32 kPictures = 12;  // Two of each person.
  evc_CompactCue cues[kPictures];
  for (uint32 i = 0; i < kPictures; ++i) {
    cues[i] = cueOf<evc_CompactCue>(
        converter.object<epi_Module>().process(personCarrier(i / 2, i % 2)));
  }
  for (int32 i = 0; i < kPictures; ++i) {
    for (int32 j = 0; j < i; ++j) {
      if (i / 2 == j / 2) {
        EXPECT_GT(cues[i].sim(cues[j]), 0.55f) << i << " and " << j;
      } else {
        EXPECT_LT(cues[i].sim(cues[j]), 0.45f) << i << " and " << j;
      }
    }
  }
}

TEST_P(ConverterTest, IsStoredWithAllSettings) {
  ebs_ObjectRef converter;
  readFrom(withTestReference(GetParam().file), converter);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    ebs_ObjectRef copy;
    readFrom(written(*converter.object(), ioType), copy, ioType);
    EXPECT_EQ(written(*copy.object()), written(*converter.object()));
  }
}

INSTANTIATE_TEST_SUITE_P(
    FaceRec, ConverterTest,
    testing::Values(ConverterCase{"Gabor", kGaborFile},
                    ConverterCase{"Advanced", kAdvancedFile}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(GaborConverterTest, MakesTheCueThatItIsAskedFor) {
  auto module = converterOf<vfr_Converter>(kGaborFile);
  const epi_CommonDCR carrier = personCarrier(0, 0);
  const int32 components = 21 * 24;  // Nodes and wavelets.
  EXPECT_EQ(cueOf<evc_CompactCue>(module.process(carrier)).size(), components);

  module.cueBits = 32;
  module.subSpaceDim = 100;
  const epi_CommonDCR mapped = module.process(carrier);
  const auto& floatCue = cueOf<evc_FloatCue>(mapped);
  EXPECT_EQ(floatCue.features.size(), 100);
  EXPECT_NEAR(floatCue.features.norm(), 1, 1e-5);
  EXPECT_EQ(floatCue.fermiCenter, 0.9f);
  EXPECT_EQ(floatCue.formatId(), 0x103);

  module.createAbsFloatCue = false;
  EXPECT_EQ(cueOf<egc_APhHomCueArr>(module.process(carrier)).size(), 21);
  module.createCplFloatCue = true;
  EXPECT_EQ(cueOf<evc_FloatCue>(module.process(carrier)).features.size(),
            2 * components);
}

TEST(GaborConverterTest, AddsPixelsOfTheFace) {
  auto module = converterOf<vfr_Converter>(kGaborFile);
  module.cueMapper.ptr.release();
  vfs_ImageProjector projector;
  projector.width = projector.height = 4;
  projector.graph = testPersonLandmarks();
  projector.graph.scale(0.02f, {}).translate(ets_Float3DVec(2, 2, 0));
  projector.vectorMap.set(ets_VectorMapArr());  // Changes nothing.
  ebs_ObjectArr projectors;
  projectors.append().set(projector);
  projectors.append().set(projector);
  module.imageProjector.set(projectors);
  module.ipjSubDim = 20;
  const epi_CommonDCR result = module.process(personCarrier(0, 0));
  const auto& features = cueOf<evc_FloatCue>(result).features;
  ASSERT_EQ(features.size(), 21 * 24 + 20);
  for (int32 i = 0; i < 4; ++i) {
    EXPECT_EQ(features[21 * 24 + i], features[21 * 24 + 16 + i]);
  }
  projectors.append().set(ets_FloatVec());
  module.imageProjector.set(projectors);
  EXPECT_NE(errorOf([&] { module.in(personCarrier(0, 0)); }), "");
}

// The box of two eyes has no height, whatever rounding makes of it.
TEST(GaborConverterTest, KnowsPersonsByTheirEyesAlone) {
  auto module = converterOf<vfr_Converter>(kGaborFile);
  module.cueMapper.ptr.release();
  egp_SpatialGraph eyes;
  eyes.addNode(0, {44, 60, 0});
  eyes.addNode(1, {84, 60, 0});
  module.refGraph.set(eyes);
  module.scaleFactor = 1;
  module.workWidth = 128;
  module.centerGraph = false;
  const auto features = [&](uint32 personA, uint32 pictureA) {
    return cueOf<evc_FloatCue>(module.process(personCarrier(personA, pictureA)))
        .features;
  };
  for (uint32 i = 0; i < 8; ++i) {
    EXPECT_GT(features(i, 0).dotPrd(features(i, 1)), 0.98f) << i;
  }
}

TEST(GaborConverterTest, RefusesWhatItCannotDo) {
  auto module = converterOf<vfr_Converter>(kGaborFile);
  const auto error = [&] {
    return errorOf([&] { module.in(personCarrier(0, 0)); });
  };
  module.cueMapper.object<ebs_ObjectSet>().set(8);
  EXPECT_THAT(error(), HasSubstr("createCpsCue( const ebs_ObjectCollection& "
                                 "mapArrA, const ets_FloatVec& vecA ) "
                                 "const:\nfunction is no longer supported"));
  module.cueMapper.set(ets_FloatVec());
  EXPECT_THAT(error(), HasSubstr("Wrong cue mapper"));
  module.refGraph.ptr.release();
  EXPECT_NE(error(), "");
}

TEST(AdvancedConverterTest, ShapesTheCueAsFilesSay) {
  auto module = converterOf<vfr_AdvancedConverter>(kAdvancedFile);
  const epi_CommonDCR carrier = personCarrier(0, 0);
  const epi_CommonDCR compact = module.process(carrier);
  EXPECT_EQ(compact.confidence(), 1);
  EXPECT_EQ(cueOf<evc_CompactCue>(compact).formatId(), 5);

  module.cueBits = 32;
  module.outDim = 3;
  module.fermiCenter = module.fermiFactor = -1;
  const epi_CommonDCR cut = module.process(carrier);
  EXPECT_EQ(cueOf<evc_FloatCue>(cut).features.size(), 3);
  EXPECT_EQ(cueOf<evc_FloatCue>(cut).fermiFactor, 4);

  ebs_ObjectSet mapper;
  mapper.set(2, ebs_makeObj<ebs_FloatObj>(0.25f));
  mapper.set(3, ebs_makeObj<ebs_FloatObj>(7));
  module.cueMapper.set(mapper);
  module.fermiFactor = 2.5f;
  module.outDim = 5000;
  const epi_CommonDCR mapped = module.process(carrier);
  EXPECT_EQ(cueOf<evc_FloatCue>(mapped).features.size(), 32 * 32);
  EXPECT_EQ(cueOf<evc_FloatCue>(mapped).fermiCenter, 0.25f);
  EXPECT_EQ(cueOf<evc_FloatCue>(mapped).fermiFactor, 2.5f);
}

TEST(AdvancedConverterTest, KeepsTheConfidenceOfOtherResults) {
  auto module = converterOf<vfr_AdvancedConverter>(kAdvancedFile);
  epi_CommonDCR carrier = personCarrier(0, 0);
  carrier.confidence(0.25f);
  epi_CommonDCR kept = carrier;
  kept.unshareEntries();
  EXPECT_EQ(module.process(carrier).confidence(), 1);
  EXPECT_EQ(kept.confidence(), 0.25f);
}

TEST(AdvancedConverterTest, StoresVectorAndLengthAsObjects) {
  auto module = converterOf<vfr_AdvancedConverter>(kAdvancedFile);
  module.createObjectCue = true;
  module.normalizeVec = false;
  module.outDim = 10;
  const epi_CommonDCR result = module.process(personCarrier(0, 0));
  const auto& set =
      cueOf<evc_ObjectCue>(result).objectRef.object<ebs_ObjectSet>();
  ets_FloatVec features;
  set.objectRef(0).object<ets_CompactVec>().expand(features);
  EXPECT_NEAR(features.norm(), set.objectRef(1).object<ebs_FloatObj>().value,
              1e-3);
  module.createConfCue = true;
  EXPECT_THAT(errorOf([&] { module.in(personCarrier(0, 0)); }),
              HasSubstr("createConfCueE no longer suppported"));
  module.creator.set(ets_FloatVec());
  EXPECT_THAT(errorOf([&] { module.in(personCarrier(0, 0)); }),
              HasSubstr("wrong or missing feature vector creator"));
}

TEST(VectorConverterTest, TellsItsTemplateId) {
  auto module = converterOf<vfr_Converter>(kGaborFile);
  const ebs_String command("get template id");
  EXPECT_TRUE(module.executes(command));
  EXPECT_EQ(*static_cast<const uint32*>(module.execute(command, nullptr)),
            0x103u);
  const ebs_ObjectPtr id = module.execute(command, ebs_ObjectList());
  EXPECT_EQ(ebs_cast<ebs_IntObj>(*id)->value, 0x103);
  EXPECT_THAT(errorOf([&] { module.execute("set id", nullptr); }),
              HasSubstr("no function matches"));
}

}  // namespace

FACE_NAMESPACE_END
