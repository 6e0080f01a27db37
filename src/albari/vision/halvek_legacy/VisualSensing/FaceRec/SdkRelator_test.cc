/*
 * Checks two relators that lean on others: one that maps what two cues share to a similarity, and
 * one that forwards its questions. Both are tried with empty references first and then with filled
 * ones, since they behave differently in each case. Small local classes stand in as map and inner
 * relator, with results that can be told apart.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SdkRelator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ScalarMapRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SowGrowClusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_sims.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(ScalarMapRelatorTest, MapsWhatCuesHaveInCommon) {
  struct SumMap : ets_ScalarMap {
    float map(const ets_FloatVec& vecA) const override { return vecA.sum(); }
  };
  const evc_FloatCue cue1 = makeFloatCue({1, 2, 3});
  const evc_FloatCue cue2 = makeFloatCue({4, -1, 0.5f});
  vfr_ScalarMapRelator relator;
  EXPECT_EQ(relator.sim(cue1, cue2), cue1.sim(cue2));
  relator.scalarMap.ptr.adopt(new SumMap);
  // The products of the features add up to 4 - 2 + 1.5.
  EXPECT_EQ(relator.sim(cue1, cue2), 3.5f);
  relator.simOffset = 0.5f;
  relator.simFactor = 0.25f;
  // (3.5 + 0.5) * 0.25.
  EXPECT_EQ(relator.sim(cue1, cue2), 1);

  // With another relator in place of the cues.
  relator.scalarMap = ebs_ObjectRef();
  relator.relator.set(vfr_ScalarMapRelator());
  relator.relator.object<vfr_ScalarMapRelator>().simFactor = 0;
  // The inner factor of 0 makes the inner similarity 0, and the outer relator still applies its
  // own values: (0 + 0.5) * 0.25.
  EXPECT_EQ(relator.sim(cue1, cue2), 0.125f);
  // The reference takes any object, so the wrong class shows only when sim asks for a relator.
  relator.relator.set(cue1);
  EXPECT_THAT(errorOf([&] { relator.sim(cue1, cue2); }),
              HasSubstr("cannot cast 'evc_FloatCue&' to 'evc_Relator&'"));
}

TEST(ScalarMapRelatorTest, ReadsTheFirstVersion) {
  // This version ends before the offset and factor, which came with 101. They have to keep their
  // defaults, as a factor of 0 would make all cues alike.
  const auto relator = readFrom<vfr_ScalarMapRelator>(
      "vfr_ScalarMapRelator 1.00\n"
      "relator = ebs_ObjectRef to NULL scl map = ebs_ObjectRef to NULL");
  EXPECT_EQ(relator.simFactor, 1);
}

TEST(SdkRelatorTest, KnowsWhatGoesWithItsRelator) {
  vfr_SdkRelator relator;
  EXPECT_EQ(relator.clusterer(), nullptr);
  EXPECT_EQ(relator.clusterRelator(), nullptr);
  relator.clustererRef.set(vfr_SowGrowClusterer());
  // The very object that is referenced, not a copy.
  EXPECT_EQ(relator.clusterer(), relator.clustererRef.object());
  relator.clusterRelatorRef.set(vfr_SowGrowClusterer());
  EXPECT_THAT(errorOf([&] { relator.clusterRelator(); }),
              HasSubstr("cannot cast"));
}

TEST(SdkRelatorTest, LeavesAllElseToItsRelator) {
  const evc_FloatCue cue = makeFloatCue({1, 2, 3});
  vfr_SdkRelator relator;
  // Without a relator this must neither raise nor be remembered, which the check of
  // isDisconnected() after the adoption relies on.
  relator.setParent(&cue);
  EXPECT_EQ(relator.relatorFlag(), 0);
  EXPECT_FALSE(relator.isDisconnected());
  EXPECT_THAT(errorOf([&] { relator.sim(cue, cue); }),
              HasSubstr("no object is referenced"));

  // It says the opposite of the default.
  struct Inner : evc_Relator {
    // The numbers differ from method to method, and between the overloads of sim and imageStamp,
    // so a call passed to the wrong one would show.
    bool isCue1Class(const ebs_ClassId&) const override { return false; }
    bool isCue2Class(const ebs_ClassId&) const override { return false; }
    int32 formatId() const override { return 3; }
    int32 relatorFlag() const override { return 4; }
    // Depends on the parent, so that it shows whether setParent got through.
    bool isDisconnected() const override { return parent == nullptr; }
    void setParent(const ebs_Object* objectPtrA) override {
      parent = objectPtrA;
    }
    float sim(const evc_Cue&, const evc_Cue&) const override { return 5; }
    float disp(const evc_Cue&, const evc_Cue&, ets_Float2DVec&) const override {
      return 6;
    }
    void vec(const evc_Cue&, const evc_Cue&,
             ets_FloatVec& vecA) const override {
      vecA = floatVec({7});
    }
    float sim(const uint32*, int32, const uint32*, int32) const override {
      return 8;
    }
    uint32 imageStamp(const evc_Cue&) const override { return 9; }
    uint32 imageStamp(const uint32*, int32) const override { return 10; }
    bool isConsistent(const uint32*, ebs_String*) const override {
      return true;
    }
    const ebs_Object* parent = nullptr;
  };
  relator.relatorRef.ptr.adopt(new Inner);
  ets_Float2DVec displacement;
  ets_FloatVec vec;
  relator.vec(cue, cue, vec);
  EXPECT_FALSE(relator.isCue1Class(cue.classId()));
  EXPECT_FALSE(relator.isCue2Class(cue.classId()));
  EXPECT_EQ(relator.formatId(), 3);
  EXPECT_EQ(relator.relatorFlag(), 4);
  EXPECT_EQ(relator.sim(cue, cue), 5);
  EXPECT_EQ(relator.disp(cue, cue, displacement), 6);
  EXPECT_EQ(vec[0], 7);
  // Null arrays will do, as Inner does not look at them.
  EXPECT_EQ(relator.sim(nullptr, 0, nullptr, 0), 8);
  EXPECT_EQ(relator.imageStamp(cue), 9u);
  EXPECT_EQ(relator.imageStamp(nullptr, 0), 10u);
  EXPECT_TRUE(relator.isConsistent(nullptr));
  // The parent set before the relator was there has not reached it.
  EXPECT_TRUE(relator.isDisconnected());
  relator.setParent(&cue);
  EXPECT_FALSE(relator.isDisconnected());
}

}  // namespace

FACE_NAMESPACE_END
