#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(FloatCueTest, IsAsSimilarAsTheProductIsLarge) {
  const struct {
    std::initializer_list<float> a, b;
    float sim;
  } kCases[] = {
      {{1, 2}, {1, 0.5f}, ert_fermi(2)},
      {{1, 2}, {0, 0}, 0.5f},
      // The first part of the longer one has length 5.
      {{1, 2}, {3, 4, 9}, ert_fermi(2.2f)},
      {{1, 2}, {0, 0, 9}, 0},
  };
  for (const auto& c : kCases) {
    const evc_FloatCue a = makeFloatCue(c.a);
    const evc_FloatCue b = makeFloatCue(c.b);
    EXPECT_FLOAT_EQ(a.sim(b), c.sim);
    EXPECT_FLOAT_EQ(b.sim(a), c.sim);
  }
  evc_FloatCue shifted = makeFloatCue({1});
  shifted.fermiCenter = 1;
  shifted.fermiFactor = 3;
  EXPECT_FLOAT_EQ(shifted.sim(makeFloatCue({1})), ert_fermi(1));

  ets_FloatVec vec;
  makeFloatCue({1, 2}).vec(makeFloatCue({3, 4, 9}), vec);
  EXPECT_EQ(vec, floatVec({3, 8}));
}

TEST(FloatCueTest, RaisesForOtherCues) {
  const evc_FloatCue cue = makeFloatCue({1});
  evc_FloatCue other = cue;
  other.format = 7;
  EXPECT_THAT(errorOf([&] { cue.sim(other); }),
              HasSubstr("Cues have incompatible formats"));
  EXPECT_THAT(errorOf([&] { cue.sim(evc_ObjectCue()); }),
              HasSubstr("cannot compare with evc_ObjectCue"));
  EXPECT_THAT(errorOf([&] { evc_ObjectCue().sim(cue); }),
              HasSubstr("cue 'evc_ObjectCue' cannot compute similarity to "
                        "'evc_FloatCue'"));
}

TEST(FloatCueTest, ReadsOldFiles) {
  evc_FloatCue cue;
  cue.format = 3;
  readFrom("evc_FloatCue 1.00\nvec = ets_FloatVec size = 1 ( 2 )\n", cue);
  EXPECT_EQ(cue.features, floatVec({2}));
  EXPECT_EQ(cue.format, 3);
  EXPECT_EQ(written(cue),
            "evc_FloatCue 1.02\nvec = ets_FloatVec size = 1 ( 2 )\n"
            "format id = 3\nfermi center = 0\nfermi factor = 20\n");
}

TEST(IdCueTest, SaysWhatItsCueSays) {
  evc_IdCue cue;
  cue.id = 42;
  EXPECT_THAT(errorOf([&] { cue.sim(cue); }), HasSubstr("evc_Cue"));
  cue.copy(makeFloatCue({2}));
  EXPECT_EQ(cue.id, 42);
  EXPECT_FLOAT_EQ(cue.sim(makeFloatCue({1})), ert_fermi(2));
  const auto read = readFrom<evc_IdCue>(written(cue));
  EXPECT_EQ(read.id, 42);
  EXPECT_FLOAT_EQ(read.sim(makeFloatCue({1})), ert_fermi(2));
}

TEST(CueArrTest, ComparesCueByCue) {
  evc_CueArr three, five;
  for (int32 i = 0; i < 3; ++i) three.cues.append().set(makeFloatCue({1}));
  for (int32 i = 0; i < 5; ++i) {
    five.cues.append().set(makeFloatCue({static_cast<float>(i)}));
  }
  const float mean = (ert_fermi(0) + ert_fermi(1) + ert_fermi(2)) / 3;
  EXPECT_FLOAT_EQ(three.sim(five), mean);
  EXPECT_FLOAT_EQ(five.sim(three), mean);
  EXPECT_FLOAT_EQ(three.sim(makeFloatCue({2})), ert_fermi(2));
  EXPECT_EQ(evc_CueArr().sim(five), 0);
  ets_Float2DVec vec(1, 1);
  EXPECT_EQ(evc_CueArr().disp(five, vec), 0);
  EXPECT_EQ(vec, ets_Float2DVec());
  EXPECT_EQ(readFrom<evc_CueArr>(written(five)).size(), 5);

  three.cues.append();  // Empty.
  EXPECT_THAT(errorOf([&] { three.sim(five); }), HasSubstr("empty"));
}

TEST(CuePtrTest, CreatesOnlyCues) {
  evc_CuePtr ptr;
  ptr.create(evc_FloatCue::staticClassId());
  EXPECT_EQ(ptr->refCount, 1);
  EXPECT_THAT(errorOf([&] { ptr.create(ebs_classId("evc_Relator")); }),
              HasSubstr("classIdA 'evc_Relator' is not a cue"));
}

}  // namespace

FACE_NAMESPACE_END
