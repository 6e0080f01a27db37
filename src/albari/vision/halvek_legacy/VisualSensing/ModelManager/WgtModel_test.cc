/*
 * Checks the container of weighted cues and the maps that adjust similarities to the size of
 * models. Cues are put in, found, replaced and removed by key or index, and a model has to survive
 * both file formats with its cues and weights. The managers rely on these rules, above all on the
 * way keys are invented.
 */
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModel.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/ModelSimMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

float featureOf(const evc_Cue& cueA) {
  return ebs_convert<evc_FloatCue>(cueA, "").features[0];
}

TEST(WgtModelTest, KeepsCuesWithWeightsUnderKeys) {
  vmm_WgtModel model;
  model.add("b", makeFloatCue({2}), 0.5);
  model.set("a", makeFloatCue({1}));
  EXPECT_EQ(featureOf(model.cue("a")), 1);
  EXPECT_EQ(model.weight(model.index("a")), 1);
  // A known key replaces cue and weight, so the size stays 2.
  model.add("b", makeFloatCue({3}), 4);
  EXPECT_EQ(model.size(), 2);
  EXPECT_EQ(featureOf(model.cue(model.index("b"))), 3);
  EXPECT_EQ(model.index("c"), -1);

  // Three weights for two cues are refused, and the old weights stay.
  ets_DoubleVec weights = model.wgtVec();
  weights.append(5);
  EXPECT_THAT(errorOf([&] { model.wgtVec(weights); }),
              testing::EndsWith("size mismatch"));
  EXPECT_EQ(model.weight(model.index("b")), 4);

  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto read = readFrom<vmm_WgtModel>(written(model, ioType), ioType);
    EXPECT_EQ(featureOf(read.cue("b")), 3);
    EXPECT_EQ(read.weight(read.index("b")), 4);
  }

  // index() gives -1 for an unknown key, so removing that, or the index just past the end, does
  // nothing.
  for (const int32 none : {-1, 2}) model.remove(none);
  model.remove("c");
  EXPECT_EQ(model.size(), 2);
  model.remove(model.index("b"));
  model.remove("a");
  EXPECT_EQ(model.size(), 0);
}

TEST(WgtModelTest, InventsKeys) {
  vmm_WgtModel model;
  std::vector<std::string> keys;
  for (int32 i = 0; i < 4; ++i) {
    // The sequence is fixed, so models that grow separately share keys. Each key is stored before
    // the next is asked for.
    keys.push_back(model.newKey());
    model.set(keys.back(), makeFloatCue({}));
  }
  EXPECT_THAT(keys, ElementsAre("yk", "6K", "CP", "pc"));
}

TEST(WgtModelTest, ChecksKeys) {
  const vmm_WgtModel model;
  model.validateKey("");
  model.validateKey("!#[]~azAZ09");
  // The byte 0xE9 has to be reported as 233, not as the -23 of a signed char.
  for (const auto& [key, error] : {std::pair("a b", "contains space ' '"),
                                   {"a\"b", "contains quotes '\"'"},
                                   {"a\\", "contains backslash '\\'"},
                                   {"a\t", "invalid character (value 9)"},
                                   {"\xE9", "invalid character (value 233)"}}) {
    EXPECT_THAT(errorOf([&, &key = key] { model.validateKey(key); }),
                HasSubstr(error));
  }
}

TEST(ModelSimMapTest, IsStored) {
  EXPECT_EQ(vmm_ModelSimMap().map(0.25, 7), 0.25);
  // Fields may come in any order, and the missing cluster size cap takes its default of 1000, as
  // the text written below shows.
  const auto map = readFrom<vmm_LogSizeSimMap>(
      "vmm_LogSizeSimMap 1.00 { t max = 0.8 t min = 0.2 a = 0.1 b = 0.05 }");
  EXPECT_NEAR(map.map(0.5, 10), 0.55, 1e-6);
  EXPECT_NEAR(map.inverseMap(0.55, 10), 0.5, 1e-6);
  EXPECT_EQ(written(map),
            "vmm_LogSizeSimMap 1.00\n"
            "{\n"
            "\tcluster size cap = 1000\n"
            "\ta =                0.1\n"
            "\tb =                0.05\n"
            "\tt min =            0.2\n"
            "\tt max =            0.8\n"
            "}\n");
  // The limits are checked on writing, too. The map above passes with 0.8 + 0.1 = 0.9, the default
  // one does not.
  EXPECT_THAT(errorOf([] { written(vmm_LogSizeSimMap()); }),
              HasSubstr("tMaxE + aE > 1.0"));
}

}  // namespace

FACE_NAMESPACE_END
