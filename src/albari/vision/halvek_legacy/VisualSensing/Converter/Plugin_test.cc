// An engine outside of the library that makes and compares templates.

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/PluginModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/PluginRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DownscaleImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/LogitSclOp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Its templates are names; they are as similar as many bytes are equal.
struct Engine {
  static void feed(void* engineA, const epi_CommonDCR& carrierA) {
    static_cast<Engine*>(engineA)->fed.push_back(carrierA);
  }
  static float fetch(void* engineA, int32& templateIdA, ebs_ByteArr& bodyA) {
    auto& engine = *static_cast<Engine*>(engineA);
    templateIdA = engine.id;
    for (const char letter : engine.name) {
      bodyA.append(static_cast<uint8>(letter));
    }
    return 0.9f;
  }
  static float compare(void*, uint32, const void* body1A, int32 size1A,
                       const void* body2A, int32 size2A) {
    const auto* const body1 = static_cast<const char*>(body1A);
    return static_cast<float>(std::inner_product(
        body1, body1 + std::min(size1A, size2A),
        static_cast<const char*>(body2A), 0, std::plus<>(), std::equal_to<>()));
  }

  int32 id = 5;
  std::string name = "Alexandria";
  std::vector<epi_CommonDCR> fed;
};

class PluginTest : public testing::Test {
 protected:
  PluginTest() {
    module.parent = &engine;
    module.process = &Engine::feed;
    module.cue = &Engine::fetch;
    relator.parent = &engine;
    relator.compare = &Engine::compare;
  }

  vcv_SdkCue cueOf(const std::string& nameA, int32 idA = 5) const {
    ebs_ByteArr body;
    for (const char letter : nameA) body.append(static_cast<uint8>(letter));
    return module.createCue(idA, body);
  }
  void useCompactHeaders() {
    module.compactHeader = relator.compactHeader = true;
  }

  Engine engine;
  vcv_ConverterPluginModule module;
  vcv_RelatorPluginRelator relator;
};

epi_CommonDCR approved(float confidenceA) {
  epi_CommonDCR carrier;
  carrier.confidence(confidenceA);
  carrier.setTopFlag(true);
  return carrier;
}

TEST_F(PluginTest, FetchesOneTemplateForEachPicture) {
  module.in(approved(0.1f));
  module.in(approved(0.2f));
  ASSERT_EQ(engine.fed.size(), 2u);
  const epi_CommonDCR first = module.out();
  EXPECT_FALSE(first.contains(epi_MAIN_IMAGE_INFO));  // Of which face?
  EXPECT_EQ(first.object<vcv_SdkCue>(epi_MAIN_VISUAL_CUE).formatId(), 5);
  const epi_CommonDCR second = module.out();
  EXPECT_TRUE(second.contains(epi_MAIN_IMAGE_INFO));
  EXPECT_EQ(second.confidence(), 0.9f);
  EXPECT_TRUE(second.topFlag());
  const epi_CommonDCR none = module.out();
  EXPECT_FALSE(none.topFlag());
  EXPECT_EQ(none.entries().size(), 0);
  EXPECT_TRUE(second.contains(epi_MAIN_VISUAL_CUE));
}

TEST_F(PluginTest, TellsWhichPictureTheTemplateIsOf) {
  module.imageTrafo.set(vfx_TestImageTrafo());
  epi_CommonDCR carrier = faceCarrier(false);
  carrier.imageID(3);
  module.in(carrier);
  // The engine gets neither of these.
  epi_CommonDCR rejected = faceCarrier(false);
  rejected.setTopFlag(false);
  module.in(rejected);
  EXPECT_THAT(errorOf([&] { module.in(approved(0)); }),
              HasSubstr("has no graph"));
  const epi_CommonDCR result = module.out();
  EXPECT_TRUE(result.contains(epi_MAIN_VISUAL_CUE));
  EXPECT_EQ(result.imageID(), 3);
}

// The host may have gone on with the same carrier.
TEST_F(PluginTest, TellsWhatTheTemplateWasMadeOf) {
  epi_CommonDCR carrier = faceCarrier(false);
  module.in(carrier);
  carrier.set(epi_MAIN_BYTE_IMAGE).set(eim_ByteImage(8, 6));
  carrier.clearDetections();
  const epi_CommonDCR result = module.out();
  EXPECT_EQ(result.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).width(), 32);
  EXPECT_TRUE(result.contains(epi_MAIN_SPATIAL_GRAPH));
  EXPECT_FALSE(carrier.contains(epi_MAIN_VISUAL_CUE));
}

TEST_F(PluginTest, GoesOnAfterATemplateThatFailed) {
  useCompactHeaders();
  module.in(approved(0.1f));
  EXPECT_THAT(errorOf([&] { module.out(); }), HasSubstr("multiple of 4"));
  engine.name = "Anna";
  module.in(approved(0.2f));
  EXPECT_TRUE(module.out().contains(epi_MAIN_IMAGE_INFO));
}

TEST_F(PluginTest, WritesBothHeaders) {
  const std::vector<uint32> words = exported(cueOf("Alexandria"));
  ASSERT_EQ(words.size(), 8u);
  EXPECT_EQ(words[0], 32u);
  EXPECT_EQ(words[1], 0x42E008u);
  EXPECT_EQ(words[3], 10u);
  EXPECT_EQ(words[7], 0x6169u);  // "ia" and two zeros.
  EXPECT_EQ(std::accumulate(words.begin(), words.end(), 0u), 0xFFFFFFFF);
  useCompactHeaders();
  EXPECT_THAT(errorOf([&] { cueOf("Alexandria"); }),
              HasSubstr("(currently 10 bytes) must be a multiple of 4 bytes"));
  EXPECT_EQ(exported(cueOf("Anna")).size(), 4u);
}

