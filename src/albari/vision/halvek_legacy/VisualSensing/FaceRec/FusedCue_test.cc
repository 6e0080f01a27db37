#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FusedCue.h"

#include <numeric>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/ConverterModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/SdkCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FusedConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Finds all cues equally similar.
class FixedRelator : public evc_Relator {
 public:
  explicit FixedRelator(float simA) : simE(simA) {}
  float sim(const evc_Cue&, const evc_Cue&) const override { return simE; }
  float sim(const uint32*, int32, const uint32*, int32) const override {
    return simE;
  }

 private:
  const float simE;
};

class Sum : public ets_ScalarMap {
 public:
  float map(const ets_FloatVec& vecA) const override { return vecA.sum(); }
};

vfr_FusedCue cueWith(int32 partsA) {
  vfr_FusedCue cue;
  for (int32 i = 0; i < partsA; ++i) {
    evc_CompactCue part;
    part.create(makeFloatCue({0.6f, 0.8f}), 16);
    cue.parts.append().set(part);
  }
  return cue;
}

vfr_FusedRelator relatorWith(std::initializer_list<float> simsA,
                             std::initializer_list<float> weightsA) {
  vfr_FusedRelator relator;
  for (const float sim : simsA) {
    relator.relators.append().ptr.adopt(new FixedRelator(sim));
  }
  for (const float weight : weightsA) relator.weights.append(weight);
  return relator;
}

float simOfTemplates(const vfr_FusedRelator& relatorA, const evc_Cue& cue1A,
                     const evc_Cue& cue2A) {
  const std::vector<uint32> words1 = exported(cue1A);
  const std::vector<uint32> words2 = exported(cue2A);
  return relatorA.sim(words1.data(), cue1A.exportSize(), words2.data(),
                      cue2A.exportSize());
}

TEST(FusedRelatorTest, WeighsWhatIsNotNegative) {
  const vfr_FusedCue cue = cueWith(2);
  const auto expectSim = [&](const vfr_FusedRelator& relatorA, float simA) {
    EXPECT_FLOAT_EQ(relatorA.sim(cue, cue), simA);
    EXPECT_FLOAT_EQ(simOfTemplates(relatorA, cue, cue), simA);
  };
  expectSim(relatorWith({0.8f, -0.2f}, {1, 3}), 0.8f);
  expectSim(relatorWith({0.8f, 0.4f}, {1, 3}), 0.5f);
  expectSim(relatorWith({-0.8f, -0.4f}, {1, 3}), 0);
  vfr_FusedRelator relator = relatorWith({0.8f, -0.2f}, {1, 3});
  relator.scalarMap.ptr.adopt(new Sum);
  expectSim(relator, 0.2f);
  ets_FloatVec vec;
  relator.vec(cue, cue, vec);
  EXPECT_THAT(vec, ElementsAre(0.8f, -0.6f));
}

TEST(FusedRelatorTest, ScoresTemplatesAsItDoesCues) {
  vfr_FusedCue cue1 = cueWith(2), cue2 = cueWith(1);
  evc_CompactCue part;
  part.create(makeFloatCue({1, 0}), 8);
  cue2.parts.append().set(part);
  vfr_FusedRelator relator;
  relator.relators.append().set(evc_Relator());
  relator.relators.append().set(evc_CompactCueRelator());
  for (const float weight : {1.0f, 2.0f}) relator.weights.append(weight);
  const float sim = relator.sim(cue1, cue2);
  EXPECT_LT(sim, relator.sim(cue1, cue1));
  // They hold some numbers less exactly.
  EXPECT_NEAR(simOfTemplates(relator, cue1, cue2), sim, 1e-4);
}

TEST(FusedRelatorTest, ComparesTemplatesOnlyWithAllTheirParts) {
  const vfr_FusedRelator relator = relatorWith({0.5f, 0.7f, 0.1f}, {1, 1});
  EXPECT_FLOAT_EQ(relator.sim(cueWith(3), cueWith(3)), 0.6f);
  EXPECT_THAT(errorOf([&] { simOfTemplates(relator, cueWith(3), cueWith(3)); }),
              HasSubstr("Improper amount of weights"));
  EXPECT_THAT(errorOf([&] { simOfTemplates(relator, cueWith(2), cueWith(3)); }),
              HasSubstr("Number of fused cues differ"));
  EXPECT_THAT(errorOf([&] { relator.sim(cueWith(2), evc_CompactCue()); }),
              HasSubstr("Cannot compare vfr_FusedCue with evc_CompactCue"));
  EXPECT_THAT(
      errorOf([&] {
        simOfTemplates(relatorWith({1}, {1, 1}), cueWith(2), cueWith(2));
      }),
      HasSubstr("Improper amount of relators"));
}

TEST(FusedRelatorTest, ReadsNothingBeyondSpoiltTemplates) {
  vfr_FusedRelator relator;
  for (int32 i = 0; i < 2; ++i) {
    relator.relators.append().set(evc_CompactCueRelator());
    relator.weights.append(1);
  }
  const std::vector<uint32> words = exported(cueWith(2));
  const auto size = static_cast<int32>(words.size());
  EXPECT_GT(raisedForSpoiled(words,
                             [&](const uint32* arrA, int32 arrSizeA) {
                               relator.sim(arrA, arrSizeA, words.data(), size);
                             }),
            size);
  raisedForSpoiled(words, [&](const uint32* arrA, int32 arrSizeA) {
    relator.sim(words.data(), size, arrA, arrSizeA);
  });
}

TEST(FusedRelatorTest, ReadsFilesWithSettingsForClusters) {
  vfr_FusedRelator relator;
  readFrom(R"(vfr_FusedRelator 1.02
relator arr = ebs_ObjectArr { evc_Relator }
weight arr = ebs_FloatArr ( 2 )
scl map = NULL
sim thr = 0.5
max sim thr = 0.6
fuse thr = 0.7
create clusters pairs cap = 1
assign clusters pairs cap = 2
compare clusters pairs cap = 3
compare clusters norm = vfr_SIM_NORM_AVG
compare to cluster norm = vfr_SIM_NORM_RMS
)",
           relator);
  EXPECT_THAT(relator.weights, ElementsAre(2));
  EXPECT_EQ(written(readFrom<vfr_FusedRelator>(written(relator))),
            written(relator));
}

TEST(FusedCueTest, LeavesAsOneTemplate) {
  vfr_FusedCue cue;
  std::vector<uint32> part(8, 1);
  for (const uint32 size : {8u, 12u}) {
    part.resize(size);
    part[0] = 4 * size;
    ebs_ObjectRef& ref = cue.parts.append();
    ref.create(vcv_SdkCue::staticClassId());
    ref.object<vcv_SdkCue>().importArr(part.data(), static_cast<int32>(size));
  }
  const std::vector<uint32> words = exported(cue);
  ASSERT_EQ(words.size(), 25u);
  EXPECT_EQ(words[0], 100u);
  EXPECT_EQ(words[1], 0x40101Eu);
  EXPECT_EQ(words[3], 2u);
  EXPECT_EQ(words[5], 32u);
  EXPECT_EQ(words[13], 48u);
  EXPECT_EQ(std::accumulate(words.begin(), words.end(), 0u), 0xFFFFFFFF);
  EXPECT_THAT(errorOf([&] { cue.exportArr(part.data(), 12); }),
              HasSubstr("100 bytes required\n48 bytes allocated"));
}

TEST(FusedCueTest, ComparesAsManyPartsAsBothHave) {
  const float sim = cueWith(1).sim(cueWith(1));
  EXPECT_GT(sim, 0.7f);
  EXPECT_EQ(cueWith(2).sim(cueWith(3)), sim);
  EXPECT_EQ(cueWith(0).sim(cueWith(3)), 0);
  EXPECT_THAT(errorOf([] { cueWith(1).sim(evc_CompactCue()); }),
              HasSubstr("cueA (evc_CompactCue) is not vfr_FusedCue"));
}

TEST(FusedCueTest, GoesWhereAnyCueDoes) {
  const vfr_FusedCue cue = cueWith(2);
  EXPECT_EQ(exported(vcv_SdkCue(cue)), exported(cue));
  evc_IdCue idCue;
  idCue.cueRef.set(cue);
  EXPECT_EQ(idCue.sim(cue), cue.sim(cue));
}

TEST(FusedConverterTest, GathersTheCuesOfAllConverters) {
  vfr_FusedConverter module;
  vcv_ConverterModule converter;
  converter.cueCreator.set(vfx_TestCueCreator());
  module.converters.append(converter);
  converter.presetScore = 0.4f;
  module.converters.append(converter);

  epi_CommonDCR carrier = faceCarrier(false);
  EXPECT_THAT(errorOf([&] { module.in(carrier); }),
              HasSubstr("no image id information found"));
  carrier.imageID(12);
  const epi_CommonDCR result = module.process(carrier);
  const auto& idCue = result.object<evc_IdCue>(epi_MAIN_VISUAL_CUE);
  EXPECT_EQ(idCue.id, 12);
  const auto& parts = idCue.cueRef.object<vfr_FusedCue>().parts;
  ASSERT_EQ(parts.size(), 2);
  EXPECT_EQ(parts.elementAs<evc_FloatCue>(0).features[3], 0.7f);
  EXPECT_EQ(parts.elementAs<evc_FloatCue>(1).features[3], 0.4f);
  converter.processMode = vcv_PRE_CUE_OUT;
  converter.preCueCreator.set(vfx_TestPreCueCreator());
  module.converters.append(converter);
  EXPECT_THAT(errorOf([&] { module.in(carrier); }),
              HasSubstr("converter 'vcv_ConverterModule' made no cue"));
}

}  // namespace

FACE_NAMESPACE_END