TEST_F(PluginTest, ComparesTemplatesOfOneKind) {
  EXPECT_EQ(relator.sim(cueOf("Alexandria"), cueOf("Alexander")), 7);
  EXPECT_THAT(errorOf([&] { relator.sim(cueOf("Ada"), cueOf("Ada", 6)); }),
              HasSubstr("Cue IDs differ (5 vs. 6)"));
  relator.idMask = ~3u;
  EXPECT_EQ(relator.sim(cueOf("Ada"), cueOf("Ada", 6)), 3);
  relator.simMap.set(vop_LogitSclOp(0, 0, 0, 1));
  EXPECT_EQ(relator.sim(cueOf("Ada"), cueOf("Ada")), 0.5f);
}

TEST_F(PluginTest, NoticesTheOtherHeader) {
  const vcv_SdkCue withHeader = cueOf("Anna");
  useCompactHeaders();
  EXPECT_EQ(relator.sim(cueOf("Anna"), cueOf("Anja")), 3);
  EXPECT_THAT(errorOf([&] { relator.sim(withHeader, withHeader); }),
              HasSubstr("Template id (4382728) appears to be incorrect"));
  relator.compactHeader = false;
  EXPECT_THAT(errorOf([&] { relator.sim(cueOf("Annabell"), withHeader); }),
              HasSubstr("class id mismatch"));
}

TEST_F(PluginTest, ReadsNothingBeyondSpoiltTemplates) {
  for (const bool isCompact : {false, true}) {
    module.compactHeader = relator.compactHeader = isCompact;
    const std::vector<uint32> words = exported(cueOf("Annabell"));
    const auto size = static_cast<int32>(words.size());
    EXPECT_GT(raisedForSpoiled(words,
                               [&](const uint32* arrA, int32 arrSizeA) {
                                 relator.sim(arrA, arrSizeA, words.data(),
                                             size);
                               }),
              size);
    raisedForSpoiled(words, [&](const uint32* arrA, int32 arrSizeA) {
      relator.sim(words.data(), size, arrA, arrSizeA);
    });
  }
}

TEST_F(PluginTest, GetsItsEngineFromACopyOrAParent) {
  vcv_RelatorPluginRelator other;
  EXPECT_TRUE(other.isDisconnected());
  EXPECT_THAT(errorOf([&] { other.sim(cueOf("Ada"), cueOf("Ada")); }),
              HasSubstr("no connection to a parent implementation"));
  EXPECT_THAT(errorOf([&] { other.setParent(&module); }),
              HasSubstr("must be 'vcv_RelatorPluginRelator'"));
  EXPECT_EQ(other.relatorFlag(), 0);
  relator.flag = [](void* parentA) { return parentA != nullptr ? 1 : -1; };
  other.setParent(&relator);
  EXPECT_EQ(other.sim(cueOf("Ada"), cueOf("Ada")), 3);
  EXPECT_EQ(other.relatorFlag(), 1);
  vcv_ConverterPluginModule copy = module;
  copy.in(approved(0));
  EXPECT_TRUE(copy.out().topFlag());
  EXPECT_THAT(errorOf([] { vcv_ConverterPluginModule().out(); }),
              HasSubstr("cue callback not set"));
  EXPECT_THAT(errorOf([] { vcv_ConverterPluginModule().in(approved(0)); }),
              HasSubstr("no connection to a parent implementation"));
}

TEST_F(PluginTest, HandsOverPreparedPictures) {
  module.imageTrafo.set(vfx_TestImageTrafo());
  epi_CommonDCR carrier = approved(0);
  EXPECT_THAT(errorOf([&] { module.in(carrier); }), HasSubstr("has no graph"));
  carrier.set<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH).addNode(0, {5, 6, 0});
  EXPECT_THAT(errorOf([&] { module.in(carrier); }), HasSubstr("has no image"));
  carrier.set<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).size(8, 6);
  carrier.set<eim_UVByteImage>(epi_MAIN_UV_IMAGE).size(8, 6);
  module.in(carrier);
  const epi_CommonDCR& fed = engine.fed.at(0);
  EXPECT_EQ(fed.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).width(), 16);
  EXPECT_EQ(fed.object<eim_UVByteImage>(epi_MAIN_UV_IMAGE).width(), 16);
  const auto& graph = fed.object<egp_SpatialGraph>(epi_TOOLKIT_GRAPH);
  EXPECT_EQ(graph.position(0).x, 10);
  // The module's own result shows the picture as it came.
  EXPECT_EQ(module.out().object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).width(), 8);
}

// Most transformations do not know colours.
TEST_F(PluginTest, HandsOverGreyPicturesWhereColoursCannotBePrepared) {
  vde_DownscaleImageTrafo half;
  half.factor = 2;
  module.imageTrafo.set(half);
  module.in(faceCarrier(true));
  const epi_CommonDCR& fed = engine.fed.at(0);
  EXPECT_EQ(fed.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).width(), 16);
  EXPECT_FALSE(fed.contains(epi_MAIN_UV_IMAGE));
  EXPECT_TRUE(module.out().contains(epi_MAIN_UV_IMAGE));
}

}  // namespace

FACE_NAMESPACE_END
